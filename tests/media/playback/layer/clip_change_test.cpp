/*
 * Steps the logic by which layers change their clips, without files, decoders or a window. The
 * tests set levels and choose clips as a console would, and report by opened() how each file
 * turned out. act() asks both layers for the step that is due and carries it out, draw() adds a
 * frame with the pictures that arrive in it, and wait() moves the clock on. Both layers belong to
 * one group, through which one can hold the picture of the other until a cue is complete.
 */
#include "media/src/playback/layer/clip_change.h"

#include <gtest/gtest.h>

// Layers that are seen together, and a clock that stands until it is told to go on.
class ClipChangeTest : public testing::Test
{
protected:
    static Clip clip(const QString &file)
    {
        Clip result;
        result.file = file;
        return result;
    }

    // Does what a player would.
    void act(bool isDrawing)
    {
        // Each clip that begins gets a new number, shared by no other clip of the test.
        for (ClipChange *layer : {&a, &b}) {
            const ClipChange::Step step = layer->due(now, isDrawing);
            if (step == ClipChange::BEGIN)
                layer->begin(++media);
            else if (step == ClipChange::LEAVE)
                layer->leave();
        }
    }

    // A frame, in which the first pictures of some clips are there.
    void draw(std::initializer_list<ClipChange *> arriving = {})
    {
        // The order matters: a layer has to know that its picture arrives before the steps of this
        // frame are taken, and the picture counts as shown only after them. What is drawn is noted
        // last, for both layers, as one may go because the other's picture came.
        for (ClipChange *layer : arriving)
            layer->arrives = true;
        act(true);
        for (ClipChange *layer : arriving)
            layer->show();
        for (ClipChange *layer : {&a, &b})
            layer->isDrawn = layer->shown().isLit() && layer->shown().isFilm();
    }

    void wait(int ms)
    {
        // The odd rest goes first, then steps of 5 ms. With 12 ms the layers act at 2, 7 and 12
        // ms, so no deadline is passed by more than one step.
        for (now += ms % 5; ms >= 5; ms -= 5, now += 5)
            act(false);
        act(false);
    }

    // Brings a layer to a clip that is lit and drawn, from whatever state it was in. The second at
    // the end leaves this cue behind, so that what a test sets next belongs to a new one.
    void play(ClipChange &layer, const QString &file)
    {
        layer.setLevel(1, now);
        layer.choose(clip(file), now);
        layer.opened(true, now);
        act(false);
        draw({&layer});
        wait(1000);
        ASSERT_EQ(layer.state(), ClipChange::SHOWN);
        ASSERT_EQ(layer.shown().file, file);
        ASSERT_TRUE(layer.isDrawn);
    }

    // How long a layer that goes is still seen, with a frame each 10 ms.
    int staysFor(
        const ClipChange &layer, const std::function<void(int)> &happens = [](int) {})
    {
        // At each moment the event comes first, then the frame, then the look at the layer. A
        // picture that arrives at 40 ms can therefore release the layer at 40. A layer that goes
        // dark by itself is still in the frame at 0 and gone in that at 10, which gives 10.
        for (int ms = 0; ms < 2000; ms += 5, wait(5)) {
            happens(ms);
            if (ms % 10 == 0)
                draw();
            if (!layer.isDrawn)
                return ms;
        }
        return 2000;
    }

    ClipChange::Group group;
    ClipChange a{group};
    ClipChange b{group};
    ClipChange::Time now = 5000;
    int64_t media = 0;
};

TEST_F(ClipChangeTest, ShowsAClipUntilTheFirstPictureOfTheNext)
{
    play(a, "1.mov");
    a.choose(clip("2.mov"), now);
    EXPECT_EQ(a.state(), ClipChange::OPENING);
    // A frame while the file is still opening must not start the new clip.
    draw();
    EXPECT_EQ(a.played().file, "1.mov");
    a.opened(true, now);
    act(false);
    EXPECT_EQ(a.state(), ClipChange::COMING);
    draw();
    EXPECT_EQ(a.shown().file, "1.mov");
    EXPECT_TRUE(a.isDrawn);
    // From its beginning the new clip is the one that is played, while the picture and the
    // settings of the old one stay until show().
    EXPECT_EQ(a.played().file, "2.mov");
    draw({&a});
    EXPECT_EQ(a.state(), ClipChange::SHOWN);
    EXPECT_EQ(a.shown().file, "2.mov");
}

TEST_F(ClipChangeTest, WhatACueSetsIsForItsClipAndTheRestCountsAtOnce)
{
    play(a, "1.mov");
    // No clip is on its way, so this changes the one that is shown.
    a.set(&Clip::gain, 0.5F, now);
    EXPECT_EQ(a.shown().gain, 0.5F);

    a.choose(clip("2.mov"), now);
    a.setLevel(0.8F, now);
    a.set(&Clip::gain, 2.0F, now);
    wait(30); // a console may need two frames of DMX for a cue
    a.set(&Clip::blend, 1, now);
    // 30 ms after the choice the level still belongs to the cue. The 0.8 is held back with the
    // gain and the blend, and the old clip keeps its own.
    EXPECT_EQ(a.shown().level, 1);
    EXPECT_EQ(a.shown().gain, 0.5F);
    EXPECT_EQ(a.shown().blend, 0);
    wait(30);
    a.setLevel(0.7F, now); // a fade
    // Now 60 ms have passed, and a level counts at once for the old picture too. The gain of 2
    // goes on waiting for its clip.
    EXPECT_EQ(a.shown().level, 0.7F);
    EXPECT_EQ(a.shown().gain, 0.5F);
    a.opened(true, now);
    act(false);
    draw({&a});
    EXPECT_EQ(a.shown().level, 0.7F);
    EXPECT_EQ(a.shown().gain, 2);
    EXPECT_EQ(a.shown().blend, 1);
}

// Only the first picture of a clip that the same cue chooses may hold a layer, and not for ever.
TEST_F(ClipChangeTest, ALayerGoesDarkAtOnceOrWithTheFirstPictureOfItsCue)
{
    const auto choose_b = [this] { b.choose(clip("3.mov"), now); };
    const auto show_b = [&] {
        b.opened(true, now);
        act(false);
        draw({&b});
    };
    struct {
        const char *what;
        // Both are times of the second layer, counted from the moment at which the first one's
        // level goes to 0. A choice before that moment is negative, as -100.
        int chosen, shown; // ms after the level. -1: never
        // 10 is the shortest that staysFor() can find here, with no wait for another layer. 1000
        // is where the wait for a file that doesn't open ends.
        int longest;
    } const cases[] = {
        {"alone", -1, -1, 10},
        {"another layer awaits the file of an earlier cue", -100, -1, 10},
        {"a clip of the same cue", 0, 40, 40},
        {"a large photo", 0, 700, 700},
        {"a disk that hangs", 0, -1, 1000},
        {"a clip of a later cue", 50, 80, 10},
    };
    for (const auto &one : cases) {
        SCOPED_TRACE(one.what);
        play(a, "1.mov");
        play(b, "2.mov");
        // Such a choice can't be made within staysFor(), which counts from 0. It is made here, and
        // the clock moves on until the level follows.
        if (one.chosen < -1) {
            choose_b();
            wait(-one.chosen);
        }
        a.setLevel(0, now);
        EXPECT_EQ(staysFor(a,
                           [&](int ms) {
                               if (ms == one.chosen)
                                   choose_b();
                               if (ms == one.shown)
                                   show_b();
                           }),
                  one.longest);
        EXPECT_EQ(a.state(), ClipChange::SHOWN);
        EXPECT_EQ(a.next().file, "1.mov"); // which plays on in the dark
    }
}

TEST_F(ClipChangeTest, ALayerOutlastsACueThatIsSkipped)
{
    // act() doesn't step this third layer, so the test itself calls begin() for it below.
    ClipChange c{group};
    play(a, "1.mov");
    b.setLevel(1, now);
    b.choose(clip("slow.mov"), now);
    a.setLevel(0, now);
    EXPECT_EQ(staysFor(a,
                       [&](int ms) {
                           // The second layer is put out before its clip came, and the third takes
                           // over. The first must now wait for the picture of the third, at 400
                           // ms, and not go when the second gives up.
                           if (ms == 200) {
                               b.setLevel(0, now);
                               c.setLevel(1, now);
                               c.choose(clip("3.mov"), now);
                           } else if (ms == 400) {
                               c.opened(true, now);
                               c.begin(++media);
                               draw({&c});
                           }
                       }),
              400);
}

TEST_F(ClipChangeTest, ASongBeginsBehindTheFrameOfItsCue)
{
    a.setLevel(1, now);
    a.choose(clip("song.wav"), now);
    b.setLevel(1, now);
    b.choose(clip("photo.jpg"), now);
    // The song needs no picture of its own, yet it still waits for the photo after this time.
    wait(600);
    b.opened(true, now);
    act(false);
    EXPECT_EQ(a.state(), ClipChange::LEAVING);
    // Done by hand instead of by draw(), to look at the song between the arrival of the photo and
    // its show().
    b.arrives = true;
    act(true);
    EXPECT_EQ(a.state(), ClipChange::LEAVING); // a large photo takes long to draw
    b.show();
    act(false);
    EXPECT_EQ(a.state(), ClipChange::SHOWN);
}

TEST_F(ClipChangeTest, EachDarkPhaseOfAFlashIsSeen)
{
    play(a, "1.mov");
    play(b, "2.mov");
    // This file stays closed throughout. As it was chosen 100 ms before the first flash, it
    // belongs to another cue and must not hold the layer that flashes.
    b.choose(clip("slow.mov"), now);
    wait(100);
    for (int i = 0; i < 8; i++) {
        a.setLevel(0, now);
        EXPECT_LE(staysFor(a), 10) << i;
        wait(125);
        a.setLevel(1, now);
        // Lit again, the layer needs a new picture of the same clip before it is seen.
        EXPECT_EQ(a.state(), ClipChange::COMING);
        draw({&a});
        EXPECT_TRUE(a.isDrawn);
        wait(125);
    }
}

TEST_F(ClipChangeTest, ClipsOfOneCueBeginTogether)
{
    play(a, "1.mov");
    for (const bool is_slow : {false, true}) {
        a.choose(clip("2.mov"), now);
        // The second choice comes 30 ms after the first and still counts as the same cue.
        wait(30);
        b.setLevel(1, now);
        b.choose(clip("3.mov"), now);
        a.opened(true, now);
        // The first file is open but waits for the second. In the slow round it still waits 60 ms
        // after the second choice, and 20 ms later it begins alone.
        wait(is_slow ? 60 : 20);
        EXPECT_EQ(a.state(), ClipChange::OPENING);
        if (is_slow)
            wait(20);
        else
            b.opened(true, now);
        act(false);
        EXPECT_EQ(a.state(), ClipChange::COMING);
        EXPECT_EQ(b.state(), is_slow ? ClipChange::OPENING : ClipChange::COMING);
        draw({&a});
        wait(1000);
    }
}

TEST_F(ClipChangeTest, WhatHasNoPictureFollowsWithoutOne)
{
    for (const char *file : {"", "song.wav", "missing.mov"}) {
        SCOPED_TRACE(file);
        play(a, "1.mov");
        a.choose(clip(file), now);
        // Compared as a QString, since two char pointers would be compared by address.
        if (file == QString("missing.mov"))
            a.opened(false, now);
        EXPECT_EQ(a.state(), ClipChange::LEAVING);
        EXPECT_LE(staysFor(a), ClipChange::SAME_CUE + 5); // a file may follow its folder
        EXPECT_EQ(a.state(), ClipChange::SHOWN);
        EXPECT_EQ(a.shown().file, file);
    }
}

TEST_F(ClipChangeTest, AFileThatFailsLateStillGoesWithItsCue)
{
    play(a, "1.mov");
    play(b, "2.mov");
    a.choose(clip("missing.mov"), now);
    b.choose(clip("3.mov"), now);
    // The failure is told when the time for further settings of the cue is over. The old picture
    // must nevertheless stay until the other layer's arrives, 50 ms later.
    wait(60);
    a.opened(false, now);
    EXPECT_EQ(staysFor(a,
                       [&](int ms) {
                           if (ms != 50)
                               return;
                           b.opened(true, now);
                           act(false);
                           draw({&b});
                       }),
              50);
}

TEST_F(ClipChangeTest, InTheDarkNoPictureIsAwaited)
{
    play(a, "1.mov");
    a.choose(clip("2.mov"), now);
    a.setLevel(0, now);
    EXPECT_EQ(a.state(), ClipChange::LEAVING);
    // The first frame after the level still has the old picture, and the one 10 ms later is
    // without it. Then the layer is back to waiting for its file.
    draw();
    EXPECT_TRUE(a.isDrawn);
    wait(10);
    draw();
    EXPECT_FALSE(a.isDrawn);
    EXPECT_EQ(a.state(), ClipChange::OPENING);
    a.opened(true, now);
    act(false);
    // Nobody would see the first picture, so the clip counts as shown without one.
    EXPECT_EQ(a.state(), ClipChange::SHOWN);
    EXPECT_EQ(a.shown().file, "2.mov");

    a.setLevel(0.5F, now);
    EXPECT_EQ(a.state(), ClipChange::COMING);
    // The clip that plays has the new level already, while the level that is shown waits for the
    // picture.
    EXPECT_EQ(a.playedLevel(), 0.5F);
    draw({&a});
    EXPECT_EQ(a.shown().level, 0.5F);

    // One that was to be seen, and is switched off before its picture is there.
    a.setLevel(0, now);
    wait(1000);
    draw();
    a.choose(clip("3.mov"), now);
    a.setLevel(1, now);
    a.opened(true, now);
    act(false);
    EXPECT_EQ(a.state(), ClipChange::COMING);
    a.setLevel(0, now);
    act(false);
    EXPECT_EQ(a.state(), ClipChange::SHOWN);
    EXPECT_EQ(a.shown().file, "3.mov");
}

TEST_F(ClipChangeTest, ALayerThatIsLitAgainGoesOnWhereItWas)
{
    play(a, "1.mov");
    // Off and on at the same moment, with no step between: the layer hasn't left, so it needs no
    // new picture.
    a.setLevel(0, now);
    a.setLevel(0.4F, now);
    EXPECT_EQ(a.state(), ClipChange::SHOWN);
    EXPECT_EQ(a.shown().level, 0.4F);

    a.choose(clip("2.mov"), now);
    a.setLevel(0, now);
    a.opened(true, now);
    EXPECT_EQ(a.state(), ClipChange::LEAVING);
    a.setLevel(0.5F, now);
    // The file is open, but a layer that was leaving goes back to this state first and begins with
    // the next step.
    EXPECT_EQ(a.state(), ClipChange::OPENING);
    act(false);
    EXPECT_EQ(a.state(), ClipChange::COMING);
    a.choose(clip("3.mov"), now); // the newest choice counts
    EXPECT_EQ(a.state(), ClipChange::OPENING);
    // The second clip had begun without showing a picture, so the first one is still what is seen.
    EXPECT_EQ(a.shown().file, "1.mov");
}
