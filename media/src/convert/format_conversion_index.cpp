// A new index of all media on the disk.
#include "media/src/convert/format_conversion.h"

#include "engine/foundation/files/files.h"
#include "media/src/convert/index_line.h"
#include "media/src/library/index_exchange.h"
#include "media/src/library/media_index.h"
#include "media/src/library/media_names.h"

// Builds a new index in two passes: findMedia groups the files on the disk by library and element
// number, then rebuildIndex asks indexLineOf for one line per group and hands all lines to
// writeRebuiltIndex at once. The lines come in the order of their keys, since std::map sorts them.
// Both loops end early when the job is stopped, and what was gathered by then is dropped, so a
// partial list is not written.
void FormatConversion::rebuildIndex()
{
    logHeader("Rebuilding media index");
    const std::map<uint32_t, QList<QFileInfo>> media = findMedia();
    QStringList lines;
    size_t done = 0;
    for (const auto &[key, files] : media) {
        if (isStopped())
            break;
        status.progress(done, media.size(),
                        QStringLiteral("Writing index %1/%2").arg(done).arg(media.size()));
        // The list has at least one file here: findMedia creates a key only to insert a file under
        // it.
        status.partProgress(1, 1, progressLabel(files.first().absoluteFilePath()));
        QString line;
        // The youngest file may be no media file: subtitles mustn't hide their film.
        for (int i = 0; i < files.size() && line.isEmpty(); ++i)
            line = indexLineOf(files[i]);
        // A key without a readable file gets no line, but still counts as done.
        if (!line.isEmpty())
            lines += line;
        ++done;
    }
    if (isStopped()) {
        finish("Indexing interrupted", media.size(), 0);
        return;
    }
    // Without a single line nothing is written, and the job still ends as finished, with a count
    // of 0.
    if (!lines.isEmpty() && !writeRebuiltIndex(lines)) {
        reportError("Can't open index file " + rebuiltIndexPath());
        status.progress(0, 0, "Rebuilding index failed");
        return;
    }
    finish("Index rebuilt", lines.isEmpty() ? 0 : media.size(), 0);
}

std::map<uint32_t, QList<QFileInfo>> FormatConversion::findMedia()
{
    const QList<QFileInfo> files = mediaFiles();
    std::map<uint32_t, QList<QFileInfo>> media;
    for (int i = 0; i < files.size() && !isStopped(); ++i) {
        const QFileInfo &file = files[i];
        const QByteArray path = file.filePath().toUtf8(), name = file.fileName().toUtf8();
        status.progress(0, size_t(files.size()), "Reading files");
        status.partProgress(size_t(i), size_t(files.size()), progressLabel(file.absoluteFilePath()));
        log.printf(LEVEL_INFO, "Indexing %s", path.constData());
        const uint32_t library = folderNumberOfFile(file.absoluteFilePath());
        const uint32_t element = numberOfName(file.fileName());
        // 0 stands for a missing number, so such a file can't form a key and is left out.
        if (element == 0 || library == 0) {
            log.printf(LEVEL_WARNING, "%s doesn't start with a number. Ignoring %s",
                       element == 0 ? "File" : "Directory", path.constData());
            continue;
        }
        QList<QFileInfo> &known = media[mediaKey(library, element)];
        const auto isOlder = [&file](const QFileInfo &other) {
            return fs_file_time(other) < fs_file_time(file);
        };
        if (!known.isEmpty()) {
            const QByteArray other = known.first().fileName().toUtf8();
            const bool isYounger = isOlder(known.first());
            log.printf(LEVEL_WARNING, "Duplicate for %u/%u, %s '%s' (younger than '%s')", library, element,
                       isYounger ? "overwriting with" : "keeping", (isYounger ? name : other).constData(),
                       (isYounger ? other : name).constData());
        }
        // Going in before the first older file keeps the list sorted from young to old. With times
        // 30 and 10 known, a file of time 20 gives 30, 20, 10. A file of equal age goes behind the
        // one found earlier.
        known.insert(std::find_if(known.begin(), known.end(), isOlder), file);
    }
    return media;
}

// The file's line for the index, empty when it can't be read: one bad file mustn't end the rebuild.
QString FormatConversion::indexLineOf(const QFileInfo &file)
{
    QString problem;
    const QString line = makeIndexLine(file, problem);
    if (line.isEmpty())
        log.printf(LEVEL_WARNING, "%s", problem.toUtf8().constData());
    else
        log.printf(LEVEL_INFO, "Writing %s", file.absoluteFilePath().toUtf8().constData());
    return line;
}
