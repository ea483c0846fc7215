/*
 * Keeps a device and its head together in both directions. When the device has changed, its head
 * first takes on the type for the device's mode and then moves to the device's address; a device
 * without a head can get a new one. When the change starts at the console, the patch is altered
 * first and the device is told last. Results are reported as repatch bits, while RDM_CONFLICT and
 * RDM_REPATCH_FAILED stay on the device for later passes.
 */
#include "engine/dmxnet/rdm/patching/repatch.h"

#include <cstdio>
#include <cstring>
#include <vector>

#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/patching/head_links.h"
#include "engine/dmxnet/rdm/patching/matching.h"
#include "engine/dmxnet/rdm/patching/whose_head.h"
#include "engine/foundation/files/paths.h"
#include "engine/patch/edit/external_heads.h"
#include "engine/patch/edit/morphing.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/patching.h"
#include "engine/show/heads/personality.h"
#include "engine/show/heads/queries.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/universes.h"

namespace
{
constexpr int PATCH_WINDOW = 3;

// Notes on the device whether it fits its universe and has its channels to itself. `own` is its head, or 0.
bool note_conflict(RdmDevice *device, int own)
{
    // With 512 slots, address 509 and 4 channels end at 512 and fit; address 510 would end at 513.
    bool conflict = device->start_address + device->footprint - 1 > UNIVERSE_SLOTS;
    const int first = rdm_device_channel(device);
    // A head that is already in place isn't compared with its neighbours. Otherwise any other head
    // that sends in the range is a conflict, unless it makes way.
    for (int channel = first; own != first && !conflict && channel < first + device->footprint; ++channel) {
        const HeadRecord *head = rdm_head_sending_on(channel);
        conflict = head && int(head->index) != own && !rdm_makes_way(*head);
    }
    device->flags = conflict ? device->flags | RDM_CONFLICT : device->flags & ~RDM_CONFLICT;
    return conflict;
}

// Heads that make way or change their type may lose their output by that. They are marked as silenced, so
// that they get it back later, unlike heads that the user has unpatched.
class OutputWatch
{
public:
    // Notes devices, not head indexes, because the heads may have other indexes by the time the
    // watch ends. Heads that the user has unpatched are left out, and so are those whose UID isn't
    // in the device table.
    OutputWatch(int first, int count)
    {
        for (int channel = first; channel < first + count; ++channel)
            if (const HeadRecord *head = head_patched_record(head_start_index(channel));
                head && (rdm_head_sending_on(channel) || rdm_is_silenced(*head)))
                if (const RdmDevice *device = rdm_find_device(head->rdm_uid))
                    devices.push_back(device);
    }
    ~OutputWatch()
    {
        // Runs when the watch goes out of scope, so the watch must be created before the patch is
        // changed and live until the change is complete. Each head is looked up anew at its
        // present place.
        for (const RdmDevice *device : devices)
            if (const int head = rdm_device_head(device); head && !rdm_head_sending_on(head))
                rdm_silence_head(head);
    }
    OutputWatch(const OutputWatch &) = delete;

private:
    std::vector<const RdmDevice *> devices;
};

int patch_missing_head(RdmDevice *device)
{
    const bool patched = rdm_patch_device(device);
    // rdm_fix_universe passes over devices with this flag unless it is told to retry, so a success
    // has to clear it.
    device->flags = patched ? device->flags & ~RDM_REPATCH_FAILED : device->flags | RDM_REPATCH_FAILED;
    return patched ? RDM_REPATCH_CHANGED : RDM_REPATCH_NOT_PATCHED;
}

// A type that doesn't know the device's model was chosen by the user, and is right while it has as many
// channels.
bool is_in_mode(const Personality &type, const RdmDevice &device)
{
    const bool knows_model = device.model_id == type.rdm_model || device.model_id == type.rdm_model_2;
    return pers_channel_count(&type) == device.footprint &&
           (!knows_model || device.personality == type.rdm_personality ||
            device.personality == type.rdm_personality_2);
}

// True when the head became another type.
bool follow_device_mode(RdmDevice *device, int head)
{
    const Personality *type = head_table[head].personality;
    if (is_in_mode(*type, *device))
        return false;
    // Finding the head's present type again isn't a failure: there is nothing to change, and the
    // device isn't flagged.
    if (!rdm_device_find_personality(device) || chosen_personality == type)
        return false;
    // Number and name are copied for the log beforehand, since the morph may leave something else
    // at this index.
    const int number = int(head_table[head].head_number);
    const QByteArray stem = chosen_personality->file_stem;
    const OutputWatch watch(head, 1);
    if (patch_morph_heads(head, MOVE_ASIDE)) {
        RDM_LOG("Morphed Hd %i to %s for UID %04X-%08X", number, stem.constData(),
                RDM_UID_PARTS(device->uid));
        return true;
    }
    RDM_LOG("Unable to morph Hd %i to %s for UID %04X-%08X", number, stem.constData(),
            RDM_UID_PARTS(device->uid));
    device->flags |= RDM_REPATCH_FAILED;
    return false;
}

void silence_head(const RdmDevice &device, int head)
{
    rdm_silence_head(head);
    cmd_messagef2(1, "Hd %i has no output: at %i-%03i, where its RDM fixture is, are others",
                  int(head_table[head].head_number), device.universe + 1, device.start_address);
}

int follow_device_address(RdmDevice *device, int head)
{
    const bool conflict = note_conflict(device, head);
    const bool in_place = head == rdm_device_channel(device);
    // A head elsewhere would go on sending to an address that its device has left, so it loses its
    // output. A head in place keeps it: here the conflict can only be that the device runs past
    // the end of the universe.
    if (conflict) {
        if (!in_place && rdm_head_sending_on(head))
            silence_head(*device, head);
        return RDM_REPATCH_CONFLICT;
    }
    // A silenced head goes through the move even when it is in place, because that is how it gets
    // its output back once the conflict is gone.
    if (in_place && !rdm_is_silenced(head_table[head]))
        return 0;
    // Fetched before the move, after which head_table[head] may no longer be this head.
    Personality *type = head_table[head].personality;
    if (!rdm_move_head_to_device(device, head))
        return RDM_REPATCH_NOT_MOVED;
    type->marks |= PERSON_MARK_GROUPS; // a check that moves nothing leaves the groups as the user has them
    return RDM_REPATCH_CHANGED;
}

// Notes a device's ids in its fixture type, which is found by them from now on. A type that several heads
// share keeps the ids that it has.
void learn_device_ids(Personality *type, const RdmDevice &device)
{
    // The first pair of ids is never changed here. The second is filled when empty, or overwritten
    // while fewer than two heads use the type. For example, a type of the same model with
    // personality 1 and no second one learns 3 from a device in mode 3.
    const bool shared = type->use_count >= 2;
    if (device.model_id != type->rdm_model && (!type->rdm_model_2 || !shared)) {
        type->rdm_model_2 = device.model_id;
        type->rdm_personality_2 = device.personality;
    }
    if (device.personality != type->rdm_personality && (!type->rdm_personality_2 || !shared))
        type->rdm_personality_2 = device.personality;
}

int refuse_patching(const char *reason)
{
    strcpy(engine_message_text, reason);
    return 0;
}

// A copy of the device as it will be in another of its modes.
RdmDevice in_personality(RdmDevice device, int personality)
{
    device.personality = uint8_t(personality);
    // Without a description of that mode, the copy keeps the footprint and text of the present
    // one.
    if (const RdmPersonalityDesc *desc = rdm_find_personality_desc(&device, personality)) {
        device.footprint = desc->footprint;
        snprintf(device.personality_description, sizeof device.personality_description, "%s",
                 desc->description);
    }
    return device;
}
} // namespace

int rdm_move_head_to_device(RdmDevice *device, int head)
{
    const int number = int(head_table[head].head_number);
    const int channel = rdm_device_channel(device);
    // Covers the channels at the destination, whose heads may have to make way for this one.
    const OutputWatch watch(channel, device->footprint);
    if (rdm_move_head(head, channel, MOVE_KEEP_KNOWN)) {
        // Joins successive moves into one way: after 100 to 200, a move from 200 to 300 is noted
        // as 100 to 300. A move that doesn't start where the last one ended begins a new way.
        device->head_way = {device->head_way.to == head ? device->head_way.from : head, channel};
        RDM_LOG("Repatched Hd %i to %i-%i for UID %04X-%08X", number, device->universe + 1,
                device->start_address, RDM_UID_PARTS(device->uid));
        return 1;
    }
    device->flags |= RDM_REPATCH_FAILED;
    RDM_LOG("Unable to repatch Hd %i to %i-%i for UID %04X-%08X", number, device->universe + 1,
            device->start_address, RDM_UID_PARTS(device->uid));
    return 0;
}

int rdm_repatch_device_head(RdmDevice *device, int patch_if_missing)
{
    if (!rdm_device_channel(device) || !device->uid || !device->footprint || rdm_is_splitter(*device))
        return 0;
    // Only a single change of address outside a row counts as the user's. It makes the search for
    // the head run even when the device has one, and has the move reported.
    const bool by_user = !patch_if_missing && !device->address_edit.in_a_row;
    if (by_user)
        rdm_find_head(device, RDM_LAMP_SENT);
    else if (!rdm_device_head(device))
        rdm_find_head(device, RDM_LAMP_CHECKED);
    int head = rdm_device_head(device);
    const int before = head;
    if (!head) {
        if (note_conflict(device, 0))
            return RDM_REPATCH_CONFLICT;
        return patch_if_missing ? patch_missing_head(device) : 0;
    }
    // The mode comes before the address. The head is then looked up again, because changing its
    // type may have moved it.
    int bits = follow_device_mode(device, head) ? RDM_REPATCH_CHANGED : 0;
    head = rdm_device_head(device);
    if (head)
        bits |= follow_device_address(device, head);
    if (const int now = rdm_device_head(device);
        by_user && now != before && now == rdm_device_channel(device))
        cmd_messagef2(0, "Hd %i moves from %i-%03i to %i-%03i with its RDM fixture",
                      int(head_table[now].head_number), rdm_channel_universe(before),
                      rdm_channel_address(before), device->universe + 1, device->start_address);
    host_refresh_window(PATCH_WINDOW);
    return bits;
}

int rdm_patch_device(RdmDevice *device)
{
    engine_message_text[0] = 0;
    if (!device || !device->manufacturer_label[0] || !device->model_id || !device->footprint ||
        rdm_is_splitter(*device))
        return refuse_patching("No RDM personality data");
    char name[PATH_FIELD_SIZE];
    if (!rdm_match_hed(name, device))
        return refuse_patching("Personality not found");
    // A device that has a head doesn't get a second one; the head follows the device instead. This
    // can't call back endlessly, as the repatching only patches devices without a head.
    if (rdm_device_head(device)) {
        rdm_repatch_device_head(device, 1);
        return 1;
    }
    const int channel = rdm_device_channel(device);
    const OutputWatch watch(channel, channel ? device->footprint : 0);
    // Heads are moved aside only when all those in the way may go. For channel 101 and 4 channels,
    // the range to clear is 101 to 104.
    if (channel && !note_conflict(device, 0))
        patch_move_all_aside(channel, device->footprint, channel, channel + device->footprint - 1);
    if (!channel || !patch_rdm_head(channel, name, device->footprint))
        return refuse_patching("Unable to patch head");
    rdm_give_head(&head_table[channel], device);
    learn_device_ids(head_table[channel].personality, *device);
    patch_rebuild_if_changed();
    return 1;
}

int rdm_patch_device_at(int index)
{
    return rdm_device_at(index) ? rdm_patch_device(rdm_device_at(index)) : refuse_patching("No RDM fixtures");
}

int rdm_move_device_with_head(RdmDevice *device, int address)
{
    // The head goes first, and MOVE_REFUSE lets the patch turn the move down. The device is told
    // its new address only after the patch has accepted it.
    const int channel = rdm_device_channel(device);
    if (!rdm_head_starting_at(channel) || address < 1 || address > UNIVERSE_SLOTS ||
        !patch_move_head(channel, device->universe * UNIVERSE_SLOTS + address, MOVE_REFUSE))
        return 0;
    return rdm_set_dmx_address(device, address);
}

int rdm_change_device_personality(RdmDevice *device, int personality)
{
    const HeadRecord *head = rdm_head_starting_at(rdm_device_channel(device));
    if (!head || personality < 1 || personality > device->personality_count)
        return 0;
    // The search for the type needs the device as it will be. Working on a copy leaves the table
    // entry alone until the type is found and the head has taken it on.
    const RdmDevice changed = in_personality(*device, personality);
    if (!rdm_device_find_personality(&changed) ||
        (chosen_personality != head->personality && !patch_morph_heads(int(head->index), MOVE_REFUSE)))
        return 0;
    *device = changed;
    return rdm_set_personality(device, personality, 1);
}
