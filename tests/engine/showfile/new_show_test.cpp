// New shows, and the ways of working that set many settings at once.
#include <gtest/gtest.h>
#include <QRegularExpression>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/edit/highlight.h"
#include "engine/patch/patching.h"
#include "engine/personality/match/fixture_match.h"
#include "engine/services/media_servers.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/views.h"
#include "engine/showfile/playback_modes.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "engine/showfile/status_files.h"
#include "tests/support/sample_show.h"

TEST(NewShow, HoldsNothingOfTheOldOne)
{
    // The sample show fills the tables that are looked at below, and the lines after it set what
    // it may leave at its default. Each value differs from the one expected after show_new, or the
    // check would prove nothing.
    const SampleShow show;
    ASSERT_EQ(status_write_file("/somewhere/my.shw", nullptr), 1);
    snprintf(user_table[3].name, sizeof user_table[3].name, "Kim");
    page_table[2].playbacks[1].stack = 1;
    option_colour_scheme = 0;
    option_default_palettes = 0;
    // Cleared here so that the flags compared at the end are those that show_new raised.
    engine_refresh_flags = 0;
    head_match_cache.emplace_back();

    show_new(0);
    EXPECT_TRUE(head_match_cache.empty());
    EXPECT_EQ(patched_channels, nullptr);
    EXPECT_EQ(head_table[102].label[0], 0);
    EXPECT_EQ(personalities, nullptr);
    EXPECT_EQ(stage_items, nullptr);
    EXPECT_EQ(cue_table[1], nullptr);
    EXPECT_EQ(stack_table[1], nullptr);
    EXPECT_EQ(group_table[1], nullptr);
    EXPECT_EQ(text_table[5], nullptr);
    EXPECT_EQ(page_table[2].playbacks[1].stack, 0);
    EXPECT_EQ(prog_channel_count, 0u);
    EXPECT_STREQ(user_table[3].name, "");
    EXPECT_EQ(option_colour_scheme, 3);
    EXPECT_EQ(option_default_palettes, 15);
    EXPECT_EQ(engine_refresh_flags, REFRESH_ITEMS | REFRESH_SHOW);

    // The next start loads no show until this one has a file.
    char name[160] = "old";
    // Reading still succeeds, but the path comes back empty. The buffer starts as "old", so the
    // empty text must have been put there by the call, and it replaces the path of my.shw that was
    // written above.
    EXPECT_EQ(status_read_file(name, nullptr), 1);
    EXPECT_STREQ(name, "");
    const QString folder = show.data.path("show/");
    // The pattern is anchored at both ends and is matched against all that follows the folder, so
    // a further folder in the path or a different ending fails.
    const QRegularExpression from_the_time("^(Mon|Tue|Wed|Thu|Fri|Sat|Sun)[A-Z][a-z]{2}\\d{11,12}\\.sbk$");
    ASSERT_TRUE(QString(show_file_name).startsWith(folder)) << show_file_name;
    EXPECT_TRUE(from_the_time.match(QString(show_file_name).mid(folder.size())).hasMatch()) << show_file_name;
}

TEST(NewShow, AHighlightEndsWithTheShowThatItWasFor)
{
    const SampleShow show;
    // This number is used again for a head of the new show. Only then could a highlight left over
    // from the old show do harm.
    const int head = int(patched_channels->index);
    head_highlight_head(head);
    ASSERT_TRUE(head_table[head].state & STATE_IN_PROGRAMMER);
    head_set_highlight(500, 255);

    show_new(0);
    // The new show has another head at the same place, which the user puts into the programmer by
    // hand. If show_new had kept the old highlight, head_highlight_off would take this head out
    // again.
    ASSERT_TRUE(patch_place_head(head, make_personality("Acme", "Dimmer", {{ATTRIB_INTENSITY}}), 1));
    rebuildDmxMap();
    ASSERT_TRUE(prog_set_channel(head, 100, nullptr, 0));
    head_highlight_off();
    EXPECT_TRUE(head_table[head].state & STATE_IN_PROGRAMMER);
    EXPECT_EQ(highlight_count, 0);
}

TEST(NewShow, MayKeepTheMediaServers)
{
    const EmptyPatch patch;
    // An entry well into the table gets a type, so that the flag has something to keep.
    media_servers[49].type = 7;
    show_new(NEW_SHOW_KEEPS_MEDIA_SERVERS);
    EXPECT_EQ(media_servers[49].type, 7);
}

TEST(NewShow, OverridingFxReachesTheProgrammer)
{
    const EmptyPatch patch;
    option_prog_overrides_fx = 1;
    // The option alone changes nothing in the programmer. This call carries it over to bit 0x1 of
    // the scene and bit 0x800 of the stack, so it has to follow a change of the option, whether on
    // or off.
    prog_apply_overrides_fx();
    EXPECT_EQ(prog_scene->options & 0x1, 0x1u);
    EXPECT_EQ(prog_stack->options & 0x800, 0x800u);
    option_prog_overrides_fx = 0;
    prog_apply_overrides_fx();
    EXPECT_EQ(prog_scene->options & 0x1, 0u);
    EXPECT_EQ(prog_stack->options & 0x800, 0u);
}

TEST(PlaybackModes, EachSetsItsDefaults)
{
    // One row for each mode, in the order of their numbers. The modes with tracking have 0x200000
    // in their multi-step options and lack 0x1200 in the step: 0x7200 in the second row becomes
    // 0x6000 in the third.
    struct {
        uint32_t multi, single, step;
        int encoder, palettes, tracking, fade;
    } const expected[] = {
        {0x801F, 0xA01F, 0x5300, 0, 0, 0, 0},     {0x8010, 0xA010, 0x7200, 2, 0, 0, 99},
        {0x208010, 0xA010, 0x6000, 2, 0, 1, 99},  {0x208010, 0xA010, 0x6000, 25, 1, 1, 99},
        {0x208010, 0xA010, 0x6000, 25, 1, 1, 99}, {0x20801C, 0xA01F, 0x6000, 25, 1, 1, 99},
    };
    const EmptyPatch patch;
    for (int mode = 0; mode < 6; ++mode) {
        // Back to the defaults before each mode, or a setting that a mode fails to make could be
        // left over from the one before.
        show_settings_defaults();
        EXPECT_EQ(show_set_playback_mode(mode), 1);
        EXPECT_EQ(multi_step_defaults.options, expected[mode].multi) << mode;
        EXPECT_EQ(single_step_defaults.options, expected[mode].single) << mode;
        EXPECT_EQ(multi_step_defaults.step, expected[mode].step) << mode;
        EXPECT_EQ(option_encoder_mode, expected[mode].encoder) << mode;
        EXPECT_EQ(option_record_to_palettes, expected[mode].palettes) << mode;
        EXPECT_EQ(option_prog_tracking, expected[mode].tracking) << mode;
        EXPECT_EQ(default_times[0], expected[mode].fade) << mode;
        EXPECT_EQ(default_times[13], expected[mode].fade) << mode;
        EXPECT_EQ(default_times[1], 0) << mode;
        // The mode is kept as its number plus one, so modes 0 to 5 are stored as 1 to 6.
        EXPECT_EQ(playback_mode, mode + 1);
    }
    // Numbers outside 0 to 5 are refused and leave the mode as it was, which is the 6 of the last
    // round.
    EXPECT_EQ(show_set_playback_mode(6), 0);
    EXPECT_EQ(show_set_playback_mode(-1), 0);
    EXPECT_EQ(playback_mode, 6);

    // Bits that don't belong to the mode: with the 0x5300 of mode 0 they make 0x53A0.
    multi_step_defaults.step = 0xA0;
    show_set_playback_mode(0);
    EXPECT_EQ(multi_step_defaults.step, 0x53A0u); // the other bits stay
    // Tracking clears 0x1200 in the step, so 0x53A0 becomes 0x41A0, and sets 0x200000 in the
    // options. Turning it off does the reverse and has to give back the same step.
    show_set_programmer_tracking(1);
    EXPECT_EQ(multi_step_defaults.step, 0x41A0u);
    EXPECT_TRUE(multi_step_defaults.options & 0x200000);
    show_set_programmer_tracking(0);
    EXPECT_EQ(multi_step_defaults.step, 0x53A0u);
    EXPECT_FALSE(multi_step_defaults.options & 0x200000);
}

TEST(Views, AreCopiedToFreeNumbers)
{
    const EmptyPatch patch;
    view_table[3] = alloc_view(3, 2, 1);
    snprintf(view_table[3]->name, sizeof view_table[3]->name, "Desk");
    view_table[3]->windows[1].positions[7] = 0.5f;
    view_table[3]->items[0].values[1] = 9;
    EXPECT_EQ(show_copy_view(3, 4), 1);
    // Number 4 is taken by now. The next three fail because 0 is no number for a view, because
    // view 5 doesn't exist, and because 145 is beyond the table.
    EXPECT_EQ(show_copy_view(3, 4), 0);
    EXPECT_EQ(show_copy_view(3, 0), 0);
    EXPECT_EQ(show_copy_view(5, 6), 0);
    EXPECT_EQ(show_copy_view(3, 145), 0);
    // The original goes before the copy is looked at, so a copy that only shared its windows and
    // items would be found out.
    EXPECT_EQ(show_free_view(3), 1);
    EXPECT_EQ(view_table[3], nullptr);
    ASSERT_TRUE(view_table[4]);
    EXPECT_STREQ(view_table[4]->name, "Desk");
    EXPECT_EQ(view_table[4]->windows[1].positions[7], 0.5f);
    EXPECT_EQ(view_table[4]->items[0].values[1], 9u);
}
