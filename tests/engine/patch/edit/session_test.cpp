// A long evening at the keypad: whatever becomes of the heads, each cue, group, palette and grid goes on
// meaning the same lamps, and every step can be undone.

#include <QScopedValueRollback>
#include <random>
#include <set>

#include "engine/comms/sync/applying.h"
#include "engine/console/commands/addressing.h"
#include "engine/console/commands/numbering.h"
#include "engine/console/generate/generator_steps.h"
#include "engine/palettes/grids/grid_editing.h"
#include "engine/palettes/groups/group_programmer.h"
#include "engine/palettes/palette_editing.h"
#include "engine/patch/edit/head_copies.h"
#include "engine/patch/edit/highlight.h"
#include "engine/patch/edit/morphing.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/links.h"
#include "engine/show/cues/cue_entries.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/undo.h"
#include "engine/show/edits/undo_record.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/users.h"
#include "engine/undo/actions.h"
#include "engine/undo/journal.h"
#include "engine/undo/ring.h"
#include "tests/support/keypad_rig.h"
#include "tests/support/saved_objects.h"

namespace
{

// PALETTE holds levels of its own, FOLLOWING_PALETTE holds entries that refer to FOLLOWED_PALETTE
// by its number. Moving or emptying the third therefore tests whether those references stay right.
constexpr int PALETTE = PALETTE_REF | PALETTE_COLOUR | 1;
constexpr int FOLLOWING_PALETTE = PALETTE + 1;
constexpr int FOLLOWED_PALETTE = PALETTE + 2;
constexpr int RESTRICTED_USER = 3;
using Holdings = std::map<std::string, std::multiset<std::string>>; // by lamp, without addresses and numbers

// A lamp's identity in these tests is its label, not its index, because edits move heads between
// indices. One seeded generator drives the setup and all later choices, so an extra draw anywhere
// changes the rest of that seed's session.
class PatchSession : public KeypadRig, public testing::WithParamInterface<unsigned>
{
protected:
    // The order matters: heads are patched, then labelled, then programmed, and the undo modes
    // used by the session are set only after that.
    PatchSession()
    {
        for (const auto &[type, text] :
             std::initializer_list<std::pair<const char *, const char *>>{{CMY_WASH, "9@+1"},
                                                                          {RGB_PAR, "16@+1"},
                                                                          {LED_BAR, "6@+1"},
                                                                          {BATTEN, "2@+1"},
                                                                          {PIXEL_STRING, "1@+1"},
                                                                          {DIMMER, "12@+1"},
                                                                          {CMY_SPOT, "8@+1"}})
            type_in(type, text);
        for (int head : heads_to_edit())
            mark_lamp(head);
        program();
        option_undo_mode = UNDO_MODE_PROGRAMMER | UNDO_MODE_ACTIONS;
        undo_write_backups();
    }

    // Gives 1 to highest, both included, so callers that want an index subtract 1. With highest at
    // 3 the remainders 0, 1 and 2 become 1, 2 and 3. Highest must not be 0, so no list picked from
    // may be empty.
    int up_to(size_t highest) { return int(random() % highest) + 1; }

    // A lamp keeps its label, wherever it goes. A virtual dimmer belongs to its lamp.
    void mark_lamp(int head)
    {
        // Counting up first makes the first label "lamp 1". A number is not used again after its
        // lamp has gone, so a new lamp can't inherit the expectations of an old one.
        ++lamps;
        for (HeadRecord &record : head_all_records(head))
            snprintf(record.label, sizeof record.label, "lamp %i", lamps);
    }

    // Gives the label for a record of a head. A virtual dimmer's record is looked up through
    // mirror_of, so its levels count for the lamp it dims.
    static std::string lamp_of(uint32_t channel)
    {
        const HeadRecord &record = head_table[channel];
        return record.state & STATE_VDIM_RECORD ? head_table[record.mirror_of].label : record.label;
    }

    // Gives the start index of each patched head, in the order of the patch list. Being a copy, it
    // can be walked while the heads themselves are edited, but it has to be fetched again after an
    // edit that moves or removes heads.
    static std::vector<int> heads_to_edit()
    {
        std::vector<int> heads;
        for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
            if (head_start_index(int(record->index)) == int(record->index) &&
                !(record->state & STATE_VDIM_RECORD))
                heads.push_back(int(record->index));
        return heads;
    }

    // Fills every kind of object that holdings() reads, by random draws, so that each seed starts
    // with another show.
    void program()
    {
        for (int head : heads_to_edit())
            sel_add_head(head);
        // The wave is loaded onto the selection, so cue 1 is what gives holdings() wave parts to
        // follow. The programmer and the selection are emptied afterwards and the session starts
        // without them.
        ASSERT_TRUE(wave_file_load_a("dim chase", 0, 0));
        ASSERT_TRUE(cue_record(1, 0));
        prog_clear();
        sel_clear_all();
        set_in_cue(2, 1, 1);
        stack_create(1);
        for (const int palette : {PALETTE, FOLLOWING_PALETTE, FOLLOWED_PALETTE})
            pal_create_single(1, 0, "Test", palette, pal_slot_by_id(palette), 0);
        grid_resize(1, 8, 8);
        std::vector<uint32_t> members;
        int cell = 0;
        // This walks records, not heads, so fine channels and virtual dimmers get levels too.
        // About half of the records enter the first palette, and one in nine enters the palette
        // pair and the stack.
        for (const HeadRecord *record = patched_channels; record; record = record->next_patched) {
            const int index = int(record->index);
            set_in_cue(2, index, up_to(255));
            if (up_to(2) == 1)
                pal_set_entry(index, up_to(255), 0, pal_slot_by_id(PALETTE), 0);
            if (up_to(9) == 1) {
                // Both palettes get the same level 99, but the entry in the second also names the
                // third as its source.
                pal_set_entry(index, 99, 0, pal_slot_by_id(FOLLOWED_PALETTE), 0);
                pal_set_entry(index, 99, FOLLOWED_PALETTE, pal_slot_by_id(FOLLOWING_PALETTE), 0);
            }
            if (up_to(9) == 1)
                stack_set_override(index, up_to(255), 0, stack_table[1]);
        }
        for (int head : heads_to_edit()) {
            // Draws of 2 and 3 join the group, so about two heads in three are members. The grid
            // takes every head, in patch order, one cell each.
            if (up_to(3) > 1)
                members.push_back(uint32_t(head_main_index(head)));
            grid_set_cell(grid_table[1], cell++, head_table[head].head_number, head, 0, 0, 0);
        }
        group_store(group_with_heads(1, members));
        group_changed(1);
        group_table[1]->icon = 1; // one without an icon gets one when it is read
        user_table[RESTRICTED_USER].group = 1;
        pal_update_all_attr_masks();
    }

    // ---- The programmer between two edits ----

    void use_programmer()
    {
        // The heads are fetched anew each time, since the edit before may have moved, added or
        // removed some.
        const auto heads = heads_to_edit();
        const auto any_head = [&] { return heads[size_t(up_to(heads.size()) - 1)]; };
        const auto any_channel = [&] {
            const auto records = head_all_records(any_head());
            return int(records[size_t(up_to(records.size()) - 1)].index);
        };
        // Draws 6 to 8 go to the default, and 5 falls into it after selecting a head. So a level
        // is set in four cases out of eight, and case 5 may select two heads.
        switch (up_to(8)) {
        case 1:
            prog_clear();
            break;
        case 2:
            head_set_highlight(any_channel(), 255);
            break;
        case 3:
            head_highlight_off();
            break;
        case 4:
            // edit_names() may have given the group another number, and then nothing is done here.
            if (group_by_id(1))
                gcue_prog_set_simple(1, ATTRIB_INTENSITY, up_to(0xFFFF), 0, nullptr, 0);
            break;
        case 5:
            sel_add_head(any_head());
            [[fallthrough]];
        default:
            sel_add_head(any_head());
            prog_set_channel(any_channel(), up_to(255), nullptr, 0);
        }
    }

    // Describes a value by attribute and place within the head, never by address, so the text is
    // the same after a move. Attribute 5 at offset 2 with level 128 in the programmer reads
    // "programmer 5+2=128".
    static std::string entry(const std::string &what, uint32_t index, int value)
    {
        const HeadRecord &record = head_table[index];
        return what + ' ' + std::to_string(record.attribute) + '+' + std::to_string(record.head_offset) +
               '=' + std::to_string(value);
    }

    // What no record of the show tells, by lamp: selection, programmer, highlight and the programmer's undo.
    static Holdings live()
    {
        // A list that still names a channel without a patched record is reported here. The failure
        // isn't fatal, so the walk goes on and shows all such leftovers at once.
        Holdings held;
        const auto note = [&](const std::string &what, uint32_t index, int value) {
            if (head_patched_record(index))
                held[lamp_of(index)].insert(entry(what, index, value));
            else
                ADD_FAILURE() << what << " names " << index;
        };
        for (const HeadRecord *record = selected_heads; record; record = record->next_selected)
            note("selected", record->index, 0);
        for (const HeadRecord *record = prog_channels; record; record = record->next_prog)
            note("programmer", record->index, record->prog_level);
        for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
            if (record->state & STATE_HIGHLIGHT)
                note("highlight", record->index, 0);
        // The slot number is part of the text, so a value that slips from one undo slot to another
        // shows as a difference. Entries with index 0 are passed over.
        for (int slot = 0; slot < UNDO_RING_SIZE; ++slot)
            for (const UndoEntry *entry = undo_ring[slot] ? undo_ring[slot]->first_prog : nullptr; entry;
                 entry = entry->next_prog)
                if (entry->index)
                    note("undo " + std::to_string(slot), entry->index, entry->level);
        return held;
    }

    // What lamps without a value of their own keep when their group goes, as live() tells it.
    struct GroupValue {
        // Only a pointer to the scene is kept, because expect_same_lamps() looks at its groups
        // after the edit. The scene must still exist by then.
        const Scene *from;
        std::string lamp, value;
    };

    // Works out what the groups give each channel while they are still there; after the edit it
    // could no longer be asked. Channels with an entry of their own are left out, as live()
    // already lists them.
    static std::vector<GroupValue> values_of_groups()
    {
        std::vector<GroupValue> values;
        const auto note = [&](const std::string &where, const Scene &scene, const std::set<uint32_t> &own) {
            const std::vector<ChannelValue> given = gcue_values(&scene);
            for (uint32_t index = 1; index < given.size(); ++index)
                if (given[index].set && !own.contains(index))
                    values.push_back({&scene, lamp_of(index), entry(where, index, given[index].level)});
        };
        std::set<uint32_t> own;
        for (const HeadRecord *record = prog_channels; record; record = record->next_prog)
            own.insert(record->index);
        note("programmer", *prog_scene, own);
        for (int slot = 0; slot < UNDO_RING_SIZE; ++slot) {
            // The set is shared by all slots, so it is emptied for each one; otherwise a channel
            // in one slot would hide a group value in the next.
            own.clear();
            for (const UndoEntry *entry = undo_ring[slot] ? undo_ring[slot]->first_prog : nullptr; entry;
                 entry = entry->next_prog)
                own.insert(entry->index);
            if (undo_ring[slot])
                note("undo " + std::to_string(slot), undo_ring[slot]->scene, own);
        }
        return values;
    }

    static std::set<std::string> lamps_there()
    {
        std::set<std::string> names;
        for (const int head : heads_to_edit())
            names.insert(lamp_of(uint32_t(head)));
        return names;
    }

    // Whatever lamp was there all the time holds what it held; one that has come holds nothing.
    static void expect_same_lamps(const Holdings &before, const std::vector<GroupValue> &of_groups,
                                  const char *after_what)
    {
        const std::set<std::string> there = lamps_there();
        Holdings expected = before;
        // A scene that has lost its groups must have handed their values to the lamps, so these
        // are added to what live() should tell. A scene that still has groups adds nothing.
        for (const auto &[from, lamp, value] : of_groups)
            if (!from->groups)
                expected[lamp].insert(value);
        // Done after the group values are added, since these too may name lamps that have gone.
        // Lamps that came are not added, so anything they hold fails the comparison.
        std::erase_if(expected, [&](const auto &lamp) { return !there.contains(lamp.first); });
        EXPECT_EQ(live(), expected) << "after " << after_what;
    }

    // What a master sends of the difference between two states of the show.
    static void hear_from_master(const QByteArrayList &before, const QByteArrayList &after)
    {
        struct Record {
            char letter;
            uint32_t id;
            QByteArray text;
        };
        // set_difference works only on lists sorted alike, so both must arrive sorted. Its result
        // is in text order, where hexadecimal "10" stands before "9", hence the second sort by the
        // number itself.
        const auto only_in = [](const QByteArrayList &some, const QByteArrayList &others) {
            QByteArrayList texts;
            std::set_difference(some.begin(), some.end(), others.begin(), others.end(),
                                std::back_inserter(texts));
            std::vector<Record> records;
            // The letter is the first character, and the id is the hexadecimal number from the
            // third character up to the first comma. A text starting "L 1a," gives letter L and id
            // 26.
            for (const QByteArray &text : texts)
                records.push_back({text[0], text.mid(2).split(',')[0].trimmed().toUInt(nullptr, 16), text});
            std::ranges::sort(records, {}, &Record::id);
            return records;
        };
        const auto old = only_in(before, after), fresh = only_in(after, before);
        const QScopedValueRollback bulk(sync_bulk_in_progress, true);
        // An object whose kind and id are also among the fresh records has merely changed and is
        // overwritten, not removed. The flag splits the work into a pass for the letter L and one
        // for all other letters.
        const auto remove = [&](bool heads) {
            for (const Record &record : old) {
                const SyncKindInfo *kind = sync_kind_of_letter(record.letter);
                if (kind && heads == (record.letter == 'L') &&
                    std::ranges::none_of(fresh, [&](const Record &other) {
                        return sync_kind_of_letter(other.letter) == kind && other.id == record.id;
                    }))
                    sync_apply_remove(SYNC_TO_SLAVES, kind->kind, record.id, 0);
            }
        };
        // Removed heads go before anything fresh is applied, so a head that got another id doesn't
        // stand in both places meanwhile. The other kinds are removed last, when the fresh records
        // no longer need them.
        remove(true);
        // Fresh records go out kind by kind in the order of sync_kinds(), and by rising id within
        // a kind.
        for (const SyncKindInfo &kind : sync_kinds())
            for (const Record &record : fresh)
                if (sync_kind_of_letter(record.letter) == &kind) {
                    const QByteArray text = record.text + ";\n";
                    EXPECT_TRUE(sync_apply_payload(0, 0, text, int(text.size()), SYNC_TO_SLAVES, record.id,
                                                   option_show_format))
                        << text.toStdString();
                }
        // These go out after the kinds above and with id 0, whatever number their text holds. The
        // added 2 counts the semicolon and the line end.
        for (const Record &record : fresh)
            if (record.letter == 'u') {
                EXPECT_TRUE(sync_apply_payload(0, 0, record.text + ";\n", int(record.text.size()) + 2,
                                               SYNC_TO_SLAVES, 0, option_show_format));
            }
        remove(false);
        // Lowered by hand because sync_settle() must run with the flag down; the rollback object
        // would restore it only on leaving the function.
        sync_bulk_in_progress = false;
        sync_settle();
    }

    // Expects the show at "after" and leaves it there. The way is undo, a master's messages
    // forward, the messages back, and a redo, with the saved objects compared after the undo, the
    // forward messages and the redo.
    void go_back_and_forth(const QByteArrayList &before, const QByteArrayList &after)
    {
        Holdings held = live();
        std::vector<GroupValue> of_groups = values_of_groups();
        ASSERT_TRUE(undo_action());
        ASSERT_TRUE(show_is(before)) << "after an undo";
        ASSERT_NO_FATAL_FAILURE(expect_same_lamps(held, of_groups, "an undo"));
        // Taken again in the undone state, because both the messages and the redo start from
        // there. One copy therefore serves for both comparisons.
        held = live();
        of_groups = values_of_groups();
        hear_from_master(before, after);
        ASSERT_TRUE(show_is(after)) << "after a master's messages";
        ASSERT_NO_FATAL_FAILURE(expect_same_lamps(held, of_groups, "a master's messages"));
        // Brings the show back to where the undo had left it, so that the redo has the state it
        // expects to start from.
        hear_from_master(after, before);
        ASSERT_TRUE(undo_redo_action());
        ASSERT_TRUE(show_is(after)) << "after a redo";
        ASSERT_NO_FATAL_FAILURE(expect_same_lamps(held, of_groups, "a redo"));
    }

    static Holdings holdings()
    {
        cue_entries_apply();
        Holdings held;
        // Adds the element to what entry() writes, so a value that moves to another cell of the
        // same lamp is noticed. A multiset keeps equal values apart, so a doubled or lost entry
        // shows too.
        const auto note = [&](const std::string &where, uint32_t index, int value) {
            const HeadRecord &record = head_table[index];
            held[lamp_of(index)].insert(where + ' ' + std::to_string(record.attribute) + '.' +
                                        std::to_string(record.element) + '+' +
                                        std::to_string(record.head_offset) + '=' + std::to_string(value));
        };
        for (const Scene *cue : cue_table) {
            for (uint32_t i = 0; cue && i < cue->channel_count; ++i)
                note("cue " + std::to_string(cue->id), cue->channels[i].channel, cue->channels[i].value);
            for (const WaveInst *fx = cue ? cue->fx : nullptr; fx; fx = fx->next)
                for (const WavePart &part : std::span(fx->parts, fx->part_count))
                    note("fx", part.channel, part.size);
        }
        // Only the first palette is read here. edit_names() changes the followed one on purpose,
        // so that pair is judged by the saved objects alone.
        for (const ChannelEntry &entry : pal_entries(pal_by_id(PALETTE)))
            note("palette", entry.channel, entry.value);
        for (const ChannelEntry &entry : std::span(stack_table[1]->overrides, stack_table[1]->override_count))
            note("stack", entry.channel, entry.value);
        // The group's number is left out of the text, since edit_names() may move the group and
        // its members must stay the same.
        for (const Group *group : group_table)
            for (uint32_t head : group ? group_heads(group) : std::span<uint32_t>())
                note("group", head, 0);
        const auto cells = grid_cells(grid_table[1]);
        for (size_t i = 0; i < cells.size(); ++i)
            if (const int head = grid_cell_first_head(&cells[i])) {
                // The cell's position is part of the text, so each lamp must keep its cell. The
                // number shown in the cell has to follow when the head is renumbered.
                note("cell", uint32_t(head), int(i));
                EXPECT_EQ(cells[i].value, head_table[head].head_number) << "cell " << i;
            }
        return held;
    }

    // Where a head is repeated stands nothing else, and no other head is repeated.
    static void check_further_addresses()
    {
        // Address 0 means no repeat. Otherwise each channel of the repeat must belong to the
        // matching record: if record 20 is repeated at 700, then 702 must belong to record 22.
        for (const HeadRecord *head = patched_channels; head; head = head->next_patched) {
            ASSERT_FALSE(head->chan_type & CHAN_EXTRA_CHAN) << "a head at " << head->index;
            for (const uint32_t address : head->extra_address)
                for (int i = 0; address && i < patch_extra_size(head->personality); ++i)
                    ASSERT_EQ(patch_extra_owner(int(address) + i), head + i) << "at " << address + i;
        }
    }

    // Morphed heads are new lamps.
    std::vector<std::string> morph(int head)
    {
        static const char *const types[] = {RGB_PAR, BATTEN, PIXEL_STRING, LED_BAR, CMY_SPOT, DIMMER};
        std::vector<std::string> changed = {lamp_of(uint32_t(head))};
        chosen_personality = load(types[up_to(std::size(types)) - 1]);
        patch_morph_heads(head, MOVE_ASIDE);
        // Every other head has a label by now, so an empty one marks a head that the morph has
        // just made. They are labelled at once, or the next morph would count them as its own.
        for (int morphed : heads_to_edit())
            if (!head_table[morphed].label[0]) {
                mark_lamp(morphed);
                changed.push_back(lamp_of(uint32_t(morphed)));
            }
        return changed;
    }

    // A group and a palette that others name by their numbers.
    void edit_names()
    {
        // Earlier moves may have put the group at any number from 1 to 9, so it is looked for
        // before it is moved again.
        int group = 1;
        while (group < 9 && !group_by_id(group))
            ++group;
        switch (up_to(4)) {
        case 1:
            group_move(group, up_to(9));
            break;
        case 2:
            pal_move(FOLLOWED_PALETTE, FOLLOWED_PALETTE + 1);
            break;
        case 3:
            pal_remove_attrs(FOLLOWED_PALETTE, ALL_ATTRIBUTES);
            break;
        default:
            pal_set_entry(int(patched_channels->index), up_to(255), 0, pal_slot_by_id(FOLLOWED_PALETTE), 1);
        }
    }

    // Gives the lamps whose programming may differ afterwards.
    std::vector<std::string> edit()
    {
        // An empty result claims that no lamp's programming may differ, and the test holds the
        // edit to it. Draws 10 to 14 go to the default, so a third of the edits are moves. Both
        // picks may be the same head.
        const auto heads = heads_to_edit();
        const int head = heads[size_t(up_to(heads.size()) - 1)];
        const int other = heads[size_t(up_to(heads.size()) - 1)];
        switch (up_to(15)) {
        case 15:
            edit_names();
            return {};
        case 1:
            patch_renumber_heads(up_to(2) - 1);
            return {};
        case 2:
        case 3:
        case 4: // also a number that another head has
            cmd_set_text(std::to_string(up_to(70)).c_str());
            head_number_command(&head_table[head_main_index(head)], 1);
            return {};
        case 5:
            patch_multi_address(head_main_index(head), std::to_string(up_to(1500)).c_str());
            // Marks the channels of the new address as repeats, which check_further_addresses()
            // asks for right after the edit.
            patch_refresh_links();
            return {};
        case 6:
            if (patch_copy_heads(head_main_index(head), head_main_index(other), 1))
                return {lamp_of(uint32_t(other))};
            return {};
        case 7:
            // Place 0 means there is no free run, and then no clone is tried. A clone gets a new
            // label, because two heads under one label would be counted as one lamp.
            if (const int place = patch_find_free_run(head_channel_count(head), 1);
                place && patch_clone_head(head, place)) {
                mark_lamp(place);
                return {lamp_of(uint32_t(place))};
            }
            return {};
        case 8: {
            // The label is read before the head goes, since lamp_of() needs its record. The test
            // then finds nothing under that name and drops its expectation.
            const std::string lamp = lamp_of(uint32_t(head));
            patch_unpatch_head(head, 1);
            rebuildDmxMap();
            return {lamp};
        }
        case 9:
            prog_clear();
            return morph(head);
        default:
            // Heads in the way are moved aside, and neither they nor the moved head may lose any
            // programming, so no lamp is named.
            patch_move_head(head, up_to(1500), MOVE_ASIDE);
            return {};
        }
    }

    std::mt19937 random{GetParam()};
    int lamps = 0;
};

} // namespace

TEST_P(PatchSession, KeepsEveryLampsProgrammingAndCanBeUndone)
{
    // shows[i] is the saved show at undo counter steps[i], so the two lists must grow together.
    // Entry 0 is the show before the first edit.
    std::vector<QByteArrayList> shows = {saved_objects()};
    std::vector<uint32_t> steps = {undo_step_counter};
    Holdings expected = holdings();
    for (int step = 1; step <= 150; ++step) {
        use_programmer();
        const std::vector<std::string> changed = edit();
        ASSERT_TRUE(checkPatch()) << "after step " << step;
        ASSERT_NO_FATAL_FAILURE(check_further_addresses()) << "after step " << step;
        Holdings present = holdings();
        // For the lamps an edit may change, the present state becomes the new expectation; a lamp
        // that holds nothing any more is dropped. All others must match what they held before.
        for (const std::string &lamp : changed) {
            const auto now = present.find(lamp);
            now == present.end() ? (void)expected.erase(lamp) : (void)(expected[lamp] = now->second);
        }
        for (const auto &[lamp, held] : expected)
            ASSERT_EQ(present[lamp], held) << lamp << " after step " << step;
        // The open step has to be closed before the counter is read. If the counter hasn't moved,
        // there is nothing to undo and no state is kept.
        undo_finish_open_step();
        if (undo_step_counter != steps.back()) {
            shows.push_back(saved_objects());
            steps.push_back(undo_step_counter);
            // The list starts with one entry, so the first round trip comes with the seventh
            // recorded step and then with every eighth.
            if (shows.size() % 8 == 0) { // each costs as much as ten edits
                ASSERT_NO_FATAL_FAILURE(go_back_and_forth(shows.end()[-2], shows.back())) << "step " << step;
            }
            // The checks made with EXPECT and ADD_FAILURE don't stop the test by themselves, so
            // the session ends here rather than repeat one failure in the steps that follow.
            if (HasFailure())
                return;
        }
    }
    // Goes half way back, then to the start, then forward to the end. With 101 states these are
    // 50, 0 and 100, so both long undos and a full redo are covered.
    for (size_t i : {shows.size() / 2, size_t(0), shows.size() - 1}) {
        while (undo_step_counter > steps[i] && undo_action()) {
        }
        while (undo_step_counter < steps[i] && undo_redo_action()) {
        }
        ASSERT_TRUE(show_is(shows[i])) << "at step " << i << " of " << shows.size();
        ASSERT_NO_FATAL_FAILURE(check_further_addresses());
    }
    // Compares the maps in both directions, while the loop above looks only at lamps that are
    // expected. The last redo has brought the show back to its final state.
    EXPECT_EQ(holdings(), expected);
}

// Each seed is a session of its own, named by its number, so a failing one can be run alone.
INSTANTIATE_TEST_SUITE_P(Seeds, PatchSession, testing::Values(1u, 2u, 3u, 39u));
