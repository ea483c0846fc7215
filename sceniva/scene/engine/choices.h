#pragma once

// Every tick: what the user has chosen is written when it changes, since a crew may pull the plug: the
// network port, the console and its home, how the views and the plot are drawn, and which paperwork he
// prints. `absent_show` is the show to open next time when none is loaded.
void vis_keep_choices(const char *absent_show);
