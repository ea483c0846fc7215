#include "media/src/playback/layer/cue_file.h"

#include "tests/support/media_files.h"

#include <QTemporaryDir>
#include <atomic>
#include <gtest/gtest.h>
#include <sys/stat.h>

// Else the program crashes at its end, when a disk that hangs answers just then.
TEST(CueFile, IsNotReadOnceNobodyWantsIt)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("mask.png");
    ASSERT_EQ(mkfifo(QFile::encodeName(path), 0600), 0); // its disk answers when somebody writes
    static std::atomic<bool> is_read = false;
    auto file = std::make_unique<CueFile>([](const QString &) {
        is_read = true;
        return CueFile::Use();
    });
    file->choose(path);
    file.reset();
    QFile disk(path);
    ASSERT_TRUE(disk.open(QFile::WriteOnly));
    disk.close();
    EXPECT_FALSE(waitFor([] { return is_read.load(); }, 300));
}
