#pragma once
// DMX addresses as people type them, and as other programs write them.

#include <optional>
#include <vector>

#include "engine/show/heads/addresses.h"

constexpr int ADDRESS_INVALID = -1;

struct WrittenAddress {
    std::optional<int> universe; // from 1
    int channel = 0; // in the universe, or a channel index when no universe was given; 0 = no address

    // The channel index. When the text names no universe, `channel` counts from the start of universe
    // `otherwise` and may exceed 512. 0 for "0", ADDRESS_INVALID for an address that doesn't exist.
    int index(int otherwise = 1) const;
};

// These functions leave `at` behind what they have read. A number that is too large becomes 99999999 instead
// of wrapping round.
int scan_number(const char *&at); // 0 without digits
void skip_blanks(const char *&at);

// The keypad's forms: "2-17", "2.17" or "529", with blanks anywhere. Nothing when it is none of them.
std::optional<WrittenAddress> scan_address(const char *&at);
// "1-5+2.7+600", as channel indices. Nothing when one of them isn't understood.
std::optional<std::vector<int>> read_address_list(const char *text);

// A whole cell of a list. Beside the keypad's forms it may be "2/17", "2:17", "2\17", "B17", "B.17", "B :
// 17", "DMX 529", "Universe 2.17" or "U2 A17".
std::optional<WrittenAddress> read_listed_address(const char *text);
// The only number or single letter in a text: "4", "D", "Universe 4" or "uni4".
std::optional<int> read_listed_universe(const char *text);
