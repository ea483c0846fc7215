/*
 * Checks values that are given to whole groups and stored with a scene: gcue_set() writes an entry
 * for a group and an attribute, and gcue_expand() turns such entries into channel values, times
 * and palettes of the heads. The fixture's heads take four channels, so head n starts at 4n - 3,
 * with pan at offset 1 and cyan at offset 3. Most tests set cue 1, expand it and look at the
 * result head by head.
 */
#include "engine/palettes/groups/group_programmer.h"
#include "engine/show/palettes/group_programming.h"

#include <gmock/gmock.h>

#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/programmer.h"
#include "tests/support/patch.h"

using testing::ElementsAre;

namespace
{

// Six heads: intensity, pan in 16 bits, cyan. The fourth has its pan inverted, the sixth mixes emitters.
class GroupProgramming : public testing::Test
{
protected:
    static constexpr int size = 4;

    GroupProgramming()
    {
        const std::vector<TestChannel> channels = {
            {ATTRIB_INTENSITY}, {ATTRIB_PAN, 0, CHAN_16BIT}, {ATTRIB_PAN, 0, CHAN_16LO}, {ATTRIB_CYAN}};
        Personality *spot = make_personality("Acme", "Spot", channels);
        Personality *inverted = make_personality("Acme", "Upside", channels);
        inverted->options2 |= HEAD_OPTIONS2_INV_PAN;
        Personality *rgb = make_personality("Acme", "Rgb", channels, HEAD_OPTIONS_RGB);
        for (int i = 0; i < 6; ++i)
            patch_place_head(1 + i * size, i == 3 ? inverted : i == 5 ? rgb : spot, 1 + i);
        rebuildDmxMap();
        cue = cue_table[1] = alloc_scene(1, 0, 0);
    }

    static void add_group(int id, int heads)
    {
        Group *group = group_table[id] = alloc_group(id, uint32_t(heads));
        for (int i = 0; i < heads; ++i)
            group->heads[i] = uint32_t(1 + i * size);
    }

    // The values of one channel of each head, from coarse and fine where there is both. -1: not in the scene.
    static std::vector<int> values(const Scene *scene, int offset, bool wide = false)
    {
        std::vector<int> values(6, -1);
        // A null scene leaves the whole list at -1. For channel 14 the head index is 13 / 4 = 3
        // and the offset 1, the pan of head 4.
        for (uint32_t i = 0; scene && i < scene->channel_count; ++i) {
            const ChannelEntry &entry = scene->channels[i];
            const int head = int(entry.channel - 1) / size;
            // For wide values the fine channel has to be the very next entry of the scene.
            if (int(entry.channel - 1) % size == offset)
                values[size_t(head)] = wide ? entry.value << 8 | scene->channels[i + 1].value : entry.value;
        }
        return values;
    }

    std::vector<int> expanded(int offset, bool wide = false) const
    {
        // Expanding makes a new scene, so it is freed here once the numbers are copied out.
        Scene *scene = gcue_expand(cue, 1, 1);
        const std::vector<int> result = values(scene, offset, wide);
        free_scene(scene);
        return result;
    }

    EmptyPatch patch;
    Scene *cue;
};

} // namespace

TEST_F(GroupProgramming, FansOverTheHeads)
{
    // The first fan number is the spread and the third its shape: 0 centres it on the value, so
    // 0x4000 with 0x8000 runs from 0 to 0x8000; 2 starts at the value; 1 rises from the middle to
    // both ends. A 1 in the fourth place starts the fan again after two heads, and in the fifth it
    // joins two heads into one step. In the last row head 4 would get 0x4000, which its inverted
    // pan turns into 0xFFFF - 0x4000.
    const struct {
        int heads;
        int value;
        GroupFan fan;
        std::vector<int> expected;
    } cases[] = {
        {3, 0x4000, {0x8000, 0, 0, 0, 0, 0}, {0, 0x4000, 0x8000, -1, -1, -1}},
        {3, 0x1000, {0x2000, 0, 2, 0, 0, 0}, {0x1000, 0x2000, 0x3000, -1, -1, -1}},
        {3, 0x1000, {0x2000, 0, 1, 0, 0, 0}, {0x3000, 0x1000, 0x3000, -1, -1, -1}},
        {2, 0x1000, {0x2000, 0, 1, 0, 0, 0}, {0x1000, 0x1000, -1, -1, -1, -1}},
        {3, 0x1000, {0x2000, 0, 2, 1, 0, 0}, {0x1000, 0x3000, 0x1000, -1, -1, -1}},
        {3, 0x1000, {0x2000, 0, 2, 0, 1, 0}, {0x1000, 0x1000, 0x3000, -1, -1, -1}}, // the last pair is one
        {3, 0x1000, {-0x2000, 0, 2, 0, 0, 0}, {0x1000, 0, 0, -1, -1, -1}},          // no lower than 0
        {4, 0x1000, {0x3000, 0, 2, 0, 0, 0}, {0x1000, 0x2000, 0x3000, 0xFFFF - 0x4000, -1, -1}},
    };
    for (const auto &row : cases) {
        add_group(1, row.heads);
        ASSERT_TRUE(gcue_set(cue, 1, ATTRIB_PAN, row.value, 0, nullptr, &row.fan));
        EXPECT_EQ(expanded(1, true), row.expected);
    }
}

TEST_F(GroupProgramming, WhoWins)
{
    add_group(1, 6);
    add_group(2, 2);
    gcue_set(cue, 1, ATTRIB_CYAN, 0x4000, 0, nullptr, nullptr);
    gcue_set(cue, 2, ATTRIB_CYAN, 0x8000, 0, nullptr, nullptr);
    // Heads 1 and 2 are in both groups. Head 6 mixes red, green and blue, so cyan 0x40 is stored
    // as 0xFF - 0x40 = 0xBF.
    EXPECT_THAT(expanded(3), ElementsAre(0x80, 0x80, 0x40, 0x40, 0x40, 0xBF))
        << "the later group; red is no cyan";

    // A new value of the first group ends the other's, unless that is selected, too.
    group_select_subgroups(2, 1);
    gcue_set(cue, 1, ATTRIB_CYAN, 0x1000, 0, nullptr, nullptr);
    EXPECT_EQ(expanded(3)[0], 0x80);
    group_clear_selection();
    gcue_set(cue, 1, ATTRIB_CYAN, 0x1000, 0, nullptr, nullptr);
    EXPECT_EQ(expanded(3)[0], 0x10);

    // Channel 4 is the cyan of head 1. A channel of the scene's own beats the value from group 1
    // and keeps its time, fade 6. The expanded scene has no group entries, as they have become
    // channels.
    Scene *direct = alloc_scene(1, 1, 1);
    direct->channels[0] = {4, 99, 0, 0};
    direct->times[0] = {5, 6, CHANNEL_TIME_OWN};
    direct->groups = cue->groups;
    direct->group_count = cue->group_count;
    Scene *both = gcue_expand(direct, 1, 1);
    EXPECT_THAT(values(both, 3), ElementsAre(99, 0x10, 0x10, 0x10, 0x10, 0xEF)) << "the cue's own channel";
    EXPECT_EQ(both->times[0].fade, 6);
    EXPECT_EQ(both->times[1].flags, 0u);
    EXPECT_FALSE(both->groups);
}

TEST_F(GroupProgramming, PalettesGiveEachHeadItsOwn)
{
    constexpr int position = PALETTE_REF | PALETTE_POSITION | 3;
    Palette *palette = *pal_slot_by_id(position) = alloc_palette(2);
    palette->id = uint16_t(position);
    // Channels 2 and 6 are the coarse pan of heads 1 and 2.
    palette->entries[0] = {2, 0x20, 0, 0};
    palette->entries[1] = {6, 0x60, 0, 0};
    add_group(1, 2);
    gcue_set(cue, 1, ATTRIB_PAN, 0, position, nullptr, nullptr);
    Scene *scene = gcue_expand(cue, 1, 1);
    EXPECT_THAT(values(scene, 1), ElementsAre(0x20, 0x60, -1, -1, -1, -1));
    EXPECT_EQ(scene->channels[0].palette, position);

    // With a palette the entry's value is an offset to it: 0x2000 - 0x3000 stops at 0, and 0x6000
    // - 0x3000 leaves 0x30 in the coarse byte.
    cue->groups->entries[ATTRIB_PAN].value = -0x3000;
    EXPECT_THAT(expanded(1), ElementsAre(0, 0x30, -1, -1, -1, -1));
}

TEST_F(GroupProgramming, TimesSpread)
{
    add_group(1, 5);
    // A spread divides the fade over five heads in steps of a quarter, from 0 to 100. The bits
    // from 6 up choose the order: 1 runs backwards, and 2 works from both ends to the middle, so
    // heads 1, 5, 2, 4, 3 get 0, 25, 50, 75, 100. The flag for backward delays leaves fades as
    // they are.
    const struct {
        uint32_t flags;
        std::vector<int> fades; // in units of 30 ms
    } cases[] = {
        {CTF_FADE, {100, 100, 100, 100, 100}},
        {CTF_FADE | CTF_SPREAD, {0, 25, 50, 75, 100}},
        {CTF_FADE | CTF_SPREAD | 1 << 6, {100, 75, 50, 25, 0}},
        {CTF_FADE | CTF_SPREAD | CTF_FADE_BACKWARDS, {100, 75, 50, 25, 0}},
        {CTF_FADE | CTF_SPREAD | CTF_DELAY_BACKWARDS, {0, 25, 50, 75, 100}},
        {CTF_FADE | CTF_SPREAD | 2 << 6, {0, 50, 100, 75, 25}},
    };
    for (const auto &row : cases) {
        const CueTimes times = {3030, 0, 0, 0, 0, 0, row.flags};
        gcue_set(cue, 1, ATTRIB_INTENSITY, 0xFFFF, 0, &times, nullptr);
        const Scene *scene = gcue_expand(cue, 1, 1);
        ASSERT_EQ(scene->time_count, 5u);
        for (size_t i = 0; i < 5; ++i)
            EXPECT_EQ(scene->times[i].fade, row.fades[i]) << row.flags << " " << i;
    }
    // At random each place is drawn once.
    const CueTimes times = {3030, 0, 0, 0, 0, 0, CTF_FADE | CTF_SPREAD | 4 << 6};
    gcue_set(cue, 1, ATTRIB_INTENSITY, 0xFFFF, 0, &times, nullptr);
    const Scene *scene = gcue_expand(cue, 1, 1);
    std::vector<int> fades;
    for (size_t i = 0; i < 5; ++i)
        fades.push_back(scene->times[i].fade);
    // The order of the draw isn't fixed, so just the set of places is compared.
    EXPECT_THAT(fades, testing::UnorderedElementsAre(0, 25, 50, 75, 100));
}

TEST_F(GroupProgramming, TheProgrammersTimesRunOn)
{
    add_group(1, 1);
    const CueTimes times = {10000, 1000, 0, 0, 0, 0, CTF_FADE | CTF_DELAY};
    // Times in the programmer count from the tick at which the value was set. 167 ticks of 30 ms
    // are 5.01 s: the delay of 1 s is over and 4.01 s of the 10 s fade have run, so 5.99 s remain,
    // about 200 ticks.
    engine_tick = 1000;
    gcue_set(prog_scene, 1, ATTRIB_INTENSITY, 0xFFFF, 0, &times, nullptr);
    engine_tick += 167; // 5 s
    const Scene *scene = gcue_expand(prog_scene, 1, 1);
    ASSERT_EQ(scene->time_count, 1u);
    EXPECT_EQ(scene->times[0].delay, 0);
    EXPECT_NEAR(scene->times[0].fade, 200, 1);
    gcue_clear_programmer();
    EXPECT_FALSE(prog_scene->groups);
}

TEST_F(GroupProgramming, MergingIntoACue)
{
    add_group(1, 1);
    add_group(2, 1);
    gcue_set(cue, 1, ATTRIB_CYAN, 1, 0, nullptr, nullptr);
    gcue_set(cue, 2, ATTRIB_PAN, 2, 0, nullptr, nullptr);
    Scene *target = alloc_scene(2, 0, 0);
    EXPECT_EQ(gcue_merge(cue, target, 1, 0, 1), 1);
    EXPECT_EQ(target->group_count, 2);
    EXPECT_EQ(gcue_merge(cue, target, 0, 0, 0), 0) << "it has some";

    // The first merge left both entries marked as recorded. Setting pan again makes it new, so the
    // next merge into the emptied target takes group 2 and passes over group 1.
    gcue_set(cue, 2, ATTRIB_PAN, 3, 0, nullptr, nullptr);
    gcue_clear(target);
    EXPECT_EQ(gcue_merge(cue, target, 1, 0, 1), 1);
    ASSERT_EQ(target->group_count, 1) << "the other was recorded";
    EXPECT_EQ(target->groups->entries[ATTRIB_PAN].value, 3);
    gcue_clear(target);
    // With zeroes, entries that were recorded before are merged, too, so the filter decides: cyan
    // lets group 1 through and keeps the pan of group 2 out.
    record_filter.active = 1;
    mask64_set_single(ATTRIB_CYAN, record_filter.mask);
    gcue_merge(cue, target, 0, 0, 0);
    ASSERT_EQ(target->group_count, 1);
    EXPECT_EQ(target->groups->group, 1u);
}

TEST_F(GroupProgramming, TypedValues)
{
    add_group(1, 3);
    ASSERT_TRUE(gcue_set_text(cue, 1, ATTRIB_INTENSITY, "50"));
    // The reference is read again after the next call, which has to change the same entry in
    // place.
    const GroupEntry &entry = cue->groups->entries[ATTRIB_INTENSITY];
    EXPECT_EQ(entry.value, 127 * 256);
    EXPECT_FALSE(entry.flags & GENTRY_FAN);
    // The text gives the first value, the second, the repeat and the grouping. 100 percent is 255
    // in the coarse byte, as 50 percent is 127.
    ASSERT_TRUE(gcue_set_text(cue, 1, ATTRIB_INTENSITY, "0>>100/1/2"));
    EXPECT_TRUE(entry.flags & GENTRY_FAN);
    EXPECT_EQ(entry.value2, 255 * 256);
    EXPECT_EQ(entry.fan_repeat, 1);
    EXPECT_EQ(entry.fan_grouping, 2);
    EXPECT_FALSE(gcue_set_text(cue, 9, ATTRIB_INTENSITY, "50"));
    EXPECT_FALSE(gcue_set_text(cue, 1, 64, "50"));
}
