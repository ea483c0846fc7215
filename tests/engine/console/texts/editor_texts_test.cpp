#include "engine/comms/comms.h"
#include "engine/comms/links.h"
#include "engine/console/texts/cue_time_texts.h"
#include "engine/console/texts/option_entry.h"
#include "engine/console/texts/option_texts.h"
#include "engine/display/head_colour_tags.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/patch/patching.h"
#include "engine/show/cues/fx.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/cue_times.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "tests/support/patch.h"

#include <gtest/gtest.h>

template <typename Show, typename... Arguments> static std::string shown(Show show, Arguments... arguments)
{
    char text[VALUE_TEXT_SIZE] = "stale";
    show(text, arguments...);
    return text;
}

TEST(CueTimeTexts, ShowDelaysFadesAndSpreads)
{
    constexpr uint32_t ends_in = 2 << 6, centre_out = 3 << 6;
    const std::tuple<CueTimes, const char *, const char *> cases[] = {
        {{3000, 0, 0, 0, 0, 0, 0}, "3.00s", "3.00s"},
        {{3000, 1500, 0, 0, 0, 0, 0}, "1.50s/3.00s", "3.00s"},
        {{3000, 2000, 1000, 0, 0, 0, CTF_SPREAD}, "0.00s>2.00s/1.00s>3.00s", "1.00s>3.00s"},
        {{3000, 2000, 1000, 2000, 0, 0, CTF_SPREAD | ends_in}, "2.00s/1.00s>3.00s>1.00s", "1.00s>3.00s"},
        {{3000, 0, 1000, 0, 0, 0, CTF_SPREAD | centre_out}, "3.00s>1.00s>3.00s", "1.00s>3.00s"},
        {{1000, 4000, 0, 0, 0, 0, CTF_SPREAD | CTF_TOTAL | CTF_KEEP_FADE | ends_in},
         "4.00/1.00*+s",
         "4.00/1.00*+s"},
    };
    for (const auto &[times, whole, fade] : cases) {
        EXPECT_EQ(shown(cue_times_text, &times), whole);
        EXPECT_EQ(shown(cue_times_fade_text, &times), fade);
    }
    EXPECT_EQ(shown(cue_times_text, nullptr), "");

    uint16_t words[TIME_WORDS] = {};
    words[TIME_DELAY_COLOUR] = 100;
    words[TIME_FADE_HTP_IN] = words[TIME_FADE_COLOUR] = 200;
    EXPECT_EQ(shown(class_time_text, words, ATTRIB_CTO), "3.00/6.00s");
    EXPECT_EQ(shown(class_time_text, words, ATTRIB_INTENSITY2), "6.00s");
    EXPECT_EQ(shown(class_time_text, words, ATTRIB_PAN), "0.00s");
}

TEST(Options, StepAndTakeKeys)
{
    uint32_t settings = WAVE_INST_SETTINGS2_USE_GROUPS, second = 0;
    for (const char *name : {"All chans", "Within groups", "Grid H", "Grid V", "Grid All", "Groups"}) {
        flags_from_command_line(settings);
        EXPECT_EQ(shown(group_spread_text, settings), name);
    }
    for (const char *name : {"Inc", "Sync", "Dup"}) {
        elements_mode_from_command_line(settings, second);
        EXPECT_EQ(shown(elements_mode_text, settings, second), name);
    }
    WaveInst fx = {};
    const std::tuple<const char *, const char *, const char *, const char *> typed[] = {
        {"w", "Within groups", "No", "No"},
        {"yes", "Groups", "Yes", "One Shot"},
        {"4", "Grid V", "Yes", "Four Shot"},
        {"0", "Groups", "No", "No"},
    };
    for (const auto &[line, spread, track_out, shots] : typed) {
        cmd_set_text(line);
        flags_from_command_line(settings);
        track_out_from_command_line(settings);
        fx_shots_from_command_line(&fx);
        EXPECT_EQ(shown(group_spread_text, settings), spread);
        EXPECT_EQ(shown(track_out_text, settings), track_out);
        EXPECT_EQ(shown(fx_shots_text, &fx), shots);
    }
    for (const auto &[entry, name] :
         {std::pair("3", "3's"), {".4", "4 Chunks"}, {"5", "5 Chunks"}, {"", "None"}, {"600", "2 Chunks"}}) {
        parts_from_text(entry, fx.segments);
        EXPECT_EQ(shown(parts_chunks_text, &fx), name);
    }
}

TEST(Options, NameCodesAndGroups)
{
    EXPECT_EQ(shown(curve_name_text, 0x70000, true), "Reserved");
    EXPECT_EQ(shown(curve_name_text, 0xD0000, true), "User 2");
    EXPECT_EQ(shown(curve_name_text, UINT32_MAX, true), "Mixed");
    EXPECT_EQ(shown(media_source_text, 55), "Serv 50");
    EXPECT_EQ(shown(media_source_text, 57), "");

    Wave wave = {};
    wave.attribute_count = 2;
    wave.kind = 257;
    WavePart parts[40] = {};
    for (uint32_t i = 0; i < 40; ++i)
        parts[i].channel = 4000 + i / 2;
    WaveInst fx = {};
    fx.wave = &wave;
    fx.parts = parts;
    fx.part_count = 40;
    fx.settings2 = WAVE_INST_SETTINGS2_USE_GROUPS;
    EXPECT_EQ(shown(fx_groups_text, &fx), "G4000+4001+4002+4003+4004+4005+4006");
    EXPECT_EQ(shown(fx_direction_text, &fx), "Fwd");
    fx.type = 0x2 << 16;
    EXPECT_EQ(shown(fx_direction_text, &fx), "Normal");
}

TEST(HeadColourTags, FollowTheShowsSetting)
{
    const EmptyPatch patch;
    ASSERT_TRUE(patch_place_head(513, make_personality("Acme", "Spot", {{ATTRIB_PAN}}), 1));
    head_table[513].colour = 0xAA123456;
    head_table[513].owner_number = 2;
    comms_links[1].socket = 99;
    comms_links[1].peer_ip = console_info[3].ip = 7;
    console_info[3].last_seen = 1;
    console_info[3].user = 4;
    user_table[4].colour = 0x445566;
    const std::pair<int, uint32_t> cases[] = {{0, 0},        {1, 0x0000FF}, {2, 0},         {5, 0},
                                              {6, 0x123456}, {9, 0xFF0000}, {10, 0x445566}, {11, 0}};
    for (const auto &[mode, expected] : cases) {
        head_colour_mode = uint16_t(mode);
        uint32_t colour = 1;
        EXPECT_EQ(head_display_colour(513, &colour), expected != 0);
        EXPECT_EQ(colour, expected) << mode;
        EXPECT_FALSE(head_display_colour(1, &colour));
    }
}
