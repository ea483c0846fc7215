/*
 * Plays RDM devices on DMX ports inside the process. The handler that the Line constructor
 * registers turns a packet from the engine into an Asked and passes it to send, which works out
 * the reply at once, by discover or answer, and queues it with the tick when it is due. deliver
 * hands due replies back to the engine through receive. tick runs the engine, delivers and only
 * then moves the clock, so a reply that isn't late arrives in the tick of its request.
 */
#include "tests/engine/dmxnet/rdm/line.h"

#include <QtGlobal>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <numeric>

#include "engine/dmxnet/rdm/controller/direct_ports.h"
#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/procedures/direct_discovery.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/personality/index/index.h"
#include "tests/support/fixture.h"

Bytes operator+(Bytes a, const Bytes &b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

// be(0x1234, 2) pushes 0x12, then 0x34. A number too large for size loses its high bytes, which
// reply_packet uses to cut its checksum to 16 bits.
Bytes be(uint64_t number, int size)
{
    Bytes bytes;
    while (size--)
        bytes.push_back(uint8_t(number >> 8 * size));
    return bytes;
}

Bytes chars(const std::string &text)
{
    return {text.begin(), text.end()};
}

uint64_t number_at(const Bytes &bytes, size_t at, int size)
{
    uint64_t number = 0;
    while (size--)
        number = number << 8 | bytes.at(at++);
    return number;
}

Asked::Asked(const Bytes &packet)
    : uid(number_at(packet, 3, 6)), controller(number_at(packet, 9, 6)), transaction(packet.at(15)),
      command_class(packet.at(20)), pid(int(number_at(packet, 21, 2))),
      data(packet.begin() + 24, packet.end() - 2)
{
    // A packet without data has 26 bytes and 24 in its length byte. No more than 255 bytes are
    // summed, at most 255 * 255 = 65025, so the sum needs no cut to 16 bits.
    if (data.size() != packet[23] || packet[2] != packet.size() - 2 ||
        number_at(packet, packet.size() - 2, 2) != std::accumulate(packet.begin(), packet.end() - 2, 0u))
        qFatal("A request has a wrong length or checksum");
}

// The length byte counts the 24 bytes of header and the data but not the checksum, so data may
// have at most 231 bytes. Line::add builds its requests with this, too.
Bytes reply_packet(uint64_t source, int command_class, int pid, const Reply &reply, uint64_t controller,
                   int transaction)
{
    const Bytes packet = be(0xCC01, 2) + be(24 + reply.data.size(), 1) + be(controller, 6) + be(source, 6) +
                         be(transaction, 1) + be(reply.type, 1) + be(reply.message_count, 1) + be(0, 2) +
                         be(command_class, 1) + be(pid, 2) + be(reply.data.size(), 1) + reply.data;
    return packet + be(std::accumulate(packet.begin(), packet.end(), 0u), 2);
}

void receive(const Bytes &packet, int port)
{
    rdm_direct_discovery(1, port, packet.data(), int(packet.size()));
}

Bytes device_info(int model, int footprint, int mode, int address, int modes, uint32_t version)
{
    return be(0x0100, 2) + be(model, 2) + be(0x0101, 2) + be(version, 4) + be(footprint, 2) + be(mode, 1) +
           be(modes, 1) + be(address, 2) + be(0, 3);
}

Reply LineDevice::answer(const Asked &asked)
{
    if (asked.command_class == 0x30) {
        if (asked.pid == 0x00F0 && keeps_address)
            return {be(4, 2), 2};
        if (asked.pid == 0x00F0)
            address = int(number_at(asked.data, 0, 2));
        else if (asked.pid == 0x00E0)
            mode = asked.data.at(0);
        else if (asked.pid == 0x0082)
            label = std::string(asked.data.begin(), asked.data.end()).c_str();
        else
            values[asked.pid] = asked.data;
        return {};
    }
    // Values that were set or preset go first, so a test can replace even the answers below, such
    // as the maker's name.
    if (values.count(asked.pid))
        return {values[asked.pid]};
    switch (asked.pid) {
    case 0x0060:
        return {device_info(model, footprint, mode, address)};
    case 0x0080:
        return {chars("Par")};
    case 0x0081:
        return {chars("Acme")};
    case 0x0082:
        return {chars(label)};
    // Each mode has one channel more than the one before: with footprint 4 in mode 1, a question
    // about mode 2 gets 4 + 2 - 1 = 5.
    case 0x00E1:
        return {asked.data + be(footprint + asked.data[0] - mode, 2) +
                chars("Mode " + std::to_string(asked.data[0]))};
    case 0x00F0:
        return {be(address, 2)};
    case 0x0121:
        return {asked.data + chars("Slot " + std::to_string(asked.data[1]))};
    }
    return {be(0, 2), 2};
}

// Model 7, mode 1 and four channels are the defaults of LineDevice; the maker's id has to come
// from the uid, so a device needs 0x1234 there to match this type by ids.
void save_type_of_line_devices()
{
    Fixture par("Acme", "Par", "4ch");
    par.channel("Dim", 0).channel("R", 16).channel("G", 17).channel("B", 18);
    par->esta_id = 0x1234;
    par->rdm_model = 7;
    par->rdm_personality = 1;
    par.save();
    headidx_generate(1);
}

Line::Line(int ports)
{
    engine_tick = 1;
    const auto handler = [this](int port, const uint8_t *packet, int length, int) {
        if (packet && !loses_packets)
            send(port, Asked({packet, packet + length}));
        return 1;
    };
    rdm_register_port_handler(1, handler, 0, ports - 1);
}

void Line::send(int port, const Asked &request)
{
    // Answers to a search ignore late and twice and are due at once.
    if (request.command_class == 0x10)
        return replies.push_back({engine_tick, port, discover(port, request)});
    // The device acts on the request now; only its reply waits.
    const Bytes reply = answer(request);
    const auto device = devices.find(request.uid);
    const bool known = device != devices.end();
    const uint64_t due = engine_tick + (known ? uint64_t(device->second.late) : 0);
    replies.push_back({due, port, reply});
    if (known && device->second.twice)
        replies.push_back({due + 1, port, reply});
}

RdmDevice *Line::add(uint64_t uid, const LineDevice &device)
{
    devices[uid] = device;
    rdm_add_device(RDM_ROUTE_DIRECT | RDM_UNIVERSE_KNOWN | RDM_RESPONDING, device.port, 0, uid, 0, 1, 0, 1);
    // These replies go straight to the engine: nothing is added to asked and no script is called.
    // The mode in the request matters to 0x00E1 alone.
    for (int pid : {0x0060, 0x0080, 0x0081, 0x00E1}) {
        const Asked request(reply_packet(1, 0x20, pid, {be(device.mode, 1)}));
        receive(reply_packet(uid, 0x21, pid, devices[uid].answer(request)));
    }
    return rdm_find_device(uid);
}

static Bytes reply_to_branch(uint64_t uid)
{
    const auto twice = [](const Bytes &plain) {
        Bytes coded;
        for (uint8_t byte : plain)
            coded = coded + Bytes{uint8_t(byte | 0xAA), uint8_t(byte | 0x55)};
        return coded;
    };
    // Each byte goes out twice, ORed with 0xAA and with 0x55: 0x12 becomes 0xBA 0x57, and ANDing
    // the two gives 0x12 again. The checksum adds up the 12 coded bytes, not the 6 plain ones.
    const Bytes coded = twice(be(uid, 6));
    return Bytes(7, 0xFE) + Bytes{0xAA} + coded + twice(be(std::reduce(coded.begin(), coded.end(), 0u), 2));
}

// Devices that answer at once drive the line together.
Bytes Line::discover(int port, const Asked &request)
{
    ++discovery_packets;
    Bytes heard;
    for (auto &[uid, device] : devices) {
        if (device.port != port || device.absent)
            continue;
        if (request.pid == 3)
            device.muted = false;
        if (request.pid == 2 && uid == request.uid && device.muting != LineDevice::IGNORES_MUTE) {
            // CONFIRMS_ONLY answers the mute and yet goes on replying to the search.
            device.muted = device.muting == LineDevice::MUTES;
            return reply_packet(uid, 0x11, 2, {be(0, 2)});
        }
        if (request.pid != 1 || device.muted || uid < number_at(request.data, 0, 6) ||
            uid > number_at(request.data, 6, 6))
            continue;
        const Bytes &own =
            device.found_reply.empty() ? device.found_reply = reply_to_branch(uid) : device.found_reply;
        heard.resize(own.size());
        // Replies merge by OR, and neighbours can even look like one device: last bytes 4 and 5 go
        // out as AE 55 and AF 55, together AF 55, and if the coded sum of the higher one is odd,
        // its checksum survives as well.
        for (size_t i = 0; i < own.size(); ++i)
            heard[i] |= own[i];
    }
    return heard;
}

Bytes Line::answer(const Asked &request)
{
    asked.push_back(request);
    if (const std::optional<Bytes> scripted = script ? script(request) : std::nullopt)
        return *scripted;
    const auto device = devices.find(request.uid);
    if (device == devices.end() || device->second.absent)
        return {};
    return reply_packet(request.uid, request.command_class + 1, request.pid, device->second.answer(request),
                        request.controller, request.transaction);
}

void Line::deliver()
{
    // The queue is emptied first, because receive can make the engine send, and send adds to
    // replies; those new ones wait for the next call.
    for (const DueReply &reply : std::exchange(replies, {})) {
        if (reply.tick > engine_tick)
            replies.push_back(reply);
        else
            receive(reply.packet, reply.port);
    }
}

void Line::tick(int ticks)
{
    while (ticks--) {
        rdm_tick();
        deliver();
        ++engine_tick;
    }
}

bool Line::runUntilIdle(int ticks)
{
    do
        tick();
    while ((rdm_proc_state_get() || !rdm_pump_idle()) && --ticks);
    // The ticks left over, so 0 means still busy at the limit.
    return ticks;
}

std::vector<int> Line::pids() const
{
    std::vector<int> result;
    for (const Asked &request : asked)
        result.push_back(request.pid);
    return result;
}

static int keep_report(const char *format, ...)
{
    char text[300];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    reports().push_back(text);
    return 0;
}

std::vector<std::string> &reports()
{
    static std::vector<std::string> texts;
    // Each call installs the hooks, so one is needed before the messages that a test wants to see.
    // The texts last from test to test.
    host_info_message = host_error_message = keep_report;
    return texts;
}
