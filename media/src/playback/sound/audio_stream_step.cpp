// How the sound keeps in step with the picture.
#include "media/src/playback/sound/audio_stream.h"
#include "media/src/playback/sound/sound_log.h"

#include <algorithm>
#include <cmath>

static constexpr Pts_us ROUNDING = 2;      // how inaccurate the times of pictures are
static constexpr Pts_us TOLERANCE = 5'000; // how far off the picture sound may begin
// How late or early sound may play before it is brought into step again.
static constexpr Pts_us MOST_LATE = 20'000;
static constexpr float DRIFT_PICTURES = 16; // over which the lateness is smoothed

static const char *stream_state_name(int state)
{
    constexpr const char *names[] = {"PENDING", "PLAYING", "FLUSHING"};
    return names[state];
}

Pts_us AudioStream::frameLength() const
{
    const Pts_us length = lastVideoFrame.end - lastVideoFrame.start;
    return length > 0 ? length : Pts_us(1'000'000 / track.frameRate);
}

// The time in the file of the sound that the device should get next.
Pts_us AudioStream::dueTime()
{
    const Pts_us since = std::min(Pts_us(sincePicture.nsecsElapsed() / 1000), 2 * frameLength());
    return lastVideoFrame.start - untilShown + since + device.heldTime();
}

// ---- A new picture ---------------------------------------------------------------------------------------

void AudioStream::synchToVideo(const Frame &video, Pts_us timeToScreen)
{
    if (video.mediaSequence != mediaSequence)
        beginClip(video.mediaSequence, timeToScreen);
    classifyStep(video);
    const bool is_new = video.start != lastVideoFrame.start;
    if (is_new) {
        sincePicture.start();
        untilShown = timeToScreen;
    }
    endReported = endReported && lastVideoFrame.stops();
    lastVideoFrame = video;
    TRACE_AUDIO(layer.id, "%s AudioStream::synchToVideo() ~%lld %f, media seq ~%lld",
                stream_state_name(state), (long long)video.sequence, inSeconds(video.start),
                (long long)video.mediaSequence);
    const auto is_shown = [&](const Frame &sound) {
        return sound.start <= video.end && sound.end >= video.start;
    };
    if (jump || (jumpPending && std::any_of(afterJump.begin(), afterJump.end(), is_shown))) {
        startJump();
        jumpComplete();
    }
    if (queue.empty() || !device.isOpen())
        return;
    processQueue();
    if (is_new)
        checkDrift();
}

// Sets `jump` and `loopPending` by how this picture stands to the one before.
void AudioStream::classifyStep(const Frame &video)
{
    const Frame &last = lastVideoFrame;
    const bool is_first = last.start == NO_PICTURE_YET;
    const Pts_us gap = is_first ? 0 : video.start - last.end;
    // A busy computer leaves pictures out, the last of a round too, while the decoder and its sound go on.
    const bool went_round =
        !is_first &&
        ((video.start < last.start && (waitingLoop || firstLoop() < queue.size())) || missedRound(video));
    const bool skipped = gap > ROUNDING;
    loopPending =
        went_round || (last.action == FrameAction::RESTART && video.action == FrameAction::CONTINUE);
    if (skipped) {
        jump = jumpPending;
        if (!jump)
            TRACE_AUDIO(layer.id, "AudioStream::synchToVideo() Skipped one video frame - not jumping!");
    } else {
        jump = std::abs(gap) > ROUNDING && video.start != last.start;
    }
    jump = jump && !loopPending;
    if (jump || loopPending)
        TRACE_AUDIO(layer.id, "AudioStream::synchToVideo() Video %s %s [%f-%f] -> %s %f %d",
                    jump ? "jump!" : "loop", frameActionTag(last.action), inSeconds(last.start),
                    inSeconds(last.end), frameActionTag(video.action), inSeconds(video.start), int(gap));
}

// The picture went round before the decoder said so. Waiting for the next time would cost a whole round's
// sound.
bool AudioStream::missedRound(const Frame &video) const
{
    constexpr int LONGEST_WAIT = 200; // ms, for a picture that comes after the last sound of its round
    return waitingLoop && sinceRoundsEnd.hasExpired(LONGEST_WAIT) && !queue.empty() &&
           queue.front().start <= video.end && video.start <= queue.back().end;
}

// Clocks of sound cards run a little faster or slower than the computer's, and a round of a loop is seldom a
// whole number of sound blocks long.
void AudioStream::checkDrift()
{
    if (state != PLAYING || waitingLoop || queue.empty() || queue.front().isMarker())
        return;
    const auto late = float(dueTime() - queue.front().position);
    lateness = loopPending ? late : lateness + (late - lateness) / DRIFT_PICTURES;
    if (std::fabs(lateness) >= float(MOST_LATE))
        accountForBufferedData();
}

// ---- Serving the queue -----------------------------------------------------------------------------------

void AudioStream::processQueue()
{
    if (mediaSequence != lastVideoFrame.mediaSequence) {
        TRACE_AUDIO(layer.id, "%s No video yet. Queued", stream_state_name(state));
        return;
    }
    if (queue.empty()) {
        TRACE_AUDIO(layer.id, "  Q empty");
        return;
    }
    TRACE_AUDIO(layer.id, "%s lastVideoFrame ~%lld %.4f-%.4f", stream_state_name(state),
                (long long)lastVideoFrame.sequence, inSeconds(lastVideoFrame.start),
                inSeconds(lastVideoFrame.end));
    if (!deviceWorks() || !reviewQueue())
        return;
    if (int64_t(queue.front().sequence) != lastSequence) {
        TRACE_AUDIO(layer.id, "Jump!! head ~%lld, last ~%lld", (long long)queue.front().sequence,
                    (long long)lastSequence);
        state = FLUSHING;
    }
    if (device.isIdle()) // time has passed without sound
        state = FLUSHING;
    if (state == FLUSHING)
        finishFlushing();
    if (state == FLUSHING || queue.empty())
        TRACE_AUDIO(layer.id, "FLUSHING: nothing to write");
    else if (queue.front().syncState == SyncState::FUTURE)
        TRACE_AUDIO(layer.id, "Audio too far in future: nothing to write yet");
    else
        writeAudio();
    bridgeLatePicture();
}

// Removes sound that the picture has left behind. True when the queue then begins with sound of this round.
bool AudioStream::reviewQueue()
{
    if (loopPending) {
        checkQueueWithLoop();
        waitingLoop = false;
    } else if (waitingLoop) {
        return false; // sound of the next round would seem to be behind the picture
    } else {
        checkQueue();
    }
    eraseDiscarded(queue);
    if (loopPending && !queue.empty() && !queue.front().isMarker() &&
        int64_t(queue.front().sequence) != lastSequence) {
        restart();
        accountForBufferedData();
    }
    if (!queue.empty() && queue.front().isMarker()) {
        passLoop();
        if (queue.empty())
            TRACE_AUDIO(layer.id, "Loop with empty Q: nothing to do");
        return false;
    }
    return !queue.empty();
}

// The device needn't be empty: what it holds may play until the picture is on the screen.
void AudioStream::finishFlushing()
{
    const Pts_us held = device.heldTime();
    if (device.isIdle()) {
        TRACE_AUDIO(layer.id, "FLUSHING : underrun");
    } else if (held <= std::max(frameLength() + MOST_LATE, SILENCE_HELD + TOLERANCE)) {
        TRACE_AUDIO(layer.id, "FLUSHING : buffer empty");
    } else {
        return;
    }
    restart();
    accountForBufferedData();
}

void AudioStream::restart()
{
    Frame &head = queue.front();
    const auto offset = (long long)(head.start - lastVideoFrame.start);
    if (head.containsTime(lastVideoFrame.start)) {
        TRACE_AUDIO(layer.id, "AudioStream::restart(): audio late by %lldus, adjusting pos", offset);
        head.jumpTo(lastVideoFrame.start);
    } else {
        TRACE_AUDIO(layer.id, "AudioStream::restart(): audio early by %lldus, play anyway", offset);
    }
    state = PLAYING;
}

static int samples_to_make_up(Pts_us late, int rate)
{
    constexpr Pts_us SECOND = 1'000'000;
    return std::abs(late) > TOLERANCE ? int(std::clamp(late, -SECOND, SECOND) * rate / SECOND) : 0;
}

// Leaves out as much sound as the device is behind the screen, or lets silence go first if it is ahead.
void AudioStream::accountForBufferedData()
{
    const Pts_us late = dueTime() - queue.front().position;
    const int samples = samples_to_make_up(late, track.sampleRate);
    lateness = 0;
    device.join();
    const bool silence_fits = -samples <= device.room() - periodSize / StereoMix::BYTES;
    if (!silence_fits || (samples < 0 && queue.front().syncState == SyncState::FUTURE)) {
        state = FLUSHING; // too early for now
        return;
    }
    device.writeSilence(-samples);
    for (int left = samples; left > 0 && !queue.empty() && !queue.front().isMarker();) {
        Frame &head = queue.front();
        const int skipped = std::min(left, head.samplesLeft());
        left -= skipped;
        head.setPosition(head.sampleOffset + skipped);
        if (head.samplesLeft() == 0)
            queue.pop_front();
    }
    if (queue.empty() || queue.front().isMarker()) {
        TRACE_AUDIO(layer.id, "accountForBufferedData. %d/%d = %d samples. Emptied queue!",
                    device.bytesFree(), device.bufferSize(), samples);
        state = FLUSHING; // the next sound is late as well
        return;
    }
    lastSequence = int64_t(queue.front().sequence);
    TRACE_AUDIO(layer.id, "accountForBufferedData. %d/%d = %d samples. Head ~%lld, pos %d",
                device.bytesFree(), device.bufferSize(), samples, (long long)lastSequence,
                queue.front().sampleOffset);
}
