#pragma once
// Whether the two ends of a link hold the same show. The ids and change counts of one show mean nothing in
// another, and are alike in any two that were just loaded. So the tables get a new identity whenever they are
// emptied for another show. A follower takes over that of the show that it copies.

#include <cstdint>

#include "engine/show/edits/links.h"

extern uint32_t show_identity; // never 0

// Tells that the show in the tables is the one that a peer has under this identity.
void show_identity_take(uint32_t identity);

// Also true for older peers, which don't tell their show_identity.
bool comms_link_has_same_show(int link);
