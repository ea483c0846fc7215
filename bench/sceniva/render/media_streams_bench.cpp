// Eight media servers that each send a new picture for every frame. The time is that of the window's and the
// renderer's thread together; what the "Media" thread spends on decoding is a counter.
//
//   tools/stage build/release/bin/bench_sceniva --benchmark_filter=media_streams

#include <QElapsedTimer>
#include <benchmark/benchmark.h>

#include "bench/sceniva/rig.h"
#include "engine/citp/engine_view.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/text/identifiers.h"
#include "engine/show/settings/interfaces.h"
#include "sceniva/render/batch/media_server_previews.h"
#include "sceniva/scene/msex/citp_peers.h"
#include "sceniva/scene/msex/client.h"
#include "tests/support/gl_context.h"
#include "tests/support/sceniva/msex_messages.h"

// Each pass sends one datagram per server over loopback and collects them with citp_poll_peers.
// msex_handle_message then takes each one, and the previews refresh. The benchmark reports a time
// worked out by hand, which leaves out the handling of the messages.
static void media_streams(benchmark::State &state)
{
    constexpr int servers = 8, citp_port = 4809;
    start_engine();
    media_servers_reset();
    const GlContext gl;
    const uint32_t here = net_iface_table[NET_IFACE_PRIMARY].address = ip_from_text("10.77.0.1");
    engine_view_update();
    citp_poll_peers();

    MediaServerPreviews previews;
    previews.setStreaming(true);
    int sockets[servers];
    for (int slot = 0; slot < servers; ++slot) {
        const uint32_t address = ip_from_text("127.0.0.2") + (uint32_t(slot) << 24);
        sockets[slot] = sock_open_bound(SOCK_DGRAM, address, 0);
        media_set_next_slot(slot);
        media_server_add(MEDIA_TYPE_MSEX, "", address, 1, 0, MEDIA_ENABLED | MEDIA_REQUEST_WANTED, 0);
        msex_handle_message(slot, MsexScript::span(MsexScript::sources({{1, "Output", 255}})));
        previews.request(uint32_t(slot + 1));
    }
    previews.createRequested();
    // 100 x 100 pixels of three bytes make the 30,000.
    const QByteArray frame = MsexScript::frame(1, 1, "RGB8", {100, 100}, QByteArray(30000, 'x'));

    QElapsedTimer timer;
    double decoding = 0, pictures = 0;
    for (auto _ : state) {
        for (const int socket : sockets)
            sock_sendto(socket, here, citp_port, frame.constData(), frame.size());
        // Started after the sends, so that the servers' own work isn't counted.
        timer.start();
        citp_poll_peers();
        const qint64 received = timer.nsecsElapsed();
        for (const MsexDatagram &datagram : citp_take_datagrams())
            pictures += msex_handle_message(datagram.slot, datagram.bytes) != 0;
        const qint64 decoded = timer.nsecsElapsed();
        previews.refresh(gl);
        // Waits until the GPU is done. Otherwise the time would cover little more than queuing the
        // commands.
        gl->glFinish();
        // Takes the middle part out: with received at 1 ms, decoded at 4 ms and the end at 6 ms,
        // the pass counts as 6 - 4 + 1 = 3 ms, and the other 3 ms go to decoding.
        state.SetIterationTime(double(timer.nsecsElapsed() - decoded + received) / 1e9);
        decoding += double(decoded - received) / 1e6;
    }
    state.counters["decoding_ms"] = {decoding, benchmark::Counter::kAvgIterations};
    state.counters["pictures"] = {pictures, benchmark::Counter::kAvgIterations};
    // Has to come while gl still exists, since it is handed the context.
    previews.releaseAll(gl);
    media_servers_reset();
    for (int &socket : sockets)
        sock_close(&socket);
}
BENCHMARK(media_streams)->UseManualTime()->Unit(benchmark::kMillisecond);
