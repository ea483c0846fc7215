/*
 * Checks that heads asked to point at a place really get DMX values that take them there. The
 * tests ask the room for values, through the selection, the focus line, a single channel or a
 * palette, and landing() plays those values back into the DMX buffer, polls the rooms and follows
 * the beam to the floor. Changes to the selection or to stage items reach the room with the next
 * poll, so vis_poll_rooms has to run before the question is asked.
 */
#include <algorithm>

#include <gtest/gtest.h>

#include "engine/show/heads/heads.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/selection.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/focus_line_data.h"
#include "sceniva/scene/hooks.h"
#include "sceniva/scene/room/room.h"
#include "tests/support/messages.h"
#include "tests/support/sample_show.h"

using Vis::Room;

// Six moving heads hang four metres up, two metres apart.
class FocusTest : public testing::Test
{
protected:
    // Head i starts at 101 + 31 * i, so the six begin at 101, 132, 163, 194, 225 and 256.
    static constexpr uint32_t FIRST = 101, FOOTPRINT = 31;

    FocusTest() : dmx(size_t(channel_count))
    {
        for (uint32_t i = 0; i < 6; ++i) {
            StageItem *item = item_find_for_head(int(head(i)));
            // The heads stand at x = -5, -3, -1, 1, 3 and 5.
            item->x = float(i) * 2 - 5;
            item->y = 4;
            item->z = 0;
        }
        vis_set_dmx_buffer(dmx.data());
        room = vis_room(0);
        vis_poll_rooms();
    }

    static uint32_t head(uint32_t i) { return FIRST + i * FOOTPRINT; }

    // Where the beam lands when the head gets these values.
    QVector3D landing(uint32_t channel, const std::vector<ChannelEntry> &values)
    {
        // Values of an earlier call must not linger, and channels count from 1 while the buffer
        // starts at 0.
        std::fill(dmx.begin(), dmx.end(), 0);
        for (const ChannelEntry &entry : values)
            dmx[entry.channel - 1] = entry.value;
        engine_refresh_flags |= REFRESH_ITEMS; // a new fixture takes its DMX at once
        vis_poll_rooms();
        auto &fixture =
            static_cast<FixtureRenderObject &>(*room->findItem(item_find_for_head(int(channel))->id));
        // The pivot and the rotation of the head are brought up to date before they are read.
        fixture.recomputeTransforms();
        const QVector3D beam = (fixture.orientation * fixture.headRotation).mapVector({0, -1, 0});
        // Follows the beam to y = 0. From a height of 4 with a beam of (0.6, -0.8, 0) the factor
        // is -5, which adds (3, -4, 0) to the pivot. This needs a beam that points down.
        return fixture.pivot - beam * (fixture.pivot.y() / beam.y());
    }

    void expectLanding(uint32_t i, const std::vector<ChannelEntry> &values, const QVector3D &place)
    {
        EXPECT_LT((landing(head(i), values) - place).length(), 0.05f) << "head " << i;
    }

    // Declared first, so the show is there before the buffer and the room, and goes after them.
    const SampleShow show;
    std::vector<uint8_t> dmx;
    std::shared_ptr<Room> room;
};

TEST_F(FocusTest, TheSelectionSharesALine)
{
    // The order of selection decides the share: head 4 gets the start, head 0 the middle and head
    // 2 the end, whatever their places on stage.
    for (uint32_t i : {4u, 0u, 2u}) // in this order
        sel_add_head(int(head(i)));
    // Comes last on purpose: if it counted, it would take the end of the line away from head 2.
    sel_add_head(1); // a dimmer can't turn
    vis_poll_rooms();
    const QVector3D from(-3, 0, 2), to(3, 0, 4);
    const FocusOutcome line = room->focusValuesOfSelection(from, to);
    EXPECT_TRUE(line.allFocused);
    ASSERT_EQ(line.values.size(), 3u * 4);
    expectLanding(4, line.values, from);
    expectLanding(0, line.values, (from + to) / 2);
    expectLanding(2, line.values, to);
}

TEST_F(FocusTest, OneHeadTakesTheMiddleAndAMovedOneItsNewPlace)
{
    sel_add_head(int(head(1)));
    item_find_for_head(int(head(1)))->x += 3;
    engine_refresh_flags |= REFRESH_MOVED;
    vis_poll_rooms();
    // Head 1 now hangs at x = -3 + 3 = 0. A single head takes the midpoint, (-2 + 4) / 2 = 1 and
    // (1 + 3) / 2 = 2.
    expectLanding(1, room->focusValuesOfSelection({-2, 0, 1}, {4, 0, 3}).values, {1, 0, 2});
}

TEST_F(FocusTest, WhatCannotPointThereIsLeftOut)
{
    sel_add_head(int(head(0)));
    sel_add_head(int(head(1)));
    vis_poll_rooms();
    const QVector3D above(-5, 9, 0); // behind the first head's base
    const FocusOutcome outcome = room->focusValuesOfSelection(above, above);
    EXPECT_FALSE(outcome.allFocused);
    // Channels below head(1) = 132 could belong only to head 0, which gets no values at all.
    EXPECT_TRUE(std::none_of(outcome.values.begin(), outcome.values.end(),
                             [](const ChannelEntry &entry) { return entry.channel < head(1); }));
}

// The user drags it: the heads follow, and who looks at a clone of the room changes nothing.
TEST_F(FocusTest, TheFocusLineLeadsTheSelection)
{
    sel_add_head(int(head(0)));
    vis_poll_rooms();
    const auto clone = vis_room(2);
    Vis::FocusLineData *line = vis_focus_line_data();
    line->setActive(true);
    line->setPosition({0, 0, 0});
    EXPECT_TRUE(take_messages().empty());
    line->setPosition({-5, 9, 0});
    // One message, although two rooms exist by now.
    EXPECT_EQ(take_messages(), std::vector<std::string>{"Not all heads could be focused on that point"});
}

TEST_F(FocusTest, AsksForSingleHeads)
{
    uint16_t pan = 7, tilt = 7;
    // Any channel inside the footprint stands for its head. Head 3 hangs at x = 1, so the beam
    // goes straight down, which is the middle of the 16-bit tilt range.
    ASSERT_TRUE(room->getFocusValue(head(3) + 2, 1, 0, 0, &pan, &tilt)); // right below
    EXPECT_NEAR(tilt, 32767, 1);
    EXPECT_TRUE(room->getFocusValue(head(3), 1, 0, 0, nullptr, nullptr));
    EXPECT_EQ(room->getFocusValues({1, 0, 0}).size(), 6u);
    // A refused request must leave the caller's value alone; 7 shows whether it was written.
    pan = 7;
    for (uint32_t channel : {0u, 1u, 513u, 400u, 4000000000u}) // no head there, or none that can turn
        EXPECT_FALSE(room->getFocusValue(channel, 1, 0, 0, &pan, &tilt)) << channel;
    EXPECT_EQ(pan, 7);
}

TEST_F(FocusTest, MakesAPaletteForTheHeadsOfAnother)
{
    const auto focus = [this](const Palette *listed) {
        return room->focusPalette({0, 0, 0}, {2, 0, 0}, listed, 0, 0, 0, Vis::FOCUS_BASE_PALETTE, 77);
    };
    EXPECT_EQ(focus(nullptr), nullptr);
    Palette *listed = alloc_palette(5);
    // Several channels of one head count once, so two heads with four entries each remain. The
    // dimmer is passed over and doesn't take a share of the line.
    const uint32_t channels[] = {1, head(0), head(0) + 1, head(5), head(5) + 3};
    for (uint32_t i = 0; i < 5; ++i)
        listed->entries[i].channel = channels[i];
    Palette *made = focus(listed);
    ASSERT_TRUE(made);
    const std::vector<ChannelEntry> values(made->entries, made->entries + made->count);
    EXPECT_EQ(values.size(), 2u * 4);
    expectLanding(0, values, {0, 0, 0});
    expectLanding(5, values, {2, 0, 0});
    // The caller owns the palette that was made.
    free_palette(made);

    listed->count = 1; // the dimmer
    made = focus(listed);
    ASSERT_TRUE(made);
    // A list without any head that can turn gives an empty palette, whereas no list at all gives a
    // null pointer.
    EXPECT_EQ(made->count, 0u);
    free_palette(made);
    free_palette(listed);
}
