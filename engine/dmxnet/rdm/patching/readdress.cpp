#include "engine/dmxnet/rdm/patching/readdress.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/patching/head_links.h"
#include "engine/dmxnet/rdm/patching/repatch.h"
#include "engine/dmxnet/rdm/patching/whose_head.h"
#include "engine/patch/patching.h"
#include "engine/show/items/items.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/universes.h"

namespace
{
// Who has each address of a universe.
class Occupancy
{
public:
    Occupancy() = default;
    // Heads stay where they are, but for those whose device gets a new address.
    Occupancy(int universe, bool (*is_readdressed)(const RdmDevice &))
    {
        for (int address = 1; address <= UNIVERSE_SLOTS; ++address) {
            const HeadRecord *head = rdm_head_sending_on(universe * UNIVERSE_SLOTS + address);
            const RdmDevice *device = head ? rdm_find_device(head->rdm_uid) : nullptr;
            slots_by_address[address].fixed = head && !(device && is_readdressed(*device));
        }
    }

    // Keeps a device's channels from others, even when the user has unpatched its head.
    void keep_in_place(const RdmDevice &device)
    {
        for (Slot &slot : range_of(device))
            slot.fixed = true;
    }

    // Gives the device its channels. When others have some of them, all of these devices are marked as in
    // conflict.
    void claim(RdmDevice *device)
    {
        for (Slot &slot : range_of(*device)) {
            if (slot.fixed || slot.device)
                device->flags |= RDM_CONFLICT;
            if (slot.device)
                slot.device->flags |= RDM_CONFLICT;
            slot.device = slot.fixed ? nullptr : device;
        }
    }

    void release(const RdmDevice &device)
    {
        for (Slot &slot : range_of(device))
            slot.device = nullptr;
    }

    // The first address of a gap of `footprint` channels; 0 = none.
    int find_gap(int from, int footprint) const
    {
        int free = 0;
        for (int address = from; address <= UNIVERSE_SLOTS; ++address) {
            free = slots_by_address[address].fixed || slots_by_address[address].device ? 0 : free + 1;
            if (free == footprint)
                return address - footprint + 1;
        }
        return 0;
    }

private:
    struct Slot {
        bool fixed = false;
        RdmDevice *device = nullptr;
    };

    std::span<Slot> range_of(const RdmDevice &device)
    {
        if (device.start_address < 1 || device.start_address > UNIVERSE_SLOTS)
            return {};
        const int room = UNIVERSE_SLOTS + 1 - device.start_address;
        return {&slots_by_address[device.start_address], size_t(std::min<int>(device.footprint, room))};
    }

    std::array<Slot, UNIVERSE_SLOTS + 1> slots_by_address;
};

template <typename Wanted> std::vector<RdmDevice *> fixtures_of(int universe, Wanted wanted)
{
    std::vector<RdmDevice *> fixtures;
    for (RdmDevice &device : rdm_devices())
        if (device.universe == universe && device.route & RDM_UNIVERSE_KNOWN && !rdm_is_splitter(device) &&
            wanted(device))
            fixtures.push_back(&device);
    return fixtures;
}

void clear_conflicts()
{
    for (RdmDevice &device : rdm_devices())
        device.flags &= ~RDM_CONFLICT;
}

// The table keeps the old address until the device confirms the new one.
void patch_at_new_address(RdmDevice *device, int address)
{
    const uint16_t confirmed = std::exchange(device->start_address, uint16_t(address));
    if (rdm_device_head(device))
        rdm_repatch_device_head(device, 1);
    else
        rdm_patch_device(device);
    device->start_address = confirmed;
}

// Tells the user when a device leaves an address where another head stays.
void report_parting(const RdmDevice &device, int address)
{
    const HeadRecord *left = rdm_head_sending_on(rdm_device_channel(&device));
    if (left && left->rdm_uid != device.uid)
        cmd_messagef2(0, "RDM fixture %04X-%08X moves from %i-%03i to %i-%03i, away from Hd %i",
                      RDM_UID_PARTS(device.uid), device.universe + 1, device.start_address,
                      device.universe + 1, address, int(left->head_number));
}

void move_into_gap(RdmDevice *device, int address)
{
    report_parting(*device, address);
    RDM_LOG("Readdressing UID %04X-%08X from %i to %i", RDM_UID_PARTS(device->uid), device->start_address,
            address);
    rdm_set_dmx_address(device, address);
    device->start_address = uint16_t(address);
    const int head = rdm_device_head(device);
    if (head && (head != rdm_device_channel(device) || rdm_is_silenced(head_table[head])))
        rdm_move_head_to_device(device, head);
}
} // namespace

int rdm_readdress_universe(int universe, int patch, int skip_used)
{
    if (!rdm_may_readdress())
        return 0;
    // Devices that are switched off get their place in the row, too: the others must not move up into it.
    const std::vector<RdmDevice *> fixtures = fixtures_of(
        universe, [](const RdmDevice &device) { return device.footprint && rdm_holds_address(device); });
    for (RdmDevice *device : fixtures)
        if (!rdm_link_head(device))
            rdm_find_head(device, RDM_LAMP_CHECKED);
    const Occupancy used = skip_used ? Occupancy(universe, rdm_holds_address) : Occupancy();
    int address = 1;
    std::vector<std::pair<RdmDevice *, int>> row;
    for (RdmDevice *device : fixtures) {
        address = used.find_gap(address, device->footprint);
        if (!address)
            break;
        // A device that is off and has this address already isn't told again: the console would only wait for
        // its answer.
        if (rdm_is_heard(*device) || device->start_address != address)
            rdm_set_dmx_address(device, address);
        device->address_edit.in_a_row = true;
        row.emplace_back(device, address);
        address += device->footprint;
    }
    if (patch) {
        // Heads move only after all devices have been told: a head makes way once its device is on its way
        // elsewhere.
        for (const auto &[device, new_address] : row)
            patch_at_new_address(device, new_address);
        rdm_unlink_moved_heads(universe);
    }
    return address != 0;
}

int rdm_readdress_universe_checked(int universe, int patch, int skip_used)
{
    return rdm_device_count && rdm_readdress_universe(universe, patch, skip_used);
}

int rdm_readdress_all(int patch, int skip_used)
{
    if (!rdm_may_readdress())
        return 0;
    int fitted = 1;
    for (int universe = 0; universe < universe_count; ++universe)
        fitted &= rdm_readdress_universe_checked(universe, patch, skip_used);
    return fitted;
}

// Devices that don't answer stay, since they can't be given another address. So do devices at their own
// heads, which have a right to be there.
int rdm_resolve_conflicts(int universe)
{
    if (!rdm_device_count || !rdm_may_readdress())
        return 0;
    clear_conflicts();
    std::vector<RdmDevice *> fixtures = fixtures_of(
        universe, [](const RdmDevice &device) { return device.footprint && rdm_is_heard(device); });
    rdm_find_heads_of(fixtures);
    Occupancy occupancy(universe, rdm_is_heard);
    for (const RdmDevice *device : fixtures)
        if (rdm_is_at_its_head(*device))
            occupancy.keep_in_place(*device);
    std::erase_if(fixtures, [](const RdmDevice *device) { return rdm_is_at_its_head(*device); });
    for (RdmDevice *device : fixtures)
        occupancy.claim(device);
    std::erase_if(fixtures, [](const RdmDevice *device) { return !(device->flags & RDM_CONFLICT); });
    for (const RdmDevice *device : fixtures)
        occupancy.release(*device);
    for (RdmDevice *device : fixtures) {
        const int address = occupancy.find_gap(1, device->footprint);
        if (!address)
            return 0;
        move_into_gap(device, address);
        occupancy.claim(device);
    }
    return 1;
}

RdmFixResult rdm_fix_universe(int universe, int retry_failed, int resolve)
{
    constexpr int ITEMS_IN_A_ROW = 20, ORDERS_OF_A_CABLE = 1024;
    if (!rdm_may_readdress())
        return {0, 0, RDM_REPATCH_NOT_PATCHED};
    const std::vector<RdmDevice *> fixtures = fixtures_of(universe, rdm_is_heard);
    if (resolve && !fixtures.empty())
        rdm_resolve_conflicts(universe);

    RdmFixResult result = {0, int(fixtures.size()), 0};
    int cable = -1;
    for (RdmDevice *device : fixtures) {
        device->flags &= ~RDM_CONFLICT;
        if (device->flags & RDM_REPATCH_FAILED && !retry_failed)
            continue;
        // The new heads of each cable get rows of their own on the stage.
        if (const int own = device->order / ORDERS_OF_A_CABLE; std::exchange(cable, own) != own)
            item_place_init(result.devices, ITEMS_IN_A_ROW);
        const int bits = rdm_repatch_device_head(device, 1);
        result.fixed += !(bits & (RDM_REPATCH_CONFLICT | RDM_REPATCH_NOT_PATCHED));
        result.bits |= bits;
    }
    if (result.bits & RDM_REPATCH_CHANGED &&
        !(result.bits & (RDM_REPATCH_CONFLICT | RDM_REPATCH_NOT_PATCHED)))
        result.bits |= RDM_REPATCH_ALL_DONE;
    return result;
}

RdmFixResult rdm_fix_universe_checked(int universe, int retry_failed, int resolve)
{
    if (universe < 0 || universe >= universe_count)
        return {0, 0, RDM_REPATCH_NOT_PATCHED};
    return rdm_fix_universe(universe, retry_failed, resolve);
}

RdmFixResult rdm_fix_all(int retry_failed, int resolve)
{
    if (!rdm_may_readdress())
        return {0, 0, RDM_REPATCH_NOT_PATCHED};
    RdmFixResult all = {};
    for (int universe = 0; universe < universe_count; ++universe) {
        const RdmFixResult one = rdm_fix_universe(universe, retry_failed, resolve);
        all = {all.fixed + one.fixed, all.devices + one.devices, all.bits | one.bits};
    }
    return all;
}
