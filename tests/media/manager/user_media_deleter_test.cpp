/*
 * Runs a deleter over a small media tree and checks both what it reports and what it leaves on
 * disk. The index lists one system library and one user library, and one thumbnail of the latter
 * is made undeletable. The deleter's signals reach the test through a ThreadStatusSender and end
 * up in a single list, so their order is checked too.
 */
#include "media/src/manager/user_media_deleter.h"

#include "media/src/base/thread_status_sender.h"
#include "tests/support/media_files.h"

#include <gtest/gtest.h>

TEST(UserMediaDeleter, RemovesLibrariesOfTheUserAlone)
{
    const DataDirectory data;
    QByteArray index = makeMedia(data, "003_System", "001_a.mp4") +
                       makeMedia(data, "012_Concert", "007_b.mp4") +
                       makeMedia(data, "012_Concert", "008_c.mp4");
    // The row returned for this file is dropped. A handwritten one gives it thumb_txt.jpg instead,
    // which has to outlive the library.
    makeMedia(data, "012_Concert", "009_d.txt");
    data.write("thumbs/local/thumb_txt.jpg", "");
    index += "12,9,thumb_txt.jpg,Text,1,1,1,0,009_d.txt\n";
    data.write("show/media/index.csv", index);
    QFile::remove(data.path("thumbs/local/thumb_012_008.jpg"));
    data.write("thumbs/local/thumb_012_008.jpg/inside", ""); // can't be deleted like a file

    ThreadStatusSender receiver;
    QStringList reports;
    const auto note = [&](size_t done, size_t total, const QString &text) {
        reports += QString("%1/%2 %3").arg(done).arg(total).arg(text);
    };
    // With the receiver as context, the lambdas run in its thread, which is the test's, so reports
    // needs no lock.
    QObject::connect(&receiver, &ThreadStatusSender::progressSignal, &receiver, note);
    QObject::connect(&receiver, &ThreadStatusSender::errorSignal, &receiver,
                     [&](const QString &t) { reports += t; });
    QObject::connect(&receiver, &ThreadStatusSender::statusSignal, &receiver,
                     [&](const QString &t) { reports += t; });

    auto *deleter = new UserMediaDeleter(data.path("show/media/index.csv"), nullptr);
    deleter->connectTo(&receiver);
    deleter->start();
    EXPECT_TRUE(waitFor([&] { return reports.size() == 4; }));
    EXPECT_EQ(reports,
              QStringList({"1/1 Removing 012_Concert",
                           "Couldn't delete " + data.path("thumbs/local/thumb_012_008.jpg"),
                           "User media removed (with errors)", "1/1 User media removed (with errors)"}));
    EXPECT_TRUE(data.has("show/media/003_System/001_a.mp4") && data.has("thumbs/local/thumb_003_001.jpg"));
    EXPECT_TRUE(data.has("thumbs/local/thumb_txt.jpg"));
    EXPECT_FALSE(data.has("show/media/012_Concert") || data.has("thumbs/local/thumb_012_007.jpg"));
}
