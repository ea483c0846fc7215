// Any cues in any order, as a nervous operator or a console that jumps about sends them.
#include "media/src/playback/layer/media_layer.h"

#include "media/src/playback/layer/null_pixel_layer.h"
#include "tests/support/media/clip.h"
#include "tests/support/media_files.h"

#include <gtest/gtest.h>
#include <random>

// newFrame() merely notes the number of the picture it gets, and render() copies it to drawn. So
// drawn tells which picture a render put on the screen, and -1 that there was none.
class LastPicture : public NullPixelLayer
{
public:
    void newFrame(const Frame &frame) override { shown = numberShown(frame.frame.get()); }
    void render(const QMatrix4x4 &, SequenceNumber) override { drawn = shown; }
    void setImageIntensity(float level) override { intensity = level; }

    int shown = -1;
    int drawn = -1;
    float intensity = 0;
};

// Whatever came before, the last cue is what is seen.
TEST(RandomCues, TheLastOneHolds)
{
    const ClipFolder clips;
    QFile broken(clips.path("broken.mov"));
    ASSERT_TRUE(broken.open(QFile::WriteOnly) && broken.write("no film") > 0);
    broken.close();
    const QString films[] = {
        clips.makeWithSound("keys.mov", "-c:v mjpeg -c:a pcm_s16le", 60),
        clips.makeWithSound("converted.mkv",
                            "-c:v libvpx-vp9 -g 1 -deadline realtime -speed 8 -c:a pcm_s16le", 60),
        clips.make("long.mp4", "-c:v libx264 -g 30 -bf 3", 60),
        clips.make("late.mkv", "-c:v mjpeg -q:v 2 -output_ts_offset 1.5", 60),
    };
    const QString others[] = {{},
                              clips.path("missing.mov"),
                              clips.path("broken.mov"),
                              clips.path("words.txt"),
                              clips.make("photo.jpg", "-vf trim=start_frame=5 -frames:v 1 -q:v 2")};

    MediaLayer layer{LayerContext(2, nullptr)};
    auto *screen = new LastPicture;
    layer.setRenderer(screen);
    SequenceNumber sequence = 0;
    float period = 0;
    QObject::connect(&layer, &MediaLayer::speedChange,
                     [&](const LayerContext &, float now) { period = now; });
    const auto tick = [&] { // as the clock does: it asks for the next picture while this one is drawn
        layer.currentFrame(++sequence, 0);
        if (period != 0)
            layer.prepareFrame(sequence + 1, LayerIndex(2));
        // Cleared before the render, so that a tick in which the layer leaves the renderer alone
        // gives -1 and not the number of the tick before.
        screen->drawn = -1;
        layer.render({}, sequence);
        layer.onBuffersSwapped(0);
        return screen->intensity > 0 ? screen->drawn : -1;
    };

    // The fixed seed gives the same row of numbers in each run; the timing still differs, as it
    // depends on real sleeps.
    std::mt19937 random(7);
    const auto any = [&](int count) { return int(random() % unsigned(count)); };
    const auto any_mode = [&] { return PlayMode(any(12)); };
    const auto play_any = [&] {
        const QString &path = any(3) > 0 ? films[any(4)] : others[any(5)];
        // The end is -1 or 0 to 59 and so may lie before the start, which is 0 to 39; the speed is
        // 0, 0.5, 1, 1.5 or 2. C++ leaves the order of the any() calls among these arguments open,
        // so another compiler may draw other cues from the same seed.
        layer.setMedia(path, any(40), any(2) ? -1 : any(60), any_mode(), false, float(any(5)) / 2);
    };
    // What stands here twice is drawn twice as often, 2 times in 9. The speed goes from (0 - 2) /
    // 2 = -1 to (6 - 2) / 2 = 2.
    const std::function<void()> cues[] = {
        play_any,
        play_any,
        [&] { layer.setPlayMode(any_mode()); },
        [&] { layer.setPlayMode(any_mode()); },
        [&] { layer.setSpeed(float(any(7) - 2) / 2); },
        [&] { layer.setStartFrame(any(60)); },
        [&] { layer.setEndFrame(any(60)); },
        [&] { layer.setIntensity(float(any(3)) / 2); },
        [&] { layer.setAudioGainPan(float(any(3)), 0.5F); },
    };
    for (int round = 0; round < 60; round++) {
        for (int i = any(12); i >= 0; i--) {
            cues[any(int(std::size(cues)))]();
            // With 0 ticks the next cue follows before a picture of this one was asked for.
            for (int ticks = any(4); ticks > 0; ticks--) {
                QCoreApplication::processEvents();
                QThread::msleep(unsigned(any(12)));
                tick();
            }
        }
        // One that plays on from a frame, one that stands, one that is dark.
        const int start = 1 + any(50);
        // The random cues may have left the layer dark, and tick() would then give -1 whatever is
        // drawn.
        layer.setIntensity(1);
        if (any(4) == 0) {
            layer.setMedia({}, 0, -1, PlayMode::LOOP, false, 1);
            EXPECT_TRUE(waitFor([&] { return tick() == -1; })) << round;
            continue;
        }
        const bool plays = any(2) > 0;
        layer.setMedia(films[any(4)], start, start + 8, plays ? PlayMode::LOOP : PlayMode::FIRST_FRAME, false,
                       1);
        // The numbers seen, without repeats in a row. The range has 9 pictures, so 12 entries
        // can't come together unless the film returns to one that it showed before. For a film
        // that stands, the first number ends the wait.
        std::vector<int> seen;
        EXPECT_TRUE(waitFor(
            [&] {
                const int number = tick();
                // As long as the layer awaits its picture, what is drawn doesn't count as an
                // answer to the last cue.
                if (!layer.awaitsPicture() && (seen.empty() || seen.back() != number))
                    seen.push_back(number);
                return seen.size() == (plays ? 12 : 1);
            },
            20000))
            << round << ": " << seen.size() << ", period " << period;
        for (size_t i = 0; i < seen.size(); i++)
            EXPECT_TRUE(seen[i] >= start && seen[i] <= start + 8)
                << round << ": " << seen[i] << " from " << start;
        if (!plays) {
            EXPECT_EQ(seen, std::vector<int>{start}) << round;
        }
    }
}
