#include "tests/engine/dmxnet/devices/simulated_node.h"

#include <arpa/inet.h>
#include <unistd.h>

#include "tests/support/tolvnet_scrambling.h"

uint32_t number(const Bytes &bytes, size_t at, int size)
{
    return size ? bytes.at(at) + 256 * number(bytes, at + 1, size - 1) : 0;
}

void setNumber(Bytes &bytes, size_t at, int size, uint32_t value)
{
    for (; size; --size, value /= 256)
        bytes.at(at++) = uint8_t(value);
}

static uint32_t checkValue(const Bytes &session)
{
    const Bytes table = {0x3D, 0xA7, 0x52, 0xE9, 0x1C, 0x86, 0x6B, 0xF0,
                         0x95, 0x2E, 0xC4, 0x79, 0x0B, 0xD8, 0x47, 0xB2};
    const auto mixed = [&](size_t i) { return uint32_t(session[i] ^ table[(i + session[3]) % 16]); };
    uint32_t value = 0;
    for (size_t i = 0; i < 16; i += 2)
        value = (value * 8 + value / 8192 + mixed(i) * 256 + mixed(i + 1)) % 65536;
    return value;
}

SimulatedNode::SimulatedNode(const TwoHosts &hosts, const char *ipText, int id, int product, int portCount)
    : id(id), product(product), ports(size_t(portCount), Bytes(68)), hosts(hosts), ownProduct(product),
      serial(uint8_t(address(ipText) >> 24)), listener(hosts.socketThere("0.0.0.0", 25957))
{
    for (const int group : {197, id}) {
        const ip_mreq join = {{address(("239.229.223." + std::to_string(group)).c_str())},
                              {address("10.77.0.2")}};
        setsockopt(listener, IPPROTO_IP, IP_ADD_MEMBERSHIP, &join, sizeof join);
    }
    const int off = 0; // only the groups that this socket joined
    setsockopt(listener, IPPROTO_IP, IP_MULTICAST_ALL, &off, sizeof off);
    moveTo(address(ipText));
    setNumber(nodeBlock, 2, 2, 10);
    for (int port = 0; port < portCount; ++port)
        setPort(port, 1, 2, port);
}

SimulatedNode::~SimulatedNode()
{
    close(listener);
    close(sender);
}

void SimulatedNode::moveTo(uint32_t newIp)
{
    close(sender);
    ip = newIp;
    sender = hosts.socketThere(inet_ntoa({ip}), 0);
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
    if (silent || loses(opcode))
        return;
    Bytes frame = {7, 7, 0, 0, 'Z', 'R', 'C', 'P'};
    frame.resize(20);
    setNumber(frame, 8, 2, uint32_t(opcode));
    setNumber(frame, 10, 2, 2);
    setNumber(frame, 12, 2, uint32_t(payload.size()));
    frame.insert(frame.end(), payload.begin(), payload.end());
    device_side::scrambleForConsole(frame);
    TwoHosts::send(sender, opcode == 0x0201 ? "239.229.223.199" : "10.77.0.1", 25957, frame.data(),
                   int(frame.size()));
}

void SimulatedNode::report()
{
    Bytes info(72);
    setNumber(info, 0, 4, ip);
    setNumber(info, 4, 4, address("255.255.255.0"));
    info[8] = 0x02;
    info[13] = serial;
    setNumber(info, 16, 4, firmware);
    setNumber(info, 20, 4, ++counter);
    setNumber(info, 24, 2, uint32_t(product));
    info[27] = uint8_t(id);
    std::copy(name.begin(), name.end(), &info[28]);
    setNumber(info, 68, 4, uint32_t(ports.size()) * 16);
    for (const Bytes &port : ports)
        info.insert(info.end(), port.begin(), port.end());
    Bytes tail = product >= 0x5000 ? nodeBlock : Bytes(25);
    setNumber(tail, product >= 0x5000 ? 64 : 23, 2, checkValue(session));
    info.insert(info.end(), tail.begin(), tail.end());
    send(0x0201, info);
}

void SimulatedNode::pump()
{
    for (Bytes frame(2000);; frame.resize(2000)) {
        const ssize_t length = recv(listener, frame.data(), frame.size(), MSG_DONTWAIT);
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
        answer(opcode, last[opcode] = Bytes(frame.begin() + 20, frame.end()));
    }
}

void SimulatedNode::answer(int opcode, const Bytes &payload)
{
    Bytes reply;
    switch (opcode) {
    case 0x0101:
        session.assign(payload.begin() + 12, payload.end());
        return report();
    case 0x0102:
        if (payload.at(17) == serial && number(payload, 8, 4) == 1)
            moveTo(number(payload, 0, 4));
        return;
    case 0x0301:
        ports.at(payload[0]) = payload;
        return;
    case 0x0302:
        name = reinterpret_cast<const char *>(&payload.at(8));
        return;
    case 0x0505:
        snapshots[{number(payload, 2, 2), number(payload, 8, 2)}] = payload;
        return send(0x0508, {0, 0, 0, 0, 2});
    case 0x0506:
        reply = snapshots.at({number(payload, 2, 2), number(payload, 4, 2)});
        reply.at(12) |= 2;
        return send(0x0506, reply);
    case 0x050B:
        reply = {0, 0, 10, 0, 200, 0, 1}; // from the tenth on, and a count that lies
        reply.resize(6 + 2 * 17, 'x');
        return send(0x050C, reply);
    case 0x1001:
        reply.resize(10);
        setNumber(reply, 0, 4, checkResult);
        return send(0x1004, reply);
    case 0x1002:
        flash[number(payload, 0, 4)].assign(payload.begin() + 4, payload.end());
        return send(0x1005, payload);
    case 0x1003:
        product = number(payload, 0, 4) == 2 ? ownProduct & 0xFF00 : ownProduct;
        if (number(payload, 0, 4) == 3)
            firmware = flashedFirmware;
        return;
    }
}
