// The queue of a clip's sound, in the order of playing. A LOOP marker parts the end of one round from the
// beginning of the next.
#include "media/src/playback/sound/audio_stream.h"
#include "media/src/playback/sound/sound_log.h"

extern "C" {
#include <libavutil/frame.h>
}

#include <algorithm>
#include <functional>
#include <utility>

// A limit for three lists that overflow differently: nextSound refuses newer blocks, as the clip
// begins with the oldest. afterJump gives up its oldest. The queue itself is cleared as a whole.
static constexpr size_t MOST_QUEUED = 100;

// Only marks the frame. reviewQueue erases what is marked after the whole queue was checked, so
// indexes and iterators hold until then.
static void drop(Frame &frame)
{
    frame.syncState = SyncState::BEHIND;
    frame.discard = true;
}

// Overrules compareWithVideo for sound that is behind the picture but is to be played all the
// same.
static void keep(Frame &frame)
{
    frame.syncState = SyncState::KEPT;
    frame.discard = false;
}

// ---- What comes in ---------------------------------------------------------------------------------------

void AudioStream::queueFrame(const Frame &frame)
{
    // `next` keeps its number after its clip has begun, hence the second condition. With clip 7
    // playing and 8 opened, blocks of 8 are gathered. Once 8 plays, they go on to the queue.
    if (frame.mediaSequence == next.mediaSequence && frame.mediaSequence != mediaSequence) {
        if (nextSound.size() < MOST_QUEUED)
            nextSound.push_back(frame);
        return;
    }
    if (!enabled || !device.isOpen() || !isOfThisClip(frame))
        return;
    if (frame.isMarker()) {
        queueMarker(frame);
    } else if (queueSound(frame) && queue.size() > MOST_QUEUED) {
        logPrintf(LEVEL_FATAL, layer.id, "Too many audio packets queued.");
        flush();
    }
}

// False when the sound was refused.
bool AudioStream::queueSound(const Frame &frame)
{
    if (frame.frame->ch_layout.nb_channels <= 0) {
        logPrintf(LEVEL_ERROR, layer.id, "Dropping non-audio frame");
        return false;
    }
    if (frame.frame->linesize[0] <= 0) {
        logPrintf(LEVEL_ERROR, layer.id, "Dropping audio frame with no data");
        return false;
    }
    // When the jump completes here, the queue has just been replaced by afterJump, and this block
    // is added behind it.
    if (jumpPending && !completesJump(frame))
        return false;
    TRACE_AUDIO(layer.id, "Queuing frame ~%lld, pts %f-%f, %d samples", (long long)frame.sequence,
                inSeconds(frame.start), inSeconds(frame.end), frame.frame->nb_samples);
    queue.push_back(frame);
    // During the wait this block belongs to the next round. synchToVideo serves the queue when the
    // picture gets there.
    if (!waitingLoop)
        processQueue();
    return true;
}

void AudioStream::queueMarker(const Frame &frame)
{
    if (frame.kind == FrameKind::JUMP) {
        TRACE_AUDIO(layer.id, "Jump frame (media ~%lld)", (long long)frame.mediaSequence);
        // Pictures of the old place are still to be drawn, so its sound stays until the picture jumps.
        afterJump.clear();
        jumpPending = true;
    } else if (frame.kind == FrameKind::LOOP && jumpPending) {
        TRACE_AUDIO(layer.id, "Ignoring loop during jump");
    } else if (frame.kind == FrameKind::LOOP) {
        TRACE_AUDIO(layer.id, "Queuing loop frame (media ~%lld)", (long long)frame.mediaSequence);
        removePendingLoops();
        queue.push_back(frame);
    }
}

bool AudioStream::isOfThisClip(const Frame &frame)
{
    if (frame.mediaSequence == mediaSequence)
        return true;
    TRACE_AUDIO(layer.id, "Unexpected old media sequence ~%lld (currently ~%lld)",
                (long long)frame.mediaSequence, (long long)mediaSequence);
    return false;
}

// ---- Jumps and loops -------------------------------------------------------------------------------------

void AudioStream::startJump()
{
    TRACE_AUDIO(layer.id, "AudioStream::startJump()");
    dumpList("startJump clearing ");
    queue.clear();
    jumpPending = true;
    waitingLoop = false;
    // Called together with jumpComplete, which fills the queue again and clears jumpPending.
    // FLUSHING then has the first block of the new place aligned with the picture.
    state = FLUSHING;
}

// The decoder is ahead of the picture, so the first sound of the new place comes too soon. It is put aside.
bool AudioStream::completesJump(Frame frame)
{
    // A copy is compared, because compareWithVideo changes the frame, and one that is put aside is
    // to be judged afresh by a later picture. With the picture at 10 s and a jump to 50 s, blocks
    // from 50 s on wait in afterJump until a picture from there is drawn.
    Frame compared = frame;
    compared.compareWithVideo(lastVideoFrame);
    if (compared.isInPlay()) {
        TRACE_AUDIO(layer.id, "Jump pending but new frame is spanned - jump complete");
        startJump();
        jumpComplete();
        return true;
    }
    TRACE_AUDIO(layer.id, "Jump - not queuing frame ~%lld, pts %f-%f, %d samples", (long long)frame.sequence,
                inSeconds(frame.start), inSeconds(frame.end), frame.frame->nb_samples);
    if (afterJump.size() == MOST_QUEUED)
        afterJump.pop_front();
    afterJump.push_back(std::move(frame));
    return false;
}

void AudioStream::jumpComplete()
{
    TRACE_AUDIO(layer.id, "AudioStream::jumpComplete()");
    jumpPending = false;
    queue = std::exchange(afterJump, {});
}

size_t AudioStream::firstLoop() const
{
    const auto is_loop = [](const Frame &frame) { return frame.kind == FrameKind::LOOP; };
    return size_t(std::find_if(queue.begin(), queue.end(), is_loop) - queue.begin());
}

// Removes the LOOP marker and the sound behind it. The queue never holds two markers: a newer loop replaces a
// loop that the picture hasn't reached yet.
void AudioStream::removePendingLoops()
{
    const size_t marker = firstLoop();
    if (marker == queue.size())
        return;
    TRACE_AUDIO(layer.id, "Removing pending loops...");
    // With 40, 41, LOOP, 1, 2 in the queue, the marker is at 2 and only 40 and 41 stay.
    queue.resize(marker);
    if (queue.empty())
        TRACE_AUDIO(layer.id, "Queue empty");
}

// ---- Comparing with the picture --------------------------------------------------------------------------

void AudioStream::checkQueue()
{
    // Unless the sound is PLAYING, nothing counts as due, and what is behind the picture goes. If
    // it is, with a due time of 9'990'000 and a picture that starts at 10'000'000, a block that
    // ends at 9'996'000 is kept.
    const Pts_us due = state == PLAYING ? dueTime() : INT64_MAX;
    // Stops short of the marker: the times behind it belong to the next round and say nothing
    // about this picture.
    for (size_t i = firstLoop(); i-- > 0;) {
        Frame &frame = queue[i];
        frame.compareWithVideo(lastVideoFrame);
        const bool leads_on = i + 1 < queue.size() && queue[i + 1].containsTime(lastVideoFrame.start);
        // This sound is still due: the picture gets to the screen only a frame later.
        const bool is_due = frame.end > due;
        // The second case is a block that was begun already, while the block after it covers the
        // picture. Its rest is played, so that there is no gap between the two.
        if (frame.syncState == SyncState::BEHIND && (is_due || (frame.position != frame.start && leads_on)))
            keep(frame);
    }
    // Only for the block that continues what was written. The queue can't be empty here, as
    // processQueue has checked that.
    if (int64_t(queue.front().sequence) == lastSequence && queue.front().discard)
        keepUnplayed();
    dumpQueue();
}

// Less than a period is better played late than cut out.
void AudioStream::keepUnplayed()
{
    const auto end =
        std::find_if(queue.begin(), queue.end(), [](const Frame &frame) { return !frame.discard; });
    int bytes = 0;
    for (auto frame = queue.begin(); frame != end; ++frame)
        bytes += frame->samplesLeft() * StereoMix::BYTES;
    // If a period has 4096 bytes, a rest of 3000 is kept, while one of 4096 stays marked for
    // removal.
    if (bytes >= periodSize)
        return;
    TRACE_AUDIO(layer.id, "Keeping unplayed packets : %d bytes", bytes);
    std::for_each(queue.begin(), end, keep);
}

void AudioStream::checkQueueWithLoop()
{
    TRACE_AUDIO(layer.id, "AudioStream::checkQueueWithLoop()");
    auto next = queue.begin();
    if (const auto marker = next + ptrdiff_t(firstLoop()); marker != queue.end()) {
        // Without waitingLoop, what stands before the marker is the end of the round that the
        // picture has left. It is dropped without a comparison, since its times near the end of
        // the round would seem to lie ahead of the new picture.
        if (!waitingLoop || std::any_of(next, marker, std::mem_fn(&Frame::isInPlay))) {
            TRACE_AUDIO(layer.id, "Dropping old packets before loop");
            std::for_each(next, marker, drop);
        }
        // The picture has gone round already. If the marker stayed, reviewQueue would find it in
        // front and call passLoop.
        drop(*marker);
        next = marker + 1;
    }
    for (; next != queue.end(); ++next) {
        if (next->isMarker()) {
            TRACE_AUDIO(layer.id, "2 loops in a row!");
            break;
        }
        next->compareWithVideo(lastVideoFrame);
    }
    dumpQueue();
}

// ---- Clearing and showing --------------------------------------------------------------------------------

void AudioStream::flush(const char *label)
{
    dumpList(label);
    // The device, `state` and jumpPending are left to the caller: updateEnabled goes on to
    // FLUSHING, halt to PENDING. nextSound stays too, as it belongs to the coming clip.
    queue.clear();
    afterJump.clear();
}

void AudioStream::dumpList(const char *label) const
{
    if (!Logger::isEnabled(LEVEL_AUDIO))
        return;
    TRACE_AUDIO(layer.id, "%s list:", label);
    for (const Frame &frame : queue) {
        if (frame.isMarker())
            TRACE_AUDIO(layer.id, "  == %s ==", frame.kind == FrameKind::LOOP ? "loop" : "jump");
        else
            TRACE_AUDIO(layer.id, "  ~%lld %f %d %d", (long long)frame.sequence, inSeconds(frame.start),
                        frame.sampleOffset, frame.frame->nb_samples);
    }
}

void AudioStream::dumpQueue() const
{
    if (!Logger::isEnabled(LEVEL_AUDIO))
        return;
    // Indexed by the value of SyncState, so the signs must keep the order of that enum.
    constexpr char STATE_SIGNS[] = "?->=<+";
    // From back to front, so that the block to be played next, Q0, comes last in the log. A star
    // marks a block whose position has moved from its start.
    for (auto i = unsigned(queue.size()); i-- > 0;) {
        const Frame &frame = queue[i];
        if (frame.isMarker())
            TRACE_AUDIO(layer.id, "  Q%u == loop ==", i);
        else
            TRACE_AUDIO(layer.id, "  Q%u ~%lld %.4f-%.4f-%.4f %4d %c%c", i, (long long)frame.sequence,
                        inSeconds(frame.start), inSeconds(frame.position), inSeconds(frame.end),
                        frame.frame->nb_samples, frame.position != frame.start ? '*' : ' ',
                        STATE_SIGNS[int(frame.syncState)]);
    }
}
