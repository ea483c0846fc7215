/*
 * Takes fixture types out to other formats and back, and compares them with their files in the
 * library. Palettes, ranges and macros go through CSV files, whose reader must put up with the
 * habits of spreadsheets but refuse a damaged file as a whole. The comparison is tried both ways:
 * a type matches its file, and a single change is found and named in the report. The last test
 * reads the descriptions of pixels for an LED mapper. Most tests share a data directory, since
 * reports and CSV files are found by fixed names there.
 */
#include "engine/console/exchange/compare.h"
#include "engine/console/exchange/csv_exchange.h"
#include "engine/console/exchange/led_fixture.h"
#include "engine/personality/edit/edit.h"
#include "engine/personality/index/pack.h"
#include "engine/show/heads/queries.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/options.h"
#include "tests/support/fixture.h"
#include "tests/support/messages.h"
#include "tests/support/shipped_library.h"

using testing::EndsWith;
using testing::HasSubstr;

class Exchange : public ShippedLibrary
{
protected:
    Exchange()
    {
        // The report of a comparison is written under a plain name, so the working directory
        // decides where it ends up.
        QDir::setCurrent(data().path());
        // The CSV files get their names from this one: edit_pal.csv, edit_rge.csv and edit_mac.csv
        // for exports, and edit.csv for an import.
        strcpy(head_editor_path, data().path("edit.hed").toUtf8());
    }

    // Palettes, ranges, macros.
    QByteArrayList exported(const Personality *person) const
    {
        EXPECT_TRUE(pers_palettes_export(person) && pers_ranges_export(person) && pers_macros_export(person));
        return {data().read("edit_pal.csv"), data().read("edit_rge.csv"), data().read("edit_mac.csv")};
    }

    // The function finds the text in edit.csv as long as the command line is empty. A file name
    // typed there is read instead, so a test that has typed one must clear the line before it
    // comes back here.
    int import(int (*function)(Personality *, int), Personality *person, const QByteArray &text,
               int position = 0)
    {
        data().write("edit.csv", text);
        return function(person, position);
    }

    std::string report() const { return data().read("compare_person.txt").toStdString(); }

    static std::string led_export(const Personality *person)
    {
        char *text;
        size_t size;
        FILE *file = open_memstream(&text, &size);
        // Both outputs go into the same stream, so one string shows which of them was written to.
        pers_export_led_fixture(file, person, file);
        // The text and its size are only certain once the stream is closed, and the buffer then
        // has to be freed here.
        fclose(file);
        const std::string result = text;
        free(text);
        return result;
    }
};

TEST_F(Exchange, EveryShippedFixtureComesBackFromItsCsvFiles)
{
    QList<int> lines = {0, 0, 0};
    for (const QString &file : files()) {
        SCOPED_TRACE(file.toStdString());
        Personality *person = pers_load_file(path_of(file));
        const QByteArrayList first = exported(person);
        // Takes the first palette, range or macro away in each pass and ends when none of the
        // three has anything left to delete. The imports below therefore start from nothing.
        while (pers_delete_preset(person, person->presets) || pers_delete_range(person, 0) ||
               pers_delete_macro(person, person->macros)) {
        }
        EXPECT_TRUE(import(pers_palettes_import, person, first[0]));
        EXPECT_TRUE(import(pers_ranges_import, person, first[1]));
        EXPECT_TRUE(import(pers_macros_import, person, first[2]));
        // The second export has to be the same byte for byte, and the comparison with the library
        // also looks at what the CSV files don't hold.
        EXPECT_EQ(exported(person), first);
        EXPECT_TRUE(pers_compare_library(person)) << report();
        for (int i = 0; i < 3; ++i)
            lines[i] += first[i].count('\n');
        pers_unload(person, false);
    }
    // Counts over all fixtures. Without it the test would pass on a library that has hardly any
    // palettes, ranges or macros.
    EXPECT_THAT(lines, testing::Each(testing::Gt(5)));
}

TEST_F(Exchange, ReadsWhatSpreadsheetsWrite)
{
    Fixture f;
    f.channel("A", ATTRIB_SHUT).range("a,b;c", 0, 9).channel("B", ATTRIB_IRIS).range("Iris", 0, 255);
    // A byte order mark, semicolons, quotes, both kinds of line ends, an empty line and two ways
    // of writing hex, where 1a is 26. The unknown kind x is taken as a colour, and channel 9
    // becomes 2, the last one there is.
    EXPECT_TRUE(import(pers_palettes_import, f,
                       "\xEF\xBB\xBF"
                       "BEAM;\"One\";1;h1a;2;7\r\n\r\nx,Two,2,0x1a,9,1,2,3"));
    // The name is cut to 15 characters, the unreadable upper end takes the value of the lower one,
    // 10, empty fields count as 0 and a field too many is ignored.
    EXPECT_TRUE(import(pers_ranges_import, f,
                       "1,A name that is too long,10,x,4096,-1,0,0,extra\n2,Blank,7,8,,,,\n", 2));
    // A macro line has room for ten channels. Wide claims eleven and is left out, while the one
    // after it is still read.
    data().write("other.csv",
                 "Wide,11,1,1,1,1,1,1,1,1,1,1,0\nGo,2,1,2,0,0,0,0,0,0,0,0,2,1.5,255,128,0.7,0,1,\n");
    cmd_set_text("other.csv");
    EXPECT_TRUE(pers_macros_import(f, 0));
    EXPECT_EQ(exported(f), QByteArrayList({"Beam,One,1,26,2,7,\nColour,Two,2,26,2,1,2,3,\n",
                                           "1,a b c,0,9,0,0,0,0\n1,A name that is ,10,10,4096,-1,0,0\n"
                                           "2,Iris,0,255,0,0,0,0\n2,Blank,7,8,0,0,0,0\n",
                                           "Go,2,1,2,0,0,0,0,0,0,0,0,2,1.5,255,128,0.7,0,1,\n"}));
    // The channel's own count must have grown with the list.
    EXPECT_EQ(f->channels[0].range_count, 2);

    // With the file name gone from the line, import() reads its own file again.
    cmd_clear();
    Fixture quoted;
    quoted.channel("A", ATTRIB_SHUT).channel("B", ATTRIB_IRIS);
    // Quotes may hold a comma or a line break. In a name both become a space, so "Open, slow"
    // comes back with two.
    EXPECT_TRUE(import(pers_ranges_import, quoted,
                       "2,\"Open, slow\",10,99,0,0,0,0\n2,\"Shut\nfast\",100,199,0,0,0,0\n"));
    // Where semicolons separate the fields, a comma is a decimal sign: 1,5 is 1.5. With commas
    // between the fields it needs quotes, as in the next import, which goes in at position 0 and
    // so comes out first.
    EXPECT_TRUE(import(pers_macros_import, quoted, "Go;1;1;0;0;0;0;0;0;0;0;0;1;1,5;200\n"));
    EXPECT_TRUE(import(pers_macros_import, quoted, "Go,1,1,0,0,0,0,0,0,0,0,0,1,\"2,5\",100\n"));
    EXPECT_EQ(exported(quoted),
              QByteArrayList({"", "2,Open  slow,10,99,0,0,0,0\n2,Shut fast,100,199,0,0,0,0\n",
                              "Go,1,1,0,0,0,0,0,0,0,0,0,1,2.5,100,\n"
                              "Go,1,1,0,0,0,0,0,0,0,0,0,1,1.5,200,\n"}));

    // The path leads through other.csv, which is a file and no directory, so nothing can be
    // created there.
    strcpy(head_editor_path, data().path("other.csv/below.hed").toUtf8());
    EXPECT_FALSE(pers_ranges_export(f));
}

TEST_F(Exchange, DamagedFilesChangeNothingAndSayWhy)
{
    Personality *spot = load("Generic_Moving Spot_31ch");
    const QByteArrayList before = exported(spot);
    // Two lines that are valid by themselves. Put before a damaged one, they show that a file
    // isn't taken over up to its first fault.
    const QByteArray range = "5,Open,0,9,4096,0,0,0\n", macro = "M,1,1,0,0,0,0,0,0,0,0,0,1,1.5,255,\n";
    // The fixture has 31 channels, counted from 1 in the first column, so 32 and -1 are both
    // refused. A line that stops early is named by its number, and the text with zero bytes is
    // given its length, as it would end at the first of them otherwise.
    const struct {
        int (*function)(Personality *, int);
        QByteArray text;
        const char *why;
    } cases[] = {
        {pers_ranges_import, range + "5,Open,0,9,40", "line 2: it is incomplete"},
        {pers_ranges_import, "Dear reader,\n", "line 1: it is incomplete"},
        {pers_ranges_import, range + "32,Open,0,9,0,0,0,0\n", "no such channel"},
        {pers_ranges_import, "-1,Open,0,9,0,0,0,0\n", "no such channel"},
        {pers_ranges_import, "1,Open,0,9,512,0,31,0\n", "no such channel"},
        {pers_ranges_import, "1,Open,0,99999999999999,0,0,0,0\n", "out of range"},
        {pers_ranges_import, range + QByteArray(1000, '1'), "too long"},
        {pers_ranges_import, range.repeated(10000), "too many lines"},
        {pers_palettes_import, QByteArray("PK\3\4\0\0", 6), "not a text file"},
        {pers_palettes_import, "Colour,Red,2,0,4,255,5", "incomplete"},
        {pers_palettes_import, "Colour,Red,-2,0,4,255,5,0\n", "out of range"},
        {pers_macros_import, macro + "M,1,32,0,0,0,0,0,0,0,0,0,1,1.5,255,\n", "no such channel"},
        {pers_macros_import, "M,1,1,0,0,0,0,0,0,0,0,0,1,1e30,255,\n", "out of range"},
        {pers_macros_import, macro + macro.chopped(6), "incomplete"},
    };
    for (const auto &c : cases) {
        EXPECT_FALSE(import(c.function, spot, c.text)) << c.text.left(80).constData();
        EXPECT_THAT(take_messages(), testing::Contains(HasSubstr(c.why)));
        EXPECT_EQ(exported(spot), before);
    }
    // This file never ends and has no line in it, so the import has to stop reading by itself.
    cmd_set_text("/dev/zero");
    pers_ranges_import(spot, 0);
    EXPECT_EQ(exported(spot), before);
}

TEST_F(Exchange, EveryShippedFixtureMatchesItsFileUntilItIsChanged)
{
    using P = Personality;
    // Each change comes with the line that the report must then contain. It returns false without
    // touching anything where the fixture lacks what it needs, such as a range or an emitter. The
    // comma before true lets any expression stand as a change, whatever its value. The NAN for the
    // zoom is equal to nothing, not even itself, and must count as a difference.
    const std::pair<const char *, bool (*)(P &)> changes[] = {
#define CHANGE(line, possible, change)                                                                       \
    {                                                                                                        \
        line, [](P &p) { return (possible) && ((change), true); }                                            \
    }
        CHANGE("Mismatch manufacturer", true, p.manufacturer[0] = '#'),
        CHANGE("Mismatch short name", true, p.short_name[0] = '#'),
        CHANGE("Mismatch uuid", true, p.uuid[3] ^= 1),
        CHANGE("Mismatch mode", true, strcat(p.mode, "x")),
        CHANGE("Mismatch num chans", true, pers_set_channel_count(&p, p.channel_count + 1)),
        CHANGE("Mismatch max pan", true, ++p.max_pan),
        CHANGE("Mismatch max tilt", true, ++p.max_tilt),
        CHANGE("Mismatch dmx divby", true, ++p.start_step),
        CHANGE("Mismatch dmx min", true, ++p.start_min),
        CHANGE("Mismatch dmx max", true, ++p.start_max),
        CHANGE("Mismatch framing type", true, ++p.framing_type),
        CHANGE("Mismatch options", true, p.options ^= HEAD_OPTIONS_YOKE),
        CHANGE("Mismatch rot speed slow", true, ++p.rotation_slow),
        CHANGE("Mismatch rot speed fast", true, ++p.rotation_fast),
        CHANGE("Mismatch zoom min", true, ++p.zoom_min),
        CHANGE("Mismatch zoom max", true, p.zoom_max = NAN),
        CHANGE("Mismatch strobe slow", true, ++p.strobe_slow),
        CHANGE("Mismatch strobe fast", true, ++p.strobe_fast),
        CHANGE("Mismatch pan speed", true, ++p.pan_speed),
        CHANGE("Mismatch tilt speed", true, ++p.tilt_speed),
        CHANGE("Mismatch CIE x range", true, ++p.cie_max_x),
        CHANGE("Mismatch CIE y range", true, ++p.cie_max_y),
        CHANGE("Mismatch ESTA man", true, ++p.esta_id),
        CHANGE("Mismatch RDM fix id", true, ++p.rdm_model),
        CHANGE("Mismatch RDM personality", true, ++p.rdm_personality),
        CHANGE("Chan 1 Mismatch attrib no", p.channel_count, p.channels->attribute ^= 1),
        CHANGE("Chan 1 Mismatch def val", p.channel_count, p.channels->default_value ^= PERSON_VALUE_SET),
        CHANGE("Chan 1 Mismatch locate", p.channel_count, ++p.channels->locate_value),
        CHANGE("Chan 1 Mismatch low light", p.channel_count, ++p.channels->low_light),
        CHANGE("Chan 1 Mismatch high light", p.channel_count, ++p.channels->high_light),
        CHANGE("Chan 1 Mismatch type ", p.channel_count, p.channels->type ^= CHAN_INV),
        CHANGE("Chan 1 Mismatch type2", p.channel_count, ++p.channels->type2),
        CHANGE("Chan 1 Mismatch icon", p.channel_count, ++p.channels->icon),
        CHANGE("Chan 1 Mismatch Dup element", p.channel_count, ++p.channels->element),
        CHANGE("Chan 1 Mismatch name", p.channel_count, p.channels->name[0] = '#'),
        CHANGE("Mismatch num ranges", p.range_count, pers_delete_range(&p, 0)),
        CHANGE(" no match", p.range_count, (p.ranges->low = 201, p.ranges->high = 3)),
        CHANGE("Mismatch num macros", true, pers_add_macro(&p, nullptr, 1, 1)),
        CHANGE("Mismatch num elements", true, pers_set_element_records(&p, p.element_record_count + 1)),
        CHANGE("Mismatch element data 1", p.element_record_count, ++p.elements->row),
        CHANGE("Mismatch emitter data 1", p.emitter_count, ++p.emitters->x),
        CHANGE("Mismatch num emitters", true, pers_emitter_resize(&p, p.emitter_count + 1)),
#undef CHANGE
    };
    // Counts the fixtures. The first tries changes 0, 8, 16 and so on, the second 1, 9, 17, so
    // eight fixtures in a row go through the whole table.
    size_t turn = 0;
    for (const QString &file : files()) {
        SCOPED_TRACE(file.toStdString());
        Personality *person = pers_load_file(path_of(file));
        // Flips two flags that may differ between a loaded type and its file; the comparison must
        // still find a match.
        person->options ^= HEAD_OPTIONS_FROM_GDTF | HEAD_OPTIONS_LIB;
        EXPECT_TRUE(pers_compare(person, path_of(file))) << report();
        EXPECT_THAT(report(), EndsWith("\nShow personality matches"));
        // Each report goes to the disk, so the fixtures share the changes: an eighth for each.
        for (size_t i = turn++ % 8; i < std::size(changes); i += 8) {
            // Each change is made to a fresh copy, so only one difference is in the report at a
            // time.
            Personality *changed = pers_duplicate(person);
            if (changes[i].second(*changed)) {
                EXPECT_FALSE(pers_compare(changed, path_of(file))) << changes[i].first;
                EXPECT_THAT(report(),
                            testing::AllOf(HasSubstr(changes[i].first), EndsWith("Mismatch personality")));
            }
            // Also freed when the change wasn't possible.
            free_person(changed);
        }
        pers_unload(person, false);
    }
}

TEST_F(Exchange, ComparesRangesAndIconsAlsoInThePackedLibraryAndWithoutAReport)
{
    Fixture f;
    // Two ranges of a gobo channel, but only A has an icon, which gives the 1/2 in the report.
    f.channel("Gobo", ATTRIB_GOBO1).range("A", 0, 9, 0, 0x0A000001).range("B", 10, 25).save();
    ASSERT_TRUE(headlib_pack(path_of(""), path_of("heads.all")));
    // With the single file gone, the type can only come from the packed library, once the index
    // has been made anew.
    QFile::remove(path_of("Acme_Spot.hed"));
    show_library_index_option = 1;
    headidx_generate(1);
    Personality *spot = load("Acme_Spot");
    ASSERT_TRUE(spot);
    EXPECT_TRUE(pers_compare_library(spot));
    // Icons that are missing on both sides are mentioned but don't spoil the match.
    EXPECT_THAT(report(), HasSubstr("Chan 1 Incomplete gobo icons loaded 1/2 - file 1/2\n"));

    // The icon count falls to 0 against 1 in the file, and range B now ends at 20 instead of 25.
    spot->ranges[0].icon = 0;
    spot->ranges[1].high = 20;
    EXPECT_FALSE(pers_compare_library(spot));
    EXPECT_THAT(report(), EndsWith("\nChan 1 Range min 10 max mismatch 20 25\nChan 1 Range min 10 no match\n"
                                   "Chan 1 Loaded personality has fewer gobo icons 0/2 - file 1/2\n"
                                   "Mismatch personality"));
    // No file can be created in this directory, so there is no report, but the comparison still
    // has to give its result.
    QDir::setCurrent("/proc");
    EXPECT_FALSE(pers_compare_library(spot));
    // No type in the library has this mode, so there is nothing to compare with, which is a
    // mismatch with a message.
    strcpy(spot->mode, "Other");
    EXPECT_FALSE(pers_compare_library(spot));
    EXPECT_THAT(take_messages(), testing::Contains("Personality not found in Library"));
}

TEST_F(Exchange, DescribesPixelsToTheLedMapper)
{
    // The eight cells have three channels each and follow two main channels, so the first begins
    // at 3 and the last at 24.
    EXPECT_EQ(led_export(load("Generic_LED Bar_8 cells 26ch")),
              "    <LEDFixture manufacturer=\"Generic\" product=\"LED Bar\" mode=\"8 cells 26ch\" "
              "channel_count=\"26\">\n        <PixelMapping width=\"8\" height=\"1\" type=\"RGB\">"
              "3 6 9 12 15 18 21 24</PixelMapping>\n    </LEDFixture>\n");
    // This one isn't written as XML but as a line of plain fields.
    EXPECT_EQ(led_export(load("Generic_Pixel String_20 cells 60ch")),
              "Generic,Pixel String,20 cells 60ch,BARM\n,");

    // The colours are stored as cyan, magenta and yellow. With HEAD_OPTIONS_RGB they are described
    // as red, green and blue, without it as CMY.
    const TestChannel r{ATTRIB_CYAN}, g{ATTRIB_MAGENTA}, b{ATTRIB_YELLOW}, w{ATTRIB_WHITE},
        dim{ATTRIB_INTENSITY};
    // A colour with 16 bits takes two channels, the coarse one first. The fine one appears as a
    // small letter.
    const auto coarse = [](TestChannel channel) { return TestChannel{channel.attribute, 0, CHAN_16BIT}; };
    const auto fine = [](TestChannel channel) { return TestChannel{channel.attribute, 0, CHAN_16LO}; };
    // The number is the channel where the pixel begins: a dimmer before the colours moves it to 2,
    // a dimmer or white after them changes nothing. A dimmer between the colours breaks the pixel
    // up. The ampersand in the manufacturer's name must be escaped for XML.
    const struct {
        std::vector<TestChannel> channels;
        uint32_t options;
        const char *expected;
    } cases[] = {
        {{dim, b, g, r}, HEAD_OPTIONS_RGB, "\"BGR\">2<"},
        {{r, g, b, dim, w}, HEAD_OPTIONS_RGB, "\"RGB\">1<"},
        {{r, g, b, w}, 0, "\"CMY\">1<"},
        {{coarse(r), fine(r), coarse(g), fine(g), coarse(b), fine(b)}, HEAD_OPTIONS_RGB, "\"RrGgBb\""},
        {{{ATTRIB_PAN}, dim}, 0, "manufacturer=\"A&amp;B\""},
        {{r, g, dim, b}, HEAD_OPTIONS_RGB, "No attribs"},
        {{g, w, r}, HEAD_OPTIONS_RGB, "No type,3,"},
    };
    for (const auto &c : cases)
        EXPECT_THAT(led_export(make_personality("A&B", "Led", c.channels, c.options)), HasSubstr(c.expected));
    // With neither a colour nor a dimmer there is nothing to map, so nothing is written at all.
    EXPECT_EQ(led_export(make_personality("A", "Yoke", {{ATTRIB_PAN}})), "");
}
