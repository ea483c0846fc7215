/*
 * Fills a sample show with content that simplified consoles don't offer, then runs the profile
 * functions on it and checks their report, the tables and the saved file. The fixture's
 * constructor plants the content, and the expected report lines refer to its ids and names, so the
 * two must be changed together. Comparing saved files shows whether a repeated run still alters
 * anything. The last test covers the recording defaults that a playback brings with it.
 */
#include <gtest/gtest.h>

#include "engine/console/profiles/automations.h"
#include "engine/console/profiles/mode_profiles.h"
#include "engine/console/profiles/setup_profile.h"
#include "engine/console/profiles/show_profile.h"
#include "engine/console/profiles/stack_options.h"
#include "engine/foundation/time/time_of_day.h"
#include "engine/foundation/vocabulary/playback.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"
#include "tests/support/sample_show.h"

namespace
{

// The whole texts are too long to be read.
std::string first_difference(const std::string &a, const std::string &b)
{
    // If one text is the beginning of the other, the mismatch lies at the end of the shorter one,
    // which is still a valid start for substr.
    const size_t at = size_t(std::ranges::mismatch(a, b).in1 - a.begin());
    // Up to 200 characters before the difference are kept. For a difference at 50 the min gives a
    // start of 0, where a plain subtraction would wrap round.
    const size_t from = at - std::min<size_t>(at, 200);
    return a == b ? "" : a.substr(from, 260) + " instead of " + b.substr(from, 260);
}

// With much that the simplified consoles don't have.
class ShowProfile : public testing::TestWithParam<PlaybackMode>
{
protected:
    // The member show is built before this body runs, so the stacks and cues changed here already
    // exist.
    ShowProfile()
    {
        option_backup_archive = 0;
        // The name holds a character special to HTML and a QString::arg place marker. The report
        // must show it as A&lt;%2, escaped and with the %2 not replaced.
        strcpy(stack_table[1]->name, "A<%2");
        stack_table[1]->group = 1;
        stack_table[1]->macros[4] = 9;
        pb_assign_stack(wing_pages[0], 3, 1);
        // Three steps on playback 20 give the profile something to cut, as one step is left there
        // afterwards.
        for (int cue : {1, 2, 40})
            stack_add_cue(7, cue, 0);
        pb_assign_stack(wing_pages[pb_wing_of(20)], 20, 7);

        // The value has a time of its own, 300, which the conversion has to move into the cue's
        // fade-in time. It must be recorded before prog_clear empties the programmer.
        prog_put_value(1, 255, 0, 5, 300, CHANNEL_TIME_OWN);
        prog_changed();
        cue_record(3, RECORD_NEW);
        prog_clear();
        const CueTimes slow = {20000, 0, 0, 0, 0, 0, CTF_FADE};
        gcue_set_simple(cue_table[2], 1, ATTRIB_PAN, 0x8000, 0, &slow);
        stack_add_cue(1, 3, 0);
        stack_set_chase(stack_table[1], 0, 0);

        key_macro_table[12] = alloc_key_macro(0);
        scene_zones[3].list[2] = 1;
        // Only the first of these four survives the profile. The second mixes a date with
        // weekdays, the third has a time that isn't offered and the fourth an unknown trigger.
        add_automation(1, 1, 0, "ABC");
        add_automation(2, 1, 0, "25.12.2024 AB");
        add_automation(3, 1, TRIGGER_ANY_SECOND, "");
        add_automation(4, 77, 0, "");
    }

    static void add_automation(uint32_t id, uint16_t trigger, uint32_t time, const char *days)
    {
        Automation *automation = alloc_automation();
        automation->id = id;
        autom_trigger(*automation) = trigger;
        autom_time(*automation) = time;
        strcpy(automation->name, days);
        // Each new entry goes in front, so the list ends up in the order 4, 3, 2, 1 and owns the
        // automations from here on.
        automation->next = std::exchange(automation_list, automation);
    }

    std::string saved() const
    {
        show_save_file(show.data.path("show/a.shw").toUtf8(), 0);
        return show_content(show.data.read("show/a.shw"));
    }

    SampleShow show;
};

} // namespace

TEST_F(ShowProfile, TakesOutWhatIsNotOfferedAndSaysSo)
{
    // GetParam has no value in the TEST_F cases, so they run in whatever playback mode the fixture
    // leaves. The report is searched line by line, and neither its order nor additional lines
    // matter.
    const QStringList report = SetShowSettings(2, 3);
    for (const char *line : {
             "Setting 'Activate chans/head' to IFCB",
             "Resetting users list",
             "Removing macro 12.",
             "Removing fixture 301 patched at 3-1",
             "Removing extra steps from stack 7 on playback 20",
             "Setting stack 1:<i>A&lt;%2</i> group to 0.",
             "Removing stack 1:<i>A&lt;%2</i> macro 4.",
             "Removing complex fade times from stack 1:<i>A&lt;%2</i> step <i>4.00</i>.",
             "Setting fade in time to 9.00 on stack 1:<i>A&lt;%2</i> step <i>4.00</i>.",
             "Converting Group Cue to Heads Cue.  Scene:2",
             "Removing automation schedule item 2 , can not set date and day.",
             "Removing automation schedule item 3 , invalid time.",
             "Removing unknown automation type. 4 ",
             "Resetting Quiram Zone 3 button 2 user level",
         })
        EXPECT_TRUE(report.contains(line)) << line << '\n' << qPrintable(report.join('\n'));
    EXPECT_TRUE(head_index_of(201) && !head_index_of(301));
    EXPECT_EQ(stack_table[7]->step_count, 1);
    EXPECT_EQ(cue_table[3]->time_words[TIME_FADE_HTP_IN], 300);
    EXPECT_TRUE(automation_list && automation_list->id == 1 && !automation_list->next);
    EXPECT_STREQ(user_table[current_user].name, "Admin");
    EXPECT_STREQ(pal_by_id(PALETTE_COLOUR)->name, "White");
}

TEST_P(ShowProfile, ASecondRunChangesNothing)
{
    // Level 4 starts from the show that level 2 has already reduced. At both levels the second run
    // must report nothing and save the same content.
    for (int level : {2, 4}) {
        playback_mode = GetParam();
        SetShowSettings(2, level);
        const std::string once = saved();
        EXPECT_EQ(SetShowSettings(2, level).join('\n').toStdString(), "");
        EXPECT_EQ(first_difference(saved(), once), "");
    }
    setup_profile_reset(2);
    const std::string once = saved();
    setup_profile_reset(2);
    EXPECT_EQ(first_difference(saved(), once), "");
}

INSTANTIATE_TEST_SUITE_P(Modes, ShowProfile,
                         testing::Values(PLAYBACK_MODE_LIVE_CHASE, PLAYBACK_MODE_THEATRE,
                                         PLAYBACK_MODE_FILM));

TEST_F(ShowProfile, TheModesConvertTheStacks)
{
    profile_theatre();
    ASSERT_TRUE(pb_stack(0));
    EXPECT_STREQ(pb_stack(0)->name, "Theatre Stack");
    EXPECT_TRUE(stack_table[1]->options & STACK_OPTION_THEATRE);
    // The step gives profile_clear_playback something to remove. The stack itself stays on the
    // playback.
    stack_add_cue(pb_stack(0)->id, 1, 0);
    profile_clear_playback(0);
    EXPECT_EQ(pb_stack(0)->step_count, 0);

    profile_standard();
    EXPECT_FALSE(stack_table[1]->options & STACK_OPTION_THEATRE);
    // Cue 3 was recorded with a time of its own, so stack 9 now has times for the film profile to
    // remove. The same call also has to clear the programming.
    stack_add_cue(9, 3, 0);
    EXPECT_TRUE(show_has_programming());
    EXPECT_TRUE(profile_film().contains("Removing fade and delay times from stack 9"));
    EXPECT_FALSE(show_has_programming());
}

TEST_F(ShowProfile, ARecordingHasTheDefaultsOfItsPlayback)
{
    pb_assign_stack(wing_pages[0], 1, 1);
    default_options_cue_stack();
    // 40 serves as a marker: playback 20 replaces it with 0, and the last restore must bring it
    // back.
    default_times[0] = 40;
    SavedDefaults before;
    default_options_for_playback(before, 1, 1);
    EXPECT_TRUE(multi_step_defaults.step & STACK_STEP_SETTINGS_USE_CHASE);
    // Restoring has to come before the second call, which saves into the same object. Otherwise
    // the chase defaults of playback 1 would be kept as the original ones.
    default_options_restore(before);
    default_options_for_playback(before, 20, 1);
    EXPECT_EQ(default_times[0], 0);
    default_options_restore(before);
    EXPECT_TRUE(default_times[0] == 40 && multi_step_defaults.step & STACK_STEP_SETTINGS_HALT);
}
