#pragma once
// Everything in a room that isn't a fixture: rigging, drapes, forms, and models of things and people.

#include "sceniva/scene/render_object.h"

// Type codes of these objects.
enum RoomObjectType : int32_t {
    RIG_HIDDEN = 0x10000, // carries items, but isn't drawn
    RIG_STRAIGHT_TRUSS = 0x10401,
    RIG_PIPE = 0x10402,
    RIG_CURVED_TRUSS = 0x10403,
    FORM_BOX = 0x10501,
    FORM_SPHERE = 0x502,
    FORM_CYLINDER = 0x503,
    FORM_CONE = 0x504,
    FORM_SHEET = 0x506,
};

// Null, with a log line, for a type that isn't known.
std::unique_ptr<RenderObject> createRoomObject(uint32_t id, const RoomObjectSpec &spec);

class RiggingObject : public RenderObject
{
public:
    QString labelText(uint8_t mode, uint32_t flags, bool itemFlag,
                      bool selected) const override; // with its trim

protected:
    using RenderObject::RenderObject;
};

class StraightTrussObject : public RiggingObject
{
public:
    StraightTrussObject(uint32_t id, const RoomObjectSpec &spec);
    std::unique_ptr<RenderObject> clone() const override;
    int32_t typeCode() const override { return RIG_STRAIGHT_TRUSS; }
    RenderKind renderKind() const override { return RENDER_STRAIGHT_TRUSS; }
    void updateBoundsFromSize() override;
};

class PipeObject : public RiggingObject
{
public:
    PipeObject(uint32_t id, const RoomObjectSpec &spec);
    std::unique_ptr<RenderObject> clone() const override;
    int32_t typeCode() const override { return RIG_PIPE; }
    RenderKind renderKind() const override { return RENDER_PIPE; }
    void updateBoundsFromSize() override;
};

// Its origin is the middle of the whole circle; the arc's top lies upstage of it.
class CurvedTrussObject : public RiggingObject
{
public:
    float arcAngle;    // degrees, above 0 to 360
    float diameter;    // of the outer edge
    float radialWidth; // of the truss
    float trussHeight;
    float zOffset;

    CurvedTrussObject(uint32_t id, const RoomObjectSpec &spec);
    std::unique_ptr<RenderObject> clone() const override;
    int32_t typeCode() const override { return RIG_CURVED_TRUSS; }
    RenderKind renderKind() const override { return RENDER_CURVED_TRUSS; }
    void updateBoundsFromSize() override;
    PlotPlacement plotOrientation(const QMatrix4x4 &view) const override;
};

class DrapeObject : public RenderObject
{
public:
    float drapeParam1, drapeParam2, drapeParam3;

    DrapeObject(uint32_t id, const RoomObjectSpec &spec);
    std::unique_ptr<RenderObject> clone() const override;
    int32_t typeCode() const override { return OBJECT_DRAPE; }
    RenderKind renderKind() const override { return RENDER_DRAPE; }
    void updateBoundsFromSize() override;
    QString labelText(uint8_t, uint32_t, bool, bool) const override { return "Drape!"; }
};

// What stands on the floor under its own name.
class StandingObject : public RenderObject
{
public:
    void updateBoundsFromSize() override;
    QPointF plotPosition(const QMatrix4x4 &toPlot) const override;
    QString labelText(uint8_t, uint32_t, bool, bool) const override { return name; }

protected:
    using RenderObject::RenderObject;
};

// A solid, with a picture or the live output of a media server on it.
class FormObject : public StandingObject
{
public:
    QString picturePath;      // empty = none
    uint32_t mediaOutput = 0; // from 1; 0 = none
    int32_t formTypeCode;

    FormObject(uint32_t id, const RoomObjectSpec &spec);
    std::unique_ptr<RenderObject> clone() const override;
    int32_t typeCode() const override { return formTypeCode; }
    RenderKind renderKind() const override { return RENDER_FORM; }
};

// Furniture, people, cameras and what users bring. The model itself comes a moment later.
class ModelObject : public StandingObject
{
public:
    QString modelPath;
    ModelDataPtr model; // null until it is loaded
    QVector3D modelScale{1, 1, 1};
    int32_t modelTypeCode;

    ModelObject(uint32_t id, const RoomObjectSpec &spec);
    std::unique_ptr<RenderObject> clone() const override;
    int32_t typeCode() const override { return modelTypeCode; }
    RenderKind renderKind() const override { return RENDER_MODEL; }
    QString resourcePath() const override { return modelPath; }
    void setModelData(ModelDataPtr data) override;

private:
    QVector3D givenSize; // by the item; `size` follows the model
};

class HiddenRigObject : public RenderObject
{
public:
    HiddenRigObject(uint32_t id, const RoomObjectSpec &spec) : RenderObject(id, spec, false) {}
    std::unique_ptr<RenderObject> clone() const override;
    int32_t typeCode() const override { return RIG_HIDDEN; }
    RenderKind renderKind() const override { return RENDER_HIDDEN; }
    void updateBoundsFromSize() override {}
    QString labelText(uint8_t, uint32_t, bool, bool) const override { return {}; }
};
