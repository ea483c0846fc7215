/*
 * Decides when a clip's sound begins, falls silent and ends, and opens and closes the device for
 * it. start only notes the coming track in `next`, and its early sound gathers in nextSound.
 * beginClip, called for the first picture with a new clip number, halts the old sound, makes
 * `next` the playing track and queues what has gathered. halt is the common way back to PENDING: a
 * new clip, a stop, a change of device and a lost device all go through it.
 */
#include "media/src/playback/sound/audio_stream.h"

#include "media/src/playback/sound/audio_devices.h"
#include "media/src/playback/sound/sound_log.h"

#include <QThread>
#include <QTimerEvent>
#include <algorithm>
#include <cmath>
#include <utility>

static constexpr float SPEED_TOLERANCE = 10.0F / 65535;
static constexpr int BUFFERED_PICTURES = 3; // few, so that the sound can't be far off the picture
static constexpr float HIGH_FRAME_RATE = 40;
static constexpr int LIFE_SIGN_PERIOD = 1000; // ms
static constexpr int WATCH_PERIOD = 10;

AudioStream::AudioStream(const LayerContext &layer)
    : layer(layer), device(layer.id), deviceIndex(uint(defaultAudioDeviceIndex()))
{
    connect(this, &AudioStream::volumeChanged, this, &AudioStream::setVolume);
    connect(this, &AudioStream::gainPanChanged, this, &AudioStream::setGainPan);
    connect(this, &AudioStream::speedChanged, this, &AudioStream::setSpeed);
}

AudioStream::~AudioStream()
{
    flush("AudioStream::~AudioStream");
}

void AudioStream::threadStarted()
{
    qRegisterMetaType<QAudio::State>("QAudio::State");
    threadId = QThread::currentThreadId();
    lifeSign.start(LIFE_SIGN_PERIOD, Qt::CoarseTimer, this);
}

void AudioStream::timerEvent(QTimerEvent *event)
{
    // The watch ticks every 10 ms from the beginning of a clip with sound until halt. The other
    // timer, once a second, does no more than leave a trace.
    if (event->timerId() == watch.timerId()) {
        bridgeLatePicture();
        reportEnd();
    } else {
        TRACE_AUDIO(layer.id, "Timer");
    }
}

// ---- Playing --------------------------------------------------------------------------------------------

void AudioStream::setVolume(float newVolume)
{
    volume = std::clamp(newVolume, 0.0F, 1.0F);
    updateMix();
}

void AudioStream::setGainPan(float newGain, float newPan)
{
    gain = newGain;
    pan = std::clamp(newPan, 0.0F, 1.0F);
    updateMix();
}

void AudioStream::setMasterVolume(float newVolume)
{
    masterVolume = newVolume;
    updateMix();
}

void AudioStream::updateMix()
{
    mix.set(gain * volume * masterVolume, pan);
    updateEnabled();
}

void AudioStream::setSpeed(float newSpeed)
{
    speed = newSpeed;
    updateEnabled();
}

void AudioStream::setDirection(bool isForward)
{
    forward = isForward;
    updateEnabled();
}

void AudioStream::updateEnabled()
{
    const bool was_enabled = enabled;
    // Only the gain counts here, not the volume or the master volume. With either of those at 0
    // the sound goes on being queued in step, so it is there as soon as they are raised.
    enabled = gain > 0 && std::fabs(speed - 1) < SPEED_TOLERANCE && forward;
    if (!was_enabled || enabled || !device.isOpen())
        return;
    flush();
    // When the sound is enabled again, FLUSHING makes processQueue align the first block with the
    // picture before anything is written.
    state = FLUSHING;
    device.fadeOut();
    emit audioLevel(-1, -1);
}

// ---- Files and devices -----------------------------------------------------------------------------------

void AudioStream::start(const QString &fileName, float frameRate, int rate, int channels, int format,
                        int64_t clip)
{
    if (channels > 2)
        log_printf(LEVEL_WARNING, "%s has too many audio channels (%d). It may not be decoded properly.",
                   qPrintable(fileName), channels);
    // Cleared before the format is checked. If the format is refused, next.mediaSequence stays -1,
    // no clip number matches it, and beginClip takes the clip for one without sound.
    next = {};
    nextSound.clear();
    if (!checkSampleFormat(format, layer.id))
        return;
    // The rate is a divisor later on, so 0 or less is replaced by 25.
    next = {clip, frameRate > 0 ? frameRate : 25, rate};
    if (!device.isOpen()) // opening takes a while, so it doesn't wait for the first picture
        openDevice(next);
}

void AudioStream::prepareToEnd()
{
    if (!device.takesBack())
        reserve = LAST_RESERVE;
}

// The first picture of a file is drawn. The sound before it plays until the screen shows that.
void AudioStream::beginClip(int64_t clip, Pts_us timeToScreen)
{
    TRACE_AUDIO(layer.id, "New media sequence ~%lld", (long long)clip);
    halt(timeToScreen);
    lastVideoFrame = {};
    // Tells classifyStep that there is no picture to compare with. The first picture of a clip is
    // then neither a jump nor a new round, wherever in the file it lies.
    lastVideoFrame.start = lastVideoFrame.end = NO_PICTURE_YET;
    lastVideoFrame.action = FrameAction::CONTINUE;
    jump = jumpPending = loopPending = waitingLoop = false;
    // Must be set before the gathered sound is queued below. Otherwise queueFrame would still take
    // those blocks for sound of the coming clip and put them back into nextSound.
    mediaSequence = clip;
    mix.settle();
    const bool had_sound = std::exchange(hasSound, next.mediaSequence == clip);
    if (had_sound && !hasSound)
        emit audioLevel(-1, -1);
    // `next` is left alone here, as it may already belong to a later clip.
    if (!hasSound)
        return;
    track = next;
    if (!openDevice(track))
        return;
    for (const Frame &frame : std::exchange(nextSound, {}))
        queueFrame(frame);
    sincePicture.start();
    watch.start(WATCH_PERIOD, Qt::PreciseTimer, this);
}

static Pts_us buffer_length(float frameRate, char tag)
{
    // Three pictures last 120'000 us at 25 a second. At 50 a second they last 60'000, which is
    // doubled to 120'000 below.
    const auto length = Pts_us(BUFFERED_PICTURES * (1'000'000 / frameRate));
    if (frameRate <= HIGH_FRAME_RATE)
        return length;
    logPrintf(LEVEL_WARNING, tag, "High video frame rate (%f) might lead to audio synch problems",
              double(frameRate));
    return 2 * length;
}

bool AudioStream::openDevice(const Track &wanted)
{
    if (!device.open(deviceIndex, wanted.sampleRate, buffer_length(wanted.frameRate, layer.id)))
        return false;
    // openDevice runs for each clip, perhaps with the same source. Unique, or the slot would be
    // called several times for one change.
    connect(device.source(), &QAudioOutput::stateChanged, this, &AudioStream::handleStateChange,
            Qt::UniqueConnection);
    periodSize = device.periodSize();
    periodBuffer.resize(size_t(periodSize + StereoMix::SPARE * StereoMix::BYTES) / sizeof(int16_t));
    TRACE_AUDIO(layer.id, "AudioStream::start buffer = %d, periodSize = %d", device.bufferSize(), periodSize);
    return true;
}

void AudioStream::stop()
{
    hasSound = false;
    mediaSequence = -1; // what is still being decoded comes too late
    // Without a `next`, a picture of this clip that is still drawn later begins it again without
    // sound.
    next = {};
    nextSound.clear();
    halt();
}

// The device isn't stopped, which would click: it fades out and runs dry.
void AudioStream::halt(Pts_us timeToScreen)
{
    watch.stop();
    flush("AudioStream::stop");
    device.breakOff(timeToScreen);
    state = PENDING;
    // No block continues from here, so processQueue finds a break at the next one and brings it
    // into step first. The track and hasSound are kept, which lets setDevice take the clip up
    // again on another device.
    lastSequence = -1;
    reserve = RESERVE;
}

// Asking for its room is what shows that a device was lost.
bool AudioStream::deviceWorks()
{
    device.bytesFree();
    if (device.isOpen())
        return true;
    halt();
    emit audioLevel(-1, -1);
    return false;
}

void AudioStream::closeDevice()
{
    lifeSign.stop(); // no other thread can stop this timer
    stop();
    device.close();
}

void AudioStream::setDevice(uint index)
{
    deviceIndex = index;
    halt();
    device.close();
    if (hasSound && openDevice(track)) { // also when the device before was lost
        sincePicture.start();
        watch.start(WATCH_PERIOD, Qt::PreciseTimer, this);
    }
}

void AudioStream::handleStateChange(QAudio::State now)
{
    if (now == QAudio::ActiveState) {
        TRACE_AUDIO(layer.id, "QAudio::ActiveState");
        if (device.isOpen())
            device.source()->setVolume(1);
    } else if (now == QAudio::SuspendedState) {
        TRACE_AUDIO(layer.id, "QAudio::SuspendedState");
    } else if (now == QAudio::StoppedState) {
        TRACE_AUDIO(layer.id, "QAudio::StoppedState");
        deviceWorks(); // logs the device's error
    } else if (now == QAudio::IdleState) {
        TRACE_LAYER(state == PLAYING ? LEVEL_DEBUG : LEVEL_AUDIO, layer.id, "Audio buffer underrun");
        if (!device.isIdle()) // the signal was queued, and may be out of date
            return;
        reportEnd();
        if (!enabled)
            emit audioLevel(-1, -1);
    }
}

void AudioStream::reportEnd()
{
    if (endReported || !lastVideoFrame.stops() || !device.hasPlayedOut())
        return;
    // The watch and the idle signal both lead here, and this lets only the first report through.
    // synchToVideo clears it after a picture that doesn't stop.
    endReported = true;
    emit stopped();
    emit audioLevel(-1, -1);
}
