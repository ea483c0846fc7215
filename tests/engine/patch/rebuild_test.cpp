/*
 * Checks what rebuildDmxMap derives from the patched records: the dimmer links of colour channels,
 * the flags for shared numbers, the lookup by head number and the sorted orders. Tests place
 * heads, call it and then read the global tables; a later change to the patch shows there after
 * another rebuild. head_order_update builds on the result, putting the selected channels ahead of
 * the rest.
 */
#include <gmock/gmock.h>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/show/programmer/programmer.h"
#include "tests/support/patch.h"

using testing::ElementsAre;

namespace
{

// A single element gets number 0 and so belongs to the whole head; several are numbered from 1.
std::vector<TestChannel> rgb(int elements)
{
    std::vector<TestChannel> channels;
    for (int element = 1; element <= elements; ++element)
        for (uint32_t attribute : {ATTRIB_CYAN, ATTRIB_MAGENTA, ATTRIB_YELLOW})
            channels.push_back({attribute, uint16_t(elements > 1 ? element : 0)});
    return channels;
}

std::vector<uint32_t> heads_in_order()
{
    return {head_start_order, head_start_order + head_start_count};
}

// A link of 0 means that no dimmer drives the channel.
std::vector<uint32_t> links(int first, int count)
{
    std::vector<uint32_t> links;
    for (int i = 0; i < count; ++i)
        links.push_back(head_table[first + i].vdim_channel);
    return links;
}

} // namespace

TEST(RebuildDmxMap, SharedNumberMakesADimmerDriveTheColours)
{
    EmptyPatch patch;
    Personality *led = make_personality("Acme", "Led", rgb(1), HEAD_OPTIONS_RGB);
    Personality *dimmer = make_personality("Generic", "Dimmer", {{ATTRIB_INTENSITY}});
    ASSERT_TRUE(patch_place_head(1, dimmer, 5));
    ASSERT_TRUE(patch_place_head(10, led, 5));
    rebuildDmxMap();

    EXPECT_THAT(links(10, 3), ElementsAre(1, 1, 1));
    EXPECT_TRUE(head_table[1].state & STATE_VDIM_RECORD);
    EXPECT_FALSE((head_table[1].state | head_table[10].state) & STATE_SHARED_NUMBER);
    // The number leads to the fixture at 10, not to its dimmer, although the dimmer has the lower
    // channel.
    EXPECT_EQ(head_index_of(5), 10);
    EXPECT_EQ(head_number_index[5], 10u);
    EXPECT_EQ(head_number_order_map[5], 10u);
    EXPECT_EQ(head_vdim_channel(11), 1);

    // A third head under the number leaves the dimmer with its fixture.
    ASSERT_TRUE(patch_place_head(20, led, 5));
    rebuildDmxMap();
    EXPECT_THAT(links(10, 3), ElementsAre(1, 1, 1));
    EXPECT_THAT(links(20, 3), ElementsAre(0, 0, 0));
    for (int head : {10, 20})
        EXPECT_TRUE(head_table[head].state & STATE_SHARED_NUMBER) << head;

    ASSERT_TRUE(patch_unpatch_head(20, 0));
    // Unpatching sets patch_changed, which makes this call rebuild; the first pair has to come out
    // linked as before.
    patch_rebuild_if_changed();
    EXPECT_THAT(links(10, 3), ElementsAre(1, 1, 1));
}

TEST(RebuildDmxMap, ElementsFollowTheirOwnDimmerChannel)
{
    EmptyPatch patch;
    Personality *bar = make_personality("Acme", "Bar", rgb(2), HEAD_OPTIONS_RGB | HEAD_OPTIONS_DUP);
    Personality *dimmer =
        make_personality("Generic", "Vdim", {{ATTRIB_INTENSITY, 1}, {ATTRIB_INTENSITY, 2}}, HEAD_OPTIONS_DUP);
    ASSERT_TRUE(patch_place_head(1, bar, 5));
    ASSERT_TRUE(patch_place_head(50, dimmer, 5));
    rebuildDmxMap();
    // Element 1 has channels 1 to 3 and follows 50, element 2 has 4 to 6 and follows 51.
    EXPECT_THAT(links(1, 6), ElementsAre(50, 50, 50, 51, 51, 51));

    // The head's records are followed by the dimmers of its elements.
    std::vector<uint32_t> walked;
    // The walk starts at the head's first channel even when it is given 3. head_next_record takes
    // no argument, so the position is kept between the calls.
    for (const HeadRecord *record = head_first_record(3); record; record = head_next_record())
        walked.push_back(record->index);
    EXPECT_THAT(walked, ElementsAre(1, 2, 3, 4, 5, 6, 50, 51));
}

TEST(RebuildDmxMap, LeavesFixturesWithTheirOwnIntensityAlone)
{
    EmptyPatch patch;
    auto channels = rgb(1);
    channels.push_back({ATTRIB_INTENSITY});
    Personality *led = make_personality("Acme", "Led", channels, HEAD_OPTIONS_RGB);
    Personality *dimmer = make_personality("Generic", "Dimmer", {{ATTRIB_INTENSITY}});
    ASSERT_TRUE(patch_place_head(1, led, 5));
    ASSERT_TRUE(patch_place_head(10, dimmer, 5));
    rebuildDmxMap();
    // The fixture has an intensity channel already, so the dimmer is not tied to it and counts as
    // another head with the same number.
    EXPECT_THAT(links(1, 4), ElementsAre(0, 0, 0, 0));
    EXPECT_TRUE(head_table[10].state & STATE_SHARED_NUMBER);
}

TEST(RebuildDmxMap, SortsTheHeads)
{
    EmptyPatch patch;
    Personality *led = make_personality("Acme", "Led", rgb(1), HEAD_OPTIONS_RGB);
    Personality *wash = make_personality("Acme", "Wash", rgb(1), HEAD_OPTIONS_RGB);
    ASSERT_TRUE(patch_place_head(1, wash, 3));
    ASSERT_TRUE(patch_place_head(10, led, 2));
    ASSERT_TRUE(patch_place_head(20, led, 1));
    head_table[1].colour = 0xff;
    head_table[10].colour = 0xff0000;
    head_mark_unpatched(10);

    // Heads 10 and 20 share a name and come by channel, not by their numbers 2 and 1. Without
    // output, 10 goes first and the others follow by number. The unknown order 999 sorts by number
    // too.
    const struct {
        int order;
        std::vector<uint32_t> heads;
    } cases[] = {
        {HEAD_SORT_NUMBER, {20, 10, 1}},
        {HEAD_SORT_NAME, {10, 20, 1}},
        {HEAD_SORT_DMX, {1, 10, 20}},
        {HEAD_SORT_PERSONALITY, {10, 20, 1}},
        {HEAD_SORT_UNPATCHED_FIRST, {10, 20, 1}},
        {HEAD_SORT_COLOUR, {10, 1, 20}},
        {HEAD_SORT_SHARED_BY_TYPE, {20, 10, 1}},
        {999, {20, 10, 1}},
    };
    for (const auto &expected : cases) {
        head_sort_order = uint16_t(expected.order);
        rebuildDmxMap();
        EXPECT_EQ(heads_in_order(), expected.heads) << expected.order;
    }
    EXPECT_EQ(channel_order_count, 9);
    // order_pos is the inverse of channel_order.
    for (int i = 0; i < channel_order_count; ++i)
        EXPECT_EQ(int(head_table[channel_order[i]].order_pos), i);
}

TEST(HeadOrder, StartsWithTheSelectedChannels)
{
    EmptyPatch patch;
    Personality *led = make_personality("Acme", "Led", rgb(1), HEAD_OPTIONS_RGB);
    ASSERT_TRUE(patch_place_head(1, led, 1));
    rebuildDmxMap();
    const auto order = [] { return std::vector<uint32_t>(head_order, head_order + channel_order_count); };

    selected_heads = &head_table[3];
    head_table[3].state |= STATE_SELECTED;
    head_order_update();
    EXPECT_THAT(order(), ElementsAre(3, 1, 2));

    // A selected channel that is not patched.
    head_table[3].next_selected = &head_table[100];
    // The order falls back to that of the patch, so channel 3 loses its lead as well.
    head_order_update();
    EXPECT_THAT(order(), ElementsAre(1, 2, 3));
}
