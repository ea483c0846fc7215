/*
 * Feeds the quick functions literal inputs and checks media server links, planned patch addresses,
 * colour keys and the stored forms of automation times and days. The patch, universe and media
 * server tables are globals that the tests write directly, after EmptyPatch or Rig where heads are
 * needed. Steps within a test build on each other, so moving a call changes what the next
 * expectation sees.
 */
#include <gtest/gtest.h>

#include "engine/console/profiles/address_plan.h"
#include "engine/console/profiles/automations.h"
#include "engine/console/profiles/mode_profiles.h"
#include "engine/console/profiles/quick_colours.h"
#include "engine/console/profiles/quick_media.h"
#include "engine/console/profiles/show_profile.h"
#include "engine/palettes/colour/head_states.h"
#include "engine/patch/patching.h"
#include "engine/services/media_servers.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/settings/universes.h"
#include "tests/support/rig.h"

TEST(QuickFunctions, AFixtureIsLinkedToTheFirstServerAtItsAddress)
{
    const EmptyPatch patch;
    Personality *type = make_personality("Vendrel", "Player", {{0}});
    strcpy(type->mode, "Quick 1ch");
    // Channel 517 is channel 5 of the second universe (517 - 512), which matches dmx_channel 5
    // below and the output set up at index 1.
    patch_place_head(517, type, 9);
    rebuildDmxMap();
    uni_setup_flags[1] = UF_ARTNET_OUT;
    univ_set_out_address(1, 6);
    // Two servers get identical settings, so their order in the table decides which one is linked.
    // Starting first_head at UINT32_MAX shows that the loser is really written to 0.
    for (MediaServerEntry &server : std::span(media_servers).subspan(2, 2)) {
        server.type = 14;
        server.flags = MEDIA_ENABLED;
        server.address = 2;
        server.first_head = UINT32_MAX;
        server.dmx_protocol = UF_ARTNET_OUT;
        server.dmx_port_address = 6;
        server.dmx_channel = 5;
    }
    EXPECT_EQ(quick_fixture_heads(), std::vector<uint32_t>{9});
    EXPECT_TRUE(media_quick_links_update());
    EXPECT_FALSE(media_quick_links_update());
    EXPECT_TRUE(media_servers[2].first_head == 9 && !media_servers[3].first_head);

    // A head already marked as a media head drops out of the candidates. Taking the output away
    // from its universe then has to undo both the link and the mark.
    head_table[517].state |= STATE_MEDIA_HEAD;
    EXPECT_TRUE(quick_fixture_heads().empty());
    uni_setup_flags[1] = 0;
    EXPECT_TRUE(media_quick_links_update());
    EXPECT_FALSE(media_servers[2].first_head || head_table[517].state & STATE_MEDIA_HEAD);
}

TEST(QuickFunctions, APlanGoesRoundOtherHeadsAndTheEndsOfUniverses)
{
    const EmptyPatch patch;
    Personality *type = make_personality("Acme", "Par", {{0}, {2}, {3}});
    for (int head = 1; head <= 3; ++head)
        patch_place_head(head * 3 - 2, type, head);
    rebuildDmxMap();
    // The heads use three channels each and start at 1, 4 and 7. Planning 3 and 1 from channel 1
    // puts head 3 at 1-3, passes over head 2 at 4-6 and reports the skip. Head 99 isn't patched
    // and is left out without a flag. With a step of 10, start 11 moves up to 20. From 508, the
    // second head would cover 511-513, so it moves to 513, and if that universe isn't allowed, no
    // placements are returned.
    const struct {
        int start, last_universe, step;
        std::vector<uint32_t> heads;
        AddressPlan plan;
    } cases[] = {
        {1, 1, 0, {1, 99, 2}, {0, {{1, 1}, {2, 4}}}},
        {1, 1, 0, {3, 1}, {ADDRESS_PLAN_SKIPPED, {{3, 1}, {1, 7}}}},
        {11, 1, 10, {1, 2}, {0, {{1, 20}, {2, 30}}}},
        {508, 2, 0, {1, 2}, {0, {{1, 508}, {2, 513}}}},
        {508, 1, 0, {1, 2}, {ADDRESS_PLAN_NO_ROOM, {}}},
        {1023, 9, 0, {1}, {ADDRESS_PLAN_NO_ROOM, {}}},
    };
    for (const auto &test : cases) {
        type->start_step = uint16_t(test.step);
        const AddressPlan plan = patch_plan_addresses(test.start, test.last_universe, test.heads);
        EXPECT_EQ(plan.flags, test.plan.flags);
        EXPECT_EQ(plan.placements, test.plan.placements);
    }
}

TEST(QuickFunctions, TheColourKeysWorkOnTheSelection)
{
    Rig rig;
    const Rig::Heads heads = rig.patch("LED Par_RGB 3ch", 2);
    rig.start_colours();
    head_states_setup();
    colour_function_mode = COLOUR_FUNCTIONS_HEAD_STATES;
    Rig::select({heads[0]});
    head_states_instance()->setColour({PICKER_HSI, 0, 1, 1});
    // The colour was set on the first head alone, so the levels read from the second one prove
    // that the key works on the whole selection.
    Rig::select(heads);
    quick_colour_complement();
    EXPECT_GT(Rig::level(heads[1], ATTRIB_CYAN), 200);
    EXPECT_LT(Rig::level(heads[1], ATTRIB_YELLOW), 50);
    quick_default_colour();
    EXPECT_GT(Rig::level(heads[1], ATTRIB_YELLOW), 100);

    EXPECT_FALSE(quick_colour_to_palette());
    profile_default_palette(PALETTE_COLOUR);
    EXPECT_EQ(quick_colour_to_palette()->count, 6u);

    head_table[heads[0]].default_value = 255;
    // The outer parameter is a pan, so the positive answer has to come from the nested red one.
    const ColourParameter red = {COLOUR_SETUP_EMITTERS, ATTRIB_CYAN, {}};
    EXPECT_TRUE(selection_has_colour_default({COLOUR_SETUP_EMITTERS, ATTRIB_PAN, {&red}}));
    EXPECT_FALSE(selection_has_colour_default({COLOUR_SETUP_WHEEL, ATTRIB_CYAN, {}}));

    Rig::set(heads[0], ATTRIB_CYAN, 3);
    quick_palette_apply(PALETTE_POSITION);
    EXPECT_EQ(Rig::level(heads[0], ATTRIB_CYAN), 3);
    quick_palette_apply(PALETTE_COLOUR);
    EXPECT_NE(Rig::level(heads[0], ATTRIB_CYAN), 3);
}

TEST(QuickFunctions, DaysAndTimesOfAutomations)
{
    // Times are hundredths of a second. Hour 25 sets the top bit and leaves 10 min 5 s = 60500;
    // minute 70 also drops the hour and leaves 500.
    EXPECT_EQ(autom_time_word(25, 10, 5), 0x80000000u + 60500);
    EXPECT_EQ(autom_time_word(10, 70, 5), 0xC0000000u + 500);
    EXPECT_EQ(autom_time_word(10, 10, 60), 0xE0000000u);
    // Minus two hours is stored as the magnitude 720000, with the sign kept in the high bits.
    EXPECT_EQ(autom_offset_word("s", -2), 0x18000000u + 720000);
    EXPECT_EQ(autom_offset_word("RS", 0), 0x4000000u);

    Automation automation = {};
    autom_time(automation) = autom_time_word(23, 59, 58);
    const AutomTime time = autom_time_fields_checked(automation);
    EXPECT_TRUE(time.valid && time.hours == 23 && time.minutes == 59 && time.seconds == 58);
    // Text that isn't a three-part date counts as weekday letters. Without a valid letter it means
    // the whole week, while "cxA" loses its x and comes out sorted.
    for (const auto &[stored, written] : {std::pair{"05-01-2025", "5/1/2025"},
                                          {"Z5.1.2025", "ABCDEFG"},
                                          {"5.1", "ABCDEFG"},
                                          {"1.2.3.4", "ABCDEFG"},
                                          {"cxA", "AC"}}) {
        strcpy(automation.name, stored);
        EXPECT_EQ(autom_date_text(autom_parse_date(automation), autom_weekday_bits(automation)), written);
    }
}
