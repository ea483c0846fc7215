/*
 * Checks the functions that edit a personality: its channels, ranges, macros, palettes and element
 * records. Ranges, palettes and macros name channels by index, so most tests change the channels
 * and then look at whether those indexes still fit. Functions that resize a macro or palette
 * return the pointer to go on with, and the tests use that one from then on. Calls that are
 * refused must leave the personality as it was.
 */
#include "engine/personality/edit/edit.h"

#include "tests/support/fixture.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace
{

// Five channels named A to E; each has one range of its name, the palette and the macro name them all.
class EditTest : public testing::Test
{
protected:
    // Everything starts as the identity: range, palette entry and macro channel i all name channel
    // i, so an index that differs later shows what an edit did.
    EditTest()
    {
        for (int i = 0; i < 5; ++i) {
            const char name[] = {char('A' + i), 0};
            p.channel(name, ATTRIB_MACRO1 + i).range(name, 0, 255);
        }
        Preset *preset = pers_add_preset(p, nullptr, 5);
        // Three steps for five channels. The data starts with the five channel numbers, and the
        // steps follow them.
        PersonMacro *macro = pers_add_macro(p, nullptr, 3, 5);
        for (int i = 0; i < 5; ++i) {
            preset->entries[i].channel = uint32_t(i);
            macro->data[i] = uint8_t(i);
        }
    }

    // A channel without a name shows as a dash, so inserted channels can be seen in the text.
    std::string channels() const
    {
        std::string names;
        for (int i = 0; i < p->channel_count; ++i)
            names += *p->channels[i].name ? p->channels[i].name : "-";
        return names;
    }
    // The channel that each of the ranges A to E, palette entries and macro channels names.
    std::vector<int> ranges() const
    {
        return numbers(p->ranges, p->range_count, [](const PersonRange &r) { return r.channel; });
    }
    // Reads five entries of the first palette in the list, so it is valid only while that palette
    // has at least five.
    std::vector<int> palette() const
    {
        return numbers(p->presets->entries, 5, [](const PresetEntry &e) { return e.channel; });
    }
    std::vector<int> macro() const
    {
        return numbers(p->macros->data, 5, [](uint8_t channel) { return channel; });
    }

    Fixture p;

private:
    // The rows keep their channels in types of different widths; turned into int, they can all be
    // compared with plain numbers.
    template <class Row, class Number>
    static std::vector<int> numbers(const Row *rows, int count, Number number)
    {
        std::vector<int> result;
        for (int i = 0; i < count; ++i)
            result.push_back(int(number(rows[i])));
        return result;
    }
};

} // namespace

TEST_F(EditTest, ReferencesFollowTheirChannels)
{
    ASSERT_TRUE(pers_delete_channel(p, 2));
    EXPECT_EQ(channels(), "ABDE");
    EXPECT_THAT(ranges(), ElementsAre(0, 1, 2, 3)); // C's range has gone with it
    // Four channels are left, and 512 - 4 + 1 = 509 is the last start at which they fit.
    EXPECT_EQ(p->start_max, 509);
    EXPECT_EQ(p->channels[3].first_range, 3);

    // Inserting at 0 raises each index by one. The deletion had left the palette at 0, 1, 2, 2, 3,
    // because the entry for C stays and now names D; hence 1, 2, 3, 3, 4.
    ASSERT_TRUE(pers_insert_channel(p, 0));
    EXPECT_EQ(channels(), "-ABDE");
    EXPECT_THAT(ranges(), ElementsAre(1, 2, 3, 4));
    EXPECT_THAT(palette(), ElementsAre(1, 2, 3, 3, 4));
    EXPECT_THAT(macro(), ElementsAre(1, 2, 3, 3, 4));
    EXPECT_EQ(p->channels[0].attribute, uint32_t(ATTRIB_RESERVED));
    // An index equal to the number of channels is allowed and appends.
    ASSERT_TRUE(pers_insert_channel(p, 5));
    EXPECT_EQ(channels(), "-ABDE-");
}

TEST_F(EditTest, MovedChannelsTakeTheirReferencesAlong)
{
    // E goes in before B, so the old indexes 0 to 4 become 0, 2, 3, 4, 1.
    ASSERT_TRUE(pers_move_channel(p, 4, 1));
    EXPECT_EQ(channels(), "AEBCD");
    EXPECT_THAT(ranges(), ElementsAre(0, 2, 3, 4, 1));
    EXPECT_THAT(palette(), ElementsAre(0, 2, 3, 4, 1));
    EXPECT_THAT(macro(), ElementsAre(0, 2, 3, 4, 1));
    // The target is a place counted before the move: 5 is the end of the five channels, although E
    // then has index 4.
    ASSERT_TRUE(pers_move_channel(p, 1, 5));
    EXPECT_EQ(channels(), "ABCDE");
    EXPECT_THAT(ranges(), ElementsAre(0, 1, 2, 3, 4));
}

TEST_F(EditTest, PatchedFixturesKeepTheirLength)
{
    // While a fixture is in use its number of channels must not change, so deleting, inserting and
    // moving to the end are refused.
    p->use_count = 1;
    EXPECT_FALSE(pers_delete_channel(p, 1));
    EXPECT_FALSE(pers_insert_channel(p, 1));
    EXPECT_FALSE(pers_move_channel(p, 0, 5));
    // Here a move overwrites its target: E is written over B and also stays at 4. References to 4
    // now name 1, and those that named B stay at 1.
    ASSERT_TRUE(pers_move_channel(p, 4, 1));
    EXPECT_EQ(channels(), "AECDE");
    EXPECT_THAT(palette(), ElementsAre(0, 1, 2, 3, 1));
}

TEST_F(EditTest, IndexesOutOfRangeChangeNothing)
{
    // One below the first, the first and second past the last, and one that doesn't fit in 16
    // bits.
    for (const int i : {-1, 5, 6, 70000}) {
        EXPECT_FALSE(pers_remove_channel(p, i));
        EXPECT_FALSE(pers_copy_channel(p, 0, i));
        EXPECT_FALSE(pers_delete_range(p, i));
        EXPECT_FALSE(pers_copy_range(p, i, 0));
        EXPECT_FALSE(pers_delete_multi_patch(p, i));
        EXPECT_FALSE(pers_copy_element_record(p, i, 0));
        EXPECT_FALSE(pers_preset_at(p, i));
        EXPECT_FALSE(pers_macro_at(p, i));
    }
    // Places to insert at may equal the count, as inserting a channel at 5 shows, so 6 is tried
    // here.
    EXPECT_FALSE(pers_open_channel(p, 6));
    EXPECT_FALSE(pers_insert_range(p, 6));
    // 65536 and the 256 below are each one more than 16 and 8 bits can hold.
    EXPECT_FALSE(pers_set_channel_count(p, 65536));
    EXPECT_FALSE(pers_add_macro(p, nullptr, 256, 1));
    EXPECT_EQ(channels(), "ABCDE");
    EXPECT_THAT(ranges(), ElementsAre(0, 1, 2, 3, 4));
}

TEST_F(EditTest, RangesGoOnWhereTheLastOneEnds)
{
    ASSERT_TRUE(pers_insert_range(p, 1));
    EXPECT_EQ(p->ranges[1].low, 0); // 255 and one more
    EXPECT_EQ(p->ranges[1].high, 0);
    // The new range takes the channel of the range before it, which is why channel 0 now has two.
    EXPECT_EQ(p->ranges[1].channel, 0);
    EXPECT_STREQ(p->ranges[1].name, "");
    EXPECT_EQ(p->channels[0].range_count, 2);
    // Five ranges and the new one. With the last gone the array is null, and inserting must work
    // from there.
    for (int i = 0; i < 6; ++i)
        ASSERT_TRUE(pers_delete_range(p, 0));
    EXPECT_EQ(p->ranges, nullptr);
    ASSERT_TRUE(pers_insert_range(p, 0));
}

TEST_F(EditTest, RangesSortByChannelLinkAndValue)
{
    Fixture s;
    s.channel("A", ATTRIB_GOBO1).channel("B", ATTRIB_GOBO2);
    s.linked("l2", 0, 1, 0, 9).range("b20", 20, 30).linked("l1", 5, 6, 0, 2).range("b10", 10, 19);
    s.range("a", 0, 9);
    // Set by hand, which leaves first_range and range_count behind. Sorting has to put "a" first
    // and set both anew.
    s->ranges[4].channel = 0;
    ASSERT_TRUE(pers_sort_ranges(s));
    std::vector<std::string> names;
    for (int i = 0; i < s->range_count; ++i)
        names.push_back(s->ranges[i].name);
    // Unlinked ranges come before linked ones, and the link counts before the value: l1 with link
    // 2 precedes l2 with link 9, though l2 starts lower.
    EXPECT_THAT(names, ElementsAre("a", "b10", "b20", "l1", "l2"));
    EXPECT_EQ(s->channels[1].first_range, 1);
    EXPECT_EQ(s->channels[1].range_count, 4);
}

TEST_F(EditTest, MacrosKeepWhatFits)
{
    PersonMacro *macro = p->macros;
    // The first five bytes already hold the channels 0 to 4, so afterwards each byte equals its
    // own index.
    for (uint32_t i = 5; i < pers_macro_size(3, 5); ++i)
        macro->data[i] = uint8_t(i);
    macro = pers_macro_set_steps(p, macro, 1);
    ASSERT_TRUE(macro);
    // Five channel numbers and one step of six bytes make 11.
    EXPECT_THAT(std::vector<int>(macro->data, macro->data + 11),
                ElementsAre(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10));
    macro = pers_macro_set_channels(p, macro, 2);
    macro = pers_macro_set_steps(p, macro, 2);
    // Channels 0 and 1 are left, then the first step: its own byte 5 and the levels 6 and 7 of
    // those two. The added step is three zeros.
    EXPECT_THAT(std::vector<int>(macro->data, macro->data + 8), ElementsAre(0, 1, 5, 6, 7, 0, 0, 0));
    EXPECT_EQ(p->macros, macro);
    EXPECT_EQ(p->macro_count, 1);
    ASSERT_TRUE(pers_delete_macro(p, macro));
    EXPECT_EQ(p->macros, nullptr);
}

TEST_F(EditTest, PalettesKeepTheirPlaceInTheList)
{
    Preset *colour = pers_new_preset(p, 0);
    ASSERT_TRUE(colour);
    EXPECT_EQ(p->presets, colour);
    EXPECT_EQ(colour->count, 1);
    EXPECT_EQ(colour->options, PRESET_OPTIONS_COLOUR);
    // Place 2 is the end of the list. The new palette's last entry names channel 4, like the one
    // before it.
    Preset *copy = pers_new_preset(p, 2);
    EXPECT_EQ(pers_preset_at(p, 2), copy);
    EXPECT_EQ(copy->entries[4].channel, 4u);
    // Three palettes are in the list, so place 4 lies beyond its end.
    EXPECT_FALSE(pers_new_preset(p, 4));

    colour = pers_preset_resize(p, colour, 3);
    EXPECT_EQ(p->presets, colour);
    EXPECT_EQ(colour->options, PRESET_OPTIONS_COLOUR);
    EXPECT_EQ(pers_preset_set_size(p, colour, 3), colour);
    // The content of copy takes the place of colour at the head of the list. The count stays at 3,
    // so copy itself is still there.
    Preset *replaced = pers_replace_preset(p, copy, colour);
    EXPECT_EQ(p->presets, replaced);
    EXPECT_EQ(replaced->count, 5);
    EXPECT_EQ(p->preset_count, 3);

    // A palette that isn't in this personality's list is refused, and it still belongs to the
    // test, which frees it.
    Preset *stranger = alloc_preset(1);
    EXPECT_FALSE(pers_preset_resize(p, stranger, 2));
    EXPECT_FALSE(pers_add_preset(p, stranger, 2));
    EXPECT_FALSE(pers_delete_preset(p, stranger));
    free_preset(stranger);
}

TEST_F(EditTest, ACopySharesNothing)
{
    ASSERT_TRUE(pers_insert_multi_patch(p, 0));
    ASSERT_TRUE(pers_set_element_records(p, 4));
    // The matrix is sized by the highest position plus one: column 7 gives a width of 8, row 2 a
    // height of 3.
    p->elements[2].column = 7;
    p->elements[1].row = 2;
    ASSERT_TRUE(pers_matrix_from_elements(p));
    EXPECT_EQ(p->matrix_width, 8);
    EXPECT_EQ(p->matrix_height, 3);

    Personality *copy = pers_duplicate(p);
    ASSERT_TRUE(copy);
    // Cutting down the original shows whether the copy has arrays of its own; a shared one would
    // be changed or freed under it.
    pers_remove_channel(p, 0);
    pers_delete_preset(p, p->presets);
    pers_delete_macro(p, p->macros);
    pers_set_element_records(p, 0);
    EXPECT_STREQ(copy->channels[0].name, "A");
    EXPECT_EQ(copy->presets->entries[4].channel, 4u);
    EXPECT_EQ(copy->macros->data[4], 4);
    EXPECT_EQ(copy->elements[2].column, 7);
    EXPECT_EQ(copy->multi_patch_count, 1);
    // No Fixture owns the copy, so the test has to free it.
    free_person(copy);
}
