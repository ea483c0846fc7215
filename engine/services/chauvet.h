#pragma once
// The list of nodes that are asked for their state over HTTP.

#include <cstdint>

int chauvet_add_node(uint32_t ip); // network byte order
