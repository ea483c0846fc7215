/*
 * Runs real views with their rendering, feeds them made-up mouse and wheel events, and passes
 * cameras between them by way of the settings and WidgetParamStore. A test emits
 * roomHasBeenUpdated on a shared Room and lets runUntil process events until signals such as
 * prepareRenderGL3 and frameSwapped have been counted. How long a frame takes isn't known, so the
 * tests wait for conditions and not for fixed times. Reading a picture back needs a GlTurn. The
 * DataDirectory is made before the views and so outlives them.
 */
#include <future>
#include <gtest/gtest.h>

#include "engine/personality/icons/icons.h"
#include "sceniva/render/gl_turn.h"
#include "sceniva/render/prepare/camera.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/shell/view/view.h"
#include "sceniva/shell/view/widget_param_store.h"
#include "tests/support/data_directory.h"
#include "tests/support/log_capture.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QMouseEvent>
#include <QThread>
#include <QWheelEvent>
#include <algorithm>
#include <thread>
#include <vector>

using namespace Vis;

static bool runUntil(const auto &condition)
{
    QElapsedTimer timer;
    // Events are processed before each check, so a condition may emit a signal itself and see the
    // effect on a later pass. After a minute it gives up with false, and a view that hangs in this
    // way fails the test instead of blocking it.
    for (timer.start(); timer.elapsed() < 60000; QThread::msleep(5)) {
        QApplication::processEvents();
        if (condition())
            return true;
    }
    return false;
}

// Sends no release, so the button counts as held until the next press. The move names no button as
// its cause, only the one held, as Qt does for real moves.
static void drag(View &view, QPoint from, QPoint to, Qt::MouseButton button = Qt::LeftButton,
                 Qt::KeyboardModifiers modifiers = Qt::NoModifier)
{
    QMouseEvent press(QEvent::MouseButtonPress, from, button, button, modifiers);
    QApplication::sendEvent(&view, &press);
    QMouseEvent move(QEvent::MouseMove, to, Qt::NoButton, button, modifiers);
    QApplication::sendEvent(&view, &move);
}

static void wheel(View &view, int notches, Qt::KeyboardModifiers modifiers = Qt::NoModifier)
{
    // Qt counts the wheel in eighths of a degree; 120 is one notch of 15 degrees.
    QWheelEvent event(QPointF(5, 5), QPointF(5, 5), {}, {0, notches * 120}, Qt::NoButton, modifiers,
                      Qt::NoScrollPhase, false);
    QApplication::sendEvent(&view, &event);
}

TEST(View, ItsRenderersTakeTurnsWhileItCanBeSeen)
{
    DataDirectory directory;
    LogCapture log;
    const auto room = std::make_shared<Room>();
    std::vector<uint32_t> renderers;
    {
        // The scope ends the view before the log is read, so messages from its destruction are
        // checked too.
        View view(room);
        QObject::connect(&view, &View::prepareRenderGL3,
                         [&](RoomRenderer *renderer) { renderers.push_back(renderer->rendererId); });
        view.resize(160, 120);
        emit room->roomHasBeenUpdated();
        EXPECT_TRUE(renderers.empty());
        view.show();
        ASSERT_TRUE(runUntil([&] {
            // Switches between 1 and 0.5 with the number of frames so far, so there is something
            // new to draw after each frame. With a constant value the view would rest before the
            // fourth.
            view.setRoomBrightness(renderers.size() % 2 ? 1 : 0.5f); // nothing new, no frame
            emit room->roomHasBeenUpdated();
            return renderers.size() >= 4;
        }));
        for (size_t i = 0; i < renderers.size(); i++)
            EXPECT_EQ(renderers[i], i % 2) << i;
        // A frame that was asked for isn't drawn yet.
        EXPECT_TRUE(runUntil([&] {
            emit room->roomHasBeenUpdated();
            // Held for this pass only, so drawing can go on while runUntil processes events and
            // sleeps.
            const GlTurn turn;
            return view.grabFramebuffer().pixel(80, 60) != qRgb(0, 0, 0); // the rear wall
        }));
        EXPECT_TRUE(view.openGlReport().contains("GL_MAX_UNIFORM_BLOCK_SIZE="));

        view.showMinimized();
        const size_t whenMinimised = renderers.size();
        // Gives the minimised window 400 ms of updates, in which no frame may be prepared.
        for (int i = 0; i < 40; i++, QThread::msleep(10)) {
            emit room->roomHasBeenUpdated();
            QApplication::processEvents();
        }
        EXPECT_EQ(renderers.size(), whenMinimised);
        view.showNormal();
        EXPECT_TRUE(runUntil([&] { return renderers.size() > whenMinimised; }));

        view.hide();
        const size_t before = renderers.size();
        emit room->roomHasBeenUpdated();
        QApplication::processEvents();
        EXPECT_EQ(renderers.size(), before);
    }
    // A line that starts with none of these fails the test, so a new message of the view has to be
    // entered here if it is to be allowed.
    const QStringList harmless = {"Visualiser View", "Using ",
                                  // The machine may be busy:
                                  "waitForGUI() has waited", "Prepare thread timed out",
                                  "Render thread timed out"};
    for (const QString &line : log.lines())
        EXPECT_TRUE(std::any_of(harmless.begin(), harmless.end(), [&](const QString &start) {
            return line.startsWith(start);
        })) << line.toStdString();
}

TEST(View, RestsWhileNothingChangesAndThenShowsTheLastPicture)
{
    DataDirectory directory;
    const auto room = std::make_shared<Room>();
    View view(room);
    int requests = 0, repaints = 0;
    QObject::connect(&view, &View::prepareRenderGL3, [&] { requests++; });
    // A repaint starts the count again, so requests tells how often a frame was prepared since the
    // last picture.
    QObject::connect(&view, &View::frameSwapped, [&] {
        repaints++;
        requests = 0;
    });
    // The view rests once ten frames in a row were prepared without a repaint. Preparing goes on
    // meanwhile; it is the drawing that stops.
    const auto rests = [&] {
        return runUntil([&] {
            emit room->roomHasBeenUpdated();
            return requests >= 10;
        });
    };
    view.resize(160, 120);
    view.show();
    ASSERT_TRUE(runUntil([&] {
        emit room->roomHasBeenUpdated();
        return repaints >= 1;
    }));
    int lit = 0;
    for (const float brightness : {1.0f, 0.0f, 1.0f, 0.0f}) {
        view.setRoomBrightness(brightness);
        // Drops the requests counted at the former brightness, which could otherwise pass for rest
        // before the new picture is there.
        requests = 0;
        ASSERT_TRUE(rests());
        const GlTurn turn;
        const int wall = qGray(view.grabFramebuffer().pixel(80, 60));
        // The first pass sets the grey value that the third has to reach again. At brightness 0
        // the wall must be black, so a picture left over from the pass before is noticed.
        lit = std::max(lit, wall);
        EXPECT_EQ(wall, brightness > 0 ? lit : 0);
    }
    // Without this a view that draws nothing but black would pass the loop.
    EXPECT_GT(lit, 0);

    repaints = 0;
    // No roomHasBeenUpdated is emitted from here on, so the repaint can come only from the change
    // of the camera.
    view.setAzimuth(10);
    EXPECT_TRUE(runUntil([&] { return repaints > 0; })) << "the camera needs no update of the room";
}

// Else the images of the show before stay in the beams.
TEST(View, LoadsTheImagesOfAShowThatComesWhileAFrameIsDrawn)
{
    DataDirectory directory;
    const auto room = std::make_shared<Room>();
    View view(room);
    std::vector<bool> resets;
    QObject::connect(&view, &View::prepareRenderGL3, [&](RoomRenderer *, RenderData *, bool hasRoomReset) {
        resets.push_back(hasRoomReset);
        // Comes while the first frame is being prepared with its own reset. If the view cleared
        // its mark only after that frame, this second reset would be lost and the result would be
        // true, false, false.
        if (resets.size() == 1)
            emit room->roomHasBeenCreated();
    });
    view.resize(160, 120);
    view.show();
    ASSERT_TRUE(runUntil([&] {
        emit room->roomHasBeenUpdated();
        return resets.size() >= 3;
    }));
    EXPECT_EQ(resets, (std::vector<bool>{true, true, false}));
}

// The display of the tests has no GPU.
TEST(View, WithoutAGpuNothingIsDrawnOutOfTurnAndTheWindowGoesOnAnswering)
{
    DataDirectory directory;
    const auto room = std::make_shared<Room>();
    View view(room);
    int frames = 0, repaints = 0;
    float brightness = 0.1f;
    QObject::connect(&view, &View::prepareRenderGL3, [&] { frames++; });
    QObject::connect(&view, &View::frameSwapped, [&] { repaints++; });
    // Each frame brings its own repaint. More of them would only keep the render thread from its turn.
    const auto drawsOn = [&] {
        // Rises by 0.001 with each pass, so the picture is never the same twice.
        view.setRoomBrightness(brightness += 0.001f); // nothing new, no frame
        emit room->roomHasBeenUpdated();
        return frames >= 3 && repaints >= 2;
    };
    view.resize(160, 120);
    view.show();
    ASSERT_TRUE(runUntil(drawsOn));

    // It lets go by itself: a window that something uncovers meanwhile has to wait for its turn.
    std::promise<void> taken, done;
    // Atomic because the other thread clears it while this one reads it.
    std::atomic<bool> held = true;
    std::thread other([&] {
        const GlTurn turn;
        taken.set_value();
        // The limit keeps a view that waits for the turn from blocking the test for good: after a
        // minute the thread clears held and then gives up the turn, so the check after repaint
        // fails instead.
        done.get_future().wait_for(std::chrono::seconds(60));
        held = false;
    });
    // Without this wait the view could repaint before the other thread has the turn, and the test
    // would show nothing.
    taken.get_future().wait();
    frames = repaints = 0;
    view.repaint();
    EXPECT_TRUE(held) << "the repaint is put off";
    for (int pass = 0; pass < 50 && held; pass++, QThread::msleep(5)) {
        EXPECT_EQ(repaints, 0);
        EXPECT_LE(frames, 2); // may be prepared
        // Goes on asking for frames as a running show would, while the turn is still taken. Its
        // result doesn't matter here.
        drawsOn();
        view.update();
        QApplication::processEvents();
    }
    // Has to come before join, which would otherwise wait until the thread's minute is over.
    done.set_value();
    other.join();
    // At most two frames were counted while the turn was taken, so reaching three needs a new one.
    EXPECT_TRUE(runUntil(drawsOn));
}

TEST(View, TheMouseMovesTheCamera)
{
    DataDirectory directory;
    View view(std::make_shared<Room>());
    const OrbitCamera start = view.camera();

    drag(view, {50, 50}, {40, 70});
    // The mouse went 10 pixels to the left and 20 down. At a tenth of a degree for each pixel,
    // with the sign turned round, that is +1 and -2.
    EXPECT_FLOAT_EQ(view.camera().azimuth, 1);
    EXPECT_FLOAT_EQ(view.camera().elevation, -2);
    drag(view, {50, 50}, {50, 40}, Qt::RightButton);
    // Ten pixels up with the right button bring the camera 0.3 closer, and distance rises as it is
    // negative.
    EXPECT_FLOAT_EQ(view.camera().distance, start.distance + 0.3f);
    wheel(view, 1);
    EXPECT_NEAR(view.camera().distance, start.distance + 0.3f + 2.6666667f, 1e-4);
    wheel(view, 1, Qt::ShiftModifier);
    EXPECT_NEAR(view.camera().zoom, 7.615685f, 1e-5);
    drag(view, {50, 50}, {50, 40}, Qt::LeftButton, Qt::ShiftModifier);
    EXPECT_GT(view.camera().target.y(), start.target.y()); // the stage goes up with the mouse

    // From here on the mouse selects, so neither the drag nor the wheel may move the camera.
    const OrbitCamera moved = view.camera();
    view.setSelectMode(SelectMode::Fixtures);
    QPoint picked;
    QObject::connect(&view, &View::requestSelectItemAtPos, [&](QPoint pos) { picked = pos; });
    drag(view, {50, 60}, {10, 10});
    wheel(view, 3);
    EXPECT_EQ(view.camera().azimuth, moved.azimuth);
    EXPECT_EQ(view.camera().distance, moved.distance);
    // The place of the press is reported, not the end of the drag, and in pixels of the device
    // rather than of the widget.
    EXPECT_EQ(picked, QPoint(50, 60) * view.devicePixelRatioF());
}

TEST(View, AProjectionRemembersItsCameraAndAPresetIsLeftWhereItWas)
{
    DataDirectory directory;
    const auto settings = vis_settings();
    View view(std::make_shared<Room>());
    view.connectSettings(settings.get(), true);
    view.setAzimuth(30);
    settings->setProjection(PROJECTION_FREE);
    // The free projection starts with a camera of its own and doesn't take over the 30 degrees of
    // the perspective one.
    EXPECT_FLOAT_EQ(view.camera().azimuth, -20);
    view.setAzimuth(50);

    settings->setProjection(PROJECTION_TOP);
    EXPECT_FLOAT_EQ(view.camera().elevation, -90);
    drag(view, {50, 50}, {50, 40});
    // Dragging in a preset changes to the free projection and starts from the preset's camera:
    // azimuth 0 instead of the 50 set before, and elevation -90 + 1 = -89 for ten pixels up.
    EXPECT_EQ(settings->projection(), PROJECTION_FREE);
    EXPECT_EQ(view.projection(), PROJECTION_FREE);
    EXPECT_FLOAT_EQ(view.camera().azimuth, 0);
    EXPECT_FLOAT_EQ(view.camera().elevation, -89);

    settings->setProjection(PROJECTION_PERSPECTIVE);
    // The drag has replaced the free camera, but the perspective one still has its 30 degrees.
    EXPECT_FLOAT_EQ(view.camera().azimuth, 30);
    settings->setProjection(PROJECTION_FREE);
    EXPECT_FLOAT_EQ(view.camera().elevation, -89);

    settings->setProjection(PROJECTION_TOP);
    // A reset acts on the projection that is shown: the top view stays at -90, while the free one
    // goes from -89 back to 0.
    emit settings->resetCamera();
    EXPECT_FLOAT_EQ(view.camera().elevation, -90);
    settings->setProjection(PROJECTION_FREE);
    emit settings->resetCamera();
    EXPECT_FLOAT_EQ(view.camera().elevation, 0);
    EXPECT_LT(view.camera().distance, 0);
    settings->setProjection(PROJECTION_TOP);
    View later(std::make_shared<Room>());
    later.connectSettings(settings.get(), true);
    // A view that is connected later takes the projection that the settings hold by then.
    EXPECT_EQ(later.projection(), PROJECTION_TOP);
}

TEST(View, ShowsTheWholeRoomWhereverItsDatumLies)
{
    DataDirectory directory;
    const auto room = std::make_shared<Room>();
    const QVector3D size(20, 6, 10), middle(3, 1, -2);
    room->setDimensionsAndDatum(size, middle);
    View view(room);
    view.resize(40, 30);
    view.show();
    // Compares the camera with one fitted to the same frame's room. The two positions must differ
    // by just the datum, such as (3, 1, -2), so the room stays whole in the picture wherever its
    // datum is. Updates are emitted as the change reaches the frame data later.
    const auto looksAt = [&](const QVector3D &datum) {
        return runUntil([&] {
            emit room->roomHasBeenUpdated();
            const CameraParams whole = fitCameraToRoom(view.frameData());
            return (view.frameData().camera.position - whole.position - datum).length() < 1e-4f;
        });
    };
    EXPECT_TRUE(looksAt(middle));
    room->setDimensionsAndDatum(size, {});
    EXPECT_TRUE(looksAt({}));
    room->setDimensionsAndDatum(size, middle);
    // Turns the camera away first, so the reset has something to undo.
    view.adjustAzimuth(30);
    view.resetCameraViews();
    EXPECT_TRUE(looksAt(middle));
}

TEST(View, TakesItsParametersFromTheSettings)
{
    DataDirectory directory;
    const auto settings = vis_settings();
    View view(std::make_shared<Room>());
    view.connectSettings(settings.get(), true);
    QString source;
    QObject::connect(&view, &View::sourceNameChanged, [&](const QString &name) { source = name; });
    settings->setRenderOptions(NoShadows);
    settings->setSource(SOURCE_NEXT_GO);
    EXPECT_EQ(view.frameData().renderOptions, settings->renderOptions());
    EXPECT_EQ(source, "Next GO");

    view.setCalibrationRectangleData({1, 2, 3}, 10, 20, 30, 7, 4);
    // A size of zero doesn't replace the one before: 7 and 4 remain.
    view.setCalibrationRectangleData({1, 2, 3}, 10, 20, 30, 0, 0);
    EXPECT_FLOAT_EQ(view.frameData().calibrationRectangle.length, 7);
    EXPECT_FLOAT_EQ(view.frameData().calibrationRectangle.width, 4);
}

TEST(View, DrawsInSmallStepsForFifteenFramesWhenTheWindowIsSlow)
{
    DataDirectory directory;
    const auto room = std::make_shared<Room>();
    View view(room);
    int frames = 0, resets = 0, framesThen = 0;
    QObject::connect(&view, &View::prepareRenderGL3, [&] { frames++; });
    QObject::connect(&view, &View::resetReduceGPUQueue, [&] {
        // Remembers how many frames had been prepared when the signal came.
        resets++;
        framesThen = frames;
    });
    view.resize(40, 30);
    view.setSlowGUIThread();
    view.show();
    ASSERT_TRUE(runUntil([&] {
        emit room->roomHasBeenUpdated();
        // Goes beyond the 17 allowed below, so a signal that comes too late still shows up as a
        // wrong count.
        return frames >= 18;
    }));
    EXPECT_EQ(resets, 1);
    EXPECT_GE(framesThen, 15);
    EXPECT_LE(framesThen, 17);
}

// The parameter says whether the view follows the settings. The DMX camera has to work either way,
// but the settings may learn of it only if the view follows them.
class DmxCamera : public testing::TestWithParam<bool>
{
};

INSTANTIATE_TEST_SUITE_P(View, DmxCamera, testing::Bool());

TEST_P(DmxCamera, TakesAViewOverAndGivesItBack)
{
    const bool followsSettings = GetParam();
    DataDirectory directory;
    const auto settings = vis_settings();
    const auto room = std::make_shared<Room>();
    View view(room);
    view.connectSettings(settings.get(), followsSettings);
    view.resize(40, 30);
    view.show();
    view.setAzimuth(30);
    const float distance = view.camera().distance;
    const auto framesUntil = [&](ProjectionType projection) {
        return runUntil([&] {
            emit room->roomHasBeenUpdated();
            return view.projection() == projection;
        });
    };
    const auto steer = [&](bool active) {
        // Sets the camera up as a whole under the room's mutex, so no reader that takes the mutex
        // sees it active with half of its values.
        const QMutexLocker lock(&room->mutex);
        room->setDmxCamera(7, CAMERA_GENERIC_TARGET);
        DmxCameraState &camera = *room->findDmxCamera(7);
        camera.active = active;
        camera.mode = CAMERA_ORBIT;
        camera.fieldOfView = 33;
        camera.paramA = 0.7f;
    };
    steer(true);
    ASSERT_TRUE(framesUntil(PROJECTION_DMX_PERSPECTIVE));
    EXPECT_EQ(settings->isDMXCameraEnabled(), followsSettings);
    // The field of view arrives as the zoom, and paramA as the brightness of the room.
    EXPECT_FLOAT_EQ(view.frameData().camera.zoom, 33);
    EXPECT_FLOAT_EQ(view.frameData().roomBrightness, 0.7f);
    wheel(view, 1);
    // The view's own camera waits unchanged behind the DMX camera, to be shown again when that
    // lets go.
    EXPECT_FLOAT_EQ(view.camera().azimuth, 30);

    steer(false);
    ASSERT_TRUE(framesUntil(PROJECTION_PERSPECTIVE));
    EXPECT_FALSE(settings->isDMXCameraEnabled());
    EXPECT_FLOAT_EQ(view.frameData().camera.zoom, DEFAULT_ZOOM);
    EXPECT_FLOAT_EQ(view.camera().azimuth, 30);
    wheel(view, 1);
    // The wheel works again after the DMX camera has gone, and moves the view closer than it was
    // at the start.
    EXPECT_GT(view.camera().distance, distance);
}

TEST(View, MakesTheIconsThatConsolesAskFor)
{
    DataDirectory directory;
    const auto room = std::make_shared<Room>();
    View view(room);
    bool ready = false;
    QObject::connect(&view, &View::finishedInitialising, [&] { ready = true; });
    view.resize(40, 30);
    view.show();
    // The snapshot is requested only once the view has finished initialising. No update of the
    // room follows, so the icon has to be made without one.
    ASSERT_TRUE(runUntil([&] { return ready; }));
    const uint32_t icon = icon_id_of(ICON_USER_SNAPSHOTS, 7);
    room->requestSnapShot(icon, 0);
    EXPECT_TRUE(runUntil([&] { return directory.has("show/icons/" + icon_file_base_name(icon)); }));
}

// Its workers may be anywhere by then.
TEST(View, CanGoAtAnyTime)
{
    DataDirectory directory;
    LogCapture log;
    const auto room = std::make_shared<Room>();
    // With 0 the view goes right after it was shown, with 1 and 4 in the midst of its frames.
    for (const int frames : {0, 1, 4}) {
        View view(room);
        int asked = 0;
        QObject::connect(&view, &View::prepareRenderGL3, [&] { asked++; });
        view.resize(40, 30);
        view.show();
        EXPECT_TRUE(runUntil([&] {
            emit room->roomHasBeenUpdated();
            // Each frame makes the window one pixel wider, so changes of size fall among the
            // frames.
            view.resize(40 + asked, 30);
            return asked >= frames;
        }));
        // Leaves an icon to be made just as the view is destroyed at the end of the pass.
        room->requestSnapShot(0x0D000001, 0);
    }
    for (const QString &line : log.lines())
        EXPECT_FALSE(line.contains("not been") || line.contains("not shut down")) << line.toStdString();
}

TEST(WidgetParamStore, HandsTheCameraOfOneViewToTheNext)
{
    DataDirectory directory;
    const auto room = std::make_shared<Room>();
    WidgetParamStore store;
    {
        View first(room);
        first.setAzimuth(15);
        store.connectWidget(&first);
        // The store has no camera yet, so connecting leaves the view's own in place.
        EXPECT_FLOAT_EQ(first.camera().azimuth, 15);
        first.setTargetY(1);
        first.setZoom(12);
        first.setSelectMode(SelectMode::Elements);
        store.disconnectVis();
        // Comes after the store let go of the view, so the next view must get the zoom of 12.
        first.setZoom(20);
    }
    View second(room);
    store.connectWidget(&second);
    EXPECT_FLOAT_EQ(second.camera().azimuth, 15);
    EXPECT_FLOAT_EQ(second.camera().target.y(), 1);
    EXPECT_FLOAT_EQ(second.camera().zoom, 12);
    EXPECT_EQ(second.selectMode(), SelectMode::Elements);

    // Forgetting while a view is connected doesn't lose its camera: the third view still gets 15
    // degrees. Further down the view is disconnected first, and then the fourth starts at 0. The
    // order of the two calls decides.
    store.forgetCamera(); // the view has one for the new show
    store.disconnectVis();
    View third(room);
    store.connectWidget(&third);
    EXPECT_FLOAT_EQ(third.camera().azimuth, 15);

    store.disconnectVis();
    store.forgetCamera();
    View fourth(room);
    store.connectWidget(&fourth);
    EXPECT_EQ(fourth.camera().azimuth, 0);
    // The select mode isn't part of the camera and outlasts forgetCamera.
    EXPECT_EQ(fourth.selectMode(), SelectMode::Elements);
}

TEST(WidgetParamStore, ANewShowOpensInPerspectiveAlsoWhenThePlotWasShown)
{
    DataDirectory directory;
    const auto room = std::make_shared<Room>();
    const auto settings = vis_settings();
    WidgetParamStore store;
    {
        View first(room);
        first.connectSettings(settings.get(), true);
        store.connectWidget(&first);
        first.setProjection(PROJECTION_TOP);
        first.setZoom(12);
        store.disconnectVis();
    }
    // The first view follows the settings, so they have taken over its projection and would pass
    // it on to the next view if they weren't reset.
    ASSERT_EQ(settings->projection(), PROJECTION_TOP);
    store.forgetCamera();
    settings->reset(); // both belong to a new show
    View second(room);
    second.connectSettings(settings.get(), true);
    // Connected after the settings, so a projection kept in the store would have the last word
    // here.
    store.connectWidget(&second);
    EXPECT_EQ(second.projection(), PROJECTION_PERSPECTIVE);
}
