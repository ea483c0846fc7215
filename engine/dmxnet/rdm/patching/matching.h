// Finds the fixture type of a device, or makes one. The type becomes chosen_personality.
#pragma once

#include <cstdint>

struct RdmDevice;

extern char work_personality_path[160]; // the file of the last match

// Finds a device's fixture type by its ids, else by its names. `name` holds 160 characters and gets the
// file's name.
int rdm_match_hed(char *name, const RdmDevice *device);
int rdm_search_personality(int index, char *name); // says in engine_message_text why it can't search

int rdm_find_personality(const RdmDevice *device);        // matches and loads
int rdm_device_find_personality(const RdmDevice *device); // only once the device has told its names

// Makes a fixture type of the slots that were last read, which must be this device's, and saves it in the
// heads folder.
int rdm_create_personality(const RdmDevice *device);

constexpr int RDM_NO_ATTRIBUTE = 0xFFFF;
int rdm_slot_attribute(int label_id);
