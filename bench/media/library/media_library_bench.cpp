#include "media/src/library/media_library.h"

#include "tests/support/media_files.h"

#include <QDir>
#include <benchmark/benchmark.h>

// 100 libraries of 100 clips, each with its thumbnail.
static void load_index(benchmark::State &state)
{
    const DataDirectory data;
    QByteArray index;
    for (int library = 10; library < 110; ++library)
        for (int element = 1; element <= 100; ++element)
            index += makeMedia(data, QString::asprintf("%03d_Library", library),
                               QString::asprintf("%03d_clip.mp4", element));
    data.write("show/media/index.csv", index);
    for (auto _ : state)
        if (!MediaLibrary(data.path("show/media/index.csv")).isValid())
            state.SkipWithError("the index isn't valid");
}
BENCHMARK(load_index)->Unit(benchmark::kMillisecond);
