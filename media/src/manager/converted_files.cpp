#include "media/src/manager/converted_files.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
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

} // namespace

ConvertedFiles::ConvertedFiles(const QString &folder)
    : folder(folder), record(dataFilePath({}, ".converted_media"))
{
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
    for (const QFileInfo &found : files)
        known[name_within(folder, found.filePath())] = FileStamp::of(found.filePath());
    // Some ways to copy a data directory give every file another date.
    const bool hasOtherDates = std::none_of(before.keyValueBegin(), before.keyValueEnd(), [this](auto file) {
        return is_same(file.second, known.value(file.first));
    });
    QList<QFileInfo> arrived;
    for (const QFileInfo &found : files) {
        const QString name = name_within(folder, found.filePath());
        const FileStamp last = before.value(name), version = known[name];
        const bool isKnown = is_same(last, version) || (hasOtherDates && last.size == version.size);
        if (hasRecord ? !isKnown : !hasRunBefore) {
            arrived += found;
            known.remove(name);
        }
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

void ConvertedFiles::forget(const QString &file)
{
    if (known.remove(name_within(folder, file)))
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
