/*
 * Reads a media file with MediaDecoder and decides from what it finds whether its pictures or its
 * sound must be converted. Both analyse and analyseDestination go through read, which fills info,
 * allKeyFrames and interlaced afresh; the questions about conversion are worked out from these at
 * each call. Such questions need analyse first, as the quick look of analyseDestination doesn't
 * check key frames or interlacing. steadyRate and isUneven come from analyse alone and outlast a
 * later analyseDestination, while info then describes the file in the library.
 */
#include "media/src/convert/media_analysis.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/text/text.h"
#include "media/src/convert/conversion_error.h"
#include "media/src/convert/picture_rate.h"
#include "media/src/library/media_names.h"
#include "media/src/playback/decode/media_decoder.h"
#include "media/src/render/gl/gl_version.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/pixdesc.h>
}

#include <algorithm>

namespace
{

// A film in a format that isn't listed here is converted, see pixelFormatAccepted.
constexpr AVPixelFormat PLAYED_FORMATS[] = {
    AV_PIX_FMT_YUV444P,  AV_PIX_FMT_YUVJ444P, AV_PIX_FMT_YUVJ422P, AV_PIX_FMT_YUV420P,
    AV_PIX_FMT_YUVJ420P, AV_PIX_FMT_YUV411P,  AV_PIX_FMT_RGB24,    AV_PIX_FMT_BGR24,
    AV_PIX_FMT_BGRA,     AV_PIX_FMT_ABGR,     AV_PIX_FMT_RGBA,     AV_PIX_FMT_PAL8,
};

constexpr int SAMPLE_RATE = 44100;
constexpr int MOST_CHANNELS = 2;

// With sound, the layers play best at 25 frames a second.
constexpr AVRational PLAYED_RATE{25, 1};
// Between this rate and the lowest one a film with sound keeps its own rate, unless its sound has
// to be converted along with its pictures.
constexpr double HIGHEST_RATE_WITH_SOUND = 40;
constexpr double LOWEST_RATE_WITH_SOUND = 25;
constexpr double HIGHEST_RATE = 100; // the library takes no film with a higher rate

bool is_text(const QString &path)
{
    return QFileInfo(path).suffix().compare("txt", Qt::CaseInsensitive) == 0;
}

// False for codecs that FFmpeg refuses to copy into a Matroska file, or copies so that nobody can read them.
bool fits_matroska(AVCodecID codec)
{
    // avformat_query_codec returns a negative number when it can't tell, so only 1 counts as
    // fitting.
    return codec != AV_CODEC_ID_RAWVIDEO && codec != AV_CODEC_ID_QTRLE && codec != AV_CODEC_ID_SMC &&
           avformat_query_codec(av_guess_format("matroska", nullptr, nullptr), codec,
                                FF_COMPLIANCE_UNOFFICIAL) == 1;
}

} // namespace

// This reads nothing yet: info stays at its defaults until analyse is called.
MediaAnalysis::MediaAnalysis(const ConversionInfo &request)
    : request(request), source(request.file.absoluteFilePath()), destination(request.destinationPath())
{
}

// This reads the file at once, so the constructor itself can throw NotMediaFileFormat. Source and
// destination are the same file here.
MediaAnalysis::MediaAnalysis(uint32_t library, uint32_t element, const QString &path)
    : request(QFileInfo(path)), source(path), destination(path)
{
    request.library = int32_t(library);
    request.element = int32_t(element);
    analyseDestination();
}

void MediaAnalysis::analyse()
{
    if (!read(source, false))
        throw NotMediaFileFormat{request.file.absoluteFilePath()};
    hasCover = info.attachedPicture;
    // This needs the info that read has just filled, and reads the times of the pictures from the
    // source once more.
    findSteadyRate();
}

// The layers play films without sound by counting their pictures.
void MediaAnalysis::findSteadyRate()
{
    // In seconds. A film that is less uneven is better copied than encoded anew. So is any film with an alpha
    // channel, which would be lost.
    constexpr double mostUneven = 0.25;
    steadyRate = info.frameRate;
    isUneven = false;
    // Films with sound, stills and films whose times may jump keep the rate that the file names,
    // and never count as uneven.
    if (!hasVideo() || hasAudio() || isStill() || info.timesMayJump)
        return;
    const std::vector<double> times = pictureTimes(source, info.videoStream);
    steadyRate = steadyRateOf(times, info.frameRate);
    // A film whose counted times stray by 0.3 seconds is over the limit of 0.25 and gets
    // converted; with 0.2 seconds it is left as it is.
    isUneven = !hasAlpha() && countingError(times, info.frameRate) > mostUneven;
}

void MediaAnalysis::analyseDestination()
{
    if (!read(destination, true))
        throw NotMediaFileFormat{destination};
    hasCover |= info.attachedPicture; // the source may have had a cover: converted sound has lost it
}

// Reads what the file holds. A quick look decodes nothing, and takes each picture for a key frame.
bool MediaAnalysis::read(const QString &path, bool quick)
{
    // Everything is reset first, so that a file that can't be opened doesn't keep the values of
    // the one read before.
    info = {};
    allKeyFrames = true;
    interlaced = false;
    if (is_text(path)) {
        // Text has no size or length of its own. One frame of 1x1 gives the index line valid
        // numbers, and sound without pictures gets the same below.
        info.size = {1, 1};
        info.frameCount = 1;
        return true;
    }
    MediaDecoder decoder(LayerContext::none());
    if (!decoder.open(path, true))
        return false;
    info = decoder.info();
    if (!hasVideo()) {
        info.size = {1, 1};
        info.frameCount = 1;
    } else if (!quick) {
        allKeyFrames = decoder.allKeyFrames();
        interlaced = decoder.isInterlaced();
    }
    return true;
}

bool MediaAnalysis::isTextFile() const
{
    // Either path is enough, so the answer is the same before and after the file has reached the
    // library.
    return is_text(request.file.filePath()) || is_text(destination);
}

bool MediaAnalysis::hasAlpha() const
{
    const AVPixFmtDescriptor *format = av_pix_fmt_desc_get(info.pixelFormat);
    // The descriptor is null for an unknown pixel format, which then counts as having no alpha.
    return format && format->flags & AV_PIX_FMT_FLAG_ALPHA;
}

float MediaAnalysis::frameRate() const
{
    // An unknown frame count of 0 gives a rate of 0 as well, like a single picture.
    return hasVideo() && info.frameCount > 1 ? float(av_q2d(info.frameRate)) : 0;
}

// The film's length. When its pictures last unequally long, their rate is a guess, so the duration counts,
// too.
double MediaAnalysis::pictureSeconds() const
{
    // The shorter of both lengths wins: 250 pictures at 25 a second make 10 seconds, but with a
    // duration of 8000 milliseconds the result is 8. A duration of 0 is unknown and leaves the
    // counted length.
    const double counted = info.frameCount / av_q2d(info.frameRate);
    return info.duration > 0 ? qMin(counted, double(info.duration) / 1000) : counted;
}

QString MediaAnalysis::thumbnailPath() const
{
    // Only files with a picture of their own get a thumbnail named by their numbers. All texts
    // share one file, and so does all sound without a cover.
    const QString name = hasPictureThumbnail()
                             ? thumbnailFileName(uint32_t(request.library), uint32_t(request.element))
                             : QString(isTextFile() ? TEXT_THUMBNAIL : AUDIO_THUMBNAIL);
    return QFileInfo(fs_join3(request.dataDir, THUMBNAIL_FOLDER, name)).absoluteFilePath();
}

// ---- What has to be converted ----------------------------------------------------------------------------

bool MediaAnalysis::pixelFormatAccepted() const
{
    // A high range rules the film out even when its pixel format is in the list.
    return !hasHighRange() && std::find(std::begin(PLAYED_FORMATS), std::end(PLAYED_FORMATS),
                                        info.pixelFormat) != std::end(PLAYED_FORMATS);
}

bool MediaAnalysis::hasHighRange() const
{
    // These are the transfer curves of HDR10 and HLG.
    return info.transfer == AVCOL_TRC_SMPTE2084 || info.transfer == AVCOL_TRC_ARIB_STD_B67;
}

bool MediaAnalysis::isTooLarge() const
{
    // The longer side decides, and a side of exactly largestTexture still fits.
    return qMax(info.size.width(), info.size.height()) > largestTexture;
}

bool MediaAnalysis::codecToChange() const
{
    return info.videoCodec == AV_CODEC_ID_JPEG2000 || info.videoCodec == AV_CODEC_ID_CINEPAK ||
           (audioNeedsConversion() && // new sound needs a new file, where copied pictures aren't turned
            (info.isTurned || !fits_matroska(info.videoCodec)));
}

// reducesFrameRate and raisesFrameRate go by the rate that the file names: a film whose pictures can't be
// counted has such a rate, too.
bool MediaAnalysis::reducesFrameRate() const
{
    // With sound, 50 pictures a second are over the limit of 40 and get reduced; without sound
    // they are under 100 and stay.
    return hasVideo() && !isStill() && av_q2d(info.frameRate) > highestRate();
}

double MediaAnalysis::highestRate() const
{
    return hasAudio() ? HIGHEST_RATE_WITH_SOUND : HIGHEST_RATE;
}

bool MediaAnalysis::raisesFrameRate() const
{
    // This is no reason for a conversion by itself: videoNeedsConversion doesn't ask it. It only
    // sets the rate of a film that is converted anyway.
    return hasAudio() && hasVideo() && av_q2d(info.frameRate) < LOWEST_RATE_WITH_SOUND;
}

bool MediaAnalysis::videoNeedsConversion() const
{
    // Each condition here has its own text in conversionReasons, so a new one must be added there,
    // too.
    return hasVideo() && (!allKeyFrames || interlaced || codecToChange() || !pixelFormatAccepted() ||
                          info.frameCount == 0 || reducesFrameRate() || isTooLarge() || isUneven);
}

bool MediaAnalysis::audioNeedsConversion() const
{
    return hasAudio() &&
           (!MediaDecoder::audioCodecSupported(info.audioCodec, !hasVideo()) ||
            info.channels > MOST_CHANNELS || info.sampleRate != SAMPLE_RATE || info.otherSideStream >= 0);
}

QString MediaAnalysis::conversionReasons() const
{
    // The tests for hasVideo matter: a file with sound alone has no accepted pixel format, and
    // would otherwise name that as a reason.
    const std::pair<bool, const char *> all[] = {
        {hasVideo() && !allKeyFrames, "removing non I-frames"},
        {hasVideo() && interlaced, "de-interlacing"},
        {hasVideo() && codecToChange(), "changing codec"},
        {hasVideo() && !pixelFormatAccepted(), "changing pixel format"},
        {hasVideo() && info.frameCount == 0, "no frame count"},
        {reducesFrameRate(), "reducing frame rate"},
        {hasVideo() && isTooLarge(), "making it smaller"},
        {isUneven, "spacing its pictures evenly"},
        {audioNeedsConversion(), "changing audio format"},
    };
    QStringList reasons;
    for (const auto &[holds, text] : all)
        if (holds)
            reasons += text;
    if (reasons.isEmpty())
        return {};
    // The capital is set before the last reason is taken off, so that a single reason gets it,
    // too. Three reasons read "Removing non I-frames, de-interlacing and changing audio format".
    reasons.first()[0] = reasons.first()[0].toUpper();
    const QString last = reasons.takeLast();
    return reasons.isEmpty() ? last : reasons.join(", ") + " and " + last;
}

AVRational MediaAnalysis::convertedFrameRate() const
{
    if (!videoNeedsConversion())
        return info.frameRate;
    if (audioNeedsConversion() || raisesFrameRate())
        return PLAYED_RATE;
    AVRational rate = steadyRate;
    // Halving keeps evenly spaced pictures even. A silent film at 240 goes to 120 and then to 60;
    // a film with sound at 50 goes to 25.
    for (bool isHigh = av_q2d(rate) > highestRate(); isHigh; isHigh = av_q2d(rate) > HIGHEST_RATE)
        rate = av_mul_q(rate, {1, 2});
    return rate;
}

uint32_t MediaAnalysis::convertedFrames() const
{
    const AVRational rate = convertedFrameRate();
    // The length stays the same while the count follows the rate: 240 pictures at 24 a second last
    // 10 seconds, and become 250 at 25.
    return hasVideo() ? uint32_t(av_rescale_q(info.frameCount, av_inv_q(info.frameRate), av_inv_q(rate))) : 0;
}

// ---- Texts -----------------------------------------------------------------------------------------------

void MediaAnalysis::logSummary(Logger &log) const
{
    const auto codec_name = [](AVCodecID codec) {
        const AVCodecDescriptor *descriptor = avcodec_descriptor_get(codec);
        return QString(descriptor ? descriptor->name : "");
    };
    // For the video codec, "!ok" may be due to the sound: codecToChange also asks whether new
    // sound forces a new file.
    const auto ok = [](bool accepted) { return QString(accepted ? "ok" : "!ok"); };
    QString text = QStringLiteral("Duration=%1 ").arg(double(info.duration) / 1000);
    if (hasVideo())
        text += QStringLiteral("frames=%1 fps=%2 (%3/%4) format=%5(%6) codec=%7(%8) stream=%9 ")
                    .arg(info.frameCount)
                    .arg(av_q2d(info.frameRate))
                    .arg(info.frameRate.num)
                    .arg(info.frameRate.den)
                    .arg(av_get_pix_fmt_name(info.pixelFormat), ok(pixelFormatAccepted()),
                         codec_name(info.videoCodec), ok(!codecToChange()))
                    .arg(info.videoStream) +
                QStringLiteral("all I-frames=%1 interlaced=%2. ")
                    .arg(text_yes_no(allKeyFrames), text_yes_no(interlaced));
    if (hasAudio())
        text += QStringLiteral("Audio: stream=%1 codec=%2(%3) %4x%5.")
                    .arg(info.audioStream)
                    .arg(codec_name(info.audioCodec),
                         ok(MediaDecoder::audioCodecSupported(info.audioCodec, !hasVideo())))
                    .arg(info.sampleRate)
                    .arg(info.channels);
    else
        text += "No audio.";
    log.printf(LEVEL_INFO, "%s", text.toUtf8().constData());
}

QString MediaAnalysis::indexLine() const
{
    const QString file = QFileInfo(destination).fileName();
    // The order of the fields is the format of the index, and they are joined without quotes;
    // makeIndexLine has the result checked by isReadableLine. The rate is rounded to a whole
    // number, so 29.97 is written as 30.
    const QStringList fields = {QString::number(request.library),
                                QString::number(request.element),
                                QFileInfo(thumbnailPath()).fileName(),
                                shownNameOfFile(file),
                                QString::number(info.size.width()),
                                QString::number(info.size.height()),
                                QString::number(info.frameCount),
                                QString::number(double(frameRate()), 'f', 0),
                                file};
    return fields.join(',') + '\n';
}
