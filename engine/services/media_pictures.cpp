// The live pictures of media servers, and the folders of their thumbnails.

#include <QDir>
#include <algorithm>
#include <cstring>

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "engine/foundation/tables/bitmap.h"
#include "engine/foundation/text/text.h"
#include "engine/services/media_servers.h"
#include "engine/show/settings/data_dir.h"

namespace
{

// The renderer asks in every frame. While the picture stays it gets the same image, and uploads nothing.
struct HandedPreview {
    // The bitmap's update_count when the image was copied; 0 goes with a null image.
    uint32_t update_count = 0;
    QImage image;
};
// Used under media_preview_lock, like the table itself.
HandedPreview handed_previews[MEDIA_SERVERS];

// The caller holds media_preview_lock. The mutex can't be taken twice by one thread, so this
// doesn't lock. Each pointer is set to null as its bitmap is freed, so a second call frees nothing
// twice.
void free_server_images(int server)
{
    MediaServerEntry &entry = media_servers[server];
    free_bitmap(std::exchange(entry.preview, nullptr));
    entry.preview_valid = 0;
    entry.flags &= ~MEDIA_HAS_PREVIEW;
    for (MediaLayerEntry &layer : entry.layers) {
        free_bitmap(std::exchange(layer.thumbnail, nullptr));
        layer.thumbnail_flags = 0;
    }
    handed_previews[server] = {};
}

bool bitmap_holds(const Bitmap *bitmap, int width, int height)
{
    // Pixels are compared, not sides: a bitmap of 200 by 100 also holds 100 by 200. Whoever reuses
    // it for another shape must set width and height, as media_copy_picture does.
    return bitmap && bitmap->pixels && bitmap->width * bitmap->height >= width * height;
}

QImage image_of_bitmap(const Bitmap *bitmap)
{
    if (!bitmap || !bitmap->pixels || !bitmap->update_count)
        return {};
    const auto *pixels = reinterpret_cast<const uchar *>(bitmap->pixels);
    // QImage only borrows these pixels. The deep copy lets the image outlive the lock and the
    // bitmap.
    return QImage(pixels, bitmap->width, bitmap->height, QImage::Format_RGBA8888).copy();
}

QImage preview_image(int server)
{
    const Bitmap *bitmap = media_servers[server].preview;
    HandedPreview &handed = handed_previews[server];
    const uint32_t count = bitmap ? bitmap->update_count : 0;
    // While the count stays at 7, say, the same shared image goes out; when media_copy_picture
    // makes it 8, the pixels are copied once more.
    if (count != handed.update_count)
        handed = {count, image_of_bitmap(bitmap)};
    return handed.image;
}

bool gives_pictures(const MediaServerEntry &entry)
{
    // Both flags are needed, except for the program's own local server, which has no address.
    return entry.has(MEDIA_ENABLED | MEDIA_REQUEST_WANTED) ||
           (media_runs_local_server() && entry.is_local() && !entry.address);
}

// The name comes from a show file, and the folder can be emptied: it must not lead elsewhere.
QString thumb_folder_name(const MediaServerEntry &entry)
{
    if (media_runs_local_server() && entry.is_local() && !entry.address)
        return "local";
    // A name that fills its field has no terminating zero, so the length is bounded by the field.
    const QString name =
        fs_safe_name(QString::fromUtf8(entry.name, int(strnlen(entry.name, sizeof entry.name))));
    return name.isEmpty() && entry.address ? ip_to_qstring(entry.address) : name;
}

} // namespace

void media_free_images(int server)
{
    const std::lock_guard lock(media_preview_lock);
    free_server_images(server);
}

void media_server_store(int server, const MediaServerEntry &entry)
{
    const std::lock_guard lock(media_preview_lock);
    // The old pictures go first, as the assignment overwrites the only pointers to them. The
    // pointers in the new entry are taken as they are, so it must not share pictures with another
    // slot.
    free_server_images(server);
    media_servers[server] = entry;
    media_servers[server].number = uint16_t(server);
}

void media_set_preview_size(int server, int width, int height)
{
    const std::lock_guard lock(media_preview_lock);
    // A width of 640 becomes 200, one of 50 becomes 100. Existing bitmaps stay until
    // media_preview_buffer finds them too small.
    media_servers[server].preview_width = uint16_t(std::clamp(width, MEDIA_PREVIEW_MIN, MEDIA_PREVIEW_MAX));
    media_servers[server].preview_height = uint16_t(std::clamp(height, MEDIA_PREVIEW_MIN, MEDIA_PREVIEW_MAX));
}

Bitmap *media_preview_buffer(int server, int layer)
{
    const std::lock_guard lock(media_preview_lock);
    MediaServerEntry &entry = media_servers[server];
    // A reference to the table's pointer, so that a new bitmap lands in the entry. The layer isn't
    // checked: it must be MEDIA_OUTPUT or below MEDIA_LAYERS.
    Bitmap *&bitmap = layer == MEDIA_OUTPUT ? entry.preview : entry.layers[layer].thumbnail;
    if (bitmap_holds(bitmap, entry.preview_width, entry.preview_height))
        return bitmap;
    free_bitmap(bitmap);
    bitmap = alloc_bitmap(0, entry.preview_width, entry.preview_height, 0);
    // The new bitmap has a count of its own, which could equal the remembered one and bring back
    // the old picture.
    if (layer == MEDIA_OUTPUT)
        handed_previews[server] = {};
    if (bitmap)
        host_log_debug("Media server %i allocated preview buffer size %i,%i", server, bitmap->width,
                       bitmap->height);
    return bitmap;
}

bool media_copy_picture(Bitmap *&bitmap, const QImage &image)
{
    if (!bitmap_holds(bitmap, image.width(), image.height())) {
        Bitmap *larger = alloc_bitmap(0, uint32_t(image.width()), uint32_t(image.height()), 0);
        if (!larger)
            return false;
        // The count carries on from the old bitmap, so the increment below is seen as a change by
        // preview_image. Without memory the old picture stays untouched.
        larger->update_count = bitmap ? bitmap->update_count : 0;
        free_bitmap(bitmap);
        bitmap = larger;
    }
    memcpy(bitmap->pixels, image.constBits(), size_t(image.sizeInBytes())); // rows of 32 bits have no gaps
    bitmap->width = uint16_t(image.width());
    bitmap->height = uint16_t(image.height());
    ++bitmap->update_count;
    return true;
}

QImage media_entry_update(int server, int layer, int)
{
    if (!media_server_valid(server))
        return {};
    // The narrowing turns 0xffff into -1, which is MEDIA_OUTPUT.
    layer = int16_t(layer); // 0xffff is the output
    const std::lock_guard lock(media_preview_lock);
    MediaServerEntry &entry = media_servers[server];
    // This must come before gives_pictures, which tests the flag: being asked is what makes such a
    // server give pictures.
    if (entry.type == MEDIA_TYPE_ON_DEMAND)
        entry.flags |= MEDIA_REQUEST_WANTED;
    if (entry.type == MEDIA_TYPE_NO_PICTURES || !gives_pictures(entry))
        return {};
    entry.flags |= MEDIA_REQUEST_SENT;
    media_request_task();
    if (layer == MEDIA_OUTPUT || entry.type == MEDIA_TYPE_ONE_OUTPUT || entry.type == MEDIA_TYPE_ON_DEMAND)
        return preview_image(server);
    // layer_count may be larger than the array, so both limits count.
    const bool has_layer = layer >= 0 && layer < std::min<int>(entry.layer_count, MEDIA_LAYERS);
    return has_layer ? image_of_bitmap(entry.layers[layer].thumbnail) : QImage();
}

int media_thumb_dir(int server, char *path)
{
    *path = 0;
    const QString name =
        media_server_valid(server) ? thumb_folder_name(media_server_copy(server)) : QString();
    const QByteArray folder = datadir_file_path("thumbs/" + name).toUtf8();
    // An empty name would give the folder of all thumbnails, which media_delete_thumbs would then
    // empty. The size is in UTF-8 bytes, and one byte must remain for the terminating zero.
    if (name.isEmpty() || folder.size() >= PATH_FIELD_SIZE) // a path that was cut is that of another folder
        return 0;
    strcpy(path, folder.constData());
    return 1;
}

void media_delete_thumbs(int server)
{
    char path[PATH_FIELD_SIZE];
    if (!media_thumb_dir(server, path))
        return;
    QDir folder(path);
    // Only files go, hidden ones too; the folder and its subfolders stay.
    for (const QString &file : folder.entryList(QDir::Files | QDir::Hidden))
        folder.remove(file);
}
