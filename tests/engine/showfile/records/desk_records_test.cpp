// The records of what a console's desk keeps with a show. Each is read from a text in which every field has a
// value of its own, and written back.
#include <gtest/gtest.h>

#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/responder/responder.h"
#include "engine/foundation/time/time_units.h"
#include "engine/services/audio/audio_manager.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/universes.h"
#include "engine/show/settings/views.h"
#include "engine/showfile/records/macro_records.h"
#include "engine/showfile/records/marker_records.h"
#include "engine/showfile/records/rdm_record.h"
#include "engine/showfile/records/stack_record.h"
#include "engine/showfile/records/view_records.h"
#include "tests/support/patch.h"
#include "tests/support/records.h"

namespace
{

// The functions are plain pointers, which the lambdas in the table convert to because they capture
// nothing; ids and flags are fixed inside them.
struct Kind {
    const char *name;
    // Has to be exactly what the writer prints, leading zeros included, since the round trip
    // compares the two as strings.
    std::string record;
    int (*read)();
    int (*write)(FILE *file);
};

std::string repeat(const std::string &text, int count)
{
    std::string all;
    while (count-- > 0)
        all += text;
    return all;
}

// The count 00ca hex is 202. After two more fields come that many pairs of stack and value: one
// with stack 7, 200 empty ones and another with stack 7. Two further fields follow, then 202
// levels.
std::string page_record()
{
    return "B,01f4,\"Acme, page; 1\",00ca,0002,0000,0007,00000011," + repeat("0000,00000000,", 200) +
           "0007,00000012,00000013,00000014," + repeat("ff,", 202) + ";";
}

// The ids are hex and have to match the slot that the row's writer is given: 0090 is 144, 0032 is
// 50, 03e8 is 1000, 01f4 is 500, and 5db is the marker set in slot 1499. In a marker set, a marker
// is its id, its kind, the number of its fields and then these fields, as in 1,1,1,11. Counts
// inside a text have to agree with what follows them.
const std::vector<Kind> kinds = {
    {"view",
     "Z,0090,\"A view\",0002,0001,"
     "0001,0002,0003,0004,0005,0006,0007,0011,0012,0013,0014,0015,0016,0017,"
     "0021,0022,0023,00000024,00000025,00000031,"
     "0008,0009,000a,000b,0018,0019,001a,001b,00000032,0033,"
     "1.000000,2.500000,3.000000,4.000000,5.000000,6.000000,7.000000,8.000000,"
     "-1.000000,0.250000,0.000000,0.000000,0.000000,0.000000,0.000000,9.000000,"
     "000c,000d,000e,001c,001d,001e,;",
     [] { return show_read_view(nullptr, 1); }, [](FILE *file) { return show_write_view(file, 144); }},
    {"scene zone",
     "z,0032,\"A zone\",00000001,00000002,0003,00000004,00000005,00000006,00000007,00000008,00000009,"
     "\"Second name\",0000000a,000a," +
         repeat("\"Scene\",00000001,00000002,00000003,", 10) +
         "00000b,00000c,0000000d,00000e,0000000f,010,011,012,00000a," + repeat("000013,", 10) +
         "\"first/file\",\"second; file\",;",
     [] { return show_read_scene_zone(nullptr, 1); },
     [](FILE *file) { return show_write_scene_zone(file, 50); }},
    {"text", "A,03e8,\"says 'hello', twice; \\ ok\",00000005;", [] { return show_read_text(nullptr); },
     [](FILE *file) { return show_write_text(file, 1000); }},
    {"page", page_record(), [] { return show_read_page(nullptr, 1); },
     [](FILE *file) { return show_write_page(file, 500); }},
    {"playback maps", "Q,0011," + repeat("01f4,0001,", 8) + "0002,0009,000a," + repeat("0003,0004,", 5) + ";",
     [] { return show_read_playback_maps(nullptr); }, show_write_playback_maps},
    {"key macro",
     "K,01f4,\"A macro\",0002,00000010,0001,0002,0003,0004,"
     "00000005,0006,0007,00000008,00000009,0000000a,000b,000c,0000000d,0000000e,0000000f,00000010,-17,;",
     [] { return show_read_key_macro(nullptr, 1, 1); },
     [](FILE *file) { return show_write_key_macro(file, 500); }},
    {"execute grid",
     "M,0064,\"A grid\",00000001,0002,0003,0004,0005,\"show/images/a.png\",00000006,0007,0008;",
     [] { return show_read_exec_grid(nullptr, 1); },
     [](FILE *file) { return show_write_exec_grid(file, 100); }},
    {"automation",
     "D,03e8,0001,00000002,00000003,00000004,00000005,00000006,\"An automation\","
     "00000007,00000008,00000009,1.500000,0000000a,00000000,\"its text\",;",
     [] { return show_read_autom(nullptr, 1, 1); },
     [](FILE *file) { return show_write_autom(file, automation_list); }},
    {"marker set",
     "k,1,07d0,5db,\"A set\",ff010203,1,0,0004,05,"
     "0,0,4,10,ff000001,\"First\",ff000002,1,1,1,11,2,2,3,12,0,1.250000,"
     "3,4,5,13,14,2.500000,ff000003,3,ffff,3,5,15,16,ff000004,\"Last\",ff000005,;",
     [] { return int(show_read_marker_set(nullptr, 1) != nullptr); },
     [](FILE *file) { return show_write_marker_set(file, marker_set_table[1499]); }},
    {"marker set of an audio file",
     "k,2,\"{12345678-1234-1234-1234-123456789abc}\",01,\"\",ffffffff,0,1,0001,00,;",
     [] { return int(show_read_marker_set(nullptr, 1) != nullptr); },
     [](FILE *file) { return show_write_marker_set(file, marker_set_table[1]); }},
    {"RDM devices",
     "r,00000002,"
     "000021A400000001,00000001,00000002,03000012,00000004,0005,0006,0007,"
     "0000FFFFFFFFFFFF,00000011,00000012,00000003,00000014,0015,0016,ffff,"
     "000021A400000001,08,0000FFFFFFFFFFFF,18,"
     "000021A400000001,\"Left\",0000FFFFFFFFFFFF,\"Right, or not\","
     "00000001,0000FFFFFFFFFFFF,0009,a,1a,"
     "2,   e,0000000100000001,0001,00000002,03,00000004,0005,0006,0007,00000008,0009,0000000a,0000000b,000c,"
     "\"A file\",0000000100000002,0001,00000012,13,00000014,0015,0016,0017,00000018,0019,0000001a,0000001b,"
     "001c,\"\",;",
     [] {
         // Set inside the reader, so it is in place for the reads of damaged records as well as
         // for the round trip.
         uni_setup_subnets[1] = US_MODE_RDM_RESPONDER;
         return show_read_rdm_devices(nullptr, 1, 0);
     },
     show_write_rdm_devices},
    {"cue stack",
     "C,07d0,\"A stack\",0001,0002,00000001,000007d0,0042,0001,0002,0003,0004,0005,0006,0007,0008,0009,000a,"
     "000b,000c,000d,000e,0000000f,"
     "0000,0001,0007,0010,00000011,1.000000,\"First\",0001,0000,0000,0012,00000013,2.500000,\"Second\","
     "2,1,800f64,200,000032,"
     "0001,\"H1\",\"\",\"\",\"two\",00000014,0015,0016,0017,0018,00000019,0000001a,"
     "001b,0000001c,001d,001e,0000001f,00000020,00000f21,0022,"
     "0001,\"a.wav\",\"\",\"\",\"four\",0023,0024,000a," +
         repeat("0025,0026,", 5) +
         "00000027,00000028,-41,\"song.mp3\",0000002a,0000002b,0000002c,0000002d,0000002e,0000002f,00000030,"
         "\"{uuid}\",0031,0032,0033,0034,00000035,ABCDEF0123456789,00000037,00000038,;",
     [] { return show_read_cue_stack(nullptr, 1); },
     [](FILE *file) { return show_write_cue_stack(file, stack_table[2000]); }},
};

class DeskRecords : public testing::Test
{
protected:
    // The records refer to cue 7 and stack 7. A reader turns a reference to a cue or stack that
    // doesn't exist into 0, and the text written back would then differ. The body runs after the
    // member patch has been constructed, so these entries are added to the empty patch.
    DeskRecords()
    {
        cue_table[7] = alloc_scene(7, 0, 0);
        stack_table[7] = alloc_stack(7);
    }

    // The readers take no text; they work on the record that begin_record has made the current
    // one, so it has to come first.
    static int read(const std::string &record, int (*reader)(), int version = rf_format_version)
    {
        begin_record(record, version);
        return reader();
    }

    EmptyPatch patch;
};

} // namespace

TEST_F(DeskRecords, EveryFieldComesBack)
{
    for (const Kind &kind : kinds) {
        SCOPED_TRACE(kind.name);
        EXPECT_EQ(read(kind.record, kind.read), 1);
        EXPECT_STREQ(rf_first_error, "");
        EXPECT_EQ(without_lines(written(kind.write)), kind.record);
    }
}

// Records cut anywhere, and counts and ids beyond every table: the sanitizers watch.
TEST_F(DeskRecords, DamageStaysInsideTheTables)
{
    for (const Kind &kind : kinds) {
        SCOPED_TRACE(kind.name);
        for (const std::string &record : damaged_records(kind.record))
            for (int version : {1, 60, rf_format_version}) {
                // The result is ignored, as a damaged record may still be accepted. Versions 1 and
                // 60 lead the readers through their handling of earlier formats.
                read(record, kind.read, version);
                // Writing goes over whatever the damaged read has stored, so a bad count or id
                // kept in a table is followed here.
                written(kind.write);
            }
    }
}

struct Refused {
    const char *record;
    int (*read)();
    // An empty text stands for a refusal without a message.
    const char *error;
};

TEST_F(DeskRecords, IdsOutsideTheTablesAreRefused)
{
    const auto view = [] { return show_read_view(nullptr, 1); };
    const auto zone = [] { return show_read_scene_zone(nullptr, 0); };
    const auto page = [] { return show_read_page(nullptr, 0); };
    const auto text = [] { return show_read_text(nullptr); };
    const auto macro = [] { return show_read_key_macro(nullptr, 0, 1); };
    const auto grid = [] { return show_read_exec_grid(nullptr, 0); };
    const auto item = [] { return show_read_exec_grid_items(nullptr); };
    const auto automation = [] { return show_read_autom(nullptr, 1, 0); };
    // With both flags 0 the automation, which doesn't exist yet, isn't created, and this is
    // reported with the text for a failed allocation.
    const auto new_automation = [] { return show_read_autom(nullptr, 0, 0); };
    const auto stack = [] { return show_read_cue_stack(nullptr, 0); };
    const auto markers = [] { return int(show_read_marker_set(nullptr, 0) != nullptr); };
    // Many ids are one past the largest: 91 hex is 145, 33 is 51, 1f5 is 501, 3e9 is 1001, 65 is
    // 101, 7d1 is 2001 and 5dc is 1500. Others are in range and fail for another reason: the grid
    // of ffff by ffff for its size, item N,1 because grid 1 doesn't exist, and stack 7 because the
    // fixture has allocated it and the flag 0 forbids replacing it.
    const Refused refused[] = {
        {"Z,0091,\"\",1,0,;", view, "Line 1 : Layout out of range"},
        {"z,0,\"\",1,;", zone, "Line 1 : Quiram zone ID out of range"},
        {"z,33,\"\",1,;", zone, "Line 1 : Quiram zone ID out of range"},
        {"B,1f5,\"\",ca,;", page, "Line 1 : Page out of range"},
        {"A,3e9,\"\",1;", text, ""},
        {"K,1f5,\"\",1,0,;", macro, ""},
        {"M,65,\"\",1,0,0,2,2,\"\",1;", grid, "Line 1 : Exec grid ID out of range"},
        {"M,1,\"\",1,0,0,ffff,ffff,\"\",1;", grid, "Line 1 : Exec grid too large"},
        {"N,1,0,0,;", item, ""},
        {"D,3e9,0,;", automation, "Line 1 : Invalid Autom ID "},
        {"D,1,0,;", new_automation, "Line 1 : Out of memory for Autom"},
        {"C,0,\"\",0,0,;", stack, "Line 1 : Stack ID out of range"},
        {"C,7d1,\"\",0,0,;", stack, "Line 1 : Stack ID out of range"},
        {"C,7,\"\",0,0,;", stack, "Line 1 : Stack already allocated"},
        {"k,1,1,0,\"\",0,0,0,1,0,;", markers, ""},
        {"k,1,1,5dc,\"\",0,0,0,1,0,;", markers, ""},
        {"k,3,1,1,\"\",0,0,0,1,0,;", markers, ""},
    };
    for (const Refused &row : refused) {
        EXPECT_EQ(read(row.record, row.read), 0) << row.record;
        EXPECT_STREQ(rf_first_error, row.error) << row.record;
    }
}

TEST_F(DeskRecords, ReplacedOnlyWhenAsked)
{
    const std::string macro = "K,1,\"New\",0,0,;";
    read("K,1,\"Old\",0,0,;", [] { return show_read_key_macro(nullptr, 0, 1); });
    EXPECT_EQ(read(macro, [] { return show_read_key_macro(nullptr, 0, 1); }), 0);
    EXPECT_STREQ(key_macro_table[1]->name, "Old");
    EXPECT_EQ(read(macro, [] { return show_read_key_macro(nullptr, 1, 1); }), 1);
    EXPECT_STREQ(key_macro_table[1]->name, "New");
    // Passing over this macro counts as success: the reader returns 1 although the slot keeps New.
    // It is marked by the 10 after its step count, and the last argument is 0.
    EXPECT_EQ(read("K,1,\"Private\",0,10,;", [] { return show_read_key_macro(nullptr, 1, 0); }), 1);
    EXPECT_STREQ(key_macro_table[1]->name, "New") << "kept out of settings files";

    read("Z,1,\"Old\",1,0,;", [] { return show_read_view(nullptr, 1); });
    // Unlike a macro, a view that may not replace another still returns 1, so the name has to be
    // checked as well.
    EXPECT_EQ(read("Z,1,\"New\",1,0,;", [] { return show_read_view(nullptr, 0); }), 1);
    EXPECT_STREQ(view_table[1]->name, "Old");
    EXPECT_EQ(read("Z,1,\"\",0,0,;", [] { return show_read_view(nullptr, 1); }), 1);
    EXPECT_EQ(view_table[1], nullptr) << "an empty view clears its slot";

    read("D,5,1,,,,,,\"Old\",;", [] { return show_read_autom(nullptr, 1, 0); });
    read("D,6,1,,,,,,\"Next\",;", [] { return show_read_autom(nullptr, 1, 0); });
    EXPECT_EQ(read("D,5,1,,,,,,\"New\",;", [] { return show_read_autom(nullptr, 1, 0); }), 0);
    // The flags 1,0 let a new automation be added but not an existing one be replaced; 0,1 allows
    // the replacement, which must keep its place in front of number 6.
    EXPECT_EQ(read("D,5,1,,,,,,\"New\",;", [] { return show_read_autom(nullptr, 0, 1); }), 1);
    EXPECT_STREQ(automation_list->name, "New");
    EXPECT_STREQ(automation_list->next->name, "Next");

    // Consoles write some zones twice; another one of the same number is no copy.
    const auto zone = [] { return show_read_scene_zone(nullptr, 0); };
    EXPECT_EQ(read("z,1,\"Zone\",1,;", zone), 1);
    EXPECT_EQ(read("z,1,\"Zone\",1,;", zone), 1);
    EXPECT_EQ(read("z,1,\"Other\",1,;", zone), 0);
    EXPECT_STREQ(scene_zones[1].name, "Zone");
}

// A playback holds on to its stack while another console changes it.
TEST_F(DeskRecords, ReplacedStacksStayTheSameObject)
{
    CueStack *stack = stack_table[7];
    stack->current_step = 3;
    stack->on_playback = 1;
    // A step is two links, a cue, two more fields, a number and a name. The second one is
    // 2,5,8,,,2 and its name: with two steps the last index is 1, so link 2 becomes 0 and link 5
    // becomes 1, and cue 8 becomes 0 because the fixture has only cue 7.
    EXPECT_EQ(read("C,7,\"New\",0,2,,,,,,,,,,,,,,,,,,,1,,7,,,1,\"One\",2,5,8,,,2,\"Two\",;",
                   [] { return show_read_cue_stack(nullptr, 1); }),
              1);
    // An ASSERT, since the lines below go on using the old pointer.
    ASSERT_EQ(stack_table[7], stack);
    EXPECT_EQ(stack->on_playback, 1);
    EXPECT_EQ(stack->current_step, 0) << "the step is gone";
    ASSERT_EQ(stack->step_count, 2);
    EXPECT_EQ(stack->steps[0].cue, 7);
    EXPECT_EQ(stack->steps[1].cue, 0) << "there is no such cue";
    EXPECT_EQ(stack->steps[1].links[0], 0) << "a link behind the last step";
    EXPECT_EQ(stack->steps[1].links[1], 1);
}

TEST_F(DeskRecords, StacksOfOldShowsAreConverted)
{
    // Every row reads the options ffffffef, then 13 and a. For version 15 the options become
    // ffffbcff: the bits 4300 are cleared and bit 10 is set. For 37 and 65 the period is computed
    // from 10 * 16 + 3, where 10 is the a and 3 the low digit of 13; for 152 and 153 the 13 is
    // kept as it is. These two versions differ in more_options alone.
    struct {
        int version;
        uint32_t options, more_options, period;
    } const expected[] = {
        {15, 0xffffbcff, 0xf00, uint32_t(scale_16_period_permille(10 * 16 + 12))},
        {18, 0xfffffcff, 0xf00, uint32_t(scale_16_period_permille(10 * 16 + 12))},
        {37, 0xfffffcef, 0xf00, uint32_t(scale_16_period_permille(10 * 16 + 3))},
        {65, 0xffffffef, 0xc000f00, uint32_t(scale_16_period_permille(10 * 16 + 3))},
        {152, 0xffffffef, 0xc000000, 0x13},
        {153, 0xffffffef, 0, 0x13},
    };
    for (const auto &row : expected) {
        SCOPED_TRACE(row.version);
        ASSERT_EQ(read(
                      "C,7,\"Old\",0,0,ffffffef,13,a,;", [] { return show_read_cue_stack(nullptr, 1); },
                      row.version),
                  1);
        EXPECT_EQ(stack_table[7]->options, row.options);
        EXPECT_EQ(stack_table[7]->more_options, row.more_options);
        EXPECT_EQ(stack_table[7]->chase.period, row.period);
        // The record ends before the rate and the change count. The rate is then 0, but 256 for
        // versions below 33. The change count is 1 in every row although the same stack is read
        // again, so it isn't counted up.
        EXPECT_EQ(stack_table[7]->rate, row.version < 33 ? 256 : 0);
        EXPECT_EQ(stack_table[7]->change_count, 1);
    }
}

TEST_F(DeskRecords, PagesTakeTheStacksThatExist)
{
    // Three playbacks with the pairs 7,5 and 8,6 and 7d1,7, then two empty fields and the levels
    // 1, 2, 3. A playback that loses its stack still keeps its level.
    read("B,1,\"\",3,,,7,5,8,6,7d1,7,,,1,2,3,;", [] { return show_read_page(nullptr, 0); });
    const PlaybackSlot *playbacks = page_table[1].playbacks;
    EXPECT_EQ(playbacks[0].stack, 7);
    EXPECT_EQ(playbacks[0].value, 5);
    EXPECT_EQ(stack_table[7]->on_playback, 1);
    EXPECT_EQ(playbacks[1].stack, 0) << "no such stack";
    EXPECT_EQ(playbacks[2].stack, 0) << "beyond the table";
    EXPECT_EQ(playbacks[2].level, 3);

    // In a session with this kind of sync, reading the page again must leave the levels alone; the
    // record brings 9 for all three.
    net_session_mode = 1;
    option_playback_sync = PLAYBACK_SYNC_USER;
    read("B,1,\"\",3,,,7,5,,,,,,,9,9,9,;", [] { return show_read_page(nullptr, 1); });
    EXPECT_EQ(playbacks[2].level, 3) << "each user has levels of his own";
}

TEST_F(DeskRecords, SmallThingsAreMendedOnReading)
{
    // Read as version 60, where type 1 is turned into type 5 and the value is counted from 9d hex:
    // a0 - 9d is 3, and the step's 9d gives 0. The second trigger, 1,9, lies below that and also
    // becomes 5,0.
    read(
        "K,1,\"\",1,0,1,a0,1,9,0,1,9d,0,0,;", [] { return show_read_key_macro(nullptr, 0, 1); }, 60);
    EXPECT_EQ(key_macro_table[1]->trigger_type, 5);
    EXPECT_EQ(key_macro_table[1]->trigger_value, 3);
    EXPECT_EQ(key_macro_table[1]->trigger_type2, 5);
    EXPECT_EQ(key_macro_table[1]->trigger_value2, 0);
    EXPECT_EQ(key_macro_table[1]->steps[0].type, 5);
    EXPECT_EQ(key_macro_table[1]->steps[0].type_value, 0);

    const auto item = [] { return show_read_exec_grid_items(nullptr); };
    // Two by two, so the slots are 0 to 3 and the item for slot 4 below has none.
    read("M,1,\"\",1,0,0,2,2,\"\",1;", [] { return show_read_exec_grid(nullptr, 0); });
    EXPECT_EQ(read("N,1,0,1000,2,5,,,\"One\",\"(NULL)\",,,;", item), 1);
    EXPECT_STREQ(exec_grid_table[1]->items[0]->image, "");
    EXPECT_FALSE(exec_grid_table[1]->has_image);
    EXPECT_EQ(read("N,1,3,1000,2,5,,,\"Two\",\"show//images//a.png\",,,;", item), 1);
    EXPECT_STREQ(exec_grid_table[1]->items[3]->image, "show/images/a.png");
    EXPECT_TRUE(exec_grid_table[1]->has_image);
    EXPECT_EQ(read("N,1,3,;", item), 0) << "the slot is taken";
    EXPECT_EQ(read("N,1,4,;", item), 0) << "there is no such slot";

    // A value that no entry brings, so that an entry passed over can be told from a stored one. Of
    // the pages 0, 1f5 and 5 the first two are out of range, as 1f5 hex is 501 and the last page
    // is 500.
    wing_pages[0] = wing_pages[1] = 9;
    read("Q,3,0,1f5,5,a,0,;", [] { return show_read_playback_maps(nullptr); });
    EXPECT_EQ(wing_pages[0], 9);
    EXPECT_EQ(wing_pages[1], 9);
    EXPECT_EQ(wing_pages[2], 5);
    EXPECT_EQ(page_set, 0);

    // The 3 before the markers is their number. 5,9,3 is id 5 of the unknown kind 9, whose three
    // fields are skipped by their count. 6,0,6 brings six fields where kind 0 has four, so the
    // last two are dropped. 7,2,2 brings two where kind 2 has three, and is still accepted. Each
    // time the reader has to arrive exactly at the next marker's id.
    read("k,1,1,1,\"\",0,0,0,1,3,5,9,3,1,2,3,6,0,6,7,8,\"Name\",9,10,11,7,2,2,8,1,;",
         [] { return int(show_read_marker_set(nullptr, 0) != nullptr); });
    const QMap<uint16_t, Marker> &markers = marker_set_table[1]->markers();
    EXPECT_EQ(markers.keys(), (QList<uint16_t>{6, 7})) << "a kind that isn't known yet is passed over";
    EXPECT_EQ(markers[6].name, "Name");
    EXPECT_EQ(markers[7].time, 8);

    read(
        "r,1,21a400000001,1,2,3,4,5,6,7,;", [] { return show_read_rdm_devices(nullptr, 1, 0); }, 99);
    ASSERT_EQ(rdm_device_count, 1);
    EXPECT_EQ(rdm_device_table[0].start_address, 7);
    EXPECT_EQ(rdm_device_table[0].node_port, 1);
}

TEST_F(DeskRecords, ZonesAreWrittenOnce)
{
    const auto zones = [] {
        // Counts the letter that starts a zone's record, which works as long as no text written
        // with it contains a z.
        const std::string text = written(show_write_scene_zones);
        return std::count(text.begin(), text.end(), 'z');
    };
    EXPECT_EQ(zones(), 0);
    // A flag alone or a single character of text is enough for a zone to be written; untouched
    // zones are left out.
    scene_zones[1].flags = 1;
    scene_zones[9].texts[1][0] = 'a';
    EXPECT_EQ(zones(), 2);
    option_quiram_action = 1;
    EXPECT_EQ(zones(), 2);
    option_quiram_action = 8;
    EXPECT_EQ(zones(), SCENE_ZONES);
}

TEST_F(DeskRecords, AudioFilesAreWrittenWithWhatIsKnownOfThem)
{
    AudioMetadata item(QUuid("{12345678-1234-1234-1234-123456789abc}"));
    item.setFileName("a.wav");
    item.setTitle("Gr\u00fcn");
    // A double quote would end the text inside the record, so it is written as a single one.
    item.setArtist("The \"Acmes\"");
    item.setFlags(3);
    item.setBeats({"one", "two"});
    EXPECT_EQ(without_lines(written([&](FILE *file) { show_write_metadata(file, item); })),
              "m,\"{12345678-1234-1234-1234-123456789abc}\",\"a.wav\",\"Gr\u00fcn\",\"The 'Acmes'\",0003,2,"
              "\"one\",\"two\",0000,;");
    EXPECT_EQ(written([](FILE *file) { show_write_metadata(file, AudioMetadata(QUuid())); }), "");
}
