/*
 * Plays a device over real sockets, so that a test can see what the console sends and how it takes
 * the replies. pump empties the three sockets through read, which unscrambles and checks a frame,
 * books it in heard and last, and hands it by opcode to one of three handlers. These change the
 * node's public state and reply through send, and report packs that state into one long frame.
 * Nothing happens in the background: orders that have come take effect at the next pump.
 */
#include "tests/engine/dmxnet/devices/simulated_node.h"

#include <arpa/inet.h>
#include <unistd.h>

#include "tests/support/tolvnet_scrambling.h"

// Takes the low byte first: the bytes 44, 1 give 44 + 256 * 1 = 300. A read past the end throws
// from at() instead of giving a wrong number.
uint32_t number(const Bytes &bytes, size_t at, int size)
{
    return size ? bytes.at(at) + 256 * number(bytes, at + 1, size - 1) : 0;
}

// The reverse of number: 300 in two bytes becomes 44, 1. Whatever doesn't fit into size bytes is
// dropped, and the vector must be long enough beforehand.
void setNumber(Bytes &bytes, size_t at, int size, uint32_t value)
{
    for (; size; --size, value /= 256)
        bytes.at(at++) = uint8_t(value);
}

static uint32_t checkValue(const Bytes &session)
{
    const Bytes table = {0x3D, 0xA7, 0x52, 0xE9, 0x1C, 0x86, 0x6B, 0xF0,
                         0x95, 0x2E, 0xC4, 0x79, 0x0B, 0xD8, 0x47, 0xB2};
    // The session's fourth byte decides where in the table the mixing starts, so equal bytes in
    // two sessions may be mixed differently.
    const auto mixed = [&](size_t i) { return uint32_t(session[i] ^ table[(i + session[3]) % 16]); };
    uint32_t value = 0;
    // Multiplying by 8 and adding value / 8192 turns the 16 bits left by three places, with the
    // top ones coming back at the bottom. Then a pair of bytes is added, the first as the high
    // one.
    for (size_t i = 0; i < 16; i += 2)
        value = (value * 8 + value / 8192 + mixed(i) * 256 + mixed(i + 1)) % 65536;
    return value;
}

// Hears only what is sent to this group, as a device of its own would.
static int groupSocket(const TwoHosts &hosts, int group)
{
    const std::string name = "239.229.223." + std::to_string(group);
    const int fd = hosts.socketThere(name.c_str(), 25957);
    const ip_mreq join = {{address(name.c_str())}, {address("10.77.0.2")}};
    setsockopt(fd, IPPROTO_IP, IP_ADD_MEMBERSHIP, &join, sizeof join);
    return fd;
}

SimulatedNode::SimulatedNode(const TwoHosts &hosts, const char *ipText, int id, int product, int portCount)
    : id(id), product(product), ports(size_t(portCount), Bytes(68)), hosts(hosts),
      ownProduct(product), mac{2, 0, 0, 0, 0, uint8_t(address(ipText) >> 24)},
      everybody(groupSocket(hosts, 197)), mask(address("255.255.255.0"))
{
    join(id);
    moveTo(address(ipText));
    setNumber(nodeBlock, 2, 2, 10);
    for (int port = 0; port < portCount; ++port)
        setPort(port, 1, 2, port);
}

SimulatedNode::~SimulatedNode()
{
    for (const int socket : {everybody, ownGroup, own})
        close(socket);
}

void SimulatedNode::join(int newId)
{
    // At the first call this is -1, and close just fails.
    close(ownGroup);
    id = newId;
    ownGroup = groupSocket(hosts, id);
}

void SimulatedNode::moveTo(uint32_t newIp)
{
    // An order that confirms the present address must not cost the frames still waiting in the
    // socket.
    if (newIp == ip)
        return;
    close(own);
    ip = newIp;
    own = ip ? hosts.socketThere(inet_ntoa({ip}), 25957) : -1;
}

void SimulatedNode::setPort(int port, int direction, int protocol, int universe)
{
    Bytes &record = ports[size_t(port)];
    record[0] = uint8_t(port);
    record[1] = uint8_t(direction);
    record[3] = uint8_t(protocol);
    setNumber(record, 20, 2, uint32_t(universe));
}

void SimulatedNode::send(int opcode, const Bytes &payload)
{
    // loses comes last, so a test that counts in it doesn't count frames that a silent node holds
    // back anyway.
    if (silent || !ip || loses(opcode))
        return;
    Bytes frame = {7, 7, 0, 0, 'Z', 'R', 'C', 'P'};
    frame.resize(20);
    setNumber(frame, 8, 2, uint32_t(opcode));
    setNumber(frame, 10, 2, 2);
    setNumber(frame, 12, 2, uint32_t(payload.size()));
    frame.insert(frame.end(), payload.begin(), payload.end());
    // Comes after the length and the payload are in place, as the frame goes out just as this
    // leaves it.
    device_side::scrambleForConsole(frame);
    TwoHosts::send(own, opcode == 0x0201 ? "239.229.223.199" : console.c_str(), 25957, frame.data(),
                   int(frame.size()));
}

// The payload is 72 bytes, 68 for each port and a tail: a 0x5103 with four ports sends 72 + 4 * 68
// + 94 = 438 bytes. In the boot loader it shows no ports and has the short tail, 72 + 25 = 97
// bytes. The name may take 40 bytes, from 28 up to the number at 68.
void SimulatedNode::report()
{
    const std::vector<Bytes> shown = inBootLoader() ? std::vector<Bytes>() : ports;
    Bytes info(72);
    setNumber(info, 0, 4, ip);
    setNumber(info, 4, 4, mask);
    std::copy(mac.begin(), mac.end(), &info[8]);
    setNumber(info, 16, 4, firmware);
    setNumber(info, 20, 4, ++counter);
    setNumber(info, 24, 2, uint32_t(product));
    info[27] = uint8_t(id);
    std::copy(name.begin(), name.end(), &info[28]);
    // The mode keeps the low four bits and the port count sits above them: mode 1 with 4 ports
    // gives 65.
    setNumber(info, 68, 4, modeWord % 16 + uint32_t(shown.size()) * 16);
    for (const Bytes &port : shown)
        info.insert(info.end(), port.begin(), port.end());
    const bool hasNodeBlock = product > 0x5000 && !inBootLoader();
    Bytes tail = hasNodeBlock ? nodeBlock : Bytes(25);
    setNumber(tail, hasNodeBlock ? 64 : 23, 2, checkValue(session));
    info.insert(info.end(), tail.begin(), tail.end());
    send(0x0201, info);
}

void SimulatedNode::pump()
{
    // An order to move closes its own socket, and comes behind what was sent there before.
    for (const int socket : {own, ownGroup, everybody})
        read(socket);
}

// Returns once the socket is empty, since recv doesn't wait. loses is asked before heard and last
// change: a lost frame isn't counted, and a test's loses still finds the frame before this one in
// last.
void SimulatedNode::read(int socket)
{
    for (Bytes frame(2000);; frame.resize(2000)) {
        const ssize_t length = recv(socket, frame.data(), frame.size(), MSG_DONTWAIT);
        if (length < 0)
            return;
        frame.resize(size_t(length));
        device_side::unscrambleFromConsole(frame);
        if (std::string(&frame[4], &frame[8]) != "ZRCP" || number(frame, 10, 2) != 2 ||
            number(frame, 12, 2) + 20 != frame.size())
            continue;
        const int opcode = int(number(frame, 8, 2));
        if (silent || loses(opcode))
            continue;
        ++heard[opcode];
        last[opcode] = Bytes(frame.begin() + 20, frame.end());
        const auto handle = opcode > 0x1000   ? &SimulatedNode::answerFirmware
                            : opcode > 0x0500 ? &SimulatedNode::answerSnapshots
                                              : &SimulatedNode::answer;
        (this->*handle)(opcode, Bytes(last[opcode]));
    }
}

void SimulatedNode::answer(int opcode, const Bytes &payload)
{
    switch (opcode) {
    // Bit 0 of the number at 8 makes this an order to move; without it the address is the
    // console's, to which later replies go. The report follows in both cases, after a move from
    // the new address.
    case 0x0101:
        if (const Bytes told(payload.begin() + 12, payload.end()); told != Bytes(16))
            session = told;
        if (number(payload, 8, 4) & 1) {
            mask = number(payload, 4, 4);
            moveTo(number(payload, 0, 4));
        } else {
            console = inet_ntoa({number(payload, 0, 4)});
        }
        return report();
    // Several nodes may hear this one, so it counts only for the node whose mac it carries.
    case 0x0102:
        if (Bytes(payload.begin() + 12, payload.end()) != mac || number(payload, 8, 4) != 1)
            return;
        mask = number(payload, 4, 4);
        return moveTo(number(payload, 0, 4));
    case 0x0301:
        // The whole record is replaced, and a port the node doesn't have is ignored.
        if (payload[0] < ports.size())
            ports[payload[0]] = payload;
        return;
    case 0x0302:
        mask = number(payload, 4, 4);
        name = reinterpret_cast<const char *>(&payload.at(8));
        modeWord = number(payload, 48, 4);
        return moveTo(number(payload, 0, 4));
    case 0x0305:
        return join(int(number(payload, 0, 4)));
    case 0x0306:
        nodeBlock = payload;
        return;
    }
}

void SimulatedNode::answerSnapshots(int opcode, const Bytes &payload)
{
    // The key is the number at 2 with the port at portAt; portAt 0 stands for port 1.
    const auto numbered = [&](size_t portAt) {
        return std::pair<int, int>(number(payload, 2, 2), portAt ? number(payload, portAt, 2) : 1);
    };
    Bytes reply;
    switch (opcode) {
    case 0x0504: // its outputs show nothing
        for (size_t port = 0; port < ports.size(); ++port) {
            const std::pair<int, int> place(numbered(0).first, port + 1);
            snapshots.erase(place);
            if (!payload.at(10 + port))
                continue;
            // A record has 13 bytes in front, room for twice 512 and a name of 16: 13 + 1024 + 16
            // = 1053. Bit 0 of byte 12 marks one that holds something.
            Bytes &snapshot = snapshots[place] = Bytes(1053);
            setNumber(snapshot, 2, 2, uint32_t(place.first));
            setNumber(snapshot, 8, 2, uint32_t(place.second));
            snapshot[12] = 1;
            std::copy_n(&payload[26], 16, &snapshot[1037]);
        }
        return;
    // A repeated record lands on the same key, so sending it again after a lost confirmation does
    // no harm.
    case 0x0505:
        snapshots[numbered(8)] = payload;
        return send(0x0508, {0, 0, 0, 0, 2});
    case 0x0506:
        reply = Bytes(1053);
        setNumber(reply, 2, 2, number(payload, 2, 2));
        setNumber(reply, 8, 2, number(payload, 4, 2));
        // For a snapshot it doesn't hold, the node still answers, with an empty record whose bit 0
        // stays clear.
        if (const auto kept = snapshots.find(numbered(4)); kept != snapshots.end())
            reply = kept->second;
        reply[12] |= 2;
        return send(0x0506, reply);
    case 0x050B:
        reply = {0, 0, 1, 0, 10, 0};
        for (int n = 1; n <= 10; ++n) {
            // Finds the lowest port stored for n, or else a later snapshot: with only {3, 1}
            // stored, n = 2 finds that one too, so the number has to be compared.
            const auto kept = snapshots.lower_bound({n, 0});
            const bool present = kept != snapshots.end() && kept->first.first == n && kept->second[12] & 1;
            reply.push_back(present);
            reply.resize(reply.size() + 16);
            if (present)
                std::copy_n(&kept->second[1037], 16, reply.end() - 16);
        }
        return send(0x050C, reply);
    }
}

void SimulatedNode::answerFirmware(int opcode, const Bytes &payload)
{
    const uint32_t value = number(payload, 0, 4);
    Bytes reply;
    switch (opcode) {
    case 0x1001:
        reply.resize(10);
        setNumber(reply, 0, 4, checkResult);
        return send(0x1004, reply);
    case 0x1002:
        // Kept by address, so a chunk that comes twice replaces itself.
        flash[value].assign(payload.begin() + 4, payload.end());
        if (value < 0x1D000000) // pages aren't confirmed
            send(0x1005, payload);
        return;
    case 0x1003:
        // The value 2 starts the boot loader, which shows 0x5100 for a 0x5103; other values bring
        // the node's own product back.
        product = value == 2 ? ownProduct & 0xFF00 : ownProduct;
        if (value == 3)
            firmware = flashedFirmware;
        return;
    case 0x1010:
        reply = mac;
        reply.insert(reply.end(), payload.begin(), payload.end());
        reply.resize(14);
        return send(0x1011, reply);
    }
}
