#pragma once
// What retrieving a device's snapshots does to the show.

// An empty show gets a dimmer on every channel of so many universes. False when that fails.
bool tnet_patch_dimmers_if_empty(int universes);

// Puts the cue, in a stack of its own, on the place of snapshot `index` + 1. An empty cue is removed instead.
// A place that holds the cue already is left alone.
void tnet_place_snapshot_cue(int source, int index, int cue_id);
