/*
 * Checks how fixture types travel between memory, their own files, show records and the packed
 * library. Most tests build a type in memory, save it under the file name derived from it, and
 * read it back by one of several routes. Loaded types are kept in the global list personalities,
 * and many checks compare pointers, because one fixture has to be one type whichever way it is
 * reached. Opening quietly, reading a summary and importing must leave that list alone. The last
 * tests cover moving files into and out of the heads folder and creating new fixtures in the
 * editor.
 */
#include <gtest/gtest.h>

#include <QDir>

#include "engine/foundation/records/record_file.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/index/index.h"
#include "engine/personality/index/pack.h"
#include "engine/personality/library/library.h"
#include "engine/showfile/show_file.h"
#include "tests/support/sample_person.h"
#include "tests/support/data_directory.h"
#include "tests/support/log_capture.h"
#include "tests/support/source_tree.h"

class PersonalityFiles : public testing::Test
{
protected:
    QByteArray path(const QString &name) const { return data.path(name).toUtf8(); }
    QByteArray save(Personality *person)
    {
        const QByteArray file = path(QString("show/heads/") + pers_hed_file_name(person));
        // EXPECT and not ASSERT, because ASSERT cannot be used in a function that returns a value.
        EXPECT_TRUE(pers_write_file(file, person));
        return file;
    }

    DataDirectory data;
};

TEST_F(PersonalityFiles, WriteReadWriteGivesTheSameFile)
{
    Personality *person = make_full_person();
    const QByteArray file = save(person);
    const QByteArray written = data.read("show/heads/Acmé_Spot 7_Mode 2.hed");
    // Plain text would begin with a backslash, which is positive as a char; a negative first byte
    // shows that the contents were changed.
    EXPECT_LT(written[0], 0) << "a fixture file is stored scrambled";

    Personality *loaded = pers_load_file(file);
    ASSERT_TRUE(loaded);
    loaded->id = person->id; // it got the first free one
    // Both the id and the change count have to match again before writing, or the two files would
    // differ in more than the contents under test.
    loaded->change_count = person->change_count;
    EXPECT_TRUE(pers_write_file(path("again.hed"), loaded));
    EXPECT_EQ(data.read("again.hed"), written);

    EXPECT_TRUE(pers_write_file(path("plain.hed"), loaded, true));
    const QByteArray plain = data.read("plain.hed");
    EXPECT_TRUE(plain.startsWith("\\ Ardova personality file."));
    // The é of the manufacturer is stored as ~E9, and the id 7 is padded to 0007.
    EXPECT_TRUE(plain.contains("\nV,0099,\"Ardova 1\";\nP,0007,\"Acm~E9_Spot 7_Mode 2\","));
    EXPECT_EQ(pers_open_file_quiet(path("plain.hed"))->body.weight, person->body.weight);
}

TEST_F(PersonalityFiles, AFixtureIsTheSameTypeInAShowAndInItsFile)
{
    // Each name has a character with a meaning of its own in records, paths or file names, so it
    // may be changed or replaced on the way to a file name.
    for (const char *name : {"Spot 1.2K", "Spot A,B", "Spot; 1?", "Spot*:", "Spot.hed.x", "Spot w/zoom"}) {
        SCOPED_TRACE(name);
        Personality *person = make_person("Acme", name, "12.5 m", {0, 4, 5});
        const QByteArray file = save(person);
        // The record as a show has it is read first and makes the type; loading the file
        // afterwards must return that type and not a second one.
        Personality *in_show = read_record(record_text(person), rf_format_version);
        ASSERT_TRUE(in_show);
        EXPECT_EQ(pers_load_file(file), in_show);
        // The name made for the file and the stem kept in the type both have to lead back to it.
        EXPECT_EQ(pers_find_by_stem(pers_hed_file_name(person)), in_show);
        EXPECT_EQ(pers_find_by_stem(in_show->file_stem), in_show);
        headidx_refresh_file(file);
        headidx_mark_loaded();
        const HeadIndexEntry *entry = headidx_find_by_file(in_show->file_stem);
        ASSERT_TRUE(entry);
        EXPECT_TRUE(entry->library_flags & HEADIDX_LOADED);
        // Clears the list, so the next name cannot match a type of this round.
        pers_unload_all();
    }
}

TEST_F(PersonalityFiles, ModesWithLongNamesAreTypesOfTheirOwn)
{
    QByteArray shows[2];
    Personality *types[2];
    for (const int more : {0, 1}) {
        // The two modes differ in their last character only, so a comparison of cut names would
        // take them for one type.
        const QByteArray mode = "Extended 16 bit mode, größer " + QByteArray::number(more);
        Personality *person = make_person("Manufacturer GmbH", "Moving Head 12", mode, {0, 4, 5});
        person->id = uint16_t(7 + more);
        shows[more] = record_text(person);
        types[more] = pers_load_file(save(person));
        ASSERT_TRUE(types[more]);
        EXPECT_EQ(mode, types[more]->mode);
        EXPECT_EQ(pers_find_by_stem(pers_hed_file_name(person)), types[more]);
    }
    // A loop of its own, because both types have to be loaded before it can show that each record
    // finds its own and not just the first that is similar.
    for (const int more : {0, 1})
        EXPECT_EQ(read_record(shows[more], rf_format_version), types[more]);
}

// The fixtures that a new data directory starts with.
TEST_F(PersonalityFiles, DeliveredFixturesAreWrittenAsTheyWereRead)
{
    const QDir heads(source_path("data/user/show/heads"));
    for (const QFileInfo &file : heads.entryInfoList({"*.hed"}, QDir::Files)) {
        SCOPED_TRACE(file.fileName().toStdString());
        // Opened quietly, the type is not added to the list of loaded ones, so it has to be freed
        // at the end of the round.
        Personality *person = pers_open_file_quiet(file.filePath().toUtf8());
        ASSERT_TRUE(person);
        EXPECT_EQ(file.fileName().toStdString(), pers_hed_file_name(person));
        ASSERT_TRUE(pers_write_file(path("again.hed"), person));
        QFile delivered(file.filePath());
        ASSERT_TRUE(delivered.open(QIODevice::ReadOnly));
        // Byte for byte, so reading and writing may neither drop a field nor change the form of
        // one.
        EXPECT_TRUE(delivered.readAll() == data.read("again.hed"));
        pers_free_fresh(person);
    }
}

TEST_F(PersonalityFiles, LoadFromThePackedLibraryWhenTheFileIsGone)
{
    const QByteArray file = save(make_person("Acme", "Spot", "Std", {0, 4, 5}));
    save(make_person("Acme", "Wash", "", {0, 16, 17, 18}));
    ASSERT_EQ(headlib_pack(path("show/heads"), path("show/heads/heads.all")), 2);
    // Only the file of Spot goes. The path of the missing file must still load it, now out of the
    // library, once the index is rebuilt.
    ASSERT_TRUE(QFile::remove(QString::fromUtf8(file)));
    headidx_generate(1);

    const Personality *spot = pers_load_file(file);
    ASSERT_TRUE(spot);
    EXPECT_STREQ(spot->file_stem, "Acme_Spot_Std");
    // The two top bits are set on a fixture that comes from the library; the test of expanded
    // files below expects the same bits.
    EXPECT_EQ(spot->options & 0xc0000000, 0xc0000000u);
    EXPECT_EQ(spot->channel_count, 3);

    const HeadIndexEntry *entry = headidx_find_by_names("Acme", "Wash", "");
    ASSERT_TRUE(entry);
    const Personality *wash = pers_read_library_entry(path("show/heads/heads.all"), entry);
    ASSERT_TRUE(wash);
    EXPECT_EQ(wash->channel_count, 4);
}

TEST_F(PersonalityFiles, AreFoundWithoutRegardToCaseAndOnlyLoadedOnce)
{
    save(make_person("Acme", "Spot 1.5", "Std", {0, 4, 5}));
    // The case differs in the stem and in the extension, and the dot in "1.5" must not be taken
    // for the start of the extension.
    Personality *loaded = pers_load_file(path("show/heads/acme_spot 1.5_std.HED"));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(pers_load_file(path("show/heads/Acme_Spot 1.5_Std.hed")), loaded);
    EXPECT_EQ(personalities, loaded);
    // Together with the line above this proves a list of exactly one type.
    EXPECT_EQ(loaded->next, nullptr);
    EXPECT_FALSE(pers_load_file(path("show/heads/Nothing.hed")));
}

TEST_F(PersonalityFiles, SummaryTellsWhatLoadingWould)
{
    Personality *cell = make_person("Acme", "Cell", "", {16, 17, 18});
    Personality *bar = make_person("Acme", "Bar", "26ch", {0, 4, 4, 2});
    // Makes the second channel with attribute 4 the low half of a 16-bit pair.
    bar->channels[2].type |= CHAN_16LO;
    bar->options |= HEAD_OPTIONS_BEFORE;
    bar->element_count = 8;
    bar->element_channels = 3;
    bar->element_person = cell;
    PersonSummary summary;
    ASSERT_TRUE(pers_read_file_summary(save(bar), &summary));
    // The elements count as well: 4 channels of its own and 8 elements of 3 channels make 28.
    EXPECT_EQ(summary.channel_count, 28u);
    EXPECT_STREQ(summary.element_suffix, "8E");
    EXPECT_EQ(personalities, nullptr);

    const Personality *person = make_full_person();
    const QByteArray file = save(make_full_person());
    ASSERT_TRUE(pers_read_file_summary(file, &summary));
    // Read from the same file as the summary, so the two can be compared field by field; this call
    // does not add to the list either, as the check at the end shows.
    const Personality *loaded = pers_open_file_quiet(file);
    EXPECT_STREQ(summary.manufacturer, "Acmé");
    EXPECT_STREQ(summary.display_name, person->full_name);
    EXPECT_STREQ(summary.wyg_name, "Spot VII");
    EXPECT_STREQ(summary.alias_name, "Spotty");
    // Attribute 4 is on the second channel, counted from zero, and attribute 5 is not there at
    // all, which has a value of its own so that it cannot be confused with channel 0.
    EXPECT_EQ(summary.attribute_channels[4], 1);
    EXPECT_EQ(summary.attribute_channels[5], PERSON_NO_CHANNEL);
    EXPECT_EQ(summary.rdm_words[1], loaded->rdm_words[1]);
    EXPECT_EQ(summary.library_flags, loaded->library_flags);
    EXPECT_EQ(memcmp(summary.uuid, loaded->uuid, sizeof summary.uuid), 0);
    EXPECT_TRUE(summary.emitters_complete);
    EXPECT_TRUE(summary.multi_patch);

    PersonDescription description;
    ASSERT_TRUE(pers_file_description(file, &description));
    EXPECT_TRUE(description.text.startsWith("IPC1RGB,")) << description.text.toStdString();
    EXPECT_TRUE(description.text.endsWith("E A spot; with \\ and, more"));
    EXPECT_EQ(description.channel_count, 7);
    EXPECT_EQ(personalities, nullptr);
}

TEST_F(PersonalityFiles, CutFilesAreRefusedWithOneLine)
{
    save(make_full_person());
    const QByteArray whole = data.read("show/heads/Acmé_Spot 7_Mode 2.hed");
    PersonSummary summary;
    for (const int length : {whole.size() - 3, whole.size() / 2, 300}) {
        SCOPED_TRACE(length);
        data.write("cut.hed", whole.left(length));
        // A new capture for each length, so the single line belongs to this load. The lines are
        // counted before the summary is read.
        const LogCapture log;
        EXPECT_FALSE(pers_load_file(path("cut.hed")));
        EXPECT_EQ(log.lines().size(), 1) << log.lines().join('\n').toStdString();
        EXPECT_FALSE(pers_read_file_summary(path("cut.hed"), &summary));
        EXPECT_EQ(personalities, nullptr);
    }
}

TEST_F(PersonalityFiles, ExpandedLibraryFilesAreMarked)
{
    EXPECT_TRUE(pers_write_file(path("plain.hed"), make_person("Acme", "Spot", "", {0}), true));
    const QByteArray plain = data.read("plain.hed");
    // The marker in front is all that differs between the two files, so it alone sets the two top
    // bits.
    data.write("expanded.hed", "\\ Expanded personality from heads.all\n" + plain);
    EXPECT_EQ(pers_open_file_quiet(path("plain.hed"))->options & 0xc0000000, 0u);
    EXPECT_EQ(pers_open_file_quiet(path("expanded.hed"))->options & 0xc0000000, 0xc0000000u);

    // The last personality of a file counts; "PP" starts another file's.
    const QByteArray two = plain + record_text(make_person("Acme", "Wash", "", {0, 2}));
    // Spot with one channel is followed by Wash with two, so a count of 2 means that the last one
    // won.
    data.write("two.hed", two);
    EXPECT_EQ(pers_open_file_quiet(path("two.hed"))->channel_count, 2);
    // Reading stops at "PP": the Spot before it, with one channel, counts, and the two fixtures
    // after it are ignored.
    data.write("two.hed", plain + "PP,1;\n" + two);
    EXPECT_EQ(pers_open_file_quiet(path("two.hed"))->channel_count, 1);
}

TEST_F(PersonalityFiles, RecentlySavedAreRemembered)
{
    for (const char *name : {"One", "Two", "One"})
        save(make_person("Acme", name, "", {0}));
    pers_no_recent = true;
    save(make_person("Acme", "Three", "", {0}));
    // The list runs from oldest to newest. Saving "One" again moves it to the end instead of
    // listing it twice, and "Three" is missing because pers_no_recent was set.
    EXPECT_EQ(pers_recent_list(), QStringList({"Acme_Two.hed", "Acme_One.hed"}));

    file_writes_off = 1;
    EXPECT_FALSE(pers_save_file(path("no.hed"), make_person("Acme", "No", "", {0})));
    EXPECT_FALSE(data.has("no.hed"));
}

// ---- Into the heads folder and out of it -----------------------------------------------------------------

TEST_F(PersonalityFiles, ImportStaysInsideTheHeadsFolder)
{
    Personality *person = make_person("../../Acme", "Spot/1", "..", {0, 4, 5});
    ASSERT_TRUE(pers_write_file(path("new.hed"), person, true));
    QString destination, message;
    ASSERT_TRUE(pers_import_file(data.path("new.hed"), &destination, &message)) << message.toStdString();
    // Each slash becomes an underscore, and the mode ".." followed by ".hed" gives the three dots
    // at the end.
    EXPECT_EQ(destination.toStdString(), "heads/.._.._Acme_Spot_1_...hed");
    EXPECT_TRUE(data.has("show/" + destination));
    EXPECT_EQ(personalities, nullptr);

    // The destination is relative to the show folder; mid(6) drops "heads/" and leaves the bare
    // file name.
    EXPECT_TRUE(pers_export_file(destination.mid(6), data.path("out"), &message)) << message.toStdString();
    EXPECT_TRUE(data.has("out/" + destination.mid(6)));
}

TEST_F(PersonalityFiles, ImportSaysWhyItRefuses)
{
    ASSERT_TRUE(pers_write_file(path("show/heads/inside.hed"), make_person("Acme", "Spot", "", {0}), true));
    ASSERT_TRUE(pers_write_file(path("none.hed"), make_person("Acme", "Spot", "", {}), true));
    ASSERT_TRUE(pers_write_file(path("nameless.hed"), make_person("", "Spot", "", {0}), true));
    // 300 bytes are refused for the size alone, while the 3000 below pass that check and fail when
    // they are read.
    data.write("short.hed", QByteArray(300, 'x'));
    data.write("junk.hed", QByteArray(3000, 'x'));
    const struct {
        const char *file;
        const char *message;
    } cases[] = {
        {"missing.hed", "File does not exist."},
        {"show/heads/inside.hed", "Source file must be outside heads folder."},
        {"short.hed", "Unexpected file size (300)."},
        {"junk.hed", "Cannot open file (corrupt?)."},
        {"none.hed", "0 channels in head."},
        {"nameless.hed", "File corrupt."},
    };
    for (const auto &entry : cases) {
        QString destination, message;
        EXPECT_FALSE(pers_import_file(data.path(entry.file), &destination, &message));
        EXPECT_EQ(message.toStdString(), entry.message);
        // A refusal must leave the destination empty, so a caller cannot take it for a file that
        // was written.
        EXPECT_TRUE(destination.isEmpty());
    }
}

TEST_F(PersonalityFiles, CopyToGitHeadsKeepsAFileThatIsThereAlready)
{
    ASSERT_TRUE(pers_write_file(path("new.hed"), make_person("Acme", "Spot", "", {0, 4, 5}), true));
    QString destination, message;
    ASSERT_TRUE(pers_copy_to_git_heads(data.path("new.hed"), &destination, &message))
        << message.toStdString();
    EXPECT_FALSE(data.has("new.hed"));
    // Kept before the next call, which writes to destination again.
    const QString there = "show/" + destination;
    // The source is now the file in its final place. The first call removed its source, but doing
    // so here would delete the only copy.
    EXPECT_TRUE(pers_copy_to_git_heads(data.path(there), &destination, &message));
    EXPECT_TRUE(data.has(there));
}

// ---- The head editor -------------------------------------------------------------------------------------

TEST_F(PersonalityFiles, NewOnesAreSavedInsideTheHeadsFolder)
{
    // The name is turned into a file name as for an import, so "../" ends up as ".._" inside the
    // heads folder.
    Personality *person = pers_save_as_new("../Acme_Spot_Std", 3);
    ASSERT_TRUE(person);
    EXPECT_EQ(person, head_editor_person);
    EXPECT_TRUE(data.has("show/heads/.._Acme_Spot_Std.hed"));
    EXPECT_FALSE(pers_save_as_new("..", 3));
    const QByteArray own = data.read("show/heads/.._Acme_Spot_Std.hed");
    // With nothing loaded, only the file on disk can show that the name is taken. The 5 in place
    // of 3 asks for a different fixture, so overwriting would change the bytes compared below.
    pers_unload_all();
    EXPECT_FALSE(pers_save_as_new("../Acme_Spot_Std", 5));
    EXPECT_EQ(data.read("show/heads/.._Acme_Spot_Std.hed"), own);
    file_writes_off = 1;
    EXPECT_FALSE(pers_save_as_new("Acme_Wash_Std", 3));
    // A new fixture that could not be saved must remain neither in the editor nor in the list of
    // loaded types.
    EXPECT_EQ(head_editor_person, nullptr);
    EXPECT_EQ(personalities, nullptr);
}
