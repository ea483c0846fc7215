// DMX lines with RDM devices on them, as direct ports of the console. Nothing leaves the process.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/dmxnet/rdm/device_table.h"

using Bytes = std::vector<uint8_t>;
Bytes operator+(Bytes a, const Bytes &b);
Bytes be(uint64_t number, int size); // high byte first
Bytes chars(const std::string &text);
uint64_t number_at(const Bytes &bytes, size_t at, int size);

struct Asked {
    explicit Asked(const Bytes &packet);
    uint64_t uid, controller;
    int transaction, command_class, pid;
    Bytes data;
};

struct Reply {
    Bytes data = {};
    int type = 0; // 0 ACK, 1 ACK_TIMER, 2 NACK, 3 ACK_OVERFLOW
    int message_count = 0;
};
Bytes reply_packet(uint64_t source, int command_class, int pid, const Reply &reply, uint64_t controller = 1,
                   int transaction = 0);
void receive(const Bytes &packet, int port = 0); // as if it came on the line
Bytes device_info(int model, int footprint, int mode, int address, int modes = 2, uint32_t version = 1);

struct LineDevice {
    enum Muting { MUTES, IGNORES_MUTE, CONFIRMS_ONLY } muting = MUTES;
    bool muted = false;
    bool absent = false;
    int port = 0;
    int late = 0; // ticks
    bool twice = false;
    bool keeps_address = false;
    int model = 7, footprint = 4, mode = 1, address = 1;
    std::string label = "unnamed";
    std::map<int, Bytes> values = {}; // of further parameters
    Bytes found_reply = {};           // to a search that reaches it, once it is made

    Reply answer(const Asked &asked);
};

// The fixture type, in the library, that a LineDevice is when nothing else is said.
void save_type_of_line_devices();

class Line
{
public:
    explicit Line(int ports = 1);
    // Puts a device on the line and, with all that it tells, into the table.
    RdmDevice *add(uint64_t uid, const LineDevice &device = {});

    void tick(int ticks = 1);
    bool runUntilIdle(int ticks = 5000);
    void deliver(); // what came back since, and is due
    std::vector<int> pids() const;

    std::map<uint64_t, LineDevice> devices;
    std::vector<Asked> asked; // all but discovery
    int discovery_packets = 0;
    bool loses_packets = false;
    // Answers in place of the devices, where it gives something; an empty packet is silence.
    std::function<std::optional<Bytes>(const Asked &)> script;

private:
    struct DueReply {
        uint64_t tick;
        int port;
        Bytes packet;
    };
    void send(int port, const Asked &asked);
    Bytes discover(int port, const Asked &asked);
    Bytes answer(const Asked &asked);
    std::deque<DueReply> replies;
};

// Collects what the command line tells the user, errors and information.
std::vector<std::string> &reports();
