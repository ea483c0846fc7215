// From a sound file to the device. Reading is ahead of writing, so that a slow disk isn't heard.
#include "media/src/playback/sound/simple_audio_stream.h"
#include "media/src/playback/sound/sound_log.h"

#include <algorithm>
#include <chrono>
#include <numeric>
#include <thread>
#include <utility>

static constexpr Pts_us READ_AHEAD = 500'000;
static constexpr Pts_us READ_AT_ONCE = 100'000;
static constexpr size_t MOST_PLAYED = 100; // blocks of 10 ms or more

// The sound that the device should hold. A device that gives nothing back is heard for so long after the end,
// and at the old volume, so it gets less.
static constexpr Pts_us RESERVE = 120'000;
static constexpr Pts_us FINAL_RESERVE = 40'000;

Pts_us SimpleAudioStream::reserve() const
{
    return output->takesBack() ? RESERVE : FINAL_RESERVE;
}

void SimpleAudioStream::fillBuffer()
{
    TRACE_AUDIO(layer.id, "SimpleAudioStream::fillBuffer() free=%d", output->bytesFree());
    readAhead();
    while (outputWorks() && output->bytesFree() >= periodSize && output->heldTime() < reserve()) {
        passLoops();
        if (endIsNext()) {
            if (!endWritten)
                writeEnd();
            else if (output->hasPlayedOut())
                stopPlayback();
            return;
        }
        if (!endIsQueued() && queuedBytes < periodSize) // a whole period, or the rest of the file
            return;
        const int written = writePeriod();
        if (output->isOpen())
            TRACE_AUDIO(layer.id, "Wrote %d. Free %d. Still queued %d.", written, output->bytesFree(),
                        queuedBytes);
        else
            TRACE_AUDIO(layer.id, "Wrote %d. Still queued %d. Audio out died", written, queuedBytes);
        if (written == 0)
            return;
    }
}

// The silence fades the end out, and lets a device begin that has got less than a period.
void SimpleAudioStream::writeEnd()
{
    endWritten = true;
    heldSound = 0;
    output->writeSilence(periodSize / StereoMix::BYTES);
}

// Replaces a device that has broken down. If that fails, the file ends.
bool SimpleAudioStream::outputWorks()
{
    output->room(); // notices a loss, and logs its error
    if (output->isOpen() && !fatalError)
        return true;
    if (fatalError)
        TRACE_AUDIO(layer.id, "QAudioOutput FATAL ERROR - bailing out");
    else
        TRACE_AUDIO(layer.id, "SimpleAudioStream::fillBuffer() no device. Restarting...");
    restartOutput();
    if (!output)
        stopPlayback();
    return output != nullptr;
}

// ---- Reading ---------------------------------------------------------------------------------------------

// Starts one reading at most: a loop at the very end of a file holds a few samples or none, and would never
// fill the queue.
void SimpleAudioStream::readAhead()
{
    using namespace std::chrono_literals;
    if (reading.valid() && reading.wait_for(0s) == std::future_status::ready)
        takeRead();
    const auto wanted = int(READ_AHEAD * output->rate() / 1'000'000) * StereoMix::BYTES;
    if (!reading.valid() && !endIsQueued() && queuedBytes < wanted)
        startReading();
}

// Reads the next sound from the start point if another round begins, else from `first`. 0 goes on where the
// decoder stands.
void SimpleAudioStream::startReading(Pts_us first)
{
    const bool is_round = std::exchange(rewinds, false);
    std::packaged_task<std::vector<Frame>()> read(
        [=, decoder = decoder, start = is_round ? startTime.load() : first] {
            std::vector<Frame> frames;
            const bool is_there = (start == 0 && !is_round) || decoder->audioSeek(start);
            if (is_round && !is_there)
                return frames;
            do
                frames.push_back(decoder->getAudioFrame());
            while (!frames.back().isMarker() && frames.back().end - frames.front().start < READ_AT_ONCE);
            return frames;
        });
    reading = read.get_future();
    std::thread(std::move(read)).detach(); // a disk may hang, and nobody is to wait for that
}

void SimpleAudioStream::takeRead()
{
    const std::vector<Frame> frames = reading.get();
    if (std::exchange(readingIsOld, false))
        return;
    isLost = decoder->isDiskLost();
    if (frames.empty()) // the decoder couldn't go back to the start point
        queueEnd();
    for (const Frame &frame : frames) {
        TRACE_AUDIO(layer.id, "Frame %s ~%lld %f-%f", frameKindName(frame.kind), (long long)frame.sequence,
                    inSeconds(frame.start), inSeconds(frame.end));
        enqueueFrame(frame);
        if (queue.back().isMarker()) // what was read behind the end point isn't played
            return;
    }
}

// Forgets the file and its decoder, which ends when it has read what it is reading.
void SimpleAudioStream::forgetFile()
{
    opening = {};
    reading = {};
    readingIsOld = rewinds = false;
    decoder = std::make_shared<MediaDecoder>(layer);
}

void SimpleAudioStream::enqueueFrame(const Frame &frame)
{
    queue.push_back(frame);
    if (!frame.isMarker()) {
        queuedBytes += frame.samplesLeft() * StereoMix::BYTES;
        if (frame.containsTime(endTime) || frame.start > endTime) {
            TRACE_AUDIO(layer.id, "Frame %.3f-%.3f end=%.3f - end", inSeconds(frame.start),
                        inSeconds(frame.end), inSeconds(endTime));
            queueEnd();
        }
    }
    if (!loop || isLost || !endIsQueued())
        return;
    TRACE_AUDIO(layer.id, "Looping...");
    queueLoop();
}

void SimpleAudioStream::endQueueAt(std::deque<Frame>::iterator frame)
{
    queue.erase(frame, queue.end());
    queuedBytes = std::accumulate(queue.begin(), queue.end(), 0, [](int sum, const Frame &left) {
        return sum + left.samplesLeft() * StereoMix::BYTES;
    });
    readingIsOld = reading.valid();
    isLost = false;
    queueEnd();
}

// Turns the END marker at the queue's end into a LOOP marker.
void SimpleAudioStream::queueLoop()
{
    queue.back().kind = FrameKind::LOOP;
    rewinds = true;
}

void SimpleAudioStream::queueEnd()
{
    queue.emplace_back(FrameKind::END, -1);
}

void SimpleAudioStream::clearQueue()
{
    queue.clear();
    played.clear();
    queuedBytes = 0;
    heldSound = 0;
    endWritten = false;
    readingIsOld = reading.valid();
    rewinds = false;
}

// ---- Writing ---------------------------------------------------------------------------------------------

// A period ends where a loop begins again, so that the device can smooth the joint.
void SimpleAudioStream::passLoops()
{
    while (!queue.empty() && queue.front().kind == FrameKind::LOOP) {
        keepPlayed();
        output->join();
    }
}

// Keeps the head of the queue for takeBack. `played` is bounded here, since the rounds of a loop may hold no
// sound at all.
void SimpleAudioStream::keepPlayed()
{
    played.push_back(std::move(queue.front()));
    queue.pop_front();
    if (played.size() > MOST_PLAYED)
        played.pop_front();
}

// Takes back the sound that the device hasn't played yet, to make it anew with other settings.
bool SimpleAudioStream::takeBack()
{
    if (!output || !output->isOpen() || heldSound == 0)
        return false;
    int samples = output->takeBack(heldSound);
    heldSound -= samples;
    mix.goBack(samples);
    while (samples > 0) {
        if (queue.empty() || queue.front().isMarker() || queue.front().sampleOffset == 0) {
            if (played.empty())
                break;
            queue.push_front(std::move(played.back()));
            played.pop_back();
            continue;
        }
        Frame &head = queue.front();
        const int count = std::min(samples, head.sampleOffset);
        head.setPosition(head.sampleOffset - count);
        queuedBytes += count * StereoMix::BYTES;
        samples -= count;
    }
    return true;
}

int SimpleAudioStream::writePeriod()
{
    if (output->isIdle()) // a sound server swallows a few milliseconds of what comes first
        output->writeSilence(output->rate() / 100);
    peak = {0, 0};
    int count = 0;
    const int room = output->portion(reserve());
    while (count < room && !queue.empty() && !queue.front().isMarker())
        count += writeFrame(periodBuffer.data() + 2 * count, room - count);
    if (!output->isOpen()) {
        log_printf(LEVEL_ERROR, "No device");
        return 0;
    }
    TRACE_AUDIO(layer.id, "pre device->write");
    const int taken = output->write(periodBuffer.data(), count);
    TRACE_AUDIO(layer.id, "post device->write");
    heldSound = std::min(heldSound + taken, output->bufferSize() / StereoMix::BYTES);
    const StereoLevel level = gain > 0 ? peak : StereoLevel();
    emit audioLevel(level.left, level.right);
    return taken * StereoMix::BYTES;
}

// `room` and the result are samples.
int SimpleAudioStream::writeFrame(int16_t *out, int room)
{
    Frame &head = queue.front();
    queuedBytes -= head.samplesLeft() * StereoMix::BYTES;
    const int count = mix.convertLogged(head, out, room, layer.id);
    peak = peakLevel(out, count);
    if (head.isFinished()) {
        emit progress(float(inSeconds(head.start)));
        keepPlayed();
    } else {
        queuedBytes += head.samplesLeft() * StereoMix::BYTES;
    }
    return count;
}
