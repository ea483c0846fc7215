/*
 * Generates short clips from ffmpeg arguments and checks which of them are said to need
 * conversion, and in what words. A clip is made as a file, wrapped in a ConversionInfo, analysed,
 * and then asked for its reasons, its needs and its new frame rate. analyse() has to come first,
 * as the answers are about what it found. A second test changes the analysed info by hand, to see
 * how the frame rate copes with a useless frame count.
 */
#include "media/src/convert/media_analysis.h"

#include "tests/media/convert/converting.h"

namespace
{

using MediaAnalysisTest = Converting;

constexpr char FILM[] = "-f lavfi -i testsrc2=s=64x36:d=0.4:r=%1 ";
constexpr char SOUND[] = "-f lavfi -i sine=d=0.4:r=%1 ";

} // namespace

TEST_F(MediaAnalysisTest, TellsWhatTheLayersCannotPlay)
{
    const QString film = QString(FILM).arg(25), film50 = QString(FILM).arg(50),
                  film120 = QString(FILM).arg(120);
    // From the sixth picture on, N being counted from 0, gte() gives 1 and the time grows by 2
    // seconds: five pictures, a pause, five more. The backslash keeps the comma from ending the
    // filter, and vfr keeps ffmpeg from filling the gap with copies.
    const QString pause = film + "-vf setpts=PTS+gte(N\\,5)*2/TB -vsync vfr ";
    const QString sound = QString(SOUND).arg(44100), sound48 = QString(SOUND).arg(48000);
    // Without -map, ffmpeg would take one sound track, not both.
    const QString tracks = "-map 0 -map 1 -map 2 -c:v mjpeg -pix_fmt yuvj420p -c:a pcm_s16le";
    const struct {
        const char *name;
        QString arguments;
        const char *reasons;
    } cases[] = {
        {"001_key.mp4", film + sound48 + "-c:v libx264 -pix_fmt yuv420p -g 1 -c:a aac",
         "Changing audio format"},
        {"002_gop.mp4", film + "-c:v libx264 -pix_fmt yuv420p", "Removing non I-frames"},
        {"003_fast.mov", film50 + sound + "-c:v mjpeg -pix_fmt yuvj420p -c:a pcm_s16le",
         "Reducing frame rate"},
        {"004_silent.mov", film50 + "-c:v mjpeg -pix_fmt yuvj420p", ""},
        {"005_faster.mov", film120 + "-c:v mjpeg -pix_fmt yuvj420p", "Reducing frame rate"},
        {"006_prores.mov", film + sound48 + "-c:v prores -c:a pcm_s16le",
         "Changing pixel format and changing audio format"},
        {"007_tv.avi", film + sound48 + "-c:v mpeg2video -flags +ildct+ilme -pix_fmt yuv422p -c:a mp2",
         "Removing non I-frames, de-interlacing, changing pixel format and changing audio format"},
        {"008_sound.mp3", sound, ""},
        {"009_sound.mp3", sound48, "Changing audio format"},
        {"010_surround.wav", sound + "-ac 6", "Changing audio format"},
        {"011_still.png", film + "-frames:v 1 -pix_fmt rgb24", ""},
        {"012_raw.avi", film + sound + "-c:v rawvideo -pix_fmt bgr24 -c:a pcm_s16le", ""},
        {"013_raw.avi", film + sound48 + "-c:v rawvideo -pix_fmt bgr24 -c:a pcm_s16le",
         "Changing codec and changing audio format"},
        {"014_alpha.mov", film + sound48 + "-c:v png -pix_fmt rgba -c:a aac", "Changing audio format"},
        {"015_sides.mov", film + sound + sound + tracks, "Changing audio format"},
        {"016_languages.mov",
         film + sound + sound + tracks + " -metadata:s:1 language=deu -metadata:s:2 language=eng", ""},
        {"017_pause.mov", pause + "-c:v mjpeg -pix_fmt yuvj420p", "Spacing its pictures evenly"},
        {"018_alpha.mov", pause + "-c:v png -pix_fmt rgba", ""},
    };
    for (const auto &[name, arguments, reasons] : cases) {
        MediaAnalysis media(ConversionInfo(QFileInfo(make(name, arguments))));
        media.analyse();
        EXPECT_EQ(media.conversionReasons(), reasons) << name;
        // An empty text has the closing zero as its first character, so it stands for no
        // conversion of either kind.
        EXPECT_EQ(media.videoNeedsConversion() || media.audioNeedsConversion(), *reasons != 0) << name;
        EXPECT_LE(av_q2d(media.convertedFrameRate()), 100) << name;
    }
}

TEST_F(MediaAnalysisTest, AFilmWithSoundAndNoFrameCountKeepsItsRate)
{
    MediaAnalysis media(ConversionInfo(QFileInfo(make(
        "001_a.mov", QString(FILM).arg(30) + QString(SOUND).arg(44100) + "-c:v libx264 -c:a pcm_s16le"))));
    media.analyse();
    media.info.frameCount = 1; // what the decoder says when it can't count
    ASSERT_TRUE(media.videoNeedsConversion());
    // One picture in 0.4 seconds would give 2.5 per second, so the count must not decide here.
    EXPECT_EQ(av_q2d(media.convertedFrameRate()), 30);
}
