/*
 * Tests that the index on disk and the library in memory lose nothing when somebody else changes
 * files at the worst moment. That moment is the flush of a file: an fsync of the test's own runs
 * the function in meanwhile before it passes the call on to the kernel. The first test edits the
 * index in there, the second renames a library's folder.
 */
#include "media/src/manager/index_keeper.h"

#include "media/src/manager/media_file_synchroniser.h"
#include "tests/support/media_files.h"

#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

// What happens while a slow disk writes.
static std::function<void()> meanwhile;

extern "C" int fsync(int file)
{
    // The hook is emptied before it is run, so it acts once and a flush inside it can't start it
    // again.
    if (meanwhile)
        std::exchange(meanwhile, nullptr)();
    // A call of fsync would end up in this function again.
    return int(syscall(SYS_fsync, file));
}

// The user edits the index while the thumbnails of new media are being made.
TEST(IndexKeeper, LosesNothingThatOthersWrite)
{
    const DataDirectory data;
    const QByteArray sunset = makeMedia(data, "012_Concert", "007_sunset.mp4");
    const QByteArray rain = makeMedia(data, "012_Concert", "008_rain.mp4");
    data.write("show/media/index.csv", sunset + rain);
    MediaLibrary library(data.path("show/media/index.csv"));
    IndexKeeper keeper(library, nullptr);
    const auto edit = [&](const QByteArray &name) {
        data.write("show/media/index.csv", sunset + QByteArray(rain).replace("Clip 8", name));
    };

    library.increaseSerial(12, 7);
    meanwhile = [&] { edit("Monsoon"); };
    keeper.write();
    // The first write met the edit, so its result is left open; the second has to bring together
    // the new name and the raised serial.
    EXPECT_TRUE(keeper.write());
    EXPECT_EQ(library.entry(12, 8)->name, "Monsoon");
    EXPECT_TRUE(data.read("show/media/index.csv").contains("Monsoon"));
    EXPECT_EQ(library.entry(12, 7)->serial, 2u);

    // A program may write it piece by piece. Until all is there, the layers go on with what is known.
    for (const QByteArray &part : {QByteArray(), sunset + rain.left(9)}) {
        data.write("show/media/index.csv", part);
        keeper.readChanges();
        // Writing now would replace the user's half-written file with the old state.
        EXPECT_FALSE(keeper.write());
        EXPECT_EQ(library.elementCount(12), 2u) << part.constData();
        EXPECT_EQ(data.read("show/media/index.csv"), part);
    }
    edit("Drizzle");
    keeper.readChanges();
    EXPECT_EQ(library.entry(12, 8)->name, "Drizzle");

    data.write("show/media/index.csv", (sunset + rain).trimmed());
    setAge(data.path("show/media/index.csv"), 10);
    keeper.readChanges();
    EXPECT_EQ(library.entry(12, 8)->name, "Clip 8") << "some editors leave out the last line end";
}

TEST(IndexKeeper, AFolderCanGetAnotherNameAtAnyTime)
{
    const DataDirectory data;
    data.write("show/media/index.csv", makeMedia(data, "012_Concert", "007_sunset.mp4"));
    data.write("show/media/012_Concert/007_draft.mp4", "the younger one");
    for (const char *film : {"007_sunset.mp4", "007_draft.mp4"})
        setAge(data.path("show/media/012_Concert/") + film, 100);
    MediaLibrary library(data.path("show/media/index.csv"));
    MediaFileSynchroniser synchroniser(library, 60000);
    for (const char *name : {"012_Tour", "012_Gala"}) {
        synchroniser.check();
        synchroniser.noteThumbnail(12, 7);
        meanwhile = [&] { QDir(data.path("show/media")).rename(library.libraryName(12), name); };
        synchroniser.check();
        // Shows that the check did flush a file, and so that the rename fell into it.
        EXPECT_FALSE(meanwhile);
        synchroniser.check();
        EXPECT_EQ(library.filePath(12, 7), data.path("show/media/") + name + "/007_sunset.mp4");
        EXPECT_EQ(library.entry(12, 7)->name, "Clip 7");
    }
}
