/*
 * Checks the ring of programmer states that undo_all() steps through: selection, values, fx and
 * group values. prog_clear() stores the state that it clears, so a test programs a look, clears it
 * and asks for it back. In between, heads may be unpatched or moved and waves dropped, and the
 * restored state has to fit the patch as it is by then. The fixture patches three heads and starts
 * with an empty ring.
 */
#include <gtest/gtest.h>

#include "engine/comms/exchange/handlers.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/palettes/groups/group_programmer.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/patching.h"
#include "engine/show/cues/fx.h"
#include "engine/show/edits/undo.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "tests/support/rig.h"

namespace
{

class UndoRing : public testing::Test
{
protected:
    // The ring is reset last, because the prog_clear() above it would otherwise leave a state that
    // the tests don't expect.
    UndoRing()
    {
        Rig::record_group(7, {heads[2], heads[1]});
        wave_list = alloc_wave(1, 1, 1, 2);
        wave_list->attributes[0] = ATTRIB_CYAN;
        prog_clear();
        option_undo_mode = UNDO_MODE_PROGRAMMER;
        undo_reset();
    }

    // Each part gets an attribute of its own, the fx cyan, the value magenta and the group value
    // yellow, so that a lost part can't hide behind another. The heads are selected against the
    // order of patching to show that the order is kept.
    void program_a_look()
    {
        Rig::select({heads[1], heads[0]});
        ASSERT_TRUE(wave_apply_to_selection(wave_list));
        Rig::set(heads[0], ATTRIB_MAGENTA, 77);
        gcue_prog_set_simple(7, ATTRIB_YELLOW, 0x4000, 0, nullptr, 0);
        group_table[7]->selection_order = 1;
        first_selected_group = 7;
        highlight_state = 1;
    }

    Rig rig;
    // Declared after rig, which must exist before it can patch the heads.
    Rig::Heads heads = rig.patch("LED Par_RGB 3ch", 3);
};

} // namespace

TEST_F(UndoRing, BringsBackSelectionValuesFxAndGroupValues)
{
    program_a_look();
    record_filter.active = 1; // says what is recorded, not what was there
    prog_clear();
    highlight_state = 0;
    // The second round shows that a redo leaves the state in place for another undo.
    for (int round = 0; round < 2; ++round) {
        ASSERT_TRUE(undo_all(UNDO_REQUEST_UNDO));
        EXPECT_EQ(comms_selected_heads(), (std::vector<uint32_t>{uint32_t(heads[1]), uint32_t(heads[0])}));
        EXPECT_EQ(Rig::level(heads[0], ATTRIB_MAGENTA), 77);
        ASSERT_TRUE(prog_scene->fx && gcue_prog_find_attr(7, ATTRIB_YELLOW));
        // The channel must point to the fx that now belongs to the programmer, not to the one from
        // before clearing.
        EXPECT_EQ(head_table[head_attribute_channel(heads[0], ATTRIB_CYAN)].prog_fx, prog_scene->fx);
        EXPECT_TRUE(group_is_selected(7) && highlight_state);

        ASSERT_TRUE(undo_all(UNDO_REQUEST_REDO));
        EXPECT_TRUE(prog_is_empty() && !selected_heads && !group_is_selected(7));
    }
    EXPECT_FALSE(undo_all(UNDO_REQUEST_REDO));
}

TEST_F(UndoRing, KeepsTheLastFourStates)
{
    for (int level = 1; level <= 6; ++level) {
        // The state is stored before the level changes, so six rounds store an empty state and the
        // levels 1 to 5, while 6 is live. With four places just 5, 4, 3 and 2 remain.
        undo_push_programmer();
        Rig::set(heads[0], ATTRIB_CYAN, level);
    }
    EXPECT_TRUE(undo_all(UNDO_REQUEST_UNDO) && undo_all(UNDO_REQUEST_REDO)); // takes no state's place
    for (int level = 5; level >= 2; --level) {
        ASSERT_TRUE(undo_all(UNDO_REQUEST_UNDO));
        EXPECT_EQ(Rig::level(heads[0], ATTRIB_CYAN), level);
    }
    EXPECT_FALSE(undo_all(UNDO_REQUEST_UNDO));
    // Redo ends at 6, which was never pushed by the test: the first undo has to save the live
    // state.
    while (undo_all(UNDO_REQUEST_REDO)) {
    }
    EXPECT_EQ(Rig::level(heads[0], ATTRIB_CYAN), 6);
}

TEST_F(UndoRing, LeavesOutAHeadThatWasUnpatchedMeanwhile)
{
    program_a_look();
    prog_clear();
    Personality *type = head_table[heads[0]].personality;
    patch_unpatch_head(heads[0], 1);
    ASSERT_TRUE(patch_place_head(heads[0], type, 50)); // isn't the lamp that was there
    patch_rebuild_if_changed();
    // Reselecting refuses as a whole when one of the heads is gone, whereas undo restores what is
    // left.
    EXPECT_FALSE(undo_restore_last_selection());
    ASSERT_TRUE(undo_all(UNDO_REQUEST_UNDO));
    EXPECT_EQ(comms_selected_heads(), std::vector<uint32_t>{uint32_t(heads[1])});
    for (const HeadRecord *record = prog_channels; record; record = record->next_prog)
        EXPECT_NE(int(record->head_start), heads[0]);
    ASSERT_TRUE(prog_scene->fx);
    EXPECT_EQ(prog_scene->fx->part_count, 1u);
}

TEST_F(UndoRing, LightsTheHeadThatHasMovedMeanwhile)
{
    program_a_look();
    prog_clear();
    const int old_place = heads[0], new_place = 300;
    ASSERT_EQ(patch_move_head(old_place, new_place, MOVE_ASK), 1);
    // Another lamp takes over the old address, so a state restored by address alone would light
    // the wrong one.
    ASSERT_EQ(patch_move_head(heads[2], old_place, MOVE_ASK), 1);
    ASSERT_TRUE(undo_all(UNDO_REQUEST_UNDO));
    EXPECT_EQ(comms_selected_heads(), (std::vector<uint32_t>{uint32_t(heads[1]), uint32_t(new_place)}));
    EXPECT_EQ(Rig::level(new_place, ATTRIB_MAGENTA), 77);
    for (const HeadRecord *record = prog_channels; record; record = record->next_prog)
        EXPECT_NE(int(record->head_start), old_place);
}

TEST_F(UndoRing, LeavesOutAWaveThatWasDroppedMeanwhile)
{
    program_a_look();
    prog_clear();
    ASSERT_TRUE(wave_drop(1));
    ASSERT_TRUE(undo_all(UNDO_REQUEST_UNDO));
    EXPECT_FALSE(prog_scene->fx);
    // The mark on the channel has to go with the fx, or it would refer to one that doesn't exist.
    EXPECT_FALSE(head_table[head_attribute_channel(heads[0], ATTRIB_CYAN)].state & STATE_PROG_FX);
}

TEST_F(UndoRing, ReselectsAcrossStatesWithoutASelection)
{
    Rig::select({heads[2], heads[0]});
    prog_clear();
    // The second clearing happens without a selection; reselecting has to look past it to the
    // state that had one.
    prog_clear();
    ASSERT_TRUE(undo_restore_last_selection());
    EXPECT_EQ(comms_selected_heads(), (std::vector<uint32_t>{uint32_t(heads[2]), uint32_t(heads[0])}));
}
