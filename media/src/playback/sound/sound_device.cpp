#include "media/src/playback/sound/sound_device.h"

#include "media/src/playback/sound/alsa_guard.h"
#include "media/src/playback/sound/audio_devices.h"
#include "media/src/base/layer_log.h"
#include "media/src/playback/sound/pulse_guard.h"
#include "media/src/playback/sound/pulse_recovery.h"

#include <QSet>
#include <QThread>
#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <utility>
#include <vector>

static constexpr int LONGEST_SILENCE = 2000; // ms without taking anything, before a device counts as lost
static constexpr int LATEST_NEWS = 500;      // ms after its buffer has run dry
static constexpr Pts_us LENGTH_TOLERANCE = 25'000; // clips of 24 to 60 pictures a second share a device
static constexpr int JOINS_PER_SECOND = 200;       // a join takes 5 ms
static constexpr int AUDIBLE_STEP = 100;

// ---- Reports ---------------------------------------------------------------------------------------------
// All layers share the devices, and every clip tries again: one line is enough until the device works.

static std::mutex report_mutex;
static QSet<QString> reported;

static void report(LogLevel level, const QString &text)
{
    const std::lock_guard lock(report_mutex);
    if (reported.contains(text))
        return;
    reported.insert(text);
    log_printf(level, "%s", qPrintable(text));
}

static void device_works()
{
    const std::lock_guard lock(report_mutex);
    reported.clear();
}

const char *SoundDevice::stateName(QAudio::State state)
{
    constexpr const char *names[] = {"ACTIVE", "SUSPENDED", "STOPPED", "IDLE", "INTERRUPTED"};
    return unsigned(state) < std::size(names) ? names[state] : "?";
}

const char *SoundDevice::errorName(QAudio::Error error)
{
    constexpr const char *names[] = {"QAudio::NoError", "QAudio::OpenError", "QAudio::IOError",
                                     "QAudio::UnderrunError", "QAudio::FatalError"};
    return unsigned(error) < std::size(names) ? names[error] : "unknown audio error";
}

// ---- Opening and closing ---------------------------------------------------------------------------------

static QAudioFormat stereo_format(int rate)
{
    QAudioFormat format;
    format.setSampleRate(rate);
    format.setChannelCount(2);
    format.setSampleSize(16);
    format.setSampleType(QAudioFormat::SignedInt);
    format.setByteOrder(QAudioFormat::Endian(QSysInfo::ByteOrder));
    format.setCodec("audio/pcm");
    return format;
}

static void log_rates(const QAudioDeviceInfo &info, char tag)
{
    QString rates;
    for (const int rate : info.supportedSampleRates())
        rates += QStringLiteral(" %1").arg(rate);
    if (Logger::isEnabled(LEVEL_INFO))
        logPrintf(LEVEL_INFO, tag, "Supported sample rates:%s", qPrintable(rates));
}

bool SoundDevice::open(uint index, int rate, Pts_us bufferLength, bool anyFormat)
{
    free(); // notices when it was lost since the last clip
    const bool is_long_enough = std::abs(bufferLength - askedLength) <= LENGTH_TOLERANCE;
    if (isOpen() && rate == this->rate() && index == chosen && is_long_enough) {
        TRACE_LAYER(LEVEL_AUDIO, tag, "keeping existing audio output");
        return true;
    }
    if (output && rate != this->rate())
        TRACE_LAYER(LEVEL_AUDIO, tag, "rate changing %d->%d - resetting audio device", this->rate(), rate);
    playOut();
    close();
    return choose(index, rate, anyFormat) && start(bufferLength);
}

bool SoundDevice::choose(uint index, int rate, bool anyFormat)
{
    const std::lock_guard lock(soundPluginMutex);
    const QList<QAudioDeviceInfo> devices = audioOutputDevices();
    if (devices.isEmpty()) {
        report(LEVEL_WARNING, "Can't play audio - no output device");
        return false;
    }
    if (index >= uint(devices.size())) {
        report(LEVEL_ERROR, "Chosen audio device out of range.");
        return false;
    }
    const QAudioDeviceInfo &info = devices[int(index)];
    const LogLevel level = Logger::isEnabled(LEVEL_DEBUG) ? LEVEL_DEBUG : LEVEL_AUDIO;
    if (Logger::isEnabled(level))
        log_printf(level, "[%c] device %u/%d '%s'", tag, index, int(devices.size()),
                   qPrintable(info.deviceName()));
    // Listing the devices takes a while, above all ALSA's: the usual one is known without. So the server is
    // asked about after it.
    const bool is_there = info == QAudioDeviceInfo::defaultOutputDevice() ||
                          QAudioDeviceInfo::availableDevices(QAudio::AudioOutput).contains(info);
    if (!is_there || awaitsSoundServer(info)) {
        report(LEVEL_ERROR, QStringLiteral("Audio device '%1' isn't there any more").arg(info.deviceName()));
        return false;
    }
    const QAudioFormat format = stereo_format(rate);
    if (!info.isFormatSupported(format)) {
        logPrintf(anyFormat ? LEVEL_WARNING : LEVEL_ERROR, tag, "%s",
                  anyFormat ? "Audio format not supported by backend, playback might fail"
                            : "Audio format not supported by backend, cannot play audio.");
        log_rates(info, tag);
        if (!anyFormat)
            return false;
    }
    output = std::make_unique<QAudioOutput>(info, format);
    output->setCategory(QStringLiteral("Vendrel layer %1").arg(QLatin1Char(tag)));
    chosen = index;
    return true;
}

bool SoundDevice::start(Pts_us bufferLength)
{
    const QAudioFormat format = output->format();
    output->setBufferSize(format.bytesForDuration(bufferLength));
    askedLength = bufferLength;
    output->setVolume(1);
    const int others = pulseStreamsOpened();
    device = output->start();
    replaceable = pulseStreamsOpened() > others;
    capacity = output->bufferSize() / StereoMix::BYTES;
    period = output->periodSize() / StereoMix::BYTES;
    if (!device || capacity <= 0 || period <= 0 || output->state() == QAudio::StoppedState) {
        report(LEVEL_ERROR, QStringLiteral("Audio device %1 doesn't open: %2")
                                .arg(chosen)
                                .arg(QLatin1String(errorName(output->error()))));
        close();
        return false;
    }
    device_works();
    sinceTaken.start();
    sinceWritten.start();
    beginFromSilence();
    return true;
}

void SoundDevice::beginFromSilence()
{
    joining = true;
    stepsLeft = 0;
    last[0] = last[1] = 0;
    steepest[0] = steepest[1] = 0;
    written.clear();
}

// Waits until the device has played what it holds: closing would cut that off, with a click. Only the sound's
// own thread waits here.
void SoundDevice::playOut()
{
    if (!isOpen() || isIdle())
        return;
    fadeOut();
    const int samples = capacity - free() + period; // a period more is on its way to the speaker
    if (isOpen())
        QThread::usleep(ulong(samples * 1'000'000LL / rate()));
}

void SoundDevice::close()
{
    device = nullptr;
    if (!output)
        return;
    output->disconnect();
    output->stop();
    output.release()->deleteLater();
}

void SoundDevice::lost()
{
    if (output->error() != QAudio::NoError)
        logPrintf(LEVEL_ERROR, tag, "Audio error %s", errorName(output->error()));
    report(LEVEL_ERROR, QStringLiteral("Audio device %1 was lost").arg(chosen));
    close();
}

// ---- Playing ---------------------------------------------------------------------------------------------

bool SoundDevice::isIdle() const
{
    return device && output->state() == QAudio::IdleState;
}

// A device that ran dry begins again only with a whole period, and falls silent without a word if it gets
// less.
bool SoundDevice::hasPlayedOut() const
{
    return isIdle() || (device && sinceWritten.hasExpired(capacity * 1000LL / rate() + LATEST_NEWS));
}

int SoundDevice::free()
{
    if (!device)
        return 0;
    const int bytes = output->bytesFree();
    if (bytes > 0)
        sinceTaken.start();
    if (bytes < 0 || output->state() == QAudio::StoppedState || sinceTaken.hasExpired(LONGEST_SILENCE)) {
        lost();
        return 0;
    }
    return std::min(bytes / StereoMix::BYTES, capacity);
}

int SoundDevice::room()
{
    return std::max(free() - rate() / JOINS_PER_SECOND, 0);
}

Pts_us SoundDevice::heldTime()
{
    const int samples = std::max(capacity - free(), 0);
    return isOpen() ? samples * 1'000'000LL / rate() : 0;
}

// A device that ran dry begins again only with a whole period.
int SoundDevice::portion(Pts_us reserve)
{
    const Pts_us held = heldTime();
    const auto lacking = int((reserve - held) * rate() / 1'000'000);
    return std::min(held > 0 ? std::clamp(lacking, period / 4, period) : period, room());
}

int SoundDevice::write(int16_t *samples, int count)
{
    if (isIdle() && capacity - free() <= period / 2) // the device ran dry, whatever was written last
        beginFromSilence();
    if (!device || count <= 0)
        return 0;
    smooth(samples, count);
    const int failures = alsaWritesFailed();
    const auto bytes =
        device->write(reinterpret_cast<const char *>(samples), qint64(count) * StereoMix::BYTES);
    if (alsaWritesFailed() > failures)
        lost();
    const int taken = int(std::max<qint64>(bytes, 0) / StereoMix::BYTES);
    if (taken > 0) {
        written.insert(written.end(), samples, samples + 2 * taken);
        if (written.size() > size_t(4 * capacity))
            written.erase(written.begin(), written.end() - 2 * capacity);
        rememberEnd(samples, taken);
        sinceWritten.start();
    }
    return taken;
}

void SoundDevice::rememberEnd(const int16_t *samples, int count)
{
    const int first = std::max(count - rate() / JOINS_PER_SECOND, 1);
    for (int side = 0; side < 2; side++) {
        steepest[side] = 0;
        for (int i = first; i < count; i++)
            steepest[side] =
                std::max(steepest[side], std::abs(samples[2 * i + side] - samples[2 * (i - 1) + side]));
        last[side] = samples[2 * (count - 1) + side];
    }
}

int SoundDevice::writeSilence(int count)
{
    if (count <= 0)
        return 0;
    join();
    std::vector<int16_t> silence(size_t(count) * 2, 0);
    const int taken = write(silence.data(), count);
    if (taken > 0 && stepsLeft == 0)
        last[0] = last[1] = 0;
    join();
    return taken;
}

// Makes the next write begin `samplesBack` samples before the end. Only a write can set that place, so the
// sample before it is written once more.
void SoundDevice::replaceFrom(int samplesBack)
{
    pulseGoBack(int64_t(samplesBack + 1) * StereoMix::BYTES);
    device->write(reinterpret_cast<const char *>(last), StereoMix::BYTES);
}

int SoundDevice::takeBack(int most, Pts_us heard)
{
    if (!replaceable || isIdle())
        return 0;
    const int held = capacity - free() - int(std::max(heard, STAYS) * rate() / 1'000'000);
    const int count = std::min({held, most, int(written.size() / 2) - 1});
    if (!device || count <= 0)
        return 0;
    written.resize(written.size() - size_t(count) * 2);
    const int known = std::min(int(written.size() / 2), rate() / JOINS_PER_SECOND + 1);
    rememberEnd(written.data() + written.size() - 2 * size_t(known), known);
    stepsLeft = 0;
    // Silence replaces what is taken back: the sound that follows may be shorter.
    const std::vector<int16_t> silence(size_t(count) * 2, 0);
    replaceFrom(count);
    device->write(reinterpret_cast<const char *>(silence.data()), qint64(count) * StereoMix::BYTES);
    replaceFrom(count);
    return count;
}

void SoundDevice::breakOff(Pts_us heard)
{
    takeBack(capacity, heard);
    fadeOut();
}

void SoundDevice::fadeOut()
{
    if (!isIdle() && (last[0] != 0 || last[1] != 0))
        writeSilence(std::min(free(), rate() / JOINS_PER_SECOND));
}

// Leads over from the last sample to what comes next, unless that fits by itself, as in a good loop.
void SoundDevice::smooth(int16_t *samples, int count)
{
    const int length = std::max(rate() / JOINS_PER_SECOND, 1);
    if (std::exchange(joining, false)) {
        for (int side = 0; side < 2; side++) {
            const int step = std::abs(samples[side] - last[side]);
            if (stepsLeft > 0 || step > steepest[side] + AUDIBLE_STEP)
                stepsLeft = length;
            joinFrom[side] = last[side];
        }
    }
    for (; stepsLeft > 0 && count > 0; stepsLeft--, count--) {
        for (const int16_t from : joinFrom) {
            *samples = int16_t(*samples + (from - *samples) * stepsLeft / length);
            samples++;
        }
    }
}
