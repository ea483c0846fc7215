// Devices and the patched heads that they have. The head's first record holds the device's UID.
#pragma once

#include <cstdint>

struct HeadRecord;
struct RdmDevice;

// The channel index at the device's address; 0 when it has none, or is on a line that the console doesn't
// drive.
int rdm_device_channel(const RdmDevice *device);
// The universe and address of a channel, both from 1, for "%i-%i".
int rdm_channel_universe(int channel);
int rdm_channel_address(int channel);

HeadRecord *rdm_head_starting_at(int channel); // null where no head starts
int rdm_device_head(const RdmDevice *device);  // the head's first channel; 0 = none
// The first record of the head that sends on this channel, else null.
const HeadRecord *rdm_head_sending_on(int channel);

// True for a device at the address of its own head that has no more channels than the head.
bool rdm_is_at_its_head(const RdmDevice &device);

// A head that lost its output for its device's conflict with others, not by the user.
bool rdm_is_silenced(const HeadRecord &head);
void rdm_silence_head(int head);
// Does what patch_move_head does, but a head that the user has unpatched stays unpatched.
int rdm_move_head(int head, int destination, int mode);
