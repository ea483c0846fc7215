// What playing costs besides the decoding. It has windows: start it inside tools/stage.
#include "bench/media/application.h"
#include "engine/show/settings/universes.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/show/heads/heads.h"
#include "engine/show/settings/data_dir.h"
#include "media/src/convert/child_program.h"
#include "media/src/library/media_library.h"
#include "media/src/playback/dmx/dmx_decoder.h"
#include "media/src/playback/layer/media_layer.h"
#include "media/src/playback/dmx/media_layer_controller.h"
#include "media/src/playback/dmx/media_layer_personality.h"
#include "media/src/playback/dmx/output_layer_controller.h"
#include "media/src/playback/dmx/output_layer_personality.h"
#include "media/src/playback/dmx/text_layer_personality.h"
#include "media/src/playback/clock/timing_engine.h"
#include "media/src/render/output/video_window.h"
#include "media/src/base/configuration.h"
#include "tests/support/media/clocked_layer.h"

#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>
#include <algorithm>
#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <thread>

// User and system time together. With RUSAGE_CHILDREN it covers only children that have ended and
// been waited for, with RUSAGE_SELF all threads of this process.
static double processor_seconds(int who)
{
    rusage usage{};
    getrusage(who, &usage);
    return double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
           double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
}

// Returns only after ffmpeg has ended, which is why a difference of
// processor_seconds(RUSAGE_CHILDREN) around a call is the time of that one run.
static int ffmpeg(const QStringList &arguments)
{
    return QProcess::execute("ffmpeg", QStringList{"-nostdin", "-v", "error"} + arguments);
}

// A layer plays 1080p H.264 in time with the frame clock, and nobody draws it. "of_ffmpeg" is its processor
// time as a part of what ffmpeg needs to decode the same frames with the same threads. It should stay
// below 1.25.
static void play_clip(benchmark::State &state)
{
    // 8 seconds at 25 frames a second, as the clip is made below. Change them together, or the
    // loop that waits for the last frame ends early or not at all.
    constexpr int frames = 200;
    start_application();
    const QTemporaryDir folder;
    const QString clip = folder.filePath("clip.mp4");
    ffmpeg({"-f", "lavfi", "-i", "testsrc2=s=1920x1080:r=25:d=8,noise=alls=6:allf=t", "-c:v", "libx264",
            "-preset", "veryfast", "-pix_fmt", "yuv420p", clip});
    // Read after the clip was encoded, so that the encoder's time isn't counted as decoding.
    const double before = processor_seconds(RUSAGE_CHILDREN);
    ffmpeg({"-threads", "4", "-thread_type", "slice", "-i", clip, "-f", "null", "-"});
    const double decoding = processor_seconds(RUSAGE_CHILDREN) - before;

    for (auto _ : state) {
        // Declared before the layer, so that it outlives the layer that is connected to its
        // engine.
        TimingEngine clock;
        MediaLayer layer(LayerContext(0, "layer"));
        Engine *engine = clock.engine();
        connectToClock(layer, engine, LayerContext(0, "layer"));
        QObject::connect(engine, &Engine::render, &layer,
                         [&](SequenceNumber sequence) { layer.render({}, sequence); });
        // No window is there to report the vertical sync, so this handler does it. invokeMethod
        // runs the call in the thread that the engine lives in.
        QObject::connect(engine, &Engine::swapBuffer, &layer,
                         [&] { QMetaObject::invokeMethod(engine, [engine] { engine->verticalSynch(0); }); });
        uint32_t shown = 0;
        QObject::connect(&layer, &MediaLayer::playbackStatus,
                         [&](LayerIndex, const PlaybackStatus &status) { shown = status.current; });

        // Taken after the set-up, so that only opening and playing the clip count.
        const double start = processor_seconds(RUSAGE_SELF);
        clock.start();
        engine->enableRendering(true);
        layer.setIntensity(1);
        layer.setMedia(clip, 0, -1, PlayMode::ONCE, false, 1);
        // Frames count from 0: the loop ends when the status reports 199, as 199 + 1 is 200.
        // Waiting for events sleeps, so it adds next to nothing to the processor time that is
        // measured.
        while (shown + 1 < frames)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        // 2.5 seconds here against 2 seconds for ffmpeg give 1.25.
        state.counters["of_ffmpeg"] = (processor_seconds(RUSAGE_SELF) - start) / decoding;
    }
}
// One iteration plays the whole clip in real time, so repeating it would add 8 seconds each time.
BENCHMARK(play_clip)->Iterations(1)->Unit(benchmark::kSecond);

// Eight layers with the frame clock, that nobody sees.
class EightLayers
{
public:
    EightLayers()
    {
        Engine *engine = clock.engine();
        for (int i = 0; i < MEDIA_LAYER_COUNT; ++i) {
            const LayerContext context(i, "layer");
            layers.push_back(std::make_unique<MediaLayer>(context));
            MediaLayer *layer = layers.back().get();
            connectToClock(*layer, engine, context);
            // The layer is also the receiver, so the drawing is called in the layer's thread and
            // the connection ends with the layer.
            QObject::connect(engine, &Engine::render, layer,
                             [layer](SequenceNumber sequence) { layer->render({}, sequence); });
            layer->setIntensity(1);
        }
        // Received by the first layer and so handled in the thread that processes the events. The
        // two figures are read and reset there too, and need no lock.
        QObject::connect(engine, &Engine::swapBuffer, layers[0].get(), [this, engine] {
            drawn++;
            longestGap = std::max(longestGap, sinceDrawn.restart());
            QMetaObject::invokeMethod(engine, [engine] { engine->verticalSynch(0); });
        });
        // Before the clock starts, because restart() needs a timer that is already running.
        sinceDrawn.start();
        clock.start();
        engine->enableRendering(true);
    }
    // The members go in reverse order, layers before clock. Without the stop, the clock would
    // still run while the layers are being destroyed.
    ~EightLayers() { clock.stop(); }

    // Returns when no layer waits for its picture any more. The events have to be processed
    // meanwhile, since pictures are drawn through them.
    void show(const QString &film)
    {
        // All layers get the film before the first wait, so that the eight open it at the same
        // time.
        for (const auto &layer : layers)
            layer->setMedia(film, 0, -1, PlayMode::LOOP, false, 1);
        while (std::any_of(layers.begin(), layers.end(),
                           [](const auto &layer) { return layer->awaitsPicture(); }))
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }

    // Lets the films run on for at least this long. The time is checked only after an event, so it
    // relies on the running clock to send some, and may take slightly longer.
    static void play(int milliseconds)
    {
        QElapsedTimer time;
        for (time.start(); !time.hasExpired(milliseconds);)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }

    // Frames of the clock, not pictures of single layers: eight layers drawn together count as
    // one.
    int drawn = 0;
    qint64 longestGap = 0; // ms

private:
    // Declared first and so destroyed last, after the layers that are connected to its engine.
    TimingEngine clock;
    std::vector<std::unique_ptr<MediaLayer>> layers;
    QElapsedTimer sinceDrawn;
};

// With -g 1 every frame is a key frame. The path is appended after the split, so that it stays one
// argument even if it contains spaces.
static QString converted_film(const QTemporaryDir &folder)
{
    const QString film = folder.filePath("film.mkv");
    ffmpeg(QString(
               "-f lavfi -i testsrc2=s=1920x1080:r=25:d=3 -f lavfi -i sine=r=44100:d=3 -ac 2 -c:v libvpx-vp9 "
               "-g 1 -deadline realtime -speed 8 -tile-columns 4 -c:a pcm_s16le")
               .split(' ')
           << film);
    return film;
}

// From the choice to the first picture of eight converted films at once, while those before them play. It
// should stay below 110 ms.
static void start_eight_films(benchmark::State &state)
{
    start_application();
    const QTemporaryDir folder;
    const QString film = converted_film(folder);
    // After the folder, so that the layers are gone before their film is deleted.
    EightLayers layers;
    // Not timed: it gives the first iteration films that already play, like the later ones.
    layers.show(film);
    for (auto _ : state) {
        // Half a second of playing between two starts, kept out of the result.
        state.PauseTiming();
        layers.play(500);
        state.ResumeTiming();
        layers.show(film);
    }
}
BENCHMARK(start_eight_films)->Iterations(20)->Unit(benchmark::kMillisecond)->UseRealTime();

// Eight films play while ffmpeg is started 12 times, as for thumbnails: how many of their pictures are drawn,
// and the longest time in ms without one.
static void play_beside_thumbnails(benchmark::State &state)
{
    start_application();
    const QTemporaryDir folder;
    const QString film = converted_film(folder);
    EightLayers layers;
    layers.show(film);
    for (auto _ : state) {
        layers.drawn = 0;
        layers.longestGap = 0;
        // "time" is only the sign that the programs are done, "whole" measures how long they took.
        QElapsedTimer time, whole;
        time.start();
        whole.start();
        // In a thread of its own, because it blocks while it waits for each program, and this
        // thread has to go on drawing.
        std::thread maker([&] {
            for (int i = 0; i < 12; i++) {
                ChildProgram program;
                // One picture of 100 by 56. Each run overwrites the same file, hence -y.
                program.start(
                    {"ffmpeg", "-v", "error", "-y", "-i", film, "-frames:v", "1", "-s", "100x56", "t.jpg"},
                    folder.path());
                while (!program.waitForEnd(100)) {
                }
            }
            // Posted to the application's thread, where "time" is read, so the two never touch it
            // at once. The event also wakes the loop below if it is waiting.
            QMetaObject::invokeMethod(qApp, [&time] { time.invalidate(); });
        });
        while (time.isValid())
            layers.play(1);
        state.counters["freeze_ms"] = double(layers.longestGap);
        // The part of the 25 frames a second that was drawn: 90 in 4 seconds, where 100 were due,
        // give 0.9.
        state.counters["shown"] = layers.drawn / (double(whole.elapsed()) / 1000 * 25);
        // The thread uses variables of this iteration, and a std::thread that is destroyed without
        // a join ends the program.
        maker.join();
    }
}
BENCHMARK(play_beside_thumbnails)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

// A DMX frame with the levels of the last one, from the input to all layers. It comes every 30 ms, and should
// cost less than 20 us.
static void unchanged_dmx(benchmark::State &state)
{
    start_application();
    const QTemporaryDir data;
    datadir_use(data.path());
    engine_set_universes(2);
    prog_memory_init();
    MediaLibrary library(data.filePath("index.csv"));
    Configuration configuration;
    ElapsedTimeSource clock;
    VideoWindow window(nullptr, configuration, &clock);
    QString error;
    if (!window.initialiseGLContext(error))
        return state.SkipWithError(qPrintable(error));

    // Declared before the decoder, so that the layers outlive the controllers that point to them.
    std::vector<std::unique_ptr<MediaLayer>> layers;
    DMXDecoder decoder(&configuration, &clock);
    for (int i = 0; i < MEDIA_LAYER_COUNT; ++i) {
        const LayerContext context(i, "layer");
        layers.push_back(std::make_unique<MediaLayer>(context));
        decoder.setLayer(i, new MediaLayerPersonality(context),
                         new MediaLayerController(context, layers.back().get(), &library));
    }
    // The text slot has a personality but no controller here, so its part of the cost is the
    // decoding alone.
    decoder.setLayer(DMXDecoder::TEXT_SLOT, new TextLayerPersonality, nullptr);
    decoder.setLayer(DMXDecoder::OUTPUT_SLOT, new OutputLayerPersonality,
                     new OutputLayerController(&window, &library));
    for (int i = 0; i < DMXDecoder::SLOT_COUNT; ++i)
        decoder.setControllerEnabled(i, true);
    // After all slots are filled and enabled, and once for the whole run: only decode() is timed.
    // Nothing changes a level between the rounds.
    decoder.build();
    for (auto _ : state)
        decoder.decode();
    decoder.unbuild();
}
BENCHMARK(unchanged_dmx)->Unit(benchmark::kMicrosecond);
