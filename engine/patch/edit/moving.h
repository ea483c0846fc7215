#pragma once

// Moves heads to other DMX addresses, with their programming.

// Moves the head that holds the channel out of the range first to last. Gives the channel's new index, 0 when
// it could not be moved.
int patch_move_aside(int channel, int first, int last, int start);
