/*
 * Checks the table of options, the texts and numbers made of their values, and how resets and
 * other settings act on them. The options are global variables, so a test sets the ones that
 * matter to it before it calls a function. Most tests find an option's number by its label with
 * id_of and hand that number to the function under test.
 */
#include "engine/show/settings/options.h"

#include <gtest/gtest.h>
#include <cstring>
#include <map>
#include <string>

#include "engine/show/settings/setup.h"
#include "engine/showfile/show_reset.h"

// Begins at 1, because 0 is the answer for a label that isn't found. Such a label fails the test
// but doesn't end it.
static int id_of(const char *label)
{
    for (int id = 1; id < OPTION_SLOTS; ++id)
        if (const OptionEntry *entry = option_entry(id); entry && !strcmp(entry->label, label))
            return id;
    ADD_FAILURE() << label;
    return 0;
}

// Takes 64 bits so that a mask such as 0xABCDEF01 can be written as it is. The conversion to int
// keeps its 32 bits.
static std::string shown(const char *label, int64_t value)
{
    char text[OPTION_TEXT_SIZE];
    EXPECT_EQ(option_format_value(id_of(label), int(value), text), 1) << label;
    return text;
}

TEST(Options, EveryOptionHasItsPlaceInTheWindow)
{
    int options = 0;
    std::map<const void *, int> variables;
    for (int id = 0; id < OPTION_SLOTS; ++id)
        if (const OptionEntry *entry = option_entry(id)) {
            ++options;
            EXPECT_EQ(int(entry->id), id);
            // With its terminating null, a label fits into 40 bytes.
            EXPECT_LT(strlen(entry->label), 40u);
            // The count before the increment is 0 the first time. A second option on the same
            // variable would give 1 and fail.
            EXPECT_EQ(variables[entry->value]++, 0) << entry->label;
        }
    EXPECT_EQ(options, 237);

    EXPECT_EQ(option_order_count(), 250);
    EXPECT_EQ(option_order_id(0), 1);
    // A 0 inside the order is a place without an option. Past the end the answer is 0 too, so it
    // can't serve as an end mark; option_order_count gives the length.
    EXPECT_EQ(option_order_id(4), 0);
    EXPECT_EQ(option_order_id(249), 252);
    EXPECT_EQ(option_order_id(250), 0);
    EXPECT_EQ(option_order_index(48), 12);
    EXPECT_EQ(option_order_index(250), 0); // not in the window

    EXPECT_EQ(option_entry(34), nullptr);
    EXPECT_EQ(option_entry(-1), nullptr);
    EXPECT_EQ(option_entry(255), nullptr);
}

TEST(Options, ValuesAsTexts)
{
    EXPECT_EQ(shown("Auto backup", 2), "Always");
    // A value without a name is shown as a number of three digits.
    EXPECT_EQ(shown("Auto backup", 7), "007");
    EXPECT_EQ(shown("Programmer Speed Master", 65535), "Ignore");
    // Stored from 0 but shown from 1: 99 becomes SP100 and 10 becomes SP11.
    EXPECT_EQ(shown("Programmer Speed Master", 99), "SP100");
    EXPECT_EQ(shown("Programmer Speed Master", 10), "SP11");
    EXPECT_EQ(shown("Quiram+Morlune", 0), "None");
    // Each set bit adds its name with a blank in front: 0xA has two bits and two names, 0xF has
    // four. The latter is cut after 39 characters, which costs the last letter.
    EXPECT_EQ(shown("Quiram+Morlune", 0xA), " Lorvex (Gateway) Morlune");
    EXPECT_EQ(shown("Quiram+Morlune", 0xF), " Inbuilt Lorvex (Gateway) Remote Morlun");
    EXPECT_EQ(shown("Hot takeover detect time", 166), "5.00s");
    // The first part of the address is in the lowest byte: C0 is 192, A8 is 168, then come 00 and
    // 01.
    EXPECT_EQ(shown("IP address", 0x0100A8C0), "192.168.0.1");
    EXPECT_EQ(shown("Faulty motor mask", 0xABCDEF01), "abcdef01");
    EXPECT_EQ(shown("Latitude", 51), "51.00");

    char text[OPTION_TEXT_SIZE] = "old";
    // An option whose value has no text returns 0 and must still empty the buffer, or the old text
    // would be shown.
    EXPECT_EQ(option_format_value(id_of("Splash image"), 0, text), 0);
    EXPECT_STREQ(text, "");

    const OptionValueName *names;
    int count;
    EXPECT_EQ(option_set_text(13, text, &names, &count), 1);
    EXPECT_STREQ(text, "Set option Show file format");
    ASSERT_EQ(count, 3);
    // The third name stands for 8, so a position in the list must not be taken for the value.
    EXPECT_EQ(names[2].value, 8u);
    EXPECT_EQ(option_set_text(34, text, &names, &count), 0);
    EXPECT_STREQ(text, "");
}

TEST(Options, ValuesHaveTheirWidths)
{
    // Needs all 16 bits without a sign; read as a signed number it would be -1.
    option_prog_speed_master = 65535;
    EXPECT_EQ(option_value(id_of("Programmer Speed Master")), 65535);
    option_latitude = -33.9f;
    // The fraction is cut off towards zero, so -33.9 gives -33 and not -34.
    EXPECT_EQ(option_value(id_of("Latitude")), -33);
    option_faulty_motors = 0x12345678;
    EXPECT_EQ(option_value(id_of("Faulty motor mask")), 0x12345678);
    option_ip = 1;
    // An address isn't handed out as a number: the result is 0 although the variable holds 1.
    EXPECT_EQ(option_value(id_of("IP address")), 0);
    EXPECT_EQ(option_has_value(id_of("Faulty motor mask"), 0x12345678), 1);
    EXPECT_EQ(option_has_value(34, 0), 0);
}

TEST(Options, ClearingSparesWhatIsNoChoice)
{
    // Values other than 0 show which variables options_clear resets and which it passes over.
    option_igmp_querier = 10;
    option_sacn_priority = 7;
    option_ip = 5;
    option_quiram_morlune = 3;
    strcpy(option_wireless_ssid, "stage");
    options_clear();
    EXPECT_EQ(option_igmp_querier, 0u);
    EXPECT_STREQ(option_wireless_ssid, "");
    EXPECT_EQ(option_sacn_priority, 7);
    EXPECT_EQ(option_ip, 5u);
    EXPECT_EQ(option_quiram_morlune, 3u);
    EXPECT_STREQ(show_folder_name, "");
}

TEST(Options, DefaultsOfTheConsoleAndOfANewShow)
{
    // 9 is none of the defaults expected below, so a variable that was passed over would be
    // noticed.
    option_prog_overrides_htp = 9;
    option_reduced_rate = 9;
    option_default_palettes = 9;
    show_set_defaults();
    EXPECT_STREQ(show_folder_name, "show");
    EXPECT_EQ(option_reduced_rate, 276);
    EXPECT_EQ(option_osc_rx_port, 8000);
    EXPECT_EQ(option_audio_max_level, 255);
    EXPECT_EQ(option_takeover_detect_time, 166);
    EXPECT_EQ(option_prog_overrides_htp, 0);

    // The defaults of a new show must leave this setting of the console alone, while they replace
    // what belongs to the show.
    option_reduced_rate = 4;
    strcpy(show_splash_image, "x.png");
    show_settings_defaults();
    EXPECT_EQ(option_prog_overrides_htp, 1);
    EXPECT_EQ(option_default_palettes, 15);
    EXPECT_EQ(option_prog_speed_master, 65535);
    EXPECT_STREQ(show_splash_image, "");
    EXPECT_EQ(option_reduced_rate, 4); // the console's own
}

TEST(Options, OtherSettingsGovernSome)
{
    const int detect_time = id_of("Hot takeover detect time");
    const int sync_ip = id_of("Show data sync IP");
    const int gateway = id_of("Gateway address");
    options_reset_net_flags();
    EXPECT_EQ(option_flags[sync_ip], 0u);

    // The flags depend on the modes and are worked out by options_reset_net_flags, so it has to
    // run after each change of a mode.
    net_session_mode = 2;
    options_reset_net_flags();
    EXPECT_EQ(option_flags[sync_ip], 2u);
    EXPECT_EQ(option_flags[detect_time], 0u);
    net_session_mode = 3;
    option_control_net_mode = 2;
    options_reset_net_flags();
    EXPECT_EQ(option_flags[detect_time], 2u);
    // 6 contains the 2 that the other options get, and a further bit.
    EXPECT_EQ(option_flags[gateway], 6u);

    char text[OPTION_TEXT_SIZE] = "";
    // Returns 1 with an empty text as long as no gateway is known. In mode 0 the live address
    // isn't offered at all, and the result is 0.
    EXPECT_EQ(option_entry(gateway)->display(gateway, text), 1);
    EXPECT_STREQ(text, "");
    control_net_live.gateway = 0x0100A8C0;
    EXPECT_EQ(option_live_address(gateway, text), 1);
    EXPECT_STREQ(text, "192.168.0.1");
    option_control_net_mode = 0;
    EXPECT_EQ(option_live_address(gateway, text), 0);
}
