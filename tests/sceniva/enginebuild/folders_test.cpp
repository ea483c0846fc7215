/*
 * Checks that a folder tree is listed with children before parents and links left out, and that a
 * rename makes missing parent folders.
 */
#include "sceniva/enginebuild/folders.h"

#include <QFile>
#include <gtest/gtest.h>

#include "tests/support/data_directory.h"

TEST(Folders, AreListedBehindThoseThatTheyHold)
{
    const DataDirectory data;
    data.write("top/c/file", "");
    data.write("top/a/b/file", "");
    // The link leads back to top, so a listing that followed it would go in circles.
    ASSERT_TRUE(QFile::link(data.path("top"), data.path("top/a/up")));
    EXPECT_EQ(fs_list_dirs_deep(data.path("top")),
              QStringList({data.path("top/a/b"), data.path("top/a"), data.path("top/c"), data.path("top")}));
}

TEST(Folders, AreMadeForAFileThatIsRenamed)
{
    const DataDirectory data;
    data.write("old", "content");
    EXPECT_TRUE(fs_rename_make_dir(data.path("old"), data.path("not/there/new")));
    EXPECT_EQ(data.read("not/there/new"), "content");
    EXPECT_FALSE(fs_rename_make_dir(data.path("old"), data.path("other")));
}
