#include "media/src/manager/converted_files.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
#include "media/src/convert/conversion_info.h"
#include "media/src/library/media_names.h"

#include <QSet>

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

bool has_newer(const QList<QFileInfo> &results, const QDateTime &time)
{
    return std::any_of(results.begin(), results.end(),
                       [&time](const QFileInfo &result) { return result.lastModified() >= time; });
}

// Two shows may have files of one number and name, and so does what is made of them.
QString result_name(const QFileInfo &file)
{
    return threeDigitNumber(folderNumberOfFile(file.filePath())) + fs_strip_extension(file.fileName());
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
    QSet<QString> resultsOfKnown;
    for (const QFileInfo &found : files)
        if (before.contains(name_within(folder, found.filePath())))
            resultsOfKnown += result_name(found);
    QList<QFileInfo> arrived;
    for (const QFileInfo &found : files) {
        const QString name = name_within(folder, found.filePath());
        const FileStamp last = before.value(name), version = known[name];
        if (is_same(last, version) || (hasOtherDates && last.size == version.size) ||
            (!hasRecord && hasRunBefore))
            continue;
        const QList<QFileInfo> results =
            before.contains(name) ? QList<QFileInfo>() : ConversionInfo(found).earlierResults();
        // Where the film may be that of another show, it counts when the file came here.
        const bool isShared = resultsOfKnown.contains(result_name(found));
        if (has_newer(results, isShared ? fs_file_time(found) : found.lastModified()))
            continue;
        arrived += found;
        // Else the film is there. It may be of a copy, and the file have a new date.
        if (results.isEmpty() || isShared)
            known[name] = {};
    }
    unsaved = true;
    write();
    return arrived;
}

void ConvertedFiles::add(const QStringList &files)
{
    for (const QString &file : files)
        if (QFileInfo(file).filePath().startsWith(folder))
            known[name_within(folder, file)] = FileStamp::of(file);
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
    if (isThere() && known.remove(name_within(folder, file)))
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
