/*
 * Checks palettes at three levels: the tables with their names and free slots, the ordered entries
 * and the look-up through them, and the way a changed palette reaches cues, effects, overrides and
 * other palettes. Palettes and cues are built by hand and put straight into their tables, so a
 * test calls pal_propagate_change itself to make the references follow.
 */
#include "engine/show/palettes/palettes.h"

#include <cstring>
#include <gmock/gmock.h>
#include <random>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/palettes/palette_editing.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/patching.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/sync.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/settings/options.h"
#include "tests/support/patch.h"

using testing::ElementsAre;

namespace
{

// Entries are stored as given, without sorting, so callers list them by rising channel. The stored
// id carries PALETTE_REF; the slot is found by the plain id.
Palette *add_palette(int id, const std::vector<ChannelEntry> &entries)
{
    Palette *palette = alloc_palette(uint32_t(entries.size()));
    std::copy(entries.begin(), entries.end(), palette->entries);
    palette->id = uint16_t(PALETTE_REF | id);
    // The mask is worked out from the entries, so they have to be copied first.
    pal_update_attr_mask(palette);
    return *pal_slot_by_id(id) = palette;
}

std::vector<uint32_t> channels_of(int id)
{
    std::vector<uint32_t> channels;
    for (const ChannelEntry &entry : pal_entries(pal_by_id(id)))
        channels.push_back(entry.channel);
    return channels;
}

// Puts the cue straight into cue_table; lists of cue references made earlier don't learn of it.
Scene *add_cue(int id, const std::vector<ChannelEntry> &entries)
{
    Scene *cue = alloc_scene(id, uint32_t(entries.size()), 0);
    std::copy(entries.begin(), entries.end(), cue->channels);
    return cue_table[id] = cue;
}

// The first colour palette: the type bits with index 0. Entries refer to it by the form with
// PALETTE_REF.
constexpr int amber = PALETTE_COLOUR | 0;
constexpr uint16_t amber_ref = PALETTE_REF | amber;

} // namespace

TEST(Palettes, NamesAndFlags)
{
    EmptyPatch patch;
    patch_place_head(1, make_personality("Acme", "Spot", {{ATTRIB_INTENSITY}, {ATTRIB_CYAN}}), 1);
    Palette *palette = add_palette(amber, {{1, 255, 0, 0}, {2, 9, 0, PALETTE_REF | PALETTE_COLOUR | 4}});
    char text[PALETTE_NAME_SIZE];
    // Without a name the text is the type's letter and the index counted from 1, so index 11 gives
    // 12.
    pal_name(text, amber);
    EXPECT_STREQ(text, "C1");
    pal_name(text, PALETTE_POSITION | 11);
    EXPECT_STREQ(text, "P12");
    pal_name(text, 0x7005);
    EXPECT_STREQ(text, "");
    strcpy(palette->name, "Deep amber");
    pal_name(text, amber_ref);
    EXPECT_STREQ(text, "Deep amber");
    EXPECT_EQ(pal_find_by_name("DEEP AMBER", 0, PALETTE_COLOUR), pal_slot_by_id(amber));
    EXPECT_FALSE(pal_find_by_name("Deep amber", 7, PALETTE_COLOUR));

    palette->flags |= PALETTE_SOFT;
    // The letters come from the contents as well as the flags: an intensity and a colour channel,
    // an entry that refers to another palette, and the soft flag just set.
    pal_flags_text(text, palette);
    EXPECT_STREQ(text, "ICLS");
    // Zero lies at 32768 and a metre is 256 steps: 33152 - 32768 = 384, and 384 / 256 = 1.5.
    pal_format_xyz_metres(text, 33152);
    EXPECT_STREQ(text, "1.50m");
    // Indexes run from 0 to 1023, so this one is just past the table.
    EXPECT_FALSE(pal_by_id(PALETTE_COLOUR | 1024));
}

TEST(Palettes, FreeSlots)
{
    const struct {
        int first_free;
        std::vector<int> used;
        int expected; // -1: none
    } cases[] = {
        {1, {0, 1, 9}, 2}, {0, {}, 0}, {0, {0, 1, 9}, 10}, {0, {0, 1022, 1023}, 1021}, {1, {}, 0},
    };
    // Only its address matters, to make slots look used. The table is emptied again before this
    // local goes away.
    Palette any = {};
    for (const auto &row : cases) {
        option_use_first_free = uint16_t(row.first_free);
        for (int index : row.used)
            palette_tables[3][index] = &any;
        // Only the type of the id passed in counts; its index, 77, is replaced by the one found.
        uint16_t id = PALETTE_BEAM | 77;
        Palette **slot = pal_free_slot(&id);
        EXPECT_EQ(slot, &palette_tables[3][row.expected]);
        EXPECT_EQ(id, PALETTE_BEAM | row.expected);
        std::fill(std::begin(palette_tables[3]), std::end(palette_tables[3]), nullptr);
    }
    // With a full table there is no slot to give, and the result is null.
    std::fill(std::begin(palette_tables[3]), std::end(palette_tables[3]), &any);
    uint16_t id = PALETTE_BEAM;
    EXPECT_FALSE(pal_free_slot(&id));
    std::fill(std::begin(palette_tables[3]), std::end(palette_tables[3]), nullptr);
}

TEST(Palettes, EntriesStayInOrder)
{
    EmptyPatch patch;
    add_palette(amber, {{10, 1, 0, 0}});
    Palette **slot = pal_slot_by_id(amber);
    // Channels arrive out of order and 20 comes twice: each goes to its sorted place, and the
    // second 20 replaces the first.
    for (int channel : {30, 20, 5, 20, 40})
        EXPECT_EQ(pal_set_entry(channel, channel, 0, slot, 0), 1);
    EXPECT_THAT(channels_of(amber), ElementsAre(5, 10, 20, 30, 40));
    // Channel 0 and channel_count itself are out of range and refused.
    EXPECT_EQ(pal_set_entry(0, 1, 0, slot, 0), 0);
    EXPECT_EQ(pal_set_entry(channel_count, 1, 0, slot, 0), 0);

    pal_remove_head_all(20);
    EXPECT_THAT(channels_of(amber), ElementsAre(5, 10, 30, 40));
    (*slot)->entries[1] = {5, 99, 0, 0};
    // Entry 1 now repeats channel 5, so the entries are 5, 5, 30, 40. The result is 0 when a
    // duplicate had to go and 1 when there was none.
    EXPECT_EQ(pal_remove_duplicate_heads(amber), 0);
    EXPECT_THAT(channels_of(amber), ElementsAre(5, 30, 40));
    EXPECT_EQ((*slot)->entries[0].value, 99) << "the last one counts";
    EXPECT_EQ(pal_remove_duplicate_heads(amber), 1);
}

// Whatever moves entries, the look-up through the head order finds them at their new places.
TEST(Palettes, TheHeadOrderFollowsEveryEdit)
{
    EmptyPatch patch;
    constexpr int channels = 12;
    // One channel per head, so channel and head coincide and a move concerns a single entry.
    Personality *dimmer = make_personality("Acme", "Dimmer", {{ATTRIB_INTENSITY}});
    for (int channel = 1; channel <= channels; ++channel)
        patch_place_head(channel, dimmer, channel);
    rebuildDmxMap();
    constexpr int ids[] = {PALETTE_INTENSITY, PALETTE_INTENSITY | 1};
    for (int id : ids)
        add_palette(id, {{10, 1, 0, 0}, {20, 2, 0, 0}});
    // The fixed seed and a plain remainder repeat the same steps on each run, so the step number
    // in a failure can be reached again.
    std::mt19937 random(1);
    const auto up_to = [&](int count) { return int(random() % uint32_t(count)); };
    for (int step = 0; step < 3000; ++step) {
        const int id = ids[up_to(2)];
        const int channel = 1 + up_to(channels);
        const int other = 1 + up_to(channels);
        Palette **slot = pal_slot_by_id(id);
        const ChannelEntry added[] = {{uint32_t(channel), 5, 0, 0}};
        switch (up_to(9)) {
        case 0:
            pal_set_entry(channel, 7, 0, slot, 0);
            break;
        case 1:
            pal_merge_entries(slot, added);
            break;
        case 2:
            pal_remove_head(channel, *slot);
            break;
        case 3:
            pal_remove_first_entry_of(channel, slot);
            break;
        case 4:
            pal_copy_head_entry(channel, other, slot);
            break;
        case 5:
            // Works on all palettes, not just the one chosen for this step.
            pal_move_channels_all(channel, other, 1);
            break;
        case 6:
            // The comparison is the index: for ids[0] it is 1 and for the other id 0, so the
            // content comes from the other palette.
            pal_replace_content(slot, pal_by_id(ids[id == ids[0]]));
            break;
        case 7:
            patch_move_head(channel, other, MOVE_ASIDE);
            // The map has to match the moved heads before the look-up is compared below.
            rebuildDmxMap();
            break;
        case 8:
            // The slot is emptied before the palette is freed, so it doesn't point to freed memory
            // in between.
            free_palette(std::exchange(*slot, nullptr));
            add_palette(id, {{uint32_t(channel), 3, 0, 0}});
            break;
        }
        // Compares the look-up with a plain search from the front for each patched channel, those
        // without an entry included.
        for (int wanted = 1; wanted <= channels; ++wanted) {
            const Palette *palette = pal_by_id(id);
            const auto entries = pal_entries(palette);
            const auto place = std::ranges::find(entries, uint32_t(wanted), &ChannelEntry::channel);
            ASSERT_EQ(pal_find_head_entry(wanted, palette),
                      place == entries.end() ? PALETTE_NO_ENTRY : uint32_t(place - entries.begin()))
                << step;
        }
    }
}

// What a palette recorded on one head means for others.
TEST(Palettes, ValuesForHeadsThatWereNeverRecorded)
{
    EmptyPatch patch;
    // Seven channels: two elements, numbered 1 and 3, with cyan and magenta each, then a gobo and
    // a pan of two bytes. On the bar at channel 1, the gobo is 5 and the pan 6 and 7.
    const auto rgb = [](const char *name, uint32_t options) {
        return make_personality("Acme", name,
                                {{ATTRIB_CYAN, 1},
                                 {ATTRIB_MAGENTA, 1},
                                 {ATTRIB_CYAN, 3},
                                 {ATTRIB_MAGENTA, 3},
                                 {ATTRIB_GOBO1},
                                 {ATTRIB_PAN, 0, CHAN_16BIT},
                                 {ATTRIB_PAN, 0, CHAN_16LO}},
                                options);
    };
    Personality *bar = rgb("Bar", HEAD_OPTIONS_DUP | HEAD_OPTIONS_RGB);
    Personality *other = rgb("Other", HEAD_OPTIONS_DUP);
    Personality *xy =
        make_personality("Acme", "Xy", {{ATTRIB_CYAN, 0, CHAN_16BIT}, {ATTRIB_CYAN, 0, CHAN_16LO}});
    xy->options2 |= HEAD_OPTIONS2_CIE_XY;
    xy->cie_max_x = 0.8f;
    patch_place_head(1, bar, 1);
    patch_place_head(11, bar, 2);
    patch_place_head(21, other, 3);
    patch_place_head(31, xy, 4);
    // Channel 25 is the gobo of the other type, which can't take over the bar's 50 and falls back
    // to this default.
    head_table[25].default_value = PERSON_VALUE_SET | 33;

    Palette *palette = add_palette(amber, {{1, 100, 0, 0}, {5, 50, 0, 0}, {6, 70, 0, 0}, {7, 71, 0, 0}});
    palette->flags |= PALETTE_XY;
    // The xy head reaches up to 0.8, so 0.4 is half its range: 0x7FFF, sent as 0x7F and 0xFF.
    palette->coordinates[0] = 0.4f;
    const struct {
        const char *what;
        int channel;
        int value;
        int matched;
    } cases[] = {
        {"its own", 1, 100, 1},
        {"another element", 3, 100, 1},
        {"a head of the same type", 15, 50, 5},
        {"pan on another type", 26, 70, 6},
        {"its fine channel", 27, 71, 7},
        {"a gobo of another type is not the same: the default", 25, 33, 0},
        {"a colour as CIE x, coarse", 31, 0x7F, 0},
        {"and fine", 32, 0xFF, 0},
    };
    for (const auto &row : cases) {
        // The match is the channel of the entry that gave the value, or 0 when no entry did.
        // Starting from -1 shows that it is written even then.
        int matched = -1;
        EXPECT_EQ(pal_head_values(row.channel, amber, &matched), row.value) << row.what;
        EXPECT_EQ(matched, row.matched) << row.what;
    }
    // Channel 11 is the same cyan on a second bar. With no place to report a match, only an entry
    // of its own would count, and it has none.
    EXPECT_EQ(pal_head_values(11, amber, nullptr), 0) << "without fallbacks";
    int bytes = 0;
    // Asked for the fine channel, it still returns the whole value: 70 in the high byte and 71 in
    // the low one.
    EXPECT_EQ(pal_element_values(27, amber, &bytes), 70 << 8 | 71);
    EXPECT_EQ(bytes, 2);

    // Levels without a head: what is red on one fixture is the lack of cyan on another.
    palette->count = 0;
    palette->extra = alloc_palette_extra();
    palette->extra->flags[ATTRIB_MAGENTA] = 1;
    palette->extra->level[ATTRIB_MAGENTA] = 0x4000;
    // Channel 22 is magenta on the type without the RGB option and takes the high byte, 0x40.
    // Channel 2 is on the RGB bar and takes the inverse: 0xFFFF - 0x4000 = 0xBFFF, so 0xBF.
    EXPECT_EQ(pal_head_values(22, amber, &bytes), 0x40);
    EXPECT_EQ(pal_head_values(2, amber, &bytes), 0xBF);
}

TEST(Palettes, WhatRefersToAPaletteFollows)
{
    EmptyPatch patch;
    Personality *spot = make_personality("Acme", "Spot", {{ATTRIB_CYAN}, {ATTRIB_MAGENTA}});
    for (int i = 0; i < 5; ++i)
        patch_place_head(1 + i * 2, spot, 1 + i);
    constexpr int second = PALETTE_COLOUR | 1;
    constexpr int third = PALETTE_BEAM | 2;
    add_palette(amber, {{1, 10, 0, 0}, {3, 30, 0, 0}});
    // Makes a chain: the third palette refers to the second and the second to amber. Amber has no
    // channel 5, so the second's entry for it can't be filled.
    add_palette(second, {{1, 0, 0, amber_ref}, {5, 55, 0, amber_ref}});
    add_palette(third, {{1, 0, 0, PALETTE_REF | second}});
    // Three cases in one cue: a reference amber can fill, a channel without a reference, and a
    // reference amber has nothing for.
    Scene *direct = add_cue(1, {{1, 0, 0, amber_ref}, {3, 0, 0, 0}, {7, 77, 0, amber_ref}});
    Scene *indirect = add_cue(2, {{1, 0, 0, PALETTE_REF | second}});
    Scene *by_fx = add_cue(3, {});
    Scene *untouched = add_cue(4, {{1, 0, 0, PALETTE_REF | third}});
    Wave *wave = alloc_wave(1, 1, 1, 2);
    wave->cells[1] = 9;
    by_fx->fx = alloc_wave_inst(0);
    by_fx->fx->wave = wave;
    by_fx->fx->type = WAVE_PALETTE_FX | 0x20;
    // Amber's index is 0, so slots left at 0 would name it too. With 500 elsewhere, the cue
    // depends on amber only through slot 9, the one the wave's cell uses.
    std::fill(std::begin(by_fx->fx->palettes), std::end(by_fx->fx->palettes), 500);
    by_fx->fx->palettes[9] = amber & PALETTE_INDEX_MASK;
    CueStack *stack = stack_table[1] = alloc_stack(1);
    stack->override_count = 1;
    stack->overrides = alloc_override(1);
    stack->overrides[0] = {3, 0, 0, amber_ref};

    pal_propagate_change(amber, 0, 0);
    sync_end_edit();
    // The third cue has no channels at all and still counts as changed, because its effect uses
    // the palette.
    for (const Scene *cue : {direct, indirect, by_fx})
        EXPECT_TRUE(cue->flags == CHANGE_MADE && cue->change_count > untouched->change_count) << cue->id;
    EXPECT_EQ(direct->channels[0].value, 10);
    EXPECT_EQ(direct->channels[1].value, 0);
    EXPECT_EQ(direct->channels[2].value, 77) << "the palette doesn't have it";
    EXPECT_EQ(direct->channels[2].palette, amber_ref);
    EXPECT_EQ(pal_by_id(second)->entries[0].value, 10);
    EXPECT_EQ(pal_by_id(second)->entries[1].palette, 0) << "the palette doesn't lend it a value any more";
    EXPECT_EQ(indirect->channels[0].value, 10);
    // The change stops at the second palette, so cue 4, which refers to the third, isn't touched
    // either.
    EXPECT_EQ(pal_by_id(third)->entries[0].value, 0) << "only one palette further";
    EXPECT_EQ(untouched->flags, 0u);
    EXPECT_EQ(stack->overrides[0].value, 30);

    free_palette(pal_by_id(amber));
    *pal_slot_by_id(amber) = nullptr;
    // Clears the marks of the first change, so that the flags checked below come from the second
    // alone.
    direct->flags = 0;
    const uint32_t count = direct->change_count;
    // The palette is gone now: references to it are dropped while the values they last gave stay,
    // 10 for channel 1. The change is marked as a peer's and leaves the change count alone.
    pal_propagate_change(amber, 1, 1);
    sync_end_edit();
    EXPECT_EQ(direct->change_count, count) << "who changed the palette tells of its cues too";
    EXPECT_EQ(direct->channels[0].palette, 0);
    EXPECT_EQ(direct->channels[0].value, 10);
    EXPECT_EQ(direct->flags, uint32_t(CHANGE_MADE | CHANGE_FROM_PEER));
    EXPECT_EQ(stack->overrides[0].palette, 0);
}

TEST(Palettes, OnlyListedCuesFollowASoftPalette)
{
    EmptyPatch patch;
    patch_place_head(1, make_personality("Acme", "Spot", {{ATTRIB_CYAN}}), 1);
    add_palette(amber, {{1, 10, 0, 0}});
    add_cue(1, {{1, 0, 0, amber_ref}});
    add_cue(2, {});
    add_cue(10000, {{1, 0, 0, amber_ref}});
    ExecGrid *grid = exec_grid_table[1] = alloc_exec_grid(1, 2, 1);
    grid->items[1] = alloc_exec_grid_item(0x1000);
    grid->items[1]->kind = 6;
    // 5000 names no palette and must do no harm; 0 is amber's index and makes it soft.
    for (uint32_t index : {5000u, 0u}) {
        grid->items[1]->index = index;
        pal_mark_exec_grid_use();
    }
    EXPECT_TRUE(pal_by_id(amber)->flags & PALETTE_SOFT);
    pal_cue_refs_rebuild();
    // Cue 1 is listed by the rebuild already, and adding it again must not list it twice. Cue 2
    // has no reference and stays out.
    pal_add_cue_refs(1);
    EXPECT_THAT(pal_cue_refs(amber), ElementsAre(1, 10000));

    // Added after the lists were made. For a soft palette the change goes by the list, so this cue
    // keeps its 0 although it refers to amber.
    Scene *unlisted = add_cue(3, {{1, 0, 0, amber_ref}});
    pal_propagate_change(amber, 0, 0);
    EXPECT_EQ(cue_table[10000]->channels[0].value, 10);
    EXPECT_EQ(unlisted->channels[0].value, 0);
}
