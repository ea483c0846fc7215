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

// The linked device, null for none. One that isn't heard any more has no claim to its head.
RdmDevice *rdm_heard_device_of(const HeadRecord &head);

int rdm_link_head(const RdmDevice *device); // with the head at its address, if that is of its type
void rdm_reset_head_links();                // finds all of them anew
void rdm_unlink_moved_heads();
