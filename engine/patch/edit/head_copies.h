#pragma once
// Gives a head the programming of another one, which may be of another type. patch_copy_head_data does it.

// Copies what one channel holds, in the show or only in the `programmer`.
void head_copy_channel(int from, int to, int rename, int programmer);

// Any channel stands for its head. Without `clear` it refuses a destination that is used in programming.
int patch_copy_heads(int source, int destination, int clear);

// A new head at `destination` with the next free number, and with all that the head has in the show.
int patch_clone_head(int channel, int destination);

bool programmer_is_clear(const char *refusal); // tells the user when it isn't
