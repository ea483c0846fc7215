#pragma once
// Turns the show into one that the simplified consoles (the Brisko family) can run. The caller saves it.

#include <QStringList>
#include <vector>

// Heads from this universe on (from 0) are unpatched. Above level 2 the console has users, above 3 its faders
// take over attributes. Gives what was changed, as lines of rich text.
QStringList SetShowSettings(int first_removed_universe, int level);

// The first channels of all heads with output from this universe on, which counts from 0.
std::vector<int> heads_from_universe(int universe);
int speed_masters_reset_unused(); // 1 when one changed

int profile_default_palette(int type); // a new palette 0: "Home", "White" or "Open"
void profile_palette_reset(int id);    // empties the palette
