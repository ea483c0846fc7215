// How the sound keeps in step with the picture.
#include "media/src/playback/sound/audio_stream.h"
#include "media/src/base/layer_log.h"

extern "C" {
#include <libavutil/frame.h>
}

#include <QTimerEvent>
#include <algorithm>
#include <cmath>
#include <utility>

static constexpr Pts_us TOLERANCE = 5'000;   // of a place to begin
static constexpr Pts_us MOST_LATE = 20'000;  // or early: before sound that plays is brought into step again
static constexpr Pts_us LOW = 20'000;        // so little left is topped up with silence
static constexpr int PICTURE_TIMEOUT = 1000; // ms. Without a new picture the device may fall idle
static constexpr int LONGEST_LOOP_WAIT = 5;  // pictures

Pts_us AudioStream::frameLength() const
{
    const Pts_us length = lastVideoFrame.end - lastVideoFrame.start;
    return length > 0 ? length : Pts_us(1'000'000 / frameRate);
}

// The time in the file of the sound that the device should get next.
Pts_us AudioStream::dueTime()
{
    const Pts_us shown = lastVideoFrame.start - frameLength(); // while this picture is drawn
    const Pts_us since = std::min(Pts_us(sincePicture.nsecsElapsed() / 1000), 2 * frameLength());
    return shown + since + device.heldTime();
}

bool AudioStream::pictureMoves() const
{
    return !lastVideoFrame.stops() && !sincePicture.hasExpired(PICTURE_TIMEOUT);
}

void AudioStream::synchToVideo(const Frame &video)
{
    const Frame last = lastVideoFrame;
    const bool is_new = !pictureSeen || video.start != last.start;
    const bool looped = last.action == FrameAction::RESTART && video.action == FrameAction::CONTINUE;
    // Pictures that were left out before the end of a loop don't begin the next round: that leads back.
    const bool left_out = video.start > last.start && loopsNext();
    const bool jumped = pictureSeen && is_new && std::abs(video.start - last.end) > 2 && !left_out;
    lastVideoFrame = video;
    pictureSeen = true;
    if (is_new || looped)
        sincePicture.start();
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "AudioStream::synchToVideo() ~%lld %f, media seq ~%lld",
                (long long)video.sequence, double(video.start) / 1e6, (long long)video.mediaSequence);
    if (!enabled || !device.isOpen() || video.mediaSequence != mediaSequence)
        return;

    const bool at_marker = !queue.empty() && !queue.front().frame;
    if (looped || jumped || (at_marker && ++waitedForLoop > LONGEST_LOOP_WAIT))
        passMarker();
    if (video.stops() && !last.stops() && device.isIdle())
        device.fillUp(); // it ran dry too early, but its doing so tells when the sound is over
    checkStep();
    processQueue();
}

// Clocks of sound cards run a little faster or slower than the computer's.
void AudioStream::checkStep()
{
    if (state != PLAYING) {
        lateness = 0;
        return;
    }
    lateness += (float(dueTime() - nextTime) - lateness) / 16;
    if (std::fabs(lateness) < float(MOST_LATE))
        return;
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "Audio late by %.0fus", double(lateness));
    state = FLUSHING;
}

void AudioStream::timerEvent(QTimerEvent *event)
{
    if (event->timerId() == feeder.timerId())
        processQueue();
}

void AudioStream::processQueue()
{
    if (!enabled || !device.isOpen())
        return;
    const bool in_step = pictureSeen && lastVideoFrame.mediaSequence == mediaSequence;
    if (in_step && (state == PLAYING || restart()))
        writeAudio();
    keepAwake();
    if (!device.isOpen()) { // lost
        halt();
        emit audioLevel(-1, -1);
    }
}

// Finds the sound that is due. False while it isn't there yet, or the device can't take it.
bool AudioStream::restart()
{
    if (device.isIdle() || device.room() == 0)
        return false;
    const Pts_us due = dueTime();
    const Pts_us tolerance = std::exchange(follows, false) ? MOST_LATE : TOLERANCE; // no hole in a loop
    while (!queue.empty() && queue.front().frame && queue.front().end < due - tolerance)
        queue.pop_front();
    if (queue.empty() || !queue.front().frame)
        return false;
    Frame &head = queue.front();
    const Pts_us early = head.position - due;
    const Pts_us room = device.room() * 1'000'000LL / device.rate();
    if (early > std::min(frameLength(), room)) // the silence before it has to fit
        return false;
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "AudioStream::restart(): audio early by %lldus", (long long)early);
    if (early > tolerance)
        device.writeSilence(int(early * device.rate() / 1'000'000));
    else if (early < -tolerance)
        head.jumpTo(std::min(due, head.end));
    if (std::abs(head.position - nextTime) > 100)
        device.join();
    nextTime = head.position;
    state = PLAYING;
    lateness = 0;
    return true;
}

// All there is room for, up to a marker.
void AudioStream::writeAudio()
{
    const int room = device.room();
    buffer.resize(size_t(room) * 2);
    int count = 0;
    while (count < room && !queue.empty() && queue.front().frame) {
        Frame &head = queue.front();
        count += mix.convert(head, buffer.data() + 2 * count, room - count);
        nextTime = head.position;
        if (head.sampleOffset >= head.frame->nb_samples)
            queue.pop_front();
    }
    if (count == 0)
        return;
    device.write(buffer.data(), count);
    const StereoLevel level = peakLevel(buffer.data(), count);
    emit audioLevel(level.left, level.right);
}

// Silence fills the gaps: a device that ran dry begins again only when its buffer is full, which is too late.
void AudioStream::keepAwake()
{
    if (!device.isOpen() || !pictureMoves())
        return;
    if (device.isIdle()) {
        TRACE_LAYER(state == PLAYING ? LEVEL_DEBUG : LEVEL_AUDIO, layer.id, "Audio buffer underrun");
        device.fillUp();
        state = FLUSHING;
    } else if (device.heldTime() < LOW) {
        if (state == PLAYING)
            TRACE_LAYER(LEVEL_AUDIO, layer.id, "Audio runs low");
        device.writeSilence(std::min(device.room(), int(LOW * device.rate() / 1'000'000)));
        state = FLUSHING;
    }
}
