/*
 * Plays an outside CITP program against the engine's receiver over a loopback connection. The
 * fixture listens, lets the engine connect and keeps the accepted socket as peer. begin() and the
 * msex_put calls build a packet, tell() sends it and has the engine receive it, and heard()
 * returns what the engine sent. The tests then look at the selection, levels, stage items or icon
 * file that came of it.
 */
#include "sceniva/enginebuild/citp_receive.h"

#include <QBuffer>
#include <QImage>
#include <bit>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <poll.h>

#include "engine/citp/message.h"
#include "engine/citp/packet.h"
#include "engine/comms/citp_link.h"
#include "engine/comms/ports.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/personality/icons/icons.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/universes.h"
#include "tests/support/console.h"
#include "tests/support/show_dump.h"
#include "tests/support/two_hosts.h"

namespace
{

class OutsideVisualiser : public testing::Test
{
protected:
    OutsideVisualiser()
    {
        universe_flags[0] = UF_CITP_VIS;
        const int listener = comms_open_port(SOCK_STREAM, 4000);
        EXPECT_TRUE(citp_connect(address("127.0.0.1"), 4000, 10000));
        uint32_t ip;
        peer = comms_accept(listener, &ip);
        // Reading the greeting also takes it off the socket, so that later calls of heard() begin
        // with the answers.
        EXPECT_TRUE(heard().contains("PINFPNam"));
    }

    void begin(const char (&layer)[5], uint32_t type, std::initializer_list<int> words)
    {
        citp_packet_begin(&packet, citp_code(layer), type);
        for (int word : words)
            msex_put_u16(&packet, word);
    }
    // In two parts, with a step between them.
    void tell()
    {
        const auto bytes = msex_packet_finish(&packet);
        // The receiver has to keep the first half until the second one arrives, since neither is a
        // packet by itself.
        for (const auto part : {bytes.first(bytes.size() / 2), bytes.subspan(bytes.size() / 2)}) {
            send(peer, part.data(), part.size(), 0);
            pollfd waiting = {citp_link_socket(), POLLIN, 0};
            poll(&waiting, 1, 10000);
            citp_peer_receive();
        }
    }
    QByteArray heard() const
    {
        char bytes[2000];
        return {bytes, std::max(TwoHosts::receive(peer, bytes, sizeof bytes), 0)};
    }

    Console desk{3, {{ATTRIB_INTENSITY}}};
    TwoHosts hosts;
    MsexPacket packet;
    int peer;
};

} // namespace

TEST_F(OutsideVisualiser, SelectsHeadsAndSetsLevels)
{
    using Heads = std::vector<uint32_t>;
    // Each step starts from the selection that the last one left. For Sele the first word tells
    // whether to replace the selection, then come the count and the heads: 0, 1, 2 adds head 2 to
    // 3 and 1. A count of 5 with a single head is refused and changes nothing. DeSe with a count
    // of 0 clears everything.
    const struct {
        const char (&type)[5];
        std::initializer_list<int> words;
        Heads selected;
    } steps[] = {{"Sele", {0, 2, 3, 1}, {3, 1}}, {"Sele", {0, 1, 2}, {3, 1, 2}}, {"DeSe", {1, 1}, {3, 2}},
                 {"Sele", {1, 5, 1}, {3, 2}},    {"Sele", {1, 1, 1}, {1}},       {"DeSe", {0}, {}}};
    for (const auto &step : steps) {
        begin("FSEL", citp_code(step.type), step.words);
        tell();
        EXPECT_EQ(comms_selected_heads(), step.selected);
    }
    head_table[3].chan_type |= CHAN_INV;
    // The last word carries two levels, the low byte first: 10 for head 2 and 55 for head 3, whose
    // inverted channel makes it 255 - 55 = 200.
    begin("SDMX", citp_code("ChBk"), {0, 1, 2, 10 | 55 << 8});
    tell();
    EXPECT_EQ(head_table[2].prog_level, 10);
    EXPECT_EQ(head_table[3].prog_level, 200);
}

TEST_F(OutsideVisualiser, GetsThePatchAndPlacesItsHeads)
{
    begin("FPTC", citp_code("SPtc"), {});
    tell();
    EXPECT_TRUE(heard().contains(QByteArray("Ptch\0\0\0\0\1\0\0\0\0\0\1\0Acme\0Spot\0", 26)));
    // An update comes first and must not create an item for a fixture that has none; the same data
    // sent as no update does.
    for (const int update : {1, 0}) {
        begin("CAEX", 0x20201, {});
        msex_put_u8(&packet, update);
        for (int word : {1, 0, 0, 0, 0, 0, 1, 0, 1, 1, 0, 2, 0, 0}) // one fixture, patched at 1-2
            msex_put_u16(&packet, word);
        for (float value : {1.f, 2.f, 3.f, 0.f, 0.5f, 0.f})
            msex_put_u32(&packet, std::bit_cast<uint32_t>(value));
        tell();
        ASSERT_EQ(item_find_for_head(2) != nullptr, !update);
    }
    EXPECT_EQ(item_find_for_head(2)->z, 3);
    // The angle arrives in radians: 0.5 * 180 / pi is 28.65 degrees.
    EXPECT_NEAR(item_find_for_head(2)->yaw, 28.65, 0.01);
}

TEST_F(OutsideVisualiser, ItsPictureBecomesTheIcon)
{
    const uint32_t icon = icon_id_of(ICON_USER_SNAPSHOTS, 1);
    citp_request_snapshot(icon);
    EXPECT_EQ(heard().size(), 28);
    begin("CAEX", 0x101, {1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    tell();
    // The snapshot request itself waits for the peer's 0x101 packet; the 28 bytes before were sent
    // without it.
    EXPECT_EQ(heard().size(), 53);

    QBuffer jpeg;
    QImage picture(16, 16, QImage::Format_RGB32);
    picture.fill(Qt::red);
    picture.save(&jpeg, "JPEG");
    // Spaces after the picture make even half of the packet larger than 10000 bytes, so the
    // receive buffer has to grow and must be back at 10000 afterwards.
    const QByteArray padded = jpeg.data().leftJustified(20000);
    begin("CAEX", 0x201, {});
    msex_put_u8(&packet, 1);
    msex_put_u32(&packet, uint32_t(padded.size()));
    msex_put_bytes(&packet, padded.constData(), padded.size());
    tell();
    EXPECT_TRUE(QFile::exists(icon_file_name(icon)));
    EXPECT_EQ(citp_receive_capacity(), 10000u);

    begin("FSEL", 0, {0});
    // Spoils the start of the header, after which the receiver can't find packets in the stream
    // and has to close the link.
    packet.bytes[0] = 'X';
    tell();
    EXPECT_FALSE(citp_is_open());
}
