// Random evenings at the console. Work by group gives the light that the same work head by head gives.

#include <random>

#include "engine/palettes/groups/group_programmer.h"
#include "engine/palettes/palette_recording.h"
#include "engine/patch/edit/batch.h"
#include "engine/patch/edit/head_copies.h"
#include "engine/patch/edit/morphing.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/personality/library/library.h"
#include "engine/show/edits/undo.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "tests/support/group_commands.h"

namespace
{

// Plays pseudo-random command sequences twice, once with values held by groups and once with the
// same heads selected singly, and compares the levels that go out. The fixture builds one rig with
// groups and palettes and saves it as a show; play() loads that file anew, so both runs start
// alike. take() carries out the steps against `lamps`, the run's own copy of `groups`, which
// follows renumbering, deletion and unpatching. The evening's number is the random seed, so a
// failure can be repeated. The second test edits the patch after group commands and checks that
// typing them again changes nothing.
constexpr const char *types[] = {"Dimmer",           "LED Par_RGB 3ch",
                                 "Moving Spot_31ch", "LED Bar_8 cells 26ch",
                                 "LED Par_RGB 5ch",  "Moving LED Wash_RGBW 14ch"};

class GroupEvenings : public GroupCommands
{
protected:
    // What `value` means depends on the kind: a level in percent, an index into `heads` or
    // `palettes` taken modulo their size, or an offset to 100 for a new group number. `second` is
    // read by Range and OneHead alone.
    struct Step {
        enum Kind {
            Level,
            Range,
            Palette,
            OneHead,
            Odd,
            Elements,
            Undo,
            Unpatch,
            Renumber,
            Delete,
            // The number of kinds, so new ones go before it. told() indexes its names by kind and
            // needs the same order.
            Kinds
        } kind;
        int group; // by its place in `groups`
        int value;
        int second;
    };

    GroupEvenings()
    {
        auto_vdim = true;
        for (const char *type : types)
            for (int head : patch(type, 4))
                heads.push_back(head);
        // The 24 heads make six groups of 4, three of 8 and four of 6, numbered 1 to 13. Each size
        // has to divide the number of heads, or the last slice would run past the end.
        for (const size_t size : {4, 8, 6}) // those of one size share no head
            for (size_t first = 0; first < heads.size(); first += size)
                groups.push_back(
                    {int(groups.size()) + 1, {heads.begin() + first, heads.begin() + first + size}});
        for (const Lamps &group : groups)
            record_group(group.id, group.heads);
        // Colour comes first because the Elements step applies palettes[0].
        for (const int type : {PALETTE_COLOUR, PALETTE_POSITION, PALETTE_INTENSITY, PALETTE_BEAM})
            record_palette(type);
        EXPECT_EQ(show_save_file(show, 0), 1);
    }

    void record_palette(int type)
    {
        select(heads);
        // Levels depend on the channel and run from 40 to 239, so a value that lands on the wrong
        // channel shows. Channel 30 gets 40 + 210 % 200 = 50.
        for (int head : heads)
            for (const HeadRecord *channel : sel_records_of_head(head))
                if (pal_type_of_attribute(channel->attribute) == type)
                    prog_put_value(int(channel->index), int(40 + channel->index * 7 % 200), 0, 0, 0, 0);
        prog_changed();
        palettes.push_back(PALETTE_REF | type | 9);
        EXPECT_TRUE(pal_record_entry(palettes.back(), pal_class_mask(type), 1));
        prog_clear();
    }

    // A range spreads anew over the heads that are left when one goes, unlike the values of single heads.
    std::vector<Step> random_steps(std::mt19937 &random) const
    {
        // The standard fixes the output of mt19937 but not that of its distributions, so the plain
        // remainder gives the same steps with each standard library.
        const auto up_to = [&](size_t count) { return int(random() % count); };
        // Drawn once for the whole evening, so a range and an unpatched head never meet in one
        // list.
        const Step::Kind left_out = up_to(2) ? Step::Range : Step::Unpatch;
        // At most three groups, possibly the same one more than once, so that the steps keep
        // hitting each other's values.
        const int in_use[] = {up_to(groups.size()), up_to(groups.size()), up_to(groups.size())};
        std::vector<Step> steps;
        for (int count = 2 + up_to(12); count > 0; --count) {
            // Braces evaluate from left to right, which fixes the order of the four draws. A step
            // that is left out has still used its draws, and the list may end up empty.
            const Step step = {Step::Kind(up_to(Step::Kinds)), in_use[up_to(3)], up_to(101), up_to(101)};
            if (step.kind != left_out)
                steps.push_back(step);
        }
        return steps;
    }

    // What goes out at the end.
    std::vector<int> play(const std::vector<Step> &steps, bool by_group, int linked_attributes)
    {
        show_new(0);
        EXPECT_EQ(show_load_file(show, 0), 1);
        option_activate = uint16_t(linked_attributes);
        option_undo_mode = UNDO_MODE_PROGRAMMER;
        // The steps change numbers and heads in the copy; `groups` stays as it is in the file.
        lamps = groups;
        ++engine_tick;
        prog_clear();
        // Comes after prog_clear(), so that an Undo as the first step finds neither the clearing
        // nor the run before.
        undo_reset();
        for (const Step &step : steps)
            take(step, by_group);
        return levels();
    }

    static std::vector<int> levels()
    {
        std::vector<int> levels;
        // The order is that of the patch, and only the upper byte of the 16-bit level is kept.
        // Unpatching a head makes the list shorter.
        for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
            levels.push_back(uint8_t(channel_output[record->index] >> 8));
        return levels;
    }

    // Returns an empty text when the levels agree. Channels are named from the patch as it is now,
    // so at least the later of the two lists must come from it.
    static std::string difference(const std::vector<int> &expected, const std::vector<int> &found)
    {
        if (expected.size() != found.size())
            return "another patch";
        std::string text;
        size_t i = 0;
        for (const HeadRecord *record = patched_channels; record; record = record->next_patched, ++i)
            if (std::abs(expected[i] - found[i]) > 1) // a fan rounds down
                text += std::to_string(record->head_number) + "." + std::to_string(record->head_offset) +
                        " " + record->personality->short_name + " attribute " +
                        std::to_string(record->attribute) + ": " + std::to_string(expected[i]) +
                        " expected, " + std::to_string(found[i]) + " found\n";
        return text;
    }

    std::string told(const std::vector<Step> &steps) const
    {
        constexpr const char *names[] = {"level",    "range", "palette", "one head", "odd",
                                         "elements", "undo",  "unpatch", "renumber", "delete"};
        std::string text;
        for (const Step &step : steps)
            text += std::string(names[step.kind]) + " G" + std::to_string(groups[size_t(step.group)].id) +
                    " " + std::to_string(step.value) + " " + std::to_string(step.second) + "; ";
        return text;
    }

    struct Lamps {
        int id; // 0 = the group was deleted
        Heads heads;
    };

    Heads heads;
    std::vector<Lamps> groups;
    std::vector<int> palettes;
    const QByteArray show = data.path("show/evening.shw").toUtf8();

    void take(const Step &step, bool by_group)
    {
        Lamps &group = lamps[size_t(step.group)];
        // A step for a deleted group is dropped whole, even Undo, OneHead and Unpatch, which don't
        // use the group otherwise.
        if (!group.id)
            return;
        ++engine_tick;
        const int head = heads[size_t(step.value) % heads.size()];
        const std::string level = "@" + std::to_string(step.value);
        switch (step.kind) {
        case Step::Level:
            select_group(group, by_group);
            return enter(level);
        case Step::Range:
            select_group(group, by_group);
            return enter(level + ">" + std::to_string(step.second));
        case Step::Palette:
            select_group(group, by_group);
            pal_apply_to_selection(palettes[size_t(step.value) % palettes.size()], ALL_ATTRIBUTES, 0, nullptr,
                                   0);
            return;
        case Step::OneHead:
            if (!head_patched_record(head))
                return;
            select({head});
            return enter("@" + std::to_string(step.second));
        case Step::Odd:
            select_group(group, by_group);
            sub_selection.part = 1;
            sub_selection.step = 2;
            sel_subselect_step();
            return enter(level);
        case Step::Elements:
            select_group(group, by_group);
            // Elements are now chosen within the heads, which a group's value can't express, so
            // the group run has to fall back to the heads here.
            selection_order[3] = element_subselect_on = 1;
            pal_apply_to_selection(palettes[0], ALL_ATTRIBUTES, 0, nullptr, 0);
            return;
        case Step::Undo:
            undo_all(UNDO_REQUEST_UNDO);
            return;
        case Step::Renumber:
            // Only a free number is taken, and the copy is renumbered only if the move succeeded.
            // The targets 100 to 200 can't meet the original 1 to 13.
            if (!group_table[100 + step.value] && group_move(group.id, 100 + step.value))
                group.id = 100 + step.value;
            return;
        case Step::Delete:
            // The number becomes 0 as the group goes, which makes later steps skip it. An Undo
            // step doesn't restore it here.
            EXPECT_TRUE(group_delete(std::exchange(group.id, 0)));
            return;
        case Step::Unpatch:
            if (patch_unpatch_head(head, 1))
                for (Lamps &each : lamps)
                    std::erase(each.heads, head);
            rebuildDmxMap();
            return;
        case Step::Kinds:
            return;
        }
    }

private:
    // The only place where the two runs differ.
    static void select_group(const Lamps &group, bool by_group)
    {
        option_group_cues = by_group ? GROUP_CUES_PREFER : GROUP_CUES_OFF;
        if (by_group)
            sel_select_group(group.id);
        else
            select(group.heads);
    }

    std::vector<Lamps> lamps; // now
};

int number_of_evenings(int otherwise)
{
    // The result is 0 when the variable is unset or not a number, and then the default counts.
    return qEnvironmentVariableIntValue("GROUP_EVENINGS") ?: otherwise;
}

} // namespace

TEST_F(GroupEvenings, GiveWhatWorkHeadByHeadGives)
{
    for (int evening = 0; evening < number_of_evenings(25); ++evening) {
        std::mt19937 random{uint32_t(evening)};
        const std::vector<Step> steps = random_steps(random);
        const std::vector<int> live = play(steps, true, evening % 6);
        ASSERT_TRUE(cue_record(1, 0));
        prog_clear();
        prog_include_scene(cue_table[1]);
        ASSERT_EQ(levels(), live) << evening << " in a cue: " << told(steps);
        // The second run loads the show afresh before difference() is entered, while `live` still
        // has the levels of the group run.
        ASSERT_EQ(difference(play(steps, false, evening % 6), live), "") << evening << ": " << told(steps);
    }
}

// Typed again after the patch has changed, the same values change nothing: they have followed.
TEST_F(GroupEvenings, AnEditOfThePatchLeavesNoLampBehind)
{
    // The six groups of 4 share no head, so no command covers another and they can be typed again
    // without changing the result.
    constexpr int disjoint_groups = 6;
    for (int evening = 0; evening < number_of_evenings(15); ++evening) {
        std::mt19937 random{uint32_t(evening)};
        const auto up_to = [&](size_t count) { return int(random() % count); };
        std::vector<Step> steps;
        for (int group = 0; group < disjoint_groups; ++group)
            steps.push_back({up_to(2) ? Step::Level : Step::Range, group, 1 + up_to(100), up_to(101)});
        play(steps, true, 0);
        std::string done = told(steps);
        for (int edit = 0; edit < 3; ++edit) {
            const int head = heads[size_t(up_to(heads.size()))];
            const int kind = up_to(3);
            done += std::to_string(kind) + " on " + std::to_string(head) + "; ";
            // An earlier edit may have unpatched this head already.
            if (!head_patched_record(head))
                continue;
            if (kind == 0) {
                patch_unpatch_head(head, 1);
                rebuildDmxMap();
            } else if (kind == 1) {
                EXPECT_TRUE(patch_clone_head(head, 2000 + 100 * edit)) << done;
            } else {
                const QByteArray path =
                    data.path(QString("show/heads/Generic_%1.hed").arg(types[up_to(std::size(types))]))
                        .toUtf8();
                Personality *loaded = pers_find_by_stem(path);
                chosen_personality = loaded ? loaded : pers_load_file(path);
                EXPECT_TRUE(patch_morph_head(head)) << done;
            }
        }
        const std::vector<int> followed = levels();
        // take() goes by the group's number here, so it doesn't matter that the head lists in
        // `lamps` know nothing of the edits.
        for (const Step &step : steps)
            take(step, true);
        ASSERT_EQ(difference(levels(), followed), "") << evening << ": " << done;
    }
}
