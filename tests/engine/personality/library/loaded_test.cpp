/*
 * Exercises the global list of loaded personalities: how entries get their ids, are found again by
 * stem, come in from text records, are replaced in place and are unloaded. Tests put entries in
 * through `add` or `read_record`, then look at the list and at the patch and pointers that refer
 * to it. They compare absolute ids and list heads, so a test needs an empty list and a cleared
 * `is_slave` when it starts. Loops that read the same fixtures again unload them between rounds.
 */
#include <gtest/gtest.h>
#include <tuple>

#include "engine/foundation/records/record_file.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"
#include "tests/support/sample_person.h"
#include "tests/support/log_capture.h"

// Adds a personality of 4 channels. `id` 0 = any.
static Personality *add(const char *stem, uint16_t id = 0)
{
    // Uninitialised here, so the callers that compare the result with nullptr depend on pers_add
    // writing it on a refusal too.
    Personality *person;
    pers_add(stem, &id, 4, id != 0, &person, false);
    return person;
}

static void add_many(int first, int last)
{
    // Both ends are included: add_many(2, 3) makes Acme_2 with id 2 and Acme_3 with id 3.
    for (int id = first; id <= last; ++id)
        add(("Acme_" + std::to_string(id)).c_str(), uint16_t(id));
}

static bool in_id_order()
{
    // Equal neighbours fail as well, so a doubled id is caught. An empty list and a list of one
    // pass.
    for (const Personality *person = personalities; person && person->next; person = person->next)
        if (person->id >= person->next->id)
            return false;
    return true;
}

TEST(LoadedPersonalities, TakeTheFirstFreeId)
{
    // Ids 2, 3 and 5 are taken, which leaves 4 as the gap. Id 1 is free too but is passed over,
    // because it is kept for the generic dimmer.
    add_many(2, 3);
    add("Acme_5", 5);
    EXPECT_EQ(add("Acme_New")->id, 4);
    // With this set, new ids start at 200 although 6 is free. The dimmer still gets 1.
    is_slave = 1;
    EXPECT_EQ(add("Acme_Newer")->id, 200);
    EXPECT_EQ(add("generic dimmer")->id, 1);
    EXPECT_TRUE(in_id_order());
}

TEST(LoadedPersonalities, AreFoundAgain)
{
    Personality *dimmer = add("Generic_Dimmer");
    Personality *spot = add("Acme_Spot", 7);
    // Neither the case nor a space in place of an underscore makes it another fixture.
    EXPECT_EQ(add("generic dimmer"), dimmer);
    EXPECT_EQ(add("Generic Dimmer", 9), dimmer); // a show that knows it as 9
    EXPECT_EQ(add("ACME_SPOT"), spot);
    // The stem decides before the id: 3 is free, yet the entry loaded as 7 comes back.
    EXPECT_EQ(add("Acme_Spot", 3), spot);
    EXPECT_EQ(add("Acme_Other", 7), spot); // an id that two fixtures claim stays with the first
    EXPECT_EQ(pers_find_by_stem("/anywhere/acme_spot.hed"), spot);
    // 202 is one past the highest id, so the call is refused even though the stem is loaded.
    EXPECT_EQ(add("Acme_Spot", 202), nullptr);
    for (uint16_t id : {0, 202}) { // from another console
        Personality *person;
        EXPECT_FALSE(pers_add("Acme_Sent", &id, 4, false, &person, true));
        EXPECT_EQ(person, nullptr);
    }
}

TEST(LoadedPersonalities, MakeRoomWhenAllIdsAreTaken)
{
    add("Generic_Dimmer");
    add_many(2, 201);
    // The comparison gives a count of 1 to the entries in use and 0 to ids 50 and 90, the two that
    // may be given up.
    for (Personality *person = personalities; person; person = person->next)
        person->use_count = person->id != 50 && person->id != 90;
    // The list is in id order, so its first entry is the dimmer with id 1.
    personalities->use_count = 0; // the dimmer's id is of no use to others
    EXPECT_EQ(add("Acme_New")->id, 50);
    // Marked as used, or the next call could take id 50 again instead of 90.
    pers_find_by_stem("Acme_New")->use_count = 1;
    EXPECT_EQ(add("Acme_Newer")->id, 90);
    pers_find_by_stem("Acme_Newer")->use_count = 1;
    // Id 1 is now the only one with a count of 0, and it must not be given away, so the call
    // fails.
    EXPECT_EQ(add("Acme_Newest"), nullptr);
    EXPECT_TRUE(pers_find_by_stem("Generic_Dimmer"));
}

TEST(LoadedPersonalities, FreeingThemClearsEveryPointer)
{
    engine_set_universes(1);
    prog_memory_init();
    Personality *cell = add("Acme_Cell");
    Personality *bar = add("Acme_Bar");
    Personality *wall = add("Acme_Wall");
    bar->element_person = wall->element_person = cell; // two fixtures may share a cell
    head_editor_person = chosen_personality = bar;
    snprintf(cell->manufacturer, sizeof cell->manufacturer, "Acme");
    ASSERT_TRUE(patch_place_records(1, 1, cell, "Cell 1"));
    rebuildDmxMap();
    pers_recount_use();
    // One head counts as one use. The links from the bar and the wall add nothing.
    EXPECT_EQ(cell->use_count, 1);

    // The head keeps the cell loaded, so this is refused. Unloading the bar works, but must leave
    // the cell and the wall's link to it alone.
    EXPECT_FALSE(pers_unload(cell, false));
    EXPECT_TRUE(pers_unload(bar, false)); // its cell has a head and stays
    EXPECT_EQ(head_editor_person, nullptr);
    EXPECT_EQ(chosen_personality, nullptr);
    EXPECT_EQ(wall->element_person, cell);

    // With true as the last argument the cell goes in spite of its head, so the wall's link, the
    // patch and the head table must let go of it too.
    EXPECT_TRUE(pers_unload_one(cell, false, true));
    EXPECT_EQ(wall->element_person, nullptr);
    EXPECT_EQ(patched_channels, nullptr);
    EXPECT_EQ(head_table[1].personality, nullptr);
}

TEST(LoadedPersonalities, UnloadingTheUnusedKeepsWhatHeadsUse)
{
    engine_set_universes(1);
    prog_memory_init();
    Personality *used = add("Acme_Used");
    add("Acme_Unused");
    ASSERT_TRUE(patch_place_records(5, 1, used, "Head 1"));
    rebuildDmxMap();
    // The count says 0 while a head uses the personality. Unloading has to look at the heads
    // again, or it would free what the head table points to.
    used->use_count = 0; // out of date
    pers_unload_unused(false);
    EXPECT_EQ(personalities, used);
    EXPECT_EQ(used->next, nullptr);
}

// ---- Records that enter the list -------------------------------------------------------------------------

TEST(LoadedPersonalities, ShowRecordsKeepTheirIds)
{
    const QByteArray spot = record_text(make_full_person());
    // The id is four hex digits, and this start is seven characters long. The replace(0, 7, ...)
    // calls below depend on that.
    ASSERT_TRUE(spot.startsWith("P,0007,"));
    Personality *first = read_record(spot, rf_format_version, {.check_id = true});
    ASSERT_TRUE(first);
    EXPECT_EQ(first->id, 7);

    // The same fixture under another id, and the dimmer, which always becomes 1.
    EXPECT_EQ(read_record(QByteArray(spot).replace(0, 7, "P,0009,"), rf_format_version, {.check_id = true}),
              first);
    // The stem matched, so the record's own id 9 was dropped. The map leads from the id in the
    // file to the loaded one.
    EXPECT_EQ(person_id_remap[9], 7);
    Personality *dimmer = make_person("Generic", "Dimmer", "", {0});
    dimmer->id = 12;
    EXPECT_EQ(read_record(record_text(dimmer), rf_format_version, {.check_id = true})->id, 1);
    EXPECT_EQ(generic_dimmer_file_id, 12);

    // Just outside the range at both ends: 0, and hex ca, which is 202.
    for (const char *id : {"P,0000,", "P,00ca,"}) {
        const LogCapture log;
        // Renamed as well, since a stem that is already loaded would be found.
        const QByteArray other = QByteArray(spot).replace(0, 7, id).replace("Spot 7", "Spot 8");
        EXPECT_FALSE(read_record(other, rf_format_version, {.check_id = true}));
        EXPECT_EQ(log.lines().join("; ").toStdString(), "Line 2 : Personality ID oor");
        EXPECT_TRUE(read_record(other, rf_format_version)); // a file may hold any id
        // Unloaded so that the second id also meets a list without this fixture.
        pers_unload(pers_find_by_stem("Acmé_Spot 8_Mode 2"), false);
    }
}

TEST(LoadedPersonalities, AreReplacedInPlace)
{
    Personality *loaded = read_record(record_text(make_full_person()), rf_format_version);
    loaded->use_count = 3;
    const uint16_t id = loaded->id;
    Personality *newer = make_full_person();
    snprintf(newer->channels[0].name, PERSON_NAME_SIZE, "New name");
    const QByteArray text = record_text(newer);

    // A damaged copy changes nothing.
    EXPECT_FALSE(read_record(text.left(200), rf_format_version, {.replace = loaded}));
    EXPECT_STREQ(loaded->channels[0].name, "Int");
    EXPECT_EQ(read_record(text, rf_format_version, {.replace = loaded}), loaded);
    EXPECT_STREQ(loaded->channels[0].name, "New name");
    // The count and the id belong to the loaded entry and not to the record, so they survive while
    // the channels change.
    EXPECT_EQ(loaded->use_count, 3);
    EXPECT_EQ(loaded->id, id);
    EXPECT_EQ(personalities, loaded);

    // The name and mode are those of the loaded fixture but the manufacturer is not, so it is
    // another stem and may not take its place.
    const QByteArray other = record_text(make_person("Other", "Spot 7", "Mode 2", {0, 4, 4, 6, 16, 17, 18}));
    EXPECT_FALSE(read_record(other, rf_format_version, {.replace = loaded}));
}

static Personality *make_bar_of(Personality *cell)
{
    // Id 3 sorts the cell directly behind the bar with id 2, which is why the tests can expect it
    // at `next`.
    cell->id = 3;
    Personality *bar = make_person("Acme", "Bar", "", {2});
    bar->id = 2;
    bar->options = HEAD_OPTIONS_AFTER;
    bar->element_count = 8;
    bar->element_channels = 4;
    bar->element_person = cell;
    return bar;
}

TEST(LoadedPersonalities, ElementsComeWithTheirFixture)
{
    Personality *cell = make_person("Acme", "Cell", "", {0, 16, 17, 18});
    snprintf(cell->full_name, sizeof cell->full_name, "A cell of the bar");
    Personality *bar = make_bar_of(cell);
    const QByteArray bar_text = record_text(bar);
    const QByteArray cell_text = record_text(cell);

    // A show holds both, in either order.
    for (const bool cell_first : {false, true}) {
        SCOPED_TRACE(cell_first);
        if (cell_first)
            read_record(cell_text, rf_format_version, {.check_id = true});
        Personality *read_bar = read_record(bar_text, rf_format_version, {.check_id = true});
        ASSERT_TRUE(read_bar);
        if (!cell_first)
            read_record(cell_text, rf_format_version, {.check_id = true});
        // Looked at only after both records, because the link can be complete no sooner when the
        // bar comes first.
        ASSERT_TRUE(read_bar->element_person);
        EXPECT_EQ(read_bar->element_person, read_bar->next);
        EXPECT_EQ(read_bar->element_person->id, 3);
        EXPECT_STREQ(read_bar->element_person->full_name, "A cell of the bar");
        EXPECT_EQ(record_text(read_bar).toStdString(), bar_text.toStdString());
        EXPECT_EQ(record_text(read_bar->next).toStdString(), cell_text.toStdString());
        // Empties the list, or the second order would find both fixtures already loaded.
        pers_unload_all();
    }
}

// Older shows have "_" for the dots of a name, and long names that are cut.
TEST(LoadedPersonalities, ElementsOfOldShowsAreStillTheirFixtures)
{
    const char *long_mode = "A mode with a name that is nearly as long as it";
    // In the first pair the dot of "1.2" became "_". In the second the whole stem would have 57
    // characters and the old one stops after 49.
    const std::tuple<const char *, const char *, const char *> cells[] = {
        {"Cell 1.2", "", "Acme_Cell 1_2"},
        {"Cell", long_mode, "Acme_Cell_A mode with a name that is nearly as lo"}};
    for (const auto &[name, mode, old_stem] : cells) {
        Personality *cell = make_person("Acme", name, mode, {0, 16, 17, 18});
        Personality *bar = make_bar_of(cell);
        // The quotes are part of the search text, so only a complete field is replaced.
        const QByteArray stem = '"' + QByteArray(cell->file_stem) + '"';
        const auto old_text = [&](Personality *person) {
            return record_text(person).replace(stem, QByteArray("\"") + old_stem + '"');
        };
        const QByteArray texts[] = {old_text(bar), old_text(cell)};
        for (const bool cell_first : {false, true}) {
            SCOPED_TRACE(testing::Message() << old_stem << " cell first: " << cell_first);
            const LogCapture log;
            // Index 0 is the bar and 1 the cell, so `cell_first` picks the cell here and the bar
            // on the next line.
            read_record(texts[cell_first], rf_format_version, {.check_id = true});
            read_record(texts[!cell_first], rf_format_version, {.check_id = true});
            const Personality *read_bar = pers_find_by_stem("Acme_Bar");
            ASSERT_TRUE(read_bar);
            ASSERT_TRUE(read_bar->element_person);
            EXPECT_EQ(read_bar->element_person, read_bar->next);
            EXPECT_FALSE(log.lines().join(' ').contains("clash"));
            pers_unload_all();
        }
    }
}
