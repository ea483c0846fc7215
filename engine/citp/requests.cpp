/*
 * Decodes what a client asks of the media server, field by field in wire order, into plain request
 * structs. Messages come in by value, so a reader moves its own copy of the cursor and the
 * caller's stays put. The cursor's cut flag collects failures: fields are read without a check and
 * the flag decides the result at the end, so a request is complete only when its reader gives
 * true. The message's version chooses the width of library identifiers and of counts.
 */
#include "engine/citp/requests.h"

#include <algorithm>

namespace
{
constexpr int THUMBNAIL_FIELDS = 5; // size and flags, which nobody uses

// Libraries are one flat level, whose number is the second byte of the identifier.
uint8_t read_library(CitpCursor *fields, int version)
{
    // Version 0 sends one byte; later versions send four: level, number and two deeper levels that
    // are dropped. The bytes 1, 5, 0, 0 give library 5, and a level of 0 gives 0 whatever follows.
    if (version == 0)
        return citp_read_u8(fields);
    const uint8_t level = citp_read_u8(fields);
    const uint8_t number = citp_read_u8(fields);
    citp_skip(fields, 2);
    return level ? number : 0;
}

int read_count(CitpCursor *fields, int version)
{
    return version == 2 ? citp_read_u16(fields) : citp_read_u8(fields);
}

bool read_numbers(CitpCursor *fields, int version, std::vector<uint8_t> *numbers)
{
    // Requests may be reused, so old numbers have to go. A count of 0 leaves the list empty, which
    // stands for all.
    numbers->clear();
    for (int left = read_count(fields, version); left && !fields->cut; --left)
        numbers->push_back(citp_read_u8(fields));
    return !fields->cut;
}
} // namespace

bool msex_read_client_version(CitpMessage message, int *version)
{
    *version = 0;
    for (int left = citp_read_u8(&message.fields); left; --left) {
        const uint16_t listed = citp_read_u16(&message.fields);
        // The low byte is the minor version: 0x0102 gives 2. A client that lists neither of these
        // stays at 0.
        if (listed == 0x0101 || listed == 0x0102)
            *version = std::max(*version, listed & 0xFF);
    }
    return !message.fields.cut;
}

bool msex_read_library_request(CitpMessage message, MsexLibraryRequest *request)
{
    request->library_type = citp_read_u8(&message.fields);
    if (message.version > 0)
        read_library(&message.fields, message.version); // the parent
    return read_numbers(&message.fields, message.version, &request->libraries);
}

bool msex_read_library_thumbnail_request(CitpMessage message, MsexLibraryRequest *request)
{
    citp_skip(&message.fields, 4 + THUMBNAIL_FIELDS);
    request->library_type = citp_read_u8(&message.fields);
    request->libraries.clear();
    for (int left = read_count(&message.fields, message.version); left && !message.fields.cut; --left)
        request->libraries.push_back(read_library(&message.fields, message.version));
    return !message.fields.cut;
}

bool msex_read_element_request(CitpMessage message, MsexElementRequest *request)
{
    request->format = 0;
    citp_skip(&message.fields, 1); // the type of library
    request->library = read_library(&message.fields, message.version);
    return read_numbers(&message.fields, message.version, &request->elements);
}

bool msex_read_thumbnail_request(CitpMessage message, MsexElementRequest *request)
{
    const uint32_t format = citp_read_u32(&message.fields);
    citp_skip(&message.fields, THUMBNAIL_FIELDS);
    const bool whole = msex_read_element_request(message, request);
    // Set last, because msex_read_element_request puts 0 here. It carries on behind the fields
    // read above, as it gets a copy of the advanced cursor.
    request->format = format;
    return whole;
}

bool msex_read_stream_request(CitpMessage message, MsexStreamRequest *request)
{
    request->source = citp_read_u16(&message.fields);
    request->format = citp_read_u32(&message.fields);
    request->width = citp_read_u16(&message.fields);
    request->height = citp_read_u16(&message.fields);
    request->frames_per_second = citp_read_u8(&message.fields);
    request->seconds = citp_read_u8(&message.fields);
    return !message.fields.cut;
}

bool msex_read_record_request(CitpMessage message, MsexRecordRequest *request)
{
    citp_skip(&message.fields, 4);
    request->command = citp_read_u16(&message.fields);
    request->library = citp_read_u8(&message.fields);
    request->element = citp_read_u8(&message.fields);
    request->has_text = citp_read_u8(&message.fields);
    // Without a text the field isn't in the message, so the string is made empty here.
    request->text[0] = 0;
    if (request->has_text)
        citp_read_string(&message.fields, request->text);
    return !message.fields.cut;
}
