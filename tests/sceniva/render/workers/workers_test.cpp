/*
 * Checks the render, prepare and select workers by what they leave behind: pixels, signals, log
 * lines, matrices and an icon file. Most tests build an OffscreenView, which brings a renderer,
 * the workers and their render data, and stay on one thread, so results can be read right after
 * draw() or a pick. A DataDirectory and a LogCapture, where used, come before the view or worker,
 * because files are read and lines logged while those are constructed.
 */
#include <gtest/gtest.h>

#include "engine/personality/icons/icons.h"
#include "sceniva/scene/objects/room_objects.h"
#include "tests/support/sceniva/offscreen_view.h"
#include "tests/support/data_directory.h"
#include "tests/support/log_capture.h"

#include <QCoreApplication>
#include <QElapsedTimer>

using namespace Vis;

// Counts how often a signal comes.
static void count(auto &sender, auto signal, int &times)
{
    // The slot takes no arguments, so it fits a signal with any. Without a receiver object it runs
    // in the emitting thread, and the counter must live as long as signals can come.
    QObject::connect(&sender, signal, [&times] { times++; });
}

TEST(RenderWorker, DrawsARoomAndReportsEachFrame)
{
    DataDirectory directory;
    LogCapture log;
    const auto room = std::make_shared<Room>();
    {
        // The view ends with this block, so the log read afterwards also holds what closing it
        // wrote.
        OffscreenView view(room, {160, 120});
        int begun = 0, done = 0, texture = 0;
        count(view.worker, &RenderWorker::beginningRender, begun);
        count(view.worker, &RenderWorker::doneRendering, done);
        count(view.worker, &RenderWorker::selectTextureChanged, texture);
        const QImage picture = view.draw();
        EXPECT_EQ(begun, 1);
        EXPECT_EQ(done, 1);
        EXPECT_NE(picture.pixel(80, 60), qRgb(0, 0, 0)); // the rear wall
        EXPECT_EQ(view.renderer.roomVersion, room->version);

        // A stopped worker must neither report a frame nor pass on a texture: the second draw
        // leaves both counts at 1.
        view.worker.stopped = true;
        view.draw();
        EXPECT_EQ(done, 1);
        EXPECT_EQ(texture, 1);
        EXPECT_EQ(view.messages.join('\n'), "");
    }
    for (const QString &line : log.lines())
        EXPECT_TRUE(line.startsWith("Using ")) << line.toStdString();
}

// Mesa compresses them itself, and roughly. With these two variables it calls itself as it does on a card.
TEST(RenderWorker, DoesNotLetMesaCompressTexturesWhateverTheCard)
{
    // Set before the view creates its context, and left in place for later tests of the same
    // process.
    qputenv("force_gl_vendor", "AMD");
    qputenv("force_gl_renderer",
            "AMD Radeon RX 580 Series (polaris10, LLVM 15.0.6, DRM 3.49, 6.1.0-18-amd64)");
    DataDirectory directory;
    LogCapture log;
    OffscreenView view(std::make_shared<Room>(), {100, 100});
    EXPECT_EQ(log.lines().join('\n'), "Using RGBA texture format");
}

TEST(RenderWorker, ChangesOfTheConfigurationReachTheFrame)
{
    DataDirectory directory;
    RenderConfig config;
    OffscreenView view(std::make_shared<Room>(), {100, 100});
    view.draw();
    config.setFloatValue(ConfigFloat::BeamTextureSizeScale, 0.5f);
    config.setFloatValue(ConfigFloat::BeamNoiseFactor, 0.5f); // new programs
    QCoreApplication::processEvents();
    EXPECT_NE(view.draw().pixel(50, 50), qRgb(0, 0, 0));
    EXPECT_EQ(view.messages.join('\n'), "");
}

TEST(RenderWorker, ASnapshotBecomesAnIcon)
{
    DataDirectory directory;
    OffscreenView view(std::make_shared<Room>(), {100, 100});
    view.draw();
    QObject::connect(&view.worker, &RenderWorker::requestPrepareSnapshotGL3, &view.prepare,
                     &PrepareWorker::prepareForSnapshotGL3);
    QObject::connect(&view.prepare, &PrepareWorker::donePreparingForSnapshotGL3, &view.worker,
                     &RenderWorker::doSnapshotGL3);
    std::vector<uint32_t> complete;
    QObject::connect(&view.worker, &RenderWorker::snapshotComplete, [&](uint id) { complete.push_back(id); });
    const uint32_t icon = icon_id_of(ICON_USER_SNAPSHOTS, 7);
    auto renderer = std::make_shared<RoomRenderer>();
    // The two connections above close a circle: this call asks for preparation, the prepare worker
    // answers with doSnapshotGL3, and that ends in snapshotComplete. All of it happens before the
    // call returns, so the checks can follow without an event loop.
    view.worker.initialiseSnapshotGL3(renderer, &view.data, true, {icon, 0});
    EXPECT_EQ(complete, std::vector<uint32_t>{icon});
    EXPECT_TRUE(directory.has("show/icons/" + icon_file_base_name(icon)));
    EXPECT_FALSE(renderer->initialised);
    IconCacheEntry saved;
    saved.id = icon;
    icon_load_file(&saved, true);
    const QImage picture = saved.image.pixmap(64).toImage();
    ASSERT_EQ(picture.size(), QSize(64, 64));
    EXPECT_GT(qGray(picture.pixel(32, 50)), 5) << "the floor, where there is no beam";
    EXPECT_EQ(view.messages.join('\n'), "");
}

// The planes of its camera enclose what is on the stage.
TEST(PrepareWorker, AViewFollowsARoomThatASnapshotHasSeenFirst)
{
    const auto room = std::make_shared<Room>();
    OffscreenView view(room, {100, 100});
    view.draw();
    // The copy has its own matrix but shares the renderer and the room. It is prepared first after
    // the change; if that used up the news of the change, the view would keep the matrix saved in
    // before.
    RenderData snapshot = view.data;
    const QMatrix4x4 before = view.data.vpMatrix;
    room->setDimensionsAndDatum({40, 12, 40}, {});
    view.prepare.prepareForRenderGL3(&view.renderer, &snapshot, false);
    view.prepare.prepareForRenderGL3(&view.renderer, &view.data, false);
    EXPECT_NE(view.data.vpMatrix, before);
    EXPECT_EQ(view.data.vpMatrix, snapshot.vpMatrix);
}

TEST(SelectWorker, AnswersWithTheItemUnderAPixel)
{
    DataDirectory directory;
    OffscreenView view(std::make_shared<Room>(), {100, 100});
    QOffscreenSurface surface;
    surface.setFormat(view.worker.context->format());
    surface.create();
    ASSERT_TRUE(view.worker.context->makeCurrent(&surface));
    auto *gl = view.worker.context->versionFunctions<QOpenGLFunctions_3_3_Core>();
    // Red and green hold the item, high byte first, and blue the element: {1, 2, 3, 2} is item 1 *
    // 256 + 2 = 258, element 3. Picks count y from the top, so place (0, 1) reads the bottom row,
    // which is the first one here.
    const uint8_t ids[2][2][4] = {{{1, 2, 3, 2}, {0, 0, 7, 1}},
                                  {{0, 9, 0, 0}, {0, 0, 0, 0}}}; // bottom row first
    GLuint texture = 0;
    gl->glGenTextures(1, &texture);
    gl->glBindTexture(GL_TEXTURE_2D, texture);
    gl->glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8UI, 2, 2, 0, GL_RGBA_INTEGER, GL_UNSIGNED_BYTE, ids);
    // Only level 0 exists and integer textures can't be filtered linearly, so the default filter
    // would leave the texture incomplete.
    gl->glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    // The upload has to be complete before the select worker reads the texture.
    gl->glFinish();
    view.worker.context->doneCurrent();

    std::vector<std::pair<uint32_t, uint32_t>> selected;
    QObject::connect(&view.select, &SelectWorker::targetSelected,
                     [&](uint item, uint element) { selected.emplace_back(item, element); });
    // This only has to return: selected is cleared before the first pick.
    view.select.selectTargetAtPos({0, 0}); // nothing was drawn yet
    view.select.setSelectTexture(texture, {2, 2});
    const struct {
        QPoint place;
        uint32_t item, element; // item 0: no answer
    } picks[] = {{{0, 1}, 258, 3}, {{1, 1}, 0, 0},  {{0, 0}, 9, 0},
                 {{2, 1}, 0, 0},   {{0, -1}, 0, 0}, {{0, 2}, 0, 0}};
    for (const auto &pick : picks) {
        selected.clear();
        view.select.selectTargetAtPos(pick.place);
        const auto expected =
            pick.item ? decltype(selected){{pick.item, pick.element}} : decltype(selected){};
        EXPECT_EQ(selected, expected) << pick.place.x() << ' ' << pick.place.y();
    }
}

TEST(SelectWorker, TellsHighItemIdsFromLowOnes)
{
    DataDirectory directory;
    const auto room = std::make_shared<Room>();
    OffscreenView view(room, {64, 64});
    view.data.camera = cameraLookingAt({0, 1, 5}, {0, 1, 0}, room->dimensions.y(), 30);
    uint32_t picked = 0;
    QObject::connect(&view.select, &SelectWorker::targetSelected, [&](uint item) { picked = item; });
    RoomObjectSpec box;
    box.typeCode = FORM_BOX;
    box.size = {2, 2, 2};
    // The lower two bytes of 65536 are 0 and those of 65536 + 7 are 7, so an id cut to 16 bits
    // would be lost or taken for the first one.
    for (const uint32_t id : {7u, 65536u, 65536u + 7, RoomRenderer::LAST_ITEM_ID}) {
        room->dropItems();
        room->addObject(id, box);
        room->finishBuild(false);
        for (const bool lines : {false, true}) {
            view.data.wireframeAlt = lines;
            view.draw();
            // Reset so that a pick without an answer can't pass with the item of the pick before.
            picked = 0;
            view.select.selectTargetAtPos({32, 32});
            EXPECT_EQ(picked, id) << lines;
        }
    }
    EXPECT_EQ(view.messages.join('\n'), "");
}

TEST(PrepareWorker, ReadsTheBeamBudget)
{
    // The sign and the white space around the number are dropped; text without a number is
    // reported.
    const struct {
        const char *text, *line;
    } files[] = {{" -200000\n", "Set maximum beam area to 200000"}, {"abc", "Failed to parse visarea file"}};
    for (const auto &file : files) {
        DataDirectory directory;
        LogCapture log;
        directory.write("visarea", file.text);
        PrepareWorker worker(nullptr, nullptr);
        EXPECT_EQ(log.lines(), QStringList(file.line));
    }
}

TEST(PrepareWorker, TellsWhenTheGuiThreadIsLate)
{
    DataDirectory directory;
    QElapsedTimer timer;
    timer.start(); // before the worker's own time begins
    PrepareWorker worker(nullptr, nullptr);
    int late = 0;
    count(worker, &PrepareWorker::requestSlowGUIThread, late);
    while (!late)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    EXPECT_GT(timer.elapsed(), 50);
}
