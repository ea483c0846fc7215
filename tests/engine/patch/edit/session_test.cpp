// A long evening at the keypad: whatever becomes of the heads, each cue, group, palette and grid goes on
// meaning the same lamps, and every step can be undone.

#include <random>

#include "engine/cues/fx.h"
#include "engine/cues/stacks.h"
#include "engine/palettes/grids/grid_editing.h"
#include "engine/palettes/grids/grids.h"
#include "engine/palettes/groups/group_records.h"
#include "engine/palettes/palettes.h"
#include "engine/patch/commands/addressing.h"
#include "engine/patch/commands/numbering.h"
#include "engine/patch/edit/head_copies.h"
#include "engine/patch/edit/morphing.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/generate/generator_steps.h"
#include "engine/patch/links.h"
#include "engine/showfile/safe/undo.h"
#include "engine/showfile/safe/undo/actions.h"
#include "engine/showfile/safe/undo/journal.h"
#include "tests/engine/patch/edit/keypad_rig.h"
#include "tests/support/saved_objects.h"

namespace
{

constexpr int PALETTE = PALETTE_REF | PALETTE_COLOUR | 1;
using Holdings = std::map<std::string, std::multiset<std::string>>; // by lamp, without addresses and numbers

class PatchSession : public KeypadRig, public testing::WithParamInterface<unsigned>
{
protected:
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

    int up_to(size_t highest) { return int(random() % highest) + 1; }

    // A lamp keeps its label, wherever it goes. A virtual dimmer belongs to its lamp.
    void mark_lamp(int head)
    {
        ++lamps;
        for (HeadRecord &record : head_all_records(head))
            snprintf(record.label, sizeof record.label, "lamp %i", lamps);
    }

    static std::string lamp_of(uint32_t channel)
    {
        const HeadRecord &record = head_table[channel];
        return record.state & STATE_VDIM_RECORD ? head_table[record.mirror_of].label : record.label;
    }

    static std::vector<int> heads_to_edit()
    {
        std::vector<int> heads;
        for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
            if (head_start_index(int(record->index)) == int(record->index) &&
                !(record->state & STATE_VDIM_RECORD))
                heads.push_back(int(record->index));
        return heads;
    }

    void program()
    {
        for (int head : heads_to_edit())
            sel_add_head(head);
        ASSERT_TRUE(wave_file_load_a("dim chase", 0, 0));
        ASSERT_TRUE(cue_record(1, 0));
        prog_clear();
        sel_clear_all();
        set_in_cue(2, 1, 1);
        stack_create(1);
        pal_create_single(1, 0, "Test", PALETTE, pal_slot_by_id(PALETTE), 0);
        grid_resize(1, 8, 8);
        std::vector<uint32_t> members;
        int cell = 0;
        for (const HeadRecord *record = patched_channels; record; record = record->next_patched) {
            const int index = int(record->index);
            set_in_cue(2, index, up_to(255));
            if (up_to(2) == 1)
                pal_set_entry(index, up_to(255), 0, pal_slot_by_id(PALETTE), 0);
            if (up_to(9) == 1)
                stack_set_override(index, up_to(255), 0, stack_table[1]);
        }
        for (int head : heads_to_edit()) {
            if (up_to(3) > 1)
                members.push_back(uint32_t(head_main_index(head)));
            grid_set_cell(grid_table[1], cell++, head_table[head].head_number, head, 0, 0, 0);
        }
        group_store(group_with_heads(1, members));
        group_changed(1);
        group_table[1]->icon = 1; // one without an icon gets one when it is read
    }

    static Holdings holdings()
    {
        cue_entries_apply();
        Holdings held;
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
        for (const ChannelEntry &entry : pal_entries(pal_by_id(PALETTE)))
            note("palette", entry.channel, entry.value);
        for (const ChannelEntry &entry : std::span(stack_table[1]->overrides, stack_table[1]->override_count))
            note("stack", entry.channel, entry.value);
        for (uint32_t head : group_heads(group_table[1]))
            note("group", head, 0);
        const auto cells = grid_cells(grid_table[1]);
        for (size_t i = 0; i < cells.size(); ++i)
            if (const int head = grid_cell_first_head(&cells[i])) {
                note("cell", uint32_t(head), int(i));
                EXPECT_EQ(cells[i].value, head_table[head].head_number) << "cell " << i;
            }
        return held;
    }

    // Where a head is repeated stands nothing else, and no other head is repeated.
    static void check_further_addresses()
    {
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
        for (int morphed : heads_to_edit())
            if (!head_table[morphed].label[0]) {
                mark_lamp(morphed);
                changed.push_back(lamp_of(uint32_t(morphed)));
            }
        return changed;
    }

    // Gives the lamps whose programming may differ afterwards.
    std::vector<std::string> edit()
    {
        const auto heads = heads_to_edit();
        const int head = heads[size_t(up_to(heads.size()) - 1)];
        const int other = heads[size_t(up_to(heads.size()) - 1)];
        switch (up_to(14)) {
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
            patch_refresh_links();
            return {};
        case 6:
            if (patch_copy_heads(head_main_index(head), head_main_index(other), 1))
                return {lamp_of(uint32_t(other))};
            return {};
        case 7:
            if (const int place = patch_find_free_run(head_channel_count(head), 1);
                place && patch_clone_head(head, place)) {
                mark_lamp(place);
                return {lamp_of(uint32_t(place))};
            }
            return {};
        case 8: {
            const std::string lamp = lamp_of(uint32_t(head));
            patch_unpatch_head(head, 1);
            rebuildDmxMap();
            return {lamp};
        }
        case 9:
            return morph(head);
        default:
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
    std::vector<QByteArrayList> shows = {saved_objects()};
    std::vector<uint32_t> steps = {undo_step_counter};
    Holdings expected = holdings();
    for (int step = 1; step <= 150; ++step) {
        const std::vector<std::string> changed = edit();
        ASSERT_TRUE(checkPatch()) << "after step " << step;
        ASSERT_NO_FATAL_FAILURE(check_further_addresses()) << "after step " << step;
        Holdings present = holdings();
        for (const std::string &lamp : changed) {
            const auto now = present.find(lamp);
            now == present.end() ? (void)expected.erase(lamp) : (void)(expected[lamp] = now->second);
        }
        for (const auto &[lamp, held] : expected)
            ASSERT_EQ(present[lamp], held) << lamp << " after step " << step;
        undo_finish_open_step();
        if (undo_step_counter != steps.back()) {
            shows.push_back(saved_objects());
            steps.push_back(undo_step_counter);
        }
    }
    for (size_t i : {shows.size() / 2, size_t(0), shows.size() - 1}) {
        while (undo_step_counter > steps[i] && undo_action()) {
        }
        while (undo_step_counter < steps[i] && undo_redo_action()) {
        }
        ASSERT_TRUE(show_is(shows[i])) << "at step " << i << " of " << shows.size();
        ASSERT_NO_FATAL_FAILURE(check_further_addresses());
    }
    EXPECT_EQ(holdings(), expected);
}

INSTANTIATE_TEST_SUITE_P(Seeds, PatchSession, testing::Values(1u, 2u, 3u, 39u));
