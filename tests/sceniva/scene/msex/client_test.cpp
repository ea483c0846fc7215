/*
 * Plays media servers against the program's MSEX client over real sockets. A test adds an entry
 * with add(), announces a server with connect() and speaks for it through the returned Server.
 * pollUntil() takes the part of the media thread, so the client moves on only while a test polls
 * or calls it directly. Calls that wait for answers therefore need a second thread that serves
 * them. The tests cover requests, pictures, imports, commands, lost connections and malformed
 * messages.
 */
#include "sceniva/scene/msex/client.h"

#include <gtest/gtest.h>

#include <QDir>
#include <future>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/citp/engine_view.h"
#include "engine/citp/requests.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/services/media_index.h"
#include "engine/show/settings/universes.h"
#include "sceniva/scene/msex/citp_peers.h"
#include "sceniva/scene/msex/library_import.h"
#include "sceniva/scene/msex/media_worker.h"
#include "tests/support/data_directory.h"
#include "tests/support/sceniva/msex_messages.h"
#include "tests/support/two_hosts.h"

using namespace MsexScript;

namespace
{

constexpr int PORT = 4821;
constexpr int PATIENCE_MS = 60000;

// The server's end of a connection.
struct Server {
    // Copies share the socket, and none of them closes it. A test that wants the server to hang up
    // does so itself.
    int socket = -1;

    void send(const QByteArray &message) const
    {
        ::send(socket, message.constData(), size_t(message.size()), MSG_NOSIGNAL);
    }
    // From its version on. Empty when the client has hung up.
    QByteArray receive() const
    {
        QByteArray message(20, 0);
        if (recv(socket, message.data(), 20, MSG_WAITALL) != 20)
            return {};
        // The header has 20 bytes, and its size field at offset 8 counts them too: a message of 33
        // bytes leaves 13 to read.
        message.resize(int(get_le32(span(message).data() + 8)) - 20);
        recv(socket, message.data(), size_t(message.size()), MSG_WAITALL);
        return message;
    }
    void skipTo(const char *type) const
    {
        // Two bytes of version come before the four letters of the type. The message found is
        // consumed as well, and the loop also ends when the client hangs up.
        for (QByteArray message; !(message = receive()).isEmpty() && message.mid(2, 4) != type;) {
        }
    }
};

class MsexClient : public testing::Test
{
protected:
    // The test is the "Media" thread.
    template <typename Done> bool pollUntil(Done done)
    {
        // Each round advances the clock, refreshes the view of the engine and lets the client
        // work, before the condition is asked. Gives false after PATIENCE_MS.
        for (const QDeadlineTimer deadline(PATIENCE_MS); !deadline.hasExpired(); usleep(2000)) {
            ++engine_tick;
            engine_view_update();
            media_msex_forward();
            if (done())
                return true;
        }
        return false;
    }

    // Returns the slot of the new entry, by which the other functions know it.
    int add(const char *ip, int type = MEDIA_TYPE_MSEX_2, int layers = 2)
    {
        media_server_add(type, ip, address(ip), layers, 0, MEDIA_ENABLED | MEDIA_REQUEST_WANTED, 0);
        return media_last_added();
    }

    Server connect(int slot, const char *ip, const char *name = "Other")
    {
        // A new map entry is 0, so each address gets its listener once and a server that
        // reconnects finds it still open.
        int &listener = listeners[ip];
        if (!listener)
            listener = hosts.listenerThere(ip, PORT);
        // The announcement is handed over as if it had come from the network. It tells the client
        // the port to connect to.
        citp_receive_datagram(address(ip), span(announcement(PORT, "MediaServer", name)));
        // Once the client has its socket, the connection is waiting at the listener, so accept4
        // has something to take. If that takes too long, the returned Server has the socket -1.
        if (!pollUntil([slot] { return msex_slot(slot).link.socket; }))
            return {};
        const Server server{accept4(listener, nullptr, nullptr, 0)};
        // The client speaks first on each new connection. Reading that here leaves the tests with
        // what follows.
        EXPECT_EQ(server.receive(), bytes({1, 2}) + "CInf" + bytes({3, 0, 1, 1, 1, 2, 1}));
        return server;
    }

    // Layer 0xffff means the server's main output; numbers from 0 on mean its layers.
    static QImage shown(int slot, int layer = 0xffff) { return media_entry_update(slot, layer, 3); }

    bool shows(int slot, const QColor &colour, int layer = 0xffff)
    {
        // Frames travel through a socket and are taken in while polling, so one look wouldn't do.
        // Only the top left pixel is compared, which suffices for pictures of one colour.
        return pollUntil([&] {
            const QImage image = shown(slot, layer);
            return !image.isNull() && image.pixelColor(0, 0) == colour;
        });
    }

    static QByteArray plain(int source, const QColor &colour)
    {
        return frame(1, source, "RGB8", {1, 1}, bytes({colour.red(), colour.green(), colour.blue()}));
    }

    DataDirectory data;
    TwoHosts hosts;
    std::map<std::string, int> listeners;
    // Source 7 becomes the main output although it isn't the lowest number. Source 0 provides the
    // picture of layer 0.
    const QByteArray output = sources({{7, "output1/master", 9}, {0, "First", 0}, {3, "Second", 1}});
};

class MsexVersions : public MsexClient, public testing::WithParamInterface<int>
{
};
// Each test of this suite runs three times, with the server speaking minor version 0, 1 and 2.
INSTANTIATE_TEST_SUITE_P(Minor, MsexVersions, testing::Values(0, 1, 2));

TEST_P(MsexVersions, AsksForTheOutputAndShowsItsFrames)
{
    const int minor = GetParam();
    const int slot = add("10.77.0.2");
    const Server server = connect(slot, "10.77.0.2");
    EXPECT_EQ(server.receive(), bytes({1, 0}) + "GVSr");
    // Three messages in one write, so the client has to find their borders by itself.
    server.send(serverInfo(minor, "BSRE1.31/2/101/Vendrel Quick") + layerStatus(minor, 1, 40, 250) + output);
    ASSERT_TRUE(pollUntil([&] { return msex_slot(slot).main_source; }));
    EXPECT_TRUE(shown(slot).isNull());
    media_msex_forward();
    QByteArray request;
    // The client may have asked for the sources several times while it was polled, so the repeats
    // are passed over.
    while ((request = server.receive()).mid(2, 4) == "GVSr") {
    }
    EXPECT_EQ(request, bytes({1, 0}) + "RqSt" + u16(7) + "RGB8" + u16(100) + u16(100) + bytes({24, 10}));
    const MediaServerEntry &entry = media_servers[slot];
    EXPECT_EQ(entry.type, MEDIA_TYPE_VENDREL_QUICK);
    // The server's text says 101, counted from 1; the entry counts from 0.
    EXPECT_EQ(entry.dmx_channel, 100u);
    // Only the server information of minor version 2 brings an identifier. With the older ones it
    // stays zero.
    EXPECT_EQ(msex_slot(slot).uuid[15], minor == 2 ? 0xff : 0);
    EXPECT_EQ(std::pair(entry.layers[1].value_a, entry.layers[1].value_b), std::pair(40u, 250u));

    // Rows of 9 bytes: an image's own would be filled up to 12.
    const QByteArray pixel = minor ? bytes({200, 100, 0}) : bytes({0, 100, 200});
    // With minor version 0 the bytes of a pixel come with blue first, later with red first. Both
    // must show the same colour.
    server.send(frame(minor, 7, "RGB8", {3, 2}, pixel.repeated(5) + bytes({9, 9, 9})));
    ASSERT_TRUE(shows(slot, {200, 100, 0}));
    // The last of the six pixels starts at byte 15. With rows filled up to 12 bytes it would be
    // sought at 18, behind the end of the data.
    EXPECT_EQ(shown(slot).pixelColor(2, 1), QColor(9, 9, 9));
    // Without a new frame the same image is handed out again instead of a new one.
    EXPECT_EQ(shown(slot).cacheKey(), shown(slot).cacheKey());

    // The small frame before has not made the room for later ones smaller.
    server.send(frame(minor, 7, "JPEG", {640, 360}, compressed({640, 360}, Qt::white, "JPEG")) +
                frame(minor, 0, "PNG ", {160, 90}, compressed({160, 90}, Qt::blue, "PNG")));
    ASSERT_TRUE(shows(slot, Qt::white) && shows(slot, Qt::blue, 0));
    // Each side is limited to 100 by itself: 640 by 360 becomes 100 by 100, and 160 by 90 becomes
    // 100 by 90.
    EXPECT_EQ(shown(slot).size(), QSize(100, 100));
    EXPECT_EQ(shown(slot, 0).size(), QSize(100, 90));

    // The group hears streams that others asked for, too.
    server.send(frame(minor, 7, "GEPJ", {16, 16}, compressed({16, 16}, Qt::black, "JPEG")));
    // The letters of the format may also come in reverse order, as in this frame.
    EXPECT_TRUE(shows(slot, Qt::black));
}

TEST_P(MsexVersions, ImportsNamesAndThumbnails)
{
    const int minor = GetParam();
    const int slot = add("10.77.0.2");
    const Server server = connect(slot, "10.77.0.2");
    // msex_load_media returns only when the import is done, so the answers have to come from
    // another thread.
    auto answers = std::async(std::launch::async, [&] {
        for (QByteArray request; !(request = server.receive()).isEmpty();) {
            const QByteArray type = request.mid(2, 4);
            if (type == "GELI")
                server.send(libraries(minor, {0, 2}));
            else if (type == "GEIn")
                server.send(elements(minor, request[7], {"Sun, rising", "Moon\n99,0,../x,evil"}));
            else if (type == "GETh")
                server.send(
                    thumbnail(minor, request[16], request[18], "picture number " + request.right(1).toHex()));
        }
    });
    media_request_refresh(slot);
    EXPECT_EQ(msex_load_media(slot), 1);
    // No library lists this element, so its picture must not show up among the files below.
    msex_handle_message(slot, span(thumbnail(minor, 1, 9, "nobody has listed this")));
    // Must come before the wait: the answering thread ends only when it sees that the client has
    // hung up.
    msex_close_socket(slot);
    answers.wait();

    // The numbers in the names are scaled: library 1 gives 10 and element 1 gives 5. Library 0 has
    // no elements and leaves no files.
    EXPECT_EQ(QDir(data.path("thumbs/10.77.0.2")).entryList(QDir::Files),
              QStringList({"index.csv", "thumb10_0.jpg", "thumb10_5.jpg"}));
    ASSERT_EQ(media_read_index_csv(slot, 12), 1);
    // The second name holds a line break and commas that look like another row. Two images mean
    // that it stayed within its own row, and the comma in the first name didn't split that either.
    EXPECT_EQ(std::pair(media_index.bank_count, media_index.image_count), std::pair(2, 2));
    EXPECT_STREQ(media_index.image_info[0].text, "Sun, rising");
    EXPECT_EQ(media_index.image_info[1].numbers[1], 720);
    // The index holds a slot number for the picture; the path made from it is absolute, while
    // data.read wants one relative to the data folder.
    EXPECT_EQ(
        data.read(QDir(data.path()).relativeFilePath(media_thumb_slot(int(media_index.images()[1].icon)))),
        "picture number 01");
    EXPECT_EQ(media_servers[slot].current_bank, MEDIA_BANK_NONE);
}

TEST_F(MsexClient, CommandsArriveAsVendrelReadsThem)
{
    const int slot = add("10.77.0.2");
    const Server server = connect(slot, "10.77.0.2");
    // The next message to arrive is then the command itself.
    server.skipTo("GVSr");
    for (const char *text : {"Sunset", ""}) {
        ASSERT_EQ(msex_send_record(slot, 4, 9, 0, 2, text), 1);
        // What was sent is put into a fresh message and read by the program's own parser, so the
        // sending and the reading side are checked against each other. The empty text must pass
        // too.
        const QByteArray sent = clientMessage("Recd", 0, server.receive().mid(6));
        CitpMessage message;
        MsexRecordRequest request;
        ASSERT_TRUE(citp_open_message(span(sent), &message) && msex_read_record_request(message, &request));
        EXPECT_EQ(std::tuple(request.command, request.library, request.element), std::tuple(2, 4, 9));
        EXPECT_STREQ(request.text, text);
    }
    MediaWorker().sendDMXConfigCommand(slot, UF_SACN_OUT, 3, 100, true);
    // The values 3 and 100 count from 0 and are sent as 4 and 101. The text ends with a zero byte.
    EXPECT_EQ(server.receive(), bytes({1, 0}) + "rDMX" + "BSRE1.31/4/101/Vendrel Quick" + '\0');
}

TEST_F(MsexClient, ARecordedElementIsFetchedAnew)
{
    const int slot = add("10.77.0.2");
    const Server server = connect(slot, "10.77.0.2");
    // The command also fetches the new picture before it returns, so a second thread has to answer
    // meanwhile.
    auto answers = std::async(std::launch::async, [&] {
        for (QByteArray request; !(request = server.receive()).isEmpty();) {
            const QByteArray type = request.mid(2, 4);
            if (type == "GELI")
                server.send(libraries(0, {2, 1}));
            else if (type == "GEIn") // the library that is listed last lacks the element
                server.send(request[7] != '\0' ? elements(0, 1, {"Other"}) : elements(0, 0, {"Old", "New"}));
            else if (type == "GETh")
                server.send(thumbnail(0, request[16], request[18], "the new picture"));
        }
    });
    EXPECT_EQ(msex_send_record(slot, 0, 1, 0, 1), 1);
    // Lets the answering thread see the end of the connection, without which the wait would not
    // return.
    msex_close_socket(slot);
    answers.wait();
    EXPECT_EQ(data.read("thumbs/10.77.0.2/thumb0_5.jpg"), "the new picture");
}

TEST_F(MsexClient, ThePictureGoesWithTheServerAndComesBackWithIt)
{
    const int slot = add("10.77.0.2");
    Server server = connect(slot, "10.77.0.2", "Vendrel v1.9.8.3 on stage");
    // The four parts of the version in the name are put together as digits of one number.
    EXPECT_EQ(citp_peers().at(0).version, 1983u);
    EXPECT_TRUE(media_servers[slot].has(MEDIA_JPEG_FRAMES));
    server.send(output + plain(7, Qt::red));
    ASSERT_TRUE(shows(slot, Qt::red));

    close(server.socket);
    ASSERT_TRUE(pollUntil([&] { return shown(slot).isNull(); }));
    server = connect(slot, "10.77.0.2");
    // The main output now has another number than before. The client must go by the new list and
    // not ask for 7 again.
    server.send(sources({{2, "Renumbered", 255}}) + plain(2, Qt::green));
    ASSERT_TRUE(shows(slot, Qt::green));
    media_msex_forward();
    server.skipTo("RqSt");

    // The same show is opened again, and then one with another server.
    media_servers_reset();
    // With the same address as before, the slot keeps its open connection: the request arrives at
    // the old socket without a new connect.
    add("10.77.0.2");
    media_msex_forward();
    server.skipTo("GVSr");
    server.send(output + plain(7, Qt::blue));
    EXPECT_TRUE(shows(slot, Qt::blue));
    media_servers_reset();
    add("10.77.0.3");
    media_msex_forward();
    // Another address in the same slot ends the connection to the former server.
    EXPECT_EQ(msex_slot(slot).link.socket, 0);
}

TEST_F(MsexClient, ABrokenMessageEndsThatConnectionOnly)
{
    const int good = add("10.77.0.2"), bad = add("10.77.0.3");
    const Server goodServer = connect(good, "10.77.0.2");
    // Overwrites the size field at offset 8. A size of 23 leaves 3 bytes behind the header, too
    // few for version and type; 200000 claims far more than follows.
    const auto withSize = [this](int size) { return QByteArray(output).replace(8, 4, u32(size)); };
    // The others are well framed but contradict themselves inside: counts of 65535 or 3 without
    // that many records, a name without its end, and pictures of 60000 bytes of which three
    // follow.
    const QByteArray hostile[] = {
        withSize(23),
        withSize(200000),
        QByteArray(40, 'x'),
        clientMessage("ELIn", 2, bytes({1}) + u16(65535)),
        clientMessage("MEIn", 0, bytes({1, 1, 0, 0, 0}) + "a name without an end!"),
        clientMessage("VSrc", 0, u16(3)),
        clientMessage("StFr", 1, u16(7) + "RGB8" + u16(1) + u16(1) + u16(60000) + "abc"),
        clientMessage("EThn", 0, bytes({1, 0, 0}) + "JPEG" + u16(1) + u16(1) + u16(60000) + "abc"),
    };
    // Each message costs the server its connection, so each one gets a new one.
    for (const QByteArray &message : hostile) {
        const Server server = connect(bad, "10.77.0.3");
        server.send(message);
        EXPECT_TRUE(pollUntil([&] { return !msex_slot(bad).link.socket; })) << message.toHex().constData();
        close(server.socket);
    }
    // The other server has stayed connected all the time and still delivers its pictures.
    goodServer.send(output + plain(7, Qt::red));
    EXPECT_TRUE(shows(good, Qt::red));
}

TEST_F(MsexClient, FalsePicturesAndOverlongListsChangeNothingElse)
{
    const int slot = add("10.77.0.2", MEDIA_TYPE_MSEX, 40);
    const QByteArray small = compressed({8, 8}, Qt::blue, "PNG");
    // At one bit a pixel this compresses to very little, but has 64 million pixels: 256 MB if
    // unpacked to 32 bits each.
    QImage huge(8000, 8000, QImage::Format_Mono);
    huge.fill(0);
    QBuffer bomb;
    huge.save(&bomb, "PNG");
    QByteArray damaged = small;
    // Four letters and four bytes further on lies compressed data. The chunk's name and length
    // stay right and only its content is spoilt.
    damaged[damaged.indexOf("IDAT") + 8] = char(~damaged[damaged.indexOf("IDAT") + 8]);
    testing::internal::CaptureStderr();
    // Only the red frame for source 7 is sound; the later ones for it are blue or damaged. One
    // lacks a single byte of the 30000 that 100 by 100 pixels need, others state a size or format
    // that isn't that of their data. The handler must return non-zero for all of them, and red
    // must stay.
    for (const QByteArray &message : {
             sources({{7, "", 255}, {5, "", 31}, {6, "", 39}}),
             plain(7, Qt::red),
             frame(0, 7, "RGB8", {100, 100}, QByteArray(29999, 1)),
             frame(1, 7, "RGB8", {0, 0}, ""),
             frame(1, 7, "PNG ", {9, 8}, small),
             frame(1, 7, "PNG ", {8, 8}, damaged),
             frame(1, 7, "PNG ", {8, 8}, small.left(small.size() / 2)),
             frame(1, 7, "JPEG", {8, 8}, small),
             frame(1, 7, "fPNG", {8, 8}, small),
             frame(1, 7, "PNG ", {8, 8}, bomb.data()),
             frame(1, 7, "PNG ", {8000, 8000}, bomb.data()),
             plain(5, Qt::blue),
             layerStatus(0, 39, 1, 1),
             libraries(2, QVector<int>(300, 1)),
         })
        EXPECT_NE(msex_handle_message(slot, span(message)), 0u);
    // What a library writes there isn't limited as the log is.
    EXPECT_EQ(testing::internal::GetCapturedStderr().find("libpng"), std::string::npos);
    EXPECT_EQ(shown(slot).pixelColor(0, 0), Qt::red);
    // Of the 300 libraries in the message 256 are kept.
    EXPECT_EQ(msex_slot(slot).libraries.size(), 256u);
}

TEST_F(MsexClient, FramesToTheGroupWaitForTheMediaThreadAndFindTheirOutput)
{
    // Two entries share one server, and each shows one of its outputs: the first source 0, the
    // second source 1. The list of sources is handed to the first entry only.
    const int first = add("10.77.0.2", MEDIA_TYPE_ONE_OUTPUT),
              second = add("10.77.0.2", MEDIA_TYPE_ONE_OUTPUT);
    msex_handle_message(first, span(sources({{0, "A", 255}, {1, "B", 255}, {2, "C", 255}})));
    citp_receive_datagram(address("10.77.0.2"), span(plain(1, Qt::green)));
    citp_receive_datagram(address("10.77.0.2"), span(plain(0, Qt::red)));
    citp_receive_datagram(address("10.77.0.2"), span(plain(2, Qt::blue)));
    citp_receive_datagram(address("10.77.0.3"), span(plain(0, Qt::blue)));
    // Receiving a datagram only stores the frame. It reaches the entries when the media thread
    // forwards it.
    EXPECT_TRUE(shown(first).isNull());
    media_msex_forward();
    // Source 2 has no entry and the last frame came from a server that isn't listed, so neither
    // blue picture may appear.
    EXPECT_EQ(shown(first).pixelColor(0, 0), Qt::red);
    EXPECT_EQ(shown(second).pixelColor(0, 0), Qt::green);
}

TEST_F(MsexClient, AServerThatDoesNotAnswerHoldsUpNoOther)
{
    // The silent entry comes first, so waiting for it would keep the other from its turn.
    const int silent = add("10.77.0.99"), live = add("10.77.0.2");
    citp_receive_datagram(address("10.77.0.99"), span(announcement(PORT, "MediaServer", "Gone")));
    media_msex_forward();
    // The attempt is still under way, yet the call has returned.
    EXPECT_NE(msex_slot(silent).connecting, 0);
    connect(live, "10.77.0.2").send(output + plain(7, Qt::red));
    EXPECT_TRUE(shows(live, Qt::red));
    // The peer that never answered is dropped from the table in the end and the other one stays.
    EXPECT_TRUE(pollUntil([] { return citp_peers().size() == 1; }));
}

TEST_F(MsexClient, TheTableOfPeersStartsAnewWhenItIsFull)
{
    for (int port = 1; port <= 100; ++port)
        for (int again = 0; again < 2; ++again)
            citp_receive_datagram(address("10.77.0.2"), span(announcement(port, "VISUALIZER", "Vendrel")));
    // Each port was announced twice, but a repeat finds its peer again: 100 entries, not 200.
    ASSERT_EQ(citp_peers().size(), 100u);
    EXPECT_EQ(citp_peers()[0].kind, CitpPeerKind::VISUALISER);
    EXPECT_EQ(citp_peers()[0].version, 0u);
    citp_receive_datagram(address("10.77.0.3"), span(announcement(1, "MediaServer", "One more")));
    // One peer beyond the 100 empties the whole table, and the new one isn't entered either. Peers
    // get back in as they announce themselves again.
    EXPECT_TRUE(citp_peers().empty());
}

TEST_F(MsexClient, AVendrelThatIsHeardGetsAnEntryUntilItFallsSilent)
{
    // Needed so that the automatic connection finds someone to accept it.
    hosts.listenerThere("10.77.0.2", PORT);
    for (const uint64_t tick : {100, 133}) {
        engine_tick = tick;
        engine_view_update();
        citp_receive_datagram(address("10.77.0.2"),
                              span(announcement(PORT, "MediaServer", "Vendrel v1.0.0.2")));
    }
    msex_auto_connect();
    EXPECT_STREQ(media_servers[0].name, "Vendrel 0");
    EXPECT_EQ(msex_slot(0).state, MsexState::CONNECTED);
    // One tick more than five times the 33 that lay between the two announcements. After that
    // silence the entry is removed and its connection closed.
    engine_tick += 5 * 33 + 1;
    engine_view_update();
    msex_auto_connect();
    EXPECT_EQ(media_servers[0].address, 0u);
    EXPECT_EQ(msex_slot(0).link.socket, 0);
}

} // namespace
