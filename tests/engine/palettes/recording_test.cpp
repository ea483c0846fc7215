// Recording palettes, applying them to a mixed rig, and what follows when they change.
#include "engine/palettes/palette_recording.h"

#include <gmock/gmock.h>

#include "engine/colour/gels.h"
#include "engine/comms/sync/applying.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/records/record_file.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/palettes/generated_palettes.h"
#include "engine/palettes/groups/group_programmer.h"
#include "engine/palettes/media_images.h"
#include "engine/palettes/palette_editing.h"
#include "engine/palettes/palette_expansion.h"
#include "engine/palettes/palette_xyz.h"
#include "engine/personality/controllers/head_controllers.h"
#include "engine/personality/edit/edit.h"
#include "engine/personality/icons/builtin_colours.h"
#include "engine/personality/library/library.h"
#include "engine/show/edits/sync.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/records/cue_record.h"
#include "engine/showfile/records/palette_record.h"
#include "engine/showfile/show_file.h"
#include "tests/support/link_peer.h"
#include "tests/support/messages.h"
#include "tests/support/rig.h"

using testing::ElementsAre;

namespace
{

// Records palettes from the programmer, applies them to heads and groups, stores cues that refer
// to them, then changes the palettes and checks what the cues play. The fixture's record() empties
// the programmer before and after, so later expectations see only palettes and cues. held() reads
// what a palette stores itself, while pal_head_values() also answers for heads it works out from
// others. Record mode, channel mode and expansion are global options that a test sets before the
// call they should affect. Where other consoles matter, records go through memory or to a
// simulated follower.
constexpr int C1 = PALETTE_REF | PALETTE_COLOUR;
constexpr int P1 = PALETTE_REF | PALETTE_POSITION;

class PaletteWork : public testing::Test, public Rig
{
protected:
    // Records with the class mask of the palette's type, so values of other classes are left out.
    // The record mode that the test has set decides between merging, updating and removing.
    static void record(int id, const Heads &heads, std::vector<std::pair<int, int>> values,
                       const char *name = "")
    {
        prog_clear();
        select(heads);
        for (const auto &[attribute, level] : values)
            prog_set_attr(attribute, level);
        // The name is taken from the command line, so it has to be there before recording. An
        // empty one keeps the name that the palette already has.
        cmd_set_text(name);
        EXPECT_TRUE(pal_record_entry(id, pal_class_mask(id), 0));
        cmd_clear();
        prog_clear();
    }

    // Red, green and blue go to the cyan, magenta and yellow attributes, which on these RGB heads
    // drive the red, green and blue channels.
    static void record_rgb(int id, int head, int red, int green, int blue, const char *name = "")
    {
        record(id, {head}, {{ATTRIB_CYAN, red}, {ATTRIB_MAGENTA, green}, {ATTRIB_YELLOW, blue}}, name);
    }

    static int apply(int id) { return pal_apply_to_selection(id, ALL_ATTRIBUTES, 0, nullptr, 0); }

    // Gives -1 if the palette has no entry of its own for the channel, which tells a missing entry
    // from a stored 0.
    static int held(int id, int head, int attribute)
    {
        const ChannelEntry *entry =
            pal_own_entry(pal_by_id(id), uint32_t(head_attribute_channel(head, attribute)));
        return entry ? entry->value : -1;
    }

    // The strongest of red, green and blue in the light of a head's first coloured element.
    static char strongest(const Scene *cue, int head)
    {
        const ControllersEntry &entry = head_controllers_for(head_table[head].personality);
        // A channel without a value in the cue reads as -1 and counts as 0.
        const auto read = [cue](int channel) {
            return ChannelLevel(uint8_t(std::max(played(cue, channel), 0)));
        };
        const XyYColour colour =
            controllers_element_read_colour(entry, controllers_first_element(entry), read, head);
        const RgbColour rgb = colour_xyY_to_rgb(colour, nullptr);
        // A colour counts as strongest only at more than twice each of the others: 255, 100, 0
        // gives R, but 255, 200, 0 gives a question mark.
        return rgb.r > 2 * std::max(rgb.g, rgb.b)   ? 'R'
               : rgb.g > 2 * std::max(rgb.r, rgb.b) ? 'G'
               : rgb.b > 2 * std::max(rgb.r, rgb.g) ? 'B'
                                                    : '?';
    }

    static std::string colours(const Scene *cue, const Heads &heads)
    {
        std::string letters;
        for (int head : heads)
            letters += strongest(cue, head);
        return letters;
    }

    // The order matters. The first two heads share a type, the last is coloured by a wheel and the
    // one before it by CIE xy, so a test can drop the special cases from the back.
    Heads mixed_rig()
    {
        Heads heads;
        for (const char *type : {"LED Par_RGB 5ch", "LED Par_RGB 5ch", "Moving Wash_CMY 17ch",
                                 "LED Bar_8 cells 26ch", "LED Par_CIE xy 6ch", "Moving Beam_15ch"})
            heads.push_back(patch(type)[0]);
        start_colours();
        return heads;
    }

    static int named(int type, const char *name)
    {
        Palette **slot = pal_find_by_name(name, 0, type);
        return slot ? (*slot)->id : 0;
    }
};

} // namespace

TEST_F(PaletteWork, AColourOfOneHeadServesAMixedRigAndCuesFollowIt)
{
    const Heads heads = mixed_rig();
    constexpr int all_heads_colour_and_beam = 4;
    option_expand_palettes = all_heads_colour_and_beam;
    record_rgb(C1, heads[0], 255, 0, 0, "Main");
    EXPECT_STREQ(load_progress_text, "Recorded Palette entry Main");
    // The built-in colour is looked up with red in the lowest byte.
    EXPECT_EQ(pal_by_id(C1)->icon, builtin_colour_id(0x0000FF));
    select(heads);
    ASSERT_TRUE(apply(C1));
    ASSERT_TRUE(cue_record(1, 1));
    EXPECT_EQ(colours(cue_table[1], heads), "RRRRRR");
    // The palette has to give the eighth cell the value that it stores for the first.
    const int last_cell = head_find_channel_of_attribute(heads[3], ATTRIB_CYAN, 8);
    int matched = 0;
    EXPECT_EQ(pal_head_values(last_cell, C1, &matched), held(C1, heads[3], ATTRIB_CYAN));

    constexpr int merge_same_type = 16;
    record_channel_mode = merge_same_type;
    // Closes the edit, so that the count read next is settled and the later increase can only come
    // from the change of the palette.
    sync_end_edit();
    const uint32_t cue_changes = cue_table[1]->change_count;
    record_rgb(C1, heads[0], 0, 0, 255);
    EXPECT_STREQ(load_progress_text, "Merged into Palette entry Main");
    // Merging reaches the heads of the same type as the recorded one, so the first two turn blue.
    // The other four keep the red entries that the first recording gave them.
    EXPECT_EQ(colours(cue_table[1], heads), "BBRRRR") << "the other types have entries of their own";
    sync_end_edit();
    EXPECT_GT(cue_table[1]->change_count, cue_changes);

    record_mode = RECORD_REMOVE;
    record_channel_mode = 2; // the selected heads, with all their channels
    // Takes the entries of all six heads out, so that after the next recording each colour has to
    // be worked out from the first head.
    record(C1, heads, {});
    record_mode = record_channel_mode = 0;
    record_rgb(C1, heads[0], 0, 255, 0);
    EXPECT_EQ(colours(cue_table[1], heads), "GGGGGG") << "without those they follow the one head again";
}

TEST_F(PaletteWork, GroupCuesFollowAnEditOnHeadsThatThePaletteNeverHeld)
{
    Heads heads = mixed_rig();
    heads.pop_back(); // a wheel needs an entry of its own
    record_group(1, heads);
    option_group_cues = GROUP_CUES_PREFER;
    constexpr int colour_palettes = 4;
    option_default_palettes = colour_palettes;
    record_rgb(C1, heads[0], 255, 0, 0);
    sel_select_group(1);
    ASSERT_TRUE(pal_make_cue(C1, 1));
    // The cue holds one value for the group and none for single heads, yet it has to follow when
    // the palette changes.
    EXPECT_EQ(cue_table[1]->group_count, 1);
    EXPECT_EQ(colours(cue_table[1], heads), "RRRRR");
    record_rgb(C1, heads[0], 0, 255, 0);
    EXPECT_EQ(colours(cue_table[1], heads), "GGGGG");

    pal_drop_extra_all();
    heads.pop_back(); // and CIE xy the colour itself
    EXPECT_EQ(colours(cue_table[1], heads), "GGGG");

    sel_clear_all();
    // The cue is refused because the applied palette has left values for single heads in the
    // programmer, which this option forbids.
    option_group_cues = GROUP_CUES_ONLY;
    EXPECT_FALSE(pal_make_cue(C1, 2));
    EXPECT_THAT(take_messages(), ElementsAre("Programmer contains individual head data"));
}

TEST_F(PaletteWork, TheRecordModes)
{
    const Heads spots = patch("Moving Spot_31ch", 3);
    const auto pans = [&] {
        return std::vector{held(P1, spots[0], ATTRIB_PAN), held(P1, spots[1], ATTRIB_PAN),
                           held(P1, spots[2], ATTRIB_PAN)};
    };
    record(P1, {spots[1]}, {{ATTRIB_PAN, 10}, {ATTRIB_ZOOM, 10}});
    // Zoom belongs to another class than position and isn't recorded.
    EXPECT_EQ(held(P1, spots[1], ATTRIB_ZOOM), -1);
    record(P1, {spots[0]}, {{ATTRIB_PAN, 20}});
    EXPECT_THAT(pans(), ElementsAre(20, 10, -1));
    record_mode = RECORD_UPDATE;
    // An update changes only what the palette already holds, so the second head goes from 10 to 30
    // and the third, which has no entry, gets none.
    record(P1, {spots[1], spots[2]}, {{ATTRIB_PAN, 30}});
    EXPECT_THAT(pans(), ElementsAre(20, 30, -1));
    EXPECT_STREQ(load_progress_text, "Updated Palette entry P1");
    record_mode = RECORD_REMOVE;
    constexpr int same_type = 2;
    option_expand_palettes = same_type;
    // Removing takes only the selected head, although expansion to the same type is on.
    record(P1, {spots[0]}, {{ATTRIB_PAN, 0}});
    EXPECT_THAT(pans(), ElementsAre(-1, 30, -1));
    // One empty slot and three numbers that name no palette. The chain goes on only while each
    // call gives false, so all four calls are tried for each number.
    for (int id : {P1 + 1, 0, PALETTE_COLOUR | PALETTE_SLOTS, 0x7000})
        EXPECT_FALSE(pal_record_entry(id, ALL_ATTRIBUTES, 0) || apply(id) || pal_make_soft(id) ||
                     pal_fill_from_like(id));
}

// The first head has pan and tilt from P1, so the new palette refers to P1. The second had its
// tilt changed by hand, so its pan, too, is stored as a plain value.
TEST_F(PaletteWork, APositionRefersWhollyOrNotAtAllAndNeverToItself)
{
    const Heads spots = patch("Moving Spot_31ch", 2);
    record(P1, spots, {{ATTRIB_PAN, 10}, {ATTRIB_TILT, 20}});
    select(spots);
    apply(P1);
    set(spots[1], ATTRIB_TILT, 99);
    // After the first round the programmer refers to the new palette. Recording into it again must
    // store values, or the entry would point at its own palette.
    for (int times = 0; times < 2; ++times) {
        ASSERT_TRUE(pal_record_entry(P1 + 1, attrib_mask_position, 0));
        const auto reference = [](int head) {
            return pal_own_entry(pal_by_id(P1 + 1), head_attribute_channel(head, ATTRIB_PAN))->palette;
        };
        EXPECT_EQ(reference(spots[0]), times ? 0 : P1);
        EXPECT_EQ(reference(spots[1]), 0);
        EXPECT_EQ(prog_scene->channels[0].palette, P1 + 1);
    }
}

TEST_F(PaletteWork, ValuesOfGroupsAreRecordedAndTwoPressesMakeAFan)
{
    const Heads pars = patch("LED Par_RGB 5ch", 3);
    record_group(1, pars);
    option_group_cues = GROUP_CUES_PREFER;
    sel_select_group(1);
    for (int i = 0; i < 2; ++i) {
        // A group's cyan runs against the red of these heads: full cyan gives red 0, and 100 less
        // gives red 100.
        gcue_prog_set_simple(1, ATTRIB_CYAN, FULL_LEVEL - (100 * i << 8), 0, nullptr, 1);
        ASSERT_TRUE(pal_record_entry(C1 + i, attrib_mask_colour, 0));
        EXPECT_TRUE(gcue_prog_uses_palette(1, C1 + i));
        // The level belongs to the group, and the head has none of its own.
        EXPECT_EQ(level(pars[0], ATTRIB_CYAN), -1);
    }
    fan_active = 1;
    // Two presses 160 ticks apart fan from red 0 to 100 over three heads, so the middle one gets
    // 50. At 170 ticks the second press counts on its own, and the middle one gets the full 100.
    for (const auto &[pause, middle] : {std::pair(160, 50), {170, 100}}) {
        // Keeps the first press of this round from pairing up with the last one of the round
        // before.
        engine_tick += 1000;
        apply(C1);
        engine_tick += pause;
        apply(C1 + 1);
        EXPECT_EQ(played(prog_scene, head_attribute_channel(pars[1], ATTRIB_CYAN)), middle);
    }
}

TEST_F(PaletteWork, AnUpdateLeavesGroupsTheValuesThatItDoesNotTake)
{
    const Heads pars = patch("LED Par_RGB 5ch", 2);
    record_group(1, pars);
    record(C1, pars, {{ATTRIB_CYAN, 10}});
    option_group_cues = GROUP_CUES_PREFER;
    sel_select_group(1);
    for (int attribute : {ATTRIB_CYAN, ATTRIB_MAGENTA})
        gcue_prog_set_simple(1, attribute, FULL_LEVEL - (100 << 8), 0, nullptr, 1);
    // The palette holds only cyan, so the update takes only cyan. The group then refers to the
    // palette for it and has to keep its own value for magenta.
    record_mode = RECORD_UPDATE;
    ASSERT_TRUE(pal_record_entry(C1, attrib_mask_colour, 0));
    EXPECT_TRUE(gcue_prog_uses_palette(1, C1));
    for (int attribute : {ATTRIB_CYAN, ATTRIB_MAGENTA})
        EXPECT_EQ(played(prog_scene, head_attribute_channel(pars[1], attribute)), 100) << attribute;
}

TEST_F(PaletteWork, CuesFollowASoftPaletteWhenEitherCameFromAnotherConsole)
{
    // Writes a record into memory and applies it as if another console had sent it.
    const auto receive = [](int id, const std::function<void()> &write) {
        std::vector<char> record(1 << 16);
        rf_open_memory_write(record.data(), record.size());
        write();
        return sync_apply_payload(uint32_t(id), 0, record.data(), int(rf_memory_length()), SYNC_REPLAY,
                                  uint32_t(id), rf_format_version);
    };
    const int par = patch("LED Par_RGB 5ch")[0];
    const int red = head_attribute_channel(par, ATTRIB_CYAN);
    record_rgb(C1, par, 1, 2, 3);
    select({par});
    ASSERT_TRUE(pal_make_cue(C1, 1));

    pal_by_id(C1)->flags |= PALETTE_SOFT;
    // Changed in place, without telling the cue, so that only the received record can bring it to
    // 50.
    pal_own_entry(pal_by_id(C1), uint32_t(red))->value = 50;
    ASSERT_TRUE(receive(C1, [] { show_write_palette(nullptr, pal_by_id(C1)); }));
    EXPECT_EQ(played(cue_table[1], red), 50);

    // A copy that only serves as the source of the record. Cue 2 comes into being when that record
    // is applied, and has to be tied to the soft palette as a local cue would be.
    Scene second = *cue_table[1];
    second.id = 2;
    ASSERT_TRUE(receive(2, [&] { show_write_cue(nullptr, &second, 0); }));
    record_rgb(C1, par, 90, 2, 3);
    EXPECT_EQ(played(cue_table[2], red), 90);
}

TEST_F(PaletteWork, MovingAPaletteChangesNothingThatIsPlayed)
{
    const Heads pars = patch("LED Par_RGB 5ch", 3);
    record_group(1, {pars[1], pars[2]});
    record_rgb(C1, pars[0], 1, 2, 3);
    ASSERT_TRUE(pal_make_soft(C1));
    select({pars[0]});
    apply(C1);
    // The group refers to the palette for magenta alone, which gives the two levels of 2 behind
    // the single head's 1, 2 and 3.
    gcue_prog_set_simple(1, ATTRIB_MAGENTA, 0, C1, nullptr, 1);
    ASSERT_TRUE(cue_record(1, 1));
    const auto levels = [](const Scene *scene) {
        std::vector<int> values;
        for (const auto &entry : played(scene))
            values.push_back(entry[1]);
        return values;
    };
    // Both the cue and the programmer have to refer to the new place, so the levels stay the same
    // and a later change there reaches the cue.
    ASSERT_TRUE(pal_move(C1, C1 + 9));
    EXPECT_FALSE(pal_by_id(C1));
    EXPECT_THAT(levels(cue_table[1]), ElementsAre(1, 2, 3, 2, 2));
    EXPECT_THAT(levels(prog_scene), ElementsAre(1, 2, 3, 2, 2));
    record_rgb(C1 + 9, pars[0], 4, 5, 6);
    EXPECT_THAT(levels(cue_table[1]), ElementsAre(4, 5, 6, 5, 5));

    record_rgb(C1, pars[0], 0, 0, 0);
    // Refused in turn: an occupied destination, an empty source, another palette type and an index
    // beyond the last slot. Only the first two leave a message.
    EXPECT_FALSE(pal_move(C1, C1 + 9) || pal_move(C1 + 1, C1 + 2) || pal_move(C1, P1) ||
                 pal_move(C1, C1 + PALETTE_SLOTS));
    EXPECT_THAT(take_messages(), ElementsAre("Destination is not empty", "Source is empty"));

    // Without colour nothing is left in the palette, so it disappears. The cue has to keep the
    // last levels as plain values, with its references gone.
    ASSERT_TRUE(pal_remove_attrs(C1 + 9, attrib_mask_colour));
    EXPECT_FALSE(pal_by_id(C1 + 9));
    EXPECT_THAT(played(cue_table[1])[0], ElementsAre(testing::_, 4, 0, 0, 0));
    EXPECT_THAT(levels(cue_table[1]), ElementsAre(4, 5, 6, 5, 5)) << "the group keeps its value, too";
}

TEST_F(PaletteWork, TheProgrammerFollowsThePalettesThatItRefersTo)
{
    const Heads pars = patch("LED Par_RGB 5ch", 2);
    const auto recorded = [&] {
        cue_record(1, 1);
        return std::vector{played(cue_table[1], head_attribute_channel(pars[0], ATTRIB_CYAN)),
                           played(cue_table[1], head_attribute_channel(pars[1], ATTRIB_CYAN))};
    };
    for (int par : pars)
        record_rgb(C1, par, 1, 2, 3);
    select({pars[0]});
    apply(C1);
    // The first head now reaches C1 through the new palette, while the second refers to C1
    // directly. Both have to show the 50 that is set below.
    ASSERT_TRUE(pal_record_entry(C1 + 1, attrib_mask_colour, 0)); // refers to C1
    select({pars[1]});
    apply(C1);
    for (int par : pars)
        pal_set_entry(head_attribute_channel(par, ATTRIB_CYAN), 50, 0, pal_slot_by_id(C1), 1);
    EXPECT_THAT(recorded(), ElementsAre(50, 50));

    EXPECT_TRUE(pal_by_id(C1 + 1)->flags & PALETTE_LINKED);
    // When C1 goes, the other palette is no longer linked and the programmer must not refer to it
    // any more.
    ASSERT_TRUE(sync_apply_remove(SYNC_REPLAY, SYNC_KIND_PALETTE, C1, 0));
    EXPECT_FALSE(pal_by_id(C1 + 1)->flags & PALETTE_LINKED);
    EXPECT_EQ(head_table[head_attribute_channel(pars[1], ATTRIB_CYAN)].prog_palette, 0);
}

TEST_F(PaletteWork, OtherConsolesLearnThatAPaletteWentWithItsLastEntry)
{
    record_rgb(C1, patch("LED Par_RGB 5ch")[0], 1, 2, 3);
    // Closes the recording before the follower joins, so that the removal is the only message it
    // gets.
    sync_end_edit();
    master_active = 1;
    LinkPeer follower(0, "10.77.0.3", COMMS_PEER_FOLLOWS);
    ASSERT_TRUE(pal_remove_attrs(C1, attrib_mask_colour));
    sync_end_edit();
    const std::vector<CommsMessage> sent = follower.take();
    ASSERT_EQ(sent.size(), 1u);
    EXPECT_EQ(sent[0].type(), COMMS_SYNC_REMOVE);
    EXPECT_EQ(sent[0].u16(14), C1);
}

TEST_F(PaletteWork, EntriesStaySortedAndSingleWhenChannelsChange)
{
    constexpr int I1 = PALETTE_INTENSITY;
    patch("Dimmer", 9);
    for (int head = 1; head <= 4; ++head)
        record(I1, {head}, {{ATTRIB_INTENSITY, head * 10}});
    Palette **slot = pal_slot_by_id(I1);
    // Channel 3 takes the 40 of channel 4, over its own 30.
    ASSERT_TRUE(pal_copy_head_entry(4, 3, slot));
    // Channels 1 and 2 become 8 and 9, which puts their entries behind 3 and 4, so the list has to
    // be sorted again.
    pal_move_channels_all(1, 8, 2);
    // Channel 4 already has an entry. The 20 from channel 9 replaces its 40, and no second entry
    // may stay.
    ASSERT_TRUE(pal_rename_channel(9, 4, slot));
    // Refused, because the second of the two channels would land beyond the last one.
    EXPECT_FALSE(pal_move_channels(3, channel_count - 1, 2, slot));
    std::vector<int> entries;
    for (const ChannelEntry &entry : pal_entries(*slot))
        entries.insert(entries.end(), {int(entry.channel), entry.value});
    EXPECT_THAT(entries, ElementsAre(3, 40, 4, 20, 8, 10));
}

TEST_F(PaletteWork, OnePaletteFillsAnother)
{
    const Heads pars = patch("LED Par_RGB 5ch", 2);
    record_rgb(C1, pars[0], 255, 0, 0, "Red");
    record_rgb(C1 + 1, pars[0], 255, 200, 0, "WARM");
    record(C1 + 2, pars, {{ATTRIB_MAGENTA, 1}}, "Warm red");
    pal_by_id(C1 + 2)->icon = 0;
    select({pars[0]});
    // Only the selected head is updated, so the other keeps its magenta of 1.
    ASSERT_TRUE(pal_update_from_palette(C1 + 2, C1));
    EXPECT_EQ(held(C1 + 2, pars[0], ATTRIB_MAGENTA), 0);
    EXPECT_EQ(held(C1 + 2, pars[1], ATTRIB_MAGENTA), 1);
    // Takes the values from the palette whose name, WARM, agrees with the start of this one apart
    // from case; hence the 200. The name stays.
    ASSERT_TRUE(pal_fill_from_like(C1 + 2));
    EXPECT_EQ(held(C1 + 2, pars[0], ATTRIB_MAGENTA), 200);
    EXPECT_STREQ(pal_name_ptr(C1 + 2), "Warm red");
}

TEST_F(PaletteWork, TheFirstElementSpreadsUnlessAnotherIsHeld)
{
    const int bar = patch("LED Bar_8 cells 26ch")[0];
    const auto cell = [bar](int attribute, int element) {
        return head_find_channel_of_attribute(bar, attribute, element);
    };
    Palette **slot = pal_slot_by_id(C1);
    pal_create_single(cell(ATTRIB_CYAN, 1), 11, "", C1, slot, 0);
    pal_set_entry(cell(ATTRIB_MAGENTA, 1), 22, 0, slot, 0);
    pal_set_entry(cell(ATTRIB_MAGENTA, 2), 33, 0, slot, 0);
    ASSERT_TRUE(pal_spread_to_elements(bar, slot));
    // Cyan spreads from the first cell to all eight. Magenta already has a value in the second
    // cell and stays at two entries, which makes ten.
    EXPECT_EQ((*slot)->count, 10u);
    EXPECT_EQ(pal_own_entry(*slot, cell(ATTRIB_CYAN, 8))->value, 11);
}

TEST_F(PaletteWork, TypesShareTheirDefaultPalettes)
{
    const int spot = patch("Moving Spot_31ch")[0];
    const int wash = patch("Moving Wash_CMY 17ch")[0];
    for (int head : {spot, wash}) {
        // Presets of the types themselves would also become palettes, so they are removed to leave
        // only the generated defaults.
        while (Preset *preset = head_table[head].personality->presets)
            pers_delete_preset(head_table[head].personality, preset);
        ASSERT_TRUE(pal_create_defaults_for_head(head, DEFAULT_PALETTES_ALL));
    }
    const int narrow = named(PALETTE_BEAM, "Zoom narrow");
    ASSERT_TRUE(narrow);
    // One entry for each head: the second type joins the palette that the first one made, instead
    // of making another of the same name.
    EXPECT_EQ(pal_by_id(narrow)->count, 2u);
    EXPECT_GT(
        std::abs(held(narrow, spot, ATTRIB_ZOOM) - held(named(PALETTE_BEAM, "Zoom wide"), spot, ATTRIB_ZOOM)),
        200);
    EXPECT_EQ(held(named(PALETTE_POSITION, "far left"), wash, ATTRIB_TILT), 0xA0);
    EXPECT_TRUE(named(PALETTE_BEAM, "Shut open") && named(PALETTE_BEAM, "Slow rot"));
    const std::vector<Palette *> all = pal_all();
    for (int attribute : {ATTRIB_COL1, ATTRIB_GOBO1})
        EXPECT_GT(std::ranges::count_if(all, [&](Palette *p) { return held(p->id, spot, attribute) > 0; }),
                  3);
    // A second run must find the existing palettes and add none.
    pal_create_defaults(spot, DEFAULT_PALETTES_ALL);
    EXPECT_EQ(pal_all(), all);
    sync_end_edit();
    for (const Palette *palette : all)
        EXPECT_TRUE(palette->change_count > 1) << palette->name << " was told to nobody";
}

TEST_F(PaletteWork, SoftValueAndCalibrationPalettes)
{
    const Heads spots = patch("Moving Spot_31ch", 2);
    record(P1, spots, {{ATTRIB_PAN, 1}}, "Soft P4");
    select(spots);
    ASSERT_TRUE(pal_make_soft(P1 + 2));
    // The name counts on from the palette recorded before, not from the slot.
    EXPECT_STREQ(pal_name_ptr(P1 + 2), "Soft P5");
    // The palette is filled from the selection without leaving values in the programmer or
    // clearing the selection.
    EXPECT_TRUE(pal_by_id(P1 + 2)->count && prog_is_empty() && selected_heads);

    const int id = pal_create_from_values(ATTRIB_GOBO1, 5, ATTRIB_ZOOM, 6, ATTRIB_NONE, 0, "Dots", 0);
    EXPECT_EQ(held(id, spots[1], ATTRIB_ZOOM), 6);
    // Two attributes on two selected heads.
    EXPECT_EQ(pal_by_id(id)->count, 4u);

    sel_clear_all();
    ASSERT_TRUE(pal_create_cal_markers());
    EXPECT_TRUE(pal_cal_markers_present());
    EXPECT_EQ(named(PALETTE_POSITION, "CalD USR"), P1 + 6);
    uint8_t pan[2], tilt[2];
    // Names are compared without regard to case.
    ASSERT_TRUE(pal_position_by_name(2, "cala dsr", pan, tilt));
    EXPECT_NEAR(pan[1], 128, 1);

    // Fills each beam slot, so that the next palette finds no free place and is refused.
    for (int index = 0; index < PALETTE_SLOTS; ++index)
        pal_copy(id, PALETTE_BEAM | index);
    EXPECT_FALSE(pal_create_from_values(ATTRIB_GOBO1, 5, ATTRIB_NONE, 0, ATTRIB_NONE, 0, "Full", 0));
}

TEST_F(PaletteWork, XyzPalettesKeepTheirPoints)
{
    const Heads spots = patch("Moving Spot_31ch", 3);
    const auto pans = [&] {
        std::vector<int> levels;
        for (int head : spots)
            levels.push_back(pal_element_values(head_attribute_channel(head, ATTRIB_PAN), P1, nullptr));
        return levels;
    };
    record(P1, spots, {{ATTRIB_PAN, 3}, {ATTRIB_TILT, 0}});
    // A stage on which each step of the coarse channel is half a metre.
    host_palette_value_lookup = [](int, float *x, float *z, int pan, int tilt, int) {
        return *x = pan / 512.0f, *z = tilt / 512.0f, 1;
    };
    ASSERT_TRUE(pal_convert_to_xyz(P1));
    // A position is stored as 32768 plus 256 for each metre. Pan 3 is 1.5 m on this stage, so
    // 32768 + 384 = 33152.
    EXPECT_THAT(pans(), testing::Each(33152));
    record(P1, {spots[1]}, {{ATTRIB_PAN, 4}});
    EXPECT_THAT(pans(), ElementsAre(33152, 33280, 33152));
    select(spots);
    apply(P1);
    // Recording what was applied from the same palette must not convert the points a second time.
    for (int times = 0; times < 2; ++times)
        ASSERT_TRUE(pal_record_entry(P1, attrib_mask_position, 0));
    EXPECT_THAT(pans(), ElementsAre(33152, 33280, 33152)) << "the heads aim where they did";
    prog_clear();

    float *points = pal_by_id(P1)->coordinates;
    points[0] = 2;
    points[3] = 6;
    select(spots);
    // Three heads from 2 m to 6 m stand at 2, 4 and 6. The levels are measured from the first
    // point, so they are 0, 2 and 4 m above 32768.
    ASSERT_TRUE(pal_xyz_spread(P1));
    EXPECT_THAT(pans(), ElementsAre(32768, 33280, 33792));
    // Moves the origin to zero. The levels now give the 2, 4 and 6 m themselves, which are the
    // same places.
    ASSERT_TRUE(pal_rezero_xyz(P1));
    EXPECT_THAT(pans(), ElementsAre(33280, 33792, 34304));

    EXPECT_FALSE(pal_convert_from_xyz(P1)) << "the host can't aim the heads";
    host_palette_record_notice = [](int, uint16_t *pan, uint16_t *, float x, float, float) {
        return *pan = uint16_t(x * 512), 1;
    };
    ASSERT_TRUE(pal_convert_from_xyz(P1));
    EXPECT_THAT(pans(), ElementsAre(4 << 8, 8 << 8, 12 << 8));

    pal_convert_to_xyz(P1);
    // A point that is not a number must not get into the levels; spreading and centring have to
    // come back to the middle, 32768.
    points[3] = NAN;
    ASSERT_TRUE(pal_xyz_spread(P1) && pal_xyz_centre(P1));
    EXPECT_THAT(pans(), testing::Each(32768));
}

TEST_F(PaletteWork, AHalfThatLeavesAnXyzPaletteAimsWhereItDid)
{
    const int spot = patch("Moving Spot_31ch")[0];
    record(P1, {spot}, {{ATTRIB_PAN, 100}, {ATTRIB_TILT, 50}});
    host_palette_value_lookup = [](int, float *x, float *z, int pan, int tilt, int) {
        // Here x depends on pan and tilt together, so pan can't be found again without the
        // palette's own tilt. Pan 100 and tilt 50 give x = 75 and z = 25, and (75 - 25) * 512 is
        // pan 100 again.
        return *x = (pan + tilt) / 512.0f, *z = tilt / 512.0f, 1;
    };
    host_palette_record_notice = [](int, uint16_t *pan, uint16_t *tilt, float x, float, float z) {
        return *pan = uint16_t((x - z) * 512), *tilt = uint16_t(z * 512), 1;
    };
    ASSERT_TRUE(pal_convert_to_xyz(P1));
    const int pan = held(P1, spot, ATTRIB_PAN);
    // P1 comes last, because recording into it edits the palette that both rounds apply.
    for (int id : {P1 + 1, P1}) {
        prog_clear();
        select({spot});
        apply(P1);
        // Only pan still comes from the palette. Recorded elsewhere, it has to become the real
        // level of 100; recorded back into P1, it has to keep its stored form.
        prog_set_attr(ATTRIB_TILT, 50);
        ASSERT_TRUE(pal_record_entry(id, attrib_mask_position, 0));
    }
    EXPECT_EQ(held(P1 + 1, spot, ATTRIB_PAN), 100);
    EXPECT_EQ(held(P1, spot, ATTRIB_PAN), pan);
}

TEST_F(PaletteWork, AHeadColouredByItsWheelGetsNoMixOfOthersBesideIt)
{
    const Heads heads = {patch("LED Par_RGB 5ch")[0], patch("Moving Wash_CMY 17ch")[0],
                         patch("Moving Wash_CMY 17ch")[0]};
    record_group(1, heads);
    start_colours();
    constexpr int all_heads_colour_and_beam = 4;
    for (const int expand : {0, all_heads_colour_and_beam}) {
        option_expand_palettes = uint16_t(expand);
        // Starts the second round without the entries of the first.
        pal_remove_attrs(C1, ALL_ATTRIBUTES);
        record(C1, {heads[1]}, {{ATTRIB_COL1, 40}});
        record_rgb(C1, heads[0], 0, 0, 255);
        // The second wash has no entry and takes the first one's, wheel included. Cyan has to stay
        // at 0 on both, or the blue of the par would mix into the wheel's colour.
        for (const int wash : {heads[1], heads[2]}) {
            const int cyan = head_attribute_channel(wash, ATTRIB_CYAN);
            int matched = 0;
            EXPECT_EQ(pal_head_values(cyan, C1, &matched), 0) << expand;
            EXPECT_EQ(pal_head_values(head_attribute_channel(wash, ATTRIB_COL1), C1, &matched), 40) << expand;
        }
    }
}

TEST_F(PaletteWork, WithoutAKnownColourHueIsNotTakenFromAMix)
{
    const Heads heads = {patch("LED Par_RGB 5ch")[0], patch("LED Par_HSI 4ch")[0],
                         patch("LED Par_CIE xy 6ch")[0], patch("Moving Wash_CMY 17ch")[0]};
    constexpr int all_heads_colour_and_beam = 4;
    option_expand_palettes = all_heads_colour_and_beam;
    record_rgb(C1, heads[0], 0, 0, 255); // before any head controller is there
    // On these two types the cyan attribute isn't an amount of cyan, so nothing is stored as long
    // as the colour can't be converted. The CMY wash can take plain cyan, and blue needs all of
    // it.
    EXPECT_EQ(held(C1, heads[1], ATTRIB_CYAN), -1);
    EXPECT_EQ(held(C1, heads[2], ATTRIB_CYAN), -1);
    EXPECT_EQ(held(C1, heads[3], ATTRIB_CYAN), 255);
    start_colours();
    int matched = 0;
    const int hue = head_attribute_channel(heads[1], ATTRIB_CYAN);
    // Blue is at 240 of 360 degrees, which is 170 on a scale of 255.
    EXPECT_NEAR(pal_head_values(hue, C1, &matched), 170, 5) << "blue, as soon as it is known";
}

TEST_F(PaletteWork, PalettesGoIntoTheFileOfTheirType)
{
    gel_catalogue_build();
    const int par = patch("LED Par_RGB 5ch")[0];
    const int presets = head_table[par].personality->preset_count;
    // The second round saves under the same name and has to replace the preset, so the file gains
    // only two: this one and the gel.
    for (int green : {10, 20}) {
        record_rgb(C1, par, 255, green, 0, "Ember");
        select({par});
        ASSERT_TRUE(pal_save_to_head_file(C1));
    }
    set(par, ATTRIB_YELLOW, 200);
    ASSERT_TRUE(pal_save_picker_to_head_file(gel_code_parse("L201")));
    Personality *read = pers_open_file_quiet(qPrintable(data.path("show/heads/Generic_LED Par_RGB 5ch.hed")));
    ASSERT_TRUE(read);
    EXPECT_EQ(read->preset_count, presets + 2);
    EXPECT_TRUE(pers_gel_preset_find(read, gel_code_parse("L201")));
    // Read for this test alone, so it has to be freed here.
    pers_free_fresh(read);

    const uint32_t icon = pal_by_id(C1)->icon;
    ASSERT_TRUE(icon);
    // Removes the palette, so that the defaults have to bring it back from the preset, with its
    // icon and the later green of 20. The gel's preset gives no palette.
    pal_remove_attrs(C1, ALL_ATTRIBUTES);
    pal_create_defaults(par, DEFAULT_PALETTES_COLOUR);
    EXPECT_EQ(pal_by_id(named(PALETTE_COLOUR, "Ember"))->icon, icon);
    EXPECT_EQ(held(named(PALETTE_COLOUR, "Ember"), par, ATTRIB_MAGENTA), 20);
    EXPECT_FALSE(named(PALETTE_COLOUR, "L201"));
}

TEST_F(PaletteWork, PalettesWithoutANameAreNotTakenForOneAnother)
{
    const Heads pars = patch("LED Par_RGB 5ch", 2);
    const int presets = head_table[pars[0]].personality->preset_count;
    for (int i = 0; i < 3; ++i)
        record_rgb(C1 + i, pars[0], 10 + i, 0, 0);
    select({pars[0]});
    // Saving the last one twice must not add a third preset, although there is no name to find the
    // first by.
    for (int id : {C1 + 1, C1 + 2, C1 + 2})
        ASSERT_TRUE(pal_save_to_head_file(id));
    EXPECT_EQ(head_table[pars[0]].personality->preset_count, presets + 2);
    pal_create_defaults(pars[1], DEFAULT_PALETTES_COLOUR);
    // Each preset returns to the slot that it was saved from. The first palette was never saved,
    // so it gets nothing for the new head.
    EXPECT_THAT(std::vector({held(C1, pars[1], ATTRIB_CYAN), held(C1 + 1, pars[1], ATTRIB_CYAN),
                             held(C1 + 2, pars[1], ATTRIB_CYAN)}),
                ElementsAre(-1, 11, 12));
}

TEST_F(PaletteWork, AHeadTakesOverALinkOnlyWhereItIsTrue)
{
    const Heads pars = patch("LED Par_RGB 5ch", 3);
    constexpr int same_type_colour_and_beam = 1;
    option_expand_palettes = same_type_colour_and_beam;
    record_rgb(C1, pars[0], 255, 0, 0, "Rainbow");
    record_rgb(C1, pars[1], 0, 255, 0);
    record_rgb(C1, pars[2], 0, 0, 255);
    select({pars[0]});
    apply(C1);
    // Recorded from the first head and expanded to its type. C1 is red only for that head, so the
    // other two must get the value of 255 and no link to C1.
    ASSERT_TRUE(pal_record_entry(C1 + 1, attrib_mask_colour, 0));
    select(pars);
    apply(C1 + 1);
    ASSERT_TRUE(cue_record(1, 1));
    const auto reds = [&] {
        std::vector<int> levels;
        for (int par : pars)
            levels.push_back(played(cue_table[1], head_attribute_channel(par, ATTRIB_CYAN)));
        return levels;
    };
    EXPECT_THAT(reds(), ElementsAre(255, 255, 255));
    record_rgb(C1, patch("LED Bar_8 cells 26ch")[0], 9, 9, 9);
    EXPECT_THAT(reds(), ElementsAre(255, 255, 255)) << "another head is no concern of theirs";
    // Only the first head is truly linked and goes to 200; the others keep their 255.
    record_rgb(C1, pars[0], 200, 0, 0);
    EXPECT_THAT(reds(), ElementsAre(200, 255, 255));
}

TEST_F(PaletteWork, HeadsOutsideTheProgrammerReferToNothing)
{
    const int par = patch("LED Par_RGB 5ch")[0];
    select({par});
    // Records the selected heads with all their channels, even those without a value in the
    // programmer. Such channels must not begin to refer to the palette.
    record_channel_mode = 2;
    ASSERT_TRUE(pal_record_entry(C1, attrib_mask_colour, 0));
    EXPECT_EQ(head_table[head_attribute_channel(par, ATTRIB_CYAN)].prog_palette, 0);
}

TEST_F(PaletteWork, CuesFollowAHeadThatDefaultPalettesPutBack)
{
    const Heads pars = patch("LED Par_RGB 5ch", 2);
    const int red = head_attribute_channel(pars[1], ATTRIB_CYAN);
    for (int par : pars)
        record_rgb(C1, par, 255, 10, 0, "Ember");
    select({pars[1]});
    apply(C1);
    ASSERT_TRUE(cue_record(1, 1));
    // The cue still refers to the palette but finds no entry for this head, so it plays the last
    // level, 255, whatever the other head gets.
    pal_remove_head_all(red);
    record_rgb(C1, pars[0], 77, 10, 0);
    EXPECT_EQ(played(cue_table[1], red), 255);
    select({pars[0]});
    ASSERT_TRUE(pal_save_to_head_file(C1));
    // The preset saved from the first head gives the second one an entry in C1 again, and the cue
    // has to follow it at once.
    pal_create_defaults(pars[1], DEFAULT_PALETTES_COLOUR);
    EXPECT_EQ(held(C1, pars[1], ATTRIB_CYAN), 77);
    EXPECT_EQ(played(cue_table[1], red), 77);
}

TEST_F(PaletteWork, AGroupTurnsThePanOfHeadsThatPanTheOtherWay)
{
    Personality *inverted = make_personality("Acme", "Hanging", {{ATTRIB_PAN}});
    inverted->options2 |= HEAD_OPTIONS2_INV_PAN;
    const int spot = patch("Moving Spot_31ch")[0];
    const int hanging = patch(inverted)[0];
    record_group(1, {spot, hanging});
    option_group_cues = GROUP_CUES_PREFER;
    for (const int automatic : {0, 15}) {
        option_default_palettes = uint16_t(automatic);
        record(P1 + automatic, {spot}, {{ATTRIB_PAN, 10}});
        sel_select_group(1);
        engine_tick += 1000;
        apply(P1 + automatic);
        // The hanging head pans the other way, so 10 becomes 255 - 10 = 245.
        EXPECT_EQ(played(prog_scene, hanging), 245) << automatic;
    }
}

TEST_F(PaletteWork, OnlyWhatChangedIsSentToOtherConsoles)
{
    const Heads pars = patch("LED Par_RGB 5ch", 2);
    sync_end_edit();
    master_active = 1;
    LinkPeer follower(0, "10.77.0.3", COMMS_PEER_FOLLOWS);
    const auto sent_palettes = [&] {
        sync_end_edit();
        std::vector<int> ids;
        // Keeps only palette data of the colour type; other messages, such as those about the
        // patch, don't count.
        for (const CommsMessage &message : follower.take())
            if (message.type() == COMMS_SYNC_DATA && pal_type(message.u16(20)) == PALETTE_COLOUR)
                ids.push_back(message.u16(20) & PALETTE_INDEX_MASK);
        return ids;
    };
    for (int i = 0; i < 3; ++i) {
        record_rgb(C1 + i, pars[0], 1, 2, i);
        EXPECT_THAT(sent_palettes(), ElementsAre(i));
    }
    patch("Dimmer");
    EXPECT_THAT(sent_palettes(), ElementsAre());
}

TEST_F(PaletteWork, TheOutputIsTakenIntoTheProgrammer)
{
    const Heads spots = patch("Moving Spot_31ch", 2);
    // Set directly in the output, so the programmer knows nothing of it until it is told to take
    // it over.
    channel_output[head_attribute_channel(spots[0], ATTRIB_PAN)] = 77 << 8;
    select({spots[0]});
    EXPECT_TRUE(prog_set_from_output(attrib_mask_position, 100));
    EXPECT_THAT(
        std::vector({level(spots[0], ATTRIB_PAN), level(spots[0], ATTRIB_ZOOM), level(spots[1], ATTRIB_PAN)}),
        ElementsAre(77, -1, -1));
    EXPECT_EQ(prog_fade_end, engine_tick + 100);
    EXPECT_FALSE(prog_set_from_output(attrib_mask_position, 0));
}

TEST_F(PaletteWork, IconCodesNameMediaFiles)
{
    data.write("show/movies/movie002-007.zmv", "");
    data.write("show/bitmaps/bitmap001-005.png", "");
    const std::pair<int, const char *> cases[] = {{1287, "movie002-007.zmv"},
                                                  {1288, ""},
                                                  {5, "bitmap001-005.png"},
                                                  {3077, "mediaserverpreview5.msp"},
                                                  {3328, ""}};
    // The code becomes negative and wraps around as an unsigned number; 5 turns into 4294934533.
    // Only the last part of the path is compared, and a code without a file gives an empty one.
    for (const auto &[number, name] : cases)
        EXPECT_EQ(QString(media_image_path(uint32_t(number - 32768))).section('/', -1), name);
    // The code that found bitmap001-005.png above gives nothing once 334 ticks have passed since
    // the stamp.
    engine_tick = media_preview_stamp + 334;
    EXPECT_STREQ(media_image_path(uint32_t(5 - 32768)), "");
}
