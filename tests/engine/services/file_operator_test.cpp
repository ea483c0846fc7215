#include "engine/services/files/file_operator.h"

#include <QThread>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>

#include "tests/engine/services/stand_in.h"
#include "tests/support/media_files.h"

namespace
{

struct FileQueue : testing::Test {
    FileQueue()
    {
        putOnPath(data, "sync", ""); // the real one would wait for all that others write
        data.write("a.bin", big);
        data.write("to/a.bin", "good");
        queue.setCallBack([this](bool worked, const FileOperator::Files &) { success = worked; });
        QObject::connect(&queue, &FileOperator::progressMessage, &here,
                         [this](QString text) { progress += text; });
        QObject::connect(&queue, &FileOperator::errorMessage, &here,
                         [this](QString text) { errors += text; });
        QObject::connect(&queue, &FileOperator::queueCompleteMessage, &here,
                         [this](QString text) { end = text; });
        QObject::connect(
            &queue, &FileOperator::runCallBack, &here,
            [](FileOperator::CallBack f, bool worked, FileOperator::Files files) { f(worked, files); });
        QObject::connect(&queue, &FileOperator::done, &here, [this] { ++ends; });
    }
    void run()
    {
        queue.queueComplete();
        queue.requestRun();
        const int before = ends;
        ASSERT_TRUE(waitFor([&] { return ends > before; }, 60000));
    }
    void whenCopyStarts(const std::function<void()> &action)
    {
        QObject::connect(&queue, &FileOperator::progressMessage, [action](const QString &text) {
            if (text.startsWith("a.bin") && text.contains(" 0%"))
                action();
        });
    }
    void expectOldFileAlone()
    {
        EXPECT_FALSE(success);
        EXPECT_EQ(data.read("to/a.bin"), "good");
        EXPECT_EQ(QDir(data.path("to")).entryList(QDir::Files), QStringList{"a.bin"});
    }

    DataDirectory data;
    const QByteArray big = QByteArray("0123456").repeated(1'000'000);
    QObject here;
    FileOperator queue{"@src > @dst @pc @fn/@tot", "copied @src @pc", "checking @src", true};
    QStringList progress, errors;
    QString end;
    int ends = 0;
    bool success = false;
};

TEST_F(FileQueue, CopiesOnAThreadOfItsOwnAndTellsHowFarItIs)
{
    data.write("empty", "");
    queue.addCopyToQueue(data.path("to/a.bin"), data.path("a.bin"), false);
    queue.addCopyToQueue(data.path("to/b.bin"), data.path("a.bin"), false);
    queue.addCopyToQueue(data.path("to/empty"), data.path("empty"), false);
    queue.setQueueCompletedString("All there");
    queue.queueComplete();
    QThread thread;
    queue.moveToThread(&thread);
    thread.start();
    QMetaObject::invokeMethod(&queue, "requestRun");
    EXPECT_TRUE(waitFor([this] { return ends; }, 60000));
    thread.quit();
    thread.wait();

    EXPECT_TRUE(success);
    EXPECT_EQ(end, "All there");
    EXPECT_TRUE(data.read("to/a.bin") == big && data.read("to/b.bin") == big && data.has("to/empty"));
    EXPECT_EQ(progress.first(), "a.bin > " + data.path("to/") + " 0% 1/3");
    for (const char *text : {"a.bin > b.bin 0% 2/3", "checking a.bin", "Synchronising filesystems"})
        EXPECT_TRUE(progress.contains(text)) << text;
    EXPECT_EQ(progress.last(), "copied empty 100%");
}

TEST_F(FileQueue, CancellingDropsTheCopyAndTheRestButNotLaterWork)
{
    bool cancels = true;
    whenCopyStarts([&] { std::exchange(cancels, false) ? queue.cancel() : void(); });
    queue.addCopyToQueue(data.path("to/a.bin"), data.path("a.bin"), false);
    queue.addDeleteToQueue(data.path("a.bin"), false);
    run();
    expectOldFileAlone();

    queue.addCopyToQueue(data.path("to/a.bin"), data.path("a.bin"), false);
    run();
    EXPECT_TRUE(success && data.read("to/a.bin") == big);
    EXPECT_EQ(ends, 2);
}

TEST_F(FileQueue, AFullDiskIsReportedAndEndsTheQueue)
{
    const QByteArray disk = data.path("to").toUtf8();
    ASSERT_EQ(unshare(CLONE_NEWNS), 0);
    ASSERT_EQ(mount("none", disk, "tmpfs", 0, "size=1m"), 0);
    data.write("to/a.bin", "good");
    queue.addCopyToQueue(data.path("to/a.bin"), data.path("a.bin"), false);
    queue.addDeleteToQueue(data.path("a.bin"), false);
    run();
    EXPECT_EQ(errors, QStringList{"Copy a.bin -> " + data.path("to/") + " failed"});
    expectOldFileAlone();
    EXPECT_TRUE(data.has("a.bin"));
    umount(disk);

    // The next run has its own chance.
    queue.addCopyToQueue(data.path("to/a.bin"), data.path("a.bin"), false);
    run();
    EXPECT_TRUE(success && data.read("to/a.bin") == big);
}

TEST_F(FileQueue, ASourceThatEndsEarlyReplacesNothing)
{
    whenCopyStarts([this] { QFile::resize(data.path("a.bin"), 1000); });
    queue.copy(data.path("to/a.bin"), data.path("a.bin"));
    expectOldFileAlone();
}

TEST_F(FileQueue, ADamagedCopyFailsItsChecksum)
{
    QFile::remove(data.path("bin/sync"));
    putOnPath(data, "sync", "echo x >>" + data.path("to/a.bin.inprogress").toUtf8());
    queue.copy(data.path("to/a.bin"), data.path("a.bin"));
    EXPECT_TRUE(errors.value(0).endsWith("a.bin has not been copied."));
    expectOldFileAlone();
}

TEST_F(FileQueue, WithoutChecksumsItGoesOnAndCallsNoFailureDone)
{
    queue.setCheckSum(false);
    queue.addRenameToQueue(data.path("to"), data.path("a.bin"), false); // a folder is in the way
    queue.addDeleteToQueue("/proc/version", false);
    queue.addRenameToQueue(data.path("a.bin"), data.path("a.bin"), false);
    queue.addDeleteToQueue(data.path("to"), false);
    run();
    EXPECT_FALSE(success);
    EXPECT_EQ(errors.size(), 2);
    EXPECT_EQ(progress.filter("Renamed").size(), 1);
    EXPECT_EQ(progress.filter("Deleted"), QStringList{"Deleted file to"});
    EXPECT_TRUE(data.has("a.bin") && !data.has("to"));
}

TEST_F(FileQueue, OnlyBackupsThatAreOfNoUseGo)
{
    const struct {
        const char *name;
        int age;
        bool stays;
    } files[] = {{"a.shw", 10, true},    {"a.sbk", 20, false},      {"sub/b.sbk", 0, false},
                 {"sub/b.xhw", 0, true}, {"c.xhw", 0, false},       {"d.shw", 20, true},
                 {"d.sbk", 10, true},    {"lastshow.sbk", 9, true}, {"my.show.sbk", 9, true}};
    for (const auto &file : files) {
        data.write(QString("show/") + file.name, QByteArray(file.stays ? 1 : 900'000, 'x'));
        setAge(data.path("show/") + file.name, file.age);
    }
    queue.cleanUpBackups(data.path("show"), "show/my.show.shw");
    run();
    for (const auto &file : files)
        EXPECT_EQ(data.has(QString("show/") + file.name), file.stays) << file.name;
    EXPECT_EQ(end, "Finished removing old backups: 3 file(s) deleted (2.0MB)");
}

} // namespace
