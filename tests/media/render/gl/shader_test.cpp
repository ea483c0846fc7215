/*
 * Checks how shader programs are shared and released, how a mask follows its mesh, and how OpenGL
 * errors reach the log. Each test makes its own context, directly or through Drawing, which has to
 * exist before any program is acquired.
 */
#include <gtest/gtest.h>

#include "media/src/render/gl/gl_check.h"
#include "media/src/render/layer/mask.h"
#include "media/src/render/gl/shader_program_cache.h"
#include "media/src/render/keystone/vertex_grid.h"
#include "tests/support/media/drawing.h"
#include "tests/support/log_capture.h"

#include <QOpenGLShaderProgram>
#include <QPointer>

namespace
{

TEST(Shaders, ShareAProgramUntilTheLastOneGoes)
{
    const GlContext gl;
    const auto acquire = [] { return acquireShaderProgram(":/glsl/Mask.vert", ":/glsl/Mask.frag"); };
    const QPointer<QOpenGLShaderProgram> program = acquire();
    // This counts as a second user although it returns the same program, hence the two releases
    // below.
    EXPECT_EQ(acquire(), program);
    QOpenGLShaderProgram *other =
        acquireShaderProgram(":/glsl/PreviewWindow.vert", ":/glsl/PreviewWindow.frag");
    EXPECT_NE(other, program);
    EXPECT_TRUE(other->link());
    releaseShaderProgram(other);
    releaseShaderProgram(program);
    // The QPointer turns null only when the program is really deleted, so it shows that the first
    // release kept it.
    EXPECT_TRUE(program);
    releaseShaderProgram(program);
    EXPECT_FALSE(program);
}

TEST(Shaders, ThatDoNotCompileAreLoggedOnce)
{
    const LogCapture log;
    const GlContext gl;
    QOpenGLShaderProgram *broken = acquireShaderProgram(":/glsl/Mask.vert", ":/glsl/none.frag");
    // A program that failed is shared like a good one. It isn't compiled again, so the error is
    // logged once, and it still needs one release for each acquire.
    EXPECT_EQ(acquireShaderProgram(":/glsl/Mask.vert", ":/glsl/none.frag"), broken);
    EXPECT_EQ(log.lines().filter("Shader error: ").size(), 1);
    releaseShaderProgram(broken);
    releaseShaderProgram(broken);
}

TEST(Shaders, FollowTheirMesh)
{
    Drawing drawing({8, 8});
    Mask mask(LayerContext(9, "screen"), TEXTURE_RGBA, true);
    const uint32_t white = 0xffffffff;
    // One white texel covers the whole mask, so a pixel is white exactly where the mesh reaches.
    mask.texture.setData(1, 1, &white);
    EXPECT_EQ(drawing.draw(mask).pixelColor(1, 1), QColor(Qt::black)); // it isn't enabled yet
    mask.setEnabled(true);

    const auto grid = std::make_shared<VertexGrid>(4);
    // Covers x from -1 to 0, the left half. On 8 pixels those are columns 0 to 3, so 3 is white
    // and 4 is black.
    grid->setRect(-1, -1, 1, 2);
    mask.setVertexMesh(grid);
    EXPECT_EQ(drawing.draw(mask).pixelColor(3, 4), QColor(Qt::white));
    EXPECT_EQ(drawing.draw(mask).pixelColor(4, 4), QColor(Qt::black));

    grid->setRect(0, -1, 1, 2);
    // The grid now covers columns 4 to 7, and the mask is told to take over the changed points.
    mask.uploadVertexMesh();
    EXPECT_EQ(drawing.draw(mask).pixelColor(3, 4), QColor(Qt::black));
    EXPECT_EQ(drawing.draw(mask).pixelColor(4, 4), QColor(Qt::white));

    mask.resetVertexMesh();
    // Column 0 was outside the last mesh, so white here shows that the full rectangle is back.
    EXPECT_EQ(drawing.draw(mask).pixelColor(0, 0), QColor(Qt::white));
    EXPECT_EQ(drawing.gl.messages, QStringList());
}

TEST(OpenGlErrors, AreLoggedWithTheirPlace)
{
    const LogCapture log;
    const GlContext gl;
    EXPECT_EQ(glCheckError(__FILE__, __LINE__, 200), GLenum(GL_NO_ERROR));
    // No capability has this number, which makes OpenGL raise GL_INVALID_ENUM.
    gl->glEnable(0xffff);
    EXPECT_NE(glCheckError(__FILE__, __LINE__, 200), GLenum(GL_INVALID_ENUM));
    gl->glViewport(0, 0, -1, -1);
    glCheckErrorWarn(__FILE__, __LINE__, 231);
    gl->glViewport(0, 0, -1, -1);
    // The negative size above has left an error pending, but an ordinary error doesn't mean a
    // broken context.
    EXPECT_FALSE(glContextBroken());
    EXPECT_EQ(log.lines().filter("GL_INVALID_ENUM [200]").size(), 1);
    EXPECT_EQ(log.lines().filter("GL_INVALID_VALUE [231]").size(), 1);
    EXPECT_STREQ(glErrorName(0x0507), "<unknown>");
}

} // namespace
