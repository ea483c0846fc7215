// Icon files: four bytes that mark them, a format code, and the icon as a Qt data stream.

#include "engine/personality/icons/icon_cache.h"

#include "engine/foundation/files/cipher.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/show/settings/own_files.h"

#include <QDataStream>
#include <QFile>
#include <QImage>
#include <QtEndian>

// Holds no zero byte inside, so it can be used as a C string of four characters when comparing and
// writing.
constexpr char magic[] = "\x1C\x09\x61\x1E";
constexpr int magic_size = 4;
constexpr int header_size = magic_size + 1;

// These codes are stored in files, so existing values must stay. Those ending in _2 are read with
// the same fields as their namesakes.
enum IconFormat : int {
    FORMAT_WITHOUT_COLOUR = 1,
    FORMAT_WITHOUT_NAME = 2,
    FORMAT_WITH_NAME = 3,
    FORMAT_WITH_NAME_2 = 56,
    FORMAT_WITHOUT_NAME_2 = 86,
    FORMAT_PLAIN = 130, // not enciphered; the fields of the first
};

// Also checks the format byte of a packed library, in icons_unpack_library.
bool icon_format_valid(int code)
{
    switch (code) {
    case FORMAT_WITHOUT_COLOUR:
    case FORMAT_WITHOUT_NAME:
    case FORMAT_WITH_NAME:
    case FORMAT_WITH_NAME_2:
    case FORMAT_WITHOUT_NAME_2:
    case FORMAT_PLAIN:
        return true;
    default:
        return false;
    }
}

int icon_stream_version()
{
    // Reading and writing must agree on this. Another version can change how icons are laid out in
    // the stream and make existing files unreadable.
    return QDataStream::Qt_4_6; // 12
}

// ---- Finding -------------------------------------------------------------------------------------------

QString icon_find_file(const IconCacheEntry *entry)
{
    const QString name = icon_file_base_name(entry->id);
    for (const QString &folder : icon_folders()) {
        const QString path = file_in_use(fs_join3(folder, "icons", name));
        if (QFile::exists(path))
            return path;
    }
    return {};
}

bool icon_file_exists(const IconCacheEntry *entry)
{
    return !icon_find_file(entry).isEmpty() || QFile::exists(icon_legacy_file_name(entry));
}

// ---- Reading -------------------------------------------------------------------------------------------

// Icons that come with the programs have the default salt, others that of this system. The id, with which
// every icon starts, tells them apart.
static QByteArray decipher(const QByteArray &container, uint32_t id)
{
    // The salt of this system is tried first. QDataStream writes numbers with the high byte first
    // by default, hence the big-endian comparison of the first four bytes.
    const QByteArray own = cipher_decrypt(container);
    if (own.size() >= 4 && qFromBigEndian<uint32_t>(own.constData()) == id)
        return own;
    const QByteArray built_in = cipher_decrypt(container, cipher_default_salt);
    // If neither salt brings out the id, the first attempt is returned, and the reading of the
    // stream has to cope with it.
    return built_in.size() >= 4 && qFromBigEndian<uint32_t>(built_in.constData()) == id ? built_in : own;
}

int icon_decode_file(IconCacheEntry *entry, const QByteArray &file, bool with_images)
{
    // At least five bytes are needed, which makes the access to the format code below valid.
    if (file.size() < header_size || !file.startsWith(magic)) {
        host_log_debug("Corrupt file");
        return 0;
    }
    const int format = uint8_t(file[magic_size]);
    if (!icon_format_valid(format)) {
        host_log_debug("Can not read icon file format");
        return 0;
    }

    const QByteArray payload = file.mid(header_size);
    QDataStream stream(format == FORMAT_PLAIN ? payload : decipher(payload, entry->id));
    stream.setVersion(icon_stream_version());
    // Reads into a copy, so a file that breaks off leaves the caller's entry as it was. Fields
    // that the format lacks keep their present values.
    IconCacheEntry read = *entry;
    stream >> read.id >> read.circular;
    if (format != FORMAT_WITHOUT_COLOUR && format != FORMAT_PLAIN)
        stream >> read.colour;
    if (format == FORMAT_WITH_NAME || format == FORMAT_WITH_NAME_2)
        stream >> read.name;
    if (with_images) {
        bool has_second = false;
        stream >> read.image >> has_second;
        // Cleared first, or the second picture from an earlier load would stay when this file has
        // none.
        read.second_image = QIcon();
        if (has_second)
            stream >> read.second_image;
    }
    // A stream that has failed stays failed, so one check after all the fields is enough.
    if (stream.status() != QDataStream::Ok) {
        host_log_debug("Corrupt file");
        return 0;
    }
    *entry = read;
    return 1;
}

// Light and dark exchanged, for drawing on a highlighted background.
static QIcon inverted(const QIcon &icon)
{
    const QPixmap pixmap = icon.pixmap(64, 64);
    if (pixmap.isNull())
        return {};
    QImage image = pixmap.toImage().convertToFormat(QImage::Format_ARGB32);
    // Inverts the colours alone; transparency is kept, and with it the outline of the icon.
    image.invertPixels(QImage::InvertRgb);
    QIcon result;
    result.addPixmap(QPixmap::fromImage(image));
    return result;
}

static void read_file(IconCacheEntry *entry, const QString &path, bool with_images)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        host_log_debug("Could not read %s", qUtf8Printable(path));
    else if (!icon_decode_file(entry, file.readAll(), with_images))
        host_log_debug("Could not read file %s", qUtf8Printable(path));
}

static void read_legacy_file(IconCacheEntry *entry, bool with_images)
{
    const QByteArray path = QFile::encodeName(icon_legacy_file_name(entry));
    // The record reader serves the engine's thread alone. On another thread the entry is left as
    // it is.
    if (!icon_on_engine_thread() || !QFile::exists(QFile::decodeName(path)))
        return;
    char name[ICON_LEGACY_NAME_SIZE];
    // With pictures, the record file goes to its own reader, which gets just the path; without
    // them, the name alone is fetched into this entry.
    if (with_images)
        icon_read_record_file(path);
    else if (icon_read_legacy_name(path, name))
        entry->name = QString::fromUtf8(name);
}

// Takes the first file found in the icon folders and turns to the legacy file of the show when
// there is none. Read errors are logged and not reported, so callers must look at the entry
// itself.
void icon_load_file(IconCacheEntry *entry, bool with_images)
{
    const IconLock lock = icon_cache_lock();
    const QString path = icon_find_file(entry);
    if (!path.isEmpty())
        read_file(entry, path, with_images);
    else
        read_legacy_file(entry, with_images);
    // Only plain icons get an inverted twin. Circular ones and those with a colour would look
    // wrong with their colours exchanged. Without a first picture the result is null too.
    if (entry->second_image.isNull() && !entry->circular && !entry->colour)
        entry->second_image = inverted(entry->image);
    icon_entry_make_framed(entry);
}

// ---- Writing -------------------------------------------------------------------------------------------

QByteArray icon_encode_file(const IconCacheEntry *entry, const QByteArray &salt)
{
    QByteArray icon;
    QDataStream stream(&icon, QIODevice::WriteOnly);
    stream.setVersion(icon_stream_version());
    // The order must match icon_decode_file field by field: id, circular, colour, name, picture,
    // then a flag that tells whether a second picture follows.
    stream << entry->id << entry->circular << entry->colour << entry->name << entry->image
           << !entry->second_image.isNull();
    if (!entry->second_image.isNull())
        stream << entry->second_image;
    // The header stays readable, as the format code is needed before deciphering. Always written
    // in the format with a name, whichever format the icon was read from.
    return QByteArray(magic) + char(FORMAT_WITH_NAME) + cipher_encrypt_with_nonce(icon, salt);
}

int icon_save_file(const IconCacheEntry *entry, const QString &folder)
{
    const IconLock lock = icon_cache_lock();
    // Without a folder, the icon goes into the show.
    const QString path =
        folder.isEmpty() ? icon_file_name(entry->id) : fs_join2(folder, icon_file_base_name(entry->id));
    const QByteArray bytes = icon_encode_file(entry);
    ReplaceFile file(path);
    if (file.stream())
        fwrite(bytes.constData(), 1, size_t(bytes.size()), file.stream());
    // The outcome is known only here, after the file has been completed; 1 means that it was
    // written.
    if (file.finish())
        return 1;
    host_log_debug("Could not write %s", qUtf8Printable(path));
    return 0;
}
