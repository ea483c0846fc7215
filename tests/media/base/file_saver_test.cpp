#include "media/src/base/file_saver.h"

#include "tests/support/data_directory.h"

#include <QSemaphore>
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

// A disk that writes nothing before it is told to.
static QSemaphore *disk;

extern "C" int fsync(int file)
{
    if (disk)
        disk->acquire();
    return int(syscall(SYS_fsync, file));
}

TEST(FileSaver, NobodyWaitsForTheDiskAndTheLastContentStays)
{
    const DataDirectory data;
    QSemaphore slow;
    disk = &slow;
    {
        FileSaver saver;
        for (const char *content : {"first", "second", "third"})
            saver.save(data.path("settings"), content);
        EXPECT_FALSE(data.has("settings"));
        slow.release(1000);
    }
    disk = nullptr;
    EXPECT_EQ(data.read("settings"), "third");
}
