#pragma once
// A TolvNet device on the second host, written from the layouts of the frames and not from the engine's code.

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "tests/support/two_hosts.h"

using Bytes = std::vector<uint8_t>;

uint32_t number(const Bytes &bytes, size_t at, int size);
void setNumber(Bytes &bytes, size_t at, int size, uint32_t value);

// It does what it is told, on its own address, to everybody and to the group of its id.
class SimulatedNode
{
public:
    SimulatedNode(const TwoHosts &hosts, const char *ip, int id, int product, int portCount);
    ~SimulatedNode();

    void pump(); // answers what has come
    void report();
    void send(int opcode, const Bytes &payload);
    void moveTo(uint32_t newIp); // with the address 0 nobody hears it any more
    void setPort(int port, int direction, int protocol, int universe);
    bool inBootLoader() const { return product != ownProduct; }

    uint32_t ip = 0;
    int id;
    int product;
    uint32_t firmware = 0x0100;
    uint32_t checkResult = 0; // what it says of a programmed image
    std::string name = "Stage left";
    std::vector<Bytes> ports;
    Bytes nodeBlock = Bytes(94);
    std::map<std::pair<int, int>, Bytes> snapshots; // by number and port
    std::map<uint32_t, Bytes> flash;                // by address
    uint32_t flashedFirmware = 0;                   // its state after a restart into the image

    bool silent = false;
    std::function<bool(int opcode)> loses = [](int) { return false; }; // asked for frames both ways
    std::map<int, int> heard;                                          // frames by opcode
    std::map<int, Bytes> last;

private:
    void join(int newId);
    void read(int socket);
    void answer(int opcode, const Bytes &payload);
    void answerSnapshots(int opcode, const Bytes &payload);
    void answerFirmware(int opcode, const Bytes &payload);

    const TwoHosts &hosts;
    const int ownProduct;
    const Bytes mac;
    const int everybody;         // the group that all devices hear
    int ownGroup = -1, own = -1; // the sockets of its id and of its address
    uint32_t mask, modeWord = 0, counter = 0;
    Bytes session = Bytes(16);
    std::string console = "10.77.0.1"; // that asked last
};
