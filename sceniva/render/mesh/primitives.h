// Simple solids, appended to the mesh store one by one. Lengths are radii or whole sizes as the names say.
//
// Positions go through `position`, normals through `normals`, which holds a rotation only. The edges stand in
// front of the triangles, so that MeshStore::appendRange can join solids that were built one after another.
#pragma once

#include "sceniva/render/mesh/mesh_store.h"

#include <QMatrix4x4>

// The normals stay on the axes of the unturned box.
MeshRange buildBoxMesh(MeshStore &store, const QVector3D &size, const QMatrix4x4 &position);

// Poles on the y axis. `segments`: a multiple of 4.
MeshRange buildSphereMesh(MeshStore &store, int segments, const QMatrix4x4 &position,
                          const QMatrix4x4 &normals, float radiusX, float radiusY, float radiusZ);

// The half of a sphere above z = 0. `segments`: at least 2.
MeshRange buildDomeMesh(MeshStore &store, int segments, const QMatrix4x4 &position, const QMatrix4x4 &normals,
                        float radiusX, float radiusY, float radiusZ);

// A tube bent round the y axis, its middle at -z, open at both ends.
MeshRange buildBentTubeMesh(MeshStore &store, int segments, int stepsPerTurn, const QMatrix4x4 &position,
                            const QMatrix4x4 &normals, float arcDiameter, float arcDegrees, float tubeRadius);

// The disc faces +z.
MeshRange buildDiscMesh(MeshStore &store, int segments, const QMatrix4x4 &position, const QMatrix4x4 &normals,
                        float radius);

// The side of a cone from z = 0 to `length`, open at both ends. Equal radii make a tube. The normals lean to
// the top, whichever end is wider.
MeshRange buildFrustumMesh(MeshStore &store, int segments, const QMatrix4x4 &position,
                           const QMatrix4x4 &normals, float bottomRadius, float topRadius, float length);

// Faces of lenses. They look along +z and stand out a little in the middle.
MeshRange buildLensDiscMesh(MeshStore &store, const QMatrix4x4 &position, float radius);
MeshRange buildLensRectMesh(MeshStore &store, const QMatrix4x4 &position, float halfWidth, float halfHeight);
