// The file queue and the waveform reader, each against the outside program that does the same work.
#include <QCoreApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QDir>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <optional>

#include "engine/services/audio/audio_manager.h"
#include "engine/services/audio/audio_waveform_reader.h"
#include "engine/services/ffmpeg.h"
#include "engine/services/files/file_operator.h"
#include "engine/show/settings/data_dir.h"

namespace
{

// An application object and a data directory, while it lives.
struct ServiceWorkplace {
    // Qt allows one application object at a time, so an existing one is used and left alone. One
    // that is made here ends with the workplace.
    ServiceWorkplace()
    {
        qputenv("XDG_DATA_HOME", folder.filePath("settings").toUtf8());
        if (!QCoreApplication::instance())
            application.emplace(argumentCount, &name);
        datadir_use(folder.path());
    }

    QTemporaryDir folder;
    // QCoreApplication keeps referring to its argument count and array. They are declared before
    // it, so they are destroyed after it.
    int argumentCount = 1;
    char *name = const_cast<char *>("bench");
    std::optional<QCoreApplication> application;
};

// The time includes starting the process, and the wait for its end has no limit.
double seconds_of_program(const QString &program, const QStringList &arguments)
{
    QProcess process;
    process.setStandardErrorFile(QProcess::nullDevice());
    QElapsedTimer clock;
    clock.start();
    process.start(program, arguments);
    process.waitForFinished(-1);
    return double(clock.nsecsElapsed()) / 1e9;
}

// Timed up to the wait for the disk, which cp doesn't do at all. At most twice cp.
void queue_copy(benchmark::State &state)
{
    const ServiceWorkplace place;
    const QString source = place.folder.filePath("source"), copy = place.folder.filePath("copy");
    // conv=fsync makes dd wait until the source is on the disk, so that writing it doesn't slow
    // down the copies measured next.
    seconds_of_program("dd", {"if=/dev/urandom", "of=" + source, "bs=1M", "count=512", "conv=fsync"});
    double cp = 0, own = 0;
    for (auto _ : state) {
        cp += seconds_of_program("cp", {source, copy});
        // Both copies thus have to create their file anew.
        QFile::remove(copy);
        FileOperator queue("@pc", "done", "", false);
        QElapsedTimer clock;
        QObject::connect(&queue, &FileOperator::progressMessage, [&](const QString &text) {
            // The time is taken at this one message, whose text has to match exactly. Without it
            // the iteration would have no manual time.
            if (text != "Synchronising filesystems")
                return;
            const double seconds = double(clock.nsecsElapsed()) / 1e9;
            state.SetIterationTime(seconds);
            own += seconds;
        });
        clock.start();
        queue.copy(copy, source);
        QFile::remove(copy);
    }
    state.counters["times cp"] = own / cp;
}
BENCHMARK(queue_copy)
    ->Name("file queue, copy 512 MB")
    ->UseManualTime()
    ->Iterations(3)
    ->Unit(benchmark::kMillisecond);

// At most 1.5 times its ffmpeg runs.
void hour_of_waveform(benchmark::State &state)
{
    constexpr int HOUR = 3600, CHUNK = 60;
    const ServiceWorkplace place;
    AudioManager::ensureAudioFolder();
    // Plain samples cost ffmpeg the least, which is the hardest case for the rest.
    seconds_of_program(ffmpeg_path(),
                       {"-f", "lavfi", "-i", "sine=440:r=48000:d=3600", audio_file_path("a.wav")});
    AudioWaveformReader reader("a.wav");
    double ffmpeg = 0;
    // Runs ffmpeg alone for the starts 0, 60 and so on up to 3600, which makes 61 runs. The files
    // of each are deleted, so that the reader finds none of them and has to generate its own.
    for (int start = 0; start <= HOUR; start += CHUNK) {
        ffmpeg += seconds_of_program(ffmpeg_path(), reader.chunkArguments(start));
        for (const QFileInfo &band : QDir(reader.itemFolder).entryInfoList(QDir::Files))
            QFile::remove(band.filePath());
    }
    QElapsedTimer clock;
    clock.start();
    // The generation is started once, as the loop's first part. Its progress then depends on the
    // event loop, which sleeps between events instead of spinning.
    for (auto _ : state)
        for (reader.checkOrGenBinFiles(); reader.isBusy();)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    // The ffmpeg time covers one pass but this clock covers all iterations, so the ratio needs
    // Iterations(1).
    state.counters["times ffmpeg"] = double(clock.nsecsElapsed()) / 1e9 / ffmpeg;
    // An hour at 100 records a second makes 360,000.
    if (reader.recordCount() != HOUR * 100)
        state.SkipWithError("The waveform isn't whole");
}
BENCHMARK(hour_of_waveform)
    ->Name("waveform, an hour")
    ->UseRealTime()
    ->Iterations(1)
    ->Unit(benchmark::kSecond);

} // namespace
