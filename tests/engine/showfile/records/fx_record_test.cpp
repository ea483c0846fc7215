// Waves, stored FX, and the files that hold them.
#include "engine/showfile/records/fx_record.h"

#include <cstring>
#include <gmock/gmock.h>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/show/cues/fx.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"
#include "tests/support/patch.h"
#include "tests/support/records.h"

using testing::HasSubstr;

namespace
{

// The patch holds two Spot heads of two channels, starting at channels 1 and 3. The FX built by
// add_fx refers to these channels and to the type name Spot, so the patch has to be in place
// before a stored FX is read back.
class FxRecords : public testing::Test
{
protected:
    FxRecords()
    {
        Personality *spot = make_personality("Acme", "Spot", {{ATTRIB_INTENSITY}, {ATTRIB_PAN}});
        patch_place_head(1, spot, 1);
        patch_place_head(3, spot, 2);
    }

    // Gives the fields distinct values where it can, so that a field which is dropped or swapped
    // with its neighbour shows up in the comparison. The size of 255 matters to the tests that
    // change it and look for it again.
    static Wave *add_wave(int id, const char *name, uint32_t attributes = 5)
    {
        Wave *wave = alloc_wave(id, 2, attributes, 3);
        // One cell per head, attribute and step: 2 * 5 * 3 = 30 for the default. The high byte
        // repeats after 50 cells and the low byte after 256; cell 51 becomes 0x0165, from 51 % 50
        // = 1 and 357 & 0xFF = 0x65.
        for (uint32_t i = 0; i < 2 * attributes * 3; ++i)
            wave->cells[i] = uint16_t((i % 50) << 8 | (i * 7 & 0xFF));
        for (uint32_t i = 0; i < attributes && i < EFFECT_ATTRIBUTES; ++i)
            wave->attributes[i] = 63 - i;
        wave->flags = WAVE_SPREAD | WAVE_SHOTS;
        wave->flags2 = 0xF302;
        wave->period = 66;
        wave->size = 255;
        wave->spread = 12;
        wave->kind = 257;
        wave->word2 = 13;
        for (uint16_t i = 0; i < 4; ++i)
            wave->words[i] = uint16_t(0xFFF0 + i);
        wave->icon = 0x22000001;
        wave->change_count = 14;
        snprintf(wave->name, sizeof wave->name, "%s", name);
        // The wave goes to the end of the list, so wave_list is the new wave only if the list was
        // empty before. Tests that then use wave_list as "the wave" depend on that.
        Wave **link = &wave_list;
        while (*link)
            link = &(*link)->next;
        *link = wave;
        return wave;
    }

    // Makes two waves comparable by content. The list link, the cell pointer and cells_apart tell
    // where a wave lives and not what it holds, so they are cleared in a copy, and the cells
    // themselves are appended instead.
    static std::string bytes(const Wave &wave)
    {
        Wave plain = wave;
        plain.next = nullptr;
        plain.cells = nullptr;
        plain.cells_apart = false;
        const size_t cells = size_t(wave.head_count) * wave.attribute_count * wave.step_count;
        return std::string(reinterpret_cast<char *>(&plain), sizeof plain) +
               std::string(reinterpret_cast<char *>(wave.cells), cells * sizeof *wave.cells);
    }

    static std::string record_of(const Wave *wave)
    {
        return written([&](FILE *file) { show_write_wave(file, wave); });
    }

    // Parses one record as if it came from a file of the given version. The result is a wave in
    // wave_list, which may be one that was there before, or null if the record was refused.
    static Wave *read_wave(const std::string &record, int version = rf_format_version)
    {
        begin_record(record, version);
        return show_read_wave(nullptr, 1, nullptr, 0, 0);
    }

    // An FX with contents of its own: one head that runs the wave.
    static FxRecord *add_fx(int id, Wave *wave)
    {
        FxRecord *fx = alloc_fx(id, 1, 1);
        fx->heads[0] = {1, 0, ATTRIB_INTENSITY};
        strcpy(fx->types[0].name, "Spot");
        strcpy(fx->name, "Pulse");
        fx->word = 21;
        fx->icon = 0x22000002;
        fx->change_count = 23;
        fx->scene = alloc_scene(0, 1, 0);
        fx->scene->channels[0] = {3, 128, 0, 0};
        fx->scene->owner_fx = uint32_t(id);
        fx->scene->fx = alloc_wave_inst(2);
        fx->scene->fx->wave = wave;
        // The instance carries both flag words of its wave: flags in the low 16 bits and flags2
        // above them, so 0xF302 contributes 0xF3020000.
        fx->scene->fx->type = wave->flags | uint32_t(wave->flags2) << 16;
        // The two parts stand on the first channel of each patched head. A reader that drops parts
        // with unknown channels would still keep both, which is why the part count is expected to
        // stay 2.
        fx->scene->fx->parts[0].channel = 1;
        fx->scene->fx->parts[1].channel = 3;
        fx->scene->fx_count = 1;
        fx_table[id] = fx;
        return fx;
    }

    EmptyPatch patch;
};

} // namespace

TEST_F(FxRecords, WavesKeepEverything)
{
    // One attribute is the least, 5 is the usual number here and 64 fills the attribute table,
    // which makes 2 * 64 * 3 = 384 cells.
    for (uint32_t attributes : {1, 5, 64}) {
        Wave *wave = add_wave(199, "Sweep, fast", attributes);
        const std::string before = bytes(*wave);
        const std::string record = record_of(wave);
        // With the list empty the reader has to build a new wave. Otherwise it would meet the
        // original under the same id and name and could hand that back.
        wave_list = nullptr;
        ASSERT_EQ(read_wave(record), wave_list);
        EXPECT_EQ(bytes(*wave_list), before) << record;
        EXPECT_EQ(record_of(wave_list), record);
        wave_list = nullptr;
    }
}

TEST_F(FxRecords, PalettesOfAPackedWaveAreStored)
{
    Wave *wave = add_wave(1, "Colours");
    const std::string record = record_of(wave);
    // In a packed wave the cells hold indexes into packed_palettes. Here they alternate between 0
    // and 1, so the record must carry 200 and 17 for the first two, and the wave that is read
    // needs no table to be understood.
    wave->packed_count = 2;
    wave->packed_palettes[0] = 200;
    wave->packed_palettes[1] = 17;
    for (int i = 0; i < 30; ++i)
        wave->cells[i] = uint16_t(i % 2);
    wave_list = nullptr;
    ASSERT_TRUE(read_wave(record_of(wave)));
    EXPECT_EQ(wave_list->cells[0], 200);
    EXPECT_EQ(wave_list->cells[1], 17);
}

TEST_F(FxRecords, WavesWithOneName)
{
    // An equal wave is shared. A different one gets a name of its own: "-2" is added to a short
    // name, the last letter of a 14-character name gives way to a 1, and a 15-character name that
    // ends in 1 goes on to 2.
    const struct {
        const char *name;
        const char *second; // null: it was the same
        int different;
    } cases[] = {
        {"Circle", nullptr, 0},
        {"Circle", "Circle-2", 1},
        {"Circle of 13 c", "Circle of 13 1", 1},
        {"Circle of 15 c1", "Circle of 15 c2", 1},
    };
    for (const auto &row : cases) {
        // The record of wave 7 is made first, then the list is emptied and wave 3 put in, so that
        // only the name is shared when the record arrives. With different at 1 the stored size is
        // 256 against 255, enough to make them two waves.
        wave_list = nullptr;
        Wave *second = add_wave(7, row.name);
        second->size = uint16_t(second->size + row.different);
        const std::string record = record_of(second);
        wave_list = nullptr;
        Wave *first = add_wave(3, row.name);
        Wave *read = read_wave(record);
        ASSERT_TRUE(read);
        EXPECT_STREQ(read->name, row.second ? row.second : row.name);
        EXPECT_EQ(read == first, !row.second);
        // A shared wave leaves a note that id 7 of the file now means wave 3. A wave that was
        // added under its own id needs none, so the entry stays 0.
        EXPECT_EQ(wave_id_alias[7], row.second ? 0 : 3);
        // The alias table outlives the row. Without this reset the 3 from the first row would
        // still be there when the second expects 0.
        wave_id_alias[7] = 0;
    }
}

TEST_F(FxRecords, BadWaves)
{
    const std::string record = record_of(add_wave(1, "Ramp"));
    EXPECT_EQ(read_wave("W,1,\"Other\",1,1,1;"), wave_list) << "the one that is there stays";
    EXPECT_THAT(rf_last_error, HasSubstr("FX Wave ID clash"));
    // The ids are hexadecimal: c8 is 200, one more than the id that WavesKeepEverything reads
    // back. In the second record three counts of 65535 ask for about 2.8e14 cells, while only a
    // few fields follow.
    const struct {
        const char *record;
        const char *error;
    } cases[] = {
        {"W,c8,\"x\",1,1,1,0,0,0,0,0,0,0,0,0,1,1,0,;", "FX Wave ID out of range"},
        {"W,2,\"x\",ffff,ffff,ffff,0,0,0,0,0,0,0,0,0,1,1,0,;", "FX Wave data incomplete"},
    };
    for (const auto &row : cases) {
        EXPECT_FALSE(read_wave(row.record));
        EXPECT_THAT(rf_last_error, HasSubstr(row.error));
    }

    // 70 attributes: the first 64 count, and what follows them is still found.
    std::string many = "W,2,\"Many\",1,46,1,0,1,2,3,4,5,6,7,8,9,";
    // Writes 208 fields: 140 sevens, two for each of the 70 attributes, then one 22000003 and 67
    // times 50. The 2a comes right behind them, so change_count is right only if the reader also
    // steps over the fields of attributes 65 to 70.
    for (int i = 0; i < 2 * 70 + 1 + 67; ++i)
        many += i < 140 ? "7," : i == 140 ? "22000003," : "50,";
    const Wave *wave = read_wave(many + "2a,1,2,3,4,;");
    ASSERT_TRUE(wave);
    EXPECT_EQ(wave->attribute_count, EFFECT_ATTRIBUTES);
    EXPECT_EQ(wave->attributes[5], 0u) << "no such attribute";
    EXPECT_EQ(wave->change_count, 0x2Au);

    // A damaged record may be refused or may still give a wave. What matters is that a wave that
    // comes back can be written again, which goes through its cells and tables. The list is
    // emptied each time so that earlier waves don't cause a clash.
    for (const std::string &damaged : damaged_records(record)) {
        wave_list = nullptr;
        if (const Wave *read = read_wave(damaged))
            record_of(read);
    }
}

TEST_F(FxRecords, StoredFxKeepEverything)
{
    Wave *wave = add_wave(4, "Pulse");
    for (int format : {SHOW_FORMAT_NORMAL, SHOW_FORMAT_HIGH_RES, SHOW_FORMAT_REDUCED}) {
        // The writer takes the format from this option, whereas the reader is told through
        // begin_record. Both must name the same format, or the channel data of the scene would be
        // read in the wrong layout.
        option_show_format = uint16_t(format);
        add_fx(1000, wave);
        const std::string record = written(show_write_all_fx);
        begin_record(record, rf_format_version, format);
        // The FX is still in the table, so the read has to be allowed to replace it. Comparing the
        // second text with the first then covers the fields that have no check of their own.
        ASSERT_EQ(show_read_fx(nullptr, nullptr, 1), 1);
        const FxRecord *fx = fx_table[1000];
        ASSERT_TRUE(fx->scene);
        EXPECT_EQ(fx->scene->fx->part_count, 2u);
        EXPECT_EQ(fx->change_count, 23u) << "it stands behind the scene";
        EXPECT_EQ(written(show_write_all_fx), record);
    }
}

TEST_F(FxRecords, BadFx)
{
    // The record further down names cue c, which is 12. The cue must exist beforehand so that the
    // link can be made in both directions.
    cue_table[12] = alloc_scene(12, 0, 0);
    const auto read = [](const std::string &record, int replace = 1) {
        begin_record(record);
        return show_read_fx(nullptr, nullptr, replace);
    };
    EXPECT_EQ(read("X,0,\"x\";"), 1);
    EXPECT_EQ(read("X,3e9,\"x\";"), 0);
    EXPECT_EQ(read("X,1,\"x\",0,0,0,0,ca;"), 0) << "more fixture types than there can be";
    // After cue c come two zeros, then 2 heads and 1 type. The first head uses type 0, which is
    // Spot; the second asks for type 1 and is left out.
    ASSERT_EQ(read("X,1,\"x\",c,0,0,2,1,1,0,0,1,1,0,\"Spot\",0,5;"), 1);
    EXPECT_EQ(fx_table[1]->head_count, 1u) << "the second is of a type that isn't there";
    EXPECT_EQ(fx_table[1]->cue, 12);
    EXPECT_EQ(cue_table[12]->owner_fx, 1u);
    EXPECT_EQ(read("X,1,\"x\";", 0), 0);
    EXPECT_THAT(rf_last_error, HasSubstr("FX already allocated"));

    const std::string record = written([&](FILE *file) {
        add_fx(2, add_wave(4, "Pulse"));
        show_write_fx(file, 2, 0);
    });
    for (const std::string &damaged : damaged_records(record))
        read(damaged);
}

TEST_F(FxRecords, WaveFile)
{
    const std::string path = patch.data.path("show/fx/ramp.wve").toStdString();
    // No file can be created under /proc, so the write fails and returns 0. The wave made for this
    // call stays in the list and is the one that the next line stores.
    EXPECT_EQ(show_write_wave_file("/proc/none.wve", add_wave(9, "Ramp")), 0);
    ASSERT_EQ(show_write_wave_file(path.c_str(), wave_list), 1);
    // Memory now says 5 while the file says 255. Without the replace argument the file changes
    // nothing; with it the wave is filled in place, so pointers that an FX holds to it stay valid.
    Wave *loaded = wave_list;
    loaded->size = 5;
    EXPECT_EQ(show_read_wave_file(path.c_str(), 0), loaded);
    EXPECT_EQ(loaded->size, 5) << "left as it is";
    EXPECT_EQ(show_read_wave_file(path.c_str(), 1), loaded);
    EXPECT_EQ(loaded->size, 255);
    EXPECT_EQ(loaded->id, 9);
    EXPECT_FALSE(show_read_wave_file(patch.data.path("none.wve").toUtf8(), 1));
}

TEST_F(FxRecords, LibraryFindsNewIdsForItsWaves)
{
    option_show_format = SHOW_FORMAT_HIGH_RES;
    add_wave(5, "Five");
    add_fx(1, add_wave(6, "Six"));
    const std::string path = patch.data.path("show/all.fxl").toStdString();
    ASSERT_EQ(fx_library_write(path.c_str()), 1);

    wave_list = nullptr;
    fx_table[1] = nullptr;
    // Ids 1 to 5 are now taken by waves of other names. Five therefore moves from 5 to 6, which
    // pushes Six on to 7, and the FX stored with wave 6 has to follow its wave there.
    for (int id = 1; id <= 5; ++id)
        add_wave(id, std::to_string(id).c_str());
    ASSERT_EQ(fx_library_read(path.c_str()), 1);
    ASSERT_TRUE(fx_table[1] && fx_table[1]->scene);
    EXPECT_EQ(fx_table[1]->scene->fx->wave->id, 7);
    EXPECT_STREQ(fx_table[1]->scene->fx->wave->name, "Six");
    EXPECT_EQ(fx_library_write("/proc/none"), 0);
}
