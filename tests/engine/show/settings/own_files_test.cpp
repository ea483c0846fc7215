/*
 * Checks that a show's own files, in a folder beside it that ends in ".console", go before the
 * user's, and that they can be passed on to another show. own_files_use names the show, and
 * file_in_use then gives the file that counts for a path.
 */
#include "engine/show/settings/own_files.h"

#include <QDir>
#include <gtest/gtest.h>

#include "tests/support/data_directory.h"

TEST(OwnFiles, GoBeforeOthersOnlyWhileTheirShowIsUsed)
{
    const DataDirectory data;
    // Just the last suffix of the show is exchanged, so v1.2.shw has its files in v1.2.console.
    // Both show/models and models are looked up there as models.
    for (const char *name : {"show/models/a.vmo", "show/models/b.vmo", "models/c.vmo",
                             "show/v1.2.console/models/a.vmo", "show/v1.2.console/models/c.vmo"})
        data.write(name, "");
    const auto in_use = [&data](const char *name) { return file_in_use(data.path(name)); };
    EXPECT_EQ(in_use("show/models/a.vmo"), data.path("show/models/a.vmo"));
    own_files_use(data.path("show/v1.2.shw"));
    EXPECT_EQ(in_use("show/models/a.vmo"), data.path("show/v1.2.console/models/a.vmo"));
    EXPECT_EQ(in_use("show/models/b.vmo"), data.path("show/models/b.vmo"));
    EXPECT_EQ(in_use("models/c.vmo"), data.path("show/v1.2.console/models/c.vmo"));
    // This show has no folder of its own, so the user's file counts again.
    own_files_use(data.path("show/v1.1.shw"));
    EXPECT_EQ(in_use("show/models/a.vmo"), data.path("show/models/a.vmo"));

    // The second path begins inside the directory and leaves it by its dots. None of the three may
    // have an own file.
    for (const QString &outside : {data.path("../a.vmo"), data.path("show/../../a.vmo"), QString(":/a.vmo")})
        EXPECT_EQ(own_file(outside), QString()) << qPrintable(outside);
}

// A backup console may have the show without its models, and the stage has changed since the last time.
TEST(OwnFiles, AreLentAsTheyAreNowWhereTheOtherShowHasNone)
{
    const DataDirectory data;
    const QString house = data.path("house/tour.shw"), backup = data.path("backup/tour.shw");
    data.write("backup/tour.console/models/b.vmo", "the backup's");
    // The second pass finds what the first one lent and copied, and both must give way to the new
    // content.
    for (const char *content : {"the old one", "the new one"}) {
        data.write("house/tour.console/models/a.vmo", content);
        data.write("house/tour.console/models/b.vmo", content);
        ASSERT_TRUE(own_files_lend(house, backup, true));
        // The copy takes along the backup's own model as well as the lent one, so both shows have
        // to give the same answers.
        ASSERT_TRUE(own_files_copy(backup, data.path("show/saved.shw")));
        for (const QString &show : {backup, data.path("show/saved.shw")}) {
            own_files_use(show);
            const auto in_use = [&](const char *name) {
                return data.read(QDir(data.path()).relativeFilePath(file_in_use(data.path(name))));
            };
            EXPECT_EQ(in_use("show/models/a.vmo"), content);
            EXPECT_EQ(in_use("show/models/b.vmo"), "the backup's");
        }
        // Deleting first makes the next write a new file. Writing into the old one would also
        // change any hard link to it.
        QFile::remove(data.path("house/tour.console/models/a.vmo")); // as a new one takes its place
        QFile::remove(data.path("house/tour.console/models/b.vmo"));
    }
}
