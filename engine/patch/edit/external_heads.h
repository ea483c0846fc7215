#pragma once

// Patches heads that something outside the console describes: another program, or a device itself.

struct Personality;

// `count` is the number of channels that the outside expects, 0 for any. `unit` is kept as the head's
// external id, and from 2 on counts up its number. `label` names a generic dimmer. 1 when the head was placed
// or moved.
int patch_external_head(int head_number, int channel, const char *file_name, int count, const char *label,
                        int unit, int flags);
int patch_external_at(Personality *personality, int head_number, int channel, int count, const char *label,
                      int unit, int flags);
int patch_rdm_head(int channel, const char *file_name, int count); // with the next free number
