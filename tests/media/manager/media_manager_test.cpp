/*
 * Runs whole MediaManagers against a data directory and watches what they leave on disk, in their
 * library and in their signals. Many tests lay out files with chosen ages, start a manager, change
 * the disk under it and wait until the expected state comes. Sources lie in convert, films in
 * show/media, and .converted_media keeps what is known of the sources from one manager to the
 * next, so some tests run several managers over the same files. Many sources are texts, whose film
 * has the same bytes, so its content tells which version was converted.
 */
#include "media/src/manager/media_manager.h"

#include "media/src/base/engine_setup.h"
#include "media/src/base/image_saving.h"
#include "media/src/library/index_exchange.h"
#include "tests/support/log_capture.h"
#include "tests/support/media_files.h"

#include <QDateTime>
#include <QThreadPool>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/mount.h>

namespace
{

// Only the files are prepared here. The tests make their own managers, as several have to arrange
// more before one starts or run one after another. data has to stay the first member, since the
// others are made from it.
class MediaManagerTest : public testing::Test
{
protected:
    MediaManagerTest() { data.write("show/media/index.csv", sunset + rain); }

    DataDirectory data;
    const QByteArray sunset = makeMedia(data, "012_Concert", "007_sunset.mp4");
    const QByteArray rain = makeMedia(data, "012_Concert", "008_rain.mp4");
    const QString index = data.path("show/media/index.csv");
};

} // namespace

TEST_F(MediaManagerTest, ReadsWhatOthersWriteIntoTheIndex)
{
    const LogCapture log;
    MediaManager manager(60000);
    manager.start();
    manager.writeMediaLibrary();
    // The fixture's index begins with the sunset's line, so this start shows that the manager has
    // written its own.
    EXPECT_TRUE(waitFor([&] { return data.read("show/media/index.csv").startsWith("0,0,none"); }));
    // The condition is never met, so this only lets 200 milliseconds pass in which a wrong
    // reaction could show.
    waitFor([] { return false; }, 200);
    EXPECT_FALSE(log.lines().join('\n').contains("watchedFileChange")) << "its own writing is no change";

    // Editors write anew, and replace the file.
    for (const char *name : {"First", "Second", "Third"}) {
        data.write("show/media/new", QByteArray(sunset).replace("Clip 7", name));
        // QFile::rename doesn't replace a file that exists; the C function does, and in one step.
        // The index is then another file under the old name, so watching the old file alone would
        // miss the next change.
        ASSERT_EQ(rename(data.path("show/media/new").toUtf8(), index.toUtf8()), 0);
        EXPECT_TRUE(waitFor([&] { return manager.library.entry(12, 7)->name == name; })) << name;
    }
    QFile::remove(index);
    waitFor([] { return false; }, 100);
    EXPECT_EQ(manager.library.entry(12, 7)->name, "Third") << "the show goes on";
    data.write("show/media/index.csv", sunset);
    EXPECT_TRUE(waitFor([&] { return manager.library.entry(12, 7)->name == "Clip 7"; }));
}

TEST_F(MediaManagerTest, FollowsTheDisk)
{
    MediaManager manager(50);
    manager.start();
    QFile::remove(data.path("show/media/012_Concert/007_sunset.mp4"));
    EXPECT_TRUE(waitFor([&] { return manager.library.filePath(12, 7).isEmpty(); }));
    EXPECT_TRUE(waitFor([&] { return !data.read("show/media/index.csv").contains("sunset"); }));
    EXPECT_TRUE(
        waitFor([&] { return data.read("thumbs/local/index.csv") == data.read("show/media/index.csv"); }));

    // The name needs care in a line of commas and quotes: a blank, quotes and a letter outside
    // ASCII. It has to come back the same when a fresh MediaLibrary reads the index.
    const QString other = data.path(QString::fromUtf8("show/media/012_Concert/008_夜 \"x\".mp4"));
    QFile::rename(data.path("show/media/012_Concert/008_rain.mp4"), other);
    EXPECT_TRUE(waitFor([&] { return manager.library.filePath(12, 8) == other; }));
    EXPECT_TRUE(waitFor([&] { return MediaLibrary(index).filePath(12, 8) == other; }));

    // The number in front decides which library it is, so 12 stays and its films are found under
    // the new folder.
    QDir(data.path("show/media")).rename("012_Concert", "012_Tour");
    EXPECT_TRUE(waitFor([&] { return manager.library.libraryName(12) == "012_Tour"; }));
    EXPECT_TRUE(waitFor(
        [&] { return manager.library.filePath(12, 8) == QString(other).replace("Concert", "Tour"); }));
}

TEST_F(MediaManagerTest, TellsWhenALibraryComesLaterThanTheServer)
{
    QDir folders(data.path("show/media"));
    ASSERT_TRUE(folders.rename("012_Concert", "../away"));
    MediaManager manager(60000);
    manager.start();
    manager.writeMediaLibrary();
    ASSERT_TRUE(waitFor([&] { return data.read("show/media/index.csv").startsWith("0,0,none"); }));
    EXPECT_EQ(manager.library.filePath(12, 7), "");
    bool isTold = false;
    // Who gets the signal may read the library at once, so it counts only if the film's path is
    // there by then.
    QObject::connect(&manager, &MediaManager::libraryChanged,
                     [&] { isTold = !manager.library.filePath(12, 7).isEmpty(); });
    ASSERT_TRUE(folders.rename("../away", "012_Concert"));
    EXPECT_TRUE(waitFor([&] { return isTold; }, 20000));
}

// After an ordinary evening, nothing has to be written when it comes.
TEST_F(MediaManagerTest, TellsWhenTheWholeDiskComesLaterThanTheServer)
{
    {
        // Its end leaves an index that needs no change, so the second manager can't rely on a
        // write to notice the disk.
        MediaManager manager(60000);
        manager.start();
        manager.writeMediaLibrary();
    }
    QDir show(data.path("show"));
    ASSERT_TRUE(show.rename("media", "away"));
    MediaManager manager(50);
    int told = 0;
    QObject::connect(&manager, &MediaManager::libraryChanged, &manager, [&] { ++told; });
    manager.start();
    waitFor([] { return false; }, 200);
    // rmdir succeeds only for an empty folder. So this asserts that the manager has made the
    // missing one anew and has put no index into it.
    ASSERT_TRUE(show.rmdir("media"));
    ASSERT_TRUE(show.rename("away", "media"));
    ASSERT_TRUE(waitFor([&] { return !manager.library.filePath(12, 7).isEmpty(); }));
    EXPECT_TRUE(waitFor([&] { return told > 0; }));
}

TEST_F(MediaManagerTest, WhatHasComeDuringARebuildStays)
{
    MediaManager manager(60000);
    manager.start();
    data.write("show/media/012_Concert/009_words.txt", "Good evening");
    const auto isThere = [&] { return !manager.library.filePath(12, 9).isEmpty(); };
    manager.findNewMedia();
    manager.findNewMedia(); // now nobody is writing it any more
    ASSERT_TRUE(waitFor(isThere));
    // A rebuilt index that was begun before the text came and doesn't know of it.
    data.write("show/media/index.csv.tmp", sunset + rain);
    // One of one done ends the job, at which the manager takes over the file.
    manager.statusSender.progress(1, 1, {});
    EXPECT_TRUE(waitFor([&] { return !data.has("show/media/index.csv.tmp"); }));
    EXPECT_TRUE(waitFor(isThere));
}

TEST_F(MediaManagerTest, NewMediaCanBePlayedWhileAFilmIsConverted)
{
    MediaManager manager(50);
    int told = 0;
    QObject::connect(&manager, &MediaManager::libraryChanged, &manager, [&] { ++told; });
    manager.start();
    // None of one done: a conversion now counts as running until progress(1, 1) below.
    manager.statusSender.progress(0, 1, {});
    QElapsedTimer clock;
    clock.start();
    constexpr uint32_t texts = 30;
    for (uint32_t i = 1; i <= texts; ++i) {
        data.write(QString::asprintf("show/media/014_Texts/%03d_words.txt", i), "Good evening");
        waitFor([] { return false; }, 50);
    }
    EXPECT_TRUE(waitFor([&] { return manager.library.elementCount(14) == texts; }));
    // About one signal a second, and two to spare. Thirty texts at 50 milliseconds take 1.5
    // seconds or more; with 1500 the division gives 1, so 3 signals may come, not 30.
    EXPECT_LE(told, clock.elapsed() / 1000 + 2) << "consoles can't read so many lists";
    EXPECT_FALSE(data.has("thumbs/local/thumb_txt.jpg")) << "that can wait";
    manager.statusSender.progress(1, 1, {});
    EXPECT_TRUE(waitFor([&] { return data.has("thumbs/local/thumb_txt.jpg"); }));
}

TEST_F(MediaManagerTest, AFilmThatAnOlderOneReplacesTakesItsNameAlong)
{
    // The name is just the one from the file, so it isn't the user's and may change with the film.
    // A name that the user chose would stay.
    data.write("show/media/index.csv", QByteArray(sunset).replace("Clip 7", "sunset.mp4"));
    MediaManager manager(50);
    manager.start();
    const QString other = data.path("show/media/012_Concert/007_dawn.mp4");
    QFile::rename(data.path("show/media/012_Concert/007_sunset.mp4"), other);
    ASSERT_TRUE(waitFor([&] { return manager.library.filePath(12, 7) == other; }));
    EXPECT_EQ(manager.library.entry(12, 7)->name, "dawn.mp4");
}

TEST_F(MediaManagerTest, MakesUpForAJobThatWasStopped)
{
    constexpr int texts = 6;
    for (int i = 1; i <= texts; ++i)
        data.write(QString::asprintf("show/media/014_Texts/%03d_words.txt", i), "Good evening");
    MediaManager manager(50);
    int stops = 0;
    QObject::connect(&manager.statusSender, &ThreadStatusSender::progressSignal, [&](size_t done) {
        // The first two jobs to reach their second step are stopped there; later ones are counted
        // but run on.
        if (done == 2 && ++stops <= 2)
            manager.stopConversion();
    });
    manager.start();
    // Each new thumbnail raises the serial.
    const auto allHaveThumbnails = [&](uint32_t serial) {
        for (uint32_t i = 1; i <= texts; ++i)
            if (manager.library.entry(14, i)->serial < serial)
                return false;
        return true;
    };
    // The serials begin with 1, so 2 means that each of the six got its thumbnail in spite of the
    // stops.
    EXPECT_TRUE(waitFor([&] { return allHaveThumbnails(2); }));
    EXPECT_GE(stops, 2);
    for (int i = 0; i < 2; ++i) {
        // A leftover that goes when the folder is cleared, so its end shows that the rebuild has
        // begun. The second round shows that it works more than once.
        data.write("thumbs/local/old", "");
        manager.rebuildThumbnails();
        EXPECT_TRUE(waitFor([&] { return !data.has("thumbs/local/old"); }));
        EXPECT_TRUE(waitFor([&] { return data.has("thumbs/local/thumb_txt.jpg"); }));
    }
}

TEST_F(MediaManagerTest, ConvertsWhatCameWhileNoServerRan)
{
    statusFileWasRead = true;
    const auto arrive = [this](const QString &name) {
        data.write("convert/014_Texts/" + name, "Good evening");
        // Over eleven days (1,000,000 / 86,400 = 11.6), so a search for recent dates would find
        // none of them.
        setAge(data.path("convert/014_Texts/" + name), 1'000'000); // file managers keep a file's date
    };
    const auto texts = [this] { return QDir(data.path("show/media/014_Texts")).entryList(QDir::Files); };
    const auto runUntilKnown = [this](const QByteArray &name) {
        // The manager ends with the lambda, so each call is one evening of the server, with the
        // files on disk as its only memory.
        MediaManager manager(50);
        manager.start();
        // With its size: until it is converted, it has none there.
        EXPECT_TRUE(waitFor([&] { return data.read(".converted_media").contains(" 12 014_Texts/" + name); }))
            << name.constData();
    };
    // There is no record yet, and the first run notes a source as old as this without converting
    // it.
    arrive("001_of_an_older_server.txt");
    runUntilKnown("001_of");
    EXPECT_EQ(texts(), QStringList());
    // As old as the first one, but now there is a record and this isn't in it, which makes it due.
    arrive("002_new.txt");
    runUntilKnown("002_new");
    EXPECT_EQ(texts(), QStringList("002_new.txt"));
    QFile::remove(data.path("show/media/014_Texts/002_new.txt"));
    arrive("003_newer.txt");
    runUntilKnown("003_newer");
    EXPECT_EQ(texts(), QStringList("003_newer.txt")) << "what the user took out stays out";
    // The dates change for three sources at once, their sizes don't, and this mustn't make the old
    // ones due: 001 and 002 stay without a film.
    for (const QString &name : QDir(data.path("convert/014_Texts")).entryList(QDir::Files))
        setAge(data.path("convert/014_Texts/" + name), 100); // the data directory was copied
    arrive("004_newest.txt");
    runUntilKnown("004_newest");
    EXPECT_EQ(texts(), QStringList({"003_newer.txt", "004_newest.txt"}));
}

// After a night with an older server, or where a show's folder was put away for a while.
TEST_F(MediaManagerTest, WhatTheLibraryHasIsNotConvertedAnewForWantOfARecord)
{
    const auto write = [this](const QString &name, const QByteArray &text, int age) {
        data.write(name, text);
        setAge(data.path(name), age);
    };
    // This film is 100 seconds old and its source 200, so it counts as made from it. The next one
    // is 300 seconds old, older than its source, and has to be made anew.
    write("show/media/014_Texts/001_carmen.txt", "converted", 100);
    write("show/media/014_Texts/002_late.txt", "converted", 300);
    for (const char *name : {"001_carmen.txt", "002_late.txt", "003_new.txt"})
        write(QString("convert/014_Opera/") + name, "source", 200);
    // Of two shows with the same names, one was converted and the other has just come.
    write("convert/014_Opera/004_intro.txt", "opera", 200);
    write("convert/014_Ballet/004_intro.txt", "ballet", 200);
    // By its date this film is newer than both sources. Only the record below tells that it comes
    // from the opera, which leaves the ballet to be converted.
    write("show/media/014_Texts/004_intro.txt", "opera", 100);
    const FileStamp opera = FileStamp::of(data.path("convert/014_Opera/004_intro.txt"));
    data.write(".converted_media",
               QString("%1 %2 014_Opera/004_intro.txt\n").arg(opera.time).arg(opera.size).toUtf8());
    MediaManager manager(50);
    manager.start();
    ASSERT_TRUE(waitFor([&] { return data.has("show/media/014_Texts/003_new.txt"); }));
    EXPECT_EQ(data.read("show/media/014_Texts/002_late.txt"), "source");
    EXPECT_EQ(data.read("show/media/014_Texts/001_carmen.txt"), "converted");
    EXPECT_TRUE(waitFor([&] { return data.read("show/media/014_Texts/004_intro.txt") == "ballet"; }));
}

// The library has one film for both.
TEST_F(MediaManagerTest, OfTwoShowsWithTheSameNamesTheOneThatCameLastPlays)
{
    statusFileWasRead = true;
    const auto move = [this](const QString &from, const QString &to) {
        ASSERT_TRUE(QDir().rename(data.path(from), data.path(to)));
    };
    for (const char *show : {"Opera", "Ballet"}) {
        // Each source holds the name of its own show, which gives the film a content to tell them
        // by and the record a size: 5 for Opera, 6 for Ballet.
        data.write(QString("away/014_%1/001_intro.txt").arg(show), show);
        setAge(data.path(QString("away/014_%1/001_intro.txt").arg(show)), 1000);
    }
    data.write("show/media/014_Texts/002_other.txt", "");
    ASSERT_TRUE(QDir().mkpath(data.path("convert")));
    // An empty record is still a record, so an old source that isn't in it counts as new.
    data.write(".converted_media", "");
    const auto plays = [this](const QByteArray &show) {
        return waitFor([&] { return data.read("show/media/014_Texts/001_intro.txt") == show; });
    };
    const auto nextEvening = [&](const QByteArray &show) {
        MediaManager manager(50);
        manager.start();
        EXPECT_TRUE(plays(show)) << show.constData();
        const QByteArray name = " 014_" + show + "/001_intro.txt\n";
        // The record may come later than the film. A manager that ended in between would leave the
        // next evening with a wrong idea of what was converted.
        EXPECT_TRUE(waitFor(
            [&] { return data.read(".converted_media").contains(QByteArray::number(show.size()) + name); }));
    };
    move("away/014_Opera", "convert/014_Opera");
    nextEvening("Opera");
    move("convert/014_Opera", "away/014_Opera");
    move("away/014_Ballet", "convert/014_Ballet");
    nextEvening("Ballet");
    move("convert/014_Ballet", "away/014_Ballet");
    move("away/014_Opera", "convert/014_Opera");
    nextEvening("Opera");
    move("away/014_Ballet", "convert/014_Ballet");
    nextEvening("Ballet");

    MediaManager manager(50);
    int converted = 0;
    QObject::connect(&manager, &MediaManager::conversionProgress, &manager,
                     [&](int, int, double progress) { converted += progress == 1; });
    manager.start();
    waitFor([] { return false; }, 200);
    manager.restartConversion();
    ASSERT_TRUE(waitFor([&] { return converted > 0; }));
    waitFor([] { return false; }, 300);
    EXPECT_EQ(converted, 1) << "the opera would be on the stage meanwhile";
    EXPECT_TRUE(plays("Ballet"));
}

TEST_F(MediaManagerTest, AShowThatIsPutAwayAndBackTakesNoNumber)
{
    const auto arrive = [this](const QString &name) {
        data.write("convert/" + name, "film");
        setAge(data.path("convert/" + name), 1000);
    };
    MediaManager manager(50);
    const auto calls = [&](const QString &film) {
        return waitFor([&] { return manager.library.filePath(14, 1).endsWith(film); });
    };
    const auto isKnown = [this](bool known) {
        return waitFor([&] { return data.read(".converted_media").contains("/001_aria.txt\n") == known; });
    };
    manager.start();
    waitFor([&] { return data.has(".converted_media"); });
    arrive("014_Opera/001_aria.txt");
    ASSERT_TRUE(calls("001_aria.txt"));
    arrive("014_Ballet/001_swan.txt");
    ASSERT_TRUE(calls("001_swan.txt"));
    // The record has to lose the opera and gain it again before the number is looked at; else the
    // manager might not have noticed the move.
    ASSERT_TRUE(QDir().rename(data.path("convert/014_Opera"), data.path("away")));
    ASSERT_TRUE(isKnown(false));
    ASSERT_TRUE(QDir().rename(data.path("away"), data.path("convert/014_Opera")));
    ASSERT_TRUE(isKnown(true));
    waitFor([] { return false; }, 1000);
    EXPECT_TRUE(calls("001_swan.txt"));

    // Another film with an old date and this name isn't the one that was there.
    QFile::remove(data.path("convert/014_Opera/001_aria.txt"));
    ASSERT_TRUE(isKnown(false));
    arrive("014_Opera/001_aria.txt");
    // Name and size are as before, only the date differs: 5000 seconds instead of 1000.
    setAge(data.path("convert/014_Opera/001_aria.txt"), 5000);
    EXPECT_TRUE(calls("001_aria.txt"));

    // The disk was full when this version came, and the film is one of before.
    const QString film = manager.library.filePath(14, 1);
    ASSERT_TRUE(isKnown(true));
    ASSERT_TRUE(QDir().rename(data.path("convert/014_Opera"), data.path("away")));
    ASSERT_TRUE(isKnown(false));
    // Older now than its source, 9000 against 5000 seconds, so it can't have been made from it.
    // The age below falls under 9000 only if the film is written again.
    setAge(film, 9000);
    ASSERT_TRUE(QDir().rename(data.path("away"), data.path("convert/014_Opera")));
    EXPECT_TRUE(
        waitFor([&] { return QFileInfo(film).lastModified().secsTo(QDateTime::currentDateTime()) < 9000; }));
}

// In one step, as a server makes a missing folder anew at any time.
static bool exchange(const QString &one, const QString &other)
{
    // Both have to exist, but they may be of different kinds, so a folder can change places with a
    // plain file.
    return renameat2(AT_FDCWD, QFile::encodeName(one).constData(), AT_FDCWD,
                     QFile::encodeName(other).constData(), RENAME_EXCHANGE) == 0;
}

TEST_F(MediaManagerTest, AVersionThatFailedIsConvertedWhenItIsBroughtAgain)
{
    const QString film = "show/media/014_Texts/001_evening.txt", source = "convert/014_Texts/001_evening.txt";
    const QString away = data.path("away"), thumbs = data.path("thumbs"), there = data.path(source);
    auto manager = std::make_unique<MediaManager>(50);
    manager->start();
    ASSERT_TRUE(waitFor([&] { return data.has(".converted_media"); }));
    for (const bool restarts : {false, true}) {
        const QByteArray text = restarts ? "Good night" : "Good day";
        data.write(film, "Good evening"); // younger than the version that comes
        data.write("away", "no folder");
        // thumbs is now a plain file, so nothing can be written into it and the conversion fails.
        ASSERT_TRUE(exchange(thumbs, away));
        data.write(source, text);
        // Each round brings a version of another size and date, so the failure of the first isn't
        // taken for that of the second.
        setAge(there, restarts ? 1000 : 2000);
        const auto isNoted = [&](const QByteArray &line) {
            return data.read(".converted_media").contains(line);
        };
        const QByteArray size = ' ' + QByteArray::number(text.size()) + " 014_Texts/001_evening.txt\n";
        // A failed version is put on record with its size too: 8 for Good day, 10 for Good night.
        ASSERT_TRUE(waitFor([&] { return isNoted(size); }));
        EXPECT_EQ(data.read(film), "Good evening");
        ASSERT_TRUE(exchange(thumbs, away));
        QFile::remove(away);
        if (restarts) {
            // The old manager has to end before the next is made; a plain assignment would make
            // the new one first.
            manager.reset();
            manager = std::make_unique<MediaManager>(50);
            manager->start();
            waitFor([] { return false; }, 500);
        }
        ASSERT_TRUE(QFile::rename(there, away));
        // The absence has to be noticed, or a quick return would look as if nothing had happened.
        ASSERT_TRUE(waitFor([&] { return !isNoted(size); }));
        ASSERT_TRUE(QFile::rename(away, there));
        EXPECT_TRUE(waitFor([&] { return data.read(film) == text; })) << restarts;
        ASSERT_TRUE(waitFor([&] { return isNoted(size); })); // the thumbnail comes after the film
        QFile::remove(there);
        ASSERT_TRUE(waitFor([&] { return !isNoted(size); }));
    }
}

TEST_F(MediaManagerTest, WhatWaitedForItsConversionIsConvertedByTheNextRun)
{
    const QString film = "show/media/014_Texts/001_evening.txt", source = "convert/014_Texts/001_evening.txt";
    data.write(film, "Good evening");
    {
        MediaManager manager(50);
        manager.start();
        waitFor([&] { return data.has(".converted_media"); });
        data.write(source, "Good night"); // it could still grow
        waitFor([&] { return data.read(".converted_media").contains("001_evening"); }, 2000);
    }
    // The source is now finished, and older than the film written above. By dates alone the film
    // would pass as up to date; the record of the last run is what makes the source due.
    setAge(data.path(source), 1000);
    MediaManager manager(50);
    manager.start();
    EXPECT_TRUE(waitFor([&] { return data.read(film) == "Good night"; }));
}

TEST_F(MediaManagerTest, FilmsAreNotConvertedAnewWhenTheirDiskWasOut)
{
    statusFileWasRead = true;
    ASSERT_TRUE(QDir().mkpath(data.path("disk")));
    // convert is a link, so moving disk away leaves it pointing nowhere, much as when a disk is
    // pulled out.
    ASSERT_TRUE(QFile::link(data.path("disk"), data.path("convert")));
    const auto arrive = [this](const QString &name) {
        data.write("disk/014_Texts/" + name, "Good evening");
        setAge(data.path("disk/014_Texts/" + name), 1000);
    };
    const auto isConverted = [this](const QString &name) {
        return waitFor([&] { return data.has("show/media/014_Texts/" + name); });
    };
    const auto move = [this](const char *from, const char *to) {
        ASSERT_TRUE(QDir().rename(data.path(from), data.path(to)));
        waitFor([] { return false; }, 200);
    };
    arrive("001_deleted.txt");
    {
        MediaManager manager(50);
        manager.start();
        ASSERT_TRUE(waitFor([&] { return data.read(".converted_media").contains("001_deleted"); }));
    }
    move("disk", "out");
    MediaManager manager(50);
    manager.start();
    // In the first round the manager has started without the disk, in the second it has lost it
    // while running.
    for (const char *name : {"002_first.txt", "003_second.txt"}) {
        waitFor([] { return false; }, 200);
        move("out", "disk");
        arrive(name);
        EXPECT_TRUE(isConverted(name));
        waitFor([&] { return data.read(".converted_media").contains(name); });
        move("disk", "out");
    }
    // Its source went and came back with the disk, which mustn't count as a new arrival.
    EXPECT_FALSE(data.has("show/media/014_Texts/001_deleted.txt"));
}

TEST_F(MediaManagerTest, WhatFailsWhileADiskIsOutIsMadeWhenItIsBack)
{
    // Once with the disk of the sources and once with that of the films.
    for (const char *folder : {"convert", "show/media"}) {
        const QString place = data.path(folder), disk = data.path("disk"), out = data.path("out");
        data.write("convert/014_Texts/001_broken.mov", "no film");
        // The text is the folder's name, so the film of the second round can't be taken for one
        // left by the first.
        data.write("convert/014_Texts/002_evening.txt", folder);
        for (const char *name : {"001_broken.mov", "002_evening.txt"})
            setAge(data.path("convert/014_Texts/") + name, 1000);
        data.write(".converted_media",
                   "0 -1 /\n0 -1 014_Texts/001_broken.mov/\n0 -1 014_Texts/002_evening.txt/\n");
        ASSERT_TRUE(QDir().rename(place, disk));
        ASSERT_TRUE(QFile::link(disk, place));

        MediaManager manager(50);
        QStringList errors;
        QObject::connect(&manager.statusSender, &ThreadStatusSender::errorSignal, &manager,
                         [&](const QString &text) { errors += text; });
        bool isOut = false;
        QObject::connect(&manager.statusSender, &ThreadStatusSender::progressSignal, &manager, [&] {
            if (!std::exchange(isOut, true)) { // the second file still waits
                EXPECT_TRUE(QDir().rename(disk, out));
            }
        });
        manager.start();
        ASSERT_TRUE(waitFor([&] { return errors.contains("Media conversion complete with errors"); }));
        ASSERT_TRUE(QDir().rename(out, disk));
        EXPECT_TRUE(waitFor([&] { return data.read("show/media/014_Texts/002_evening.txt") == folder; }));
        // "no film" has 7 bytes: the broken source is on record with its size.
        EXPECT_TRUE(
            waitFor([&] { return data.read(".converted_media").contains(" 7 014_Texts/001_broken"); }));
        waitFor([] { return false; }, 500);
        EXPECT_LE(errors.filter("Couldn't open").size(), 2) << "it isn't the disk's fault";
        // This removes the link and not what it points to; the folder then goes back to its place
        // for the next round.
        ASSERT_TRUE(QFile::remove(place));
        ASSERT_TRUE(QDir().rename(disk, place));
    }
}

TEST_F(MediaManagerTest, AMountPointWithoutItsDiskTakesNoFilms)
{
    const QByteArray place = QFile::encodeName(data.path("show/media"));
    for (int i = 0; i < 2; ++i) {
        ASSERT_EQ(mount("none", place, "tmpfs", 0, nullptr), 0) << "needs tools/stage";
        EXPECT_TRUE(newMediaCanBeListed());
        ASSERT_EQ(umount(place), 0);
        // The folder beneath is there again and even holds the fixture's index, so its existence
        // alone can't be what decides.
        EXPECT_FALSE(newMediaCanBeListed());
    }
}

TEST_F(MediaManagerTest, ANumberKeepsItsFilmWhenAllAreConvertedAnew)
{
    statusFileWasRead = true;
    const QStringList names = {"001_a.txt", "001_b.txt", "001_c.txt"};
    for (const QString &name : names) {
        data.write("convert/014_Texts/" + name, "source");
        setAge(data.path("convert/014_Texts/" + name), 1000);
        data.write("show/media/014_Texts/" + name, "film");
        setAge(data.path("show/media/014_Texts/" + name), 500);
    }
    // Three films have number 1 and the same age; only this line says that it is 001_b.txt.
    data.write("show/media/index.csv", "14,1,thumb_txt.jpg,b,1,1,1,0,001_b.txt,1\n");
    MediaManager manager(50);
    const QString called = data.path("show/media/014_Texts/001_b.txt");
    QStringList others;
    QObject::connect(&manager, &MediaManager::libraryChanged, &manager, [&] {
        // Catches a number that strays even for a moment, since each signal is looked at and not
        // just the end.
        if (manager.library.filePath(14, 1) != called)
            others += manager.library.filePath(14, 1);
    });
    manager.start();
    waitFor([&] { return data.read(".converted_media").contains("001_c"); });
    manager.restartConversion();
    for (const QString &name : names)
        EXPECT_TRUE(waitFor([&] { return data.read("show/media/014_Texts/" + name) == "source"; }));
    waitFor([] { return false; }, 1500);
    EXPECT_EQ(others, QStringList());
    manager.rebuildIndex(); // which takes the youngest
    waitFor([] { return false; }, 1500);
    EXPECT_EQ(manager.library.filePath(14, 1), called);

    // Without its source, b keeps its old film while a and c are made anew. It is then the oldest
    // of the three, and a choice by date would drop it.
    QFile::remove(data.path("convert/014_Texts/001_b.txt"));
    const FileStamp last = FileStamp::of(data.path("show/media/014_Texts/001_c.txt"));
    manager.restartConversion();
    ASSERT_TRUE(waitFor([&] { return FileStamp::of(data.path("show/media/014_Texts/001_c.txt")) != last; }));
    waitFor([] { return false; }, 500);
    manager.rebuildIndex();
    waitFor([] { return false; }, 1500);
    EXPECT_EQ(manager.library.filePath(14, 1), called);
}

TEST_F(MediaManagerTest, RemembersWhatWasConvertedWhileTheOutputWasHidden)
{
    data.write("convert/014_Texts/001_evening.txt", "Good evening");
    setAge(data.path("convert/014_Texts/001_evening.txt"), 60);
    MediaManager manager(50);
    // Stops the manager at the first sign of progress, while the conversion may still have work to
    // do; its result has to reach the record all the same.
    QObject::connect(&manager, &MediaManager::conversionProgress, [&manager] { manager.stop(); });
    manager.start();
    EXPECT_TRUE(waitFor([&] { return data.read(".converted_media").contains(" 12 014_Texts/001_evening"); }));
}

TEST_F(MediaManagerTest, LosesNothingAtItsEnd)
{
    {
        MediaManager manager(60000);
        manager.start();
        manager.updateThumbnailSerial(12, 7);
        manager.recordText("Good night");
        manager.assignRecording(12, 9);
        // Nothing is waited for here, so what is still to be done must be finished as the manager
        // ends.
        manager.updateThumbnailSerial(12, 8);
    }
    const MediaLibrary again(index);
    EXPECT_EQ(again.entry(12, 7)->serial, 2u);
    EXPECT_EQ(again.entry(12, 8)->serial, 2u);
    EXPECT_EQ(again.entry(12, 9)->name, "User_text");
}

TEST_F(MediaManagerTest, TakesWhatConversionsLeave)
{
    MediaManager manager(60000);
    int pauses = 0, goesOn = 0;
    QObject::connect(&manager, &MediaManager::stopWatchingThumbs, [&] { ++pauses; });
    QObject::connect(&manager, &MediaManager::startWatchingThumbs, [&] { ++goesOn; });
    EXPECT_TRUE(newMediaCanBeListed());
    EXPECT_FALSE(data.has("show/media/index.csv.part"));
    // Both lines gather in index.csv.part until a job ends.
    EXPECT_TRUE(listNewMedia(makeMedia(data, "013_New", "001_a.mp4")));
    EXPECT_TRUE(listNewMedia(makeMedia(data, "013_New", "002_b.mp4")));

    // Two of three done: the job runs on, the watching of thumbnails pauses and the new lines
    // aren't taken yet.
    manager.statusSender.progress(2, 3, {});
    EXPECT_EQ(pauses, 1);
    EXPECT_EQ(manager.library.elementCount(13), 0u);
    manager.statusSender.progress(3, 3, {});
    EXPECT_EQ(goesOn, 1);
    EXPECT_TRUE(waitFor([&] { return !data.has("show/media/index.csv.part"); }));
    EXPECT_EQ(manager.library.elementCount(13), 2u);
    EXPECT_EQ(MediaLibrary(index).elementCount(13), 2u);

    // An empty list is refused, or a rebuild that found nothing would clear the library.
    EXPECT_FALSE(writeRebuiltIndex({}));
    manager.statusSender.progress(0, 0, {});
    EXPECT_EQ(goesOn, 2) << "a job that had nothing to do has ended too";
    // 12/7 and 12/8 from the fixture, 13/1 and 13/2 from the lines above.
    EXPECT_EQ(manager.library.elementIds().size(), 4);

    // A rebuilt index takes the place of the old one, unlike the lines above, which add to it. So
    // library 13 goes, and 4 elements become 2.
    EXPECT_TRUE(writeRebuiltIndex({QByteArray(sunset).replace("Clip 7", "sunset.mp4"), rain}));
    manager.statusSender.progress(2, 2, {});
    EXPECT_TRUE(waitFor([&] { return !data.has("show/media/index.csv.tmp"); }));
    EXPECT_EQ(manager.library.elementIds().size(), 2);
    EXPECT_EQ(MediaLibrary(index).elementIds().size(), 2);
    EXPECT_EQ(MediaLibrary(index).entry(12, 7)->name, "Clip 7") << "the user's name, not that of the file";

    EXPECT_TRUE(listNewMedia(makeMedia(data, "013_New", "003_c.mp4")));
    manager.start();
    EXPECT_TRUE(waitFor([&] { return manager.library.elementIds().size() == 3; }))
        << "the program may have been ended before";
}

TEST_F(MediaManagerTest, ConvertsOnlyIntoLibrariesOfTheUser)
{
    MediaManager manager(60000);
    QStringList errors;
    QObject::connect(&manager.statusSender, &ThreadStatusSender::errorSignal,
                     [&](const QString &text) { errors += text; });
    QList<QFileInfo> files;
    // In turn: a library below 10, a folder name that differs from the library's own, a new
    // library, a file without a folder, and a library number that is refused too. No such files
    // are made, as their paths are enough for the list.
    for (const char *name : {"005_Basic/001_clip.mp4", "012_Other/001_a.mp4", "020_New/002_-y \"x\".mp4",
                             "003_c.mp4", "300_Far/001_d.mp4"})
        files += QFileInfo(data.path("convert/") + name);
    const QList<ConversionInfo> list = manager.conversionList(files);
    ASSERT_EQ(list.size(), 2);
    EXPECT_EQ(list[0].libraryFolder, "012_Concert") << "the library's own folder";
    EXPECT_EQ(list[1].libraryFolder, "020_New");
    EXPECT_EQ(list[1].element, 2);
    ASSERT_EQ(errors.size(), 3);
    EXPECT_EQ(errors[0], "Ignoring '001_clip.mp4' in library 5: user libraries start at 10");
    EXPECT_EQ(errors[1], "Library/element (0/3) invalid for " + files[3].filePath());
}

TEST_F(MediaManagerTest, FilesSnapshotsAndTextsAsMedia)
{
    const LogCapture log;
    MediaManager manager(60000);
    QWindow window;
    window.resize(800, 600);
    manager.setVideoWindow(&window, [&](const QString &image, const QString &thumbnail) {
        // Both come with later pictures.
        QTimer::singleShot(20, &window, [=, this] { data.write(image, "picture"); });
        // The thumbnail comes 180 milliseconds after the picture, so the manager has to wait for
        // both. The names are captured by value, since the references may be gone when the timers
        // fire.
        QTimer::singleShot(200, &window, [=, this] { data.write(thumbnail, "small picture"); });
    });
    manager.snapshotOutput();
    manager.assignRecording(12, 9);
    EXPECT_TRUE(waitFor([&] { return !manager.library.filePath(12, 9).isEmpty(); }));
    EXPECT_EQ(manager.library.filePath(12, 9), data.path("show/media/012_Concert/009_snapshot.png"));
    // The width is the window's. The file itself holds only the word picture.
    EXPECT_EQ(manager.library.entry(12, 9)->width, 800);
    EXPECT_TRUE(data.has("thumbs/local/thumb_012_009.jpg"));
    EXPECT_TRUE(
        waitFor([&] { return MediaLibrary(index).filePath(12, 9) == manager.library.filePath(12, 9); }));

    manager.assignRecording(12, 10);
    EXPECT_TRUE(waitFor([&] { return log.lines().contains("No snapshot pending for (12/10)"); }));

    manager.recordText("Good evening");
    manager.assignRecording(14, 3);
    const QString text = data.path("show/media/014/003_User_text.txt");
    EXPECT_TRUE(waitFor([&] { return manager.library.filePath(14, 3) == text; }));
    EXPECT_EQ(data.read("show/media/014/003_User_text.txt"), "Good evening");

    manager.recordText("Nowhere");
    manager.assignRecording(0, 300);
    EXPECT_TRUE(waitFor([&] { return log.lines().contains("Invalid index 0/300"); }));
    EXPECT_EQ(manager.library.elementIds().size(), 4);

    // A text that comes while a snapshot is being taken waits for it, and a flood of them is cut short.
    manager.snapshotOutput();
    manager.assignRecording(12, 20);
    manager.recordText("Later");
    manager.assignRecording(12, 21);
    for (int i = 0; i < 100; ++i)
        manager.assignRecording(12, 22);
    EXPECT_TRUE(waitFor([&] { return !manager.library.filePath(12, 21).isEmpty(); }));
    EXPECT_EQ(data.read("show/media/012_Concert/020_snapshot.png"), "picture");
    EXPECT_EQ(data.read("show/media/012_Concert/021_User_text.txt"), "Later");
    EXPECT_FALSE(log.lines().filter("Too many record commands").isEmpty());
}

TEST_F(MediaManagerTest, WaitsForASnapshotThatTakesLongToSave)
{
    MediaManager manager(60000);
    QWindow window;
    window.resize(800, 600);
    manager.setVideoWindow(&window, [&](const QString &image, const QString &thumbnail) {
        // With a single thread in the pool, the sleeper holds up whatever is queued there after
        // it, for 3.5 seconds.
        QThreadPool::globalInstance()->setMaxThreadCount(1);
        QThreadPool::globalInstance()->start([] { QThread::msleep(3500); }); // a slow disk
        for (const QString &name : {image, thumbnail})
            saveImageBesides(QImage(8, 6, QImage::Format_RGB32), data.path(name), [](bool) {});
    });
    manager.snapshotOutput();
    manager.assignRecording(12, 9);
    // 800 is the window's width and not the picture's, which is 8.
    EXPECT_TRUE(waitFor([&] { return manager.library.entry(12, 9)->width == 800; }, 20000));
}
