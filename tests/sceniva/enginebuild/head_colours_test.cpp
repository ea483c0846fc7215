/*
 * Checks the colours that are worked out for heads and cues, and how a gel is mixed. The first
 * test hands in channel results directly; the second needs controllers for its LED heads, which
 * are completed while events are processed, before the gel is applied to the selection.
 */
#include "sceniva/enginebuild/head_colours.h"

#include <QCoreApplication>
#include <gtest/gtest.h>

#include "engine/colour/gamut_worker.h"
#include "engine/colour/gels.h"
#include "engine/patch/patching.h"
#include "engine/personality/controllers/head_controllers.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "tests/support/fixture.h"
#include "tests/support/patch.h"

TEST(HeadColours, AWheelGivesTheColourOfItsSlot)
{
    const EmptyPatch patch;
    gel_catalogue_rebuild();
    Fixture spot;
    spot.channel("Colour", ATTRIB_COL1).range("Open", 0, 9).range("Red", 10, 19);
    spot->id = 2;
    pers_refresh_derived(spot);
    patch_place_records(5, 1, spot, "Spot");
    // Whichever channel is asked for gets the same result, so one number sets the wheel.
    const auto at = [](uint16_t result) {
        return head_display_colour(5, [=](int, int, uint8_t) { return result; });
    };
    EXPECT_EQ(at(0), 0xFFFFFFu);
    EXPECT_EQ(at(CHANNEL_HAS_VALUE), 0xFFFFFF | COLOUR_FROM_VALUE);
    // 12 lies in Red's 10 to 19. The shift leaves 0xFF for red and above it 0x100, the mark for a
    // colour from a value.
    EXPECT_EQ(at(CHANNEL_HAS_VALUE | 12) >> 16, 0x100FFu); // red, from a value
    EXPECT_LT(at(12) & 0xFF, 0x40u);

    cue_table[1] = alloc_scene(1, 1, 0);
    cue_table[1]->channels[0] = {5, 12, 0, 0};
    EXPECT_EQ(cue_colour(1), at(CHANNEL_HAS_VALUE | 12));
    // An empty cue, one past the end and a head that isn't patched.
    EXPECT_EQ(cue_colour(2) | cue_colour(CUE_MAX + 1) | head_colour_output(6), 0u);
    patch_remove_record(5);
}

TEST(HeadColours, AGelIsMixedByTheSelectedHeads)
{
    const EmptyPatch patch;
    gel_catalogue_rebuild();
    Personality *led = make_personality(
        "Acme", "LED", {{ATTRIB_INTENSITY}, {ATTRIB_CYAN}, {ATTRIB_MAGENTA}, {ATTRIB_YELLOW}},
        HEAD_OPTIONS_RGB);
    for (int head : {1, 2})
        patch_place_head(head * 10, led, head);
    rebuildDmxMap();
    head_controllers_create();
    while (!controllers_entry_complete(head_controllers_for(led)))
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    sel_add_head(10);
    sel_add_head(20);
    EXPECT_EQ(prog_apply_gel(gel_code_parse("blue"), {.spread = true, .start = 1, .end = 0.2f}, 0), 2);
    const uint64_t colour = head_colour_output(10);
    EXPECT_GT(colour & 0xFF, (colour >> 16 & 0xFF) + 100);
    // Head 20's fourth channel is at 20 + 3 = 23, and the spread from 1 to 0.2 gives it less.
    EXPECT_GT(sel_head_channel_level(led->id, 3), head_table[23].prog_level + 50);
    gamut_thread_stop_wait(~0u);
}
