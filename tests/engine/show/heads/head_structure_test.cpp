/*
 * Asks about heads from any of their channels: where they start, which part and element a channel
 * belongs to, and which number is shown. Each test builds personalities, places them in an empty
 * patch and compares the answers with channel positions worked out by hand. Channels count from 1,
 * elements too; element 0 means the main part or a head without elements. Four layouts are
 * covered: plain, repeated, a main part with elements before or after it, and elements marked on
 * single channels.
 */
#include <gmock/gmock.h>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/show/programmer/programmer.h"
#include "tests/support/patch.h"

using testing::ElementsAre;

namespace
{

std::vector<uint32_t> numbers(std::initializer_list<int> channels)
{
    std::vector<uint32_t> numbers;
    for (int channel : channels)
        numbers.push_back(head_table[channel].head_number);
    return numbers;
}

} // namespace

TEST(HeadStructure, PlainHead)
{
    EmptyPatch patch;
    Personality *wash = make_personality("Acme", "Wash", std::vector<TestChannel>(12, {ATTRIB_FOCUS}));
    ASSERT_TRUE(patch_place_head(1, wash, 1));
    EXPECT_EQ(head_start_index(7), 1);
    EXPECT_EQ(head_main_index(7), 1);
    EXPECT_EQ(head_channel_count(7), 12);
    EXPECT_EQ(head_element_of_channel(7).element, 0);
    EXPECT_EQ(head_element_count(7), 1);
    EXPECT_EQ(head_cell_count(7), 0);
    // Numbers below, past and far beyond the patched channels all give 0 or null, so callers can
    // ask without checking the range first.
    for (int free : {0, -1, 13, channel_count, INT32_MAX}) {
        EXPECT_EQ(head_start_index(free), 0);
        EXPECT_EQ(head_channel_count(free), 0);
        EXPECT_EQ(head_first_record(free), nullptr);
        // After a failed first record, the walk must end at once and not go on from an earlier
        // head.
        EXPECT_EQ(head_next_record(), nullptr);
    }
}

TEST(HeadStructure, RepeatedElements)
{
    EmptyPatch patch;
    Personality *bar =
        make_personality("Acme", "Bar", std::vector<TestChannel>(4, {ATTRIB_FOCUS}), HEAD_OPTIONS_REPEAT);
    bar->element_count = 3;
    ASSERT_TRUE(patch_place_head(1, bar, 10));
    ASSERT_TRUE(patch_place_head(13, bar, 20));

    // Each element of four channels takes a number of its own, so a head at 10 uses 10, 11 and 12.
    EXPECT_THAT(numbers({1, 5, 9, 13}), ElementsAre(10, 11, 12, 20));
    // The third element is still named after the number of the whole head.
    EXPECT_STREQ(head_table[9].name, "Bar 10");
    EXPECT_EQ(head_channel_count(6), 12);
    EXPECT_EQ(head_start_index(10), 1);
    EXPECT_EQ(head_start_index(18), 13);
    // Channel 6 is five past the start: 5 / 4 gives the second element and 5 % 4 offset 1.
    EXPECT_EQ(head_element_of_channel(6).element, 2);
    EXPECT_EQ(head_element_of_channel(6).offset, 1);
    EXPECT_EQ(head_element_count(1), 3);
    EXPECT_FALSE(multi_head_single_number(1));

    // The last argument gives all elements the one number 30; they are then told apart by the
    // element after the dot.
    EXPECT_TRUE(head_set_number(6, 30, 1));
    EXPECT_TRUE(multi_head_single_number(1));
    rebuildDmxMap();
    char text[HEAD_NUMBER_TEXT_SIZE];
    head_number_text(6, text, 0);
    EXPECT_STREQ(text, "30.2");
    EXPECT_TRUE(head_set_number(6, 204800, 0));
    // Numbers end at 204801, so the third element repeats it instead of going beyond.
    EXPECT_THAT(numbers({1, 5, 9}), ElementsAre(204800, 204801, 204801));
    EXPECT_FALSE(head_set_number(6, 0, 0));

    // Any channel of the head will do; the list of patched channels then begins with the neighbour
    // at 13.
    EXPECT_TRUE(patch_unpatch_head(6, 0));
    EXPECT_EQ(patched_channels->index, 13u) << "the whole head went";
}

// An element personality and a main part, in both orders.
TEST(HeadStructure, MainPartAndElements)
{
    EmptyPatch patch;
    Personality *pixel = make_personality("Acme", "Pixel", {{ATTRIB_CYAN}, {ATTRIB_MAGENTA}});
    Personality *main = make_personality("Acme", "Panel", {{ATTRIB_ZOOM}, {ATTRIB_FOCUS}, {ATTRIB_SHUT}});
    main->element_count = 2;
    main->element_channels = 2;
    main->element_person = pixel;

    // Three main channels and two elements of two make 7. With the elements before, they take 1 to
    // 4 and the main part 5 to 7; with them after, the main part has 1 to 3 and they have 4 to 7.
    const struct {
        uint32_t option;
        int main_start;
        int elements_start;
    } cases[] = {{HEAD_OPTIONS_BEFORE, 5, 1}, {HEAD_OPTIONS_AFTER, 1, 4}};
    for (const auto &order : cases) {
        main->options = order.option;
        ASSERT_TRUE(patch_place_head(1, main, 10));
        // Two equal heads side by side show that the search for the start stops at the border
        // between them.
        ASSERT_TRUE(patch_place_head(8, main, 20)) << "a neighbour of the same kind";
        // The flags that tell the parts come back after a load.
        for (int pass = 0; pass < 2; ++pass) {
            const int e = order.elements_start;
            for (int channel = 1; channel <= 7; ++channel) {
                EXPECT_EQ(head_start_index(channel), 1) << channel;
                EXPECT_EQ(head_main_index(channel), order.main_start) << channel;
                EXPECT_EQ(head_elements_start(channel), e) << channel;
                EXPECT_EQ(head_channel_count(channel), 7) << channel;
            }
            EXPECT_EQ(head_element_of_channel(e + 3).element, 2);
            EXPECT_EQ(head_element_of_channel(order.main_start).element, 0);
            EXPECT_EQ(head_start_index(10), 8);
            // Wipes the flags of both heads so that the second pass checks only what
            // patch_flag_multi_heads puts back.
            for (int i = 1; i <= 14; ++i)
                head_table[i].chan_type &= ~(CHAN_MULTI_MAIN | CHAN_MULTI_FIRST);
            patch_flag_multi_heads();
        }
        // The main part takes the first number even when its channels come last.
        EXPECT_THAT(numbers({order.main_start, order.elements_start, order.elements_start + 2}),
                    ElementsAre(10, 11, 12));
        // The main part counts as an element here but not as a cell.
        EXPECT_EQ(head_element_count(1), 3);
        EXPECT_EQ(head_cell_count(1), 2);
        // Both heads must go before the next case places its own on the same channels.
        EXPECT_TRUE(patch_unpatch_head(2, 0));
        EXPECT_TRUE(patch_unpatch_head(9, 0));
        EXPECT_EQ(patched_channels, nullptr);
    }
}

TEST(HeadStructure, ChannelsOfAnAttribute)
{
    EmptyPatch patch;
    std::vector<TestChannel> channels = {{ATTRIB_ZOOM}};
    for (uint16_t element = 1; element <= 3; ++element)
        channels.push_back({ATTRIB_CYAN, element});
    Personality *bar = make_personality("Acme", "Bar", channels, HEAD_OPTIONS_DUP);
    ASSERT_TRUE(patch_place_head(11, bar, 1));

    EXPECT_EQ(head_attribute_channel(11, ATTRIB_CYAN), 12) << "the first element stands for all";
    EXPECT_EQ(head_attribute_channel(11, ATTRIB_PAN), 0);
    EXPECT_EQ(head_attribute_channel(11, 64), 0);
    EXPECT_EQ(head_find_channel_of_attribute(11, ATTRIB_CYAN, 3), 14);
    // Asking again must give the same channel, so a search may not carry on from the last hit.
    EXPECT_EQ(head_find_channel_of_attribute(11, ATTRIB_CYAN, 3), 14);
    EXPECT_EQ(head_find_channel_of_attribute(11, ATTRIB_CYAN, 4), 0);
    EXPECT_EQ(head_max_cell_of_attribute(11, ATTRIB_CYAN), 3);
    char text[HEAD_NUMBER_TEXT_SIZE];
    head_number_text(13, text, 1);
    EXPECT_STREQ(text, "1.2");
    // Without the element wanted, the dot stays to show that the channel is part of a larger head.
    head_number_text(13, text, 0);
    EXPECT_STREQ(text, "1.");
}
