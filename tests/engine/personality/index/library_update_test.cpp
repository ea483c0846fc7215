// A newer fixture library, from its server into the patch.
#include <QCryptographicHash>
#include <QMessageBox>
#include <gtest/gtest.h>

#include "engine/foundation/host/variants.h"
#include "engine/patch/patching.h"
#include "engine/personality/index/index.h"
#include "engine/personality/index/pack.h"
#include "engine/personality/library/library.h"
#include "tests/support/boxes.h"
#include "tests/support/fixture.h"
#include "tests/support/http_server.h"
#include "tests/support/patch.h"

namespace
{

// Each test starts with one fixture, Acme Spot Wide, that exists only inside new.all, a packed
// library handed out by the test's own HTTP server. The index does not list it, so finding it
// later proves that the download arrived.
struct LibraryUpdate : testing::Test {
    LibraryUpdate()
    {
        Fixture("Acme", "Spot", "Wide").channel("Dimmer", ATTRIB_INTENSITY, CHAN_HTP).save();
        headlib_pack(data.path("show/heads/").toUtf8(), data.path("new.all").toUtf8());
        // The loose file has to go before the index is built, or the fixture would be listed
        // without a download.
        QFile::remove(data.path("show/heads/Acme_Spot_Wide.hed"));
        headidx_generate(1);
        data.write("servers.txt", "report_service=http://10.77.0.2/\nlibrary_server=10.77.0.3\n");
        // Reads new.all at each request, so a test can overwrite it after this setup and have the
        // new bytes served.
        library.answer = [this](const auto &) { return HttpServer::file(data.read("new.all")); };
    }
    void expectItCanBePatchedFrom()
    {
        const auto isListed = [] { return headidx_find_by_names("Acme", "Spot", "Wide") != nullptr; };
        ASSERT_FALSE(isListed());
        ASSERT_TRUE(pressButton("Download"));
        ASSERT_TRUE(waitFor(isListed));
        EXPECT_EQ(library.takeRequests(), QList<QByteArray>{"GET /heads.all"});
        char path[PATH_MAX];
        ASSERT_TRUE(pers_locate_hed_file("Acme_Spot_Wide", path, sizeof path));
        Personality *spot = pers_load_file(path);
        ASSERT_TRUE(spot);
        EXPECT_TRUE(patch_place_head(1, spot, 1));
    }

    TwoHosts hosts;
    EmptyPatch patch;
    // Refers into patch and so must stay declared after it; library likewise needs hosts to be
    // built first.
    const DataDirectory &data = patch.data;
    HttpServer library{hosts, "10.77.0.3", 8080};
};

TEST_F(LibraryUpdate, StraightFromTheBuildServer)
{
    headlib_download_update();
    expectItCanBePatchedFrom();
}

TEST_F(LibraryUpdate, WhatIsNoWholeLibraryReplacesNothing)
{
    // The installed library differs from each answer below, so an unwanted replacement shows in
    // the last check of the loop.
    const QByteArray whole = data.read("new.all"), old = whole + "old";
    data.write("show/heads/heads.all", old);
    // A login page behind 5000 spaces, a library without its last 100 bytes, and a whole one
    // shifted by a line break at its start.
    for (const QByteArray &sent :
         {QByteArray(5000, ' ') + "<html>Log in</html>", whole.left(whole.size() - 100), "\r\n" + whole}) {
        library.answer = [&sent](const auto &) { return HttpServer::file(sent); };
        headlib_download_update();
        ASSERT_TRUE(pressButton("Download"));
        ASSERT_TRUE(waitFor([] { return shownBox<QMessageBox>(); }));
        EXPECT_EQ(shownBox<QMessageBox>()->text(), "Some files failed to download");
        ASSERT_TRUE(pressButton("Cancel"));
        EXPECT_EQ(data.read("show/heads/heads.all"), old);
    }
}

TEST_F(LibraryUpdate, OneDamagedFixtureDoesNotKeepTheOthersAway)
{
    for (int i = 0; i < 10; ++i)
        Fixture("Acme", "Spot", QByteArray("Mode ") + char('0' + i))
            .channel("Dimmer", ATTRIB_INTENSITY, CHAN_HTP)
            .save();
    Fixture("Acme", "Spot", "Wide").channel("Dimmer", ATTRIB_INTENSITY, CHAN_HTP).save();
    headlib_pack(data.path("show/heads/").toUtf8(), data.path("new.all").toUtf8());
    QByteArray spoilt = data.read("new.all");
    // Nine bytes replace nine, so the other fixtures stay at their offsets and just the record at
    // this one is spoilt.
    spoilt.replace(int(head_index[0].library_offset), 9, "?????????");
    data.write("new.all", spoilt);
    // Without the loose files the rebuilt index does not list Wide, which expectItCanBePatchedFrom
    // asserts at its start.
    for (const QString &name : QDir(data.path("show/heads")).entryList({"*.hed"}))
        QFile::remove(data.path("show/heads/" + name));
    headidx_generate(1);
    headlib_download_update();
    expectItCanBePatchedFrom();
}

TEST_F(LibraryUpdate, FromWhereTheReportServiceSays)
{
    HttpServer service(hosts, "10.77.0.2");
    service.answer = [this](const auto &) {
        // Hashes the bytes that the library server will send, so the announced hash matches the
        // download.
        const QByteArray md5 =
            QCryptographicHash::hash(data.read("new.all"), QCryptographicHash::Md5).toHex();
        return HttpServer::file(R"({"module":"filetime","status":1,"file":"heads","filehash":")" + md5 +
                                R"(","url":"http://10.77.0.3:8080/heads.all"})");
    };
    headlib_request_update();
    expectItCanBePatchedFrom();
    EXPECT_TRUE(service.requests.value(0).body.contains(R"("file":"heads","module":"filetime")"));
}

} // namespace
