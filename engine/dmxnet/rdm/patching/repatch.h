// Keeps one device and its head together: patches a head for it, or moves and morphs the one it has.
#pragma once

struct RdmDevice;

enum RdmRepatchBits {
    RDM_REPATCH_CHANGED = 0x01,  // a head was patched, moved or morphed
    RDM_REPATCH_ALL_DONE = 0x02, // of a universe: something changed and nothing failed
    RDM_REPATCH_CONFLICT = 0x04,
    RDM_REPATCH_NOT_MOVED = 0x10,
    RDM_REPATCH_NOT_PATCHED = 0x80,
};

// Makes the head follow the device's address and mode. Gives RdmRepatchBits.
int rdm_repatch_device_head(RdmDevice *device, int patch_if_missing);
// Moves the device's head from `head` to the device's address. Logs the outcome.
int rdm_move_head_to_device(RdmDevice *device, int head);

// 1 when the device has a head afterwards; else engine_message_text says why not.
int rdm_patch_device(RdmDevice *device);
int rdm_patch_device_at(int index);

// The next two change the head first, and the device only when that worked.
int rdm_move_device_with_head(RdmDevice *device, int address);
int rdm_change_device_personality(RdmDevice *device, int personality);
