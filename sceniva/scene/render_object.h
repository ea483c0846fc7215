#pragma once
// Everything that a room holds as an item: rigging, scenery and fixtures. Lengths are metres with y up,
// angles degrees. An object belongs to its room and is touched under the room's mutex only.
//
// Changes count `version` up. What follows from them is rebuilt by recomputeTransforms, once a frame;
// `cornersVersion` tells consumers that there is something new to copy.

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include <QMatrix4x4>
#include <QPointF>
#include <QSizeF>
#include <QString>
#include <QVector3D>

#include "sceniva/scene/object_specs.h"
#include "sceniva/scene/render_element.h"

struct ModelData;
using ModelDataPtr = std::shared_ptr<const ModelData>;

// Parts of RenderObject::typeCode.
enum ObjectType : int32_t {
    OBJECT_CARRIES_ITEMS = 0x10000,
    OBJECT_FIXTURE = 0x20000,
    OBJECT_MULTI_ELEMENT = 0x1000, // of fixtures
    OBJECT_FAMILY_MASK = 0xF00,
    OBJECT_STATIC_FIXTURE = 0x200,
    OBJECT_MOVING_FIXTURE = 0x300,
    OBJECT_RIGGING = 0x400, // trusses and pipes; of fixtures: several tilts
    OBJECT_FORM = 0x500,
    OBJECT_MODEL = 0x600,
    OBJECT_DRAPE = 0x700,
    OBJECT_CAMERA = 0x800,
};

// How the renderer and the plot draw an object.
enum RenderKind : int32_t {
    RENDER_CURVED_TRUSS = 0,
    RENDER_DRAPE = 1,
    RENDER_FORM = 2,
    RENDER_HIDDEN = 3,
    RENDER_MODEL = 4,
    RENDER_MOVING_HEAD = 5,
    RENDER_MOVING_MIRROR = 6,
    RENDER_MULTI_TILT = 7,
    RENDER_PIPE = 8,
    RENDER_STATIC_FIXTURE = 9,
    RENDER_EMITTERS = 10,
    RENDER_STRAIGHT_TRUSS = 11,
};

// Which side of an object a plot shows.
enum PlotFace : int { PLOT_PLAN = 0, PLOT_SIDE = 1, PLOT_FRONT = 2 };

// How a symbol lies in the plot.
struct PlotPlacement {
    bool mirrored = false;
    float angle = 0;
};

// How far a parent has moved from its place, and turned.
struct PlacementOffset {
    QVector3D position;
    QVector3D rotation;
};

struct ColourLabel {
    QString name;
    QVector3D colour{1, 1, 1};
};

// A box's corners.
using Corners = std::array<QVector3D, 8>;

class RenderObject
{
public:
    uint32_t parentId = 0;             // as its own spec names it: fixtures only
    uint32_t attachedTo = 0;           // the same for every item
    std::vector<uint32_t> attachedIds; // what hangs on it
    uint32_t id = 0;
    QString name;
    QVector3D size; // width, height, depth
    bool centred = false;
    QVector3D placementPosition; // as given
    QVector3D origin;            // with the correction of centred objects
    QVector3D position;          // where it is now: a moving parent takes it along
    QVector3D rotationAngles;
    QMatrix4x4 rotation;
    QMatrix4x4 orientation; // the rotation with that of a moving parent
    QMatrix4x4 worldMatrix;
    Corners localCorners{}, worldCorners{};
    int32_t version = 1;
    int32_t cornersVersion = 0;
    QVector3D colourOverride{-1, -1, -1}; // a negative red: none
    bool itemFlag = false;

    virtual ~RenderObject() = default;
    virtual std::unique_ptr<RenderObject> clone() const = 0;

    virtual int32_t typeCode() const = 0;
    virtual RenderKind renderKind() const = 0;
    virtual QString resourcePath() const { return {}; } // of the model that it needs
    virtual void setModelData(ModelDataPtr) {}
    virtual void updateBoundsFromSize();

    virtual void update(const HeadItemSpec &spec);
    virtual void recomputeTransforms(); // once a frame; does nothing while nothing moved
    virtual void placementChanged() {}  // call it after update and for a clone

    // ---- Fixtures ----
    virtual bool hasElements() const { return false; }
    virtual uint32_t selectionFlags() const { return 0; }    // of the whole fixture
    virtual uint32_t registrationCount() const { return 0; } // beams to draw
    virtual uint32_t elementCount() const { return 0; }
    virtual RenderElement *elementAt(uint32_t) { return nullptr; }
    virtual RenderElement *beamOrLensAt(uint32_t) { return nullptr; } // the target of decoder set n
    virtual void setLensEnabled(bool) {}
    virtual std::vector<uint32_t> elementHeadNumbers() const { return {}; }
    virtual ColourLabel colourLabel() const { return {}; }
    virtual QVector3D headOffset() const { return {}; } // x: from the origin down to the pivot, z: ahead
    virtual PanTilt panTiltDegrees(uint16_t, uint16_t) const { return {}; }

    // ---- The plot ----
    virtual QPointF plotPosition(const QMatrix4x4 &toPlot) const;
    virtual PlotPlacement plotOrientation(const QMatrix4x4 &view) const;
    virtual QString labelText(uint8_t mode, uint32_t flags, bool itemFlag, bool selected) const = 0;
    PlotFace plotProjectionFor(const QMatrix4x4 &view) const;
    QSizeF plotSize(int projection) const;
    QVector3D viewAxisDepths(const QMatrix4x4 &view) const;
    QVector3D positionInView(const QMatrix4x4 &view) const;

    // ---- Placement ----
    bool setPosition(const QVector3D &position); // both tell whether anything changed
    bool setRotation(const QVector3D &degrees);
    bool recomputeIfDirty(); // true when it rebuilt
    void rebuildWorld();
    QMatrix4x4 parentMove(const PlacementOffset &offset); // what its attached items then have to follow
    bool followParent(const QMatrix4x4 &move);            // true when that displaced it
    bool isNearFloor() const;

protected:
    RenderObject(uint32_t id, const RoomObjectSpec &spec, bool centred);
    explicit RenderObject(const QVector3D &size) : size(size) {}
    RenderObject(const RenderObject &) = default;
    RenderObject &operator=(const RenderObject &) = default;

    // Two ways in which the plot turns the symbols of fixtures.
    PlotPlacement symbolAngleByUpAxis(const QMatrix4x4 &view) const;
    PlotPlacement symbolAngleByLongAxis(const QMatrix4x4 &view) const;

private:
    void placeOrigin();
};
