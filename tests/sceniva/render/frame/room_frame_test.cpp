/*
 * Renders whole frames of a small made-up room and judges them by pixels, GL messages and log
 * lines. A test fills the HandRoom, sets options on its renderer's data, draws, and asks the room
 * which pixel a point in space falls on. Other tests go to the shared data beneath, whose target
 * sizes and blur depend on the view, the quality options and whether the processor does the
 * drawing.
 */
#include <gtest/gtest.h>

#include "sceniva/render/frame/gl_textures.h"
#include "sceniva/render/render_config.h"
#include "tests/support/sceniva/beam_room/targets.h"
#include "tests/support/sceniva/gl_calls.h"
#include "tests/support/sceniva/hand_room.h"
#include "tests/support/gl_context.h"
#include "tests/support/log_capture.h"

#include <set>

using Gl = QOpenGLFunctions_3_3_Core;

namespace
{

// The sum of three channels, from 0 for black to 765 for white; the limits in the tests are on
// this scale.
int brightness(const QImage &picture, QPoint pixel)
{
    const QColor colour = picture.pixelColor(pixel);
    return colour.red() + colour.green() + colour.blue();
}

// Goes from each sampler uniform of the program to its unit, and from there to the texture bound
// to it. It runs in the middle of a frame, so the active unit is put back at the end.
std::set<GLint> texturesThatAreRead(Gl *gl, GLuint program)
{
    std::set<GLint> textures;
    GLint count = 0, activeUnit = 0;
    gl->glGetIntegerv(GL_ACTIVE_TEXTURE, &activeUnit);
    gl->glGetProgramiv(program, GL_ACTIVE_UNIFORMS, &count);
    for (GLuint i = 0; i < GLuint(count); i++) {
        char name[64];
        GLint size = 0, unit = 0, texture = 0;
        GLenum type = 0;
        gl->glGetActiveUniform(program, i, sizeof name, nullptr, &size, &type, name);
        // These sampler kinds all read the GL_TEXTURE_2D binding, the one asked for below.
        if (type != GL_SAMPLER_2D && type != GL_SAMPLER_2D_SHADOW && type != GL_UNSIGNED_INT_SAMPLER_2D)
            continue;
        gl->glGetUniformiv(program, gl->glGetUniformLocation(program, name), &unit);
        gl->glActiveTexture(GL_TEXTURE0 + GLenum(unit));
        gl->glGetIntegerv(GL_TEXTURE_BINDING_2D, &texture);
        textures.insert(texture);
    }
    gl->glActiveTexture(GLenum(activeUnit));
    return textures;
}

// What a draw asks of its target that works here, but maybe not on another card.
QStringList luckWithTarget(Gl *gl, GLuint program)
{
    QStringList found;
    const std::set<GLint> read = texturesThatAreRead(gl, program);
    for (const GLenum place : {GL_DEPTH_ATTACHMENT, GL_COLOR_ATTACHMENT0, GL_COLOR_ATTACHMENT1,
                               GL_COLOR_ATTACHMENT2, GL_COLOR_ATTACHMENT3}) {
        const auto ask = [&](GLenum what) {
            GLint value = 0;
            gl->glGetFramebufferAttachmentParameteriv(GL_DRAW_FRAMEBUFFER, place, what, &value);
            return value;
        };
        // An empty place has no channel sizes, and asking for them would itself be a GL error.
        if (ask(GL_FRAMEBUFFER_ATTACHMENT_OBJECT_TYPE) != GL_TEXTURE)
            continue;
        if (read.contains(ask(GL_FRAMEBUFFER_ATTACHMENT_OBJECT_NAME)))
            found += QString("a draw reads its target: 0x%1").arg(place, 0, 16);
        // Blue without alpha means exactly three channels; depth and targets of one or two
        // channels have no blue and pass.
        if (ask(GL_FRAMEBUFFER_ATTACHMENT_BLUE_SIZE) && !ask(GL_FRAMEBUFFER_ATTACHMENT_ALPHA_SIZE))
            found += QString("drivers may refuse a target of three channels: 0x%1").arg(place, 0, 16);
    }
    return found;
}

} // namespace

// Draws one crowded room under many options, so that each kind of item meets each kind of pass. GL
// errors are checked after every frame and target misuse is gathered over all of them.
TEST(RoomFrame, EveryKindOfFrameDrawsWithoutAnError)
{
    LogCapture log;
    GlContext gl;
    HandRoom room(gl);
    room.addTruss({0, 4, 0}, 3);
    room.addHead({-1, 5, 0}, {0, 0, 0});
    room.renderer.datum = {0.5f, 0, 0};
    room.renderer.gizmos = {{QMatrix4x4(), "a", false}, {QMatrix4x4(), "b", true}};
    TrackerZoneShape zone;
    zone.size = {2, 2, 2};
    zone.innerScale = {0.5f, 0.5f, 0.5f};
    for (const int shape : {0x502, 0x503, 0x10501, 0x504}) {
        zone.typeCode = shape;
        room.renderer.trackerZones.push_back(zone);
    }
    Vis::RenderData &data = room.renderer.renderData;
    data.focusLine.active = data.calibrationRectangle.active = true;
    QStringList luck;
    GlCalls calls(*gl);
    // Looks at the bindings at the moment of each draw, as they have changed again by the end of
    // the frame.
    calls.drawing = [&](GLuint program) { luck += luckWithTarget(gl, program); };

    const Vis::RenderOptions options[] = {{},
                                          Vis::NoShadows,
                                          Vis::NoSmoothShadows | Vis::FixturesCastShadows,
                                          Vis::NoBlurEdges | Vis::HighQualityBeams,
                                          Vis::HideAllBeams,
                                          Vis::HideAllBeams | Vis::HideProjIfNoBeam};
    for (const Vis::RenderOptions option : options) {
        data.renderOptions = option;
        // The glow goes with the frame without shadows and the split draws with the one without
        // options, so both switches are seen on and off.
        room.renderer.selectionGlow = option & Vis::NoShadows;
        room.renderer.splitDrawsA = !option;
        room.draw();
        EXPECT_EQ(gl.messages.join('\n'), "") << int(option);
    }
    // A new view size between frames makes the targets change size as well; the output size is
    // checked at the end.
    data.viewSize = data.logicalSize = {200, 100};
    for (const bool orthographic : {true, false}) {
        data.wireframeAlt = true;
        data.orthographic = orthographic;
        room.draw();
        EXPECT_EQ(gl.messages.join('\n'), "") << "wires";
    }
    // The same draw repeats in every frame, so each finding is reported once.
    luck.removeDuplicates();
    EXPECT_EQ(luck.join('\n').toStdString(), "");
    EXPECT_EQ(room.renderer.outputSize, QSize(200, 100));
    EXPECT_EQ(log.lines().join('\n'), "");
}

// The head shines straight down from 5.8 metres. The roof at 2.5 lies between the point in the air
// at 3.5 and the floor, so it may darken the floor but not the air.
TEST(RoomFrame, ABeamHangsInTheAirAndLightsTheFloorButNotBehindThings)
{
    GlContext gl;
    const QVector3D floor(0, 0, 2), air(0, 3.5f, 2), beside(3, 0, 2);
    for (const bool roof : {false, true}) {
        HandRoom room(gl);
        if (roof)
            room.addBox({2, 0.1f, 2}, {0, 2.5f, 2});
        room.renderer.renderData.roomBrightness = 0;
        MovingHeadRenderObject &head = room.addHead({0, 5.8f, 2}, floor);
        const auto light = [&](const QVector3D &point) {
            const QImage picture = room.draw(); // it places the camera
            return brightness(picture, room.pixelOf(point));
        };
        EXPECT_GT(light(air), 20);
        EXPECT_LT(light(beside), 20);
        if (roof) {
            EXPECT_LT(light(floor), 20);
            // With shadows off the same floor has to be bright under the roof, which shows that
            // the shadow alone made it dark.
            room.renderer.renderData.renderOptions = Vis::NoShadows;
        }
        EXPECT_GT(light(floor), 200);

        ElementState closed;
        closed.shutterOpen = false;
        HandRoom::show(head, closed);
        // A closed shutter must take away the light on the floor, with or without the roof.
        EXPECT_LT(light(floor), 5);
    }
}

TEST(RoomFrame, LineViewsShowTheFocusLineThroughObjects)
{
    GlContext gl;
    HandRoom room(gl);
    room.addBox({2, 2, 2}, {0, 1, 0});
    Vis::RenderData &data = room.renderer.renderData;
    data.wireframeAlt = true;
    // The box reaches back to z = -1 and the line lies at z = -2 from x = -1 to 0, hidden by the
    // box if depth counted.
    data.focusLine = {.active = true, .position = {-0.5f, 1, -2}, .length = 1};
    const QImage picture = room.draw();
    int yellow = 0;
    // Counts over the whole picture, since a thin line may miss any single pixel chosen
    // beforehand.
    for (int i = 0; i < picture.width() * picture.height(); i++) {
        const QRgb pixel = picture.pixel(i % picture.width(), i / picture.width());
        yellow += qRed(pixel) > 200 && qGreen(pixel) > 200 && qBlue(pixel) == 0;
    }
    EXPECT_GT(yellow, 3);
}

TEST(RoomFrame, ManyBeamsTakeTurnsWithOneShadowMap)
{
    GlContext gl;
    HandRoom room(gl);
    room.renderer.renderData.renderOptions = Vis::HideAllBeams; // the haze would drift
    room.renderer.renderData.roomBrightness = 0;
    // Shades the middle beam only: the axes of the outer ones pass this height at about x = ±1.43,
    // beyond its edge at 0.5.
    room.addBox({1, 0.1f, 1}, {0, 2.5f, 2});
    for (const float x : {-2.0f, 0.0f, 2.0f})
        room.addHead({x, 5.8f, 2}, {x / 2, 0, 2});
    const QImage together = room.draw();
    // Makes sure there is light to compare, as two black pictures would be equal too.
    EXPECT_GT(brightness(together, room.pixelOf({-1, 0, 2})), 20);

    ShadowTiles &tiles = room.shared.shadowTiles;
    // With one tile left, three beams must each draw their map and use it before the next takes it
    // over. The texture is allocated anew because the tiles now need another size.
    tiles.resize(tiles.side(), 4, 1);
    allocateTexture2D(gl, room.shared.texture(FRAME_SHADOW_MAP),
                      {GL_DEPTH_COMPONENT32, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT}, tiles.textureSize());
    EXPECT_EQ(room.draw(), together);
}

// Shadow maps are coarser there.
TEST(RoomFrame, AFarSheetIsAsBrightWithoutAGpu)
{
    GlContext gl;
    HandRoom room(gl);
    room.renderer.renderData.renderOptions = Vis::HideAllBeams;
    room.renderer.renderData.roomBrightness = 0;
    // A sheet a millimetre thick, 20 metres from the lamp, is where a coarse map would most easily
    // let a surface shade itself.
    room.addBox({2, 2, 0.001f}, {0, 2, 0});
    room.addHead({0, 5, 20}, {0, 2, 0}, 40);
    QImage pictures[2];
    for (const bool onProcessor : {false, true}) {
        // The flag has to be set before the resize, which chooses the size of the shadow maps by
        // it.
        room.shared.drawsOnProcessor = onProcessor;
        room.shared.resize(gl, {8, 8}, false, false);
        pictures[onProcessor] = room.draw();
    }
    const QPoint middle = room.pixelOf({0, 2, 0});
    EXPECT_GT(brightness(pictures[0], middle), 30);
    int darker = 0;
    // Compares 31 pixels up and down the middle. Only darker ones count, and a difference of up to
    // 6 out of 765 is allowed.
    for (int y = -15; y <= 15; y++)
        darker += brightness(pictures[1], middle + QPoint(0, y)) <
                  brightness(pictures[0], middle + QPoint(0, y)) - 6;
    EXPECT_EQ(darker, 0);
}

TEST(RoomFrame, SelectIdsNameTheItemUnderAPixel)
{
    GlContext gl;
    HandRoom room(gl);
    room.addHead({0, 4, 0}, {0, 0, 0});
    room.addBox({2, 2, 2}, {0, 1, 0}); // item 101
    for (const bool wires : {false, true}) {
        room.renderer.renderData.wireframeAlt = wires;
        room.draw();
        // The ids are whole numbers, so they are read in the integer format; green carries the
        // number of the item, and 0 means none.
        const QImage ids = room.read(room.renderer.selectTexture, GL_RGBA_INTEGER);
        // The first point is the middle of the box's front face, away from its edges, so the wire
        // view must give ids for surfaces too.
        const QPoint box = room.pixelOf({0, 1, 1}), wall = room.pixelOf({4, 4, -4});
        EXPECT_EQ(ids.pixelColor(box).green(), 101) << wires;
        EXPECT_EQ(ids.pixelColor(wall).green(), 0) << wires;
    }
}

TEST(RoomFrame, WaitsForTheViewAndForNoLongerThanHalfASecond)
{
    LogCapture log;
    GlContext gl;
    HandRoom room(gl, {16, 16});
    room.draw();
    // Nothing takes the picture over here, so the frame after this runs into the time limit
    // instead of going on at once.
    room.renderer.presenting = true;
    QElapsedTimer timer;
    timer.start();
    room.renderer.renderFrame(gl, room.shared);
    // elapsed() counts whole milliseconds, so a wait of half a second may read one less.
    EXPECT_GE(timer.elapsed(), 499);
    EXPECT_EQ(log.lines().last(), "waitForGUI() has waited for >400ms");
}

TEST(RoomRenderer, ComplainsWhenItWasNotShutDown)
{
    LogCapture log;
    GlContext gl;
    HandRoom room(gl, {16, 16});
    {
        // Both go at the end of this block, before the log is read. Only the one still initialised
        // may complain, and a second shutdown has to be harmless.
        Vis::RoomRenderer kept, left;
        kept.initialise(gl, room.shared);
        left.initialise(gl, room.shared);
        left.shutdown(gl);
        left.shutdown(gl);
        EXPECT_EQ(left.selectTexture, 0u);
        EXPECT_FALSE(left.initialised);
    }
    EXPECT_EQ(log.lines(), QStringList("Room Renderer was not shut down properly (FBOs)"));
}

TEST(SharedRenderData, SizesFollowTheView)
{
    GlContext gl;
    HandRoom room(gl);
    room.shared.resize(gl, {1000, 700}, false, false);
    // Both sides are divided by 2.2 and rounded: 1000 becomes 455 and 700 becomes 318.
    EXPECT_EQ(room.shared.reducedSize(), QSize(455, 318));
    const struct {
        bool onProcessor, highQuality, hardShadows;
        int shadowSide;
        bool coarse;
        // Beams get three quarters of the view, half on the processor, and all of it in high
        // quality. Shadow maps have half the view's width, and a quarter only on the processor
        // with neither high quality nor hard shadows.
        QSize beams;
    } sizes[] = {{false, false, false, 500, false, {750, 525}},
                 {false, true, false, 500, false, {1000, 700}},
                 {true, false, false, 250, true, {500, 350}},
                 {true, false, true, 500, false, {500, 350}},
                 {true, true, false, 500, false, {1000, 700}}};
    for (const auto &[onProcessor, highQuality, hardShadows, side, coarse, beams] : sizes) {
        room.shared.drawsOnProcessor = onProcessor;
        // Going through a small size makes the next call a real change of size under the new flag.
        room.shared.resize(gl, {8, 8}, false, false);
        room.shared.resize(gl, {1000, 700}, highQuality, hardShadows);
        EXPECT_EQ(room.shared.shadowTiles.side(), side);
        EXPECT_EQ(room.shared.coarseShadows(), coarse);
        EXPECT_EQ(room.shared.beamTextureSize(), beams);
    }
    Vis::RenderConfig config;
    config.setFloatValue(Vis::ConfigFloat::BeamTextureSizeScale, 0.6f);
    room.shared.resize(gl, {1000, 700}, false, false);
    // The processor is still drawing from the last case and would give 500 × 350; the user's scale
    // of 0.6 goes before that.
    EXPECT_EQ(room.shared.beamTextureSize(), QSize(600, 420)) << "as the user wants it";
    EXPECT_EQ(gl.messages.join('\n'), "");
}

TEST(SharedRenderData, WithoutAGpuHazeIsBlurredAsFarUpwardsAsSideways)
{
    constexpr int SIDE = 32, MIDDLE = SIDE / 2;
    GlContext gl;
    HandRoom room(gl);
    room.shared.drawsOnProcessor = true;
    // The processor draws beams at half size, so a view of 64 gives the 32 wanted.
    room.shared.resize(gl, {2 * SIDE, 2 * SIDE}, false, false);
    ASSERT_EQ(room.shared.beamTextureSize(), QSize(SIDE, SIDE));
    MeshStore meshes;
    uint32_t vertexArray = 0;
    gl->glGenVertexArrays(1, &vertexArray);
    gl->glBindVertexArray(vertexArray);
    loadMeshes(gl, meshes);

    float light[SIDE][SIDE][4] = {};
    // One lit pixel in the middle shows the shape of the blur. The first index is the row, the
    // second the column.
    light[MIDDLE][MIDDLE][0] = 1;
    const uint32_t haze = room.shared.texture(FRAME_BEAMS);
    gl->glBindTexture(GL_TEXTURE_2D, haze);
    gl->glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, SIDE, SIDE, GL_RGBA, GL_FLOAT, light);
    gl->glBindTexture(GL_TEXTURE_2D, room.shared.blurFullSize(gl, haze, {SIDE, SIDE}, meshes.quad, 1));
    gl->glGetTexImage(GL_TEXTURE_2D, 0, GL_RGBA, GL_FLOAT, light);
    // Light must have spread at all, or the comparison below would only compare zeros.
    EXPECT_GT(light[MIDDLE][MIDDLE + 2][0], 0.01f);
    for (int away = 1; away < 6; away++)
        EXPECT_NEAR(light[MIDDLE + away][MIDDLE][0], light[MIDDLE][MIDDLE + away][0], 0.001f) << away;
    gl->glBindVertexArray(0);
    gl->glDeleteVertexArrays(1, &vertexArray);
    meshes.destroyBuffers();
}
