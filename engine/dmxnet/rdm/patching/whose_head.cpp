#include "engine/dmxnet/rdm/patching/whose_head.h"

#include <algorithm>

#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/patching/head_links.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/patching.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/programmer/command_line.h"

namespace
{
// The lamp that has the head at an address where another lamp, the newcomer, now is.
enum Holder { NOBODY, ONE_THAT_LEFT, ONE_THAT_CAME, ONE_THAT_IS_SILENT, ONE_THAT_WAS_SENT, HOLDERS };

// The heads that a newcomer takes over: none, those of its type, or all with as many channels as it has.
enum Takes { NO, OF_ITS_TYPE, AS_LARGE };

// A newcomer that takes over no head keeps its own, which follows it if there is room.
// clang-format off
constexpr Takes takes_head[HOLDERS][RDM_LAMP_EVENTS] = {
    // What happened to the newcomer:        it answered  it was sent  a check   "fix all"
    /* no lamp has the head */              {OF_ITS_TYPE, AS_LARGE,    AS_LARGE, AS_LARGE},
    /* one has it that is elsewhere now */  {NO,          AS_LARGE,    NO,       NO},
    /* one that came with this address */   {NO,          AS_LARGE,    NO,       NO},
    /* one that doesn't answer */           {NO,          NO,          NO,       AS_LARGE},
    /* one that the user sent here */       {NO,          NO,          NO,       NO},
};
// clang-format on

// The channel index of a device, or the one to which it has been sent.
int destination_of(RdmDevice device)
{
    if (device.address_edit.wanted)
        device.start_address = device.address_edit.wanted;
    return rdm_device_channel(&device);
}

bool is_silent(const RdmDevice &lamp)
{
    return !rdm_is_heard(lamp) && !lamp.address_edit.wanted;
}

Holder holder_of(const HeadRecord &head)
{
    const RdmDevice *lamp = rdm_find_device(head.rdm_uid);
    if (!lamp)
        return NOBODY;
    if (is_silent(*lamp))
        return ONE_THAT_IS_SILENT;
    // A lamp that is still on its way to a new address keeps its head, which will follow.
    if (rdm_device_channel(lamp) != int(head.index))
        return lamp->address_edit.wanted ? ONE_THAT_WAS_SENT : ONE_THAT_LEFT;
    return lamp->flags & RDM_SENT_THERE ? ONE_THAT_WAS_SENT : ONE_THAT_CAME;
}

bool is_type_of(const Personality &type, const RdmDevice &device)
{
    // Any dimmer would pass for a one-channel type without ids.
    const bool maker_fits = type.esta_id ? type.esta_id == rdm_maker(device.uid) : device.footprint != 1;
    return maker_fits && pers_channel_count(&type) == device.footprint &&
           (device.model_id == type.rdm_model || device.model_id == type.rdm_model_2) &&
           (device.personality == type.rdm_personality || device.personality == type.rdm_personality_2);
}

// A silent lamp's head goes to the newcomer, which is noted as its stand-in: the lamp can have the head back
// when it answers again.
bool take_from_silent_lamp(const HeadRecord &head, const RdmDevice &device)
{
    RdmDevice *silent = rdm_find_device(head.rdm_uid);
    // The user has taken the broken fixture out of the show, and its head must stay dark.
    if (!rdm_head_sending_on(int(head.index)) && !rdm_is_silenced(head)) {
        cmd_messagef2(0, "RDM fixture %04X-%08X gets a new head: Hd %i at its address is unpatched",
                      RDM_UID_PARTS(device.uid), int(head.head_number));
        return false;
    }
    silent->stand_in = device.uid;
    return true;
}

bool is_free(int first, size_t count)
{
    return chan_valid(first + int64_t(count) - 1) &&
           std::ranges::none_of(std::span(head_table + first, count), &HeadRecord::personality);
}

// The user sends lamp A to an address that lamp B has left, and B now stands at A's head. B's own head is
// dark: it followed B to a third address, and found no room here. It goes back to the address that A is sent
// to, so that A and B can exchange their heads.
void bring_back_head(const RdmDevice &device)
{
    const int place = rdm_device_channel(&device), own = rdm_device_head(&device);
    for (const RdmDevice &other : rdm_devices())
        if (const auto [from, to] = other.head_way;
            own && from == place && rdm_device_channel(&other) == own && rdm_device_head(&other) == to &&
            rdm_is_silenced(head_table[to]) && is_free(place, head_all_records(to).size()))
            return void(rdm_move_head(to, place, MOVE_REFUSE));
}

// Gives the head that `leaver` has left to another lamp at its address. False when there is none.
bool pass_on_head(int head, const RdmDevice &leaver)
{
    for (const uint32_t sent : {uint32_t(RDM_SENT_THERE), 0u})
        for (RdmDevice &other : rdm_devices())
            if (&other != &leaver && rdm_device_channel(&other) == head &&
                (other.flags & RDM_SENT_THERE) == sent &&
                (rdm_is_heard(other) || other.stand_in == leaver.uid) &&
                rdm_find_head(&other, RDM_LAMP_CHECKED))
                return true;
    return false;
}

// A head that its lamp has left for another one keeps its output. It goes back to where the lamp took it
// from, unless there is a lamp for it here.
void leave_head(int head, const RdmDevice &leaver, RdmHeadWay way)
{
    head_table[head].rdm_uid = 0;
    if (rdm_is_silenced(head_table[head]))
        head_mark_moved(head);
    if (!pass_on_head(head, leaver) && way.to == head && is_free(way.from, head_all_records(head).size()) &&
        rdm_move_head(head, way.from, MOVE_REFUSE))
        pass_on_head(way.from, leaver);
}

void tell_new_head(const RdmDevice &device, int before, int now)
{
    cmd_messagef2(0, "RDM fixture %04X-%08X is Hd %i now, and no longer Hd %i", RDM_UID_PARTS(device.uid),
                  int(head_table[now].head_number), int(head_table[before].head_number));
}

// The head that a device's spare has now. The spare itself may have been replaced since.
int head_of_stand_in(const RdmDevice &device)
{
    const RdmDevice *last = &device;
    while (const RdmDevice *next = rdm_find_device(last->stand_in))
        last = next;
    return last == &device ? 0 : rdm_device_head(last);
}

// A lamp that was only switched off gets the head back that its spare has taken over.
void take_back_head(RdmDevice *device)
{
    const int head = head_of_stand_in(*device);
    if (!head || rdm_device_head(device))
        return;
    const uint64_t loser = rdm_give_head(&head_table[head], device);
    cmd_messagef2(0, "RDM fixture %04X-%08X is back and has Hd %i again", RDM_UID_PARTS(device->uid),
                  int(head_table[head].head_number));
    rdm_tell_lost_head(loser, head_table[head], *device);
}
} // namespace

bool rdm_makes_way(const HeadRecord &head)
{
    const RdmDevice *lamp = rdm_find_device(head.rdm_uid);
    return lamp && !is_silent(*lamp) && destination_of(*lamp) != int(head.index);
}

uint64_t rdm_give_head(HeadRecord *head, RdmDevice *device)
{
    const int former = rdm_device_head(device);
    const RdmHeadWay way = std::exchange(device->head_way, {});
    if (former == int(head->index))
        return 0;
    const uint64_t loser = std::exchange(head->rdm_uid, device->uid);
    device->stand_in = 0;
    if (rdm_is_silenced(*head))
        head_mark_moved(int(head->index));
    if (former)
        leave_head(former, *device, way);
    return loser;
}

void rdm_tell_lost_head(uint64_t loser, const HeadRecord &head, const RdmDevice &taker)
{
    const RdmDevice *lamp = rdm_find_device(loser);
    if (lamp && head.rdm_uid != loser) // the head may have gone back to its lamp at once
        cmd_messagef2(0, "RDM fixture %04X-%08X takes over Hd %i of %04X-%08X%s", RDM_UID_PARTS(taker.uid),
                      int(head.head_number), RDM_UID_PARTS(loser),
                      is_silent(*lamp) ? ", which doesn't answer" : "");
}

int rdm_find_head(RdmDevice *device, RdmLampEvent event)
{
    const int place = rdm_device_channel(device);
    if (event == RDM_LAMP_SENT)
        bring_back_head(*device);
    HeadRecord *head = rdm_head_starting_at(place);
    if (!head || head->rdm_uid == device->uid || rdm_is_splitter(*device) ||
        destination_of(*device) != place || pers_channel_count(head->personality) != device->footprint)
        return 0;
    const Holder holder = holder_of(*head);
    const Takes takes = takes_head[holder][event];
    // A lamp that was readdressed at the fixture itself keeps its own head, unless the head here is of its
    // type.
    const bool fits = takes == OF_ITS_TYPE ? is_type_of(*head->personality, *device)
                                           : device->flags & RDM_SENT_THERE || !rdm_device_head(device);
    if (takes == NO || !fits || (holder == ONE_THAT_IS_SILENT && !take_from_silent_lamp(*head, *device)))
        return 0;
    if (const int former = rdm_device_head(device))
        tell_new_head(*device, former, place);
    rdm_tell_lost_head(rdm_give_head(head, device), *head, *device);
    return 1;
}

int rdm_link_head(RdmDevice *device)
{
    return rdm_find_head(device, RDM_LAMP_ANSWERED);
}

void rdm_find_heads_of(const std::vector<RdmDevice *> &devices)
{
    // Certain matches come before guesses: lamps that are back, then heads by type, then by the count of
    // channels.
    for (RdmDevice *device : devices)
        take_back_head(device);
    for (const RdmLampEvent event : {RDM_LAMP_ANSWERED, RDM_LAMP_CHECKED, RDM_LAMP_FIXED})
        for (RdmDevice *device : devices)
            rdm_find_head(device, event);
    for (RdmDevice *device : devices)
        device->head_way = {};
}

void rdm_reset_head_links()
{
    for (HeadRecord *record = patched_channels; record; record = record->next_patched)
        record->rdm_uid = 0;
    for (RdmDevice &device : rdm_devices())
        rdm_find_head(&device, RDM_LAMP_CHECKED);
}

void rdm_unlink_moved_heads(int universe)
{
    for (HeadRecord *head = patched_channels; head; head = head->next_patched) {
        if (head->head_offset || !head->rdm_uid)
            continue;
        // A device that is on its way to a new address still has the old one in the table, and one in
        // conflict will want its head back.
        const RdmDevice *device = rdm_find_device(head->rdm_uid);
        if (device && (!rdm_on_universe(*device, universe) || device->flags & RDM_READDRESS_PENDING ||
                       rdm_is_silenced(*head) || rdm_device_channel(device) == int(head->index)))
            continue;
        for (HeadRecord &record : head_records(int(head->index)))
            record.rdm_uid = 0;
    }
}
