#include <QCryptographicHash>
#include <QMessageBox>
#include <QProgressDialog>
#include <gtest/gtest.h>

#include "engine/services/online/file_downloader.h"
#include "engine/services/online/http.h"
#include "tests/support/boxes.h"
#include "tests/support/http_server.h"
#include "tests/support/log_capture.h"

namespace
{

const QByteArray NEW_FILE = QByteArray("new ").repeated(50000);
const QString NEW_MD5 = QCryptographicHash::hash(NEW_FILE, QCryptographicHash::Md5).toHex();

struct Downloads : testing::Test {
    Downloads()
    {
        data.write("to/a", "old");
        QDir().mkpath(data.path("tmp"));
        qputenv("TMPDIR", data.path("tmp").toUtf8());
        server.answer = [this](const auto &) { return answer; };
        QObject::connect(&downloader, &FileDownloader::done, [this] { ++ends; });
        QObject::connect(&downloader, &FileDownloader::downloadedfile,
                         [this](QString path) { stored += path; });
    }
    void fetch(const QString &md5 = {}, bool temporary = false, const QString &url = "http://10.77.0.2/a")
    {
        downloader.addFile(url, data.path("to/a"), "A", NEW_FILE.size(), md5, temporary);
        downloader.start(false);
        ASSERT_TRUE(pressButton("Download"));
    }
    QString failure()
    {
        if (!waitFor([] { return shownBox<QMessageBox>(); }))
            return "no box";
        return shownBox<QMessageBox>()->text();
    }
    void expectOldFileAndOneEnd()
    {
        const auto filesIn = [this](const char *folder) {
            return QDir(data.path(folder)).entryList(QDir::Files | QDir::Hidden);
        };
        EXPECT_TRUE(waitFor([&] { return filesIn("to") == QStringList{"a"} && filesIn("tmp").isEmpty(); }));
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        EXPECT_EQ(std::exchange(ends, 0), 1);
        EXPECT_TRUE(stored.isEmpty());
        EXPECT_EQ(data.read("to/a"), "old");
        EXPECT_FALSE(shownBox<QDialog>());
    }

    TwoHosts hosts;
    DataDirectory data;
    HttpServer server{hosts, "10.77.0.2"};
    HttpServer::Answer answer = HttpServer::file(NEW_FILE);
    FileDownloader downloader;
    QStringList stored;
    int ends = 0;
};

TEST_F(Downloads, FilesArriveOneAfterAnother)
{
    downloader.addFile("http://10.77.0.2/b", data.path("to/b"), "B", 0, NEW_MD5, true);
    downloader.addFile("http://10.77.0.2/c", data.path("to/c"), "C", 0, QString(31, '0'), false);
    fetch(NEW_MD5.toUpper());
    ASSERT_TRUE(waitFor([this] { return ends; }));
    EXPECT_EQ(stored, (QStringList{data.path("to/b"), data.path("to/c"), data.path("to/a")}));
    EXPECT_TRUE(data.read("to/a") == NEW_FILE && data.read("to/b") == NEW_FILE);
    EXPECT_EQ(QDir(data.path("to")).entryList(QDir::Files).size(), 3);
}

TEST_F(Downloads, AScriptMaySendThemPackedAndCallThemHtml)
{
    answer = HttpServer::file(gzipped(NEW_FILE), "200 OK",
                              "Content-Encoding: gzip\r\nContent-Type: text/html\r\n");
    fetch(NEW_MD5);
    ASSERT_TRUE(waitFor([this] { return ends; }));
    EXPECT_TRUE(data.read("to/a") == NEW_FILE);
}

TEST_F(Downloads, BadAnswersKeepTheOldFile)
{
    const struct {
        HttpServer::Answer answer;
        const char *told;
    } cases[] = {
        {HttpServer::half(NEW_FILE, false), "closed"},
        {{"HTTP/1.0 200 OK\r\n\r\n"}, ""},
        {HttpServer::file(""), "nothing"},
        {HttpServer::file("moved", "302 Found", "Location: /b\r\n"), "302"},
        {HttpServer::file("gone", "404 Not Found"), "Not Found"},
        {HttpServer::file("<!-- --><!DOCTYPE html><title>Log in</title>"), "download:\nLog in\nSee log"},
        {HttpServer::file("\n<html><title>Hotel</title>" + NEW_FILE), "Hotel"},
        {HttpServer::file("<?xml version='1.0'?><!--" + NEW_FILE, "200 OK",
                          "Content-Type: application/xhtml+xml\r\n"),
         "There was a problem"},
        {HttpServer::file(gzipped(NEW_FILE).chopped(99), "200 OK", "Content-Encoding: gzip\r\n"), "damaged"},
        {HttpServer::half(NEW_FILE, true), "stopped"},
    };
    for (const auto &bad : cases) {
        SCOPED_TRACE(bad.told);
        answer = bad.answer;
        if (answer.stalls)
            http_stall_timeout_ms = 300;
        fetch();
        EXPECT_TRUE(failure().contains(bad.told)) << failure().toStdString();
        ASSERT_TRUE(pressButton("OK"));
        expectOldFileAndOneEnd();
    }
}

TEST_F(Downloads, APasswordInTheAddressIsNeitherToldNorLogged)
{
    const LogCapture log;
    answer = HttpServer::file("", "404 Not Found");
    fetch({}, false, "http://crew:s%40same@10.77.0.2/a");
    const QString told = failure() + log.lines().join('\n');
    EXPECT_TRUE(told.contains("10.77.0.2/a") && !told.contains("same")) << told.toStdString();
    ASSERT_TRUE(pressButton("OK"));
    expectOldFileAndOneEnd();
}

TEST_F(Downloads, LocalFilesAreNotFetched)
{
    fetch({}, false, "file:///proc/version");
    ASSERT_TRUE(pressButton("OK"));
    expectOldFileAndOneEnd();
}

TEST_F(Downloads, AWrongDigestIsOfferedAgain)
{
    fetch(QString(32, '0'));
    EXPECT_EQ(failure(), "Some files failed to download");
    ASSERT_TRUE(pressButton("Download"));
    EXPECT_EQ(failure(), "Some files failed to download");
    shownBox<QMessageBox>()->close();
    expectOldFileAndOneEnd();
    EXPECT_EQ(server.requests.size(), 2);
}

TEST_F(Downloads, ALastEntryWithoutATemporaryFileStillEnds)
{
    qputenv("TMPDIR", "/proc");
    fetch({}, true);
    EXPECT_EQ(failure(), "Some files failed to download");
    ASSERT_TRUE(pressButton("Cancel"));
    expectOldFileAndOneEnd();
}

TEST_F(Downloads, CancellingLeavesNothingBehind)
{
    answer = HttpServer::half(NEW_FILE, true);
    fetch({}, true);
    ASSERT_TRUE(waitFor([] { return shownBox<QProgressDialog>()->value() > 0; }));
    ASSERT_TRUE(pressButton("Cancel"));
    expectOldFileAndOneEnd();
}

} // namespace
