#pragma once

#include "engine/show/heads/heads.h"

// Links between the channels of a head: coarse and fine, swapped pan and tilt,
// mirrored and repeated elements, and further DMX addresses.

// Recomputes the links of the head that holds the channel.
int head_link_channels(int index);
int patch_link_all();

// Leaves out the master intensity of parts whose elements have their own. 1 when
// a mark changed.
int patch_mark_ignored(int index);
void patch_mark_ignored_all();

// Marks the records at a head's further DMX address, or takes the marks away.
int patch_extra_mark(HeadRecord *head, int address, int slot);
int patch_extra_unmark(HeadRecord *head, int address, int slot);
int patch_extra_size(const Personality *personality); // how many slots a further address takes
void patch_set_extra_address(HeadRecord &head, int slot, int address); // 0 takes the address away
const HeadRecord *patch_extra_owner(int index); // the channel that the slot repeats, null = none
void patch_release_extra_slot(int index);       // takes the further address in this slot from its head
int patch_refresh_links();
int patch_refresh_links_of(int index);
int patch_refresh_links_of_head(int index);

// Lets a head's elements be programmed apart (flag 1) or follow element 1 (0).
int head_set_independent(int index, int flag);
// Like head_set_independent, for the head and its virtual dimmer.
int patch_resend_head(int index, int flag);
