// From a sound file to the device: reading stays at most one period ahead of writing.
#include "media/src/playback/sound/simple_audio_stream.h"
#include "media/src/playback/sound/sound_log.h"

#include <utility>

// A loop at the very end of a file holds a few samples or none, and would seek for ever to fill the buffer.
static constexpr int MOST_ROUNDS = 1;

// That the device holds, though it has more room: this is heard after the end, and at the old volume.
static constexpr Pts_us FILE_RESERVE = 40'000;

void SimpleAudioStream::fillBuffer()
{
    TRACE_AUDIO(layer.id, "SimpleAudioStream::fillBuffer() free=%d", output->bytesFree());
    rounds = 0;
    while (outputWorks() && output->bytesFree() >= periodSize && output->heldTime() < FILE_RESERVE &&
           rounds < MOST_ROUNDS) {
        if (endIsNext()) {
            // It fades the end out, and lets a device begin that has got less than a period.
            if (!std::exchange(endWritten, true))
                output->writeSilence(periodSize / StereoMix::BYTES);
            else if (output->hasPlayedOut())
                stopPlayback();
            return;
        }
        while (!endIsQueued() && queuedBytes < periodSize && rounds < MOST_ROUNDS)
            readFrame();
        const int written = writePeriod();
        if (output->isOpen())
            TRACE_AUDIO(layer.id, "Wrote %d. Free %d. Still queued %d.", written, output->bytesFree(),
                        queuedBytes);
        else
            TRACE_AUDIO(layer.id, "Wrote %d. Still queued %d. Audio out died", written, queuedBytes);
        if (written == 0 && !endIsNext())
            return;
    }
}

// Replaces one that has broken down. If that fails, the file ends.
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

void SimpleAudioStream::readFrame()
{
    const Frame frame = decoder->getAudioFrame();
    TRACE_AUDIO(layer.id, "Frame %s ~%lld %f-%f", frameKindName(frame.kind), (long long)frame.sequence,
                inSeconds(frame.start), inSeconds(frame.end));
    if (endIsQueued())
        logPrintf(LEVEL_ERROR, layer.id, "EOF already queued");
    else
        enqueueFrame(frame);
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
    if (!loop || !endIsQueued())
        return;
    TRACE_AUDIO(layer.id, "Looping...");
    rounds++;
    if (decoder->audioSeek(startTime))
        queue.back().kind = FrameKind::LOOP;
}

void SimpleAudioStream::queueEnd()
{
    queue.emplace_back(FrameKind::END, -1);
}

void SimpleAudioStream::clearQueue()
{
    queue.clear();
    queuedBytes = 0;
    endWritten = false;
}

// ---- Writing ---------------------------------------------------------------------------------------------

// A period ends early where a loop begins again, so that the device can smooth the joint.
int SimpleAudioStream::writePeriod()
{
    for (; !queue.empty() && queue.front().kind == FrameKind::LOOP; queue.pop_front())
        output->join();
    peak = {0, 0};
    int count = 0;
    const int room = output->portion(FILE_RESERVE);
    while (count < room && !queue.empty() && !queue.front().isMarker())
        count += writeFrame(periodBuffer.data() + 2 * count, room - count);
    if (!output->isOpen()) {
        log_printf(LEVEL_ERROR, "No device");
        return 0;
    }
    TRACE_AUDIO(layer.id, "pre device->write");
    const int taken = output->write(periodBuffer.data(), count);
    TRACE_AUDIO(layer.id, "post device->write");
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
        queue.pop_front();
    } else {
        queuedBytes += head.samplesLeft() * StereoMix::BYTES;
    }
    return count;
}
