#include "media/src/convert/ffmpeg_commands.h"

#include "engine/services/ffmpeg.h"
#include "media/src/convert/media_analysis.h"
#include "media/src/render/gl/gl_version.h"

#include <algorithm>

namespace
{

// The options that both passes over the pictures share.
QStringList vp9_pass(const char *number, const QString &pass_log)
{
    return {"-c:v", "libvpx-vp9", "-pass",   number, "-passlogfile",  pass_log, "-b:v", "0",
            "-crf", "30",         "-row-mt", "1",    "-tile-columns", "4"};
}

// The filter from HDR to a screen's range. White stands at 203 cd/m². Brighter parts, up to 1000 cd/m², are
// pressed into the uppermost part of the range. A film may name no colours, or colours that zscale refuses,
// so setparams names the usual ones. As zscale also refuses odd sizes, crop makes them even.
QString to_screen_range(const MediaAnalysis &media)
{
    const bool isPlain = media.info.colourSpace == AVCOL_SPC_BT709;
    return QStringLiteral("crop=trunc(iw/2)*2:trunc(ih/2)*2,setparams=color_primaries=%1,"
                          "zscale=t=linear:npl=203,format=gbrpf32le,"
                          "zscale=p=bt709,tonemap=mobius:param=0.6:peak=5:desat=0,"
                          "zscale=t=bt709:m=bt709:r=tv")
        .arg(isPlain ? "bt709" : "bt2020:colorspace=bt2020nc");
}

QStringList size_filter(const MediaAnalysis &media)
{
    if (!media.isTooLarge())
        return {};
    return {QStringLiteral("scale=%1:%1:force_original_aspect_ratio=decrease").arg(largestTexture)};
}

// Brings pictures into what a screen and its graphics card can show.
QStringList fitting_filters(const MediaAnalysis &media)
{
    QStringList filters = size_filter(media);
    if (media.hasHighRange())
        filters += to_screen_range(media);
    return filters;
}

QStringList filter_arguments(const QStringList &filters)
{
    return filters.isEmpty() ? QStringList() : QStringList{"-vf", filters.join(',')};
}

constexpr int LONGEST_THUMBNAIL = 8; // the longest side of a thumbnail, as a multiple of the shorter one

QStringList map_stream(int index)
{
    return index < 0 ? QStringList() : QStringList{"-map", QStringLiteral("0:%1").arg(index)};
}

QStringList picture_arguments(const MediaAnalysis &media, const QString &pass_log)
{
    if (!media.videoNeedsConversion())
        return {"-c:v", "copy"};
    const AVRational rate = media.convertedFrameRate();
    QStringList filters;
    if (media.isInterlaced())
        filters += "yadif";
    filters += fitting_filters(media);
    if (media.raisesFrameRate())
        filters += QStringLiteral("fps=fps=%1").arg(rate.num);
    QStringList arguments = vp9_pass("2", pass_log);
    arguments += {"-qmin",     "15",       "-qmax",  "30", "-frame-parallel", "1",
                  "-deadline", "realtime", "-speed", "8",  "-pix_fmt",        "yuv420p",
                  "-g",        "1",        "-bf",    "0"};
    // The rate has to be constant: without sound the layers count pictures.
    arguments += {"-r", QStringLiteral("%1/%2").arg(rate.num).arg(rate.den), "-fps_mode", "cfr"};
    // By itself ffmpeg drops a picture only when it is two late, and so all stay behind their sound. (The
    // filter fps would end an uneven film with its last change.)
    if (media.hasAudio())
        arguments += {"-frame_drop_threshold", "0.5"};
    if (media.info.colourSpace == AVCOL_SPC_BT709 || media.hasHighRange())
        arguments += {"-colorspace", "bt709"};
    return arguments + filter_arguments(filters);
}

// The options for the sound. Where left and right have a track each, the longer one decides how long the
// sound is.
QStringList sound_arguments(const MediaInfo &info)
{
    const QString resample = "aresample=44100";
    const QStringList format = {"-c:a", "pcm_s16le", "-ac", "2"};
    if (info.otherSideStream < 0)
        return map_stream(info.audioStream) + format + QStringList{"-af", resample};
    const auto [left, right] = std::minmax(info.audioStream, info.otherSideStream);
    return QStringList{"-filter_complex",
                       QStringLiteral("[0:%1]pan=stereo|c0=c0[left];[0:%2]pan=stereo|c1=c0[right];"
                                      "[left][right]amix=normalize=0,%3[sound]")
                           .arg(QString::number(left), QString::number(right), resample),
                       "-map", "[sound]"} +
           format;
}

} // namespace

QStringList ffmpegCommand(const QString &input, const QStringList &inputOptions)
{
    return QStringList{ffmpeg_path()} + ffmpeg_default_args() + inputOptions + QStringList{"-i", input};
}

QStringList firstPassCommand(const MediaAnalysis &media, const QString &passLog)
{
    return ffmpegCommand(media.source) + map_stream(media.info.videoStream) + vp9_pass("1", passLog) +
           // The first pass, too, gets pictures of the reduced size, as the encoder has a size limit.
           filter_arguments(size_filter(media)) + QStringList{"-an", "-f", "matroska", "/dev/null"};
}

QStringList secondPassCommand(const MediaAnalysis &media, const QString &passLog, const QString &output)
{
    QStringList command = ffmpegCommand(media.source);
    command += map_stream(media.info.videoStream) + picture_arguments(media, passLog);
    if (media.audioNeedsConversion())
        command += sound_arguments(media.info);
    else
        command += map_stream(media.info.audioStream) + QStringList{"-c:a", "copy"};
    return command += output;
}

QStringList attachCommand(const MediaAnalysis &media, const QString &input, const QString &details,
                          const QString &output)
{
    QStringList command = ffmpegCommand(input) + QStringList{"-vcodec", "copy", "-acodec", "copy"};
    if (media.hasVideo())
        command +=
            {"-attach", details, media.hasAudio() ? "-metadata:s:2" : "-metadata:s:1", "mimetype=text/plain"};
    return command += output;
}

QStringList loudnessCommand(const MediaAnalysis &media, int stream)
{
    return ffmpegCommand(media.source) + map_stream(stream) +
           QStringList{"-af", "volumedetect", "-f", "null", "/dev/null"};
}

QStringList stillCommand(const MediaAnalysis &media, const QString &output)
{
    return ffmpegCommand(media.source) + map_stream(media.info.videoStream) +
           filter_arguments(fitting_filters(media)) +
           QStringList{
               "-frames:v", "1",      "-c:v",    "png", "-pix_fmt", media.hasAlpha() ? "rgba" : "rgb24",
               "-f",        "image2", "-update", "1",   output};
}

QStringList thumbnailCommand(const MediaAnalysis &media, const QString &output, bool firstPicture)
{
    QStringList start;
    if (media.info.frameCount > 1 && !firstPicture) { // the first picture is black in many films
        float seconds = float(media.info.duration) / 1000;
        if (seconds == 0 && media.frameRate() > 0)
            seconds = float(media.info.frameCount) / media.frameRate();
        // -ss stands before the input, which jumps there. Decoding all that comes before takes so long in a
        // long film that ffmpeg seems to hang.
        start << "-ss" << QString::number(double(seconds * 10 / 100), 'f', 3);
    }
    int leastWidth = 2 * media.request.thumbnailWidth;
    QString crop;
    // Films for LED strips can be a hundred times as wide as high. Their thumbnail shows the middle.
    const int width = media.info.size.width(), height = media.info.size.height();
    if (qMax(width, height) > LONGEST_THUMBNAIL * qMin(width, height)) {
        crop = QStringLiteral("crop=w='min(iw\\,%1*ih)':h='min(ih\\,%1*iw)':exact=1,").arg(LONGEST_THUMBNAIL);
        leastWidth *= width > height ? LONGEST_THUMBNAIL : 1;
    }
    const QString filter = crop + QStringLiteral("scale=w='max(%1\\,iw/4)':h=%2:out_color_matrix=bt601")
                                      .arg(QString::number(leastWidth),
                                           media.info.frameCount > 1 ? "ow/a/clip(sar\\,0.25\\,4)" : "-1");
    return ffmpegCommand(media.source, start) +
           QStringList{"-f", "image2", "-qscale:v", "2", "-vf", filter, "-frames:v", "1", output};
}
