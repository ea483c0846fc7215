// Where the beams and the lenses of fixtures are in this frame, how bright they are and what is in them.
// Render batches call it on the prepare thread, under the room's mutex.
#pragma once

#include "sceniva/render/batch/emitter_render_batch.h"
#include "sceniva/render/batch/fixture_render_batch.h"

class FixtureRenderObject;
class MultiTiltRenderObject;

// A fixture with one head: its lenses, and a beam from every place that emits.
void placeFixtureBeams(FixtureRenderObject &item, std::vector<LensEntry> &lenses, const BeamPlacing &placing);

// Head `index` of several: its lens and its one beam.
void placeHeadBeam(MultiTiltRenderObject &item, uint32_t index, std::vector<LensEntry> &lenses,
                   const BeamPlacing &placing);

// Emitters send no beams, so only their colours and selection are written.
void placeEmitters(const FixtureRenderObject &item, std::vector<EmitterEntry> &emitters);
