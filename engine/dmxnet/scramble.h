#pragma once
// Scrambles the packets between consoles and their own devices. Each call changes
// length / 2 words in place; a last odd byte stays as it is.

void net_scramble_words(void *data, int length);
void net_unscramble_words(void *data, int length);
