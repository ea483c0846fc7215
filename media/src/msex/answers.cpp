/*
 * Turns the requests of CITP clients into answers. msex_answer() finds the function for a message
 * by its layer and type; that function reads the request, collects the media data and sends one or
 * more packets, or hands the request on to the streams, the recorder commands or the media worker.
 * The packets are built in one shared buffer, so each must be sent before the next is begun.
 * Thumbnails can be many, so their request is kept in the client and answered in portions over
 * several polls.
 */
#include "media/src/msex/answers.h"

#include "engine/citp/dmx_source.h"
#include "engine/citp/log.h"
#include "engine/citp/replies.h"
#include "media/src/msex/media_worker.h"
#include "media/src/msex/msex_server.h"
#include "media/src/msex/streams.h"

#include <numeric>

namespace
{

constexpr int LIBRARIES_IN_ALL = 255;
constexpr int ELEMENTS_IN_ALL = 256;

MsexPacket packet; // the answer that is being built

// An empty list in a request means everything. It becomes the numbers from 0 to count - 1: a count
// of 255 gives 0 to 254, and 256 gives 0 to 255, the most that a byte can tell apart.
void all_if_none(std::vector<uint8_t> *numbers, int count)
{
    if (!numbers->empty())
        return;
    numbers->resize(size_t(count));
    std::iota(numbers->begin(), numbers->end(), uint8_t(0));
}

bool answer_client_info(MsexClient *client, const CitpMessage &message)
{
    int version;
    if (!msex_read_client_version(message, &version))
        return false;
    // The version can rise but not fall: a client at 1 that reports 0 stays at 1. It is set before
    // the server info goes out, because that is built for this version.
    client->version = std::max(client->version, version);
    qCInfo(log_category_citp_verbose)
        << "Host:" << client->link.id << " max MSEX version v1." << client->version;
    msex_send_server_info(client);
    return true;
}

bool answer_libraries(MsexClient *client, const CitpMessage &message)
{
    MsexLibraryRequest request;
    if (!msex_read_library_request(message, &request))
        return false;
    msex_send_library_info(client, request);
    return true;
}

// Elements without media info are left out. If none remain, no packet is sent, yet the request
// counts as answered.
bool answer_elements(MsexClient *client, const CitpMessage &message)
{
    MsexElementRequest request;
    if (!msex_read_element_request(message, &request))
        return false;
    all_if_none(&request.elements, ELEMENTS_IN_ALL);
    std::vector<MsexElementInfo> elements;
    for (const uint8_t number : request.elements) {
        if (const auto info = mp_get_media_info(request.library, number))
            elements.push_back(*info);
    }
    if (!elements.empty()) {
        msex_build_element_info(&packet, client->version, request.library, elements);
        msex_send_to(client, &packet);
    }
    return true;
}

// Sends a packet of its own for each library that has elements; empty ones are passed over in
// silence.
bool answer_library_thumbnails(MsexClient *client, const CitpMessage &message)
{
    MsexLibraryRequest request;
    if (!msex_read_library_thumbnail_request(message, &request))
        return false;
    all_if_none(&request.libraries, LIBRARIES_IN_ALL);
    for (const uint8_t library : request.libraries) {
        if (!mp_get_library_element_count(library))
            continue;
        msex_build_library_thumbnail(&packet, library);
        msex_send_to(client, &packet);
    }
    return true;
}

// The request is read straight into the client and replaces the one before. No thumbnails are lost
// by that, because serve() reads no new message while some are still waited for. The first portion
// goes out at once.
bool answer_thumbnails(MsexClient *client, const CitpMessage &message)
{
    if (!msex_read_thumbnail_request(message, &client->thumbnails))
        return false;
    all_if_none(&client->thumbnails.elements, ELEMENTS_IN_ALL);
    client->nextThumbnail = 0;
    msex_send_thumbnails(client);
    return true;
}

bool answer_video_sources(MsexClient *client, const CitpMessage &)
{
    msex_build_video_sources(&packet, msex_video_sources());
    msex_send_to(client, &packet);
    return true;
}

// Nothing is sent back here; the request just starts the stream.
bool answer_stream(MsexClient *, const CitpMessage &message)
{
    MsexStreamRequest request;
    if (!msex_read_stream_request(message, &request))
        return false;
    msex_start_stream(request);
    return true;
}

bool answer_record(MsexClient *, const CitpMessage &message)
{
    MsexRecordRequest request;
    if (!msex_read_record_request(message, &request))
        return false;
    // A null pointer tells mp_record_command that the request came without a text.
    mp_record_command(request.library, request.element, request.command,
                      request.has_text ? request.text : nullptr);
    return true;
}

// A source text that can't be used gives the mode NONE and is ignored, but the message still
// counts as sound. It is broken only if its fields end too early, and then no signal is sent.
bool answer_dmx_config(MsexClient *, const CitpMessage &message)
{
    // The message is const and reading moves the cursor, so a copy is read.
    CitpCursor fields = message.fields;
    char text[CITP_STRING_SIZE];
    MsexDmxSource source;
    const DmxSourceMode mode = msex_parse_dmx_source(citp_read_string(&fields, text), &source);
    if (mode != DmxSourceMode::NONE && !fields.cut)
        emit media_worker_instance()->dmxConfigRequest(int(source.protocol), source.universe, source.channel,
                                                       mode == DmxSourceMode::QUICK);
    return !fields.cut;
}

// Connects a kind of message with the function that answers it. The function returns false if it
// can't read the message, and the caller then closes the client.
struct Answer {
    uint32_t layer;
    uint32_t type;
    bool (*give)(MsexClient *client, const CitpMessage &message);
};
// The layer and the type must both match. A new request needs its function above and a row here.
constexpr Answer ANSWERS[] = {
    {CITP_MSEX, citp_code("CInf"), answer_client_info},
    {CITP_MSEX, citp_code("GELI"), answer_libraries},
    {CITP_MSEX, citp_code("GEIn"), answer_elements},
    {CITP_MSEX, citp_code("GELT"), answer_library_thumbnails},
    {CITP_MSEX, citp_code("GETh"), answer_thumbnails},
    {CITP_MSEX, citp_code("GVSr"), answer_video_sources},
    {CITP_MSEX, citp_code("RqSt"), answer_stream},
    {CITP_MSEX, citp_code("Recd"), answer_record},
    {CITP_PRIVATE, citp_code("rDMX"), answer_dmx_config},
};

} // namespace

bool msex_answer(MsexClient *client, const CitpMessage &message)
{
    for (const Answer &answer : ANSWERS) {
        if (answer.layer == message.layer && answer.type == message.type)
            return answer.give(client, message);
    }
    // True for unknown messages, because false would cost the client its connection.
    return true;
}

void msex_send_server_info(MsexClient *client)
{
    msex_build_server_info(&packet, client->version, mp_get_server_info());
    msex_send_to(client, &packet);
}

void msex_send_library_info(MsexClient *client, const MsexLibraryRequest &request)
{
    // A copy, since the request is const and an empty list has to be filled up.
    std::vector<uint8_t> numbers = request.libraries;
    all_if_none(&numbers, LIBRARIES_IN_ALL);
    std::vector<MsexLibraryInfo> libraries;
    // Libraries without elements are listed too, with a count of 0, unlike in
    // answer_library_thumbnails.
    for (const uint8_t number : numbers)
        libraries.push_back({number, mp_get_library_serial(number), mp_get_library_element_count(number)});
    msex_build_library_info(&packet, client->version, request.library_type, libraries);
    msex_send_to(client, &packet);
}

// Sends up to 32 thumbnails and stops early when the connection can't take more. A request for 256
// elements therefore needs at least 8 calls.
void msex_send_thumbnails(MsexClient *client)
{
    constexpr int files = 32; // each file is read from the disk while other clients wait
    const MsexElementRequest &request = client->thumbnails;
    // The conditions are checked again after each packet: a failed send closes the client and
    // empties its list, which ends the loop before the next index is used.
    for (int i = 0; i < files && client->hasThumbnails() && !client->link.unsent(); ++i) {
        // The index moves on before the picture is fetched, so an element without a thumbnail is
        // skipped and not tried again.
        const uint8_t element = request.elements[client->nextThumbnail++];
        if (const auto picture = mp_get_media_thumb(request.library, element, request.format)) {
            msex_build_element_thumbnail(&packet, client->version, request.library, element, *picture);
            msex_send_to(client, &packet);
        }
    }
}
