// The answers of LED processors: their description and their preview.
#include "engine/services/devices/megapixel_vr.h"

#include <QBuffer>
#include <QImageReader>
#include <QJsonDocument>
#include <QSet>
#include <algorithm>
#include <cstring>

#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/bitmap.h"
#include "engine/foundation/text/text.h"
#include "engine/services/online/http.h"

static constexpr int PREVIEW_WIDTH = 1920;
static constexpr int PREVIEW_HEIGHT = 1080;
static constexpr size_t MOST_RECEIVERS = 16384; // of one processor
static constexpr double LARGEST_DISPLAY = 1e6;  // pixels along one side

static void refresh_processor_windows()
{
    constexpr int WINDOWS_THAT_SHOW_PROCESSORS[] = {4, 28};
    for (const int window : WINDOWS_THAT_SHOW_PROCESSORS)
        host_refresh_window(window);
}

int MegapixelVR::entryOf(const QNetworkReply *reply)
{
    // When two entries share an address, the answer counts for the first.
    for (int entry = 0; entry < MEDIA_SERVERS; ++entry)
        if (isFrom(reply, media_servers[entry].address))
            return entry;
    logUnknownHost(reply);
    return -1;
}

void MegapixelVR::onInfoReply()
{
    QNetworkReply *reply = currentReply();
    // A failed request leaves last_sent_tick alone, so the group's next change waits out the whole
    // send period.
    if (reply->error() != QNetworkReply::NoError) {
        if (reply->error() != QNetworkReply::UnknownNetworkError)
            host_log_debug("Megapixel error %i:%s", int(reply->error()),
                           http_request_body(reply).constData());
        return;
    }
    const QJsonDocument answer = QJsonDocument::fromJson(http_read_answer(reply));
    if (answer.isNull())
        return;
    // Tested first to spare the formatting of a whole answer that nobody would read.
    if (Logger::isEnabled(LEVEL_DEBUG))
        host_log_debug("Megapixel got: %s", answer.toJson().constData());
    const int entry = entryOf(reply);
    if (entry < 0)
        return;
    if (answer.object().contains("sys"))
        refresh_processor_windows();
    takeDescription(entry, answer["dev"].toObject());
    // An answer releases all groups of the entry, not just the one that was sent:
    // applyGroupControl takes 0 as leave to send the next change without waiting.
    for (MegapixelGroup &group : processors[entry].groups)
        group.last_sent_tick = 0;
}

void MegapixelVR::takeDescription(int entry, const QJsonObject &device)
{
    // An answer without a display keeps the size known so far. A width or height that is missing
    // or negative becomes 0, which applyGroupControl treats as not yet described.
    if (const QJsonValue display = device["display"]; display.isObject()) {
        Processor &processor = processors[entry];
        processor.x = display["x"].toDouble();
        processor.y = display["y"].toDouble();
        processor.width = std::clamp(display["width"].toDouble(), 0.0, LARGEST_DISPLAY);
        processor.height = std::clamp(display["height"].toDouble(), 0.0, LARGEST_DISPLAY);
    }
    // Has to run before the names are read, because it creates the groups they are stored in. The
    // name of a group that isn't known is passed over.
    takeReceivers(entry, device["receivers"].toObject());
    const QJsonObject groups = device["groups"].toObject();
    for (const QString &key : groups.keys()) {
        const QJsonValue name = groups[key]["name"];
        MegapixelGroup *group = findGroup(entry, key.toInt());
        if (group && !name.isUndefined())
            qstr_to_cbuf(name.toString(), group->name, sizeof group->name);
    }
}

// A receiver that is known keeps its first position: later answers tell where the console has moved it.
void MegapixelVR::takeReceivers(int entry, const QJsonObject &described)
{
    std::vector<MegapixelReceiver> &receivers = processors[entry].receivers;
    // Collected once, so that each described key needs one lookup instead of a walk over up to
    // 16384 receivers.
    QSet<QString> known;
    for (const MegapixelReceiver &receiver : receivers)
        known += receiver.key;
    for (const QString &key : described.keys()) {
        if (known.contains(key) || receivers.size() >= MOST_RECEIVERS)
            continue;
        const QJsonValue receiver = described[key], info = receiver["info"];
        receivers.push_back({uint8_t(entry), key, receiver["x"].toDouble(), receiver["y"].toDouble(),
                             info["pixelsW"].toInt(), info["pixelsH"].toInt(), receiver["groupId"].toInt()});
        // The reference holds during the call, since joinGroup may grow the groups but not the
        // receivers.
        joinGroup(receivers.back());
    }
}

void MegapixelVR::joinGroup(const MegapixelReceiver &receiver)
{
    // Group ids are stored in a byte, where 256 would turn into 0. A receiver outside the range
    // stays in the list without a group.
    if (receiver.group_id < 0 || receiver.group_id > UINT8_MAX)
        return;
    MegapixelGroup *group = findGroup(receiver.entry, receiver.group_id);
    if (!group)
        group = &addGroup(receiver.entry, uint8_t(receiver.group_id));
    // A new group starts at MEGAPIXEL_NO_POSITION, so its first receiver normally sets the
    // minimum: positions 200 and then 120 leave 120.
    group->min_x = std::min(group->min_x, receiver.x);
    group->min_y = std::min(group->min_y, receiver.y);
}

// Null when the preview is no JPEG or too large, which its header tells before any memory is spent.
static QImage decode_processor_preview(QByteArray jpeg)
{
    QBuffer buffer(&jpeg);
    buffer.open(QIODevice::ReadOnly);
    QImageReader reader(&buffer, "JPG");
    const QSize size = reader.size();
    // The limit is on the area, 1920 * 1080 = 2073600 pixels, so an upright 1080 by 1920 passes.
    // An unreadable header gives the size -1 by -1, whose product 1 passes too; read() then
    // returns a null image.
    if (qint64(size.width()) * size.height() > PREVIEW_WIDTH * PREVIEW_HEIGHT)
        return {};
    return reader.read().convertToFormat(QImage::Format_RGBA8888);
}

static bool store_processor_preview(MediaServerEntry &server, const QImage &image)
{
    // Held until the return, so that the picture and its two marks change together for others who
    // take this lock.
    const std::lock_guard lock(media_preview_lock);
    Bitmap *&bitmap = server.preview;
    if (!bitmap)
        host_log_debug("Megapixel preview width %i height %i", image.width(), image.height());
    // A failed copy sets neither mark, and the caller then leaves the windows alone.
    if (!media_copy_picture(bitmap, image))
        return false;
    server.flags |= MEDIA_HAS_PREVIEW;
    server.new_preview = 1;
    return true;
}

void MegapixelVR::onPreviewReply()
{
    QNetworkReply *reply = goodReply();
    // A failed reply and an unknown sender both end as -1, so reply isn't null behind the test.
    const int entry = reply ? entryOf(reply) : -1;
    if (entry < 0)
        return;
    const QImage image = decode_processor_preview(http_read_answer(reply));
    // The preview lock is free again by the time the windows are refreshed.
    if (!image.isNull() && store_processor_preview(media_servers[entry], image))
        refresh_processor_windows();
}
