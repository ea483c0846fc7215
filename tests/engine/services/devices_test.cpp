/*
 * Plays a device on a small HTTP server and checks both what the clients for relay panels, nodes
 * and LED processors send and what they store from the answers. A test fills in pages by request
 * line, sets a client going and calls exchange(), which waits for the replies and returns the
 * requests that came in. What the clients learn ends up in global tables, which the tests read
 * directly. Waiting times are counted in engine_tick, which the tests move forward by hand.
 */
#include <QBuffer>
#include <gtest/gtest.h>

#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/bitmap.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/services/devices/chauvet.h"
#include "engine/services/devices/lyntec.h"
#include "engine/services/devices/megapixel_vr.h"
#include "engine/show/edits/sync.h"
#include "engine/showfile/safe/secrets.h"
#include "tests/support/http_server.h"
#include "tests/support/media_files.h"

namespace
{

struct Devices : testing::Test {
    Devices()
    {
        // Looks the page up when the request arrives, so a test can change pages between two
        // exchanges. Requests without a page get an empty JSON object.
        device.answer = [this](const auto &request) {
            return HttpServer::file(pages.value(request.line, "{}"));
        };
    }
    // What the device has got once the client has all its answers, a line each, sorted.
    std::string exchange(const QObject *client)
    {
        // A client that has sent nothing has no replies, so the condition holds at once and the
        // result is empty.
        EXPECT_TRUE(waitFor([client] {
            const auto replies = client->findChildren<QNetworkReply *>();
            return std::all_of(replies.begin(), replies.end(), std::mem_fn(&QNetworkReply::isFinished));
        }));
        // Taking the requests also removes them, so each exchange shows only new ones. They are
        // sorted because parallel requests arrive in no fixed order.
        QList<QByteArray> requests = device.takeRequests();
        std::sort(requests.begin(), requests.end());
        return requests.join('\n').toStdString();
    }

    // Declared before the server, which is built from it.
    TwoHosts hosts;
    DataDirectory data;
    HttpServer device{hosts, "10.77.0.3"};
    QMap<QByteArray, QByteArray> pages;
};

TEST_F(Devices, AProtectedRelayPanelIsWatchedAndSwitched)
{
    LyntecPanel &panel = lyntec_panels[4] = {address("10.77.0.3"), {}, "Hall", "crew", "secret"};
    device.login = "crew:secret";
    // The 25 digits under P2A run past the last relay; 209 still gets its state. "P2X" and the
    // bare "Z3" are incomplete or unknown keys that must do no harm.
    pages["GET /p1.cgi"] = "P21=1100&P2A=" + QByteArray(25, '1') + "&Z3B=1&P2X=1&Z3";
    pages["GET /config2.cgi"] = "T0A=Stage left\r\nT0A=Fan\nTD3=none\nZ0B=A very long name of a zone";
    pages["GET /config.cgi"] = "Z12=0102\nZ10=0102030A\nZ11=0103\nZ1B=04FF\nZ4B=2\nZ4";
    lyntec_create();
    lyntec_instance->requestStatus(4); // alone: whether a zone changes depends on which answer comes first
    exchange(lyntec_instance);
    engine_tick += 2000;
    lyntec_poll_all();
    EXPECT_EQ(exchange(lyntec_instance), "GET /config.cgi\nGET /config2.cgi\nGET /p1.cgi");
    // Reading a state for the first time does not count as a change.
    EXPECT_FALSE(lyntec_changed());
    // The name was sent twice and the later one stays. The zone's name is cut to 15 characters.
    EXPECT_STREQ(panel.relays[9].name, "Fan");
    EXPECT_STREQ(panel.zones[10].name, "A very long nam");
    for (const auto &[relay, state] : {std::pair(1, 0x10101u), {2, 0x100u}, {9, 0xB0000u}, {209, 0x101u}})
        EXPECT_EQ(panel.relays[relay].state, state) << relay;
    // Put together from two pages: Z4B=2 gives the highest byte and Z3B=1 the lower two.
    EXPECT_EQ(panel.zones[10].state, 0x02000101u);

    // The callback captures nothing, so what it records has to live in a static.
    static QString changes;
    host_power_relay_state = [](int index, int relay, int state) {
        changes += QString("%1/%2=%3 ").arg(index).arg(relay).arg(state);
        return 0;
    };
    // Against the earlier 1100, the second digit goes from 1 to 2 and the fourth from 0 to 1.
    // These are the two changes reported below, with relays counted from 1.
    pages["GET /p1.cgi"] = "P21=1201&Z3B=0";
    EXPECT_TRUE(lyntec_poll_panel(4) && lyntec_set_relay(4, 22, 1) && lyntec_set_zone(4, 10, 2));
    // One past the last relay, a zone out of range and a panel that was not set up are refused,
    // and the list of requests shows that nothing was sent for them.
    EXPECT_FALSE(lyntec_set_relay(4, 210, 0) || lyntec_set_zone(4, 12, 0) || lyntec_poll_panel(3));
    EXPECT_EQ(exchange(lyntec_instance), "GET /p1.cgi\nGET /p1.cgi?Bxb=0\nGET /p1.cgi?ZxB=2");
    EXPECT_EQ(changes, "4/2=2 4/4=1 ");
    EXPECT_TRUE(lyntec_changed() && lyntec_relay_state23() && (panel.zones[10].state & LYNTEC_CHANGED));
}

TEST_F(Devices, APanelThatPacksItsPagesIsReadButNotWithoutEnd)
{
    lyntec_panels[0].address = address("10.77.0.3");
    Lyntec client;
    const QByteArray states = "P21=1";
    // The second page packs small but unpacks to more than 17 MiB. It must be dropped as a whole:
    // its P21=2 would change the relay, which has to keep the 0x101 of the first page.
    for (const QByteArray &page : {states, "P21=2" + QByteArray(17 << 20, ' ')}) {
        device.answer = [&page](const auto &) {
            return HttpServer::file(gzipped(page), "200 OK", "Content-Encoding: gzip\r\n");
        };
        client.requestStatus(0);
        exchange(&client);
        EXPECT_EQ(lyntec_panels[0].relays[0].state, 0x101u);
    }
}

TEST_F(Devices, TheDemonstrationPanelNeedsItsHost)
{
    lyntec_panels[0].address = LYNTEC_DEMO_ADDRESS;
    EXPECT_FALSE(Lyntec().pollPanel(0));
    // Only now is there a host to stand in for the demonstration address, so the poll that failed
    // above can go out.
    data.write("servers.txt", "relay_demo_host=10.77.0.3");
    Lyntec client;
    client.requestStatus(0);
    EXPECT_EQ(exchange(&client), "GET /p1.cgi");
    EXPECT_EQ(lyntec_panels[0].flags, LYNTEC_STATUS_READ);
}

TEST_F(Devices, OnlyANodeThatIsNamedGetsThePassword)
{
    device.login = "admin:right";
    // The 0x10 is not valid JSON, yet has to be read as 16. The version takes one hex digit from
    // each of 2, 5 and 19, which is 0x13 and leaves the 3: 0x253.
    pages["GET /get_values.cgi"] = R"({"x":1,"data":[1,2,3,4,-5,0x10,2,5,19,0,0,0,0,0,15,16]})";
    // The repeated address makes no second node, or the successful poll below would show two
    // requests.
    for (const char *ip : {"10.77.0.4", "10.77.0.3", "10.77.0.3"})
        chauvet_add_node(address(ip));
    chauvet_create();
    const auto poll = [this](const QByteArray &password, const QByteArray &named = "10.77.0.9, 10.77.0.3") {
        data.write("secrets.dat",
                   "node_user = admin\r\nnode_password=" + password + "\r\nnode_address=" + named);
        // Clears what the previous call loaded, so that each poll depends on its own file alone.
        chauvet_password[0] = chauvet_password_addresses[0] = 0;
        secrets_load();
        EXPECT_EQ(QFileInfo(data.path("secrets.dat")).permission(QFile::ReadGroup | QFile::ReadOther), false);
        chauvet_poll_all();
        return exchange(chauvet_instance);
    };
    EXPECT_EQ(poll(""), "");
    EXPECT_EQ(poll("right", ""), "");
    // The listed address merely begins with that of the node, so it has to be compared as a whole.
    EXPECT_EQ(poll("right", "10.77.0.30"), "");
    const int room = sizeof chauvet_password_addresses - 1;
    // The commas and the 10 characters of the address are one more than fits. Cutting off the last
    // digit would leave exactly the address of the node.
    EXPECT_EQ(poll("right", QByteArray(room - 9, ',') + "10.77.0.30"), ""); // cut, it would name another
    // Up to here the password must not have been sent at all, not even in a request that failed.
    EXPECT_TRUE(device.loginsSeen.isEmpty());
    EXPECT_EQ(poll("wrong"), "");
    EXPECT_EQ(poll("right"), "GET /get_values.cgi");
    const ChauvetNode &node = chauvet_nodes.at(1);
    EXPECT_EQ((std::vector<int>{node.item5, node.item6, node.version, node.item15, node.item25, node.flags}),
              (std::vector<int>{-5, 16, 0x253, 15, 15, 1}));
    EXPECT_EQ(chauvet_nodes[0].flags, 0);

    for (uint32_t ip = 1; ip < 2 * CHAUVET_NODES_MAX; ++ip)
        chauvet_add_node(ip);
    EXPECT_EQ(chauvet_nodes.size(), CHAUVET_NODES_MAX);
}

struct LedProcessor : Devices {
    LedProcessor()
    {
        engine_tick = 1000;
        entry.type = MEDIA_TYPE_LED_PROCESSOR;
        entry.flags = MEDIA_ENABLED;
        entry.address = address("10.77.0.3");
        // Receiver "b" has no group id and counts as group 0, while "c" with -1 belongs to none.
        // That makes two receivers in the group.
        pages["GET /api/v1/public"] = R"({"dev":{"display":{"width":1000,"height":500},
            "receivers":{"a":{"x":10,"y":20,"groupId":0,"info":{"pixelsW":64}},"b":{"x":74,"y":20},
                         "c":{"groupId":-1}},"groups":{"0":{"name":"Upstage wall, left"}}}})";
        // Groups are counted from 1 here, so this is the group with id 0.
        control.group = 1;
    }
    std::string apply()
    {
        megapixel_apply(2, control);
        return exchange(megapixel_instance);
    }

    MediaServerEntry &entry = media_servers[2];
    MegapixelGroupControl control = {};
};

TEST_F(LedProcessor, ItIsDescribedThenGetsWhatChanges)
{
    // The first call only asks for the description; changes can be worked out once it has arrived.
    EXPECT_EQ(apply(), "GET /api/v1/public");
    EXPECT_EQ(megapixel_group_receiver_count(2, 0), 2);
    EXPECT_EQ(megapixel_receiver_pixels_w(2, 0), 64);
    EXPECT_STREQ(megapixel_find_group(2, 0)->name, "Upstage wall, l");

    // 0x80 is half of the range: red becomes 0.5 and x becomes 500 of the display's 1000. Receiver
    // "b" goes to 564, as it keeps its distance of 64 from "a".
    control.intensity[0] = control.red[0] = control.x[0] = 0x80;
    control.mask_left = 10;
    const std::string group =
        R"(PATCH /api/v1/public {"dev":{"groups":{"0":{"gains":{"b":0,"g":0,"i":1,"r":0.5},)"
        R"("mask":{"enabled":true,"offset":{"b":0,"l":-10,"r":0,"t":0}}}}}})";
    EXPECT_EQ(apply(), group + R"(
PATCH /api/v1/public {"dev":{"receivers":{"a":{"x":500,"y":0}}}}
PATCH /api/v1/public {"dev":{"receivers":{"b":{"x":564,"y":0}}}})");
    // Nothing differs from what was sent last, so nothing goes out.
    EXPECT_EQ(apply(), "");

    // Positions are left out from here on, while group and input are still sent.
    entry.flags |= MEDIA_NO_POSITIONS;
    control.selector = MEGAPIXEL_HDMI;
    control.media = 255;
    EXPECT_EQ(apply(), group + R"(
PATCH /api/v1/public {"dev":{"ingest":{"input":"hdmi"}}}
PATCH /api/v1/public {"dev":{"ingest":{"testPattern":{"enabled":false,"motion":false,"type":""}}}}
POST /api/v1/media/show {"name":"whitefullhd.png"})");
    control.selector = MEGAPIXEL_IDENTIFY;
    control.media = 0;
    // Identifying covers all receivers, even "c", which is in no group.
    EXPECT_EQ(apply(), R"(PATCH /api/v1/data {"dev":{"ingest":{"testPattern":{"mediaEnabled":false}}}}
PATCH /api/v1/data {"dev":{"receivers":{"a":{"identifyEnabled":true}}}}
PATCH /api/v1/data {"dev":{"receivers":{"b":{"identifyEnabled":true}}}}
PATCH /api/v1/data {"dev":{"receivers":{"c":{"identifyEnabled":true}}}}
)" + group + R"(
PATCH /api/v1/public {"dev":{"ingest":{"input":"sdi1"}}}
PATCH /api/v1/public {"dev":{"ingest":{"testPattern":{"enabled":true,"motion":false,"type":"blue"}}}})");
}

TEST_F(LedProcessor, ChangesWaitForAnAnswerOrTwoSecondsAndForTheConsoleInCharge)
{
    // An entry with this name gets its description without a request, so the first call sends
    // nothing and yet there are 7 receivers.
    strcpy(entry.name, "Test");
    // The empty page leaves the change without a proper answer, so the next one has to wait: 66
    // ticks are too few and 67 are enough.
    pages["PATCH /api/v1/public"] = "";
    EXPECT_EQ(apply(), "");
    EXPECT_EQ(megapixel_receiver_count(2), 7);
    ++control.red[0];
    EXPECT_NE(apply(), "");
    ++control.red[0];
    engine_tick += 66;
    EXPECT_EQ(apply(), "");
    ++engine_tick;
    // A console that follows another sends nothing, but must not mark the change as sent either,
    // since it goes out once the state is off.
    ms_state = MS_STATE_SLAVE;
    EXPECT_EQ(apply(), "");
    ms_state = MS_STATE_OFF;
    EXPECT_NE(apply(), "");
    entry.flags = 0;
    apply();
    // An entry that is switched off loses its description.
    EXPECT_EQ(megapixel_display_width(2), 0);
}

TEST_F(LedProcessor, ThePreviewGrowsItsBitmapUpToFullHd)
{
    apply();
    entry.preview = alloc_bitmap(0, 100, 100, 0);
    // The first picture is larger than the bitmap and makes it grow. The second is one pixel wider
    // than full HD and is dropped, so width and update count stay as they were.
    for (const QSize size : {QSize(640, 360), QSize(1921, 1080)}) {
        QImage image(size, QImage::Format_RGB32);
        image.fill(Qt::red);
        QBuffer jpeg(&pages["GET /api/v1/preview/preview"]);
        image.save(&jpeg, "JPG");
        engine_tick += 33;
        megapixel_request_preview(2);
        // Asks again while the first request is under way; only one may reach the device.
        megapixel_request_preview(2);
        EXPECT_EQ(exchange(megapixel_instance), "GET /api/v1/preview/preview");
        ASSERT_EQ(entry.preview->width, 640);
    }
    EXPECT_EQ(entry.preview->update_count, 1u);
    // The picture is red, so red lies in the lowest byte. JPEG loses a little, hence not exactly
    // 255.
    EXPECT_GT(entry.preview->pixels[640 * 360 - 1] % 256, 250u);
    EXPECT_TRUE(entry.flags & MEDIA_HAS_PREVIEW);
}

} // namespace
