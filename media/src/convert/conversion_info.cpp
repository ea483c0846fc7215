#include "media/src/convert/conversion_info.h"

#include "engine/foundation/files/files.h"
#include "engine/show/settings/data_dir.h"
#include "media/src/library/library_folders.h"
#include "media/src/library/media_names.h"

#include <QDir>
#include <QRegularExpression>

ConversionInfo::ConversionInfo(const QFileInfo &file)
    : file(file), dataDir(datadir_root()), library(int32_t(folderNumberOfFile(file.absoluteFilePath()))),
      element(int32_t(numberOfName(file.fileName()))),
      libraryFolder(fs_parent_dir_name(file.absoluteFilePath()))
{
}

// A name that the index can hold. The index has no quotes, so names are without commas, and names of folders
// without blanks. FFmpeg takes "%20d" in the name of a picture for a counter.
static QString index_name(const QString &name)
{
    QString fitting = fs_safe_name(name);
    return fitting.replace(QRegularExpression("[\\s,]|%(?=\\d*d)"), "_");
}

QString ConversionInfo::targetFolder() const
{
    // Use the folder that the library has: a second one with its number would hide all its media.
    for (const QFileInfo &folder : libraryFolders(fs_join2(dataDir, MEDIA_FOLDER))) {
        const QString known = folder.fileName();
        if (folderNumber(known) == uint32_t(library) && !known.contains(' ') &&
            !QDir(folder.filePath()).isEmpty())
            return known;
    }
    const QString name = index_name(libraryFolder);
    return name.isEmpty() ? threeDigitNumber(uint32_t(library)) : name;
}

QString ConversionInfo::destinationPath() const
{
    uint32_t number;
    QString rest;
    if (!splitNumberedName(file.fileName(), number, rest))
        rest = file.fileName();
    const QString name = threeDigitNumber(uint32_t(element)) + '_' + index_name(rest);
    return QFileInfo(fs_join4(dataDir, MEDIA_FOLDER, targetFolder(), name)).absoluteFilePath();
}

QList<QFileInfo> ConversionInfo::earlierResults() const
{
    const QFileInfo destination(destinationPath());
    QStringList names(destination.fileName());
    for (const char *extension : {"mkv", "wav", "png"}) {
        names += destination.fileName();
        fs_replace_extension(names.last(), extension);
    }
    // The film may also be in a folder named as in "convert", beside the folder that the library uses.
    QStringList folders = {destination.path(), fs_join3(dataDir, MEDIA_FOLDER, index_name(libraryFolder))};
    names.removeDuplicates();
    folders.removeDuplicates();
    QList<QFileInfo> results;
    for (const QString &folder : folders)
        for (const QString &name : names)
            if (const QFileInfo result(fs_join2(folder, name)); result.isFile())
                results += result;
    return results;
}
