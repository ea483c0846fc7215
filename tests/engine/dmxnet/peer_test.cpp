// The Open Lighting Architecture as the other end of every protocol, and Wireshark's dissectors as the judge
// of what this end sends.
#include <QElapsedTimer>
#include <QProcess>
#include <QRegularExpression>
#include <QThread>
#include <gtest/gtest.h>

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/artnet/artnet_nodes.h"
#include "engine/dmxnet/pathport/pathport.h"
#include "engine/dmxnet/sacn/sacn.h"
#include "engine/dmxnet/shownet/shownet.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/options.h"
#include "tests/engine/dmxnet/input.h"
#include "tests/support/capture.h"
#include "tests/support/ola_peer.h"
#include "tests/support/two_hosts.h"

namespace
{
// Engine universe i receives what the peer's universe i + 1 sends, and i + 4 sends to the peer's i + 5.
struct Protocol {
    const char *device; // as the peer calls it
    uint32_t in_flag, out_flag;
    int in_address, in_port; // what the peer's port makes of its universe
    int out_address, out_port;
    const char *dissected; // one of our packets with levels
};
const Protocol protocols[] = {
    {"E1.31", UF_SACN_IN, UF_SACN_OUT, 0, 0, 4, 0, "udp:acn\t5\t\t5568\t\n"},
    {"ArtNet", UF_ARTNET_IN, UF_ARTNET_OUT, 2, 0, 6, 0, "udp:artnet:dmx_chan\t\t6\t6454\t\n"},
    {"Pathport", UF_PATHPORT_IN, UF_PATHPORT_OUT, 3, 0, 7, 0, "udp:pathport"},
    {"ShowNet", UF_SHOWNET_IN, UF_SHOWNET_OUT, 0, 0, 1, 1, "udp:data\t\t\t2501\t\n"},
};

// Runs the engine until something holds, for at most so many seconds.
template <typename Condition>
bool run_engine(Input *input, const std::vector<uint8_t> &output, int seconds, Condition done)
{
    QElapsedTimer clock;
    clock.start();
    while (clock.elapsed() < seconds * 1000) {
        artnet_send_all(output.data(), input->buffer(), 0);
        sacn_send_all(output.data(), input->buffer(), 0);
        pathport_send_all(output.data(), input->buffer());
        shownet_send_all(output.data(), input->buffer());
        ++engine_tick;
        if (done())
            return true;
        QThread::msleep(30);
    }
    return false;
}
} // namespace

TEST(Peer, UnderstandsUsAndWeUnderstandIt)
{
    TwoHosts hosts;
    Input input(8, 0);
    std::vector<uint8_t> output(input.levels.size());
    for (int i = 0; i < 4; ++i) {
        universe_flags[i] = UF_ENABLED | protocols[i].in_flag;
        universe_set_in_address(i, protocols[i].in_address);
        universe_flags[i + 4] = UF_ENABLED | protocols[i].out_flag;
        universe_set_out_address(i + 4, protocols[i].out_address);
        output[size_t((i + 4) * 512)] = uint8_t(100 + i);
        output[size_t((i + 4) * 512 + 511)] = uint8_t(200 + i);
    }
    // It sends Art-Net only to nodes that asked for the universe, so our answers to its polls count.
    option_artnet_type = ARTNET_V4_UNICAST;
    option_sacn_type = SACN_SYNC;
    ASSERT_TRUE(artnet_open_socket() && sacn_open_socket() && pathport_open_socket() &&
                shownet_open_socket());

    Capture capture;
    OlaPeer peer(&hosts);
    ASSERT_TRUE(run_engine(&input, output, 60, [&] { return !peer.device("E1.31").isEmpty(); }));
    for (int i = 0; i < 4; ++i) {
        peer.patch(protocols[i].device, protocols[i].in_port, i + 1, false);
        peer.patch(protocols[i].device, protocols[i].out_port, i + 5, true);
    }

    // What it sends.
    const bool arrived = run_engine(&input, output, 60, [&] {
        for (int i = 0; i < 4; ++i)
            peer.run("ola_set_dmx", {"-u", QString::number(i + 1), "-d", QString("%1,7,8").arg(i + 10)});
        return input.at(0, 1) == 10 && input.at(1, 1) == 11 && input.at(2, 1) == 12 && input.at(3, 1) == 13;
    });
    EXPECT_TRUE(arrived);
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(input.at(i, 1), i + 10) << protocols[i].device;
    EXPECT_EQ(artnet_node_count(true), 1);
    EXPECT_TRUE(peer.run("ola_artnet", {"-d", peer.device("ArtNet"), "-u", "2"}).contains("10.77.0.1"));

    // What we send. The recorder writes a line "universe levels" for each frame.
    QProcess recorder;
    QFile recording(peer.startRecording(&recorder, "5,6,7,8"));
    EXPECT_TRUE(run_engine(&input, output, 60, [&] {
        capture.take();
        return recorder.waitForFinished(1);
    }));
    ASSERT_TRUE(recording.open(QIODevice::ReadOnly));
    const QString recorded = recording.readAll();
    for (int i = 0; i < 4; ++i)
        EXPECT_TRUE(QRegularExpression(QString("^%1 %2,.*,%3$").arg(i + 5).arg(i + 100).arg(i + 200),
                                       QRegularExpression::MultilineOption)
                        .match(recorded)
                        .hasMatch())
            << protocols[i].device << "\n"
            << qPrintable(recorded.left(2000));

    capture.take();
    QProcess dissector;
    const QString options =
        "--enable-heuristic acn -o acn.dmx_enable:TRUE -T fields -e frame.protocols"
        " -e acn.dmx.universe -e artnet.output.universe -e udp.dstport -e _ws.expert.message";
    dissector.start("tshark", options.split(' ') +
                                  QStringList{"-r", capture.path(), "-Y", "ip.src == 10.77.0.1 && udp"});
    ASSERT_TRUE(dissector.waitForFinished(-1));
    const QString packets = dissector.readAllStandardOutput();
    const QRegularExpression complaint("^.*\t[^\t\n]+$", QRegularExpression::MultilineOption);
    EXPECT_EQ(complaint.match(packets).captured().toStdString(), "");
    for (const Protocol &protocol : protocols)
        EXPECT_TRUE(packets.contains(protocol.dissected)) << protocol.dissected;
}
