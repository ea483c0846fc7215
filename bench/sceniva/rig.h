// Sceniva's engine without a network, with a rig of moving heads or the demo show in it.
#pragma once

#include <cstdint>
#include <vector>

namespace Vis
{
class RoomRenderer;
}

void start_engine(); // in a copy of data/user: the bench runs in the project's folder

// Each takes the place of the show before it.
bool patch_heads(int count);
bool load_demo_show();

// Spreads the patched heads over trusses that fly in rows, each with a box on the floor below it.
bool hang_heads(int per_truss);

// Lit heads, that all look elsewhere each time and change their colours and gobos.
void light_heads(std::vector<uint8_t> &dmx, uint8_t step);
int lit_beams(const Vis::RoomRenderer &renderer);
