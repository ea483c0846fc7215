// Which patched head a device is. The head's first record holds the device's UID.
#pragma once

#include <cstdint>

struct HeadRecord;
struct RdmDevice;

// The channel index at the device's address; 0 when it has none, or is on a line that the console doesn't
// drive.
int rdm_device_channel(const RdmDevice *device);
// Those two as people count them, for "%i-%i".
int rdm_channel_universe(int channel);
int rdm_channel_address(int channel);

HeadRecord *rdm_head_starting_at(int channel); // null where no head starts
int rdm_device_head(const RdmDevice *device);  // its first channel; 0 = none
// The first record of the head that sends on this channel, else null.
const HeadRecord *rdm_head_sending_on(int channel);

// At the address of its own head, with no more channels than that has.
bool rdm_is_at_its_head(const RdmDevice &device);
bool rdm_is_linked(const HeadRecord &head); // to a device that is still known

// Links a device with the head at its address while that has none. A device has one head: it lets go of
// another.
int rdm_link_head(const RdmDevice *device);          // if that is of its type
int rdm_link_head_by_place(const RdmDevice *device); // if that has as many channels, whatever its type
void rdm_give_head(HeadRecord *head, const RdmDevice &device);

void rdm_reset_head_links();               // finds all of them anew
void rdm_unlink_moved_heads(int universe); // from the devices there that are elsewhere
