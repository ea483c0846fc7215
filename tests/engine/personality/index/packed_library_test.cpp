// The packed library, the index built from it, and what a rebuild may delete.

#include "engine/foundation/files/paths.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/records/record_file.h"
#include "engine/personality/index/index.h"
#include "engine/personality/index/pack.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/queries.h"
#include "tests/support/data_directory.h"
#include "tests/support/fixture.h"
#include "tests/support/log_capture.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <algorithm>
#include <gtest/gtest.h>

namespace
{

// Starts with three loose fixture files, which the tests pack into heads.all, delete, change or
// damage. Most tests then rebuild the index and look at what it lists and where a fixture is
// opened from.
class PackedLibraryTest : public testing::Test
{
protected:
    PackedLibraryTest()
    {
        Fixture("Acme", "Spot", "Wide").channel("Dimmer", ATTRIB_INTENSITY, CHAN_HTP).save();
        Fixture("Acme", "Wash").channel("Red", ATTRIB_CYAN).channel("Green", ATTRIB_MAGENTA).save();
        // Neither the umlaut nor the tilde is plain text in a record, where a character such as é
        // is written as ~E9, so this one shows that such names survive packing.
        Fixture("Büro", "Lampe~80").channel("Licht", ATTRIB_INTENSITY, CHAN_HTP).save();
    }

    QByteArray heads(const char *name = "") const
    {
        return data.path(QString("show/heads/") + name).toUtf8();
    }
    void remove_files() const
    {
        // Matches *.hed alone, so heads.all in the same folder stays.
        QDir folder(heads());
        for (const QString &name : folder.entryList({"*.hed"}))
            folder.remove(name);
    }
    void pack() const
    {
        // The files may go only after packing, since they are what headlib_pack reads.
        ASSERT_EQ(headlib_pack(heads(), heads("heads.all")), 3);
        remove_files();
    }
    // The name of the fixture that a file name leads to.
    static std::string opened(const char *name)
    {
        Personality *person = pers_open_file_quiet(name);
        // The name has to be copied before the fixture is freed. A name that leads nowhere gives
        // an empty string.
        const std::string found = person ? person->short_name : "";
        pers_free_fresh(person);
        return found;
    }

    DataDirectory data;
};

} // namespace

TEST_F(PackedLibraryTest, FixturesOpenWithoutTheirFiles)
{
    pack();
    headidx_generate(0);
    ASSERT_EQ(headidx_count(), 3);
    EXPECT_EQ(opened("Acme_Wash.hed"), "Wash");
    EXPECT_EQ(opened("acme_spot_wide"), "Spot");
    // The full path of a file that is no longer there works as well as its bare name.
    EXPECT_EQ(opened(heads("Büro_Lampe~80.hed")), "Lampe~80");
    EXPECT_EQ(opened("Acme_Beam.hed"), "");

    // An offset that leads elsewhere: the fixture is looked for by its name.
    const LogCapture log;
    // Moves the offset 60 bytes on, away from the start of the record. The fixture must still
    // open, and the log line proves that the index was tried first.
    ASSERT_TRUE(
        headidx_set_library_offset("Acme_Wash.hed", headidx_find_by_file("Acme_Wash")->library_offset + 60));
    EXPECT_EQ(opened("Acme_Wash.hed"), "Wash");
    EXPECT_TRUE(log.lines().contains("Failed to find head Acme_Wash.hed using index"));
}

TEST_F(PackedLibraryTest, LocalFixturesJoinTheLibrary)
{
    pack();
    // Saved after packing, so it exists as a loose file only: three packed fixtures and this one
    // make four.
    Fixture("Acme", "Beam").channel("Dimmer", ATTRIB_INTENSITY, CHAN_HTP).save();
    headidx_generate(0);
    ASSERT_EQ(headidx_count(), 4);
    EXPECT_STREQ(headidx_entry(0)->name, "Beam");
    // An offset of 0 stands for a fixture that is not in the library.
    EXPECT_EQ(headidx_entry(0)->library_offset, 0u);
    EXPECT_EQ(headidx_find_by_names("Acme", "Wash", "")->source_flags, uint32_t(HEADIDX_LIBRARY));
}

TEST_F(PackedLibraryTest, ALocalCopyCountsMoreThanThePackedOne)
{
    pack();
    // Has the names of a packed fixture but one channel where the packed one has two, so the
    // channel count tells which copy the index took.
    Fixture("Acme", "Wash").channel("Red", ATTRIB_CYAN).save();
    headidx_generate(0);
    ASSERT_EQ(headidx_count(), 3);
    EXPECT_EQ(headidx_find_by_file("Acme_Wash")->channel_count, 1);
    remove_files();
    headidx_generate(0);
    EXPECT_EQ(headidx_find_by_file("Acme_Wash")->channel_count, 2);
}

// By the stem that shows and commands have of it, which is cut when it is long.
TEST_F(PackedLibraryTest, ALoadedFixtureLeadsBackToItsFile)
{
    remove_files();
    constexpr const char *long_maker = "A maker whose name is almost as long as it may be";
    const struct {
        // The names hold what could confuse a search by file name: a letter outside ASCII, a dot,
        // and ".hed" in the middle. The last two differ only in the final character of the mode,
        // behind a maker of 49 characters, so a cut stem loses just the part that tells them
        // apart.
        const char *manufacturer, *name, *mode;
    } fixtures[] = {{"Zoë", "Spot 1.2K", ""},
                    {"Acme", "No.hed", "old"},
                    {long_maker, "Spot", "Mode 1"},
                    {long_maker, "Spot", "Mode 2"}};
    for (const auto &f : fixtures)
        Fixture(f.manufacturer, f.name, f.mode).channel("Dimmer", ATTRIB_INTENSITY, CHAN_HTP).save();
    // The counts of 4 below also show that a name ending in ".hed~" is not taken for a fixture.
    data.write("show/heads/Acme_No.hed_old.hed~", "an editor's backup");
    // The first round reads loose files; the second packs those same files, deletes them and
    // repeats the checks on the library alone.
    for (const bool packed : {false, true}) {
        if (packed) {
            ASSERT_EQ(headlib_pack(heads(), heads("heads.all")), 4);
            remove_files();
        }
        headidx_generate(1);
        ASSERT_EQ(headidx_count(), 4);
        for (const auto &f : fixtures) {
            SCOPED_TRACE(testing::Message() << f.manufacturer << " " << f.mode << " packed: " << packed);
            const HeadIndexEntry *entry = headidx_find_by_names(f.manufacturer, f.name, f.mode);
            char path[PATH_FIELD_SIZE];
            ASSERT_TRUE(headidx_entry_path(entry, path, sizeof path));
            const Personality *type = pers_load_file(path);
            ASSERT_TRUE(type);
            std::string shouted = type->file_stem;
            std::transform(shouted.begin(), shouted.end(), shouted.begin(), toupper);
            for (const char *stem : {type->file_stem, shouted.c_str()}) {
                EXPECT_TRUE(pers_locate_hed_file(stem, path, sizeof path)) << stem;
                // The same pointer has to come back: a type that is loaded already is found again
                // and not loaded twice.
                EXPECT_EQ(pers_load_file(path), type) << stem;
            }
            EXPECT_EQ(headidx_mode_count(type->file_stem), f.manufacturer == long_maker ? 2 : 1);
            headidx_mark_loaded();
            EXPECT_TRUE(entry->library_flags & HEADIDX_LOADED);
        }
        // Otherwise the packed round would find the types that the first round left in memory.
        pers_unload_all();
    }
}

TEST_F(PackedLibraryTest, DamagedLibrariesAreRefused)
{
    pack();
    const QByteArray whole = data.read("show/heads/heads.all");
    headidx_generate(0);
    const LogCapture log;
    // Writes to a file of its own, so heads.all and the index built from it stay as they were and
    // the count of 3 can be checked after each refusal.
    const auto read = [&](const QByteArray &library) {
        data.write("show/heads/damaged.all", library);
        return headidx_read_library(heads("damaged.all"));
    };
    // Cut anywhere: in the header, among the fixtures, in the middle of the index, in its last line.
    for (const int left : {0, 1, 20, 90, 400, whole.size() / 2, whole.size() - 700, whole.size() - 20}) {
        // Taken before each read, since every refusal has to add at least one line to the log.
        const int lines = log.lines().size();
        EXPECT_NE(read(whole.left(left)), HEADLIB_READ) << left;
        EXPECT_GT(log.lines().size(), lines) << left;
        EXPECT_EQ(headidx_count(), 3) << left;
    }
    EXPECT_EQ(read(whole), HEADLIB_READ);
    EXPECT_EQ(headidx_read_library(heads("missing.all")), HEADLIB_MISSING);

    const QByteArray version = "V,0099,\"Ardova 1\";\n";
    // Headers that can be read but lead to no index. A huge value in either of the last two fields
    // ends in HEADLIB_SHORT, a last field of 0 in HEADLIB_NO_POSITION, and a Pd record behind nine
    // others in HEADLIB_NO_INDEX.
    static const struct {
        const char *header;
        int result;
    } hostile[] = {{"Pd,0,0,0,0,0,0,ffffffff,0000000000000010;\n", HEADLIB_SHORT},
                   {"Pd,0,0,0,0,0,0,1,ffffffffffffffff;\n", HEADLIB_SHORT},
                   {"Pd,0,0,0,0,0,0,1,0;\n", HEADLIB_NO_POSITION},
                   {"A;B;C;D;E;F;G;H;I;Pd,0,0,0,0,0,0,1,10;\n", HEADLIB_NO_INDEX}};
    for (const auto &c : hostile)
        EXPECT_EQ(read(version + c.header + QByteArray(5000, ',')), c.result) << c.header;
    EXPECT_EQ(headidx_count(), 3);
}

TEST_F(PackedLibraryTest, NoRebuildDeletesTheOnlyCopy)
{
    // An unpacked copy says so in its comments, and keeps doing so when its library has gone.
    const auto unpack = [this](const char *name) {
        const QByteArray path = QByteArray("show/heads/") + name;
        Personality *person = pers_open_file_quiet(heads(name));
        pers_write_file(heads(name), person, true);
        pers_free_fresh(person);
        // The marker is a line of text, so the fixture was first written in its plain form and the
        // line can simply go in front.
        data.write(path, "\\ Expanded personality from heads.all\n" + data.read(path));
    };
    unpack("Acme_Spot_Wide.hed");
    headidx_generate(1);
    EXPECT_TRUE(data.has("show/heads/Acme_Spot_Wide.hed")); // no library at all

    // Moves the marked copy aside while packing, so the library gets the other two fixtures only,
    // and then puts it back.
    QFile::rename(heads("Acme_Spot_Wide.hed"), data.path("spot"));
    ASSERT_EQ(headlib_pack(heads(), heads("heads.all")), 2);
    QFile::rename(data.path("spot"), heads("Acme_Spot_Wide.hed"));
    headidx_generate(1);
    EXPECT_TRUE(data.has("show/heads/Acme_Spot_Wide.hed")); // a library without it

    ASSERT_EQ(headlib_pack(heads(), heads("heads.all")), 3);
    const QByteArray library = data.read("show/heads/heads.all");
    data.write("show/heads/heads.all", library.left(library.size() / 2));
    headidx_generate(1);
    EXPECT_TRUE(data.has("show/heads/Acme_Spot_Wide.hed")); // a damaged library

    data.write("show/heads/heads.all", library);
    // Now a whole library holds the fixture, and only then may the marked copy be deleted.
    // Acme_Wash.hed is in the library too but has no marker, so it stays.
    headidx_generate(1);
    EXPECT_FALSE(data.has("show/heads/Acme_Spot_Wide.hed"));
    EXPECT_TRUE(data.has("show/heads/Acme_Wash.hed")); // the user's own
    EXPECT_EQ(headidx_count(), 3);
    EXPECT_EQ(opened("Acme_Spot_Wide.hed"), "Spot");
}

TEST_F(PackedLibraryTest, ResettingNeedsTheLibrary)
{
    EXPECT_EQ(headidx_reset_local_heads(), 0);
    EXPECT_TRUE(data.has("show/heads/Acme_Wash.hed"));
    ASSERT_EQ(headlib_pack(heads(), heads("heads.all")), 3);
    // Unlike a rebuild, a reset also deletes files without the marker. The count stays at 3
    // because the library still supplies them all.
    EXPECT_EQ(headidx_reset_local_heads(), 1);
    EXPECT_FALSE(data.has("show/heads/Acme_Wash.hed"));
    EXPECT_EQ(headidx_count(), 3);
}

TEST_F(PackedLibraryTest, TheSecondStartReadsTheCache)
{
    const QByteArray wash = data.read("show/heads/Acme_Wash.hed");
    // 997 copies and the three fixtures of the constructor make 1000. The copies differ in file
    // name only, so each of them opens as "Wash".
    for (int i = 0; i < 997; ++i)
        data.write(QString("show/heads/Acme_Wash_%1.hed").arg(i), wash);
    ASSERT_EQ(headlib_pack(heads(), heads("heads.all")), 1000);
    remove_files();

    const auto start = [] {
        // Captures the log of this one start, so the message of an earlier build cannot be
        // mistaken for a new one.
        const LogCapture log;
        // Forgets the index and the library path held in memory, which leaves the files on disk as
        // the only source.
        headidx_alloc(0); // as a new program has it
        headidx_set_library_path("");
        headidx_generate(0);
        return log.lines().contains("Generating head index from library and head folder") ? "built" : "read";
    };
    EXPECT_STREQ(start(), "built");
    EXPECT_STREQ(start(), "read");
    ASSERT_EQ(headidx_count(), 1000);
    EXPECT_EQ(opened("Acme_Wash_500.hed"), "Wash"); // the library behind the cache is known too

    Fixture("Acme", "Beam").channel("Dimmer", ATTRIB_INTENSITY, CHAN_HTP).save();
    // A new loose file makes the cached index stale, and the rebuild renews the cache for the
    // start after it.
    EXPECT_STREQ(start(), "built");
    EXPECT_STREQ(start(), "read");
    EXPECT_EQ(headidx_count(), 1001);

    // Replaced by hand, with an old date.
    Fixture("Acme", "Beam").channel("Dimmer", ATTRIB_INTENSITY, CHAN_HTP).channel("Pan", ATTRIB_PAN).save();
    QFile beam(heads("Acme_Beam.hed"));
    // setFileTime needs an open file, and opening it for appending leaves its contents alone.
    ASSERT_TRUE(beam.open(QIODevice::Append));
    beam.setFileTime(QDateTime::currentDateTime().addDays(-5), QFileDevice::FileModificationTime);
    beam.close();
    // A changed file alone does not force a rebuild: its entry is refreshed although the new date
    // is older than the cache.
    EXPECT_STREQ(start(), "read");
    EXPECT_EQ(headidx_find_by_file("Acme_Beam")->channel_count, 2);
    QFile::remove(heads("Acme_Beam.hed"));
    EXPECT_STREQ(start(), "built");
    EXPECT_EQ(headidx_count(), 1000);

    // A packed one that was changed here, and then thrown away.
    Fixture("Acme", "Spot", "Wide").channel("Pan", ATTRIB_PAN).channel("Tilt", ATTRIB_TILT).save();
    // Brings the index up to date with the local copy, so the next start can read it instead of
    // building.
    headidx_refresh_file(heads("Acme_Spot_Wide.hed"));
    EXPECT_STREQ(start(), "read");
    EXPECT_EQ(headidx_find_by_file("Acme_Spot_Wide")->channel_count, 2);
    QFile::remove(heads("Acme_Spot_Wide.hed"));
    // The entry described the deleted copy with two channels; only a rebuild brings back the
    // packed one with a single channel.
    EXPECT_STREQ(start(), "built");
    EXPECT_EQ(headidx_find_by_file("Acme_Spot_Wide")->channel_count, 1);

    QFile library(heads("heads.all"));
    ASSERT_TRUE(library.open(QIODevice::Append));
    // A new date on the library is enough for a rebuild, even though its bytes are unchanged.
    library.setFileTime(QDateTime::currentDateTime().addSecs(5), QFileDevice::FileModificationTime);
    library.close();
    EXPECT_STREQ(start(), "built");
}
