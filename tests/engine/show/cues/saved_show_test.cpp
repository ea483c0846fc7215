/*
 * Records two cues onto a playback, saves the show, empties it and loads it again, then checks the
 * stack, the values and the keypad.
 */
#include <gmock/gmock.h>

#include "engine/show/cues/stacks.h"
#include "engine/show/heads/heads.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "tests/support/console.h"

// The whole road: heads, values, cues, a playback, and all of it again from the file.
TEST(Cues, OnAPlaybackSurviveTheShowFile)
{
    const Console console(3, {{ATTRIB_INTENSITY}, {ATTRIB_PAN}});
    type("1@100");
    cue_record(1, 1);
    type("1>3@50");
    cue_record(2, 1);
    pb_assign_cue(1, 0, 1, 0);
    pb_assign_cue(1, 0, 2, 0);

    const QByteArray path = datadir_show_file("tour.shw").toUtf8();
    ASSERT_TRUE(show_save_file(path, 0));
    // Emptying the show first makes sure that whatever is found after loading came from the file.
    show_new(0);
    EXPECT_EQ(pb_stack(0), nullptr);
    EXPECT_EQ(cue_table[1], nullptr);
    EXPECT_TRUE(prog_is_empty());

    ASSERT_TRUE(show_load_file(path, 0));
    const CueStack *stack = pb_stack(0);
    ASSERT_NE(stack, nullptr);
    ASSERT_EQ(stack->step_count, 2);
    ASSERT_EQ(stack->steps[1].cue, 2);
    ASSERT_EQ(cue_table[2]->channel_count, 3u);
    // Cue 2 holds the intensities of three heads, on 1, 3 and 5.
    EXPECT_EQ(cue_table[2]->channels[2].channel, 5u);
    EXPECT_EQ(cue_table[2]->channels[2].value, 127);
    EXPECT_TRUE(cue_table[2]->used);

    type("2@100"); // the keypad finds the heads again
    // Head 2 starts at channel 3; the level sits above the low byte, which tells the source.
    EXPECT_EQ(channel_output[3], OUTPUT_PROGRAMMER | 255u << 8);
}
