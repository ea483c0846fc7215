/*
 * Draws focus lines and the calibration rectangle into an offscreen target and looks for their
 * colours at places worked out in metres. The fixture builds programs, meshes and a framebuffer
 * once per test; a test then clears to a chosen depth, selects a program, draws, and samples small
 * squares of the picture. GL messages gathered on the way fail the test when the fixture goes.
 */
#include <gtest/gtest.h>

#include "sceniva/render/focus_lines.h"
#include "sceniva/render/mesh/mesh_store.h"
#include "sceniva/render/shaders/shader_programs.h"
#include "sceniva/render/textures/texture_store.h"
#include "tests/support/gl_context.h"
#include "tests/support/sceniva/beam_room/targets.h"

#include <QImage>

using namespace Vis;

namespace
{

constexpr int PIXELS = 50; // a metre

// Looks along -z at 8 × 6 metres round the origin.
class FocusLinesTest : public testing::Test
{
protected:
    FocusLinesTest()
    {
        programs.buildPrograms(gl);
        textures.destroyTextures(gl);
        textures.loadPendingTextures(gl);
        uint32_t vertexArray;
        // A core profile draws nothing without a bound vertex array, so one is bound before the
        // meshes load and stays bound.
        gl->glGenVertexArrays(1, &vertexArray);
        gl->glBindVertexArray(vertexArray);
        loadMeshes(gl, meshes);
        depth = makeTexture(gl, GL_DEPTH_COMPONENT32, size);
        colour = makeTexture(gl, GL_RGBA8, size);
        makeFramebuffer(gl, {colour, makeTexture(gl, GL_RGBA8UI, size), makeTexture(gl, GL_RGBA8, size)},
                        depth);
        gl->glViewport(0, 0, size.width(), size.height());
        // 8 × 6 metres on 400 × 300 pixels gives the same 50 pixels a metre both ways. The plane z
        // = 0 lands at depth 0.5.
        setup.vpMatrix.ortho(-4, 4, -3, 3, -10, 10);
    }
    ~FocusLinesTest() override
    {
        meshes.destroyBuffers();
        textures.destroyTextures(gl);
        EXPECT_EQ(gl.messages.join('\n'), "");
    }

    // A surface at that place of the depth range, behind or before the lines.
    void clear(float depthValue)
    {
        const float black[4] = {};
        const uint32_t ids[4] = {7, 7, 7, 7};
        gl->glClearBufferfv(GL_COLOR, 0, black);
        // The second target holds unsigned integers, which only the unsigned form of the clear may
        // write.
        gl->glClearBufferuiv(GL_COLOR, 1, ids);
        gl->glClearBufferfv(GL_DEPTH, 0, &depthValue);
        // Offers the depth to the draw on unit 4, then makes unit 0 active again so that later
        // binds leave it in place.
        gl->glActiveTexture(GL_TEXTURE4);
        gl->glBindTexture(GL_TEXTURE_2D, depth);
        gl->glActiveTexture(GL_TEXTURE0);
    }

    // What a square round a point holds, each channel at its brightest.
    QRgb brightest(float x, float y)
    {
        QImage image(size, QImage::Format_RGBA8888);
        gl->glReadBuffer(GL_COLOR_ATTACHMENT0);
        gl->glReadPixels(0, 0, size.width(), size.height(), GL_RGBA, GL_UNSIGNED_BYTE, image.bits());
        // Rows are read bottom first and not mirrored, so y grows with the row: the point (1, 1)
        // is column 250, row 200.
        const int column = int((x + 4) * PIXELS), row = int((y + 3) * PIXELS);
        int red = 0, green = 0, blue = 0;
        // Seven pixels each way reach 0.14 metres, enough to catch a thin line. The point must lie
        // at least that far inside the picture.
        for (int i = -7; i <= 7; i++) {
            for (int j = -7; j <= 7; j++) {
                const QRgb pixel = image.pixel(column + i, row + j);
                // The maxima may come from different pixels, so red beside green would also pass
                // for yellow.
                red = std::max(red, qRed(pixel));
                green = std::max(green, qGreen(pixel));
                blue = std::max(blue, qBlue(pixel));
            }
        }
        return qRgb(red, green, blue);
    }
    bool isYellow(float x, float y)
    {
        const QRgb pixel = brightest(x, y);
        return qRed(pixel) > 200 && qGreen(pixel) > 200 && qBlue(pixel) == 0;
    }

    const QSize size{8 * PIXELS, 6 * PIXELS};
    GlContext gl;
    ShaderPrograms programs;
    TextureStore textures;
    MeshStore meshes;
    uint32_t depth, colour;
    // Stays below the members its initialiser names, since members are initialised in the order of
    // declaration.
    FocusLineSetup setup{programs, textures, meshes, {}, size, 0};
};

} // namespace

TEST_F(FocusLinesTest, LineHidesBehindObjectsOnlyInTheFullPicture)
{
    // Turned by 90 degrees about its middle, the line runs from y = 0 to y = 2 at x = 1. So 0.2
    // and 1.8 are on it, 2.3 is past its end, and (1.8, 1) would be on it only if it were not
    // turned.
    const FocusLine line{.active = true, .position = {1, 1, 0}, .zRot = 90, .length = 2};
    clear(1);
    programs.useProgram(gl, PROGRAM_LINE);
    drawFocusLine(gl, setup, line);
    EXPECT_TRUE(isYellow(1, 0.2f) && isYellow(1, 1.8f));
    EXPECT_EQ(brightest(1, 2.3f), qRgb(0, 0, 0));
    EXPECT_EQ(brightest(1.8f, 1), qRgb(0, 0, 0));

    // Depth 0.1 is nearer than the line's 0.5, so the full picture hides it while the wire drawing
    // still shows it.
    clear(0.1f);
    drawFocusLine(gl, setup, line);
    EXPECT_EQ(brightest(1, 1), qRgb(0, 0, 0));
    programs.useProgram(gl, PROGRAM_WIRE_LINE);
    drawFocusLineWire(gl, setup, line);
    EXPECT_TRUE(isYellow(1, 1));
}

TEST_F(FocusLinesTest, APointIsACrossInTheColoursOfItsAxes)
{
    clear(1);
    programs.useProgram(gl, PROGRAM_WIRE_LINE);
    drawFocusLineWire(gl, setup,
                      {.active = true, .position = {1, 1, 0}, .zRot = 45, .length = 9, .isLine = false});
    // The squares begin 0.06 metres from the centre, clear of the other arm. The turn of 45
    // degrees must not show, or both colours would meet in one square.
    const QRgb x = brightest(1.2f, 1), y = brightest(1, 1.2f);
    EXPECT_TRUE(qRed(x) > 200 && qGreen(x) == 0);
    EXPECT_TRUE(qGreen(y) > 200 && qRed(y) == 0);
    drawFocusLineWire(gl, setup, {.active = true, .position = {-2, -2, 0}, .length = 2});
    EXPECT_TRUE(isYellow(-2, -2)); // the next line is yellow again
}

TEST_F(FocusLinesTest, RectangleLiesInItsOwnPlane)
{
    clear(1);
    programs.useProgram(gl, PROGRAM_LINE);
    CalibrationRectangle upright;
    // Standing upright, it faces the view with edges at x = ±3 and y = ±2. Lying flat it would be
    // seen edge on, without the upper and lower edges.
    upright.xRot = 90;
    upright.width = 6;
    upright.length = 4;
    drawCalibrationRectangle(gl, setup, upright);
    for (const float side : {-1.0f, 1.0f}) {
        EXPECT_TRUE(isYellow(3 * side, 0.5f));
        EXPECT_TRUE(isYellow(0.5f, 2 * side));
    }
    // Only the outline is drawn, so the middle stays black.
    EXPECT_EQ(brightest(0, 0), qRgb(0, 0, 0));
}
