/*
 * Turns a media code into the name of a picture file. The top byte or the range of the code
 * decides between thumbnails of media servers, the show's own media and thumbnail slots. All but
 * the server thumbnails are looked up only while media_preview_stamp is recent, so whoever shows
 * them has to keep renewing it. Results end up in fields of PATH_FIELD_SIZE, which stay empty when
 * there is no file.
 */
#include "engine/palettes/media_images.h"

#include <QStringList>
#include <cstdio>

#include "engine/foundation/files/paths.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/edits/links.h"
#include "engine/show/settings/data_dir.h"

uint64_t media_preview_stamp;

namespace
{

constexpr double preview_ticks = 333.333;

// The codes of the show's own media: so many of each kind, in folders of 256.
constexpr uint32_t first_media_code = 0xFFFF8000;
constexpr uint32_t codes_of_kind = 1024;
constexpr uint32_t files_in_folder = 256;
// The order is part of the code: each kind takes the next 1024 numbers.
enum MediaCodeKind { CODE_BITMAP, CODE_MOVIE, CODE_GIF, CODE_PREVIEW };

constexpr uint32_t first_slot_code = 0xFFFF0000;
constexpr uint32_t last_slot_code = 0xFFFF3FFF;
constexpr uint32_t thumbnail_kind = 0xFE; // the top byte; the server, the bank and the image follow

// The order of the extensions decides: if both a .jpg and a .png exist, the .jpg is taken.
QString first_existing(const QString &stem, const QStringList &extensions)
{
    for (const QString &extension : extensions)
        if (path_exists_or_resource(stem + extension))
            return stem + extension;
    return {};
}

QString numbered_show_file(const char *start, int folder, int file, const QStringList &extensions)
{
    return first_existing(datadir_show_file(QString::asprintf("%s%03i-%03i", start, folder, file)),
                          extensions);
}

QString bitmap_file(int folder, int file)
{
    return numbered_show_file("bitmaps/bitmap", folder, file, {".jpg", ".bmp", ".png"});
}

// Code 0xFFFF8505 arrives as 1285: kind 1, a movie, and 261 within it, so folder 2 and file 5,
// "movies/movie002-005.zmv". Folders count from 1, files from 0.
QString show_media_file(uint32_t number)
{
    const uint32_t in_kind = number % codes_of_kind;
    const int folder = int(in_kind / files_in_folder) + 1;
    const int file = int(in_kind % files_in_folder);
    switch (number / codes_of_kind) {
    case CODE_BITMAP:
        return bitmap_file(folder, file);
    case CODE_MOVIE:
        return numbered_show_file("movies/movie", folder, file, {".zmv"});
    case CODE_GIF:
        return numbered_show_file("movies/gif", folder, file, {".gif"});
    case CODE_PREVIEW:
        // Previews have one folder only, and their name is given without looking whether the file
        // exists.
        return folder == 1 ? QString::asprintf("mediaserverpreview%i.msp", file) : QString();
    }
    return {};
}

// 0xFE120305 means server 2, since 0x12 is 18 and wraps at 16, with bank 3 and image 5:
// "thumb3_5".
QString server_thumbnail_file(uint32_t code)
{
    constexpr int servers = 16;
    char folder[PATH_FIELD_SIZE] = {};
    if (!media_thumb_dir(uint8_t(code >> 16) % servers, folder))
        return {};
    return first_existing(QString::asprintf("%s/thumb%i_%i", folder, uint8_t(code >> 8), uint8_t(code)),
                          {".jpg", ".bmp"});
}

QString media_file_of(uint32_t code)
{
    // Stands before the time limit, so server thumbnails are found at any time.
    if (code >> 24 == thumbnail_kind)
        return server_thumbnail_file(code);
    // Adding to the stamp, instead of subtracting it from the tick, keeps a stamp that lies ahead
    // from wrapping round.
    if (double(engine_tick) > double(media_preview_stamp) + preview_ticks)
        return {};
    if (code >= first_media_code)
        return show_media_file(code - first_media_code);
    return code >= first_slot_code && code <= last_slot_code ? media_thumb_slot(int(code)) : "";
}

// A name that was cut would be that of another file.
void copy_whole_path(char *field, const QString &path)
{
    // The size counts bytes in the local encoding, not characters, and must stay below the field's
    // size to leave room for the final zero.
    const QByteArray name = path.toLocal8Bit();
    snprintf(field, PATH_FIELD_SIZE, "%s", name.size() < PATH_FIELD_SIZE ? name.constData() : "");
}

} // namespace

const char *media_image_path(uint32_t code)
{
    thread_local char path[PATH_FIELD_SIZE];
    copy_whole_path(path, media_file_of(code));
    return path;
}

void media_bitmap_path(char *path, int folder, int file)
{
    copy_whole_path(path, bitmap_file(folder, file));
}
