/*
 * Runs the logger once with doubled start and stop calls and reads back what it wrote, to check
 * that repeated calls neither open another file nor repeat the closing line.
 */
#include "sceniva/scene/engine/log.h"

#include "engine/foundation/files/files.h"
#include "engine/foundation/host/host.h"
#include "tests/support/data_directory.h"

#include <QRegularExpression>
#include <gtest/gtest.h>

TEST(ScenivaLog, HoldsOneRunInOneFile)
{
    DataDirectory data;
    // Ends a logger that may already be running, so that the log begins in the directory set up
    // above.
    logger_stop();
    logger_start();
    logger_start();
    host_log_debug("%d heads", 3); // written although the level is off
    host_log_error(7, 0, 0, "no reply");
    logger_stop();
    logger_stop();
    // Comes after the stop and must leave no trace; the count of five lines below proves it.
    host_log_error(7, 0, 0, "too late");

    const QStringList files = fs_list_files(data.path("log"));
    ASSERT_EQ(files.size(), 1);
    const QString name = QFileInfo(files[0]).fileName();
    EXPECT_TRUE(
        name.contains(QRegularExpression("^rkvis_[0-9]{4}-[0-9]{2}-[0-9]{2}_[a-z]{3}(_[0-9]{2}){3}\\.log$")));
    const QByteArray text = data.read("log/" + name);
    // In the order of writing, since line i is matched with pattern i; the first letter is the
    // level.
    const char *expected[] = {"I .*Tolvane Sceniva starting at ..:..:..",
                              "I .*Requested new visualiser log at ", "D .*3 heads", "E .*no reply",
                              "I .*Stopping Sceniva logger at "};
    const QList<QByteArray> lines = text.trimmed().split('\n');
    ASSERT_EQ(lines.size(), 5);
    for (int i = 0; i < 5; ++i)
        EXPECT_TRUE(QString(lines[i]).contains(QRegularExpression(expected[i]))) << lines[i].constData();
}
