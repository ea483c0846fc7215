/*
 * Checks that a file being replaced ends up either old or completely new: on a full disk, after a
 * kill and during exit. Folders are listed with their hidden files, so that leftovers show up.
 * Child processes play the programs that are killed or that write while they end.
 */
#include "engine/foundation/files/replace_file.h"

#include <QImage>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/text_files.h"
#include "tests/support/data_directory.h"
#include "tests/support/full_disk.h"

static QStringList all_files_in(const QString &folder)
{
    return QDir(folder).entryList(QDir::Files | QDir::Hidden);
}

TEST(ReplaceFile, AFullDiskKeepsTheOldFileAndIsReported)
{
    DataDirectory data;
    const QString target = data.path("a/file"), source = data.path("source");
    data.write("source", "a longer text");
    QImage picture(8, 8, QImage::Format_RGB32);
    picture.fill(Qt::red);
    const std::pair<const char *, std::function<bool()>> writers[] = {
        {"fails only when it is flushed", [&] { return replace_file(target, "a longer text"); }},
        {"fails at once, and leaves nothing to flush",
         [&] {
             // This is more than the stream buffers, so fwrite itself meets the full disk, and
             // finish() has to report an error that flushing no longer shows.
             ReplaceFile file(target);
             fwrite(QByteArray(1 << 16, 'x').constData(), 1, 1 << 16, file.stream());
             return file.finish();
         }},
        {"picture", [&] { return replace_file_with_image(target, picture, "JPEG"); }},
        {"copy", [&] { return fs_copy_file(source, target); }},
        {"first copy", [&] { return fs_copy_file(source, data.path("a/new")); }},
        {"text", [&] { return text_file_replace_to_file(source, target, {}); }},
    };
    for (const auto &[name, write] : writers) {
        SCOPED_TRACE(name);
        data.write("a/file", "old");
        // The FullDisk object lives until the end of the whole expression, so the disk is full
        // during write() and has room again afterwards.
        const bool written = (FullDisk(4), write());
        EXPECT_FALSE(written);
        EXPECT_EQ(data.read("a/file"), "old");
        EXPECT_EQ(all_files_in(data.path("a")), QStringList("file"));
        EXPECT_TRUE(write());
        // The writer "first copy" made it; left there, it would spoil the list in the next round.
        QFile::remove(data.path("a/new"));
    }
}

TEST(ReplaceFile, ClearsWhatAKilledProgramLeftButNotWhatIsBeingWritten)
{
    DataDirectory data;
    const auto in_another_program = [](const std::function<void()> &work) {
        const pid_t child = fork();
        if (!child) {
            work();
            // _exit skips the exit handlers, which belong to the parent.
            _exit(0);
        }
        waitpid(child, nullptr, 0);
    };
    data.write("a/.mine", "");
    // The same folder by another name, so that the programs that start from here take it for a new one.
    ReplaceFile live(data.path("a/../a/live"));
    in_another_program([&] {
        ReplaceFile file(data.path("a/killed"));
        // SIGKILL lets no destructor run, so the unfinished file stays behind.
        raise(SIGKILL);
    });
    // These are .mine and the unfinished files of live and killed.
    EXPECT_EQ(all_files_in(data.path("a")).size(), 3);
    in_another_program([&] { replace_file(data.path("a/next"), "next"); });
    EXPECT_TRUE(live.finish());
    EXPECT_EQ(all_files_in(data.path("a")), QStringList({".mine", "live", "next"}));
}

// A lost display ends a program by exit(), which first takes apart what was made while it ran.
TEST(ReplaceFile, WritesUntilTheVeryEndOfTheProgram)
{
    const QTemporaryDir folder; // the first write, into whatever folder, has to come after on_exit
    QString target = folder.filePath("file");
    const auto write_last = [](int, void *path) {
        _exit(replace_file(*static_cast<QString *>(path), "last") ? 0 : 1);
    };
    // Exit handlers run last registered first, so write_last comes after whatever the first write
    // registered. Code 0 shows that it ran and could write, since exit(1) alone would give 1.
    EXPECT_EXIT(
        {
            on_exit(write_last, &target);
            replace_file(target, "first");
            exit(1);
        },
        testing::ExitedWithCode(0), "");
}
