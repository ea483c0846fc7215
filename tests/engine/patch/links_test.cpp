/*
 * Checks how the records of a patched head are tied to one another and to their repeats at further
 * addresses. Each test starts from an empty patch, builds a small personality, places it and reads
 * the links from head_table. A source_channel of 0 means that the record follows no other. Flags
 * are set straight in head_table, so they show in the links only after a link function has run.
 */
#include <gmock/gmock.h>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "tests/support/messages.h"
#include "tests/support/patch.h"

using testing::ElementsAre;

namespace
{

// Placed at 11, these become pan 11 and 12, tilt 13 and 14, and zoom 15.
const std::vector<TestChannel> pan_tilt = {
    {ATTRIB_PAN}, {ATTRIB_PAN, 0, CHAN_16LO}, {ATTRIB_TILT}, {ATTRIB_TILT, 0, CHAN_16LO}, {ATTRIB_ZOOM}};

std::vector<uint32_t> sources(int first, int count)
{
    std::vector<uint32_t> sources;
    for (int i = 0; i < count; ++i)
        sources.push_back(head_table[first + i].source_channel);
    return sources;
}

// Elements count from 1 and the attributes run innermost: two cells of cyan and magenta give cyan
// 1, magenta 1, cyan 2, magenta 2.
std::vector<TestChannel> cells(int count, std::initializer_list<uint32_t> attributes)
{
    std::vector<TestChannel> channels;
    for (int element = 1; element <= count; ++element)
        for (uint32_t attribute : attributes)
            channels.push_back({attribute, uint16_t(element)});
    return channels;
}

} // namespace

TEST(ChannelLinks, CoarseFindsFineAndPanSwapsWithTilt)
{
    EmptyPatch patch;
    Personality *spot = make_personality("Acme", "Spot", pan_tilt);
    ASSERT_TRUE(patch_place_head(11, spot, 1));
    EXPECT_EQ(head_table[11].fine_channel, 12u);
    EXPECT_EQ(head_table[13].fine_channel, 14u);
    EXPECT_THAT(sources(11, 5), ElementsAre(0, 12, 0, 14, 0));

    head_table[11].chan_type |= CHAN_FLIP;
    head_table[13].chan_type |= CHAN_FLIP_TILT;
    // Called with the last channel here and the first one below, as either must relink the whole
    // head. Pan then takes from tilt and tilt from pan, coarse from coarse and fine from fine.
    head_link_channels(15);
    EXPECT_THAT(sources(11, 5), ElementsAre(13, 14, 11, 12, 0));

    head_table[11].chan_type &= ~CHAN_FLIP;
    head_table[13].chan_type &= ~CHAN_FLIP_TILT;
    head_link_channels(11);
    EXPECT_THAT(sources(11, 5), ElementsAre(0, 12, 0, 14, 0));
}

TEST(ChannelLinks, CoarseChannelWithoutFineOneIsPlain)
{
    EmptyPatch patch;
    Personality *scanner = make_personality("Acme", "Scanner", {{ATTRIB_PAN}, {ATTRIB_TILT}});
    EXPECT_FALSE(scanner->channels[0].type & CHAN_16BIT);
    ASSERT_TRUE(patch_place_head(1, scanner, 1));
    EXPECT_EQ(head_table[1].fine_channel, 0u);
}

TEST(ChannelLinks, RepeatedElementsFollowTheFirstUnlessIndependent)
{
    EmptyPatch patch;
    Personality *bar =
        make_personality("Acme", "Bar", cells(4, {ATTRIB_CYAN, ATTRIB_MAGENTA}), HEAD_OPTIONS_DUP);
    ASSERT_TRUE(patch_place_head(1, bar, 1));
    // Four cells of two channels fill 1 to 8. The first cell follows nothing, and each later cyan
    // follows 1 and each later magenta 2.
    EXPECT_THAT(sources(1, 8), ElementsAre(0, 0, 1, 2, 1, 2, 1, 2));
    EXPECT_TRUE(head_table[1].chan_type & CHAN_DUP_FIRST);
    EXPECT_TRUE(head_table[7].chan_type & CHAN_DUP_REP);

    head_set_independent(1, 1);
    EXPECT_THAT(sources(1, 8), ElementsAre(0, 0, 0, 0, 0, 0, 0, 0));
    EXPECT_FALSE(head_table[1].chan_type & CHAN_DUP_FIRST);

    // Turned round, the first cell shows what the last one is given.
    head_table[1].chan_type |= CHAN_FLIP;
    head_link_channels(1);
    EXPECT_THAT(sources(1, 8), ElementsAre(7, 8, 5, 6, 3, 4, 1, 2));
    head_table[1].chan_type &= ~CHAN_FLIP;
    // Linking the whole patch must clear the turned links just as linking the one head would.
    patch_link_all();
    EXPECT_THAT(sources(1, 8), ElementsAre(0, 0, 0, 0, 0, 0, 0, 0));

    head_set_independent(1, 0);
    EXPECT_THAT(sources(1, 8), ElementsAre(0, 0, 1, 2, 1, 2, 1, 2));
}

TEST(ChannelLinks, MirrorsHeadsMadeOfElements)
{
    EmptyPatch patch;
    Personality *bar =
        make_personality("Acme", "Bar", {{ATTRIB_CYAN}, {ATTRIB_MAGENTA}}, HEAD_OPTIONS_REPEAT);
    bar->element_count = 3;
    ASSERT_TRUE(patch_place_head(1, bar, 1));
    ASSERT_TRUE(patch_place_head(7, bar, 4));
    head_table[1].chan_type |= CHAN_FLIP;
    // The second pass links the whole patch over links that are already there, so linking twice
    // must not swap them back.
    for (int pass = 0; pass < 2; ++pass) {
        pass ? patch_link_all() : head_link_channels(1);
        // Three elements of two channels fill 1 to 6. The outer two swap, the middle one is its
        // own mirror image and stays at 0, and the second head at 7 to 12 is untouched.
        EXPECT_THAT(sources(1, 12), ElementsAre(5, 6, 0, 0, 1, 2, 0, 0, 0, 0, 0, 0));
    }
    head_table[1].chan_type &= ~CHAN_FLIP;
    head_link_channels(1);
    EXPECT_THAT(sources(1, 12), testing::Each(0u));
}

TEST(ChannelLinks, ElementIntensitiesReplaceTheMaster)
{
    EmptyPatch patch;
    auto channels = cells(2, {ATTRIB_INTENSITY, ATTRIB_CYAN});
    channels.push_back({ATTRIB_INTENSITY, 0, CHAN_16BIT});
    channels.push_back({ATTRIB_INTENSITY, 0, CHAN_16LO});
    channels.push_back({ATTRIB_INTENSITY, 0, 0, 1}); // of another part, which has no elements
    Personality *bar = make_personality("Acme", "Bar", channels, HEAD_OPTIONS_DUP);
    ASSERT_TRUE(patch_place_head(1, bar, 1));
    std::vector<int> ignored;
    // Channels 1 to 4 are the two cells, 5 and 6 the master's coarse and fine channels, and 7 the
    // intensity of the other part, which must stay in use.
    for (int i = 1; i <= 7; ++i)
        if (head_table[i].chan_type & CHAN_IGNORE)
            ignored.push_back(i);
    EXPECT_THAT(ignored, ElementsAre(5, 6));
    EXPECT_FALSE(patch_mark_ignored(1)) << "nothing new";
}

TEST(ExtraAddresses, RepeatTheHead)
{
    EmptyPatch patch(3);
    Personality *spot = make_personality("Acme", "Spot", pan_tilt);
    ASSERT_TRUE(patch_place_head(1, spot, 1));
    // The five channels are repeated at 1025 to 1029. The second address leaves room for channels
    // 1 and 2 only, and the third lies beyond the table and must do no harm.
    head_table[1].extra_address[0] = 1025;
    head_table[1].extra_address[1] = uint32_t(channel_count - 2); // room for two of its channels
    head_table[1].extra_address[2] = 5000000;
    patch_refresh_links();

    const auto copied = [](int index) {
        return head_table[index].chan_type & CHAN_EXTRA_CHAN ? head_table[index].mirror_of : -1;
    };
    EXPECT_EQ(copied(1025), 1);
    EXPECT_EQ(copied(1029), 5);
    EXPECT_EQ(copied(1030), -1);
    EXPECT_EQ(copied(channel_count - 1), 2);

    EXPECT_TRUE(patch_unpatch_head(1, 1));
    EXPECT_EQ(copied(1025), -1);
    EXPECT_EQ(copied(channel_count - 1), -1);

    // Empties the list first, so that only the message of the refused call is compared.
    take_messages();
    EXPECT_FALSE(patch_extra_mark(&head_table[1], 100, 0));
    EXPECT_THAT(take_messages(), ElementsAre("Invalid chan"));
}

TEST(ExtraAddresses, SomeFixturesRepeatOneChannel)
{
    EmptyPatch patch;
    // Has the same channels as the spot above and differs only in name, yet just its first channel
    // is repeated: 100 mirrors 1 and 101 mirrors nothing.
    Personality *vl5 = make_personality("Acme", "Vl5", pan_tilt);
    ASSERT_TRUE(patch_place_head(1, vl5, 1));
    ASSERT_TRUE(patch_extra_mark(&head_table[1], 100, 2));
    EXPECT_EQ(head_table[100].mirror_of, 1);
    EXPECT_EQ(head_table[101].mirror_of, 0);
}
