// What the text layer, the status display and the pixel map cost the drawing thread. Start it inside
// tools/stage: the pixel map broadcasts.
#include "bench/media/application.h"
#include "engine/dmxnet/artnet/artnet.h"
#include "engine/show/settings/data_dir.h"
#include "engine/startup/startup.h"
#include "media/src/base/configuration.h"
#include "media/src/playback/dmx/media_layer_personality.h"
#include "media/src/render/overlays/hud_grid.h"
#include "media/src/render/pixelmap/pixmap.h"
#include "media/src/render/text/text_file.h"
#include "media/src/render/text/text_layer.h"
#include "media/src/render/output/video_window.h"
#include "media/src/shell/hud/hud_layer.h"
#include "media/src/shell/hud/hud_manager.h"

#include <QDir>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace
{
constexpr float FRAME_SECONDS = 0.04f;

void write_file(const QString &path, const QByteArray &bytes)
{
    QFile file(path);
    if (file.open(QIODevice::WriteOnly))
        file.write(bytes);
}

// An output with 500 lines of scrolling text, laid out for 1080p. Its window is tiny, so that a software
// renderer has next to nothing to do.
struct Extras {
    Extras()
    {
        QDir::setCurrent(data.path());
        datadir_use(data.path());
        pickLocalAddress();
        artnet_open_socket();
        window.resize(16, 9);
        QString error;
        window.initialiseGLContext(error);
        window.setEnabled(true);

        QByteArray lines;
        for (int i = 0; i < 500; ++i)
            lines += "Zeile " + QByteArray::number(i) + ": Grüße an alle, die hinter der Bühne stehen\n";
        write_file("credits.txt", lines);
        text = std::make_shared<TextLayer>(window.context(), &clock);
        text->setScreenSize({1920, 1080});
        text->setBorder(0.1f);
        text->setVerticalLines(12);
        text->setText(readTextFile("credits.txt"));
        text->scroller.setSpeedAndDirection(SCROLL_UP, 2);
    }

    void mapPixels(int areas, int universes)
    {
        QByteArray lines;
        for (int i = 0; i < areas; ++i)
            lines +=
                QString("%1,0,170,%2,0,%3,1,0.01\n").arg(i).arg(universes / areas).arg(i * 0.01).toLatin1();
        write_file("pixmaps.csv", lines);
        pixmap.users = {&window};
        pixmap.source = &window;
        pixmap.loadSettings();
    }

    const QTemporaryDir data;
    const Configuration configuration;
    ElapsedTimeSource clock;
    VideoWindow window{nullptr, configuration, &clock};
    std::shared_ptr<TextLayer> text;
    Pixmap pixmap;
};
} // namespace

// One frame of 25 a second with the text, the status display and 64 universes in so many areas. Its processor
// time should stay below 4 ms.
static void text_hud_and_pixel_map(benchmark::State &state)
{
    start_application();
    Extras extras;
    VideoWindow &window = extras.window;
    HUDLayer hud(window.context());
    HUDGrid grid(window.context());
    HUDManager manager(&hud, &grid, &window.pixmapPreview);
    MediaLayerPersonality personality(LayerContext(0, ""));
    hud.setSize({1024, 768});
    manager.addPersonality(&personality);
    manager.setHud(16);
    extras.mapPixels(int(state.range(0)), 64);
    window.addLayer(extras.text);
    window.connectOverlay(&hud);
    window.attachOutput();

    SequenceNumber frame = 0;
    for (auto _ : state) {
        extras.text->geometryChanged();
        extras.text->scroller.advanceBy(FRAME_SECONDS);
        window.renderLayers(++frame);
        extras.pixmap.output();
        if (frame % 3 == 0) // every 30 ms
            extras.pixmap.output();
        if (frame % 5 < 2) // every 100 ms
            manager.update();
    }
}
BENCHMARK(text_hud_and_pixel_map)->Arg(1)->Arg(8)->Arg(64)->Iterations(300)->Unit(benchmark::kMillisecond);

// The one frame in which the text's texture moves on. It has to fit into a frame's time.
static void text_repaint(benchmark::State &state)
{
    start_application();
    Extras extras;
    for (auto _ : state) {
        extras.text->scroller.advanceBy(10);
        extras.text->render({}, 0);
    }
}
BENCHMARK(text_repaint)->Unit(benchmark::kMillisecond);

// A DMX frame that changes nothing: the text isn't laid out again.
static void unchanged_text(benchmark::State &state)
{
    start_application();
    Extras extras;
    for (auto _ : state)
        extras.text->geometryChanged();
}
BENCHMARK(unchanged_text);
