#include "media/src/library/index_exchange.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
#include "media/src/library/media_names.h"

#include <QFileInfo>
#include <QStorageInfo>

QMutex newMediaListMutex;

QString newMediaListPath()
{
    return mediaFilePath("index.csv.part");
}

QString rebuiltIndexPath()
{
    return mediaFilePath("index.csv.tmp");
}

bool newMediaCanBeListed()
{
    const QMutexLocker lock(&newMediaListMutex);
    // Where a disk was mounted, an empty folder is left while it is out.
    static QString disk;
    const QString library = QFileInfo(mediaFilePath({})).canonicalFilePath(),
                  now = QStorageInfo(library).rootPath();
    if (now.size() < disk.size() && library.startsWith(disk))
        return false;
    disk = now;
    fs_make_parent_dir(newMediaListPath());
    QFile file(newMediaListPath());
    const bool possible = file.open(QIODevice::Append);
    file.close();
    if (possible && file.size() == 0)
        file.remove(); // this empty file has only shown that writing works
    return possible;
}

bool listNewMedia(const QString &indexLine)
{
    const QMutexLocker lock(&newMediaListMutex);
    QFile file(newMediaListPath());
    file.open(QIODevice::ReadOnly);
    // The last film with a number is the youngest. A reader would take the first.
    const QByteArray numbers = indexLine.section(',', 0, 1).toUtf8() + ',';
    QByteArray lines;
    while (!file.atEnd())
        if (const QByteArray line = file.readLine(); !line.startsWith(numbers))
            lines += line;
    return replace_file(newMediaListPath(), lines + indexLine.toUtf8());
}

bool writeRebuiltIndex(const QStringList &indexLines)
{
    if (indexLines.isEmpty())
        return false;
    ReplaceFile file(rebuiltIndexPath());
    const QByteArray text = indexLines.join(QString()).toUtf8();
    return file.stream() &&
           fwrite(text.constData(), 1, size_t(text.size()), file.stream()) == size_t(text.size()) &&
           file.finish();
}
