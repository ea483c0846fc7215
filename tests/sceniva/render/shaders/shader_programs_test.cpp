/*
 * Builds the shader programs in a live OpenGL context and asks the driver whether they linked,
 * whether it had anything to say, and at which byte the members of the uniform blocks lie. Those
 * offsets are held against offsetof on the C++ structs, since a difference would make a shader
 * read the wrong bytes. Another test needs no context: it looks up the pairs of placeholder and
 * text that adapt the shader sources to a shadow variant and to the settings. Programs can be
 * queried between buildPrograms and deletePrograms.
 */
#include <gtest/gtest.h>

#include "sceniva/render/render_config.h"
#include "sceniva/render/shaders/shader_programs.h"
#include "sceniva/render/uniform_blocks.h"
#include "tests/support/gl_context.h"
#include "tests/support/log_capture.h"

TEST(ShaderPrograms, AllBuildWithoutAWarning)
{
    LogCapture log;
    GlContext gl;
    ShaderPrograms programs;
    EXPECT_FALSE(programs.complete());
    programs.buildPrograms(gl);

    EXPECT_TRUE(programs.complete());
    for (int index = 0; index < PROGRAM_COUNT; index++) {
        GLint linked = 0, length = 0;
        gl->glGetProgramiv(programs.program(index), GL_LINK_STATUS, &linked);
        gl->glGetProgramiv(programs.program(index), GL_INFO_LOG_LENGTH, &length);
        EXPECT_TRUE(linked) << index;
        // The length counts the closing zero byte, so a driver without a message may answer 0 or
        // 1.
        EXPECT_LE(length, 1) << index;
    }
    EXPECT_EQ(log.lines().join('\n'), ""); // a missing uniform would be named here
    EXPECT_EQ(gl.messages.join('\n'), "");

    programs.deletePrograms(gl);
    EXPECT_EQ(programs.program(PROGRAM_BEAM), 0u);
}

// What the frame writes has to lie where the shaders read it.
TEST(ShaderPrograms, BlocksLieAsTheFrameWritesThem)
{
    GlContext gl;
    ShaderPrograms programs;
    programs.buildPrograms(gl);
    // Names are those of the shader, offsets those of the struct, each counted from the start of
    // its own block. The shader numbers its frames from one: frame1 is frames[0] and frame4 is
    // frames[3].
    const struct {
        int program;
        const char *name;
        size_t offset;
    } members[] = {
        {PROGRAM_BEAM, "colour", offsetof(BeamBlock, colour)},
        {PROGRAM_BEAM, "beamParams", offsetof(BeamBlock, beamParams)},
        {PROGRAM_BEAM, "pointSource", offsetof(BeamBlock, pointSource)},
        {PROGRAM_BEAM, "beamCamera", offsetof(BeamBlock, beamCamera)},
        {PROGRAM_BEAM, "textureProjMatrix", offsetof(BeamBlock, textureProjMatrix)},
        {PROGRAM_BEAM, "invBeamMat", offsetof(BeamBlock, invBeamMat)},
        {PROGRAM_BEAM, "beamRot", offsetof(BeamBlock, beamRot)},
        {PROGRAM_BEAM, "clipPosA", offsetof(BeamBlock, clipPosA)},
        {PROGRAM_BEAM, "clipPosB", offsetof(BeamBlock, clipPosB)},
        {PROGRAM_BEAM, "clipNormalA", offsetof(BeamBlock, clipNormalA)},
        {PROGRAM_BEAM, "frame1", offsetof(BeamBlock, frames)},
        {PROGRAM_BEAM, "frame4", offsetof(BeamBlock, frames[3])},
        {PROGRAM_BEAM, "beamAspectRatio", offsetof(BeamBlock, beamAspectRatio)},
        {PROGRAM_BEAM, "meshCut", offsetof(BeamBlock, meshCut)},
        {PROGRAM_BEAM, "cameraPos", offsetof(StaticBeamBlock, cameraPos)},
        {PROGRAM_BEAM, "vpMatrix", offsetof(StaticBeamBlock, vpMatrix)},
        {PROGRAM_BEAM, "beamVpMatrix", offsetof(StaticBeamBlock, beamVpMatrix)},
        {PROGRAM_BEAM, "viewRotMatrix", offsetof(StaticBeamBlock, viewRotMatrix)},
        {PROGRAM_BEAM, "nearPlanePos", offsetof(StaticBeamBlock, nearPlanePos)},
        {PROGRAM_BEAM, "viewPortFactor", offsetof(StaticBeamBlock, viewPortFactor)},
        {PROGRAM_BEAM, "clipPlaneA", offsetof(StaticObjectBlock, clipPlaneA)},
        {PROGRAM_BEAM, "clipPlaneB", offsetof(StaticObjectBlock, clipPlaneB)},
        {PROGRAM_OBJECT, "mvpMatrix", offsetof(ObjectBlock, mvpMatrix)},
        {PROGRAM_OBJECT, "mvMatrix", offsetof(ObjectBlock, mvMatrix)},
        {PROGRAM_OBJECT, "modelMatrix", offsetof(ObjectBlock, modelMatrix)},
        {PROGRAM_OBJECT, "attachColour", offsetof(ObjectBlock, attachColour)},
        {PROGRAM_OBJECT, "selectId", offsetof(ObjectBlock, selectId)},
        {PROGRAM_OBJECT, "wireColour", offsetof(ObjectBlock, wireColour)},
    };
    for (const auto &member : members) {
        const uint32_t program = programs.program(member.program);
        // The index stays invalid if the program has no active uniform of that name. The loop
        // stops there, as the next query can't take such an index.
        GLuint index = GL_INVALID_INDEX;
        // OpenGL also answers -1 for a uniform outside a block, and no member has that offset, so
        // this case fails too.
        GLint offset = -1;
        gl->glGetUniformIndices(program, 1, &member.name, &index);
        ASSERT_NE(index, GL_INVALID_INDEX) << member.name;
        gl->glGetActiveUniformsiv(program, 1, &index, GL_UNIFORM_OFFSET, &offset);
        EXPECT_EQ(offset, int(member.offset)) << member.name;
    }
    programs.deletePrograms(gl);
}

TEST(ShaderPrograms, TextsTakeTheSettings)
{
    const auto value = [](const QString &name, int variant = NO_SHADOWS) {
        for (const auto &[from, to] : shaderReplacements(variant)) {
            if (from == name)
                return to;
        }
        // Tells a placeholder that doesn't exist from one whose text is empty. It has to be a
        // QString like the other return, or the lambda's return type can't be deduced.
        return QStringLiteral("missing");
    };
    // A placeholder that is added or dropped changes this sum of 24.
    EXPECT_EQ(shaderReplacements(NO_SHADOWS).size(), 4 + 15 + 5);
    EXPECT_EQ(value("@SHADOWDEF@"), "");
    EXPECT_EQ(value("@SHADOWDEF@", HARD_SHADOWS), "#define HAS_SHADOWS");
    EXPECT_EQ(value("@SMOOTHSHADOWDEF@", HARD_SHADOWS), "");
    EXPECT_EQ(value("@SMOOTHSHADOWDEF@", SMOOTH_SHADOWS), "#define SMOOTH_SHADOWS");
    // One step of a 16 bit depth is 1 / 65535, about 0.00001525902.
    EXPECT_EQ(value("@SHADOW_DEPTH_STEP@", COARSE_SHADOWS), "1.525902e-05"); // its maps have 16 bits
    EXPECT_EQ(value("@BEAM_MAX_DISTANCE@"), "1500");
    EXPECT_EQ(value("@BEAM_SHADOW_BIAS_FACTOR@"), "1.0002");

    // The lambda isn't given this object, so the setting has to reach shaderReplacements through
    // state that both share. The short form 1e-05 is a valid float in GLSL.
    Vis::RenderConfig config;
    config.setFloatValue(Vis::ConfigFloat::ProjectionShadowBiasFactor, 0.00001f);
    EXPECT_EQ(value("@PROJECTION_SHADOW_BIAS_FACTOR@"), "1e-05");
}
