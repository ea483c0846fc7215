/*
 * Checks the error bits that pers_check sets on a personality, the names and codes made from those
 * bits, and the CSV reports on a whole library. Most checks are rows of a table: each builds a
 * small fixture, and the complete set of errors is compared, so an extra error fails as surely as
 * a missing one. The report test saves its fixtures and generates the index before it has the
 * reports written and reads them back.
 */
#include "engine/personality/edit/check.h"

#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "tests/support/data_directory.h"
#include "tests/support/fixture.h"

#include <functional>
#include <gtest/gtest.h>

// Starts from a sound HTP dimmer as channel 0, so the first channel that build adds is channel 1.
// The result of pers_check tells whether it ran, not whether the fixture is sound; if it didn't,
// all bits are returned, which matches no row.
static uint32_t errors_of(const std::function<void(Fixture &)> &build)
{
    Fixture fixture;
    fixture.channel("Dimmer", ATTRIB_INTENSITY, CHAN_HTP);
    build(fixture);
    return pers_check(fixture) ? fixture->error_bits : ~0u;
}

TEST(CheckTest, FindsWhatPeopleGetWrong)
{
    const DataDirectory data;
    constexpr uint32_t rotate = 0x2000, index = 0x8000, shake = 0x3000;
    // Both ends of a range belong to it, so 0 to 10 and 10 to 20 overlap at 10; a linked range may
    // lie over another. A fixture of one channel can start as high as 512: 513 is beyond the end
    // and 500 falls just short of it, and both are errors, while 400 is accepted.
    const struct {
        const char *what;
        uint32_t errors;
        std::function<void(Fixture &)> build;
    } cases[] = {
        {"a sound dimmer", 0, [](Fixture &) {}},
        {"two pans", PERSON_ERROR_ATTRIB_CLASH | PERSON_ERROR_ENC_CLASH,
         [](Fixture &f) { f.channel("Pan", ATTRIB_PAN).channel("Pan 2", ATTRIB_PAN); }},
        {"pan with three bytes", 0,
         [](Fixture &f) {
             // All three have the same attribute. The 16LO and 24BIT flags mark the second and
             // third as finer bytes of the first, so they don't clash as two plain pans do.
             f.channel("Pan", ATTRIB_PAN, CHAN_LTP | CHAN_16BIT)
                 .channel("Fine", ATTRIB_PAN, CHAN_LTP | CHAN_16LO)
                 .channel("Finest", ATTRIB_PAN, CHAN_LTP | CHAN_24BIT);
         }},
        {"a red of two names in one cell",
         PERSON_ERROR_ATTRIB_CLASH | PERSON_ERROR_ENC_CLASH | PERSON_ERROR_GRID,
         [](Fixture &f) {
             f->options |= HEAD_OPTIONS_DUP;
             // Only the width is set, and just cell 1 is in use. The next row gives one by one for
             // its single cell and has no grid error.
             f->matrix_width = 2;
             f.channel("Red", ATTRIB_CYAN, CHAN_LTP, 1).channel("Blue", ATTRIB_CYAN, CHAN_LTP, 1);
         }},
        {"a red twice in one cell", 0,
         [](Fixture &f) {
             f->options |= HEAD_OPTIONS_DUP;
             f->matrix_width = f->matrix_height = 1;
             // The names differ only in case, so this counts as the same red twice and not as a
             // clash like Red and Blue.
             f.channel("Red", ATTRIB_CYAN, CHAN_LTP, 1).channel("red", ATTRIB_CYAN, CHAN_LTP, 1);
         }},
        {"a dimmer that isn't HTP", PERSON_ERROR_DIMMER_LTP,
         [](Fixture &f) { f->channels[0].type = CHAN_LTP; }},
        {"prism rotation", 0, [](Fixture &f) { f.channel("Prism Rot", ATTRIB_SPEED4); }},
        {"a short name on the prism", PERSON_ERROR_POS_SPEED | PERSON_ERROR_ATTRIB_PRISM_ROT,
         [](Fixture &f) { f.channel("prismro", ATTRIB_FX1); }},
        {"focus elsewhere", PERSON_ERROR_ATTRIB_FOCUS, [](Fixture &f) { f.channel("Focus", ATTRIB_FX1); }},
        {"amber without the option", PERSON_ERROR_COL_TYPES,
         [](Fixture &f) { f.channel("Amber", ATTRIB_AMBER); }},
        {"warm white as a colour", 0, [](Fixture &f) { f.channel("Warm White", ATTRIB_COL5); }},
        {"white as a colour", PERSON_ERROR_ATTRIB_COL, [](Fixture &f) { f.channel("White", ATTRIB_COL5); }},
        {"an iris that starts closed", PERSON_ERROR_IRIS_TYPES,
         [](Fixture &f) {
             f.channel("Iris", ATTRIB_IRIS).range("Closing", 0, 255, 0x3000);
             // PERSON_VALUE_SET marks the locate value as given; the level itself is 200.
             f->channels[1].locate_value = PERSON_VALUE_SET | 200;
         }},
        {"a shutter without types", PERSON_ERROR_SHUT_TYPES,
         [](Fixture &f) { f.channel("Shutter", ATTRIB_SHUT).range("Open", 0, 255); }},
        {"overlapping ranges", PERSON_ERROR_RANGE_VALS,
         [](Fixture &f) { f.channel("Macro", ATTRIB_MACRO1).range("A", 0, 10).range("B", 10, 20); }},
        {"a linked range over another", 0,
         [](Fixture &f) { f.channel("Macro", ATTRIB_MACRO1).range("A", 0, 10).linked("B", 10, 20, 0, 0); }},
        {"gobos that match in reverse", 0,
         [](Fixture &f) {
             // Both sets show pictures 11 and 12. The second lists them the other way round, which
             // is no error, so order doesn't matter.
             f.channel("Gobo", ATTRIB_GOBO1).range("1", 0, 9, index, 11).range("2", 10, 19, index, 12);
             f.range("2", 20, 29, rotate, 12).range("1", 30, 39, rotate, 11);
         }},
        {"gobos of other pictures, fewer of them shaking", PERSON_ERROR_GOBO_ICONS | PERSON_ERROR_GOBO_TYPES,
         [](Fixture &f) {
             // Indexing shows 11 and 12 but rotating shows 11 and 13, and only one gobo shakes
             // where the other sets have two.
             f.channel("Gobo", ATTRIB_GOBO1).range("1", 0, 9, index, 11).range("2", 10, 19, index, 12);
             f.range("1", 20, 29, rotate, 11).range("3", 30, 39, rotate, 13).range("1", 40, 49, shake, 11);
         }},
        {"patched up to the end", 0, [](Fixture &f) { f->start_max = 512; }},
        {"patched beyond the end", PERSON_ERROR_DMX, [](Fixture &f) { f->start_max = 513; }},
        {"patched almost to the end", PERSON_ERROR_DMX, [](Fixture &f) { f->start_max = 500; }},
        {"patched in the first half", 0, [](Fixture &f) { f->start_max = 400; }},
        {"a media server", 0,
         [](Fixture &f) {
             // The same channel is a focus error in the row above; the media server kind lifts it.
             f.channel("Focus", ATTRIB_FX1);
             f->media_server_kind = 1;
         }},
    };
    // Compared as code texts and not as numbers, so a failure prints readable codes.
    for (const auto &c : cases)
        EXPECT_STREQ(pers_error_codes(errors_of(c.build)), pers_error_codes(c.errors)) << c.what;
}

// The two sets have different pictures, and one holds an open position. Comparing them must leave
// the icons stored in the ranges as they were.
TEST(CheckTest, ComparingGobosLeavesTheirPictures)
{
    const DataDirectory data;
    constexpr uint32_t open = 0x200008B;
    Fixture f;
    f.channel("Gobo", ATTRIB_GOBO1).range("Open", 0, 9, 0x2000, open).range("1", 10, 19, 0x2000, 11);
    f.range("1", 20, 29, 0x8000, 12).range("2", 30, 39, 0x8000, 13);
    ASSERT_TRUE(pers_check(f));
    EXPECT_EQ(f->ranges[0].icon, open);
    EXPECT_EQ(f->ranges[1].icon, 11u);
}

TEST(CheckTest, NamesErrors)
{
    EXPECT_STREQ(pers_error_name(0x20001), "Attrib Extra Person");
    // Two bits are set, yet a single name comes back. No bits give an empty string, not null.
    EXPECT_STREQ(pers_error_name(0x6), "Enc Clash");
    EXPECT_STREQ(pers_error_name(0), "");
    EXPECT_STREQ(pers_error_codes(0x20000001), "ACL,AI,");
    // Each code ends in a comma, the last one too. All 32 bits give the length of thirty codes;
    // only the length is compared, so this says nothing about their order.
    EXPECT_EQ(strlen(pers_error_codes(~0u)),
              strlen("ACL,ECL,APS,ACS,ABS,AIR,AFR,AFO,AZ,AP,APR,AI,AC,ST,IT,CT,GT,"
                     "ST,RV,INT,CI,GI,ZT,GN,PHY,BS,W,EP,GD,DMX,"));
}

TEST(ReportsTest, EveryFixtureHasItsRowOfEveryColumn)
{
    const DataDirectory data;
    Fixture bar("Acme", "Bar", "Wide");
    bar->options |= HEAD_OPTIONS_DUP;
    // The comma in the name would split a CSV column. The reports put a space in its place, which
    // gives "Red  deep" with two spaces.
    bar.channel("Dimmer", ATTRIB_INTENSITY, CHAN_HTP).channel("Red, deep", ATTRIB_CYAN, CHAN_LTP, 1);
    bar.channel("Red, deep", ATTRIB_CYAN, CHAN_LTP, 2);
    bar.save();
    // An LTP dimmer is an error, so this fixture is the one whose row has to show ERRORS.
    Fixture("Acme", "Dimmer").channel("Dimmer", ATTRIB_INTENSITY, CHAN_LTP).save();
    // Both fixtures must be saved by now, or the index would not count them.
    headidx_generate(0);
    ASSERT_EQ(headidx_count(), 2);
    EXPECT_EQ(headidx_fixture_count(), 2);
    pers_library_reports();

    const auto rows = [&data](const char *name) {
        return data.read(QString("show/heads/") + name).split('\n');
    };
    const QList<QByteArray> errors = rows("person_errors.csv");
    ASSERT_EQ(errors.size(), 4); // a header, two rows, and the end of the last
    EXPECT_EQ(errors[0].count(','), 16 + 30);
    // Rows of this report have three commas more than the header, unlike the summary, where both
    // have the same number.
    EXPECT_EQ(errors[1].count(','), 16 + 30 + 3);
    EXPECT_TRUE(errors[1].startsWith("Acme,Bar,Wide,3,None,Dup,")) << errors[1].constData();
    EXPECT_TRUE(errors[2].startsWith("Acme,Dimmer,,1,None,,")) << errors[2].constData();
    EXPECT_TRUE(errors[2].contains(",ERRORS,")) << errors[2].constData();
    EXPECT_TRUE(errors[2].contains(",Int T/LTP,")) << errors[2].constData();

    const QList<QByteArray> summary = rows("summary.csv");
    EXPECT_EQ(summary[1].count(','), summary[0].count(','));
    const QList<QByteArray> attributes = rows("attributes.csv");
    // Header, the dimmer and the red of Bar, the dimmer of Dimmer, and the empty piece after the
    // last line make five.
    ASSERT_EQ(attributes.size(), 5); // the second cell is left out
    EXPECT_EQ(attributes[2], "Acme,Bar,Wide,3,Cyan,Red  deep");
    // Unlike the attributes, the functions list the red of both cells.
    const QList<QByteArray> functions = rows("functions.csv");
    EXPECT_TRUE(functions[1].startsWith("Acme,Bar,Wide,3,1,2 R (Undefined),,,,,Dimmer (0.0 Int),"
                                        "Red  deep (1.1 Cyan),Red  deep (1.2 Cyan),"))
        << functions[1].constData();
}
