/*
 * Checks heads that bring other heads along: virtual dimmers added to colour fixtures, and
 * composite types whose parts are placed as separate heads. The fixture class copies the shipped
 * heads into the data directory of an empty patch and indexes them, so load can find them by file
 * stem. Placing goes through patch_place_head or patch_add_vdim, and the outcome is read as a list
 * of heads, as dimmer links or as messages. A composite head has to be placed with all its parts
 * or leave the patch as it was.
 */
#include <gmock/gmock.h>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/items/items.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "tests/support/messages.h"
#include "tests/support/patch.h"
#include "tests/support/source_tree.h"

using testing::Each;
using testing::ElementsAre;

namespace
{

// The dimmers and composite fixtures come from the fixtures that are shipped.
class SpecialHeads : public testing::Test
{
protected:
    // The member patch exists before this body runs, so its data directory is there to copy into.
    // The index must come after the copy, or it would not hold the new files.
    SpecialHeads()
    {
        datadir_copy_tree(patch.data.path("show/heads"), source_path("data/user/show/heads"), false, false);
        headidx_generate(0);
    }

    static Personality *load(const char *stem)
    {
        char path[160];
        return pers_locate_hed_file(stem, path, sizeof path) ? pers_load_file(path) : nullptr;
    }

    // Gives one entry for each head, as number, name and first channel; records with another
    // offset than 0 are the rest of a head. The order is that of the patch list.
    static std::vector<std::string> heads()
    {
        std::vector<std::string> heads;
        for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
            if (record->head_offset == 0)
                heads.push_back(std::to_string(record->head_number) + ' ' + record->name + " @" +
                                std::to_string(record->index));
        return heads;
    }

    EmptyPatch patch;
};

std::vector<TestChannel> rgb_cells(int count)
{
    std::vector<TestChannel> channels;
    for (int element = 1; element <= count; ++element)
        for (uint32_t attribute : {ATTRIB_CYAN, ATTRIB_MAGENTA, ATTRIB_YELLOW})
            channels.push_back({attribute, uint16_t(element)});
    return channels;
}

std::vector<TestChannel> plain_rgb()
{
    return {{ATTRIB_CYAN}, {ATTRIB_MAGENTA}, {ATTRIB_YELLOW}};
}

} // namespace

TEST_F(SpecialHeads, ColourFixtureGetsADimmerOfItsOwn)
{
    Personality *led = make_personality("Acme", "Led", plain_rgb(), HEAD_OPTIONS_RGB);
    auto_vdim = true;
    ASSERT_TRUE(patch_place_head(1, led, 7));
    EXPECT_THAT(heads(), ElementsAre("7 Led @1", "7 VDIM @4"));
    // The dimmer follows the three colour channels at 4. It has the number of the fixture but no
    // output, and number 7 must still lead to the fixture.
    EXPECT_EQ(head_table[1].vdim_channel, 4u);
    EXPECT_TRUE(head_table[4].chan_type & CHAN_UNPATCHED);
    rebuildDmxMap();
    EXPECT_EQ(head_index_of(7), 1);
    EXPECT_EQ(head_vdim_channel(2), 4);

    EXPECT_FALSE(patch_add_vdim(1, 1));
    EXPECT_THAT(take_messages(), ElementsAre("Head already has a virtual dimmer!"));
    EXPECT_TRUE(patch_remove_vdims(1));
    EXPECT_THAT(heads(), ElementsAre("7 Led @1"));
    EXPECT_TRUE(patch_add_vdim(1, 1));
    EXPECT_EQ(head_vdim_channel(2), 4);
}

TEST_F(SpecialHeads, ADimmerOfTheUsersOwnReplacesTheAutomaticOne)
{
    Personality *par = load("Generic_LED Par_RGB 3ch");
    Personality *dimmer = load("Generic_Dimmer");
    const auto place = [](int start, Personality *type, int number) {
        EXPECT_TRUE(patch_place_head(start, type, number));
        rebuildDmxMap();
    };
    place(1, par, 5);
    EXPECT_EQ(head_vdim_channel(1), 4);
    place(100, dimmer, 5);
    // The dimmer at 100 takes over from the automatic one at 4, which is gone from the list below.
    EXPECT_EQ(head_vdim_channel(1), 100);

    place(200, dimmer, 6);
    place(210, par, 6);
    // Here the dimmer is there first, so the fixture is linked to 200 and gets no VDIM at 213.
    EXPECT_EQ(head_vdim_channel(210), 200);
    EXPECT_THAT(heads(), ElementsAre("5 LED Par @1", "5 Dimmer @100", "6 Dimmer @200", "6 LED Par @210"));
}

TEST_F(SpecialHeads, CellsGetAChannelOfADimmerEach)
{
    Personality *bar = make_personality("Acme", "Bar", rgb_cells(17), HEAD_OPTIONS_RGB | HEAD_OPTIONS_DUP);
    ASSERT_TRUE(patch_place_head(1, bar, 7));
    ASSERT_TRUE(patch_add_vdim(1, 1));
    // 17 cells of three channels fill 1 to 51, so the dimmer starts at 52. Cell 17 begins at
    // channel 49 and follows the 17th dimmer channel, 68.
    const int dimmer = int(head_table[1].vdim_channel);
    ASSERT_EQ(dimmer, 52);
    EXPECT_STREQ(head_table[dimmer].personality->file_stem, "generic_vdim_24ele") << "the next larger one";
    EXPECT_EQ(head_table[1 + 16 * 3].vdim_channel, uint32_t(dimmer + 16));
    EXPECT_TRUE(head_table[dimmer + 23].state & STATE_VDIM_RECORD);
    EXPECT_EQ(head_start_count, 2);
}

TEST_F(SpecialHeads, TellsWhyAHeadTakesNoDimmer)
{
    auto with_master = rgb_cells(2);
    with_master.push_back({ATTRIB_INTENSITY});
    auto with_own = rgb_cells(2);
    with_own.push_back({ATTRIB_INTENSITY, 1});
    with_own.push_back({ATTRIB_INTENSITY, 2});
    // An empty message list stands for success. The first two cases differ just by
    // HEAD_OPTIONS_DUP: with cells, the intensity counts as a master that can be replaced, without
    // them it rules out a dimmer.
    const struct {
        std::vector<TestChannel> channels;
        uint32_t options;
        std::vector<std::string> messages;
    } cases[] = {
        {with_master, HEAD_OPTIONS_DUP, {}},
        {with_master, 0, {"Head already has intensity channel"}},
        {{{ATTRIB_INTENSITY}, {ATTRIB_CYAN}},
         HEAD_OPTIONS_DUP,
         {"Head has intensity channel and no RGB elements"}},
        {with_own, HEAD_OPTIONS_DUP, {"Head has intensity and RGB elements inside"}},
    };
    int start = 1;
    for (const auto &expected : cases) {
        Personality *type = make_personality("Acme", ("Type" + std::to_string(start)).c_str(),
                                             expected.channels, HEAD_OPTIONS_RGB | expected.options);
        ASSERT_TRUE(patch_place_head(start, type, start));
        EXPECT_EQ(patch_add_vdim(start, 1), expected.messages.empty()) << start;
        EXPECT_EQ(take_messages(), expected.messages) << start;
        start += 50;
    }
    // The first type has six colour channels, so its master is channel 7.
    EXPECT_TRUE(head_table[7].chan_type & CHAN_IGNORE) << "the dimmers of the cells replace the master";
    EXPECT_FALSE(patch_add_vdim(2, 1)) << "not the head's first channel";
    EXPECT_FALSE(patch_add_vdim(900, 1));
}

TEST_F(SpecialHeads, CompositeHeadIsPlacedWholeOrNotAtAll)
{
    Personality *server = load("Media Server_Vendrel_8 Layers");
    ASSERT_TRUE(server);
    Personality *dimmer = load("Generic_Dimmer");
    // The layers move to the next universe, where their last one meets the dimmer. The sum of the channels
    // would fit.
    ASSERT_TRUE(patch_place_head(812, dimmer, 1));
    // Ten parts 50 channels apart would end at 799. The third layer would cross 512 from 500, so
    // it starts at 513 and the eighth covers 763 to 812.
    EXPECT_FALSE(patch_place_head(300, server, 50));
    EXPECT_THAT(take_messages(), ElementsAre("Channel 812 already in use by Dimmer"));
    EXPECT_THAT(heads(), ElementsAre("1 Dimmer @812"));

    ASSERT_TRUE(patch_unpatch_head(812, 0));
    ASSERT_TRUE(patch_place_head(300, server, 50));
    EXPECT_THAT(heads(), ElementsAre("58 Output @300", "59 Text @350", "50 Layer 1 @400", "51 Layer 2 @450",
                                     "52 Layer 3 @513", "53 Layer 4 @563", "54 Layer 5 @613",
                                     "55 Layer 6 @663", "56 Layer 7 @713", "57 Layer 8 @763"));
}

TEST_F(SpecialHeads, EachLampOfABarStandsOnTheStage)
{
    option_visualiser = VISUALISER_AUTO_INSERT;
    ASSERT_TRUE(patch_place_head(300, load("Media Server_Vendrel_8 Layers"), 50));
    EXPECT_EQ(stage_items, nullptr);
    Personality *bar = load("Generic_Par Bar_4 x RGB 5ch");
    ASSERT_TRUE(bar);
    ASSERT_TRUE(patch_place_head(1, bar, 1));
    // The server at 300 is left out, as it put nothing on the stage. Records other than a head's
    // first need no item.
    for (const HeadRecord *record = patched_channels; record && record->index < 300;
         record = record->next_patched)
        EXPECT_TRUE(record->head_offset || item_find_for_head(record->index)) << record->index;
}

TEST_F(SpecialHeads, CompositeHeadThatRunsPastTheLastChannelIsRefusedWhole)
{
    Personality *server = load("Media Server_Vendrel_8 Layers");
    // Ten parts 300 channels apart run past the table although the first ones fit, so the room for
    // the last has to be known before one is placed.
    for (MultiPatch &part : std::span(server->multi_patch, server->multi_patch_count))
        part.channel_step = 300;
    EXPECT_FALSE(patch_place_head(1, server, 50));
    EXPECT_THAT(take_messages(), ElementsAre("Can not fit head here"));
    EXPECT_EQ(patched_channels, nullptr);
}

// A head without output gives way to the last layer, and not into the slots of another.
TEST_F(SpecialHeads, PartsOfACompositeHeadClearTheirSlotsForAll)
{
    Personality *server = load("Media Server_Vendrel_8 Layers");
    Personality *dimmer = load("Generic_Dimmer");
    ASSERT_TRUE(patch_place_head(514, dimmer, 1));
    ASSERT_EQ(patch_move_aside(514, 514, 514, 515), 515) << "the next search for room goes on from here";
    ASSERT_TRUE(patch_unpatch_head(515, 0));
    // Channel 800 lies in the last layer's slot, 763 to 812, so this head must move. A search that
    // starts at 515 would offer it room that the third layer is about to take.
    ASSERT_TRUE(patch_place_head(800, dimmer, 2));
    head_mark_unpatched(800);

    ASSERT_TRUE(patch_place_head(300, server, 50));
    rebuildDmxMap();
    EXPECT_TRUE(checkPatch());
    EXPECT_EQ(head_start_count, 11);
}

TEST_F(SpecialHeads, PartsStayLoadedWhileOthersAreLoaded)
{
    Personality *server = load("Media Server_Vendrel_8 Layers");
    // Fills the ids with types that no head uses, up to PERSON_MAX_ID, so the parts of the server
    // are loaded into a full list. The last type in the list is taken to have the highest id.
    for (int i = 0; personalities && i < 200; ++i) {
        const Personality *last = personalities;
        while (last->next)
            last = last->next;
        if (last->id >= PERSON_MAX_ID)
            break;
        make_personality("Acme", ("Unused" + std::to_string(i)).c_str(), plain_rgb());
    }
    ASSERT_TRUE(patch_place_head(1, server, 50));
    EXPECT_EQ(heads().size(), 10u);
}

TEST_F(SpecialHeads, MissingPartsAreReported)
{
    Personality *panel = make_personality("Acme", "Panel", plain_rgb(), HEAD_OPTIONS_AFTER);
    panel->element_count = 2;
    panel->element_channels = 3;
    EXPECT_FALSE(patch_place_head(1, panel, 1));
    // The panel has no type for its elements at first. The dimmer is then found, but it does not
    // have the three channels that element_channels asks for.
    panel->element_person = load("Generic_Dimmer");
    EXPECT_FALSE(patch_place_head(1, panel, 1));

    Personality *server = load("Media Server_Vendrel_8 Layers");
    snprintf(server->multi_patch[1].mode, sizeof server->multi_patch[1].mode, "gone");
    EXPECT_FALSE(patch_place_head(1, server, 1));
    EXPECT_THAT(take_messages(),
                ElementsAre("Could not load extra personality", "Extra personality has wrong num of chans",
                            "Multi element Personality not found"));
    EXPECT_EQ(patched_channels, nullptr);
}

TEST_F(SpecialHeads, KnowsTheMegapixelLayers)
{
    Personality *layer = load("Megapixel_Layer");
    ASSERT_TRUE(patch_place_head(201, layer, 1));
    ASSERT_TRUE(patch_place_head(1, layer, 2));
    Personality *lamps = make_personality("Generic", "RKLamps", plain_rgb());
    ASSERT_TRUE(patch_place_head(901, lamps, 3));
    rebuildDmxMap();
    // The layers come in channel order, not in the order of placing or of their numbers.
    EXPECT_THAT(megapixel_layer_heads, ElementsAre(1, 201));
    EXPECT_EQ(lamps_head, 901);
}
