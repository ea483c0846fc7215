#pragma once
// Levels that a visualiser works out for a console's heads.

struct Palette;

// To linked consoles, which take the values into their programmers. The result of the last one.
int comms_send_head_list_to_masters(const Palette *values);
