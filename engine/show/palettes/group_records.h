#pragma once
// What the sources that make and replace group records share.

#include <cstdint>
#include <span>
#include <string>

#include "engine/show/palettes/groups.h"

// Whether the user may edit the group, or use the heads. A refusal is reported to the user.
bool group_edit_allowed(int group);
bool group_heads_allowed(std::span<const uint32_t> heads); // as members of a group

// A record that isn't in the table yet. Null without memory.
Group *group_with_heads(int id, std::span<const uint32_t> heads);
// Puts a group into the table. Its change count goes on from that of the record that it replaces.
void group_store(Group *group);

// How a derived group picks its heads, and from which group.
void group_copy_derivation(const Group &source, Group &target);
void group_end_derivation(Group &group);                    // the group keeps its present heads
void group_set_name(Group &group, const std::string &name); // cut to fit

// Each replaces the list by a copy. Without memory the list is left empty.
void group_set_element_selection(Group &group, std::span<const uint32_t> selection);
void group_set_elements(Group &group, std::span<const uint32_t> channels);
void group_set_sub_groups(Group &group, std::span<const uint32_t> groups);

// The lowest id with the name, as far as a group can hold it and whatever its case. 0 = none.
int group_id_named(const std::string &name);
int group_highest_id(); // 0 = there is no group
