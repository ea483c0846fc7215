/*
 * Makes a file's line for the library's index: the constructor of MediaAnalysis reads the file,
 * and what it throws becomes a text in `problem`.
 */
#include "media/src/convert/index_line.h"

#include "media/src/convert/conversion_error.h"
#include "media/src/convert/media_analysis.h"
#include "media/src/library/media_library.h"
#include "media/src/library/media_names.h"

QString makeIndexLine(const QFileInfo &file, QString &problem)
{
    const QString path = file.absoluteFilePath();
    try {
        const MediaAnalysis media(folderNumberOfFile(path), numberOfName(file.fileName()), path);
        const QString line = media.indexLine();
        if (MediaLibrary::isReadableLine(line, file.dir().dirName()))
            return line;
        problem = "The index can't hold it. Ignoring " + path;
    } catch (const NotMediaFileFormat &) {
        problem = "Unrecognised format. Ignoring " + path;
    } catch (...) {
        // Other exceptions end here too, so that callers can go on to their next file.
        problem = "Unknown exception caught.";
    }
    return {};
}
