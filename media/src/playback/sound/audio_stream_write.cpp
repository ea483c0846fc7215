// From the queue of a clip's sound to the device, a period at a time.
#include "media/src/playback/sound/audio_stream.h"
#include "media/src/playback/sound/sound_log.h"

#include <algorithm>

static constexpr Pts_us RUNS_DRY = 22'000;   // with less left, the next look at the device may come too late
static constexpr int PICTURE_TIMEOUT = 1000; // ms. Without a new picture the device may fall idle

int AudioStream::bytesReady() const
{
    int samples = 0;
    bool next_round = false;
    for (const Frame &frame : queue) {
        if (frame.isMarker())
            next_round = samples > 0;
        else if (next_round || frame.isInPlay())
            samples += frame.samplesLeft();
    }
    return samples * StereoMix::BYTES;
}

void AudioStream::writeAudio()
{
    const int free = device.bytesFree();
    const int size = device.bufferSize();
    int ready = bytesReady();
    if (ready < periodSize) {
        TRACE_AUDIO(layer.id, "Only %d bytes ready. Not enough to write", ready);
        if (free > size / 2) {
            TRACE_AUDIO(layer.id, "running low so write one anyway (buf free: %d/%d)", free, size);
            writePeriod();
        }
        return;
    }
    if (free < periodSize) {
        TRACE_AUDIO(layer.id, "Not enough free to write (%d/%d)", free, size);
        return;
    }
    int written = 0;
    do {
        if (queue.empty()) {
            logPrintf(LEVEL_ERROR, layer.id, "Unexpectedly run out of audio frames!");
            return;
        }
        written = writePeriod();
        ready -= written;
    } while (written > 0 && std::min(ready, device.bytesFree()) >= periodSize && device.heldTime() < reserve);
}

// Writes a period of sound, or less where a loop begins again, so that the device can smooth the joint.
int AudioStream::writePeriod()
{
    const int room = device.portion(reserve);
    int count = 0;
    while (count < room && !queue.empty() && !queue.front().isMarker()) {
        count += writeFrame(periodBuffer.data() + 2 * count, room - count);
        TRACE_AUDIO(layer.id, "offset = %d", count * StereoMix::BYTES);
    }
    const int written = device.write(periodBuffer.data(), count) * StereoMix::BYTES;
    TRACE_AUDIO(layer.id, "wrote %d. Free %d. lastSequence ~%lld", written, device.bytesFree(),
                (long long)lastSequence);
    if (!queue.empty() && queue.front().isMarker())
        passLoop();
    const StereoLevel level = peakLevel(periodBuffer.data(), (count + 1) / 2);
    emit audioLevel(level.left, level.right);
    endReported = false;
    state = PLAYING;
    return written;
}

// `room` and the result are samples.
int AudioStream::writeFrame(int16_t *out, int room)
{
    Frame &head = queue.front();
    const int count = mix.convertLogged(head, out, room, layer.id);
    lastSequence = int64_t(head.sequence);
    if (head.isFinished()) {
        queue.pop_front();
        lastSequence++;
    }
    TRACE_AUDIO(layer.id, "AudioStream::writeFrame() end %d", count * StereoMix::BYTES);
    return count;
}

void AudioStream::passLoop()
{
    queue.pop_front();
    waitingLoop = true;
    sinceRoundsEnd.start();
    TRACE_AUDIO(layer.id, "Waiting for video frame loop...");
    if (!queue.empty())
        lastSequence = int64_t(queue.front().sequence);
    device.join();
}

// The screen's thread may be held up for longer than the device lasts. The sound goes on then as far as it is
// decoded, and fades out rather than break off.
void AudioStream::bridgeLatePicture()
{
    if (!enabled || !deviceWorks())
        return;
    if (device.isIdle())
        state = FLUSHING;
    const auto goes_on = [this] {
        return state == PLAYING && !lastVideoFrame.stops() && !queue.empty() &&
               (queue.front().isMarker() || int64_t(queue.front().sequence) == lastSequence);
    };
    while (device.heldTime() < reserve && goes_on() && writePeriod() > 0) {
    }
    if (state == FLUSHING || device.heldTime() < RUNS_DRY) {
        device.fadeOut();
        state = FLUSHING;
        keepAwake();
    }
}

// Silence fills the gaps: a sound server that ran dry may swallow the fade with which the sound comes back.
void AudioStream::keepAwake()
{
    if (lastVideoFrame.stops() || sincePicture.hasExpired(PICTURE_TIMEOUT))
        return;
    const auto lacking = int((SILENCE_HELD - device.heldTime()) * track.sampleRate / 1'000'000);
    device.writeSilence(std::min(lacking, device.room()));
}
