// The devices of a sound file's stream: one stays open for each sample rate.
#include "media/src/playback/sound/simple_audio_stream.h"
#include "media/src/playback/sound/sound_log.h"

// Only a request: the device may grant another size, so the period is read back after opening. At
// 48000 Hz this asks for 12000 samples.
static constexpr Pts_us FILE_BUFFER_LENGTH = 250'000;
static constexpr int MOST_RESTARTS = 3; // a device that keeps breaking down ends the file

// On failure `output` stays null and `currentRate` 0, so a caller has to test `output` before
// using it.
void SimpleAudioStream::assignOutputForRate(int rate)
{
    logState("assignOutputForRate start");
    if (output)
        output->room(); // notices when it was lost since the last file
    if (rate == currentRate && output && output->isOpen()) {
        TRACE_AUDIO(layer.id, "Same rate %d - keep existing device", rate);
    } else {
        forgetOutput();
        // An entry that exists is reused, open or not. Map entries don't move, so `output` stays
        // valid when other rates are added.
        SoundDevice &entry = outputs.try_emplace(rate, layer.id).first->second;
        entry.room();
        if (!entry.isOpen() && !createOutputForRate(rate)) {
            logPrintf(LEVEL_ERROR, layer.id, "No device for rate %d", rate);
            return;
        }
        output = &entry;
        currentRate = rate;
        // Connected anew at each switch, since forgetOutput and SoundDevice::close both cut the
        // connection. The captured entry lets handleStateChange tell a late signal of another
        // rate's device.
        connect(output->source(), &QAudioOutput::stateChanged, this,
                [this, source = output](QAudio::State now) { handleStateChange(source, now); });
        output->source()->setVolume(1);
        TRACE_AUDIO(layer.id, "Switched to %p for rate %d", static_cast<void *>(output), rate);
        updatePeriodSize();
    }
    logState("assignOutputForRate end");
}

bool SimpleAudioStream::createOutputForRate(int rate)
{
    TRACE_AUDIO(layer.id, "New rate %d - creating device", rate);
    SoundDevice &entry = outputs.at(rate);
    if (!entry.open(deviceIndex, rate, FILE_BUFFER_LENGTH, true))
        return false;
    TRACE_AUDIO(layer.id, "Buf asked for %d got %d/%d",
                entry.source()->format().bytesForDuration(FILE_BUFFER_LENGTH), entry.bufferSize(),
                entry.periodSize());
    return true;
}

// The device itself stays open in `outputs`, silenced, ready for the next file with its rate.
void SimpleAudioStream::forgetOutput()
{
    if (output && output->isOpen()) {
        output->breakOff();
        disconnect(output->source(), nullptr, this, nullptr);
    }
    output = nullptr;
    currentRate = 0;
    fatalError = false;
}

void SimpleAudioStream::updatePeriodSize()
{
    if (output->periodSize() == periodSize)
        return;
    TRACE_AUDIO(layer.id, "Buffer size changed from %d to %d (total %d)", periodSize, output->periodSize(),
                output->bufferSize());
    periodSize = output->periodSize();
    // The vector counts single 16-bit values, two to a sample: a period of 3840 bytes needs 1920
    // of them, plus the spare samples.
    periodBuffer.resize(size_t(periodSize + StereoMix::SPARE * StereoMix::BYTES) / sizeof(int16_t));
}

// Opens the output again after its sound server broke down. Reading goes on where the decoder stands.
void SimpleAudioStream::restartOutput()
{
    if (Logger::isEnabled(LEVEL_AUDIO))
        log_printf(LEVEL_AUDIO, "SimpleAudioStream::restartOutput");
    // Saved first, because forgetOutput sets `currentRate` to 0.
    const int rate = currentRate;
    const bool was_ending = endIsQueued();
    // Closed before forgetOutput, which then doesn't try to fade out a broken device.
    output->close();
    forgetOutput();
    // With the end queued nothing is left to read, so no device is opened and outputWorks stops
    // playback. Otherwise `restarts` of 0, 1 and 2 pass, and the fourth breakdown leaves `output`
    // null.
    if (!was_ending && restarts++ < MOST_RESTARTS)
        assignOutputForRate(rate);
    clearQueue();
}

void SimpleAudioStream::logState(const char *text) const
{
    if (output && output->isOpen())
        TRACE_AUDIO(layer.id, "State=%s out=%p %s", SoundDevice::stateName(output->source()->state()),
                    static_cast<void *>(output), text);
    else
        TRACE_AUDIO(layer.id, "No audio device %s", text);
}

// The signal comes queued, and may be out of date.
void SimpleAudioStream::handleStateChange(const SoundDevice *source, QAudio::State now)
{
    TRACE_AUDIO(layer.id, "%s %p", SoundDevice::stateName(now), static_cast<const void *>(source));
    // An idle signal is dropped, for example, if a write has made the device active again
    // meanwhile.
    if (playbackStopped || source != output || !output->isOpen() || output->source()->state() != now)
        return;
    if (now == QAudio::StoppedState) {
        if (output->source()->error() == QAudio::NoError)
            logPrintf(LEVEL_ERROR, layer.id, "Unexpected stop whilst playing - treating as fatal");
        // Only noted here: the next fillBuffer replaces the device through outputWorks.
        fatalError = true;
    } else if (now == QAudio::IdleState && endWritten) {
        TRACE_AUDIO(layer.id, "Audio buffer underrun EOF");
        // fillBuffer also ends the file, by hasPlayedOut, for a device that never reports idle.
        stopPlayback();
    } else if (now == QAudio::IdleState && enabled && !startPending && !opening.valid()) {
        logPrintf(LEVEL_WARNING, layer.id, "Audio buffer underrun");
        emit audioLevel(-1, -1);
    }
}
