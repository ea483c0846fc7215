#pragma once
// Levels that a visualiser works out for a console's heads.

struct Palette;

// Sends `values` to linked consoles, which take them into their programmers. Gives the result for the last
// console.
int comms_send_head_list_to_masters(const Palette *values);
