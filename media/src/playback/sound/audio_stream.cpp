#include "media/src/playback/sound/audio_stream.h"

#include "media/src/playback/sound/audio_devices.h"
#include "media/src/playback/sound/audio_files.h"
#include "media/src/base/layer_log.h"

extern "C" {
#include <libavutil/frame.h>
#include <libavutil/samplefmt.h>
}

#include <algorithm>
#include <cmath>

static constexpr float SPEED_TOLERANCE = 10.0F / 65535;
static constexpr size_t MOST_QUEUED = 100;
// Short, so that the sound of the old place is soon over after a jump. PulseAudio also keeps the more of it
// where nobody can tell how much is left, the longer it is.
static constexpr Pts_us BUFFER_LENGTH = 80'000;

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
}

// ---- What is heard ---------------------------------------------------------------------------------------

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
    enabled = gain > 0 && std::fabs(speed - 1) < SPEED_TOLERANCE && forward;
    if (!was_enabled || enabled || !device.isOpen())
        return;
    flush("disabled");
    state = FLUSHING;
    device.fadeOut();
    emit audioLevel(-1, -1);
}

// ---- Files and devices -----------------------------------------------------------------------------------

void AudioStream::start(const QString &fileName, float newFrameRate, int rate, int channels, int format)
{
    stop();
    if (channels > 2)
        log_printf(LEVEL_WARNING, "%s has too many audio channels (%d). It may not be decoded properly.",
                   qPrintable(fileName), channels);
    sampleRate = rate;
    sampleFormat = format;
    frameRate = newFrameRate > 0 ? newFrameRate : 25;
    lastVideoFrame = {};
    lastVideoFrame.action = FrameAction::CONTINUE;
    pictureSeen = false;
    if (!isSupportedSampleFormat(format)) {
        const char *name = av_get_sample_fmt_name(AVSampleFormat(format));
        logPrintf(LEVEL_ERROR, layer.id, "Audio sample format (%s) not supported yet", name ? name : "?");
        return;
    }

    hasSound = true;
    if (!device.open(deviceIndex, rate, BUFFER_LENGTH))
        return;
    connect(device.source(), &QAudioOutput::stateChanged, this, &AudioStream::handleStateChange,
            Qt::UniqueConnection);
    state = FLUSHING;
    sincePicture.start();
    feeder.start(10, Qt::PreciseTimer, this);
    keepAwake();
}

void AudioStream::stop()
{
    hasSound = false;
    halt();
}

void AudioStream::halt()
{
    feeder.stop();
    flush("AudioStream::stop");
    device.fadeOut();
    state = PENDING;
}

void AudioStream::closeDevice()
{
    stop();
    device.close();
}

void AudioStream::setDevice(uint index)
{
    const bool goes_on = hasSound; // also when the device before was lost
    deviceIndex = index;
    closeDevice();
    if (goes_on)
        start({}, frameRate, sampleRate, 2, sampleFormat);
}

void AudioStream::handleStateChange(QAudio::State now)
{
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "QAudio::%s", SoundDevice::stateName(now));
    if (now != QAudio::IdleState || !device.isIdle())
        return;
    if (lastVideoFrame.stops())
        emit stopped();
    emit audioLevel(-1, -1);
}

// ---- The queue -------------------------------------------------------------------------------------------
// Sound in the order of playing. A marker parts that of the place where the picture still is from that of the
// place where it will go next.

void AudioStream::queueFrame(const Frame &frame)
{
    if (!enabled || !device.isOpen())
        return;
    if (frame.frame)
        queueSound(frame);
    else if (frame.kind == FrameKind::JUMP || frame.kind == FrameKind::LOOP)
        queueMarker(frame);
    if (queue.size() > MOST_QUEUED) {
        logPrintf(LEVEL_FATAL, layer.id, "Too many audio packets queued.");
        flush("flush()");
    }
}

void AudioStream::queueSound(const Frame &frame)
{
    if (frame.frame->ch_layout.nb_channels <= 0) {
        logPrintf(LEVEL_ERROR, layer.id, "Dropping non-audio frame");
        return;
    }
    if (frame.frame->linesize[0] <= 0) {
        logPrintf(LEVEL_ERROR, layer.id, "Dropping audio frame with no data");
        return;
    }
    if (!checkMediaSequence(frame))
        return;
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "Queuing frame ~%lld, pts %f-%f, %d samples",
                (long long)frame.sequence, double(frame.start) / 1e6, double(frame.end) / 1e6,
                frame.frame->nb_samples);
    queue.push_back(frame);
    processQueue();
}

// False for sound of the file before this one, which was still on its way.
bool AudioStream::checkMediaSequence(const Frame &frame)
{
    if (frame.mediaSequence == mediaSequence)
        return true;
    if (frame.mediaSequence == mediaSequence - 1) {
        logPrintf(LEVEL_ERROR, layer.id, "Unexpected old media sequence ~%lld (currently ~%lld)",
                  (long long)frame.mediaSequence, (long long)mediaSequence);
        return false;
    }
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "New media sequence ~%lld", (long long)frame.mediaSequence);
    mediaSequence = frame.mediaSequence;
    flush("New media sequence");
    return true;
}

static bool is_marker(const Frame &frame)
{
    return !frame.frame;
}

// There is never more than one: a newer place replaces one where the picture hasn't arrived yet.
void AudioStream::queueMarker(const Frame &frame)
{
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "Queuing %s frame (media ~%lld)", frameKindName(frame.kind),
                (long long)frame.mediaSequence);
    queue.erase(std::find_if(queue.begin(), queue.end(), is_marker), queue.end());
    queue.push_back(frame);
    waitedForLoop = 0;
}

void AudioStream::passMarker()
{
    const auto marker = std::find_if(queue.begin(), queue.end(), is_marker);
    if (marker != queue.end())
        queue.erase(queue.begin(), marker + 1);
    waitedForLoop = 0;
    follows = state == PLAYING;
    state = FLUSHING;
}

bool AudioStream::loopsNext() const
{
    const auto marker = std::find_if(queue.begin(), queue.end(), is_marker);
    return marker != queue.end() && marker->kind == FrameKind::LOOP;
}

void AudioStream::flush(const char *label)
{
    dumpList(label);
    queue.clear();
}

void AudioStream::dumpList(const char *label) const
{
    if (!Logger::isEnabled(LEVEL_AUDIO) || queue.empty())
        return;
    logPrintf(LEVEL_AUDIO, layer.id, "%s list:", label);
    for (const Frame &frame : queue) {
        if (is_marker(frame))
            logPrintf(LEVEL_AUDIO, layer.id, "  == %s ==", frame.kind == FrameKind::LOOP ? "loop" : "jump");
        else
            logPrintf(LEVEL_AUDIO, layer.id, "  ~%lld %f %d %d", (long long)frame.sequence,
                      double(frame.start) / 1e6, frame.sampleOffset, frame.frame->nb_samples);
    }
}
