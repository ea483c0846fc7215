// Turns the state of a room and a view's camera into what the render worker needs for the next frame. Lives
// on the thread "PrepareThread"; the view asks for each frame with a queued signal.
//
// It also watches the GUI thread, whose ticks have to keep coming while the GPU is busy.
#pragma once

#include "sceniva/render/frame/room_renderer.h"
#include "sceniva/render/prepare/camera.h"
#include "sceniva/render/workers/snapshot_data.h"

#include <QObject>
#include <memory>

namespace Vis
{

class Room;

class PrepareWorker : public QObject
{
    Q_OBJECT

public:
    // `mediaPreviews` and `textureStore` belong to the render worker.
    PrepareWorker(MediaServerPreviews *mediaPreviews, TextureStore *textureStore, QObject *parent = nullptr);

    std::weak_ptr<Room> room; // the room that the view shows; set it before the first frame

    // Whether the beams cover so much of the picture that drawing them takes too long.
    bool isRenderTimeTooBig(const RoomRenderer &renderer) const;

signals:
    void donePreparingForRenderGL3(Vis::RoomRenderer *renderer, bool hasRoomReset);
    void donePreparingForSnapshotGL3(std::shared_ptr<Vis::RoomRenderer> renderer, bool hasRoomReset,
                                     SnapshotData snapshotData);
    void requestSetWireFrame();
    void requestSlowGUIThread();

public slots:
    void prepareForRenderGL3(Vis::RoomRenderer *renderer, Vis::RenderData *renderData, bool hasRoomReset);
    void prepareForSnapshotGL3(std::shared_ptr<Vis::RoomRenderer> renderer, Vis::RenderData *renderData,
                               bool hasRoomReset, SnapshotData snapshotData);
    void mainThreadTick(); // from the GUI thread's engine tick

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    void readMaxBeamArea();
    void prepare(RoomRenderer &renderer, RenderData &renderData);
    void updateSceneBounds(Room &room);
    bool copyRenderData(RoomRenderer &renderer, RenderData &renderData) const;
    void rebuildBatches(RoomRenderer &renderer, Room &room) const;
    void updateItems(RoomRenderer &renderer, Room &room) const;

    MediaServerPreviews *mediaPreviews;
    TextureStore *textureStore;
    uint32_t seenGeometry = 0; // Room::geometrySerial that the bounds were made for
    SceneBounds bounds;
    uint32_t boundsSerial = 1; // counts their changes: a snapshot's camera may see one before the view's
    int32_t maxBeamArea = 140000000; // pixels
    bool timeBudgetCheck = false;    // log how long isRenderTimeTooBig takes
    int64_t lastGuiTick;             // milliseconds
    int timerId;
};

} // namespace Vis
