/*
 * Writes tar and zip archives from a list of members. The three public functions differ in how
 * they build that list and which format they set; ArchiveWriter does the rest. It streams each
 * member as a header followed by its data into a replacement file, which takes the place of an
 * older archive only after everything has been written and closed. A writer is good for one call
 * of write().
 */
#include <QDirIterator>
#include <QFile>
#include <archive.h>
#include <archive_entry.h>
#include <memory>
#include <sys/stat.h>
#include <vector>

#include "engine/foundation/files/replace_file.h"
#include "engine/show/settings/own_files.h"
#include "engine/showfile/archives/archive_files.h"
#include "engine/showfile/archives/utf8_names.h"

namespace
{

struct ArchiveMember {
    QString listed; // for the log
    QString name;   // in the archive
    QString path;
    bool may_be_folder = false;
};

class ArchiveWriter
{
public:
    ArchiveWriter(const QString &path, int (*set_format)(archive *)) : path(path), target(path)
    {
        set_format(handle.get());
        archive_write_add_filter_none(handle.get());
        // With 1 the last block isn't padded, so the file ends where the archive's data ends.
        archive_write_set_bytes_in_last_block(handle.get(), 1);
    }

    bool write(const std::vector<ArchiveMember> &members, const char *opening)
    {
        if (!archive_check_errno(target.stream() ? 0 : -1, opening, path) ||
            !archive_check(archive_write_open_FILE(handle.get(), target.stream()), opening, handle.get()))
            return false;
        // Any early return skips finish(), so an older archive stays.
        for (const ArchiveMember &member : members)
            if (!add(member))
                return false;
        // Closing writes the end of the archive to the stream, so it must come before finish().
        return archive_check(archive_write_close(handle.get()), "Close archive", handle.get()) &&
               archive_check_errno(target.finish() ? 0 : -1, "Close archive", path);
    }

private:
    // False when the archive is spoilt. A file that can't be opened is only left out.
    bool add(const ArchiveMember &member)
    {
        struct stat status;
        if (!archive_check_errno(stat(QFile::encodeName(member.path), &status),
                                 "Check file:" + member.listed + "  : " + member.path, path))
            return true;
        // A folder gets a header without data if the member allows it. Other folders, and things
        // such as pipes, are passed over with true, which lets the archive go on.
        if (!S_ISREG(status.st_mode))
            return !(S_ISDIR(status.st_mode) && member.may_be_folder) || write_header(member, status);
        // Opened before the header is written: a file that can't be read then leaves no trace in
        // the archive. After the header there is no way back, and a failure spoils the whole
        // archive.
        QFile source(member.path);
        if (!archive_check_errno(source.open(QIODevice::ReadOnly) ? 0 : -1,
                                 "Open file for reading:" + member.path, path))
            return true;
        return write_header(member, status) && write_data(source, status.st_size);
    }

    bool write_header(const ArchiveMember &member, const struct stat &status)
    {
        const bool folder = S_ISDIR(status.st_mode);
        const std::unique_ptr<archive_entry, void (*)(archive_entry *)> entry(archive_entry_new(),
                                                                              archive_entry_free);
        archive_entry_set_pathname(entry.get(), member.name.toUtf8());
        // The modes are fixed, so the permissions that the files have on this disk aren't stored.
        archive_entry_set_mode(entry.get(), folder ? AE_IFDIR | 0777 : AE_IFREG | 0644);
        archive_entry_set_size(entry.get(), folder ? 0 : status.st_size);
        archive_entry_set_mtime(entry.get(), status.st_mtime, 0);
        const int result = archive_write_header(handle.get(), entry.get());
        // A warning is logged, but the header has been written all the same, so the data may
        // follow.
        return archive_check(result, "Write file header:" + member.listed, handle.get()) ||
               result == ARCHIVE_WARN;
    }

    // No more than the header says: a log may grow meanwhile.
    bool write_data(QFile &source, qint64 size)
    {
        char block[8192];
        while (size > 0) {
            const qint64 count = source.read(block, std::min<qint64>(size, sizeof block));
            // A count of 0 means that the file has become shorter since its size was taken. That
            // is a failure too, because the header has promised `size` bytes. For 10000 bytes the
            // loop reads 8192, then 1808.
            if (!archive_check_errno(count > 0 ? 0 : -1, "Read data from file:" + source.fileName(), path))
                return false;
            if (archive_write_data(handle.get(), block, size_t(count)) != count)
                return archive_check(ARCHIVE_FATAL, "Write data", handle.get());
            size -= count;
        }
        return true;
    }

    const Utf8Names utf8;
    QString path;
    ReplaceFile target; // must outlive the archive's handle, which still writes when it is freed
    std::unique_ptr<archive, int (*)(archive *)> handle{archive_write_new(), archive_write_free};
};

} // namespace

// The names serve as stored names and, below the base folder, to find the files. No member may be
// a folder, so the name of a folder adds nothing.
bool archive_write_pax(const QString &archive_path, const QStringList &names, const QString &base_folder)
{
    std::vector<ArchiveMember> members;
    for (const QString &name : names)
        members.push_back({name, name, file_in_use(QDir(base_folder).filePath(name))});
    return ArchiveWriter(archive_path, archive_write_set_format_pax_restricted)
        .write(members, "Open archive");
}

bool archive_zip_files(const QString &archive_path, const QStringList &paths)
{
    std::vector<ArchiveMember> members;
    // Either kind of slash ends the folder part: in "shows/a.txt" the last one is at 5 and the
    // name starts at 6. Without a slash the index is -1, and the whole path from 0 on is the name.
    for (const QString &path : paths)
        members.push_back(
            {path, path.mid(std::max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1), path});
    return ArchiveWriter(archive_path, archive_write_set_format_zip).write(members, "Open archive");
}

bool archive_zip_tree(const QString &archive_path, const QString &folder)
{
    std::vector<ArchiveMember> members;
    QDirIterator entries(folder, QDir::AllEntries | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    while (entries.hasNext()) {
        const QString path = entries.next();
        const QString name = QDir(folder).relativeFilePath(path);
        // Folders become members of their own, which keeps empty ones. For the folder "/d/show",
        // the file "/d/show/img/x.png" is stored as "img/x.png".
        members.push_back({name, name, path, true});
    }
    return ArchiveWriter(archive_path, archive_write_set_format_zip).write(members, "open archive");
}
