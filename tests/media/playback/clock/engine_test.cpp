/*
 * Drives the playback engine with simulated time and checks which signals it raises, for which
 * frame numbers and when. The fixture's lambdas write the signals down in counters and lists; a
 * test sets layer periods, lets time pass and compares. No real time is spent, so the counts
 * follow from arithmetic: 1200 ms at a period of 40 ms gives 30 frames. The window's part is
 * played too: swapBuffer starts a countdown, and its end is reported through verticalSynch().
 */
#include "media/src/playback/clock/engine.h"

#include <gmock/gmock.h>
#include <vector>

using testing::ElementsAre;
using testing::IsEmpty;

struct HandClock : TimeSource {
    TimeMs time() override { return now; }
    TimeMs now = 1000;
};

// A clock that is moved by hand, and a window that swaps its buffers 4 ms after it was asked to.
struct EngineTest : testing::Test {
    EngineTest()
    {
        for (int i = 0; i < MEDIA_LAYER_COUNT; ++i)
            engine.addLayer(LayerContext(i, "layer"));
        QObject::connect(&engine, &Engine::swapBuffer, [this](SequenceNumber n) {
            swapped.push_back(int(n));
            swap_in = 4;
        });
        QObject::connect(&engine, &Engine::render, [this](SequenceNumber n) { drawn.push_back(int(n)); });
        QObject::connect(&engine, &Engine::skipFrame, [this](SequenceNumber, LayerIndex) { ++skipped; });
        QObject::connect(&engine, &Engine::currentFrame, [this](SequenceNumber n) { current = int(n); });
        QObject::connect(&engine, &Engine::readDmx, [this] { ++dmx_reads; });
        QObject::connect(&engine, &Engine::prepareFrame,
                         [this](SequenceNumber n, LayerIndex layer) { prepared[layer].push_back(int(n)); });
    }

    void play(int layer, float period) { engine.speedChange(LayerContext(layer, "layer"), period); }

    void tick(int ms = 1)
    {
        // The swap is reported before millisecond(), so the engine knows of it in the same tick.
        // The countdown goes by calls, not by ms: a request made in one tick is answered in the
        // fourth after it, and tick(60'000) counts as one step. While window_swaps is false it
        // stands still.
        clock.now += ms;
        if (window_swaps && swap_in > 0 && --swap_in == 0)
            engine.verticalSynch(0);
        engine.millisecond();
    }

    void run(int ms)
    {
        while (ms-- > 0)
            tick();
    }

    HandClock clock;
    Engine engine{&clock, 0, 50};
    bool window_swaps = true;
    int swap_in = 0;
    std::vector<int> swapped, drawn;
    std::map<int, std::vector<int>> prepared;
    int skipped = 0, current = 0, dmx_reads = 0;
};

TEST_F(EngineTest, ShowsEachFrameOnceWhenItIsDue)
{
    play(2, 40);
    engine.enableRendering(true);
    run(1000);
    EXPECT_THAT(swapped.size(), testing::AllOf(testing::Ge(23u), testing::Le(25u)));
    for (size_t i = 1; i < swapped.size(); ++i)
        ASSERT_EQ(swapped[i], swapped[i - 1] + 1);
    for (size_t i = 0; i < swapped.size(); ++i)
        ASSERT_EQ(drawn[i], swapped[i]); // drawn before it is shown
    const std::vector<int> &frames = prepared[2];
    for (size_t i = 1; i < frames.size(); ++i)
        ASSERT_EQ(frames[i], frames[i - 1] + 1);
    EXPECT_EQ(skipped, 0);
    EXPECT_GE(dmx_reads, 32);
}

TEST_F(EngineTest, TheFastestLayerSetsThePace)
{
    const auto frames_in_a_second = [this] {
        // Lets a change of pace take effect before counting. The 1200 ms divide evenly by 50, 40
        // and 20, giving 24, 30 and 60.
        run(100);
        const int before = current;
        run(1200);
        return current - before;
    };
    EXPECT_EQ(frames_in_a_second(), 24); // its own 50 ms
    play(3, 60);
    EXPECT_EQ(frames_in_a_second(), 24);
    play(5, 40);
    EXPECT_EQ(frames_in_a_second(), 30);
    play(1, 20);
    EXPECT_EQ(frames_in_a_second(), 60);
    // A period of 0 takes a layer out. Layer 3 stays, but its 60 ms are slower than the engine's
    // own 50, hence 24 again.
    play(1, 0);
    play(5, 0);
    EXPECT_EQ(frames_in_a_second(), 24);
}

TEST_F(EngineTest, SlowerLayersPrepareAtTheirOwnPeriod)
{
    play(0, 20);
    play(1, 100);
    engine.enableRendering(true);
    run(2000);
    EXPECT_NEAR(double(prepared[0].size()), 100, 3);
    EXPECT_NEAR(double(prepared[1].size()), 20, 2);
}

TEST_F(EngineTest, ANewClipsFirstFrameIsDueAtOnceAlsoInSlowMotion)
{
    for (const int layer : {0, 3}) { // that sets the pace, and that follows it
        play(0, 40);
        play(3, 40);
        engine.enableRendering(true);
        run(500);
        prepared.clear();
        // Waiting for a whole period of 1000 ms would leave the next 90 ms without a prepareFrame
        // for this layer.
        engine.speedChange(LayerContext(layer, "layer"), 1000, true);
        run(90);
        EXPECT_GE(prepared[layer].size(), 1u) << layer;
    }
}

TEST_F(EngineTest, WaitsForALateWindowAndCatchesUp)
{
    play(0, 40);
    engine.enableRendering(true);
    run(400);
    // From here no swap is confirmed. The 300 ms let what is under way finish, so the count taken
    // then must hold still for another 100. The 400 ms together are ten frames, of which at least
    // five have to be reported as skipped.
    window_swaps = false;
    run(300);
    const size_t shown = swapped.size();
    run(100);
    EXPECT_EQ(swapped.size(), shown) << "shown over a swap that wasn't done";
    window_swaps = true;
    run(400);
    EXPECT_GE(skipped, 5);
    EXPECT_GE(swapped.size(), shown + 7);
    EXPECT_EQ(swapped.back(), current - 1);
    EXPECT_NEAR(current, 1200 / 40, 1);
}

// It may sleep as long as it says, and still signals everything at the same times.
TEST_F(EngineTest, SleepsOnlyWhileNothingIsDue)
{
    struct Event {
        TimeSource::TimeMs time;
        char kind;
        SequenceNumber frame;
        bool operator==(const Event &) const = default;
    };
    const auto record = [](bool sleeps) {
        HandClock clock;
        Engine engine(&clock, 0, 50);
        std::vector<Event> events;
        TimeSource::TimeMs swap_at = 0;
        const auto note = [&](char kind, SequenceNumber frame) {
            events.push_back({clock.now, kind, frame});
        };
        QObject::connect(&engine, &Engine::readDmx, [&] { note('d', 0); });
        QObject::connect(&engine, &Engine::render, [&](SequenceNumber frame) { note('r', frame); });
        QObject::connect(&engine, &Engine::prepareFrame, [&](SequenceNumber frame, LayerIndex layer) {
            note(char('0' + layer % 10), frame);
        });
        QObject::connect(&engine, &Engine::swapBuffer, [&](SequenceNumber frame) {
            note('s', frame);
            swap_at = clock.now + 4;
        });
        for (int i = 0; i < 3; ++i) {
            engine.addLayer(LayerContext(i, "layer"));
            engine.speedChange(LayerContext(i, "layer"), float(40 + 13.3 * i));
        }
        engine.enableRendering(true);
        int ticks = 0, idle = 1;
        while (++clock.now < 3000) {
            const bool swaps = clock.now == swap_at;
            if (swaps)
                engine.verticalSynch(0);
            if (clock.now == 2000)
                engine.speedChange(LayerContext(2, "layer"), 20);
            // An idle time of n means that the nth round from now makes the next call; 1 is
            // counted down to 0 and goes through at once. A finished swap and the speed change at
            // 2000 come from outside and wake the engine early.
            if (sleeps && --idle > 0 && !swaps && clock.now != 2000)
                continue;
            engine.millisecond();
            idle = engine.idleTime();
            ++ticks;
        }
        EXPECT_LT(ticks, sleeps ? 700 : 3000);
        return events;
    };
    const std::vector<Event> events = record(false);
    EXPECT_GT(events.size(), 200u);
    const std::vector<Event> others = record(true);
    // With four iterators mismatch() stops at the shorter list, so both must be at their end for
    // the records to be equal.
    const auto [a, b] = std::mismatch(events.begin(), events.end(), others.begin(), others.end());
    EXPECT_TRUE(a == events.end() && b == others.end()) << "they differ after " << (a - events.begin());
}

TEST_F(EngineTest, StopsAndStartsToRender)
{
    play(0, 40);
    engine.enableRendering(true);
    run(200);
    engine.enableRendering(false);
    drawn.clear();
    const int before = current;
    run(400);
    EXPECT_THAT(drawn, IsEmpty());
    EXPECT_EQ(current, before + 10);
    engine.reset();
    engine.enableRendering(true);
    run(200);
    EXPECT_GE(drawn.size(), 3u);
}

TEST_F(EngineTest, TicksAtMostOnceAMillisecond)
{
    play(0, 0.001f);
    run(100);
    EXPECT_LE(current, 100);
}

TEST_F(EngineTest, LeavesALongGapBehind)
{
    play(0, 40);
    engine.enableRendering(true);
    run(400);
    const int before = current;
    // The gap holds 1500 periods of 40 ms, but they aren't all counted: the number grows by 102,
    // including two for the 80 ms afterwards.
    tick(60'000);
    EXPECT_EQ(current, before); // the number moves on with the next frame
    run(80);
    EXPECT_EQ(current, before + 102);
}

TEST_F(EngineTest, ReadsDmxOnceHoweverLateTheTick)
{
    run(25);
    EXPECT_EQ(dmx_reads, 0);
    // Now 120 ms have passed, four periods of 30, yet one read is made. The next is due at 150.
    // After the late one at 181 another still comes at 210, so a delay of 1 ms doesn't shift those
    // behind it.
    tick(95);
    EXPECT_EQ(dmx_reads, 1);
    run(29);
    EXPECT_EQ(dmx_reads, 1);
    run(1);
    EXPECT_EQ(dmx_reads, 2);
    tick(31); // it slept until the read, and a little longer
    EXPECT_EQ(dmx_reads, 3);
    run(29);
    EXPECT_EQ(dmx_reads, 4);
}

// The correction of a day adds up to seconds. A restart once took them for missed frames.
TEST(Engine, KeepsItsCorrectionWhenItStartsAnew)
{
    HandClock clock;
    Engine engine(&clock, 5, 50);
    for (int i = 0; i < 100; ++i) { // faster than the computer's clock
        clock.now += 5;
        engine.millisecond();
    }
    const TimeSource::TimeMs time = engine.time();
    // The clock stands at 1500 and the engine must be more than 200 behind it, or the check after
    // reset() would prove nothing.
    ASSERT_LT(time, clock.now - 200);
    engine.reset();
    EXPECT_NEAR(double(engine.time()), double(time), 10);
}
