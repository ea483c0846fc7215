/*
 * Drives the autosave by hand, tick by tick, and looks at the files it leaves in a temporary data
 * directory. show_mark_changed() notes an edit, run() moves engine_tick on and calls
 * autosave_tick(), and the result appears as show/a.sbk once it is complete. A save is spread over
 * several ticks, so tests stop in the middle of one to edit, save by hand, load another show or
 * kill the process. The name of user 10 serves as a mark: it stands late in the file, so finding
 * it shows which state was saved and that the file reaches that far.
 */
#include "engine/show/edits/autosave.h"

#include <QDir>
#include <QRegularExpression>
#include <csignal>
#include <functional>
#include <gtest/gtest.h>
#include <set>
#include <sys/resource.h>

#include "engine/comms/sync/applying.h"
#include "engine/comms/sync/sending.h"
#include "engine/foundation/tables/block.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/palettes/palette_recording.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/views.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "engine/undo/actions.h"
#include "tests/support/console.h"
#include "tests/support/kills.h"
#include "tests/support/patch.h"

namespace
{

class Autosave : public testing::Test
{
protected:
    // More ticks than a save needs from its first part to the finished file.
    static constexpr int whole_save = 50; // ticks

    EmptyPatch patch;
    // Refers into patch, so it has to be declared after it.
    const DataDirectory &data = patch.data;

    void SetUp() override
    {
        show_set_defaults();
        show_settings_defaults();
        // Without the archive only the files beside the show have to be considered.
        option_backup_archive = 0;
        // The autosave takes its name from this one: a.shw gives a.sbk in the same folder.
        snprintf(show_file_name, sizeof show_file_name, "%s", data.path("show/a.shw").toUtf8().constData());
        name_last_user("first");
    }

    // Among the last things in a file.
    static void name_last_user(const char *name)
    {
        snprintf(user_table[10].name, sizeof user_table[10].name, "%s", name);
    }

    static void run(int ticks)
    {
        for (; ticks; --ticks) {
            // The clock moves before each call, so no two calls see the same tick.
            ++engine_tick;
            autosave_tick();
        }
    }

    // Hidden files are listed too, so that an unfinished file left behind would be noticed.
    QStringList shows() const { return QDir(data.path("show")).entryList(QDir::Files | QDir::Hidden); }
};

TEST_F(Autosave, BeginsWhenTheShowChanged)
{
    option_auto_backup = 1;
    // Twice the usual wait and more, but nothing has changed, so no file may appear.
    run(4100);
    EXPECT_FALSE(data.has("show/a.sbk"));

    show_mark_changed();
    // An ordinary change is saved only after a wait. These ticks cover the wait, and the next ones
    // the save itself.
    run(2000);
    run(whole_save);
    const QByteArray first = data.read("show/a.sbk");
    EXPECT_TRUE(first.contains("\"first\""));
    EXPECT_TRUE(last_save_was_auto);

    name_last_user("second");
    // With 1 the save begins without that wait, so after three ticks it is already under way.
    show_mark_changed(1);
    run(3);
    EXPECT_EQ(data.read("show/a.sbk"), first) << "the new one isn't complete yet";
    run(whole_save);
    EXPECT_TRUE(data.read("show/a.sbk").contains("\"second\""));
    // The autosave that was replaced is kept under this name.
    EXPECT_EQ(data.read("show/lastshow.shw"), first);

    // Empties the show first, so that the name found below can only come from the file.
    show_new(0);
    EXPECT_EQ(show_load_file(data.path("show/a.sbk").toUtf8(), 0), 1);
    EXPECT_STREQ(user_table[10].name, "second");
}

TEST(AutosaveOfEdits, BeginsAfterEachKindOfEdit)
{
    const Console console(2, {{ATTRIB_INTENSITY}, {ATTRIB_PAN}, {ATTRIB_TILT}});
    const DataDirectory &data = console.patch.data;
    show_settings_defaults();
    option_backup_archive = 0;
    option_auto_backup = 1;
    snprintf(show_file_name, sizeof show_file_name, "%s", data.path("show/a.shw").toUtf8().constData());
    undo_write_backups();
    const int palette = PALETTE_REF | PALETTE_POSITION;
    // The order matters, as later edits use what earlier ones made: the cue is recorded, renamed,
    // deleted, brought back by undo and deleted again. Each edit returns whether it took effect,
    // so one that did nothing isn't mistaken for one that wasn't saved.
    const struct {
        const char *name;
        std::function<bool()> edit;
    } edits[] = {
        {"record a cue", [] { return type("1@50") && cue_record(1, RECORD_NEW); }},
        {"rename it", [] { return strcpy(cue_table[1]->name, "Look") && sync_cue_changed(cue_table[1]); }},
        {"make a cue stack", [] { return stack_create(5) != 0; }},
        {"put it on a playback", [] { return pb_assign_stack(1, 3, 5) != 0; }},
        {"take it off", [] { return pb_unassign_checked(1, 3, 1) != 0; }},
        {"record a palette",
         [&] {
             // Puts a value in the programmer, so that the palette has something to record.
             prog_set_channel(2, 99, nullptr, 0);
             return pal_record_entry(palette, pal_class_mask(palette), 0) != 0;
         }},
        {"record a group", [] { return type("1>2") && group_record(1); }},
        {"rename it",
         [] { return strcpy(group_table[1]->name, "All") && sync_group_changed(group_table[1]); }},
        {"change an option", [] { return ++option_keypad_selects && sync_settings_changed(); }},
        {"delete the cue", [] { return cue_remove(1, 1) != 0; }},
        {"undo that", [] { return undo_action() && cue_table[1]; }},
        {"another console deletes it",
         [] { return sync_apply_remove(SYNC_TO_SLAVES, SYNC_KIND_CUE, 1, 999) && !cue_table[1]; }},
    };
    const auto saves_by_itself = [&] {
        // The old file goes first, so one that is there at the end was written during these ticks.
        QFile::remove(data.path("show/a.sbk"));
        for (int i = 0; i < 4100; ++i) {
            ++engine_tick;
            undo_service();
            autosave_tick();
        }
        return data.has("show/a.sbk");
    };
    // Uses up the changes that the preparation made; the result doesn't matter.
    saves_by_itself();
    for (const auto &[name, edit] : edits) {
        // It must be quiet before the edit, or the save afterwards wouldn't prove that this edit
        // caused it.
        EXPECT_FALSE(saves_by_itself()) << "before: " << name;
        EXPECT_TRUE(edit()) << name;
        EXPECT_TRUE(saves_by_itself()) << name;
    }
}

TEST_F(Autosave, ASaveByHandEndsIt)
{
    show_mark_changed(1);
    // Two ticks leave the autosave begun but not complete.
    run(2);
    EXPECT_EQ(show_save_file(show_file_name, 0), 1);
    run(whole_save);
    // Neither an a.sbk nor the unfinished file may be left.
    EXPECT_EQ(shows(), QStringList({"a.shw"}));
}

TEST_F(Autosave, ACopyLeavesItAlone)
{
    show_mark_changed(1);
    run(2);
    // Set to a known value, since a copy under another name must not count as a save of this show.
    last_save_tick = 0;
    EXPECT_EQ(show_save_file(data.path("show/copy.shw").toUtf8(), 0), 1);
    EXPECT_EQ(last_save_tick, 0u) << "the show in use isn't saved";
    run(whole_save);
    EXPECT_TRUE(data.has("show/a.sbk"));
}

TEST_F(Autosave, AnotherShowEndsIt)
{
    ASSERT_EQ(show_save_file(show_file_name, 0), 1);
    // First an empty show, then one from a file, each while an autosave is half done.
    for (const bool loads : {false, true}) {
        show_mark_changed(1);
        run(2);
        if (loads)
            show_load_file(data.path("show/a.shw").toUtf8(), 0);
        else
            show_new(0);
        run(whole_save);
        EXPECT_EQ(shows().filter(QRegularExpression("sbk|unfinished")), QStringList());
    }
}

// Speed masters stand in an early part of the file, users in a late one.
TEST_F(Autosave, HoldsOneStateOfAShowThatChangesMeanwhile)
{
    // Both names get the same number, so a file with two different numbers would be a mixture of
    // two states.
    const auto change = [&](int number) {
        snprintf(speed_masters[0].name, sizeof speed_masters[0].name, "master %d.", number);
        snprintf(user_table[10].name, sizeof user_table[10].name, "user %d.", number);
        show_mark_changed();
    };
    speed_masters[0].flags = 1;
    change(1);
    show_mark_changed(1);
    run(3);
    // The save has been running for three ticks when the show changes. The file must hold state 2
    // in both places, so what was written of state 1 isn't used.
    change(2);
    run(200);
    const QByteArray once = data.read("show/a.sbk");
    EXPECT_TRUE(once.contains("master 2.") && once.contains("user 2."));

    // It isn't put off for ever either.
    show_mark_changed(1);
    // A change after every tick would hold up for ever a save that simply began again each time.
    for (int i = 3; i < 3000; ++i) {
        run(1);
        change(i);
    }
    const QByteArray busy = data.read("show/a.sbk");
    // Skips the seven characters of "master ", and atoi() stops at the full stop: "master 42."
    // gives 42.
    const int number = atoi(busy.constData() + busy.indexOf("master ") + 7);
    // The file from before held 2, so a larger number proves that a new one was written in spite
    // of the changes.
    EXPECT_GT(number, 2);
    // The full stop belongs to the search, or "user 4" would also be found in "user 42.".
    EXPECT_TRUE(busy.contains("user " + QByteArray::number(number) + '.'));
}

TEST_F(Autosave, AnEditWhileTheDiskIsAtWorkIsInTheNextOne)
{
    option_auto_backup = 1;
    show_mark_changed(1);
    run(20);
    EXPECT_FALSE(data.has("show/a.sbk")) << "all parts are written, but aren't on the disk yet";
    name_last_user("late");
    // Too late for the save in progress, which ends with the old name. The change has to stay
    // noted, so that another save follows after the usual wait.
    show_mark_changed();
    run(whole_save);
    EXPECT_TRUE(data.read("show/a.sbk").contains("\"first\""));
    run(2000 + whole_save);
    EXPECT_TRUE(data.read("show/a.sbk").contains("\"late\""));
}

TEST_F(Autosave, AFullDiskLeavesTheOldFile)
{
    show_mark_changed(1);
    run(whole_save);
    const QByteArray whole = data.read("show/a.sbk");
    ASSERT_FALSE(whole.isEmpty());
    // Makes the show larger than the file on disk, so a limit below the old size is too small for
    // the new one at every step.
    text_table[1000] = alloc_text("a long text");

    // By default this signal ends a process that writes past its limit. Ignored, it lets the write
    // fail with an error instead.
    signal(SIGXFSZ, SIG_IGN);
    // Moves the limit up by a fifteenth of the file each time, so writing fails at different
    // places. For a file of 3000 bytes the limits are 0, 200, 400 and so on.
    for (int size = 0; size < whole.size(); size += whole.size() / 15) {
        // Only the soft limit is lowered. The hard one stays open, so the limit can be lifted
        // again.
        const rlimit limit = {rlim_t(size), RLIM_INFINITY};
        setrlimit(RLIMIT_FSIZE, &limit);
        show_mark_changed(1);
        run(whole_save);
        const int saved = show_save_file(data.path("show/a.sbk").toUtf8(), 0);
        const rlimit none = {RLIM_INFINITY, RLIM_INFINITY};
        setrlimit(RLIMIT_FSIZE, &none);
        EXPECT_EQ(saved, 0) << size;
        ASSERT_EQ(data.read("show/a.sbk"), whole) << size;
    }
    EXPECT_EQ(shows().filter("unfinished").size(), 0) << "nothing is left lying about";

    option_auto_backup = 1;
    // No new edit is made: the change that couldn't be saved is still waiting and must be saved
    // once there is room.
    run(2100);
    EXPECT_TRUE(data.read("show/a.sbk").contains("a long text")) << "there is room again";
}

TEST_F(Autosave, AKillAtAnyMomentLeavesAWholeFile)
{
    // With the archive on, the kills can also fall into the steps that keep a backup.
    option_backup_archive = 1;
    show_mark_changed(1);
    // There has to be a whole file before the first kill.
    run(whole_save);
    const auto autosave = [&](int turn) {
        // The turn number makes each file different, so they can be told apart below.
        name_last_user(std::to_string(turn).c_str());
        show_mark_changed(1);
        run(whole_save);
    };
    std::set<QByteArray> seen;
    kill_at_any_moment(autosave, [&] {
        const QByteArray file = data.read("show/a.sbk");
        // The record of user 10, 000a in hex, must be there exactly once, and the file must have
        // its proper end. A file that was cut or written twice would fail.
        ASSERT_EQ(file.count("\nu,000a,"), 1);
        ASSERT_TRUE(file.endsWith(";\n\n"));
        seen.insert(file);
    });
    // Guards the test itself: if the kills came before any save was complete, the same file would
    // be seen each time.
    EXPECT_GT(seen.size(), 5u);
}

} // namespace
