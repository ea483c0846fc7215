#pragma once

#include <memory>

class VertexGrid;

// Something that is drawn through a grid of points, which keystones bend.
class MeshUser
{
public:
    virtual ~MeshUser() = default;
    virtual void setVertexMesh(const std::shared_ptr<VertexGrid> &mesh) = 0; // a square one
    virtual void uploadVertexMesh() = 0;                                     // after the points have moved
    virtual void resetVertexMesh() = 0;                                      // back to a plain quad
};
