#pragma once
// The stage as the 3D views, the plot and the reports show it. vis_room(0) follows the show by itself on
// every engine tick; the other rooms are clones of it that follow its changes.
//
// The GUI thread owns every room. Others read and change it only under its mutex, which the engine tick takes
// for no longer than 5 ms: its holder delays this room, never the window. Lock room 0 before a clone.

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <vector>

#include <QElapsedTimer>
#include <QMatrix4x4>
#include <QObject>
#include <QRecursiveMutex>
#include <QSize>
#include <QString>
#include <QVector3D>

#include "sceniva/scene/decode/decoder_set.h"
#include "sceniva/scene/engine/view_options.h"
#include "sceniva/scene/fixture/fixture_render_object.h"
#include "sceniva/scene/objects/tracker_zone.h"
#include "sceniva/scene/render_object.h"
#include "sceniva/scene/room/dmx_camera.h"
#include "sceniva/scene/room/fixture_position_calibrator.h"
#include "sceniva/scene/room/focusing.h"
#include "sceniva/scene/room/head_calibration.h"

struct ModelData;
struct Palette;
struct StageItem;

namespace Vis
{

struct ElementRef {
    uint32_t item;
    uint32_t element;
};

struct RoomGroup {
    QString name;
    std::vector<uint32_t> members; // in the group's order, 0 = a head without an item; filled when asked for
};

// A performer or thing that a tracking system reports.
struct TrackedMark {
    QVector3D position;
    bool active = false;
    bool stale = false; // not heard of for a moment
    QString name;
};

struct FloorHit {
    bool hit = false;
    float x = 0, z = 0;
};

class Room : public QObject
{
    Q_OBJECT

public:
    static constexpr int TRACKED_MARKS = 100;
    using ItemMap = std::map<uint32_t, std::unique_ptr<RenderObject>>;

    mutable QRecursiveMutex mutex; // guards all that follows

    uint32_t geometrySerial = 1;  // counts changes of the dimensions and the datum
    uint32_t version = 1;         // counts changes of what there is to draw; 1 = never built
    bool changedSinceTick = true; // something was moved
    bool hasConsoleSelection = false;

    QVector3D dimensions; // width, height, depth
    QVector3D datum;
    uint32_t roomItemId = 0; // the stage items that stand for the room and the calibration rectangle
    uint32_t calibrationRectangleItemId = 0;

    ItemMap items;
    std::map<uint32_t, TrackerZoneShape> trackerZones;
    std::map<uint32_t, DmxCameraState> dmxCameras;
    std::array<TrackedMark, TRACKED_MARKS> trackedPositions;

    std::vector<uint32_t> cameraIds; // camera objects
    int32_t dmxCameraIndex = 0;      // the one that a head's channel picked, from 1; 0 = none
    float dmxCameraAngle = -1;

    Room();
    ~Room() override;

    // ---- Filling it ----
    void clearRoom();
    void resetRoom(bool resetCache); // with resetCache models are read again
    void dropItems();
    bool addItem(std::unique_ptr<RenderObject> item); // replaces the one of the same id
    void addObject(uint32_t id, const RoomObjectSpec &spec);
    void addCamera(uint32_t id, const RoomObjectSpec &spec);
    void addFixture(uint32_t personalityId, const HeadItemSpec &spec);
    void setTrackerZone(uint32_t id, const RoomObjectSpec &spec);
    void setDmxCamera(uint32_t id, DmxCameraKind kind);
    void setLightingLink(uint32_t headItemId, uint32_t targetItemId); // the target takes the head's colour
    void storeTemplate(uint32_t personalityId, std::unique_ptr<FixtureRenderObject> fixture,
                       std::vector<DecoderSet> sets);
    void attach(uint32_t parentId, uint32_t id);
    void setMovingItem(uint32_t id,
                       uint32_t parentId); // what hangs on the parent, or on the item with 0, follows
    void finishBuild(bool newShow);

    // ---- Every tick and frame ----
    void updateItems(); // lets all elements advance by the time since the last call
    void syncConsoleSelection();
    void refreshTrackedPositions();
    void followMovingItems();
    void moveWithAttached(uint32_t parentId, const PlacementOffset &offset); // a rig and what hangs on it
    void dmxCameraOff() { dmxCameraIndex = 0; }
    void setDmxCameraChannel(int index, float angle);
    // The bytes reach from the head's first one to the buffer's end. Too few change nothing.
    void showDmx(RenderObject &item, uint32_t personalityId, std::span<const uint8_t> dmx);

    // ---- Questions. Null, empty or the default for what isn't there ----
    bool isBuilt() const { return built; }
    RenderObject *findItem(uint32_t id) const;
    const TrackerZoneShape *findTrackerZone(uint32_t id) const;
    DmxCameraState *findDmxCamera(uint32_t id);
    const DmxCameraState *activeDmxCamera() const;
    std::vector<uint32_t> itemIds() const;
    std::vector<uint32_t> rigIds() const; // items that can carry others
    std::vector<uint32_t> floorRigIds() const { return rigIdsByFloor(false); }
    std::vector<uint32_t> flownRigIds() const { return rigIdsByFloor(true); }
    std::vector<uint32_t> attachedItemIds(uint32_t parentId) const;
    std::vector<uint32_t> itemIdsByFloor(bool flown) const; // with what hangs on the rigs
    std::vector<uint32_t> floorItemIds() const { return itemIdsByFloor(false); }
    std::vector<uint32_t> flownItemIds() const { return itemIdsByFloor(true); }
    std::vector<std::vector<uint32_t>> channelListsFor(uint32_t personalityId, uint32_t firstChannel) const;
    QVector3D itemOriginOffset(uint32_t id, const QVector3D &otherwise = {}) const; // how far it was moved
    FloorHit beamHitOnPlane(uint32_t head, float pan, float tilt, float height) const;
    FocusOutcome focusValuesOfSelection(const QVector3D &pos1, const QVector3D &pos2) const;
    fixtureCalibrator::CalibrationResult calibrateHead(uint32_t itemId, const CalibrationSightings &sightings,
                                                       QString &log);

    // ---- The show's groups ----
    std::vector<uint32_t> groupIds() const;
    QString group(uint32_t id) const;
    std::vector<uint32_t> groupMembers(uint32_t id); // item ids in the group's order
    void refreshGroup(uint32_t id, bool announce);
    void removeGroup(uint32_t id);

signals:
    void resetting();
    void roomHasBeenCreated();
    void newShowFile();
    void thisRoomHasBeenChanged(const Vis::Room &room, bool newShow);
    void roomHasBeenUpdated();
    void datumChanged(QVector3D datum);
    void dimensionsChanged(QVector3D dimensions);
    void snapshotRequested(uint iconId, Vis::SnapshotOptions options);
    void groupChanged(uint groupId);
    void hasConsoleSelectionChanged(bool hasSelection);
    void objectMoved(uint itemID);
    void objectTargeted(int itemID);
    void objectModelDataReceived(int itemID);
    void attributeTargetsStateChanged();
    void reqModelData(uint itemID, QString modelFile);
    void reqResetCache();
    void mainThreadTick();
    void itemsMoved();
    void trackerZoneDataChanged(int itemID);
    void ArdovaActionChanged(bool ardovaAction);

public slots:
    void cloneRoom(const Vis::Room &srcRoom, bool newShow);
    void setDimensionsAndDatum(QVector3D dimensions, QVector3D datum);
    void deselectAll();
    void requestSnapShot(uint iconId, Vis::SnapshotOptions options);
    void snapshotComplete(uint iconId);
    void selectTarget(uint itemId, uint elementId, bool selectFixture); // on the console; selected ones go
    // Point heads along a line, the first at pos1 and the last at pos2, or at a place. The consoles get the
    // selection's values; a palette's heads stay, and the caller gets a new palette.
    void focusSelection(QVector3D pos1, QVector3D pos2);
    void focusSelection(QVector3D pos);
    HeadPanTilts getFocusValues(QVector3D pos); // of all heads that reach it
    bool getFocusValue(uint32_t chan, float x, float y, float z, uint16_t *pan, uint16_t *tilt);
    Palette *focusPalette(QVector3D pos1, QVector3D pos2, const Palette *pf, int fanParts, int fanSegments,
                          int fanChunks, Vis::FocusBaseType focusBaseType, uint focusBasePalette);
    Vis::GridError createGridFromPlane(uint gridNo, QSize gridSize, QVector3D gridPos, QMatrix4x4 gridRot);
    void changed();
    void setModelData(uint itemID, std::shared_ptr<const ModelData> data);
    void targetObject(uint itemID);
    void setCalibrationRectangleId(uint id);
    void updateArdovaAction(bool ardovaAction);

private:
    std::vector<uint32_t> rigIdsByFloor(bool flown) const;
    std::vector<const RenderElement *> aimableElementsOf(uint32_t channel) const;
    void forEachAimable(const auto &visit) const;

    bool itemsDirty = true; // fixtures then take their DMX at once, without moving there
    bool built = false;
    bool newShowPending = true;
    bool action = false;
    std::map<uint32_t, std::unique_ptr<FixtureRenderObject>> templates; // by personality
    std::map<uint32_t, std::vector<DecoderSet>> decoderSets;            // the same
    std::map<uint32_t, uint32_t> lightingLinks;            // from a head's item to what it lights
    std::multimap<uint32_t, ElementRef> elementsByChannel; // by the first channel of each element
    std::map<uint32_t, uint32_t> movingItems;              // see setMovingItem
    std::map<uint32_t, RoomGroup> groups;
    fixtureCalibrator::FixturePositionCalibrator calibrator;
    QElapsedTimer frameTimer;
};

} // namespace Vis

constexpr int ROOM_SLOTS = 5;
constexpr int PREVIEW_ROOM = 4; // 1 to 3 show further consoles of a window

// A room lives as long as somebody holds it. Asking for one that doesn't live makes it.
std::shared_ptr<Vis::Room> vis_room(int slot);
bool vis_room_exists(int slot);
bool vis_preview_room_active();

// What an engine tick does for the rooms. 0 when there is no room 0.
int vis_poll_rooms();
// Drives one head's item from a channel buffer, `offset` channels on. Under the room's mutex.
void vis_dmx_object_update(Vis::Room *room, const StageItem &item, const uint8_t *buffer, uint32_t offset);
