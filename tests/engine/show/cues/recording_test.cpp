/*
 * Follows values from the programmer or from DMX levels into cues, and cues onto playbacks. Typed
 * command lines or prog_set_channel fill the programmer, cue_record stores what it holds under the
 * record filter and the user's rights, and values_of reads the cue back as pairs of channel and
 * value. Channel numbers follow from the console: with two channels a head, the heads start at 1,
 * 3 and so on. The last test fills a cue by hand to check how its summary times are worked out.
 */
#include <gmock/gmock.h>

#include "engine/patch/patching.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/sync.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/users.h"
#include "tests/support/console.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

const std::vector<TestChannel> spot = {{ATTRIB_INTENSITY}, {ATTRIB_PAN}};

using Values = std::vector<std::pair<uint32_t, int>>;

// The cue must exist, since the table entry is used without a check.
Values values_of(int cue)
{
    Values values;
    for (uint32_t i = 0; i < cue_table[cue]->channel_count; ++i)
        values.emplace_back(cue_table[cue]->channels[i].channel, cue_table[cue]->channels[i].value);
    return values;
}

} // namespace

TEST(Cues, TwoRecordedOnAPlaybackAreFoundThere)
{
    const Console console(2, spot);
    type("1@100");
    ASSERT_TRUE(cue_record(1, 1));
    prog_clear();
    type("1>2@50");
    cmd_set_text("7"); // typed for what comes next, and no step number
    const int second = cue_new_from_programmer();
    ASSERT_EQ(second, 2);
    ASSERT_TRUE(pb_assign_cue(1, 0, 1, 0));
    ASSERT_TRUE(pb_assign_cue(1, 0, second, 0));
    // Neither recording nor assigning may eat the typed text; the second step got number 2, not 7.
    EXPECT_STREQ(cmd_line, "7");

    const CueStack *stack = pb_stack(0);
    ASSERT_NE(stack, nullptr);
    ASSERT_EQ(stack->step_count, 2);
    EXPECT_EQ(stack->steps[0].cue, 1);
    EXPECT_EQ(stack->steps[1].cue, 2);
    EXPECT_EQ(stack->steps[1].number, 2);
    EXPECT_EQ(page_table[1].playbacks[0].stack, stack->id);
    EXPECT_EQ(values_of(1), (Values{{1, 255}}));
    // 50 percent of 255 is cut to 127. Only intensities were typed, so the pans on 2 and 4 are not
    // in the cue.
    EXPECT_EQ(values_of(2), (Values{{1, 127}, {3, 127}}));

    // A cue that a step needs goes only by force, and leaves an empty step.
    EXPECT_FALSE(cue_remove(1, 0));
    EXPECT_TRUE(cue_remove(1, 1));
    EXPECT_EQ(stack->steps[0].cue, 0);
}

TEST(Cues, RecordingAgainKeepsWhatTheCueIs)
{
    const Console console(1, spot);
    CueTimes times;
    cmd_parse_fade_times_into("2", &times);
    prog_set_channel(1, 10, nullptr, 0);
    prog_set_channel(2, 20, &times, 0);
    record_filter.active = 1;
    // With the filter active only pan passes, so the intensity on channel 1 stays out of the cue.
    bit_set(ATTRIB_PAN, record_filter.mask);
    ASSERT_TRUE(cue_record(5, 1));
    EXPECT_EQ(values_of(5), (Values{{2, 20}}));
    EXPECT_EQ(cue_table[5]->times[0].fade, 66);
    EXPECT_EQ(cue_table[5]->class_fades[3], 66);
    // Pan counts to class 3, hence bit 1 << 3.
    EXPECT_EQ(cue_table[5]->class_bits, 0x8);

    snprintf(cue_table[5]->name, sizeof cue_table[5]->name, "Blackout");
    cue_table[5]->change_count = 12;
    record_filter.active = 0;
    prog_clear();
    // Recording replaces the values but must carry the name and the change count over to the new
    // contents.
    ASSERT_TRUE(cue_record(5, 1)); // an empty programmer makes an empty cue
    EXPECT_THAT(values_of(5), IsEmpty());
    EXPECT_STREQ(cue_table[5]->name, "Blackout");
    sync_end_edit();
    EXPECT_EQ(cue_table[5]->change_count, 13u) << "counted on from the old cue";

    user_table[2].flags = USER_NO_RECORD;
    user_select(2);
    EXPECT_FALSE(cue_record(6, 1));
    EXPECT_EQ(cue_table[6], nullptr);
    EXPECT_FALSE(cue_record(CUE_MAX + 1, 1));
}

TEST(Cues, CollectTheLevelsOfSeveralUniverses)
{
    const Console console(2, spot);
    Personality *dimmer = make_personality("Generic", "Dimmer", {{ATTRIB_INTENSITY}});
    // Channel 513 is the first one of the second universe, which the import calls universe 1.
    patch_place_head(513, dimmer, 9);
    uint8_t levels[512] = {11, 12, 13, 14, 15};
    ASSERT_TRUE(cue_import_dmx(3, 1, levels, nullptr, 0, "Scene 3"));
    ASSERT_TRUE(cue_import_dmx(3, 0, levels, nullptr, 0, "Scene 3"));
    // Level 15 fell on channel 5, where nothing is patched, and was left out. The values stand in
    // channel order although the second universe came first.
    EXPECT_EQ(values_of(3), (Values{{1, 11}, {2, 12}, {3, 13}, {4, 14}, {513, 11}}));

    uint8_t read[512];
    uint8_t second[512];
    int value = 1;
    char name[16];
    ASSERT_TRUE(cue_export_dmx(3, 0, read, second, &value, name));
    EXPECT_THAT(std::vector<int>(read, read + 5), ElementsAre(11, 12, 13, 14, 0));
    EXPECT_STREQ(name, "Scene 3");

    const uint8_t dark[512] = {};
    ASSERT_TRUE(cue_import_dmx(3, 0, dark, nullptr, 0, "Scene 3"));
    // Zero levels are not stored, so a dark universe takes its old values out of the cue and
    // leaves those of the other universe.
    EXPECT_EQ(values_of(3), (Values{{513, 11}}));
    EXPECT_FALSE(cue_import_dmx(3, 2, levels, nullptr, 0, "")); // two universes
    EXPECT_FALSE(cue_export_dmx(4, 0, read, second, &value, name));
}

TEST(Cues, LongestTimesCountEverything)
{
    const Console console(1, spot);
    Wave *wave = alloc_wave(1, 1, 1, 2);
    wave->attributes[0] = ATTRIB_CYAN;
    Scene *cue = alloc_scene(1, 2, 2);
    cue->channels[0].channel = 1;
    cue->channels[1].channel = 2;
    cue->times[0] = {100, 50, 0}; // not in force
    cue->times[1] = {10, 300, CHANNEL_TIME_OWN};
    cue->time_words[TIME_DELAY_HTP_IN] = 40;
    cue->time_words[TIME_FADE_HTP_IN] = 60;
    cue->fx = alloc_wave_inst(0);
    cue->fx->wave = wave;
    cue->fx->fade_in = 400;
    cue->fx->fade_out = 900;
    cue->fx->settings = 0x20;
    cue_update_times(cue);
    // Channel 1's delay of 100 is not in force, so 40 wins over the 10 of channel 2.
    EXPECT_EQ(cue->time_words[TIME_LONGEST_DELAY], 40);
    EXPECT_EQ(cue->time_words[TIME_LONGEST_FADE], 400);
    // The longest sum of any one source, not the sum of the longest ones: 40 + 60 = 100, 10 + 300
    // = 310, and 400 for the wave. The wave's fade out of 900 doesn't count here.
    EXPECT_EQ(cue->time_words[TIME_LONGEST_TOTAL], 400);
    EXPECT_THAT(cue->class_fades, ElementsAre(60, 0, 400, 300));
    // Classes 0, 2 and 3 have a fade: 1 + 4 + 8 = 0xD.
    EXPECT_EQ(cue->class_bits, 0xD);

    cue->time_words[TIME_DELAY_HTP_OUT] = cue->time_words[TIME_FADE_HTP_OUT] = UINT16_MAX;
    cue_times_summarise(cue->time_words);
    // The sum of delay and fade stops at the largest 16-bit value instead of wrapping around.
    EXPECT_EQ(cue->time_words[TIME_LONGEST_TOTAL], UINT16_MAX);
    free_scene(cue);
    free_wave(wave);
}
