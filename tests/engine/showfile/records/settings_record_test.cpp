// The settings of a show, of its users, and what it keeps for each channel, group and speed master.
#include "engine/foundation/time/time_units.h"
#include "engine/showfile/records/settings_record.h"

#include <QImage>
#include <gtest/gtest.h>

#include "engine/show/cues/stacks.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/records/globals_record.h"
#include "engine/showfile/records/user_records.h"
#include "engine/showfile/show_images.h"
#include "engine/showfile/show_reset.h"
#include "tests/support/patch.h"
#include "tests/support/records.h"

namespace
{

class SettingsRecord : public testing::Test
{
protected:
    EmptyPatch patch;

    void SetUp() override { show_settings_defaults(); }

    static void load(const std::string &record, int version = rf_format_version)
    {
        begin_record(record, version);
        EXPECT_EQ(show_read_settings(nullptr, 0, 0, 0), 1);
    }
};

TEST_F(SettingsRecord, WhatTheOptionsDontHold)
{
    for (int i = 0; i < 16; ++i)
        default_times[i] = uint16_t(100 + i);
    default_chase_timing.period = 12345;
    default_chase_timing.words[3] = 9;
    single_step_defaults = {1, 2, 3, 4};
    multi_step_defaults = {5, 6, 7, 8};
    show_settings.palette_word = 0x12345678;
    show_settings.fader[2] = 0xFFFFFFFF;
    stack_favourites[99] = {1, {1, 2, 3, 4, 5, 6, 7, 8, 9}, 10, {11, 12}, "Best; \"one\"", 13};
    playback_mode = PLAYBACK_MODE_FILM;
    QImage picture(4, 4, QImage::Format_ARGB32);
    picture.fill(Qt::white);
    ASSERT_TRUE(picture.save(patch.data.path("show/plan.png")));
    ShowImage &image = *show_image_get(show_images(), 2, 15);
    show_image_set_path(image, "show/plan.png");
    show_image_set_rotation(image, -90);
    show_image_set_flags(image, SHOW_IMAGE_INVERTED);
    const std::string record = written(show_write_settings);

    show_settings_defaults();
    stack_favourites[99] = {};
    show_images_reset(show_images());
    load(record);
    EXPECT_EQ(default_times[15], 115);
    EXPECT_EQ(default_chase_timing.period, 12345u);
    EXPECT_EQ(single_step_defaults.more_options, 4u);
    EXPECT_EQ(multi_step_defaults.extra_options, 7u);
    EXPECT_STREQ(stack_favourites[99].name, "Best; 'one'");
    EXPECT_EQ(stack_favourites[99].last_value, 13u);
    EXPECT_FLOAT_EQ(image.rotation, 270);
    EXPECT_EQ(show_image_current(image).pixelColor(1, 1), QColor(Qt::black));
    const std::string second = written(show_write_settings);
    load(second);
    EXPECT_EQ(written(show_write_settings), second);
}

TEST_F(SettingsRecord, OlderAndNewerRecords)
{
    option_takeover_detect_time = 500;
    option_takeover_fade_time = 50;
    page_set = 3;
    const std::string record = written(show_write_settings);
    load(record);
    EXPECT_EQ(option_takeover_detect_time, 500) << "the set-up holds it";

    // Cut where a record of version 100 ended.
    load("Y,0064,1,0,0,0,0,0,0,0,1,0,0,0,0,\n;");
    EXPECT_EQ(option_takeover_detect_time, 166);
    EXPECT_EQ(option_prog_speed_master, 0xFFFF);
    EXPECT_EQ(option_activate, 1);

    // Version 65 has three sixteenths of a unit and ten whole ones where the default chase speed is now.
    std::string old = "Y,003b,";
    for (int i = 0; i < 42; ++i)
        old += "0,";
    begin_record(old + "3,a,;", 65);
    show_read_settings(nullptr, 0, 0, 0);
    EXPECT_EQ(default_chase_timing.period, scale_16_period_permille(10 * 16 + 3));

    // What a user keeps isn't reset by what his old settings don't say.
    option_mark_time = 7;
    begin_record("Y,0064,1,0,0,0,0,0,0,0,1,0,0,0,0,\n;");
    show_read_settings(nullptr, 1, 0, 1);
    EXPECT_EQ(option_mark_time, 7);

    // Three fields that we don't know stand before the wings.
    std::string newer = record;
    newer.replace(newer.find("00c9"), 4, "00cd");
    const std::string last = "\"\",\"\",\"\",\n";
    const size_t end = newer.find(last);
    ASSERT_NE(end, std::string::npos);
    newer.insert(end + last.size(), "1,2,3,");
    begin_record(newer);
    page_set = 0;
    show_read_settings(nullptr, 0, 1, 0);
    EXPECT_EQ(page_set, 3);
}

TEST_F(SettingsRecord, SurvivesDamage)
{
    stack_favourites[1] = {1, {}, 10, {}, "One", 13};
    const std::string record = written(show_write_settings);
    for (const std::string &damaged : damaged_records(record)) {
        begin_record(damaged);
        show_read_settings(nullptr, 0, 1, 0);
    }
    for (int version = 0; version < rf_format_version; version += 5)
        load(record, version);
}

TEST_F(SettingsRecord, OfAUser)
{
    option_keypad_selects = 1;
    page_set = 4;
    ASSERT_EQ(user_capture_settings(10), 1);
    EXPECT_EQ(user_capture_settings(11), 0);
    const std::string record = written([](FILE *file) { show_write_user_settings(file, 10); });
    EXPECT_EQ(record.substr(0, 7), "y,000a,");

    user_settings_free(10);
    option_keypad_selects = 0;
    page_set = 0;
    ASSERT_EQ(begin_record(record), "y");
    EXPECT_EQ(show_read_user_settings(nullptr, 1), 1);
    EXPECT_EQ(written([](FILE *file) { show_write_user_settings(file, 10); }), record);
    EXPECT_EQ(user_apply_settings(10, 1, 1), 1);
    EXPECT_EQ(option_keypad_selects, 1);
    EXPECT_EQ(page_set, 4);
    EXPECT_EQ(user_apply_settings(9, 1, 1), 0);
    begin_record("y,000b,\n99,2,\nY,;");
    EXPECT_EQ(show_read_user_settings(nullptr, 1), 0);
}

TEST_F(SettingsRecord, Users)
{
    snprintf(user_table[10].name, sizeof user_table[10].name, "Tech; \"A\"");
    user_set_password(10, "word");
    const User user = user_table[10];
    const std::string record = written(show_write_users);
    user_table[10] = {};
    begin_record(record);
    show_read_users(nullptr, 0);
    EXPECT_STREQ(user_table[10].name, "Tech; 'A'");
    EXPECT_FALSE(memcmp(user_table[10].digest, user.digest, sizeof user.digest));

    // Once the password itself stood there.
    begin_record("u,0000,\n00004000,\"Old\",\"word\",0000,00000000,00000000,\n;", 118);
    show_read_users(nullptr, 0);
    EXPECT_FALSE(memcmp(user_table[0].digest, user.digest, sizeof user.digest));
    for (const std::string &damaged : damaged_records(record)) {
        begin_record(damaged);
        show_read_users(nullptr, 0);
    }
}

TEST_F(SettingsRecord, Globals)
{
    group_table[5000] = alloc_group(5000, 0);
    group_scales[5000] = {1, 2, 0xFFFFFFFF};
    group_scales[1].scale = 7; // there is no such group
    head_table[1024].level_scale_c = 77;
    speed_masters[99] = {0x8001, 0, 1500, 0, 12, 0, "Chase, all"};
    speed_masters[0] = {1, 0, 250, 0, 0, 0, "Plain"};
    speed_masters[1] = {1, 0, 250, 0, 0, 0, "0~255~~A~BC~DEF"};
    const std::string all = written([](FILE *file) { show_write_globals_all(file, 0); });
    EXPECT_NE(all.find("0,Plain,"), std::string::npos);

    group_scales[5000] = {};
    head_table[1024].level_scale_c = 256;
    head_table[5].level_scale_c = 1;
    speed_masters[99] = speed_masters[1] = speed_masters[0] = {};
    std::string kind = begin_record(all);
    char next[rf_field_size];
    do {
        EXPECT_EQ(kind, "j");
        show_read_globals(nullptr, 1, 0);
        kind = rf_read_token(nullptr, next) ? next : "";
    } while (!kind.empty());
    EXPECT_EQ(group_scales[5000].scale_b, 2);
    EXPECT_EQ(group_scales[5000].scale_c, 0xFFFFFFFF);
    EXPECT_EQ(head_table[1024].level_scale_c, 77u);
    EXPECT_EQ(head_table[5].level_scale_c, 256u);
    EXPECT_STREQ(speed_masters[99].name, "Chase, all");
    EXPECT_STREQ(speed_masters[1].name, "0~255~~A~BC~DEF");
    EXPECT_FLOAT_EQ(speed_masters[0].current_period, 250);

    begin_record("j,00000009,00000002,1770,5,\nffffffff,5,\n;");
    show_read_globals(nullptr, 0, 0);
    begin_record("j,00000010,ffffffff,64,1,0,5,\n;");
    show_read_globals(nullptr, 0, 0);
}

TEST_F(SettingsRecord, File)
{
    const QByteArray path = patch.data.path("show/mine.txt").toUtf8();
    option_keypad_selects = 1;
    KeyMacro *macro = alloc_key_macro(0);
    macro->id = 7;
    key_macro_table[7] = macro;
    ASSERT_EQ(show_write_settings_file(path.constData()), 1);

    option_keypad_selects = 0;
    option_takeover_fade_type = 3;
    key_macro_table[7] = nullptr;
    EXPECT_EQ(show_read_settings_file(path.constData()), 1);
    EXPECT_EQ(option_keypad_selects, 1);
    EXPECT_EQ(option_takeover_fade_type, 3);
    EXPECT_TRUE(key_macro_table[7]);
    EXPECT_EQ(show_read_settings_file("/nowhere"), 0);
}

} // namespace
