/*
 * Watches a conversion folder while files are copied and renamed in it, and checks which films it
 * asks to have converted. Both tests collect the requests from mediaFound and wait until the
 * expected ones have come.
 */
#include "media/src/manager/convert_folder.h"

#include "media/src/library/media_library.h"
#include "tests/support/media_files.h"

#include <QSet>
#include <gtest/gtest.h>
#include <thread>

// File managers give a copy the date of its original, and the folder may be read at any time.
TEST(ConvertFolder, AFilmIsConvertedOnceWhenItsCopyGetsItsDate)
{
    const DataDirectory data;
    const MediaLibrary library(data.path("show/media/index.csv"));
    ConvertFolder folder(library, 1);
    QStringList asked;
    QObject::connect(&folder, &ConvertFolder::mediaFound, [&asked](const QList<ConversionInfo> &requests) {
        for (const ConversionInfo &request : requests)
            asked += request.file.fileName();
    });
    folder.start();
    constexpr int films = 100;
    std::thread copier([&data] {
        for (int i = 1; i <= films; ++i) {
            const QString film = QString::asprintf("convert/012_Concert/%03d_a.mp4", i);
            data.write(film, "film");
            // Leaves the fresh date visible for a moment, so the folder may be read before and
            // after the date changes.
            QThread::msleep(1);
            setAge(data.path(film), 1000);
        }
    });
    // Counts different films, so that double requests can't hide a missing one. An ASSERT here
    // could return before join(), and destroying a thread that is still joinable ends the program.
    EXPECT_TRUE(waitFor([&] { return QSet<QString>(asked.begin(), asked.end()).size() == films; }));
    copier.join();
    waitFor([] { return false; }, 100); // for the next look
    // A film asked for twice would make this more than 100.
    EXPECT_EQ(asked.size(), films);
}

// The film waits behind others while its folder gets another name.
TEST(ConvertFolder, AWaitingFilmIsAskedForInItsRenamedFolder)
{
    const DataDirectory data;
    const MediaLibrary library(data.path("show/media/index.csv"));
    ConvertFolder folder(library, 1);
    QString asked;
    QObject::connect(&folder, &ConvertFolder::mediaFound, [&asked](const QList<ConversionInfo> &requests) {
        asked = requests.last().file.dir().dirName();
    });
    folder.start();
    data.write("convert/012_Concert/001_a.mp4", "film");
    setAge(data.path("convert/012_Concert/001_a.mp4"), 1000);
    // The rename has to wait until the film was asked for under its old folder.
    ASSERT_TRUE(waitFor([&] { return asked == "012_Concert"; }));
    ASSERT_TRUE(QDir().rename(data.path("convert/012_Concert"), data.path("convert/012_Tour")));
    EXPECT_TRUE(waitFor([&] { return asked == "012_Tour"; }));
}
