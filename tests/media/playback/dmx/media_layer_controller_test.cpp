/*
 * Checks what the controller of a media layer makes of its levels: which files it opens, which
 * settings it passes to the renderer, and when. The renderer and the layer's openStream signal
 * write into one list of calls, so a test can compare both what happened and in which order.
 * send() changes some of the 50 lasting channels and gives back what followed, while
 * libraryChanged() brings news about the files. Openings and mask images finish later, so tests
 * wait for their effects with waitFor().
 */
#include "media/src/playback/dmx/media_layer_controller.h"

#include "media/src/library/media_library.h"
#include "media/src/playback/layer/media_layer.h"
#include "media/src/playback/layer/null_pixel_layer.h"
#include "tests/support/log_capture.h"
#include "tests/support/media/clip.h"
#include "tests/support/media_files.h"

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <gtest/gtest.h>

extern "C" {
#include <libavutil/log.h>
}

// Writes down how the picture is to look.
class Look : public NullPixelLayer
{
public:
    // Keeps a reference to the fixture's list, so that drawing and opening end up in one order.
    explicit Look(QStringList &calls) : calls(calls) {}
    void setColourEffect(int effect, int p1, int p2, int p3, float red, float green, float blue) override
    {
        calls += QStringLiteral("colour %1 %2 %3 %4 %5 %6 %7")
                     .arg(effect)
                     .arg(p1)
                     .arg(p2)
                     .arg(p3)
                     .arg(red)
                     .arg(green)
                     .arg(blue);
    }
    void setBlendMode(int mode) override { calls += QStringLiteral("blend %1").arg(mode); }
    void setPhysicalEffect(int effect, int p1, int p2, int p3) override
    {
        calls += QStringLiteral("effect %1 %2 %3 %4").arg(effect).arg(p1).arg(p2).arg(p3);
    }
    void setTile(int mode) override { calls += QStringLiteral("tile %1").arg(mode); }
    void setMaskIntensity(float level) override { calls += QStringLiteral("mask %1").arg(level); }
    void setInvertMask(bool on) override { calls += QStringLiteral("invert %1").arg(on); }
    // The width tells a real mask, 4 pixels wide here, from an empty image, which gives "load 0".
    void loadMask(const QImage &image) override
    {
        calls += QStringLiteral("load %1").arg(image.width());
        mask = image.size();
    }
    QSize maskSize() const override { return mask; }
    // Noted as well, since its place in the list shows which settings were in force when the
    // picture was drawn.
    void render(const QMatrix4x4 &, SequenceNumber) override { calls += "draw"; }

private:
    QStringList &calls;
    QSize mask;
};

class MediaLayerControllerTest : public testing::Test
{
protected:
    MediaLayerControllerTest()
    {
        // FFmpeg would complain about files that are films by name only.
        av_log_set_level(AV_LOG_QUIET);
        data.write("show/media/index.csv", "12,0,none,none,4\n" +
                                               makeMedia(data, "012_Concert", "007_sunset.mov") +
                                               makeMedia(data, "012_Concert", "008_rain.mov") +
                                               makeMedia(data, "012_Concert", "009_song.wav") +
                                               makeMedia(data, "012_Concert", "010_mask.png"));
        // The index entry needs an image that can be read; its width is the 4 in "load 4".
        QImage(4, 4, QImage::Format_RGB32).save(data.path("show/media/012_Concert/010_mask.png"));
        library = std::make_unique<MediaLibrary>(data.path("show/media/index.csv"));
        layer.setRenderer(new Look(calls));
        controller = std::make_unique<MediaLayerController>(LayerContext(0, nullptr), &layer, library.get());
        QObject::connect(&layer, &MediaLayer::openStream,
                         [this](const QString &path) { calls += "open " + path.section('/', -1); });
        // Comes when an opening has ended, with a real film as well as without one; send() waits
        // for it.
        QObject::connect(&layer, &MediaLayer::mediaMode, [this] { closed = true; });
        // Full levels for a visible layer: intensity, red, green, blue, the three bytes of the end
        // frame and the mask intensity.
        for (const int channel : {1, 14, 15, 16, 27, 28, 29, 35})
            levels[channel - 1] = char(255);
        // Folder 12, file 7, play mode 2. The first levels count as changes, so this call takes
        // them out of the way and the tests see only what differs from them.
        send({{22, 12}, {23, 7}, {32, 2}});
    }

    // Sets channels, counted from 1, and tells what that did.
    QStringList send(std::initializer_list<std::pair<int, int>> channels)
    {
        for (const auto &[channel, level] : channels)
            levels[channel - 1] = char(level);
        // Forgets what earlier calls did but not their levels, so a test names only the channels
        // that move.
        calls.clear();
        controller->dmxChanged(levels);
        if (!calls.filter("open").isEmpty()) { // no film, so it is closed soon
            // Reset after dmxChanged(), so that a mediaMode sent during that call doesn't end the
            // wait.
            closed = false;
            EXPECT_TRUE(waitFor([this] { return closed; }));
        }
        return calls;
    }

    DataDirectory data;
    QStringList calls;
    bool closed = false;
    std::unique_ptr<MediaLibrary> library;
    MediaLayer layer{LayerContext(0, nullptr)};
    // Declared after the layer and the library it works with, so it is destroyed before them.
    std::unique_ptr<MediaLayerController> controller;
    QByteArray levels = QByteArray(50, 0);
};

TEST_F(MediaLayerControllerTest, PassesOnWhatHasChanged)
{
    // The fixture has sent the same levels already.
    EXPECT_EQ(send({}), QStringList());
    // Channel 26 is the low byte of the start frame. It changes together with the file and must
    // not cause a second opening.
    EXPECT_EQ(send({{23, 8}, {26, 9}}), QStringList("open 008_rain.mov"));
    EXPECT_EQ(send({{14, 0}}), QStringList("colour 0 0 0 0 0 1 1"));
    // Effect and parameter go into one colour call: effect 3, third parameter 77, and red still 0
    // from the step before.
    EXPECT_EQ(send({{17, 3}, {20, 77}, {21, 2}}), QStringList({"colour 3 0 0 77 0 1 1", "blend 2"}));
    EXPECT_EQ(send({{43, 1}, {46, 5}, {12, 4}}), QStringList({"effect 1 0 0 5", "tile 4"}));
    // Intensity and inversion wait for the image of the new mask, otherwise they would already act
    // on the mask before it.
    EXPECT_EQ(send({{36, 12}, {37, 10}, {35, 0}, {38, 1}}), QStringList());
    EXPECT_TRUE(waitFor([this] { return calls == QStringList({"load 4", "mask 0", "invert 1"}); }));
    // The folder has no file 11, so the mask is taken away at once, without a wait.
    EXPECT_EQ(send({{37, 11}}), QStringList("load 0"));
}

TEST_F(MediaLayerControllerTest, ASoundFileBeginsAsLoudAsItsCueSays)
{
    const LogCapture log;
    // The volume is read from the last word of a log line, which needs this level.
    Logger::instance()->setLevelEnabled(LEVEL_AUDIO, true);
    // Intensity 128 is 0.5. Gain 26 is about 1, as 128 there is 5. Together they make about 0.51,
    // within the tolerance of 0.03.
    levels[1 - 1] = char(128);
    levels[23 - 1] = 9;
    levels[41 - 1] = 26; // as recorded
    MediaLayer other{LayerContext(1, nullptr)};
    other.playLooped({});
    QThread::msleep(20); // a busy computer takes its time from layer to layer
    controller->dmxChanged(levels);
    const auto begun = [&] { return log.lines().filter("AudioPlayback::play"); };
    ASSERT_TRUE(waitFor([&] { return !begun().isEmpty(); }));
    EXPECT_NEAR(begun()[0].section(' ', -1).toDouble(), 0.5, 0.03) << qPrintable(begun()[0]);
}

TEST_F(MediaLayerControllerTest, APictureKeepsItsLookUntilTheNextIsThere)
{
    const ClipFolder clips;
    const QString film = data.path("show/media/012_Concert/008_rain.mov");
    // QFile::copy() doesn't overwrite, so the file that is no film has to go first.
    QFile::remove(film);
    QFile::copy(clips.make("film.mov", "-c:v mjpeg", 10), film);
    send({{23, 8}});
    SequenceNumber sequence = 0;
    // A frame takes a while to be ready, so this asks until one is drawn. From then on there is a
    // picture whose look can be kept.
    ASSERT_TRUE(waitFor([&] {
        layer.prepareFrame(++sequence, LayerIndex(0));
        layer.render({}, sequence);
        return calls.contains("draw");
    }));

    calls.clear();
    levels[14 - 1] = 0; // red
    levels[23 - 1] = 7; // no film
    // Not send(), which would wait for the end of the opening: the moment before it is the one in
    // question.
    controller->dmxChanged(levels);
    layer.render({}, ++sequence);
    // No colour call between the two: the old picture is still drawn with its red. The new colour
    // follows once the opening has ended.
    EXPECT_EQ(calls, QStringList({"open 007_sunset.mov", "draw"}));
    EXPECT_TRUE(waitFor([this] { return calls.contains("colour 0 0 0 0 0 1 1"); }));
}

TEST_F(MediaLayerControllerTest, StartsAgainWhenTheLayerComesUp)
{
    const QStringList opened("open 007_sunset.mov");
    EXPECT_EQ(send({{1, 0}}), QStringList());
    EXPECT_EQ(send({{1, 128}}), QStringList()); // not in "Loop"
    // Mode 10 begins anew only when the intensity leaves 0: from 128 to 64 or 64 to 128 nothing
    // happens, from 0 to 64 the file is opened.
    send({{32, 10}});
    EXPECT_EQ(send({{1, 64}}), QStringList());
    EXPECT_EQ(send({{1, 0}}), QStringList());
    EXPECT_EQ(send({{1, 64}}), opened);
    EXPECT_EQ(send({{1, 128}}), QStringList());
    send({{1, 0}});
    // Coming up and a new file are two reasons to open, but there must be one opening.
    EXPECT_EQ(send({{1, 128}, {23, 8}}), QStringList("open 008_rain.mov")); // once
}

TEST_F(MediaLayerControllerTest, AFilmBeginsOnceAndWithItsMaskWhenTheirDiskComesLaterThanTheCue)
{
    // Unlike send() this doesn't wait, so it shows what the news causes at once.
    const auto hear = [this] {
        calls.clear();
        controller->libraryChanged();
        return calls;
    };
    const QDir folders(data.path("show/media"));
    const QByteArray late =
        makeMedia(data, "013_Late", "001_late.mov") + makeMedia(data, "013_Late", "002_mask.png");
    ASSERT_TRUE(QImage(4, 4, QImage::Format_RGB32).save(folders.filePath("013_Late/002_mask.png")));
    data.write("show/media/index.csv", late);
    // The index still names the files, but their folder is away, as with a disk that isn't there
    // yet.
    ASSERT_TRUE(QDir().rename(folders.filePath("013_Late"), data.path("away")));
    library->reload();
    // The cue can't be carried out now. It has to be remembered, because no further levels come in
    // this test.
    EXPECT_EQ(send({{22, 13}, {23, 1}, {36, 13}, {37, 2}}), QStringList());
    EXPECT_EQ(hear(), QStringList());
    ASSERT_TRUE(QDir().rename(data.path("away"), folders.filePath("013_Late")));
    library->reload();
    EXPECT_EQ(hear(), QStringList("open 001_late.mov"));
    // A second report must neither open the film again nor read the mask twice, so a single "load
    // 4" is all that may follow.
    hear(); // while the mask is read
    EXPECT_TRUE(waitFor([this] { return !calls.isEmpty(); }));
    EXPECT_EQ(calls, QStringList("load 4"));
    EXPECT_EQ(hear(), QStringList());

    // The number 13 stays, but the path changes: the film is opened at its new place, and the next
    // report leaves it alone.
    ASSERT_TRUE(QDir().rename(folders.filePath("013_Late"), folders.filePath("013_Tour")));
    library->reload();
    EXPECT_EQ(hear(), QStringList("open 001_late.mov")) << "it isn't where it was";
    EXPECT_EQ(hear(), QStringList());
}

// For weeks nobody may call it anew.
TEST_F(MediaLayerControllerTest, AFilmThatIsReplacedWhileItLoopsIsTakenAnew)
{
    const ClipFolder clips;
    const QString film = data.path("show/media/012_Concert/008_rain.mov");
    // With an age of 60 the copy passes for a finished file.
    const auto replace_by = [&](const QString &other) {
        QFile::remove(film);
        QFile::copy(other, film);
        setAge(film, 60);
    };
    // Expecting false costs the whole wait, hence the short default. Where true is expected, the
    // limit is long, as the new file may have to be tried first.
    const auto is_taken_anew = [&](int longest = 500) {
        calls.clear();
        controller->libraryChanged();
        return waitFor([this] { return !calls.filter("open").isEmpty(); }, longest);
    };
    replace_by(clips.make("first.mov", "-c:v mjpeg", 10));
    send({{23, 8}});
    // The file is still the one that was opened, so the report alone changes nothing.
    EXPECT_FALSE(is_taken_anew());
    replace_by(clips.make("second.mov", "-c:v mjpeg", 20));
    EXPECT_TRUE(is_taken_anew(10000));
    // The next step must not begin while this opening is under way.
    ASSERT_TRUE(waitFor([this] { return !layer.isOpening(); }));
    EXPECT_FALSE(is_taken_anew());

    QFile::copy(clips.path("first.mov"), clips.path("half.mov"));
    // Half a film stands for a copy that hasn't been completed.
    QFile::resize(clips.path("half.mov"), QFileInfo(clips.path("half.mov")).size() / 2);
    replace_by(clips.path("half.mov"));
    EXPECT_FALSE(is_taken_anew()) << "the layer would turn black";
    replace_by(clips.path("first.mov"));
    setAge(film, 0); // it may still grow
    EXPECT_TRUE(is_taken_anew(10000));
    ASSERT_TRUE(waitFor([this] { return !layer.isOpening(); }));

    // Two lengths, so that the second song differs from the first and counts as a replacement too.
    for (const double seconds : {1, 2}) { // a song has no picture to try
        replace_by(clips.makeSound("song.mov", "-c:a pcm_s16le", seconds));
        EXPECT_TRUE(is_taken_anew(10000)) << seconds;
        ASSERT_TRUE(waitFor([this] { return !layer.isOpening(); }));
    }

    send({{32, 0}}); // "Once" isn't to begin again by itself
    replace_by(clips.path("second.mov"));
    EXPECT_FALSE(is_taken_anew());
}

TEST_F(MediaLayerControllerTest, AnotherFilmWithTheNumberOfALoopWaitsUntilItIsCalled)
{
    const ClipFolder clips;
    const QString folder = data.path("show/media/012_Concert/");
    const auto put = [&](const QString &clip, const QString &name) {
        QFile::remove(folder + name);
        QFile::copy(clip, folder + name);
        setAge(folder + name, 60);
    };
    // Gives number 8 of folder 12 another file name and reports it, without a new cue.
    const auto opens_by_itself = [&](const QString &name, int longest = 500) {
        library->add(12, 8, "thumb_012_008.jpg", "rain", 320, 240, 10, 25, name);
        calls.clear();
        controller->libraryChanged();
        return waitFor([this] { return !calls.filter("open").isEmpty(); }, longest);
    };
    put(clips.make("loop.mov", "-c:v mjpeg", 10), "008_rain.mov");
    send({{23, 8}});
    ASSERT_TRUE(waitFor([this] { return !layer.isOpening(); }));
    // Number 8 now means another film, but the file of the loop is still there, so the loop goes
    // on.
    put(clips.make("other.mov", "-c:v mjpeg", 20), "008_snow.mov");
    EXPECT_FALSE(opens_by_itself("008_snow.mov"));

    // The loop may get another name while it plays, and a new version after that.
    QFile::rename(folder + "008_rain.mov", folder + "008_long_rain.mov");
    EXPECT_FALSE(opens_by_itself("008_long_rain.mov"));
    // The controller must have followed the loop to its new name, or this new version would go
    // unnoticed.
    put(clips.path("other.mov"), "008_long_rain.mov");
    EXPECT_TRUE(opens_by_itself("008_long_rain.mov", 10000));
}

TEST_F(MediaLayerControllerTest, PlacesPictureAndMask)
{
    // Position X at 192 is half way from the middle to the edge, 0.5, for which the matrix holds
    // 1. Scale and rotation at 128 are in their middle: scale 1 and no turn.
    send({{2, 192}, {6, 128}, {8, 128}, {10, 128}});
    const QMatrix4x4 matrix = layer.pictureGeometry()->matrix();
    EXPECT_NEAR(matrix(0, 3), 1, 0.02);
    EXPECT_NEAR(matrix(0, 0), 1, 0.01);
    // Channel 39 belongs to the mask, so the mask's geometry is asked. The minus sign is its
    // mirrored x axis.
    send({{39, 1}}); // mirrored
    EXPECT_NEAR(layer.maskGeometry()->matrix()(0, 0), -1, 0.01);
}
