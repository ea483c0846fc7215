// Cues in their three forms: plain, with exact times, and without what repeats.
#include "engine/showfile/records/cue_record.h"

#include <gmock/gmock.h>

#include "engine/cues/fx.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/tables/show_tables.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/palettes/groups.h"
#include "engine/palettes/palettes.h"
#include "engine/patch/patching.h"
#include "engine/showfile/options.h"
#include "engine/showfile/records/cue_reduced_record.h"
#include "engine/showfile/show_file.h"
#include "tests/support/log_capture.h"
#include "tests/support/patch.h"
#include "tests/support/records.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

// Everything that a record keeps of a scene, a line for each thing in it.
std::string describe(const Scene &scene)
{
    std::string text;
    const auto line = [&](const char *name, std::initializer_list<int64_t> values) {
        text += name;
        for (int64_t value : values)
            text += " " + std::to_string(value);
        text += "\n";
    };
    line(scene.name, {scene.id, scene.options, scene.icon, scene.change_count});
    for (int i = 0; i < TIME_LONGEST_DELAY; ++i)
        line("time", {i, scene.time_words[i]});
    for (uint32_t i = 0; i < scene.channel_count; ++i) {
        line("channel", {scene.channels[i].channel, scene.channels[i].value, scene.channels[i].palette});
        if (i < scene.time_count)
            line("  time", {scene.times[i].delay, scene.times[i].fade, scene.times[i].flags});
    }
    const WaveInst *fx = scene.fx;
    for (int i = 0; i < scene.fx_count; ++i, fx = fx->next) {
        line("fx", {fx->wave->id, fx->settings, fx->fade_in, fx->fade_out, fx->period, fx->proportion,
                    fx->size, fx->spread, fx->segments, fx->part_setting, fx->fx_spread, fx->fx_width,
                    fx->fx_grid, fx->fx_value, fx->settings2, fx->type, fx->speed_master, fx->offset});
        line("  words", {fx->fx_words[0], fx->fx_words[1], fx->fx_words[2], fx->fx_words[3]});
        for (uint32_t palette : fx->palettes)
            line("  palette", {palette});
        for (uint32_t j = 0; j < fx->part_count; ++j)
            line("  part", {fx->parts[j].channel, fx->parts[j].period, fx->parts[j].proportion,
                            fx->parts[j].size, fx->parts[j].offset, fx->parts[j].flags});
    }
    const GroupScene *group = scene.groups;
    for (int i = 0; i < scene.group_count; ++i, group = group->next) {
        line("group", {group->group});
        for (const GroupEntry &entry : group->entries)
            if (entry.flags)
                line("  value", {entry.attribute, entry.palette, entry.value, entry.flags,
                                 entry.range_position, entry.fan_repeat, entry.fan_grouping, entry.palette2,
                                 entry.value2, entry.times.fade, entry.times.delay, entry.times.fade_start,
                                 entry.times.delay_start, entry.times.fan_repeat, entry.times.fan_grouping});
    }
    return text;
}

class CueRecord : public testing::Test
{
protected:
    static constexpr int spots = 10;
    static constexpr int spot_size = 4;

    CueRecord()
    {
        Personality *spot = make_personality("Acme", "Spot", {{0}, {1}, {2}, {16}});
        Personality *wash = make_personality("Acme", "Wash", {{0}, {16}, {17}});
        for (int i = 0; i < spots; ++i)
            EXPECT_TRUE(patch_place_head(1 + i * spot_size, spot, 1 + i));
        EXPECT_TRUE(patch_place_head(600, wash, 50));
        wave = alloc_wave(7, 2, 1, 32);
        wave->flags = 0x1234;
        wave_list = wave;
    }

    // Ten spots and a wash at values of their own or alike, two FX and a group.
    Scene *add_cue(int id)
    {
        Scene *cue = alloc_scene(id, spots * spot_size + 3, spots * spot_size + 3);
        for (uint32_t i = 0; i < cue->channel_count; ++i) {
            const bool on_spot = i < spots * spot_size;
            const uint32_t head = i / spot_size;
            cue->channels[i].channel = on_spot ? 1 + i : 600 + i - spots * spot_size;
            cue->channels[i].value = uint8_t(i % spot_size == 1 ? 100 + head : i % spot_size == 3 ? 0 : 200);
            if (head == 3)
                cue->times[i] = {10, 65000, 0x30001};
        }
        cue->channels[5].value = 0; // between others that aren't
        snprintf(cue->name, sizeof cue->name, "15, with; blank");
        cue->options = 0x80000001;
        cue->icon = 0x12345678;
        cue->change_count = 77;
        for (int i = 0; i < TIME_LONGEST_DELAY; ++i)
            cue->time_words[i] = uint16_t(i * 4321);
        cue->fx = make_fx({1, 5, 9, 13, 600});
        cue->fx->next = make_fx({4, 5000});
        cue->fx->next->settings2 = WAVE_INST_SETTINGS2_USE_GROUPS;
        cue->fx_count = 2;
        cue->groups = make_group(4);
        cue->groups->next = make_group(5000);
        cue->group_count = 2;
        cue_table[id] = cue;
        return cue;
    }

    WaveInst *make_fx(const std::vector<uint32_t> &channels) const
    {
        WaveInst *fx = alloc_wave_inst(uint32_t(channels.size()));
        fx->wave = wave;
        fx->settings = 0x12 | 5 << 9;
        fx->part_setting = 5;
        fx->fade_in = 3;
        fx->fade_out = 64000;
        fx->period = 1234;
        fx->proportion = 333;
        fx->size = 256;
        fx->spread = 1999;
        fx->segments = 0x8002;
        fx->fx_spread = 1;
        fx->fx_width = 2;
        fx->fx_grid = 3;
        fx->fx_value = 0xffff;
        fx->settings2 = WAVE_INST_SETTINGS2_USER_DIR;
        fx->type = 0xabcd1234 & 0xff0fffff;
        fx->speed_master = 9;
        fx->offset = 999;
        for (uint32_t i = 0; i < 4; ++i)
            fx->fx_words[i] = 0xf0000000 + i;
        for (uint32_t i = 0; i < 10; ++i)
            fx->palettes[i] = i * 100;
        for (uint32_t i = 0; i < channels.size(); ++i)
            fx->parts[i] = {channels[i], 1000 + i, uint16_t(10 * i), uint16_t(i), uint16_t(100 * i), 0x8002};
        return fx;
    }

    static GroupScene *make_group(uint32_t id)
    {
        GroupScene *group = alloc_group_scene();
        group->group = id;
        group->entries[0].flags = GENTRY_SET;
        group->entries[0].value = -65535;
        GroupEntry &full = group->entries[63];
        full.flags = GENTRY_SET | GENTRY_TIMED | GENTRY_FAN | 0x3000 | 0x10000;
        full.palette = int16_t(0x8000 | PALETTE_COLOUR | 12);
        full.value = 65535;
        full.range_position = 0x7777;
        full.fan_repeat = 1;
        full.fan_grouping = 2;
        full.palette2 = int16_t(0x8000 | PALETTE_BEAM | 13);
        full.value2 = -3;
        full.times = {1001, 1002, 1003, 1004, 5, 6, CTF_FADE | CTF_DELAY};
        return group;
    }

    static std::string write(int id, ShowFormat format)
    {
        option_show_format = format;
        return written([&](FILE *file) { EXPECT_TRUE(show_write_cue(file, cue_table[id], 0)); });
    }

    static Scene *read(const std::string &record, int version = rf_format_version, int minor = 0)
    {
        return begin_record(record, version, minor) == "s" ? show_read_cue_reduced(nullptr, 1)
                                                           : show_read_cue(nullptr, 0, nullptr, 1);
    }

    EmptyPatch patch;
    Wave *wave;
};

} // namespace

TEST_F(CueRecord, ExactFormsKeepEverything)
{
    const std::string before = describe(*add_cue(10000));
    const std::string full = write(10000, SHOW_FORMAT_HIGH_RES);
    const std::string reduced = write(10000, SHOW_FORMAT_REDUCED);
    ASSERT_TRUE(read(full, rf_format_version, SHOW_FORMAT_HIGH_RES));
    EXPECT_EQ(describe(*cue_table[10000]), before);
    EXPECT_EQ(write(10000, SHOW_FORMAT_HIGH_RES), full);
    ASSERT_TRUE(read(reduced, rf_format_version, SHOW_FORMAT_REDUCED));
    EXPECT_EQ(describe(*cue_table[10000]), before);
    EXPECT_EQ(write(10000, SHOW_FORMAT_REDUCED), reduced);
}

TEST_F(CueRecord, PlainFormRoundsTimesOnce)
{
    add_cue(1);
    const std::string full = write(1, SHOW_FORMAT_NORMAL);
    ASSERT_TRUE(read(full));
    const WaveInst &fx = *cue_table[1]->fx;
    EXPECT_NEAR(fx.period, 1234, 30);
    EXPECT_NEAR(fx.proportion, 333, 30);
    EXPECT_NEAR(fx.offset, 999, 30);
    EXPECT_NEAR(fx.spread, 1999, 4);
    EXPECT_NEAR(fx.parts[4].period, 1004, 30);
    EXPECT_EQ(fx.parts[4].channel, 600);
    EXPECT_EQ(cue_table[1]->times[12].fade, 65000);
    const std::string rounded = describe(*cue_table[1]);
    EXPECT_EQ(write(1, SHOW_FORMAT_NORMAL), full);
    ASSERT_TRUE(read(full));
    EXPECT_EQ(describe(*cue_table[1]), rounded);
}
