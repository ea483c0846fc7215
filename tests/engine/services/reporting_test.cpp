#include <QJsonDocument>
#include <QMessageBox>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/services/online/remote_assistance.h"
#include "engine/services/online/reporting_api.h"
#include "engine/services/online/update_heads.h"
#include "tests/engine/services/stand_in.h"
#include "tests/support/boxes.h"
#include "tests/support/http_server.h"

namespace
{

struct Reports : testing::Test {
    Reports()
    {
        data.write("servers.txt", "report_service = http://10.77.0.2/\nsupport_known_hosts=hosts\n");
        QDir::setCurrent(data.path());
        makeClient();
    }
    void makeClient()
    {
        client = std::make_unique<ReportingAPI>();
        client->initNetwork();
        QObject::connect(client.get(), &ReportingAPI::reply, [this](QString text) { told += text; });
        QObject::connect(client.get(), &ReportingAPI::finished, [this] { ++ends; });
    }
    void serve(const QByteArray &answer)
    {
        if (!server)
            server.emplace(hosts, "10.77.0.2");
        server->answer = [answer](const auto &) { return HttpServer::file(answer); };
    }
    static QStringList queued() { return QDir::current().entryList({"report_*.req"}); }

    TwoHosts hosts;
    DataDirectory data;
    std::optional<HttpServer> server;
    std::unique_ptr<ReportingAPI> client;
    QStringList told;
    int ends = 0;
};

TEST_F(Reports, TheyWaitWhileTheServerIsAwayAndArriveOnce)
{
    data.write("certificate.req", "not ours");
    client->submitFiles("first", "a@b", {{"log", "text"}});
    client->submitHeadsUpdate("spot.hed", "second", "a@b", {});
    ASSERT_TRUE(waitFor([this] { return ends == 1; }));
    ASSERT_EQ(queued().size(), 2);
    EXPECT_FALSE(data.read(queued()[0]).contains("authtoken"));
    client->sendQueuedRequests();
    ASSERT_TRUE(waitFor([this] { return ends == 2; }));
    EXPECT_EQ(queued().size(), 2);

    serve(R"({"module": "filesubmit", "status": 1})");
    client->sendQueuedRequests();
    ASSERT_TRUE(waitFor([this] { return told.size() == 2; }));
    makeClient();
    EXPECT_TRUE(queued().isEmpty() && data.has("certificate.req"));
    QList<QByteArray> bodies;
    for (const HttpServer::Request &request : server->requests) {
        EXPECT_EQ(request.line + ' ' + request.headers["content-type"], "POST / application/json");
        QJsonObject body = QJsonDocument::fromJson(request.body).object();
        EXPECT_EQ(body.take("authtoken").toString().size(), 56);
        bodies += QJsonDocument(body).toJson(QJsonDocument::Compact);
    }
    std::sort(bodies.begin(), bodies.end());
    EXPECT_EQ(bodies.join('\n'),
              R"({"email":"a@b","filename":"spot.hed","files":{},"message":"second","module":"headsupdate"})"
              "\n"
              R"({"email":"a@b","files":{"log":"text"},"message":"first","module":"filesubmit"})");
}

TEST_F(Reports, AClientThatGoesKeepsWhatHasNoAnswer)
{
    client->submitFiles("first", "", {});
    client.reset();
    EXPECT_EQ(queued().size(), 1);
}

TEST_F(Reports, WithoutAServerNothingIsSentOrOfferedOrLost)
{
    data.write("servers.txt", "report_service=\n");
    client->queueStatusCheck(8401, "Acme Spot");
    client->sendQueuedRequests();
    client->requestHeadsLibrary();
    UpdateHeadsInternal update;
    update.init();
    QObject::connect(&update, &UpdateHeadsInternal::finished, [this] { ++ends; });
    update.downloadHeadsLibrary();
    EXPECT_EQ(ends, 2);
    EXPECT_EQ(queued().size(), 1);
    EXPECT_FALSE(shownBox<QMessageBox>());
}

TEST_F(Reports, AnswersAreToldToTheUser)
{
    const QString refused = "There was an error processing your request.";
    const struct {
        QByteArray answer;
        QString told;
        int ends;
        int queued;
    } cases[] = {
        {R"({"module":"headsrequest","status":8400})", refused + " (8400)", 0, 0},
        {R"({"module":"headsrequest","status":8401})", "Your request was received (8401)", 0, 1},
        {R"({"module":"headsupdate","status":8401})", "Thank you for submitting your report", 0, 0},
        {R"({"module":"filesubmit"})", refused + " (0)", 0, 0},
        {R"({"module":"statuscheck","status":1,"data":"Spot"})", "Personality file has been created for Spot",
         0, 0},
        {R"({"module":"statuscheck"})", "", 0, 1},
        {R"({"module":"filetime"})", "", 1, 0},
        {R"({"module":"filetime","status":1,"file":"beta","version":"1.9.8.3"})",
         "Most recent version available is v1.9.8.3 but this is v1.9.8.3", 1, 0},
        {R"({"module":"filetime","status":1,"file":"heads","url":"file:///etc/passwd"})", refused, 1, 0},
        {"<html>", refused, 1, 0},
    };
    for (const auto &one : cases) {
        SCOPED_TRACE(one.answer.constData());
        const int before = queued().size();
        serve(one.answer);
        client->requestPersonality("Acme", "Spot", "", "", {});
        ASSERT_TRUE(waitFor([&] { return !told.isEmpty() || ends || queued().size() > before; }));
        EXPECT_EQ(std::exchange(told, {}).join('|'), one.told);
        EXPECT_EQ(std::exchange(ends, 0), one.ends);
        EXPECT_EQ(queued().size() - before, one.queued);
    }
}

TEST_F(Reports, AReleaseStaysInTheShowFolder)
{
    serve(R"({"module":"filetime","status":1,"file":"stable","version":"1.9.8.4","filename":"../x.deb",
              "url":"http://10.77.0.2/x"})");
    client->requestLatestStable();
    ASSERT_TRUE(pressButton("Download"));
    ASSERT_TRUE(waitFor([this] { return ends; }));
    EXPECT_TRUE(data.has("show/.._x.deb"));
}

TEST_F(Reports, AFixtureLibraryWithTheWrongDigestReplacesNothing)
{
    data.write("show/heads/heads.all", "good");
    serve(R"({"module":"filetime","status":1,"file":"heads","url":"http://10.77.0.2/x",
              "filehash":"00000000000000000000000000000000"})");
    client->requestHeadsLibrary();
    ASSERT_TRUE(pressButton("Download"));
    ASSERT_TRUE(waitFor([] { return shownBox<QMessageBox>(); }));
    shownBox<QMessageBox>()->close();
    EXPECT_EQ(ends, 1);
    EXPECT_EQ(data.read("show/heads/heads.all"), "good");
}

TEST_F(Reports, TheServicesKeyOpensOneTunnel)
{
    putOnPath(data, "ssh",
              "echo \"$*\" >arguments; stat -c %a $2 >mode; echo $(cat $2) $$ >>keys; exec sleep 60");
    const auto runs = [this] { return data.read("keys").trimmed().split('\n'); };
    const auto lives = [](const QByteArray &run) { return QFile::exists("/proc/" + run.split(' ').last()); };
    RemoteAssistance assistance;
    assistance.openTunnel("key", "-oProxyCommand=x", "host");
    EXPECT_FALSE(assistance.isRunning());

    serve(R"({"module":"remoteassistance","key":"a-long-key","username":"help","hostname":"host"})");
    EXPECT_EQ(assistance.start(7), 7u);
    assistance.findChild<ReportingAPI *>()->postJsonText("{}");
    ASSERT_TRUE(waitFor([&] { return runs()[0].startsWith("a-long-key "); }));
    EXPECT_EQ(data.read("mode"), "600\n");
    EXPECT_EQ(QString(data.read("arguments")).section(' ', 2),
              "-N -q -R 12345:localhost:22 -o ExitOnForwardFailure=yes -o BatchMode=yes "
              "-o IdentitiesOnly=yes -o ServerAliveInterval=15 "
              "-o StrictHostKeyChecking=yes -o GlobalKnownHostsFile=/dev/null -o UserKnownHostsFile=\"" +
                  data.path("hosts") + "\" help@host\n");

    assistance.openTunnel("short", "help", "host");
    ASSERT_TRUE(waitFor([&] { return runs().value(1).startsWith("short ") && !lives(runs()[0]); }));
    assistance.stop();
    assistance.stop();
    EXPECT_TRUE(waitFor([&] { return !lives(runs()[1]); }));
}

TEST_F(Reports, ATunnelEndsWithAProgramThatIsKilled)
{
    putOnPath(data, "ssh", "echo $$ >pid; exec sleep 60");
    const pid_t program = fork();
    if (program == 0) {
        RemoteAssistance assistance;
        assistance.openTunnel("key", "help", "host");
        pause();
    }
    ASSERT_TRUE(waitFor([this] { return data.read("pid").endsWith('\n'); }));
    kill(program, SIGKILL);
    waitpid(program, nullptr, 0);
    const QString tunnel = "/proc/" + data.read("pid").trimmed() + "/exe"; // a dead one has none
    EXPECT_TRUE(waitFor([&tunnel] { return QFileInfo(tunnel).symLinkTarget().isEmpty(); }, 10000));
}

} // namespace
