/*
 * Plays small generated clips through real media layers and reads off which frame a window would
 * show. Screen stands in for the renderer and notes what is uploaded and drawn, while the fixture
 * keeps the latest signals of the layer in its fields. ask() requests a frame as the clock would,
 * draw() renders, and tick() and play() combine both into lists of frame numbers. Files open and
 * decode in their own time, so the tests wait for a state instead of relying on delays. A second
 * fixture adds another layer for cues that concern two at once.
 */
#include "media/src/playback/layer/media_layer.h"

#include "media/src/playback/layer/null_pixel_layer.h"
#include "tests/support/media/clip.h"
#include "tests/support/media/sound_server.h"
#include "tests/support/log_capture.h"
#include "tests/support/media_files.h"

#include <QElapsedTimer>
#include <gtest/gtest.h>
#include <set>
#include <sys/stat.h>
#include <utility>

// Writes down what a window would show.
class Screen : public NullPixelLayer
{
public:
    void newFrame(const Frame &frame) override
    {
        shown = numberShown(frame.frame.get());
        uploads++;
    }
    void render(const QMatrix4x4 &matrix, SequenceNumber) override
    {
        // An upload alone isn't seen. The number counts as drawn only when the layer calls this,
        // and draw() sets it to -1 beforehand.
        drawn = shown;
        placement = matrix;
        // Called last, so that a test can look at the placement, the intensity and the mask with
        // which this very picture is drawn.
        onDraw();
    }
    void setImageIntensity(float level) override { intensity = level; }
    void loadMask(const QImage &image) override { mask = image.size(); }
    QSize maskSize() const override { return mask; }
    void setEnabled(bool on) override { enabled = on; }
    bool isEnabled() const override { return enabled; }

    bool enabled = false;
    int shown = -1;
    int drawn = -1;
    int uploads = 0;
    float intensity = 0;
    QSize mask;
    std::function<void()> onDraw = [] {};
    QMatrix4x4 placement;
};

class MediaLayerTest : public testing::Test
{
protected:
    MediaLayerTest()
    {
        layer.setRenderer(screen);
        layer.setIntensity(1);
        QObject::connect(&layer, &MediaLayer::mediaMode, [this](LayerIndex, MediaMode now) { mode = now; });
        QObject::connect(&layer, &MediaLayer::playbackStatus,
                         [this](LayerIndex, const PlaybackStatus &now, float) { status = now; });
        QObject::connect(&layer, &MediaLayer::speedChange,
                         [this](const LayerContext &, float now) { period = now; });
        QObject::connect(&layer, &MediaLayer::renderingVideoFrame,
                         [this](const Frame &now) { timesShown = now; });
        QObject::connect(&layer, &MediaLayer::reportTimecode, [this](long now) { timecode = now; });
    }

    void choose(const QString &path, PlayMode playMode, int start = 0, int end = -1, int number = 0)
    {
        // Else the mode of the clip before would end the wait below at once.
        mode = MediaMode::NONE;
        layer.setMedia(path, start, end, playMode, false, 1, number);
        ASSERT_TRUE(waitFor([this] { return mode != MediaMode::NONE; }));
    }

    // Returns the number under which the frame was asked for, because draw() counts on and the
    // caller has to recognise its own frame.
    SequenceNumber ask()
    {
        layer.currentFrame(++sequence, 0);
        layer.prepareFrame(sequence, LayerIndex(2));
        return sequence;
    }

    // Lets the clock ask for a frame, and draws until that is there: its number, or -1 when nothing is drawn.
    int tick()
    {
        // The picture is there once the layer reports the number that was asked for. Until then
        // draw() may repeat the old picture, which must not be taken for the new one.
        const SequenceNumber asked = ask();
        waitFor(
            [&] { return timesShown.sequence == asked || (draw() >= 0 && timesShown.sequence == asked); });
        return screen->drawn;
    }

    // The same for a frame that has to pass unseen.
    bool passesInTheDark(uint32_t number)
    {
        ask();
        // Nothing may be drawn, while the status shows that the clip counts on.
        return waitFor([&] { return draw() < 0 && status.current == number; });
    }

    int draw()
    {
        screen->drawn = -1;
        layer.render({}, ++sequence);
        return screen->drawn;
    }

    // Ends early when the period is 0, as the layer then wants no further frames. A test can so
    // ask for more than it expects: play(9) gives three numbers for a range of three that is
    // played once.
    std::vector<int> play(int most)
    {
        std::vector<int> numbers;
        for (int i = 0; i < most && period != 0; i++)
            numbers.push_back(tick());
        return numbers;
    }

    ClipFolder clips;
    Screen *screen = new Screen;
    MediaLayer layer{LayerContext(2, nullptr)};
    // Goes up with each request and each drawing. Where a test hands over the same number twice,
    // it means the same frame for another target.
    SequenceNumber sequence = 0;
    MediaMode mode = MediaMode::NONE;
    PlaybackStatus status;
    Frame timesShown;
    // Milliseconds from one frame to the next: 40 at normal speed, 80 at half of it, 0 when the
    // clip stands. -1 means that nothing was reported yet.
    float period = -1;
    long timecode = -1;
};

using Numbers = std::vector<int>;

TEST_F(MediaLayerTest, DrawsTheFramesOfTheRange)
{
    const QString clip = clips.make("007_clip.mov", "-c:v mjpeg", 60);
    layer.timecodeSource = true;
    choose(clip, PlayMode::ONCE, 48, 50, 2);
    EXPECT_EQ(period, 40);
    EXPECT_EQ(play(9), (Numbers{48, 49, 50}));
    EXPECT_STREQ(status.name, "007_clip.mov");
    EXPECT_EQ(status.start, 48u);
    EXPECT_EQ(status.current, 50u);
    EXPECT_EQ(status.end, 50u);
    EXPECT_EQ(status.count, 60u);
    // Hundredths of a second, with the number of the clip as the hour: 2 * 360'000, and 200 for
    // frame 50, which is 2 seconds in at 40 ms each.
    EXPECT_EQ(timecode, 720'200);

    // The held frame stays, and needs no further upload.
    const int uploads = screen->uploads;
    EXPECT_EQ(draw(), 50);
    EXPECT_EQ(draw(), 50);
    EXPECT_EQ(screen->uploads, uploads);
    // The clip has ended at 50. A later end lets it go on from there, and the new start doesn't
    // throw it back.
    layer.setStartFrame(10);
    layer.setEndFrame(52);
    EXPECT_EQ(play(9), (Numbers{50, 51, 52}));
}

// Else a console that follows the timecode plays cues of a place where nobody is.
TEST_F(MediaLayerTest, EachTimecodeIsOneOfTheClipThatIsSeen)
{
    const QString first = clips.make("first.mov", "-c:v mjpeg", 60);
    const QString photo = clips.make("photo.jpg", "-frames:v 1 -q:v 2", 1);
    layer.timecodeSource = true;
    choose(first, PlayMode::LOOP, 50, -1, 1);
    EXPECT_EQ(play(3), (Numbers{50, 51, 52}));
    std::set<long> times;
    QObject::connect(&layer, &MediaLayer::reportTimecode, [&](long now) { times.insert(now); });
    for (const auto &[file, number] : {std::pair(photo, 3), std::pair(first, 4)}) {
        layer.setMedia(file, 0, 9, PlayMode::LOOP, false, 1, number);
        ASSERT_TRUE(waitFor([&] {
            ask();
            draw();
            // The hour is the number of the clip, so this waits until the new one reports its
            // time.
            return timecode / 360'000 == number;
        }));
    }
    for (const long time : times) {
        const long hour = time / 360'000, part = time % 360'000;
        // The first clip loops from frame 50 to 59, which is 200 to 236. The others use frames 0
        // to 9, which is 0 to 36. The hour of one clip with the part of another falls outside
        // both.
        EXPECT_TRUE(hour == 1 ? part >= 200 && part < 240 : part < 40) << time;
    }
}

TEST_F(MediaLayerTest, TheFirstPictureHasItsOwnProportions)
{
    layer.setScreenSize({100, 1000});
    layer.onBuffersSwapped(0);
    choose(clips.make("clip.mov", "-c:v mjpeg", 10), PlayMode::LOOP);
    ASSERT_EQ(tick(), 0);
    // The clip fills the width of this narrow screen, so its height must be scaled down already
    // when it is drawn for the first time.
    EXPECT_FLOAT_EQ(screen->placement(0, 0), 1);
    EXPECT_LT(screen->placement(1, 1), 0.5);
}

// Others may be as wide as this one ("Stretch"), also before it is lit.
TEST_F(MediaLayerTest, AClipHasItsProportionsInTheDark)
{
    layer.setScreenSize({100, 1000});
    layer.setIntensity(0);
    choose(clips.make("clip.mov", "-c:v mjpeg", 10), PlayMode::LOOP);
    // No frame has been asked for, so the proportions must be known from opening the file.
    EXPECT_NEAR(layer.pictureGeometry()->stretchFactors().y, 0.02, 0.001);
}

TEST_F(MediaLayerTest, APictureStandsAsItWasUntilThatOfTheNextClipIsThere)
{
    layer.setScreenSize({100, 1000});
    choose(clips.make("wide.mov", "-c:v mjpeg", 10), PlayMode::LOOP);
    ASSERT_EQ(tick(), 0);
    ASSERT_EQ(tick(), 1);
    const QMatrix4x4 placement = screen->placement;

    // The numbers that are drawn until the next clip is there.
    const auto change_to = [this](const QString &clip, int start, float level) {
        std::set<int> numbers;
        bool asked = false;
        mode = MediaMode::NONE;
        layer.setMedia(clip, start, -1, PlayMode::LOOP, false, 1);
        layer.setIntensity(level);
        EXPECT_TRUE(waitFor([&] {
            // Asks once, and not before the new clip is open. The old clip gets no request, so its
            // picture has to stay at the same number.
            if (mode == MediaMode::VIDEO && !std::exchange(asked, true))
                ask();
            layer.onBuffersSwapped(0);
            return *numbers.insert(draw()).first == start;
        }));
        return numbers;
    };
    const QString next = clips.make("high.mov", "-c:v mjpeg -vf pad=80:160", 60);
    // Looks during the drawing itself: as long as picture 1 is on the screen, it must keep its
    // placement and its full intensity, although the cue has already set another level.
    screen->onDraw = [&] {
        EXPECT_TRUE(screen->shown != 1 || (screen->placement == placement && screen->intensity == 1));
    };
    EXPECT_EQ(change_to(next, 50, 0.5F), (std::set<int>{1, 50}));
    EXPECT_NE(screen->placement, placement);
    EXPECT_EQ(screen->intensity, 0.5F);

    // What goes dark with the change, or was dark before it, isn't seen again.
    layer.setIntensity(0);
    layer.setMedia(next, 53, -1, PlayMode::LOOP, false, 1);
    EXPECT_TRUE(waitFor([this] { return draw() == -1; }));
    ASSERT_TRUE(waitFor([this] { return !layer.isOpening(); }));
    draw();
    // Frame 53 was opened in the dark and must not flash up when the light comes with the next
    // clip, so there is nothing before 55.
    EXPECT_EQ(change_to(next, 55, 1), (std::set<int>{-1, 55}));
}

TEST_F(MediaLayerTest, AClipPlaysOnWhileTheNextOneOpens)
{
    choose(clips.make("clip.mov", "-c:v mjpeg", 10), PlayMode::LOOP);
    EXPECT_EQ(play(2), (Numbers{0, 1}));
    std::vector<float> gains;
    QObject::connect(layer.sound(), &AudioStream::gainPanChanged, [&](float gain) {
        gains.push_back(gain);
        // The gain of 0.3 is for the clip that plays, at picture 1. The 7 belongs to the next clip
        // and may come only when its picture 50 is uploaded.
        EXPECT_EQ(screen->shown, gain == 7 ? 50 : 1); // a large picture takes a while to the graphics card
    });
    layer.setAudioGainPan(0.3F, 0.5F);
    layer.setMedia(clips.make("next.mov", "-c:v mjpeg", 60), 50, -1, PlayMode::LOOP, false, 1);
    layer.setAudioGainPan(7, 0.5F);
    // The pause belongs to the next clip as well. The old one must still go on to frame 2 below.
    layer.setPlayMode(PlayMode::PAUSE);
    ask();
    while (draw() != 2) // no event is handled meanwhile, so the next clip can't begin
        QThread::msleep(1);
    EXPECT_EQ(gains, std::vector<float>{0.3F});

    mode = MediaMode::NONE;
    ASSERT_TRUE(waitFor([this] { return mode == MediaMode::VIDEO; }));
    // One picture and then a period of 0, as the next clip begins paused.
    EXPECT_EQ(play(5), Numbers{50});
    EXPECT_EQ(gains, (std::vector<float>{0.3F, 7}));
}

// Also when a cue that follows would bring the old picture back to light.
TEST_F(MediaLayerTest, GoesDarkWhateverOpens)
{
    const QString clip = clips.make("clip.mov", "-c:v mjpeg", 10);
    const QString next = clips.make("next.mov", "-c:v mjpeg", 60);
    // The layer goes dark once while the next file is still opening, and once when it is open but
    // hasn't been drawn.
    for (const bool has_opened : {false, true}) {
        choose(clip, PlayMode::LOOP);
        EXPECT_EQ(play(2), (Numbers{0, 1}));
        layer.setMedia(next, 0, -1, PlayMode::LOOP, false, 1);
        ASSERT_TRUE(waitFor([&] { return !layer.isOpening() == has_opened; }));
        layer.setMedia({}, 0, -1, PlayMode::LOOP, false, 1);
        EXPECT_TRUE(waitFor([this] { return draw() == -1; }, 200));
        layer.setMedia(next, 50, -1, PlayMode::LOOP, false, 1);
        // The old picture has gone and must not return while the new choice opens.
        EXPECT_EQ(draw(), -1);
        // The same file was chosen before with start 0, so the start tells which of the two
        // choices is there.
        ASSERT_TRUE(waitFor([this] { return !layer.isOpening() && status.start == 50; }));
        EXPECT_EQ(play(2), (Numbers{50, 51}));
    }
}

class TwoLayersTest : public MediaLayerTest
{
protected:
    TwoLayersTest()
    {
        other.setRenderer(otherScreen);
        for (MediaLayer *one : {&layer, &other})
            QObject::connect(one, &MediaLayer::mediaMode, [this](LayerIndex, MediaMode now) {
                // Notes the first clip that begins after startCue(), in whichever layer, and
                // ignores later ones.
                if (now != MediaMode::NONE && begunAfter < 0)
                    begunAfter = sinceCue.elapsed();
            });
    }

    // A layer doesn't wait for ever until another one's file is open, or turns out to be missing.
    void startCue()
    {
        sinceCue.start();
        begunAfter = -1;
    }
    bool hasBegunInTime() const { return begunAfter < ClipChange::TO_BEGIN; }

    int drawOther()
    {
        otherScreen->drawn = -1;
        // Takes the number of the current frame without counting on, so that both layers are drawn
        // as parts of one frame.
        other.render({}, sequence);
        // A picture at intensity 0 is drawn but not seen, and counts as nothing.
        return otherScreen->intensity > 0 ? otherScreen->drawn : -1;
    }

    // What both show. The clock asks for the next picture while this one is drawn.
    std::pair<int, int> tickBoth()
    {
        layer.currentFrame(++sequence, 0);
        other.currentFrame(sequence, 0);
        layer.prepareFrame(sequence + 1, LayerIndex(2));
        other.prepareFrame(sequence + 1, LayerIndex(3));
        screen->drawn = -1;
        layer.render({}, sequence);
        return {screen->intensity > 0 ? screen->drawn : -1, drawOther()};
    }

    const QString clip = clips.make("clip.mov", "-c:v mjpeg", 10);
    const QString next = clips.make("next.mov", "-c:v mjpeg", 60);
    const QString sound = clips.makeSound("song.wav", "", 1);
    Screen *otherScreen = new Screen;
    QElapsedTimer sinceCue;
    qint64 begunAfter = -1; // ms, the first of them
    MediaLayer other{LayerContext(3, nullptr)};
};

// Else the stage is black between two cues, or a mixture of both is seen.
TEST_F(TwoLayersTest, APictureStaysUntilAnotherLayerShowsTheNextOne)
{
    enum Change { DARK, NOTHING, SOUND, MISSING };
    const QString files[] = {{}, {}, sound, clips.path("missing.mov")};
    const auto show_both = [&](const QString &below, int number) {
        layer.setMedia(below, 0, -1, PlayMode::FIRST_FRAME, false, 1);
        other.setIntensity(1);
        other.setMedia(clip, 3, -1, PlayMode::FIRST_FRAME, false, 1);
        return waitFor([&] {
            ask();
            other.prepareFrame(sequence, LayerIndex(3));
            return draw() == number && drawOther() == 3;
        });
    };
    // The number holds four choices: i % 4 is the change, and the next three bits tell which layer
    // hears of the cue first, which is drawn first, and whether the lower layer was dark. So 13 is
    // NOTHING, told first, the other drawn first, not from the dark.
    for (int i = 0; i < 32; i++) {
        const auto change = Change(i % 4);
        const bool is_told_first = i / 4 % 2 > 0;
        const bool is_drawn_first = i / 8 % 2 > 0;
        const bool from_dark = i / 16 > 0;
        SCOPED_TRACE(i);
        ASSERT_TRUE(from_dark ? show_both({}, -1) : show_both(clip, 0));

        startCue();
        if (!is_told_first)
            layer.setMedia(next, 50, -1, PlayMode::FIRST_FRAME, false, 1);
        if (change == DARK)
            other.setIntensity(0);
        else
            other.setMedia(files[change], 0, -1, PlayMode::LOOP, false, 1);
        if (is_told_first)
            layer.setMedia(next, 50, -1, PlayMode::FIRST_FRAME, false, 1);
        EXPECT_TRUE(waitFor([&] {
            ask();
            other.prepareFrame(sequence, LayerIndex(3));
            ++sequence;
            // When the other layer is drawn first, it has to be gone already in the frame in which
            // the next picture is drawn after it.
            const int early = is_drawn_first ? drawOther() : 0;
            screen->drawn = -1;
            layer.render({}, sequence);
            const bool has_changed = screen->drawn == 50;
            const int other_shows = is_drawn_first ? early : drawOther();
            // The other picture must be there until the change and gone with it. On a slow
            // computer the layers may give up waiting, so frames past those limits aren't judged.
            if (has_changed ? hasBegunInTime() : !sinceCue.hasExpired(ClipChange::TO_LEAVE)) {
                EXPECT_EQ(other_shows, has_changed ? -1 : 3);
            }
            return has_changed;
        }));
    }
}

TEST_F(TwoLayersTest, ClipsThatAreLitInTurnLeaveNoGap)
{
    layer.setMedia(clip, 0, -1, PlayMode::LOOP, false, 1);
    other.setMedia(next, 0, -1, PlayMode::LOOP, false, 1);
    ASSERT_TRUE(waitFor([&] { return tickBoth().first >= 0 && !other.isOpening(); }));
    for (int i = 0; i < 12; i++) {
        const bool is_back = i % 2 > 0;
        layer.setIntensity(is_back ? 1 : 0);
        other.setIntensity(is_back ? 0 : 1);
        EXPECT_TRUE(waitFor([&] {
            const auto [first, second] = tickBoth();
            // One of the two has to be seen in each frame of the change, not only at its end.
            EXPECT_TRUE(first >= 0 || second >= 0) << i;
            // With i = 0, 1, 4, 5 and so on, the exchange is awaited to its end. With 2, 3, 6, 7 a
            // single frame passes before the next cue, which so meets layers that are still
            // changing.
            return i % 4 < 2 ? (first >= 0) == is_back && (second < 0) == is_back : true; // or sooner
        }));
    }
}

TEST_F(TwoLayersTest, AClipHasTheLevelThatCameWhileTheOneBeforeWent)
{
    other.setMedia(sound, 0, -1, PlayMode::LOOP, false, 1);
    QThread::msleep(20);
    ASSERT_TRUE(waitFor([&] { return tickBoth().second < 0; }));
    QCoreApplication::processEvents();
    layer.setMedia(next, 0, -1, PlayMode::LOOP, false, 1);
    // An empty choice, the level and the clip follow each other at once, before the song has left.
    // If the level were lost, the clip would play but drawOther() would give -1.
    other.setMedia({}, 0, -1, PlayMode::LOOP, false, 1);
    other.setIntensity(1);
    other.setMedia(clip, 3, -1, PlayMode::FIRST_FRAME, false, 1);
    EXPECT_TRUE(waitFor([&] { return tickBoth().second == 3; }, 3000));
}

// Else a mixture of both cues is seen until the slower file is open.
TEST_F(TwoLayersTest, ClipsOfOneCueBeginTogether)
{
    // The larger pictures make this file the slower one of the pair.
    const QString large = clips.make("large.mov", "-c:v mjpeg -vf pad=640:480", 60);
    Frame others_times;
    QObject::connect(&other, &MediaLayer::renderingVideoFrame, [&](const Frame &now) { others_times = now; });
    other.setIntensity(1);
    int begun_together = 0;
    for (int number = 1; number < 10; number++) {
        startCue();
        layer.setMedia(next, number, -1, PlayMode::FIRST_FRAME, false, 1);
        other.setMedia(large, number, -1, PlayMode::FIRST_FRAME, false, 1);
        ASSERT_TRUE(waitFor([&] {
            other.prepareFrame(sequence + 1,
                               LayerIndex(3)); // the other one's next frame was asked for before
            return tickBoth() == std::pair(number, number);
        }));
        if (hasBegunInTime()) {
            // Both first pictures must belong to the same request. This is required only of rounds
            // in which the files were open in time.
            EXPECT_EQ(timesShown.sequence, others_times.sequence);
            begun_together++;
        }
    }
    if (begun_together == 0)
        GTEST_SKIP() << "this computer is too busy to open a file in time";
}

TEST_F(MediaLayerTest, GoesBlackInEveryTargetAfterOnceBlack)
{
    choose(clips.make("clip.mov", "-c:v mjpeg", 10), PlayMode::ONCE_BLACK, 0, 2);
    // The list ends by itself, as the layer wants no frame after the last one.
    EXPECT_EQ(play(9), (Numbers{0, 1, 2}));
    EXPECT_EQ(draw(), -1);
    layer.render({}, sequence); // the same frame for a second target
    EXPECT_EQ(screen->drawn, -1);
}

// Folder and file come in two DMX frames, and settings soon after.
TEST_F(MediaLayerTest, PlaysTheNewestChoice)
{
    const QString first = clips.make("first.mov", "-c:v mjpeg", 10);
    const QString second = clips.make("second.mov", "-c:v mjpeg", 20);
    layer.setMedia(first, 0, -1, PlayMode::LOOP, false, 1);
    layer.setMedia({}, 0, -1, PlayMode::LOOP, false, 1);
    layer.setMedia(second, 0, -1, PlayMode::LOOP, false, 1);
    layer.setStartFrame(17);
    layer.setSpeed(0.5);
    ASSERT_TRUE(waitFor([this] { return mode == MediaMode::VIDEO; }));
    // Start and speed came after the last choice and count for it: the clip has 20 frames, so 17
    // to 19 are played and then 17 again.
    EXPECT_EQ(play(4), (Numbers{17, 18, 19, 17}));
    EXPECT_EQ(period, 80);

    layer.setMedia(first, 0, -1, PlayMode::LOOP, false, 1);
    layer.setMedia({}, 0, -1, PlayMode::LOOP, false, 1);
    // The last choice is empty, so the file before it must not appear when it has opened.
    ASSERT_TRUE(waitFor([this] { return mode == MediaMode::NONE && period == 0; }));
    EXPECT_EQ(draw(), -1);
    EXPECT_FALSE(screen->enabled);
}

TEST_F(MediaLayerTest, PlaysTheNextChoiceAfterAFileThatDoesNotOpen)
{
    const LogCapture log;
    const QString good = clips.make("good.mov", "-c:v mjpeg", 10);
    layer.setMedia(clips.path("missing.mov"), 0, -1, PlayMode::LOOP, false, 1);
    layer.setMedia(good, 0, -1, PlayMode::LOOP, false, 1);
    ASSERT_TRUE(waitFor([this] { return mode == MediaMode::VIDEO; }));
    EXPECT_EQ(play(2), (Numbers{0, 1}));
    // The failure is reported, although a newer choice was already waiting.
    EXPECT_TRUE(log.lines().join('\n').contains("missing.mov'"));
}

TEST_F(MediaLayerTest, AFilmWhoseDiskWasAwayGoesOn)
{
    const QString path = clips.makeWithSound("film.mov", "-c:v mjpeg -c:a pcm_s16le", 50);
    choose(path, PlayMode::LOOP);
    EXPECT_EQ(play(40).back(), 39);

    pull_out_disk_of(path);
    // The name has to vanish too, or the layer would find the file again at its next attempt.
    QFile::rename(path, path + ".away");
    ASSERT_TRUE(waitFor([this] {
        ask();
        draw();
        return mode == MediaMode::NONE;
    }));
    QThread::msleep(300); // longer than until the first attempt

    // Now the system has the file's beginning in its memory, but the disk still gives no pictures.
    QFile::copy(path + ".away", path);
    ASSERT_TRUE(waitFor([this] { return mode != MediaMode::NONE; }));
    pull_out_disk_of(path);
    QFile::remove(path);
    ASSERT_TRUE(waitFor([this] {
        ask();
        draw();
        return mode == MediaMode::NONE;
    }));

    QFile::rename(path + ".away", path);
    ASSERT_TRUE(waitFor([this] { return mode != MediaMode::NONE; }));
    const int first = tick();
    // The film goes on at the place where it was, or a little later, and not from its beginning.
    EXPECT_GE(first, 39);
    // It loops over 50 frames, so 0 follows 49.
    EXPECT_EQ(tick(), (first + 1) % 50);
}

struct WithSound {
    SoundServer server;
};

// The server is the first base class, so it runs before the layer with its sound is made, and ends
// after the layer is gone.
class SongTest : protected WithSound, public MediaLayerTest
{
};

TEST_F(SongTest, GoesOnWhenItsDiskIsBack)
{
    NEED_SOUND(server);
    const QString path = clips.makeSound("song.wav", "", 20), away = path + ".away";
    const auto plays_from = [this](uint32_t frame) {
        return waitFor([=, this] { return mode == MediaMode::AUDIO && status.current > frame; });
    };
    QFile::rename(path, away);
    layer.setMedia(path, 0, -1, PlayMode::LOOP, false, 1);
    QThread::msleep(300); // longer than until the first attempt
    ASSERT_TRUE(waitFor([this] { return layer.lacksFile(); }));
    QFile::rename(away, path);
    ASSERT_TRUE(plays_from(25));

    pull_out_disk_of(path);
    QFile::rename(path, away);
    ASSERT_TRUE(waitFor([this] { return mode == MediaMode::NONE; }));
    QFile::rename(away, path);
    // Else the status from before the interruption would fulfil the wait below.
    status.current = 0;
    ASSERT_TRUE(plays_from(0));
    // The song had passed frame 25 earlier. A smaller number would mean that it started from the
    // beginning.
    EXPECT_GE(status.current, 25u);
}

TEST_F(SongTest, GoesOnWhenItsDeviceIsBack)
{
    NEED_SOUND(server);
    const auto is = [this](MediaMode wanted) { return waitFor([=, this] { return mode == wanted; }); };
    layer.setMedia(clips.makeSound("song.wav", "", 20), 0, -1, PlayMode::LOOP, false, 1);
    ASSERT_TRUE(is(MediaMode::AUDIO));
    server.unplug();
    ASSERT_TRUE(is(MediaMode::NONE));
    server.plugIn();
    emit layer.setAudioDevice(0);
    EXPECT_TRUE(is(MediaMode::AUDIO));
    // The song must also stay: a device that is lost again within a second would show here.
    EXPECT_FALSE(waitFor([this] { return mode == MediaMode::NONE; }, 1000));
}

// A copy comes from its beginning.
TEST_F(MediaLayerTest, APhotoIsSeenAsSoonAsItsCopyIsWhole)
{
    choose(clips.make("film.mov", "-c:v mjpeg", 10), PlayMode::FIRST_FRAME);
    ASSERT_EQ(tick(), 0);
    const int uploads = screen->uploads;
    QFile photo(clips.make("photo.png", "-frames:v 1", 1));
    ASSERT_TRUE(photo.open(QFile::ReadWrite));
    const QByteArray whole = photo.readAll();
    // The beginning of the file is there, as with a copy that is still being written.
    photo.resize(whole.size() / 2);
    layer.setMedia(photo.fileName(), 0, -1, PlayMode::LOOP, false, 1);
    ASSERT_TRUE(waitFor([this] {
        ask();
        return draw() == -1;
    }));
    // The incomplete photo must neither be drawn nor, as the next check tells, be uploaded.
    EXPECT_FALSE(waitFor([this] { return ask() && draw() != -1; }, 300));
    EXPECT_EQ(screen->uploads, uploads) << "a black one";
    photo.seek(0);
    photo.write(whole);
    photo.close();
    EXPECT_TRUE(waitFor([&] {
        // The layer has to notice the complete file by itself, as nothing is chosen again.
        ask();
        draw();
        return screen->uploads > uploads && screen->isEnabled();
    }));
}

TEST_F(MediaLayerTest, AFilmWhoseDiskWasAwayBringsItsMask)
{
    const QString film = clips.make("film.mov", "-c:v mjpeg", 10), mask = clips.path("mask.png");
    QFile::rename(film, film + ".away");
    layer.setMedia(film, 0, -1, PlayMode::LOOP, false, 1);
    // Neither the film nor the mask exists yet, so both have to be looked for again later.
    layer.setMask(mask);
    ASSERT_TRUE(waitFor([this] { return !layer.isOpening(); }));
    QImage(4, 4, QImage::Format_RGB32).save(mask + ".away", "PNG");
    QFile::rename(mask + ".away", mask); // whole, as the first look for it may still be under way
    // The film comes back last. Its mask is there by then and has to be loaded with it.
    QFile::rename(film + ".away", film);
    QSize first;
    // Keeps the first valid size that is found during a drawing. An empty mask would count as 0 x
    // 0 and wouldn't be replaced, so the test would notice a film that is drawn before its mask.
    screen->onDraw = [&] { first = first.isValid() ? first : screen->mask; };
    ASSERT_TRUE(waitFor([this] { return mode == MediaMode::VIDEO; }));
    EXPECT_EQ(tick(), 0);
    EXPECT_EQ(first, QSize(4, 4));
}

TEST_F(MediaLayerTest, ALateMaskWaitsForThePictureOfItsCue)
{
    const QString film = clips.make("film.mov", "-c:v mjpeg", 10), mask = clips.path("mask.png");
    choose(film, PlayMode::LOOP);
    EXPECT_EQ(tick(), 0);
    layer.setMedia(film, 0, -1, PlayMode::LOOP, false, 1);
    layer.setMask(mask);
    // The film is open again, but tick() hasn't been called since, so its new first picture isn't
    // there.
    ASSERT_TRUE(waitFor([this] { return !layer.isOpening(); }));
    QThread::msleep(60); // what is set from here on counts at once
    QImage(4, 4, QImage::Format_RGB32).save(mask);
    // The mask exists now and is held back, as it would otherwise cover the old picture.
    EXPECT_FALSE(waitFor([this] { return !screen->mask.isEmpty(); }, 500));
    EXPECT_EQ(tick(), 0);
    EXPECT_EQ(screen->mask, QSize(4, 4));
}

// Else the disk's thread destroys it when it answers, and the program crashes at its end.
TEST(MediaLayerEnd, LeavesNoRenderContextToAMaskThatIsStillRead)
{
    const ClipFolder clips;
    const QString mask = clips.path("mask.png");
    // Whoever opens a pipe to read waits until somebody opens it to write, so the mask stays in
    // reading until the end of the test.
    ASSERT_EQ(mkfifo(QFile::encodeName(mask), 0600), 0); // its disk never answers
    auto context = QSharedPointer<RenderContext>::create();
    const QWeakPointer<RenderContext> last = context;
    // Hands over the last strong reference that the test has. From here on the weak one tells
    // whether the layer, or something it started, still holds the context.
    auto layer = std::make_unique<MediaLayer>(LayerContext(2, std::exchange(context, {})));
    layer->setMask(mask);
    EXPECT_FALSE(last.isNull());
    layer.reset();
    // Already null when the layer is gone, so the reading that still hangs must not hold a
    // reference.
    EXPECT_TRUE(last.isNull());
}

TEST_F(MediaLayerTest, ADamagedFilmDoesNotFlashUpAgain)
{
    QFile film(clips.make("film.mov", "-c:v mjpeg", 60));
    ASSERT_TRUE(film.open(QFile::ReadWrite) && film.seek(film.size() / 4));
    // Overwrites the middle half. The beginning and the end stay whole, so that the film opens and
    // fails only while it plays.
    film.write(QByteArray(int(film.size() / 2), 'x'));
    film.close();
    choose(film.fileName(), PlayMode::LOOP);
    ASSERT_TRUE(waitFor([this] {
        ask();
        draw();
        return mode == MediaMode::NONE;
    }));
    // The file is there, so the layer must not try again as it does for a disk that was away. Each
    // attempt would show the first pictures once more.
    EXPECT_FALSE(waitFor([this] { return mode != MediaMode::NONE || layer.isOpening(); }, 500));
}

TEST_F(MediaLayerTest, ShowsNothingAtIntensityZero)
{
    choose(clips.make("clip.mov", "-c:v mjpeg", 10), PlayMode::LOOP);
    EXPECT_EQ(play(2), (Numbers{0, 1}));
    layer.setIntensity(0);
    EXPECT_TRUE(passesInTheDark(2));
    EXPECT_TRUE(passesInTheDark(3));
    layer.setIntensity(0.5);
    // Frames 2 and 3 passed in the dark.
    EXPECT_EQ(play(2), (Numbers{4, 5})); // the clip went on
    layer.setIntensity(0);
    EXPECT_TRUE(passesInTheDark(6));
    EXPECT_TRUE(passesInTheDark(7));
    layer.setPlayMode(PlayMode::PAUSE);
    layer.setIntensity(1);
    // The pause came in the dark, when no picture was there to hold. With the light the layer has
    // to fetch one, 8, and then stands.
    EXPECT_EQ(play(9), Numbers{8});
}

TEST_F(MediaLayerTest, PausesAndGoesOn)
{
    choose(clips.make("clip.mov", "-c:v mjpeg", 30), PlayMode::LOOP);
    EXPECT_EQ(play(3), (Numbers{0, 1, 2}));
    layer.setPlayMode(PlayMode::PAUSE);
    EXPECT_EQ(period, 0);
    EXPECT_EQ(draw(), 2);
    layer.setSpeed(0.96F);
    EXPECT_EQ(period, 0); // the mode still holds it
    layer.setPlayMode(PlayMode::LOOP);
    EXPECT_GT(period, 40);
    layer.setSpeed(0.97F);
    // So near to normal, the speed counts as normal: 0.97 gives the period of 1, while 0.96 still
    // gives a longer one.
    EXPECT_EQ(period, 40);
    layer.setPlayMode(PlayMode::FIRST_FRAME);
    // Returns to frame 0 from wherever the clip was, and asks for nothing more after it.
    EXPECT_EQ(play(3), Numbers{0});
}

TEST_F(MediaLayerTest, TheNextFrameAfterAPauseGoesTheWayOfTheClip)
{
    const QString clip = clips.make("clip.mov", "-c:v mjpeg", 60);
    const struct {
        float speed, later; // while it pauses, the clip may be turned
        // What the clip plays first, and then the single frames that follow the pauses. Their way
        // depends on the speed at that time: after 0, 1, 2 a speed of -1 gives 1 and 0. After 59,
        // 57, 55 at -2, a speed of 1 gives 56 and 57.
        Numbers played, next;
        PlayMode mode = PlayMode::LOOP;
        int end = -1;
    } cases[] = {
        {1, 1, {0, 1, 2}, {3, 4}},
        {-1, -1, {59, 58, 57}, {56, 55}},
        {1, -1, {0, 1, 2}, {1, 0}},
        {-2, 1, {59, 57, 55}, {56, 57}},
        {1, 1, {0, 1, 2, 3}, {0, 1}, PlayMode::LOOP, 3},
        {1, 1, {0, 1, 2, 3, 2, 1}, {2, 3}, PlayMode::BOUNCE, 3}, // another mode takes back its turns
    };
    for (const auto &[speed, later, played, next, playMode, end] : cases) {
        mode = MediaMode::NONE;
        // Not by choose(), which sets a speed of 1. A speed below 0 begins at the last frame.
        layer.setMedia(clip, 0, end, playMode, false, speed);
        ASSERT_TRUE(waitFor([this] { return mode != MediaMode::NONE; }));
        EXPECT_EQ(play(int(played.size())), played);
        for (const int number : next) {
            layer.setPlayMode(PlayMode::PAUSE);
            draw();
            layer.setSpeed(later);
            layer.setPlayMode(PlayMode::NEXT_FRAME);
            // Exactly one frame for each NEXT_FRAME, although up to nine are asked for.
            EXPECT_EQ(play(9), Numbers{number});
        }
    }
}

// It could be heard for ever behind a film that never comes.
TEST_F(MediaLayerTest, ASoundFileEndsWhenAFilmIsChosen)
{
    choose(clips.makeSound("song.wav", "", 1), PlayMode::LOOP);
    ASSERT_EQ(mode, MediaMode::AUDIO);
    bool has_sound = true;
    const QObject test; // the layer lives longer
    QObject::connect(&layer, &MediaLayer::audioLevel, &test,
                     [&](LayerIndex, bool hasAudio, float, float) { has_sound = hasAudio; });
    layer.setMedia(clips.make("film.mov", "-c:v mjpeg", 10), 0, -1, PlayMode::LOOP, false, 1);
    // Checked right after the choice, before an event is handled: the song ends with the choice,
    // and not when the film has opened.
    EXPECT_FALSE(has_sound);
    EXPECT_TRUE(layer.isOpening());
}

TEST_F(MediaLayerTest, TellsTheSoundTheSpeedOfEachClip)
{
    std::vector<float> speeds;
    QObject::connect(layer.sound(), &AudioStream::speedChanged,
                     [&](float speed) { speeds.push_back(speed); });
    layer.setMedia(clips.path("a.mov"), 0, -1, PlayMode::LOOP, false, 2);
    ASSERT_TRUE(waitFor([this] { return period == 0; }));
    layer.setMedia(clips.path("a.mov"), 0, -1, PlayMode::LOOP, false, 1.01F);
    // Without this, the 0 of the first file would end the next wait at once.
    period = -1;
    ASSERT_TRUE(waitFor([this] { return period == 0; }));
    layer.setMedia(clips.path("a.mov"), 0, -1, PlayMode::PAUSE, false, 1);
    // A file that doesn't open still passes on its speed. 1.01 is told as 1, and a pause as 0.
    EXPECT_TRUE(waitFor([&] { return speeds == std::vector<float>{2, 1, 0}; }));
}

TEST_F(MediaLayerTest, ForgetsWhatWasOpeningWhenItIsReset)
{
    const QString clip = clips.make("clip.mov", "-c:v mjpeg", 10);
    layer.setMedia(clip, 0, -1, PlayMode::LOOP, false, 1);
    // One choice is being opened and a second one waits behind it. The reset has to drop both.
    layer.setMedia(clip, 0, -1, PlayMode::LOOP, false, 1);
    layer.reset();
    // Gives the opened file the time to answer, and the events the chance to arrive, before the
    // mode is checked.
    QThread::msleep(100);
    QCoreApplication::processEvents();
    EXPECT_EQ(mode, MediaMode::NONE);
    layer.setIntensity(1);
    choose(clip, PlayMode::LOOP);
    EXPECT_EQ(play(2), (Numbers{0, 1}));
}
