/*
 * Copies the capture and DMX settings of the controller's feeds into plain records and back, and
 * keeps a file up to date with them. FeedKeeper looks on a timer: it puts a SavedFeeds in place,
 * has the settings written as text, and saves that text when it differs from the text it saved
 * last. In the other direction, setFeed() clamps its numbers here, while setOutput() leaves the
 * ranges of the DMX settings to the engine.
 */
#include "media/src/capture/feeds/saved_feeds.h"

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/text/text.h"
#include "media/src/capture/feeds/controller.h"
#include "media/src/capture/output/dmx_output_engine.h"

#include <QFile>

namespace ScreenCapture
{

static Feed &feed_at(int index)
{
    return Controller::instance().feed(uint(index));
}

int SavedFeeds::count() const
{
    return int(Controller::instance().feedCount());
}

CaptureFeed SavedFeeds::feed(int index) const
{
    const Feed &live = feed_at(index);
    CaptureFeed saved = {};
    saved.screen = live.screen();
    live.captureArea().getRect(&saved.x, &saved.y, &saved.width, &saved.height);
    saved.keep_aspect_ratio = live.keepAspectRatio();
    saved.output_width = live.outputWidth();
    saved.output_height = live.outputHeight();
    saved.frames_per_second = int(live.framesPerSecond());
    qstr_to_cbuf(live.name(), saved.name, sizeof saved.name);
    saved.bilinear = live.useBilinearScaling();
    return saved;
}

void SavedFeeds::setFeed(int index, const CaptureFeed &saved)
{
    constexpr int largestScreen = 16384;
    Controller::instance().resizeFeeds(uint(index));
    Feed &live = feed_at(index);
    // Each number is clamped before it reaches the feed: a width of 0 becomes 1, and a screen of
    // -1 becomes 0. Areas and outputs are at least 1 wide and high, but a frame rate of 0 is let
    // through.
    live.setScreen(std::clamp(saved.screen, 0, Feed::MAX_SCREENS - 1));
    live.setCaptureAreaUnchecked(std::clamp(saved.x, 0, largestScreen), std::clamp(saved.y, 0, largestScreen),
                                 std::clamp(saved.width, 1, largestScreen),
                                 std::clamp(saved.height, 1, largestScreen));
    live.setKeepAspectRatio(saved.keep_aspect_ratio);
    live.setOutputWidth(std::clamp(saved.output_width, 1, Feed::MAX_OUTPUT_SIZE));
    live.setOutputHeight(std::clamp(saved.output_height, 1, Feed::MAX_OUTPUT_SIZE));
    live.setFramesPerSecond(uint(std::clamp(saved.frames_per_second, 0, Feed::MAX_FPS)));
    live.setName(QString::fromUtf8(saved.name));
    live.setUseBilinearScaling(saved.bilinear);
}

CaptureOutput SavedFeeds::output(int index) const
{
    const auto engine = feed_at(index).dmxEngine();
    const DmxSettings settings = engine->settings();
    CaptureOutput saved = {};
    saved.enabled = engine->enabled;
    saved.intensity = engine->intensity;
    saved.protocol = settings.outputType;
    saved.start_universe = settings.startUniverse;
    qstr_to_cbuf(engine->pixelLayout(), saved.pixel_layout, sizeof saved.pixel_layout);
    saved.columns = settings.width;
    saved.rows = settings.height;
    saved.start_address = settings.startAddress;
    saved.spacing = settings.spacing;
    saved.by_show = settings.advanced;
    qstr_to_cbuf(engine->showFile(), saved.show_file, sizeof saved.show_file);
    saved.grid = engine->gridNumber();
    return saved;
}

void SavedFeeds::setOutput(int index, const CaptureOutput &saved)
{
    Feed &live = feed_at(index);
    const auto engine = live.dmxEngine();
    engine->setPixelLayout(QString::fromUtf8(saved.pixel_layout));
    engine->setSettings({OutputType(saved.protocol), saved.start_universe, saved.by_show, saved.columns,
                         saved.rows, saved.start_address, saved.spacing});
    // This drops the grid that the engine holds, so it is read anew even when path and number are
    // the same.
    engine->setShowFile(QString::fromUtf8(saved.show_file), saved.grid);
    live.setDmxIntensity(saved.intensity);
    live.setDmxEnabled(saved.enabled);
}

// ---- The file --------------------------------------------------------------------------------------------

FeedKeeper::FeedKeeper(const QString &path) : path(path)
{
    constexpr int interval = 2000;
    QFile file(path);
    // Starting from the file's content spares a write when nothing has changed. If it can't be
    // opened, `kept` stays empty, and the first text that isn't empty is saved.
    if (file.open(QIODevice::ReadOnly))
        kept = file.readAll();
    // The callback just raises a flag, and the next look tries again. `saver` is declared after
    // `hasFailed`, so it is destroyed first.
    saver.onFailure = [this](const QString &) { hasFailed = true; };
    startTimer(interval, Qt::CoarseTimer);
}

void FeedKeeper::look()
{
    // Must live until the text is written: its constructor sets `capture_feeds`, and its
    // destructor clears it.
    const SavedFeeds feeds;
    const QByteArray now = written_text(status_print_capture_settings);
    if (now != kept || hasFailed.exchange(false)) // after a failure try again: the disk may have room by now
        saver.save(path, kept = now);
}

} // namespace ScreenCapture
