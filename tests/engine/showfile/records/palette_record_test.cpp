#include "engine/showfile/records/palette_record.h"

#include <cstring>
#include <gmock/gmock.h>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"
#include "tests/support/patch.h"
#include "tests/support/records.h"

using testing::HasSubstr;

namespace
{

class PaletteRecord : public testing::Test
{
protected:
    static constexpr int id = PALETTE_REF | PALETTE_COLOUR | 5;

    PaletteRecord()
    {
        Personality *spot =
            make_personality("Acme", "Spot", {{ATTRIB_INTENSITY}, {ATTRIB_CYAN}, {ATTRIB_MAGENTA}});
        for (int i = 0; i < 30; ++i)
            patch_place_head(1 + i * 3, spot, 1 + i);
    }

    // Colours of 30 spots: all alike but for one, whose second colour follows another palette.
    static Palette *add_palette()
    {
        Palette *palette = alloc_palette(60);
        for (uint32_t i = 0; i < 60; ++i)
            palette->entries[i] = {i / 2 * 3 + 2 + i % 2, uint8_t(i % 2 ? 0 : 200), 0, 0};
        palette->entries[21].value = 7;
        palette->entries[21].palette = 0x8000 | PALETTE_COLOUR | 9;
        palette->id = id;
        palette->flags = PALETTE_XY | PALETTE_SOFT;
        palette->aux_word = 0xA1B2;
        palette->icon = 0x06000003;
        palette->mode = 0xB;
        palette->change_count = 44;
        for (int i = 0; i < 6; ++i)
            palette->coordinates[i] = float(i) - 0.25f;
        strcpy(palette->name, "Amber; 5, warm ");
        palette->extra = alloc_palette_extra();
        for (uint32_t i = 0; i < 64; ++i) {
            palette->extra->level[i] = i * 1000;
            palette->extra->range_position[i] = 65536 - i;
            palette->extra->flags[i] = uint16_t(i << 10 | (i & 1));
        }
        pal_update_attr_mask(palette);
        *pal_slot_by_id(id) = palette;
        return palette;
    }

    // All that a palette holds, as bytes.
    static std::string bytes(const Palette &palette)
    {
        Palette plain = palette;
        plain.entries = nullptr;
        plain.extra = nullptr;
        std::string bytes(reinterpret_cast<char *>(&plain), sizeof plain);
        bytes.append(reinterpret_cast<char *>(palette.entries), palette.count * sizeof(ChannelEntry));
        if (palette.extra)
            bytes.append(reinterpret_cast<char *>(palette.extra), sizeof *palette.extra);
        return bytes;
    }

    static int read(const std::string &record, int version = rf_format_version)
    {
        return begin_record(record, version) == "f" ? show_read_palette_merge(nullptr, 1)
                                                    : show_read_palette_checked(nullptr, 1);
    }

    EmptyPatch patch;
};

} // namespace

TEST_F(PaletteRecord, BothFormsKeepEverything)
{
    const std::string before = bytes(*add_palette());
    for (int format : {SHOW_FORMAT_HIGH_RES, SHOW_FORMAT_REDUCED}) {
        option_show_format = uint16_t(format);
        const std::string record = written(show_write_colour_palettes);
        ASSERT_EQ(read(record), 1);
        EXPECT_EQ(bytes(*pal_by_id(id)), before) << record;
        EXPECT_EQ(written(show_write_colour_palettes), record);
    }
    EXPECT_THAT(written([](FILE *file) { show_write_palette_reduced(file, pal_by_id(id)); }),
                HasSubstr("\n3,\n2,c8,,21,7,b009,24,,,"))
        << "the first head, the odd one, and the next that is like the first again";
}

TEST_F(PaletteRecord, BadRecords)
{
    const struct {
        const char *record;
        int result;
        int entries; // -1: no palette
    } cases[] = {
        {"F,3005,\"\",3,1,1,0,1,2,0,2,3,0,0,1,0;", 1, 2},            // the last value of a channel counts
        {"F,3005,\"\",3,0,1,0,5a,2,0,5b,3,0,0,1,0;", 1, 1},          // no channel, the last one, beyond it
        {"F,3005,\"\",ffffffff,1,1,0;", 1, 1},                       // fewer than it says
        {"F,0005,\"\",1,1,1,0;", 1, -1},                             // no type
        {"F,3405,\"\",1,1,1,0;", 1, -1},                             // beyond the table
        {"F,5005,\"\",1,1,1,0;", 0, -1},                             // no such type
        {"f,3005,\"\",3,1,0,1,0,1,,,4,1,9,9,2,8,8,ffff,7,7;", 1, 3}, // values for channels that aren't there
    };
    for (const auto &row : cases) {
        EXPECT_EQ(read(row.record), row.result) << row.record;
        const Palette *palette = pal_by_id(id);
        EXPECT_EQ(palette ? int(palette->count) : -1, row.entries) << row.record;
        free_palette(pal_by_id(id));
        *pal_slot_by_id(id) = nullptr;
    }

    add_palette();
    begin_record(cases[0].record);
    EXPECT_EQ(show_read_palette(nullptr, 0), 0);
    EXPECT_THAT(rf_last_error, HasSubstr("Palette data already loaded"));
    EXPECT_EQ(pal_by_id(id)->count, 60u);
}

TEST_F(PaletteRecord, OlderFiles)
{
    const std::string record = "F,3005,\"\",1,1,1,0,12,33,b200,1,2,3,4,5,6;";
    EXPECT_EQ(read(record, 2), 0);
    ASSERT_EQ(read(record, 46), 1);
    EXPECT_EQ(pal_by_id(id)->change_count, 0x33u);
    EXPECT_EQ(pal_by_id(id)->mode, 0u);
    ASSERT_EQ(read(record, 100), 1);
    EXPECT_EQ(pal_by_id(id)->flags, PALETTE_SOFT);
    EXPECT_EQ(pal_by_id(id)->mode, 0xBu);
    EXPECT_EQ(pal_by_id(id)->coordinates[5], 6);
}

TEST_F(PaletteRecord, DamagedRecordsLeavePalettesThatCanBeUsed)
{
    const Palette *palette = add_palette();
    const std::string records[] = {written([&](FILE *file) { show_write_palette_full(file, palette); }),
                                   written([&](FILE *file) { show_write_palette_reduced(file, palette); })};
    for (const std::string &record : records)
        for (const std::string &damaged : damaged_records(record)) {
            read(damaged);
            int matched = 0;
            for (int channel : {1, 2, 50})
                pal_head_values(channel, id, &matched);
            pal_propagate_change(id, 0, 0);
        }
}
