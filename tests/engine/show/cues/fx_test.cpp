/*
 * Checks how waves become running instances: laying parts out over a cycle of 1000, finding the
 * channels of selected heads or groups, and packing palette numbers into slots; stored FX records,
 * flag modes and markers follow. The helpers link a wave into wave_list and read channels and
 * offsets back from an instance's parts. The tests with a console select heads, apply a wave and
 * look in prog_scene, where the latest instance stands first. Those tables are global, so such
 * tests set up a Console before they touch them.
 */
#include <gmock/gmock.h>

#include "engine/foundation/vocabulary/product.h"
#include "engine/patch/patching.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/markers.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "tests/support/console.h"

using testing::ElementsAre;

namespace
{

// The wave goes to the front of wave_list and belongs to that list from then on, so callers don't
// free it themselves.
Wave *make_wave(int id, const std::vector<uint32_t> &attributes)
{
    Wave *wave = alloc_wave(id, 1, uint32_t(attributes.size()), 4);
    std::copy(attributes.begin(), attributes.end(), wave->attributes);
    wave->size = 256;
    wave->period = 33;
    wave->next = wave_list;
    wave_list = wave;
    return wave;
}

std::vector<uint32_t> channels_of(const WaveInst &instance)
{
    std::vector<uint32_t> channels;
    for (uint32_t i = 0; i < instance.part_count; ++i)
        channels.push_back(instance.parts[i].channel);
    return channels;
}

std::vector<int> offsets_of(const WaveInst &instance)
{
    std::vector<int> offsets;
    for (uint32_t i = 0; i < instance.part_count; ++i)
        offsets.push_back(instance.parts[i].offset);
    return offsets;
}

} // namespace

TEST(Fx, LaysHeadsOutOverTheCycle)
{
    const EmptyPatch patch;
    struct Case {
        uint16_t spread;
        uint16_t segments;
        uint16_t offset;
        std::vector<int> expected; // two parts a head
    };
    // Four heads share 1000 steps. Without a spread they stand 1000 / 4 = 250 apart; with a spread
    // of 100 they start at the offset and wrap, so 950 is followed by 1050 - 1000 = 50. With three
    // chunks for four heads, the first chunk takes two of them and the steps are 0, 333 and 666.
    const Case cases[] = {
        {0, 0, 0, {0, 0, 250, 250, 500, 500, 750, 750}},
        {100, 0, 950, {950, 950, 50, 50, 150, 150, 250, 250}},
        {0, 1, 0, {0, 0, 0, 0, 500, 500, 500, 500}},      // pairs
        {0, 0x8002, 0, {0, 0, 0, 0, 333, 333, 666, 666}}, // three chunks
        {0, 0x8000, 0, {0, 0, 0, 0, 0, 0, 0, 0}},
    };
    for (const Case &c : cases) {
        WaveInst *instance = alloc_wave_inst(8);
        // Each even part opens a head, which makes four heads of two parts.
        for (uint32_t i = 0; i < 8; i += 2)
            instance->parts[i].flags = WAVE_PART_FIRST;
        instance->size = 128;
        instance->settings = 0x2;
        instance->fx_spread = c.spread;
        instance->segments = c.segments;
        instance->offset = c.offset;
        instance->run_flags = WAVE_RUN_LAY_OUT;
        fxi_prepare_checked(instance, 0xF6FF);
        EXPECT_EQ(offsets_of(*instance), c.expected) << c.segments;
        EXPECT_EQ(instance->parts[1].size, 128);
        EXPECT_EQ(instance->parts[1].flags, WAVE_PART_MARK);
        EXPECT_EQ(instance->run_flags, 0);
        free_wave_inst(instance);
    }
    fxi_prepare_checked(nullptr, 0);
}

TEST(Fx, AWaveRunsOnTheSelectedHeads)
{
    const Console console(2, {{ATTRIB_INTENSITY}, {ATTRIB_PAN}, {ATTRIB_TILT}});
    Wave *circle = make_wave(1, {ATTRIB_TILT, ATTRIB_PAN});
    EXPECT_FALSE(wave_apply_to_selection(circle)); // nothing selected
    sel_add_head(4);
    sel_add_head(1);
    ASSERT_TRUE(wave_apply_to_selection(circle));
    ASSERT_EQ(prog_scene->fx_count, 1);
    // The heads lie on channels 1 to 3 and 4 to 6. Head 4 was selected first, so its tilt (6) and
    // pan (5) lead, in the order of the wave's attributes, and the two heads are half a cycle
    // apart.
    EXPECT_THAT(channels_of(*prog_scene->fx), ElementsAre(6, 5, 3, 2));
    EXPECT_THAT(offsets_of(*prog_scene->fx), ElementsAre(0, 0, 500, 500));
    EXPECT_EQ(prog_scene->fx->period, 991u);

    // The dimmers leave nothing out of the first FX; pans of head 1 do.
    ASSERT_TRUE(wave_apply_to_selection(make_wave(2, {ATTRIB_INTENSITY})));
    EXPECT_THAT(channels_of(*prog_scene->fx), ElementsAre(4, 1));
    // The new instance went in front, so the one that drives the pan on channel 2 is now the
    // second in the list.
    EXPECT_EQ(head_table[2].prog_fx, prog_scene->fx->next);
    EXPECT_FALSE(wave_drop(1)); // it runs
    prog_clear();
    EXPECT_TRUE(wave_drop(1));
    EXPECT_FALSE(wave_drop(1));
}

TEST(Fx, OnGroupsBecomesOneOnTheirHeads)
{
    const Console console(3, {{ATTRIB_INTENSITY}, {ATTRIB_PAN}});
    Group *group = alloc_group(2, 2);
    // Groups hold the start channels of their heads, here 5 and 1, and this order decides which
    // head leads the wave.
    group->heads[0] = uint32_t(console.channel(3));
    group->heads[1] = uint32_t(console.channel(1));
    group_table[2] = group;
    option_group_cues = 1;
    sel_select_group(2);
    ASSERT_TRUE(wave_apply_to_selection(make_wave(1, {ATTRIB_PAN, ATTRIB_ZOOM, ATTRIB_INTENSITY})));
    WaveInst *by_group = prog_scene->fx;
    // While it refers to a group, the instance has one part for each attribute, and the channel
    // field holds the group's number, 2.
    EXPECT_THAT(channels_of(*by_group), ElementsAre(2, 2, 2));
    by_group->parts[0].size = 99;

    WaveInst *built = fxi_build_parts(by_group);
    ASSERT_NE(built, nullptr);
    // Pan and intensity of the head on 5, then of the head on 1. Zoom is left out because these
    // heads have no such channel.
    EXPECT_THAT(channels_of(*built), ElementsAre(6, 5, 2, 1));
    EXPECT_THAT(offsets_of(*built), ElementsAre(0, 0, 500, 500));
    // Part 2 is the pan of the second head; it inherits the 99 set on the group's pan part, so
    // edits made by group reach each head.
    EXPECT_EQ(built->parts[2].size, 99);
    EXPECT_FALSE(built->settings2 & WAVE_INST_SETTINGS2_USE_GROUPS);
    free_wave_inst(built);

    // One that finds no channels stands in front of it now.
    ASSERT_TRUE(wave_apply_to_selection(make_wave(2, {ATTRIB_ZOOM})));
    Scene *expanded = gcue_expand(prog_scene, 1, 0);
    // Two instances went in, but the one without channels is dropped on the way, even though it is
    // the first in the list.
    ASSERT_EQ(expanded->fx_count, 1);
    EXPECT_THAT(channels_of(*expanded->fx), ElementsAre(6, 5, 2, 1));
    free_scene(expanded);
}

TEST(Fx, PaletteNumbersBecomeSlots)
{
    Wave *wave = alloc_wave(1, 1, 1, 14);
    wave->flags = WAVE_PALETTE_FX;
    // Palettes 40 to 53, with 40 used again in cell 3. That cell shares slot 0, so 44 in cell 4
    // gets slot 3. The tenth slot goes to palette 50, and later cells fall back on that last slot,
    // 9.
    for (int i = 0; i < 14; ++i)
        wave->cells[i] = uint16_t(0x300 | (i == 3 ? 40 : 40 + i));
    wave_pack_palette_refs(wave);
    EXPECT_EQ(wave->packed_count, 10);
    EXPECT_THAT(std::vector<int>(wave->cells, wave->cells + 5),
                ElementsAre(0x300, 0x301, 0x302, 0x300, 0x303));
    EXPECT_EQ(wave->cells[13], 0x309); // there are no more
    EXPECT_EQ(wave->packed_palettes[3], 44);
    // Packing again must leave the slots alone, or slot numbers would be taken for palette
    // numbers.
    wave_pack_palette_refs(wave);
    EXPECT_EQ(wave->packed_palettes[3], 44);
    free_wave(wave);
}

TEST(Fx, AStoredOneTakesACopyOfItsCue)
{
    const Console console(2, {{ATTRIB_INTENSITY}});
    cue_table[8] = alloc_scene(8, 2, 0);
    cue_table[8]->channels[0] = {1, 100, 0, 0};
    cue_table[8]->channels[1] = {2, 200, 0, 0};
    fx_table[3] = alloc_fx(3, 0, 0);
    fx_table[3]->cue = 8;
    ASSERT_TRUE(fx_take_cue(3, 0));
    const FxRecord *fx = fx_table[3];
    ASSERT_EQ(fx->head_count, 2u);
    EXPECT_EQ(fx->heads[1].channel, 2u);
    EXPECT_STREQ(fx->types[0].name, "Spot");
    // The record has a scene of its own with the cue's values, while the cue stays in its table.
    EXPECT_EQ(fx->scene->channels[1].value, 200);
    EXPECT_NE(cue_table[8], nullptr);
    EXPECT_TRUE(fx_drop(3));
    EXPECT_EQ(cue_table[8]->owner_fx, 0u);
    // The record is gone, so there is nothing to take the cue into.
    EXPECT_FALSE(fx_take_cue(3, 0));
}

TEST(Fx, DirectionModes)
{
    // Starting from all bits set shows that the old mode is cleared before the new one goes in.
    for (int mode = 1; mode <= 4; ++mode)
        EXPECT_EQ(fx_flag_mode(fx_set_flag_mode(0xFFFF, mode)), mode);
    // Mode 0 clears 0x300 and 0x4 and leaves the other bits, 0xF0, as they were.
    EXPECT_EQ(fx_set_flag_mode(0x3F4, 0), 0xF0);
    WaveInst instance = {};
    instance.type = 0x01040000;
    EXPECT_EQ(fxi_kind_code(&instance), 18);
    EXPECT_EQ(wave_palette_ref_count(&instance), 1);
    instance.palettes[6] = 3;
    // The count reaches up to the last palette in use, index 6 and so 7, with gaps included; it is
    // 1 even when none is set.
    EXPECT_EQ(wave_palette_ref_count(&instance), 7);
}

TEST(Markers, OfType)
{
    MarkerSet set(5);
    for (int type : {0, 1, 2, 2, 4}) {
        Marker marker;
        marker.type = type;
        set.setMarker(uint16_t(set.markerCount()), marker);
    }
    // The list for type 2 also takes in the marker of type 1, while the count below takes only the
    // two of type 2 itself.
    EXPECT_EQ(set.markersOfType(2).keys(), (QList<uint16_t>{1, 2, 3}));
    EXPECT_EQ(set.countMarkersOfType(2), 2);
    EXPECT_EQ(set.markersOfType(1).size(), 1);
}
