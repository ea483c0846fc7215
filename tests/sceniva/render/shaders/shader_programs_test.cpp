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
        EXPECT_LE(length, 1) << index;
    }
    EXPECT_EQ(log.lines().join('\n'), ""); // a missing uniform would be named here
    EXPECT_EQ(gl.messages.join('\n'), "");

    GLint blockSize = 0;
    gl->glGetActiveUniformBlockiv(programs.program(PROGRAM_BEAM),
                                  gl->glGetUniformBlockIndex(programs.program(PROGRAM_BEAM), "beamData"),
                                  GL_UNIFORM_BLOCK_DATA_SIZE, &blockSize);
    EXPECT_LE(blockSize, int(sizeof(BeamBlock)));

    programs.deletePrograms(gl);
    EXPECT_EQ(programs.program(PROGRAM_BEAM), 0u);
}

TEST(ShaderPrograms, TextsTakeTheSettings)
{
    const auto value = [](const QString &name, int variant = NO_SHADOWS) {
        for (const auto &[from, to] : shaderReplacements(variant)) {
            if (from == name)
                return to;
        }
        return QStringLiteral("missing");
    };
    EXPECT_EQ(shaderReplacements(NO_SHADOWS).size(), 2 + 15);
    EXPECT_EQ(value("@SHADOWDEF@"), "");
    EXPECT_EQ(value("@SHADOWDEF@", HARD_SHADOWS), "#define HAS_SHADOWS");
    EXPECT_EQ(value("@SMOOTHSHADOWDEF@", HARD_SHADOWS), "");
    EXPECT_EQ(value("@SMOOTHSHADOWDEF@", SMOOTH_SHADOWS), "#define SMOOTH_SHADOWS");
    EXPECT_EQ(value("@BEAM_MAX_DISTANCE@"), "1500");
    EXPECT_EQ(value("@BEAM_SHADOW_BIAS_FACTOR@"), "1.0002");

    Vis::RenderConfig config;
    config.setFloatValue(Vis::ConfigFloat::ProjectionShadowBiasFactor, 0.00001f);
    EXPECT_EQ(value("@PROJECTION_SHADOW_BIAS_FACTOR@"), "1e-05");
}
