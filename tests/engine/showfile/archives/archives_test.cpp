/*
 * Checks what is packed beside a show, in a backup and for support, and what may come out of an
 * archive again. The Archives fixture has a sample show with its data directory; tests add items
 * that name files, write those files and then pack them. The .xhw archive lies beside its .shw
 * file under the same name. The programs tar and unzip read the results and make the hostile
 * archives, so that the code isn't merely compared with itself. Many tests are about failures: a
 * full disk or a broken archive must leave the old files as they were.
 */
#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QEventLoop>
#include <QProcess>
#include <gtest/gtest.h>
#include <unistd.h>
#include <utime.h>

#include "engine/personality/icons/icons.h"
#include "engine/services/files/file_operator.h"
#include "engine/show/cues/cues.h"
#include "engine/show/items/items.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/own_files.h"
#include "engine/showfile/archives/archive_files.h"
#include "engine/showfile/archives/extras.h"
#include "engine/showfile/archives/support.h"
#include "engine/showfile/archives/usb_backup.h"
#include "engine/showfile/safe/secrets.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_images.h"
#include "tests/support/full_disk.h"
#include "tests/support/sample_show.h"

namespace
{

// The lines that a program prints, sorted.
QStringList output_of(const QString &program, const QStringList &arguments)
{
    QProcess process;
    process.start(program, arguments);
    // Waits without a limit. A program that fails makes the test fail with its error text, and
    // what it printed is returned all the same.
    EXPECT_TRUE(process.waitForFinished(-1) && !process.exitCode())
        << process.readAllStandardError().constData();
    QStringList lines = QString::fromUtf8(process.readAllStandardOutput()).split('\n', Qt::SkipEmptyParts);
    lines.sort();
    return lines;
}

class Archives : public testing::Test
{
protected:
    // The item just names the file, which a test may leave missing on purpose.
    void add_object(int category, const char *file)
    {
        StageItem *item = item_append(item_next_free_id());
        item->kind = ITEM_OBJECT;
        item->category = uint16_t(category);
        strcpy(item->file_name, file);
    }

    void add_model(const QByteArray &content = "v 0 0 0")
    {
        add_object(ITEM_MODEL, "piano.obj");
        data.write("show/models/piano.obj", content);
    }

    void write_aged(const QString &name, const QByteArray &content, int days)
    {
        data.write(name, content);
        // The first field is the time of access, the second that of the last change. It is set
        // after writing, which would make the file new again.
        const utimbuf times = {1, time(nullptr) - days * 86400};
        utime(qPrintable(data.path(name)), &times);
    }

    // Gives what the user is told at the end.
    QString back_up_to(const QString &destination)
    {
        data.write("bin/sync", "#!/bin/sh\n"); // the machine's own would wait for all its disks
        QFile::setPermissions(data.path("bin/sync"), QFile::ReadOwner | QFile::ExeOwner);
        // Stays in force after the call. From then on programs such as tar can't be found, so a
        // test has to use output_of before it.
        qputenv("PATH", data.path("bin").toUtf8());
        FileOperator files({}, {}, {}, false);
        QString told;
        // The copying goes on while this loop runs, and done ends it. Without a message of
        // completion the text stays empty, which is how a test sees a failure.
        QEventLoop loop;
        QObject::connect(&files, &FileOperator::queueCompleteMessage,
                         [&](const QString &text) { told = text; });
        QObject::connect(&files, &FileOperator::done, &loop, &QEventLoop::quit);
        show_backup_to_usb(destination, &files);
        loop.exec();
        // Whether the backup worked or not, no temporary file may be left in the show folder.
        EXPECT_EQ(QDir(data.path("show")).entryList({"tmp_*"}), QStringList());
        return told;
    }

    // Has to stay the first member: data refers into it, and the paths are made from data, in this
    // order.
    SampleShow show;
    const DataDirectory &data = show.data;
    const QString show_path = data.path("show/my tour.shw"), archive = data.path("show/my tour.xhw");
};

} // namespace

TEST_F(Archives, TheExtrasComeOutEqualInAnotherDataDirectory)
{
    // Each kind of reference to a file appears once: an icon, a model, a form, a button's image
    // and the plan. The model is named twice and must be packed once, and the missing form is left
    // out.
    cue_table[1]->icon = icon_id_of(ICON_USER_SNAPSHOTS, 7);
    add_object(ITEM_MODEL, "Flügel.obj");
    add_object(ITEM_MODEL, "Flügel.obj");
    add_object(ITEM_FORM, "wood.png");
    add_object(ITEM_FORM, "missing.png");
    exec_grid_table[1] = alloc_exec_grid(1, 2, 1);
    strcpy((exec_grid_table[1]->items[1] = alloc_exec_grid_item(0))->image, "show/btn_up.png");
    // In sorted order, as output_of returns its lines. btn_dn.png is named by no item; it comes
    // along with btn_up.png.
    const QStringList names = {"bitmaps/wood.png",       "btn_dn.png",        "btn_up.png",
                               "icons/icon2a000007.ac2", "models/Flügel.obj", "plan.png"};
    for (const QString &name : names)
        data.write("show/" + name, name.toUtf8().repeated(2000));
    QImage plan(4, 4, QImage::Format_RGB32);
    plan.fill(Qt::red);
    // Replaces the filler text written above by a real image.
    plan.save(data.path("show/plan.png"));
    show_image_set_path(show_images()[1][3], "show/plan.png");

    ASSERT_TRUE(show_save_copy(show_path.toUtf8()));
    // By default tar prints the "ü" as an escape sequence, and the name wouldn't match.
    EXPECT_EQ(output_of("tar", {"--quoting-style=literal", "-tf", archive}), names);

    // From here on this is the data directory in use, while the archive stays in the first one.
    const DataDirectory elsewhere;
    elsewhere.write("show/icons/icon2a000009.ac2", "of the show before");
    // There is no "my+tour" on the disk. The archive of "my tour" has to be found although the
    // name has a plus in place of the blank.
    EXPECT_EQ(extras_load_for_show(data.path("show/my+tour.shw"), 0), QStringList());
    for (const QString &name : names)
        EXPECT_TRUE(elsewhere.read("show/" + name) == data.read("show/" + name)) << qPrintable(name);
    // Loading replaces these icons as a set, so one from the show before must not remain.
    EXPECT_FALSE(elsewhere.has("show/icons/icon2a000009.ac2"));
}

TEST_F(Archives, AShowCanPackNothingFromOutsideItsFolder)
{
    add_model();
    // show2 begins with the same letters as the show folder, so comparing the start of the path as
    // text isn't enough.
    for (const char *name : {"secrets.dat", "private.txt", "show2/a.png"})
        data.write(name, "secret");
    // The link lies inside the folder, but its target doesn't. Its name alone gives no hint, so
    // the target has to be looked at.
    QFile::link(data.path("private.txt"), data.path("show/models/link.obj"));
    for (const char *name : {"../../secrets.dat", "link.obj", "../../show2/a.png"})
        add_object(ITEM_MODEL, name);
    strcpy(show_splash_image, qPrintable(data.path("private.txt")));
    EXPECT_EQ(show_list_extra_files(show_path, {}), archive);
    EXPECT_EQ(output_of("tar", {"-tf", archive}), QStringList("models/piano.obj"));
}

TEST_F(Archives, HaveTheShowsOwnFilesInPlaceOfTheUsers)
{
    add_model("the user's");
    add_object(ITEM_MODEL, "link.obj");
    data.write("show/my tour.console/models/piano.obj", "the show's");
    cue_table[1]->icon = icon_id_of(ICON_USER, 1);
    data.write("show/my tour.console/icons/icon29000001.ac2", "its gobo\n");
    data.write("private.txt", "secret");
    // The show's own folder is no way out either: this link leads outside and must not be packed.
    QFile::link(data.path("private.txt"), data.path("show/my tour.console/models/link.obj"));
    own_files_use(show_path);
    ASSERT_EQ(show_list_extra_files(show_path, {}), archive);
    const QStringList names = {"icons/icon29000001.ac2", "models/piano.obj"};
    // The files are packed under their usual names, without the .console folder, so that they come
    // out where such files normally lie.
    EXPECT_EQ(output_of("tar", {"-tf", archive}), names);
    EXPECT_EQ(output_of("tar", {"-xOf", archive, names[0]}), QStringList("its gobo"));
    EXPECT_EQ(output_of("tar", {"-xOf", archive, names[1]}), QStringList("the show's"));
}

TEST_F(Archives, OnlyPlainFilesComeOutAndNoneOutsideTheFolder)
{
    for (const char *name : {"good", "up", "absolute", "through"})
        data.write(QString("from/") + name, name);
    data.write("from/large", QByteArray(2000, 'x'));
    QFile::link("/etc/passwd", data.path("from/symbolic"));
    // A second name for a packed file. tar stores it as a hard link and not as a plain file, so it
    // must not come out.
    ASSERT_EQ(link(qPrintable(data.path("from/good")), qPrintable(data.path("from/hard"))), 0);
    // Gives three entries names that lead outside: one by "..", one through the folder "door" and
    // one by an absolute path.
    const QString renames =
        "s,^up,../up,;s,^through,door/through,;s,^absolute," + data.path("absolute") + ',';
    // The P keeps tar from taking the leading slash and the dots off the names.
    output_of("tar", {"-czPf", archive, "-C", data.path("from"), "--transform", renames, "good", "up",
                      "absolute", "through", "large", "symbolic", "hard"});
    QDir().mkpath(data.path("to"));
    // "door" is a link to the folder above the target, so an entry below it would land outside
    // although its name looks harmless.
    QFile::link(data.path(), data.path("to/door"));

    // With a limit of 1000 bytes, the file of 2000 is left out and reported by its name.
    EXPECT_EQ(archive_extract(archive, data.path("to"), 1000), QStringList("large"));
    EXPECT_EQ(QDir(data.path("to")).entryList(QDir::Files | QDir::System | QDir::Hidden),
              QStringList("good"));
    EXPECT_FALSE(data.has("up") || data.has("absolute") || data.has("through"));
}

TEST_F(Archives, ABadArchiveOrAFullDiskLosesNothing)
{
    add_model(QByteArray(50000, 'a'));
    ASSERT_EQ(show_list_extra_files(show_path, {}), archive);
    const QByteArray whole = data.read("show/my tour.xhw");
    // The content differs in size and letters, so an archive that was replaced in spite of the
    // error would be noticed.
    data.write("show/models/piano.obj", QByteArray(60000, 'b'));
    {
        // Neither the 60000 bytes to be packed here nor the 50000 to be unpacked further down fit
        // into 20000.
        const FullDisk full(20000);
        EXPECT_EQ(show_list_extra_files(show_path, {}), QString());
    }
    EXPECT_TRUE(data.read("show/my tour.xhw") == whole);

    data.write("show/icons/icon2a000001.ac2", "mine");
    // Loading has to report the failure and leave both the icon and the newer model alone. So an
    // archive must be unpacked and checked as a whole before anything is replaced.
    const auto expect_nothing_changed = [&](const char *why) {
        bool loaded = true;
        extras_load_for_show(show_path, 0, &loaded);
        EXPECT_FALSE(loaded) << why;
        EXPECT_EQ(data.read("show/icons/icon2a000001.ac2"), "mine") << why;
        EXPECT_EQ(data.read("show/models/piano.obj").size(), 60000) << why;
    };
    data.write("show/my tour.xhw", "This is no archive.");
    expect_nothing_changed("no archive");
    data.write("show/my tour.xhw", whole.left(30000));
    expect_nothing_changed("cut inside a file");
    // A tar archive ends with two empty blocks of 512 bytes. Without these 1024 bytes all its
    // files are complete, but nothing shows that no more were to follow.
    data.write("show/my tour.xhw", whole.left(whole.size() - 1024));
    expect_nothing_changed("cut behind the last file");
    data.write("show/my tour.xhw", whole);
    {
        const FullDisk full(20000);
        expect_nothing_changed("a full disk");
    }
    // The same archive, now whole and with room on the disk, replaces the model and takes the icon
    // away that it doesn't contain. The folder used for unpacking must be gone too.
    bool loaded = false;
    extras_load_for_show(show_path, 0, &loaded);
    EXPECT_TRUE(loaded);
    EXPECT_FALSE(data.has("show/icons/icon2a000001.ac2"));
    EXPECT_EQ(data.read("show/models/piano.obj").size(), 50000);
    EXPECT_FALSE(data.has("show/.unpacked-extras"));

    // An empty archive is valid and means that there are no extras, unlike the broken ones above.
    data.write("show/my tour.xhw", ""); // a backup of a show without extras
    extras_load_for_show(show_path, 0, &(loaded = false));
    EXPECT_TRUE(loaded);
}

TEST_F(Archives, ComeOutWhereAProgramWorksInItsOwnFolder)
{
    add_model();
    ASSERT_EQ(show_list_extra_files(show_path, {}), archive);
    // With the file gone, its presence at the end proves that it came out of the archive.
    QFile::remove(data.path("show/models/piano.obj"));
    // The data directory is now the working directory, so paths are relative to it and have no
    // folder in front.
    QDir::setCurrent(data.path());
    datadir_use("");
    extras_load_for_show(show_path, 0);
    EXPECT_TRUE(data.has("show/models/piano.obj"));
}

TEST_F(Archives, ReplaceNoShowsAndNoSettings)
{
    const QStringList names = {"status.dat", "old.shw", "own.hed", "mine.txt", "plan.png"};
    // Shows, heads and status files are refused by name. mine.txt is kept for what the existing
    // file contains.
    for (const QString &name : names) {
        data.write("from/" + name, "new");
        data.write("show/" + name, name == "mine.txt" ? "\\ Ardova settings file." : "old");
    }
    // The name is that of an image but the content that of a show, so the content of an entry has
    // to be checked as well.
    data.write("from/evil.png", "\\ Ardova Show File.");
    output_of("tar", QStringList{"-cf", archive, "-C", data.path("from"), "evil.png"} + names);
    extras_load_for_show(show_path, 0);
    EXPECT_EQ(data.read("show/status.dat") + data.read("show/old.shw") + data.read("show/own.hed"),
              "oldoldold");
    EXPECT_EQ(data.read("show/mine.txt"), "\\ Ardova settings file.");
    EXPECT_EQ(data.read("show/plan.png"), "new");
    EXPECT_FALSE(data.has("show/evil.png"));
}

TEST_F(Archives, ATreeIsZippedWithoutItsHiddenFiles)
{
    for (const char *name : {"tree/a", "tree/.hidden", "tree/in/b"})
        data.write(name, name);
    ASSERT_TRUE(archive_zip_tree(data.path("tree.zip"), data.path("tree")));
    // Names are relative to the tree, and the folder "in" has an entry of its own.
    EXPECT_EQ(output_of("unzip", {"-Z1", data.path("tree.zip")}), QStringList({"a", "in/", "in/b"}));
}

TEST_F(Archives, TheSupportArchiveIsSoundAndHoldsNoSecret)
{
    secrets_load();
    strcpy(option_wireless_key, "open-sesame");
    user_set(1, "Ann", "ann-sesame", 0);
    strcpy(show_file_name, qPrintable(show_path));
    ASSERT_TRUE(show_save_file(show_file_name, 0));
    // Makes sure that both the key and the password had a chance to get out. Without it, finding
    // neither below would prove nothing.
    ASSERT_TRUE(data.read("secrets.dat").contains("sesame"));
    // This log has an end record, and the one after it has none. They have 35 and 26 bytes, the
    // sizes that the summary must give.
    write_aged("log/Tue_04_03_2025_09_05_07.log", "one\ntwo\nthree\n00000100,d,Bye\nlater\n", 7);
    write_aged("log/Wed_05_03_2025_10_00_00.log", "one\ntwo\n00000000,d,no end\n", 6);

    ASSERT_TRUE(support_zip_create());
    const QString zip = support_zip_path_get();
    // unzip checks the checksums of all entries, and output_of fails the test if one is wrong.
    output_of("unzip", {"-t", zip});
    // The newest log is packed as a whole. The older one appears just in the summary.
    EXPECT_EQ(output_of("unzip", {"-Z1", zip}),
              QStringList({"Wed_05_03_2025_10_00_00.log", "my tour.shw", "sessionlog.txt"}));
    EXPECT_EQ(output_of("unzip", {"-p", zip}).filter("sesame"), QStringList());
    const QByteArray summary = data.read("log/sessionlog.txt");
    // The heading in the first 32 bytes is skipped. The summary quotes the first lines of a log
    // and its end record, but nothing that follows the record.
    EXPECT_TRUE(summary.mid(32).startsWith(
        "Tue 04 03 2025 09:05:07 : Started log session\none\ntwo\nFile size 35\n00000100,d,Bye\n"))
        << summary.constData();
    EXPECT_TRUE(summary.contains("File size 26\nNo END record found - last lines in file:one\ntwo\n"));

    const FullDisk full(100);
    EXPECT_FALSE(support_zip_create());
}

TEST_F(Archives, OnlyOldSessionLogsAreRemoved)
{
    const auto files = [&] { return QDir(data.path("log")).entryList(QDir::Files); };
    // The age limit lies between 59 and 61 days. The name of the day counts in capitals too.
    write_aged("log/MON_04_08_2025_09_05_07.log", "", 61);
    write_aged("log/Tue_05_08_2025_09_05_07.log", "", 59);
    write_aged("log/vendrel_2025-03-04_tue_09_05_07.log", "", 61);
    write_aged("log/vendrel_2025-03-05_wed_09_05_07.log", "", 59);
    // These names begin with the letters of a weekday or end in .log, but they aren't session logs
    // and stay at 100 days.
    for (const char *own : {"log/monitors.pdf", "log/report.log", "log/sunset.jpg"})
        write_aged(own, "", 100);
    data.write("log/ardovaweb.log", "");
    EXPECT_EQ(logs_remove_old(), 0);
    EXPECT_EQ(files(), QStringList({"monitors.pdf", "report.log", "sunset.jpg", "Tue_05_08_2025_09_05_07.log",
                                    "vendrel_2025-03-05_wed_09_05_07.log"}));

    write_aged("log/Sun_06_04_2025_09_05_07.log", "", 0);
    write_aged("log/rkvis_2025-04-05_sat_09_05_07.log", "", 0);
    // 300 MB are more than the logs may take together, so the ones of 59 days go although their
    // age would still allow them. The large one and the newer one stay.
    QFile large(data.path("log/rkvis_2025-04-05_sat_09_05_07.log"));
    ASSERT_TRUE(large.open(QIODevice::ReadWrite) && large.resize(300'000'000)); // takes no room
    // Set last, because changing the size gives the file the present time.
    large.setFileTime(QDateTime::currentDateTime().addDays(-2), QFileDevice::FileModificationTime);
    large.close();
    logs_remove_old();
    EXPECT_EQ(files(), QStringList({"monitors.pdf", "report.log", "rkvis_2025-04-05_sat_09_05_07.log",
                                    "Sun_06_04_2025_09_05_07.log", "sunset.jpg"}));
}

TEST_F(Archives, TheStickGetsShowAndExtras)
{
    add_model();
    const QTemporaryDir stick;
    EXPECT_EQ(back_up_to(stick.filePath("myshow.shw")),
              "Saved myshow to USB.  It is safe to remove the USB stick.");
    // The message alone isn't enough: both files on the stick have to be readable.
    EXPECT_TRUE(show_file_has_version(qPrintable(stick.filePath("myshow.shw"))));
    EXPECT_TRUE(archive_is_readable(stick.filePath("myshow.xhw")));
}

TEST_F(Archives, AFailedCopyIsNotCalledSafe)
{
    const QTemporaryDir stick;
    // A folder that isn't empty can't be replaced by a file, so copying the extras fails although
    // the show itself could be written. The user must not be told that all is saved.
    QDir(stick.path()).mkpath("myshow.xhw/in the way");
    EXPECT_EQ(back_up_to(stick.filePath("myshow.shw")), QString());

    const QString gone = stick.filePath("pulled out");
    EXPECT_EQ(show_save_to_folder(gone).show, QString());
    // The folder stands for a stick that is no longer there, so saving may not make it.
    EXPECT_FALSE(QFileInfo::exists(gone)) << "it would be on the computer's own disk";

    add_model(QByteArray(4'000'000, 'a'));
    // The model of 4 MB doesn't fit into 2 MB. A backup without its extras has to count as failed,
    // so no path of a show is returned.
    const FullDisk full(2'000'000); // the show fits
    EXPECT_EQ(show_backup_save(show_path).show, QString());
}
