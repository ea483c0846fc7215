#pragma once
// How each loaded personality makes colour and shapes its beam.

struct Personality;

// Rebuilds the controllers of a personality that was read or changed.
void head_controllers_update(Personality *personality);
