#include "media/src/playback/decode/media_decoder.h"

#include <QProcess>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// Frames of a 1080p clip, one after another in steps of `state.range(0)`. Of "keys" each is whole by itself,
// of "long" one in 100.
static void read_frames(benchmark::State &state, const char *encoder)
{
    constexpr int first = 20, last = 180;
    const QTemporaryDir folder;
    const QString clip = folder.filePath("clip.mov");
    const QString make =
        QString("-v error -f lavfi -i testsrc2=s=1920x1080:r=25:d=8 %1 -pix_fmt yuvj420p").arg(encoder);
    QProcess::execute("ffmpeg", make.split(' ', Qt::SkipEmptyParts) << clip);
    MediaDecoder decoder{LayerContext()};
    if (!decoder.open(clip, true))
        return state.SkipWithError("no clip");

    const int step = int(state.range(0));
    int number = step > 0 ? first : last;
    for (auto _ : state) {
        Frame frame(1, FrameNumber(number), FrameAction::CONTINUE, 1);
        if (!decoder.seekToFrame(frame) || !decoder.getFrame(frame, true))
            state.SkipWithError("no frame");
        number += step;
        if (number < first || number > last)
            number = step > 0 ? first : last;
    }
}
BENCHMARK_CAPTURE(read_frames, keys, "-c:v mjpeg -q:v 3")->Arg(1)->Arg(-1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(read_frames, long, "-c:v libx264 -g 100")->Arg(1)->Arg(-1)->Unit(benchmark::kMillisecond);

// A converted film, from its name to the first picture, after one like it was closed. It should stay below
// 10 ms, of which the picture takes most.
static void open_film(benchmark::State &state)
{
    const QTemporaryDir folder;
    const QString film = folder.filePath("film.mkv");
    const QString make = "-v error -f lavfi -i testsrc2=s=1920x1080:r=25:d=2 -f lavfi -i sine=d=2 "
                         "-c:v libvpx-vp9 -g 1 -deadline realtime -speed 8 -tile-columns 4 -c:a pcm_s16le";
    QProcess::execute("ffmpeg", make.split(' ') << film);
    MediaDecoder decoder{LayerContext()};
    for (auto _ : state) {
        Frame frame(1, 0, FrameAction::CONTINUE, 1);
        if (!decoder.open(film) || !decoder.getFrame(frame, true))
            return state.SkipWithError("no frame");
    }
}
BENCHMARK(open_film)->Unit(benchmark::kMillisecond);

// A photo of 12 megapixels, from its name to the picture. A cue waits a second for it.
static void open_photo(benchmark::State &state, const char *file)
{
    const QTemporaryDir folder;
    const QString photo = folder.filePath(file);
    const QString make = "-v error -f lavfi -i testsrc2=s=4000x3000,noise=alls=3 -frames:v 1";
    QProcess::execute("ffmpeg", make.split(' ') << photo);
    MediaDecoder decoder{LayerContext()};
    for (auto _ : state) {
        if (!decoder.open(photo) || decoder.prepare(0).isEmpty())
            return state.SkipWithError("no picture");
    }
}
BENCHMARK_CAPTURE(open_photo, png, "photo.png")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(open_photo, jpeg, "photo.jpg")->Unit(benchmark::kMillisecond);
