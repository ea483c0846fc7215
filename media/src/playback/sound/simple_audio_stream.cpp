/*
 * Plays the sound of one file at a time for a layer, with requests arriving as signals that the
 * object connects to its own handlers. A new file is opened through askDisk, then onOpened checks
 * its format, picks an output and sets the range, and begin starts reading and writes the first
 * sound. A 10 ms timer does whatever couldn't be done at once: it picks up a late opening, retries
 * a pending start, or refills the device. As long as `opening` is valid the file isn't known yet,
 * so range requests are parked in `wanted`.
 */
#include "media/src/playback/sound/simple_audio_stream.h"

#include "media/src/base/ask_disk.h"
#include "media/src/playback/sound/audio_devices.h"
#include "media/src/playback/sound/sound_log.h"

#include <QCoreApplication>
#include <QThread>
#include <algorithm>
#include <functional>

static constexpr int FILL_PERIOD = 10; // ms
static constexpr double FRAMES_PER_SECOND = 25;
static constexpr std::chrono::seconds LONGEST_END(1); // a disk may hang
// How long to wait for a disk at once. Most files are there by then. The timer looks for others every now and
// then: a stop or the next file may come sooner.
static constexpr std::chrono::milliseconds FEW_MOMENTS(50);

SimpleAudioStream::SimpleAudioStream(const LayerContext &layer)
    : layer(layer), deviceIndex(uint(cachedDefaultAudioDeviceIndex())),
      decoder(std::make_shared<MediaDecoder>(layer))
{
    connectRequests();
}

SimpleAudioStream::~SimpleAudioStream()
{
    if (reading.valid())
        reading.wait_for(LONGEST_END);
    stopPlayback();
    QCoreApplication::removePostedEvents(this); // deleting the devices would let queued requests through
}

void SimpleAudioStream::threadStarted()
{
    qRegisterMetaType<QAudio::State>("QAudio::State");
    threadId = QThread::currentThreadId();
    feeder.start(FILL_PERIOD, Qt::PreciseTimer, this);
}

void SimpleAudioStream::timerEvent(QTimerEvent *)
{
    // Asks without blocking. onOpened takes the result, which makes `opening` invalid, so this
    // happens once per file.
    if (opening.valid() && opening.wait_for(std::chrono::seconds(0)) == std::future_status::ready)
        onOpened();
    if (playbackStopped || !enabled || !output || opening.valid())
        return;
    // Still set when the file opened while the sound was disabled or the start was held. begin is
    // then tried at each tick.
    if (startPending)
        begin();
    else
        fillBuffer();
}

// ---- Requests --------------------------------------------------------------------------------------------

void SimpleAudioStream::connectRequests()
{
    using Self = SimpleAudioStream;
    connect(this, &Self::mediaChanged, this, &Self::handleNewMedia);
    connect(this, &Self::deviceChanged, this, &Self::handleDeviceChange);
    connect(this, &Self::enabledChanged, this, &Self::handleEnabledChange);
    connect(this, &Self::loopChanged, this, &Self::handleLoopChange);
    // Frames count 25 to the second, so frame 50 is 2.0 s. The range that comes with a new file is
    // in whole seconds instead.
    connect(this, &Self::startFrameChanged, this,
            [this](uint frame) { setStartPoint(frame / FRAMES_PER_SECOND); });
    connect(this, &Self::endFrameChanged, this,
            [this](uint frame) { setEndPoint(frame / FRAMES_PER_SECOND); });
    connect(this, &Self::volumeChanged, this, &Self::handleVolumeChange);
    connect(this, &Self::gainPanChanged, this, &Self::handleGainPanChange);
    connect(this, &Self::masterVolumeChanged, this, &Self::handleMasterVolumeChange);
}

void SimpleAudioStream::handleVolumeChange(float newVolume)
{
    TRACE_AUDIO(layer.id, "SimpleAudioStream::handleVolumeChange(%f)", double(newVolume));
    volume = std::clamp(newVolume, 0.0F, 1.0F);
    updateMix();
}

void SimpleAudioStream::handleGainPanChange(float newGain, float newPan)
{
    TRACE_AUDIO(layer.id, "SimpleAudioStream::handleGainPanChange(%f, %f)", double(newGain), double(newPan));
    // Has no upper limit, unlike the volume, so a gain above 1 can amplify.
    gain = std::max(newGain, 0.0F);
    pan = std::clamp(newPan, 0.0F, 1.0F);
    updateMix();
}

void SimpleAudioStream::handleMasterVolumeChange(float newVolume)
{
    TRACE_AUDIO(layer.id, "SimpleAudioStream::handleMasterVolumeChange(%f)", double(newVolume));
    masterVolume = newVolume;
    updateMix();
}

void SimpleAudioStream::updateMix()
{
    if (mix.set(gain * volume * masterVolume, pan) && takeBack())
        fillBuffer();
    const StereoMix::Levels &levels = mix.levels();
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "Volume g=%f v=%f mv=%f, ll=%f rl=%f lr=%f rr=%f", double(gain),
                double(volume), double(masterVolume), double(levels.ll), double(levels.rl), double(levels.lr),
                double(levels.rr));
}

void SimpleAudioStream::handleLoopChange(bool on)
{
    TRACE_AUDIO(layer.id, "SimpleAudioStream::handleLoopChange(%d)", on);
    loop = on;
    if (on) {
        // Once the end has been written it is too late to append another round.
        if (endIsQueued() && !endWritten)
            queueLoop();
        return;
    }
    // The next round may have been read already.
    const auto next = std::find_if(queue.begin(), queue.end(), std::mem_fn(&Frame::isMarker));
    if (next == queue.end() || next->kind == FrameKind::END)
        return;
    // Ends the sound at the loop marker, so the current round plays out and the frames read for
    // the next one don't follow.
    endQueueAt(next);
}

void SimpleAudioStream::handleEnabledChange(bool on)
{
    TRACE_AUDIO(layer.id, "SimpleAudioStream::handleEnabledChange(%d)", on);
    if (enabled && !on) {
        // Only the sound is given up here. The file stays open and the timer skips it until it is
        // enabled again.
        takeBack();
        heldSound = 0;
        if (output)
            output->fadeOut();
        emit audioLevel(-1, -1);
    }
    enabled = on;
}

// Sets where the range starts. While a file plays, that counts from its next round on.
void SimpleAudioStream::setStartPoint(double seconds)
{
    if (opening.valid()) {
        wanted.start = seconds;
        return;
    }
    // Kept between 0 and the end: with an end at 10 s, a start of -1 becomes 0 and one of 12
    // becomes 10 s.
    startTime = std::min(Pts_us(std::max(seconds, 0.0) * 1e6), endTime.load());
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "Start point = %f", double(startTime) / 1e6);
}

void SimpleAudioStream::setEndPoint(double seconds)
{
    if (opening.valid()) {
        wanted.end = seconds;
        return;
    }
    // The length is in milliseconds, the range in microseconds. In a file of 8000 ms an end of 10
    // s becomes 8'000'000, and an end before the start becomes the start.
    endTime = std::max(std::min(Pts_us(seconds * 1e6), length * 1000LL), startTime.load());
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "End point = %f", double(endTime) / 1e6);
    // Sound behind the new end may have been read already.
    const auto last =
        std::find_if(queue.begin(), queue.end(), [this](const Frame &frame) { return frame.end >= endTime; });
    // The frame that reaches the new end is kept whole. With frames ending at 1.0, 1.1 and 1.2 s
    // and an end of 1.05, the queue is cut behind the second. If a marker follows already, there
    // is nothing to cut.
    if (last == queue.end() || last + 1 == queue.end() || last->isMarker() || (last + 1)->isMarker())
        return;
    endQueueAt(last + 1);
    if (loop)
        queueLoop();
}

void SimpleAudioStream::handleDeviceChange(uint index)
{
    stopPlayback();
    if (output) {
        output->close();
        logState("stop playback");
        forgetOutput();
    }
    for (auto &[rate, old] : outputs)
        old.close(); // deleting an open device would let the next request in
    outputs.clear();
    // Takes effect when the next file picks its output. Playback isn't resumed on the new device.
    deviceIndex = index;
}

// ---- Beginning and ending --------------------------------------------------------------------------------

void SimpleAudioStream::handleNewMedia(const QString &file, uint start, uint end)
{
    TRACE_AUDIO(layer.id, "SimpleAudioStream::handleNewMedia");
    // An empty name means stop, and `start` is then the time for that in milliseconds.
    if (file.isEmpty()) {
        handleStopRequest(start);
        return;
    }
    clearQueue();
    if (output)
        output->fadeOut(); // opening may take longer than the sound that the device holds
    restarts = 0;
    isLost = false;
    firstTime = 0;
    startPending = false;
    forgetFile();
    wanted = {file, double(start), double(end)};
    // Shared, since a promise can't be copied and the callback may run after this function has
    // returned. The callback has its own share of the decoder too, and if another file replaces
    // `opening`, a late answer goes unnoticed.
    const auto answer = std::make_shared<std::promise<bool>>();
    opening = answer->get_future();
    askDisk(file, this,
            [=, decoder = decoder](bool) { answer->set_value(decoder->open(file, false, true)); });
    if (opening.wait_for(FEW_MOMENTS) == std::future_status::ready)
        onOpened();
    TRACE_AUDIO(layer.id, "SimpleAudioStream::handleNewMedia end");
}

void SimpleAudioStream::onOpened()
{
    // get() leaves `opening` invalid, without which the two setters below would only park their
    // values again.
    if (!useFile(opening.get())) {
        stopPlayback();
        return;
    }
    playbackStopped = false;
    startTime = 0; // the last file's start mustn't limit the new file's end
    // The end goes first because it limits the start: after a file that ended at 5 s, a range of
    // 10 to 20 s would otherwise start at 5.
    setEndPoint(wanted.end);
    setStartPoint(wanted.start);
    startPending = true;
    if (enabled)
        begin();
    else
        emit audioLevel(-1, -1);
}

bool SimpleAudioStream::useFile(bool isOpen)
{
    if (!isOpen) {
        log_printf(LEVEL_ERROR, "Couldn't play '%s'", qPrintable(wanted.file));
        // Set only when opening fails, not for an unusable format. stopPlayback passes it on with
        // `stopped`.
        isLost = true;
        return false;
    }
    const MediaInfo info = decoder->info();
    length = info.duration;
    if (!checkSampleFormat(info.sampleFormat, layer.id))
        return false;
    assignOutputForRate(info.sampleRate);
    return output != nullptr;
}

void SimpleAudioStream::holdStart(bool on)
{
    startHeld = on;
    if (startPending && enabled)
        begin();
}

void SimpleAudioStream::goOnAt(uint frame)
{
    // Must be set after handleNewMedia, which zeroes it, and before begin, which reads it.
    // holdStart keeps that gap open.
    firstTime = Pts_us(frame / FRAMES_PER_SECOND * 1e6);
}

void SimpleAudioStream::begin()
{
    if (startHeld)
        return;
    startPending = false;
    // In a range of 2 to 10 s, going on at 5 starts at 5, while 1 and 12 both start at 2. Only the
    // first round is affected, as startTime stays as it is.
    const Pts_us first = firstTime < endTime ? std::max(firstTime, startTime.load()) : startTime.load();
    startReading(first);
    reading.wait_for(FEW_MOMENTS);
    // Comes after the wait for the reader, so the last file's sound can go on fading in the
    // meantime.
    output->breakOff();
    output->join();
    mix.settle();
    fillBuffer();
}

void SimpleAudioStream::handleStopRequest(uint milliseconds)
{
    if (!opening.valid() && (playbackStopped || !output))
        return;
    TRACE_AUDIO(layer.id, "Stop : simulate EOF");
    // Nothing would be written in these states, and the device would never report its end.
    if (!enabled || startPending || opening.valid()) {
        stopPlayback();
    } else if (!endWritten) {
        // Drops what is queued and puts an end in its place. A second request finds endWritten set
        // and changes nothing.
        clearQueue();
        output->breakOff(milliseconds * 1000LL);
        queueEnd();
        writeEnd();
    }
}

void SimpleAudioStream::stopPlayback()
{
    playbackStopped = true;
    startPending = false;
    if (output) // the file before a bad one may still play
        output->breakOff();
    clearQueue();
    forgetFile();
    emit audioLevel(-1, -1);
    // Comes last, when the queue and the file have been given up. It is emitted even if nothing
    // was playing, as when the device changes.
    emit stopped(isLost);
}
