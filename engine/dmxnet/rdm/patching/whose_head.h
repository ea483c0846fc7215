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

// The lamp may get the head at its address by that. 1 when it did.
int rdm_find_head(RdmDevice *device, RdmLampEvent event);
int rdm_link_head(RdmDevice *device); // it answered

// "Fix all", for the responding devices of a universe. The user is told when a head passes to another lamp.
void rdm_find_heads_of(const std::vector<RdmDevice *> &devices);

// The user says which head it is. A device has one head: it leaves any other. Gives the device that had it.
uint64_t rdm_give_head(HeadRecord *head, RdmDevice *device);
// Comes after your own messages: only the last one stays in sight.
void rdm_tell_lost_head(uint64_t loser, const HeadRecord &head, const RdmDevice &taker);

void rdm_reset_head_links();               // finds all of them anew
void rdm_unlink_moved_heads(int universe); // from the devices there that are elsewhere

// Its lamp is elsewhere, or on its way there, and the head will follow it or be another's.
bool rdm_makes_way(const HeadRecord &head);
