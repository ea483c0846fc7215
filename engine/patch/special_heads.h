#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/show/heads/heads.h"

// Heads that are more than one run of channels: multi-element and composite
// heads, virtual dimmers, and the few heads that other code looks for.

extern int lamps_head;                              // 0 = none
extern std::vector<uint32_t> megapixel_layer_heads; // first channels

extern bool elements_same_number; // elements share the head's number
extern bool auto_vdim;            // a colour-mixing head without intensity gets a virtual dimmer
extern int pixmap_number;         // number in the name of the next bitmap head
extern int patch_end_hint;        // end of the range being patched: dimmers go behind it

// Places a head of any kind; the caller has checked that it fits.
int patch_special_head(int start, int head_number, Personality *personality, int no_item);

// Raised with every link that a virtual dimmer gets, until the next rebuild.
extern bool vdim_links_changed;

int addVirtualDimmer(int index);
int patch_add_vdim(int index, int rebuild);
// Removes the virtual dimmers that a head got by itself. A dimmer of the user's is only untied.
int patch_remove_vdims(int index);
void vdims_follow_move(int first, int new_first, int count); // call this before the records move
// Call this before a head goes. The virtual dimmers that it got by itself go too, unless another head takes
// its place.
void vdims_let_go(std::span<HeadRecord> head);
bool vdim_came_by_itself(const HeadRecord &dimmer);
void vdim_mark(std::span<HeadRecord> dimmer); // marks a head as the dimmer of another
// Takes the virtual dimmer away that a head got by itself: somebody gives it one of their own.
void vdim_make_way(int new_dimmer);
// Call this after a rebuild. Lamps that counted on a dimmer of the user's, but weren't tied to it, get a
// virtual dimmer. True when there were some, and another rebuild is needed.
bool vdims_complete();
// For a head that is being replaced. vdim_keep_tied lets a dimmer of the user's go on dimming the new head.
// vdim_hand_over_lamp is for a dimmer that is replaced: its lamp follows the successor or, when that is no
// dimmer or `new_head` is 0, gets a virtual dimmer with the same programming.
void vdim_keep_tied(int old_head, int new_head);
void vdim_hand_over_lamp(int old_dimmer, int new_head);
Personality *vdim_personality_name(int elements);

// True for a fixture that mixes colours and has no intensity, or has one but several cells.
bool person_wants_vdim(const Personality &personality);

void lamps_personality_check();
void megapixel_layers_rebuild();

// 0 when `count` heads fit one after another from `start`, else what is in the way.
enum PATCH_RANGE {
    PATCH_RANGE_FREE = 0,
    PATCH_RANGE_TAKEN = 3,
    PATCH_RANGE_PAST_END = 4,
    PATCH_RANGE_BAD_START = 5,
    PATCH_RANGE_NO_HEADS = 6,
    PATCH_RANGE_NO_PERSONALITY = 7,
};
int patch_check_range(Personality *personality, int start, int count);

// A channel's address on the network side, 0 when its universe has none.
int chan_out_address(int index);
int chan_in_address(int index);
