/*
 * Drives conversions on their own thread, and once the whole way from the dialog through the media
 * manager into the index. Jobs are queued from the test's thread, and what they report is
 * collected in `reports`. As the work goes on elsewhere, a test has to wait with waitFor, or stop
 * the worker and deliver the posted events, before it compares anything.
 */
#include "media/src/convert/conversion_worker_thread.h"

#include "media/src/library/index_exchange.h"
#include "media/src/manager/media_manager.h"
#include "media/src/shell/convert_media_dialog.h"
#include "tests/media/convert/converting.h"

#include <QListWidget>
#include <QPlainTextEdit>

namespace
{

using ConversionWorkerThreadTest = Converting;

QList<ConversionInfo> requestOf(const QString &path)
{
    return {ConversionInfo(QFileInfo(path))};
}

} // namespace

TEST_F(ConversionWorkerThreadTest, DoesOneJobAfterTheOther)
{
    data.write("convert/012_A/001_a.txt", "Texts need no program,");
    data.write("convert/012_A/002_b.txt", "which has to wait for those in a hurry.");
    ConversionWorkerThread worker(&reports);
    int thumbnails = 0;
    QObject::connect(&worker, &ConversionWorkerThread::thumbnailHasChanged, [&] { ++thumbnails; });
    worker.convert(requestOf(data.path("convert/012_A/001_a.txt")));
    worker.convert(requestOf(data.path("convert/012_A/002_b.txt")));
    worker.rebuildIndex();
    EXPECT_TRUE(waitFor([&] { return reports.texts.size() == 3; }, 60000));
    // Texts come in the order of the calls, so the jobs were done one by one.
    EXPECT_EQ(reports.texts,
              QStringList({"Media conversion complete", "Media conversion complete", "Index rebuilt"}));
    EXPECT_EQ(thumbnails, 2);
    // The list gathered by the two conversions and the index rebuilt from the folder must agree
    // byte for byte.
    EXPECT_EQ(data.read("show/media/index.csv.part"), data.read("show/media/index.csv.tmp"));
}

TEST_F(ConversionWorkerThreadTest, AStopDropsWhatWaits)
{
    data.write("convert/012_A/001_a.txt", "Good evening");
    const QString text = data.path("convert/012_A/001_a.txt");
    {
        ConversionWorkerThread worker(&reports);
        // Without this lock the first short text could be done, and the second begun, before the
        // stop comes.
        QMutexLocker holdsUpTheFirst(&newMediaListMutex);
        worker.convert(requestOf(text));
        worker.convert(requestOf(text));
        EXPECT_TRUE(waitFor([&] { return !reports.steps.isEmpty(); }, 60000));
        worker.stopConversion();
        holdsUpTheFirst.unlock();
        worker.stop();
        // Delivers what was posted to this thread, as no event loop runs here.
        QCoreApplication::sendPostedEvents();
        EXPECT_EQ(reports.texts.value(0), "Media conversion interrupted");
        EXPECT_EQ(reports.steps.filter("Converting").size(), 1);
    }
    EXPECT_FALSE(data.has("show/media/012_A/001_a.txt"));
}

TEST_F(ConversionWorkerThreadTest, TheDialogsChoiceCanBePlayed)
{
    data.write("anywhere/-my \"words\", all.txt", "Good evening");
    ConvertMediaDialog dialog(nullptr);
    dialog.setMediaList({data.path("anywhere/-my \"words\", all.txt")});
    // Rows count from 0: row 19 gives library 20, and item 6 below gives number 7.
    dialog.findChild<QListWidget *>("directoryList")->setCurrentRow(19);
    dialog.findChild<QPlainTextEdit *>("directoryNameText")->setPlainText("../Summer, Tour");
    dialog.findChild<QListWidget *>("fileList")->item(6)->setSelected(true);
    ASSERT_EQ(dialog.requests.size(), 1);

    MediaManager manager(60000);
    QVector<double> progress;
    QObject::connect(&manager, &MediaManager::conversionProgress,
                     [&](int, int, double part) { progress += part; });
    manager.start();
    manager.convertFiles(dialog.requests);
    // Slash, comma and blanks have become underscores, so the typed "../" can't lead out of the
    // media folder.
    const QString path = data.path("show/media/020_.._Summer__Tour/007_-my_\"words\"__all.txt");
    EXPECT_TRUE(waitFor([&] { return manager.library.filePath(20, 7) == path; }, 60000));
    EXPECT_TRUE(waitFor([&] { return !data.has("show/media/index.csv.part"); }));
    EXPECT_EQ(MediaLibrary(data.path("show/media/index.csv")).filePath(20, 7), path);
    EXPECT_EQ(progress, QVector<double>({0, 1}));
}
