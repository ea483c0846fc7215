/*
 * Measures how long a MediaLibrary takes to load an index of 10,000 clips. The setup fills a
 * temporary data directory with the index, the clip files and the thumbnails, and each iteration
 * then constructs a new library from that index.
 */
#include "engine/show/settings/data_dir.h"
#include "media/src/library/media_library.h"

#include <QDir>
#include <QImage>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// 100 libraries of 100 clips, each with its thumbnail.
static void load_index(benchmark::State &state)
{
    const QTemporaryDir data;
    datadir_use(data.path());
    QDir(data.path()).mkpath("thumbs/local");
    QImage picture(50, 50, QImage::Format_RGB32);
    picture.fill(Qt::red);
    QFile index(data.filePath("show/media/index.csv"));
    for (int library = 10; library < 110; ++library) {
        const QString folder = data.filePath(QString::asprintf("show/media/%03d_Library/", library));
        QDir().mkpath(folder);
        // The index lies in a folder that exists only once the first library's folder has been
        // made, so it can't be opened before the loop.
        if (!index.isOpen() && !index.open(QIODevice::WriteOnly))
            return state.SkipWithError("no index");
        for (int element = 1; element <= 100; ++element) {
            const QString clip = QString::asprintf("%03d_clip.mp4", element);
            const QString thumbnail = QString::asprintf("thumb_%03d_%03d.jpg", library, element);
            // Creates an empty file, which is closed again at once.
            QFile(folder + clip).open(QIODevice::WriteOnly);
            picture.save(data.filePath("thumbs/local/" + thumbnail));
            // The first row reads 10,1,thumb_010_001.jpg,Clip,1920,1080,250,25,001_clip.mp4,1.
            index.write(QString("%1,%2,%3,Clip,1920,1080,250,25,%4,1\n")
                            .arg(library)
                            .arg(element)
                            .arg(thumbnail, clip)
                            .toUtf8());
        }
    }
    // Writes out what is still buffered, so that the library reads a complete index.
    index.close();
    for (auto _ : state)
        if (!MediaLibrary(index.fileName()).isValid())
            state.SkipWithError("the index isn't valid");
}
BENCHMARK(load_index)->Unit(benchmark::kMillisecond);
