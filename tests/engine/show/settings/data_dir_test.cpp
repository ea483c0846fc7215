/*
 * Plays successive program starts by calling datadir_init again and again, and checks which data
 * directory each start chooses and what it puts there. What one start hands to the next is on the
 * disk: the folders themselves and the file data_dir in the app data path, which tests write
 * themselves to set up a situation. DataDirStart supplies a new home and an installation folder,
 * which is also the working directory, so relative paths in its tests mean the installation. The
 * DataDir tests mostly use a DataDirectory and look at the conversion of paths, at changes of the
 * directory and at the making of its folders.
 */
#include "engine/foundation/files/app_data.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/data_folders.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/status_files.h"
#include "tests/support/data_directory.h"
#include "tests/support/full_disk.h"
#include "tests/support/log_capture.h"
#include "tests/support/source_tree.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDateTime>
#include <QDirIterator>
#include <QMessageBox>
#include <QStandardPaths>
#include <QTimer>
#include <functional>
#include <gtest/gtest.h>
#include <sys/mount.h>

// Called by syncfs below while it is set. It lets a test look at the disk at the very moment when
// a start asks for its files to be written out.
static std::function<void()> while_synced;

// A definition in the test program takes precedence over the C library's, so a start calls this
// one. It waits for no disk and reports success.
extern "C" int syncfs(int)
{
    if (while_synced)
        while_synced();
    return 0;
}

// Makes the parent folders first and replaces earlier content. A failed ASSERT leaves just this
// function, and the calling test goes on.
static void write_file(const QString &path, const QByteArray &content)
{
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(content);
}

// An absent file gives a text of its own, so that a comparison tells it from an empty file.
static QByteArray read_file(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("(missing)");
}

// A user's home and an installation folder, in which the program starts.
class DataDirStart : public testing::Test
{
protected:
    DataDirStart()
    {
        // Qt derives the user's folders from HOME, but the two XDG variables would take
        // precedence. Left set, they would lead the tests to the settings of whoever runs them.
        qputenv("HOME", home.path().toUtf8());
        qunsetenv("XDG_DATA_HOME");
        qunsetenv("XDG_CONFIG_HOME");
        // What lies below "user" is the template. A start copies it without that part of the path,
        // so user/show/demo.shw becomes show/demo.shw in the data directory.
        write_file(installation.filePath("user/show/demo.shw"), "demo");
        write_file(installation.filePath("user/show/heads/spot.hed"), "spot");
        QDir::setCurrent(installation.path());
    }

    // A path in the folder that a start chooses when nothing is remembered. Without a name it has
    // no slash at the end, so that it equals datadir_root().
    QString data(const QString &name = {})
    {
        return home.filePath("Documents/Ardova") + (name.isEmpty() ? "" : "/" + name);
    }

    QTemporaryDir home, installation;
};

TEST_F(DataDirStart, FirstStartCopiesTheTemplateAndLaterOnesAddWhatIsMissing)
{
    datadir_init();
    EXPECT_FALSE(datadir_is_exe_dir());
    EXPECT_EQ(datadir_root(), data());
    EXPECT_EQ(read_file(data("show/demo.shw")), "demo");
    EXPECT_TRUE(QFileInfo(data("backuparchive")).isDir());
    EXPECT_FALSE(QFileInfo::exists(data("show/heads/checkwrite")));

    // The second start finds one file changed and one missing. It may fill the gap but must not
    // touch the change.
    write_file(data("show/demo.shw"), "mine");
    QFile::remove(data("show/heads/spot.hed"));
    write_file("update/firmware/box.bin", "new");
    datadir_init();
    EXPECT_EQ(read_file(data("show/demo.shw")), "mine");
    EXPECT_EQ(read_file(data("show/heads/spot.hed")), "spot");
    EXPECT_EQ(read_file(datadir_firmware_path("box.bin")), "new");
}

TEST_F(DataDirStart, AnUpdateKeepsWhatTheUserMadeOfItsFiles)
{
    datadir_init();
    write_file(data("show/heads/spot.hed"), "mine");
    write_file("update/show/heads/spot.hed", "newer");
    QFile update("update/show/heads/spot.hed");
    // The time can be set on an open file only, and Append opens it without emptying it. A minute
    // ahead makes the update newer than the user's copy, however quickly both were written.
    ASSERT_TRUE(update.open(QIODevice::Append));
    update.setFileTime(QDateTime::currentDateTime().addSecs(60), QFileDevice::FileModificationTime);
    update.close();
    // The second start finds the update already in place and must not put another copy into
    // backuparchive. The check for exactly one kept file below depends on that.
    for (int start = 0; start < 2; ++start)
        datadir_init();
    EXPECT_EQ(read_file(data("show/heads/spot.hed")), "newer");
    const QStringList kept = QDir(data("backuparchive")).entryList({"spot *.hed"});
    ASSERT_EQ(kept.size(), 1);
    EXPECT_EQ(read_file(data("backuparchive/" + kept[0])), "mine");
}

TEST_F(DataDirStart, CompletesAFirstStartThatWasCutShort)
{
    // A data folder with a file in it but no data_dir file is what a start leaves behind that
    // ended before it remembered its choice.
    write_file(data("show/demo.shw"), "mine");
    datadir_init();
    EXPECT_EQ(read_file(data("show/demo.shw")), "mine");
    EXPECT_EQ(read_file(data("show/heads/spot.hed")), "spot");
    EXPECT_EQ(read_file(datadir_app_data_path() + "/data_dir"), QFile::encodeName(data() + '/'));
}

TEST_F(DataDirStart, APowerCutCostsNoFileOfTheTemplate)
{
    QByteArray synced;
    // At the moment of the sync the copies must be there and the choice must not be remembered
    // yet. In the other order, a power cut could leave a remembered folder whose files never
    // reached the disk.
    while_synced = [&] {
        synced = read_file(data("show/heads/spot.hed"));
        EXPECT_FALSE(QFileInfo::exists(datadir_app_data_path() + "/data_dir"));
    };
    datadir_init();
    EXPECT_EQ(synced, "spot");
    write_file(data("show/heads/spot.hed"), ""); // all that is left of what wasn't on the disk yet
    // The copy has 0 bytes now, and the start has to treat it like a missing one, although the
    // folder is already remembered.
    datadir_init();
    EXPECT_EQ(read_file(data("show/heads/spot.hed")), "spot");
}

TEST_F(DataDirStart, TellsOfAFullDiskUntilAStartHasRoomForAllFiles)
{
    for (int start = 0; start < 2; ++start) {
        // The disk is full until the end of each pass. The second pass shows that a failed start
        // isn't taken for a finished one: the trouble is reported again.
        const FullDisk full;
        datadir_init();
        EXPECT_TRUE(datadir_trouble().contains("disk full"));
        EXPECT_FALSE(QFileInfo::exists(data("show/demo.shw")));
    }
    datadir_init();
    EXPECT_EQ(datadir_trouble(), "");
    EXPECT_EQ(read_file(data("show/demo.shw")), "demo");
    EXPECT_EQ(read_file(data("show/heads/spot.hed")), "spot");

    // Gives the later start something to copy. In the statement below, the comma keeps the
    // temporary FullDisk alive until datadir_init has returned.
    QFile::remove(data("show/heads/spot.hed"));
    (FullDisk(), datadir_init()); // a later start
    EXPECT_NE(datadir_trouble(), "");
}

TEST_F(DataDirStart, WorksInPlaceWhenTheSettingsNameNoFolder)
{
    // "EXE" stands for the working directory, with or without a line end. A folder that doesn't
    // exist leads to the same place, and names then stay relative: show/a.shw comes back
    // unchanged.
    for (const char *content : {"EXE", "EXE\n", "/no/such/folder"}) {
        write_file(datadir_app_data_path() + "/data_dir", content);
        datadir_init();
        EXPECT_TRUE(datadir_is_exe_dir()) << content;
        EXPECT_EQ(datadir_file_path("show/a.shw"), "show/a.shw");
        EXPECT_STREQ(datadir_show_folder(), "show");
        EXPECT_EQ(read_file("show/demo.shw"), "demo"); // the template goes into the working directory
    }
}

TEST_F(DataDirStart, FindsTheFolderInAHomeThatHasAnotherNameNow)
{
    write_file(datadir_app_data_path() + "/data_dir", "/home/another/Documents/Ardova/");
    // Makes the usual folder exist in today's home. The remembered path lies in another home but
    // ends alike, in Documents/Ardova, and that is enough to find it.
    write_file(data("show/mine.shw"), "mine");
    datadir_init();
    EXPECT_EQ(datadir_root(), data());
    // The usual folder is still there, but this path isn't one from a home, so the start must not
    // take the one for the other.
    write_file(datadir_app_data_path() + "/data_dir", "/media/stick/Ardova");
    datadir_init();
    EXPECT_TRUE(datadir_is_exe_dir()) << "a disk that is away is another case";
}

// To begin anew, people throw the folder away. That must not lock them out.
TEST_F(DataDirStart, MakesTheUsualFolderAnewWhenNothingElseIsMissing)
{
    datadir_init();
    const QString documents = home.filePath("Documents"), away = home.filePath("away");
    const auto remember = [](const QByteArray &path) {
        write_file(datadir_app_data_path() + "/data_dir", path);
    };
    // In each case the remembered folder can't be found, and loss prepares what is special about
    // it. The folder may be made anew if it is the usual one and nothing points to a disk that is
    // away. A link whose target is missing is such a hint, also when it is the Documents folder
    // itself that is the link.
    const struct {
        const char *name;
        std::function<void()> loss;
        bool made_anew;
    } cases[] = {
        {"thrown away", [] {}, true},
        {"thrown away after the user's name changed",
         [&] { remember((QFileInfo(home.path()).path() + "/another/Documents/Ardova/").toUtf8()); }, true},
        {"with the documents folder", [&] { QDir(documents).removeRecursively(); }, true},
        {"after the desktop's language changed",
         [&] { remember(home.filePath("Dokumente/Ardova/").toUtf8()); }, true},
        {"a link to a disk that is out", [&] { QFile::link(away + "/Ardova", data()); }, false},
        {"in a folder that leads to such a disk",
         [&] { (QDir().rmdir(documents), QFile::link(away, documents)); }, false},
        {"not the usual one", [&] { remember(documents.toUtf8() + "/Other"); }, false},
        {"who works in the installation stays there", [&] { write_file("show/mine.shw", "mine"); }, false},
    };
    for (const auto &c : cases) {
        // Has no effect on a real folder. A link that the case before left has to go first,
        // because mkpath can't make a folder in its place.
        QFile::remove(documents); // a link
        QDir(data()).removeRecursively();
        QDir().mkpath(documents);
        // A case that worked in place left these folders in the installation. A show folder there
        // is a reason to stay, as the last case shows, so it would decide the next case too.
        for (const char *folder : {"show", "log", "backuparchive"})
            QDir(installation.filePath(folder)).removeRecursively();
        remember(data().toUtf8() + '/');
        c.loss();
        datadir_init();
        EXPECT_EQ(!datadir_is_exe_dir(), c.made_anew) << c.name;
        EXPECT_EQ(read_file(data("show/demo.shw")), c.made_anew ? "demo" : "(missing)") << c.name;
        // Writing through the dead link would make its target on the computer's own disk.
        EXPECT_FALSE(QFileInfo::exists(away)) << c.name;
    }
}

TEST_F(DataDirStart, LeavesTheMountPointOfItsDiskAlone)
{
    // The disk is mounted once on the parent of the data directory and once on the data directory
    // itself.
    for (const char *mount_point : {"Documents", "Documents/Ardova"}) {
        const QByteArray disk = home.filePath(mount_point).toUtf8();
        QDir().mkpath(disk);
        // A tmpfs plays the disk. Mounting takes rights that an ordinary user lacks, and the test
        // is skipped then.
        if (mount("none", disk, "tmpfs", 0, nullptr))
            GTEST_SKIP() << "needs tools/stage";
        datadir_init();
        EXPECT_EQ(datadir_root(), data());
        QDir(data("show")).removeRecursively();
        datadir_init();
        EXPECT_EQ(datadir_root(), data()) << "thrown away while the disk is in";

        umount(disk);
        // With the disk out, its mount point is an empty folder. Files written there would be
        // hidden as soon as the disk is back, so the start works in place and leaves the folder
        // empty.
        datadir_init();
        EXPECT_TRUE(datadir_is_exe_dir());
        EXPECT_TRUE(QDir(disk).isEmpty());

        // The start in place made this show folder. Together with the mount point it has to go, so
        // that neither someone's work in the installation nor a disk that may return speaks
        // against a new folder.
        QDir("show").removeRecursively();
        QDir().rmdir(disk);
        datadir_init();
        EXPECT_EQ(datadir_root(), data()) << "the disk is gone for good, and its user begins anew";
        // Clears the new folder and the remembered choice, so that the next mount point begins
        // with a first start.
        for (const QString &folder : {QString(disk), datadir_app_data_path()})
            QDir(folder).removeRecursively();
    }
}

TEST_F(DataDirStart, AShowFolderOfAnotherUserInTheInstallationDoesNotCount)
{
    write_file("show/theirs.shw", "theirs");
    const QByteArray theirs = installation.filePath("show").toUtf8();
    // The mount covers the folder with one that can't be written, not even by root, who may pass
    // over file modes. A show folder like this must not be taken as a sign that the user works
    // here.
    if (mount("none", theirs, "tmpfs", MS_RDONLY, nullptr))
        GTEST_SKIP() << "needs tools/stage";
    datadir_init();
    // From here on the show folder can be written again. If the second start still chooses the
    // home, that is due to the remembered choice.
    umount(theirs);
    EXPECT_EQ(datadir_root(), data());
    datadir_init();
    EXPECT_EQ(datadir_root(), data()) << "the choice is remembered";
}

TEST_F(DataDirStart, OnlyAChoiceThatCanBeRememberedChangesTheNextStart)
{
    datadir_init();
    // The disk is full while datadir_set runs, so the choice can't be stored, and the directory in
    // use must stay as it was.
    const QTemporaryDir other;
    (FullDisk(), datadir_set(other.path()));
    EXPECT_EQ(datadir_root(), data());
    // Changes the directory for the running program without remembering it, which is why the next
    // start is back at the usual one.
    datadir_use(other.path());
    EXPECT_EQ(datadir_root(), other.path());
    datadir_init();
    EXPECT_EQ(datadir_root(), data());
}

TEST_F(DataDirStart, SaysWhereItWorksWhenTheRememberedFolderIsGone)
{
    const LogCapture log;
    // "EXE" is a choice and gives no message. The lost folder gives one, so the log holds a single
    // line after both passes.
    for (const char *content : {"EXE", "/no/such/folder"}) {
        write_file(datadir_app_data_path() + "/data_dir", content);
        datadir_init();
        datadir_log_if_lost();
    }
    EXPECT_EQ(log.lines(), QStringList("The data directory /no/such/folder is gone. Working in " +
                                       installation.path() + " instead"));
}

TEST_F(DataDirStart, IsNotMadeAnewWhereItsDiskWasPulledOut)
{
    const QTemporaryDir mount_point;
    // The data directory is first the mount point itself and then a folder in it. After the first
    // start it is deleted and the empty mount point restored, as if the disk had been pulled out.
    // Neither of the two writes may bring folders back there.
    for (const QString &folder : {mount_point.path(), mount_point.filePath("Ardova")}) {
        QDir().mkpath(folder);
        write_file(datadir_app_data_path() + "/data_dir", folder.toUtf8());
        datadir_init();
        ASSERT_TRUE(QFileInfo::exists(folder + "/show/demo.shw"));
        QDir(folder).removeRecursively();
        QDir().mkpath(mount_point.path());
        status_write_file("show/demo.shw", nullptr);
        EXPECT_FALSE(replace_file(datadir_file_path("vestatus.dat"), "settings"));
        EXPECT_TRUE(QDir(mount_point.path()).isEmpty());
    }
}

TEST_F(DataDirStart, NamesTheLostFolderWhenItCannotWorkInPlace)
{
    write_file(datadir_app_data_path() + "/data_dir", "/media/stick/Ardova");
    // The start can't make its log folder where a file has this name, so working in the
    // installation fails as well, and the user has to be told.
    write_file("log", "a file where a folder has to be");
    // datadir_init doesn't return while its message box is open. The timer fires in the event loop
    // of the box and presses the button from there.
    QTimer::singleShot(0, [] {
        auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget());
        // EXPECT_EXIT compares its pattern with what the child process writes to stderr, so the
        // text of the box has to go there.
        fprintf(stderr, "%s\n", box ? qPrintable(box->text()) : "no message");
        box->button(QMessageBox::Abort)->click();
    });
    EXPECT_EXIT(datadir_init(), testing::ExitedWithCode(1), "/media/stick/Ardova is missing");
}

TEST_F(DataDirStart, EndsWhenTheDataDirectoryCannotBeWritten)
{
    // This also makes the usual data folder, which has no remembered choice here. The file in
    // place of its log folder makes the start give up and exit with 1.
    write_file(data("log"), "a file where a folder has to be");
    QTimer::singleShot(0, [] {
        auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget());
        fprintf(stderr, "%s\n", box ? qPrintable(box->text()) : "no message");
        box->button(QMessageBox::Abort)->click();
    });
    EXPECT_EXIT(datadir_init(), testing::ExitedWithCode(1), "does not have permission to write to .*Ardova");
}

// One call there, and the user's shows seem gone at the next start.
TEST(DataDir, NoToolOrBenchChangesTheRememberedOne)
{
    for (const char *folder : {"tools", "bench", "tests/support/sceniva"}) {
        QDirIterator files(source_path(folder), {"*.cpp", "*.h"}, QDir::Files, QDirIterator::Subdirectories);
        // Without this check, a folder that was renamed or emptied would pass with nothing
        // examined.
        ASSERT_TRUE(files.hasNext()) << folder;
        while (files.hasNext()) {
            const QString path = files.next();
            // Looks for the bare text including the bracket, so a call in a comment counts as
            // well.
            EXPECT_FALSE(read_file(path).contains("datadir_set(")) << qPrintable(path) << ": use datadir_use";
        }
    }
}

TEST(DataDir, FindsTheGitWorkTreeOfLinkedHeads)
{
    QTemporaryDir work;
    QDir(work.path()).mkpath("library/.git/objects");
    QDir(work.path()).mkpath("library/heads");
    DataDirectory data;
    // git_heads leads out of the data directory to library/heads. The work tree is found from the
    // target of the link, one folder up, where .git lies.
    ASSERT_TRUE(QFile::link(work.filePath("library/heads"), data.path("show/heads/git_heads")));
    datadir_init();
    EXPECT_TRUE(datadir_heads_in_git());
    EXPECT_EQ(datadir_git_root(), work.filePath("library"));
}

TEST(DataDir, ResolvesNames)
{
    DataDirectory data;
    // Relative names are resolved in the data directory, an empty one gives the directory itself,
    // and absolute paths and Qt's ":/" resources pass unchanged. The variants that return a
    // QString, a C string or bytes, or that fill a buffer, have to agree.
    const struct {
        const char *name;
        QString path;
    } cases[] = {{"show/a.shw", data.path("show/a.shw")},
                 {"/tmp/x", "/tmp/x"},
                 {":/icons/x.png", ":/icons/x.png"},
                 {"", data.path()}};
    for (const auto &c : cases) {
        char buffer[200];
        EXPECT_EQ(datadir_file_path(c.name), c.path);
        EXPECT_EQ(datadir_file_path_c(c.name), c.path);
        EXPECT_EQ(datadir_file_path_bytes(c.name), c.path);
        EXPECT_EQ(datadir_file_path_to_buf(buffer, sizeof buffer, c.name), c.path);
    }
    EXPECT_EQ(datadir_file_path_c(nullptr), data.path());
    EXPECT_EQ(datadir_show_file("x"), data.path("show/x"));
    EXPECT_EQ(datadir_show_folder(), data.path("show"));
}

TEST(DataDir, MakesPathsRelativeOnlyInsideOfIt)
{
    DataDirectory data;
    // The two functions differ for the directory itself with a slash at the end: the one that
    // works in the field leaves "/", the other returns an empty text. Paths outside and relative
    // ones stay as they are.
    const struct {
        QString path;
        const char *field, *text;
    } cases[] = {{data.path("show/a.shw"), "show/a.shw", "show/a.shw"},
                 {data.path() + "/", "/", ""},
                 {"/tmp/x", "/tmp/x", "/tmp/x"},
                 {"show/a.shw", "show/a.shw", "show/a.shw"}};
    for (const auto &c : cases) {
        char field[160];
        strcpy(field, c.path.toUtf8());
        datadir_make_relative(field);
        EXPECT_STREQ(field, c.field);
        EXPECT_EQ(datadir_relative_path(c.path), c.text);
    }
    const QString neighbour = data.path() + "2/x"; // shares the text, not the folder
    EXPECT_EQ(datadir_relative_path(neighbour), neighbour);

    char field[160] = "show/a.shw";
    datadir_make_absolute(field);
    EXPECT_EQ(field, data.path("show/a.shw"));
    // The second call gets a path that is already absolute and must not put the directory in front
    // of it again.
    datadir_make_absolute(field);
    EXPECT_EQ(field, data.path("show/a.shw"));
}

TEST(DataDir, TakesTheShowNameAlong)
{
    DataDirectory data;
    EXPECT_STREQ(show_file_name, "");
    strcpy(show_file_name, data.path("show/a.shw").toUtf8());
    QTemporaryDir other;
    datadir_set(other.path());
    EXPECT_EQ(show_file_name, data.path("show/a.shw"));
    // An absolute show name survived the change above. A relative one is resolved in the directory
    // that is set next.
    strcpy(show_file_name, "show/b.shw");
    datadir_set(other.path());
    EXPECT_EQ(show_file_name, other.filePath("show/b.shw"));

    // Choosing the working directory is stored as "EXE" and not as its path, so that it means
    // wherever the program starts.
    datadir_set(QDir::currentPath());
    EXPECT_TRUE(datadir_is_exe_dir());
    EXPECT_EQ(read_file(datadir_app_data_path() + "/data_dir"), "EXE");
}

TEST(DataDir, ProbesLeaveIconsAlone)
{
    DataDirectory data;
    data.write("show/icons/icon0a00000b.ac2", "gobo");
    // Trying whether the folders can be written may neither overwrite the icon nor leave a file
    // behind, hence the counts of 1 and 0 files. The result is 1 if all went well and 0 if a
    // folder can't be made.
    EXPECT_EQ(make_data_folders(), 1);
    EXPECT_EQ(data.read("show/icons/icon0a00000b.ac2"), "gobo");
    EXPECT_EQ(fs_list_files(data.path("show/icons")).size(), 1);
    EXPECT_EQ(fs_list_files(data.path("log")).size(), 0);

    fs_remove_dir_recursive(data.path("backuparchive"));
    data.write("backuparchive", "a file where a folder has to be");
    EXPECT_EQ(make_data_folders(), 0);
}
