// Paints what a beam looks like across: its gobos with iris and framing blades, then the copies that prisms
// make of them. The beam and projection programs read the result as their gobo.
#pragma once

#include <cstdint>

class QOpenGLFunctions_3_3_Core;
class ShaderPrograms;
class TextureStore;
struct BeamRecord;
struct MeshRange;
struct ObjectUniformBlock;

constexpr int CROSS_SECTION_SIZE = 512;

// Resources of the renderer. Its vertex array has to be bound.
struct CrossSectionSetup {
    ShaderPrograms &programs;
    TextureStore &textures;
    uint32_t framebuffer;        // with both targets attached
    uint32_t targets[2];         // textures, CROSS_SECTION_SIZE wide and high
    uint32_t beamBuffer;         // the uploaded BeamBlocks
    uint32_t beamStride;         // bytes from one BeamBlock to the next
    uint32_t crossSectionBuffer; // the uploaded CrossSectionBlocks
    uint32_t crossSectionStride;
    const MeshRange &disc; // disc and quad are triangle strips
    const MeshRange &quad;
};

// Gives the target that holds the result: the second after one prism, else the first. Leaves the framebuffer
// bound, its viewport, additive blending, unit 0 active and front faces culled.
uint32_t renderCrossSection(QOpenGLFunctions_3_3_Core *gl, const CrossSectionSetup &setup,
                            const BeamRecord &beam);

// Whether the cross-sections of both beams look the same. Whatever the gobo and prism programs read has to be
// compared here.
bool sameCrossSection(const BeamRecord &a, const BeamRecord &b, const ObjectUniformBlock &beamBlocks,
                      const ObjectUniformBlock &crossSections);
