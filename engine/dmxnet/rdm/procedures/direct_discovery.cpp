#include "engine/dmxnet/rdm/procedures/direct_discovery.h"

#include <map>

#include "engine/dmxnet/rdm/controller/replies.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/protocol/packet.h"
#include "engine/foundation/time/engine_tick.h"

namespace
{
constexpr int BRANCH_TICKS = 3;
constexpr int WHOLE_TABLE_TICKS = 100;
constexpr int STALE_TICKS = 30;
constexpr int EXPIRED_TICKS = 60;
constexpr int UNANSWERED_MUTES_MAX = 10;
constexpr int IGNORED_MUTES_MAX = 2;
// Noise looks like a collision in every range, and would be searched for ever. A full line needs a quarter of
// this.
constexpr int BRANCHES_MAX = 200000;
// The hardware type that the host is asked about. 0 = none: these programs run on ordinary computers.
constexpr uint16_t console_hw_type_code = 0;

struct UidRange {
    uint64_t lower, upper; // both ends belong to the range
    uint64_t width() const { return upper - lower; }
};
constexpr UidRange ALL_UIDS = {rdm_make_uid(1, 0), RDM_BROADCAST};

struct DirectDiscovery {
    RdmDirectPort port;
    uint64_t deadline = 0;
    std::vector<UidRange> ranges; // still to search, the last one first
    uint64_t candidate = 0;       // the UID that answered, and is being muted
    int retries = 0;              // mutes sent to the candidate
    int skip = 0;                 // replies to ignore
    bool mute_pending = false;
    bool repeat = true;       // a second pass finds devices that missed the first
    bool whole_table = false; // the interface searches by itself
    int branches = 0;
    std::map<uint64_t, int> mutes_confirmed; // by UID: some devices confirm a mute, but go on answering
};

std::map<RdmDirectPort, DirectDiscovery> rdm_direct_discoveries;

void send_branch(DirectDiscovery &search, const UidRange &range, int ticks = BRANCH_TICKS)
{
    search.deadline = engine_tick + uint64_t(ticks);
    ++search.branches;
    rdm_direct_disc_branch(search.port.interface_id, search.port.universe, range.lower, range.upper);
}

void send_mute(DirectDiscovery &search)
{
    ++search.retries;
    search.mute_pending = true;
    rdm_direct_mute(search.port.interface_id, search.port.universe, search.candidate, false);
}

void begin_pass(DirectDiscovery &search)
{
    search.ranges.assign(1, ALL_UIDS);
    send_branch(search, {0, RDM_BROADCAST});
}

void begin_search(const RdmDirectPort &port)
{
    RDM_LOG("RDM Starting direct discovery port %i", port.universe + 1);
    DirectDiscovery &search = rdm_direct_discoveries[port];
    search.port = port;
    search.whole_table = host_rdm_route(console_hw_type_code);
    if (search.whole_table)
        return send_branch(search, {0, RDM_BROADCAST}, WHOLE_TABLE_TICKS);
    constexpr int UNMUTES = 2;
    search.skip = UNMUTES;
    for (int i = 0; i < UNMUTES; ++i)
        rdm_direct_mute(port.interface_id, port.universe, RDM_BROADCAST, true);
    begin_pass(search);
}

void end_search(RdmDirectPort port)
{
    rdm_direct_discoveries.erase(port);
    rdm_sort_devices();
}

void abort_search(RdmDirectPort port)
{
    RDM_LOG("RDM Aborting discovery port %i", port.universe + 1);
    end_search(port);
}

void ask_next_range(DirectDiscovery &search)
{
    if (search.branches > BRANCHES_MAX)
        return abort_search(search.port);
    if (!search.ranges.empty())
        return send_branch(search, search.ranges.back());
    if (std::exchange(search.repeat, false))
        return begin_pass(search);
    RDM_LOG("RDM Completed direct discovery port %i", search.port.universe + 1);
    end_search(search.port);
}

void split_range(DirectDiscovery &search)
{
    constexpr uint64_t WIDEST_ASKED_SINGLY = 8;
    const UidRange range = search.ranges.back();
    search.ranges.pop_back();
    if (range.width() > WIDEST_ASKED_SINGLY) {
        const uint64_t middle = (range.lower + range.upper) / 2;
        search.ranges.push_back({middle + 1, range.upper});
        search.ranges.push_back({range.lower, middle});
    } else if (range.width()) {
        for (uint64_t uid = range.upper; uid >= range.lower; --uid)
            search.ranges.push_back({uid, uid});
    }
}

void add_found(const RdmDirectPort &port, uint64_t uid)
{
    rdm_add_device(RDM_ROUTE_DIRECT | RDM_UNIVERSE_KNOWN | RDM_RESPONDING, port.universe, 0, uid, 0, 1, 0,
                   port.interface_id);
}

void take_whole_table(RdmDirectPort port, const uint8_t *reply, int length)
{
    for (int at = 0; at + RDM_UID_SIZE <= length; at += RDM_UID_SIZE)
        add_found(port, rdm_uid_from_bytes(reply + at));
    end_search(port);
    // An interface that searches by itself does so for one port after the other: the other ports' time starts
    // anew.
    for (auto &[other, search] : rdm_direct_discoveries)
        search.deadline = engine_tick + WHOLE_TABLE_TICKS;
}

void take_mute_reply(DirectDiscovery &search, bool answered)
{
    if (answered) {
        add_found(search.port, search.candidate);
        host_log_debug("RDM Direct found device port %d uid %llx", search.port.universe + 1,
                       static_cast<unsigned long long>(search.candidate));
        ++search.mutes_confirmed[search.candidate];
        search.candidate = search.retries = 0;
        return ask_next_range(search);
    }
    RDM_LOG("RDM Discovery no response to Mute UID %04X-%08X", RDM_UID_PARTS(search.candidate));
    if (search.retries < UNANSWERED_MUTES_MAX)
        return send_mute(search);
    RDM_LOG("RDM Discovery continues");
    split_range(search);
    ask_next_range(search);
}

void take_uid(DirectDiscovery &search, uint64_t uid)
{
    if (uid != search.candidate) {
        search.candidate = uid;
        search.retries = 0;
    }
    if (search.retries + search.mutes_confirmed[uid] < IGNORED_MUTES_MAX)
        return send_mute(search);
    RDM_LOG("RDM Discovery port %i unexpected UID %04X-%08X", search.port.universe + 1, RDM_UID_PARTS(uid));
    split_range(search);
    ask_next_range(search);
}

void take_collision(DirectDiscovery &search)
{
    RDM_LOG("RDM Discovery port %i collision", search.port.universe + 1);
    RDM_LOG("RDM Direct port %i UID 0", search.port.universe);
    split_range(search);
    ask_next_range(search);
}

void take_silence(DirectDiscovery &search)
{
    constexpr uint64_t NARROWEST_SPLIT_UNASKED = 3;
    const UidRange silent = search.ranges.back();
    search.ranges.pop_back();
    RDM_LOG("RDM Discovery port %i zero size (no response) discovery", search.port.universe + 1);
    // Silence in the lower half of a range means that the devices that collided are in the upper half, which
    // is split without being asked.
    if (!search.ranges.empty() && search.ranges.back().lower == silent.upper + 1 &&
        search.ranges.back().width() == silent.width() && silent.width() >= NARROWEST_SPLIT_UNASKED)
        split_range(search);
    ask_next_range(search);
}

// True for the reply to an ordinary request that went out just before the search.
bool answers_request(const uint8_t *reply, int length)
{
    RdmMessage message;
    return rdm_read_message(reply, length, &message) && message.command_class != RDM_DISCOVERY_RESPONSE;
}
} // namespace

int rdm_direct_discovery_start()
{
    const std::vector<RdmDirectPort> ports = rdm_direct_ports();
    for (const RdmDirectPort &port : ports)
        if (!rdm_direct_discovery_running(port))
            begin_search(port);
    return !ports.empty();
}

void rdm_direct_discovery(int interface_id, int universe, const uint8_t *reply, int length)
{
    const auto found = rdm_direct_discoveries.find({interface_id, universe});
    if (found == rdm_direct_discoveries.end() ||
        (!found->second.whole_table && answers_request(reply, length))) {
        rdm_receive(RDM_ROUTE_DIRECT | RDM_UNIVERSE_KNOWN, universe, 0, reply, length);
        return;
    }
    DirectDiscovery &search = found->second;
    search.deadline = engine_tick + BRANCH_TICKS;
    if (search.whole_table)
        take_whole_table(search.port, reply, length);
    else if (search.skip)
        --search.skip;
    else if (std::exchange(search.mute_pending, false))
        take_mute_reply(search, length > 0);
    else if (const uint64_t uid = rdm_decode_disc_reply_checked(reply, length))
        take_uid(search, uid);
    else if (length > 0)
        take_collision(search);
    else
        take_silence(search);
}

int rdm_direct_discovery_busy()
{
    return !rdm_direct_discoveries.empty();
}

bool rdm_direct_discovery_running(const RdmDirectPort &port)
{
    const auto found = rdm_direct_discoveries.find(port);
    if (found == rdm_direct_discoveries.end())
        return false;
    if (engine_tick <= found->second.deadline + STALE_TICKS)
        return true;
    abort_search(port);
    return false;
}

// Searches also expire on ports that serve no RDM any more: the interface may have been pulled out meanwhile.
int rdm_direct_discovery_expire()
{
    return 0 < std::erase_if(rdm_direct_discoveries, [](const auto &entry) {
               if (engine_tick <= entry.second.deadline + EXPIRED_TICKS)
                   return false;
               RDM_LOG("RDM Aborting Discovery (timeout) port %i", entry.first.universe + 1);
               return true;
           });
}
