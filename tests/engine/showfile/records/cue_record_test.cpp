// Cues in their three forms: plain, with exact times, and without what repeats.
#include "engine/showfile/records/cue_record.h"

#include <gtest/gtest.h>

#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/patch/patching.h"
#include "engine/show/cues/fx.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/records/cue_reduced_record.h"
#include "engine/showfile/records/fx_record.h"
#include "engine/showfile/show_file.h"
#include "tests/support/log_capture.h"
#include "tests/support/patch.h"
#include "tests/support/records.h"

namespace
{

// Everything that a record keeps of a scene, a line for each thing in it.
std::string describe(const Scene &scene)
{
    std::string text;
    // Values are taken as int64_t, so that signed fields and 32-bit unsigned ones both keep their
    // number in the text.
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
        // Times are a table of their own, which may be shorter than the channels or empty.
        if (i < scene.time_count)
            line("  time", {scene.times[i].delay, scene.times[i].fade, scene.times[i].flags});
    }
    const WaveInst *fx = scene.fx;
    // The list is followed by its count and not to its end, so fx_count must not be greater than
    // the number of instances linked here. The same holds for the groups below.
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
        // Entries without flags aren't set and don't count as contents, so whatever their other
        // fields hold makes no difference.
        for (const GroupEntry &entry : group->entries)
            if (entry.flags)
                line("  value",
                     {entry.attribute, entry.palette, entry.value, entry.flags, entry.range_position,
                      entry.fan_repeat, entry.fan_grouping, entry.palette2, entry.value2, entry.times.fade,
                      entry.times.delay, entry.times.fade_start, entry.times.delay_start,
                      entry.times.fan_repeat, entry.times.fan_grouping, entry.times.flags});
    }
    return text;
}

// Gives the tests a small patch, two waves and a cue that uses nearly every field. The tests write
// that cue as a record, read it back into cue_table and compare the texts of describe, or begin
// with a record written by hand.
class CueRecord : public testing::Test
{
protected:
    static constexpr int spots = 10;
    // Must equal the number of attributes of the spot's personality below, as the channels of the
    // cue are worked out from it.
    static constexpr int spot_size = 4;

    CueRecord()
    {
        // Ten spots of four channels fill 1 to 40, beginning at 1, 5, 9 and so on to 37, and the
        // wash has 600 to 602. Other channels belong to no head, which some tests rely on.
        Personality *spot = make_personality("Acme", "Spot", {{0}, {1}, {2}, {16}});
        Personality *wash = make_personality("Acme", "Wash", {{0}, {16}, {17}});
        for (int i = 0; i < spots; ++i)
            EXPECT_TRUE(patch_place_head(1 + i * spot_size, spot, 1 + i));
        EXPECT_TRUE(patch_place_head(600, wash, 50));
        wave = alloc_wave(7, 2, 1, 32);
        // InstancesAreMended expects this number as the type of an instance whose record has none.
        wave->flags = 0x1234;
        wave->next = alloc_wave(8, 1, 1, 32);
        wave_list = wave;
    }

    // Ten spots and a wash at values of their own or alike, two FX and a group.
    Scene *add_cue(int id)
    {
        Scene *cue = alloc_scene(id, spots * spot_size + 3, spots * spot_size + 3);
        for (uint32_t i = 0; i < cue->channel_count; ++i) {
            const bool on_spot = i < spots * spot_size;
            const uint32_t head = i / spot_size;
            // The first 40 go to the spots as channels 1 to 40, and the last three to the wash: i
            // = 40 gives 600 + 40 - 40 = 600.
            cue->channels[i].channel = on_spot ? 1 + i : 600 + i - spots * spot_size;
            // The second channel of a head is its own, the fourth is 0 and the others are alike,
            // so the reduced form meets both what repeats and what doesn't. For i = 9 that is 100
            // + 2 = 102.
            cue->channels[i].value = uint8_t(i % spot_size == 1 ? 100 + head : i % spot_size == 3 ? 0 : 200);
            // Only the fourth spot, i = 12 to 15, has times. PlainFormRoundsTimesOnce looks at the
            // first of them.
            if (head == 3)
                cue->times[i] = {10, 65000, 0x30001};
        }
        cue->channels[5].value = 0; // between others that aren't
        // A comma parts the fields of a record and a semicolon ends it, so this name is only read
        // back whole if its quotes are heeded.
        snprintf(cue->name, sizeof cue->name, "15, with; blank");
        cue->options = 0x80000001;
        cue->icon = 0x12345678;
        cue->change_count = 77;
        for (int i = 0; i < TIME_LONGEST_DELAY; ++i)
            cue->time_words[i] = uint16_t(i * 4321);
        cue->fx = make_fx({1, 5, 9, 13, 600});
        // Channel 5000 has no head here. This instance works with groups, and the exact forms have
        // to keep its parts all the same.
        cue->fx->next = make_fx({4, 5000});
        cue->fx->next->settings2 = WAVE_INST_SETTINGS2_USE_GROUPS;
        // Has to agree with the two instances linked above, because describe follows the list by
        // this count.
        cue->fx_count = 2;
        cue->groups = make_group(4);
        cue->groups->next = make_group(5000);
        cue->group_count = 2;
        // From here on the table holds the cue, and reading a record with the same number puts
        // another one in its place. Tests therefore look it up in cue_table again after a read.
        cue_table[id] = cue;
        return cue;
    }

    // Fills each field with a number of its own where it can, many of them near the top of their
    // range, so that fields that change places or lose bits show in describe.
    WaveInst *make_fx(const std::vector<uint32_t> &channels) const
    {
        WaveInst *fx = alloc_wave_inst(uint32_t(channels.size()));
        fx->wave = wave;
        // The shift binds before the or: 5 << 9 is 0xa00, which makes 0xa12. The same 5 stands in
        // part_setting.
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
        // The mask clears bits 20 to 23, which leaves 0xab0d1234.
        fx->type = 0xabcd1234 & 0xff0fffff;
        fx->speed_master = 9;
        fx->offset = 999;
        for (uint32_t i = 0; i < 4; ++i)
            fx->fx_words[i] = 0xf0000000 + i;
        for (uint32_t i = 0; i < 10; ++i)
            fx->palettes[i] = i * 100;
        // The numbers grow with the part, so mixed-up parts are noticed: part 4 has a period of
        // 1004 and an offset of 400.
        for (uint32_t i = 0; i < channels.size(); ++i)
            fx->parts[i] = {channels[i], 1000 + i, uint16_t(10 * i), uint16_t(i), uint16_t(100 * i), 0x8002};
        return fx;
    }

    // Sets entries 0 and 63 and leaves those between unset, so a reader has to put each at its own
    // attribute. Their values, -65535 and 65535, try both signs.
    static GroupScene *make_group(uint32_t id)
    {
        GroupScene *group = alloc_group_scene();
        group->group = id;
        group->entries[0].flags = GENTRY_SET;
        group->entries[0].value = -65535;
        GroupEntry &full = group->entries[63];
        full.flags = GENTRY_SET | GENTRY_TIMED | GENTRY_FAN | 0x3000 | 0x10000;
        // With the top bit set the number doesn't fit int16_t as a positive one, so the palette is
        // negative in memory and in the text of describe.
        full.palette = int16_t(0x8000 | PALETTE_COLOUR | 12);
        full.value = 65535;
        full.range_position = 0x7777;
        full.fan_repeat = 1;
        full.fan_grouping = 2;
        full.palette2 = int16_t(0x8000 | PALETTE_BEAM | 13);
        full.value2 = -3;
        full.times = {1001, 1002, 1003, 1004, 5, 6, CTF_FADE | CTF_DELAY | CTF_STEPS};
        return group;
    }

    static std::string write(int id, ShowFormat format)
    {
        // The writer takes the format from this global option and not from an argument. It stays
        // set after the call.
        option_show_format = format;
        return written([&](FILE *file) { EXPECT_TRUE(show_write_cue(file, cue_table[id], 0)); });
    }

    static Scene *read(const std::string &record, int version = rf_format_version, int minor = 0)
    {
        // The first field of the record tells the form: "s" is the reduced one, and anything else
        // goes to the reader of the full one. The final 1 lets the cue replace one that is already
        // in the table; with 0 it would be refused.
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
    // Both records are written before the first is read, so that both come from the cue as it was
    // made and not from one that has been through a file.
    const std::string full = write(10000, SHOW_FORMAT_HIGH_RES);
    const std::string reduced = write(10000, SHOW_FORMAT_REDUCED);
    ASSERT_TRUE(read(full, rf_format_version, SHOW_FORMAT_HIGH_RES));
    EXPECT_EQ(describe(*cue_table[10000]), before);
    EXPECT_EQ(write(10000, SHOW_FORMAT_HIGH_RES), full);
    ASSERT_TRUE(read(reduced, rf_format_version, SHOW_FORMAT_REDUCED));
    EXPECT_EQ(describe(*cue_table[10000]), before);
    EXPECT_EQ(write(10000, SHOW_FORMAT_REDUCED), reduced);
}

TEST_F(CueRecord, TheWaveZeroIsNotTakenForNoFx)
{
    // Zero is also what an empty wave field holds, so a wave with this number has to be written
    // under another. The highest number is taken as well, to make the search for a free one go a
    // step further.
    wave->id = 0;
    wave->next->id = WAVE_MAX;
    add_cue(1);
    for (const ShowFormat format : {SHOW_FORMAT_HIGH_RES, SHOW_FORMAT_REDUCED}) {
        const std::string waves = written(show_write_waves), cue = write(1, format);
        // In the first round WAVE_MAX is taken, so wave 0 is written as WAVE_MAX - 1. In the
        // second it is the only wave left and gets WAVE_MAX.
        const uint16_t free_id = wave_list->next ? WAVE_MAX - 1 : WAVE_MAX;
        // All waves go, so the cue can only find its wave through the number in the records. The
        // list moves on before a wave is freed, as its next can't be read afterwards.
        while (Wave *first = wave_list) {
            wave_list = first->next;
            free_wave(first);
        }
        uint16_t id = 0;
        begin_record(waves);
        // Only the first record is read, so the list has a single wave in the next round.
        wave = show_read_wave(nullptr, 1, &id, 0, 0);
        ASSERT_EQ(id, free_id);
        ASSERT_TRUE(read(cue, rf_format_version, format));
        EXPECT_EQ(cue_table[1]->fx->wave, wave);
        EXPECT_EQ(cue_table[1]->fx->part_count, 5);
        // Back to zero for the other format, since reading has given the wave its new number.
        wave->id = 0;
    }
}

TEST_F(CueRecord, PlainFormRoundsTimesOnce)
{
    add_cue(1);
    const std::string full = write(1, SHOW_FORMAT_NORMAL);
    ASSERT_TRUE(read(full));
    const WaveInst &fx = *cue_table[1]->fx;
    // The plain form keeps these in steps of about 30: full_form has the period 1000 once as 21,
    // which is 33 and 1000 / 30, and once exactly as 3e8. Hence the tolerance.
    EXPECT_NEAR(fx.period, 1234, 30);
    EXPECT_NEAR(fx.proportion, 333, 30);
    EXPECT_NEAR(fx.offset, 999, 30);
    EXPECT_NEAR(fx.spread, 1999, 4);
    EXPECT_NEAR(fx.parts[4].period, 1004, 30);
    EXPECT_EQ(fx.parts[4].channel, 600);
    // Times of channels aren't rounded in this form, not even one as long as this.
    EXPECT_EQ(cue_table[1]->times[12].fade, 65000);
    const std::string rounded = describe(*cue_table[1]);
    // The rounded cue has to give the very same record, or a show would drift a little further
    // with each save.
    EXPECT_EQ(write(1, SHOW_FORMAT_NORMAL), full);
    ASSERT_TRUE(read(full));
    EXPECT_EQ(describe(*cue_table[1]), rounded);
}

// The two exact forms of one cue, field by field.
constexpr const char *full_form =
    "S,0001,\"Look\",2,1,2,0001,0002,0003,0004,0005,0006,0007,0008,0009,000a,"
    "1,b00164,2,ff,"
    "0008,1,0a12,0003,0004,0021,0010,0100,0001,0080,0008,0000,1,21,10,100,8,0,8002,"
    "1,2,1,3,4,0,00000011,0002,00000400,00000012,00000013,00000014,"
    "0021,0022,0023,0024,0031,0032,0033,0034,"
    "0000001f,0000003d,0000005b,00000079,00000097,000000b5,000000d3,000000f1,0000010f,0000012d,"
    "00000000,00000000,00000000,00000000,1f,3d,5b,79,"
    "0000005b,00000079,00000000,00000000,000003e8,000001f4,000005dc,00fa,3e8,1f4,fa,"
    "000a,0,1,2,3,4,5,6,7,8,9,0005,00000041,00011234,0006,00000043,00000044,"
    "00000001,00000004,00000001,5,1,-7,b002,;";
// An empty field in the list of channels means the number after the last one, so "1,," is channels
// 1 and 2. Times stand in finer steps here: 1, 2, 3 and 4 are 1f, 3d, 5b and 79, which is 30 times
// the number plus 1. Channel 1 has only its palette b001 and its times, without the value 64 that
// full_form has.
constexpr const char *reduced_form =
    "s,0001,\"Look\",2,1,2,"
    "0000001f,0000003d,0000005b,00000079,00000097,000000b5,000000d3,000000f1,0000010f,0000012d,"
    "0021,0022,0023,0024,00000011,00000013,00000014,"
    "1,,2,1,b001,1f,3d,1,,,ff,5b,79,0,"
    "0008,1,0a12,0100,0000005b,00000079,00000000,00000000,000003e8,000001f4,000005dc,00fa,"
    "0002,00000400,00000012,0031,0032,0033,0034,000a,0,1,2,3,4,5,6,7,8,9,"
    "1,1,8002,100,3e8,1f4,fa,0005,00000041,00011234,0006,00000043,00000044,"
    "00000001,00000004,00000001,5,1,-7,b002,;";

TEST_F(CueRecord, FieldsStandInTheirPlaces)
{
    // Reading the reduced form needs this palette: the record only refers to b001, and the value
    // 0x64 comes from entry 0, the spot's first attribute.
    Palette *red = alloc_palette(1);
    red->id = PALETTE_REF | PALETTE_COLOUR | 1;
    red->entries[0] = {1, 0x64, 0, 0};
    palette_tables[2][1] = red;

    ASSERT_TRUE(read(full_form, rf_format_version, SHOW_FORMAT_HIGH_RES));
    const Scene &cue = *cue_table[1];
    // The record counts up from 1 through its times, so each number tells the place from which the
    // field was read.
    EXPECT_EQ(cue.time_words[TIME_FADE_HTP_OUT], 2);
    EXPECT_EQ(cue.time_words[TIME_FADE_POSITION], 3);
    EXPECT_EQ(cue.time_words[TIME_FADE_COLOUR], 4);
    EXPECT_EQ(cue.time_words[TIME_DELAY_HTP_IN], 6);
    EXPECT_EQ(cue.time_words[TIME_DELAY_BEAM], 10);
    EXPECT_EQ(cue.time_words[TIME_DELAY_FX_IN], 0x21);
    EXPECT_EQ(cue.time_words[TIME_FADE_FX_IN], 0x23);
    EXPECT_EQ(cue.channels[0].palette, red->id);
    // The exact time in the record is 79, or 121, and 121 / 30 gives back the 4.
    EXPECT_EQ(cue.times[1].fade, 4);
    EXPECT_EQ(cue.fx->period, 1000);
    EXPECT_EQ(cue.groups->entries[5].value, -7);
    EXPECT_EQ(without_lines(write(1, SHOW_FORMAT_HIGH_RES)), full_form);
    EXPECT_EQ(without_lines(write(1, SHOW_FORMAT_REDUCED)), reduced_form);
    // Taken before the second read, which replaces the cue that this reference stands for.
    const std::string before = describe(cue);
    ASSERT_TRUE(read(reduced_form, rf_format_version, SHOW_FORMAT_REDUCED));
    EXPECT_EQ(describe(*cue_table[1]), before);
}

// What repeats from head to head stands in the record once.
TEST_F(CueRecord, ReducedFormListsOneHeadOfEachKind)
{
    Scene *cue = alloc_scene(1, spots * spot_size, 0);
    // Each spot has the same four values: 0, 10, 20 and 30.
    for (uint32_t i = 0; i < cue->channel_count; ++i)
        cue->channels[i] = {1 + i, uint8_t(i % spot_size * 10), 0, 0};
    cue_table[1] = cue;
    const std::string before = describe(*cue);
    const std::string record = without_lines(write(1, SHOW_FORMAT_REDUCED));
    // First the channels: 1 and 39 empty fields for 2 to 40. Then one head for all ten, with three
    // channels that aren't zero: channel 2 at a, and by empty numbers 3 at 14 and 4 at 1e. The
    // empty field before each value is the palette.
    EXPECT_NE(record.find(",1" + std::string(spots * spot_size, ',') + "3,2,,a,,,14,,,1e,"),
              std::string::npos)
        << record;
    ASSERT_TRUE(read(record));
    EXPECT_EQ(describe(*cue_table[1]), before);
}

// Parts that lie as their instance lays them out are left out, too; others must not move.
TEST_F(CueRecord, ReducedFormLeavesOutPartsThatFollow)
{
    Scene *cue = alloc_scene(1, 0, 0);
    cue->fx = make_fx({1, 5, 9, 13});
    cue->fx->settings2 = 0;
    cue->fx->segments = 0;
    cue->fx_count = 1;
    cue_table[1] = cue;
    // Works out the parts from the settings of the instance, in place of the numbers that make_fx
    // gave them. This is the layout that the writer may leave out.
    fxi_prepare_checked(cue->fx, 0xf6ff);
    const std::string laid_out = describe(*cue);
    const std::string short_form = without_lines(write(1, SHOW_FORMAT_REDUCED));
    // The channels 1, 5, 9 and 13 are followed by a 0, so no fields of parts come after them. In
    // reduced_form a 1 stands there, with the fields behind it.
    EXPECT_NE(short_form.find(",1,5,9,d,0,0005,"), std::string::npos) << short_form;
    ASSERT_TRUE(read(short_form));
    EXPECT_EQ(describe(*cue_table[1]), laid_out);

    // Flipping the lowest bit is the smallest change there is and is sure to make a difference.
    // One such part is enough for the fields to be written.
    cue_table[1]->fx->parts[2].offset ^= 1;
    const std::string moved = describe(*cue_table[1]);
    ASSERT_TRUE(read(write(1, SHOW_FORMAT_REDUCED)));
    EXPECT_EQ(describe(*cue_table[1]), moved);
}

TEST_F(CueRecord, OldVersionsFillWhatTheyLack)
{
    // Version 68 drops a channel without a number, while 69 takes it for the one after the last,
    // so ",65" behind channel 1 becomes 2=101. In the last row the channels come back sorted, the
    // first of the two entries for 5 wins, and 190 and 400, which are 400 and 1024, go because
    // they have no head.
    struct {
        int version;
        const char *record;
        const char *channels; // as "channel=value"
        // The first row has a single fade of 5, which also serves the beam; in the others it is
        // the fifth of ten times.
        int beam_fade;
    } const old[] = {
        {0, "S,1,\"Old\",5,4,2,1,64,2,65,;", "1=100 2=101 ", 5},
        {1, "S,1,\"Old\",1,2,3,4,5,6,7,8,9,a,2,1,64,2,65,;", "1=100 2=101 ", 5},
        {68, "S,1,\"Old\",3,0,0,1,2,3,4,5,6,7,8,9,a,1,64,,65,5,66,;", "1=100 5=102 ", 5},
        {69, "S,1,\"Old\",3,0,0,1,2,3,4,5,6,7,8,9,a,1,64,,65,5,66,;", "1=100 2=101 5=102 ", 5},
        {153, "S,1,\"New\",6,0,0,1,2,3,4,5,6,7,8,9,a,9,1,5,2,5,3,190,4,400,5,1,6,;", "1=6 5=2 9=1 ", 5},
    };
    for (const auto &row : old) {
        SCOPED_TRACE(row.record);
        const Scene *cue = read(row.record, row.version);
        ASSERT_TRUE(cue);
        std::string channels;
        for (uint32_t i = 0; i < cue->channel_count; ++i)
            channels +=
                std::to_string(cue->channels[i].channel) + "=" + std::to_string(cue->channels[i].value) + " ";
        EXPECT_EQ(channels, row.channels);
        EXPECT_EQ(cue->time_words[TIME_FADE_BEAM], row.beam_fade);
        EXPECT_EQ(cue->change_count, 1);
        // Before version 41 the fade-out of the FX is taken from the other fades: of 1 to 5 the
        // longest is 5. Later records leave it at 0 if they don't give it.
        EXPECT_EQ(cue->time_words[TIME_FADE_FX_OUT], row.version < 41 ? 5 : 0) << "the longest fade";
    }
}

TEST_F(CueRecord, InstancesAreMended)
{
    // A lost instance, which has no wave, leaves its fields in the record.
    ASSERT_TRUE(read("S,1,\"\",0,2,0,,,,,,,,,,,7,2,2,0,0,21,0,100,0,0,0,0,1,21,0,1,0,0,0,5,21,0,1,0,0,0,"
                     "0,0,0,0,0,11,2,400,3,0,0,0,12,13,;",
                     40));
    // Icon, options and change count come behind the lost instance as 11, 12 and 13. They are only
    // right if exactly its fields were passed over.
    const Scene *cue = cue_table[1];
    ASSERT_EQ(cue->fx_count, 1);
    EXPECT_EQ(cue->fx->part_count, 2);
    EXPECT_EQ(cue->fx->parts[0].flags, 2) << "the settings mark every part";
    EXPECT_EQ(cue->fx->speed_master, 0xffff);
    EXPECT_EQ(cue->fx->type, 0x1234) << "from the wave";
    EXPECT_EQ(cue->icon, 0x11);
    EXPECT_EQ(cue->options, 0x12);
    EXPECT_EQ(cue->change_count, 0x13);

    // A wave over two heads, of which the patch has one.
    ASSERT_TRUE(
        read("S,1,\"\",0,1,0,,,,,,,,,,,7,2,0,0,0,21,0,100,0,0,0,0,1,21,0,1,0,0,0,1f4,21,0,1,0,0,0,;"));
    // Channel 1f4 is 500, where there is no head. The instance then loses all its parts, also the
    // one on channel 1 that could have stayed.
    EXPECT_EQ(cue_table[1]->fx->part_count, 0);

    // There is no wave 9 in the list, so without this entry the record would be refused, as in
    // BadCuesAreRefusedByName.
    wave_id_alias[9] = 7;
    ASSERT_TRUE(read("S,1,\"\",0,1,0,,,,,,,,,,,9,0,;")) << "a double of another wave";
    EXPECT_EQ(cue_table[1]->fx->wave, wave);
}

TEST_F(CueRecord, BadCuesAreRefusedByName)
{
    // Numbers are in hex: 2711 is 10001, one more than the highest cue that
    // ExactFormsKeepEverything saves. The rows with waves name 9 and ffff, of which neither is in
    // the list.
    struct {
        const char *record;
        const char *error;
    } const refused[] = {
        {"S,0,\"\",0,0,0,;", "Line 1 : Cue ID out of range"},
        {"S,2711,\"\",0,0,0,;", "Line 1 : Cue ID out of range"},
        {"s,ffff,\"\",0,0,0,;", "Line 1 : Cue ID out of range"},
        {"S,1,\"\",0,1,0,,,,,,,,,,,9,1,;", "Line 1 : FX Wave not found"},
        {"S,1,\"\",0,1,0,,,,,,,,,,,ffff,1,;", "Line 1 : FX Wave not found"},
        {"s,1,\"\",0,1,0,,,,,,,,,,,,,,,,,,0,9,1,;", "Line 1 : FX Wave not found"},
    };
    for (const auto &row : refused) {
        EXPECT_FALSE(read(row.record)) << row.record;
        EXPECT_STREQ(rf_first_error, row.error) << row.record;
        // A cue that fails halfway, as with an unknown wave, must not be left in the table.
        EXPECT_FALSE(cue_table[1]);
    }
    // Now number 1 is taken, and the readers are called with 0 as their last argument, so they may
    // not replace it.
    add_cue(1);
    for (const char *record : {"S,1,\"\",0,0,0,;", "s,1,\"\",0,0,0,;"}) {
        EXPECT_FALSE(begin_record(record) == "S" ? show_read_cue(nullptr, 0, nullptr, 0)
                                                 : show_read_cue_reduced(nullptr, 0));
        EXPECT_STREQ(rf_first_error, "Line 1 : Cue already allocated");
    }
    // This table tells which waves the file itself has brought, by their number, and so needs a
    // place for WAVE_MAX too. It is all zero, so wave 7 is refused although it is in wave_list.
    uint16_t waves[WAVE_MAX + 1] = {};
    begin_record("S,2,\"\",0,1,0,,,,,,,,,,,7,1,;");
    EXPECT_FALSE(show_read_cue(nullptr, 0, waves, 0));
    EXPECT_STREQ(rf_first_error, "Line 1 : Referenced FX wave ID not found");
}

// Records cut anywhere, and counts and ids beyond every table: the sanitizers watch.
TEST_F(CueRecord, DamageStaysInsideTheTables)
{
    // What a reader still accepts is written again in all three forms, as a wrong count or number
    // might only do harm there. The damage can change the cue's number, so the whole table is
    // written and not just cue 1.
    for (const char *record : {full_form, reduced_form})
        for (const std::string &damaged : damaged_records(record))
            for (int version : {1, 39, 98, rf_format_version})
                if (read(damaged, version, SHOW_FORMAT_HIGH_RES))
                    for (ShowFormat format : {SHOW_FORMAT_NORMAL, SHOW_FORMAT_HIGH_RES, SHOW_FORMAT_REDUCED})
                        written([&](FILE *file) {
                            option_show_format = format;
                            show_write_cues_from(file, 1, CUE_MAX + 1);
                        });
}

// The contents of an FX or of the programmer can name heads that aren't patched here.
TEST_F(CueRecord, EmbeddedScenesStayOutOfTheTable)
{
    Scene *cue = add_cue(1);
    // No head has channel 900, and yet this part has to come back.
    cue->fx->parts[0].channel = 900;
    // Set by hand, because the write helper of the fixture writes cues of the table and not
    // embedded scenes.
    option_show_format = SHOW_FORMAT_REDUCED;
    const std::string body = written([&](FILE *file) { EXPECT_TRUE(show_write_cue(file, cue, 1)); });
    // begin_record takes off the first field as the type. An embedded scene has none of its own,
    // so "X" stands in its place.
    begin_record("X," + body, rf_format_version, SHOW_FORMAT_REDUCED);
    Scene *scene = show_read_cue(nullptr, 1, nullptr, 0);
    ASSERT_TRUE(scene);
    EXPECT_EQ(cue_table[1], cue);
    // Number and name aren't part of an embedded scene, so they are copied from the cue to make
    // the two texts comparable.
    scene->id = cue->id;
    memcpy(scene->name, cue->name, sizeof cue->name);
    EXPECT_EQ(describe(*scene), describe(*cue));
    // The scene isn't in the table, so it belongs to the caller, who has to free it.
    free_scene(scene);
}

TEST_F(CueRecord, SavingGoesOnWhereItStopped)
{
    for (int id : {3, 5, 7, 10000})
        add_cue(id);
    cue_table[5]->flags = CHANGE_NEVER_SAVED;
    int next = 1;
    const auto ids = [&](int count) {
        // next is both where this call begins and where the following one goes on, so the order of
        // the checks below matters.
        const std::string text = written([&](FILE *file) { next = show_write_cues_from(file, next, count); });
        std::string found;
        // After the first record a line break is asked for as well, so that "S," within a record
        // isn't counted. The five characters behind it are the number and its comma, as in
        // "0003,".
        for (size_t at = text.find("S,"); at != std::string::npos; at = text.find("\nS,", at + 1))
            found += text.substr(text.find("S,", at) + 2, 5);
        return found;
    };
    // Cue 5 uses up one of the two although nothing is written for it, so the next call begins at
    // 6.
    EXPECT_EQ(ids(2), "0003,") << "one of the two is never saved";
    EXPECT_EQ(next, 6);
    EXPECT_EQ(ids(1), "0007,");
    // Only cue 10000, which is 2710, is left. With fewer cues than asked for, the search runs to
    // the end of the table and returns the number after the last.
    EXPECT_EQ(ids(5), "2710,");
    EXPECT_EQ(next, CUE_MAX + 1);
}
