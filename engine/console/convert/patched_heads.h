// The heads of a multi-element personality, while it is turned into the DUP form.
#pragma once

#include <vector>

struct Personality;

struct MultiHead {
    int start; // the first channel of the whole head
    int main;  // the first channel of the head's main part
};

// Only the old form tells where its heads begin, so ask before the change.
std::vector<MultiHead> multi_heads_of(const Personality *personality);
// Whether the joined head can be repeated where all its parts are now.
bool multi_heads_repeat_whole(const std::vector<MultiHead> &heads);
void multi_heads_make_dup(Personality *personality, const std::vector<MultiHead> &heads);
