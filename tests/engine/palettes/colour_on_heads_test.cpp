// A colour that is recorded on one kind of head is the same on all others, as near as they can show it.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "engine/foundation/time/engine_tick.h"
#include "engine/palettes/palette_editing.h"
#include "engine/palettes/palette_recording.h"
#include "engine/personality/controllers/head_controllers.h"
#include "engine/personality/edit/edit.h"
#include "engine/personality/icons/builtin_colours.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/programmer/output.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"
#include "tests/support/rig.h"

namespace
{

// One palette serves every round. It is removed before each new recording, so nothing of the last
// source head stays in it.
constexpr int recorded = PALETTE_REF | PALETTE_COLOUR;

// The fixture patches ten heads that make colour in different ways, puts them in group 1 and
// samples what each can show. A test records a colour from one head, applies the palette to all of
// them and compares each result with the samples of that head. heads and reachable run in
// parallel: reachable[i] holds the samples of heads[i].
class ColourOnAllHeads : public testing::Test, public Rig
{
protected:
    using Levels = std::vector<uint8_t>; // by channel

    ColourOnAllHeads()
    {
        for (const char *type :
             {"LED Par_RGB 5ch", "Moving LED Wash_RGBW 14ch", "Moving Wash_CMY 17ch", "LED Par_HSI 4ch",
              "LED Par_CIE xy 6ch", "Moving Beam_15ch", "LED Fresnel_7ch", "LED Bar_8 cells 26ch"})
            heads.push_back(patch(type)[0]);
        heads.push_back(patch(make_personality(
            "Acme", "Amber par", {{ATTRIB_CYAN}, {ATTRIB_MAGENTA}, {ATTRIB_YELLOW}, {ATTRIB_AMBER}},
            HEAD_OPTIONS_RGB | HEAD_OPTIONS_AMBER))[0]);
        heads.push_back(patch(two_wheels())[0]);
        record_group(1, heads);
        start_colours();
        for (int head : heads)
            reachable.push_back(colours_of(head));
    }

    // Each wheel has four slots 40 levels wide and a spin range above them. For i = 7 the range
    // lies on channel 1, runs from 80 to 119 and has the icon for 0xFFFF00; i = 9 covers 160 to
    // 255.
    static Personality *two_wheels()
    {
        Personality *spot = make_personality("Acme", "Two wheels", {{ATTRIB_COL1}, {ATTRIB_COL2}});
        const uint32_t icons[2][4] = {{0xFFFFFF, 0x0000FF, 0x00FF00, 0x00FFFF},
                                      {0xFFFFFF, 0xFF0000, 0xFFFF00, 0xFF00FF}};
        for (int i = 0; i < 10; ++i) {
            pers_insert_range(spot, i);
            PersonRange &range = spot->ranges[i];
            range = {};
            range.channel = uint16_t(i / 5);
            range.low = uint8_t(i % 5 * 40);
            range.high = uint8_t(i % 5 == 4 ? 255 : range.low + 39);
            // The spin range gets icon 0 instead of a colour, so only the slots name one.
            range.icon = i % 5 == 4 ? 0 : builtin_colour_id(icons[i / 5][i % 5]);
            snprintf(range.name, sizeof range.name, i % 5 == 4 ? "Spin" : "Slot");
        }
        pers_index_ranges(spot);
        return spot;
    }

    static const ControllersEntry &controllers(int head)
    {
        return head_controllers_for(head_table[head].personality);
    }

    // Reads the colour of the head's first element only. The levels are indexed by channel of the
    // whole rig, so one set of levels can be read for any head.
    static XyYColour colour(int head, const Levels &levels)
    {
        const auto read = [&](int channel) { return ChannelLevel(levels[size_t(channel)]); };
        return controllers_element_read_colour(controllers(head),
                                               controllers_first_element(controllers(head)), read, head);
    }

    // A sample of what the head can show, from its levels.
    static std::vector<XyYColour> colours_of(int head)
    {
        // The entries are offsets from the head's first channel, which is why head is added
        // wherever they index levels.
        const auto &driven =
            controllers_element_entry(controllers(head), controllers_first_element(controllers(head)));
        std::vector<XyYColour> colours;
        Levels levels(size_t(channel_count), 0);
        const int kind =
            controllers_element_kind(controllers(head), controllers_first_element(controllers(head)));
        const bool wheels = kind == COLOUR_SETUP_WHEEL;
        const bool white = kind == COLOUR_SETUP_CTC; // a tint would make blue pink
        // The second channel is held halfway while only the first is swept.
        if (white && driven.size() > 1)
            levels[size_t(head + driven[1])] = 128;
        // Counts the channels that are swept together. Wheels and colour temperature use one, the
        // rest at most three; a fourth, such as white, stays at 0.
        const size_t mixed = wheels || white ? 1 : std::min<size_t>(driven.size(), 3);
        // Keeps the number of samples small: one channel gives 256, two give 26 * 26 = 676, and
        // three give 6 * 6 * 6 = 216.
        const int step = mixed == 1 ? 1 : mixed == 2 ? 10 : 51;
        // A lambda cannot name itself, so it is handed in as self. Each call sweeps one channel
        // and leaves the later ones to the next call; once place reaches end, all levels are set
        // and one sample is taken.
        const auto vary = [&](const auto &self, size_t place, size_t end) -> void {
            if (place == end) {
                colours.push_back(colour(head, levels));
                return;
            }
            uint8_t &level = levels[size_t(head + driven[place])];
            for (int value = 0; value <= 255; value += step) {
                level = uint8_t(value);
                self(self, place + 1, end);
            }
            // Without this the first wheel would still stand at 255 while the second one is swept.
            level = 0;
        };
        // One wheel has the colour while the others are open.
        for (size_t first = 0; first == 0 || (wheels && first < driven.size()); ++first)
            vary(vary, first, first + mixed);
        return colours;
    }

    // Compares x and y only. Brightness is left out, so a dimmer head with the same hue and
    // saturation counts as equal.
    static double distance(const XyYColour &a, const XyYColour &b)
    {
        return std::hypot(a.x - b.x, a.y - b.y);
    }

    // The distance from the wanted colour to the closest sample of heads[target]. It starts at 1,
    // which is also the result if there are no samples.
    double nearest(size_t target, const XyYColour &wanted) const
    {
        double best = 1;
        for (const XyYColour &colour : reachable[target])
            best = std::min(best, distance(colour, wanted));
        return best;
    }

    // Takes the upper byte of each 16-bit output, which gives the same 0 to 255 levels that
    // colours_of() puts in its samples.
    static Levels output()
    {
        Levels levels;
        for (uint32_t channel = 0; channel < uint32_t(channel_count); ++channel)
            levels.push_back(uint8_t(channel_output[channel] >> 8));
        return levels;
    }

    // Gives the head the colour as a picker does, and records what it shows.
    static XyYColour record_colour(int head, uint32_t rgb)
    {
        prog_clear();
        select({head});
        const XyYColour wanted = colour_rgb24_to_xyY(rgb, true);
        ColourWriteCache cache;
        const auto write = [](int channel, uint8_t level, int) {
            prog_set_channel(channel, level, nullptr, 0);
        };
        // Every element is written, although colour() reads back only the first.
        for (uint32_t element = 0; element < controllers(head).elementCount; ++element)
            controllers_element_write_colour(controllers(head), int(element), wanted, write, head, cache,
                                             0.5f);
        prog_changed();
        // Read before the programmer is cleared. It may differ from wanted, since the head shows
        // the colour only as well as it can, and the other heads are measured against this and not
        // against rgb.
        const XyYColour shown = colour(head, output());
        pal_remove_attrs(recorded, ALL_ATTRIBUTES);
        EXPECT_TRUE(pal_record_entry(recorded, attrib_mask_colour, 0));
        prog_clear();
        return shown;
    }

    Heads heads;
    std::vector<std::vector<XyYColour>> reachable;
};

} // namespace

// Ten source heads, twelve colours and two ways of applying make 240 rounds, and each round checks
// all ten heads, the source included.
TEST_F(ColourOnAllHeads, IsTheNearestThatEachCanShow)
{
    constexpr uint32_t colours[] = {0x0000FF, 0x00FF00, 0xFF0000, 0x00FFFF, 0xFFFF00, 0xFF00FF,
                                    0xFFFFFF, 0x0080FF, 0xFF8000, 0xFF0080, 0x80FF80, 0xC0C0FF};
    constexpr int all_heads_colour_and_beam = 4, colour_palettes = 4;
    constexpr double tolerance = 0.02;
    for (const bool by_group : {false, true})
        for (size_t source = 0; source < heads.size(); ++source)
            for (const uint32_t rgb : colours) {
                option_expand_palettes = by_group ? 0 : all_heads_colour_and_beam;
                // Both settings get their share: six of the twelve colours are odd numbers, such
                // as 0x0000FF, and six are even, such as 0x00FF00.
                option_default_palettes = rgb & 1 ? colour_palettes : 0;
                // Recording is done with group cues off in both passes. Only the way of applying
                // differs, and it is set after record_colour().
                option_group_cues = GROUP_CUES_OFF;
                const XyYColour shown = record_colour(heads[source], rgb);
                option_group_cues = by_group ? GROUP_CUES_PREFER : GROUP_CUES_OFF;
                engine_tick += 1000;
                // Both arms of the conditional must have the same type, so the result of
                // sel_select_group() is cast to void to match select().
                by_group ? (void)sel_select_group(1) : select(heads);
                ASSERT_TRUE(pal_apply_to_selection(recorded, ALL_ATTRIBUTES, 0, nullptr, 0));
                const Levels levels = output();
                for (size_t target = 0; target < heads.size(); ++target) {
                    const XyYColour got = colour(heads[target], levels);
                    // A head that can show the colour exactly has to come within 0.02 of it. One
                    // whose closest sample is 0.1 away may be off by 0.12.
                    EXPECT_LE(distance(got, shown), nearest(target, shown) + tolerance)
                        << (by_group ? "by group: " : "by head: ") << std::hex << rgb << " of "
                        << head_table[heads[source]].personality->file_stem << " (" << shown.x << ", "
                        << shown.y << ") on " << head_table[heads[target]].personality->file_stem << " ("
                        << got.x << ", " << got.y << ")";
                }
            }
}

// Here the source is the RGBW wash, and only three colour attributes are set by hand.
// record_colour() instead goes through the colour controllers. The palette is thus recorded while
// the programmer has no value for white, and the other heads must still match what the lamp
// showed.
TEST_F(ColourOnAllHeads, IsWhatALampShowsWhenItsWhiteWasNeverTouched)
{
    constexpr int all_heads_colour_and_beam = 4;
    const int source = heads[1];
    for (const bool by_group : {false, true}) {
        option_expand_palettes = by_group ? 0 : all_heads_colour_and_beam;
        option_group_cues = GROUP_CUES_OFF;
        select({source});
        for (const auto &[attribute, level] :
             {std::pair(ATTRIB_CYAN, 0), {ATTRIB_MAGENTA, 0}, {ATTRIB_YELLOW, 255}})
            prog_set_attr(attribute, level);
        // Taken from the output before the programmer is cleared, so it includes whatever the
        // untouched white channel gives.
        const XyYColour blue = colour(source, output());
        pal_remove_attrs(recorded, ALL_ATTRIBUTES);
        ASSERT_TRUE(pal_record_entry(recorded, attrib_mask_colour, 0));
        prog_clear();
        option_group_cues = by_group ? GROUP_CUES_PREFER : GROUP_CUES_OFF;
        engine_tick += 1000;
        by_group ? (void)sel_select_group(1) : select(heads);
        ASSERT_TRUE(pal_apply_to_selection(recorded, ALL_ATTRIBUTES, 0, nullptr, 0));
        for (size_t target = 0; target < heads.size(); ++target)
            EXPECT_LE(distance(colour(heads[target], output()), blue), nearest(target, blue) + 0.02)
                << by_group << " " << head_table[heads[target]].personality->file_stem;
    }
}
