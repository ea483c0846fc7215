/*
 * Checks that a colour or framing asked of the selected heads comes out of their channels again,
 * whatever the type of head. Heads are patched first; start() then sets up the states, selects the
 * heads and polls. Two values are compared throughout: the colour that was asked for, kept as
 * given, and the actual one, computed from the channel output. Further tests cover fans, white
 * balance, groups, and the signals a poll sends when something has changed.
 */
#include "engine/palettes/colour/head_states.h"

#include <QCoreApplication>
#include <cmath>
#include <gmock/gmock.h>

#include "engine/patch/patching.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "tests/support/rig.h"

using testing::ElementsAre;
using testing::FloatNear;
using testing::IsEmpty;

namespace
{

class HeadStatesTest : public testing::Test, public Rig
{
protected:
    // Patch the heads before this call: one patched later has no state until the controllers are
    // refreshed. The poll at the end takes in the selection, so that a test begins without pending
    // news.
    void start(const Heads &selected)
    {
        start_colours();
        head_states_setup();
        states = head_states_instance();
        // The controllers' own notice comes from a timer and would rebuild the states at any moment.
        QObject::disconnect(head_controllers_instance(), &HeadControllers::controllersChanged, states,
                            nullptr);
        select(selected);
        poll();
    }

    // One pass handles the events waiting at that moment; the further passes run those that were
    // posted meanwhile.
    void poll()
    {
        states->poll();
        for (int pass = 0; pass < 3; ++pass)
            QCoreApplication::processEvents();
    }

    Personality *framing_type(const char *name, uint16_t design)
    {
        std::vector<TestChannel> channels;
        // Each attribute takes a coarse channel followed by its fine one, so the even indexes are
        // the coarse ones.
        for (uint32_t attribute = ATTRIB_FRAME1; attribute <= ATTRIB_FRAME8; ++attribute)
            channels.insert(channels.end(), {{attribute, 0, CHAN_16BIT}, {attribute, 0, CHAN_16LO}});
        Personality *type = make_personality("Acme", name, channels);
        type->framing_type = design;
        type->blade_travel = 0.6f;
        type->blade_max_angle = 30;
        // A keystone rests with its corners in those of the picture.
        for (int channel : {0, 2, 10, 12})
            type->channels[channel].default_value = design == FRAMING_TYPE_KEY ? PERSON_VALUE_SET | 255 : 0;
        return type;
    }

    HeadStates *states = nullptr;
};

} // namespace

TEST_F(HeadStatesTest, OneColourReadsBackTheSameOnEveryType)
{
    // Five emitters can mix one colour in many ways, so the levels are not compared, just the
    // colour they produce.
    const std::vector<TestChannel> five = {
        {ATTRIB_CYAN}, {ATTRIB_MAGENTA}, {ATTRIB_YELLOW}, {ATTRIB_AMBER}, {ATTRIB_WHITE}};
    Heads heads = patch(
        make_personality("Acme", "Rgbaw", five, HEAD_OPTIONS_RGB | HEAD_OPTIONS_WHITE | HEAD_OPTIONS_AMBER));
    for (const char *type :
         {"LED Par_RGB 3ch", "Moving Wash_CMY 17ch", "LED Par_RGBWAUV 8ch", "LED Bar_8 cells 26ch"})
        heads.push_back(patch(type)[0]);
    start(heads);
    for (const XyPair wanted : {XyPair{0.45f, 0.40f}, {0.25f, 0.20f}, {0.31f, 0.50f}}) {
        states->setColour({PICKER_XYY, wanted.x, wanted.y, 1});
        // Neither NAN nor INFINITY may disturb the colour set before; the checks below still
        // expect it.
        states->setColour({PICKER_XYY, NAN, 0, 1});
        states->setColourParameter(PICKER_HUE, INFINITY);
        poll();
        for (int head : heads) {
            const HeadState &state = *states->stateFor(uint32_t(head));
            // In a type with several cells the colour need not begin at element 0.
            const int element = controllers_first_element(*state.entry);
            // The actual colour is computed back from rounded channel levels, hence the tolerance.
            // The colour asked for is compared exactly.
            EXPECT_NEAR(state.actualColour(element).x, wanted.x, 0.005) << head_table[head].name;
            EXPECT_NEAR(state.actualColour(element).y, wanted.y, 0.005) << head_table[head].name;
            EXPECT_EQ(state.elementColour(element).a, wanted.x) << "it stays as it was asked for";
        }
    }
}

TEST_F(HeadStatesTest, FramingReadsBackInAllDesigns)
{
    Heads heads;
    for (const auto &[name, design] : {std::pair("Layer", FRAMING_TYPE_KEY),
                                       {"Dual", FRAMING_TYPE_DUAL_POS},
                                       {"Rot", FRAMING_TYPE_POS_ROT},
                                       {"Corners", FRAMING_TYPE_CORNERS},
                                       {"Megapixel", FRAMING_TYPE_MIMIK120}})
        heads.push_back(patch(framing_type(name, uint16_t(design)))[0]);
    start(heads);
    // The steps leave blades 0 to 3 at 0.2, 0.25, 0.2 and 0.15, blade 0 turned by 6 degrees and
    // blade 2, opposite, by -6. Cycling then gives each blade the values of the next one, and the
    // last those of the first: 0.25, 0.2, 0.15, 0.2.
    states->setFramingBlade(0, {0.1f, 0}, FRAMING_ALL_BLADES);
    states->setFramingBladeValue(0, false, FRAMING_ALL_BLADES, 0.15f);
    states->setFramingBlade(0, {0.2f, 6}, FRAMING_OPPOSITE);
    states->adjustFramingBladeValue(1, false, FRAMING_ONE_BLADE, 0.1f);
    states->cycleFramingBlades(true);
    // There is no blade 4, and NAN is no insertion; both calls must change nothing.
    states->setFramingBlade(4, {0.5f, 0}, FRAMING_ONE_BLADE);
    states->setFramingBlade(0, {NAN, 0}, FRAMING_ONE_BLADE);
    for (int head : heads) {
        SCOPED_TRACE(head_table[head].name);
        const HeadState &state = *states->stateFor(uint32_t(head));
        ASSERT_TRUE(state.framing);
        // The upper byte of the output is the level. Reading goes through the controller, so it
        // checks what the channels say and not what was stored.
        const auto levels = [](int channel) { return ChannelLevel(uint8_t(channel_output[channel] >> 8)); };
        const FramingBlades read = state.entry->framingController->bladesFromLevels(levels, head);
        // Designs that cannot turn their blades read back an angle of 0.
        const float angle = state.entry->framingController->capabilities & FRAMING_SETS_ANGLES ? 6 : 0;
        const FramingBlade expected[] = {{0.25f, 0}, {0.2f, -angle}, {0.15f, 0}, {0.2f, angle}};
        for (int blade = 0; blade < 4; ++blade) {
            EXPECT_NEAR(read.blades[blade].insertion, expected[blade].insertion, 0.002) << blade;
            EXPECT_NEAR(read.blades[blade].angle, expected[blade].angle, 0.1) << blade;
        }
    }
}

TEST_F(HeadStatesTest, AHueIsFannedOverTheHeads)
{
    const Heads pars = patch("LED Par_RGB 5ch", 3);
    // The dimmer has no colour and must not take a step of the fan, though it is second in the
    // selection.
    start({pars[0], patch("Dimmer")[0], pars[1], pars[2]});
    const auto hues = [&] {
        std::vector<float> values;
        for (int head : pars)
            values.push_back(states->stateFor(uint32_t(head))->elementColour(0).a);
        return values;
    };
    states->setColour({PICKER_HSI, 0, 1, 1});
    // Without an active fan each head gets the full 30 degrees.
    auto ends = states->addColourFanned({PICKER_HSI, 30, 0, 0}, false);
    EXPECT_THAT(hues(), ElementsAre(30, 30, 30));
    EXPECT_EQ(ends.first.a, 30);
    fan_active = 1;
    fan_shape = 2;
    // The 90 degrees now spread as 0, 45 and 90 on top of the 30 already there. The ends returned
    // are the hues of the first and last head.
    ends = states->addColourFanned({PICKER_HSI, 90, 0, 0}, false);
    poll();
    EXPECT_THAT(hues(), ElementsAre(30, 75, 120));
    EXPECT_THAT(std::vector({ends.first.a, ends.second.a}), ElementsAre(30, 120));
    // Hue 120 is green. In an RGB head the cyan channel carries red and the magenta channel green.
    EXPECT_LT(level(pars[2], ATTRIB_CYAN), 10);
    EXPECT_EQ(level(pars[2], ATTRIB_MAGENTA), 255);
}

TEST_F(HeadStatesTest, AWarmerWhiteBalanceRewritesTheSelection)
{
    const int par = patch("LED Par_RGB 5ch")[0];
    start({par});
    states->setColour({PICKER_RGB, 1, 1, 1});
    // The yellow channel of an RGB head carries blue, which a warmer white needs less of.
    const int blue = level(par, ATTRIB_YELLOW);
    const CctColour own = states->whiteBalance();
    // With true the colours already given to the selection are computed anew, so the level changes
    // without another setColour.
    states->setWhiteBalance({0.45f, 0.5f, 1}, true);
    EXPECT_LT(level(par, ATTRIB_YELLOW), blue - 40);
    head_states_reset_colour_space();
    EXPECT_THAT(states->whiteBalance().cct, FloatNear(own.cct, 1e-4f));
}

TEST_F(HeadStatesTest, AColourGoesToTheGroupOfItsHead)
{
    const Heads pars = patch("LED Par_RGB 3ch", 2); // red is their first channel
    const Heads washes = patch("Moving Wash_CMY 17ch", 2);
    record_group(1, {pars[0]});
    record_group(2, {pars[1]});
    record_group(3, washes);
    start({pars[0], pars[1], washes[0], washes[1]});
    const PickerColour orange = {PICKER_XYY, 0.5f, 0.4f, 1};
    states->setColour(orange);
    // The result reached head by head is kept to compare with the one reached through groups.
    const auto by_heads = played(prog_scene);

    // Without this the channels stored for single heads would remain, and the count below could
    // not be 0.
    prog_clear();
    option_group_cues = GROUP_CUES_PREFER;
    for (int group = 1; group <= 3; ++group)
        sel_group_heads(group, 1);
    states->setColour(orange);
    // No single head is stored, just three groups, and yet the same levels are played.
    EXPECT_EQ(prog_channel_count, 0u);
    EXPECT_EQ(prog_scene->group_count, 3);
    EXPECT_EQ(played(prog_scene), by_heads);
}

TEST_F(HeadStatesTest, AColourReplacesThatOfEverySelectedGroup)
{
    const Heads pars = patch("LED Par_RGB 3ch", 3);
    record_group(1, pars);
    record_group(2, {pars[0]});
    start(pars);
    option_group_cues = GROUP_CUES_PREFER;
    const PickerColour red = {PICKER_XYY, 0.6f, 0.35f, 1}, blue = {PICKER_XYY, 0.2f, 0.15f, 1};
    // The first head is in both groups and so receives red through each of them.
    for (int group : {1, 2}) {
        sel_select_group(group);
        states->setColour(red);
    }
    sel_group_heads(1, 1);
    states->setColour(blue);
    // The third head is in group 1 alone. If group 2 kept its red, the first head would differ
    // from it.
    for (int channel = 0; channel < 3; ++channel)
        EXPECT_EQ(channel_output[pars[0] + channel], channel_output[pars[2] + channel]);
}

TEST_F(HeadStatesTest, ARefreshTakesInAHeadOfANewType)
{
    const Heads first = patch("LED Par_RGB 3ch");
    // A refresh before the setup must cope with there being no states, and must not create them.
    head_controllers_refresh();
    EXPECT_FALSE(head_states_instance());

    start(first);
    const uint32_t head = uint32_t(patch("Moving Wash_CMY 17ch")[0]);
    ASSERT_FALSE(states->hasState(head));
    // The state arrives although start() has cut the connection to controllersChanged, so it does
    // not depend on that signal.
    head_controllers_refresh();
    EXPECT_TRUE(states->hasState(head));
}

TEST_F(HeadStatesTest, APollTellsWhatChanged)
{
    const Heads pars = patch("LED Par_RGB 5ch", 2);
    start({});
    std::vector<std::string> told;
    // The slots write to a local list and have no receiver object, so the connections last as long
    // as states does.
    const auto listen = [&](auto signal, const char *name) {
        QObject::connect(states, signal, [&told, name] { told.push_back(name); });
    };
    listen(&HeadStates::selectionChanged, "selection");
    listen(&HeadStates::fanOptionsChanged, "fan");
    listen(&HeadStates::actualColoursChanged, "actual");
    listen(&HeadStates::colourChangedOutsideHeadState, "outside");
    listen(&HeadStates::flagsChanged, "flags");
    // The comma makes the poll run first; the list is then handed over and emptied, so each call
    // tells what is new since the last.
    const auto news = [&] { return poll(), std::exchange(told, {}); };

    EXPECT_THAT(news(), IsEmpty());
    select({pars[0]});
    fan_active = 1;
    EXPECT_THAT(news(), ElementsAre("selection", "fan"));
    states->setColour({PICKER_RGB, 1, 0.5f, 0});
    // A colour set through the states changes the output but is not reported as coming from
    // outside.
    EXPECT_THAT(news(), ElementsAre("actual", "flags"));
    EXPECT_EQ(states->currentFlags(), HeadStates::ColourInProgrammer);
    set(pars[0], ATTRIB_YELLOW, 200);
    // The level was set past the states. The flags stay quiet, since a colour was in the
    // programmer already.
    EXPECT_THAT(news(), ElementsAre("actual", "outside"));
    // The colour asked for was RGB; it has been replaced by one read from the output, which comes
    // as x, y and brightness.
    EXPECT_EQ(states->firstSelectedState().first->elementColour(0).kind, PICKER_XYY);

    patch_unpatch_head(pars[1], 1);
    // The poll is what drops the state of the head just unpatched; its news does not matter here.
    news();
    EXPECT_FALSE(states->hasState(uint32_t(pars[1])));
    EXPECT_EQ(states->selectionGamuts().size(), 1u);
    head_states_teardown();
    EXPECT_FALSE(head_states_instance());
}
