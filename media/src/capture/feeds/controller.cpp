/*
 * Keeps the feeds and carries their pictures between two threads. A feed's newImage signal hands a
 * picture to the media worker; streamFrame() encodes one on the media thread and posts the outcome
 * back to the feed. The list of feeds belongs to the controller's thread, so the media thread
 * reads a copy of ids and names instead, which listSources() renews under sourcesMutex. A timer
 * drives the engine's clock.
 */
#include "media/src/capture/feeds/controller.h"

#include "engine/foundation/host/logger.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/services/media_servers.h"
#include "media/src/base/engine_setup.h"
#include "media/src/msex/media_worker.h"
#include "media/src/msex/picture_data.h"

namespace ScreenCapture
{

static Controller *the_controller;

Controller &Controller::instance()
{
    // Not guarded by a lock. The thread of the first call becomes the controller's own, on which
    // its timer and the calls posted to it run.
    if (!the_controller)
        the_controller = new Controller;
    return *the_controller;
}

bool Controller::exists()
{
    return the_controller;
}

Controller::Controller()
{
    constexpr int interval = 30;
    startTimer(interval, Qt::CoarseTimer);
}

// The window must not wait while the "DMX Thread" has the engine: ticks that are missed then are made up for
// later.
void Controller::timerEvent(QTimerEvent *)
{
    ++ticksDue;
    // When two timer events find the mutex taken and the third gets it, media_task_tick() runs
    // once and engine_tick grows by 3.
    const std::unique_lock lock(enginePassMutex, std::try_to_lock);
    if (!lock)
        return;
    media_task_tick();
    engine_tick += uint64_t(std::exchange(ticksDue, 0));
}

// ---- The list --------------------------------------------------------------------------------------------

uint Controller::addFeed(std::unique_ptr<Feed> added)
{
    added->setId(feedCount());
    connectFeed(*added);
    feeds.push_back(std::move(added));
    listSources();
    return feedCount() - 1;
}

void Controller::removeFeed(uint index)
{
    if (index < feedCount())
        feeds.erase(feeds.begin() + index);
    // Keeps ids equal to places: when feed 1 of 0 to 3 goes, the old 2 and 3 become 1 and 2.
    for (uint i = 0; i < feedCount(); ++i)
        feeds[i]->setId(i);
    listSources();
}

void Controller::resizeFeeds(uint index)
{
    if (index < feedCount()) {
        feeds[index] = std::make_unique<Feed>(index);
        connectFeed(*feeds[index]);
        listSources();
    }
    // Runs only for an index past the end: with 2 feeds and index 4 it adds 2, 3 and 4.
    while (feedCount() <= index)
        addFeed(std::make_unique<Feed>(feedCount()));
}

void Controller::connectFeed(const Feed &added)
{
    connect(&added, &Feed::nameChanged, this, &Controller::listSources);
    // Pictures that come faster than they are encoded are dropped, so that they don't pile up.
    const auto waiting = std::make_shared<std::atomic<bool>>(false);
    connect(&added, &Feed::newImage, this, [waiting](uint id, const QImage &image) {
        MediaWorker *worker = media_worker_instance();
        // A true from exchange() means that a picture of this feed still waits, so the new one is
        // dropped. Without a worker the flag stays untouched, as nobody would clear it.
        if (!worker || waiting->exchange(true))
            return;
        // Runs on the worker's thread. The flag is cleared before streamImage(), so one picture
        // may wait while another is being worked on.
        QMetaObject::invokeMethod(worker, [=] {
            *waiting = false;
            worker->streamImage(int(id), image);
        });
    });
}

void Controller::listSources()
{
    constexpr int none = 255; // the number for "no physical output" and "no layer"
    const QMutexLocker lock(&sourcesMutex);
    sources.clear();
    for (const auto &listed : feeds)
        sources.push_back({int(listed->id()), listed->name(), none, none});
}

// ---- The stream ------------------------------------------------------------------------------------------

std::vector<MsexVideoSource> Controller::videoSources() const
{
    const QMutexLocker lock(&sourcesMutex);
    return sources;
}

static QByteArray raw_frame(int source, const QImage &image, QImage::Format order, int capacity)
{
    // Counted in 64 bits, 3 bytes a pixel. With the 65469 bytes of streamFrame(), 160 x 128 needs
    // 61440 and fits; 200 x 110 needs 66000 and doesn't.
    if (qint64(image.width()) * image.height() * 3 <= capacity)
        return packedPixels(image, order);
    log_printf(LEVEL_ERROR, "Image too big(%dx%d) to stream, source %d", image.width(), image.height(),
               source);
    return {};
}

static QByteArray compressed_frame(int source, const QImage &image, const char *format, int capacity)
{
    // The size is known only after the compression, so the check has to follow it.
    const QByteArray data = compressedImage(image, format);
    if (!data.isEmpty() && data.size() <= capacity)
        return data;
    log_printf(LEVEL_ERROR, "Image data (%dx%d) too big %d > %d, source %d", image.width(), image.height(),
               data.size(), capacity, source);
    return {};
}

QByteArray Controller::encodeFrame(int source, const QImage &image, FrameFormat format, int capacity)
{
    const QImage::Format order = format == FORMAT_RGB ? QImage::Format_RGB888 : QImage::Format_BGR888;
    // Relies on the order of FrameFormat, where the raw formats stand before the compressed ones.
    const QByteArray data =
        format <= FORMAT_BGR
            ? raw_frame(source, image, order, capacity)
            : compressed_frame(source, image, format == FORMAT_JPEG ? "JPEG" : "PNG", capacity);
    QMetaObject::invokeMethod(this, [this, index = uint(source), failed = data.isEmpty()] {
        // The feed may have been removed while this call was waiting. A negative source is a huge
        // number here and is dropped too.
        if (index >= feedCount())
            return;
        feeds[index]->setError(Feed::ImageTooBig, failed);
        feeds[index]->frameSent();
    });
    return data;
}

std::optional<MsexPicture> Controller::streamFrame(int source, const QImage &image, uint32_t format)
{
    // The room in a UDP datagram behind the headers of a stream frame.
    constexpr int capacity = 65507 - 38;
    const bool jpeg = citp_is_jpeg(format);
    const QByteArray data = encodeFrame(source, image, jpeg ? FORMAT_JPEG : FORMAT_RGB, capacity);
    if (data.isEmpty())
        return {};
    return MsexPicture{jpeg ? format : citp_code("RGB8"), image.width(), image.height(), data};
}

} // namespace ScreenCapture
