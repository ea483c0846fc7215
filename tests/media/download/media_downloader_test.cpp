/*
 * Runs the offer and download of the basic media against a local HTTP server, then checks packing
 * and unpacking on their own. A test prepares the data directory and the server's answers, lets
 * offer() press the buttons, and waits until the download ends or asks something. What was
 * installed is judged by the files in the media folder, and the signals are counted in ends and
 * changes. These counters go on over several offers of one test.
 */
#include "media/src/download/media_downloader.h"

#include "media/src/download/zip.h"
#include "tests/support/boxes.h"
#include "tests/support/full_disk.h"
#include "tests/support/http_server.h"
#include "tests/support/log_capture.h"
#include "tests/support/source_tree.h"

#include <QDirIterator>
#include <QMessageBox>
#include <QProgressDialog>
#include <QRandomGenerator>
#include <QTimer>
#include <gtest/gtest.h>

namespace
{

QByteArray zlibStream(const QByteArray &bytes)
{
    return qCompress(bytes).mid(4); // Qt puts the length in front
}

struct BasicMedia : testing::Test {
    BasicMedia()
    {
        data.write("servers.txt", "download_server=10.77.0.2");
        QDir().mkpath(data.path("tmp"));
        qputenv("TMPDIR", data.path("tmp").toUtf8());
        // By default a file's content is the request that fetched it, so a test can tell which
        // download became which clip.
        server.answer = [this](const HttpServer::Request &request) {
            return special.value(request.line, HttpServer::file(zlibStream(request.line)));
        };
    }
    // Presses these buttons one after another. Gives the offer's main text.
    QString offer(const QStringList &buttons)
    {
        downloader = std::make_unique<MediaDownloader>([](QWidget *) {});
        QObject::connect(downloader.get(), &MediaDownloader::done, [this] { ++ends; });
        QObject::connect(downloader.get(), &MediaDownloader::mediaChanged, [this] { ++changes; });
        QStringList texts;
        QTimer user;
        // offerDownload() waits in its message box, so the timer has to press the buttons from
        // within. The first box gets the first button, the second box the second. The timer ends
        // with this function: boxes that come later are left to the test.
        QObject::connect(&user, &QTimer::timeout, [&] {
            if (const QMessageBox *box = shownBox<QMessageBox>()) {
                texts += box->text();
                pressButton(buttons.value(texts.size() - 1));
            }
        });
        user.start(10);
        downloader->offerDownload();
        return texts.join('|');
    }
    QStringList media() const
    {
        QStringList names;
        // Hidden files count too, so a leftover under a dotted name would show up. The last two
        // parts of the path are library folder and file.
        for (QDirIterator it(data.path("show/media"), QDir::Files | QDir::Hidden,
                             QDirIterator::Subdirectories);
             it.hasNext();)
            names += it.next().section('/', -2);
        names.sort();
        return names;
    }

    TwoHosts hosts;
    DataDirectory data;
    HttpServer server{hosts, "10.77.0.2"};
    QMap<QByteArray, HttpServer::Answer> special;
    // Declared after the server and the directory, so it is destroyed before them.
    std::unique_ptr<MediaDownloader> downloader;
    int ends = 0;
    int changes = 0;
};

TEST_F(BasicMedia, ACancelledDownloadIsTakenUpAgainInTheLibrariesOwnFolders)
{
    data.write("show/media/001_Basics/001_Test_card.png", "card");
    // The second download gets stuck halfway, which holds the progress at 2/5 until the test
    // cancels it.
    special["GET /files/Vendrel_2_3a.zip"] = HttpServer::half(QByteArray(100000, 'x'), true);
    EXPECT_TRUE(MediaDownloader::isWorthOffering());
    EXPECT_TRUE(offer({"Yes"}).contains("You do not have any media installed"));
    ASSERT_TRUE(waitFor([this] { return server.requests.size() == 2; }));
    EXPECT_EQ(shownBox<QProgressDialog>()->labelText(), "Downloading media file 2/5");
    ASSERT_TRUE(pressButton("Cancel"));
    // The finished clip stays and the test card gives way to it; nothing remains of the half one.
    EXPECT_EQ(media(), QStringList{"001_Basics/001_train.mp4"});
    EXPECT_TRUE(QDir(data.path("tmp")).isEmpty());

    special.clear();
    EXPECT_TRUE(MediaDownloader::isWorthOffering());
    EXPECT_TRUE(offer({"Yes"}).contains("You have 4 basic media file(s) missing"));
    ASSERT_TRUE(waitFor([this] { return ends == 2; }));
    EXPECT_EQ(media(), (QStringList{"001_Basics/001_train.mp4", "001_Basics/002_water.mp4",
                                    "002/001_flower.mp4", "002/002_berries.mp4", "002/003_cow.mp4"}));
    EXPECT_EQ(data.read("show/media/002/003_cow.mp4"), "GET /files/Vendrel_2_3a.zip");
    // Two before the cancelling and four after it: the installed clip isn't fetched again.
    EXPECT_EQ(server.requests.size(), 6);
    EXPECT_EQ(changes, 2);
    EXPECT_FALSE(MediaDownloader::isWorthOffering());
}

TEST_F(BasicMedia, ADamagedClipIsLeftOutAndAFailedDownloadEndsIt)
{
    data.write("show/media/003/036_Philips_PM5544.png", "card");
    special["GET /files/Vendrel_1_1a.zip"] = HttpServer::file(zlibStream(QByteArray(100000, 'x')).chopped(9));
    special["GET /files/Vendrel_2_3a.zip"] = HttpServer::file("", "404 Not Found");
    offer({"Yes"});
    ASSERT_TRUE(waitFor([] { return shownBox<QMessageBox>(); }));
    EXPECT_TRUE(shownBox<QMessageBox>()->text().startsWith(
        "001_train.mp4 couldn't be installed: what arrived is damaged, or another file\n"));
    ASSERT_TRUE(pressButton("OK"));
    ASSERT_TRUE(waitFor([this] { return ends == 1; }));
    // No clip was installed, so the test card takes its place.
    EXPECT_EQ(media(), (QStringList{"001/001_Test_card.png", "003/036_Philips_PM5544.png"}));
    EXPECT_EQ(server.requests.size(), 2);
    EXPECT_FALSE(shownBox<QDialog>());
}

TEST_F(BasicMedia, AClipWithoutRoomOnTheDiskIsNamedAtTheEnd)
{
    const FullDisk disk(50000);
    // Packed, these equal bytes are far smaller than the limit, so it is the unpacking that fails.
    special["GET /files/Vendrel_2_1a.zip"] = HttpServer::file(zlibStream(QByteArray(100000, 'x')));
    data.write("show/media/001/001_Test_card.png", "card");
    offer({"Yes"});
    ASSERT_TRUE(waitFor([this] { return ends == 1; }));
    EXPECT_EQ(shownBox<QMessageBox>()->text(), "001_flower.mp4 couldn't be installed: File too large");
    EXPECT_EQ(media(), (QStringList{"001/001_train.mp4", "001/002_water.mp4", "002/002_berries.mp4",
                                    "002/003_cow.mp4"}));
}

TEST_F(BasicMedia, NoInstallsTheTestPictureAndSkipDoesNothing)
{
    EXPECT_TRUE(offer({"No", "OK"}).contains("The installation appears to be broken"));
    const QString card = "show/media/003/036_Philips_PM5544.png";
    EXPECT_TRUE(QFile::exists(source_path("data/user/" + card))); // which each new installation has
    data.write(card, "card");
    offer({"Skip"});
    // Neither the No without a picture to copy nor the Skip has changed anything.
    EXPECT_EQ(changes, 0);
    offer({"No"});
    EXPECT_EQ(data.read("show/media/001/001_Test_card.png"), "card");
    EXPECT_EQ(changes, 1);
}

TEST_F(BasicMedia, ItIsNotOfferedWithoutAServerOrOverTheUsersOwnMedia)
{
    data.write("show/media/002_Mine/001_logo.png", "mine");
    EXPECT_FALSE(MediaDownloader::isWorthOffering());
    QFile::remove(data.path("show/media/002_Mine/001_logo.png"));
    // The user's file is gone by now, so the refusal must come from the missing servers.txt.
    QFile::remove(data.path("servers.txt"));
    EXPECT_FALSE(MediaDownloader::isWorthOffering());
}

TEST(Zip, FilesComeBackAsTheyWere)
{
    const DataDirectory data;
    QByteArray noise(3 * 16384, 0);
    // The fixed seed gives the same noise in each run; it hardly shrinks, unlike the million equal
    // bytes below.
    QRandomGenerator(1).generate(reinterpret_cast<quint32 *>(noise.begin()),
                                 reinterpret_cast<quint32 *>(noise.end()));
    for (const QByteArray &bytes : {QByteArray(""), noise, QByteArray(1'000'000, 'x') + noise.left(999)}) {
        data.write("in", bytes);
        ASSERT_TRUE(zip_compress_file(data.path("in"), data.path("packed")));
        ASSERT_TRUE(zip_unpack_file(data.path("packed"), data.path("new/out")));
        // Unpacking removes the packed file when it succeeds, and replaces the output of the round
        // before.
        EXPECT_TRUE(data.read("new/out") == bytes && !data.has("packed"));
    }
}

TEST(Zip, NoMoreComesOutThanIsAllowed)
{
    const DataDirectory data;
    QString problem;
    data.write("packed", zlibStream(QByteArray(100000, 'x')));
    EXPECT_FALSE(zip_unpack_file(data.path("packed"), data.path("out"), 99999, &problem));
    EXPECT_EQ(problem, "far more data than expected");
    // The limit itself is still allowed, and the refused file was kept for another try.
    EXPECT_TRUE(zip_unpack_file(data.path("packed"), data.path("out"), 100000));
}

TEST(Zip, WhatIsNoWholeStreamReplacesNothing)
{
    const DataDirectory data;
    data.write("out", "good");
    // The last one lacks one byte of the checksum, so the whole text can be decoded before the
    // fault shows. The old output may only be replaced after the end of the stream is checked.
    for (const QByteArray &bytes :
         {QByteArray(""), QByteArray("plain text"), zlibStream("some text").chopped(1)}) {
        const LogCapture log;
        data.write("packed", bytes);
        EXPECT_FALSE(zip_unpack_file(data.path("packed"), data.path("out")));
        EXPECT_EQ(log.lines(), QStringList{"invalid or incomplete deflate data"});
        EXPECT_TRUE(data.read("out") == "good" && data.has("packed"));
    }
}

} // namespace
