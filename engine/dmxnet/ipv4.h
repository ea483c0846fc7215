#pragma once
// IPv4 addresses as numbers: first octet in the high byte, unlike the network words of universes.h and
// interfaces.h, which keep it in the lowest byte, as sockets do.

#include <cstdint>

// Prefix length of a mask of /8 to /30; 0 for anything else.
int ip_mask_prefix(uint32_t mask);
// The same as ip_mask_prefix, but 0 for a mask whose last bit is set.
int ip_mask_prefix_even(uint32_t mask);
// A prefix above 32 gives 255.255.255.0.
uint32_t ip_prefix_to_mask(int prefix);

// `buffer` holds at least 16 characters.
char *ip_to_text(uint32_t ip, char *buffer);
// Gives 1, or 0 for a text that is no address, with `ip` 0.
int ip_parse(const char *text, uint32_t *ip);

// Whether the network a is in lies inside the network of b, and a is no broadcast address.
bool ip_in_subnet(uint32_t a, uint32_t mask_a, uint32_t b, uint32_t mask_b);
bool ip_is_private(uint32_t ip, uint32_t mask);
// Replaces a mask that is too short for a private address.
void ip_default_mask(uint32_t ip, uint32_t *mask);
