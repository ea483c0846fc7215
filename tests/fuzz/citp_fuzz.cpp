/*
 * Sends the input through a local socket pair, so that the connection's own reader cuts it into
 * messages. Each message that opens goes to the request readers and the string readers, until a
 * read gives something other than a message.
 */
#include <sys/socket.h>
#include <unistd.h>

#include "engine/citp/connection.h"
#include "engine/citp/dmx_source.h"
#include "engine/citp/requests.h"

namespace
{
// The result is dropped: a refused message serves as well as an accepted one.
template <typename Request> void read_as(bool (*reader)(CitpMessage, Request *), const CitpMessage &message)
{
    Request request;
    reader(message, &request);
}

// Each message is read as every kind, whatever it says it is.
void read_all(const CitpMessage &message)
{
    read_as(msex_read_client_version, message);
    read_as(msex_read_library_request, message);
    read_as(msex_read_library_thumbnail_request, message);
    read_as(msex_read_element_request, message);
    read_as(msex_read_thumbnail_request, message);
    read_as(msex_read_stream_request, message);
    read_as(msex_read_record_request, message);

    char text[CITP_STRING_SIZE];
    MsexDmxSource source;
    CitpCursor fields = message.fields;
    msex_parse_dmx_source(citp_read_string(&fields, text), &source);
    char name[CITP_UCS2_TEXT_SIZE];
    // Back to the start of the fields, since the first read moves the cursor.
    fields = message.fields;
    citp_read_ucs2(&fields, name);
}
} // namespace

// What a client sends until it hangs up.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    int pair[2];
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, pair))
        return 0;
    // Nobody reads the other end yet, so an input larger than the socket's buffer would block here
    // without MSG_DONTWAIT; what doesn't fit is left out.
    send(pair[1], data, size, MSG_DONTWAIT);
    // Closed before the reading starts, so that the reader meets the end of the stream instead of
    // waiting for more.
    close(pair[1]);
    CitpConnection link;
    link.socket = pair[0];
    std::span<const uint8_t> bytes;
    while (msex_read_message(&link, 0, &bytes) == CitpRead::MESSAGE) {
        CitpMessage message;
        if (citp_open_message(bytes, &message))
            read_all(message);
    }
    msex_close(&link);
    return 0;
}
