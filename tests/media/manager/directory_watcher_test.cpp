/*
 * Drives a DirectoryWatcher by hand over a data directory and compares the signals it emits with
 * the changes just made on disk. The first test turns each signal into a word of one list, so that
 * a single comparison covers what was reported and in which order. The second lets another thread
 * replace a file during a look and asks whether the look after it ends with the right size.
 */
#include "media/src/manager/directory_watcher.h"

#include "tests/support/media_files.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

TEST(DirectoryWatcher, ReportsWhatChangedSinceTheLastLook)
{
    const DataDirectory data;
    data.write("convert/012_Concert/001_a.mp4", "a");
    data.write("convert/012_Concert/002_b.mp4", "b");
    setAge(data.path("convert/012_Concert/001_a.mp4"), 100);

    DirectoryWatcher watcher(data.path("convert"), 60000);
    QStringList reports;
    const auto note = [&reports](const char *what) {
        return [&reports, what](const QFileInfo &info) { reports += what + info.fileName(); };
    };
    QObject::connect(&watcher, &DirectoryWatcher::newFile, note("new "));
    QObject::connect(&watcher, &DirectoryWatcher::changedFile, note("changed "));
    QObject::connect(&watcher, &DirectoryWatcher::removedFile, note("removed "));
    QObject::connect(&watcher, &DirectoryWatcher::newDirectory,
                     [&reports](const QFileInfo &) { reports += "folder"; });
    QObject::connect(&watcher, &DirectoryWatcher::endOfChanges, [&reports] { reports += "end"; });
    const auto look = [&] {
        reports.clear();
        watcher.look();
        return reports;
    };

    watcher.start();
    EXPECT_EQ(look(), QStringList("end")) << "what was there is known";

    // A rename comes as two unrelated reports, the new name before the old one.
    QFile::rename(data.path("convert/012_Concert/002_b.mp4"), data.path("convert/012_Concert/003_c.mp4"));
    EXPECT_EQ(look(), QStringList({"new 003_c.mp4", "removed 002_b.mp4", "end"}));

    data.write("convert/012_Concert/001_a.mp4", "another");
    // Its time goes back from 100 to 5000 seconds ago, so a watcher that asks only for newer files
    // would miss this version.
    setAge(data.path("convert/012_Concert/001_a.mp4"), 5000);
    EXPECT_EQ(look(), QStringList({"changed 001_a.mp4", "end"})) << "by a file that is older";
    EXPECT_EQ(look(), QStringList("end"));

    watcher.stop(); // as while the output is hidden
    data.write("convert/013/001_d.mp4", "d");
    watcher.start();
    EXPECT_EQ(look(), QStringList({"new 001_d.mp4", "folder", "end"}));

    watcher.forgetLastLook();
    // 001_a, 003_c and 001_d come once more, as changed ones, and the look after that is quiet
    // again.
    EXPECT_EQ(look().filter("changed").size(), 3);
    EXPECT_EQ(look(), QStringList("end"));
}

// A program that copies a film over another one may remove that first.
TEST(DirectoryWatcher, FindsAFileThatWasReplacedWhileItLooked)
{
    const DataDirectory data;
    DirectoryWatcher watcher(data.path("convert"), 60000);
    qint64 found = 0;
    for (const auto signal : {&DirectoryWatcher::newFile, &DirectoryWatcher::changedFile})
        QObject::connect(&watcher, signal, [&found](const QFileInfo &file) { found = file.size(); });
    watcher.start();
    int size = 0;
    for (int i = 0; i < 100; ++i) {
        std::atomic<bool> hasLooked = false;
        std::thread copier([&] {
            do {
                QFile::remove(data.path("convert/012_Concert/001_a.mp4"));
                // Each version is one byte longer than the last, so its size tells which one was
                // found.
                data.write("convert/012_Concert/001_a.mp4", QByteArray(++size, 'a'));
            } while (!hasLooked);
        });
        watcher.look();
        hasLooked = true;
        // size belongs to the copier until it is joined; only then may this thread read it.
        copier.join();
        watcher.look();
        ASSERT_EQ(found, size);
    }
}
