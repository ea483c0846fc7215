/*
 * Checks how numbers are taken from file and folder names, and which folder stands for a library
 * when several have its number. The folder tests build a media directory step by step, with pauses
 * so that the folders differ in age. The choice depends on age, on the index and on which folder
 * was chosen before, so the order of these steps matters.
 */
#include "media/src/library/media_names.h"

#include "media/src/library/library_folders.h"
#include "tests/support/data_directory.h"

#include <QDir>
#include <QThread>
#include <gtest/gtest.h>

TEST(MediaNames, TakesNumbersOutOfNames)
{
    // A number too large for 32 bits still counts as one but gives 0, so 0 alone doesn't tell that
    // there was none.
    const struct {
        const char *name;
        bool numbered;
        uint32_t number;
        const char *rest;
    } cases[] = {
        {"007_sunset.mp4", true, 7, "sunset.mp4"}, {"7_a_b", true, 7, "a_b"}, {"sunset.mp4", false, 0, ""},
        {"007sunset.mp4", false, 0, ""},           {"007_", false, 0, ""},    {"-7_a", false, 0, ""},
        {"99999999999_a", true, 0, "a"},
    };
    for (const auto &c : cases) {
        // Values that no case expects, to see that a name without a number resets both.
        uint32_t number = 99;
        QString rest = "before";
        EXPECT_EQ(splitNumberedName(c.name, number, rest), c.numbered) << c.name;
        EXPECT_EQ(number, c.number) << c.name;
        EXPECT_EQ(rest, c.rest) << c.name;
    }
    EXPECT_EQ(folderNumber("/x/012_Concert/"), 12u);
    EXPECT_EQ(folderNumber("Concert"), 0u);
    EXPECT_EQ(folderNumberOfFile("/x/012_Concert/7_a.mp4"), 12u);
    EXPECT_EQ(thumbnailFileName(12, 7), "thumb_012_007.jpg");
    EXPECT_EQ(mediaRelativePath("/d/show/media/012_Concert/007_a.mp4"), "012_Concert/007_a.mp4");
    EXPECT_EQ(mediaRelativePath("/d/Concert/007_a.mp4"), "/d/Concert/007_a.mp4");
}

TEST(MediaNames, ListsOneFolderPerLibrary)
{
    const DataDirectory data;
    data.write("show/media/012_Old/001_a.mp4", "x");
    QThread::msleep(20); // the younger folder wins
    data.write("show/media/012_Concert/001_b.mp4", "x");
    data.write("show/media/003/001_c.mp4", "x");
    QThread::msleep(20);
    // These are the youngest folders, and yet none is listed, as their names or numbers don't fit
    // a library.
    for (const char *other : {"012_Concert (copy)", "300_Extra", "000_None", "Extra"})
        data.write(QString("show/media/%1/001_d.mp4").arg(other), "x");

    QStringList names;
    for (const QFileInfo &file : mediaFiles())
        names += mediaRelativePath(file.filePath());
    EXPECT_EQ(names, QStringList({"003/001_c.mp4", "012_Concert/001_b.mp4"}));

    // It keeps that folder, also when another one had to stand in for it.
    const auto folderOf12 = [&] { return libraryFolders(data.path("show/media")).last().fileName(); };
    // Younger than the folder in use, but it doesn't take over until that one is away.
    data.write("show/media/012_Backup/001_b.mp4", "x");
    EXPECT_EQ(folderOf12(), "012_Concert");
    QDir(data.path()).rename("show/media/012_Concert", "away");
    EXPECT_EQ(folderOf12(), "012_Backup");
    QDir(data.path()).rename("away", "show/media/012_Concert");
    EXPECT_EQ(folderOf12(), "012_Concert");
}

TEST(MediaNames, AYoungerFolderOfOldFilmsIsNotTheLibrary)
{
    const DataDirectory data;
    data.write("show/media/index.csv", "12,1,t,n,1,1,1,1,001_a.mp4,1\n12,2,t,n,1,1,1,1,002_b.mp4,1\n");
    for (const char *film : {"012_Concert/001_a.mp4", "012_Concert/002_b.mp4"})
        data.write(QString("show/media/") + film, "x");
    QThread::msleep(20);
    // Younger, but it has just one of the two films in the index, and the other folder has both.
    data.write("show/media/012_Old/001_a.mp4", "x");
    EXPECT_EQ(libraryFolders(data.path("show/media")).first().fileName(), "012_Concert");
}

TEST(MediaNames, TheTestPictureIsNoBasicMedia)
{
    const DataDirectory data;
    data.write("show/media/001/001_Test_card.png", "x");
    EXPECT_TRUE(basicMediaFiles().isEmpty());
    // The same name counts as a clip in library 2.
    data.write("show/media/002/001_Test_card.png", "x");
    EXPECT_EQ(basicMediaFiles().size(), 1);
}
