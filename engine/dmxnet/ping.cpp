/*
 * Sends one ICMP echo request through a raw socket and waits for the answer. net_ping puts the
 * time of sending into the packet, the other side returns it unchanged, and round_trip works out
 * the time from the reply, so nothing has to be remembered in between.
 */
#include "engine/dmxnet/ping.h"

#include <algorithm>
#include <chrono>
#include <cerrno>
#include <cstring>
#include <iterator>

#include <arpa/inet.h>
#include <poll.h>
#include <sys/time.h>
#include <unistd.h>

#include "engine/dmxnet/ipv4.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"

namespace
{
constexpr uint8_t ECHO_REPLY = 0;
constexpr uint8_t ECHO_REQUEST = 8;

struct Echo {
    uint8_t type;
    uint8_t code;
    uint16_t checksum;
    uint16_t id;
    uint16_t sequence;
    int64_t seconds; // when it was sent
    int64_t microseconds;
    uint8_t filler[40];
};
static_assert(sizeof(Echo) == 64);

uint16_t ping_id()
{
    return uint16_t(getpid() & 0xFFFF);
}

uint16_t next_sequence()
{
    static uint16_t sequence;
    return sequence++;
}

// Needs an even length, and a checksum field of 0 in the data. Words are added as they lie in
// memory, since this kind of sum comes out right in either byte order. A sum of 0x2FFFF folds to
// 0x10001, then to 0x10002, and the result is 0xFFFD.
uint16_t internet_checksum(const void *data, size_t length)
{
    uint32_t sum = 0;
    for (size_t i = 0; i + 1 < length; i += 2) {
        uint16_t word;
        memcpy(&word, static_cast<const uint8_t *>(data) + i, 2);
        sum += word;
    }
    sum = (sum >> 16) + (sum & 0xFFFF);
    return uint16_t(~(sum + (sum >> 16)));
}

int64_t microseconds_since(int64_t seconds, int64_t microseconds)
{
    timeval now;
    gettimeofday(&now, nullptr);
    return (now.tv_sec - seconds) * 1000000 + (now.tv_usec - microseconds);
}

Echo echo_request()
{
    Echo echo = {};
    echo.type = ECHO_REQUEST;
    echo.id = ping_id();
    echo.sequence = next_sequence();
    timeval now;
    gettimeofday(&now, nullptr);
    echo.seconds = now.tv_sec;
    echo.microseconds = now.tv_usec;
    for (size_t i = 0; i < sizeof echo.filler; ++i)
        echo.filler[i] = uint8_t(8 + i);
    echo.checksum = internet_checksum(&echo, sizeof echo);
    return echo;
}

// The answer to our echo inside an IP packet. Gives the round trip in milliseconds, or 0.
int round_trip(const uint8_t *packet, int length)
{
    // The low four bits of the first byte count the IP header in units of four bytes: 0x45 gives
    // 20.
    int header = length > 0 ? (packet[0] & 0xF) * 4 : 0;
    if (length < header + 8 || packet[header] != ECHO_REPLY)
        return 0;
    Echo echo = {};
    memcpy(&echo, packet + header, std::min(size_t(length - header), sizeof echo));
    // A raw socket also gets replies meant for other programs, and the id tells them apart.
    if (echo.id != ping_id())
        return 0;
    // As 0 means no answer, 400 microseconds count as 1 ms. The bounds also hold when the wall
    // clock is set during the wait.
    return int(std::clamp<int64_t>(microseconds_since(echo.seconds, echo.microseconds) / 1000, 1, 1000000));
}

int wait_for_reply(int fd, uint32_t ip, int timeout)
{
    using Clock = std::chrono::steady_clock;
    // The end is fixed once, so packets from others can't lengthen the wait. Rounding up below
    // keeps a rest of 0.3 ms from becoming 0 and ending the wait early.
    auto end = Clock::now() + std::chrono::seconds(timeout);
    for (;;) {
        auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
        pollfd waiting = {fd, POLLIN, 0};
        if (left <= 0 || poll(&waiting, 1, int(left)) <= 0)
            return 0;
        uint8_t packet[1000];
        sockaddr_in from = {};
        socklen_t from_length = sizeof from;
        auto length =
            recvfrom(fd, packet, sizeof packet, 0, reinterpret_cast<sockaddr *>(&from), &from_length);
        if (length < 0)
            return 0;
        if (from.sin_addr.s_addr != ip)
            continue;
        if (int time = round_trip(packet, int(length)))
            return time;
    }
}

void log_failure(const char *step, long result, int error)
{
    host_log_debug("Ping failed: %s. %li error:%i ", step, result, error);
}
} // namespace

int net_ping(uint32_t ip, char *text, int timeout)
{
    if (text) {
        if (!ip)
            ip = net_resolve(text);
        ip_to_text(ntohl(ip), text);
    }
    if (!ip || ip == INADDR_BROADCAST)
        return -1;

    int fd = sock_open(AF_INET, SOCK_RAW, IPPROTO_ICMP);
    if (fd < 0) {
        log_failure("Create socket", fd, errno);
        return -2;
    }
    sock_set_nonblocking(fd);
    sock_set_reuseaddr(fd);

    Echo request = echo_request();
    const int sent = sock_sendto(fd, ip, 0, &request, sizeof request);
    int result = -2;
    if (sent == int(sizeof request)) {
        // Together with the one in echo_request, this uses up two numbers for a ping that was
        // sent: 0, then 2.
        next_sequence();
        result = wait_for_reply(fd, ip, timeout & 0xFFFF);
    } else {
        log_failure("Send", sent, errno);
    }
    close(fd);
    return result;
}

const char *icmp_type_name(int type)
{
    static const char *const names[] = {
        "Echo Reply",
        "ICMP 1",
        "ICMP 2",
        "Dest Unreachable",
        "Source Quench",
        "Redirect",
        "ICMP 6",
        "ICMP 7",
        "Echo",
        "ICMP 9",
        "ICMP 10",
        "Time Exceeded",
        "Parameter Problem",
        "Timestamp",
        "Timestamp Reply",
        "Info Request",
        "Info Reply",
    };
    // The type is the index, so the order of the names matters. Types from 17 on are out of range.
    return type >= 0 && type < int(std::size(names)) ? names[type] : "OUT-OF-RANGE";
}
