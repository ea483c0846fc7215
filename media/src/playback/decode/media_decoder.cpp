/*
 * Opens one media file at a time and answers requests for frames with signals that carry pictures
 * and sound. A request goes through seekToAndGet(), seekToFrame() and getFrame(), where
 * readPicture() takes the picture and the sound read along with it from the reader. A file without
 * pictures has no reader, and getAudioFrame() hands out its sound block by block. `mutex` guards
 * the file and the reader, `infoMutex` what info(), version() and frameRate() tell, so that these
 * needn't wait for the decoding. Where both are held, `mutex` is taken first.
 */
#include "media/src/playback/decode/media_decoder.h"

#include "media/src/base/layer_log.h"
#include "media/src/playback/decode/ffmpeg_versions.h"
#include "media/src/playback/decode/picture_reader.h"
#include "media/src/render/layer/picture_turn.h"

#include <algorithm>
#include <chrono>
#include <mutex>
#include <utility>

static constexpr unsigned MOST_ERRORS = 10;
static constexpr int ANALYSED_PICTURES = 50;

// Requests that may wait before the decoder leaves some out to catch up.
static constexpr int MOST_WAITING = 1;

// A last resort: no caller hangs for longer, whatever the decoder is at.
static constexpr std::chrono::milliseconds LONGEST_WAIT(1000);

// Counts the files that all decoders have opened, so that a newer file always has a higher number.
static std::atomic<int64_t> files_opened = 0;

MediaDecoder::MediaDecoder(const LayerContext &layer) : layer(layer)
{
    // Counts at once on the thread that emits, while the request itself may still wait in the
    // queue of the decoder's thread. Thus the handler below knows how many are behind it: of three
    // waiting requests the first counts down to 2 and is left out, the second and third reach 1
    // and 0 and are carried out. This one is connected first, so that the count is up before a
    // request is handled.
    connect(
        this, &MediaDecoder::seekToAndGetFrameRequest, this, [this] { waiting++; }, Qt::DirectConnection);
    connect(this, &MediaDecoder::seekToAndGetFrameRequest, this, [this](const Frame &request) {
        // A request is left out when others wait behind it, even one for the end of a range. Range ends take
        // longest to find, and a short loop would pile them up for ever. No stop is lost by that: further
        // requests follow a stop only when the clip runs again.
        if (--waiting <= MOST_WAITING)
            seekToAndGet(request);
    });
}

MediaDecoder::~MediaDecoder()
{
    close();
}

MediaInfo MediaDecoder::info() const
{
    const std::lock_guard lock(infoMutex);
    return openInfo;
}

FileStamp MediaDecoder::version() const
{
    const std::lock_guard lock(infoMutex);
    return openedVersion;
}

float MediaDecoder::frameRate() const
{
    const std::lock_guard lock(infoMutex);
    return float(openInfo.frameRate.num) / float(openInfo.frameRate.den);
}

bool MediaDecoder::audioCodecSupported(AVCodecID codec, bool anyAllowed)
{
    return MediaFile::audioCodecSupported(codec, anyAllowed);
}

// ---- Opening and closing ---------------------------------------------------------------------------------

bool MediaDecoder::open(const QString &newPath, bool quietly, bool soundOnly)
{
    close();
    std::unique_lock lock(mutex);
    path = newPath;
    quiet = quietly;
    audioOnly = soundOnly;

    // `quiet` goes before `audioOnly`: a quiet file is opened for analysis even if just its sound
    // was asked for.
    const MediaFile::Wish wish = quiet       ? MediaFile::ANALYSIS
                                 : audioOnly ? MediaFile::SOUND_ONLY
                                             : MediaFile::PICTURES_AND_SOUND;
    // The version is noted before the file is read, so that a change in between isn't missed.
    const FileStamp version = FileStamp::of(path);
    // The file is opened in a local variable, so that `file` stays empty when this fails.
    auto next_file = std::make_unique<MediaFile>(wish, layer.id);
    const AvError failure = next_file->open(path);
    MediaInfo found = next_file->info;
    // A failed attempt uses up a number too. Frames carry it, and FrameQueue::add() tells by it
    // the late frames of an earlier file.
    found.mediaSequence = mediaSequence = ++files_opened;
    {
        const std::lock_guard info_lock(infoMutex);
        openInfo = failure ? MediaInfo{} : found;
        openInfo.name = found.name;
        openedVersion = version;
    }
    if (failure)
        return fail(failure);

    file = std::move(next_file);
    // Whether there is a reader decides how sound is fetched: with one it comes along with the
    // pictures, without one through getAudioFrame().
    if (file->videoStream)
        reader = std::make_unique<PictureReader>(*file);
    // This stays at what the header says, while openInfo.frameCount shrinks when the file turns
    // out to be shorter. A claim of 1 marks a photo.
    claimedFrames = found.frameCount;
    fresh = true;
    nonKeyWarned = false;
    errorCount = 0;
    diskLost = false;
    audioFrameCounter = 0;
    lastAction = FrameAction::CONTINUE;
    lock.unlock();

    emit opened(found.name, found.mode());
    if (found.audioStream >= 0)
        emit audioOpen(found.name, frameRate(), found.sampleRate, found.channels, found.sampleFormat,
                       found.mediaSequence);
    return true;
}

QSize MediaDecoder::prepare(uint firstFrame)
{
    const std::lock_guard lock(mutex);
    // A first frame beyond the end is drawn back to the last one: 300 of 250 gives 249.
    AVFrame *picture = reader ? reader->prepare(std::min(firstFrame, claimedFrames - 1)) : nullptr;
    // A film whose picture can't be read here stays open and just yields an empty size.
    if (reader && !picture && claimedFrames == 1) // a photo may still be being copied
        fail({"Couldn't decode the picture", AVERROR_INVALIDDATA});
    if (!picture)
        return {0, 0};
    // uprightSize() gets nothing but the picture, so the turn and the pixel shape have to be in it
    // by then.
    addTurn(*picture);
    return uprightSize(*picture);
}

bool MediaDecoder::reopen()
{
    // The mutex is freed before open() is called, or its signals would go out while it is still
    // held here. A reopened file is never quiet.
    mutex.lock();
    const QString last_path = path;
    const bool sound_only = audioOnly;
    mutex.unlock();
    return open(last_path, false, sound_only);
}

void MediaDecoder::close()
{
    // fail() and handleDecodeError() may come here with the mutex held, so it has to be one that
    // its owner can lock again. If another thread keeps it for a second, this gives up and leaves
    // the file, the reader and the info as they are.
    const std::unique_lock lock(mutex, LONGEST_WAIT);
    if (!lock) {
        logPrintf(LEVEL_ERROR, layer.id, "avoiding deadlock 1");
        return;
    }
    // The reader was built on the file, so it goes first.
    reader.reset();
    file.reset();
    // readPicture() looks at the kept photo before it reads, and would show it for the next file
    // too.
    still.reset();
    const std::lock_guard info_lock(infoMutex);
    // The name outlives the rest, so that messages after the closing can still tell which file it
    // was.
    const QString name = openInfo.name;
    openInfo = {};
    openInfo.name = name;
}

void MediaDecoder::closeAfterSound()
{
    std::vector<Frame> sound;
    // The blocks become frames while the file is open, as soundFrame() needs the time base of its
    // stream. The lock ends with this statement, before the signals go out. Without the lock or a
    // reader there is no sound to save, and the file is just closed.
    if (const std::unique_lock lock(mutex, LONGEST_WAIT); lock && reader) {
        std::vector<FramePtr> blocks;
        reader->readSoundAhead(blocks);
        for (FramePtr &block : blocks)
            sound.push_back(soundFrame(block.release()));
    }
    for (const Frame &block : sound)
        emit newAudioFrame(block);
    close();
}

// ---- Errors ----------------------------------------------------------------------------------------------

// Gives up on the file.
bool MediaDecoder::fail(const AvError &reason)
{
    // A quiet decoder reports nothing and doesn't close the file here. The result is false in
    // either case, so that callers can return it as their own.
    if (!quiet && reason) {
        logPrintf(LEVEL_ERROR, layer.id, "'%s', %s", qPrintable(name()), qPrintable(reason.text()));
        emit error(reason.code);
        close();
    }
    return false;
}

void MediaDecoder::handleDecodeError(const AvError &reason, int64_t frameNumber)
{
    const QByteArray name = info().name.toUtf8();
    if (reason.code == AVERROR_EOF)
        logPrintf(LEVEL_WARNING, layer.id, "End of file '%s' in %s, [%d/%d]", name.constData(),
                  reason.context, int(frameNumber), int(info().frameCount));
    else
        logPrintf(LEVEL_ERROR, layer.id, "'%s' frame %d, %s", name.constData(), int(frameNumber),
                  qPrintable(reason.text()));
    // Ten errors are put up with since the last picture or block of sound that could be read, and
    // the eleventh closes the file. Callers must therefore expect `file` and `reader` to be gone
    // afterwards.
    if (++errorCount <= MOST_ERRORS)
        return;
    logPrintf(LEVEL_FATAL, layer.id, "'%s' More than %u errors: giving up", name.constData(), MOST_ERRORS);
    emit error(reason.code);
    close();
}

// ---- Pictures --------------------------------------------------------------------------------------------

void MediaDecoder::seekToAndGet(const Frame &request)
{
    Frame frame = request;
    {
        const std::lock_guard lock(mutex);
        // The answer carries the number of the file that is open now, not the one that came with
        // the request.
        frame.mediaSequence = mediaSequence;
    }
    TRACE_LAYER(LEVEL_FRAME_CLOCK, layer.id, "seekToAndGet [%u] ~%lld %.3f", frame.frameNumber,
                (long long)frame.sequence, double(frame.intensity));
    if (!frame.isVisible()) {
        TRACE_LAYER(LEVEL_DECODER, layer.id, "seekToAndGet [%u] ~%lld not decoding", frame.frameNumber,
                    (long long)frame.sequence);
        // The request itself goes back as the answer, without the cost of decoding.
        emit newFrame(frame);
    } else if (!(seekToFrame(frame) && getFrame(frame)) && frame.stops() && isOpen()) {
        frame.frame.reset(); // a clip ends even when its last picture can't be read
        emit newFrame(frame);
    }
}

bool MediaDecoder::seekToFrame(const Frame &request)
{
    const std::unique_lock lock(mutex, LONGEST_WAIT);
    if (!lock) {
        logPrintf(LEVEL_ERROR, layer.id, "avoiding deadlock 3");
        return false;
    }
    const int64_t target = request.frameNumber;
    if (!reader) {
        TRACE_LAYER(LEVEL_DECODER, layer.id, "MediaDecoder::seekToFrame(%d) stream closed.", int(target));
        return false;
    }
    // A photo has nowhere to seek to, and readPicture() gives the picture that it kept.
    if (claimedFrames == 1)
        return true;
    TRACE_LAYER(LEVEL_DECODER, layer.id, "MediaDecoder::seekToFrame(%d), current %d", int(target),
                int(reader->lastRead()));
    lastRequested = target;
    // The claimed count itself still passes and is drawn back below. If 250 frames were claimed
    // and 240 found, a request for 245 or 250 seeks 239, while 251 gives up on the file.
    if (target > claimedFrames) {
        char text[100];
        snprintf(text, sizeof text, "frame (%d) out of bounds [0-%d]", int(target), int(claimedFrames));
        return fail({text, -1});
    }

    const int64_t current = reader->lastRead();
    // Looking for frames that were found missing takes long, each time.
    const AvError failure = reader->seek(std::min<int64_t>(target, int64_t(info().frameCount) - 1));
    if (failure) {
        logPrintf(LEVEL_WARNING, layer.id, "Video seeking failed! current frame %i, seeking to %i",
                  int(current), int(target));
        handleDecodeError(failure, target);
    } else if (reader->hasJumped() && !fresh) {
        // `fresh` holds this back for the first seek after open(), as there is no earlier sound in
        // this file to break off from.
        markJump(request);
    }
    fresh = false;
    // Set after markJump(), which needs the action of the request before this one: a RESTART there
    // makes the jump a loop.
    lastAction = request.action;
    return !failure;
}

// Tells the sound that what follows doesn't continue what came before.
void MediaDecoder::markJump(const Frame &request)
{
    const FrameKind kind = lastAction == FrameAction::RESTART ? FrameKind::LOOP : FrameKind::JUMP;
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "MediaDecoder::seekToFrame last %s - emitting %s",
                frameActionName(lastAction), frameKindName(kind));
    emit newAudioFrame(Frame(kind, request.mediaSequence));
}

// With `silent` the picture stays in `frame` for the caller, and the sound that was read along is
// dropped. Otherwise the sound is emitted first, then the picture, and `frame` comes back without
// it.
bool MediaDecoder::getFrame(Frame &frame, bool silent)
{
    TRACE_LAYER(LEVEL_DECODER, layer.id, "MediaDecoder::getFrame ~%lld", (long long)frame.sequence);
    std::vector<Frame> sound;
    {
        const std::unique_lock lock(mutex, LONGEST_WAIT);
        if (!lock) {
            logPrintf(LEVEL_ERROR, layer.id, "avoiding deadlock 2");
            return false;
        }
        // seekToFrame() has freed the mutex since, so the file may have been closed in between.
        if (!reader || !readPicture(frame, sound))
            return false;
    }
    if (silent)
        return true;

    // Signals go out after the mutex is free: a layer takes its own mutex to handle them, and calls the
    // decoder while it holds that.
    for (const Frame &block : sound) {
        TRACE_LAYER(LEVEL_AUDIO, layer.id, "[A] MediaDecoder emitting ~%lld (m~%lld) pts %f-%f",
                    (long long)block.sequence, (long long)block.mediaSequence, double(block.start) / 1e6,
                    double(block.end) / 1e6);
        emit newAudioFrame(block);
    }
    TRACE_LAYER(LEVEL_DECODER, layer.id, "[V] MediaDecoder emitting %p ~%llu (m~%lld) %f-%f",
                static_cast<void *>(frame.frame.get()), (unsigned long long)frame.sequence,
                (long long)frame.mediaSequence, double(frame.start) / 1e6, double(frame.end) / 1e6);
    emit newFrame(frame);
    frame.frame.reset();
    return true;
}

bool MediaDecoder::readPicture(Frame &frame, std::vector<Frame> &sound)
{
    if (still) { // a photo can't be read twice, so its picture is kept
        // The clone shares the pixels and belongs to the frame. It is null when memory runs out,
        // and the frame then goes out without a picture.
        fillPicture(frame, av_frame_clone(still.get()));
        return true;
    }
    FramePtr picture;
    std::vector<FramePtr> blocks;
    const AvError failure = reader->read(picture, blocks);
    for (FramePtr &block : blocks)
        sound.push_back(soundFrame(block.release()));
    if (failure) {
        handleDecodeError(failure, lastRequested);
        return false;
    }
    errorCount = 0;
    // Warned of once for a file, as open() clears the flag.
    if (!av_is_key_frame(*picture) && !nonKeyWarned && !quiet) {
        nonKeyWarned = true;
        logPrintf(LEVEL_WARNING, layer.id, "Non-keyframe(s) in '%s'. Has this file been converted?",
                  qPrintable(file->info.name));
    }
    if (claimedFrames == 1)
        still.reset(av_frame_clone(picture.get()), AvFree());
    const int64_t shown = reader->lastRead();
    // The reader stopped short of the request. If 249 was asked for and 239 was read, the frame
    // becomes number 239 and the count 240. This has to come before fillPicture(), which may work
    // out the time from the number.
    if (shown < frame.frameNumber) {
        frame.frameNumber = FrameNumber(shown);
        noteLastFrame(uint32_t(shown) + 1);
    }
    fillPicture(frame, picture.release());
    return true;
}

// Notes in the picture how it is turned, and the shape of its pixels. For films the file's header tells both.
// A photo has its turn already, and its pixels count as square: the shape that photos give is meant for
// printing.
void MediaDecoder::addTurn(AVFrame &picture) const
{
    picture.sample_aspect_ratio =
        claimedFrames == 1 ? AVRational{0, 1}
                           : av_guess_sample_aspect_ratio(file->format.get(), file->videoStream, &picture);
    const auto matrix = av_stream_side_data(*file->videoStream, AV_PKT_DATA_DISPLAYMATRIX);
    // A matrix that the picture has already stays, so a second call doesn't add another.
    if (matrix.empty() || av_frame_get_side_data(&picture, AV_FRAME_DATA_DISPLAYMATRIX))
        return;
    // The matrix is copied because the span points into the stream's memory, while the picture may
    // live longer. If there is no memory for it, the picture goes without its turn.
    if (AVFrameSideData *copy = av_frame_new_side_data(&picture, AV_FRAME_DATA_DISPLAYMATRIX, matrix.size()))
        memcpy(copy->data, matrix.data(), matrix.size());
}

void MediaDecoder::fillPicture(Frame &frame, AVFrame *picture)
{
    frame.setFrame(picture);
    if (!picture)
        return;
    picture->pts = picture->best_effort_timestamp;
    addTurn(*picture);
    frame.kind = FrameKind::VIDEO;
    // Times are in microseconds. A timestamp of 5120 in units of 1/12800 s gives 400000. Without a
    // timestamp the frame's number has to do: number 10 at 40000 a frame gives 400000 after the
    // start of the file.
    frame.setStart(picture->pts == AV_NOPTS_VALUE
                       ? file->info.startTime + frame.frameNumber * file->info.frameLength
                       : av_rescale_q(picture->pts, file->videoStream->time_base, AV_TIME_BASE_Q));
    frame.end = frame.start + file->info.frameLength;
}

// The file ended before the picture that its header promised.
void MediaDecoder::noteLastFrame(uint32_t count)
{
    {
        const std::lock_guard info_lock(infoMutex);
        // The count only ever goes down here, so a repeated request past the end neither warns nor
        // signals again.
        if (count >= openInfo.frameCount)
            return;
        // claimedFrames is left alone, or a film with a single readable picture would pass for a
        // photo from now on.
        openInfo.frameCount = count;
    }
    logPrintf(LEVEL_WARNING, layer.id, "Past end of video, updating frame count to %i", int(count));
    emit frameCountUpdated(count);
}

// ---- Sound -----------------------------------------------------------------------------------------------

Frame MediaDecoder::soundFrame(AVFrame *block)
{
    Frame frame(FrameKind::AUDIO, mediaSequence);
    frame.setFrame(block);
    // Blocks are numbered in the order they are read. open() starts again at 0, a jump within the
    // file doesn't.
    frame.sequence = audioFrameCounter++;
    if (block->pts != AV_NOPTS_VALUE)
        frame.setStart(av_rescale_q(block->pts, file->audioStream->time_base, AV_TIME_BASE_Q));
    frame.updateEnd();
    return frame;
}

Frame MediaDecoder::getAudioFrame()
{
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "MediaDecoder::getAudioFrame");
    const std::lock_guard lock(mutex);
    // Sound has no frame numbers, so blocks are counted here for the error messages.
    lastRequested++;
    Frame end(FrameKind::END, mediaSequence);
    if (!file || reader)
        return end;
    // handleDecodeError() closes the file after too many errors, which ends this loop when one
    // damaged spot follows another.
    while (file) {
        FramePtr block;
        const AvError failure = file->readSound(block);
        if (!failure) {
            errorCount = 0;
            return soundFrame(block.release());
        }
        // The end frame looks the same whether the file is over or the disk failed. This keeps the
        // difference.
        diskLost = failure.isOfDisk();
        if (failure.code != AVERROR_EOF)
            handleDecodeError(failure, lastRequested);
        if (failure.code != AVERROR_INVALIDDATA) // a damaged spot: the sound goes on behind it
            break;
    }
    return end;
}

bool MediaDecoder::audioSeek(Pts_us time)
{
    const std::lock_guard lock(mutex);
    if (!file || !file->audio)
        return false;
    TRACE_LAYER(LEVEL_AUDIO, layer.id, "MediaDecoder::audioSeek %.3f", double(time) / 1e6);
    // The duration is in milliseconds, the time in microseconds. In a file of 5000 ms, 7000000
    // becomes 5000000, and a negative time 0. The factor is a long long because 36 minutes in
    // microseconds no longer fit an int.
    const AvError failure = file->seekSound(std::clamp<Pts_us>(time, 0, file->info.duration * 1000LL));
    diskLost = failure.isOfDisk();
    if (failure)
        handleDecodeError(failure, lastRequested);
    return !failure;
}

// ---- Analysis --------------------------------------------------------------------------------------------

void MediaDecoder::analyse()
{
    const std::lock_guard lock(mutex);
    if (analysed || !reader)
        return;
    // Set before the reading, so that a file that fails or ends early isn't tried again. The
    // answers then rest on the pictures read until then.
    analysed = true;
    std::vector<FramePtr> sound;
    // `interlaced` can only turn true in here and `onlyKeyFrames` only false, so once both have
    // happened no further picture matters. A film of progressive key frames is read for the full
    // 50. The reader moves on by as many pictures as are read.
    for (int i = 0; i < ANALYSED_PICTURES && !(interlaced && !onlyKeyFrames); i++) {
        FramePtr picture;
        if (reader->read(picture, sound))
            return;
        // The sound read along isn't needed, and would pile up.
        sound.clear();
        interlaced |= av_is_interlaced(*picture);
        onlyKeyFrames &= av_is_key_frame(*picture);
    }
}

bool MediaDecoder::allKeyFrames()
{
    // The first call here or in isInterlaced() may take a while, as it decodes; later ones use
    // what it found.
    analyse();
    return onlyKeyFrames;
}

bool MediaDecoder::isInterlaced()
{
    analyse();
    return interlaced;
}
