// A lamp that undo or a master brings back has its RDM device again.

#include <unordered_map>
#include <unordered_set>

#include "engine/show/edits/lamps_back.h"

namespace
{

// RDM devices of deleted lamps, by the lamp's number. Undo may bring these lamps back.
std::unordered_map<uint32_t, uint64_t> waiting_devices;

} // namespace

void devices_wait_for_lamps(int first, int count)
{
    for (const HeadRecord &record : std::span(head_table + first, size_t(count)))
        if (is_first_of_lamp(record) && record.rdm_uid)
            waiting_devices[lamp_at(record.index)] = record.rdm_uid;
}

void devices_came_back(const LampsBack &lamps)
{
    for (const NotedLamp &before : lamps.noted)
        if (is_first_of_lamp(before) && before.rdm_uid)
            waiting_devices[before.lamp] = before.rdm_uid;
    if (waiting_devices.empty())
        return;
    for (const NotedLamp &before : lamps.noted)
        head_table[before.index].rdm_uid = 0;
    std::unordered_set<uint64_t> taken; // devices of lamps that were patched meanwhile
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->rdm_uid)
            taken.insert(record->rdm_uid);
    for (const NotedLamp &before : lamps.noted) {
        HeadRecord &now = head_table[before.index];
        const auto device = is_first_of_lamp(now) ? waiting_devices.extract(lamp_at(now.index))
                                                  : decltype(waiting_devices)::node_type();
        if (device && !taken.contains(device.mapped()))
            now.rdm_uid = device.mapped();
    }
}

void devices_forget_lamps()
{
    waiting_devices.clear();
}
