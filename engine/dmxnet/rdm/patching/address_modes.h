// Addressing by hand: the user steps through the devices, each of which shows itself in turn, and selects the
// head that it is.
#pragma once

#include <cstdint>

#include "engine/show/edits/links.h"

struct RdmDevice;

// What selecting a head does.
enum RdmAddressMode {
    RDM_ADDRESS_OFF = 0,
    RDM_ADDRESS_DEVICE = 1, // the device gets the head's address and mode
    RDM_ADDRESS_HEAD = 2,   // the user is asked whether the head shall get the device's
};

int rdm_set_address_mode(int mode);
int rdm_set_identify_follow(int follow); // only the device under the cursor shows itself
int rdm_get_identify_follow();

// The device that the user is on. The next functions take and give its index in the device table.
extern uint64_t rdm_cursor; // its UID, 0 = none
int rdm_set_cursor(int index);
int rdm_step_cursor(int forwards); // wraps round; gives the new index
int rdm_identify_exclusive(RdmDevice *device, int on);

// Moves the head to its device, and changes its type, after the user has agreed to that.
int rdm_apply_repatch();
