// Whole shows: saved, loaded, reloaded and damaged.
#include "engine/showfile/show_file.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <QFile>
#include <set>

#include "engine/foundation/time/engine_tick.h"
#include "engine/patch/patching.h"
#include "engine/personality/icons/icons.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/edits/sync.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/views.h"
#include "engine/showfile/records/item_record.h"
#include "engine/showfile/records/setup_record.h"
#include "engine/showfile/show_reset.h"
#include "engine/showfile/status_files.h"
#include "tests/support/log_capture.h"
#include "tests/support/messages.h"
#include "tests/support/sample_show.h"

using testing::HasSubstr;

class ShowFileTest : public testing::Test
{
protected:
    QByteArray path(const char *name) const { return show.data.path(QString("show/") + name).toUtf8(); }
    QByteArray read(const char *name) const { return show.data.read(QString("show/") + name); }

    int load(const char *name)
    {
        // Empties the show first, so nothing that a test finds afterwards can be left over from
        // before.
        show_new(0);
        return show_load_file(path(name), 0);
    }

    SampleShow show;
};

TEST_F(ShowFileTest, ASavedShowLoadsAgain)
{
    const int heads = head_start_count;
    ASSERT_EQ(show_save_file(path("a.shw"), 1), 1);
    ASSERT_EQ(load("a.shw"), 1) << rf_first_error;
    EXPECT_EQ(head_start_count, heads);
    EXPECT_STREQ(head_table[102].label, "On the boom");
    ASSERT_TRUE(cue_table[40]);
    EXPECT_STREQ(cue_table[40]->name, "Look 40");
    ASSERT_TRUE(stack_table[1]);
    EXPECT_EQ(stack_table[1]->step_count, 3);
    ASSERT_TRUE(group_table[1]);
    // A semicolon ends a record, but not inside a quoted text.
    EXPECT_STREQ(group_table[1]->name, "Group; 1");
    EXPECT_STREQ(text_table[5], "Doors at 'seven'");
    EXPECT_EQ(option_grand_master, 3);
    EXPECT_TRUE(engine_refresh_flags & REFRESH_SHOW);
    EXPECT_STREQ(last_save_text, "Show loaded");
    EXPECT_EQ(path("a.shw"), last_loaded_show);

    ASSERT_EQ(show_save_file(path("b.shw"), 0), 1);
    ASSERT_EQ(load("b.shw"), 1);
    ASSERT_EQ(show_save_file(path("c.shw"), 0), 1);
    // Compares the second and third generation, as loading the first may mend some settings. After
    // that, loading and saving must change nothing.
    EXPECT_EQ(show_content(read("b.shw")), show_content(read("c.shw")));
}

TEST_F(ShowFileTest, NewCuesFollowThoseOfTheShowThatWasLoaded)
{
    option_use_first_free = 0;
    ASSERT_EQ(show_save_file(path("a.shw"), 0), 1);
    // Added after the save, so the file knows nothing of cue 700. The next number after loading
    // must be 41, after the file's last cue, and not 701.
    cue_table[700] = alloc_scene(700, 0, 0);
    free_ids_resync();
    ASSERT_EQ(cue_next_free_id(0), 701);
    ASSERT_EQ(load("a.shw"), 1) << rf_first_error;
    EXPECT_EQ(cue_next_free_id(0), 41);
    show_new(0);
    // Set again, so the result doesn't depend on what show_new() leaves in the option.
    option_use_first_free = 0;
    EXPECT_EQ(cue_next_free_id(0), 1);
}

TEST_F(ShowFileTest, ANewCuesPictureTakesNoOldOnesPlace)
{
    cue_table[40]->icon = icon_id_of(ICON_USER_SNAPSHOTS, 0);
    ASSERT_EQ(show_save_file(path("a.shw"), 0), 1);
    icon_user_ids_clear(); // as at the start of the program
    ASSERT_EQ(load("a.shw"), 1) << rf_first_error;
    // Loading has to note that cue 40 uses picture 0. Otherwise 0 would be given out again and a
    // new picture would replace the cue's own.
    EXPECT_EQ(icon_alloc_user_id(), icon_id_of(ICON_USER_SNAPSHOTS, 1));
}

// A console's networks are adapted to the machine that it is on, but not by a tool that copies its show.
TEST_F(ShowFileTest, AToolCopiesTheSetupAsItIs)
{
    // References into the global table, so the checks at the end see what the loads put there.
    NetIface &control = net_iface_table[NET_IFACE_CONTROL], &wireless = net_iface_table[NET_IFACE_WIRELESS];
    control.flags |= NIF_HAS_DMX;
    control.address = 0x0500a8c0;
    wireless.address = 0x0501a8c0;
    option_wireless_mode = 3;
    strcpy(option_wireless_ssid, "backstage");
    ASSERT_EQ(show_save_file(path("a.shw"), 0), 1);

    // Tells the loader that the set-up belongs to another machine. Without it the addresses and
    // flags would be adapted to this one.
    setup_is_foreign = true;
    setup_load_mask = SETUP_ALL;
    show.data.write("secrets.dat", "wireless_key=mine\n");
    // This key differs from the one in the file, so a save that wrote secrets would show. The
    // machine's own file must stay as it was.
    strcpy(option_wireless_key, "of the show");
    ASSERT_EQ(load("a.shw"), 1);
    ASSERT_EQ(show_save_file(path("b.shw"), 0), 1);
    // A second round, since a change could also be made while the copy is saved.
    ASSERT_EQ(load("b.shw"), 1);
    EXPECT_TRUE(control.flags & NIF_HAS_DMX);
    EXPECT_EQ(control.address, 0x0500a8c0u);
    EXPECT_EQ(wireless.address, 0x0501a8c0u);
    EXPECT_STREQ(option_wireless_ssid, "backstage");
    EXPECT_EQ(show.data.read("secrets.dat"), "wireless_key=mine\n");
}

TEST_F(ShowFileTest, ReloadingTestsTheFileFirst)
{
    ASSERT_EQ(show_save_file(path("a.shw"), 0), 1);
    // The name of an autosave, from which reloading has to find its way back to a.shw.
    snprintf(show_file_name, sizeof show_file_name, "%s", path("a.sbk").constData());
    strcpy(head_table[102].label, "changed");
    EXPECT_EQ(show_reload(), 1);
    EXPECT_EQ(path("a.shw"), show_file_name);
    EXPECT_STREQ(head_table[102].label, "On the boom");

    show.data.write("show/a.shw", "no show at all, only words;");
    // Marks the show in memory. If a reload cleared it before testing the file, this label would
    // be lost.
    strcpy(head_table[102].label, "changed");
    EXPECT_EQ(show_reload(), 0);
    EXPECT_EQ(show_reload_last(), 0);
    snprintf(show_load_path, sizeof show_load_path, "%s", path("missing.shw").constData());
    EXPECT_EQ(show_load_named(SETUP_MEDIA_SERVERS), 0);
    snprintf(show_load_path, sizeof show_load_path, "%s", show.data.path().toUtf8().constData());
    EXPECT_EQ(show_load_named(SETUP_MEDIA_SERVERS), 0); // a folder
    // One check for all the refused files above: words, a missing file and a folder must each
    // leave the show alone.
    EXPECT_STREQ(head_table[102].label, "changed");
    EXPECT_EQ(path("a.shw"), show_file_name);
}

// ---- Files that didn't come from here --------------------------------------------------------------------

class OtherShows : public testing::Test
{
protected:
    // The result of loading these records, and what was reported.
    int load(const QByteArray &records, int read_setup = 0)
    {
        patch.data.write("show/other.shw", records);
        show_new(0);
        // Empties the queue after show_new(), so what is taken after the load comes from the load
        // alone.
        take_messages();
        const int result = show_load_file(patch.data.path("show/other.shw").toUtf8(), read_setup);
        const auto messages = take_messages();
        // Only the last message is kept. Where several are expected, the log has to be read
        // instead.
        message = messages.empty() ? "" : messages.back();
        return result;
    }

    // Six universes, a number that the test with the larger console relies on.
    EmptyPatch patch{6};
    std::string message;
};

static const QByteArray version = "V,0099,\"Ardova 1\",01090803,0000,0002,;\n";

TEST_F(OtherShows, KindsThatAreNotForTheLoaderArePassedOver)
{
    EXPECT_EQ(
        load(version + "J,1,2,3;\nm,1;\nv,1;\nx,2;\nE2,1;\nEx,1;\ngx,ffff;\n?,\"a;b\";\nA,0001,\"x\",1;\n"),
        1)
        << message;
    // Comes from the last record, so the ones before were passed over at their proper ends. The
    // semicolon in "a;b" must not end its record.
    EXPECT_STREQ(text_table[1], "x");
}

TEST_F(OtherShows, BadRecordsAreNamedByTheirLineAndLeftOut)
{
    const LogCapture log;
    EXPECT_EQ(load(version + "A,0001,\"one\",1;\nL,0,\"x\",2,1,0;\nA,0002,\"two\",1;\nZ,0fff,\"x\",1,1;\n"),
              0);
    EXPECT_EQ(message, "Line 3 : Invalid channel ignored");
    EXPECT_TRUE(log.lines().contains("Line 5 : Layout out of range")) << log.lines().join('\n').toStdString();
    EXPECT_STREQ(text_table[1], "one");
    EXPECT_STREQ(text_table[2], "two");
    // The next start doesn't load it.
    EXPECT_EQ(patch.data.read("show/status.dat").count("other.shw"), 0);
}

TEST_F(OtherShows, ShowsOfLargerConsolesAreLoadedAsFarAsTheyFit)
{
    // The universe field holds the highest index, counted from 0: 0006 means seven universes, one
    // more than this console has.
    const QByteArray large = "V,0099,\"Ardova 1\",01090803,0006,0002,;\nA,0001,\"x\",1;\n";
    EXPECT_EQ(load(large), 0);
    EXPECT_EQ(message, "Line 1 : Show file has 7 universes.  Console set to 6.");
    EXPECT_STREQ(text_table[1], "x");
    EXPECT_EQ(show_read_file_version(patch.data.path("show/other.shw").toUtf8()), 6);

    // A slave refuses such a show altogether, where a console of its own loads the part that fits.
    is_slave = 1;
    EXPECT_EQ(load(large), 0);
    EXPECT_EQ(text_table[1], nullptr);
}

TEST_F(OtherShows, OldVersions)
{
    // The number is in hex: 00c8 is 200, and the loader makes 120 of it.
    EXPECT_EQ(load("V,00c8,\"Ardova 1\",0,0,0,;\n"), 1);
    EXPECT_EQ(show_file_version, 120);
    EXPECT_EQ(load("C,1;\n"), 1); // without a version: stacks are passed over,
    EXPECT_EQ(load("F,1;\n"), 0); // and palettes refused
    EXPECT_EQ(load(""), 0);
    EXPECT_EQ(load(version), 1);

    // The file below has version 0030, which is 48 and so just below this limit. Its item record
    // is left out without an error, and the text after it is still loaded.
    item_record_oldest_version = 49; // a visualiser's, which follows this show all the same
    EXPECT_EQ(
        load("V,0030,\"Ardova 1\",0,0,0,;\nH,8,1,0,0,0,0,0,0,0,0,\"\",1,1,1,0,0,0,0,0;\nA,0001,\"x\",1;\n"),
        1)
        << message;
    EXPECT_EQ(stage_items, nullptr);
    EXPECT_STREQ(text_table[1], "x");
}

// Fixture types of the oldest shows have no maker and no name, only the stem of their file.
TEST_F(OtherShows, HeadsOfTheOldestShowsOutliveSavingAndLoading)
{
    // Stems with no underscore, one or two, and two that differ only in the last digit.
    const char *const stems[] = {"Generic Dimmer",        "Spot",
                                 "Acme_Wash 250",         "Acme_Wash 250_Ext",
                                 "Acme_Colour Changer 1", "Acme_Colour Changer 2"};
    QByteArray types = "V,0007,\"Ardova 1\",0,0,0,;\n", heads;
    for (int i = 1; i <= int(std::size(stems)); ++i) {
        // All types get the same single channel, so only their names can keep them apart.
        types +=
            QString::asprintf("P,%x,\"%s\",\n1,0,0,0,0,0,1,1,200,0,\n\"Dim\",1,0,\n0,\n;\n", i, stems[i - 1])
                .toLatin1();
        // Head i uses type i, so each type is used by exactly one head.
        heads += QString::asprintf("L,%x,\"Lamp\",0,%x,0,0,0,0,%x,0;\n", i, i, i).toLatin1();
    }
    ASSERT_EQ(load(types + heads), 1) << message;
    // Else one of the library would join it when the show is loaded again, whatever channels it has.
    EXPECT_STREQ(head_table[1].personality->file_stem, "Generic_Dimmer");
    const QByteArray path = patch.data.path("show/new.shw").toUtf8();
    // The first round saves what was made from the stems, the second what was loaded from a file
    // of the present format.
    for (int i = 0; i < 2; ++i) {
        ASSERT_EQ(show_save_file(path, 0), 1);
        show_new(0);
        ASSERT_EQ(show_load_file(path, 0), 1) << rf_first_error;
        ASSERT_EQ(head_start_count, int(std::size(stems)));
        // A set of addresses: if two heads came to share a type, it would be smaller than the
        // number of stems.
        std::set<const Personality *> loaded;
        for (const HeadRecord *head = patched_channels; head; head = head->next_patched)
            loaded.insert(head->personality);
        EXPECT_EQ(loaded.size(), std::size(stems));
    }
    EXPECT_EQ(head_table[1].personality->id, 1) << "the dimmer";
    // The stem "Acme_Wash 250_Ext" is split at its underscores into maker, name and mode.
    EXPECT_STREQ(head_table[4].personality->manufacturer, "Acme");
    EXPECT_STREQ(head_table[4].personality->short_name, "Wash 250");
    EXPECT_STREQ(head_table[4].personality->mode, "Ext");
}

// ---- Damage ----------------------------------------------------------------------------------------------

// Each loads as far as it is sound and can be saved again. The sanitizers watch.
TEST_F(ShowFileTest, DamagedShowsDoNoHarm)
{
    ASSERT_EQ(show_save_file(path("a.shw"), 0), 1);
    ASSERT_EQ(load("a.shw"), 1); // which mends some settings
    ASSERT_EQ(show_save_file(path("a.shw"), 0), 1);
    // Taken after one round of loading and saving, so it can be compared with the last file of the
    // test.
    const QByteArray sound = read("a.shw");
    const auto survives = [&](const QByteArray &damaged) {
        show.data.write("show/damaged.shw", damaged);
        // The result is ignored, since a damaged show may well be refused. What counts is that the
        // state it leaves can be saved.
        load("damaged.shw");
        EXPECT_EQ(show_save_file(path("again.shw"), 0), 1);
    };
    // A fixed start gives the same damage in each run, so a failure can be repeated.
    uint32_t seed = 1;
    // The multiplication wraps at 32 bits. Dropping the low 8 leaves a number that is never
    // negative as an int, and the remainder is from 0 to below - 1. From seed 1, random(256) gives
    // 89. below must not be 0.
    const auto random = [&](int below) { return int((seed = seed * 1664525 + 1013904223) >> 8) % below; };
    for (int i = 0; i < 20; ++i)
        survives(sound.left(random(sound.size())));
    for (int i = 0; i < 60; ++i) {
        QByteArray damaged = sound;
        for (int j = 0; j < 30; ++j) {
            // Limits of numbers, an empty field, and characters that upset the structure: a
            // semicolon ends the record early and a quote opens a text.
            static const char *const values[] = {"0", "ffff", "7fffffff", "ffffffff", "-1",
                                                 "",  ";",    "\"",       "\xff"};
            // Picks a comma at random and replaces what stands between it and the next: with
            // "ffff", "a,12,b" becomes "a,ffff,b". The next field may lie on another line, so a
            // record's end can be lost too.
            const int at = damaged.indexOf(',', random(damaged.size()));
            const int end = damaged.indexOf(',', at + 1);
            if (at >= 0 && end >= 0)
                damaged.replace(at + 1, end - at - 1, values[random(int(std::size(values)))]);
        }
        survives(damaged);
    }
    // Bytes without any structure, zeros among them.
    QByteArray binary(20000, 0);
    for (char &byte : binary)
        byte = char(random(256));
    survives(binary);

    // Settings of an old version reset some of the console's own, which only the set-up brings back.
    setup_load_mask = SETUP_CONSOLE;
    EXPECT_EQ(load("a.shw"), 1) << rf_first_error;
    ASSERT_EQ(show_save_file(path("again.shw"), 0), 1);
    // After all the damaged files the sound one must still give the same content, so none of them
    // left a trace in the program's tables that reaches a saved show.
    EXPECT_EQ(show_content(read("again.shw")), show_content(sound));
}
