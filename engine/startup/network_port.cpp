#include "engine/startup/network_port.h"

#include <tuple>

namespace
{

enum Rank { OTHER, NET_10, NET_2, IN_USE, USUAL, TO_CONSOLE, CHOSEN };

Rank rank_of(const LocalAddress &address, const PortWishes &wishes)
{
    const uint32_t first_octet = address.ip & 0xff;
    return address.port == wishes.chosen     ? CHOSEN
           : address.ip == wishes.to_console ? TO_CONSOLE
           : address.port == wishes.usual    ? USUAL
           : address.ip == wishes.now        ? IN_USE
           : first_octet == 2                ? NET_2
           : first_octet == 10               ? NET_10
                                             : OTHER;
}

} // namespace

const LocalAddress *choose_address(const std::vector<LocalAddress> &there, const PortWishes &wishes)
{
    // A port may have several addresses.
    const auto worth = [&wishes](const LocalAddress &address) {
        return std::tuple(address.connected, rank_of(address, wishes), address.ip == wishes.chosen_ip,
                          address.ip == wishes.now);
    };
    const LocalAddress *best = nullptr;
    for (const LocalAddress &address : there)
        if (!best || worth(address) >= worth(*best)) // of equally good addresses the last one wins
            best = &address;
    // A port that has just lost its address may soon have a new one, and still bring levels.
    const bool waits = best && wishes.now_may_return && rank_of(*best, wishes) < IN_USE;
    return waits ? nullptr : best;
}

bool listens_everywhere(const LevelsHeard &levels)
{
    constexpr int64_t long_silence = 1000; // half a minute
    if (levels.port_chosen || levels.by_port_in_use)
        return false;
    return levels.everywhere || levels.silence > long_silence;
}
