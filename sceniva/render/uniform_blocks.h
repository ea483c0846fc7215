// The uniform blocks of the shader programs as they lie in GPU buffers (std140), and the array that packs one
// block per object, beam or image for one upload a frame.
#pragma once

#include <QMatrix4x4>
#include <QVector3D>
#include <QVector4D>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <vector>

// Binding points; the same in every program.
enum UniformBinding : uint32_t {
    BINDING_BEAM = 1,          // BeamBlock
    BINDING_STATIC_BEAM = 2,   // StaticBeamBlock
    BINDING_CROSS_SECTION = 3, // CrossSectionBlock
    BINDING_OBJECT = 4,        // ObjectBlock
    BINDING_STATIC_OBJECT = 5, // StaticObjectBlock
};

// Column by column, as the shaders read it. QMatrix4x4 carries a flag word behind its numbers.
struct BlockMatrix {
    float columns[16];

    BlockMatrix &operator=(const QMatrix4x4 &matrix)
    {
        std::memcpy(columns, matrix.constData(), sizeof columns);
        return *this;
    }
};

// One beam. Beam space has the lamp, the point that the light seems to come from, at its origin and the beam
// along -y; the lens lies in front of the lamp.
struct BeamBlock {
    QVector4D colour;
    QVector4D beamParams;          // tan(half the beam angle), length, 1 / tan², cone equation of the camera
    QVector4D pointSource;         // the lamp in the world; w: from there to the lens
    QVector4D beamCamera;          // the camera in beam space; w: iris
    BlockMatrix textureProjMatrix; // world to cross-section, 0 to 1, and depth
    BlockMatrix invBeamMat;        // the beam's mesh to the world
    BlockMatrix beamRot;           // world to beam space, without the shift
    QVector4D clipPosA;            // on the rear wall, in beam space; w: x of the floor's normal
    QVector4D clipPosB;            // on the floor, in beam space; w: y of the floor's normal
    QVector4D clipNormalA;         // of the rear wall, in beam space; w: z of the floor's normal
    QVector4D frames[4];           // framing blades: a point of the edge, and where the light is
    float beamAspectRatio;
    float meshCut;   // of the far end of the mesh, in its own z, where no light gets
    float unused[2]; // a bound range has to hold whole vectors
};
static_assert(offsetof(BeamBlock, invBeamMat) == 128 && offsetof(BeamBlock, frames) == 304);
static_assert(offsetof(BeamBlock, beamAspectRatio) == 368 && sizeof(BeamBlock) == 384);

// The camera of the frame.
struct StaticBeamBlock {
    QVector4D cameraPos; // w: place in the noise
    BlockMatrix vpMatrix;
    BlockMatrix beamVpMatrix; // with near and far planes that cut no beam
    BlockMatrix viewRotMatrix;
    QVector4D nearPlanePos;   // w: brightness of all beams
    QVector4D viewPortFactor; // fragment to texture coordinates; z: samples a ray
};
static_assert(sizeof(StaticBeamBlock) == 240);

// Planes (normal, distance) behind which the room ends.
struct StaticObjectBlock {
    QVector4D clipPlaneA;
    QVector4D clipPlaneB;
};
static_assert(sizeof(StaticObjectBlock) == 32);

// Where an image lies in a beam's cross-section.
struct CrossSectionBlock {
    BlockMatrix mvpMatrix;
};
static_assert(sizeof(CrossSectionBlock) == 64);

struct BlockRange {
    uint32_t count;
    uint32_t unused;
    uint64_t offset; // in bytes, into the index buffer
};

// One drawn object. The shaders see it up to the wire colour; the frame reads the rest.
struct ObjectBlock {
    BlockMatrix mvpMatrix;
    BlockMatrix mvMatrix;
    BlockMatrix modelMatrix;
    QVector4D attachColour; // w: 1 takes this colour in place of being lit
    uint32_t selectId[4];   // item id / 256 and % 256; lens; 0 not selected, 1 in the sub-selection, 2 not
    QVector3D wireColour;
    uint32_t isFixture; // casts shadows only when fixtures do
    BlockRange triangles;
    BlockRange edges;
    BlockRange lensTriangles;
    uint64_t unused;
};
static_assert(offsetof(ObjectBlock, isFixture) == 236 && offsetof(ObjectBlock, triangles) == 240);
static_assert(sizeof(ObjectBlock) == 296);

// Blocks of one type, each at a multiple of the alignment that the GPU asks for.
struct ObjectUniformBlock {
    uint32_t recordStride;
    std::vector<uint8_t> bytes;

    ObjectUniformBlock(size_t blockSize, size_t offsetAlignment)
        : recordStride(uint32_t((blockSize + offsetAlignment - 1) / offsetAlignment * offsetAlignment))
    {
    }

    uint32_t count() const { return uint32_t(bytes.size() / recordStride); }

    // Adds a block of zeros and gives its index. Blocks that you hold may move.
    uint32_t append()
    {
        bytes.resize(bytes.size() + recordStride);
        return count() - 1;
    }

    template <typename Block> Block &block(uint32_t index)
    {
        return *reinterpret_cast<Block *>(bytes.data() + size_t(index) * recordStride);
    }
    template <typename Block> const Block &block(uint32_t index) const
    {
        return *reinterpret_cast<const Block *>(bytes.data() + size_t(index) * recordStride);
    }
};
