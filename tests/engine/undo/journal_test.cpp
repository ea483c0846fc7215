/*
 * Edits a sample show, gathers the edits into numbered undo steps and checks that undo, redo and
 * jumps bring back the show of a given step. Snapshots from saved_objects() are compared through
 * show_is(). Changes that a test writes straight into the tables belong to no step, so
 * undo_write_backups() has to run after them to put them into the base copy from which undo
 * starts. Later edits become a step when undo_close_step() or undo_finish_open_step() is called,
 * or when undo_service() sees a long enough pause. RandomEdits supplies a seeded mixture of edits
 * for the broad test; the others set up one rule or failure by hand.
 */
#include <QDir>
#include <QFile>
#include <functional>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <random>
#include <utime.h>

#include "engine/comms/exchange/handlers.h"
#include "engine/comms/message_fields.h"
#include "engine/comms/messages.h"
#include "engine/comms/sync/applying.h"
#include "engine/comms/sync/sending.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/markers.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/block.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/palettes/grids/grid_editing.h"
#include "engine/show/palettes/grids.h"
#include "engine/palettes/groups/group_programmer.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/patch/edit/channel_copies.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/edit/patch_commands.h"
#include "engine/console/generate/generator_steps.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/items.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/programmer/users.h"
#include "engine/show/edits/sync.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/show/edits/undo.h"
#include "engine/undo/actions.h"
#include "engine/undo/journal.h"
#include "engine/undo/ring.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "engine/show/settings/views.h"
#include "tests/support/full_disk.h"
#include "tests/support/messages.h"
#include "tests/support/sample_show.h"
#include "tests/support/saved_objects.h"
#include "tests/support/source_tree.h"

namespace
{

// Both paths are relative to the data directory of the sample show.
// ACutFileIsRefusedAndTheShowStays tells the two files apart by comparing these pointers, not the
// texts.
const char *const JOURNAL = "backuparchive/undo.sbk";
const char *const BASE_COPY = "backuparchive/undoshow.shw";

// The ids come from small ranges, so the same objects are hit again and again and get created,
// changed and deleted in turn. An edit may also change nothing, for example when stack() draws a
// cue that doesn't exist; the caller has to compare the show to find out.
class RandomEdits
{
public:
    // Draws one of 11 edits from a table of member pointers: up_to(11) gives 1 to 11, so kind runs
    // from 0 for cue() to 10 for desk_object().
    void make_one()
    {
        using Edit = void (RandomEdits::*)();
        static constexpr Edit edits[] = {
            &RandomEdits::cue,   &RandomEdits::stack, &RandomEdits::page,       &RandomEdits::palette,
            &RandomEdits::group, &RandomEdits::grid,  &RandomEdits::exec_grid,  &RandomEdits::item,
            &RandomEdits::head,  &RandomEdits::wave,  &RandomEdits::desk_object};
        kind = up_to(std::size(edits)) - 1;
        const Edit edit = edits[kind];
        (this->*edit)();
        // cue() leaves values and group() leaves a selection in the programmer; without this they
        // would flow into the next cue or group that is recorded.
        prog_clear();
    }

    // Index of the last edit in the table of make_one(), kept so that a failed comparison can say
    // which kind of edit caused it.
    int kind = 0;

private:
    // Gives 1 to highest, both included: up_to(3) is 1, 2 or 3. A highest of 0 would divide by
    // zero.
    int up_to(size_t highest) { return int(random() % highest) + 1; }
    // head_start_order is counted from 0, hence the subtraction. At least one head must be
    // patched, or up_to() gets a 0.
    int any_head() { return int(head_start_order[up_to(size_t(head_start_count)) - 1]); }
    // The longest result is n;9999, which takes 7 bytes with its terminator; the buffer must have
    // that much room.
    void rename(char *name) { sprintf(name, "n;%i", up_to(9999)); }

    // An existing cue is deleted in about half of the cases. Otherwise values for up to three
    // heads, as the same head can be drawn twice, are merged into it or recorded as a new cue.
    void cue()
    {
        const int id = up_to(8);
        if (cue_table[id] && up_to(2) == 1) {
            cue_remove(id, 1);
            return;
        }
        for (int i = 0; i < 3; ++i)
            prog_set_channel(any_head(), up_to(255), nullptr, 0);
        cue_record(id, cue_table[id] ? RECORD_MERGE : RECORD_NEW);
    }

    void stack()
    {
        const int id = up_to(4), cue = up_to(8);
        // The step count is checked because step 0 is the one that gets deleted, and an empty
        // stack has none.
        if (stack_table[id] && stack_table[id]->step_count && up_to(3) == 1)
            stack_delete_step(stack_table[id], 0, 1);
        else if (cue_table[cue])
            stack_add_cue(id, cue, 0);
    }

    // Pages count from 0. If the assignment fails, a position on the same page is cleared instead;
    // it is drawn anew, so it needn't be the one that was tried.
    void page()
    {
        if (const int page = up_to(3) - 1; !pb_assign_stack(page, up_to(3), up_to(4)))
            pb_unassign_checked(page, up_to(3), 1);
    }

    void palette()
    {
        // Four values from bit 12 upwards and two in the lowest bit make 8 possible ids: draws of
        // 3 and 2 give PALETTE_REF | 0x3001.
        const int id = PALETTE_REF | up_to(4) << 12 | (up_to(2) - 1);
        // The slot is kept and not the palette, because *slot is read again after a palette may
        // have been created in it.
        Palette **slot = pal_slot_by_id(id);
        if (*slot && up_to(3) == 1) {
            remove(SYNC_KIND_PALETTE, id);
            return;
        }
        *slot ? pal_set_entry(any_head(), up_to(255), 0, slot, 1)
              : pal_create_single(any_head(), 9, "new", id, slot, 0);
        sync_palette_changed(*slot);
    }

    // group_delete() returns 0 when there is no such group, so a number alternates between being
    // deleted and being recorded. Both heads may turn out to be the same one.
    void group()
    {
        if (const int id = up_to(4); !group_delete(id)) {
            sel_add_head(any_head());
            sel_add_head(any_head());
            group_record(id);
        }
    }

    // The sizes start at 1; AGridThatLostItsCellsComesBack covers the size 0.
    void grid() { grid_resize(up_to(3), up_to(5), up_to(5)); }

    void exec_grid()
    {
        const int id = up_to(2);
        ExecGrid *&grid = exec_grid_table[id];
        if (!grid)
            grid = alloc_exec_grid(id, 2, 2);
        ExecGridItem *&item = grid->items[up_to(4) - 1];
        // Fills an empty cell or empties a full one. std::exchange() stores the new value before
        // the old item is freed, so the cell doesn't point to freed memory. For an empty cell the
        // function gets a null pointer.
        free_exec_grid_item(std::exchange(item, item ? nullptr : alloc_exec_grid_item(uint32_t(up_to(9)))));
        sync_exec_grid_changed(grid);
    }

    // An object is deleted or moved, an item of another kind is just moved, and a number without
    // an item adds a truss, which is then moved as well.
    void item()
    {
        StageItem *item = item_find(uint32_t(up_to(40)));
        if (item && item->kind == ITEM_OBJECT && up_to(2) == 1) {
            remove(SYNC_KIND_ITEM, int(item->id));
            return;
        }
        if (!item)
            item = item_find(item_add_object(ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS, nullptr));
        item->x = float(up_to(20));
        sync_item_changed(item);
    }

    // Unpatching a head and placing another one of its type are equally likely, so the number of
    // heads stays roughly level over a long run.
    void head()
    {
        const int head = any_head();
        Personality *type = head_table[head].personality;
        const int place = patch_find_space(up_to(1500), type);
        if (const int choice = up_to(3); choice == 1)
            patch_unpatch_head(head, 1);
        else if (choice == 2)
            patch_move_head(head, place, MOVE_REFUSE);
        else
            patch_place_head(place, type, patch_next_head_number(500));
        rebuildDmxMap();
    }

    // Works on the first wave of the list and makes a new one when the list is empty. The new id
    // is drawn from 1 to 50, so a deleted wave seldom returns under its old id.
    void wave()
    {
        if (wave_list && up_to(3) == 1) {
            remove(SYNC_KIND_WAVE, wave_list->id);
            return;
        }
        if (!wave_list)
            wave_list = alloc_wave(up_to(50), 1, 1, 2);
        rename(wave_list->name);
        sync_wave_changed(wave_list->id);
    }

    // Kinds that only a console's windows edit.
    void desk_object()
    {
        const SyncKind kinds[] = {SYNC_KIND_TEXT, SYNC_KIND_KEY_MACRO, SYNC_KIND_VIEW, SYNC_KIND_AUTOMATION,
                                  SYNC_KIND_MARKER_SET};
        const SyncKindInfo &kind = *sync_kind_info(kinds[up_to(std::size(kinds)) - 1]);
        constexpr int id = 5;
        // The counter doubles as the test for existence: an object that has one is removed, a
        // missing one is made. Each of the five kinds therefore alternates between the two.
        if (kind.counter(id)) {
            remove(kind.kind, id);
            return;
        }
        // The text allocated here has 11 characters, more than the 6 that rename() can write over
        // it.
        if (kind.kind == SYNC_KIND_TEXT)
            rename(text_table[id] = alloc_text("a long text"));
        else if (kind.kind == SYNC_KIND_KEY_MACRO)
            (key_macro_table[id] = alloc_key_macro(0))->id = id;
        else if (kind.kind == SYNC_KIND_VIEW)
            rename((view_table[id] = alloc_view(id, 1, 0))->name);
        else if (kind.kind == SYNC_KIND_AUTOMATION)
            (automation_list = alloc_automation())->id = id;
        else
            (marker_set_table[id] = new MarkerSet(uint16_t(1)))->setId(id);
        // The object was put straight into its table or list, so the change has to be reported by
        // hand.
        sync_mark(kind.kind, id);
    }

    // The change is marked while the object still exists, whereas the edits that create something
    // mark it afterwards.
    static void remove(SyncKind kind, int id)
    {
        sync_mark(kind, uint32_t(id));
        sync_kind_info(kind)->remove(uint32_t(id));
    }

    // The seed is fixed, so a run draws the same numbers as the one before and a failing edit can
    // be reproduced. An additional draw anywhere shifts all edits after it.
    std::mt19937 random{30};
};

class UndoJournal : public testing::Test
{
protected:
    // Counting starts at 5, so the first step that a test closes is 6. The backups are written
    // last, because the icon set above them must already be in the base copy.
    UndoJournal()
    {
        option_backup_archive = 0;
        option_ip = 0;
        group_table[1]->icon = 1; // one without an icon gets one when it is read
        undo_step_counter = 5;
        undo_write_backups();
    }

    // The smallest edit that can be told from others: the name of cue 1 shows which step the show
    // is at. With close set to false the step stays open, for the tests of bursts.
    static void name_cue(const char *name, bool close = true)
    {
        strcpy(cue_table[1]->name, name);
        cue_announce(cue_table[1]);
        // The history lists this text beside the number of the step, as in 6: Name one, so it has
        // to be set before the step is closed.
        snprintf(last_action_text, sizeof last_action_text, "Name %s", name);
        if (close)
            undo_close_step();
    }

    static std::string cue_name() { return cue_table[1]->name; }

    // Collects the lines that the history sends to the host's list and marks the selected one with
    // " <". The vector is static so that the lambda can reach it without a capture; handing it out
    // through std::exchange() leaves it empty for the next call.
    static std::vector<std::string> history()
    {
        static std::vector<std::string> lines;
        host_list_add = [](const char *text, int, int selected) {
            lines.push_back(text + std::string(selected ? " <" : ""));
            return 0;
        };
        undo_show_history();
        return std::exchange(lines, {});
    }

    // Without any message the result is an empty text, so a missing error fails the comparison and
    // doesn't read from an empty vector.
    static std::string last_error()
    {
        const auto messages = take_messages();
        return messages.empty() ? "" : messages.back();
    }

    // As a member it is constructed before the body of the constructor runs, which already writes
    // to group 1.
    SampleShow show;
};

} // namespace

// Keeps the show and the step number after each real change, then walks all the way back, all the
// way forward and finally jumps. Entry 0 is the untouched show, so 200 changes make 201 entries.
TEST_F(UndoJournal, EachUndoAndRedoOfRandomEditsGivesTheShowOfThatStep)
{
    RandomEdits edits;
    std::vector<QByteArrayList> shows = {saved_objects()};
    std::vector<int> kinds = {0};
    std::vector<uint32_t> steps = {undo_step_counter}; // some edits make several
    while (shows.size() <= 200) {
        edits.make_one();
        undo_finish_open_step();
        // Edits that leave the saved show as it was are not counted, so the loop runs until there
        // are 200 real changes.
        if (QByteArrayList present = saved_objects(); present != shows.back()) {
            shows.push_back(present);
            kinds.push_back(edits.kind);
            steps.push_back(undo_step_counter);
        }
    }
    for (size_t i = 200; i > 0; --i) {
        // One edit can span several steps: if the counter was 8 before an edit and 10 after it,
        // undo is repeated until it is down to 8 again.
        while (undo_step_counter > steps[i - 1])
            ASSERT_TRUE(undo_action());
        ASSERT_TRUE(show_is(shows[i - 1])) << "undo of edit " << i << ", kind " << kinds[i];
    }
    EXPECT_FALSE(undo_action());
    EXPECT_EQ(last_error(), "No actions to undo");
    for (size_t i = 1; i <= 200; ++i) {
        // A redo that fails ends the loop too; the comparison after it then reports the edit.
        while (undo_step_counter < steps[i] && undo_redo_action()) {
        }
        ASSERT_TRUE(show_is(shows[i])) << "redo of edit " << i << ", kind " << kinds[i];
    }
    EXPECT_FALSE(undo_redo_action());
    // Starting from the last edit, this order jumps back, forward, back to the very start and
    // forward over the whole journal.
    for (size_t i : {20, 170, 0, 200}) {
        ASSERT_TRUE(undo_to_step(steps[i]));
        EXPECT_TRUE(show_is(shows[i])) << "jump to edit " << i;
    }
}

// Builds references in several directions: cue 2 and a stored fx name each other, cue 1 uses a
// palette, stack 1 lies on a playback and a grid cell holds head 132. Deleting one end must not
// lose the other end for good.
TEST_F(UndoJournal, AnUndoneDeletionGivesBackWhatReferredToTheObject)
{
    constexpr int stored_fx = 4, palette = PALETTE_REF | PALETTE_POSITION | 3;
    (fx_table[stored_fx] = alloc_fx(stored_fx, 0, 0))->cue = 2;
    cue_table[2]->owner_fx = stored_fx;
    scene_set_channel(101, 127, palette, nullptr, &cue_table[1]);
    pal_cue_refs_rebuild();
    pb_assign_stack(0, 3, 1);
    grid_resize(1, 2, 1);
    grid_set_cell(grid_table[1], 0, 102, 132, 0, 0, 0);
    // The references were partly written straight into the tables, so the base copy has to be
    // renewed before the first deletion.
    undo_write_backups();
    master_active = 1;
    // Applies a removal as if a follower had sent it, with the counter that the object has at this
    // moment. The object must therefore exist, which the last undo of the previous round sees to.
    const auto remove_as_follower = [](SyncKind kind, uint32_t id) {
        return sync_apply_remove(SYNC_TO_MASTER, kind, id, sync_kind_info(kind)->counter(id).get());
    };
    const std::function<int()> deletions[] = {
        [] { return cue_remove(2, 1); },
        [] { return patch_unpatch_head(132, 1); },
        [&] { return remove_as_follower(SYNC_KIND_CUE, 2); },
        [&] { return remove_as_follower(SYNC_KIND_PALETTE, palette); },
        [&] { return remove_as_follower(SYNC_KIND_STACK, 1); },
        [&] { return remove_as_follower(SYNC_KIND_GROUP, 1); },
    };
    const QByteArrayList before = saved_objects();
    for (const auto &deletion : deletions) {
        // The trace is the index in the list, 0 to 5, as the deletions have no names of their own.
        SCOPED_TRACE(&deletion - deletions);
        ASSERT_TRUE(deletion());
        undo_finish_open_step();
        const QByteArrayList after = saved_objects();
        ASSERT_TRUE(undo_action());
        EXPECT_TRUE(show_is(before));
        ASSERT_TRUE(undo_redo_action());
        EXPECT_TRUE(show_is(after));
        // The second undo checks that a redone step can be taken back, and gives the next deletion
        // the complete show to start from.
        ASSERT_TRUE(undo_action());
    }
}

TEST_F(UndoJournal, ALampThatComesBackHasItsDeviceAndCountsOn)
{
    constexpr uint64_t device = 0x21A400000001;
    const int lamp = 132, elsewhere = 900;
    const StageItem *item = item_find_for_head(lamp);
    ASSERT_TRUE(item);
    // The id is kept and not the pointer, because unpatching and undo may replace the item.
    const uint32_t id = item->id;
    head_table[lamp].rdm_uid = device;
    undo_write_backups();
    const std::function<int()> edits[] = {
        [&] { return patch_move_head(lamp, elsewhere, MOVE_REFUSE); },
        [&] { return patch_unpatch_head(lamp, 1); },
    };
    for (const auto &edit : edits) {
        uint32_t count = item_find(id)->change_count;
        ASSERT_TRUE(edit());
        undo_finish_open_step();
        // After a move the item still exists and its newer count is the one to beat. After
        // unpatching it may be gone, and then the count from before the edit stands.
        if (const StageItem *moved = item_find(id))
            count = moved->change_count;
        ASSERT_TRUE(undo_action());
        EXPECT_EQ(head_table[lamp].rdm_uid, device);
        ASSERT_TRUE(item_find(id));
        // Undo restores the place but not the old count: it has to go on rising, since an equal or
        // lower count would look like no news.
        EXPECT_GT(item_find(id)->change_count, count) << "a visualiser would take it for the moved one";
    }
}

TEST_F(UndoJournal, AHeadBeyondAnEngineThatBecameSmallerStaysAway)
{
    constexpr int far = 1200;
    ASSERT_TRUE(patch_move_head(132, far, MOVE_REFUSE));
    undo_finish_open_step();
    ASSERT_TRUE(patch_unpatch_head(far, 1));
    undo_finish_open_step();
    // Two universes have 2 x 512 = 1024 channels, so address 1200 no longer exists. Undoing the
    // unpatching still succeeds but leaves the head out, and the next undo can bring the lamp back
    // to 132.
    engine_set_universes(2);
    EXPECT_TRUE(undo_action());
    EXPECT_FALSE(head_table[far].personality);
    EXPECT_TRUE(undo_action());
    EXPECT_TRUE(head_patched_record(132));
}

// The move and the recording of group 2 share one step, so the jump back takes away the group
// while the programmer still holds a value for it. The value has to end up on the lamp itself, at
// its old address.
TEST_F(UndoJournal, AMovedLampStaysLitWhenItsGroupGoesWithTheMove)
{
    const int lamp = 132, elsewhere = 900;
    const uint32_t before = undo_step_counter;
    ASSERT_TRUE(patch_move_head(lamp, elsewhere, MOVE_REFUSE));
    sel_add_head(elsewhere);
    ASSERT_TRUE(group_record(2));
    undo_finish_open_step();
    ASSERT_TRUE(gcue_prog_set_simple(2, ATTRIB_INTENSITY, 0x8080, 0, nullptr, 0));
    ASSERT_TRUE(undo_to_step(before));
    const HeadRecord &intensity = head_table[head_value_channel(lamp, ATTRIB_INTENSITY)];
    EXPECT_TRUE(intensity.state & STATE_IN_PROGRAMMER);
    // The group value has 16 bits and the level of the channel is its upper byte: 0x8080 becomes
    // 0x80.
    EXPECT_EQ(intensity.prog_level, 0x80);
}

// The programmer waits in a copy until all lamps are in place.
TEST_F(UndoJournal, AProgrammerWhoseLampsMoveForgetsThePaletteThatGoesAndKeepsItsFx)
{
    constexpr int lamp = 132, elsewhere = 900, palette = PALETTE_REF | PALETTE_BEAM | 50;
    const uint32_t before = undo_step_counter;
    // The wave is loaded by name further down, so its file must first be in the data directory of
    // this show.
    datadir_copy_tree(datadir_show_file("fx"), source_path("data/user/show/fx"), false, false);
    ASSERT_TRUE(patch_move_head(lamp, elsewhere, MOVE_REFUSE));
    // The second channel of the lamp. The jump back keeps this offset, so what was set at 901 is
    // looked for at 133.
    const int channel = elsewhere + 1;
    ASSERT_TRUE(pal_create_single(channel, 99, "new", palette, pal_slot_by_id(palette), 0));
    sync_palette_changed(pal_by_id(palette));
    sel_add_head(elsewhere);
    ASSERT_TRUE(wave_file_load_a("dim chase", 0, 0)); // for the first time in this show
    ASSERT_TRUE(prog_put_value(channel, 99, palette, 0, 0, 0));
    undo_finish_open_step();

    ASSERT_TRUE(undo_to_step(before));
    ASSERT_FALSE(pal_by_id(palette));
    EXPECT_EQ(head_table[lamp + 1].prog_level, 99);
    EXPECT_FALSE(head_table[lamp + 1].prog_palette) << "the next one that is recorded there is another";
    // Recording, saving and loading go further than a look at the memory: the fx finds its wave by
    // name afterwards only if the wave was still part of the show, although the undone step had
    // brought it in.
    ASSERT_TRUE(cue_record(6, 0));
    const QByteArray path = datadir_show_file("evening.shw").toUtf8();
    ASSERT_TRUE(show_save_file(path, 0));
    show_new(0);
    ASSERT_TRUE(show_load_file(path, 0));
    ASSERT_TRUE(cue_table[6] && cue_table[6]->fx);
    EXPECT_STREQ(cue_table[6]->fx->wave->name, "dim chase");
}

TEST_F(UndoJournal, AUserLosesHisGroupOnlyToAnotherOne)
{
    constexpr int user = 4, member = 132;
    ASSERT_TRUE(group_head_lookup(1, member));
    user_table[user].group = 1;
    undo_write_backups();
    current_user = user;
    // The edits are made as user 0 and the checks as user 4, whose control over heads is what the
    // test asks about. The lambda returns nothing, as ASSERT_TRUE requires.
    const auto edit = [](auto change) {
        current_user = 0;
        ASSERT_TRUE(change());
        undo_finish_open_step();
        current_user = user;
    };
    edit([] { return group_delete(1); });
    EXPECT_FALSE(user_current_may_control(member));
    ASSERT_TRUE(undo_action());
    EXPECT_TRUE(user_current_may_control(member));
    edit([] { return group_delete(1); });
    // The new group has the same number and the same member as the deleted one, so neither of them
    // is enough to give the user his rights back.
    edit([] { return sel_add_head(member) && group_record(1); });
    EXPECT_FALSE(user_current_may_control(member)) << "it isn't the group that he was given";
    strcpy(user_table[user].name, "Ann"); // no part of any step
    // The first undo takes away the new group and the second brings back the deleted one, and with
    // it the user's link. His name must survive, so undo may not simply reload the users.
    ASSERT_TRUE(undo_action() && undo_action());
    EXPECT_TRUE(user_current_may_control(member));
    EXPECT_STREQ(user_table[user].name, "Ann");
}

TEST_F(UndoJournal, AGridThatLostItsCellsComesBack)
{
    grid_resize(1, 2, 1);
    undo_finish_open_step();
    const QByteArrayList before = saved_objects();
    // A grid without cells is the extreme case of shrinking; the comparison after it makes sure
    // that something was really lost.
    grid_resize(1, 0, 0);
    undo_finish_open_step();
    ASSERT_NE(saved_objects(), before);
    ASSERT_TRUE(undo_action());
    EXPECT_TRUE(show_is(before));
}

TEST_F(UndoJournal, KeepsNoCopyInPlaceOfTheUsersBackups)
{
    option_backup_archive = 1;
    // Two rounds are needed: only the second undo finds a preundo.shw that an archive could move
    // aside.
    for (const char *name : {"one", "two"}) {
        name_cue(name);
        ASSERT_TRUE(undo_action());
        ASSERT_TRUE(QFile::exists(undo_file_path("preundo.shw")));
    }
    EXPECT_THAT(QDir(datadir_file_path("backuparchive")).entryList({"backup*"}), testing::IsEmpty());
}

TEST_F(UndoJournal, EachStepIsReadInTheFormatInWhichItWasWritten)
{
    wave_list = alloc_wave(7, 0, 1, 2);
    WaveInst *fx = alloc_wave_inst(1);
    fx->wave = wave_list;
    fx->parts[0].channel = 101;
    fx->period = 1234;
    cue_table[1]->fx = fx;
    cue_table[1]->fx_count = 1;
    // Cue 1 got its fx by hand, so it must be in the base copy before the formats start to change.
    undo_write_backups();
    for (const auto &[name, format] : {std::pair("one", SHOW_FORMAT_HIGH_RES),
                                       {"two", SHOW_FORMAT_REDUCED},
                                       {"three", SHOW_FORMAT_NORMAL}}) {
        option_show_format = format;
        name_cue(name);
    }
    // The option stays at the last format while steps written in others are read, so the format
    // has to come from the journal. The period may be rounded by a format, hence the tolerance of
    // 40; the name alone wouldn't show a misread number.
    for (const char *name : {"two", "one", "Look 1"}) {
        ASSERT_TRUE(undo_action());
        EXPECT_EQ(cue_name(), name);
        ASSERT_TRUE(cue_table[1]->fx);
        EXPECT_NEAR(cue_table[1]->fx->period, 1234, 40) << name;
    }
}

TEST_F(UndoJournal, AnEditAfterAnUndoCutsTheJournal)
{
    for (const char *name : {"one", "two", "three"})
        name_cue(name);
    // The names became steps 6, 7 and 8, so two undos lead back to 6. The copy in preundo.shw
    // still has three in it, which shows that the second undo didn't overwrite what the first one
    // saved.
    ASSERT_TRUE(undo_action() && undo_action());
    EXPECT_EQ(undo_position, 6u);
    EXPECT_TRUE(show.data.read("backuparchive/preundo.shw").contains("three"));
    undo_close_step(); // no edit: the redo stays
    ASSERT_TRUE(undo_redo_action() && undo_action());

    name_cue("four");
    EXPECT_FALSE(undo_redo_action());
    const QByteArray journal = show.data.read(JOURNAL);
    // The quotes matter: they match the name of the cue but not a description such as Name three,
    // which may remain.
    EXPECT_FALSE(journal.contains("\"two\"") || journal.contains("\"three\""));
    EXPECT_EQ(history(),
              (std::vector<std::string>{"5: ", "6: Name one", "9: Name three", "10: Name four <"}));
    for (const char *name : {"one", "Look 1"}) {
        ASSERT_TRUE(undo_action());
        EXPECT_EQ(cue_name(), name);
    }
    ASSERT_TRUE(undo_redo_action() && undo_redo_action());
    EXPECT_EQ(cue_name(), "four");
}

// The open step waits for a pause that is counted from the last edit: 66 ticks after the first
// name, but 33 after the second, it is still open. One tick more closes it as step 6. The third
// name stays open, so the undo has to close it before taking it back.
TEST_F(UndoJournal, ABurstIsOneStepAndAnOpenOneCanBeUndone)
{
    for (const char *name : {"one", "two"}) {
        name_cue(name, false);
        engine_tick += 33;
        undo_service();
    }
    EXPECT_EQ(undo_step_counter, 5u);
    ++engine_tick;
    undo_service();
    name_cue("three", false);
    for (const char *name : {"two", "Look 1"}) {
        ASSERT_TRUE(undo_action());
        EXPECT_EQ(cue_name(), name);
    }
}

// The command comes first and the message that closes the step second, so the edit made here on
// the follower's behalf is filed under the follower's text.
TEST_F(UndoJournal, AFollowersStepHoldsThePatchCommandThatItAskedFor)
{
    master_active = 1;
    const QByteArrayList before = saved_objects();
    CommsDraft command(COMMS_REMOTE_COMMAND), step(COMMS_UNDO_STEP, 228);
    command.u16(10, SYNC_TO_MASTER)
        .u16(12, PATCH_COMMAND_UNPATCH)
        .u32(16, 132)
        .u32(20, 1)
        .text(44, "")
        .text(45, "");
    step.text(28, "Unpatch 102");
    EXPECT_TRUE(comms_run_remote_command(0, command.message()));
    EXPECT_TRUE(comms_receive_undo_step(0, step.message()));
    // Well beyond the pause that closes an open step. If the command had left one behind, the
    // history would show a third line.
    engine_tick += 100;
    undo_service();
    EXPECT_EQ(history(), (std::vector<std::string>{"5: ", "6: Unpatch 102 <"}));
    EXPECT_TRUE(undo_action());
    EXPECT_TRUE(show_is(before));
}

TEST_F(UndoJournal, TheHistoryNamesStepsAndTakesNoRecordsFromADescription)
{
    master_active = 1;
    // Without a text the name is made from the kind and the number: playback 2, counted from 0, is
    // listed as PB3.
    undo_close_step_with(UNDO_STEP_RECORD, 0, 2, "", 0);
    // The quote, the semicolon and the line break imitate the end of one record and the start of
    // another. The index must still count three steps: 5, 6 and 7.
    undo_close_step_with(0, 0, 0, "a\",0;\nx,0002,00000001,0;", 0);
    const auto lines = history();
    ASSERT_EQ(lines.size(), 3u);
    EXPECT_EQ(lines[1], "6: Rec PB3");
    EXPECT_EQ(undo_journal_index.size(), 3u);
    EXPECT_FALSE(undo_to_step(7));
    EXPECT_EQ(last_error(), "Already at this UNDO step");
    EXPECT_FALSE(undo_to_step(0));
    EXPECT_EQ(last_error(), "Invalid Undo step");
}

TEST_F(UndoJournal, ACutFileIsRefusedAndTheShowStays)
{
    for (const char *name : {JOURNAL, BASE_COPY}) {
        for (int into_record : {0, 9}) {
            // Each round starts with fresh files, because the one before it has cut one of them.
            undo_write_backups();
            name_cue("one");
            name_cue("two");
            const QByteArrayList before = saved_objects();
            // An offset of 0 cuts off the last S line together with the line break before it; 9
            // leaves its first characters, so the file ends in the middle of a record.
            QFile::resize(show.data.path(name), show.data.read(name).lastIndexOf("\nS,") + into_record);
            EXPECT_FALSE(undo_action());
            // Three of the four cases report a missing history; a base copy that ends before its
            // last S line gets the message about loading. In all four the show must stay as it is.
            EXPECT_EQ(last_error(), name == JOURNAL || into_record
                                        ? "Unable to undo actions - no undo history"
                                        : "Unable to load undo show file");
            EXPECT_TRUE(show_is(before));
        }
    }
}

TEST_F(UndoJournal, AFullDiskEndsTheUndoOfActions)
{
    name_cue("one");
    {
        // The journal can grow by just 20 bytes, so the step for the second name doesn't fit. The
        // limit ends with the block, yet the third name can't repair the gap: undo has to refuse
        // rather than skip a step.
        const FullDisk full(rlim_t(ftell(undo_journal)) + 20);
        name_cue("two");
    }
    name_cue("three");
    EXPECT_FALSE(undo_action());
    EXPECT_EQ(cue_name(), "three");

    const FullDisk full(5000); // for a part of the base copy
    undo_write_backups();
    EXPECT_EQ(last_error(), "Unable to write undo show file");
    EXPECT_FALSE(undo_journal);
}

TEST_F(UndoJournal, AnotherShowGetsAJournalOfItsOwn)
{
    const QByteArray other = show.data.path("show/other.shw").toUtf8();
    // Saved before the name changes, so the file and the show in memory differ. A journal that
    // outlived the change of show would apply its steps to the wrong one.
    ASSERT_TRUE(show_save_file(other, 0));
    name_cue("one");
    show_new(0);
    EXPECT_FALSE(undo_action());
    ASSERT_TRUE(show_load_file(other, 0));
    const QByteArrayList loaded = saved_objects();
    EXPECT_FALSE(undo_action());
    name_cue("two");
    EXPECT_TRUE(undo_action());
    EXPECT_TRUE(show_is(loaded));
}

TEST_F(UndoJournal, OldJournalsAreKeptForAWeek)
{
    // Starts a new journal and returns the path of the newest one that was set aside. The pattern
    // needs at least three characters after undo, so the current undo.sbk doesn't match. If there
    // is none the path is empty and opening it fails.
    const auto restart = [this] {
        undo_write_backups();
        const QDir folder(show.data.path("backuparchive"));
        return folder.entryInfoList({"undo???*.sbk"}, QDir::Files, QDir::Time).value(0).filePath();
    };
    name_cue("one");
    QFile kept(restart());
    ASSERT_TRUE(kept.open(QIODevice::ReadOnly) && kept.readAll().contains("\"one\""));
    kept.close();
    // The second value is the time of modification, 7 x 86400 = 604800 seconds ago; the first is
    // the time of access, which QDir::Time doesn't sort by.
    const utimbuf last_week = {1, time(nullptr) - 7 * 86400};
    utime(qPrintable(kept.fileName()), &last_week);
    kept.setFileName(restart());
    EXPECT_TRUE(kept.open(QIODevice::ReadOnly) && !kept.readAll().contains("\"one\""));
}

TEST_F(UndoJournal, TheKeyTakesTheRingFirstAndActionsAsTheModeAllows)
{
    name_cue("one");
    // Clearing the programmer fills the ring, and the key has to use that up before it touches the
    // journal. The name one, checked further down, shows that no action was undone here.
    for (int i = 0; i < 2; ++i) { // the second time into a slot that was used
        prog_clear();
        EXPECT_TRUE(undo_all(UNDO_REQUEST_UNDO));
    }
    // The ring has nothing left to give, and in none of these modes does the key alone go on to
    // the actions.
    for (int mode : {0, 1, 6}) {
        option_undo_mode = uint16_t(mode);
        EXPECT_FALSE(undo_all(UNDO_REQUEST_UNDO));
    }
    // With Ctrl held the key reaches the actions in spite of the mode, but not while file writes
    // are off.
    key_held[KEY_CTRL] = 1;
    file_writes_off = 1;
    EXPECT_FALSE(undo_all(UNDO_REQUEST_UNDO));
    file_writes_off = 0;

    // A slave passes the request on: the call succeeds and the flag is set, but its own show keeps
    // the name one. A request for the history is refused.
    is_slave = 1;
    EXPECT_TRUE(undo_all(UNDO_REQUEST_UNDO) && undo_master_holds_undo);
    EXPECT_FALSE(undo_all(UNDO_REQUEST_HISTORY));
    is_slave = 0;
    EXPECT_EQ(cue_name(), "one");

    EXPECT_TRUE(undo_all(UNDO_REQUEST_UNDO));
    EXPECT_EQ(cue_name(), "Look 1");
    EXPECT_TRUE(undo_all(UNDO_REQUEST_REDO));
    EXPECT_EQ(cue_name(), "one");
}
