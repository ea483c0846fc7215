#include "media/src/library/index_exchange.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
#include "media/src/library/media_names.h"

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
    return listNewMedia({});
}

bool listNewMedia(const QString &indexLine)
{
    const QMutexLocker lock(&newMediaListMutex);
    fs_make_parent_dir(newMediaListPath());
    QFile file(newMediaListPath());
    const QByteArray line = indexLine.toUtf8();
    const bool written = file.open(QIODevice::Append) && file.write(line) == line.size() && file.flush();
    file.close();
    if (written && file.size() == 0)
        file.remove(); // it was only a trial
    return written;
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
