/*
 * Reads library and element numbers from the start of folder and file names, and builds paths
 * below the data directory. A folder needs only leading digits, while a file needs digits, an
 * underscore and at least one more character. To find a library's folder, the code goes through
 * the present folders and compares their numbers, since the text after the number is free.
 */
#include "media/src/library/media_names.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/text/text.h"
#include "engine/show/settings/data_dir.h"
#include "media/src/library/library_folders.h"

#include <QRegularExpression>

namespace
{

constexpr char TEST_PICTURE[] = "001_Test_card.png";

uint32_t leading_number(const QString &name)
{
    // Without leading digits the capture is empty and toUInt gives 0, as it also does for a number
    // beyond 32 bits.
    static const QRegularExpression digits("^(\\d+)");
    return digits.match(name).captured(1).toUInt();
}

} // namespace

QString threeDigitNumber(uint32_t number)
{
    return QStringLiteral("%1").arg(number, 3, 10, QChar('0'));
}

uint32_t folderNumber(const QString &folder)
{
    return leading_number(QDir(folder).dirName());
}

uint32_t folderNumberOfFile(const QString &path)
{
    return leading_number(fs_parent_dir_name(path));
}

bool splitNumberedName(const QString &name, uint32_t &number, QString &rest)
{
    static const QRegularExpression numbered("^(\\d+)_(.+)");
    const QRegularExpressionMatch match = numbered.match(name);
    // Both results are set even without a match: "007_sunset.mp4" gives 7 and "sunset.mp4", but
    // "007_" and "007.mp4" give 0 and an empty text.
    number = match.captured(1).toUInt();
    rest = match.captured(2);
    return match.hasMatch();
}

uint32_t numberOfName(const QString &name)
{
    uint32_t number;
    QString rest;
    splitNumberedName(name, number, rest);
    return number;
}

QString nameWithoutNumber(const QString &name)
{
    uint32_t number;
    QString rest;
    splitNumberedName(name, number, rest);
    return rest;
}

QString mediaRelativePath(const QString &path)
{
    static const QRegularExpression numbered("/(\\d+_*[^/]*/\\d+_.+)$");
    const QRegularExpressionMatch match = numbered.match(path);
    return match.hasMatch() ? match.captured(1) : path;
}

QString thumbnailFileName(uint32_t library, uint32_t element)
{
    return QStringLiteral("thumb_%1_%2.jpg").arg(threeDigitNumber(library), threeDigitNumber(element));
}

bool isPlaceholderThumbnail(const QString &path)
{
    return path.endsWith(TEXT_THUMBNAIL) || path.endsWith(AUDIO_THUMBNAIL);
}

QString dataFilePath(const QString &folder, const QString &name)
{
    return fs_join3(datadir_root(), folder, name);
}

QString mediaFilePath(const QString &name)
{
    return dataFilePath(MEDIA_FOLDER, name);
}

QString libraryFolderPath(uint32_t library)
{
    // When two folders have the same number, the first in the list wins.
    for (const QFileInfo &folder : libraryFolders(mediaFilePath({})))
        if (folderNumber(folder.filePath()) == library)
            return folder.filePath();
    // Library 12 without a folder gets a path ending in "012", which need not exist.
    return mediaFilePath(threeDigitNumber(library));
}

QString unfinishedFolderName()
{
    // Static, so that all calls in one run give the same name.
    static const QString run = fs_random_name();
    return UNFINISHED_PREFIX + run + '_';
}

QString testPicturePath()
{
    return fs_join2(libraryFolderPath(1), TEST_PICTURE);
}

QList<QFileInfo> mediaFiles()
{
    return fs_list_files_in_dirs(libraryFolders(mediaFilePath({})));
}

QList<QFileInfo> basicMediaFiles()
{
    QList<QFileInfo> files =
        fs_list_files_in_dirs({QFileInfo(libraryFolderPath(1)), QFileInfo(libraryFolderPath(2))});
    files.removeOne(QFileInfo(testPicturePath()));
    return files;
}

QString shownNameOfFile(const QString &name)
{
    constexpr int longest = 15;
    // The number goes first, so it takes nothing from the limit. A name without a number passes on
    // an empty text.
    return text_elide(nameWithoutNumber(name), longest);
}
