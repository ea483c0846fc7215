/*
 * Draws single items in a room with a GL context and reads the pixels back, both the colours seen
 * and the ids picked. A test sets up its item, calls showItem to build and place it, points the
 * camera with lookAt, and runs prepareItem again so that the matrices follow the camera before it
 * draws. Each test ends by checking that the context collected no messages.
 */
#include "tests/sceniva/render/batch/stage_items.h"
#include "sceniva/scene/fixture/body_geometry.h"
#include "tests/support/sceniva/hand_room.h"
#include "tests/support/gl_context.h"

#include <gtest/gtest.h>

namespace
{

// Needs the renderer's own prepareItem to have run for this item, since the batch is looked up by
// id and used unchecked. The camera is updated first, then the batch, then the beams, which take
// the render data.
void prepareItem(HandRoom &room, RenderObject &item)
{
    Vis::RoomRenderer &renderer = room.renderer;
    Vis::updateCamera(renderer.renderData, Vis::SceneBounds::ofRoom(renderer.roomSize, {}));
    RenderBatch &batch = *renderer.batches[item.id];
    batch.updateFrame(*renderer.objectBlocks, item);
    batch.placeBeams(
        item,
        {*renderer.beamBlocks, *renderer.crossSections, renderer.beams[item.id], renderer.renderData, {}});
}

void showItem(HandRoom &room, RenderObject &item)
{
    room.renderer.prepareItem(item, room.textures, room.previews);
    prepareItem(room, item);
}

// A place that one sees from in front of it.
struct Spot {
    QVector3D place, outwards;
};

// Writes just the camera; until prepareItem runs again, the item's blocks belong to the old view.
void lookAt(HandRoom &room, const Spot &spot)
{
    room.renderer.renderData.camera =
        Vis::cameraLookingAt(spot.place + spot.outwards, spot.place, room.renderer.roomSize.y(), 40);
}

} // namespace

// One sees the light of each lens where it is, and picks it there.
TEST(ItemPicture, LensesGlowAndCanBePicked)
{
    GlContext gl;
    const auto check = [&gl](FixtureRenderObject &&fixture, const std::vector<Spot> &spots) {
        HandRoom room(gl);
        room.renderer.renderData.renderOptions = Vis::HideAllBeams | Vis::HideProjIfNoBeam;
        ElementState state;
        FixtureLevelState level;
        for (size_t i = 0; i < fixture.lenses.size(); i++) {
            // Neighbours get different colours, so a lens drawn in the place of the next one
            // fails.
            state.red = i % 2 == 0;
            state.green = i % 2 == 1;
            state.blue = 0;
            fixture.lenses[i].updateFromState(state, level, true);
        }
        showItem(room, fixture);
        for (size_t i = 0; i < spots.size(); i++) {
            lookAt(room, spots[i]);
            prepareItem(room, fixture);
            const QColor seen = room.draw().pixelColor(room.pixelOf(spots[i].place));
            EXPECT_GT(i % 2 ? seen.green() : seen.red(), 200) << i;
            EXPECT_LT(i % 2 ? seen.red() : seen.green(), 100) << i;
            const QImage ids = room.read(room.renderer.selectTexture, GL_RGBA_INTEGER);
            const QColor picked = ids.pixelColor(room.pixelOf(spots[i].place));
            // The id texture holds integers: red is the high byte of the item's id, green the low
            // byte, and blue the element counted from 1.
            EXPECT_EQ(picked.red() << 8 | picked.green(), 0x1234);
            EXPECT_EQ(picked.blue(), int(i) + 1);
        }
        EXPECT_EQ(gl.messages.join('\n'), "");
    };

    auto spot = hungFixture<MovingHeadRenderObject>(fixtureSpec(FIXTURE_MOVING_HEAD, TEMPLATE_SPOT));
    // The parameter is an rvalue reference, so std::move hands over no contents and spot can be
    // read in the same call, whatever the order of evaluation.
    check(std::move(spot), {{spot.firstElementWorld, spot.lensMatrix.mapVector({0, -1, 0})}});

    auto bar = hungFixture<MultiTiltRenderObject>(fixtureSpec(FIXTURE_MULTI_TILT, TEMPLATE_TILT_BAR), 3);
    std::vector<Spot> spots;
    for (const auto &axis : bar.tilts) {
        spots.push_back({axis.lensWorld, axis.lensMatrix.mapVector({0, -1, 0})});
    }
    check(std::move(bar), spots);

    FixtureTemplateSpec line = fixtureSpec(FIXTURE_STATIC, TEMPLATE_STRING);
    line.columns = 2;
    auto string = hungFixture<EmitterFixtureRenderObject>(line, 2);
    spots.clear();
    for (const FixtureElement &lens : string.lenses) {
        const QVector3D place =
            string.firstElementWorld + string.lensMatrix.mapVector(lens.cellPositions.at(0));
        spots.push_back({place, {0, -1, 0.1f}});
    }
    check(std::move(string), spots);
}

// The lenses of a ring wash lie in one place; each shows its light in its own ring alone.
TEST(ItemPicture, RingsOfOneLensKeepTheirColours)
{
    GlContext gl;
    HandRoom room(gl);
    room.renderer.renderData.renderOptions = Vis::HideAllBeams | Vis::HideProjIfNoBeam;
    auto wash = hungFixture<MovingHeadRenderObject>(fixtureSpec(FIXTURE_MOVING_HEAD, TEMPLATE_RINGS), 3);
    const std::vector<uint32_t> images = FixtureTemplate::modelPartIds(TEMPLATE_RINGS, 3, false);
    for (size_t ring = 0; ring < 3; ring++) {
        ElementState state;
        state.red = ring == 0;
        state.green = ring == 1;
        state.blue = ring == 2;
        // Each lens gets the image of its own ring, which confines its colour to that ring.
        state.goboSlot1 = images[ring];
        FixtureLevelState level;
        wash.lenses[ring].updateFromState(state, level, true);
    }
    showItem(room, wash);
    lookAt(room, {wash.firstElementWorld, wash.lensMatrix.mapVector({0, -0.5f, 0})});
    prepareItem(room, wash);
    const QImage picture = room.draw();
    for (int ring = 0; ring < 3; ring++) {
        // Aims at the middle of each ring's width: 1/6, 1/2 and 5/6 of the lens radius for the
        // three rings.
        const float radius = wash.lenses[0].lensRadius * (float(ring) + 0.5f) / 3;
        const QVector3D place = wash.firstElementWorld + wash.lensMatrix.mapVector({radius, 0, 0});
        const QColor seen = picture.pixelColor(room.pixelOf(place));
        const int colours[] = {seen.red(), seen.green(), seen.blue()};
        for (int colour = 0; colour < 3; colour++) {
            // Tests both ways at once: the ring's own colour has to pass 200 and the other two
            // must not.
            EXPECT_EQ(colours[colour] > 200, colour == ring) << ring << ' ' << colours[colour];
        }
    }
    EXPECT_EQ(gl.messages.join('\n'), "");
}

// The picture of a media server that is silent: its name, white on black.
TEST(ItemPicture, ScreensShowTheirMediaServer)
{
    GlContext gl;
    HandRoom room(gl);
    RoomObjectSpec spec = objectSpec(FORM_SHEET, {2, 2, 0.001f});
    spec.resourceName = "mp3";
    FormObject screen(5, spec);
    // The sheet stands on its position, so it covers heights 2 to 4 and its middle is at 3.
    screen.setPosition({0, 2, 0});
    screen.recomputeTransforms();
    showItem(room, screen);
    // Showing the screen requests the preview, so it is created and filled after that and before
    // the drawing.
    room.previews.createRequested();
    room.previews.refresh(gl);
    lookAt(room, {{0, 3, 0}, {0, 0, 4}});
    prepareItem(room, screen);

    const QImage picture = room.draw();
    EXPECT_LT(picture.pixelColor(room.pixelOf({0, 3.8f, 0})).lightness(), 10);
    int white = 0;
    // Samples a line through the name every 0.01, since a single sample could fall between two
    // letters.
    for (float x = -0.9f; x < 0.9f; x += 0.01f) {
        white += picture.pixelColor(room.pixelOf({x, 2.8f, 0})).lightness() > 200;
    }
    EXPECT_GT(white, 10);
    room.previews.releaseAll(gl);
    EXPECT_EQ(gl.messages.join('\n'), "");
}
