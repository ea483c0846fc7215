// Playback modes: each sets many settings at once.
#pragma once

// 0 live with chases, 1 theatre, 2 theatre with tracking, 3 console II, 4 film, 5 live with cue stacks. 0 for
// any other.
int show_set_playback_mode(int mode);

void show_set_programmer_tracking(int on);
void show_default_times_reset();
