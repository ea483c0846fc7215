/*
 * Types lines on the keypad and looks at what they leave in the selection, the programmer and the
 * output. A line can choose heads, set a level or do both, and some tests type several in a row
 * because the result depends on what was chosen or programmed before. The last two tests work on
 * the command line itself: how an address is read from its text, and how a line is set aside and
 * brought back.
 */
#include <gmock/gmock.h>

#include "engine/patch/patching.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "tests/support/console.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

const std::vector<TestChannel> spot = {{ATTRIB_INTENSITY}, {ATTRIB_PAN}, {ATTRIB_TILT}};

// Follows the selection in its own order, so the tests also check the order of the heads. Only the
// first record of a head counts, or a spot with three channels would give its number three times.
std::vector<uint32_t> selected_numbers()
{
    std::vector<uint32_t> numbers;
    for (const HeadRecord *record = selected_heads; record; record = record->next_selected)
        if (record->head_offset == 0)
            numbers.push_back(record->head_number);
    return numbers;
}

// Pairs of channel and level in the order in which the programmer holds them.
std::vector<std::pair<uint32_t, int>> programmer_values()
{
    std::vector<std::pair<uint32_t, int>> values;
    for (uint32_t i = 0; i < prog_scene->channel_count; ++i)
        values.emplace_back(prog_scene->channels[i].channel, prog_scene->channels[i].value);
    return values;
}

} // namespace

TEST(Keypad, SelectsHeadsAndSetsTheirIntensity)
{
    // Six heads of three channels each: head n starts at channel 3 * (n - 1) + 1, so head 5 is at
    // 13 and head 6 at 16.
    const Console console(6, spot);
    ASSERT_TRUE(type("1>5@50"));

    EXPECT_THAT(selected_numbers(), ElementsAre(1, 2, 3, 4, 5));
    using Value = std::pair<uint32_t, int>;
    // Half of 255 is 127.5, which is cut to 127. Pan and tilt don't get into the programmer.
    EXPECT_THAT(programmer_values(),
                ElementsAre(Value(1, 127), Value(4, 127), Value(7, 127), Value(10, 127), Value(13, 127)));
    EXPECT_EQ(channel_output[4], OUTPUT_PROGRAMMER | 127u << 8);
    EXPECT_EQ(channel_output[16], OUTPUT_UNDRIVEN);
    EXPECT_STREQ(cmd_line, "");

    // The next line starts anew, in the order typed; without a list the selection stays.
    ASSERT_TRUE(type("6>4,2"));
    EXPECT_THAT(selected_numbers(), ElementsAre(6, 5, 4, 2));
    ASSERT_TRUE(type("@100"));
    EXPECT_THAT(selected_numbers(), ElementsAre(6, 5, 4, 2));
    EXPECT_EQ(head_table[console.channel(6)].prog_level, 255);
    EXPECT_EQ(head_table[console.channel(1)].prog_level, 127);

    // A number that no head has still counts as a valid line, but it empties the selection. An
    // empty line is refused.
    ASSERT_TRUE(type("99"));
    EXPECT_THAT(selected_numbers(), IsEmpty());
    EXPECT_FALSE(type(""));
}

TEST(Keypad, SpreadsALevelOverTheHeads)
{
    const Console console(3, spot);
    // The first head gets the first level and the last head the second; the one between gets half,
    // 127.
    ASSERT_TRUE(type("1>3@0>100"));
    EXPECT_EQ(head_table[console.channel(1)].prog_level, 0);
    EXPECT_EQ(head_table[console.channel(2)].prog_level, 127);
    EXPECT_EQ(head_table[console.channel(3)].prog_level, 255);
}

// With "select multiple in one go", heads add up until something is programmed.
TEST(Keypad, AddsToTheSelectionUntilTheProgrammerChanges)
{
    const Console console(4, spot);
    option_select_multiple_groups = 1;
    type("1");
    type("2");
    EXPECT_THAT(selected_numbers(), ElementsAre(1, 2));
    // This level ends the adding, so the 3 that follows replaces heads 1 and 2.
    type("@50");
    type("3");
    EXPECT_THAT(selected_numbers(), ElementsAre(3));
}

// Two fixtures with one number: the type selected last decides, also when the selection starts anew.
TEST(Keypad, SharedNumbersFollowTheSelectedType)
{
    const Console console(2, spot);
    Personality *wash = make_personality("Acme", "Wash", spot);
    // The last argument is the head number, so number 1 is a spot at channel 1 and a wash at 101.
    // Number 5 exists only as a wash and number 2 only as a spot, so typing them settles the type.
    patch_place_head(101, wash, 1);
    patch_place_head(111, wash, 5);
    rebuildDmxMap();
    type("5");
    type("1");
    EXPECT_EQ(sel_first_head(), 101);
    type("2");
    type("1");
    EXPECT_EQ(sel_first_head(), 1);
}

// A third type that the number doesn't have: the first head of that number answers.
TEST(Keypad, SharedNumbersFallBackToTheFirstHead)
{
    const Console console(2, spot);
    patch_place_head(101, make_personality("Acme", "Wash", spot), 1);
    patch_place_head(111, make_personality("Acme", "Strobe", spot), 5);
    rebuildDmxMap();
    type("5");
    type("1");
    EXPECT_EQ(sel_first_head(), 1);
}

TEST(Keypad, ProgramsTheGroupThatTheLineNames)
{
    const Console console(2, spot);
    Group *group = alloc_group(1, 2);
    // Groups hold the first channel of a head: 1 and 4 are heads 1 and 2.
    group->heads[0] = 1;
    group->heads[1] = 4;
    group_table[1] = group;
    cmd_set_text("G1@50");
    // The tag on the first character makes the G a key that was pressed and not a typed letter.
    cmd_tags[0] = KEY_GROUP;
    ASSERT_TRUE(cmd_enter_selection());

    EXPECT_THAT(selected_numbers(), ElementsAre(1, 2));
    ASSERT_NE(prog_scene->groups, nullptr);
    EXPECT_EQ(prog_scene->groups->group, 1u);
    // The level belongs to the group entry, so no single channels are programmed.
    EXPECT_EQ(prog_scene->channel_count, 0u);
}

TEST(CommandLine, ReadsAddresses)
{
    const EmptyPatch patch(400);
    struct Case {
        const char *text;
        std::vector<int> expected; // result, start, step, relative, find space, step typed, no universe
    };
    // An address is (universe - 1) * 512 + channel: 12-5 gives 11 * 512 + 5 = 5637, and 400.512
    // gives 204800, the last one in 400 universes. A refused line may still leave a start, as 6-1x
    // does with 2561, so the result has to be looked at first.
    const Case cases[] = {
        {"12-5", {1, 5637, 0, 0, 0, 0, 0}},    {"400.512/20", {1, 204800, 20, 0, 0, 1, 0}},
        {"+17", {1, 17, 0, 0, 1, 0, 1}},       {"30/", {1, 30, 0, 1, 0, 0, 1}},
        {"0", {1, 0, 0, 0, 0, 0, 1}},          {"401-1", {0, 0, 0, 0, 0, 0, 0}},
        {"99999999-1", {0, 0, 0, 0, 0, 0, 0}}, {"1-513", {0, 0, 0, 0, 0, 0, 0}},
        {"204801", {0, 0, 0, 0, 0, 0, 1}},     {"U", {0, 0, 0, 0, 0, 0, 1}},
        {"6:1", {0, 6, 0, 0, 0, 0, 1}},        {" 6 - 1 / 20 ", {1, 2561, 20, 0, 0, 1, 0}},
        {"A5", {0, 0, 0, 0, 0, 0, 1}},         {"6-1x", {0, 2561, 0, 0, 0, 0, 0}},
    };
    for (const Case &c : cases) {
        cmd_set_text(c.text);
        int start, step, relative, find_space, has_step, no_universe;
        const int result =
            cmd_parse_patch_address(&start, &step, &relative, &find_space, &has_step, &no_universe);
        EXPECT_EQ(std::vector<int>({result, start, step, relative, find_space, has_step, no_universe}),
                  c.expected)
            << c.text;
    }
}

TEST(CommandLine, KeepsTheUsersLineAside)
{
    const EmptyPatch patch;
    cmd_set_text("Front wash");
    cmd_tags[0] = KEY_BEAM;
    cmd_attr_filter.active = 1;
    cmd_push_clear();
    EXPECT_STREQ(cmd_line, "");
    cmd_report("Recorded", 0);
    // Brings back the text together with its tags and the attribute filter, and the report is
    // gone.
    cmd_pop();
    EXPECT_STREQ(cmd_line, "Front wash");
    EXPECT_TRUE(cmd_tag_at(0, KEY_BEAM));
    EXPECT_TRUE(cmd_attr_filter.active);
    cmd_strip_tagged();
    EXPECT_STREQ(cmd_line, "ront wash");

    // Ten lines are kept, the latest ones.
    for (int i = 1; i <= 12; ++i) {
        cmd_set_text(std::to_string(i).c_str());
        cmd_push();
    }
    // The first ten go back from 12 to 3. The other five find nothing kept and leave the line
    // alone.
    for (int i = 0; i < 15; ++i)
        cmd_pop();
    EXPECT_STREQ(cmd_line, "3");
}
