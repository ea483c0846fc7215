/*
 * Turns personalities into text with `record_text` and back with `read_record` under a chosen
 * version number, to check that a round trip loses nothing and that older records are converted or
 * filled in. Old input comes about in three ways: built piece by piece in `record_start`, cut from
 * a current record, or a current record read under a lower number. Conversions are tested on both
 * sides of the version where they stop, so a wrong limit shows up. The last tests feed in names,
 * counts and cuts that a reader must cope with.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>

#include "engine/foundation/records/record_file.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "tests/support/sample_person.h"
#include "tests/support/log_capture.h"

// Compares raw bytes, so a field added to a row type is covered without a change here. It suits
// only rows without pointers. ASSERT_TRUE leaves just this helper, and the calling test goes on.
template <class Row> static void expect_same_rows(const Row *a, const Row *b, int count, const char *what)
{
    ASSERT_TRUE(b) << what;
    EXPECT_EQ(memcmp(a, b, sizeof(Row) * size_t(count)), 0) << what;
}

// The record itself, without what points elsewhere.
static Personality without_pointers(const Personality &person)
{
    Personality copy;
    // Takes the padding bytes along, which a plain assignment need not do. The byte comparison in
    // KeepsEveryField would otherwise stumble over them.
    memcpy(&copy, &person, sizeof copy);
    // Two equal records still have their rows at different addresses, so the pointers must be
    // blanked before bytes are compared.
    copy.next = copy.element_person = nullptr;
    copy.channels = nullptr;
    copy.ranges = nullptr;
    copy.presets = nullptr;
    copy.macros = nullptr;
    copy.multi_patch = nullptr;
    copy.elements = nullptr;
    copy.emitters = nullptr;
    return copy;
}

TEST(PersonRecord, KeepsEveryField)
{
    const Personality *written = make_full_person();
    const QByteArray text = record_text(written);
    ASSERT_FALSE(text.isEmpty());
    Personality *read = read_record(text, rf_format_version, {.fresh = true});
    ASSERT_TRUE(read);
    // Equal texts alone prove little: a field that is neither written nor read would go unnoticed.
    // The comparison of bytes below finds it.
    EXPECT_EQ(text.toStdString(), record_text(read).toStdString());

    const Personality a = without_pointers(*written);
    const Personality b = without_pointers(*read);
    const auto *bytes_a = reinterpret_cast<const char *>(&a);
    const auto *bytes_b = reinterpret_cast<const char *>(&b);
    // Gives the offset of the first byte that differs, or the full size if none does. A failure
    // thus names the place in the struct to look at.
    const size_t first = size_t(std::mismatch(bytes_a, bytes_a + sizeof a, bytes_b).first - bytes_a);
    EXPECT_EQ(first, sizeof a) << "a field was lost or changed at this offset of the record";
    expect_same_rows(written->channels, read->channels, written->channel_count, "channels");
    expect_same_rows(written->multi_patch, read->multi_patch, written->multi_patch_count, "parts");
    expect_same_rows(written->elements, read->elements, written->element_record_count, "elements");
    expect_same_rows(written->emitters, read->emitters, written->emitter_count, "emitters");
    // Range 0 is left out because its name changes on the way: double quotes come back as single
    // ones. Its name is checked on its own below.
    expect_same_rows(written->ranges + 1, read->ranges + 1, written->range_count - 1, "ranges");
    EXPECT_STREQ(read->ranges[0].name, "Rosé 'A', B;"); // double quotes can't be stored
    EXPECT_EQ(read->channels[3].range_count, 2);
    EXPECT_STREQ(read->presets->next->name, "Blue");
    EXPECT_EQ(read->presets->next->entries[1].value, 101);
    // Three by two are the dimensions of the sample's macro. The size comes from the same helper
    // for both sides.
    EXPECT_EQ(memcmp(read->macros->data, written->macros->data, pers_macro_size(3, 2)), 0);
}

// ---- Records of older versions ---------------------------------------------------------------------------

// Channels: name, type, attribute; from version 7 on without the 24 old values.
static const char *const no_old_values = "";
// Ends in a comma, like the other fields, so it can stand directly before a line end. The empty
// text takes its place for newer versions.
static const char *const old_values = "0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,";

// Up to version 7 there is one text, which serves as the stem. From 8 on there are four, with the
// stem first and the short name last.
static QByteArray names(int version)
{
    return version < 8 ? "P,0005,\"Spot\",\n" : "P,0005,\"Acme_Spot_Std\",\"Acme\",\"Std\",\"Spot\",\n";
}

// Three channels (intensity, a second one, cyan), a range, a palette "Blue" and the locate values.
static QByteArray record_start(int version, uint32_t second_attribute, uint32_t second_type, uint32_t options)
{
    const char *old = version < 7 ? old_values : no_old_values;
    // Before version 6 an attribute was one bit of a mask: number 3 is written as 8 and number 19
    // as 80000 in hex. Numbers must stay below 32.
    const auto attribute = [=](uint32_t number) { return version < 6 ? 1u << number : number; };
    QByteArray text = names(version) + "0003,";
    if (version >= 6)
        text += version < 7 ? "0001,0000," : "0001,0001,0000,";
    // Numbers in a record are hex: 021c is the pan range of 540 that the first test expects. The
    // options are therefore written in base 16 too.
    if (version >= 6)
        text += QByteArray("021c,010e,0001,0001,0200,") + QByteArray::number(options, 16) + ",\n";
    text += QString::asprintf("\"Dim\",1,%x,%s\n\"Second\",%x,%x,%s\n\"White\",0,%x,%s\n", attribute(0), old,
                              second_type, attribute(second_attribute), old, attribute(19), old)
                .toLatin1();
    // Two pairs of channel and value: channel 0 at hex 80 and channel 2 at hex 40. Once read they
    // are 0x180 and 0x140, with an extra bit on top of the value.
    text += "0002,0000,0080,0002,0040,\n";
    // The range lies on channel 2, from 00 to 7f. The palette has one entry, channel 2 at hex c8,
    // from which a low light of 0x1c8 is derived further down.
    if (version >= 7)
        text += "0002,\"Half\",0000,007f,1000,0600001f,\n\"blue\",0001,0020,00000000,0002,00c8,\n";
    return text;
}

TEST(PersonRecord, NamesCameWithVersion8)
{
    for (const int version : {7, 8}) {
        SCOPED_TRACE(version);
        // The semicolon ends the record. `record_start` leaves it off so that tests can append the
        // groups of later versions first.
        const Personality *person =
            read_record(record_start(version, 3, 2, 0) + ";", version, {.fresh = true});
        ASSERT_TRUE(person);
        EXPECT_STREQ(person->file_stem, version < 8 ? "Spot" : "Acme_Spot_Std");
        EXPECT_STREQ(person->manufacturer, version < 8 ? "" : "Acme");
        EXPECT_STREQ(person->full_name, version < 8 ? "" : "Std"); // that text was the name once
        EXPECT_EQ(person->max_pan, 540);
        ASSERT_EQ(person->range_count, 1);
        // The count of a channel is worked out from the ranges that name it, here the single one
        // on channel 2.
        EXPECT_EQ(person->channels[2].range_count, 1);
        EXPECT_STREQ(person->presets->name, "blue");
    }
}

TEST(PersonRecord, OldestChannelsHoldMasksAndSpareValues)
{
    const Personality *person = read_record(record_start(5, 3, 0, 0) + ";", 5, {.fresh = true});
    ASSERT_TRUE(person);
    EXPECT_EQ(person->channels[1].attribute, 3u);
    // The record gives this channel type 0, but it still comes out as LTP. The class bits are
    // masked off because they are not what is tested.
    EXPECT_EQ(person->channels[1].type & ~CHAN_CLASS_MASK, uint32_t(CHAN_LTP));
    EXPECT_EQ(person->channels[2].locate_value, 0x140);
    EXPECT_EQ(person->start_max, 512); // as in a new record
    EXPECT_EQ(person->range_count, 0);
}

TEST(PersonRecord, ValuesCameWithVersion24AndLowLightWith25)
{
    const QByteArray start = record_start(23, 3, 2, 0);
    const QByteArray icons = "00000000,\n00000000,00000000,00000000,";
    // Behind the matrix fields: type2, default, low and high light of each channel.
    const QByteArray values = "\n\"\",0,0,0,0,0,0,\n00000007,0111,0000,0122,\n000000c1,0000,0000,0000,\n"
                              "00000083,0000,0000,0000,\n";
    const Personality *person = read_record(start + icons + ";", 23, {.fresh = true});
    ASSERT_TRUE(person);
    EXPECT_EQ(person->channels[0].default_value, 0x100); // dark by default
    EXPECT_EQ(person->channels[0].high_light, 0x180);    // as located
    EXPECT_EQ(person->channels[2].default_value, 0x140);
    EXPECT_EQ(person->channels[2].low_light, 0x1c8); // from the palette "Blue"
    // The palette does not touch channel 0, so its low light falls back on its high light.
    EXPECT_EQ(person->channels[0].low_light, 0x180);

    // The same text is read as 24 and as 25, so the number alone decides whether the low light
    // column counts.
    person = read_record(start + icons + values + ";", 24, {.fresh = true});
    ASSERT_TRUE(person);
    EXPECT_EQ(person->channels[0].default_value, 0x111);
    EXPECT_EQ(person->channels[2].low_light, 0x1c8);
    // The column holds 0000, which version 24 ignores: the high light 0122 is used instead.
    EXPECT_EQ(person->channels[0].low_light, 0x122);

    person = read_record(start + icons + values + ";", 25, {.fresh = true});
    ASSERT_TRUE(person);
    // Now the stored 0000 is taken as it is, and the palette no longer matters.
    EXPECT_EQ(person->channels[2].low_light, 0);
}

// A whole record cut down to what an older version holds.
static QByteArray full_record_until(const char *group_start, const Personality *person)
{
    // The text is cut in front of the marker, so a caller that needs the marker has to append it
    // again. The marker must not occur earlier in the record, as the first match counts.
    const QByteArray text = record_text(person);
    const int end = text.indexOf(group_start);
    // An ASSERT would not compile in a function that returns a value.
    EXPECT_GT(end, 0) << group_start;
    return text.left(end);
}

TEST(PersonRecord, ElementNumbersCameWithVersion60)
{
    // Two cells of red, green and a fine red, and a dimmer.
    Personality *person = make_person("Acme", "Bar", "7ch", {16, 16, 17, 16, 16, 17, 0});
    for (const int fine : {1, 4})
        person->channels[fine].type |= CHAN_16LO;
    // The text is cut before the element numbers, so a 9 must not turn up in what is read.
    for (int i = 0; i < 7; ++i)
        person->channels[i].element = 9;
    person->options = HEAD_OPTIONS_DUP;
    person->options2 = 0xabcd0000; // marks the place
    const QByteArray text = full_record_until("abcd0000,", person) + "abcd0000,00000000,";

    const Personality *old = read_record(text + ";", 59, {.fresh = true});
    ASSERT_TRUE(old);
    // A coarse red that comes again starts the next cell. The fine red at index 1 stays with its
    // coarse one and does not count as a repeat, and the dimmer belongs to no cell.
    const int expected[] = {1, 1, 1, 2, 2, 2, 0};
    for (int i = 0; i < 7; ++i)
        EXPECT_EQ(old->channels[i].element, expected[i]) << i;

    const Personality *newer =
        read_record(text + "0021,0001,0001,0001,0002,0002,0007,0000,;", 60, {.fresh = true});
    ASSERT_TRUE(newer);
    EXPECT_EQ(newer->patch_footprint, 0x21);
    EXPECT_EQ(newer->channels[5].element, 7);
    // The count follows the highest number, 7, and not the three different numbers in use.
    EXPECT_EQ(newer->element_count, 7);
}

TEST(PersonRecord, FinePanAndTiltHadAttributesOfTheirOwnBeforeVersion76)
{
    // Both pan and tilt channels get the same bits, so what differs after reading is the work of
    // the conversion.
    const uint32_t type = CHAN_LTP | CHAN_16BIT | CHAN_MULTI_HEAD | CHAN_INDEPENDENT;
    for (const int version : {75, 76}) {
        SCOPED_TRACE(version);
        Personality *person = make_person("Acme", "Spot", "", {4, 24, 5, 25});
        for (int i = 0; i < 4; ++i)
            person->channels[i].type = type;
        const Personality *read = read_record(record_text(person), version, {.fresh = true});
        ASSERT_TRUE(read);
        // Attribute 24 was the fine half of 4, and 25 that of 5. Before 76 they fold into the
        // coarse attribute and are marked as the low byte.
        EXPECT_EQ(read->channels[1].attribute, version < 76 ? 4u : 24u);
        EXPECT_EQ(read->channels[3].attribute, version < 76 ? 5u : 25u);
        // The conversion also drops the three other bits for a fine channel, so that CHAN_16LO is
        // the only one left of these four.
        EXPECT_EQ(read->channels[3].type & (CHAN_16LO | CHAN_16BIT | CHAN_MULTI_HEAD | CHAN_INDEPENDENT),
                  version < 76 ? uint32_t(CHAN_16LO) : uint32_t(CHAN_INDEPENDENT));
    }
}

TEST(PersonRecord, AmberAndWhiteWereOneOptionBeforeVersion77)
{
    // An old white option stands for both. An old amber option becomes both only if the fourth
    // channel's name speaks of white, and stays alone for "Amber".
    struct {
        uint32_t options;
        const char *fourth;
        uint32_t expected;
    } const cases[] = {
        {HEAD_OPTIONS_WHITE, "Fourth", HEAD_OPTIONS_WHITE | HEAD_OPTIONS_AMBER},
        {HEAD_OPTIONS_AMBER, "Warm White", HEAD_OPTIONS_WHITE | HEAD_OPTIONS_AMBER},
        {HEAD_OPTIONS_AMBER, "Amber", HEAD_OPTIONS_AMBER},
    };
    for (const auto &entry : cases) {
        SCOPED_TRACE(entry.fourth);
        Personality *person = make_person("Acme", "Wash", "", {16, 17, 18, 19});
        snprintf(person->channels[3].name, PERSON_NAME_SIZE, "%s", entry.fourth);
        person->options = entry.options;
        EXPECT_EQ(read_record(record_text(person), 76, {.fresh = true})->options, entry.expected);
        EXPECT_EQ(read_record(record_text(person), 77, {.fresh = true})->options, entry.options);
    }
}

TEST(PersonRecord, ElementTableCameWithVersion85)
{
    const Personality *person = make_full_person();
    QByteArray text = record_text(person);
    // The table opens with its number of rows, 2, and the values per row, hex c or 12. A reader
    // needs the second number to step over rows that are longer than it knows.
    const int table = text.indexOf("0002,000c,");
    ASSERT_GT(table, 0);
    const Personality *old = read_record(text.left(table) + "0007,\n0008,;", 84, {.fresh = true});
    ASSERT_TRUE(old);
    EXPECT_EQ(old->element_record_count, 0);
    EXPECT_EQ(old->rdm_words[1], person->rdm_words[1]);
    // Cut before the alias, so the table is read and the alias has to come out empty.
    const Personality *read =
        read_record(text.left(text.indexOf("\"Spotty\"")) + "0008,;", 85, {.fresh = true});
    ASSERT_TRUE(read);
    EXPECT_EQ(read->element_record_count, 2);
    EXPECT_FLOAT_EQ(read->elements[1].lens_width, person->elements[1].lens_width);
    EXPECT_STREQ(read->alias_name, "");

    // Rows may grow: what a newer file adds is passed over.
    text.replace(table, 10, "0001,000e,");
    // The header now promises one row of 14 values. The 7 and 8 go in where the first row's line
    // end stood, behind the 12 known values.
    text.replace(text.indexOf('\n', text.indexOf('\n', table) + 1), 1, "7,8,");
    EXPECT_FLOAT_EQ(read_record(text, 85, {.fresh = true})->elements[0].lens_height,
                    person->elements[0].lens_height);
}

// ---- Bad records -----------------------------------------------------------------------------------------

TEST(PersonRecord, StemFollowsTheNames)
{
    const Personality *person = read_record(
        "P,0002,\"../../Acme\",\"Acme/..\",\"\",\"Spot.1\",\n0001,0,0,0,0,0,0,0,0,0,\n\"Dim\",1,0,\n0,\n;",
        23, {.fresh = true});
    ASSERT_TRUE(person);
    // The stem in the record is ignored and built anew from the manufacturer and the name. The
    // slash becomes "_", dots stay, and an empty mode adds no separator.
    EXPECT_STREQ(person->file_stem, "Acme_.._Spot.1");
}

TEST(PersonRecord, RefusesWhatCannotBeUsed)
{
    const QByteArray good = record_text(make_person("Acme", "Spot", "", {0, 4, 5}));
    // Four counts of ffff with nothing behind them: the reader has to give up when the text ends
    // and not believe the counts.
    const QByteArray many =
        "P,0002,\"Acme_Spot\",\"Acme\",\"\",\"Spot\",\nffff,ffff,ffff,ffff,0,0,0,0,0,0,\n";
    struct {
        const char *what;
        QByteArray record;
    } const cases[] = {
        {"far more channels than the record holds", many + ";"},
        {"a macro longer than any memory",
         "P,0002,\"Acme_Spot\",\"Acme\",\"\",\"Spot\",\n0,0,0,1,0,0,0,0,0,0,\n0,\"M\",ffff,ffff,1,2,3,;"},
    };
    for (const auto &entry : cases) {
        SCOPED_TRACE(entry.what);
        const LogCapture log;
        EXPECT_FALSE(read_record(entry.record, rf_format_version));
        // A refused record must not leave a half-filled entry in the list. These reads go without
        // `fresh` so that the list would show it.
        EXPECT_EQ(personalities, nullptr);
        EXPECT_EQ(log.lines().size(), 1) << log.lines().join('\n').toStdString();
    }
    // Every way to cut a good record either gives a personality or nothing; the sanitizers watch.
    for (int length = 0; length < good.size(); length += 7)
        if (Personality *person = read_record(good.left(length), rf_format_version, {.fresh = true}))
            free_person(person);
}
