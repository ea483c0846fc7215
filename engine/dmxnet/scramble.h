#pragma once
// What consoles and their own devices send one another isn't readable at a glance. Each call changes
// length / 2 words in place; a last odd byte stays as it is.

void net_scramble_words(void *data, int length);
void net_unscramble_words(void *data, int length);
