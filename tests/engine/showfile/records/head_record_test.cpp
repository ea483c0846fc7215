/*
 * Tests the records of patched channels, one per channel, by writing them to memory and reading
 * them into an empty patch. A three-channel Spot serves as the head, and its records must be read
 * in channel order, since the first one sets up the head that the later ones join. Besides the
 * full round trip there are refused records, layouts of older versions, flags that are masked on
 * loading and the rules for replacing a head. The patch and the use counts of the personalities
 * are shared state, so tests remove records before they reuse a channel.
 */
#include "engine/showfile/records/head_record.h"

#include <gtest/gtest.h>
#include <cstring>
#include <string>

#include "engine/foundation/records/record_file.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/showfile/show_file.h"
#include "tests/support/patch.h"

// Returns the text of one channel record. The length has to be taken before the second open call,
// which takes the buffer away from the writer again.
static std::string write(int index)
{
    char buffer[1000] = {};
    rf_open_memory_write(buffer, sizeof buffer);
    show_write_head(nullptr, &head_table[index]);
    const size_t length = rf_memory_length();
    rf_open_memory_write(nullptr, 0);
    return {buffer, length};
}

// Reads all records of a text; the result is that of the last.
static int read_heads(const std::string &records, int version = rf_format_version, int replace = 0,
                      int update_only = 0)
{
    // Stays -1 if the text holds no record, which differs from both 0 for refused and 1 for
    // accepted.
    int result = -1;
    rf_clear_errors();
    rf_open_memory_read(records.data(), records.size(), version, 0);
    rf_begin_read(nullptr, nullptr);
    char token[rf_field_size];
    // The token is the letter that starts a record. The loop consumes it, and show_read_head takes
    // the fields up to the end of that record.
    while (rf_read_token(nullptr, token))
        result = show_read_head(nullptr, replace, update_only);
    return result;
}

class HeadRecordFile : public testing::Test
{
protected:
    EmptyPatch patch;
    Personality *spot = make_personality("Acme", "Spot", {{ATTRIB_INTENSITY}, {ATTRIB_PAN}, {ATTRIB_TILT}});
};

TEST_F(HeadRecordFile, EveryFieldSurvivesInTheShortAndTheLongForm)
{
    // The home value of a channel comes from its personality and must be the same after loading.
    // It's therefore set here before the head is placed on channels 10 to 12, with pan on 11.
    spot->channels[1].locate_value = PERSON_VALUE_SET | 127;
    patch_place_records(10, 7, spot, "Left \"spot\"");
    HeadRecord &pan = head_table[11];
    pan.chan_type |= CHAN_INV;
    pan.saved_word_1 = -3;
    pan.gel = 201;
    const std::string short_form = write(10) + write(11) + write(12);
    // The three records take 7 line ends in short form. Once pan has a label and the other extras
    // its record grows by two lines, which gives the 9 below.
    EXPECT_EQ(std::count(short_form.begin(), short_form.end(), '\n'), 7) << short_form; // and a free line

    strcpy(pan.label, "SL boom");
    pan.extra_address[4] = 70000;
    pan.state |= STATE_PARKED;
    pan.saved_byte = 200;
    pan.external_id = 31;
    pan.layout_word_1 = 1;
    pan.layout_word_2 = 2;
    pan.layout_long = 3;
    pan.colour = 0xff8000;
    // A copy is needed because pan refers to the table entry, which is emptied by the removal and
    // filled again by the read.
    const HeadRecord before = pan;
    const std::string long_form = write(10) + write(11) + write(12);
    EXPECT_EQ(std::count(long_form.begin(), long_form.end(), '\n'), 9) << long_form;

    for (int i = 10; i <= 12; ++i)
        patch_remove_record(i);
    // Starts the count at zero so that the 1 after reading proves that a head counts once, and not
    // once for each of its three channels.
    spot->use_count = 0;
    EXPECT_EQ(read_heads(long_form), 1) << rf_last_error;
    EXPECT_EQ(spot->use_count, 1);
    EXPECT_EQ(patched_channels, &head_table[10]);
    EXPECT_EQ(pan.personality, spot);
    EXPECT_EQ(pan.head_start, 10u);
    EXPECT_STREQ(pan.name, "Left 'spot'");
    EXPECT_EQ(pan.home_value, PERSON_VALUE_SET | 127);
    EXPECT_EQ(pan.chan_type, before.chan_type);
    EXPECT_EQ(pan.part_type, before.part_type);
    EXPECT_EQ(pan.saved_word_1, -3);
    EXPECT_EQ(pan.saved_word_2, 0xffff);
    EXPECT_EQ(pan.head_number, 7u);
    EXPECT_EQ(pan.gel, 201);
    EXPECT_STREQ(pan.label, "SL boom");
    EXPECT_EQ(pan.extra_address[4], 70000u);
    EXPECT_TRUE(pan.state & STATE_PARKED);
    EXPECT_EQ(pan.saved_byte, 200);
    EXPECT_EQ(pan.external_id, 31);
    EXPECT_EQ(pan.layout_long, 3u);
    EXPECT_EQ(pan.colour, 0xff8000u);

    // The short form says that the rest is empty, also for a head that is there.
    EXPECT_EQ(read_heads(short_form, rf_format_version, 1), 1);
    EXPECT_STREQ(pan.label, "");
    // Replacing the head must also leave the use count at 1: the old use is given back before or
    // as the new one is taken.
    EXPECT_FALSE(pan.state & STATE_PARKED);
    EXPECT_EQ(spot->use_count, 1);
}

TEST_F(HeadRecordFile, BadRecordsAreRefused)
{
    // %id stands for the hexadecimal id of spot, whose indexes run from 0 to 2. Channel 3ff is
    // 1023, so three channels would end at 1025, past the 1024 supported. Index 2 on channel 2
    // puts the start at 0, and on channel 1 at -1. Index 1 on channel 6 needs a head at 5, and
    // there is none.
    struct {
        const char *record;
        const char *message;
    } const cases[] = {
        {"L,0,\"x\",2,%id,0;", "Invalid channel ignored"},
        {"L,401,\"x\",2,%id,0;", "Channel from out of range Universe ignored"}, // 1025
        {"L,ffffffff,\"x\",2,%id,0;", "Channel from out of range Universe ignored"},
        {"L,5,\"x\",2,63,0;", "Referenced personality not found"},
        {"L,5,\"x\",2,%id,3;", "Invalid channel index in Head data"},
        {"L,2,\"x\",2,%id,2;", "Invalid channel index in Head data"}, // would start at 0
        {"L,1,\"x\",2,%id,2;", "Invalid channel index in Head data"}, // and before it
        {"L,3ff,\"x\",2,%id,0;", "Head won't fit in supported universes - ignored"},
        {"L,6,\"x\",2,%id,1;", "Head data index for unknown Head"},
    };
    for (const auto &[record, message] : cases) {
        std::string text = record;
        if (const size_t at = text.find("%id"); at != text.npos)
            text.replace(at, 3, QByteArray::number(spot->id, 16).toStdString());
        EXPECT_EQ(read_heads(text), 0) << text;
        EXPECT_NE(std::string(rf_last_error).find(message), std::string::npos) << text << rf_last_error;
    }
    // A refused record must leave nothing behind, neither in the list of patched channels nor in
    // the use count.
    EXPECT_EQ(patched_channels, nullptr);
    EXPECT_EQ(spot->use_count, 0);
}

TEST_F(HeadRecordFile, OldShowsHaveFewerFields)
{
    // The part of the record that the versions have in common: channel a, which is 10, the name,
    // the personality and index 0.
    const std::string start = "L,a,\"Old\",0," + QByteArray::number(spot->id, 16).toStdString() + ",0,";
    std::string obsolete;
    for (int i = 0; i < 24; ++i)
        obsolete += "9,";

    // A version 1 record goes from the index straight to fields that are no longer used. If the 24
    // nines weren't passed over, one could turn up as the gel; instead the missing fields get
    // their defaults.
    EXPECT_EQ(read_heads(start + obsolete + ";", 1), 1);
    const HeadRecord &record = head_table[10];
    EXPECT_EQ(record.saved_word_2, 0xffff);
    EXPECT_EQ(record.gel, 0);
    EXPECT_EQ(record.chan_type, uint32_t(CHAN_LTP)); // of an intensity
    patch_remove_record(10);

    // Version 2 adds the saved words and the mirror before the obsolete fields, so the 2 and the 3
    // are now kept.
    EXPECT_EQ(read_heads(start + "1,2,3,0," + obsolete + ";", 2), 1);
    EXPECT_EQ(record.saved_word_2, 2);
    EXPECT_EQ(record.mirror_of, 3);
    patch_remove_record(10);

    // Head number 493e0 is 300000 and is brought down to the maximum. The 5 behind it must still
    // be read as the gel.
    EXPECT_EQ(read_heads(start + "1,2,3,0,493e0,5;", 5), 1); // head 300000
    EXPECT_EQ(record.head_number, uint32_t(HEAD_NUMBER_MAX));
    EXPECT_EQ(record.gel, 5);
}

TEST_F(HeadRecordFile, FlagsThatAFileMayNotBring)
{
    Personality *bar = make_personality("Acme", "Bar", {{ATTRIB_INTENSITY}}, HEAD_OPTIONS_DUP);
    // Loads a record on channel 32 with all 32 flag bits set; the bits missing from the result are
    // those the reader took out.
    const auto loaded = [](const Personality *personality, int version) {
        read_heads("L,20,\"x\",ffffffff," + QByteArray::number(personality->id, 16).toStdString() + ",0;",
                   version);
        const uint32_t type = head_table[32].chan_type;
        patch_remove_record(32);
        return type;
    };
    // Version 153 loses 0x08000000 and 0x00002000. For spot, made without HEAD_OPTIONS_DUP,
    // 0x20000000 goes as well. Version 75 also drops the top three bits, turning f7 into 17, and
    // version 54 takes 0x02000000 too, leaving 15.
    EXPECT_EQ(loaded(bar, 153), 0xf7ffdfffu);
    EXPECT_EQ(loaded(spot, 153), 0xd7ffdfffu);
    EXPECT_EQ(loaded(bar, 75), 0x17ffdfffu);
    EXPECT_EQ(loaded(bar, 54), 0x15ffdfffu);
}

TEST_F(HeadRecordFile, PersonalitiesGoByOtherNumbersInAFile)
{
    // While a file is loaded, its personality numbers are looked up in this table first. The 77 of
    // the record thus leads to spot, whatever id spot has here.
    person_id_remap[0x77] = spot->id;
    EXPECT_EQ(read_heads("L,5,\"x\",2,77,0;"), 1);
    EXPECT_EQ(head_table[5].personality, spot);
}

TEST_F(HeadRecordFile, ConsolesReplaceAndUpdate)
{
    patch_place_records(10, 7, spot, "Spot");
    Personality *dimmer = make_personality("Acme", "Dimmer", {{ATTRIB_INTENSITY}});
    std::string record = write(10);
    record.replace(record.find("Spot"), 4, "Moved");

    // Without replace an occupied channel refuses the record. With replace and update_only it's
    // accepted, because it describes the same personality at the same place.
    EXPECT_EQ(read_heads(record), 0); // the place is taken
    EXPECT_EQ(read_heads(record, rf_format_version, 1, 1), 1);
    EXPECT_STREQ(head_table[10].name, "Moved");

    patch_place_records(20, 8, dimmer, "Dimmer");
    record = write(20);
    // Turns start channel 14, which is 20, into a, so the Dimmer record now aims at the Spot on
    // channel 10. An update may not change the kind of head and is refused with Spot left intact;
    // a plain replace puts the Dimmer there.
    record.replace(record.find("14,"), 3, "a,");
    EXPECT_EQ(read_heads(record, rf_format_version, 1, 1), 0); // another head
    EXPECT_EQ(head_table[10].personality, spot);
    EXPECT_EQ(read_heads(record, rf_format_version, 1, 0), 1);
    EXPECT_EQ(head_table[10].personality, dimmer);
}
