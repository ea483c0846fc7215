// One beam of light of a fixture as a room renderer holds it. The prepare thread fills it each frame together
// with its BeamBlock; the frame draws it.
#pragma once

#include "sceniva/render/uniform_blocks.h"

#include <QMatrix4x4>
#include <QVector4D>
#include <cstdint>
#include <vector>

// An image in the beam, and how it is turned there.
struct BeamGobo {
    uint32_t texture;      // of the texture store
    uint32_t crossSection; // index of a CrossSectionBlock; 0 leaves the image as it is
};

// Copies the beam. Each facet is a shift (x, y) and a scale (z, w) of one copy.
struct BeamPrism {
    std::vector<QVector4D> facets;
    float spread = 0;

    bool operator==(const BeamPrism &) const = default;
};

struct BeamRecord {
    explicit BeamRecord(ObjectUniformBlock &beamArray) : beamBlock(beamArray.append()) {}

    QMatrix4x4 model;
    QMatrix4x4 beamView;      // world to beam space
    QMatrix4x4 lightVpMatrix; // for the shadow map
    bool visible = false;
    bool drawBeam = true;       // in the haze
    bool drawProjection = true; // on surfaces
    int32_t seenRevision = 0;   // of the fixture element that the matrices were made for
    float iris = 1;

    std::vector<BeamGobo> gobos; // in the order in which light passes them; an open beam has one too

    int32_t prismCount = 0;
    uint32_t prismIds[2] = {}; // what `prisms` was fetched for
    float prismAngles[2] = {}; // degrees
    BeamPrism prisms[2];

    uint32_t
        beamBlock; // index of the BeamBlock, which the record keeps for as long as the array is not emptied
};
