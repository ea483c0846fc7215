// Run it in tools/stage, from the top folder of the sources.
#include "bench/media/application.h"
#include "engine/show/settings/data_dir.h"
#include "engine/startup/startup.h"
#include "media/src/capture/output/dmx_output_engine.h"
#include "tests/support/media/grid_show.h"

#include <QElapsedTimer>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <thread>

using namespace ScreenCapture;

namespace
{
// A feed that fills 64 universes, by a plain run of pixels or by a show's grid of 6528 heads.
struct FullFeed {
    FullFeed(OutputType type, bool byGrid)
    {
        datadir_use(data.path());
        pickLocalAddress();
        if (byGrid) {
            constexpr int headsAcross = 102;
            std::vector<int> addresses;
            for (int i = 0; i < headsAcross * UNIVERSE_LIMIT; ++i)
                addresses.push_back(i / headsAcross * 512 + i % headsAcross * 5 + 1);
            saveGridShow(show, LED_PAR, addresses, headsAcross);
            engine.setShowFile(show, 1);
        }
        engine.setSettings({type, 0, byGrid, 170, 64, 1, 3});
        engine.enabled = true;
        picture.fill(Qt::darkCyan);
        DMXOutputEngine::outputAll();
        engine.updatePixmap(picture);
    }

    static QPixmap makePicture()
    {
        start_application();
        return QPixmap(320, 180);
    }

    QPixmap picture = makePicture();
    const QTemporaryDir data;
    const QString show = data.filePath("wall.shw");
    DMXOutputEngine engine;
};
} // namespace

// One pass. It is due every 50 ms.
static void capture_64_universes(benchmark::State &state, OutputType type, bool byGrid)
{
    FullFeed feed(type, byGrid);
    for (auto _ : state)
        DMXOutputEngine::outputAll();
    state.SetLabel(feed.engine.message().toStdString());
}
BENCHMARK_CAPTURE(capture_64_universes, artnet, OUTPUT_ARTNET, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(capture_64_universes, sacn, OUTPUT_SACN, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(capture_64_universes, grid, OUTPUT_ARTNET, true)->Unit(benchmark::kMillisecond);

// The time of loading, and the longest that the window waits meanwhile to hand on a picture and add a feed.
static void capture_grid_load(benchmark::State &state)
{
    FullFeed feed(OUTPUT_ARTNET, true);
    qint64 longest = 0;
    for (auto _ : state) {
        feed.engine.setShowFile(feed.show, 1);
        const std::jthread dmx(DMXOutputEngine::outputAll);
        while (!feed.engine.pixelCount() && feed.engine.canTransmit()) {
            QElapsedTimer clock;
            clock.start();
            feed.engine.updatePixmap(feed.picture);
            const DMXOutputEngine added;
            longest = std::max(longest, clock.nsecsElapsed());
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }
    state.counters["longest_wait_ms"] = double(longest) / 1e6;
}
BENCHMARK(capture_grid_load)->Unit(benchmark::kMillisecond)->Iterations(3)->UseRealTime();
