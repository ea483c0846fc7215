/*
 * Unpacks archives below a folder and tests whether one can be read. For each entry,
 * archive_extract() gets a header from the reader, has archive_place_below() turn the stored name
 * into a path, and lets the reader copy the data into a replacement file. The reader remembers any
 * failure on the way, so whole() has a meaning only after next() has given null.
 */
#include <QDir>
#include <QFile>
#include <archive.h>
#include <archive_entry.h>
#include <memory>
#include <utime.h>

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/showfile/archives/archive_files.h"
#include "engine/showfile/archives/utf8_names.h"

namespace
{

class ArchiveReader
{
public:
    enum Outcome { WRITTEN, TOO_LARGE, FAILED };

    // When opening fails, `opened` stays false: next() then gives null at once and whole() gives
    // false.
    explicit ArchiveReader(const QString &path) : path(path)
    {
        constexpr size_t block_size = 10240;
        archive_read_support_format_all(handle.get());
        archive_read_support_filter_all(handle.get());
        opened = archive_check(archive_read_open_filename(handle.get(), QFile::encodeName(path), block_size),
                               "Open archive:" + path, handle.get());
    }

    // The next entry. Null at the end, or where the archive can't be followed any further.
    archive_entry *next()
    {
        archive_entry *entry;
        for (int result;
             opened && (result = archive_read_next_header(handle.get(), &entry)) != ARCHIVE_EOF;) {
            if (archive_check(result, "Read file header from:" + path, handle.get()))
                return entry;
            damaged |= result != ARCHIVE_WARN;
            // A fatal error ends the loop and also makes whole() false. After a lesser one the
            // next header is tried.
            opened = result != ARCHIVE_FATAL;
        }
        return nullptr;
    }

    // After the last entry: whether all of the archive was there and has come out.
    bool whole() const { return opened && !damaged && has_end(); }

    // Writes an entry to a file. An existing file stays unless all of the new one has come.
    Outcome extract(archive_entry *entry, const QString &target, int64_t max_size)
    {
        // This spares the copying when the header already tells the size. An entry that is too
        // large doesn't count as damage, but a failed one does.
        if (archive_entry_size(entry) > max_size)
            return TOO_LARGE;
        const Outcome outcome = write(entry, target, max_size);
        damaged |= outcome == FAILED;
        return outcome;
    }

private:
    Outcome write(archive_entry *entry, const QString &target, int64_t max_size)
    {
        ReplaceFile file(target);
        if (!archive_check_errno(file.stream() ? 0 : -1, "Create file:" + target, path))
            return FAILED;
        const Outcome outcome = copy_data(file.stream(), max_size);
        // The fixed result is there to get a log line with the target's name. copy_data() has
        // already logged the cause.
        if (outcome == FAILED)
            archive_check(ARCHIVE_FAILED, "Copy data to file:" + target, handle.get());
        // Leaving without finish() is what keeps an existing file in place.
        if (outcome != WRITTEN)
            return outcome;
        if (!archive_check_errno(file.finish() ? 0 : -1, "Finish creating file:" + target, path))
            return FAILED;
        // The time is set by path, so the new file must be finished first. A stored time of 0 is
        // taken as none, and the file keeps the time of unpacking.
        const utimbuf times = {archive_entry_mtime(entry), archive_entry_mtime(entry)};
        if (times.modtime)
            utime(QFile::encodeName(target), &times);
        return WRITTEN;
    }

    // Whether the archive has its end mark. libarchive accepts a tar archive without one.
    bool has_end() const
    {
        // A tar archive ends with two blocks of 512 zero bytes. In a file of 10240 bytes, those
        // from 9216 on must all be zero.
        constexpr int end_mark = 1024;
        // Behind a compression filter the last bytes of the file aren't those of the tar data, so
        // only a plain tar archive can be tested this way.
        if ((archive_format(handle.get()) & ARCHIVE_FORMAT_BASE_MASK) != ARCHIVE_FORMAT_TAR ||
            archive_filter_code(handle.get(), 0) != ARCHIVE_FILTER_NONE)
            return true;
        QFile file(path);
        return file.open(QIODevice::ReadOnly) && file.size() >= end_mark &&
               file.seek(file.size() - end_mark) && file.readAll() == QByteArray(end_mark, 0);
    }

    // Not every format tells the size beforehand.
    Outcome copy_data(FILE *file, int64_t room)
    {
        char block[8192];
        while (const la_ssize_t count = archive_read_data(handle.get(), block, sizeof block)) {
            // A negative count is an error code and stays as it is. A positive one becomes 0,
            // which is ARCHIVE_OK.
            if (!archive_check(int(std::min<la_ssize_t>(count, ARCHIVE_OK)), "Read data", handle.get()))
                return FAILED;
            // With room for 10000 bytes, a first block of 8192 leaves 1808, and a second full
            // block gives -6384: too large. A file of exactly the limit passes.
            if ((room -= count) < 0)
                return TOO_LARGE;
            if (!archive_check_errno(fwrite(block, size_t(count), 1, file) ? 0 : -1, "Write data", path))
                return FAILED;
        }
        return WRITTEN;
    }

    const Utf8Names utf8;
    QString path;
    std::unique_ptr<archive, int (*)(archive *)> handle{archive_read_new(), archive_read_free};
    bool opened;
    bool damaged = false;
};

} // namespace

// "a/b.txt" gives a path below the folder, while "/b.txt", "../b.txt" and an empty name give
// nothing. Empty parts are dropped, so "a//b.txt" is the same as "a/b.txt".
QString archive_place_below(const QString &folder, const QString &name)
{
    const QStringList parts = name.split('/', Qt::SkipEmptyParts);
    if (parts.isEmpty() || name.startsWith('/') || parts.contains(".."))
        return {};
    QString path = QDir(folder).absolutePath();
    for (const QString &part : parts) {
        path += '/' + part;
        // Tested at each level, the file itself included, because a link at any of them could lead
        // the rest of the path elsewhere.
        if (QFileInfo(path).isSymLink())
            return {};
    }
    return path;
}

QStringList archive_extract(const QString &archive_path, const QString &destination, int64_t max_size,
                            bool *whole)
{
    QStringList too_large;
    ArchiveReader reader(archive_path);
    while (archive_entry *entry = reader.next()) {
        if (archive_entry_filetype(entry) == AE_IFDIR) // folders are made for their files
            continue;
        const QString name = QString::fromUtf8(archive_entry_pathname(entry));
        const QString target = archive_place_below(destination, name);
        if (target.isEmpty() || archive_entry_filetype(entry) != AE_IFREG || archive_entry_hardlink(entry))
            host_log_debug("Archive entry %s is refused: no plain file inside the folder",
                           qUtf8Printable(name));
        else if (reader.extract(entry, target, max_size > 0 ? max_size : INT64_MAX) ==
                 ArchiveReader::TOO_LARGE)
            too_large += QFileInfo(target).fileName();
    }
    // Asked only now, since the format and any damage are known only once the entries have been
    // read.
    if (whole)
        *whole = reader.whole();
    return too_large;
}

bool archive_is_readable(const QString &archive_path)
{
    // An archive without entries counts as unreadable, as next() gives null for it.
    return ArchiveReader(archive_path).next();
}
