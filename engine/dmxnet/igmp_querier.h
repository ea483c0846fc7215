#pragma once
// Asks for multicast memberships where no router does, so that switches keep forwarding the groups.

#include <cstdint>
#include <vector>

enum IgmpGroups : uint32_t { IGMP_TOLVNET_TX = 1, IGMP_TOLVNET_RX = 2, IGMP_SACN = 4 };

struct IgmpMember {
    uint32_t address; // network byte order
    uint32_t groups;  // IgmpGroups
    uint64_t tick;    // tick of the member's last report
};

constexpr unsigned IGMP_MEMBERS_MAX = 1024; // senders can make up their addresses
extern std::vector<IgmpMember> igmp_members;

void igmp_querier_open();
void igmp_querier_service(); // once per engine tick
void igmp_send_query();
void igmp_query_now();
bool igmp_querier_active();
bool igmp_querier_forced();
void igmp_members_clear();
