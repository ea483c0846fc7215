/*
 * Opens a media file with FFmpeg, picks its best picture stream and best sound stream, and works
 * out how long it is and how many pictures it holds. Opening runs from the container to the
 * decoders and then to the timing, and each step relies on what the earlier ones stored in `info`,
 * `format` and the stream pointers. Where the header says enough, the slow look at the first
 * pictures is skipped, and the count may then come from a second, short-lived opening of the same
 * file. Picture decoders pass from one file to the next through a shared store, which is touched
 * under `codec_mutex`.
 */
#include "media/src/playback/decode/media_file.h"

#include "media/src/library/media_names.h"
#include "media/src/base/layer_log.h"
#include "media/src/playback/decode/ffmpeg_versions.h"
#include "media/src/playback/decode/spare_decoders.h"

extern "C" {
#include <libavutil/opt.h>
#include <libavutil/pixdesc.h>
}

#include <QFile>
#include <QLoggingCategory>
#include <algorithm>
#include <climits>
#include <cstring>
#include <mutex>
#include <utility>

Q_LOGGING_CATEGORY(decoderLog, "ardova.media.decoder")

// Held while codecs are opened or freed, and guards the spare ones.
static std::mutex codec_mutex;
static SpareDecoders spare_decoders;

static constexpr AVRational MILLISECONDS{1, 1000};

// Joins the failed call and FFmpeg's message, such as "av_read_frame(): Input/output error". For a
// code it doesn't know av_strerror still writes a general text.
QString AvError::text() const
{
    char reason[100] = "";
    av_strerror(code, reason, sizeof reason);
    return QStringLiteral("%1: %2").arg(QLatin1String(context), QString::fromUtf8(reason));
}

// Damage has codes of FFmpeg's own, or tells of a bad value.
bool AvError::isOfDisk() const
{
    // FFmpeg's own codes are made of four characters and lie far lower: AVERROR_EOF is -541478725,
    // so it is not of the disk, while AVERROR(EIO) is -5 on Linux and is.
    constexpr int highest = 1000; // of the system's error numbers
    return code < 0 && code > -highest && code != AVERROR(EINVAL) && code != AVERROR(ENOMEM);
}

// The codecs are given up here in the body and not left to the members' own destructors, because
// those run after the lock has been released.
MediaFile::~MediaFile()
{
    const std::lock_guard lock(codec_mutex);
    audio.reset();
    // Only decoders for playing are handed on, the same wish for which openVideo() takes a spare
    // one.
    if (wish == PICTURES_AND_SOUND)
        spare_decoders.keep(std::move(video));
    video.reset();
}

// The order matters: the streams need the format, and the timing needs the streams. One stream
// that fails doesn't fail the file as long as the other leaves `info` open. If neither does, the
// error of the pictures goes before that of the sound.
AvError MediaFile::open(const QString &path)
{
    info.name = mediaRelativePath(path);
    description = QStringLiteral("'%1' ").arg(info.name);

    if (const AvError error = openFormat(path))
        return error;
    AvError error;
    if (wish != SOUND_ONLY)
        error = openVideo();
    if (const AvError no_sound = openAudio(); no_sound && !error)
        error = no_sound;
    if (!info.isOpen())
        return error ? error : AvError{"Couldn't find a video stream", AVERROR_STREAM_NOT_FOUND};

    // This does nothing without pictures, so the sound that readAudioTiming() reads its times from
    // is still there.
    dropUnsupportedAudio();
    if (videoStream)
        readVideoTiming(path);
    else
        readAudioTiming();
    if (wish != ANALYSIS && Logger::isEnabled(LEVEL_INFO))
        logPrintf(LEVEL_INFO, tag, "%s", qPrintable(description));
    return {};
}

// These formats hold photos, mostly one. Films have others, also when their pictures are stored as photos.
static bool has_photos(const AVFormatContext &format)
{
    const QByteArray name = format.iformat->name;
    return name == "image2" || name.endsWith("_pipe");
}

// Whether playing needs no more than the header. Else FFmpeg has to decode the first pictures. Of a photo
// that would be all there is, which the reader decodes anyhow.
static bool header_tells_all(const AVFormatContext &format)
{
    // One picture stream is required and one sound stream allowed. Streams of other kinds, such as
    // subtitles, don't count. A file with sound alone gives false at the end.
    int pictures = 0, sounds = 0;
    for (unsigned i = 0; i < format.nb_streams; i++) {
        const AVStream &stream = *format.streams[i];
        const AVCodecParameters &codec = *stream.codecpar;
        if (codec.codec_type == AVMEDIA_TYPE_VIDEO) {
            const AVCodecDescriptor *kind = avcodec_descriptor_get(codec.codec_id);
            // Codecs that may reorder pictures, such as H.264, need a look at the packets, and so
            // does a codec that FFmpeg has no descriptor for.
            const bool in_order = kind && !(kind->props & AV_CODEC_PROP_REORDER);
            // A missing start time will do when the number of frames is missing too: countFrames()
            // then falls to countFromPackets(), which takes the start from the first packet.
            const bool timed = stream.avg_frame_rate.num > 0 && stream.avg_frame_rate.den > 0 &&
                               (stream.start_time != AV_NOPTS_VALUE || stream.nb_frames == 0);
            const bool sized = (codec.width > 0 && codec.height > 0) || has_photos(format);
            if (++pictures > 1 || !in_order || !timed || !sized)
                return false;
        } else if (codec.codec_type == AVMEDIA_TYPE_AUDIO) {
            // The sound must be of a kind that is played beside pictures, with its rate and
            // channels known, since no packet will be read to find them out.
            if (++sounds > 1 || !MediaFile::audioCodecSupported(codec.codec_id, false) ||
                codec.sample_rate <= 0 || codec.ch_layout.nb_channels <= 0)
                return false;
        }
    }
    return pictures == 1;
}

// Sound ends with the block in which its range does. FFmpeg 7 would read WAVE files in blocks of up to a
// tenth of a second. Other formats have an option of that name too, with another meaning.
static void read_in_short_blocks(AVFormatContext &format)
{
    // For 16-bit stereo at 48000 Hz, with 4 bytes a sample, that makes 1024 samples or about 21 ms
    // a block.
    constexpr int64_t block_bytes = 4096;
    if (!strcmp(format.iformat->name, "wav"))
        av_opt_set_int(format.priv_data, "max_size", block_bytes, 0);
}

// By itself FFmpeg takes "render_%04d.png" for the names of a series, of which there is none.
static const AVInputFormat *format_of_single_file(const QByteArray &file)
{
    // For a name without a number pattern this stays null, and so it does when the file can't be
    // opened here. avformat_open_input() then finds the format by itself.
    AVIOContext *disk = nullptr;
    const AVInputFormat *format = nullptr;
    if (av_filename_number_test(file) && avio_open(&disk, file, AVIO_FLAG_READ) >= 0) {
        // The probe sees "render__04d.png" and so judges by the content and a harmless name. The
        // real name still goes to avformat_open_input(), together with the format found here.
        av_probe_input_buffer(disk, &format, QByteArray(file).replace('%', '_'), nullptr, 0, 0);
        avio_closep(&disk);
    }
    return format;
}

// Sets `format` once the container is open. A failure of the later stream search leaves it set,
// and it goes with the MediaFile.
AvError MediaFile::openFormat(const QString &path)
{
    const bool logged = Logger::isEnabled(LEVEL_INFO);
    if (logged)
        logPrintf(LEVEL_INFO, tag, "MediaDecoder::openStream(pathToFile=%s)", qPrintable(path));

    AVFormatContext *opened = avformat_alloc_context(); // a failure to open frees it
    if (logged)
        logPrintf(LEVEL_INFO, tag, "&formatContext=%p, filePath=%s", static_cast<void *>(opened),
                  qPrintable(path));
    const QByteArray file = path.toUtf8();
    int result = avformat_open_input(&opened, file, format_of_single_file(file), nullptr);
    // FFmpeg takes a film of JPEG pictures for a photo, and would read all of it for the first picture, at
    // each loop.
    if (result >= 0 && !strcmp(opened->iformat->name, "jpeg_pipe") && av_match_ext(file, "mjpeg,mjpg")) {
        // Closing also sets `opened` to null, so the second attempt allocates a context of its
        // own.
        avformat_close_input(&opened);
        result = avformat_open_input(&opened, file, av_find_input_format("mjpeg"), nullptr);
    }
    if (result < 0) {
        if (logged)
            logPrintf(LEVEL_INFO, tag, "avformat_open_input returned %i", result);
        return {"avformat_open_input()", result};
    }
    format.reset(opened);
    // Must come before avformat_find_stream_info(), which already reads packets.
    read_in_short_blocks(*opened);
    if (logged)
        logPrintf(LEVEL_INFO, tag, "&formatContext=%p", static_cast<void *>(opened));
    // Kept for countFromPackets(), which has to know whether the streams were completed from
    // packets or not. The other wishes always take the full search.
    headerSuffices = wish == PICTURES_AND_SOUND && header_tells_all(*opened);
    if (headerSuffices)
        return {};
    if (result = avformat_find_stream_info(opened, nullptr); result < 0) {
        if (logged)
            logPrintf(LEVEL_INFO, tag, "avformat_find_stream_info returned %i", result);
        return {"avformat_find_stream_info()", result};
    }
    return {};
}

// ---- Streams ---------------------------------------------------------------------------------------------

static void choose_threads(AVCodecContext &codec, const AVCodec &decoder)
{
    // Such decoders run threads of their own, and 0 lets them choose how many. The others get four
    // threads that share the slices of one picture. Threads by frame would hold pictures back,
    // about one for each further thread.
    const bool automatic = decoder.capabilities & AV_CODEC_CAP_OTHER_THREADS;
    codec.thread_count = automatic ? 0 : 4;
    codec.thread_type = FF_THREAD_SLICE;
    if (automatic)
        qDebug("Using 0 (auto) threads");
    else
        qDebug("Using %d threads", codec.thread_count);
}

// Leaves `videoStream` null unless a decoder is ready, and the rest of the class takes that
// pointer as the sign that there are pictures.
AvError MediaFile::openVideo()
{
    const AVCodec *decoder = nullptr;
    // As a decoder is asked for, a stream without one gives an error here, so `decoder` is set
    // whenever the index is not negative.
    const int index = av_find_best_stream(format.get(), AVMEDIA_TYPE_VIDEO, -1, -1, &decoder, 0);
    if (index < 0)
        return {"Couldn't find a video stream", index};

    AVStream *stream = format->streams[index];
    // A cover picture is no error: the file can still be opened for its sound, with `videoStream`
    // left null.
    if (stream->disposition & AV_DISPOSITION_ATTACHED_PIC) {
        info.attachedPicture = true;
        if (wish != ANALYSIS)
            logPrintf(LEVEL_WARNING, tag, "'%s' contains an attached picture that won't be displayed.",
                      qPrintable(info.name));
        return {};
    }

    // Covers taking a spare decoder as well as opening a new one. The mutex isn't recursive, so
    // openVideoDecoder() must not lock it again.
    const std::lock_guard lock(codec_mutex);
    if (wish == PICTURES_AND_SOUND)
        video = spare_decoders.take(*stream->codecpar);
    if (!video) {
        if (const AvError error = openVideoDecoder(*stream, *decoder))
            return error;
    }
    // A spare decoder still has the time base of the stream it served before.
    video->pkt_timebase = stream->time_base;

    videoStream = stream;
    info.videoStream = index;
    info.videoCodec = video->codec_id;
    info.pixelFormat = video->pix_fmt;
    info.size = {video->width, video->height};
    info.isTurned = !av_stream_side_data(*stream, AV_PKT_DATA_DISPLAYMATRIX).empty();
    return {};
}

// The caller holds `codec_mutex`. On failure `video` is empty again, so no half-opened decoder
// stays behind.
AvError MediaFile::openVideoDecoder(const AVStream &stream, const AVCodec &decoder)
{
    video.reset(avcodec_alloc_context3(&decoder));
    if (!video)
        return {"Couldn't open video codec", AVERROR(ENOMEM)};
    // Everything from here to avcodec_open2() has to be set before that call, which starts the
    // threads and reads the flags.
    avcodec_parameters_to_context(video.get(), stream.codecpar);
    video->pkt_timebase = stream.time_base;
    choose_threads(*video, decoder);
    // With low delay pictures come out in the order of decoding, which isn't always that of showing.
    if (stream.codecpar->video_delay == 0)
        video->flags |= AV_CODEC_FLAG_LOW_DELAY;
    // Damaged pictures are put out, too: otherwise a file's last pictures get lost after a seek.
    // PictureReader drops the ones that are really damaged.
    video->flags |= AV_CODEC_FLAG_OUTPUT_CORRUPT;
    // Allows shortcuts in decoding that don't follow the standard to the letter, for speed.
    video->flags2 |= AV_CODEC_FLAG2_FAST;
    video->err_recognition = 0;
    video->error_concealment = FF_EC_DEBLOCK;
    if (const int result = avcodec_open2(video.get(), &decoder, nullptr); result < 0) {
        video.reset();
        return {"Couldn't open video codec", result};
    }
    return {};
}

// Cameras and editing programs write a mono track for each side. Two in different languages are no such pair.
static int other_side(const AVFormatContext &format, const AVStream &side)
{
    // A track without a language counts as "und", so two tracks that don't name one do match.
    const auto language = [](const AVStream &stream) {
        const AVDictionaryEntry *tag = av_dict_get(stream.metadata, "language", nullptr, 0);
        return QByteArray(tag ? tag->value : "und");
    };
    const auto is_mono = [](const AVStream &stream) {
        return stream.codecpar->codec_type == AVMEDIA_TYPE_AUDIO &&
               stream.codecpar->ch_layout.nb_channels == 1;
    };
    // Gives the first other mono track in the same language, or -1. With a stereo `side` the loop
    // ends before it begins.
    for (int i = 0; is_mono(side) && i < int(format.nb_streams); i++) {
        const AVStream &other = *format.streams[i];
        if (i != side.index && is_mono(other) && language(other) == language(side))
            return i;
    }
    return -1;
}

// Works like openVideo(): `audioStream` and `info` are filled in after the decoder has opened, so
// a failure leaves the file without sound but otherwise intact.
AvError MediaFile::openAudio()
{
    const AVCodec *decoder = nullptr;
    const int index = av_find_best_stream(format.get(), AVMEDIA_TYPE_AUDIO, -1, -1, &decoder, 0);
    if (index < 0)
        return {"Couldn't find an audio stream", index};

    AVStream *stream = format->streams[index];
    const std::lock_guard lock(codec_mutex);
    audio.reset(avcodec_alloc_context3(decoder));
    if (!audio)
        return {"Couldn't open audio codec", AVERROR(ENOMEM)};
    // 0 lets FFmpeg choose the number of threads.
    audio->thread_count = 0;
    audio->thread_type = FF_THREAD_FRAME;
    avcodec_parameters_to_context(audio.get(), stream->codecpar);
    audio->pkt_timebase = stream->time_base;
    if (const int result = avcodec_open2(audio.get(), decoder, nullptr); result < 0) {
        audio.reset();
        return {"Couldn't open audio codec", result};
    }

    audioStream = stream;
    info.audioStream = index;
    info.otherSideStream = other_side(*format, *stream);
    info.audioCodec = audio->codec_id;
    info.sampleFormat = audio->sample_fmt;
    info.sampleRate = audio->sample_rate;
    info.channels = audio->ch_layout.nb_channels;
    description += QStringLiteral("%1(%2)%3x%4[%5] ")
                       .arg(decoder->name, av_get_sample_fmt_name(audio->sample_fmt))
                       .arg(info.sampleRate)
                       .arg(info.channels)
                       .arg(audio->frame_size);
    return {};
}

bool MediaFile::audioCodecSupported(AVCodecID codec, bool anyAllowed)
{
    // Plain samples of 8 or 16 bits, in either byte order, interleaved or planar.
    static constexpr AVCodecID SUPPORTED[] = {AV_CODEC_ID_PCM_S16LE, AV_CODEC_ID_PCM_S16BE,
                                              AV_CODEC_ID_PCM_U8, AV_CODEC_ID_PCM_S16LE_PLANAR,
                                              AV_CODEC_ID_PCM_S16BE_PLANAR};
    return anyAllowed || std::find(std::begin(SUPPORTED), std::end(SUPPORTED), codec) != std::end(SUPPORTED);
}

void MediaFile::dropUnsupportedAudio()
{
    // Sound alone may be of any kind, and analysis keeps its sound, too. Only for playing beside
    // pictures does the codec matter.
    if (wish == ANALYSIS || !videoStream || !audioStream || audioCodecSupported(info.audioCodec, false))
        return;
    const char *codec_name = avcodec_get_name(info.audioCodec);
    logPrintf(LEVEL_ERROR, tag, "Unsupported audio codec (%s) in '%s'", codec_name, qPrintable(info.name));
    qCDebug(decoderLog) << "Unsupported Audio Codec" << info.audioCodec << codec_name << info.name;

    // Freeing a decoder needs the lock. The pointer and the index are cleared with it, so
    // readPacket() may still return packets of this stream, but nothing here points to them as
    // sound.
    const std::lock_guard lock(codec_mutex);
    audio.reset();
    audioStream = nullptr;
    info.audioStream = -1;
}

// ---- Timing ----------------------------------------------------------------------------------------------

void MediaFile::readVideoTiming(const QString &path)
{
    const AVStream &stream = *videoStream;
    info.colourSpace = stream.codecpar->color_space;
    info.transfer = stream.codecpar->color_trc;
    // The average comes first, then FFmpeg's guess at the base rate, and 25 pictures a second if
    // neither is usable. The divisions that follow rely on both numbers being above zero.
    info.frameRate = stream.avg_frame_rate.den > 0 ? stream.avg_frame_rate : stream.r_frame_rate;
    if (info.frameRate.num <= 0 || info.frameRate.den <= 0)
        info.frameRate = {25, 1};
    // In microseconds, rounded: 25 pictures a second give 40000, and 30000/1001 gives 33367.
    info.frameLength = av_rescale(1'000'000, info.frameRate.den, info.frameRate.num);
    // An unknown duration is a negative number in FFmpeg. It is left out here, and countFrames()
    // derives the duration from the count instead.
    if (stream.duration > 0)
        info.duration = uint32_t(av_rescale_q(stream.duration, stream.time_base, MILLISECONDS));
    if (stream.start_time != AV_NOPTS_VALUE)
        info.startTime = av_rescale_q(stream.start_time, stream.time_base, AV_TIME_BASE_Q);
    info.timesMayJump = format->iformat->flags & AVFMT_TS_DISCONT;
    // The list goes first because countFrames() prefers its length to the number in the header.
    listPictures();
    countFrames(path);
    if (wish != ANALYSIS)
        describeVideo();
}

void MediaFile::listPictures()
{
    // The index is used when it has at least as many entries as the header claims pictures. A
    // shorter one would give too low a count.
    const int entries = avformat_index_get_entries_count(videoStream);
    if (videoStream->nb_frames <= 0 || entries < videoStream->nb_frames)
        return;
    for (int i = 0; i < entries; i++) {
        const AVIndexEntry *entry = avformat_index_get_entry(videoStream, i);
        if (!(entry->flags & AVINDEX_DISCARD_FRAME)) // cut away by an edit list
            pictureTimes.push_back(entry->timestamp);
    }
    // Times out of order make the list useless, and an empty one sends countFrames() back to the
    // number in the header.
    if (!std::is_sorted(pictureTimes.begin(), pictureTimes.end()))
        pictureTimes.clear();
}

// The time of the last packet that is still to be read, and how many there were.
struct Rest {
    int64_t packets = 0;
    // AV_NOPTS_VALUE is the lowest 64-bit number, so std::max replaces it with the first real
    // time.
    int64_t lastTime = AV_NOPTS_VALUE;
};

// Reads from the present position until the end, an error or `most_packets` packets of this
// stream. `frame_time` is in the stream's ticks.
static Rest read_to_end(AVFormatContext &format, const AVStream &stream, int64_t frame_time, int most_packets)
{
    Rest rest;
    const PacketPtr packet(av_packet_alloc());
    // The packet is released in the loop's last part, which runs after a `continue` as well. If it
    // couldn't be allocated, the result is an empty Rest.
    for (; packet && rest.packets < most_packets && av_read_frame(&format, packet.get()) >= 0;
         av_packet_unref(packet.get())) {
        if (packet->stream_index != stream.index)
            continue;
        rest.packets++;
        // The latest time counts, not that of the last packet, since packets come in decoding
        // order. Without a showing time it is estimated: with a delay of 2 pictures of 3600 ticks,
        // a decoding time of 7200 becomes 14400.
        if (packet->pts != AV_NOPTS_VALUE)
            rest.lastTime = std::max(rest.lastTime, packet->pts);
        else if (packet->dts != AV_NOPTS_VALUE)
            rest.lastTime = std::max(rest.lastTime, packet->dts + stream.codecpar->video_delay * frame_time);
    }
    return rest;
}

// How many pictures the last packets of a file tell of, or 0.
int64_t MediaFile::countFromPackets(const QString &path)
{
    // A second context does the reading, so the position of `format` stays at the start for
    // playing.
    AVFormatContext *opened = nullptr;
    if (avformat_open_input(&opened, path.toUtf8().constData(), format->iformat, nullptr) < 0)
        return 0;
    const FormatPtr counted(opened);
    // Repeats what openFormat() did, as some formats show their streams only after packets were
    // read. The index from there must exist here, too, which the next check makes sure of.
    if (!headerSuffices && avformat_find_stream_info(opened, nullptr) < 0)
        return 0;
    if (info.videoStream >= int(counted->nb_streams))
        return 0;

    const AVStream &stream = *counted->streams[info.videoStream];
    // In ticks of the stream: at 25 pictures a second and a time base of 1/90000 it is 3600.
    const int64_t frame_time = av_rescale_q(1, av_inv_q(info.frameRate), stream.time_base);
    int64_t start = stream.start_time;
    if (start == AV_NOPTS_VALUE && headerSuffices) {
        // Reads a single picture packet for its time. That moves the position, which is why
        // `headerSuffices` also asks for the way back to byte 0 below.
        start = read_to_end(*opened, stream, frame_time, 1).lastTime;
        if (start != AV_NOPTS_VALUE)
            info.startTime = av_rescale_q(start, stream.time_base, AV_TIME_BASE_Q);
    }
    const bool timed = start != AV_NOPTS_VALUE;
    // Far behind the end of an ordinary file, so that the backward seek lands on the last place it
    // can start from and few packets remain to be read. Without a start time the sum isn't used.
    const int64_t a_month_on = start + av_rescale_q(30 * 24 * 3600, {1, 1}, stream.time_base);
    const bool at_end = timed && av_seek_frame(opened, stream.index, a_month_on, AVSEEK_FLAG_BACKWARD) >= 0;
    if (!at_end && (timed || headerSuffices)) // a seek that failed may have moved the file's position
        av_seek_frame(opened, -1, 0, AVSEEK_FLAG_BYTE);

    const Rest rest = read_to_end(*opened, stream, frame_time, INT_MAX);
    // Reading began at the start of the file here, so the packets themselves are the count.
    if (!at_end)
        return rest.packets;
    // With a start of 0, a last time of 356400 and 3600 ticks a picture, the distance is 99
    // pictures and the count 100. If no time was found, std::max leaves a distance of 0 and so one
    // picture.
    return av_rescale_q(std::max(start, rest.lastTime) - start, stream.time_base, av_inv_q(info.frameRate)) +
           1;
}

// True for a file with a single picture. A second picture of the same kind behind the first makes a film, but
// not with JPEG: phones put a smaller copy there.
static bool is_photo(const AVFormatContext &format, const QString &path)
{
    const QByteArray name = format.iformat->name;
    QFile file(path);
    // The search below is for the other formats that read pictures one after another. For the
    // rest, or if the file can't be read, the format's name decides.
    if (!name.endsWith("_pipe") || name == "jpeg_pipe" || !file.open(QIODevice::ReadOnly))
        return has_photos(format);
    // The first four bytes serve as the mark of this kind of picture, and reading goes on behind
    // them, so the first picture doesn't find itself.
    const QByteArray start = file.read(4);
    QByteArray part;
    // The last three bytes of a block are put before the next, so a mark that lies across the
    // border is found. At the end no more than those three remain, which stops the loop.
    while ((part = part.right(3) + file.read(1 << 16)).size() > 3)
        if (memmem(part.constData(), size_t(part.size()), start.constData(), size_t(start.size())))
            return false;
    return true;
}

void MediaFile::countFrames(const QString &path)
{
    const AVRational frame_time = av_inv_q(info.frameRate);
    // A photo is one picture whatever the header says. Else the listed pictures count, and then
    // the header's number, which is 0 when unknown.
    int64_t count = is_photo(*format, path) ? 1
                    : pictureTimes.empty()  ? videoStream->nb_frames
                                            : int64_t(pictureTimes.size());
    if (count <= 0) {
        const char *source = "measured";
        // Tried in order of trust: the packets, the stream's duration, the format's duration, and
        // at last a single picture.
        count = countFromPackets(path);
        if (count < 1 && videoStream->duration > 0) {
            source = "stream";
            count = av_rescale_q(videoStream->duration, videoStream->time_base, frame_time);
        }
        if (count < 1) {
            source = "format";
            count = format->duration > 0 ? av_rescale_q(format->duration, AV_TIME_BASE_Q, frame_time) : 1;
        }
        if (wish != ANALYSIS && Logger::isEnabled(LEVEL_DEBUG))
            logPrintf(LEVEL_DEBUG, tag,
                      "Format claims 0 frames; Framecount re-calulated from %s duration as %i", source,
                      int(count));
    }
    // There is always at least one picture, and the number fits a signed 32-bit integer as well.
    info.frameCount = uint32_t(std::clamp<int64_t>(count, 1, INT32_MAX));
    // 50 pictures at 25 a second give 2000 ms.
    if (info.duration == 0)
        info.duration = uint32_t(av_rescale_q(info.frameCount, frame_time, MILLISECONDS));
}

// Adds to the line that openAudio() may have begun, and open() logs it when the timing is done.
// The details below go straight to the log.
void MediaFile::describeVideo()
{
    const AVStream &stream = *videoStream;
    const double time_base = av_q2d(stream.time_base);
    description += QStringLiteral("%1 %2x%3 %4,%5,%6s")
                       .arg(avcodec_get_name(info.videoCodec))
                       .arg(info.size.width())
                       .arg(info.size.height())
                       .arg(av_q2d(info.frameRate), 0, 'f', 2)
                       .arg(info.frameCount)
                       .arg(info.duration / 1000.0, 0, 'f', 2);
    if (!Logger::isEnabled(LEVEL_DEBUG))
        return;
    // Null for a format that FFmpeg has no name for, which "%s" can't take.
    const char *format_name = av_get_pix_fmt_name(info.pixelFormat);
    logPrintf(LEVEL_DEBUG, tag,
              "pix_fmt=%d(%s) time_base=%d/%d (%f) ticks/frame=%d frame length=%dus start=%dus",
              info.pixelFormat, format_name ? format_name : "?", stream.time_base.num, stream.time_base.den,
              time_base, av_ticks_per_frame(*video), int(info.frameLength), int(info.startTime));
    logPrintf(LEVEL_DEBUG, tag,
              "stream timebase = %d/%d = %f, first DTS=%dus, index entries=%d ts duration=%fs",
              stream.time_base.num, stream.time_base.den, time_base, 0, int(pictureTimes.size()),
              double(format->duration) / AV_TIME_BASE);
}

// Media without pictures runs on a clock of its own.
void MediaFile::readAudioTiming()
{
    // The frames are made up: 25 a second of 40 ms each. The stream's duration goes before the
    // container's, and without either both duration and count stay 0.
    const AVStream &stream = *audioStream;
    info.frameRate = {25, 1};
    info.frameLength = 40'000;
    if (stream.duration > 0)
        info.duration = uint32_t(av_rescale_q(stream.duration, stream.time_base, MILLISECONDS));
    else if (format->duration > 0)
        info.duration = uint32_t(av_rescale_q(format->duration, AV_TIME_BASE_Q, MILLISECONDS));
    // Rounded up, so that the last part of a frame counts: 1000 ms give 25 frames, 1001 ms give
    // 26.
    info.frameCount = (info.duration + 39) / 40;
    if (wish == ANALYSIS)
        return;
    description += QStringLiteral("%1s").arg(info.duration / 1000.0, 0, 'f', 2);
    TRACE_LAYER(LEVEL_DEBUG, tag, "Audio: stream timebase = %d/%d = %f frame=%lld ticks",
                stream.time_base.num, stream.time_base.den, av_q2d(stream.time_base),
                (long long)av_rescale_q(1, {1, 25}, stream.time_base));
}

// ---- Reading ---------------------------------------------------------------------------------------------

// Reads the next packet, and tells when the disk has failed. FFmpeg takes that for the end of the file, or
// for damage: the media would be that short, or closed, for good.
int MediaFile::readPacket(AVPacket *read)
{
    // Some formats open their files themselves and have no context here. Their result is passed on
    // as it is.
    AVIOContext *disk = format->pb;
    // Clears what an earlier read left behind, so that a disk that is back isn't reported as
    // failed again.
    if (disk && !disk->eof_reached) // at the end of the file, the error is still that of the last packet
        disk->error = 0;
    const int result = av_read_frame(format.get(), read);
    const bool whole = result >= 0 && !(read->flags & AV_PKT_FLAG_CORRUPT);
    if (whole || !disk || disk->error >= 0)
        return result;
    // With a negative result callers don't release the packet, so a damaged one has to be let go
    // here. The error returned is one that AvError::isOfDisk() can judge.
    av_packet_unref(read);
    return disk->error;
}

// ---- Sound alone -----------------------------------------------------------------------------------------

AvError MediaFile::readSound(FramePtr &block)
{
    // Gives the next block of decoded sound. The end of the sound comes as an error as well, with
    // AVERROR_EOF from the decoder.
    block.reset(av_frame_alloc());
    if (!block || !packet)
        return {"av_frame_alloc() out of memory", AVERROR(ENOMEM)};
    for (;;) {
        // The decoder is asked before it is fed, because one packet may hold several blocks.
        // EAGAIN means that it needs another packet.
        int result = avcodec_receive_frame(audio.get(), block.get());
        if (result == 0) {
            block->pts = block->best_effort_timestamp;
            return {};
        }
        if (result != AVERROR(EAGAIN))
            return {"avcodec_receive_frame()", result};

        result = readPacket(packet.get());
        if (result == AVERROR_EOF) { // the decoder may still hold some back
            // An empty packet makes the decoder give out the rest. After that it answers with
            // AVERROR_EOF and no longer EAGAIN, so the loop ends.
            avcodec_send_packet(audio.get(), nullptr);
            continue;
        }
        if (result < 0)
            return {"av_read_frame()", result};
        // The decoder leaves out what an encoder has put before and behind the sound.
        if (packet->side_data_elems > 0 && packet->side_data[0].type == AV_PKT_DATA_SKIP_SAMPLES &&
            Logger::isEnabled(LEVEL_DEBUG))
            logPrintf(LEVEL_DEBUG, tag, "AV_PKT_DATA_SKIP_SAMPLES");
        if (packet->stream_index == info.audioStream)
            result = avcodec_send_packet(audio.get(), packet.get());
        // Released before the result is looked at, so that an error doesn't leave its data behind.
        // Packets of other streams pass through here unused.
        av_packet_unref(packet.get());
        if (result < 0)
            return {"avcodec_send_packet()", result};
    }
}

AvError MediaFile::seekSound(int64_t microseconds)
{
    // In the stream's ticks: 1500000 microseconds at a time base of 1/48000 are 72000.
    const int64_t time = av_rescale_q(microseconds, AV_TIME_BASE_Q, audioStream->time_base);
    const int result =
        av_seek_frame(format.get(), info.audioStream, time, AVSEEK_FLAG_BACKWARD | AVSEEK_FLAG_ANY);
    // Drops blocks from before the jump, also when the seek failed. It also lets a decoder that
    // had reached its end in readSound() take packets again.
    avcodec_flush_buffers(audio.get());
    return result < 0 ? AvError{"av_seek_frame()", result} : AvError{};
}
