// The geometry of one room: every mesh that the renderer draws lies in the same two GPU buffers, so that they
// are bound once and a mesh is drawn by its place in them.
//
// The prepare thread fills the store (`reset`, then the builders append), the render thread uploads it and
// draws. It has no lock: the frame hands it from one to the other.
#pragma once

#include "sceniva/scene/models/mesh_vertex.h"

#include <QOpenGLBuffer>
#include <array>
#include <cstdint>
#include <memory>
#include <vector>

constexpr uint64_t MESH_INDEX_SIZE = sizeof(uint32_t);
constexpr double RADIANS_PER_DEGREE = 0.017453292519943295;

// One mesh in the store: triangles (or what it was built for) and the lines of its outline.
struct MeshRange {
    uint64_t indexOffset = 0; // in bytes, as the draw call takes it; 0: the range is empty
    uint32_t indexCount = 0;
    uint64_t edgeOffset = 0; // of pairs for GL_LINES
    uint32_t edgeCount = 0;
    uint32_t textureId = 0; // of the texture store; 0: none

    bool operator==(const MeshRange &) const = default;
};

class MeshStore
{
public:
    std::vector<MeshVertex> vertices;
    std::vector<uint32_t> indices; // the first is a filler, so that no mesh starts at 0
    std::unique_ptr<QOpenGLBuffer> vertexBuffer;
    std::unique_ptr<QOpenGLBuffer> indexBuffer;
    bool uploaded = false;
    bool fixedMeshesPending = true;

    // Meshes that every room has. Axes come in the order x, y, z.
    std::array<MeshRange, 3> plainCross, axisLines, greenCross, redCross; // GL_LINES
    MeshRange nonagonPrism; // a beam: along z from -1 to 1, round the unit cylinder
    std::vector<MeshRange> nonagonPrismThirds;
    MeshRange nonagonPrismInward; // the same seen from inside
    std::vector<MeshRange> nonagonPrismInwardQuarters;
    MeshRange quad;                              // GL_TRIANGLE_STRIP, the whole screen
    MeshRange line;                              // GL_LINES, 1 long
    MeshRange disc;                              // GL_TRIANGLE_STRIP, radius 1
    MeshRange wireBox, wireCylinder, wireSphere; // GL_LINES, size 1, with an inner copy where texCoord.x is 0

    MeshStore();

    void reset(); // back to the fixed meshes
    void buildFixedMeshes();

    // Appends a mesh whose indices count from its own first vertex. The edges may be empty.
    MeshRange append(const std::vector<MeshVertex> &meshVertices, const std::vector<uint32_t> &triangles,
                     const std::vector<uint32_t> &edges);

    // Makes `target` cover `source` too, which has to stand right behind it in the store. An empty target
    // becomes the source.
    void appendRange(MeshRange &target, const MeshRange &source);
    // One range over meshes that were appended one after another. The parts stay usable by themselves.
    MeshRange combineRanges(std::vector<MeshRange> &parts);

    std::vector<QVector3D> rangePositions(const MeshRange &range) const; // one per index

    // These three need the renderer's context current.
    void createBuffers(bool dynamic);
    void upload(); // leaves both buffers bound
    void destroyBuffers();

private:
    uint64_t appendIndices(const std::vector<uint32_t> &list, uint32_t firstVertex); // their byte offset
    std::array<MeshRange, 3> addCross(float halfLength);
    void addNonagonPrism();
    MeshRange addFixed(const std::vector<MeshVertex> &meshVertices, const std::vector<uint32_t> &list);
};
