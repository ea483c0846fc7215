#include "media/src/playback/decode/picture_reader.h"

#include "engine/foundation/host/logger.h"
#include "media/src/playback/decode/ffmpeg_versions.h"

#include <algorithm>
#include <utility>

// Reading on to a picture this near takes no longer than a jump to the whole one before it.
static constexpr int NEAR_BY = 16;

// Encoders hardly let more pictures than this build on one whole picture. Some files list only a part of
// their whole pictures: there, no more than this is read in vain.
static constexpr int LONGEST_CHAIN = 300;

// A screen that was held up leaves out some pictures. The sound beside them goes on.
static constexpr int MOST_LEFT_OUT = 5;

// A file may place its time stamps later than its packets. Each further jump begins this much earlier.
static constexpr int SECONDS_BACK[] = {0, 1, 10};
static constexpr int MOST_JUMPS = std::size(SECONDS_BACK); // then reading begins at the first picture

// Memory for the pictures that are kept for playing backwards.
static constexpr size_t MOST_KEPT_BYTES = 48 << 20;

static constexpr int MOST_BROKEN_PICTURES = 10;     // in a row, before a read gives up
static constexpr size_t MOST_AHEAD = 32;            // packets, where sound lies far behind its pictures
static constexpr int64_t SOUND_AFTER_END = 400'000; // microseconds
// The least sound that is read with a picture, in microseconds. With less, the device runs dry at 50 pictures
// a second.
static constexpr Pts_us LEAST_SOUND = 40'000;
static constexpr int SOUND_AT_START = 3; // pictures whose sound is read ahead, while none is queued yet

// ---- Places and times ------------------------------------------------------------------------------------

// The header lists when pictures are decoded. From the first picture on, the times of showing are the same
// ones.
int64_t PictureReader::firstEntry() const
{
    const std::vector<int64_t> &times = file.pictureTimes;
    return std::lower_bound(times.begin(), times.end(), startTime) - times.begin();
}

int64_t PictureReader::timeOf(int64_t number) const
{
    const std::vector<int64_t> &times = file.pictureTimes;
    if (!times.empty())
        return times[size_t(std::min<int64_t>(firstEntry() + number, int64_t(times.size()) - 1))];
    return startTime + av_rescale_q(number, av_inv_q(file.info.frameRate), file.videoStream->time_base);
}

int64_t PictureReader::numberAt(int64_t time) const
{
    const std::vector<int64_t> &times = file.pictureTimes;
    if (!times.empty() && time <= times.back())
        return std::lower_bound(times.begin(), times.end(), time) - times.begin() - firstEntry();
    return av_rescale_q(time - startTime, file.videoStream->time_base, av_inv_q(file.info.frameRate));
}

// ---- Seeking ---------------------------------------------------------------------------------------------

AVFrame *PictureReader::prepare(int64_t number)
{
    FramePtr picture;
    if (seek(number) || read(picture, preparedSound))
        return nullptr;
    if (file.audio)
        readSoundBeside(*picture, preparedSound, SOUND_AT_START);
    prepared = std::move(picture);
    return prepared.get();
}

AvError PictureReader::seek(int64_t number)
{
    if (prepared && number == shown)
        return {};
    const bool plays = !fresh && !prepared;
    prepared.reset();
    if (fresh && number > 0) { // pictures are found by their time after the first one, so that is read first
        FramePtr first;
        std::vector<FramePtr> sound;
        wanted = 0;
        if (const AvError error = read(first, sound))
            return error;
    }
    wanted = number;
    jumps = 0;
    const int64_t ahead = number - next;
    jumped = ahead != 0 || shown != next - 1;
    leavesOut = plays && shown == next - 1 && ahead > 0 && ahead <= MOST_LEFT_OUT;
    if (recall(number))
        return {};
    if (next != UNKNOWN && (ahead == 0 || (needsAll && ahead > 0 && (ahead <= NEAR_BY || jumpsBack(number)))))
        return {};
    if (leavesOut && passOver())
        return {};
    leavesOut = false;
    return jump();
}

// True when no whole picture lies between the last one read and the wanted one. A jump would then decode
// again all that was read since the whole picture before, and a film that is late already would never catch
// up.
bool PictureReader::jumpsBack(int64_t number) const
{
    if (number - next > LONGEST_CHAIN)
        return false;
    AVStream *stream = file.videoStream;
    const int64_t time = timeOf(number);
    // Some formats list their whole pictures only as these are read.
    const bool is_listed = !file.pictureTimes.empty() || av_index_search_timestamp(stream, time, 0) >= 0;
    const AVIndexEntry *whole = avformat_index_get_entry_from_timestamp(stream, time, AVSEEK_FLAG_BACKWARD);
    return is_listed && whole && whole->timestamp <= timeOf(next);
}

// Skips the pictures before the wanted one without decoding them. False when the wanted picture builds on
// them.
bool PictureReader::passOver()
{
    while (packet && nextPacket() >= 0) {
        const bool is_picture = packet->stream_index == file.info.videoStream;
        if (is_picture && next == wanted) {
            const bool is_whole = packet->flags & AV_PKT_FLAG_KEY;
            ahead.push_front(std::move(packet));
            packet.reset(av_packet_alloc());
            return is_whole;
        }
        if (is_picture)
            next++;
        else if (packet->stream_index == file.info.audioStream)
            decodeSound(preparedSound);
        av_packet_unref(packet.get());
    }
    return false;
}

// Finds the picture among those that are kept. That happens only backwards or at the file's end, since kept
// pictures come without sound.
bool PictureReader::recall(int64_t number)
{
    if (ended && last && number == shown && shown == next - 1) {
        recalled.reset(av_frame_clone(last.get()));
        return recalled != nullptr;
    }
    const int64_t back = lastPassed - number;
    if (number >= shown || back < 0 || back >= int64_t(passed.size()))
        return false;
    recalled.reset(av_frame_clone(passed[passed.size() - 1 - size_t(back)].get()));
    return recalled != nullptr;
}

static size_t size_of(const AVFrame &picture)
{
    size_t size = 0;
    for (const AVBufferRef *plane : picture.buf)
        size += plane ? plane->size : 0;
    return size;
}

void PictureReader::keep(FramePtr picture)
{
    const size_t most = std::max<size_t>(1, MOST_KEPT_BYTES / std::max<size_t>(1, size_of(*picture)));
    passed.push_back(std::move(picture));
    if (passed.size() > most)
        passed.pop_front();
    lastPassed = next - 1;
}

// The header of a file that was cut lists pictures that aren't there. Without this limit, the search for the
// last one would end in reading all from the first.
static int64_t latest_stored_time(const MediaFile &file)
{
    const int64_t size = avio_size(file.format->pb);
    const int last = avformat_index_get_entries_count(file.videoStream) - 1;
    for (int i = last; i >= 0; i--) {
        const AVIndexEntry *entry = avformat_index_get_entry(file.videoStream, i);
        if (size < 0 || entry->pos + entry->size <= size)
            return i == last ? INT64_MAX : entry->timestamp;
    }
    return INT64_MAX;
}

// Jumps to the whole picture before the wanted one. Each further call for the same seek goes back further.
AvError PictureReader::jump()
{
    if (startTime == AV_NOPTS_VALUE || jumps == MOST_JUMPS || wanted == 0)
        return rewind();
    const int64_t back = av_rescale_q(SECONDS_BACK[jumps++], {1, 1}, file.videoStream->time_base);
    const int64_t time = std::min(timeOf(wanted), latest_stored_time(file)) - back;
    const LogLevel level = Logger::isEnabled(LEVEL_DECODER) ? LEVEL_DECODER : LEVEL_FRAME_CLOCK;
    if (Logger::isEnabled(level))
        log_printf(level, "[%c] MediaDecoder::seekToFrame() ts = %d (calculated)", file.logTag(), int(time));
    if (time <= startTime ||
        av_seek_frame(file.format.get(), file.info.videoStream, time, AVSEEK_FLAG_BACKWARD) < 0)
        return rewind();
    flush();
    next = UNKNOWN;
    return {};
}

AvError PictureReader::rewind()
{
    jumps = MOST_JUMPS + 1;
    AVFormatContext *format = file.format.get();
    int result = -1;
    if (startTime != AV_NOPTS_VALUE)
        result = av_seek_frame(format, file.info.videoStream, std::min<int64_t>(0, startTime),
                               AVSEEK_FLAG_BACKWARD);
    if (result < 0)
        result = av_seek_frame(format, -1, 0, AVSEEK_FLAG_BYTE);
    if (result < 0)
        return {"av_seek_frame()", result};
    flush();
    next = 0;
    return {};
}

void PictureReader::flush()
{
    ended = false;
    ahead.clear();
    preparedSound.clear();
    soundEnd = AV_NOPTS_VALUE;
    avcodec_flush_buffers(file.video.get());
    if (file.audio)
        avcodec_flush_buffers(file.audio.get());
}

// ---- Decoding --------------------------------------------------------------------------------------------

static void drop_sound_before(std::vector<FramePtr> &sound, const AVFrame &picture, AVRational picture_base,
                              AVRational sound_base)
{
    std::erase_if(sound, [&](const FramePtr &block) {
        const int64_t end =
            block->pts + av_rescale_q(block->nb_samples, {1, std::max(block->sample_rate, 1)}, sound_base);
        return av_compare_ts(end, sound_base, picture.best_effort_timestamp, picture_base) < 0;
    });
}

AvError PictureReader::read(FramePtr &picture, std::vector<FramePtr> &sound)
{
    fresh = false;
    if (prepared) {
        picture = std::move(prepared);
        sound = std::exchange(preparedSound, {});
        return {};
    }
    if (recalled) {
        picture = std::move(recalled);
        shown = wanted;
        wanted = UNKNOWN;
        return {};
    }
    passed.clear();
    // Sound may be left from a prepared picture that wasn't wanted in the end, and from pictures that were
    // skipped.
    sound = std::exchange(preparedSound, {});
    const bool reaches_back = !sound.empty() && !leavesOut;
    const AvError error = find(picture, sound);
    if (!error) {
        shown = next - 1;
        last.reset(av_frame_clone(picture.get()));
        if (reaches_back)
            drop_sound_before(sound, *picture, file.videoStream->time_base, file.audioStream->time_base);
        if (file.audio)
            readSoundBeside(*picture, sound);
    }
    wanted = UNKNOWN;
    return error;
}

AvError PictureReader::find(FramePtr &picture, std::vector<FramePtr> &sound)
{
    int broken = 0;
    for (;;) {
        FramePtr decoded;
        const AvError error = decode(decoded, sound);
        const bool at_end = error.code == AVERROR_EOF;
        ended |= at_end;
        if (at_end && !passed.empty()) { // the last picture of the file
            picture.reset(av_frame_clone(passed.back().get()));
            return {};
        }
        // The picture that was read last is the file's last. A jump to find it by its time could give it
        // another number, since some pictures before it are damaged or left out.
        if (at_end && wanted != UNKNOWN && last && jumps == 0 && shown == next - 1) {
            picture.reset(av_frame_clone(last.get()));
            return {};
        }
        const Landing landing = error ? LOST : place(*decoded);
        if (landing == TOO_FAR || (at_end && wanted != UNKNOWN && jumps <= MOST_JUMPS)) {
            sound.clear();
            if (const AvError failure = jump())
                return failure;
            continue;
        }
        if (error) {
            if (next != UNKNOWN && !at_end)
                next++; // the picture that couldn't be decoded counts, too
            if (at_end || next > wanted || ++broken > MOST_BROKEN_PICTURES)
                return error;
        }
        if (landing == LOST)
            continue;

        needsAll |= !av_is_key_frame(*decoded);
        if (file.audioStream && !leavesOut && (!passed.empty() || next < wanted))
            drop_sound_before(sound, *decoded, file.videoStream->time_base, file.audioStream->time_base);
        if (next++ >= wanted) {
            picture = std::move(decoded);
            return {};
        }
        keep(std::move(decoded));
    }
}

// The first pictures of a recording that was cut from a longer one build on some before the cut. Should all
// be like that, they are shown after a while. Some encoders don't tell that one can begin at a whole picture,
// and the decoder calls all that follow damaged.
static bool lacks_others(const AVFrame &picture, const MediaFile &file)
{
    constexpr int64_t longest = 10'000'000; // microseconds
    return (picture.flags & AV_FRAME_FLAG_CORRUPT) && picture.pict_type != AV_PICTURE_TYPE_I &&
           av_compare_ts(picture.best_effort_timestamp, file.videoStream->time_base,
                         file.info.startTime + longest, AV_TIME_BASE_Q) < 0;
}

// Finds out the number of the first picture after a jump. From there on they are counted.
PictureReader::Landing PictureReader::place(const AVFrame &picture)
{
    const int64_t time = picture.best_effort_timestamp;
    if (next == 0 && lacks_others(picture, file))
        return LOST;
    if (next == 0)
        startTime = time;
    if (next != UNKNOWN)
        return PLACED;
    if (!av_is_key_frame(picture)) // this picture builds on others that weren't read
        return LOST;
    const int64_t number = time == AV_NOPTS_VALUE ? wanted + 1 : std::max<int64_t>(0, numberAt(time));
    if (number > wanted)
        return TOO_FAR;
    next = number;
    return PLACED;
}

AvError PictureReader::decode(FramePtr &picture, std::vector<FramePtr> &sound)
{
    picture.reset(av_frame_alloc());
    if (!picture || !packet)
        return {"av_frame_alloc() out of memory", AVERROR(ENOMEM)};
    for (;;) {
        int result = avcodec_receive_frame(file.video.get(), picture.get());
        if (result == 0)
            return {};
        if (result == AVERROR_EOF)
            return {"av_read_frame()", result};
        if (result != AVERROR(EAGAIN))
            return {"avcodec_receive_frame()", result};

        result = nextPacket();
        const bool cut = result >= 0 && (packet->flags & AV_PKT_FLAG_CORRUPT) && avio_feof(file.format->pb);
        if (result == AVERROR_EOF || cut) { // the decoder may still hold some back
            av_packet_unref(packet.get());
            avcodec_send_packet(file.video.get(), nullptr);
            continue;
        }
        if (result < 0)
            return {"av_read_frame()", result};
        if (packet->stream_index == file.info.videoStream)
            result = avcodec_send_packet(file.video.get(), packet.get());
        else if (packet->stream_index == file.info.audioStream)
            decodeSound(sound);
        av_packet_unref(packet.get());
        if (result < 0)
            return {"avcodec_send_packet()", result};
    }
}

int PictureReader::nextPacket()
{
    if (ahead.empty())
        return file.readPacket(packet.get());
    av_packet_move_ref(packet.get(), ahead.front().get());
    ahead.pop_front();
    return 0;
}

// Reads the sound that belongs beside the picture. Most of it stands behind the picture in the file, and
// would never be read before a jump.
void PictureReader::readSoundBeside(const AVFrame &picture, std::vector<FramePtr> &sound, int pictures)
{
    const AVRational sound_base = file.audioStream->time_base;
    readSoundUntil(
        av_rescale_q(picture.best_effort_timestamp, file.videoStream->time_base, sound_base) +
            av_rescale_q(std::max(pictures * file.info.frameLength, LEAST_SOUND), AV_TIME_BASE_Q, sound_base),
        sound);
}

void PictureReader::readSoundAhead(std::vector<FramePtr> &sound)
{
    if (file.audio && soundEnd != AV_NOPTS_VALUE)
        readSoundUntil(soundEnd + av_rescale_q(SOUND_AFTER_END, AV_TIME_BASE_Q, file.audioStream->time_base),
                       sound);
}

void PictureReader::readSoundUntil(int64_t end, std::vector<FramePtr> &sound)
{
    while (soundEnd < end && ahead.size() < MOST_AHEAD) {
        PacketPtr next_one(av_packet_alloc());
        if (!next_one || file.readPacket(next_one.get()) < 0)
            return;
        if (next_one->stream_index == file.info.audioStream) {
            packet = std::move(next_one);
            decodeSound(sound);
            av_packet_unref(packet.get());
        } else if (next_one->stream_index == file.info.videoStream) {
            ahead.push_back(std::move(next_one));
        }
    }
}

// Sound that can't be decoded costs no picture.
void PictureReader::decodeSound(std::vector<FramePtr> &sound)
{
    if (avcodec_send_packet(file.audio.get(), packet.get()) < 0)
        return;
    for (FramePtr block(av_frame_alloc()); block; block.reset(av_frame_alloc())) {
        if (avcodec_receive_frame(file.audio.get(), block.get()) < 0)
            return;
        block->pts = block->best_effort_timestamp;
        soundEnd = block->pts + av_rescale_q(block->nb_samples, {1, std::max(block->sample_rate, 1)},
                                             file.audioStream->time_base);
        sound.push_back(std::move(block));
    }
}
