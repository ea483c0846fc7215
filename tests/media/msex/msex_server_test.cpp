// The CITP server as consoles on the network see it.
#include "media/src/msex/msex_server.h"

#include "engine/show/settings/interfaces.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/foundation/time/engine_tick.h"
#include "media/src/manager/media_manager.h"
#include "media/src/render/output/thumbnail.h"
#include "media/src/msex/media_worker.h"
#include "media/src/base/configuration.h"
#include "media/src/base/engine_setup.h"
#include "tests/support/citp_messages.h"
#include "tests/support/gl_context.h"
#include "tests/support/media_files.h"
#include "tests/support/two_hosts.h"
#include "tests/support/source_tree.h"

#include <QDir>
#include <QProcess>
#include <QTcpSocket>
#include <QThread>
#include <gtest/gtest.h>
#include <sys/socket.h>

namespace
{

constexpr int STREAM_PORT = 4809;
constexpr int PATIENCE_MS = 60000;

// A layer that shows one colour.
class PlayingLayer : public Enableable, public Renderable
{
public:
    // The thumbnail is handed this object as both Enableable and Renderable. It is the last
    // member, so gl, colour and active are set before its constructor runs.
    PlayingLayer(GlContext &gl, int index, const QColor &colour)
        : gl(gl), colour(colour), thumbnail(LayerContext(index, "layer"), 100, 100, *this, *this)
    {
        thumbnail.pixmap().createFramebuffer();
        thumbnail.postpone(-1000);
    }
    bool isEnabled() const override { return active; }
    void setEnabled(bool on) override { active = on; }
    void render(const QMatrix4x4 &, SequenceNumber) override
    {
        gl->glClearColor(float(colour.redF()), float(colour.greenF()), float(colour.blueF()), 1);
        gl->glClear(GL_COLOR_BUFFER_BIT);
    }
    void draw() { thumbnail.update(QElapsedTimer(), 1); }

    GlContext &gl;
    const QColor colour;
    bool active = true;
    Thumbnail thumbnail;
};

class Client
{
public:
    // The server must already listen; the fixture's pass(1) sees to that. The system completes the
    // connection itself, so this succeeds even when the server has no place for the client yet.
    Client()
    {
        socket.connectToHost("10.77.0.1", 4820);
        socket.waitForConnected(PATIENCE_MS);
        socket.setSocketOption(QAbstractSocket::LowDelayOption, 1);
    }
    void send(const QByteArray &bytes)
    {
        socket.write(bytes);
        socket.flush();
    }
    // Of the oldest message of that kind, which is taken out; empty when there is none.
    QByteArray take(const char *type)
    {
        received += socket.readAll();
        // Bytes 8 to 11 hold the size, lowest byte first, and 22 to 25 the kind. Messages of other
        // kinds stay for later calls. So does an incomplete one at the end: it comes out shorter
        // than its size, and the loop steps past the end.
        for (int at = 0; received.size() - at >= 24;) {
            const int size = int(get_le32(reinterpret_cast<const uint8_t *>(received.constData()) + at + 8));
            const QByteArray message = received.mid(at, size);
            if (message.size() == size && message.mid(22, 4) == type) {
                received.remove(at, size);
                return message;
            }
            at += size;
        }
        return {};
    }
    bool isClosed() const { return socket.state() == QAbstractSocket::UnconnectedState; }

    QTcpSocket socket;
    QByteArray received;
};

class MsexServerTest : public testing::Test
{
protected:
    MsexServerTest()
    {
        // The relative path in the next line depends on this.
        QDir::setCurrent(data.path());
        QDir().mkpath("user/firmware");
        QByteArray index;
        for (int i = 1; i <= 40; ++i)
            index += makeMedia(data, "012_Concert", QString::asprintf("%03d_clip.mp4", i));
        data.write("show/media/index.csv", index);
        EXPECT_TRUE(initPlayerEngine());
        net_iface_table[0].address = address("10.77.0.1");
        configuration = std::make_unique<Configuration>();
        manager = std::make_unique<MediaManager>();
        media_thread_start(new MediaWorker);
        server = std::make_unique<MSEXServer>(manager.get(), configuration.get());
        pass(1); // it listens
    }
    // The thread stops before any member goes. The server then goes ahead of the manager and
    // configuration whose pointers it was given.
    ~MsexServerTest() override { media_thread_stop(true); }

    // The engine runs until it holds.
    bool comes(const std::function<bool()> &condition)
    {
        // A pass runs one tick, then waits until the worker's thread has reached an empty call
        // queued behind its earlier events, and only then checks. While clockStands is true, 1 is
        // taken off engine_tick each time, so that time limits counted in ticks don't run out.
        const auto holdsAfterAPass = [&] {
            runEngineTick();
            engine_tick -= clockStands;
            // The server has had its turn when this one comes.
            QMetaObject::invokeMethod(
                media_worker_instance(), [] {}, Qt::BlockingQueuedConnection);
            QThread::msleep(1);
            return condition();
        };
        return waitFor(holdsAfterAPass, PATIENCE_MS);
    }
    QByteArray answer(Client &client, const char *type)
    {
        QByteArray message;
        comes([&] {
            // take() removes what it returns, so without this test a further check would replace
            // the message. After a timeout the result is empty.
            if (message.isEmpty())
                message = client.take(type);
            return !message.isEmpty();
        });
        return message;
    }
    void pass(int ticks)
    {
        // Each check follows a tick, and the count falls below 0 one check late: pass(3) sees 2,
        // 1, 0 and -1, so four ticks run.
        comes([&] { return --ticks < 0; });
    }

    bool clockStands = false; // the server still has its turns
    DataDirectory data;
    TwoHosts hosts;
    std::unique_ptr<Configuration> configuration;
    std::unique_ptr<MediaManager> manager;
    std::unique_ptr<MSEXServer> server;
};

const QByteArray allLibraries = clientMessage("GELI", 0, bytes({1, 0}));
// The 0 at the end brings all 40 thumbnails of library 12. The format test ends its request in 1,
// 7 to get clip 7 alone.
const QByteArray allThumbnails = clientMessage("GETh", 0, "JPEG" + bytes({64, 0, 46, 0, 0, 1, 12, 0}));

} // namespace

TEST_F(MsexServerTest, IsBrowsedInEveryVersion)
{
    GlContext gl;
    PlayingLayer output(gl, LAYER_OUTPUT, Qt::red), second(gl, 1, Qt::green);
    server->registerLayer(&output.thumbnail);
    server->registerLayer(&second.thumbnail);
    output.draw();
    second.draw();

    for (const char *version : {"1.0", "1.1", "1.2"}) {
        const QString folder = data.path(version);
        QProcess client;
        hosts.startThere(&client, source_path("tools/probes/media/msex_client"),
                         {"--version", version, "--save", folder, "--watch", "1"});
        // Polling keeps the engine running while the client waits for its answers; blocking on the
        // process would stop it.
        ASSERT_TRUE(comes([&] { return client.state() == QProcess::NotRunning; }));
        const QByteArray text = client.readAllStandardOutput();
        EXPECT_EQ(client.exitCode(), 0) << client.readAllStandardError().constData();
        EXPECT_TRUE(text.contains("12 Media12, 40 elements")) << text.constData();
        EXPECT_TRUE(text.contains("  7 Clip 7           320 x 240, 250 frames, 25 a second"));
        EXPECT_EQ(QImage(folder + "/012_007.jpg").size(), QSize(50, 40));
        // A source without a picture gives an invalid colour, as is expected of 2. The limits of
        // 250 leave room for JPEG losses.
        const auto colour = [&](int source) {
            const QImage image(folder + QString("/source_%1.jpg").arg(source));
            return image.isNull() ? QColor() : QColor(image.pixel(50, 50));
        };
        EXPECT_GT(colour(8).red(), 250);
        EXPECT_GT(colour(1).green(), 250);
        EXPECT_GT(colour(0).red(), 250) << "the first layer plays nothing, so this is the output";
        EXPECT_FALSE(colour(2).isValid());
    }
}

TEST_F(MsexServerTest, OneClientNeverDelaysAnother)
{
    Client first;
    first.send(allLibraries);
    EXPECT_FALSE(answer(first, "ELIn").isEmpty());

    Client silent, slow, hostile;
    pass(3); // they are let in one by one
    // This client all but stops taking data, while its 500 requests call for 500 x 40 = 20000
    // thumbnails, so the answers pile up.
    silent.socket.setReadBufferSize(1);
    for (int i = 0; i < 500; ++i)
        silent.send(allThumbnails);
    // Ten bytes of a message are too few to show its size. With the clock standing, that client
    // can't run out of time while six others connect and get their answers.
    clockStands = true;
    slow.send(allLibraries.left(10));
    std::vector<std::unique_ptr<Client>> others;
    for (int i = 0; i < 6; ++i) {
        others.push_back(std::make_unique<Client>());
        others.back()->send(allLibraries);
        EXPECT_FALSE(answer(*others.back(), "ELIn").isEmpty());
    }
    EXPECT_FALSE(slow.isClosed());
    clockStands = false;

    // All ten places are taken now. The next one gets the place of the first that goes.
    Client eleventh;
    eleventh.send(allLibraries);
    pass(5);
    EXPECT_TRUE(eleventh.take("ELIn").isEmpty());
    // The two 0xFF bytes announce 65535 elements, but a single one follows. The server is expected
    // to close this connection, and a place that falls free lets the eleventh in.
    hostile.send(clientMessage("GEIn", 2, bytes({1, 1, 12, 0, 0, 0xFF, 0xFF, 1})));
    EXPECT_FALSE(answer(eleventh, "ELIn").isEmpty());
    EXPECT_TRUE(comes([&] { return hostile.isClosed(); }));
    EXPECT_TRUE(comes([&] { return slow.isClosed(); })) << "the rest of its message never comes";

    first.send(allThumbnails);
    // Byte 28 is the clip's number: all 40 come in order, though silent has still not read its
    // own.
    for (int i = 1; i <= 40; ++i)
        EXPECT_EQ(answer(first, "EThn")[28], char(i));
}

TEST_F(MsexServerTest, GivesThumbnailsInTheFormatThatIsAskedFor)
{
    const struct {
        const char *asked, *given;
        QByteArray start;
        // 0 leaves the length unchecked, as it varies with compression. Raw pictures have a fixed
        // one: 50 x 40 pixels take 8000 bytes at 4 each and 6000 at 3.
        int size;
    } cases[] = {{"JPEG", "JPEG", "\xFF\xD8", 0},
                 {"GEPJ", "GEPJ", "\xFF\xD8", 0}, // as the server information lists it
                 {"PNG ", "PNG ", "\x89PNG", 0},
                 {"RGBA", "RGBA", "", 50 * 40 * 4},
                 {"RGB8", "RGB8", "", 50 * 40 * 3},
                 {"????", "RGB8", "", 50 * 40 * 3}};
    Client client;
    for (const auto &test : cases) {
        client.send(clientMessage("GETh", 0, test.asked + bytes({64, 0, 46, 0, 0, 1, 12, 1, 7})));
        // The picture starts at byte 39, behind the library and clip from 26, the format from 29,
        // width and height from 33 and the length from 37.
        const QByteArray message = answer(client, "EThn"), picture = message.mid(39);
        EXPECT_EQ(message.mid(26, 7), bytes({1, 12, 7}) + test.given);
        EXPECT_EQ(message.mid(33, 4), bytes({50, 0, 40, 0}));
        EXPECT_EQ(get_le16(reinterpret_cast<const uint8_t *>(message.constData()) + 37), picture.size());
        EXPECT_TRUE(picture.startsWith(test.start)) << test.asked;
        EXPECT_TRUE(!test.size || picture.size() == test.size) << test.asked;
    }
}

TEST_F(MsexServerTest, TellsItsClientsOfChanges)
{
    Client client;
    client.send(clientMessage("CInf", 0, bytes({1, 2, 1})));
    EXPECT_TRUE(answer(client, "SInf").contains("ArtNet/0/0/1/Vendrel Output"));
    client.send(clientMessage("rDMX", 0, QByteArray("BSRE1.31/4/101/Vendrel Quick") + '\0', "Tolv"));
    EXPECT_TRUE(answer(client, "SInf").contains("BSRE1.31/4/101/Vendrel Quick"));
    // The universe is 4 in the connection string but 3 here, where counting starts at 0.
    EXPECT_EQ(configuration->dmxUniverse(), 3u);
    // The client doesn't ask for the SInf that follows: leaving quick mode moves the address from
    // 101 to 1, and the server reports it unasked.
    configuration->setOption(VO_QUICK_MODE, false);
    EXPECT_TRUE(answer(client, "SInf").contains("BSRE1.31/4/1/Vendrel Output")) << "where it listens now";

    emit manager->libraryChanged();
    EXPECT_FALSE(answer(client, "ELIn").isEmpty());
}

TEST_F(MsexServerTest, StreamsForAsLongAsItIsAsked)
{
    GlContext gl;
    PlayingLayer layer(gl, 3, Qt::blue);
    server->registerLayer(&layer.thumbnail);
    layer.draw();
    const int console = hosts.socketThere("0.0.0.0", STREAM_PORT);
    ASSERT_TRUE(port_socket_join(console, address("224.0.0.180"), address("10.77.0.2")));

    Client client;
    const auto request = [](const char *format, int seconds) {
        return clientMessage("RqSt", 0, bytes({3, 0}) + format + bytes({100, 0, 100, 0, 24, seconds}));
    };
    std::vector<uint8_t> frame(65536);
    QByteArray pictureStart;
    // Counts the frames that reach the console. moreTicks falls only once the answer is in and the
    // expected count is reached, so a surplus frame in the next 100 ticks is still counted.
    // Without the answer, an expected 0 could be met before the request was read.
    const auto framesAfter = [&](const QByteArray &requests, int expected) {
        int count = 0, moreTicks = 100;
        bool heard = false; // the answer to the last question shows that
        client.send(requests + clientMessage("GVSr", 0, {}));
        comes([&] {
            while (recv(console, frame.data(), frame.size(), MSG_DONTWAIT) > 0)
                if (!memcmp(&frame[22], "StFr", 4)) {
                    ++count;
                    pictureStart = QByteArray(reinterpret_cast<const char *>(&frame[38]), 2);
                }
            heard |= !client.take("VSrc").isEmpty();
            return heard && count >= expected && --moreTicks < 0;
        });
        return count;
    };
    EXPECT_EQ(framesAfter(request("RGB8", 0), 1), 1);
    EXPECT_EQ(framesAfter(request("JPEG", 2) + request("JPEG", 1), 66), 66)
        << "the first request still counts";
    EXPECT_EQ(framesAfter(request("RGBA", 0), 1), 1);
    EXPECT_EQ(framesAfter(request("GEPJ", 0), 1), 1);
    EXPECT_EQ(pictureStart, "\xFF\xD8") << "JPEG, as the server information lists it";
    layer.active = false;
    layer.draw();
    EXPECT_EQ(framesAfter(request("JPEG", 1), 0), 0) << "it plays nothing";
}

TEST_F(MsexServerTest, AnnouncesItselfAsSoonAsTheNetworkIsBack)
{
    const int console = hosts.socketThere("0.0.0.0", STREAM_PORT);
    ASSERT_TRUE(port_socket_join(console, address("224.0.0.180"), address("10.77.0.2")));
    const auto isAnnounced = [&] {
        char message[200];
        return recv(console, message, sizeof message, MSG_DONTWAIT) > 0 &&
               !memcmp(message + 16, "PINFPLoc", 8);
    };
    // The engine stops after the ticks, so what arrives during the wait was sent by then. Once
    // heard is true, no further message is read.
    const auto isAnnouncedWithin = [&](int ticks) {
        bool heard = false;
        pass(ticks);
        return waitFor([&] { return heard = heard || isAnnounced(); }); // the engine stands meanwhile
    };
    EXPECT_TRUE(isAnnouncedWithin(40));
    net_iface_table[0].address = address("10.99.0.1");
    pass(100);
    // Each call reads one message, so this clears the announcements sent before the change took
    // effect. Otherwise they would be mistaken for new ones after the next 200 ticks.
    while (isAnnounced()) {
    }
    pass(200);
    EXPECT_FALSE(isAnnounced());
    net_iface_table[0].address = address("10.77.0.1");
    EXPECT_TRUE(isAnnouncedWithin(40)) << "it doesn't wait for its next try";
}

TEST_F(MsexServerTest, TellsEachChangeOfItsNumber)
{
    QList<int> told;
    QObject::connect(server.get(), &MSEXServer::playerServerIdChanged, [&](int id) { told += id; });
    EXPECT_EQ(mp_get_player_server_id(), 51);
    // The second 49 is no change and adds no report. The two resets together add 0, 51 and 51,
    // which makes five reports for five calls.
    for (const int id : {49, 49, 50})
        mp_update_player_server_id(id);
    mp_reset_player_server_id();
    mp_reset_player_server_id();
    EXPECT_EQ(told, QList({49, 50, 0, 51, 51}));
}
