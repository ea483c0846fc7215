/*
 * Draws twenty frames through two renderers on worker threads, while the test thread adds a box to
 * the room for each frame. A frame goes from the prepare worker to the render worker, and its
 * finished signal comes back through this thread's event loop before the next one starts. The
 * room's mutex guards the changes.
 */
#include <gtest/gtest.h>

#include "sceniva/scene/objects/room_objects.h"
#include "tests/support/sceniva/offscreen_view.h"
#include "tests/support/data_directory.h"

#include <QCoreApplication>

using namespace Vis;

// As a view does it: two renderers take turns, each worker has its thread, and the room changes meanwhile.
TEST(Workers, DrawOnTheirThreadsWhileTheRoomChanges)
{
    DataDirectory directory;
    const auto room = std::make_shared<Room>();
    OffscreenView view(room, {64, 48});
    view.draw(); // also compiles the programs
    RoomRenderer second;
    second.rendererId = 1;
    view.worker.initialiseRendererGL3(&second);
    RoomRenderer *const renderers[] = {&view.renderer, &second};

    QThread prepareThread, renderThread;
    view.handOver(prepareThread, renderThread);

    std::vector<uint32_t> done;
    QObject context;
    QObject::connect(
        &view.worker, &RenderWorker::doneRendering, &context, [&](uint id) { done.push_back(id); },
        Qt::QueuedConnection);
    for (uint32_t frame = 0; frame < 20; frame++) {
        QMetaObject::invokeMethod(&view.prepare, [&, frame] {
            view.prepare.prepareForRenderGL3(renderers[frame % 2], &view.data, false);
        });
        QMutexLocker lock(&room->mutex);
        RoomObjectSpec spec;
        spec.typeCode = FORM_BOX;
        spec.size = {1, 1, 1};
        room->addObject(10 + frame, spec);
        room->changed();
        lock.unlock();
        // Frame 0 waits for one entry and frame 1 for two, so the change can overlap with drawing
        // but one frame can't overlap with the next.
        while (done.size() <= frame) {
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        }
    }
    // Qt lets an object leave a thread only from within it, so this comes before the threads quit.
    view.takeBack();
    for (QThread *thread : {&prepareThread, &renderThread}) {
        thread->quit();
        thread->wait();
    }
    view.worker.shutdownRendererGL3(&second);
    EXPECT_EQ(done.size(), 20u);
    EXPECT_GT(view.renderer.roomVersion, 1u);
    EXPECT_EQ(view.messages.join('\n'), "");
}
