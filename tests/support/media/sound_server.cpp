/*
 * Runs a private PulseAudio with a null sink, records what is played into it and measures the
 * samples. The constructor points the environment at a socket in the temporary folder, so it must
 * run before any sound client connects. start waits for the server to answer and then begins
 * recording; stopRecording returns both sides interleaved. pitchOf and largestStep compare samples
 * in sequence, so sideOf has to separate the sides first.
 */
#include "tests/support/media/sound_server.h"

#include <QFile>
#include <QStandardPaths>
#include <QThread>
#include <algorithm>
#include <csignal>
#include <cstdlib>

// Samples up to this size count as silence, and pitchOf ignores them when it looks for a change of
// sign.
static constexpr int QUIET = 30;
// Shared by start and plugIn, so that the device comes back with the same name and rate. The
// server takes it as one string, pactl as separate arguments.
static const QStringList DEVICE{"module-null-sink", "sink_name=test",
                                QStringLiteral("rate=%1").arg(SoundServer::RATE)};

static int run(const QStringList &command)
{
    QProcess process;
    process.start(command.first(), command.mid(1));
    // -1 covers both a program that didn't start and one that took over a minute.
    return process.waitForFinished(60'000) ? process.exitCode() : -1;
}

SoundServer::SoundServer()
{
    for (const char *name : {"PULSE_RUNTIME_PATH", "XDG_RUNTIME_DIR"})
        qputenv(name, folder.path().toUtf8());
    qputenv("PULSE_SERVER", "unix:" + folder.filePath("native").toUtf8());
    // running stays false here, which lets NEED_SOUND skip the test.
    if (QStandardPaths::findExecutable("pulseaudio").isEmpty())
        return;
    server.setStandardErrorFile(QProcess::nullDevice());
    start();
}

void SoundServer::start()
{
    // It ends with the test, also when that crashes.
    server.start("setpriv",
                 {"--pdeathsig", "KILL", "pulseaudio", "-n", "--exit-idle-time=-1", "--use-pid-file=no", "-L",
                  QStringLiteral("module-native-protocol-unix socket=%1 auth-anonymous=1")
                      .arg(folder.filePath("native")),
                  "-L", DEVICE.join(' ')});
    running = false;
    // The process runs before its socket answers, so pactl is asked again and again, with 50 ms
    // before each of at most 1000 tries.
    for (int i = 0; i < 1000 && !running && server.state() != QProcess::NotRunning; i++) {
        QThread::msleep(50);
        running = run({"pactl", "info"}) == 0;
    }
    if (running)
        startRecording(); // while nobody listens, the device takes sound only every other second
}

SoundServer::~SoundServer()
{
    // The recorder is a client of the server, so it ends first.
    recorder.kill();
    recorder.waitForFinished();
    kill();
}

void SoundServer::unplug()
{
    run({"pactl", "unload-module", "module-null-sink"});
}

void SoundServer::plugIn()
{
    run(QStringList{"pactl", "load-module"} + DEVICE);
    startRecording();
}

void SoundServer::kill()
{
    server.kill();
    // Waits for the end, since a QProcess can't be started again while it still runs.
    server.waitForFinished();
}

// A stopped process keeps its socket open, so clients meet a server that doesn't answer, not a
// lost connection.
void SoundServer::hang(bool on)
{
    ::kill(pid_t(server.processId()), on ? SIGSTOP : SIGCONT);
}

void SoundServer::startRecording()
{
    recorder.kill();
    recorder.waitForFinished();
    recorder.setStandardOutputFile(folder.filePath("recording"), QIODevice::Truncate);
    recorder.start("parec", {"-d", "test.monitor", "--format=s16le", QStringLiteral("--rate=%1").arg(RATE),
                             "--channels=2", "--latency-msec=10"});
    // Waits up to about 20 seconds for the first bytes, so that sound played after the return
    // isn't missed. The file was truncated, so its size can't come from an earlier recording.
    for (int i = 0; i < 1000 && QFile(folder.filePath("recording")).size() == 0; i++)
        QThread::msleep(20);
}

std::vector<int16_t> SoundServer::stopRecording()
{
    recorder.terminate();
    recorder.waitForFinished();
    QFile file(folder.filePath("recording"));
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray bytes = file.readAll();
    // A stereo pair has 4 bytes, and a pair cut off at the end is dropped: 10 bytes give 4
    // samples.
    std::vector<int16_t> samples(size_t(bytes.size()) / 4 * 2);
    memcpy(samples.data(), bytes.constData(), samples.size() * sizeof(int16_t));
    return samples;
}

// ---- What was heard --------------------------------------------------------------------------------------

std::vector<int16_t> sideOf(const std::vector<int16_t> &stereo, int side)
{
    std::vector<int16_t> samples;
    for (size_t i = size_t(side); i < stereo.size(); i += 2)
        samples.push_back(stereo[i]);
    return samples;
}

std::vector<int16_t> withoutSilence(std::vector<int16_t> samples)
{
    const auto is_loud = [](int16_t sample) { return std::abs(sample) > QUIET; };
    // base() points just behind the last loud sample. When none is loud it is the beginning, so
    // everything goes and the next line works on an empty vector.
    samples.erase(std::find_if(samples.rbegin(), samples.rend(), is_loud).base(), samples.end());
    samples.erase(samples.begin(), std::find_if(samples.begin(), samples.end(), is_loud));
    return samples;
}

double pitchOf(const std::vector<int16_t> &samples)
{
    // Only whole waves: from the first to the last time that it rises through zero.
    size_t first = 0;
    size_t last = 0;
    // Starts at -1 because the first rise only marks where counting begins. Rises at samples 100,
    // 200 and 300 make 2 waves in 200 samples, which is 480 Hz.
    int waves = -1;
    bool was_low = false;
    for (size_t i = 0; i < samples.size(); i++) {
        // A rise counts only after a sample below -QUIET, so noise around zero doesn't add waves.
        if (samples[i] < -QUIET)
            was_low = true;
        if (!was_low || samples[i] <= QUIET)
            continue;
        was_low = false;
        last = i;
        if (++waves == 0)
            first = i;
    }
    // With fewer than two rises there is no whole wave, and the result is 0 without dividing by
    // zero.
    return waves > 0 ? double(waves) * SoundServer::RATE / double(last - first) : 0;
}

int peakOf(const std::vector<int16_t> &samples)
{
    int peak = 0;
    for (const int16_t sample : samples)
        peak = std::max(peak, std::abs(int(sample)));
    return peak;
}

int largestStep(const std::vector<int16_t> &samples)
{
    int step = 0;
    for (size_t i = 1; i < samples.size(); i++)
        step = std::max(step, std::abs(samples[i] - samples[i - 1]));
    return step;
}
