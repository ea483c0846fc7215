// Asks media servers for live pictures, and puts those that come into the table.

#include <QBuffer>
#include <QImageReader>
#include <png.h>

#include "engine/citp/engine_view.h"
#include "engine/foundation/host/variants.h"
#include "engine/foundation/time/engine_tick.h"
#include "sceniva/scene/msex/client.h"

namespace
{

// A few bytes can stand for a picture of gigabytes.
constexpr int64_t FRAME_PIXELS_MAX = 2048 * 2048;

// Qt lets the library write each error to the terminal, and a broken stream has many a second.
QImage decode_png_frame(const MsexImageData &image)
{
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    QImage picture;
    if (png_image_begin_read_from_memory(&png, image.bytes.data(), image.bytes.size()) &&
        png.width == image.width && png.height == image.height) {
        png.format = PNG_FORMAT_RGBA;
        picture = QImage(image.width, image.height, QImage::Format_RGBA8888);
        if (!png_image_finish_read(&png, nullptr, picture.bits(), picture.bytesPerLine(), nullptr))
            picture = {};
    }
    png_image_free(&png);
    return picture;
}

QImage decode_jpeg_frame(const MsexImageData &image)
{
    QByteArray bytes =
        QByteArray::fromRawData(reinterpret_cast<const char *>(image.bytes.data()), int(image.bytes.size()));
    QBuffer buffer(&bytes);
    QImageReader reader(&buffer, "jpeg");
    reader.setAutoDetectImageFormat(false);
    return reader.size() == QSize(image.width, image.height) ? reader.read() : QImage();
}

QImage decode_frame(const MsexImageData &image, int version)
{
    const int64_t pixels = int64_t(image.width) * image.height;
    if (!pixels || pixels > FRAME_PIXELS_MAX)
        return {};
    if (citp_is_jpeg(image.format))
        return decode_jpeg_frame(image);
    if (image.format == citp_code("PNG "))
        return decode_png_frame(image);
    if (image.format != citp_code("RGB8") || std::ssize(image.bytes) < 3 * pixels)
        return {};
    // MSEX 1.0 has blue first.
    const QImage::Format order = version ? QImage::Format_RGB888 : QImage::Format_BGR888;
    return QImage(image.bytes.data(), image.width, image.height, 3 * image.width, order).copy();
}

// The layer that has the source and room for its picture, or MEDIA_OUTPUT.
std::optional<int> layer_of_source(const MsexSlot &row, const MediaServerEntry &entry, uint16_t source)
{
    if (source == row.main_source && entry.preview)
        return MEDIA_OUTPUT;
    for (int layer = 0; layer < MSEX_LAYER_SOURCES; ++layer)
        if (row.layer_sources[size_t(layer)] == source && entry.layers[layer].thumbnail)
            return layer;
    return {};
}

void store_frame(int slot, int layer, const QImage &picture)
{
    const QImage pixels = picture.convertToFormat(QImage::Format_RGBA8888);
    const std::lock_guard lock(media_preview_lock);
    MediaServerEntry &entry = media_servers[slot];
    Bitmap *&bitmap = layer == MEDIA_OUTPUT ? entry.preview : entry.layers[layer].thumbnail;
    // The bitmap is gone when another show was opened meanwhile.
    if (bitmap && media_copy_picture(bitmap, pixels))
        entry.flags |= MEDIA_HAS_PREVIEW;
}

void count_frame(MsexSlot &row)
{
    const uint64_t tick = engine_view().tick;
    if (double(tick - row.period_start) >= TICKS_PER_SECOND) {
        row.frames_per_period = std::exchange(row.frames, 0);
        row.period_start = tick;
    }
    ++row.frames;
}

void send_request_for(int slot, const MediaServerEntry &entry, int source, int flags)
{
    constexpr int frames_per_second = 24, seconds = 10;
    const bool moving = flags & MSEX_STREAM_MOVING;
    MsexPacket packet;
    msex_packet_begin(&packet, entry.sub_type > 1 ? 1 : 0, citp_code("RqSt"));
    msex_put_u16(&packet, source);
    msex_put_u32(&packet, entry.has(MEDIA_JPEG_FRAMES) ? citp_code("JPEG") : citp_code("RGB8"));
    msex_put_u16(&packet, entry.preview_width);
    msex_put_u16(&packet, entry.preview_height);
    msex_put_u8(&packet, moving ? frames_per_second : 1);
    msex_put_u8(&packet, moving ? seconds : 0);
    msex_send_message(slot, &packet);
}

bool request_layer(int slot, const MediaServerEntry &entry, int layer, int flags)
{
    if (layer < 0 || layer >= std::min<int>(entry.layer_count, MSEX_LAYER_SOURCES))
        return false;
    const std::optional<uint16_t> source = msex_slot(slot).layer_sources[size_t(layer)];
    if (!source || !entry.layers[layer].thumbnail)
        return false;
    send_request_for(slot, entry, *source, flags);
    return true;
}

} // namespace

bool msex_send_message(int slot, MsexPacket *packet)
{
    CitpConnection *link = &msex_slot(slot).link;
    if (link->socket && msex_send(link, packet))
        return true;
    msex_close_socket(slot);
    return false;
}

bool msex_request_sources(int slot)
{
    MsexPacket packet;
    msex_packet_begin(&packet, 0, citp_code("GVSr"));
    return msex_send_message(slot, &packet);
}

void msex_send_stream_request(int slot, int sourceId, int flags)
{
    send_request_for(slot, media_server_copy(slot), sourceId, flags);
}

void msex_request_main_stream(int slot)
{
    MsexSlot &row = msex_slot(slot);
    if (!row.main_source) {
        msex_request_sources(slot);
        return;
    }
    msex_send_stream_request(slot, row.main_source, MSEX_STREAM_MOVING);
    row.main_requested = engine_view().tick;
}

int msex_request_streams(int slot, int source, int flags)
{
    const MediaServerEntry entry = media_server_copy(slot);
    const MsexSlot &row = msex_slot(slot);
    if (!row.main_source || !entry.preview) // opening a show takes the pictures away
        msex_request_sources(slot);
    if (entry.type == MEDIA_TYPE_ONE_OUTPUT) {
        for (const int output : msex_output_slots(entry.address))
            if (output >= slot)
                send_request_for(slot, entry, msex_slot(output).main_source, flags);
        return 1;
    }
    if (source != MEDIA_OUTPUT)
        return request_layer(slot, entry, source, flags);
    if (!entry.preview)
        return 0;
    send_request_for(slot, entry, row.main_source, flags);
    for (int layer = 0; flags & MSEX_STREAM_LAYERS && layer < MSEX_LAYER_SOURCES; ++layer)
        request_layer(slot, entry, layer, flags);
    return 1;
}

int msex_connect_and_request(int slot, int source, int flags)
{
    const MsexSlot &row = msex_slot(slot);
    const auto attempt_before = row.last_attempt;
    if (!row.link.socket && !msex_connect_via_peers(slot, false)) {
        if (!row.connecting && row.last_attempt != attempt_before)
            media_log(slot, "Could not connect to MSEX");
        return 0;
    }
    if (!row.link.unsent()) // while a request is unsent, the server isn't reading
        msex_request_streams(slot, source, flags);
    msex_poll_messages(slot);
    return 1;
}

void msex_take_frame(int slot, int version, const MsexFrame &frame)
{
    MediaServerEntry entry = media_server_copy(slot);
    if (entry.type == MEDIA_TYPE_ONE_OUTPUT) {
        const std::vector<int> outputs = msex_output_slots(entry.address);
        if (frame.source >= outputs.size())
            return;
        slot = outputs[frame.source];
        entry = media_server_copy(slot);
    }
    const std::optional<int> layer = layer_of_source(msex_slot(slot), entry, frame.source);
    if (!layer)
        return;
    const QImage picture = decode_frame(frame.image, version);
    if (!picture.isNull())
        store_frame(slot, *layer,
                    picture.scaled(picture.size().boundedTo({entry.preview_width, entry.preview_height})));
    count_frame(msex_slot(slot));
}
