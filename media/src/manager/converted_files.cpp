#include "media/src/manager/converted_files.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
#include "media/src/convert/conversion_info.h"
#include "media/src/library/media_names.h"

namespace
{

// A line of the record ends a name.
QString name_within(const QString &folder, const QString &file)
{
    return QDir(folder).relativeFilePath(file).replace('\n', '_');
}

// Some disks count only every other second, and the record may have been written on one and be read on
// another.
bool is_same(const FileStamp &a, const FileStamp &b)
{
    constexpr qint64 coarsest = 2'000'000'000;
    return a.size == b.size && qAbs(a.time - b.time) <= coarsest;
}

bool has_newer(const QList<QFileInfo> &results, const QFileInfo &file)
{
    return std::any_of(results.begin(), results.end(), [&file](const QFileInfo &result) {
        return result.lastModified() >= file.lastModified();
    });
}

// The record's second line for a file that has gone, or whose film has given way to that of another show; or
// whose conversion has failed: then it has no version. No file is called so, and older servers pass over it.
QString gone(const QString &name)
{
    return name + '/';
}

// What is made of files with one number and name has one name, too.
bool share_film(const QString &name, const QString &other)
{
    const auto title = [](const QString &file) { return fs_strip_extension(file.section('/', -1)); };
    return name != other && title(name) == title(other) &&
           folderNumberOfFile(name) == folderNumberOfFile(other);
}

} // namespace

ConvertedFiles::ConvertedFiles(const QString &folder)
    : folder(folder), record(dataFilePath({}, ".converted_media"))
{
}

bool ConvertedFiles::isThere() const
{
    return QFileInfo::exists(folder);
}

QList<QFileInfo> ConvertedFiles::arrivedSinceLastRun(bool hasRunBefore)
{
    QFile file(record);
    const bool hasRecord = file.open(QIODevice::ReadOnly);
    QHash<QString, FileStamp> before;
    while (hasRecord && !file.atEnd()) { // time, size, name
        const QString line = QString::fromUtf8(file.readLine()).chopped(1);
        before[line.section(' ', 2)] = {line.section(' ', 0, 0).toLongLong(),
                                        line.section(' ', 1, 1).toLongLong()};
    }
    const QList<QFileInfo> files = fs_list_files_in_dirs(fs_list_recursive(folder));
    known.clear();
    for (const QFileInfo &found : files)
        known[name_within(folder, found.filePath())] = FileStamp::of(found.filePath());
    // Some ways to copy a data directory give every file another date.
    const bool hasOtherDates = std::none_of(before.keyValueBegin(), before.keyValueEnd(), [this](auto file) {
        return known.contains(file.first) && is_same(file.second, known.value(file.first));
    });
    QList<QFileInfo> arrived;
    for (const QFileInfo &found : files) {
        const QString name = name_within(folder, found.filePath());
        const FileStamp last = before.value(name), version = known[name];
        if (is_same(last, version) || (hasOtherDates && last.size == version.size) ||
            (!hasRecord && hasRunBefore))
            continue;
        const QList<QFileInfo> results =
            before.contains(name) ? QList<QFileInfo>() : ConversionInfo(found).earlierResults();
        const bool isOthers = mayBeOfAnother(before, name, version);
        if (has_newer(results, found) && !isOthers)
            continue;
        arrived += found;
        // Else the film is there. It may be of a copy, and the file have a new date.
        if (results.isEmpty() || isOthers)
            known[name] = {};
    }
    for (auto file = before.cbegin(); file != before.cend(); ++file) {
        const QString name = QDir::cleanPath(file.key());
        const bool hasLostFilm = file.key() != name && before.contains(name);
        if ((file->exists() || file.key() != name) && (hasLostFilm || !known.contains(name)))
            known[gone(name)] = before.value(gone(name), *file);
    }
    unsaved = true;
    write();
    return arrived;
}

// The film in the library: of another show, or of a file that had this name before.
bool ConvertedFiles::mayBeOfAnother(const QHash<QString, FileStamp> &files, const QString &name,
                                    const FileStamp &version)
{
    return std::any_of(files.keyValueBegin(), files.keyValueEnd(), [&](const auto &file) {
        const QString other = QDir::cleanPath(file.first);
        return file.first != name && !is_same(file.second, version) &&
               (other == name || share_film(name, other));
    });
}

bool ConvertedFiles::needsNothing(const QString &file)
{
    const QString name = name_within(folder, file);
    if (!known.contains(gone(name)))
        return false;
    if (knows(file)) // while the other show is here, its film stays
        return std::any_of(known.keyBegin(), known.keyEnd(), [&](const QString &other) {
            return !other.endsWith('/') && !known.contains(gone(other)) && share_film(name, other);
        });
    // An older film is of a version before this one, whose conversion has failed.
    if (mayBeOfAnother(known, name, FileStamp::of(file)) ||
        !has_newer(ConversionInfo(QFileInfo(file)).earlierResults(), QFileInfo(file)))
        return false;
    add({file});
    return true;
}

void ConvertedFiles::add(const QStringList &files, bool haveFailed)
{
    for (const QString &file : files) {
        if (!QFileInfo(file).filePath().startsWith(folder))
            continue;
        const QString name = name_within(folder, file);
        for (const QString &other : known.keys())
            if (!other.endsWith('/') && share_film(name, other))
                known[gone(other)] = known[other];
        const FileStamp version = FileStamp::of(file);
        const bool hasFilm = known.value(name) == version && known.value(gone(name), version).exists();
        known[name] = version;
        known.remove(gone(name));
        if (haveFailed && !hasFilm)
            known[gone(name)] = {}; // no version: whichever comes back is converted
    }
    unsaved = true;
    write();
}

bool ConvertedFiles::knows(const QString &file) const
{
    return known.value(name_within(folder, file)) == FileStamp::of(file);
}

void ConvertedFiles::await(const QString &file)
{
    const QString name = name_within(folder, file);
    unsaved |= !known.contains(name);
    known[name]; // without a version, unless it is converted anew
}

void ConvertedFiles::forget(const QString &file)
{
    const QString name = name_within(folder, file);
    if (!isThere() || !known.contains(name))
        return;
    if (const FileStamp last = known.take(name); last.exists() && known.value(gone(name), last).exists())
        known[gone(name)] = last;
    unsaved = true;
}

void ConvertedFiles::write()
{
    if (!unsaved)
        return;
    QByteArray text;
    for (auto file = known.begin(); file != known.end(); ++file)
        text +=
            QStringLiteral("%1 %2 ").arg(file->time).arg(file->size).toUtf8() + file.key().toUtf8() + '\n';
    unsaved = !replace_file(record, text);
}
