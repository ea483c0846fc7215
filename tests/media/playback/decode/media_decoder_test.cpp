/*
 * Checks which picture or sound a MediaDecoder hands out, with films that are encoded for each
 * test. The pictures carry their own number: a test asks for one, gets a frame through the
 * newFrame signal and reads back which picture it holds. Pictures collects these answers, the
 * sound and the errors. Several tests overwrite or cut the file first, to see where the decoder
 * finds the end of the film and what it reports. In the last test the decoder runs in a thread of
 * its own, elsewhere in the caller's.
 */
#include "media/src/playback/decode/media_decoder.h"

#include "tests/support/media/clip.h"
#include "tests/support/log_capture.h"

#include <QFile>
#include <QThread>
#include <gtest/gtest.h>

extern "C" {
#include <libavutil/error.h>
#include <libavutil/frame.h>
}

// A sequence of 1 comes back with the answer, while an empty Frame has 0. So a test can tell an
// answer without a picture from no answer at all.
static Frame request(int number, FrameAction action = FrameAction::CONTINUE)
{
    return Frame(1, FrameNumber(number), action, 1);
}

// Asks for a frame as a layer does.
class Pictures
{
public:
    explicit Pictures(MediaDecoder &decoder) : decoder(decoder)
    {
        QObject::connect(&decoder, &MediaDecoder::newFrame, [this](const Frame &frame) { last = frame; });
        QObject::connect(&decoder, &MediaDecoder::newAudioFrame,
                         [this](const Frame &frame) { sound.push_back(frame); });
        QObject::connect(&decoder, &MediaDecoder::error, [this](int code) { error = code; });
    }

    int get(int number, FrameAction action = FrameAction::CONTINUE)
    {
        // Emptied first, or a request without an answer would seem to show the picture before. The
        // signal arrives within seekToAndGet(), so last can be read right after it. An answer
        // without a picture gives -1, and so does no answer.
        last = {};
        decoder.seekToAndGet(request(number, action));
        return numberShown(last.frame.get());
    }

    MediaDecoder &decoder;
    Frame last;
    std::vector<Frame> sound;
    int error = 0;
};

struct Kind {
    const char *file;
    const char *encoder;
    const char *rate = "25";
};

class EveryKind : public testing::TestWithParam<Kind>
{
};

// googletest finds this function by its name; without it a failure would print the bytes of the
// struct.
static void PrintTo(const Kind &kind, std::ostream *out)
{
    *out << kind.encoder;
}

// The order holds every way to get to a frame: on from the one before, a little and far ahead, back, and to
// the ends.
TEST_P(EveryKind, ShowsTheFrameThatIsAskedFor)
{
    const ClipFolder folder;
    const Kind &kind = GetParam();
    MediaDecoder decoder{LayerContext()};
    Pictures pictures(decoder);
    ASSERT_TRUE(decoder.open(folder.make(kind.file, kind.encoder, 100, kind.rate)));
    EXPECT_EQ(decoder.info().frameCount, 100u);
    MediaDecoder analysis{LayerContext()}; // which looks closer
    ASSERT_TRUE(analysis.open(folder.path(kind.file), true));
    EXPECT_EQ(decoder.info().startTime, analysis.info().startTime);
    EXPECT_EQ(decoder.info().frameLength, analysis.info().frameLength);
    EXPECT_EQ(decoder.info().duration, analysis.info().duration);

    // For example, 41 to 90 goes far ahead, 90 to 89 one step back, and 50 is asked for twice in a
    // row. The pass through all 100 begins with a jump from 97 to 0. Whole lists are compared at
    // the end, so a failure shows the wrong pictures together.
    std::vector<int> asked = {37, 38, 39, 41, 90, 89, 88, 3,  0,  1,  2,  0,  99,
                              98, 99, 50, 50, 51, 49, 50, 23, 24, 25, 26, 71, 97};
    for (int number = 0; number < 100; number++)
        asked.push_back(number);
    std::vector<int> shown;
    for (const int number : asked)
        shown.push_back(pictures.get(number));
    EXPECT_EQ(shown, asked);
    EXPECT_EQ(pictures.error, 0);
}

// The suffix picks the container and the options the key frames: with -g 1 each picture is one,
// with -g 60 up to 59 between two of them build on others, and -bf allows pictures that are stored
// in another order than shown. uneven.mp4 gives picture N the time N*20+9*mod(N,3) in units of
// 1/600 s: 0, 29, 58, 60, so steps of 29, 29 and 2. late.mkv begins at 1.5 s.
INSTANTIATE_TEST_SUITE_P(
    MediaDecoder, EveryKind,
    testing::Values(Kind{"keys.mov", "-c:v mjpeg -q:v 2"}, Kind{"long.mp4", "-c:v libx264 -g 60 -bf 3"},
                    Kind{"open.mov",
                         "-c:v libx264 -bf 3 -x264-params open-gop=1:keyint=24:min-keyint=24:scenecut=0"},
                    Kind{"ntsc.mkv", "-c:v libx264 -g 60 -bf 3", "30000/1001"},
                    Kind{"long.avi", "-c:v libx264 -g 60 -bf 3"}, Kind{"long.ts", "-c:v libx264 -g 60 -bf 3"},
                    Kind{"bare.h264", "-c:v libx264 -g 60 -bf 3"},
                    Kind{"old.avi", "-c:v mpeg4 -q:v 2 -g 30 -bf 2"},
                    Kind{"tape.mov", "-c:v mpeg2video -q:v 2 -g 15 -bf 2"},
                    Kind{"uneven.mp4", "-vf settb=1/600,setpts=N*20+9*mod(N\\,3) -vsync passthrough "
                                       "-enc_time_base 1/600 -video_track_timescale 600 -c:v libx264 -g 30"},
                    Kind{"web.webm", "-c:v libvpx-vp9 -g 60"},
                    Kind{"converted.mkv", "-c:v libvpx-vp9 -g 1 -deadline realtime -speed 8"},
                    Kind{"late.mkv", "-c:v mjpeg -q:v 2 -output_ts_offset 1.5"},
                    Kind{"phone.mp4", "-c:v libx265 -x265-params log-level=error:keyint=30"},
                    Kind{"office.wmv", "-c:v wmv2 -q:v 2"},
                    Kind{"camera.mjpeg", "-vf pad=160:90,noise=alls=40 -c:v mjpeg -q:v 2"},
                    Kind{"photos.png", "-c:v png -pix_fmt gray -f image2pipe"},
                    Kind{"photos.bmp", "-c:v bmp -pix_fmt gray -f image2pipe"}),
    [](const testing::TestParamInfo<Kind> &kind) {
        // Test names may hold letters, digits and underscores, so keys.mov becomes keys_mov. The
        // suffix stays in, or long.mp4, long.avi and long.ts would share a name, which must be
        // unique.
        return QString(kind.param.file).replace('.', '_').toStdString();
    });

// Else one that is lit again, or was held up, decodes more each time than fits until the next picture is due.
TEST(MediaDecoder, CatchesUpWithoutGoingBack)
{
    const ClipFolder folder;
    const LogCapture log;
    Logger::instance()->setLevelEnabled(LEVEL_DECODER, true);
    const auto jumps = [&] { return log.lines().filter("(calculated)").size(); };
    for (const char *file : {"long.mp4", "long.mkv"}) {
        MediaDecoder decoder{LayerContext()};
        Pictures pictures(decoder);
        ASSERT_TRUE(decoder.open(folder.make(file, "-c:v libx264 -g 50 -sc_threshold 0 -bf 3")));
        EXPECT_EQ(pictures.get(70), 70);
        EXPECT_EQ(pictures.get(10), 10);
        // Key frames lie at 0 and 50. On the way from 10 to 45 a jump would land on 0 again,
        // behind the place already reached, so the decoder has to go on through the 35 pictures
        // between. The log grows over both films, hence the comparison with the count before.
        const auto before = jumps();
        EXPECT_GT(before, 0);
        EXPECT_EQ(pictures.get(45), 45);
        EXPECT_EQ(jumps(), before) << file;
    }
}

// Whether the picture that was decoded ahead is the one that is asked for, or not.
TEST(MediaDecoder, GoesOnFromWhatWasPrepared)
{
    const ClipFolder folder;
    const QString film = folder.makeWithSound("film.mov", "-c:v libx264 -g 30 -bf 3 -c:a pcm_s16le", 50);
    const QString photo = folder.make("photo.jpg", "-vf trim=start_frame=5 -frames:v 1 -q:v 2");
    // UINT32_MAX and the photo's 7 lie behind the end and must not disturb the requests that
    // follow. The photo was taken from picture 5, so its frame 0 shows a 5.
    struct {
        QString path;
        uint prepared;
        std::vector<int> asked, shown;
    } const cases[] = {{film, 40, {40, 41, 42}, {40, 41, 42}},
                       {film, 40, {0, 1, 40}, {0, 1, 40}},
                       {film, 10, {11, 10, 9}, {11, 10, 9}},
                       {film, UINT32_MAX, {49, 48}, {49, 48}},
                       {photo, 7, {0, 0}, {5, 5}}};
    MediaDecoder decoder{LayerContext()};
    Pictures pictures(decoder);
    for (const auto &test : cases) {
        ASSERT_TRUE(decoder.open(test.path));
        decoder.prepare(test.prepared);
        // Cleared after prepare(), so the sound checked below came with the requests. It must fit
        // the first picture asked for, not the prepared one: with 40 prepared and 0 asked for, it
        // starts near 0 and not near 40 * 40'000 = 1'600'000 µs.
        pictures.sound.clear();
        std::vector<int> shown;
        for (const int number : test.asked)
            shown.push_back(pictures.get(number));
        EXPECT_EQ(shown, test.shown);
        if (test.path == film) {
            ASSERT_FALSE(pictures.sound.empty());
            EXPECT_EQ(pictures.sound[0].kind, FrameKind::AUDIO);
            EXPECT_NEAR(pictures.sound[0].start, test.asked[0] * 40'000, 50'000);
        }
    }
}

// They share a decoder, which must forget the film before.
TEST(MediaDecoder, PlaysOneConvertedFilmAfterAnother)
{
    const ClipFolder folder;
    const char encoder[] = "-c:v libvpx-vp9 -g 5 -deadline realtime -speed 8 -c:a pcm_s16le";
    const QString films[] = {folder.makeWithSound("1.mkv", encoder, 30),
                             folder.makeWithSound("2.mkv", encoder, 20)};
    MediaDecoder decoder{LayerContext()};
    Pictures pictures(decoder);
    // Goes to another film, opens the same once more, and goes back. As the lengths differ, a
    // count kept from the film before would show.
    for (const int film : {0, 1, 1, 0}) {
        ASSERT_TRUE(decoder.open(films[film]));
        const int last = film == 0 ? 29 : 19;
        EXPECT_EQ(int(decoder.info().frameCount), last + 1);
        EXPECT_EQ(decoder.info().sampleFormat, AV_SAMPLE_FMT_S16);
        for (const int number : {0, 1, last, 7})
            EXPECT_EQ(pictures.get(number), number);
        EXPECT_FALSE(pictures.sound.empty());
        pictures.sound.clear();
    }
}

// All but photos, where it is about printing. The last film gets the decoder of the one before.
TEST(MediaDecoder, FilmsAreAsWideAsTheySay)
{
    const ClipFolder folder;
    const QString converted = " -c:v libvpx-vp9 -g 1 -deadline realtime -speed 8";
    struct {
        const char *file;
        QString encoder;
        // The pictures are 80 by 16 pixels, and 80 * 4 / 3 = 106.67 is rounded to 107; the height
        // stays. A ratio of 0 stands for an unknown one and 1000 is absurd, so both leave the
        // width alone.
        QSize size;
    } const cases[] = {{"camera.mov", "-vf setsar=4/3 -c:v mjpeg -q:v 2", {107, 16}},
                       {"photo.jpg", "-vf setsar=4/3 -frames:v 1 -q:v 2", {80, 16}},
                       {"tv.mkv", "-vf setsar=4/3" + converted, {107, 16}},
                       {"plain.mp4", "-vf setsar=0" + converted, {80, 16}},
                       {"damaged.mkv", "-vf setsar=1000" + converted, {80, 16}}};
    MediaDecoder decoder{LayerContext()};
    for (const auto &film : cases) {
        ASSERT_TRUE(decoder.open(folder.make(film.file, film.encoder, 5)));
        EXPECT_EQ(decoder.prepare(0), film.size) << film.file;
    }
}

// The file lists 100 pictures, but ends earlier. Whoever asks for one behind the end gets the last.
TEST(MediaDecoder, ShowsTheLastFrameOfACutFile)
{
    const ClipFolder folder;
    // faststart puts the index at the front, where the cut doesn't reach it. So 100 pictures are
    // still listed, while the data ends near the 60th.
    const QString path = folder.make("cut.mov", "-c:v mjpeg -q:v 2 -movflags +faststart");
    QFile file(path);
    file.resize(file.size() * 6 / 10);
    MediaDecoder decoder{LayerContext()};
    Pictures pictures(decoder);
    uint count = 0;
    QObject::connect(&decoder, &MediaDecoder::frameCountUpdated, [&](uint lowered) { count = lowered; });
    ASSERT_TRUE(decoder.open(path));
    EXPECT_EQ(decoder.info().frameCount, 100u);

    const int last = pictures.get(90);
    EXPECT_GT(last, 40);
    EXPECT_LT(last, 70);
    EXPECT_EQ(int(pictures.last.frameNumber), last);
    // Numbers begin at 0: if 58 is the last picture, the count is 59. It goes out by signal and
    // shows in info() too. The answer carries the number of the picture shown, not the 90 asked
    // for.
    EXPECT_EQ(int(count), last + 1);
    EXPECT_EQ(decoder.info().frameCount, count);
    for (int number = last - 3; number < 100; number++)
        EXPECT_EQ(pictures.get(number), std::min(number, last)) << number;
    EXPECT_EQ(pictures.error, 0);
}

// Such a file doesn't number its pictures, and some are missing in the middle.
TEST(MediaDecoder, ADamagedFilmEndsWithItsLastPicture)
{
    const ClipFolder folder;
    const QString path = folder.make("damaged.mkv", "-c:v mjpeg -q:v 2 -cluster_time_limit 400");
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    const qint64 size = file.size();
    file.seek(size / 2);
    file.write(QByteArray(int(size / 5), 0));
    file.close();

    MediaDecoder decoder{LayerContext()};
    Pictures pictures(decoder);
    ASSERT_TRUE(decoder.open(path));
    int last = -1;
    // frameCount is read anew each round, as it may be lowered on the way. Pictures behind the
    // hole move up to smaller numbers, so the one shown can be ahead of the one asked for, but
    // must not fall back.
    for (uint number = 0; number < decoder.info().frameCount; number++) {
        const int shown = pictures.get(int(number));
        if (shown < 0) // half of it is spoilt
            continue;
        EXPECT_GE(shown, last) << number;
        last = shown;
    }
    EXPECT_LT(decoder.info().frameCount, 95u);
    EXPECT_EQ(pictures.get(int(decoder.info().frameCount) - 1), 99);
}

// Its first pictures build on some that were cut away. Not every encoder marks those where one can begin.
TEST(MediaDecoder, ARecordingThatBeginsInTheMidstShowsOnlyWholePictures)
{
    const ClipFolder folder;
    // In the second film filter_units takes out the NAL units of type 6, the SEI, where H.264 can
    // mark a recovery point.
    for (const char *encoder :
         {"-c:v libx264 -g 30 -bf 2 -sc_threshold 0",
          "-c:v libx264 -bf 2 -x264-params open-gop=1:keyint=30:min-keyint=30:scenecut=0 "
          "-bsf:v filter_units=remove_types=6"}) {
        const QString path = folder.make("cut.ts", encoder);
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        constexpr int packet = 188;
        // A transport stream consists of packets of 188 bytes. Dividing before multiplying keeps
        // the cut on their border: of 101 packets 50 are dropped, and the rest starts at byte
        // 9400.
        const QByteArray rest = file.readAll().mid(int(file.size() / packet / 2 * packet));
        file.resize(0);
        file.write(rest);
        file.close();

        MediaDecoder decoder{LayerContext()};
        Pictures pictures(decoder);
        ASSERT_TRUE(decoder.open(path));
        // With a key frame every 30 pictures, the cut falls between 30 and 60. What is left of
        // that group has lost its beginning, so 60 is the first whole picture and becomes number
        // 0. Asking for 0 again checks that going back doesn't bring up the broken ones.
        EXPECT_EQ(pictures.get(0), 60) << encoder;
        EXPECT_EQ(pictures.get(1), 61) << encoder;
        EXPECT_EQ(pictures.get(0), 60) << encoder;
    }
}

TEST(MediaDecoder, ADiskThatFailsIsNoEndOfTheFilm)
{
    const ClipFolder folder;
    const QString path = folder.make("long.mov", "-vf noise=alls=40:allf=t -c:v mpeg4 -q:v 1 -g 1000", 1000);
    MediaDecoder decoder{LayerContext()};
    Pictures pictures(decoder);
    uint count = 1000;
    QObject::connect(&decoder, &MediaDecoder::frameCountUpdated, [&](uint lowered) { count = lowered; });
    ASSERT_TRUE(decoder.open(path));
    EXPECT_EQ(pictures.get(0), 0);
    pull_out_disk_of(path);
    // Stops at the first error. The count must keep its starting value: a failed read taken for
    // the end of the file would lower it through frameCountUpdated.
    for (int number = 10; number < 1000 && !pictures.error; number += 10)
        pictures.get(number);
    EXPECT_NE(pictures.error, 0);
    EXPECT_EQ(count, 1000u);
}

// That would keep a layer busy for minutes. Here the pictures near the start are spoilt, so that it shows.
TEST(MediaDecoder, FindsTheEndOfALongCutFileWithoutReadingItAll)
{
    const ClipFolder folder;
    const QString path = folder.make("cut.mov", "-c:v mjpeg -q:v 2 -movflags +faststart", 1000);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    const qint64 size = file.size();
    // About the pictures 100 to 200 become zeros and the second half is cut off, while the index
    // in front still lists 1000. The last one is thus near 500; the margin allows for pictures of
    // different size.
    file.seek(size / 10);
    file.write(QByteArray(int(size / 10), 0));
    file.resize(size / 2);
    file.close();

    MediaDecoder decoder{LayerContext()};
    Pictures pictures(decoder);
    ASSERT_TRUE(decoder.open(path));
    const int last = pictures.get(999);
    EXPECT_NEAR(last, 500, 100);
    EXPECT_EQ(int(decoder.info().frameCount), last + 1);
}

// Without an answer a clip that ends there would never end.
TEST(MediaDecoder, AnswersTheLastRequestAlsoWithoutAPicture)
{
    const ClipFolder folder;
    const QString path = folder.make("spoilt.mov", "-c:v mjpeg -q:v 2 -movflags +faststart", 20);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    const qint64 size = file.size();
    // Zeros reach from 70 % to the very end and the length stays the same. So this is no cut file:
    // the data of the last pictures can be read, but not decoded. Of the 20, number 3 lies well
    // before that place, 18 and 19 within it.
    file.seek(size * 7 / 10);
    file.write(QByteArray(int(size - size * 7 / 10), 0));
    file.close();

    MediaDecoder decoder{LayerContext()};
    Pictures pictures(decoder);
    ASSERT_TRUE(decoder.open(path));
    EXPECT_EQ(pictures.get(3), 3);
    // For 18 no answer comes, as the sequence is still 0. The last one, 19, is answered with a
    // Frame that has the sequence of the request but no picture.
    EXPECT_EQ(pictures.get(18), -1);
    EXPECT_EQ(pictures.last.sequence, 0u);
    EXPECT_EQ(pictures.get(19, FrameAction::STOP_BLACK), -1);
    EXPECT_EQ(pictures.last.sequence, 1u);
}

TEST(MediaDecoder, ShowsAStillAsOftenAsItIsAskedFor)
{
    const ClipFolder folder;
    for (const char *name : {"still.png", "still.jpg", "still.bmp"}) {
        MediaDecoder decoder{LayerContext()};
        Pictures pictures(decoder);
        ASSERT_TRUE(decoder.open(folder.make(name, "-vf trim=start_frame=5 -frames:v 1")));
        EXPECT_EQ(decoder.info().frameCount, 1u);
        for (int i = 0; i < 20; i++) {
            // Emptied each round, so that a picture from the round before can't pass for a new
            // one. The file is at its end after one picture, and the other nineteen requests must
            // be answered all the same.
            pictures.last = {};
            decoder.seekToAndGet(request(0, FrameAction::STOP));
            ASSERT_TRUE(pictures.last.frame) << name;
        }
        EXPECT_EQ(pictures.error, 0);
    }
}

// Who turns through large ones opens many in vain. What is read then would fill the memory.
TEST(MediaDecoder, TakesAPhotoFromTheDiskOnlyWhenItIsPrepared)
{
    const ClipFolder folder;
    for (const char *name : {"photo.png", "photo.bmp"}) {
        QFile file(
            folder.make(name, "-vf trim=start_frame=5,pad=160:90,noise=alls=40 -frames:v 1 -pix_fmt gray"));
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        const QByteArray whole = file.readAll();
        // During open() the file holds half of the photo, and the whole is back before prepare().
        // A decoder that kept the bytes from open() would have a torn picture or none. close() has
        // to come first, as it writes out what QFile still buffers.
        file.resize(whole.size() / 2);
        MediaDecoder decoder{LayerContext()};
        Pictures pictures(decoder);
        ASSERT_TRUE(decoder.open(file.fileName()));
        file.seek(0);
        file.write(whole);
        file.close();
        EXPECT_EQ(decoder.prepare(0), QSize(160, 90)) << name;
        EXPECT_EQ(pictures.get(0), 5) << name;
    }
}

// Phones put a smaller one there, and some programs leave the rest of a larger file.
TEST(MediaDecoder, APhotoWithAnotherOneBehindItIsNoFilm)
{
    const ClipFolder folder;
    const QString encoder = "-vf trim=start_frame=%1,pad=160:90,noise=alls=40 -frames:v 1 -pix_fmt gray";
    const QString jpeg = folder.make("5.jpg", encoder.arg(5)), png = folder.make("5.png", encoder.arg(5)),
                  other = folder.make("9.jpg", encoder.arg(9));
    // The first entry spells out std::pair because the type of the list is deduced from it. The
    // photo in front shows a 5 and the one behind it a 9, so the number tells which was decoded.
    for (const auto &[photo, name] : {std::pair(jpeg, "phone.jpg"), {jpeg, "phone.jfif"}, {png, "cut.png"}}) {
        QFile whole(folder.path(name));
        ASSERT_TRUE(whole.open(QIODevice::WriteOnly));
        for (const QString &part : {photo, other}) {
            QFile file(part);
            ASSERT_TRUE(file.open(QIODevice::ReadOnly));
            whole.write(file.readAll());
        }
        whole.close();
        MediaDecoder decoder{LayerContext()};
        Pictures pictures(decoder);
        ASSERT_TRUE(decoder.open(whole.fileName()));
        EXPECT_EQ(decoder.info().frameCount, 1u) << name;
        for (int i = 0; i < 3; i++)
            EXPECT_EQ(pictures.get(0), 5) << name;
    }
}

TEST(MediaDecoder, HandsOverSoundBesideThePictures)
{
    const ClipFolder folder;
    MediaDecoder decoder{LayerContext()};
    Pictures pictures(decoder);
    ASSERT_TRUE(decoder.open(folder.makeWithSound("clip.mov", "-c:v libx264 -g 30 -c:a pcm_s16le")));
    EXPECT_EQ(decoder.info().mode(), MediaMode::VIDEO_AND_AUDIO);

    // Played from 0, it is whole.
    for (int number = 0; number < 50; number++)
        pictures.get(number, number == 49 ? FrameAction::RESTART : FrameAction::CONTINUE);
    // The blocks must join from 0 on, to within 50 µs. 50 pictures of 40 ms make 2 s, of which
    // more than 1.9 have to be there.
    Pts_us end = 0;
    for (const Frame &block : pictures.sound) {
        ASSERT_EQ(block.kind, FrameKind::AUDIO);
        EXPECT_NEAR(block.start, end, 50);
        end = block.end;
    }
    EXPECT_GT(end, 1'900'000);

    // The loop is marked, and so is a jump. Behind it comes the sound of the picture's own time.
    pictures.sound.clear();
    // RESTART on picture 49 announced the loop, so this return is marked LOOP. The step to 75
    // wasn't announced and gives a JUMP. Its sound starts at 75 * 40'000 = 3'000'000 µs; 76 is
    // asked for as well, so that a block has come behind the mark.
    EXPECT_EQ(pictures.get(0), 0);
    ASSERT_FALSE(pictures.sound.empty());
    EXPECT_EQ(pictures.sound.front().kind, FrameKind::LOOP);
    pictures.sound.clear();
    EXPECT_EQ(pictures.get(75), 75);
    pictures.get(76);
    ASSERT_GT(pictures.sound.size(), 1u);
    EXPECT_EQ(pictures.sound[0].kind, FrameKind::JUMP);
    EXPECT_NEAR(pictures.sound[1].start, 3'000'000, 50'000);
}

// As when the screen was held up.
TEST(MediaDecoder, PicturesThatAreLeftOutCostNoSound)
{
    const ClipFolder folder;
    for (const QString encoder : {"-c:v mjpeg -c:a pcm_s16le", "-c:v libx264 -g 10 -bf 2 -c:a pcm_s16le",
                                  "-c:v mpeg2video -q:v 2 -g 1 -c:a pcm_s16le"}) {
        MediaDecoder decoder{LayerContext()};
        Pictures pictures(decoder);
        ASSERT_TRUE(decoder.open(folder.makeWithSound("clip.mov", encoder, 50)));
        // Steps of up to six pictures, as from 10 to 16, must not count as a jump: the blocks are
        // plain AUDIO and join each other. Picture 18 is due at 18 * 40'000 = 720'000 µs, so the
        // sound has to reach past 700'000.
        for (const int number : {0, 1, 3, 4, 9, 10, 16, 17, 18})
            EXPECT_EQ(pictures.get(number), number) << qPrintable(encoder);
        Pts_us end = 0;
        for (const Frame &block : pictures.sound) {
            ASSERT_EQ(block.kind, FrameKind::AUDIO) << qPrintable(encoder);
            EXPECT_NEAR(block.start, end, 50) << qPrintable(encoder);
            end = block.end;
        }
        EXPECT_GT(end, 700'000) << qPrintable(encoder);
    }
}

TEST(MediaDecoder, LeavesOutSoundThatItCannotPlayBesidePictures)
{
    const ClipFolder folder;
    const QString clip = folder.makeWithSound("clip.mov", "-c:v mjpeg -c:a aac", 10);
    MediaDecoder decoder{LayerContext()};
    // One clip, opened in three ways: by default the AAC sound is left out beside the pictures,
    // the second argument makes its codec known, and the third opens the sound alone.
    ASSERT_TRUE(decoder.open(clip));
    EXPECT_EQ(decoder.info().mode(), MediaMode::VIDEO);
    ASSERT_TRUE(decoder.open(clip, true));
    EXPECT_EQ(decoder.info().audioCodec, AV_CODEC_ID_AAC);
    ASSERT_TRUE(decoder.open(clip, false, true));
    EXPECT_EQ(decoder.info().mode(), MediaMode::AUDIO);
}

TEST(MediaDecoder, ReadsAndSeeksSoundAlone)
{
    const ClipFolder folder;
    const QString cover = folder.make("cover.png", "-frames:v 1");
    const QString song = folder.makeSound(
        "song.mp3", "-i " + cover + " -map 0 -map 1 -c:v copy -disposition:v attached_pic", 2);
    LogCapture log;
    MediaDecoder decoder{LayerContext()};
    ASSERT_TRUE(decoder.open(song));
    EXPECT_EQ(decoder.info().mode(), MediaMode::AUDIO);
    EXPECT_TRUE(log.lines().join('\n').contains("contains an attached picture that won't be displayed."));

    const auto seconds_left = [&] {
        int samples = 0;
        for (Frame block = decoder.getAudioFrame(); block.kind != FrameKind::END;
             block = decoder.getAudioFrame())
            samples += block.frame->nb_samples;
        return samples / 48000.0;
    };
    EXPECT_NEAR(seconds_left(), 2, 0.06);
    // Both seeks start at the end of the song, which must not keep the decoder from going on. From
    // 1.5 s, 0.5 of the 2 s remain. The margin of 0.06 s is two and a half MP3 frames of 1152
    // samples, 24 ms each at 48 kHz.
    EXPECT_TRUE(decoder.audioSeek(1'500'000));
    EXPECT_NEAR(seconds_left(), 0.5, 0.06);
    EXPECT_TRUE(decoder.audioSeek(0));
    EXPECT_NEAR(seconds_left(), 2, 0.06);
}

TEST(MediaDecoder, ADamagedSpotDoesNotEndASong)
{
    const ClipFolder folder;
    const QString path = folder.makeSound("song.mp3", "-b:a 128k", 4);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    file.seek(file.size() / 2);
    // At 128 kbit/s the 4 s take about 64'000 bytes, so 2000 of them are an eighth of a second.
    // The blocks must go on behind it; end keeps the time of the last one before END.
    file.write(QByteArray(2000, 'x'));
    file.close();

    MediaDecoder decoder{LayerContext()};
    ASSERT_TRUE(decoder.open(path));
    Pts_us end = 0;
    for (Frame block = decoder.getAudioFrame(); block.kind != FrameKind::END; block = decoder.getAudioFrame())
        end = block.end;
    EXPECT_GT(end, 3'800'000);
}

TEST(MediaDecoder, GivesUpOnWhatItCannotRead)
{
    const ClipFolder folder;
    MediaDecoder decoder{LayerContext()};
    Pictures pictures(decoder);
    EXPECT_FALSE(decoder.open(folder.path("missing.mov")));
    EXPECT_EQ(pictures.error, AVERROR(ENOENT));

    const QString path = folder.make("clip.mov", "-c:v mjpeg", 10);
    ASSERT_TRUE(decoder.open(path));
    pictures.error = 0;
    // The film has the numbers 0 to 9. Asking for one behind them closes the decoder, and reopen()
    // must find the file again without being given its path.
    EXPECT_EQ(pictures.get(11), -1);
    EXPECT_EQ(pictures.error, -1);
    EXPECT_FALSE(decoder.isOpen());

    ASSERT_TRUE(decoder.reopen());
    EXPECT_EQ(pictures.get(9), 9);
    // Picture 9 was the last, so each getFrame() fails. The decoder stays open through ten
    // failures; the eleventh closes it and reports the end of the file.
    for (int i = 0; i < 11; i++) {
        EXPECT_TRUE(decoder.isOpen());
        Frame frame;
        EXPECT_FALSE(decoder.getFrame(frame));
    }
    EXPECT_EQ(pictures.error, AVERROR_EOF);
    EXPECT_FALSE(decoder.isOpen());
}

TEST(MediaDecoder, KnowsInterlacedPicturesAndThoseThatBuildOnOthers)
{
    const ClipFolder folder;
    struct {
        const char *name, *encoder;
        bool keys, interlaced;
    } const clips[] = {{"keys.mov", "-c:v mjpeg", true, false},
                       {"long.mov", "-c:v libx264", false, false},
                       {"fields.mov", "-c:v mpeg2video -g 1 -flags +ildct+ilme -top 1", true, true}};
    for (const auto &clip : clips) {
        MediaDecoder decoder{LayerContext()};
        ASSERT_TRUE(decoder.open(folder.make(clip.name, clip.encoder, 20), true));
        EXPECT_EQ(decoder.allKeyFrames(), clip.keys) << clip.name;
        EXPECT_EQ(decoder.isInterlaced(), clip.interlaced) << clip.name;
    }
}

TEST(MediaDecoder, LeavesOutFramesWhenItIsLate)
{
    const ClipFolder folder;
    QThread thread;
    MediaDecoder decoder{LayerContext()};
    ASSERT_TRUE(decoder.open(folder.make("clip.mov", "-c:v mjpeg", 30)));
    std::vector<int> shown;
    QObject::connect(&decoder, &MediaDecoder::newFrame,
                     [&](const Frame &frame) { shown.push_back(numberShown(frame.frame.get())); });
    // Qt must know the type to queue a Frame for another thread. moveToThread() has to come before
    // the requests, or they would be carried out here at once instead of waiting together.
    qRegisterMetaType<Frame>("Frame");
    decoder.moveToThread(&thread);
    for (int number = 0; number < 20; number++)
        emit decoder.seekToAndGetFrameRequest(request(number, FrameAction(number % 5))); // of every kind
    // Queued behind the requests, so the thread quits after them. As it starts when all of them
    // are waiting, the decoder is late from the beginning. shown is filled in that thread and read
    // after wait(), so it needs no lock.
    QMetaObject::invokeMethod(
        &decoder, [&] { thread.quit(); }, Qt::QueuedConnection);
    thread.start();
    thread.wait();
    EXPECT_EQ(shown, (std::vector<int>{18, 19}));
}
