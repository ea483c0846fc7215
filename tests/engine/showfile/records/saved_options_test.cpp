// Every option through the two records that hold them: the settings and the set-up.
#include <QStringList>
#include <gtest/gtest.h>
#include <map>
#include <set>

#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/records/settings_record.h"
#include "engine/showfile/records/setup_record.h"
#include "engine/showfile/show_reset.h"
#include "tests/support/patch.h"
#include "tests/support/records.h"

namespace
{

using OptionValues = std::map<std::string, std::string>; // by label

std::string value_text(const OptionEntry &entry)
{
    if (entry.text_size)
        return static_cast<const char *>(entry.value);
    if (entry.flags & OPTION_FLOAT)
        return std::to_string(*static_cast<float *>(entry.value));
    return std::to_string(uint32_t(option_value(int(entry.id)))) +
           ((entry.flags & OPTION_KIND) == OPTION_ADDRESS
                ? ' ' + std::to_string(*static_cast<uint32_t *>(entry.value))
                : "");
}

template <typename Visit> void each_option(Visit visit)
{
    for (int id = 1; id < OPTION_SLOTS; ++id)
        if (const OptionEntry *entry = option_entry(id))
            visit(*entry);
}

OptionValues option_values()
{
    OptionValues values;
    each_option([&](const OptionEntry &entry) { values[entry.label] = value_text(entry); });
    return values;
}

// Values that no other option has, but where only a few are valid.
void set_options(int first)
{
    const bool other = first > 150;
    const std::map<std::string, uint32_t> only = {
        {"Touch screen", other},
        {"Audio output volume %", other ? 50 : 60},
        {"Serial remote protocol", other ? 0x61 : 0x41},
        {"Programmer sync mode", other},
        {"Show file format", other ? 8 : 2},
        {"Personality file format", other ? 3 : 5},
        {"Net session mode", other ? 1 : 2},
        {"DJ Deck 1", other ? 1 : 255},
        {"DJ Deck 2", other ? 2 : 254},
        {"DJ Deck 3", other ? 3 : 253},
        {"DJ Deck 4", other ? 4 : 252},
    };
    each_option([&](const OptionEntry &entry) {
        const uint32_t value = only.count(entry.label) ? only.at(entry.label) : uint32_t(first) + entry.id;
        if (entry.text_size)
            snprintf(static_cast<char *>(entry.value), entry.text_size, "%s; %u,", "Gr\303\274n", value);
        else if (entry.flags & OPTION_FLOAT)
            *static_cast<float *>(entry.value) = float(value) + 0.25f;
        else if (entry.flags & OPTION_32_BITS)
            *static_cast<uint32_t *>(entry.value) = value;
        else
            *static_cast<uint16_t *>(entry.value) = uint16_t(value);
    });
    snprintf(show_folder_name, sizeof show_folder_name, "show/heads"); // it has to be there
}

class SavedOptions : public testing::Test
{
protected:
    EmptyPatch patch;

    void SetUp() override
    {
        show_set_defaults();
        show_settings_defaults();
    }

    static std::string save_setup()
    {
        return written([](FILE *file) { setup_write(file, "show/a.shw"); });
    }

    static void load_setup(const std::string &record, uint32_t mask)
    {
        char name[160];
        ASSERT_EQ(begin_record(record), "T");
        setup_load_mask = mask;
        EXPECT_EQ(setup_read(nullptr, name, 1, 0), 1);
        EXPECT_STREQ(name, "show/a.shw");
    }
};

TEST_F(SavedOptions, AllComeBack)
{
    set_options(100);
    // An option that follows from the control net's interface.
    net_iface_table[NET_IFACE_CONTROL].flags = NIF_HAS_DMX | 0x800;
    const std::string setup = save_setup();
    const std::string settings = written(show_write_settings);
    const OptionValues saved = option_values();

    show_set_defaults();
    show_settings_defaults();
    set_options(200);
    option_wireless_key[0] = 0; // one that is there would stay
    load_setup(setup, SETUP_ALL);
    ASSERT_EQ(begin_record(settings), "Y");
    show_read_settings(nullptr, 0, 0, 0);

    // The first three are the same after every load; the last follows from the time until which it is off.
    const std::set<std::string> not_kept = {"Colour scheme", "Console mode (advanced settings)",
                                            "DMX frame timing", "Screen save"};
    for (const auto &[label, value] : option_values())
        EXPECT_EQ(value == saved.at(label), !not_kept.count(label)) << label << ": " << value;
}

TEST_F(SavedOptions, AMaskTakesOnlyItsGroup)
{
    set_options(100);
    const std::string setup = save_setup();
    std::map<std::string, uint32_t> group_of;
    for (uint32_t group = SETUP_UNIVERSES; group <= SETUP_DEVICES; group <<= 1) {
        set_options(200);
        net_iface_table[NET_IFACE_CONTROL] = {};
        const OptionValues before = option_values();
        load_setup(setup, group);
        for (const auto &[label, value] : option_values()) {
            if (value == before.at(label) || label == "Console mode (advanced settings)" ||
                label == "DMX frame timing")
                continue;
            EXPECT_TRUE(group_of.emplace(label, group).second) << label << " is in two groups";
        }
    }
    EXPECT_EQ(group_of["IP address"], SETUP_NETWORK);
    EXPECT_EQ(group_of["Colour scheme"], SETUP_CONSOLE);
    EXPECT_EQ(group_of["TCNet"], SETUP_TIMECODE);
    EXPECT_EQ(group_of["Hot takeover mode"], SETUP_SYNC);
    EXPECT_GT(group_of.size(), 100u);
}

} // namespace
