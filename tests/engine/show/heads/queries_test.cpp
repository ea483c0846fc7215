/*
 * Checks what can be read out of a personality: its kind, colour mixing and short code, who serves
 * a channel, ranges, elements, parts, emitters, modes and attributes. make_person builds one from
 * a plain list of attribute numbers, and the tests then change its options and ask again, because
 * the same channels mean different things under different options. Channel offsets inside a
 * personality count from 0. Some answers are derived and stored, such as emitters and the range
 * index, and need a refresh after the channels or ranges were changed by hand.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/personality/edit/edit.h"
#include "engine/personality/library/attributes.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/queries.h"
#include "engine/show/programmer/programmer.h"
#include "tests/support/sample_person.h"

// ---- Kinds -----------------------------------------------------------------------------------------------

TEST(PersonalityKind, BuiltInFixturesAreKnownByUuidOrName)
{
    Personality *camera = make_person("Other", "Name", "", {0});
    const uint8_t uuid[] = {0xe7, 0x82, 0xb2, 0x11, 0x28, 0xa0, 0x44, 0xd7,
                            0x96, 0x6c, 0xcf, 0x6e, 0xb3, 0xed, 0x3d, 0x18};
    memcpy(camera->uuid, uuid, sizeof uuid);
    camera->rdm_personality = 3;
    EXPECT_FALSE(pers_is_visualiser_camera(camera));
    // The uuid alone isn't enough: 3 under the same uuid is something else, 101 is the camera. The
    // maker and the name don't matter then.
    camera->rdm_personality = 101;
    EXPECT_TRUE(pers_is_visualiser_camera(camera));
    // Without a matching uuid, the maker and the name decide, and upper or lower case makes no
    // difference.
    EXPECT_TRUE(pers_is_visualiser_camera(make_person("GENERIC", "Sceniva Camera", "", {0})));
    EXPECT_TRUE(pers_is_generic_bitmap(make_person("Generic", "bitmapfx2", "", {0})));
    // The name only counts together with the generic maker.
    EXPECT_FALSE(pers_is_generic_movement(make_person("Acme", "Movement", "", {4})));
    EXPECT_FALSE(pers_is_generic_dimmer(nullptr));
}

TEST(PersonalityKind, ColourMixing)
{
    constexpr uint32_t rgb = HEAD_OPTIONS_RGB, amber = HEAD_OPTIONS_AMBER, white = HEAD_OPTIONS_WHITE;
    const struct {
        uint32_t options, options2;
        int type;
        const char *text;
    } cases[] = {
        {amber | white, 0, COLOUR_MIX_CMY, "CMYAW"},
        {rgb | amber | white, 0, COLOUR_MIX_RGBAW, "RGBAW"},
        {rgb | white, HEAD_OPTIONS2_UVLIME, COLOUR_MIX_RGBWV, "RGBWV"},
        {rgb, HEAD_OPTIONS2_ADITIONAL_EMITTER1, COLOUR_MIX_RGBAWVC, "RGB+"},
        {rgb | HEAD_OPTIONS_HSI, HEAD_OPTIONS2_CTC, COLOUR_MIX_HSI, "CTC"},
        {rgb, HEAD_OPTIONS2_CTC | HEAD_OPTIONS2_CIE_XY, COLOUR_MIX_CIE_XY, "CTC"},
    };
    Personality *person = make_person("Acme", "Wash", "", {16, 17, 18});
    for (const auto &entry : cases) {
        SCOPED_TRACE(entry.text);
        person->options = entry.options;
        person->options2 = entry.options2;
        EXPECT_EQ(pers_colour_mix_type(person), entry.type);
        EXPECT_STREQ(pers_colour_mix_text(person), entry.text);
    }
    EXPECT_STREQ(pers_cie_range_text(person), "0.8");
    person->cie_max_x = 0.85f;
    EXPECT_STREQ(pers_cie_range_text(person), "Custom");
    // Looking at the last entry reveals a row missing or added anywhere in the table.
    EXPECT_STREQ(fixture_type_names[FIXTURE_TYPE_COUNT - 1].name, "Fresnel 12");
}

// Makes each channel listed the fine one of the channel before it.
static Personality *with_fine(Personality *person, std::initializer_list<int> fine)
{
    // Each entry is the index of a fine channel, counted from 0, so it must be at least 1: the
    // channel before it becomes the coarse half of the pair.
    for (const int channel : fine) {
        person->channels[channel - 1].type |= CHAN_16BIT;
        person->channels[channel].type |= CHAN_16LO;
    }
    // What is stored about the channels was worked out before they were paired, so it has to be
    // done again.
    pers_refresh_derived(person);
    return person;
}

TEST(PersonalityKind, FeatureCode)
{
    char text[PERSON_FEATURE_CODE_SIZE];
    pers_feature_code(with_fine(make_person("Generic", "Dimmer", "", {0, 0}), {1}), text);
    EXPECT_STREQ(text, "I16");
    Personality *spot =
        with_fine(make_person("Acme", "Spot", "", {0, 4, 4, 5, 5, 6, 16, 17, 18, 8, 9}), {2, 4});
    pers_feature_code(spot, text);
    EXPECT_STREQ(text, "IPT16C1CMYG1G2");

    // The longest possible code doesn't fit.
    Personality *full =
        with_fine(make_person("Acme", "All", "", {0, 0, 4, 4, 5, 5, 6, 7, 16, 16, 17, 17, 18, 18, 8, 9, 28}),
                  {1, 3, 5, 9, 11, 13});
    full->options = HEAD_OPTIONS_RGB | HEAD_OPTIONS_AMBER | HEAD_OPTIONS_WHITE;
    full->options2 = HEAD_OPTIONS2_UVLIME | HEAD_OPTIONS2_CIE_XY;
    // The count of 60000 no longer fits: the code ends after 31 characters, with 600 left of it.
    full->element_count = 60000;
    pers_feature_code(full, text);
    EXPECT_STREQ(text, "I16PT16C1C2RGBAWVXY16G1G2G3,600");
}

// ---- Channels of a head ----------------------------------------------------------------------------------

TEST(HeadChannels, AreServedByThePersonalityOrItsElement)
{
    Personality *cell = make_person("Acme", "Cell", "", {16, 17, 18, 19});
    Personality *person = make_person("Acme", "Bar", "", {0, 2});
    person->element_count = 3;
    person->element_channels = 4;
    person->element_person = cell;
    // Three cells of four channels and two main ones make 14. With the cells before, offset 5 is 5
    // % 4 = 1 in a cell and 13 is main channel 13 - 12 = 1. With them after, 13 is (13 - 2) % 4 =
    // 3. Repeating uses the two own channels over again, so 5 % 2 = 1.
    const struct {
        uint32_t options;
        int offset;
        const Personality *owner;
        int channel;
    } cases[] = {
        {HEAD_OPTIONS_BEFORE, 5, cell, 1},   {HEAD_OPTIONS_BEFORE, 13, person, 1},
        {HEAD_OPTIONS_AFTER, 1, person, 1},  {HEAD_OPTIONS_AFTER, 13, cell, 3},
        {HEAD_OPTIONS_REPEAT, 5, person, 1}, {0, 1, person, 1},
    };
    const Personality *owner;
    int channel;
    for (const auto &entry : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << entry.options << " " << std::dec << entry.offset);
        person->options = entry.options;
        EXPECT_TRUE(pers_resolve_channel(person, entry.offset, &owner, &channel));
        EXPECT_EQ(owner, entry.owner);
        EXPECT_EQ(channel, entry.channel);
        // The count itself is the first offset past the end.
        EXPECT_FALSE(pers_resolve_channel(person, pers_channel_count(person), &owner, &channel));
    }

    person->options = HEAD_OPTIONS_AFTER;
    EXPECT_EQ(pers_channel_count(person), 14);
    person->element_person = nullptr;
    // The channel exists, since the counts say so, but nobody describes it. Callers have to expect
    // a null owner along with a true result.
    EXPECT_TRUE(pers_resolve_channel(person, 6, &owner, &channel));
    EXPECT_EQ(owner, nullptr);
    PersonChannelInfo info;
    pers_channel_info(person, 6, &info);
    EXPECT_EQ(info.width, 0);
    // The first range is read without a check, so it has to be a valid, empty one here and not
    // null.
    EXPECT_EQ(pers_channel_first_range(person, 6)->high, 0);

    person->options = HEAD_OPTIONS_REPEAT;
    EXPECT_EQ(pers_channel_count(person), 6);
    person->element_count = 0;
    // No elements at all counts as one, so the own channels remain.
    EXPECT_EQ(pers_channel_count(person), 2);

    // A damaged file may claim any counts.
    person->options = HEAD_OPTIONS_BEFORE;
    // 65535 * 65535 is more than a signed 32-bit number holds, yet offset 0 must still resolve.
    person->element_count = person->element_channels = UINT16_MAX;
    EXPECT_TRUE(pers_resolve_channel(person, 0, &owner, &channel));
    EXPECT_EQ(owner, nullptr);
}

TEST(HeadChannels, RangeListShowsWhatTheValueMeans)
{
    engine_set_universes(1);
    prog_memory_init();
    Personality *person = make_person("Acme", "Spot", "", {8, 10});
    person->range_count = 4;
    person->ranges = alloc_person_ranges(4);
    const struct {
        uint16_t channel;
        uint8_t low, high;
        const char *name;
    } rows[] = {{0, 0, 99, "Open"}, {0, 100, 255, "Stars"}, {0, 200, 255, "Dots"}, {1, 0, 255, "Speed"}};
    for (int i = 0; i < 4; ++i) {
        PersonRange &range = person->ranges[i];
        range.channel = rows[i].channel;
        range.low = rows[i].low;
        range.high = rows[i].high;
        snprintf(range.name, sizeof range.name, "%s", rows[i].name);
    }
    // The first range points on to channel 1, whose own ranges then stand in its place.
    person->ranges[0].flags = PERSON_RANGE_LINKED;
    person->ranges[0].linked_channel = 1;
    // The index is built from the finished ranges, so this comes after the loop and the link.
    pers_index_ranges(person);
    ASSERT_TRUE(patch_place_records(10, 1, person, "Spot"));
    // The 8-bit level 210 sits one byte up in the output word. It lies in both Stars and Dots.
    channel_output[10] = 210 << 8;

    const HeadRangeList list = head_channel_ranges_list(10);
    ASSERT_EQ(list.entries.size(), 3u);
    EXPECT_EQ(list.entries[0].name.toStdString(), "Speed"); // another channel decides
    // Halfway from 100 to 255, cut down: 355 / 2 = 177.
    EXPECT_EQ(list.entries[1].middle, 177);
    EXPECT_EQ(list.selected, 2); // the later of two that hold the value
    EXPECT_TRUE(head_channel_ranges_list(200).entries.empty());
}

// ---- Elements and parts ----------------------------------------------------------------------------------

TEST(Elements, OfNumberedChannels)
{
    Personality *person = make_person("Acme", "Panel", "", {2, 16, 16, 16, 16});
    person->options = HEAD_OPTIONS_DUP;
    const int elements[] = {0, 1, 2, 3, 1};
    for (int i = 0; i < 5; ++i)
        person->channels[i].element = uint16_t(elements[i]);
    // Element 1 has channels 1 and 4; only the last one is moved to another part.
    person->channels[4].type2 |= 1 << PERSON_PART_SHIFT;
    EXPECT_EQ(pers_element_count(person), 3);
    EXPECT_EQ(pers_part_count(person), 2);
    EXPECT_EQ(pers_element_part_code(person, 1), 1);
    EXPECT_EQ(pers_element_span(person, 1), 3);
    EXPECT_EQ(pers_element_span(person, 2), 1);
    // The set also holds 0, although only two parts are counted above.
    EXPECT_EQ(pers_part_numbers(person), (std::set<int>{0, 1, 2}));

    static uint32_t map[PERSON_ELEMENT_MAP_SIZE];
    int count;
    person->channels[3].element = 65535; // from a file; there is no such cell
    // An element number this large must not be used as an index into the map; the count stays at
    // 3.
    EXPECT_TRUE(pers_element_channel_map(person, 2, map, &count));
    EXPECT_EQ(count, 3);
    EXPECT_EQ(map[2], 1u);
    person->options = 0;
    // Element and part numbers on the channels only mean something with the option set.
    EXPECT_EQ(pers_part_count(person), 0);
}

TEST(Elements, PartsOfOldFilesGetTheirTypes)
{
    Personality *person = make_person("Acme", "Strobe", "", {2, 16, 17, 18, 16, 17, 18, 19});
    person->options = HEAD_OPTIONS_DUP;
    for (int i = 1; i < 8; ++i) {
        person->channels[i].element = uint16_t(i);
        // Channels 1 to 3 go to part 0, 4 to 6 to part 1 and channel 7 to part 2.
        person->channels[i].type2 |= uint32_t((i - 1) / 3) << PERSON_PART_SHIFT;
    }
    EXPECT_TRUE(pers_assign_part_roles(person));
    // The first part with three colours becomes the main one, the second gets the next type, and
    // the single channel of attribute 19 is taken for a strobe.
    EXPECT_EQ(person->parts[0].type, uint32_t(HEAD_FN_TYPE_MAIN_RGB));
    EXPECT_EQ(person->parts[1].type, uint32_t(HEAD_FN_TYPE_CANDY));
    EXPECT_EQ(person->parts[2].type, uint32_t(HEAD_FN_TYPE_MAIN_STROBE));
    // All parts have a type now, so a second call has nothing to change and says so.
    EXPECT_FALSE(pers_assign_part_roles(person));
}

// ---- Emitters --------------------------------------------------------------------------------------------

TEST(Emitters, AreDerivedFromTheColourChannels)
{
    Personality *person = with_fine(make_person("Acme", "Par", "", {0, 16, 16, 17, 18, 16, 19}), {2});
    // The fine half of 16 and its second appearance add no emitter: 16, 17 and 18 remain.
    ASSERT_EQ(person->emitter_count, 3); // white only counts with its option
    EXPECT_EQ(person->emitters[2].attribute, 18);

    bool use_default;
    // No measured values and no RGB option: there is neither an emitter nor a default to use. With
    // the option set, the null comes with use_default instead.
    EXPECT_EQ(pers_channel_emitter(person, 16, &use_default), nullptr);
    EXPECT_FALSE(use_default);
    person->options = HEAD_OPTIONS_RGB;
    EXPECT_EQ(pers_channel_emitter(person, 16, &use_default), nullptr);
    EXPECT_TRUE(use_default);
    person->emitters[1].luminosity = 0.7f;
    EXPECT_EQ(pers_colour_emitter_at(person, 1, &use_default), &person->emitters[1]);
    // One emitter with values isn't enough; the other two still have none.
    EXPECT_FALSE(pers_emitters_complete(person));

    EXPECT_TRUE(pers_emitter_remove(person, 0));
    // Removing one closes the gap, so the emitter with 0.7 moves from index 1 to 0.
    EXPECT_EQ(person->emitters[0].attribute, 17);
    // Growing keeps the emitters there are and adds empty ones behind them.
    EXPECT_TRUE(pers_emitter_resize(person, 5));
    EXPECT_FLOAT_EQ(person->emitters[0].luminosity, 0.7f);
    EXPECT_EQ(person->emitters[4].attribute, 0);
    EXPECT_FALSE(pers_emitter_remove(person, 5));
}

// ---- Modes and attributes --------------------------------------------------------------------------------

TEST(Modes, NumberInAText)
{
    const struct {
        const char *text;
        int number;
    } cases[] = {{"Mode 12 (Extended)", 12}, {"Mode 08", 8}, {"16ch M3", 3}, {"Standard", 0}, {"", 0}};
    for (const auto &entry : cases)
        EXPECT_EQ(mode_number_of_text(entry.text), entry.number) << entry.text;
}

TEST(Attributes, BladeOrderComesFromTheFramingChannels)
{
    Personality *person = make_person("Acme", "Profile", "", {0, 54, 55, 52, 53, 56, 57, 58, 59});
    EXPECT_EQ(pers_blade_order(person), 6);
    for (int order = 0; order < BLADE_ORDER_NONE; ++order) {
        EXPECT_TRUE(pers_apply_blade_order(person, order));
        EXPECT_EQ(pers_blade_order(person), order);
        // Swapping the attributes must also rewrite type2, which holds a code derived from them.
        EXPECT_EQ(person->channels[1].type2, attr_channel_code(int(person->channels[1].attribute)));
    }
    // With one framing channel gone, no order can be recognised, and none can be applied either.
    person->channels[8].attribute = 0;
    EXPECT_EQ(pers_blade_order(person), BLADE_ORDER_NONE);
    EXPECT_FALSE(pers_apply_blade_order(person, 6));
}

TEST(Attributes, RangeTypesFollowTheirTable)
{
    uint32_t value = 0;
    std::vector<uint32_t> order;
    do {
        // The type sits above the low 12 bits. The walk ends when the next value is 0 again, and
        // the limit of 20 stops a table that never gets back there. Type 8 comes right after 1, so
        // the order is not a numeric one.
        order.push_back(value >> 12);
        value = attr_next_range_type(8, value);
    } while (value && order.size() < 20);
    EXPECT_THAT(order, testing::ElementsAre(0, 1, 8, 2, 3, 4, 5, 6, 7, 15));
    char text[40];
    EXPECT_TRUE(pers_type_value_text(8, 0x4000, text));
    EXPECT_STREQ(text, "CW F>S");
    EXPECT_FALSE(pers_type_value_text(8, 0x2000, text)); // the range's name says enough
    // The same value means nothing for another attribute, so the text depends on both.
    EXPECT_FALSE(pers_type_value_text(14, 0x4000, text));
}
