/*
 * Renders the cross-section of one beam into a pair of textures, and tells whether two beams would
 * give the same one. Gobos are multiplied together in the first texture. Each prism then reads one
 * texture and adds its copies into the other, so the number of prisms decides where the result
 * ends up. The steps share GL state, above all blending, and rely on the order in which it is set.
 */
#include "sceniva/render/cross_section.h"

#include "engine/foundation/host/host.h"
#include "sceniva/render/beam_record.h"
#include "sceniva/render/mesh/mesh_store.h"
#include "sceniva/render/shaders/shader_programs.h"
#include "sceniva/render/textures/texture_store.h"

#include <QOpenGLFunctions_3_3_Core>
#include <algorithm>
#include <cmath>
#include <cstring>

using Gl = QOpenGLFunctions_3_3_Core;

namespace
{

void drawStrip(Gl *gl, const MeshRange &range)
{
    gl->glDrawElements(GL_TRIANGLE_STRIP, GLsizei(range.indexCount), GL_UNSIGNED_INT,
                       reinterpret_cast<const void *>(range.indexOffset));
}

// The first gobo replaces what the target held, each further one takes away from its light.
void drawGobos(Gl *gl, const CrossSectionSetup &setup, const BeamRecord &beam)
{
    if (beam.gobos.empty()) {
        host_log_file_error("No gobos specified for a beam.");
    }
    gl->glDisable(GL_BLEND);
    for (const BeamGobo &gobo : beam.gobos) {
        const uint32_t picture = setup.textures.texture(gobo.texture, gl);
        const uint32_t texture = picture ? picture : setup.textures.texture(TEXTURE_SPOT, gl); // open
        gl->glBindBufferRange(GL_UNIFORM_BUFFER, BINDING_CROSS_SECTION, setup.crossSectionBuffer,
                              GLintptr(gobo.crossSection) * setup.crossSectionStride,
                              sizeof(CrossSectionBlock));
        gl->glBindTexture(GL_TEXTURE_2D, texture);
        setup.programs.useProgram(gl, PROGRAM_GOBO);
        drawStrip(gl, setup.disc);
        // From the second gobo on, the new image is multiplied with what is there: 0.5 over 0.5
        // leaves 0.25, and black stays black. If this were on for the first gobo, the previous
        // beam's picture would show through.
        gl->glEnable(GL_BLEND);
        gl->glBlendFuncSeparate(GL_DST_COLOR, GL_ZERO, GL_DST_ALPHA, GL_ZERO);
    }
}

void drawFacet(Gl *gl, const CrossSectionSetup &setup, const QVector4D &facet, float angle, float shift,
               float scale)
{
    // These act on the quad from the last to the first. With angle 90, shift 0.5 and a facet shift
    // of (1, 0), the copy's centre lands at (0, 0.5) while its image stays upright.
    QMatrix4x4 place;
    place.rotate(angle, 0, 0, 1);
    place.translate(shift * facet.x(), shift * facet.y());
    place.rotate(-angle, 0, 0, 1); // only the shift turns with the prism
    place.scale(scale * facet.z(), scale * facet.w(), 0);
    gl->glUniformMatrix4fv(setup.programs.uniform(UNIFORM_PRISM_MVP), 1, GL_FALSE, place.constData());
    drawStrip(gl, setup.quad);
}

// Draws the copies that each prism makes, from one target into the other. Gives the index of the target with
// the result.
int drawPrisms(Gl *gl, const CrossSectionSetup &setup, const BeamRecord &beam)
{
    int target = 0;
    float size = 1; // of the cross-section so far, in that of the open beam
    gl->glClearColor(0, 0, 0, 0);
    for (int i = 0; i < std::min(beam.prismCount, 2); i++) {
        const BeamPrism &prism = beam.prisms[i];
        gl->glBindTexture(GL_TEXTURE_2D, setup.targets[target]);
        // Swapped before drawing, since a texture must not be read while it is drawn to. One prism
        // ends in target 1, two end in target 0 again.
        target = 1 - target;
        gl->glDrawBuffer(GL_COLOR_ATTACHMENT0 + GLenum(target));
        gl->glClear(GL_COLOR_BUFFER_BIT);

        setup.programs.useProgram(gl, PROGRAM_PRISM);
        gl->glUniform1f(setup.programs.uniform(UNIFORM_PRISM_FRACTION), float(prism.facets.size()));
        // The copies shrink to make room for their spread. With size 1 and spread 0.5, wider is 2,
        // and shift and scale are both 0.5. A second such prism gives 3, a shift of 1/3 and a
        // scale of 2/3.
        const float wider = 2 * prism.spread + size;
        for (const QVector4D &facet : prism.facets) {
            drawFacet(gl, setup, facet, beam.prismAngles[i], 2 * prism.spread / wider, size / wider);
        }
        size = wider;
    }
    gl->glClearColor(1, 1, 1, 1);
    return target;
}

} // namespace

bool sameCrossSection(const BeamRecord &a, const BeamRecord &b, const ObjectUniformBlock &beamBlocks,
                      const ObjectUniformBlock &crossSections)
{
    const auto sameGobo = [&](const BeamGobo &first, const BeamGobo &second) {
        return first.texture == second.texture &&
               !memcmp(&crossSections.block<CrossSectionBlock>(first.crossSection),
                       &crossSections.block<CrossSectionBlock>(second.crossSection),
                       sizeof(CrossSectionBlock));
    };
    if (!std::ranges::equal(a.gobos, b.gobos, sameGobo) || a.prismCount != b.prismCount) {
        return false;
    }
    for (int i = 0; i < std::min(a.prismCount, 2); i++) {
        if (a.prismAngles[i] != b.prismAngles[i] || a.prisms[i] != b.prisms[i]) {
            return false;
        }
    }
    const auto &first = beamBlocks.block<BeamBlock>(a.beamBlock);
    const auto &second = beamBlocks.block<BeamBlock>(b.beamBlock);
    // Only w counts here: a difference in x, y or z does not keep two beams from sharing a
    // picture.
    const bool sameIris = first.beamCamera.w() == second.beamCamera.w();
    return sameIris && std::ranges::equal(first.frames, second.frames);
}

uint32_t renderCrossSection(Gl *gl, const CrossSectionSetup &setup, const BeamRecord &beam)
{
    gl->glCullFace(GL_BACK);
    gl->glBindFramebuffer(GL_FRAMEBUFFER, setup.framebuffer);
    gl->glDrawBuffer(GL_COLOR_ATTACHMENT0);
    gl->glViewport(0, 0, CROSS_SECTION_SIZE, CROSS_SECTION_SIZE);
    gl->glActiveTexture(GL_TEXTURE0);
    gl->glBindBufferRange(GL_UNIFORM_BUFFER, BINDING_BEAM, setup.beamBuffer,
                          GLintptr(beam.beamBlock) * setup.beamStride, sizeof(BeamBlock));
    drawGobos(gl, setup, beam);

    // After several gobos blending still multiplies, which would keep prism copies black on their
    // cleared target.
    gl->glEnable(GL_BLEND);
    gl->glBlendFunc(GL_ONE, GL_ONE);
    const int result = beam.prismCount > 0 ? drawPrisms(gl, setup, beam) : 0;
    gl->glCullFace(GL_FRONT);
    return setup.targets[result];
}
