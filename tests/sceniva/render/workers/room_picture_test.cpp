// Whole frames of small rooms: what is seen in them, and what they ask of OpenGL.
#include <gtest/gtest.h>

#include "engine/personality/icons/icons.h"
#include "sceniva/scene/fixture/static_fixture_render_object.h"
#include "tests/sceniva/render/batch/stage_items.h"
#include "tests/support/sceniva/gl_calls.h"
#include "tests/support/sceniva/offscreen_view.h"
#include "tests/support/data_directory.h"
#include "tests/support/log_capture.h"

#include <QElapsedTimer>
#include <QThread>
#include <functional>

using namespace Vis;

namespace
{

// Holds one room and an off-screen view of it. A test adds items, changes them or the view's data,
// and then draws; what it checks is either the picture or the OpenGL calls behind it. The
// destructor adds a check to each test: the context must have had no messages.
class RoomPicture : public testing::Test
{
protected:
    RoomPicture() { lookFrom({0, 3, 8}, {0, 2, 0}, 40); }
    ~RoomPicture() override { EXPECT_EQ(view.messages.join('\n').toStdString(), ""); }

    void lookFrom(const QVector3D &eye, const QVector3D &target, float zoom)
    {
        view.data.camera = cameraLookingAt(eye, target, room->dimensions.y(), zoom);
    }

    // The reference is taken before the item moves into the room, as the pointer is empty
    // afterwards. The room owns the item from then on, so the reference is good for as long as the
    // room keeps it.
    RenderObject &add(std::unique_ptr<RenderObject> item, const QVector3D &place)
    {
        RenderObject &added = *item;
        item->setPosition(place);
        room->addItem(std::move(item));
        room->finishBuild(false);
        return added;
    }
    RenderObject &addBox(const QVector3D &size, const QVector3D &place)
    {
        return add(std::make_unique<FormObject>(++lastId, objectSpec(FORM_BOX, size)), place);
    }
    // It shines straight down.
    FixtureRenderObject &addSpot(const QVector3D &place,
                                 const FixtureTemplateSpec &spec = fixtureSpec(FIXTURE_STATIC, TEMPLATE_SPOT))
    {
        auto spot = std::make_unique<StaticFixtureRenderObject>(spec);
        // The lens has to be there before dim, which writes to lenses[0].
        spot->addLens(0, {LENS_SPOT, spec.lensSize}, {});
        HeadItemSpec head;
        head.id = spot->id = ++lastId;
        spot->update(head);
        dim(*spot, 1);
        return static_cast<FixtureRenderObject &>(add(std::move(spot), place));
    }
    static void dim(FixtureRenderObject &spot, float intensity)
    {
        // A fresh state leaves everything but the intensity at its default, so dimming also takes
        // back a gobo or an iris set earlier.
        ElementState state;
        state.intensity = intensity;
        FixtureLevelState level;
        spot.lenses[0].updateFromState(state, level, true);
    }

    QImage draw(RenderOptions options = {})
    {
        view.data.renderOptions = options;
        return view.draw();
    }
    // Maps a point of the room from -1 to 1 onto pixels, with y turned over because a picture
    // counts from the top: the middle of the view becomes 80, 80. The point must lie inside the
    // view, and the camera must still be the one the picture was drawn with.
    QRgb seen(const QImage &picture, const QVector3D &point) const
    {
        const QVector3D place = view.data.vpMatrix.map(point);
        return picture.pixel(int((place.x() + 1) / 2 * SIDE), int((1 - place.y()) / 2 * SIDE));
    }
    static int count(const QImage &picture, const auto &holds)
    {
        int pixels = 0;
        // One index runs through the rows: 165 is column 5 of row 1.
        for (int i = 0; i < SIDE * SIDE; i++)
            pixels += holds(picture.pixel(i % SIDE, i / SIDE));
        return pixels;
    }

    static constexpr int SIDE = 160;
    DataDirectory directory;
    LogCapture log;
    const std::shared_ptr<Room> room = std::make_shared<Room>();
    // Made from the room, so it has to be declared after it; it is also destroyed before it.
    OffscreenView view{room, {SIDE, SIDE}};
    uint32_t lastId = 0;
};

// Limits for grey values and colour differences from 0 to 255. The gap between them keeps small
// differences in rendering from deciding a test.
constexpr int BRIGHT = 60, DARK = 8;

} // namespace

TEST_F(RoomPicture, LightFollowsAFixtureThatIsTurned)
{
    // With the room dark, the light on the floor is the spot's own.
    view.data.roomBrightness = 0;
    FixtureRenderObject &spot = addSpot({0, 4, 0});
    EXPECT_GT(qGray(seen(draw(HideAllBeams), {0, 0, 0})), BRIGHT);

    // From a height of 4, a turn of 30 degrees moves the light by 4 * tan(30°), about 2.3, which
    // is the x looked at below.
    spot.setRotation({0, 0, 30});
    const QImage turned = draw(HideAllBeams);
    EXPECT_LT(qGray(seen(turned, {0, 0, 0})), DARK);
    EXPECT_GT(qGray(seen(turned, {2.3f, 0, 0})), BRIGHT);
}

TEST_F(RoomPicture, ShadowsAreSoftOrHardOrLeftOut)
{
    view.data.roomBrightness = 0;
    addSpot({0, 4, 0});
    addBox({8, 0.1f, 8}, {4, 2, 0}); // takes the right half of the beam, and has no corner in it
    // The eye is below the box, so that it doesn't hide the floor. The small z keeps the view from
    // being exactly vertical, where the direction of up would be undefined.
    lookFrom({0, 1.5f, 0.1f}, {0, 0, 0}, 12);
    const QImage hard = draw(HideAllBeams | NoSmoothShadows), soft = draw(HideAllBeams);
    const int full = qGray(seen(hard, {-0.12f, 0, 0}));
    // Pixels at the edge of the shadow: with a full value of 200 these are the greys from 9 to
    // 179.
    const auto halfLit = [full](QRgb pixel) { return qGray(pixel) > DARK && qGray(pixel) < full * 9 / 10; };
    EXPECT_GT(full, BRIGHT);
    // A hard edge may take less than one pixel per row on average, while a soft one has to take
    // more than five.
    EXPECT_LT(count(hard, halfLit), SIDE);
    EXPECT_GT(count(soft, halfLit), 5 * SIDE);
    EXPECT_LT(qGray(seen(soft, {0.12f, 0, 0})), DARK);
    EXPECT_GT(qGray(seen(draw(HideAllBeams | NoShadows), {0.12f, 0, 0})), BRIGHT);
}

TEST_F(RoomPicture, EdgesAreSmoothedUnlessThatIsOff)
{
    addBox({1, 1, 1}, {0, 2, 0}).colourOverride = {1, 0, 0};
    // The box is pure red and has no green of its own, so a reddish pixel with some green is a
    // blend of box and background.
    const auto mixed = [](QRgb pixel) { return qRed(pixel) > qGreen(pixel) + DARK && qGreen(pixel) > 0; };
    EXPECT_EQ(count(draw(NoBlurEdges), mixed), 0);
    EXPECT_GT(count(draw(), mixed), 50);
}

TEST_F(RoomPicture, SelectedFixturesGlowUnlessThatIsOff)
{
    FixtureRenderObject &spot = addSpot({0, 2, 4});
    // The lamp is dark, so that its light can't be taken for the glow.
    dim(spot, 0);
    const auto red = [](QRgb pixel) { return qRed(pixel) > qGreen(pixel) + BRIGHT; };
    room->hasConsoleSelection = true;
    // A selection in the room alone marks nothing; the fixture needs its own flags as well.
    EXPECT_EQ(count(draw(), red), 0);
    spot.RenderElement::selectionFlags = ELEMENT_SELECTED | ELEMENT_ACTIVE;
    EXPECT_GT(count(draw(), red), 50);
    EXPECT_EQ(count(draw(NoSelectionHighlight), red), 0);
}

// The room says so for one tick only, and a frame may take longer.
TEST_F(RoomPicture, WhatIsMovedOutOfTheRoomIsNotCutOff)
{
    RenderObject &box = addBox({1, 1, 1}, {0, 0, 0});
    box.colourOverride = {1, 0, 0};
    room->changedSinceTick = false;
    lookFrom({0, 0.5f, 50}, {0, 0.5f, 0}, 20);
    // Drawn once with the box at its old place, so that anything kept from this frame would be out
    // of date for the next.
    draw();
    // Now the box is 5 from the eye instead of 50, and changedSinceTick was cleared before it
    // moved.
    box.setPosition({0, 0, 45});
    box.recomputeTransforms();
    const QRgb middle = draw().pixel(SIDE / 2, SIDE / 2 - 10);
    EXPECT_GT(qRed(middle), qGreen(middle) + BRIGHT);
}

TEST_F(RoomPicture, ABrokenPictureAndAFixtureWithoutSizesSpoilNothing)
{
    directory.write("show/bitmaps/broken.png", "no picture");
    RoomObjectSpec sheet = objectSpec(FORM_SHEET, {1, 1, 0.001f});
    sheet.resourceName = "broken.png";
    add(std::make_unique<FormObject>(++lastId, sheet), {2, 1, 0});
    // This spec has nothing filled in, unlike the default one of addSpot.
    addSpot({0, 4, 0}, FixtureTemplateSpec());
    const QImage picture = draw();
    // The file is no picture, and that may be logged just once.
    EXPECT_EQ(log.lines().filter("Failed to load texture file").size(), 1);
    EXPECT_GT(qGray(seen(picture, {2, 1.5f, 0})), BRIGHT) << "a blank sheet";
    EXPECT_GT(qGray(seen(picture, {-2, 0, 0})), DARK) << "the floor";
}

TEST_F(RoomPicture, ARigOfTwiceTheSizeTakesTwiceTheDraws)
{
    constexpr int HEADS = 8;
    int draws[2];
    // The second row joins the first, so 8 heads and 8 boxes are counted first and 16 of each
    // after that.
    for (int row = 0; row < 2; row++) {
        for (int i = 0; i < HEADS; i++) {
            const QVector3D floor(float(3 * i), 0, float(3 * row));
            addSpot(floor + QVector3D(0, 4, 0));
            addBox({0.5f, 0.5f, 0.5f}, floor);
        }
        draw(FixturesCastShadows);
        const GlCalls calls(view.functions());
        // The first draw after a change also does work that isn't repeated, so the calls are
        // counted on a second frame.
        view.drawAgain(view.renderer);
        draws[row] = calls.allDraws();
    }
    EXPECT_GT(draws[1], draws[0]);
    // Work done for each pair of light and box would grow from 64 to 256 and fail here, while 100
    // draws may become 200.
    EXPECT_LE(draws[1], 2 * draws[0]);
}

TEST_F(RoomPicture, AShadowMapIsDrawnAgainWhenItsLightOrWhatStandsInItMoves)
{
    // The near box stands in the beam and the far one beside it, so just the near one should
    // matter to the shadow map.
    RenderObject &near = addBox({0.5f, 0.5f, 0.5f}, {0, 1, 0}), &far = addBox({1, 1, 1}, {4, 0, 0});
    FixtureRenderObject &spot = addSpot({0, 4, 0});
    draw();
    const auto mapDraws = [this] {
        const GlCalls calls(view.functions());
        view.drawAgain(view.renderer);
        // On a map, count tells whether the program drew at all, 0 or 1, and not how often.
        return calls.draws.count(view.worker.programs().program(PROGRAM_SHADOW_MAP));
    };
    EXPECT_EQ(mapDraws(), 0u);
    // Neither a change of brightness nor a box outside the beam alters what the light's map holds.
    dim(spot, 0.5f);
    far.setPosition({4, 1, 0});
    EXPECT_EQ(mapDraws(), 0u);
    near.setPosition({0.1f, 1, 0});
    EXPECT_EQ(mapDraws(), 1u);
    spot.setRotation({0, 0, 10});
    EXPECT_EQ(mapDraws(), 1u);
}

TEST_F(RoomPicture, AFrameBreaksOffWhenItsViewCloses)
{
    for (const float x : {-2.0f, 0.0f, 2.0f}) {
        addSpot({x, 4, 0});
    }
    draw();
    GlCalls calls(view.functions());
    const auto program = [this](ShaderProgram index) { return view.worker.programs().program(index); };
    calls.passEnded = [&](GLuint ended) {
        // Once set, the flag has to stay set: without the first half, the end of a pass of another
        // program would clear it again.
        view.worker.stopped = view.worker.stopped || ended == program(PROGRAM_GOBO);
    };
    view.drawAgain(view.renderer);
    // Three spots are lit, but the frame must stop after the first gobo pass, before the beams and
    // their merge.
    EXPECT_EQ(calls.draws[program(PROGRAM_GOBO)], 1);
    EXPECT_EQ(calls.draws[program(PROGRAM_BEAM_SHADOWS)], 0);
    EXPECT_EQ(calls.draws[program(PROGRAM_BEAM_MERGE)], 0);
}

TEST_F(RoomPicture, AFrameWithoutAChangeUploadsOnlyTheDriftOfTheHaze)
{
    addBox({1, 1, 1}, {0, 0, 0});
    addSpot({0, 4, 0});
    FixtureRenderObject &fading = addSpot({2, 4, 0});
    draw();
    // The first renderer has drawn this fixture lit and the other one hasn't, so the two come from
    // different pasts to the same state.
    dim(fading, 0); // a view's other renderer never sees it lit
    RoomRenderer other;
    view.worker.initialiseRendererGL3(&other);
    for (const bool lines : {false, true}) {
        view.data.wireframeAlt = lines;
        // Both renderers draw once in the new mode before counting starts, so that the uploads of
        // the switch are over.
        draw();
        view.drawAgain(other);
        const GlCalls calls(view.functions());
        view.drawAgain(view.renderer);
        view.drawAgain(other);
        // One such block for each of the two renderers, and nothing else.
        EXPECT_EQ(calls.bufferBytes, 2 * sizeof(StaticBeamBlock));
        EXPECT_EQ(calls.setUps, 0);
    }
    view.worker.shutdownRendererGL3(&other);
}

// As in a view, with two renderers that take turns.
TEST_F(RoomPicture, IsDrawnAgainWhenSomethingInItChanges)
{
    RenderObject &box = addBox({1, 1, 1}, {2, 0, 0});
    FixtureRenderObject &spot = addSpot({0, 4, 0});
    RoomRenderer second;
    second.rendererId = 1;
    view.worker.initialiseRendererGL3(&second);
    RoomRenderer *const renderers[] = {&view.renderer, &second};
    uint32_t next = 0;
    int frames = 0;
    // The view's usual way of drawing is replaced by renderNewsGL3, which may decide that there is
    // nothing new to draw.
    QObject::disconnect(&view.prepare, nullptr, &view.worker, nullptr);
    QObject::connect(&view.prepare, &PrepareWorker::donePreparingForRenderGL3, &view.worker,
                     &RenderWorker::renderNewsGL3);
    // The turn passes to the other renderer just when a frame was really drawn; a request without
    // news leaves it where it was.
    QObject::connect(&view.worker, &RenderWorker::doneRendering, [&](uint id) {
        next = 1 - id;
        frames++;
    });
    // Returns how many of the requests led to a frame.
    const auto framesOf = [&](int requests) {
        frames = 0;
        for (int i = 0; i < requests; i++) {
            view.data.recompute = true;
            view.prepare.prepareForRenderGL3(renderers[next], &view.data, false);
        }
        return frames;
    };
    // Kept outside the lambda so that changes add up: the iris is set while the gobo is still in
    // place.
    ElementState state;
    const auto show = [&] {
        FixtureLevelState level;
        spot.lenses[0].updateFromState(state, level, true);
    };
    RenderData &data = view.data;
    data.renderOptions = HideAllBeams; // without haze
    // One request for each renderer, so that neither starts with an empty picture.
    framesOf(2);

    // The rows build on each other and their order matters: a position is tracked before it is
    // lost, and "light" takes back what "wires" did.
    const struct {
        const char *name;
        std::function<void()> change;
    } changes[] = {
        {"camera", [&] { data.camera.yaw += 1; }},
        {"size",
         [&] {
             data.viewSize = {100, 90};
         }},
        {"options", [&] { data.renderOptions |= NoBlurEdges; }},
        {"brightness of the room", [&] { data.roomBrightness = 0.3f; }},
        {"brightness of the beams", [&] { data.beamBrightness = 0.3f; }},
        {"level", [&] { state.intensity = 0.5f, show(); }},
        {"gobo", [&] { state.goboSlot1 = TEXTURE_WALL_BACK, show(); }},
        {"iris", [&] { state.iris = 0.5f, show(); }},
        {"blade", [&] { state.framing[0] = 0.5f, show(); }},
        {"fixture",
         [&] {
             spot.setPosition({0, 4, 1});
         }},
        {"darkness", [&] { state.intensity = 0, show(); }},
        {"selected fixture", [&] { spot.RenderElement::selectionFlags = ELEMENT_SELECTED; }},
        {"selection", [&] { room->hasConsoleSelection = true; }},
        {"object",
         [&] {
             box.setPosition({1, 0, 0});
         }},
        {"lit object",
         [&] {
             box.colourOverride = {1, 0, 0};
         }},
        {"new object",
         [&] {
             addBox({1, 1, 1}, {-2, 0, 0});
         }},
        {"datum",
         [&] {
             room->setDimensionsAndDatum(room->dimensions, {0, 0, 1});
         }},
        {"tracked position", [&] { room->trackedPositions[3].active = true; }},
        {"lost position", [&] { room->trackedPositions[3].stale = true; }},
        {"tracker zone", [&] { room->trackerZones[9].typeCode = FORM_BOX; }},
        {"image", [&] { view.worker.textureStore.requestTexture(":/colours/red.png"); }},
        {"media server", [&] { view.worker.mediaPreviews.request(3); }},
        {"media server that a snapshot met first",
         [&] {
             // The snapshot's own renderer runs between the request and the view's next frame. It
             // must not use up the news that the view still has to show.
             view.worker.mediaPreviews.request(4);
             const auto snapshot = std::make_shared<RoomRenderer>();
             view.worker.initialiseRendererGL3(snapshot.get());
             view.prepare.prepareForSnapshotGL3(snapshot, &data, false, {});
             view.worker.doSnapshotGL3(snapshot, false, {icon_id_of(ICON_USER_SNAPSHOTS, 7), 0});
         }},
        {"tuned renderer", [&] { view.worker.updateRenderConfigFloat(ConfigFloat::BeamTextureSizeScale); }},
        {"wires", [&] { data.wireframeAlt = true; }},
        {"light", [&] { data.wireframeAlt = false; }},
    };
    for (const auto &[name, change] : changes) {
        // Without a change no request may draw. After one, three requests have to give exactly one
        // frame, and not one for each renderer.
        EXPECT_EQ(framesOf(2), 0) << "before: " << name;
        change();
        EXPECT_EQ(framesOf(3), 1) << name;
    }

    data.focusLine.active = true;
    EXPECT_EQ(framesOf(3), 3) << "its dashes move";
    data.focusLine.active = false;
    // Switching the line off is a change of its own and takes one last frame to remove it.
    EXPECT_EQ(framesOf(3), 1);

    state = {};
    state.strobeRate = 5;
    show();
    framesOf(1);
    // After a frame, next names the renderer whose turn it is, so 1 - next is the one that has
    // just drawn.
    EXPECT_TRUE(renderers[1 - next]->strobes);

    state.strobeRate = 0;
    show();
    // Brings the beams back, and with them the haze that the options above had kept out.
    data.renderOptions = {};
    framesOf(1);
    QElapsedTimer timer;
    // Asks once per millisecond until a request draws, for a minute at most. If time runs out,
    // frames is 0 and the check below fails.
    for (timer.start(); !framesOf(1) && timer.elapsed() < 60000; QThread::msleep(1)) {
    }
    EXPECT_EQ(frames, 1) << "the haze drifts on after a pause";
    view.worker.shutdownRendererGL3(&second);
}

// As when another show is loaded. A batch that meets an item of another kind reads beyond it.
TEST_F(RoomPicture, AnItemMayBecomeAnotherAtAnyTime)
{
    view.worker.stopped = true; // frames are only prepared
    std::atomic<int> changes = 0;
    // Changes the room 200 times from a second thread while this one prepares frames. It uses the
    // locals by reference, so it has to be waited for before they go.
    const std::unique_ptr<QThread> changer(QThread::create([&] {
        while (changes < 200) {
            // A failed attempt isn't counted; the loop tries again until it holds the room's lock.
            if (!room->mutex.tryLock())
                continue;
            // Each new item gets number 1 again, so that a box and a spot can follow one another
            // under the same number.
            lastId = 0;
            if (room->version % 2)
                addBox({1, 1, 1}, {});
            else
                addSpot({});
            room->mutex.unlock();
            changes++;
            // Sleeps without the lock, which gives the preparing thread a chance to take it.
            QThread::usleep(50);
        }
    }));
    changer->start();
    // No result is compared: the test is that preparing gets through whatever item it meets.
    while (!changer->isFinished())
        view.prepare.prepareForRenderGL3(&view.renderer, &view.data, false);
    changer->wait();
}
