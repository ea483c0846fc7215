// How much of a picture is covered by the beams of its frame: what drawing them costs.
#pragma once

#include "sceniva/render/frame/room_renderer.h"

#include <vector>

// What is left of a polygon within -1 to 1 on each axis; fewer than three points: nothing.
std::vector<QVector3D> clipPolygonToUnitCube(std::vector<QVector3D> polygon);

// `maxArea`: pixels, each counted once for every beam before it.
bool beamsCoverTooMuch(const Vis::RoomRenderer &renderer, int32_t maxArea);
