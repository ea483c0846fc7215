/*
 * Hands requests for a sound file to a stream that lives on a thread of its own, and brings the
 * stream's news back. Requests travel as signals of the stream or as functors posted to it. Each
 * play takes a number along, and the news of a stop is passed on only while that number is still
 * the latest. The length and the range are read straight from the stream, without a trip through
 * its event loop.
 */
#include "media/src/playback/sound/audio_playback.h"

#include "media/src/base/layer_log.h"
#include "media/src/playback/sound/simple_audio_stream.h"

#include <QTimer>
#include <atomic>
#include <cmath>

static constexpr float PLAYBACK_SPEED_TOLERANCE = 10.0F / 65535;
static constexpr int RANGE_FRAMES_PER_SECOND = 25;
static constexpr int CONTEXT_INDEX = 9999;
static constexpr uint TO_THE_END = 0xFFFFFF;

static std::atomic<AudioPlayback::Id> next_id = 1;

static LayerContext context_of(AudioPlayback::Id id)
{
    LayerContext context(CONTEXT_INDEX, qPrintable(QStringLiteral("play_%1").arg(id)));
    // Ids 1 to 25 give the letters B to Z. From 26 on the sign is '-'.
    context.id = char(id <= 25 ? 'A' + id : '-');
    return context;
}

static void log_life(const char *text)
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "%s", text);
}

AudioPlayback::AudioPlayback() : id(next_id++), stream(new SimpleAudioStream(context_of(id)))
{
    qRegisterMetaType<AudioPlayback::Id>("AudioPlayback::Id");
    qRegisterMetaType<AudioPlayback::Seconds>("AudioPlayback::Seconds");
    connect(stream, &SimpleAudioStream::audioLevel, stream,
            [this](float left, float right) { emit audioLevel(id, left, right); });
    connect(stream, &SimpleAudioStream::progress, stream,
            [this](float seconds) { emit progress(id, seconds); });
    connect(stream, &SimpleAudioStream::stopped, stream, [this](bool isLost) {
        // The number is read here, on the stream's thread, to which currentFile belongs. The
        // comparison with lastFile then takes place on this object's thread.
        QMetaObject::invokeMethod(this, [=, this, file = currentFile] { forwardStopped(file, isLost); });
    });

    stream->moveToThread(&thread);
    thread.setObjectName(QStringLiteral("pb_%1").arg(id));
    connect(&thread, &QThread::started, stream, [] { log_life("Playback thread started."); });
    connect(&thread, &QThread::started, stream, &SimpleAudioStream::threadStarted);
    // Direct, so it runs on the ending thread. Queued, it would wait for this object's thread,
    // which the destructor holds in wait().
    connect(
        &thread, &QThread::finished, this, [] { log_life("Bye."); }, Qt::DirectConnection);
    connect(&thread, &QThread::finished, stream, &QObject::deleteLater);
    thread.start(QThread::TimeCriticalPriority);
}

AudioPlayback::~AudioPlayback()
{
    thread.quit();
    thread.wait();
    emit audioLevel(id, -1, -1);
}

// The news of a file's end may still be on its way when the next file is asked for. It is dropped then.
void AudioPlayback::forwardStopped(int file, bool isLost)
{
    if (file == lastFile)
        emit stopped(isLost);
}

// ---- Requests --------------------------------------------------------------------------------------------

void AudioPlayback::play(const QString &file, uint start, uint end, float volume)
{
    if (Logger::isEnabled(LEVEL_AUDIO))
        log_printf(LEVEL_AUDIO, "AudioPlayback::play '%s', %u-%u %f", qPrintable(file), start, end,
                   double(volume));
    // lastFile goes up at once, currentFile only when the stream gets here. After a second play
    // lastFile is 2 while file 1 may still end: that stop carries 1 and is dropped.
    QMetaObject::invokeMethod(stream, [=, this, number = ++lastFile] {
        stream->keepHeld();
        emit stream->gainPanChanged(volume, 0.5);
        emit stream->enabledChanged(true);
        // Set before mediaChanged, so that a stop reported while the stream handles that signal
        // already carries the new number.
        currentFile = number;
        emit stream->mediaChanged(file, start, end);
    });
}

void AudioPlayback::holdStart()
{
    QMetaObject::invokeMethod(stream, [this] { stream->holdStart(true); });
}

void AudioPlayback::goOnAt(uint frame)
{
    QMetaObject::invokeMethod(stream, [=, this] { stream->goOnAt(frame); });
}

void AudioPlayback::startIn(int milliseconds)
{
    QTimer::singleShot(milliseconds, Qt::PreciseTimer, stream, [this] { stream->holdStart(false); });
}

void AudioPlayback::stop(int milliseconds)
{
    // The delay takes the place of `start`, in milliseconds here and not in seconds as in play.
    // lastFile doesn't change, so a stop reported for this still gets through.
    emit stream->mediaChanged({}, uint(milliseconds), TO_THE_END);
}

void AudioPlayback::setVolume(float volume)
{
    emit stream->gainPanChanged(volume, 0.5);
}

void AudioPlayback::setGainPan(float gain, float pan)
{
    emit stream->gainPanChanged(gain, pan);
}

void AudioPlayback::setLoop(bool on)
{
    emit stream->loopChanged(on);
}

void AudioPlayback::setSpeed(float speed)
{
    // A speed of 1.0001 still counts as 1, but 1.001 doesn't. play switches the sound on again,
    // whatever was set here before.
    emit stream->enabledChanged(speed > 0 && std::fabs(speed - 1) < PLAYBACK_SPEED_TOLERANCE);
}

void AudioPlayback::setStartFrame(uint frame)
{
    emit stream->startFrameChanged(frame);
}

void AudioPlayback::setEndFrame(uint frame)
{
    emit stream->endFrameChanged(frame);
}

void AudioPlayback::setMasterVolume(float volume)
{
    emit stream->masterVolumeChanged(volume);
}

void AudioPlayback::setDevice(uint index)
{
    emit stream->deviceChanged(index);
}

// ---- State ----------------------------------------------------------------------------------------------

AudioPlayback::Seconds AudioPlayback::duration() const
{
    return stream->duration();
}

int64_t AudioPlayback::startFrame() const
{
    // Microseconds become frames, and a part of a frame is cut off: 2'000'000 give 50, 39'999 give
    // 0.
    return stream->startPoint() * RANGE_FRAMES_PER_SECOND / 1'000'000;
}

int64_t AudioPlayback::endFrame() const
{
    return stream->endPoint() * RANGE_FRAMES_PER_SECOND / 1'000'000;
}
