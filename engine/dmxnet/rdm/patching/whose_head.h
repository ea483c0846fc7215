// Which patched head a lamp has, after whatever has happened to it.
#pragma once

#include <vector>

struct HeadRecord;
struct RdmDevice;

enum RdmLampEvent {
    RDM_LAMP_ANSWERED, // at an address that it came with
    RDM_LAMP_SENT,     // the user has given it its address, and it has confirmed
    RDM_LAMP_CHECKED,  // also after a show was loaded
    RDM_LAMP_FIXED,    // the user asks for all to be put right
    RDM_LAMP_EVENTS
};

// Gives the lamp the head at its address when this event entitles it to that. 1 when the lamp got it.
int rdm_find_head(RdmDevice *device, RdmLampEvent event);
int rdm_link_head(RdmDevice *device); // rdm_find_head for RDM_LAMP_ANSWERED

// "Fix all", for the responding devices of a universe. The user is told when a head passes to another lamp.
void rdm_find_heads_of(const std::vector<RdmDevice *> &devices);

// Gives the device the head that the user has chosen. A device has one head, so it leaves any other. Returns
// the UID of the device that had the head.
uint64_t rdm_give_head(HeadRecord *head, RdmDevice *device);
// Tells the user which lamp has lost its head. Call it after your own messages, since only the last message
// stays in sight.
void rdm_tell_lost_head(uint64_t loser, const HeadRecord &head, const RdmDevice &taker);

void rdm_reset_head_links();               // finds the heads of all devices anew
void rdm_unlink_moved_heads(int universe); // frees the universe's heads whose devices are elsewhere

// True for a head whose lamp is elsewhere or on its way there: the head will follow the lamp or pass to
// another one.
bool rdm_makes_way(const HeadRecord &head);
