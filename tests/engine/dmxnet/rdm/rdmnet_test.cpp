// A broker and an LLRP target, made from the layouts of ANSI E1.33 with nothing of the engine's.
#include <QDeadlineTimer>
#include <QRegularExpression>
#include <QThread>
#include <gmock/gmock.h>

#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/net/clients.h"
#include "engine/dmxnet/rdm/net/endpoints.h"
#include "engine/dmxnet/rdm/net/llrp.h"
#include "engine/dmxnet/rdm/net/rdmnet.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/options.h"
#include "tests/engine/dmxnet/input.h"
#include "tests/engine/dmxnet/rdm/line.h"
#include "tests/support/capture.h"
#include "tests/support/two_hosts.h"

namespace
{
// Nine letters and three zeros make the twelve-byte identifier that the TCP and UDP packets here
// share.
const Bytes ACN = chars("ASC-E1.17") + Bytes(3);

// The length counts its own three bytes and shares them with the flags in the top four bits: a
// body of 7 bytes gives 0xF0000A. The sum must fit in 20 bits.
Bytes pdu(const Bytes &body)
{
    return be(0xF00000 | (body.size() + 3), 3) + body;
}

// Sixteen bytes that differ with the UID, so a receiver can tell whether a packet was meant for
// it.
Bytes cid_of(uint64_t uid)
{
    return Bytes(10, 0xC1) + be(uid, 6);
}

// Takes the bytes from the first place up to, but not including, the second. Nothing is checked:
// the caller keeps both in order and within the bytes.
Bytes part(const Bytes &bytes, size_t from, size_t to)
{
    return {bytes.begin() + long(from), bytes.begin() + long(to)};
}

// A response has the command class of its question plus one: 0x20 becomes 0x21 and 0x30 becomes
// 0x31. Controller and transaction are returned as they came, so the engine can match the reply.
Bytes answer_of(LineDevice &device, const Asked &asked)
{
    return reply_packet(asked.uid, asked.command_class + 1, asked.pid, device.answer(asked), asked.controller,
                        asked.transaction);
}

// Gateway n has one endpoint on sACN universe 2, with device n behind it.
class Broker
{
public:
    // Gateway 7 has the first number plus 7, and the device on its first port the second number
    // plus 7. Further devices of a gateway lie 1000 apart.
    static constexpr uint64_t GATEWAYS = 0x600000000000, DEVICES = 0x700000000000;

    Broker() : listener(sock_open_bound(SOCK_STREAM, address("10.77.0.1"), 8888)) { listen(listener, 8); }

    // One pass: accept, read, handle whole messages, send. Until a connection exists the
    // descriptor is -1, so reading and sending fail at once and change nothing.
    void serve()
    {
        if (const int accepted = accept4(listener, nullptr, nullptr, SOCK_NONBLOCK); accepted >= 0) {
            // Leftovers of an earlier connection are dropped, since half a message would put the
            // new stream out of step.
            fd = accepted;
            in = out = {};
            ++connections;
        }
        uint8_t buffer[4096];
        for (ssize_t count; (count = recv(fd, buffer, sizeof buffer, 0)) > 0;)
            in.insert(in.end(), buffer, buffer + count);
        // The identifier and the length field take 16 bytes and the length counts what follows, so
        // a length of 100 needs 116 bytes. An incomplete message stays for a later pass.
        for (size_t size; in.size() >= 16 && (size = 16 + number_at(in, 12, 4)) <= in.size();) {
            take(part(in, 0, size));
            in = part(in, size, in.size());
        }
        // In pieces that end anywhere.
        const ssize_t sent = send(fd, out.data(), std::min<size_t>(out.size(), 1777), MSG_NOSIGNAL);
        // Only what was really sent is removed. A failed send gives -1, which counts as nothing,
        // and the bytes are tried again.
        out.erase(out.begin(), out.begin() + std::max<ssize_t>(sent, 0));
    }
    // The fixed part puts the root vector at byte 19 and the data at byte 39, which the offsets
    // used for reading rely on.
    static Bytes message(int vector, const Bytes &data)
    {
        const Bytes root = pdu(be(vector, 4) + cid_of(1) + data);
        return ACN + be(root.size(), 4) + root;
    }
    // A sequence of 0 serves for notifications that answer no request; replies give back the
    // sequence of theirs.
    static Bytes notification(uint64_t source, int endpoint, const Bytes &commands, uint64_t sequence = 0)
    {
        return message(5, pdu(be(3, 4) + be(source, 6) + be(endpoint, 2) + Bytes(8) + be(sequence, 4) +
                              Bytes(1) + pdu(be(1, 4) + commands)));
    }
    // The vector decides what the same entries mean: 7 is the whole list, 8 adds clients and 9
    // removes them.
    static Bytes client_list(int vector, int first, int count)
    {
        Bytes entries;
        for (uint64_t uid = GATEWAYS + first; count--; ++uid)
            entries = entries + pdu(be(5, 4) + cid_of(uid) + be(uid, 6) + Bytes(17));
        return message(9, pdu(be(vector, 2) + entries));
    }

    // Tests append to this directly, and the following passes send it.
    Bytes out;
    // A device comes into being with default values when it is first looked up.
    std::map<uint64_t, LineDevice> devices;
    std::vector<int> vectors;     // of the broker messages that came
    std::map<int, int> questions; // to gateways, by PID
    // The first gateway's ports, with a device each, and the devices on the second one's port.
    int ports = 1, devices_of_a_port = 1;
    int connections = 0;
    bool mute = false;

private:
    void take(const Bytes &received)
    {
        // Vector 5 carries RDM to a gateway: its UID is at 54, the endpoint at 60, the sequence at
        // 62 and the command from 77 on. The rest are broker messages, whose own vector is at 42.
        if (number_at(received, 19, 4) == 5)
            return pass_on(number_at(received, 54, 6), int(number_at(received, 60, 2)),
                           part(received, 77, received.size()), number_at(received, 62, 4));
        vectors.push_back(int(number_at(received, 42, 2)));
        // The four bytes are a status of 0 and a version of 1; two UIDs left at zero follow.
        if (vectors.back() == 1 && !mute)
            out = out + message(9, pdu(be(2, 2) + be(1, 4) + Bytes(12)));
        // One gateway more than the 100 clients the tests count, so the engine has to cope with a
        // surplus.
        if (vectors.back() == 6)
            out = out + client_list(7, 1, 101);
    }
    void pass_on(uint64_t gateway, int endpoint, const Bytes &command, uint64_t sequence)
    {
        Asked asked(command);
        asked.transaction = uint8_t(asked.transaction - 50); // it has numbers of its own
        const uint64_t number = gateway - GATEWAYS;
        // The list opens with a change number, and the responders with the endpoint asked about
        // and then a change number.
        Bytes list = be(1, 4), found = asked.data + be(1, 4);
        for (int port = 0; port < (number == 1 ? ports : 1); ++port)
            list = list + be(uint64_t(3 + port), 2) + be(1, 1);
        // A question without data names no port, so the first one, 3, stands in and the
        // subtraction below can't go under zero.
        const uint64_t port = asked.data.empty() ? 3 : number_at(asked.data, 0, 2);
        for (int i = 0; i < (number == 2 ? devices_of_a_port : 1); ++i)
            found = found + be(DEVICES + number + 1000 * (port - 3 + uint64_t(i)), 6);
        LineDevice itself = {.values = {{0x0900, list},
                                        {0x0903, asked.data + be(2, 2)},
                                        {0x0905, asked.data + chars("Port A")},
                                        {0x090B, found}}};
        // Gateways with odd numbers put the command before its reply and even ones don't, so the
        // engine meets both forms.
        Bytes commands = gateway % 2 ? pdu(command) : Bytes();
        // Endpoint 3 leads to the device behind it; questions to other endpoints are the gateway's
        // own and are counted.
        if (endpoint == 3) {
            commands = commands + pdu(answer_of(devices[asked.uid], asked));
        } else {
            ++questions[asked.pid];
            commands = commands + in_parts(asked, itself.answer(asked));
        }
        out = std::move(out) + notification(gateway, endpoint, commands, sequence);
    }
    // The data of a long reply run on from one packet to the next.
    static Bytes in_parts(const Asked &asked, Reply whole)
    {
        // Eighty ports make 4 + 80 * 3 = 244 bytes, which go as 231 and 13.
        constexpr size_t PART = 231;
        Bytes packets;
        const auto append = [&](const Reply &reply) {
            packets = packets + pdu(reply_packet(asked.uid, asked.command_class + 1, asked.pid, reply,
                                                 asked.controller, asked.transaction));
        };
        // Each part but the last is marked as an overflow. Data of exactly 231 bytes goes whole,
        // and an empty reply still makes one packet.
        for (; whole.data.size() > PART; whole.data = part(whole.data, PART, whole.data.size()))
            append({part(whole.data, 0, PART), 3});
        append(whole);
        return packets;
    }

    int listener, fd = -1;
    Bytes in;
};

// Engine time stands still while a reply is due, so that a busy machine makes none late.
template <typename Pass, typename Condition> bool run_until(Pass pass, Condition done)
{
    // The pass runs before the condition is tried, so the condition sees its effect. After a
    // minute of real time the result is false.
    for (const QDeadlineTimer deadline(60000); !deadline.hasExpired(); QThread::usleep(200)) {
        pass();
        if (done())
            return true;
    }
    return false;
}

// Wireshark counts RDMnet and LLRP as ACN.
std::string not_understood(const QStringList &packets)
{
    // Keeps lines that lack the ACN protocol or have text after the tab. An empty result means
    // that no packet was objected to.
    return packets.filter(QRegularExpression("^(?!.*:acn)|\t.")).join('\n').toStdString();
}

// Not a mere question: each call also runs the RDM tick that moves the work on, so waiting for
// this drives the queue.
bool rdm_at_rest()
{
    rdm_tick();
    return !rdm_proc_state_get() && rdm_pump_idle();
}

class Rdmnet : public testing::Test
{
protected:
    // The address and port are those the broker listens on, and the universe is set up before the
    // first tick.
    Rdmnet()
    {
        engine_tick = 100;
        option_rdmnet_ip = address("10.77.0.1");
        option_rdmnet_port = 8888;
        universe_flags[1] = UF_ENABLED | UF_SACN_OUT;
        universe_set_out_address(1, 1);
        rdm_tick();
    }
    template <typename Condition> bool run(Condition done)
    {
        // The engine speaks first and the broker answers in the same pass, so the reply is there
        // for the next poll.
        return run_until([this] { rdmnet_poll(0), broker.serve(), capture.take(); }, done);
    }

    // Comes first because the broker binds to an address of these hosts while it is built.
    TwoHosts hosts;
    Input input{2, 0};
    Capture capture;
    Broker broker;
};
} // namespace

TEST_F(Rdmnet, AHundredGatewaysAreListedAndTheirDevicesAnswer)
{
    ASSERT_TRUE(run([] { return rdm_device_count == 100; }));
    EXPECT_EQ(rdmnet_count_clients(), 100);
    // Each gateway has two endpoints, itself and its port, so 100 gateways fill places 0 to 199
    // and this is the last.
    EXPECT_STREQ(rdmnet_endpoint_at(199)->label, "Port A");
    rdmnet_set_endpoint_universe(rdmnet_clients, 3, 2);
    RdmDevice *device = rdm_find_device(Broker::DEVICES + 7);
    rdm_get_device_info(device);
    rdm_set_dmx_address(device, 33);
    ASSERT_TRUE(run(rdm_at_rest));
    EXPECT_EQ(broker.devices[device->uid].address, 33);
    EXPECT_TRUE(device->universe == 1 && device->footprint == 4 && device->start_address == 33);
    EXPECT_EQ(rdmnet_endpoint_at(1)->universe, 2);
    reports().clear();
    // This device won't take a new address, so the engine must report the one it kept, not the one
    // it was sent.
    broker.devices[device->uid].keeps_address = true;
    rdm_set_dmx_address(device, 44);
    ASSERT_TRUE(run(rdm_at_rest));
    EXPECT_THAT(reports(), testing::ElementsAre("RDM fixture 7000-00000007 stays at address 33"));

    broker.out = broker.out + Broker::client_list(9, 1, 2);
    // After such a silence the engine has to send its keep-alive, vector 15.
    engine_tick += 500;
    EXPECT_TRUE(run([this] { return rdmnet_count_clients() == 98 && broker.vectors.back() == 15; }));
    // Both ends are on this host, so each packet is seen twice; TCP's own remarks aren't about us.
    const QStringList packets =
        capture.dissect("tcp.dstport == 8888 && tcp.len > 0 && !tcp.analysis.flags", "frame.protocols");
    EXPECT_GT(packets.size(), 3);
    EXPECT_EQ(not_understood(packets), "");
}

TEST_F(Rdmnet, LargeGatewaysAreReadOnceAndANewOneLeavesTheOthersAlone)
{
    // Gateway 1 has 80 ports with one device each, gateway 2 has 100 devices on one port and the
    // other 98 have one each: 278 in all.
    enum { LIST = 0x0900, RESPONDERS = 0x090B, GATEWAYS = 100, DEVICES = 98 + 80 + 100 };
    broker.ports = 80;
    broker.devices_of_a_port = 100;
    ASSERT_TRUE(run([] { return rdm_device_count == DEVICES; }));
    // Waits over 200 passes and until all is sent, so that needless repeats would show in the
    // counts. The lambda is passed by value, so each run counts from 0.
    const auto settled = [this, passes = 0]() mutable { return ++passes > 200 && broker.out.empty(); };
    EXPECT_TRUE(run(settled));
    EXPECT_EQ(rdm_device_count, DEVICES);
    EXPECT_EQ(rdm_find_device(Broker::DEVICES + 2 + 99000)->gateway, Broker::GATEWAYS + 2);
    EXPECT_EQ(broker.questions[LIST], GATEWAYS);
    // One question for each port: 99 gateways with one and gateway 1 with 80 make 179.
    EXPECT_EQ(broker.questions[RESPONDERS], GATEWAYS - 1 + 80);

    // Gateway 50 leaves and comes back, and only its own list may be read again.
    broker.out = broker.out + Broker::client_list(9, 50, 1) + Broker::client_list(8, 50, 1);
    EXPECT_TRUE(run([this] { return broker.questions[LIST] > GATEWAYS; }));
    EXPECT_TRUE(run(settled));
    EXPECT_EQ(broker.questions[LIST], GATEWAYS + 1);
}

TEST_F(Rdmnet, ABrokenMessageClosesTheConnectionAndAShortOneIsPassedOver)
{
    // A length that can't be right where a message begins, or one too small to cover itself,
    // closes the connection. A message whose outer length holds but whose content is short,
    // overlong or unknown is skipped.
    const struct {
        Bytes bytes;
        bool closes;
    } cases[] = {
        {chars("GET / HTTP/1.1\r\nHost: a\r\n\r\n"), true},
        {ACN + be(0, 4) + Bytes(20), true},
        {ACN + be(0xFFFFFFFF, 4) + Bytes(20), true},
        {Broker::notification(Broker::GATEWAYS + 1, 0, {0xF0, 0, 0, 0xCC}), true},
        {Broker::notification(Broker::GATEWAYS + 1, 0, {0xF0, 0xFF, 0xFF, 0xCC, 1}), false},
        {ACN + be(7, 4) + Bytes(7), false},
        {Broker::message(9, {}), false},
        {Broker::message(5, pdu(be(3, 4))), false},
        {Broker::message(9, pdu(be(7, 2) + Bytes(45))), false},
    };
    for (const auto &test : cases) {
        // Each case starts from a new connection and the full list.
        engine_tick += 40;
        rdmnet_poll(1);
        rdm_clear_table();
        ASSERT_TRUE(run([] { return rdm_device_count == 100; }));
        // The removal of one gateway follows the bytes under test. If they are passed over it is
        // still read and 99 clients remain; if they close the connection, none do.
        broker.out = broker.out + test.bytes + Broker::client_list(9, 1, 1);
        ASSERT_TRUE(run([] { return rdmnet_count_clients() < 100; }));
        EXPECT_EQ(rdmnet_count_clients(), test.closes ? 0 : 99) << testing::PrintToString(test.bytes);
    }
}

TEST_F(Rdmnet, ABrokerThatNeverAnswersIsGreetedSixTimes)
{
    broker.mute = true;
    // Time moves only after a greeting has arrived, so each step of 34 ticks can bring just one
    // more.
    for (size_t greetings = 1; greetings <= 6; ++greetings, engine_tick += 34)
        ASSERT_TRUE(run([&] { return broker.vectors.size() == greetings; }));
    // The ticks after the sixth greeting are over as well, and the engine gives up instead of
    // sending a seventh.
    for (int pass = 0; pass < 3; ++pass)
        rdmnet_poll(0);
    EXPECT_FALSE(rdmnet_is_connected());
    rdmnet_poll(1);
    EXPECT_TRUE(run([this] { return broker.connections == 2; }));
}

TEST(Llrp, TargetsAnswerAProbeAndThenGetAndSet)
{
    constexpr uint64_t FIRST_TARGET = 0x800000000001;
    TwoHosts hosts;
    Capture capture;
    const int fd = hosts.socketThere("0.0.0.0", 5569);
    // Probes and commands come to one multicast group and replies go to another, so the target's
    // socket joins only the first.
    const ip_mreq group = {{address("239.255.250.133")}, {address("10.77.0.2")}};
    ASSERT_EQ(setsockopt(fd, IPPROTO_IP, IP_ADD_MEMBERSHIP, &group, sizeof group), 0);
    // The 20 zero bytes hold the receiver's identifier and the transaction number. With this
    // layout the vector is at 42, the receiver at 46 and the data at 69, where the pass below
    // reads them.
    const auto datagram = [](uint64_t uid, int vector, const Bytes &data) {
        return be(0x00100000, 4) + ACN +
               pdu(be(10, 4) + cid_of(uid) + pdu(be(vector, 4) + Bytes(20) + pdu(data)));
    };
    const auto reply = [&](uint64_t uid, int vector, const Bytes &data) {
        const Bytes bytes = datagram(uid, vector, data);
        TwoHosts::send(fd, "239.255.250.134", 5569, bytes.data(), int(bytes.size()));
        // The engine takes in each datagram before the next is sent, so a hundred replies can't
        // overrun its socket.
        llrp_poll(0);
    };
    std::map<uint64_t, LineDevice> targets;
    const auto pass = [&] {
        llrp_poll(0);
        capture.take();
        Bytes request(1500);
        // With nothing to read the request shrinks to no bytes, its vector counts as 0 and the
        // pass ends without a reply.
        request.resize(size_t(std::max<ssize_t>(recv(fd, request.data(), request.size(), MSG_DONTWAIT), 0)));
        const uint64_t vector = request.empty() ? 0 : number_at(request, 42, 4);
        // All hundred targets answer each probe that arrives, so the engine also has to cope with
        // repeats.
        for (uint64_t uid = FIRST_TARGET; vector == 1 && uid < FIRST_TARGET + 100; ++uid)
            reply(uid, 2, Bytes{1} + be(uid, 6) + Bytes(7));
        if (vector != 3)
            return;
        const Asked asked(part(request, 69, request.size()));
        // A target answers only if the packet is addressed to the same device as the RDM command
        // inside it.
        if (part(request, 46, 62) == cid_of(asked.uid))
            reply(asked.uid, 3, answer_of(targets[asked.uid], asked));
    };

    option_llrp_mode = 1;
    ASSERT_TRUE(llrp_open(0) && llrp_probe_start());
    // A probe is still running, so a second one is refused.
    EXPECT_FALSE(llrp_probe_start());
    ASSERT_TRUE(run_until(pass, [] { return llrp_targets.size() == 100; }));
    engine_tick += 34;
    ASSERT_TRUE(run_until(pass, rdm_at_rest));
    RdmDevice *device = rdm_find_device(FIRST_TARGET + 99);
    EXPECT_STREQ(device->model_description, "Par");
    rdm_set_device_label(device, "Rack 2");
    rdm_set_dmx_address(device, 9); // not in this mode
    ASSERT_TRUE(run_until(pass, rdm_at_rest));
    EXPECT_STREQ(device->device_label, "Rack 2");
    // The address is still the default, so the request never changed the device.
    EXPECT_EQ(targets[device->uid].address, 1);

    // Cut anywhere, a datagram adds no device.
    for (const Bytes &whole :
         {datagram(5, 2, Bytes{1} + be(5, 6)), datagram(5, 3, reply_packet(5, 0x21, 0x0030, {}))})
        for (size_t size = 0; size < whole.size(); ++size)
            llrp_receive_datagram(part(whole, 0, size), address("10.77.0.2"));
    // UID 5 isn't one of the hundred, so a cut datagram that was accepted would make the count
    // 101.
    EXPECT_EQ(rdm_device_count, 100);

    const QStringList packets = capture.dissect("ip.src == 10.77.0.1 && udp", "frame.protocols");
    EXPECT_GT(packets.size(), 100);
    EXPECT_EQ(not_understood(packets), "");
}
