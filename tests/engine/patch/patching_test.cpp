/*
 * Places heads in the patch, finds room for them, moves them and takes them out, and compares the
 * global tables afterwards. A test starts from an EmptyPatch and makes its types with
 * make_personality; patch_place_head then links one record for each channel into patched_channels
 * and raises the use count of the type. A refusal returns false and leaves its reason in a list
 * that take_messages returns and empties, so it is emptied before the calls under test.
 */
#include <gmock/gmock.h>

#include "engine/show/edits/sync.h"
#include "engine/show/cues/cues.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/palettes/groups.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/patch/special_heads.h"
#include "engine/show/programmer/programmer.h"
#include "tests/support/messages.h"
#include "tests/support/patch.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

std::vector<TestChannel> beams(int count)
{
    return std::vector<TestChannel>(size_t(count), {ATTRIB_FOCUS});
}

std::vector<uint32_t> patched_indices()
{
    std::vector<uint32_t> indices;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        indices.push_back(record->index);
    return indices;
}

} // namespace

TEST(Patching, FillsOneRecordForEachChannel)
{
    EmptyPatch patch;
    Personality *spot = make_personality("Acme", "Long name spot",
                                         {{ATTRIB_INTENSITY, 0, CHAN_HTP}, {ATTRIB_PAN}, {ATTRIB_COL1}});
    ASSERT_TRUE(patch_place_head(511, spot, 7));
    rebuildDmxMap();

    EXPECT_THAT(patched_indices(), ElementsAre(511, 512, 513));
    for (int i = 0; i < 3; ++i) {
        const HeadRecord &record = head_table[511 + i];
        EXPECT_EQ(record.head_offset, i);
        EXPECT_EQ(record.head_start, 511u);
        EXPECT_EQ(record.head_number, 7u);
        EXPECT_STREQ(record.name, "Long name spot");
    }
    // The intensity channel asks for CHAN_HTP and keeps it. The other two ask for nothing, so they
    // become LTP with the flag for position or colour.
    EXPECT_EQ(head_table[511].chan_type, CHAN_HTP);
    EXPECT_EQ(head_table[512].chan_type, CHAN_LTP | CHAN_POS);
    EXPECT_EQ(head_table[513].chan_type, CHAN_LTP | CHAN_COL);
    EXPECT_EQ(spot->use_count, 1);
    EXPECT_EQ(head_index_of(7), 511);
    EXPECT_EQ(head_number_index[7], 511u);
    // Channels 511 and 512 end the first universe and 513 begins the second, but the head counts
    // just for the universe in which it starts.
    EXPECT_EQ(universe_in_use[0], 1);
    EXPECT_EQ(universe_in_use[1], 0);
}

TEST(Patching, RefusesWhatDoesNotFit)
{
    EmptyPatch patch;
    Personality *wash = make_personality("Acme", "Wash", beams(16));
    ASSERT_TRUE(patch_place_head(505, wash, 1));
    // Sixteen channels from here end at channel_count - 1. Starting one later would need index
    // channel_count, which the cases below expect to be refused.
    ASSERT_TRUE(patch_place_head(channel_count - 16, wash, 2)) << "the last place of the table";
    take_messages();
    const auto before = patched_indices();

    // A start at 490 takes 490 to 505 and meets the first head with its last channel alone.
    // INT32_MAX plus sixteen does not fit in an int, so a bound found by adding to the start would
    // overflow.
    const struct {
        int start;
        const char *message;
    } cases[] = {
        {0, "Can not fit head here"},
        {-5, "Can not fit head here"},
        {channel_count - 15, "Can not fit head here"},
        {channel_count, "Can not fit head here"},
        {INT32_MAX, "Can not fit head here"},
        {490, "Channel 505 already in use by Wash"},
    };
    for (const auto &refused : cases) {
        EXPECT_FALSE(patch_place_head(refused.start, wash, 3)) << refused.start;
        EXPECT_THAT(take_messages(), ElementsAre(refused.message)) << refused.start;
    }
    EXPECT_EQ(patched_indices(), before);
    EXPECT_EQ(wash->use_count, 2);
}

TEST(Patching, FindsSpaceWhereTheTypeMayStart)
{
    EmptyPatch patch;
    Personality *wash = make_personality("Acme", "Wash", beams(20));
    EXPECT_EQ(patch_find_space(0, wash), 1);
    wash->start_min = 10;
    EXPECT_EQ(patch_find_space(1, wash), 10);
    wash->start_step = 16;
    ASSERT_TRUE(patch_place_head(20, wash, 1));
    // Starts are multiples of 16 within the universe, not steps from start_min. The head covers 20
    // to 39, so 16 and 32 collide and 48 is the first free one.
    EXPECT_EQ(patch_find_space(1, wash), 48);
    wash->start_max = 40;
    EXPECT_EQ(patch_find_space(1, wash), 512 + 16) << "the next universe";
    EXPECT_EQ(patch_find_free_channels(500, 20), 513) << "not across two universes";

    Personality *blocker = make_personality("Acme", "Blocker", beams(512));
    ASSERT_TRUE(patch_place_head(513, blocker, 2));
    EXPECT_EQ(patch_find_space(1, wash), 0);
    EXPECT_EQ(patch_find_free_channels(500, 10), 500);
    // From 500 the twenty channels would cross into the second universe, which is full. From the
    // beginning, 1 to 19 is one too short, so 40 follows.
    EXPECT_EQ(patch_find_free_channels(500, 20), 40) << "from the beginning again";
    // The longest free run is 40 to 512, which is 473 channels.
    EXPECT_EQ(patch_find_free_channels(1, 474), 0);
    EXPECT_EQ(patch_check_range(wash, 41, 2), PATCH_RANGE_FREE);
    EXPECT_EQ(patch_check_range(wash, 21, 2), PATCH_RANGE_TAKEN);
    EXPECT_EQ(patch_check_range(wash, 41, 1 << 30), PATCH_RANGE_PAST_END);
}

TEST(Patching, UnpatchingTakesTheHeadOutOfTheShow)
{
    EmptyPatch patch;
    Personality *wash = make_personality("Acme", "Wash", beams(2));
    for (int i = 0; i < 3; ++i)
        ASSERT_TRUE(patch_place_head(1 + 2 * i, wash, 1 + i));
    cue_table[5] = alloc_scene(5, 3, 3);
    for (uint32_t i = 0; i < 3; ++i) {
        // The fade repeats the channel number, so it shows whether a time stays with its channel
        // when entries are removed.
        cue_table[5]->channels[i].channel = i + 2;
        cue_table[5]->times[i].fade = uint16_t(i + 2);
    }
    group_table[9] = alloc_group(9, 2);
    group_table[9]->heads[0] = 3;
    group_table[9]->heads[1] = 1;
    group_table[9]->elements = alloc_head_elements(2); // single channels
    group_table[9]->element_count = 2;
    group_table[9]->elements[0] = 4;
    group_table[9]->elements[1] = 1;

    // Channel 4 is the second one of the head at 3; a channel inside the head is enough to name
    // it. With 0 the scene's entries block the call, with 1 they are removed along with the head.
    EXPECT_FALSE(patch_unpatch_head(4, 0));
    EXPECT_THAT(take_messages(), ElementsAre("Head used in programming"));
    EXPECT_EQ(head_index_of(2), 3);

    ASSERT_TRUE(patch_unpatch_head(4, 1));
    EXPECT_EQ(head_index_of(2), 0);
    EXPECT_THAT(patched_indices(), ElementsAre(1, 2, 5, 6));
    EXPECT_EQ(wash->use_count, 2);
    ASSERT_EQ(cue_table[5]->channel_count, 1u);
    EXPECT_EQ(cue_table[5]->channels[0].channel, 2u);
    EXPECT_EQ(cue_table[5]->times[0].fade, 2);
    ASSERT_EQ(group_table[9]->head_count, 1u);
    EXPECT_EQ(group_table[9]->heads[0], 1u);
    ASSERT_EQ(group_table[9]->element_count, 1u);
    EXPECT_EQ(group_table[9]->elements[0], 1u);
    EXPECT_TRUE(patch_changed);
    EXPECT_FALSE(patch_unpatch_head(4, 1)) << "nothing there any more";

    // A group alone does not count as programming: the head at 5 goes even with 0, and the group
    // keeps its entry.
    group_table[10] = alloc_group(10, 1);
    group_table[10]->heads[0] = 5;
    ASSERT_TRUE(patch_unpatch_head(5, 0));
    EXPECT_EQ(group_table[10]->head_count, 1u) << "it may be patched there again";
}

TEST(Patching, BelongsToTheConsoleThatIsFollowed)
{
    EmptyPatch patch;
    Personality *wash = make_personality("Acme", "Wash", beams(2));
    ASSERT_TRUE(patch_place_head(1, wash, 1));
    is_slave = 1;
    show_data_sync_ip = 0x0200007f;
    EXPECT_FALSE(patch_unpatch_head(1, 1)) << "nobody is there to do it";
    EXPECT_FALSE(patch_move_head(1, 10, MOVE_REFUSE));
    EXPECT_EQ(head_index_of(1), 1);
}

TEST(Patching, NextNumberLeavesBitmapHeadsOut)
{
    EmptyPatch patch;
    Personality *wash = make_personality("Acme", "Wash", beams(2));
    Personality *bitmap = make_personality("Generic", "Bitmap", beams(2));
    snprintf(bitmap->mode, sizeof bitmap->mode, "Std");
    EXPECT_EQ(patch_next_head_number(1), 1);
    patch_place_head(1, wash, 12);
    patch_place_head(3, bitmap, 900);
    // With 1 the bitmap head is passed over and 12 leads to 13; with 2 it counts and 900 leads to
    // 901.
    EXPECT_EQ(patch_next_head_number(1), 13);
    EXPECT_EQ(patch_next_head_number(2), 901);
    patch_place_head(5, wash, 5000);
    EXPECT_EQ(patch_next_head_number(2), channel_count);
    EXPECT_EQ(patch_count_bitmap_heads(), 1);
}

TEST(Patching, ChecksForDamagedHeads)
{
    EmptyPatch patch;
    Personality *wash = make_personality("Acme", "Wash", beams(3));
    ASSERT_TRUE(patch_place_head(600, wash, 1));
    ASSERT_TRUE(patch_place_head(700, wash, 2));
    EXPECT_TRUE(checkPatch());

    // The first head loses its middle record. The second keeps three, but its last claims offset 1
    // instead of 2.
    patch_remove_record(601);
    head_table[702].head_offset = 1;
    take_messages();
    EXPECT_FALSE(checkPatch());
    EXPECT_THAT(take_messages(), ElementsAre("Incomplete Head No 1 DMX 2-88", "Corrupt Head No 2 DMX 2-188"));

    rebuildDmxMap();
    EXPECT_TRUE(head_table[600].state & STATE_BAD_HEAD);
    EXPECT_TRUE(head_table[702].state & STATE_BAD_HEAD);
}

TEST(Moving, TakesTheProgrammingAlong)
{
    EmptyPatch patch;
    Personality *wash = make_personality("Acme", "Wash", beams(4));
    ASSERT_TRUE(patch_place_head(1, wash, 7));
    ASSERT_TRUE(patch_place_head(10, wash, 8));
    cue_table[5] = alloc_scene(5, 3, 3);
    for (uint32_t i = 0; i < 3; ++i) {
        cue_table[5]->channels[i] = {uint32_t(i < 2 ? 1 + i : 10), uint8_t(i), 0, 0};
        cue_table[5]->times[i].fade = uint16_t(i);
    }
    const auto cue = [] {
        std::vector<std::pair<int, int>> entries;
        for (uint32_t i = 0; i < 3; ++i)
            entries.emplace_back(cue_table[5]->channels[i].channel, cue_table[5]->times[i].fade);
        return entries;
    };
    using Entry = std::pair<int, int>;

    // The head leaves 1 to 4 for 3 to 6, so 3 and 4 are both source and target. Its own channels
    // must not count as taken, nor may entries be moved twice.
    ASSERT_TRUE(patch_move_head(3, 3, MOVE_REFUSE)) << "up by two, over its own channels";
    EXPECT_THAT(patched_indices(), ElementsAre(3, 4, 5, 6, 10, 11, 12, 13));
    EXPECT_THAT(cue(), ElementsAre(Entry(3, 0), Entry(4, 1), Entry(10, 2)));
    ASSERT_TRUE(patch_move_head(3, 600, MOVE_REFUSE));
    // Entries are kept sorted by channel, so those of the moved head now follow channel 10, each
    // with its own fade.
    EXPECT_THAT(cue(), ElementsAre(Entry(10, 2), Entry(600, 0), Entry(601, 1)));
    EXPECT_EQ(head_index_of(7), 600);
    EXPECT_EQ(wash->use_count, 2);

    take_messages();
    EXPECT_FALSE(patch_move_head(600, 11, MOVE_REFUSE));
    EXPECT_FALSE(patch_move_head(600, channel_count - 3, MOVE_REFUSE));
    EXPECT_FALSE(patch_move_head(600, 0, MOVE_REFUSE));
    EXPECT_THAT(take_messages(),
                ElementsAre("Destination channels in use", "DMX chan out of range", "DMX chan out of range"));
    EXPECT_EQ(head_index_of(7), 600);
}

TEST(Moving, HeadsWithoutOutputMakeRoom)
{
    EmptyPatch patch;
    Personality *wash = make_personality("Acme", "Wash", beams(4));
    ASSERT_TRUE(patch_place_head(1, wash, 7));
    // It still holds 1 to 4 but gives way: the new head takes 3 to 6 and the old one goes to 7.
    head_mark_unpatched(1);
    ASSERT_TRUE(patch_place_head(3, wash, 8));
    EXPECT_EQ(head_index_of(8), 3);
    EXPECT_EQ(head_index_of(7), 7) << "behind the new head";
    EXPECT_TRUE(head_table[7].chan_type & CHAN_UNPATCHED);
}

TEST(Patching, ATypeWithMoreHeadsThanItsCountHoldsStaysLoaded)
{
    EmptyPatch patch(129);
    Personality *dimmer = make_personality("Acme", "Dimmer", {{ATTRIB_INTENSITY}});
    for (int start = 1; start <= 65536; ++start)
        ASSERT_TRUE(patch_place_records(start, 1, dimmer, "Dimmer"));
    // A 16-bit count is back at 0 after 65536 heads, and the type would look unused. The placed
    // heads must keep it loaded all the same.
    EXPECT_FALSE(pers_unload(dimmer, false));
    EXPECT_TRUE(patch_unpatch_head(1, 0));
    EXPECT_TRUE(dimmer->use_count);
}
