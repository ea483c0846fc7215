#include "engine/dmxnet/rdm/patching/address_modes.h"

#include <QString>
#include <strings.h>

#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/patching/head_links.h"
#include "engine/dmxnet/rdm/patching/matching.h"
#include "engine/dmxnet/rdm/patching/whose_head.h"
#include "engine/foundation/host/host.h"
#include "engine/patch/edit/batch.h"
#include "engine/patch/edit/morphing.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/patching.h"
#include "engine/show/heads/personality.h"
#include "engine/show/heads/queries.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"

uint64_t rdm_cursor;

namespace
{
int rdm_address_mode;
int rdm_identify_follow;
int rdm_repatch_head; // first channel of the head that the last question was about

void stop_identifying(RdmDevice *device)
{
    device->flags &= ~RDM_IDENTIFYING;
    rdm_set_identify(device, 0);
}

void show_device_under_cursor(int on)
{
    if (RdmDevice *device = rdm_find_device(rdm_cursor)) {
        rdm_identify_exclusive(device, on);
        rdm_request_personalities(device, 0);
    }
}

// Null unless a mode is on, a head is selected and the cursor is on a device.
HeadRecord *head_for_cursor()
{
    // Moving a head selects it again, which isn't the user's choice.
    if (!rdm_address_mode || !sel_first_head() || patch_batch_open())
        return nullptr;
    if (!rdm_device_count)
        cmd_report("No RDM devices", 1);
    return rdm_find_device(rdm_cursor) ? head_patched_record(head_start_index(sel_first_head())) : nullptr;
}

// The mode that makes the device this type; 0 when it is in that mode already, or has no such mode.
int mode_for_type(const RdmDevice *device, const Personality *type)
{
    if (type->rdm_personality)
        return type->rdm_personality == device->personality ? 0 : type->rdm_personality;
    const int channels = pers_channel_count(type);
    for (int mode = 1; channels != device->footprint && mode <= device->personality_count; ++mode)
        if (const RdmPersonalityDesc *desc = rdm_find_personality_desc(device, mode);
            desc && desc->footprint == channels)
            return mode;
    return 0;
}

bool is_same_model(const Personality &a, const Personality &b)
{
    return !strcasecmp(a.manufacturer, b.manufacturer) && !strcasecmp(a.short_name, b.short_name);
}

// The universe and address of a device, to which its head is to go. Address 0 = the device has none.
struct Place {
    int universe, address;
    explicit Place(const RdmDevice &device)
        : universe(device.universe + 1), address(rdm_device_channel(&device) ? device.start_address : 0)
    {
    }
};

QString type_question(const HeadRecord &head, const Personality &wanted, bool in_place, Place to)
{
    const int number = int(head.head_number);
    const char *now = head.personality->file_stem;
    if (!is_same_model(*head.personality, wanted))
        return in_place ? QString::asprintf("Morph Hd %i %s to %s?", number, now, wanted.file_stem)
                        : QString::asprintf("Morph Hd %i %s to %s at %i-%03i?", number, now, wanted.file_stem,
                                            to.universe, to.address);
    return in_place ? QString::asprintf("Change mode Hd %i %s to %s?", number, now, wanted.mode)
                    : QString::asprintf("Change mode Hd %i %s to %s at %i-%03i?", number, now, wanted.mode,
                                        to.universe, to.address);
}

QString repatch_outcome(const HeadRecord &head, const Personality *wanted, bool in_place, Place to)
{
    const int number = int(head.head_number);
    if (!wanted)
        return in_place ? QString::asprintf("No change to Hd %i", number)
                        : QString::asprintf("Moved Hd %i to %i-%03i", number, to.universe, to.address);
    if (!is_same_model(*head.personality, *wanted))
        return in_place ? QString::asprintf("Morphed Hd %i to %s", number, wanted->file_stem)
                        : QString::asprintf("Morphed Hd %i to %s at %i-%03i", number, wanted->file_stem,
                                            to.universe, to.address);
    return in_place ? QString::asprintf("Changed mode Hd %i to %s", number, wanted->mode)
                    : QString::asprintf("Changed mode Hd %i to %s at %i-%03i", number, wanted->mode,
                                        to.universe, to.address);
}

// Gives the head's first channel afterwards, which is another when it no longer fits; 0 when it failed.
int morph_for_repatch(const HeadRecord &head)
{
    const int channel = int(head.index);
    const uint32_t number = head.head_number;
    prog_clear();
    if (!patch_morph_heads(channel, MOVE_ASIDE))
        return 0;
    const HeadRecord *morphed = rdm_head_starting_at(channel);
    return morphed && morphed->head_number == number ? channel : int(head_number_index[number]);
}
} // namespace

int rdm_set_address_mode(int mode)
{
    rdm_address_mode = mode;
    rdm_identify_follow = mode != RDM_ADDRESS_OFF;
    if (!rdm_find_device(rdm_cursor))
        rdm_set_cursor(0);
    show_device_under_cursor(rdm_identify_follow);
    if (mode == RDM_ADDRESS_OFF)
        rdm_cursor = rdm_repatch_head = 0;
    return 1;
}

int rdm_get_address_mode()
{
    return rdm_address_mode;
}

int rdm_set_identify_follow(int follow)
{
    rdm_identify_follow = follow;
    return 1;
}

int rdm_get_identify_follow()
{
    return rdm_identify_follow;
}

int rdm_set_cursor(int index)
{
    const RdmDevice *device = rdm_device_at(index);
    rdm_cursor = device ? device->uid : 0;
    return 1;
}

int rdm_step_cursor(int forwards)
{
    RdmDevice *device = rdm_find_device(rdm_cursor);
    if (device && rdm_identify_follow)
        stop_identifying(device);
    int index = device ? int(device - rdm_device_table) + (forwards ? 1 : -1) : -1;
    if (!rdm_device_at(index))
        index = forwards ? 0 : std::max(rdm_device_count - 1, 0);
    rdm_set_cursor(index);
    if (rdm_identify_follow)
        show_device_under_cursor(1);
    return index;
}

int rdm_identify_exclusive(RdmDevice *device, int on)
{
    if (!device)
        return 0;
    if (rdm_identify_follow)
        rdm_cursor = device->uid;
    const int queued = on ? rdm_set_identify(device, 1) : rdm_identify_all_off();
    for (RdmDevice &other : rdm_devices()) {
        if (on && &other == device) {
            other.flags |= RDM_IDENTIFYING;
        } else if (other.flags & RDM_IDENTIFYING) {
            stop_identifying(&other);
        }
    }
    return queued;
}

int rdm_readdress_to_head()
{
    HeadRecord *head = head_for_cursor();
    if (!head || !rdm_may_readdress())
        return 0;
    RdmDevice *device = rdm_find_device(rdm_cursor);
    const uint64_t loser = rdm_give_head(head, device);
    device->flags |= RDM_SENT_THERE;
    const int address = rdm_channel_address(int(head->index));
    const int mode = mode_for_type(device, head->personality);
    const bool readdressed = device->start_address != address && rdm_set_dmx_address(device, address);
    const bool mode_changed = rdm_set_personality(device, mode, 1);
    if (readdressed && mode_changed)
        cmd_messagef2(0,
                      head->personality->rdm_personality ? "Setting fixture to address %i mode %i"
                                                         : "Setting fixture to address %i RDM mode %i",
                      address, mode);
    else if (mode_changed)
        cmd_messagef2(0, "Setting fixture to RDM mode %i", mode);
    else if (readdressed)
        cmd_messagef2(0, "Setting fixture address to %i", address);
    else if (device->start_address == address)
        cmd_messagef2(0, "Fixture already at address %i RDM mode %i", address, device->personality);
    rdm_tell_lost_head(loser, *head, *device);
    return readdressed || mode_changed;
}

int rdm_propose_repatch()
{
    const HeadRecord *head = head_for_cursor();
    if (!head)
        return 0;
    const RdmDevice *device = rdm_find_device(rdm_cursor);
    if (!device->start_address || !device->footprint || rdm_is_splitter(*device) ||
        !(device->route & RDM_UNIVERSE_KNOWN)) {
        cmd_report("RDM fixture address not known", 1);
        return 0;
    }
    rdm_repatch_head = int(head->index);
    const int number = int(head->head_number);
    const bool in_place = rdm_repatch_head == rdm_device_channel(device);
    const Place to(*device);
    const bool nameless = device->start_address == RDM_NO_ADDRESS &&
                          (!device->manufacturer_label[0] || !device->model_description[0]);
    const bool matched = !nameless && rdm_find_personality(device);
    if (matched && chosen_personality != head->personality)
        host_rdm_message(qUtf8Printable(type_question(*head, *chosen_personality, in_place, to)));
    else if (!in_place)
        host_rdm_message(
            qUtf8Printable(QString::asprintf("Move Hd %i to %i-%03i", number, to.universe, to.address)));
    else if (matched)
        cmd_messagef2(0, "No change to Hd %i", number);
    else
        cmd_messagef2(1, "Unable to map Hd %i", number);
    return 1;
}

int rdm_apply_repatch()
{
    RdmDevice *device = rdm_find_device(rdm_cursor);
    const HeadRecord *head = rdm_head_starting_at(rdm_repatch_head);
    const int target = rdm_device_channel(device);
    if (!head || !target)
        return 0;
    const Personality *wanted = chosen_personality != head->personality ? chosen_personality : nullptr;
    const QString outcome = repatch_outcome(*head, wanted, target == rdm_repatch_head, Place(*device));

    const int channel = wanted ? morph_for_repatch(*head) : rdm_repatch_head;
    if (!channel || !patch_move_head(channel, target, MOVE_ASIDE))
        return 0;
    const uint64_t loser = rdm_give_head(&head_table[target], device);
    head_mark_moved(target);
    host_show_changed();
    cmd_report(qUtf8Printable(outcome), 0);
    rdm_tell_lost_head(loser, head_table[target], *device);
    return 1;
}
