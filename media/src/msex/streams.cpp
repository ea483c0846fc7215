/*
 * Multicasts pictures of the video sources while a request for them runs. A request sets a
 * source's format and end tick; after that msex_send_streams() fetches layer pictures from the
 * player at each call, while feed pictures are pushed in through msex_stream_image(). Both ways
 * share the table of streams and the rule of one picture per source and tick. Which way works
 * depends on whether feeds are set.
 */
#include "media/src/msex/streams.h"

#include "engine/citp/engine_view.h"
#include "engine/citp/multicast.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "media/src/msex/msex_server.h"

#include <array>
#include <atomic>
#include <cerrno>
#include <cstring>

namespace
{

constexpr int SOURCES = 9;
constexpr int WHOLE_OUTPUT = 255; // in MsexVideoSource: the picture of all layers together

// A stream runs while the tick is below `end`, so a zeroed one is at rest.
struct Stream {
    uint32_t format = 0;
    uint64_t end = 0;
    uint64_t lastSent = 0;
};
std::array<Stream, SOURCES> streams;
std::atomic<MsexFeeds *> streamed_feeds;

// Whether a picture may go out in this tick. When true, the tick is used up.
bool take_turn(Stream *stream, uint64_t tick)
{
    // The socket comes first: while it can't be opened, the turn isn't spent.
    return citp_open_multicast_socket() && std::exchange(stream->lastSent, tick) != tick;
}

void send_frame(int source, const std::optional<MsexPicture> &picture)
{
    // Reused by each call, so only one thread may send.
    static MsexPacket packet;
    if (!picture)
        return;
    msex_build_stream_frame(&packet, source, *picture);
    if (!citp_multicast(msex_packet_finish(&packet)))
        host_log_debug("MSEX sendto failed %d %s len=%d", errno, strerror(errno), packet.length);
}

void send_layer(int source, uint32_t format, uint64_t tick)
{
    if (!msex_has_feeds() && take_turn(&streams[size_t(source)], tick))
        send_frame(source, mp_get_layer_thumb(unsigned(source), format));
}

} // namespace

void msex_use_feeds(MsexFeeds *feeds)
{
    streamed_feeds = feeds;
}

void msex_reset_streams()
{
    streams = {};
}

bool msex_has_feeds()
{
    return streamed_feeds;
}

std::vector<MsexVideoSource> msex_video_sources()
{
    if (const MsexFeeds *feeds = streamed_feeds)
        return feeds->videoSources();
    std::vector<MsexVideoSource> sources = {{OUTPUT_SOURCE, "Output", WHOLE_OUTPUT, WHOLE_OUTPUT}};
    for (int layer = 0; layer < OUTPUT_SOURCE; ++layer)
        sources.push_back({layer, QString("Layer %1").arg(layer + 1), 0, layer});
    return sources;
}

void msex_start_stream(const MsexStreamRequest &request)
{
    if (request.source >= SOURCES)
        return;
    const uint64_t tick = engine_view().tick;
    // A request for 0 seconds gets its single picture and leaves a running stream alone.
    if (request.seconds) {
        Stream &stream = streams[request.source];
        stream.format = request.format;
        // An earlier request is never cut short: with an end at tick 5000, one that would end at
        // 4000 changes only the format.
        stream.end = std::max(stream.end, tick + uint64_t(request.seconds * TICKS_PER_SECOND));
    }
    send_layer(request.source, request.format, tick);
}

void msex_stream_image(int source, const QImage &image)
{
    const uint64_t tick = engine_view().tick;
    MsexFeeds *feeds = streamed_feeds;
    if (!feeds || source < 0 || source >= SOURCES)
        return;
    Stream &stream = streams[size_t(source)];
    if (tick < stream.end && take_turn(&stream, tick))
        send_frame(source, feeds->streamFrame(source, image, stream.format));
}

void msex_send_streams()
{
    const uint64_t tick = engine_view().tick;
    for (int source = 0; source < SOURCES; ++source) {
        const Stream &stream = streams[size_t(source)];
        if (tick < stream.end)
            send_layer(source, stream.format, tick);
    }
}
