/*
 * Checks where each item of a fan lands and what range the fan reports, first from a count and a
 * shape alone, then from groups selected in order, and last which elements a walk over the
 * selection stops at. A fan is filled in by selection_range_init or head_states_pass, places_of
 * walks it into pairs of position and range, and over builds the expected pairs. The selection,
 * the group table and the fan settings are globals, so a test makes its Console before it selects
 * anything.
 */
#include <gmock/gmock.h>

#include "engine/show/heads/heads.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/fan.h"
#include "engine/show/programmer/selection.h"
#include "tests/support/console.h"

using testing::ElementsAre;

namespace
{

using Places = std::vector<std::pair<int, int>>; // position, range

Places places_of(const FanRange &fan)
{
    Places places;
    FanPosition place;
    for (head_state_iter_init(place, fan, false); place.item < fan.count; head_state_iter_next(place))
        places.emplace_back(place.position, place.range);
    return places;
}

Places over(int range, const std::vector<int> &positions)
{
    Places places;
    for (int position : positions)
        places.emplace_back(position, range);
    return places;
}

} // namespace

TEST(Fan, Shapes)
{
    struct Case {
        uint32_t count, shape, repeat, group_size, blocks;
        Places expected;
    };
    // The range is the highest position and not the number of items, but a lone position still
    // gets 1. Group size counts the neighbours that join an item: with 1, six items become three
    // pairs at 0, 1 and 2. A repeat of 2 runs through 0, 1, 2 twice instead.
    const Case cases[] = {
        {5, FAN_PLAIN, 0, 0, 0, over(4, {0, 1, 2, 3, 4})},
        {5, FAN_CENTRED, 0, 0, 0, over(4, {-4, -2, 0, 2, 4})},
        {5, FAN_MIRRORED, 0, 0, 0, over(4, {4, 2, 0, 2, 4})},
        {4, FAN_MIRRORED, 0, 0, 0, over(2, {2, 0, 0, 2})},
        {1, FAN_CENTRED, 0, 0, 0, over(1, {0})},
        {1, FAN_PLAIN, 0, 0, 0, over(1, {0})},
        {4, FAN_PLAIN, 0, 1, 2, over(1, {0, 0, 1, 1})},
        {4, FAN_CENTRED, 0, 1, 2, over(1, {-1, -1, 1, 1})},
        {6, FAN_MIRRORED, 0, 2, 3, over(1, {1, 1, 0, 0, 1, 1})},
        {6, FAN_PLAIN, 0, 1, 0, over(2, {0, 0, 1, 1, 2, 2})},
        {6, FAN_PLAIN, 2, 0, 0, over(2, {0, 1, 2, 0, 1, 2})},
        {3, FAN_CENTRED, 0, 9, 0, over(1, {0, 0, 0})},
    };
    for (const Case &c : cases) {
        FanRange fan;
        selection_range_init(fan, c.count, c.shape, c.repeat, c.group_size, c.blocks);
        EXPECT_EQ(places_of(fan), c.expected) << c.count << " items, shape " << c.shape;
    }
}

TEST(Fan, ByTheSelectedGroups)
{
    const Console console(6, {{ATTRIB_INTENSITY}});
    // Group 8 is selected before group 3, so the second mode below shows that groups are placed in
    // the order of selection and not by id.
    for (int id : {8, 3}) {
        group_table[id] = alloc_group(id, 3);
        for (uint32_t i = 0; i < 3; ++i)
            group_table[id]->heads[i] = id == 8 ? 1 + i : 4 + i;
        sel_group_heads(id, 1);
    }
    const auto places = [] {
        FanRange fan;
        return places_of(head_states_pass(fan, 6, [](uint32_t item) { return FanKey(int(item) + 1, 0); }));
    };
    fan_shape = FAN_PLAIN;
    fan_spread_mode = 1;
    EXPECT_EQ(places(), over(2, {0, 1, 2, 0, 1, 2}));
    fan_spread_mode = 2;
    EXPECT_EQ(places(), over(1, {0, 0, 0, 1, 1, 1}));
}

TEST(Fan, StopsOnceAtEveryElement)
{
    const Console console(2, {{ATTRIB_PAN, 0}, {ATTRIB_CYAN, 1}, {ATTRIB_YELLOW, 1}, {ATTRIB_CYAN, 2}},
                          HEAD_OPTIONS_DUP);
    // Channel 4 repeats the cyan of element 1 and gets its own stop only through this mark.
    // Channel 8, the same channel of the other head, lacks it and is passed over.
    head_table[4].chan_type |= CHAN_INDEPENDENT;
    sel_add_head(5);
    sel_add_head(1);
    std::vector<uint32_t> stops;
    SelectionIterator iterator;
    for (auto step = selection_iter_begin(iterator, selected_heads); step.first;
         step = selection_iter_next(iterator))
        stops.push_back(step.first->index);
    EXPECT_THAT(stops, ElementsAre(5, 6, 1, 2, 4));

    // Only the second channel of element 1 is chosen.
    sel_element_channels = {3};
    EXPECT_EQ(selection_iter_begin(iterator, selected_heads).first->index, 3u);
    EXPECT_EQ(selection_iter_next(iterator).first, nullptr);
}
