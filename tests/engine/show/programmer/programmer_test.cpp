/*
 * Drives the programmer through its global state and checks what each change leaves in the channel
 * list, the scene, the output words and the park stacks. A value set with prog_set_channel shows
 * up in prog_channels, which follows the order of the patch, and in prog_scene, which follows
 * channel numbers. Times and FX hang on the same scene, so clearing, moving or unpatching channels
 * has to take them out there too. The later tests limit the programmer to the heads of a user's
 * group, and the last one checks how items spread over positions.
 */
#include <gmock/gmock.h>

#include "engine/foundation/time/engine_tick.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/patching.h"
#include "engine/show/cues/fx.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/prog_memory.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "tests/support/console.h"

using testing::ElementsAre;

namespace
{

const std::vector<TestChannel> programmed_spot = {{ATTRIB_INTENSITY}, {ATTRIB_PAN}, {ATTRIB_CYAN}};

std::vector<uint32_t> programmed()
{
    std::vector<uint32_t> channels;
    for (const HeadRecord *record = prog_channels; record; record = record->next_prog)
        channels.push_back(record->index);
    return channels;
}

} // namespace

TEST(Programmer, ListsChannelsInTheOrderOfThePatch)
{
    const Console console(3, programmed_spot);
    head_sort_order = HEAD_SORT_COLOUR; // the highest first
    for (int head = 1; head <= 3; ++head)
        head_table[console.channel(head)].colour = uint32_t(head);
    // Each head has three channels, so head 3 with the highest colour owns 7 to 9. The new order
    // takes effect with this rebuild, which is why it comes before the first value is set and
    // again after the sort order changes.
    rebuildDmxMap();
    for (int channel : {4, 1, 8, 7, 9, 2})
        prog_set_channel(channel, channel, nullptr, 0);
    EXPECT_THAT(programmed(), ElementsAre(7, 8, 9, 4, 1, 2));
    EXPECT_EQ(prog_scene->channels[0].channel, 1u); // cues go by channel
    EXPECT_EQ(prog_scene->time_count, 0u);

    head_sort_order = HEAD_SORT_DMX;
    rebuildDmxMap();
    prog_clear_channel(7);
    // Channels already in the list were linked in the old order, so the list has to be rebuilt
    // before it is read.
    prog_changed();
    EXPECT_THAT(programmed(), ElementsAre(1, 2, 4, 8, 9));
    EXPECT_EQ(prog_channels_last->index, 9u);
    EXPECT_EQ(channel_output[7], OUTPUT_UNDRIVEN);
}

TEST(Programmer, KeepsTimesBesideTheValues)
{
    const Console console(2, programmed_spot);
    engine_tick = 1000;
    CueTimes times;
    cmd_parse_fade_times_into("1/3", &times);
    prog_set_channel(2, 50, &times, 0);
    prog_set_channel(1, 60, nullptr, 0);
    // One channel with times gives both channels an entry, because times run beside the channels
    // by index. Channel 1 comes first with flags 0, which say that it has no times of its own.
    ASSERT_EQ(prog_scene->time_count, 2u);
    EXPECT_EQ(prog_scene->times[0].flags, 0u);
    // Stored times count 33 units to the second, so the typed delay of 1 gives 33 and the fade of
    // 3 gives 99.
    EXPECT_EQ(prog_scene->times[1].delay, 33);
    EXPECT_EQ(prog_scene->times[1].fade, 99);
    EXPECT_EQ(prog_scene->times[1].flags, CHANNEL_TIME_OWN);
    EXPECT_EQ(head_table[2].prog_change_tick, 1000u);

    prog_set_channel(2, 51, nullptr, 0); // a value without times takes them off
    EXPECT_EQ(prog_scene->time_count, 0u);
    EXPECT_EQ(head_table[2].prog_change_tick, 0u);
}

TEST(Programmer, ClearReturnsEverythingToDefaults)
{
    const Console console(2, programmed_spot);
    // The default goes into the personality before head 101 is placed from it. Its second channel,
    // 102, falls back to this 128 when the programmer is cleared.
    console.person->channels[1].default_value = PERSON_VALUE_SET | 128;
    patch_place_head(101, console.person, 9);
    rebuildDmxMap();
    default_times[2] = 99; // intensity in
    default_times[15] = 7; // FX out
    sel_add_head(101);
    prog_set_attr(ATTRIB_PAN, 5);
    prog_add_fx(alloc_wave_inst(0));
    EXPECT_FALSE(prog_is_empty());

    prog_clear();
    EXPECT_TRUE(prog_is_empty());
    EXPECT_EQ(selected_heads, nullptr);
    EXPECT_EQ(head_table[102].prog_level, 128); // pan looks ahead again
    // An output word has its flags in the low byte and the level in the byte above. The level is
    // kept here although nothing drives the channel.
    EXPECT_EQ(channel_output[102], OUTPUT_UNDRIVEN | 128u << 8);
    EXPECT_EQ(prog_scene->channel_count, 0u);
    EXPECT_EQ(prog_scene->time_words[TIME_FADE_HTP_IN], 99);
    EXPECT_EQ(prog_scene->time_words[TIME_DELAY_FX_OUT], 7);
    // The fade of 99 and the FX delay of 7 belong to different classes, so the longest total is 99
    // and not their sum.
    EXPECT_EQ(prog_scene->time_words[TIME_LONGEST_TOTAL], 99);
}

TEST(Programmer, ParkedChannelsHoldTheirLevel)
{
    const Console console(1, programmed_spot);
    head_table[2].state |= STATE_PARKED;
    head_table[2].saved_byte = 77;
    // Setting the state and the saved byte in the record isn't enough, as the override below comes
    // from the park stack that this call fills.
    park_update_playback();
    prog_set_channel(2, 10, nullptr, 0);
    EXPECT_EQ(channel_output[2], OUTPUT_PARKED | 77u << 8);
    ASSERT_EQ(park_stack->override_count, 1u);
    EXPECT_EQ(park_stack->overrides[0].value, 77);
}

// A head that moves or goes takes its values and its parked levels with it.
TEST(Programmer, LetsGoOfChannelsThatLeaveThePatch)
{
    const Console console(2, programmed_spot);
    for (int channel : {2, 5}) {
        head_table[channel].state |= STATE_PARKED;
        head_table[channel].saved_byte = 77;
    }
    park_update_playback();
    park_update_playback2();
    prog_set_channel(1, 10, nullptr, 0);
    prog_set_channel(4, 10, nullptr, 0);

    // Head 1 moves from channels 1 to 3 to channels 101 to 103. The value on channel 1 is dropped
    // and not carried along, while the parked level of channel 2 turns up at 102, after 5, since
    // the overrides stay sorted by channel.
    ASSERT_TRUE(patch_move_head_records(1, 101));
    EXPECT_EQ(prog_scene->channel_count, 1u);
    ASSERT_EQ(park_stack->override_count, 2u);
    EXPECT_EQ(park_stack->overrides[0].channel, 5u);
    EXPECT_EQ(park_stack->overrides[1].channel, 102u);

    // Records go one at a time here: 4 takes the last programmed value with it and 5 its parked
    // level. Only the override for 102 is left, in both stacks.
    ASSERT_TRUE(patch_remove_record(4));
    ASSERT_TRUE(patch_remove_record(5));
    EXPECT_EQ(prog_scene->channel_count, 0u);
    EXPECT_EQ(park_stack->override_count, 1u);
    EXPECT_EQ(preset_stack->override_count, 1u);
}

// An FX on channels that have no value in the programmer.
class FxOnChannels : public testing::Test
{
protected:
    // The members are set up before this body runs, so the console and the wave exist by the time
    // the instance refers to them. Its two parts sit on the pan channels of heads 1 and 2.
    FxOnChannels()
    {
        WaveInst *instance = alloc_wave_inst(2);
        instance->wave = wave;
        instance->parts[0].channel = 2;
        instance->parts[1].channel = 5;
        prog_add_fx(instance);
    }
    ~FxOnChannels() override
    {
        // The FX go first because their instances still point to the wave. The console is a member
        // and outlives this body.
        prog_clear_fx();
        free_wave(wave);
    }

    const Console console{2, programmed_spot};
    Wave *wave = alloc_wave(1, 1, 1, 4);
};

TEST_F(FxOnChannels, ClearingAChannelTakesItOutOfItsFx)
{
    prog_clear_head(1);
    // The instance stays as long as one part is left, and the part for channel 5 moves up to index
    // 0. Clearing that channel as well empties the instance, which then leaves the scene.
    ASSERT_EQ(prog_scene->fx_count, 1);
    ASSERT_EQ(prog_scene->fx->part_count, 1u);
    EXPECT_EQ(prog_scene->fx->parts[0].channel, 5u);
    EXPECT_EQ(head_table[2].prog_fx, nullptr);
    prog_clear_channel(5);
    EXPECT_EQ(prog_scene->fx, nullptr);
}

// Else the head that is patched there next would follow it.
TEST_F(FxOnChannels, HeadsThatMoveOrGoLeaveTheirFx)
{
    ASSERT_TRUE(patch_move_aside(1, 1, 3, 101));
    ASSERT_EQ(prog_scene->fx_count, 1);
    EXPECT_EQ(prog_scene->fx->part_count, 1u);
    // The pan of head 1 is now 102, and its record must not bring along a pointer to an instance
    // that has no part for it.
    EXPECT_EQ(head_table[102].prog_fx, nullptr);
    ASSERT_TRUE(patch_unpatch_head(4, 1));
    EXPECT_EQ(prog_scene->fx, nullptr);
}

TEST(Programmer, LocatesTheClassesWhoseKeysAreHeld)
{
    const Console console(1, programmed_spot);
    // With nothing selected there is nothing to locate, and the call says so by returning false.
    EXPECT_FALSE(prog_locate());
    for (int channel = 1; channel <= 3; ++channel)
        head_table[channel].home_value = uint16_t(PERSON_VALUE_SET | channel * 10);
    head_table[3].home_value = 30; // says nothing without its mark
    sel_add_head(1);
    // A held key narrows locating to its class, so only the pan gets its home value of 20. With no
    // key held every class counts, but channel 3 still stays out for want of the mark.
    key_held[KEY_POSITION] = 1;
    prog_locate();
    EXPECT_THAT(programmed(), ElementsAre(2));
    EXPECT_EQ(head_table[2].prog_level, 20);
    key_held[KEY_POSITION] = 0;
    prog_locate();
    EXPECT_THAT(programmed(), ElementsAre(1, 2));
}

TEST(Programmer, IncludesAnotherConsolesContents)
{
    const Console console(2, programmed_spot);
    Wave *wave = alloc_wave(1, 1, 1, 4);
    Scene *scene = alloc_scene(PROG_SCENE_ID, 2, 1);
    scene->channels[0] = {2, 200, 0, 0x8000 | 0x2001};
    scene->times[0] = {5, 6, CHANNEL_TIME_OWN | 0x30000};
    scene->channels[1] = {500, 9, 0, 0}; // nothing is patched there
    for (uint32_t channel : {4u, 5u}) {
        WaveInst *instance = alloc_wave_inst(1);
        instance->wave = wave;
        instance->parts[0].channel = channel;
        // Each instance is put at the front, so the list runs 5, then 4. The checks below expect
        // the same order in the programmer.
        instance->next = scene->fx;
        scene->fx = instance;
        ++scene->fx_count;
    }
    prog_include_scene(scene);
    // The source is freed before anything is checked, so the programmer must hold its own copies
    // of values, times and FX. The wave is shared and is freed only after prog_clear has let go of
    // the instances.
    free_scene(scene);

    EXPECT_THAT(programmed(), ElementsAre(2));
    EXPECT_EQ(prog_scene->channels[0].palette, 0xA001);
    EXPECT_EQ(prog_scene->times[0].flags, CHANNEL_TIME_OWN | 0x30000u);
    ASSERT_EQ(prog_scene->fx_count, 2);
    EXPECT_EQ(prog_scene->fx->parts[0].channel, 5u);
    EXPECT_EQ(head_table[5].prog_fx, prog_scene->fx);
    prog_clear();
    EXPECT_EQ(head_table[5].prog_fx, nullptr);
    free_wave(wave);
}

TEST(Users, ControlOnlyTheHeadsOfTheirGroup)
{
    const Console console(2, programmed_spot);
    Group *group = alloc_group(7, 1);
    group->heads[0] = uint32_t(console.channel(2));
    group_table[7] = group;
    user_set(3, "Guest", "secret", USER_NO_RECORD | USER_AUTO_LOGIN);
    user_table[3].group = 7;
    // The caller didn't pass this flag; user_set adds it because a password was given.
    EXPECT_TRUE(user_table[3].flags & USER_HAS_PASSWORD);
    // User 3 is picked through the automatic login flag. Its group has to be set by now, since
    // selecting a user marks the channels outside the group as blocked.
    user_select_default();
    ASSERT_EQ(current_user, 3);

    EXPECT_FALSE(prog_set_channel(1, 255, nullptr, 0));
    EXPECT_TRUE(prog_set_channel(4, 255, nullptr, 0));
    EXPECT_TRUE(head_table[1].chan_type & CHAN_USER_BLOCKED);
    EXPECT_TRUE(user_may_edit_group(7));
    EXPECT_FALSE(user_may_edit_group(8));
    EXPECT_FALSE(user_may_record());
    EXPECT_FALSE(user_delete(3)); // not an administrator

    // Choosing user 0 takes the block off the records again, and a number without a user, like 11,
    // is refused.
    user_select(0);
    EXPECT_FALSE(head_table[1].chan_type & CHAN_USER_BLOCKED);
    EXPECT_TRUE(user_may_record());
    EXPECT_FALSE(user_select(11));
}

TEST(Users, DimTheirHeadsThroughVirtualDimmers)
{
    const Console console(2, {{ATTRIB_CYAN}, {ATTRIB_MAGENTA}, {ATTRIB_YELLOW}});
    Personality *dimmer = make_personality("Generic", "Dimmer", {{ATTRIB_INTENSITY}});
    patch_place_head(101, dimmer, 1);
    patch_place_head(102, dimmer, 2);
    rebuildDmxMap();
    ASSERT_EQ(head_vdim_channel(4), 102);
    Group *group = alloc_group(7, 1);
    // The group holds only the colour head at channel 4. Its dimmer at 102 is allowed through that
    // head, while 101 belongs to head 1 and is refused.
    group->heads[0] = 4;
    group_table[7] = group;
    user_table[3].group = 7;
    user_select(3);

    EXPECT_TRUE(prog_set_channel(102, 255, nullptr, 0));
    EXPECT_FALSE(prog_set_channel(101, 255, nullptr, 0));
}

TEST(Levels, SpreadPositions)
{
    std::vector<int> places;
    // Six items share four positions evenly from both ends: the outer positions take two items
    // each and the inner ones one each. A count of 0 gives position 0.
    for (int i = 0; i < 6; ++i)
        places.push_back(spread_position(i, 6, 4));
    EXPECT_THAT(places, ElementsAre(0, 0, 1, 2, 3, 3));
    EXPECT_EQ(spread_position(3, 0, 4), 0);
}
