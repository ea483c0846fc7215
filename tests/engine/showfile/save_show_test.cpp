// Saving when something goes wrong: the old file stays whole, and the save says that it failed.
#include <gtest/gtest.h>
#include <QDir>
#include <sys/mount.h>
#include <sys/statvfs.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/show/heads/heads.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"
#include "tests/support/full_disk.h"
#include "tests/support/kills.h"
#include "tests/support/messages.h"
#include "tests/support/sample_show.h"

// Saves into a folder "disk" of its own, which some tests cover with a small or read-only file
// system. The data directory around it stays usable, so a save that fails in the one can still
// leave a copy in the other.
class SaveShow : public testing::Test
{
protected:
    SaveShow()
    {
        QDir().mkpath(show.data.path("disk"));
        option_backup_archive = 0;
        // Throws away messages from the preparation, so the tests see only those of their own
        // saves.
        take_messages();
    }
    // Runs before the members are destroyed, so the folder is free again when show goes. Where
    // nothing was mounted the call fails without effect. MNT_DETACH lets it succeed even while the
    // folder is in use.
    ~SaveShow() override { umount2(disk(), MNT_DETACH); }

    QByteArray disk() const { return show.data.path("disk").toUtf8(); }
    QByteArray target() const { return disk() + "/my.shw"; }
    QByteArray saved() const { return show.data.read("disk/my.shw"); }
    QStringList files() const { return QDir(show.data.path("disk")).entryList(QDir::Files | QDir::Hidden); }

    // Saves a first show, and changes the one in memory.
    void save_first()
    {
        ASSERT_EQ(show_save_file(target(), 0), 1);
        first = saved();
        ASSERT_FALSE(first.isEmpty());
        // From here on memory and file differ, so a later look at the file tells which show it
        // holds.
        snprintf(head_table[102].label, sizeof head_table[102].label, "changed");
    }

    SampleShow show;
    QByteArray first;
};

TEST_F(SaveShow, ReplacesTheOldFileAndLeavesNothingElse)
{
    save_first();
    EXPECT_EQ(show_save_file(target(), 0), 1);
    EXPECT_TRUE(saved().contains("\"changed\""));
    EXPECT_EQ(files(), QStringList("my.shw"));
    EXPECT_EQ(take_messages().size(), 0u);

    option_backup_archive = 1;
    // A name that a program might pick for its own backup. It belongs to the user and must still
    // be there after the save.
    show.data.write("disk/my.shw~", "the user's own");
    EXPECT_EQ(show_save_file(target(), 0), 1);
    EXPECT_EQ(files(), QStringList({"my.shw", "my.shw~"}));
}

TEST_F(SaveShow, CanBeSwitchedOff)
{
    save_first();
    file_writes_off = 1;
    EXPECT_EQ(show_save_file(target(), 0), 0);
    // Switched back before the lock is set, so that the second refusal can only come from the
    // lock.
    file_writes_off = 0;
    show_transfer_lock = 1;
    EXPECT_EQ(show_save_file(target(), 0), 0);
    EXPECT_EQ(saved(), first);
}

TEST_F(SaveShow, AFullDiskKeepsTheOldShow)
{
    // Mounting needs rights that an ordinary run doesn't have, in which case the test is skipped.
    if (mount("none", disk(), "tmpfs", 0, "size=1m"))
        GTEST_SKIP() << "needs tools/stage";
    save_first();
    struct statvfs space;
    ASSERT_EQ(statvfs(disk(), &space), 0);
    const int room = first.size() / 2;
    // Leaves room for about half a show. With 1000000 bytes free and a show of 40000, the filler
    // takes 980000 and 20000 remain.
    show.data.write("disk/filler", QByteArray(int(space.f_bavail * space.f_bsize) - room, 'x'));
    // A mark that a successful save would overwrite.
    last_save_tick = 77;
    EXPECT_EQ(show_save_file(target(), 1), 0);
    EXPECT_EQ(saved(), first);
    EXPECT_EQ(files(), QStringList({"filler", "my.shw"}));
    EXPECT_EQ(take_messages(), std::vector<std::string>{"Failed to save file"});
    EXPECT_EQ(last_save_tick, 77u);
    // What the disk had no room for lies in the data directory.
    EXPECT_TRUE(show.data.read("show/tempshow.shw").contains("\"changed\""));
}

TEST_F(SaveShow, AFolderThatCannotBeWrittenKeepsTheOldShow)
{
    if (mount("none", disk(), "tmpfs", 0, nullptr))
        GTEST_SKIP() << "needs tools/stage";
    save_first();
    // Made read-only only now, since the first show had to be saved there.
    ASSERT_EQ(mount("none", disk(), nullptr, MS_REMOUNT | MS_RDONLY, nullptr), 0);
    EXPECT_EQ(show_save_file(target(), 0), 0);
    EXPECT_EQ(saved(), first);
    EXPECT_EQ(take_messages(), std::vector<std::string>{"Failed to save file"});

    // A stick gets no other chance.
    snprintf(stick_path, sizeof stick_path, "%s", disk().toUpper().constData());
    // The failed save above may have left this file, which would spoil the last check. The stick's
    // path was set in capitals, so it has to be recognised whatever the case of its letters.
    QFile::remove(show.data.path("show/tempshow.shw"));
    EXPECT_EQ(show_save_file(target(), 0), 0);
    EXPECT_EQ(take_messages(), std::vector<std::string>{"Can't write show file"});
    EXPECT_FALSE(show.data.has("show/tempshow.shw"));
}

TEST_F(SaveShow, WithNoRoomAnywhereItSaysSo)
{
    save_first();
    // The temporary FullDisk lives until the end of the whole expression. It therefore covers the
    // save and is gone before the checks.
    EXPECT_EQ((FullDisk(10000), show_save_file(target(), 0)), 0);
    EXPECT_EQ(saved(), first);
    EXPECT_EQ(files(), QStringList("my.shw"));
    EXPECT_FALSE(show.data.has("show/tempshow.shw"));
    EXPECT_EQ(take_messages(), std::vector<std::string>{"Can't write show file"});
}

TEST_F(SaveShow, TheEmergencyFileServesOnce)
{
    save_first();
    // Opened in advance, while files can still be created.
    ASSERT_TRUE(show_open_emergency_file());
    EXPECT_TRUE(show.data.has("efh.sbk"));
    // Nothing can be created: neither beside the target nor in the data directory.
    const QByteArray target = show.data.path("none/my.shw").toUtf8();
    // Takes away the folder for tempshow.shw too, so that the emergency file is the last resort.
    QDir(show.data.path("show")).removeRecursively();
    // Still reports failure, although the show does arrive at the target, as the check of its
    // content shows.
    EXPECT_EQ(show_save_file(target, 0), 0);
    EXPECT_EQ(take_messages().back(), "Show saved to emergency file - all further changes will be lost");
    EXPECT_TRUE(show.data.read("none/my.shw").contains("\"changed\""));
    // The same situation again, but the emergency file is used up, so only the plain error is
    // left.
    QDir(show.data.path("none")).removeRecursively();
    EXPECT_EQ(show_save_file(target, 0), 0);
    EXPECT_EQ(take_messages().back(), "Can't write show file");

    ASSERT_TRUE(show_open_emergency_file());
    // Closing one that wasn't needed also deletes it.
    show_close_emergency_file();
    EXPECT_FALSE(show.data.has("efh.sbk"));
}

// A process that saves one show and another in turn is killed again and again.
TEST_F(SaveShow, AKillAtAnyMomentLeavesOneShowOrTheOther)
{
    option_backup_archive = 1;
    save_first();
    // The two shows differ only in one label. After a kill the file must match one of them
    // completely.
    const std::string one = show_content(first);
    ASSERT_EQ(show_save_file(target(), 0), 1);
    const std::string other = show_content(saved());
    ASSERT_NE(one, other);

    int seen[2] = {};
    const auto save = [&](int turn) {
        // Odd turns save "changed" and even ones the label of the sample show, so each save
        // replaces the other show.
        snprintf(head_table[102].label, sizeof head_table[102].label, "%s",
                 turn % 2 ? "changed" : "On the boom");
        show_save_file(target(), 0);
    };
    kill_at_any_moment(save, [&] {
        const std::string lines = show_content(saved());
        ASSERT_TRUE(lines == one || lines == other) << saved().size() << " bytes";
        // The comparison serves as the index: false counts the first show, true the other.
        ++seen[lines == other];
    });
    // Both must have been seen, or the kills never fell after a save of one of them.
    EXPECT_GT(seen[0], 0);
    EXPECT_GT(seen[1], 0);
}

TEST_F(SaveShow, TwoProgramsThatSaveIntoOneFolderKeepTheirOwnShows)
{
    const auto saves_its_own = [this](const char *name) {
        snprintf(head_table[102].label, sizeof head_table[102].label, "show %s", name);
        const QString file = QString("disk/%1.shw").arg(name);
        // Reads the file back after each save. If the two processes shared a temporary file, one
        // would sooner or later find the other's label.
        for (int i = 0; i < 30; ++i)
            if (!show_save_file(show.data.path(file).toUtf8(), 0) ||
                !show.data.read(file).contains(head_table[102].label))
                return false;
        return true;
    };
    const pid_t other = fork();
    // The child leaves with _exit(), so it runs neither the remaining checks nor the destructors,
    // which would clear away the folder that the parent still uses. Success is turned into exit
    // status 0.
    if (!other)
        _exit(!saves_its_own("other"));
    EXPECT_TRUE(saves_its_own("mine"));
    // Not 0, so a waitpid() that fails isn't taken for success.
    int status = -1;
    waitpid(other, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(files(), QStringList({"mine.shw", "other.shw"}));
}
