#include "engine/colour/gels.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/message_fields.h"
#include "engine/comms/messages.h"
#include "engine/show/settings/universes.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/vocabulary/playback.h"
#include "engine/show/palettes/groups.h"
#include "engine/console/export/patch_export.h"
#include "engine/console/generate/test_show.h"
#include "engine/show/heads/address_text.h"
#include "engine/console/import/csv_rows.h"
#include "engine/console/import/label_track.h"
#include "engine/console/import/patch_import.h"
#include "engine/console/import/text_file.h"
#include "engine/console/import/usitt_import.h"
#include "engine/show/items/placement.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/settings/settings.h"
#include "engine/showfile/show_file.h"
#include "tests/support/keypad_rig.h"
#include "tests/support/full_disk.h"

namespace
{

class PatchFiles : public KeypadRig
{
protected:
    QByteArray file_of(const QByteArray &content, const char *name = "show/list.csv") const
    {
        data().write(name, content);
        return data().path(name).toUtf8();
    }
    static int address_of(const char *header, const QString &row)
    {
        return patch_read_list(header + ('\n' + row))->rows.at(0).address;
    }
    static QByteArray sample(const QString &name)
    {
        return source_path("tests/fuzz/corpus/" + name).toUtf8();
    }
};

} // namespace

TEST_F(PatchFiles, OneRigInSevenLayoutsStandsAndPointsTheSame)
{
    const struct {
        uint32_t head;
        QVector3D place, angles;
    } rig[] = {{1, {2, 5, -3}, {30, 0, 0}}, {517, {-4, 6, 1}, {30, 40, 0}}};
    for (const QString layout :
         {"plain", "channel_report", "hookup", "symbols", "stage_positions", "user_id", "position_columns"}) {
        SCOPED_TRACE(qPrintable(layout));
        start_anew();
        ASSERT_TRUE(patch_import(sample("patch_csv/" + layout), 0, 0));
        ASSERT_EQ(heads(), "1@1 2@517");
        for (const auto &[head, place, angles] : rig) {
            EXPECT_STREQ(head_table[head].personality->file_stem, CMY_WASH);
            const StageItem *item = item_find_for_head(head);
            EXPECT_LT(place.distanceToPoint({item->x, item->y, item->z}), 0.001f);
            EXPECT_LT(angles.distanceToPoint({item->pitch, item->yaw, item->roll}), 0.01f);
        }
        EXPECT_NEAR(item_room_size().width, 6.5, 0.001);
        EXPECT_NEAR(item_room_size().length, 4.5, 0.001);
        const StageItem *room = item_find_by_type(ITEM_ROOM, 0);
        EXPECT_LT(QVector3D(1, 0, 1).distanceToPoint({room->x, room->y, room->z}), 0.001f);
        EXPECT_THAT(take_messages(), testing::IsEmpty());
    }
}

TEST_F(PatchFiles, TheLastVectorOfAHeaderHasThreeColumnsToo)
{
    const QString start = "UserID,Channel,Name,Address,";
    const QString position = "\" Position, m.\",,", rotation = "\" Rotation, deg.\",,";
    const QString row = "\n7,1,Moving Wash (17),A : 1,";
    for (const QString &text : {start + position + ',' + rotation + row + "1,2,3,10,20,30",
                                start + rotation + ',' + position + row + "10,20,30,1,2,3"}) {
        const auto list = patch_read_list(text);
        ASSERT_TRUE(list);
        EXPECT_EQ(list->rows.at(0).position, QVector3D(1, 3, 2)) << qPrintable(text);
        EXPECT_EQ(list->rows.at(0).rotation, QVector3D(10, 20, 30)) << qPrintable(text);
    }
}

TEST_F(PatchFiles, HeadsPatchedAfterAnImportHangAboveTheFloor)
{
    ASSERT_TRUE(patch_import(sample("patch_csv/plain"), 0, 0));
    ASSERT_TRUE(type_in(CMY_WASH, "1@3-1"));
    EXPECT_GT(item_find_for_head(1025)->y, 0);
}

TEST_F(PatchFiles, ExportImportAndExportGiveTheSameFile)
{
    for (const char *type : {CMY_WASH, RGB_PAR, LED_BAR, BATTEN, PIXEL_STRING, DIMMER})
        ASSERT_TRUE(type_in(type, "2@+1"));
    type_in(CMY_SPOT, "1@2-5*700");
    head_mark_unpatched(18);
    strcpy(head_table[517].name, "5\", left");
    head_table[517].gel = gel_code_parse("L201");
    head_table[channel(700, ATTRIB_TILT)].chan_type |= CHAN_INV;
    item_set_transform(item_find_for_head(517), 1.5f, 7, -2, 10, -20, 30);
    ASSERT_TRUE(patch_export_csv("first.csv"));
    EXPECT_THAT(data().read("first.csv").toStdString(),
                HasSubstr("0700,\"5\"\", left\",2-005,Generic_Moving Profile_CMY 29ch.hed,L201"));

    start_anew();
    ASSERT_TRUE(patch_import("first.csv", 0, 0));
    EXPECT_TRUE(head_vdim_channel(head_index_of(3)));
    ASSERT_TRUE(patch_export_csv("second.csv"));
    EXPECT_EQ(data().read("second.csv").toStdString(), data().read("first.csv").toStdString());
}

TEST_F(PatchFiles, AddressesAndNumbersInTheirManyForms)
{
    const std::pair<const char *, int> addresses[] = {
        {"2.17", 529},     {"B.5", 517},           {"A : 10", 10},
        {"3-1", 1025},     {"2\\1", 513},          {"DMX 40", 40},
        {"1536", 1536},    {"2/17", 529},          {"1:7", 7},
        {"b5", 517},       {"DMX 2.17", 529},      {"U2.17", 529},
        {" 3 / 1 ", 1025}, {"Universe 2:17", 529}, {"002.017", 529}};
    for (const auto &[text, index] : addresses)
        EXPECT_EQ(address_of("DMX,Address", QString(text) + ",7"), index) << text;
    for (const char *none : {"", "-", "0", "0.0", "\xE2\x80\x93", "Unpatched"})
        EXPECT_EQ(address_of("DMX,Address", QString(none) + ",7"), 0) << none;
    for (const char *wrong :
         {"1537", "4294967297", "999-4294967295", "0-5", "1.513", "TBC", "1.2.3", "17.0", "5x", "1-", "D.1"})
        EXPECT_EQ(address_of("DMX,Address", QString(wrong) + ",7"), ADDRESS_INVALID) << wrong;

    const std::pair<const char *, int> beside_universe[] = {
        {"2,17", 529},  {"Universe 2,17", 529}, {"B,17", 529},   {"uni2,17", 529},
        {"2,529", 529}, {"2 (truss),17", 529},  {",17", 17},     {"2,3.1", 1025},
        {"2,600x", -1}, {"2,1030", -1},         {"spare,17", -1}};
    for (const auto &[text, index] : beside_universe)
        EXPECT_EQ(address_of("Universe,DMX", text), index) << text;
    const std::pair<const char *, float> numbers[] = {
        {"12,5", 12.5f}, {"1.250,5", 1.25f}, {"-3.2E+2mm", -320}, {"1e5", 1}, {"x", 0}};
    for (const auto &[text, value] : numbers)
        EXPECT_EQ(parse_number_value(text), value) << text;
    const auto placed = patch_read_list("Type;DMX;X [mm];Y (mm)\nFresnel;1.1;2500,5;-6250");
    EXPECT_EQ(placed->rows.at(0).position, QVector3D(2.5005f, -6.25f, 0));

    const auto named = patch_read_list("Hookup,Circuit Name,Patch\n,,A.1\n,,2.1\n,,1.1");
    EXPECT_EQ(named->rows[0].address, 1025);
    EXPECT_STREQ(uni_names[2], "A");
    const auto spare = patch_read_list("Hookup,Circuit Name,Patch,Spot\n,,,1\n,,A.1,2");
    EXPECT_EQ(spare->rows[1].address, 1); // whatever has no address
    EXPECT_FALSE(patch_read_list("Hookup,Circuit Name,Type\n"));
}

TEST_F(PatchFiles, BadRowsAreSkippedWithAMessage)
{
    const char rows[] =
        "Headno,DMX,Type,Chans,X\n1,1,Generic Dimmer,1,2\n2,2\n3,3,Generic Dimmer,1,1e+99\n"
        "4,4,Generic Dimmer,1,NaN\n5,5,\0\1\xff,1,0\n6,6,../../Xyzzy,300,0\n\n8,8,Fr\xe9snel 2kW,1\n"
        "9,1,Generic Dimmer,1,3\n,10,Generic Dimmer\n";
    ASSERT_TRUE(patch_import(file_of(QByteArray(rows, sizeof rows - 1)), 0, 0));
    EXPECT_EQ(heads(), "1@1 8@8 10@10");
    EXPECT_STREQ(head_table[8].name, "Frésnel 2kW");
    EXPECT_EQ(item_find_for_head(1)->x, 3);
    EXPECT_THAT(take_messages(),
                ElementsAre("Row 2 skipped: no fixture type", "Row 3 skipped: number out of range",
                            "Row 4 skipped: number out of range", "Row 5 skipped: not text",
                            "6 Unknown head type ../../Xyzzy.hed", "Row 9 skipped: head 1 is at 1-1",
                            HasSubstr("Patched 3, left out 6: Row 2 skipped: no fixture type; Row 3")));
    EXPECT_FALSE(patch_import(file_of("", "show/rig.mvr"), 0, 0));
    EXPECT_FALSE(patch_import("missing.csv", 0, 0));
}

TEST_F(PatchFiles, AHeadWithoutAddressTakesNoLaterRowsPlace)
{
    const char rows[] = "Headno,DMX,Type\n1,,Generic Dimmer\n2,1,Generic Dimmer\n3,,Generic Dimmer\n";
    ASSERT_TRUE(patch_import(file_of(rows), 0, 0));
    EXPECT_EQ(heads(), "2@1 1@513 3@514");
    start_anew();
    ASSERT_TRUE(patch_import(file_of("Headno,Type\n1,Generic Dimmer\n2,Generic Dimmer\n"), 0, 0));
    EXPECT_EQ(heads(), "1@1 2@2");
}

TEST_F(PatchFiles, AListReaddressesMorphsAndClonesByNumber)
{
    type_in(CMY_WASH, "2@1");
    set_in_cue(1, channel(1, ATTRIB_INTENSITY), 99);
    const QByteArray list = file_of(QByteArray("Headno,DMX,Type\n1,18,") + RGB_WASH + "\n2,1," + RGB_WASH +
                                    "\n9,300," + RGB_WASH);
    ASSERT_TRUE(patch_import(list, IMPORT_UPDATE | IMPORT_MORPH, 0));
    EXPECT_EQ(heads(), "2@1 1@18");
    EXPECT_STREQ(head_table[18].personality->file_stem, RGB_WASH);
    ASSERT_TRUE(patch_import(file_of(QByteArray("Headno,DMX,Type\n1,2-1,") + RGB_WASH),
                             IMPORT_UPDATE | IMPORT_CLONE, 0));
    EXPECT_EQ(heads(), "2@1 1@18 3@513");
    EXPECT_EQ(in_cue(1, channel(3, ATTRIB_INTENSITY)), 99);
}

TEST_F(PatchFiles, AnUpdatingListMovesHeadsWithCellsThatHaveItsType)
{
    type_in(LED_BAR, "2@1");
    const QByteArray list = file_of(QByteArray("Headno,DMX,Type\n1,2-1,") + LED_BAR + "\n2,2-101," + LED_BAR);
    ASSERT_TRUE(patch_import(list, IMPORT_UPDATE | IMPORT_MORPH, 0));
    EXPECT_EQ(heads(), "1@513 2@613");
}

TEST_F(PatchFiles, TheOrderOfAListDecidesOnNoDimmer)
{
    const QByteArray rows[] = {"1,1,Generic Dimmer\n", QByteArray("1,101,") + RGB_PAR + '\n',
                               QByteArray("1,201,") + CMY_WASH + '\n'};
    int order[] = {0, 1, 2};
    do {
        for (const bool with_wash : {false, true}) {
            QByteArray list = "Headno,DMX,Type\n";
            for (const int row : order)
                list += row < 2 || with_wash ? rows[row] : QByteArray();
            SCOPED_TRACE(list.constData());
            start_anew();
            ASSERT_TRUE(patch_import(file_of(list), 0, 0));
            const int dimmer = head_vdim_channel(101);
            EXPECT_EQ(dimmer == 1, !with_wash) << dimmer;
            EXPECT_TRUE(dimmer);
        }
    } while (std::next_permutation(std::begin(order), std::end(order)));
}

TEST_F(PatchFiles, ARemoteCommandPatches)
{
    CommsDraft draft(COMMS_REMOTE_COMMAND, 44);
    draft.u16(12, PATCH_COMMAND_PATCH).u32(16, 2).u32(20, 0);
    draft.text(44, DIMMER);
    draft.text(draft.length(), "");
    EXPECT_TRUE(comms_run_remote_command(0, draft.message()));
    EXPECT_EQ(heads(), "1@1 2@2");
}

TEST_F(PatchFiles, AUsittShowGivesLevelsTimesGroupsAndSubmasters)
{
    ASSERT_TRUE(usitt_import_file(sample("usitt/show"), USITT_PATCH_FIRST | USITT_CUE_DATA));
    EXPECT_EQ(heads(), "1@11 2@12 3@13");
    const CueStack *cues = stack_table[page_table[1].playbacks[0].stack];
    ASSERT_EQ(cues->step_count, 2);
    EXPECT_STREQ(cues->steps[0].name, "OPEN, SLOWLY");
    EXPECT_FLOAT_EQ(cues->steps[1].number, 12.34f);
    EXPECT_TRUE(cues->steps[0].settings & STACK_STEP_SETTINGS_HALT);
    const int first = cues->steps[0].cue, second = cues->steps[1].cue;
    EXPECT_THAT((std::vector{in_cue(first, 11), in_cue(first, 12), in_cue(first, 13), in_cue(second, 13)}),
                ElementsAre(127, 128, -1, 255));
    const auto times = [](int cue) {
        const uint16_t *words = cue_table[cue]->time_words;
        return std::vector{words[TIME_FADE_HTP_IN], words[TIME_DELAY_HTP_IN], words[TIME_FADE_HTP_OUT],
                           words[TIME_DELAY_HTP_OUT]};
    };
    EXPECT_THAT(times(first), ElementsAre(166, 66, 166, 66));
    EXPECT_THAT(times(second), ElementsAre(2999, 0, 33, 16));
    EXPECT_STREQ(group_table[7]->name, "SIDES");
    EXPECT_THAT(group_heads(group_table[7]), ElementsAre(13, 11));
    const CueStack *submaster = stack_table[page_table[1].playbacks[2].stack];
    EXPECT_STREQ(submaster->name, "WARM");
    EXPECT_EQ(in_cue(submaster->steps[0].cue, 12), 63);
    EXPECT_THAT(data().read("usitt.csv").toStdString(), HasSubstr("\nCHAN,1,50,2,H128,77,100,\n"));
}

TEST_F(PatchFiles, UsittCuesBeforeThePatchComeOnceAndAnEndlessLineStopsTheImport)
{
    ASSERT_TRUE(
        usitt_import_file(file_of("CUE 1\nCHAN 1@100\nPATCH 1 1<5@100 1<8@100\nPATCH 1 1<9@100\nCUE 2\n"),
                          USITT_PATCH_FIRST | USITT_CUE_DATA));
    EXPECT_EQ(in_cue(1, 5), 255);
    EXPECT_EQ(head_table[5].extra_address[0], 8u);
    EXPECT_EQ(head_table[5].extra_address[1], 9u);
    EXPECT_EQ(cue_next_free_id(1), 3);
    EXPECT_TRUE(usitt_import(
        file_of("PATCH 1 2<6@100\n" + QByteArray("1 ").repeated(1000) + "\nPATCH 1 3<7@100"), 0));
    EXPECT_STREQ(engine_message_text, "Too many arguments line 2");
    EXPECT_EQ(heads(), "1@5 2@6");
    EXPECT_EQ(head_number_index[2], 6u);
}

TEST_F(PatchFiles, LabelsInThreeLayouts)
{
    const std::pair<const char *, const char *> cases[] = {
        {"12.345\t13\tSay \"now\"\n", "1234 1300 Say 'now' 0 0|"},
        {"1\t2\t\"Hello\n3\t4\tmy\n5\t6\tdear\"\n", "100 200 'Hello 0 0|300 400 my 0 0|500 600 dear' 0 0|"},
        {"#;Name;Start;End;Length;Color\nM3;Chorus;1:02.50;1:03.00;;FF00\n", "6250 6300 M3 Chorus 0 ff00|"},
        {"#,Name\nM1234,Chorus\n", "0 0 M1234 0 0|"},
        {"Time,Label\n0:00.00,TRANSCRIPT\n0:01.00,\"Go, now\",text,7\n", "100 0 Go, now 7 0|"},
        {"Time,Label\n0:01.00,\"Hello\n0:02.00,my\n0:03.00,dear\"\n",
         "100 0 'Hello 0 0|200 0 my 0 0|300 0 dear' 0 0|"},
        {"Time;Label\n0:01.00;Go, now\n0:02.00,Stop\n", "100 0 Go, now 0 0|200 0 Stop 0 0|"},
    };
    for (const auto &[content, expected] : cases) {
        ASSERT_TRUE(label_track_import(file_of(content)));
        QString labels;
        for (const LabelEntry &e : label_table)
            labels += QString::asprintf("%i %i %s %i %x|", e.start, e.end, e.label, e.number, e.colour);
        EXPECT_EQ(labels.toStdString(), expected);
    }
}

TEST_F(PatchFiles, TrackerAndLedMapperGetTheirFilesAndAFullDiskIsNoSuccess)
{
    type_in(CMY_WASH, "1@1");
    Personality *tracker =
        make_personality("Acme", "Follow", {{ATTRIB_CONT1}, {ATTRIB_CONT2}}, HEAD_OPTIONS_RKTRACK);
    patch_place_head(101, tracker, 1);
    patch_place_head(111, tracker, 9);
    type_in(RGB_PAR, "2@2-1");
    item_set_transform(item_find_for_head(513), 20, 0, 0, 0, -90, 0);
    ASSERT_TRUE(exportTrackingCsv());
    const QByteArray rows = data().read("show/rktrack.csv");
    const int pan = channel(1, ATTRIB_PAN);
    EXPECT_THAT(rows.toStdString(),
                HasSubstr("1," + std::to_string(chan_out_address(pan)) + ",4004,CalibPan\n"));
    EXPECT_EQ(rows.count("Accelerate"), 1);
    EXPECT_FALSE(rows.contains("Iris"));

    strcpy(show_file_name, "show/tour.shw");
    sel_add_head(513);
    ASSERT_TRUE(led_mapper_project(0));
    const QByteArray project = data().read("show/tour.lmp");
    EXPECT_EQ(project.count("<Element "), 1);
    EXPECT_THAT(project.toStdString(),
                testing::AllOf(HasSubstr("<center>0.000000,0.000000<"), HasSubstr("<rotation>270.0"),
                               HasSubstr("description=\"RGB 3ch LED Par\"")));
    ASSERT_TRUE(led_mapper_library());
    EXPECT_THAT(data().read("show/heads/ledmapper.lml").toStdString(), HasSubstr("LED Bar"));

    const FullDisk full(10);
    EXPECT_FALSE(exportTrackingCsv() || led_mapper_project(0) || led_mapper_library() ||
                 led_mapper_library_one(load(RGB_PAR)) || patch_export_csv("list.csv"));
    EXPECT_EQ(data().read("show/rktrack.csv"), rows);
}

TEST_F(PatchFiles, AnOutsideVisualiserPatchesByItsOwnNames)
{
    patch_citp_head(4, 500, 17, "Generic", "Moving Wash");
    EXPECT_FALSE(patch_wyg_head(5, 100, 1, "Xyzzy", 0));
    EXPECT_STREQ(last_unmatched_personality, "Xyzzy");
    patch_mark_universe_unpatched(1);
    EXPECT_EQ(heads(), "4@500");
    patch_mark_universe_unpatched(0);
    EXPECT_EQ(heads(), "4@500u");
}

TEST_F(PatchFiles, ATestShowIsMadeAndLoadsForEveryShippedFixture)
{
    for (const QString &file : files()) {
        SCOPED_TRACE(qPrintable(file));
        ASSERT_TRUE(test_show_generate(path_of(file)));
        const std::string made = heads();
        const int cues = cue_next_free_id(1);
        const QByteArray path = show_file_name;
        show_new(0);
        ASSERT_TRUE(show_load_file(path, 0));
        EXPECT_EQ(heads(), made);
        EXPECT_EQ(cue_next_free_id(1), cues);
    }
}

TEST_F(PatchFiles, TheTestShowHasACueForEachRange)
{
    data().write("nogobo", "");
    ASSERT_TRUE(test_show_generate(path_of("Generic_Moving Spot_31ch.hed")));
    const Personality &type = *head_table[1].personality;
    const PersonChannel &wheel = type.channels[type.attribute_channels[ATTRIB_COL1]];
    const CueStack *wheels = stack_table[page_table[1].playbacks[3].stack];
    EXPECT_STREQ(wheels->name, "Col wheels");
    ASSERT_GE(wheels->step_count, wheel.range_count);
    for (int i = 0; i < wheel.range_count; ++i) {
        const PersonRange &range = type.ranges[wheel.first_range + i];
        EXPECT_STREQ(cue_table[wheels->steps[i].cue]->name, range.name);
        EXPECT_EQ(in_cue(wheels->steps[i].cue, channel(1, ATTRIB_COL1)), (range.low + range.high) / 2);
    }
    EXPECT_EQ(stack_table[page_table[1].playbacks[9].stack]->step_count, wheels->step_count);
}

TEST_F(PatchFiles, DimChasesSpreadOverTheHeadsOfAType)
{
    auto_palette_mode = 1;
    type_in(RGB_WASH, "3@1");
    type_in(RGB_PAR, "4@101"); // their virtual dimmers are no lamps of a chase
    type_in(DIMMER, "2@201");
    static std::vector<std::string> items;
    host_store_named_item = [](int, int, int) {
        std::string item = cmd_line;
        for (const WaveInst *fx = prog_scene->fx; fx; fx = fx->next)
            item += ' ' + std::to_string(fx->fx_spread) + ' ' + std::to_string(fx->segments);
        items.push_back(item);
        return 0;
    };
    dim_chase_generate();
    EXPECT_THAT(
        items, ElementsAre("Dim chase 250 0 333 0 500 0", "left/right 500 1 500 1 500 0", "rgb 500 0 500 0"));
}
