/*
 * Plays through what can happen to the films, thumbnails and index of a library between two checks
 * of a MediaFileSynchroniser. A test changes files on disk, calls check() and compares the films
 * that were reported as needing a line or a thumbnail; treat() then answers as a conversion would.
 * Several changes show only at the second check after them, which is why many tests call it twice
 * and look at the last result. The ages given to files matter as much as their contents, since a
 * film of age 0 counts as one that is still being written.
 */
#include "media/src/manager/media_file_synchroniser.h"

#include "media/src/library/index_exchange.h"
#include "tests/support/full_disk.h"
#include "tests/support/media_files.h"

#include <gtest/gtest.h>

namespace
{

// The order of the members counts, as they are made in the order of their declaration: the paths
// and lines come from data, the library gets a path in data, and the synchroniser gets the
// library.
class SynchroniserTest : public testing::Test
{
protected:
    SynchroniserTest()
    {
        data.write("show/media/index.csv", sunset + rain);
        for (const char *film : {"007_sunset.mp4", "008_rain.mp4"})
            setAge(folder + film, 100);
        // The library was made before the index was written in here, so it has to read it now.
        library.reload();
        QObject::connect(
            &synchroniser, &MediaFileSynchroniser::outOfDate,
            [this](const MediaLibrary::Entry &entry) { reports += entry.mediaPath.mid(folder.size()); });
        QObject::connect(&synchroniser, &MediaFileSynchroniser::linesWanted,
                         [this](const QStringList &files) {
                             for (const QString &file : files)
                                 reports += file.mid(folder.size());
                         });
    }

    // The files that need a line or a thumbnail.
    QStringList check()
    {
        reports.clear();
        synchroniser.startThumbnails();
        synchroniser.check();
        return reports;
    }

    // As the conversion does it.
    void treat(const QString &file)
    {
        const QByteArray line = makeMedia(data, "012_Concert", file);
        // makeMedia has written the film anew, which makes it young. The age has to be set before
        // the stamps are taken, as they hold the time.
        setAge(folder + file, 100);
        synchroniser.takeLine(folder + file, FileStamp::of(folder + file), line);
        synchroniser.noteTreated(folder + file, FileStamp::of(folder + file), true);
    }

    void addFilm(const QString &file, int age = 100)
    {
        data.write("show/media/012_Concert/" + file, file.toUtf8());
        setAge(folder + file, age);
    }

    DataDirectory data;
    const QString folder = data.path("show/media/012_Concert/");
    const QByteArray sunset = makeMedia(data, "012_Concert", "007_sunset.mp4");
    const QByteArray rain = makeMedia(data, "012_Concert", "008_rain.mp4");
    const QString thumbnail = data.path("thumbs/local/thumb_012_007.jpg");
    MediaLibrary library{data.path("show/media/index.csv")};
    MediaFileSynchroniser synchroniser{library, 60000};
    QStringList reports;
};

} // namespace

TEST_F(SynchroniserTest, LooksAnewIntoFilmsWhoseThumbnailIsOfADayWithAWrongClock)
{
    // A negative age lies ahead: 100,000 seconds are almost 28 hours. Such a thumbnail is younger
    // than any film that comes until then, so its date proves nothing.
    setAge(thumbnail, -100'000);
    EXPECT_EQ(check(), QStringList("007_sunset.mp4"));
    treat("007_sunset.mp4");
    EXPECT_EQ(check(), QStringList());
}

TEST_F(SynchroniserTest, AsksForAThumbnailUntilItHasBeenTried)
{
    EXPECT_EQ(check(), QStringList());
    QFile::remove(thumbnail);
    EXPECT_EQ(check(), QStringList("007_sunset.mp4"));
    EXPECT_EQ(check(), QStringList("007_sunset.mp4")) << "the job was dropped";
    {
        const FullDisk full;
        EXPECT_EQ(check(), QStringList());
    }
    const QString film = folder + "007_sunset.mp4";
    // A failed try silences the film until tryFailedAgain(), unlike the dropped job above, which
    // nobody reported back.
    synchroniser.noteTreated(film, FileStamp::of(film), false);
    EXPECT_EQ(check(), QStringList()) << "there can't be one";
    synchroniser.tryFailedAgain();
    EXPECT_EQ(check(), QStringList("007_sunset.mp4"));
    treat("007_sunset.mp4");
    EXPECT_EQ(check(), QStringList());

    // 500 seconds against the film's 100: the thumbnail is older than its film and so belongs to
    // one before it.
    setAge(thumbnail, 500);
    EXPECT_EQ(check(), QStringList("007_sunset.mp4"));
    treat("007_sunset.mp4");
    QFile::remove(thumbnail);
    EXPECT_EQ(check(), QStringList("007_sunset.mp4")) << "all were removed as soon as they were made";
}

// All are listed first, and their thumbnails can take minutes.
TEST_F(SynchroniserTest, NoticesAFilmThatIsReplacedBeforeItsThumbnailIsMade)
{
    check();
    addFilm("009_new.mp4", 200);
    const QString film = folder + "009_new.mp4";
    synchroniser.takeLine(film, FileStamp::of(film), makeMedia(data, "012_Concert", "009_new.mp4"));
    addFilm("009_new.mp4", 100);
    // The stamp is now that of the second file, age 100, while the line was taken for the one
    // before it. The two don't fit together, so the film needs treating again.
    synchroniser.noteTreated(film, FileStamp::of(film), true);
    check();
    EXPECT_EQ(check(), QStringList("009_new.mp4")) << "its line tells of the old one";
}

TEST_F(SynchroniserTest, NoticesAFilmThatKeptTheTimeOfItsOriginal)
{
    EXPECT_EQ(check(), QStringList());
    addFilm("007_sunset.mp4", 0);
    EXPECT_EQ(check(), QStringList()) << "it is still being copied";
    // The film is now older than its thumbnail, so comparing these two dates would find nothing
    // wrong. The change shows only against what was known of the film before.
    addFilm("007_sunset.mp4", 200);
    EXPECT_EQ(check(), QStringList());
    EXPECT_EQ(check(), QStringList("007_sunset.mp4"));
    treat("007_sunset.mp4");
    EXPECT_EQ(check(), QStringList());
}

TEST_F(SynchroniserTest, AFileTakesNoNumberWhoseFileIsThere)
{
    addFilm("007_draft.mp4");
    addFilm("009_new.mp4");
    addFilm("010_growing.mp4", 0);
    addFilm("notes.txt");
    EXPECT_EQ(check(), QStringList("009_new.mp4"));
    synchroniser.noteTreated(folder + "009_new.mp4", FileStamp::of(folder + "009_new.mp4"), false);
    EXPECT_EQ(check(), QStringList("010_growing.mp4")) << "and 9 is no film";
    treat("010_growing.mp4");
    EXPECT_EQ(check(), QStringList());
    EXPECT_EQ(library.filePath(12, 7), folder + "007_sunset.mp4");

    // Some programs remove a file before they write it anew.
    QFile::remove(folder + "007_sunset.mp4");
    // The first check without the film leaves the number alone, though 007_draft.mp4 could have
    // it. Were it given away at once, a program that saves in two steps would lose its film's
    // place.
    EXPECT_EQ(check(), QStringList());
    addFilm("007_sunset.mp4");
    EXPECT_EQ(check(), QStringList("007_sunset.mp4"));
    EXPECT_EQ(library.filePath(12, 7), folder + "007_sunset.mp4");
    treat("007_sunset.mp4");

    QFile::remove(folder + "007_sunset.mp4");
    check();
    EXPECT_EQ(check(), QStringList("007_draft.mp4"));
    treat("007_draft.mp4");
    EXPECT_EQ(library.filePath(12, 7), folder + "007_draft.mp4");

    // One that got another name can be played at once. It may also be another film.
    QFile::rename(folder + "007_draft.mp4", folder + "007_dawn.mp4");
    EXPECT_EQ(check(), QStringList("007_dawn.mp4"));
    EXPECT_EQ(library.filePath(12, 7), folder + "007_dawn.mp4");
    treat("007_dawn.mp4");

    // One that comes later than the thumbnail waits for its own line.
    QFile::remove(folder + "008_rain.mp4");
    // 50 seconds ahead, and so younger than the thumbnail that the rain film left for number 8.
    // That picture mustn't pass for the snow's.
    addFilm("008_snow.mp4", -50);
    check();
    EXPECT_EQ(check(), QStringList("008_snow.mp4"));
    EXPECT_EQ(library.entry(12, 8)->mediaPath, "");
    synchroniser.index.close();
    EXPECT_FALSE(data.read("show/media/index.csv").contains("rain"));
}

// Its index comes first, then its films, in any order, some by way of hidden files.
TEST_F(SynchroniserTest, ALibraryThatIsBeingCopiedPlaysTheFilmsOfItsIndex)
{
    check();
    // The sunset's line turned into one for 13/1. The name Clip 7 stays in it and is looked for at
    // the end, to show that this line was used.
    const QByteArray corrected = QByteArray(sunset).replace("12,7", "13,1").replace("012_007", "013_001");
    data.write("show/media/index.csv", sunset + QByteArray(corrected).replace("007_sunset", "001_corrected"));
    const QString copied = data.path("show/media/013_Copy/");
    const auto add = [&](const QString &name) {
        data.write("show/media/013_Copy/" + name, name.toUtf8());
        setAge(copied + name, 1000);
    };
    // It has number 1 as well and arrives first, but the index promises that number to
    // 001_corrected.mp4.
    add("001_final.mp4");
    check();
    add(".001_corrected.mp4.part");
    check();
    synchroniser.noteThumbnail(12, 7);
    synchroniser.index.write();
    add(".001_corrected.mp4.part of it");
    check();
    EXPECT_EQ(library.entry(13, 1)->mediaPath, "");
    QFile::rename(copied + ".001_corrected.mp4.part", copied + "001_corrected.mp4");
    check();
    EXPECT_EQ(library.filePath(13, 1), copied + "001_corrected.mp4");
    check();
    check();
    EXPECT_EQ(library.filePath(13, 1), copied + "001_corrected.mp4");
    EXPECT_EQ(library.entry(13, 1)->name, "Clip 7") << "with the name that the user gave it";
    EXPECT_EQ(MediaLibrary(data.path("show/media/index.csv")).filePath(13, 1), copied + "001_corrected.mp4");
}

TEST_F(SynchroniserTest, RepairsAnIndexAndItsCopy)
{
    const QString copy = data.path("thumbs/local/index.csv");
    const auto copyIsRight = [&] {
        return data.read("thumbs/local/index.csv") == data.read("show/media/index.csv");
    };
    check();
    EXPECT_TRUE(copyIsRight());
    data.write("thumbs/local/index.csv", "old");
    setAge(copy, 5000);
    check();
    EXPECT_TRUE(copyIsRight());

    // One line has a dash where 320 was, and the sunset's stands there twice. Only the broken one
    // costs a new look into its film.
    data.write("show/media/index.csv", sunset + QByteArray(rain).replace("320", "-") + sunset);
    EXPECT_EQ(check(), QStringList("008_rain.mp4")) << "its line wasn't right";
    EXPECT_TRUE(MediaLibrary(data.path("show/media/index.csv")).isValid());

    QFile::remove(data.path("show/media/index.csv"));
    check();
    EXPECT_EQ(MediaLibrary(data.path("show/media/index.csv")).filePath(12, 7), folder + "007_sunset.mp4");
}

// A film that was replaced lies beside its successor, and the disk of another library stays.
TEST_F(SynchroniserTest, ALibraryWhoseDiskIsAwayKeepsItsFilmsAndTheirNames)
{
    const QByteArray other = makeMedia(data, "013_Other", "001_a.mp4");
    setAge(data.path("show/media/013_Other/001_a.mp4"), 100);
    data.write("show/media/index.csv", QByteArray(sunset).replace("Clip 7", "Finale") + rain + other);
    // Younger than the sunset, 50 against 100 seconds, and with the same number: it would win
    // wherever the youngest is taken.
    addFilm("007_draft.mp4", 50);
    const QString film = folder + "007_sunset.mp4";
    const auto isAsBefore = [&](const MediaLibrary &media) {
        return media.entry(12, 7)->mediaPath == film && media.entry(12, 7)->name == "Finale";
    };
    check();
    check();
    ASSERT_TRUE(isAsBefore(library));

    const auto moveFolder = [&](const char *from, const char *to) {
        ASSERT_TRUE(QDir(data.path()).rename(from, to));
    };
    moveFolder("show/media/012_Concert", "away");
    // A single film that is missing loses its number by the second check. Four go by here, as a
    // whole folder that is gone says nothing about its films.
    for (int i = 0; i < 4; ++i)
        check();
    EXPECT_EQ(library.filePath(12, 7), film) << "layers try until it is back";
    // A rebuild that ran meanwhile saw only library 13, and its index mustn't wipe out library 12.
    ASSERT_TRUE(writeRebuiltIndex({other}));
    synchroniser.index.takeConversions();
    check();
    moveFolder("away", "show/media/012_Concert");
    for (int i = 0; i < 3; ++i)
        check();
    EXPECT_TRUE(isAsBefore(library));

    moveFolder("show/media/012_Concert", "away");
    check();
    synchroniser.index.write();
    // A new start without the folder knows the film and its name from the index alone, which is
    // why that was written just before.
    MediaLibrary started(data.path("show/media/index.csv"));
    MediaFileSynchroniser again(started, 60000);
    for (int i = 0; i < 4; ++i)
        again.check();
    moveFolder("away", "show/media/012_Concert");
    for (int i = 0; i < 3; ++i)
        again.check();
    EXPECT_TRUE(isAsBefore(started));
}

TEST_F(SynchroniserTest, ABackupBesideALibraryTakesNothingFromIt)
{
    check();
    // This folder begins with 012 too. While the real one is away it is the only one with that
    // number, and it still mustn't become library 12's home for good.
    data.write("show/media/012_Concert_backup/008_old.mp4", "being copied");
    for (int i = 0; i < 3; ++i)
        check();
    EXPECT_EQ(library.filePath(12, 7), folder + "007_sunset.mp4");
    addFilm("009_new.mp4");
    check();
    EXPECT_EQ(check(), QStringList("009_new.mp4")) << "it isn't looked for in the backup";

    QDir(data.path()).rename("show/media/012_Concert", "away");
    for (int i = 0; i < 3; ++i)
        check();
    QDir(data.path()).rename("away", "show/media/012_Concert");
    for (int i = 0; i < 3; ++i)
        check();
    EXPECT_EQ(library.filePath(12, 8), folder + "008_rain.mp4");
}

TEST_F(SynchroniserTest, AFilmThatIsConvertedAgainKeepsTheNameThatTheUserGaveIt)
{
    data.write("show/media/index.csv", QByteArray(sunset).replace("Clip 7", "Finale") + rain);
    library.reload();
    const QString film = folder + "007_sunset.mp4";
    // The new line says 300 and Clip 7. The length is taken from it, the name from the entry that
    // is there.
    synchroniser.takeLine(film, FileStamp::of(film), QByteArray(sunset).replace("250", "300"));
    EXPECT_EQ(library.entry(12, 7)->length, 300);
    EXPECT_EQ(library.entry(12, 7)->name, "Finale");
}
