// A grid that bends the output into any quadrilateral whose corners all turn the same way. Straight lines
// stay straight, and the middle of the picture lies where the diagonals cross.
#pragma once

#include "media/src/render/keystone/keystonable.h"
#include "media/src/render/keystone/vertex_grid.h"

class KeystoneMesh : public Keystonable
{
public:
    // Other quadrilaterals leave the grid as it was.
    void setKeystone(float a, float b, float c, float d, float e, float f, float g, float h) override;

    VertexGrid grid{32}; // a power of two, so that halving it reaches every point

private:
    void subdivide(uint32_t i, uint32_t j, uint32_t size);
};
