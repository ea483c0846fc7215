/*
 * Times how long nine layers take to update their thumbnails, first with no client and then with
 * ten that each ask the MSEX server for every source. Each Layer serves as the switch and the
 * picture of the Thumbnail it owns, and the server is given a pointer to that thumbnail. A second
 * thread plays the engine: about every 30 ms it runs the media task functions and advances the
 * tick, until a shared flag is cleared. The network address and the media thread are set up before
 * the server, and the clients connect once the engine thread has had time to run.
 */
#include "engine/show/settings/interfaces.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/services/media_servers.h"
#include "engine/show/settings/data_dir.h"
#include "media/src/manager/media_manager.h"
#include "media/src/render/output/thumbnail.h"
#include "media/src/msex/media_worker.h"
#include "media/src/msex/msex_server.h"
#include "media/src/base/configuration.h"
#include "tests/support/citp_messages.h"
#include "tests/support/gl_context.h"

#include <QGuiApplication>
#include <QTemporaryDir>
#include <arpa/inet.h>
#include <benchmark/benchmark.h>
#include <thread>
#include <unistd.h>

namespace
{

constexpr char ADDRESS[] = "10.77.0.1"; // of tools/stage
constexpr int SOURCES = 9;

class Layer : public Enableable, public Renderable
{
public:
    explicit Layer(int index) : thumbnail(LayerContext(index, "layer"), 100, 100, *this, *this)
    {
        thumbnail.pixmap().createFramebuffer();
        thumbnail.setFrameRate(1000);
        thumbnail.postpone(-1000000); // one in every frame, which is more than the player wants
    }
    bool isEnabled() const override { return true; }
    void setEnabled(bool) override {}
    // Draws nothing, so that the measured time is that of the thumbnail's own work.
    void render(const QMatrix4x4 &, SequenceNumber) override {}

    Thumbnail thumbnail;
};

// Connects and asks for every source for as long as it can. 0 when there is no server.
int watch_all()
{
    sockaddr_in server = {AF_INET, htons(4820), {inet_addr(ADDRESS)}, {}};
    const int client = socket(AF_INET, SOCK_STREAM, 0);
    if (connect(client, reinterpret_cast<const sockaddr *>(&server), sizeof server)) {
        close(client);
        return 0;
    }
    for (int source = 0; source < SOURCES; ++source) {
        // Numbers go low byte first: 100, 0 is 100, the width and height that Layer gives its
        // thumbnail. The last two bytes ask for 24 frames a second during 255 seconds, the longest
        // time that one byte can hold.
        const QByteArray ask =
            clientMessage("RqSt", 0, bytes({source, 0}) + "JPEG" + bytes({100, 0, 100, 0, 24, 255}));
        if (write(client, ask.constData(), size_t(ask.size())) != ask.size())
            return 0;
    }
    return client;
}

} // namespace

// A frame of the drawing thread with the thumbnails of nine layers, while so many clients watch them all.
static void draw_for_clients(benchmark::State &state)
{
    // Static, because QGuiApplication keeps references to both for as long as it lives.
    static int argc = 1;
    static char name[] = "bench", *argv[] = {name, nullptr};
    static const auto *application =
        new QGuiApplication(argc, argv); // it lives as long as the display's driver
    Q_UNUSED(application)
    const QTemporaryDir data;
    datadir_use(data.path());
    net_iface_table[NET_IFACE_PRIMARY].address = inet_addr(ADDRESS);

    const GlContext gl;
    const Configuration configuration;
    MediaManager manager;
    media_thread_start(new MediaWorker);
    MSEXServer server(&manager, &configuration);
    // The server and the thumbnails keep addresses inside a Layer, so each has its own allocation
    // and stays in place when the vector grows.
    std::vector<std::unique_ptr<Layer>> layers;
    for (int i = 0; i < SOURCES; ++i) {
        // 0 to 7 are the layers themselves, and the ninth source is the output.
        layers.push_back(std::make_unique<Layer>(i < 8 ? i : int(LAYER_OUTPUT)));
        server.registerLayer(&layers.back()->thumbnail);
    }
    std::atomic<bool> runs = true;
    std::thread engine([&] {
        for (; runs; usleep(30000), ++engine_tick) {
            media_request_task();
            media_task_tick();
        }
    });
    // About three rounds of the engine thread before the first client connects.
    usleep(100000);
    std::vector<int> clients;
    for (int i = 0; i < state.range(0); ++i) {
        clients.push_back(watch_all());
        if (!clients.back())
            state.SkipWithError("Run it in tools/stage");
        usleep(50000);
    }

    QElapsedTimer frame;
    frame.start();
    for (auto _ : state) {
        for (const auto &layer : layers)
            layer->thumbnail.update(frame, 1);
    }
    for (const int client : clients)
        close(client);
    // The engine thread has to end before the media thread is stopped, or it could still run the
    // media tasks afterwards.
    runs = false;
    engine.join();
    media_thread_stop(true);
}
BENCHMARK(draw_for_clients)->Arg(0)->Arg(10)->Unit(benchmark::kMillisecond)->MinTime(2)->UseRealTime();
