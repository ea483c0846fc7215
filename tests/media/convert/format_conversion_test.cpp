/*
 * Converts small films, pictures, sounds and texts, which ffmpeg makes on the spot, and examines
 * the results with ffprobe, QImage and the list of new media. Sources usually lie under convert/
 * in a folder that begins with the library's number, and their own names begin with the number in
 * it; results are looked up by these two numbers. The conversion runs within the call, so its
 * outcome can be compared right after it, and callbacks in `reports` can act in the midst of it.
 * `reports` gathers over a whole test: a second conversion adds to what the first one said.
 */
#include "media/src/convert/format_conversion.h"

#include "engine/citp/replies.h"
#include "media/src/convert/index_line.h"
#include "media/src/library/index_exchange.h"
#include "media/src/library/media_library.h"
#include "media/src/library/media_names.h"
#include "media/src/manager/media_manager.h"
#include "media/src/render/gl/gl_version.h"
#include "tests/media/convert/converting.h"

#include <sys/stat.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

// The path that a file had at its last fsync, by inode. Renaming keeps the inode, so the finished
// file leads to the name it had while it was written.
static std::map<ino_t, QString> pathsWhenSynced;

// Takes the place of the C library's fsync in this program. It notes the path and then flushes by
// the bare system call, as a call of fsync here would only call itself again.
extern "C" int fsync(int file)
{
    struct stat status = {};
    fstat(file, &status);
    // The link in /proc shows the path of this moment, so it has to be read now and not after a
    // later renaming.
    pathsWhenSynced[status.st_ino] = QFile::symLinkTarget(QString("/proc/self/fd/%1").arg(file));
    return int(syscall(SYS_fsync, file));
}

namespace
{

class FormatConversionTest : public Converting
{
protected:
    // Returns when the whole list is done. The order of `files` is kept, which matters where two
    // of them have the same number or where errors are compared by their place.
    void convert(const QStringList &files)
    {
        QList<ConversionInfo> list;
        for (const QString &file : files)
            list += ConversionInfo(QFileInfo(file));
        conversion.convertMedia(list);
    }

    // A file that can't be opened gives an empty array, just as an empty one does.
    static QByteArray contentOf(const QString &path)
    {
        QFile file(path);
        file.open(QIODevice::ReadOnly);
        return file.readAll();
    }

    // Hidden entries count too, since unfinished films lie in a folder whose name begins with a
    // dot.
    QStringList allIn(const QString &folder) const
    {
        return QDir(data.path(folder)).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    }

    // What the media manager would take.
    MediaLibrary newMedia() const { return MediaLibrary(newMediaListPath()); }

    // %1 takes the pictures per second. The blank at the end lets a test append its encoders. Some
    // tests have a local `film` that hides this one.
    const QString film = "-f lavfi -i testsrc2=s=64x36:d=0.4:r=%1 -f lavfi -i sine=d=0.4:r=48000 ";
};

} // namespace

TEST_F(FormatConversionTest, AStillStaysAStillWithItsAlpha)
{
    // Half grey at half opacity, so 128 is expected for both colour and alpha. The pixel format is
    // left open at the end for each picture to fill in.
    const QString still = "-f lavfi -i color=0x808080@0.5:s=64x36,format=rgba -frames:v 1 -pix_fmt ";
    convert({make("convert/012_A/001_mask.png", still + "gray"),
             make("convert/012_A/002_deep.png", still + "rgba64be")});
    EXPECT_EQ(reports.errors, QStringList());
    const QString mask = newMedia().filePath(12, 1), deep = newMedia().filePath(12, 2);
    // The grey picture comes out as RGB without alpha, while the one with 16 bits for each channel
    // is cut to 8 and keeps its alpha.
    EXPECT_EQ(probe(mask, "stream=codec_name,pix_fmt"), QStringList("stream,png,rgb24"));
    EXPECT_EQ(probe(deep, "stream=codec_name,pix_fmt"), QStringList("stream,png,rgba"));
    EXPECT_NEAR(QImage(mask).pixelColor(5, 5).red(), 128, 2);
    EXPECT_NEAR(QImage(deep).pixelColor(5, 5).alpha(), 128, 2);
}

TEST_F(FormatConversionTest, AnHdFilmStaysOne)
{
    convert({make("convert/012_A/001_hd.mov",
                  "-f lavfi -i color=0x00bf00:s=64x36:d=0.2,format=rgb24 -vf "
                  "scale=out_color_matrix=bt709 -colorspace bt709 -c:v libx264 -pix_fmt yuv420p10")});
    EXPECT_TRUE(probe(newMedia().filePath(12, 1), "frame=color_space").value(0).startsWith("frame,bt709"));
    // 0xbf is 191. The matrix matters here: the same film read with that of BT.601 would give a
    // green of about 224, far beyond the 6 allowed.
    EXPECT_NEAR(QImage(data.path("thumbs/local/thumb_012_001.jpg")).pixelColor(9, 9).green(), 191, 6);
}

TEST_F(FormatConversionTest, FilmsOfPhonesComeIntoTheRangeOfAScreen)
{
    QStringList films;
    // One film in HLG that names all its colours, and one in PQ that leaves primaries and matrix
    // unknown though its pictures are made in the same way. White is put at 203 cd/m² in both, so
    // the red of 0xbf should come back as 191.
    for (const auto &[range, primaries, space] :
         {std::tuple("arib-std-b67", "bt2020", "bt2020nc"), {"smpte2084", "unknown", "unknown"}})
        films += make(QString("convert/012_A/00%1_phone.mov").arg(films.size() + 1),
                      QString("-f lavfi -i color=0xbf0000:s=64x36:d=0.2,format=gbrp -vf "
                              "setparams=color_primaries=bt709:color_trc=bt709:colorspace=gbr,"
                              "zscale=t=linear:npl=203,format=gbrpf32,"
                              "zscale=p=bt2020:t=%1:m=bt2020nc:r=tv:npl=203,format=yuv420p10,"
                              "setparams=color_primaries=%2:colorspace=%3 -c:v libx264")
                          .arg(range, primaries, space));
    convert(films);
    EXPECT_EQ(reports.errors, QStringList());
    for (const uint32_t number : {1, 2}) {
        EXPECT_TRUE(probe(newMedia().filePath(12, number), "frame=color_space").value(0).contains("bt709"));
        const QColor shown = QImage(newMedia().thumbPath(12, number)).pixelColor(25, 25);
        EXPECT_NEAR(shown.red(), 191, 8) << number;
        // The red of BT.709 has some green and blue when written in BT.2020. They would remain
        // visible if the primaries weren't converted back.
        EXPECT_LE(shown.green() + shown.blue(), 20) << number;
    }
}

// Some name colours that the filter doesn't know, or have an odd size.
TEST_F(FormatConversionTest, NoFilmWithAHighRangeIsLostByWhatItSaysOfItself)
{
    // %1 is the size and %2 the matrix. 65x37 is odd both ways, while yuv420p10 has one colour
    // sample for two pixels in each direction.
    const QString film = "-f lavfi -i testsrc2=s=%1:d=0.2 -vf format=yuv420p10,"
                         "setparams=color_primaries=bt2020:color_trc=smpte2084:colorspace=%2 -c:v ";
    convert({make("convert/012_A/001_odd.webm", film.arg("65x37", "bt2020nc") + "libvpx-vp9 -speed 8"),
             make("convert/012_A/002_constant.mov", film.arg("64x36", "bt2020c") + "libx264")});
    EXPECT_EQ(reports.errors, QStringList());
}

// Also the first pass has to make it smaller: the encoder itself takes no more than 16384 pixels.
TEST_F(FormatConversionTest, AFilmIsMadeSmallerBeforeItIsEncoded)
{
    // 16500 is just beyond that limit. A height of 16 and two pictures (0.08 seconds at 25 per
    // second) keep the test quick.
    convert({make("convert/012_A/001_wall.mov",
                  "-f lavfi -i testsrc2=s=16500x16:d=0.08 -c:v png -pix_fmt rgb24")});
    EXPECT_EQ(reports.errors, QStringList());
}

TEST_F(FormatConversionTest, PicturesFitTheGraphicsCard)
{
    // Smaller than the longer side of either source. Both have formats that are copied when they
    // fit, so this also shows that the size comes before copying.
    largestTexture = 40;
    const QString wide = "-f lavfi -i testsrc2=s=80x30:d=0.2 ", high = "-f lavfi -i testsrc2=s=30x80 ";
    convert({make("convert/012_A/001_film.mov", wide + "-c:v mjpeg -pix_fmt yuvj420p"),
             make("convert/012_A/002_photo.png", high + "-frames:v 1 -pix_fmt rgb24")});
    EXPECT_EQ(reports.errors, QStringList());
    // The longer side decides and the proportions stay: 80x30 is halved to 40x15, and 30x80 to
    // 15x40.
    EXPECT_EQ(probe(newMedia().filePath(12, 1), "stream=width,height").value(0), "stream,40,15");
    EXPECT_EQ(probe(newMedia().filePath(12, 2), "stream=width,height").value(0), "stream,15,40");
}

TEST_F(FormatConversionTest, AMonoTrackForEachSideBecomesStereo)
{
    // The first track lasts only half as long as the second. All three inputs are mapped by hand,
    // because ffmpeg by itself would choose just one track of sound.
    convert({make("convert/012_A/001_camera.mov",
                  "-f lavfi -i testsrc2=s=64x36:d=0.4 -f lavfi -i aevalsrc=0.25:d=0.2:s=48000 "
                  "-f lavfi -i aevalsrc=-0.5:d=0.4:s=48000 -map 0 -map 1 -map 2 -c:v mjpeg -c:a pcm_s16le")});
    EXPECT_EQ(reports.errors, QStringList());
    // Copying the stream into raw s16le gives the samples as they were stored. The result's path
    // can stand in the arguments because it has no blanks, at which make() splits.
    const QByteArray sound =
        contentOf(make("sound.raw", "-i " + newMedia().filePath(12, 1) + " -f s16le -c:a copy"));
    const auto *samples = reinterpret_cast<const int16_t *>(sound.constData());
    // A stereo sample takes 4 bytes, so the full 0.4 seconds have 70560; 0.39 leaves some room at
    // the end.
    ASSERT_GE(sound.size(), 0.39 * 44100 * 4) << "as long as the longer one";
    for (const int second : {0, 1}) {
        // Looks at 0.1 and 0.3 seconds, which is sample 4410 and 13230. Left and right alternate,
        // hence the factor of 2.
        const int16_t *both = samples + 2 * int((0.1 + 0.2 * second) * 44100);
        // 0.25 of 32768 is 8192. That track ends at 0.2 seconds, so at 0.3 its side is silent
        // while the other goes on at -0.5, which is -16384.
        EXPECT_NEAR(both[0], second ? 0 : 8192, 50);
        EXPECT_NEAR(both[1], -16384, 50);
    }
}

// The track of a microphone that isn't there has a little noise.
TEST_F(FormatConversionTest, ATrackWithoutAMicrophoneLeavesNoSideSilent)
{
    const QString film =
        "-f lavfi -i testsrc2=s=64x36:d=0.4 -f lavfi -i aevalsrc=%1:d=0.4:s=48000 "
        "-f lavfi -i aevalsrc=%2:d=0.4:s=48000 -map 0 -map 1 -map 2 -c:v mjpeg -c:a pcm_s16le";
    // The track with the voice is once the first and once the second, so the choice can't hang on
    // their order. 0.001 is about 33 of 32768, and the other film has real silence.
    convert({make("convert/012_A/001_first.mov", film.arg("0.25", "0.001")),
             make("convert/012_A/002_second.mov", film.arg("0", "0.25"))});
    EXPECT_EQ(reports.errors, QStringList());
    for (const uint32_t number : {1, 2}) {
        const QByteArray sound =
            contentOf(make("sound.raw", "-i " + newMedia().filePath(12, number) + " -f s16le -c:a copy"));
        const auto *samples = reinterpret_cast<const int16_t *>(sound.constData());
        ASSERT_GE(sound.size(), 0.39 * 44100 * 4);
        // Sample 8820 is at 0.2 seconds, in the middle. Both sides must have the full 8192: a
        // plain average of the two tracks would give half of it.
        EXPECT_NEAR(samples[2 * 8820], 8192, 50) << number;
        EXPECT_NEAR(samples[2 * 8820 + 1], 8192, 50) << number;
    }
}

TEST_F(FormatConversionTest, FilmsBecomeKeyFramesAndPlainSound)
{
    // Source, expected result, how to make the source, and the expected rate. Films with sound
    // come out at 25 pictures per second, be it from 60 or 12, while the silent ones keep their 30
    // or 25. In names, blanks and commas become underscores, but quotes, dots and other scripts
    // stay.
    const struct {
        const char *name, *result;
        QString arguments;
        const char *rate;
    } cases[] = {
        {"012_Concert/001_-y \"b\", c.mov", "012_Concert/001_-y_\"b\"__c.mkv",
         film.arg(60) + "-c:v libx264 -c:a aac", "25/1"},
        {"013_My \"show\", now/003_...avi", "013_My_\"show\"__now/003_...mkv",
         film.arg(12) + "-c:v mpeg4 -flags +ildct -c:a mp2 -ac 1", "25/1"},
        {"014_夜/004_夜 の 雨.mov", "014_夜/004_夜_の_雨.mkv",
         "-f lavfi -i testsrc2=s=63x35:d=0.4:r=30 -c:v prores_ks -profile:v 4444", "30/1"},
        {"015/005_cartoon.mov", "015/005_cartoon.mkv",
         film.arg(25) + "-c:v qtrle -g 1 -pix_fmt rgb24 -c:a aac", "25/1"},
        {"016/006_untimed.avi", "016/006_untimed.mkv",
         "-f lavfi -i testsrc2=s=64x36:d=2:r=25 -c:v mpeg4 -bf 2", "25/1"},
    };
    QStringList files;
    for (const auto &film : cases)
        files += make(QString("convert/") + film.name, film.arguments);
    convert(files);
    EXPECT_EQ(reports.errors, QStringList());
    EXPECT_EQ(reports.texts.last(), "Media conversion complete");
    EXPECT_EQ(reports.steps.first(), "0/5 Converting 0/5");
    // The last step has no text, and Reports trims the blank that would follow the numbers.
    EXPECT_EQ(reports.steps.last(), "5/5");

    const MediaLibrary library = newMedia();
    for (const auto &film : cases) {
        const QString path = data.path(QString("show/media/") + film.result);
        // Both numbers are the first three characters of their part: "013_My.../003_...mkv" is
        // library 13, number 3.
        const uint32_t folder = QString(film.result).left(3).toUInt();
        const auto entry = library.entry(folder, QString(film.result).section('/', 1).left(3).toUInt());
        EXPECT_EQ(entry->mediaPath, path);
        EXPECT_GT(entry->length, 1);
        EXPECT_GE(entry->thumbWidth, 50) << film.result;

        const QStringList found = probe(path, "packet=flags:stream=codec_name,sample_rate,avg_frame_rate:"
                                              "stream_tags=mimetype");
        const QStringList packets = found.filter("packet,");
        // ffprobe marks the packet of a key frame with K. The two counts are equal only if no
        // packet lacks it.
        EXPECT_EQ(packets.filter("K_").size(), packets.size()) << "only key frames in " << film.result;
        // After pictures and sound a film carries one more stream of plain text, for which ffprobe
        // knows no codec. The sound, if there is any, belongs between them.
        QStringList streams = {QString("stream,vp9,") + film.rate, "stream,unknown,0/0,text/plain"};
        if (film.arguments.contains("-c:a"))
            streams.insert(1, "stream,pcm_s16le,44100,0/0");
        EXPECT_EQ(found.filter("stream,").join('\n').toStdString(), streams.join('\n').toStdString());
    }
}

TEST_F(FormatConversionTest, PicturesComeWithTheirSound)
{
    const char *rates[] = {"30000/1001", "50", "60"};
    QStringList films;
    // Black for one second, then noise. The comma in gte() is escaped because a bare one would
    // begin the next filter.
    for (const char *rate : rates)
        films += make(QString("convert/012_A/00%1_phone.mp4").arg(films.size() + 1),
                      QString("-f lavfi -i color=black:s=64x36:d=1.4:r=%1,noise=alls=90:enable=gte(t\\,1) "
                              "-f lavfi -i sine=d=1.4:r=48000 -c:v libx264 -pix_fmt yuv420p -c:a aac")
                          .arg(rate));
    convert(films);
    EXPECT_EQ(reports.errors, QStringList());
    for (uint32_t number = 1; number <= 3; ++number) {
        double noise = 0; // begins with the first large picture
        // A black picture takes few bytes and one full of noise takes many, so the first packet
        // above 500 bytes tells when the noise is seen. Field 2 is its time and field 3 its size.
        for (const QString &packet :
             probe(newMedia().filePath(12, number), "packet=stream_index,pts_time,size").filter("packet,0,"))
            if (noise == 0 && packet.section(',', 3).toInt() > 500)
                noise = packet.section(',', 2, 2).toDouble();
        // 0.02 seconds is half a picture at 25 per second, so the pictures may not be late by even
        // one.
        EXPECT_NEAR(noise, 1, 0.02) << rates[number - 1];
    }
}

// Without sound the layers count pictures.
TEST_F(FormatConversionTest, SilentFilmsWithPausesKeepTheirPace)
{
    // Keeps only the first and the last half second of four. With "-vsync vfr" ffmpeg leaves the
    // gap in the time stamps instead of filling it with copies.
    const QString moving = "-f lavfi -i testsrc2=s=64x36:r=30:d=4 -vf select=lt(t\\,0.5)+gt(t\\,3.5) "
                           "-vsync vfr ";
    convert({make("convert/012_A/001_screen.mp4", moving + "-c:v libx264"),
             make("convert/012_A/002_screen.webm", moving + "-c:v libvpx-vp9 -speed 8"),
             make("convert/012_A/004_keys.mkv", moving + "-c:v mjpeg -pix_fmt yuvj420p"),
             make("convert/012_A/003_pause.gif",
                  "-f lavfi -i testsrc2=s=64x36:r=10:d=2 -vf settb=1/100,setpts=N*10+gte(N\\,10)*400 "
                  "-vsync passthrough")});
    EXPECT_EQ(reports.errors, QStringList());
    for (const uint32_t number : {1, 2, 3, 4}) {
        const QString film = newMedia().filePath(12, number);
        EXPECT_EQ(probe(film, "stream=avg_frame_rate").value(0), "stream,30/1") << number;
        const QStringList times = probe(film, "packet=pts_time").filter("packet");
        // Picture i has to be at i/30 seconds, which holds only if the pauses were filled with
        // pictures.
        for (int i = 0; i < times.size(); ++i)
            ASSERT_NEAR(times[i].section(',', 1).toDouble(), i / 30.0, 0.002) << number;
        // The GIF has 20 pictures, 0.1 seconds apart, and the last ten come 4 seconds later. So it
        // lasts 6 seconds instead of 2, which gives 180 pictures; the others have 120.
        EXPECT_NEAR(times.size(), number == 3 ? 6 * 30 : 4 * 30, 4) << number;
    }
}

// Its pictures could be copied, but not how they were held.
TEST_F(FormatConversionTest, AnUprightFilmStaysUprightWithOtherSound)
{
    const QString path =
        make("convert/012_A/001_upright.mov", film.arg(25) + "-c:v mjpeg -pix_fmt yuvj420p -c:a pcm_s16le");
    QByteArray content = contentOf(path);
    // 1, -1 and 0 as the track header stores them: 16 bits before the point and 16 after it,
    // highest byte first.
    const QByteArray one("\0\1\0\0", 4), minus("\xff\xff\0\0", 4), zero(4, 0);
    const int header = content.indexOf("tkhd");
    // Finds the first five values of the matrix of the first track, 1 0 0 0 1, which leave the
    // picture as it is. They are replaced by 0 1 0 -1 0, a quarter turn. As both are 20 bytes
    // long, nothing behind them moves and the offsets in the file stay right.
    const int matrix = content.indexOf(one + zero + zero + zero + one, header);
    ASSERT_TRUE(header > 0 && matrix > header);
    data.write("convert/012_A/001_upright.mov",
               content.replace(matrix, 20, zero + one + zero + minus + zero));
    convert({path});
    EXPECT_EQ(reports.errors, QStringList());
    // The turn is now in the pictures themselves: 64x36 has become 36x64.
    EXPECT_EQ(probe(newMedia().filePath(12, 1), "stream=width,height").value(0), "stream,36,64");
}

TEST_F(FormatConversionTest, CopiesWhatTheLayersCanPlay)
{
    data.write("convert/012_A/004_words.TXT", "Good evening");
    const QStringList files = {
        make("convert/012_A/001_a.wav", "-f lavfi -i sine=d=0.2:r=44100"),
        make("convert/012_A/002_b.mov", "-f lavfi -i testsrc2=s=64x36:d=0.2 -c:v mjpeg -pix_fmt yuvj420p"),
        make("convert/012_A/003_c.png", "-f lavfi -i testsrc2=s=300x200 -frames:v 1 -pix_fmt rgb24"),
        data.path("convert/012_A/004_words.TXT"),
    };
    convert(files);
    EXPECT_EQ(reports.errors, QStringList());
    // This replaces "convert" wherever it stands in the path, so the data directory's own path
    // mustn't contain it. The names have no blanks or commas and thus are the same on both sides.
    for (const QString &file : files)
        EXPECT_EQ(contentOf(file), contentOf(QString(file).replace("convert", "show/media")));
    // Sound and text share one picture for their kind, while films and stills have their own,
    // named by library and number.
    const char *thumbnails[] = {"thumb_audio.jpg", "thumb_012_002.jpg", "thumb_012_003.jpg", "thumb_txt.jpg"};
    const MediaLibrary library = newMedia();
    for (uint32_t i = 0; i < 4; ++i) {
        EXPECT_EQ(QFileInfo(library.thumbPath(12, i + 1)).fileName(), thumbnails[i]);
        EXPECT_GE(library.entry(12, i + 1)->thumbWidth, 50);
    }
}

// A power cut would leave an empty film.
TEST_F(FormatConversionTest, AFilmIsOnTheDiskBeforeItTakesItsPlace)
{
    data.write("convert/012_A/002_words.txt", "Good evening");
    // One file that is encoded and one that is copied, as both ways have to flush.
    convert({make("convert/012_A/001_a.mp4", "-f lavfi -i testsrc2=s=64x36:d=0.2 -c:v mpeg4"),
             data.path("convert/012_A/002_words.txt")});
    for (const char *name : {"/001_a.mkv", "/002_words.txt"}) {
        struct stat status = {};
        ASSERT_EQ(stat(data.path("show/media/012_A").toUtf8() + name, &status), 0);
        // The finished file must have been flushed while it still lay in a hidden folder beside
        // its place. One that was never flushed gives an empty path here and fails as well.
        EXPECT_TRUE(pathsWhenSynced[status.st_ino].contains("/012_A/.")) << name;
    }
}

TEST_F(FormatConversionTest, ThumbnailsOfFilmsForLedStripsCanBeSent)
{
    // Scaled down in proportion, the short side of such films would almost vanish. The noise makes
    // JPEGs large, which puts the limit below to the test.
    const char *sizes[] = {"12000x50", "50x12000", "300x2", "2x900"};
    QStringList files;
    for (int i = 0; i < 4; ++i)
        files += make(QString("convert/012_A/00%1_strip.mov").arg(i + 1),
                      QString("-f lavfi -i testsrc2=s=%1:d=0.2,noise=alls=60 -c:v mjpeg -pix_fmt yuvj444p")
                          .arg(sizes[i]));
    convert(files);
    EXPECT_EQ(reports.errors, QStringList());
    for (uint32_t i = 1; i <= 4; ++i) {
        const auto entry = newMedia().entry(12, i);
        EXPECT_GE(qMin(entry->thumbWidth, entry->thumbHeight), 50) << sizes[i - 1];
        EXPECT_LT(QFileInfo(entry->thumbPath).size(), MSEX_THUMBNAIL_MAX) << sizes[i - 1];
    }
}

TEST_F(FormatConversionTest, TakesPicturesWithTheNamesOfDownloads)
{
    // Made under a plain name and then copied, because ffmpeg takes a % in the name of a picture
    // it writes for a pattern.
    const QString picture = make("picture.png", "-f lavfi -i testsrc2=s=64x36 -frames:v 1 -pix_fmt rgb24");
    const QString download = data.path("convert/012_A/001_red%20dress 50%.png");
    QDir().mkpath(QFileInfo(download).path());
    QFile::copy(picture, download);
    convert({download});
    EXPECT_EQ(reports.errors, QStringList());
    // The % before the digits has become an underscore, so nothing in the name looks like a
    // pattern any more; the one before the dot stays.
    EXPECT_EQ(newMedia().filePath(12, 1), data.path("show/media/012_A/001_red_20dress_50%.png"));
    EXPECT_EQ(contentOf(newMedia().filePath(12, 1)), contentOf(picture));
}

// Of one that was copied straight into its library. By itself FFmpeg looks for a series of that name.
TEST_F(FormatConversionTest, TakesOnePictureOfASeries)
{
    const QString picture = make("picture.png", "-f lavfi -i testsrc2=s=64x36 -frames:v 1 -pix_fmt rgb24");
    const QString path = data.path("show/media/012_A/030_render_%04d.png");
    QDir().mkpath(QFileInfo(path).path());
    QFile::copy(picture, path);
    QString problem;
    // The line begins with library and number, taken from "012_A" and "030_render". If none can be
    // made, `problem` tells why.
    EXPECT_TRUE(makeIndexLine(QFileInfo(path), problem).startsWith("12,30,")) << qPrintable(problem);
    conversion.updateThumbnails({ConversionInfo(QFileInfo(path))});
    EXPECT_EQ(reports.errors, QStringList());
    EXPECT_FALSE(QImage(data.path("thumbs/local/thumb_012_030.jpg")).isNull());
}

TEST_F(FormatConversionTest, ALibraryKeepsItsFolder)
{
    data.write("show/media/012_Live,2024/001_there.txt", "Good evening");
    const char *files[] = {"012_Live,2024/002_a.txt", "012_Other/003_b.txt", "013_New/001_c.txt",
                           "013/002_d.txt"};
    QStringList paths;
    for (const char *file : files) {
        // Each text contains its own path below convert/, so its content tells later which source
        // has come to a place.
        data.write(QString("convert/") + file, file);
        paths += data.path(QString("convert/") + file);
    }
    convert(paths);
    EXPECT_EQ(reports.errors, QStringList());
    // 012_Other makes no second folder for library 12, even though the existing one has a comma in
    // its name. The nameless 013 goes to 013_New, which the file before it in the same list has
    // made.
    EXPECT_EQ(QDir(data.path("show/media")).entryList(QDir::Dirs | QDir::NoDotAndDotDot),
              QStringList({"012_Live,2024", "013_New"}));
    EXPECT_EQ(data.read("show/media/012_Live,2024/003_b.txt"), files[1]);
}

TEST_F(FormatConversionTest, OfTwoFilmsForOneNumberTheLastIsPlayed)
{
    data.write("convert/012_A/001_a.txt", "Good evening");
    data.write("convert/012_A/002_b.txt", "Good evening");
    data.write("convert/012_A/001_c.txt", "Good night");
    convert({data.path("convert/012_A/001_a.txt"), data.path("convert/012_A/002_b.txt"),
             data.path("convert/012_A/001_c.txt")});
    EXPECT_EQ(newMedia().filePath(12, 1), data.path("show/media/012_A/001_c.txt"));
    EXPECT_EQ(newMedia().filePath(12, 2), data.path("show/media/012_A/002_b.txt"));
    // The replaced text is named once, and this is the only error: the conversion as a whole
    // doesn't count as failed.
    EXPECT_EQ(reports.errors, QStringList("12/1 no longer calls " + data.path("show/media/012_A/001_a.txt")));
}

TEST_F(FormatConversionTest, TellsOfADamagedFilmAndKeepsWhatThereIs)
{
    // The pictures at 0, 0.1 and 0.2 seconds are black and green begins at 0.3, so a thumbnail of
    // the very first would fail below. "+faststart" puts the index at the front, without which the
    // shortened file couldn't be opened at all.
    const QString film =
        make("convert/012_A/001_a.mp4", "-f lavfi -i color=black:s=64x36:d=8:r=10,"
                                        "drawbox=c=green:t=fill:enable=gt(t\\,0.25),noise=alls=9 "
                                        "-c:v mpeg4 -g 10 -movflags +faststart");
    // The last picture stays for 300 hundredths of a second. This pause without further pictures
    // mustn't be taken for a missing end.
    const char *pausing = "-f lavfi -i testsrc2=s=64x36:d=4:r=10 -final_delay 300";
    convert({film, make("convert/012_A/002_b.gif", pausing)});
    EXPECT_EQ(reports.errors, QStringList());
    QFile::resize(film, QFileInfo(film).size() * 6 / 10);
    convert({film});
    ASSERT_EQ(reports.errors.size(), 2);
    EXPECT_TRUE(reports.errors[0].contains(" of 8 seconds of ")) << qPrintable(reports.errors[0]);
    EXPECT_EQ(reports.errors[1], "Media conversion complete with errors");
    // The whole film had 80 pictures, 8 seconds of 10. The entry must now be of the shortened one,
    // so what could be read has replaced the earlier result.
    EXPECT_LT(newMedia().entry(12, 1)->length, 70);
    const QRgb colour = QImage(newMedia().thumbPath(12, 1)).pixel(25, 25);
    EXPECT_GT(qGreen(colour), 80) << "the first pictures are often black";
}

TEST_F(FormatConversionTest, TakesRecordingsWithoutKeyFramesAndWithJumpsInTime)
{
    // 4 seconds of 25 are 100 pictures, fewer than the 200 between key frames, so only the
    // beginning has one. A search for a later one finds nothing.
    const QString recording = "-f lavfi -i color=green:s=64x36:d=4:r=25 -c:v mpeg2video -g 200";
    const QString film = make("convert/012_A/001_a.ts", recording);
    QFile joined(make("convert/012_A/002_b.ts", recording));
    // The same recording with times that begin 900 seconds later. Transport streams can be joined
    // by appending their bytes, so the second film jumps in the middle.
    QFile later(make("later.ts", recording + " -output_ts_offset 900"));
    ASSERT_TRUE(joined.open(QIODevice::Append) && later.open(QIODevice::ReadOnly));
    joined.write(later.readAll());
    // Writes out what is still buffered, before the conversion reads the file by its name.
    joined.close();
    convert({film, joined.fileName()});
    EXPECT_EQ(reports.errors, QStringList());
    EXPECT_GT(qGreen(QImage(newMedia().thumbPath(12, 1)).pixel(25, 25)), 80);
}

TEST_F(FormatConversionTest, SoundBecomesWaveAndKeepsItsCover)
{
    const QString cover = make("cover.png", "-f lavfi -i color=red:s=80x80 -frames:v 1");
    // The cover is stored as a stream of pictures in the MP3. It has to become the thumbnail and
    // mustn't turn the sound into a film, hence ".wav" below.
    convert({make("convert/012_A/001_a.mp3", "-f lavfi -i sine=d=0.2:r=48000 -ac 2"),
             make("convert/012_A/002_b.mp3",
                  "-f lavfi -i sine=d=0.2:r=48000 -i " + cover +
                      " -map 0 -map 1 -c:v copy -disposition:v attached_pic -id3v2_version 3")});
    EXPECT_EQ(reports.errors, QStringList());
    const MediaLibrary library = newMedia();
    EXPECT_EQ(probe(library.filePath(12, 1), "stream=codec_name,sample_rate,channels"),
              QStringList("stream,pcm_s16le,44100,2"));
    EXPECT_TRUE(library.filePath(12, 2).endsWith("002_b.wav"));
    EXPECT_EQ(QFileInfo(library.thumbPath(12, 1)).fileName(), "thumb_audio.jpg");
    const QImage thumbnail(library.thumbPath(12, 2));
    EXPECT_GT(qRed(thumbnail.pixel(20, 20)), 200);
    EXPECT_LT(qGreen(thumbnail.pixel(20, 20)), 60);
}

TEST_F(FormatConversionTest, LeavesAloneWhatIsNoMedia)
{
    data.write("convert/012_A/001_film.mp4", QByteArray(5000, 'x'));
    data.write("convert/012_A/002_page.html", "<html><body>Hello</body></html>");
    data.write("convert/012_A/003_empty.mov", "");
    data.write("convert/012_A/004_words.srt", "1\n00:00:01,000 --> 00:00:02,000\nHello\n");
    const QString folder = data.path("convert/012_A/");
    data.write("show/media/012_A/005_text.txt", "in its place");
    // Through this link the text has another path but is the same file as the one in the library.
    // Comparing the paths as they are written wouldn't show that it would be overwritten.
    QFile::link(data.path("show/media"), data.path("linked"));
    const QString inPlace = data.path("linked/012_A/005_text.txt");
    int failures = 0;
    // A progress below 0 stands for a file that failed.
    QObject::connect(&conversion, &FormatConversion::txProgress,
                     [&](int, int, double progress) { failures += progress < 0; });
    convert({folder + "001_film.mp4", folder + "002_page.html", folder + "003_empty.mov",
             folder + "004_words.srt", folder + "missing.mp4", inPlace});
    EXPECT_EQ(failures, 6) << "consoles hear of each";
    // One for each of the six in the order of the list, and one for the whole job at the end.
    ASSERT_EQ(reports.errors.size(), 7);
    EXPECT_EQ(reports.errors[0], "Couldn't open '" + folder + "001_film.mp4'");
    EXPECT_EQ(reports.errors[4], "Input file \"" + folder + "missing.mp4\" doesn't exist.");
    EXPECT_EQ(reports.errors[5], "Output file would overwrite input file: " + inPlace);
    EXPECT_EQ(reports.errors[6], "Media conversion complete with errors");
    EXPECT_EQ(QDir(data.path("show/media/012_A")).entryList(QDir::Files), QStringList("005_text.txt"));
    // Nothing was converted, so there is no list of new media to take over.
    EXPECT_FALSE(data.has("show/media/index.csv.part"));
    EXPECT_EQ(data.read("convert/012_A/002_page.html"), "<html><body>Hello</body></html>");
}

TEST_F(FormatConversionTest, AStopEndsTheFilmAndAllJobsAfterIt)
{
    const QString film = make("convert/012_A/001_a.mp4", "-f lavfi -i testsrc2=s=64x36:d=0.4 -c:v mpeg4");
    // Called from within the conversion, so the stop comes while the first film is in its second
    // pass.
    reports.onPart = [this](const QString &part) {
        if (part.endsWith("2nd pass"))
            conversion.stop();
    };
    convert({film, film});
    EXPECT_EQ(reports.texts, QStringList("Media conversion interrupted"));
    // The second film never gets a step of its own, and the count still goes to its end.
    EXPECT_EQ(reports.steps, QStringList({"0/2 Converting 0/2", "2/2"}));
    EXPECT_EQ(allIn("show/media/012_A"), QStringList());

    // The stop stays in force for this object: later jobs end at once as interrupted and leave no
    // index behind.
    convert({film});
    conversion.rebuildIndex();
    EXPECT_EQ(reports.texts.mid(1), QStringList({"Media conversion interrupted", "Indexing interrupted"}));
    EXPECT_FALSE(data.has("show/media/index.csv.part"));
    EXPECT_FALSE(data.has("show/media/index.csv.tmp"));
}

TEST_F(FormatConversionTest, WhatAKilledOneLeavesIsNoMediaAndGoesAtTheNextStart)
{
    const QString film = make("convert/012_A/001_a.mp4", "-f lavfi -i testsrc2=s=64x36:d=0.4 -c:v mpeg4");
    QStringList unfinished;
    reports.onPart = [&](const QString &part) {
        if (!part.endsWith("2nd pass"))
            return;
        // Seen in the second pass, the library's folder has one entry, hidden, in which the film
        // grows. mediaFiles() must not find it, or an index rebuilt at this moment would list half
        // a film.
        unfinished = allIn("show/media/012_A");
        EXPECT_EQ(mediaFiles().size(), 0);
    };
    convert({film});
    ASSERT_EQ(unfinished.size(), 1) << "it grows on the library's disk";
    EXPECT_EQ(allIn("show/media/012_A"), QStringList("001_a.mkv"));

    data.write("show/media/012_A/.converting_before/converted.mkv", "half a film");
    // Hidden too, but not named like the folders of a conversion, so it has to survive the
    // clearing.
    data.write("show/media/012_A/.mine/notes", "");
    MediaManager manager(60000);
    manager.start();
    EXPECT_TRUE(waitFor([&] { return allIn("show/media/012_A") == QStringList({".mine", "001_a.mkv"}); }));
}

TEST_F(FormatConversionTest, RebuildsTheIndexOfWhatIsThere)
{
    // With no media at all no new index is written, not even an empty one that could replace the
    // old.
    conversion.rebuildIndex();
    EXPECT_EQ(reports.steps, QStringList("0/0")) << "the old index stays";
    EXPECT_FALSE(data.has("show/media/index.csv.tmp"));

    const QString still = "-f lavfi -i testsrc2=s=64x36 -frames:v 1";
    // The last three are left out: one has no number, one a comma, which separates the fields of
    // the index, and one lies in a folder without a number. Library 14 comes first here but has to
    // be last in the index.
    for (const char *name : {"014_Z/001_a.png", "012_Concert/007_old.png", "012_Concert/003_c.png",
                             "012_Concert/no_number.png", "012_Concert/004_a,b.png", "Extra/005_e.png"})
        make(QString("show/media/") + name, still);
    data.write("show/media/012_Concert/009_notes.doc", "not media");
    // Of two files with one number the younger counts, so their times have to differ.
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    make("show/media/012_Concert/007_young.png", still);
    make("show/media/012_Concert/003_c, copy.png", still); // younger ones that no index takes
    // The youngest with number 7, but it has neither pictures nor sound and mustn't push out the
    // picture.
    data.write("show/media/012_Concert/007_young.srt", "1\n00:00:01,000 --> 00:00:02,000\nHello\n");
    conversion.rebuildIndex();
    EXPECT_EQ(reports.errors, QStringList());
    EXPECT_EQ(data.read("show/media/index.csv.tmp"),
              "12,3,thumb_012_003.jpg,c.png,64,36,1,0,003_c.png\n"
              "12,7,thumb_012_007.jpg,young.png,64,36,1,0,007_young.png\n"
              "14,1,thumb_014_001.jpg,a.png,64,36,1,0,001_a.png\n");
    EXPECT_TRUE(MediaLibrary(rebuiltIndexPath()).isValid());
}
