#pragma once

// Every tick: the network port, the chosen console and the home are written when they change, since a crew
// may pull the plug. `absent_show` is the one to open next time when none is loaded.
void vis_keep_choices(const char *absent_show);
