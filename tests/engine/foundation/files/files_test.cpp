/*
 * Tries the file helpers, mostly on real files in a DataDirectory: names and paths first, then
 * copying, moving and replacing, then folders, and last text read through replacements. For the
 * writers the main rule is that a failure leaves the old target as it was, so the tests put old
 * contents there, make the write fail and read them back.
 */
#include "engine/foundation/files/files.h"
#include "engine/foundation/files/plain_files.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/files/text_files.h"
#include "tests/support/data_directory.h"

#include <gtest/gtest.h>

TEST(Files, SafeNamesStayInTheirFolder)
{
    // A separator becomes an underscore, so the dots of "../" no longer lead anywhere; a name of
    // just one or two dots would still mean a folder and becomes empty.
    const struct {
        const char *name, *safe;
    } cases[] = {{"Spot 7", "Spot 7"},
                 {"../../show", ".._.._show"},
                 {"a\\b/c", "a_b_c"},
                 {"", ""},
                 {".", ""},
                 {"..", ""},
                 {"/", "_"}};
    for (const auto &c : cases)
        EXPECT_EQ(fs_safe_name(c.name), c.safe);
}

TEST(Files, ExtensionsBelongToTheName)
{
    // The last dot of the file name counts, but not one that begins the name or belongs to a
    // folder.
    const struct {
        const char *path, *stripped;
    } cases[] = {{"archive.tar.gz", "archive.tar"},
                 {".profile", ".profile"},
                 {"name", "name"},
                 {"v1.2/clip", "v1.2/clip"},
                 {"a/.x", "a/.x"}};
    for (const auto &c : cases)
        EXPECT_EQ(fs_strip_extension(c.path), c.stripped);
    QString path = "show.shw";
    fs_replace_extension(path, "sbk");
    EXPECT_EQ(path, "show.sbk");
    EXPECT_EQ(fs_join3("/d", "a", "b.c"), "/d/a/b.c");
    // An absolute second part replaces the first.
    EXPECT_EQ(fs_join2("/d", "/x"), "/x");
    EXPECT_EQ(fs_parent_dir_name("/media/rain/clip.mov"), "rain");
    EXPECT_EQ(fs_quote_path("/a b/c"), "\"/a b/c\"");
}

// Copying and moving replace a file only when its successor is complete.
TEST(Files, CopyAndMoveNeverLoseAFile)
{
    const struct {
        const char *what;
        bool (*act)(const QString &, const QString &);
    } acts[] = {{"copy", fs_copy_file},
                {"move", [](const QString &a, const QString &b) { return fs_move_file_overwrite(a, b); }}};
    for (const auto &act : acts) {
        SCOPED_TRACE(act.what);
        DataDirectory data;
        data.write("a", "new");
        data.write("b", "old");
        EXPECT_FALSE(act.act(data.path("missing"), data.path("b")));
        EXPECT_EQ(data.read("b"), "old");
        // The same file under another name: a move that cleared its target first would destroy it
        // here.
        EXPECT_TRUE(act.act(data.path("b"), data.path("./b")));
        EXPECT_EQ(data.read("b"), "old");
        EXPECT_TRUE(act.act(data.path("a"), data.path("b")));
        EXPECT_EQ(data.read("b"), "new");
        EXPECT_TRUE(act.act(data.path("b"), data.path("new folder/c")));
        EXPECT_EQ(data.read("new folder/c"), "new");
        // Copying leaves a and b behind; moving took a to b and b into the new folder.
        EXPECT_EQ(fs_list_files(data.path()).size(), act.act == fs_copy_file ? 2 : 0);
    }
}

TEST(Files, ReplacingIsAllOrNothing)
{
    DataDirectory data;
    data.write("keys", "old");
    QFile::setPermissions(data.path("keys"), QFile::ReadOwner | QFile::WriteOwner);
    const auto write = [&](bool finish) {
        ReplaceFile file(data.path("keys"));
        ReplaceFile other(data.path("keys")); // each has a file of its own
        fputs("new", file.stream());
        // Without finish() the new text is dropped with the object and the target stays.
        return finish && file.finish();
    };
    srand(1);
    write(false);
    EXPECT_EQ(data.read("keys"), "old");
    // The same seed again, so a temporary name that rested on rand() alone would come out twice.
    srand(1);
    EXPECT_TRUE(write(true));
    EXPECT_EQ(data.read("keys"), "new");
    // The new file has to keep the owner-only permissions; one created plainly would often be
    // readable to others.
    EXPECT_FALSE(QFile::permissions(data.path("keys")) & QFile::ReadOther);
    EXPECT_EQ(fs_list_files(data.path()).size(), 1);
}

TEST(Files, ListsATreeWithTheDeepestFirst)
{
    DataDirectory data;
    data.write("m/a/b/1.mov", "");
    data.write("m/2.mov", "");
    QFile::link(data.path("m"), data.path("m/a/b/up")); // a link that leads back up
    QStringList names;
    const auto folders = fs_list_recursive(QDir(data.path("m")));
    for (const QFileInfo &folder : folders)
        names += QDir(folder.filePath()).dirName();
    // Subfolders come before their parent, so a caller can remove folders in this order.
    EXPECT_EQ(names, QStringList({"b", "a", "m"}));
    EXPECT_EQ(fs_list_files_in_dirs(folders).size(), 2);
}

TEST(Files, RemovesFoldersOnlyByName)
{
    DataDirectory data;
    // An empty path can mean the current folder, so that is made the data folder, where a wrong
    // deletion would show.
    QDir::setCurrent(data.path());
    EXPECT_FALSE(fs_remove_dir_recursive(""));
    EXPECT_TRUE(data.has("show"));
    EXPECT_TRUE(fs_remove_dir_recursive(data.path("show")));
    EXPECT_FALSE(data.has("show"));
}

TEST(Files, TouchesAndDigests)
{
    DataDirectory data;
    fs_touch(data.path("new"));
    // This is the MD5 of no bytes, which tells an empty file from a missing one with its null
    // result.
    EXPECT_EQ(fs_file_md5(data.path("new")), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_TRUE(fs_file_md5(data.path("missing")).isNull());
    data.write("kept", "text");
    fs_touch(data.path("kept"));
    EXPECT_EQ(data.read("kept"), "text");
}

TEST(PlainFiles, CopyingKeepsTheOldFileUntilTheEnd)
{
    DataDirectory data;
    const QByteArray a = data.path("a").toUtf8(), b = data.path("b").toUtf8();
    data.write("a", QByteArray(300000, 'a'));
    data.write("b", "old");
    EXPECT_EQ(file_copy_progress(b, data.path("missing").toUtf8()), 0);
    EXPECT_EQ(data.read("b"), "old");
    EXPECT_EQ(file_copy_progress(b, a), 1);
    EXPECT_EQ(data.read("b").size(), 300000);
    // /dev/full is a device and no folder, so nothing can be created below it. Opened itself, as
    // in the append below, it fails writes for lack of space.
    EXPECT_EQ(file_copy_progress("/dev/full/b", a), 0);
    EXPECT_EQ(file_append(b, a), 1);
    EXPECT_EQ(data.read("b").size(), 600000);
    EXPECT_EQ(file_append("/dev/full", a), 0);
}

TEST(TextFiles, AreReadThroughReplacements)
{
    DataDirectory data;
    data.write("shader", "const N = COUNT;\r\nfür COUNT");
    // Replacements run in order over the earlier result: COUNT becomes 8, then 8 becomes 16. The
    // CR goes, and the last line gets a newline.
    EXPECT_EQ(read_text_file_utf8(data.path("shader"), {{"COUNT", "8"}, {"8", "16"}}),
              "const N = 16;\nfür 16\n");
    EXPECT_EQ(read_text_file_utf8(data.path("missing")), "");
    EXPECT_TRUE(text_file_replace_to_file(data.path("shader"), data.path("out"), {{"COUNT", "2"}}));
    EXPECT_EQ(data.read("out"), "const N = 2;\nfür 2\n");
}
