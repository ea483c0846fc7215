// One responder for each head of a universe that answers RDM.

#include <QString>
#include <algorithm>
#include <cstring>

#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/patching/head_links.h"
#include "engine/dmxnet/rdm/responder/responder.h"
#include "engine/foundation/text/text.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/index/index.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/heads/queries.h"
#include "engine/show/settings/universes.h"

// In order of start address within a universe that was just built. Growing or erasing moves the
// elements, so a pointer from rdmresp_find, rdmresp_device_at or rdmresp_add_device holds only
// until the next change of the list.
std::vector<RdmResponderDevice> rdmresp_devices;

namespace
{
// Set while a rebuild is owed but the head index is still empty.
bool rdmresp_rebuild_pending;

bool universe_answers_rdm(int universe)
{
    // The range is tested first, so that the settings aren't read behind the universes in use.
    return universe < universes_in_use() && (uni_setup_subnets[universe] & US_MODE) == US_MODE_RDM_RESPONDER;
}

template <size_t N> void set_field(char (&field)[N], const char *text)
{
    qstr_to_cbuf(QString::fromUtf8(text), field, N);
}

// The head must have a personality. Ids that are 0 become 1, so the maker part of the UID and the
// model are never 0. The device part is the index of the head, which keeps the UID the same over
// rebuilds as long as the head stays at its index.
RdmResponderDevice responder_for(const HeadRecord &head)
{
    constexpr uint16_t FIXTURE_FIXED = 0x0101, FIXTURE_MOVING_YOKE = 0x0102;
    const auto or_one = [](uint16_t id) { return std::max<uint16_t>(id, 1); };
    const Personality &type = *head.personality;
    RdmResponderDevice device = {};
    // The channel's universe counts from 1, the responder's from 0.
    device.universe = uint16_t(rdm_channel_universe(int(head.index)) - 1);
    device.start_address = uint16_t(rdm_channel_address(int(head.index)));
    device.head_personality = head.personality;
    device.uid = rdm_make_uid(or_one(type.esta_id), head.index);
    device.model_id = or_one(type.rdm_model);
    device.product_category = type.options & HEAD_OPTIONS_YOKE ? FIXTURE_MOVING_YOKE : FIXTURE_FIXED;
    device.software_version = 1;
    device.footprint = uint16_t(pers_channel_count(&type));
    device.personality = uint8_t(or_one(type.rdm_personality));
    // The count is sent as one byte: 300 modes are told as 255.
    device.personality_count = uint8_t(std::min(headidx_count_modes(&type), UINT8_MAX));
    set_field(device.manufacturer_label, type.manufacturer);
    set_field(device.model_description, type.short_name);
    set_field(device.personality_description, type.mode);
    set_field(device.device_label, head.name);
    return device;
}

// Takes over how the device transfers files, not how far it got: state, offset, timer and contents
// aren't in the list, so a rebuild breaks off a transfer under way.
void keep_transfer_settings(RdmResponderDevice &device, const RdmResponderDevice &old)
{
    using Device = RdmResponderDevice;
    const auto keep = [&](auto... field) { ((device.*field = old.*field), ...); };
    keep(&Device::ftc_flags, &Device::ftc_block_size, &Device::ftc_start_delay, &Device::ftc_block_time,
         &Device::ftc_aux_time, &Device::ftc_sector_time, &Device::ftc_sector_size, &Device::ftc_commit_time,
         &Device::ftc_expiry, &Device::ftc_boot_time, &Device::ftc_file_count, &Device::ftc_expected_crc,
         &Device::ftc_file_id, &Device::ftc_transfer_id, &Device::ftc_file_crc);
    // An array can't be assigned like the fields above.
    memcpy(device.ftc_file_identity, old.ftc_file_identity, sizeof old.ftc_file_identity);
}
} // namespace

void rdmresp_build_universe(int universe)
{
    // Moves the universe's old responders to the end and leaves the others in their order, so that
    // the old ones can be copied and cut off in one piece.
    const auto first_old =
        std::stable_partition(rdmresp_devices.begin(), rdmresp_devices.end(),
                              [universe](const auto &device) { return device.universe != universe; });
    const std::vector<RdmResponderDevice> old(first_old, rdmresp_devices.end());
    rdmresp_devices.erase(first_old, rdmresp_devices.end());

    for (int address = 1; address <= UNIVERSE_SLOTS; ++address) {
        // Channels count from 1 through all universes: with 512 slots, address 10 of universe 2 is
        // channel 1034.
        const HeadRecord *head = rdm_head_starting_at(universe * UNIVERSE_SLOTS + address);
        if (!head || head->state & STATE_VIRTUAL)
            continue;
        RdmResponderDevice &device = rdmresp_devices.emplace_back(responder_for(*head));
        // The UID tells whether a head was there before. A new one keeps the values from
        // responder_for.
        if (const auto before = std::ranges::find(old, device.uid, &RdmResponderDevice::uid);
            before != old.end())
            keep_transfer_settings(device, *before);
    }
}

void rdmresp_remove_universe(int universe)
{
    std::erase_if(rdmresp_devices, [universe](const auto &device) { return device.universe == universe; });
}

void rdmresp_rebuild()
{
    rdmresp_rebuild_pending = false;
    // The universes built below replace their own responders. Those of universes that no longer
    // answer have to be removed here, as the loop passes over them.
    std::erase_if(rdmresp_devices, [](const auto &device) { return !universe_answers_rdm(device.universe); });
    for (int universe = 0; universe < universes_in_use(); ++universe)
        if (universe_answers_rdm(universe))
            rdmresp_build_universe(universe);
}

// The number of modes comes from the head index. While that is empty the request stays noted, and
// a later rdmresp_rebuild_if_pending carries it out.
void rdmresp_rebuild_checked()
{
    rdmresp_rebuild_pending = true;
    rdmresp_rebuild_if_pending();
}

void rdmresp_rebuild_if_pending()
{
    if (rdmresp_rebuild_pending && headidx_count())
        rdmresp_rebuild();
}

void rdmresp_clear()
{
    rdmresp_devices.clear();
}

int rdmresp_has_devices()
{
    return !rdmresp_devices.empty();
}

int rdmresp_device_count()
{
    return int(rdmresp_devices.size());
}

RdmResponderDevice *rdmresp_device_at(int index)
{
    return index >= 0 && index < rdmresp_device_count() ? &rdmresp_devices[size_t(index)] : nullptr;
}

// The first match in the list; nullptr if there is none.
RdmResponderDevice *rdmresp_find(uint64_t uid)
{
    const auto found = std::ranges::find(rdmresp_devices, uid, &RdmResponderDevice::uid);
    return found == rdmresp_devices.end() ? nullptr : &*found;
}

// Gives back the responder if this universe has it already, so calling twice adds nothing. nullptr
// for UID 0 or a universe out of range. A new one has only its UID and universe set, and the next
// rdmresp_rebuild drops it unless a head with that UID is patched there.
RdmResponderDevice *rdmresp_add_device(uint64_t uid, int universe)
{
    for (RdmResponderDevice &device : rdmresp_devices)
        if (device.uid == uid && device.universe == universe)
            return &device;
    if (!uid || universe < 0 || universe >= MAX_UNIVERSES ||
        !(uni_setup_subnets[universe] & US_MODE_RDM_RESPONDER))
        return nullptr;
    RdmResponderDevice &device = rdmresp_devices.emplace_back();
    device.uid = uid;
    device.universe = uint16_t(universe);
    return &device;
}

// `uids` needs room for RDM_RESPONDER_MAX entries; responders beyond that are left out.
int rdmresp_list_uids(int universe, uint64_t *uids)
{
    int count = 0;
    for (const RdmResponderDevice &device : rdmresp_devices)
        if (device.universe == universe && count < RDM_RESPONDER_MAX)
            uids[count++] = device.uid;
    return count;
}

// `ordinal` counts from 0 among the responders of this universe alone. 0 when there is none at
// that place.
uint64_t rdmresp_uid_at(int universe, int ordinal)
{
    uint64_t uids[RDM_RESPONDER_MAX];
    return ordinal >= 0 && ordinal < rdmresp_list_uids(universe, uids) ? uids[ordinal] : 0;
}

int rdmresp_register_devices()
{
    for (const RdmResponderDevice &device : rdmresp_devices)
        rdm_add_device(RDM_ROUTE_RESPONDER, device.universe, 0, device.uid, 0, 1, 0, 0);
    return rdmresp_has_devices();
}
