// Setting one channel doesn't rebuild the programmer's scene, and has to leave the same one all the same.
#include <gmock/gmock.h>
#include <random>

#include "engine/show/programmer/programmer.h"
#include "tests/support/rig.h"

TEST(SingleChannel, TheSceneIsWhatARebuildWouldGive)
{
    constexpr int channels = 12;
    Rig rig;
    rig.patch("Dimmer", channels);
    const CueTimes fade = {3000, 0, 0, 0, 0, 0, CTF_FADE};
    // The fixed seed makes each run take the same steps, so the step number printed on failure is
    // enough to find it again.
    std::mt19937 random(1);
    const auto any_channel = [&] { return 1 + int(random() % channels); };
    for (int step = 0; step < 500; ++step) {
        if (step % 23 == 0)
            prog_clear();
        if (step % 5 == 0)
            prog_clear_channel(any_channel());
        if (step % 7 == 0)
            prog_put_value(any_channel(), 9, 0, 0, 0, 0);
        if (step % 11 == 0) {
            // The edit object lives until the end of this block, so both channels are added within
            // its lifetime and it is gone before the value below is set.
            ProgrammerEdit edit;
            prog_add_channel(any_channel());
            prog_add_channel(any_channel());
        }
        const int channel = any_channel();
        prog_set_channel(channel, step % 256, random() % 4 ? nullptr : &fade, 0);
        ASSERT_EQ(uint8_t(channel_output[channel] >> 8), step % 256);
        // The channel just set keeps the list from being empty, so the first record can be
        // followed without a check. Strictly rising positions also rule out a channel listed
        // twice.
        for (const HeadRecord *record = prog_channels; record->next_prog; record = record->next_prog)
            ASSERT_LT(record->order_pos, record->next_prog->order_pos);

        const auto entries = Rig::played(prog_scene);
        const uint32_t times = prog_scene->time_count;
        prog_changed();
        ASSERT_EQ(entries, Rig::played(prog_scene)) << step;
        ASSERT_EQ(times, prog_scene->time_count) << step;
    }
}
