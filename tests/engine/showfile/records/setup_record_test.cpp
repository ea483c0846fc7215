/*
 * Writes the set-up record from the engine's global tables and reads it back, to see what survives
 * the trip. A test fills the globals, save() gives the record as text, the globals are reset or
 * changed, and load() reads the text in again. Some tests alter the text in between, with
 * replaced() or by cutting it, to get longer, older or broken records. The globals outlive a test,
 * so SetUp() puts the defaults back first. The wireless key, the login key and the panel logins
 * take another path, through secrets.dat in the data directory.
 */
#include "engine/showfile/records/setup_record.h"

#include <QFileInfo>
#include <gtest/gtest.h>

#include "engine/dmxnet/devices/tnet_devices.h"
#include "engine/services/devices/lyntec_panels.h"
#include "engine/services/media_servers.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/safe/secrets.h"
#include "tests/support/patch.h"
#include "tests/support/records.h"

namespace
{

// The port count is 5 whatever is passed, so the caller must hand over an array of at least five
// ports.
TolvNetDevice storedNode(NetPort *ports, uint32_t moreFlags)
{
    TolvNetDevice node = {};
    node.id = 7;
    node.port_count = 5;
    node.ports = ports;
    node.flags = TD_USED | TD_PENDING | moreFlags;
    node.port_mode = 1;
    node.ip = 2;
    node.mask = 3;
    memcpy(node.mac, "\1\2\3\4\5\xff", sizeof node.mac);
    node.mode_word = 9;
    node.product = 0x334A;
    strcpy(node.name, "Node");
    return node;
}

class SetupRecord : public testing::Test
{
protected:
    // With 400 universes the last valid index is 399, which the tests below use to reach the end
    // of each list.
    EmptyPatch patch{400};

    void SetUp() override { show_set_defaults(); }

    static std::string save()
    {
        return written([](FILE *file) { setup_write(file, "a"); });
    }

    // The mask is a global that has to be set before setup_read(), and it stays set afterwards. A
    // lower version has the same text read as that of an older file.
    static void load(const std::string &record, uint32_t mask = SETUP_ALL, int version = rf_format_version)
    {
        char name[160];
        begin_record(record, version);
        setup_load_mask = mask;
        setup_read(nullptr, name, 1, 0);
    }
};

std::string replaced(std::string text, const std::string &from, const std::string &to)
{
    const size_t at = text.find(from);
    EXPECT_NE(at, std::string::npos) << from;
    // A text that isn't found fails the test but is returned unchanged, since replace() at npos
    // would throw.
    return at == std::string::npos ? text : text.replace(at, from.size(), to);
}

TEST_F(SetupRecord, WhatTheOptionsDontHold)
{
    uni_setup_flags[399] = 0x01100123;
    uni_unicast_ip2[399] = 0x01020304;
    // Texts stand between double quotes in the record, so the quote in this name comes back as an
    // apostrophe. The comma and the semicolon inside it must come back as they are.
    snprintf(uni_names[399], sizeof uni_names[399], "5\", left; back");
    calibration_words[3] = 9;
    wing_table[7] = {0x12345, {0x10001, 2}, {3, 4, 5, 6}, "Wing"};
    // This level isn't expected back: after loading, CALIBRATION_LEVEL stands in its place.
    wing_levels[7] = 127;
    console_setup.positions[7] = {-5, 6, {1, 2, 3, 4, 5}};
    console_setup.layout_entries[12] = 77;
    window_geometry = {-100, 20, 800, 600, 3};
    setup_vis_settings.beam_brightness = 0.75f;
    tracked_positions[99] = {2, {3, 4}, "Tracked, thing", {1, 2, 3}, {4, 5, 6}, 0};
    // Of the two flags only MEDIA_ENABLED is expected after loading.
    media_servers[49] = {"Server",  MEDIA_ENABLED | MEDIA_REQUEST_SENT, 500, 12, 3, 0x0A00000A, 8, {"a", "b"},
                         {"c", "d"}};
    snprintf(net_iface_table[5].name, sizeof net_iface_table[5].name, "wlan");
    net_iface_table[5].stored_words[3] = 0xFFFFFFFF;
    NetPort *ports = alloc_net_ports(5);
    ports[4] = {5, 8, 33, NET_PORT_SACN, 0, 399, 0, 1, 2, 3, 4, 0, 0, "Port", 0};
    // The device is stored from slot 3 and looked for in slot 0 after loading, so a place in this
    // table isn't kept.
    tnet_device_table[3] = storedNode(ports, TD_ONLINE);
    tnet_device_table[4].flags = TD_USED;
    const std::string first = save();

    show_set_defaults();
    // Cleared by hand, so that what these two tables hold afterwards must come from the record.
    std::fill(wing_table, std::end(wing_table), WingSetup());
    std::fill(media_servers, std::end(media_servers), MediaServerEntry());
    load(first);
    EXPECT_STREQ(uni_names[399], "5', left; back");
    EXPECT_EQ(wing_levels[7], CALIBRATION_LEVEL);
    EXPECT_EQ(wing_table[0].flags, 8u);
    EXPECT_EQ(console_setup.positions[7].x, -5);
    EXPECT_EQ(window_geometry.x, -100);
    EXPECT_STREQ(tracked_positions[99].name, "Tracked, thing");
    EXPECT_EQ(media_servers[49].flags, MEDIA_ENABLED);
    EXPECT_EQ(net_iface_table[5].stored_words[3], 0xFFFFFFFF);
    ASSERT_TRUE(tnet_device_table[0].ports);
    EXPECT_EQ(tnet_device_table[0].ports[4].universe, 399);
    EXPECT_EQ(tnet_device_table[0].mode_word, 9u);

    // What came back is saved as it was read.
    const std::string second = save();
    // The first record can't serve for this comparison, because loading it changes some values,
    // such as the quote in the name. From the second one on the text must stay the same.
    load(second);
    EXPECT_EQ(save(), second);
}

TEST_F(SetupRecord, SecretsStandElsewhere)
{
    const std::string key = "s3cret key", password = "panel password";
    snprintf(option_wireless_key, sizeof option_wireless_key, "%s", key.c_str());
    // In hex this last byte would read "ab" at the end of a line, which is what the search below
    // looks for.
    console_setup.session_login_key[31] = 0xAB;
    lyntec_panels[2] = {0x0102000A, {1, 2, 3, 4}, "Hall", "operator", "panel password"};
    const std::string record = save();
    for (const std::string &secret : {key, password, std::string("operator"), std::string("ab,\n")})
        EXPECT_EQ(record.find(secret), std::string::npos) << secret;
    const QFileInfo file(patch.data.path("secrets.dat"));
    // Only the owner may read and write the file. Qt reports the rights of the current user as
    // well, so the User flags appear beside the Owner flags.
    EXPECT_EQ(file.permissions(), QFile::ReadOwner | QFile::WriteOwner | QFile::ReadUser | QFile::WriteUser);

    // The next start.
    show_set_defaults();
    std::fill(lyntec_panels, std::end(lyntec_panels), LyntecPanel());
    EXPECT_STREQ(option_wireless_key, "");
    // The record was just shown to hold no secrets, so the values found after this come from
    // secrets.dat.
    load(record);
    EXPECT_EQ(option_wireless_key, key);
    EXPECT_EQ(console_setup.session_login_key[31], 0xAB);
    EXPECT_EQ(lyntec_panels[2].password, password);

    // Old files have them. An empty field keeps what is there, but for another panel.
    const std::string old = replaced(record, "\"Hall\",\"\",\"\",", "\"Hall\",\"guest\",\"old\",");
    load(old);
    EXPECT_STREQ(lyntec_panels[2].user, "guest");
    // The login fields of this record are empty, so the password "old" from the load before has to
    // stay.
    load(record);
    EXPECT_STREQ(lyntec_panels[2].password, "old");
    // Only the address differs, 0902000a instead of 0102000a. That makes it another panel, which
    // must not inherit the password.
    load(replaced(record, "0102000a,", "0902000a,"));
    EXPECT_STREQ(lyntec_panels[2].password, "");

    // One that was taken away doesn't come back.
    option_wireless_key[0] = 0;
    // Called for its effect on secrets.dat: saving with an empty key removes the stored one, so
    // the next load finds nothing to bring back.
    save();
    load(record);
    EXPECT_STREQ(option_wireless_key, "");
    EXPECT_FALSE(patch.data.read("secrets.dat").contains("s3cret"));
}

// Universe 0 has an enabled output, universe 1 only an input. With the merge mask the first is
// taken from the record, while the second is left with address 1 and not 0x678.
TEST_F(SetupRecord, MergesTheUniversesThatTheFileSends)
{
    uni_setup_flags[0] = UF_SACN_OUT | UF_ENABLED;
    univ_set_out_address(0, 0x345);
    uni_unicast_ip[0] = 11;
    uni_setup_flags[1] = UF_ARTNET_IN;
    univ_set_out_address(1, 0x678);
    uni_unicast_ip[1] = 22;
    const std::string record = save();

    show_set_defaults();
    load(record, SETUP_MERGE_UNIVERSES);
    EXPECT_EQ(univ_out_address(0), 0x345);
    EXPECT_EQ(uni_unicast_ip[0], 11u);
    EXPECT_EQ(univ_out_address(1), 1);
    EXPECT_EQ(uni_unicast_ip[1], 0u);
}

TEST_F(SetupRecord, MendsWhatNoLongerCounts)
{
    option_web_server_port = option_remote_port = option_osc_tx_port = option_sacn_priority = 0;
    option_colour_scheme = 1;
    // The record gets 5, but memory holds 7 when it is loaded, and the 7 has to stay.
    show_library_words[1] = 5;
    const std::string record = save();
    show_library_words[1] = 7;
    load(record);
    EXPECT_EQ(option_web_server_port, 8080);
    EXPECT_EQ(option_remote_port, 6553);
    EXPECT_EQ(option_osc_tx_port, 9000);
    EXPECT_EQ(option_sacn_priority, 100);
    EXPECT_EQ(option_colour_scheme, 3);
    EXPECT_EQ(show_library_words[1], 7u);
}

TEST_F(SetupRecord, DropsTheSurplusOfALongerList)
{
    // Each list ends in a value of its own, so that replaced() finds the end of the right one.
    uni_setup_flags[399] = 0x0A0A0A01;
    uni_setup_nets[399] = 0x0A0A0A02;
    uni_unicast_ip[399] = 0x0A0A0A03;
    snprintf(uni_names[399], sizeof uni_names[399], "Last");
    option_firmware_log_mask = 0x12345678;
    // The count is in hex: 0190 is 400 and 0200 is 512.
    std::string record = replaced(save(), "0046,0190,", "0046,0200,"); // of 512 universes
    const std::pair<const char *, const char *> lists[] = {
        {"0a0a0a01,", "1,"}, {"0a0a0a02,", "1,2,"}, {"0a0a0a03,", "1,"}, {"\"Last\",", "1,\"More\","}};
    for (const auto &[last, entry] : lists) {
        std::string longer = last;
        // Adds 112 entries, for the universes 400 to 511. A name's entry begins with a number,
        // which is why the text added after "Last" starts with 1.
        for (int universe = 400; universe < 512; ++universe)
            longer += entry;
        record = replaced(record, last, longer);
    }
    show_set_defaults();
    load(record);
    EXPECT_EQ(uni_setup_nets[399], 0x0A0A0A02u);
    EXPECT_STREQ(uni_names[399], "Last");
    // Shows that the reader is in step again after the lists: a surplus entry left unread would
    // shift the fields behind it.
    EXPECT_EQ(option_firmware_log_mask, 0x12345678u);
}

// The light reader takes only some of the options: option_net_host is in the record as 3 but stays
// 0. It also leaves colour scheme 1 alone, which the full reader turns into 3.
TEST_F(SetupRecord, LightReader)
{
    option_ip = 5;
    option_colour_scheme = 1;
    option_country = 4;
    log_options = 1;
    option_net_host = 3;
    const std::string record = save();
    show_set_defaults();
    begin_record(record);
    EXPECT_EQ(setup_read_status_light(nullptr), 1);
    EXPECT_EQ(option_ip, 5u);
    EXPECT_EQ(option_colour_scheme, 1);
    EXPECT_EQ(option_country, 4);
    EXPECT_EQ(log_options, 1);
    EXPECT_EQ(option_net_host, 0);
}

TEST_F(SetupRecord, SurvivesDamage)
{
    tnet_device_table[0] = storedNode(alloc_net_ports(5), 0);
    const std::string record = save();
    // There is nothing to compare here; the test is that each load returns. The state that one
    // damaged record leaves is the start for the next.
    for (const std::string &damaged : damaged_records(record))
        load(damaged);
    // The text has today's layout but is read by the rules of the versions 0, 5, 10 and so on, so
    // fields may be taken for others.
    for (int version = 0; version < rf_format_version; version += 5)
        load(record, SETUP_ALL, version);

    // A record that ends early leaves the rest as it is.
    show_set_defaults();
    option_net_host = 3;
    // The cut may fall inside a field, so a comma ends the field and a semicolon the record.
    load(record.substr(0, record.size() / 4) + ",;");
    EXPECT_EQ(option_net_host, 3);
}

TEST_F(SetupRecord, Identity)
{
    identity_words[IDENTITY_DMX_OFFSET] = 511;
    identity_uuid = QUuid::createUuid();
    const QUuid uuid = identity_uuid;
    const std::string record = written(show_write_uuid);
    identity_words[IDENTITY_DMX_OFFSET] = 0;
    identity_uuid = QUuid();
    // begin_record() returns the kind of the record. Under version 108 the reader must leave the
    // identity empty.
    ASSERT_EQ(begin_record(record, 108), "E1");
    show_read_uuid(nullptr);
    EXPECT_TRUE(identity_uuid.isNull());
    // Starts the same text again from its beginning, this time with the current version.
    begin_record(record);
    show_read_uuid(nullptr);
    EXPECT_EQ(identity_uuid, uuid);
    EXPECT_EQ(identity_words[IDENTITY_DMX_OFFSET], 511u);
}

} // namespace
