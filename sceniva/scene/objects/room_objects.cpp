/*
 * Builds the rigging, drapes, forms and models of a room from their specs and gives the drawn ones
 * a box of local corners. createRoomObject picks the class by type code; the constructors let the
 * base class take name, place and size, then set up the bounds. World corners are only cleared
 * here. The base class fills them once it sees that `version` has moved on, so code that changes a
 * size must refresh the bounds and raise `version` too, as setModelData does when a model's data
 * settles its size.
 */
#include "sceniva/scene/objects/room_objects.h"

#include <algorithm>
#include <cmath>

#include <QDir>
#include <QRegularExpression>
#include <QtMath>

#include "engine/foundation/host/host.h"
#include "engine/show/settings/data_dir.h"
#include "sceniva/scene/fetch_file.h"
#include "sceniva/scene/models/model_data.h"

namespace
{

// A box that stands on the ground. Its width lies evenly to both sides of the origin, its depth between
// `front` and `back`.
Corners centred_box(const QVector3D &size, float front, float back)
{
    const float x = size.x() / 2, y = size.y();
    return {{{-x, 0, front},
             {x, 0, front},
             {x, y, front},
             {-x, y, front},
             {-x, y, back},
             {x, y, back},
             {x, 0, back},
             {-x, 0, back}}};
}

Corners centred_box(const QVector3D &size)
{
    return centred_box(size, -size.z() / 2, size.z() / 2);
}

} // namespace

std::unique_ptr<RenderObject> createRoomObject(uint32_t id, const RoomObjectSpec &spec)
{
    // Models, cameras and forms go by family, since one class serves several codes and keeps the
    // one it was given. The rest must match a code exactly, so an unlisted rigging code ends in
    // the log and null.
    const int32_t family = spec.typeCode & OBJECT_FAMILY_MASK;
    if (family == OBJECT_MODEL || family == OBJECT_CAMERA)
        return std::make_unique<ModelObject>(id, spec);
    if (family == OBJECT_FORM)
        return std::make_unique<FormObject>(id, spec);
    switch (spec.typeCode) {
    case RIG_STRAIGHT_TRUSS:
        return std::make_unique<StraightTrussObject>(id, spec);
    case RIG_PIPE:
        return std::make_unique<PipeObject>(id, spec);
    case RIG_CURVED_TRUSS:
        return std::make_unique<CurvedTrussObject>(id, spec);
    case OBJECT_DRAPE:
        return std::make_unique<DrapeObject>(id, spec);
    case RIG_HIDDEN:
        return std::make_unique<HiddenRigObject>(id, spec);
    }
    host_log_debug("Unknown object type:%u itemId:%u name:%s", unsigned(spec.typeCode), id,
                   qPrintable(spec.name));
    return nullptr;
}

// ---- Rigging ---------------------------------------------------------------------------------------------

QString RiggingObject::labelText(uint8_t mode, uint32_t flags, bool, bool) const
{
    constexpr uint8_t last_mode = 6;
    constexpr uint32_t with_trim = 0x1;
    if (mode > last_mode)
        return {};
    // The trim comes from `origin`, the place in the show, so a parent's move doesn't change it.
    // For a centred truss that is the underside: 0.3 m high and placed at 5 m, it reads 4.85.
    return flags & with_trim ? name + QString(" Trim : %1m").arg(double(origin.y())) : name;
}

StraightTrussObject::StraightTrussObject(uint32_t id, const RoomObjectSpec &spec)
    : RiggingObject(id, spec, spec.centred)
{
    // A virtual call in the base constructor wouldn't reach this override, so the bounds are set
    // here, once the base has stored the size.
    StraightTrussObject::updateBoundsFromSize();
}

std::unique_ptr<RenderObject> StraightTrussObject::clone() const
{
    return std::make_unique<StraightTrussObject>(*this);
}

void StraightTrussObject::updateBoundsFromSize()
{
    localCorners = centred_box(size);
    worldCorners = {};
}

PipeObject::PipeObject(uint32_t id, const RoomObjectSpec &spec) : RiggingObject(id, spec, spec.centred)
{
    PipeObject::updateBoundsFromSize();
}

std::unique_ptr<RenderObject> PipeObject::clone() const
{
    return std::make_unique<PipeObject>(*this);
}

void PipeObject::updateBoundsFromSize()
{
    localCorners = centred_box(size);
    worldCorners = {};
}

CurvedTrussObject::CurvedTrussObject(uint32_t id, const RoomObjectSpec &spec)
    : RiggingObject(id, spec, false), arcAngle(spec.param1), diameter(spec.size.x()),
      radialWidth(spec.size.z()), trussHeight(spec.size.y())
{
    // Written as a negation so that NaN becomes a full circle as well, like 0 and anything above
    // 360.
    if (!(arcAngle > 0 && arcAngle <= 360))
        arcAngle = 360;
    const float radius = diameter / 2;
    const double half = qDegreesToRadians(double(arcAngle) / 2);
    // zOffset is how far downstage of the circle's middle the arc reaches. With a diameter of 10,
    // a radial width of 0.5 and 90 degrees it is -4.5 * cos 45 = -3.18; the chord is 7.07 and the
    // depth 1.82. At 270 degrees the outer edge counts: 5 * 0.707 = 3.54, and the width is the
    // whole diameter.
    if (arcAngle == 360)
        zOffset = radius;
    else // up to a half circle the inner ends reach furthest downstage
        zOffset = float(-(arcAngle <= 180 ? radius - radialWidth : radius) * std::cos(half));
    const float chord = arcAngle < 180 ? float(diameter * std::sin(half)) : diameter;
    size = {chord, trussHeight, zOffset + radius};
    CurvedTrussObject::updateBoundsFromSize();
    ++version;
}

std::unique_ptr<RenderObject> CurvedTrussObject::clone() const
{
    return std::make_unique<CurvedTrussObject>(*this);
}

void CurvedTrussObject::updateBoundsFromSize()
{
    // The upstage face always comes out at minus the radius, because the depth is zOffset plus the
    // radius.
    localCorners = centred_box(size, zOffset - size.z(), zOffset);
    worldCorners = {};
}

PlotPlacement CurvedTrussObject::plotOrientation(const QMatrix4x4 &view) const
{
    constexpr double shortest = 0.01;
    const QMatrix4x4 inView = view.inverted() * orientation;
    // The truss's down axis gives the angle unless it points along the line of sight and leaves
    // almost nothing on the paper, as in a plan of a level truss. Then the direction of the arc's
    // top takes over.
    QVector3D arrow = inView.map(QVector3D(0, -1, 0));
    if (std::hypot(double(arrow.x()), double(arrow.y())) <= shortest)
        arrow = inView.map(QVector3D(0, 0, -1));
    return {false, float(-qRadiansToDegrees(std::atan2(double(arrow.x()), double(arrow.y()))))};
}

std::unique_ptr<RenderObject> HiddenRigObject::clone() const
{
    return std::make_unique<HiddenRigObject>(*this);
}

// ---- Drapes ----------------------------------------------------------------------------------------------

DrapeObject::DrapeObject(uint32_t id, const RoomObjectSpec &spec)
    : RenderObject(id, spec, spec.centred), drapeParam1(spec.param1 > 0.01f ? spec.param1 : 0.3f),
      drapeParam2(spec.param2), drapeParam3(spec.param3 > 0.01f ? spec.param3 : 0.4f)
{
    // Parameters 1 and 3 fall back to 0.3 and 0.4 at 0.01 or less, so neither starts out as zero
    // or negative; parameter 2 is taken as it comes.
    DrapeObject::updateBoundsFromSize();
}

std::unique_ptr<RenderObject> DrapeObject::clone() const
{
    return std::make_unique<DrapeObject>(*this);
}

void DrapeObject::updateBoundsFromSize()
{
    localCorners = centred_box(size);
    worldCorners = {};
}

// ---- Forms and models ------------------------------------------------------------------------------------

void StandingObject::updateBoundsFromSize()
{
    // The same box as centred_box gives, but with its corners in another order: index 1 is a top
    // corner here and a bottom one there.
    const float x = size.x() / 2, y = size.y(), z = size.z() / 2;
    localCorners = {
        {{-x, 0, -z}, {-x, y, -z}, {x, y, -z}, {x, 0, -z}, {x, 0, z}, {x, y, z}, {-x, y, z}, {-x, 0, z}}};
    worldCorners = {};
}

QPointF StandingObject::plotPosition(const QMatrix4x4 &toPlot) const
{
    // Half the height is turned with the item, so one of 2 m that lies on its side is plotted 1 m
    // away from its origin.
    const QVector3D middle = origin + rotation.map(QVector3D(0, size.y() / 2, 0));
    return toPlot.map(middle).toPointF();
}

// Empty when there is no such picture. Names come with the show and must not lead to other files.
static QString picture_path(const QString &name)
{
    // cleanPath drops a trailing slash, so it is added again; without it a sibling folder whose
    // name merely begins with "bitmaps" would pass the test below. The second cleanPath resolves
    // "..", which makes "../x.png" fail that test.
    const QString folder = QDir::cleanPath(datadir_file_path("show/bitmaps")) + '/';
    const QString path = QDir::cleanPath(folder + name);
    if (!path.startsWith(folder)) {
        host_log_file_error("Not a picture of the show: %s", qPrintable(name));
        return {};
    }
    return vis_request_file(path) ? path : QString();
}

FormObject::FormObject(uint32_t id, const RoomObjectSpec &spec)
    : StandingObject(id, spec, false), formTypeCode(spec.typeCode)
{
    updateBoundsFromSize();
    if (spec.resourceName.isEmpty())
        return;
    static const QRegularExpression media_server("^mp([0-9]+)\\s*$");
    const QRegularExpressionMatch match = media_server.match(spec.resourceName);
    // "mp3" gives output 3, while "mp3.png" doesn't match and is looked up as a picture. The
    // return keeps picturePath empty, so a form has one or the other.
    if (match.hasMatch()) {
        mediaOutput = match.captured(1).toUInt(); // 0 when it is too large
        return;
    }
    picturePath = picture_path(spec.resourceName);
}

std::unique_ptr<RenderObject> FormObject::clone() const
{
    return std::make_unique<FormObject>(*this);
}

ModelObject::ModelObject(uint32_t id, const RoomObjectSpec &spec)
    : StandingObject(id, spec, false), modelPath(spec.resourceName), modelTypeCode(spec.typeCode),
      givenSize(spec.size)
{
    updateBoundsFromSize();
}

std::unique_ptr<RenderObject> ModelObject::clone() const
{
    return std::make_unique<ModelObject>(*this);
}

// An item that gives no size gets the model's own, one that gives only its height keeps the proportions.
void ModelObject::setModelData(ModelDataPtr data)
{
    model = std::move(data);
    // Without data the last scale and size stay as they are.
    if (!model)
        return;
    // Starts from givenSize, not `size`, so that a second model is fitted to what the item asked
    // for and not to the first model's result.
    const QVector3D wanted = givenSize.isNull() ? model->defaultSize : givenSize;
    const QVector3D extents = model->extents;
    const auto factor = [](float length, float extent) { return extent == 0 ? 1 : length / extent; };
    float x = factor(wanted.x(), extents.x());
    float y = factor(wanted.y(), extents.y());
    float z = factor(wanted.z(), extents.z());
    // A factor of 0 marks a length that wasn't given and borrows from another axis. With only a
    // height of 2 and extents of 1, 4, 2 the factors are 0, 0.5, 0: x finds z still 0, z takes 0.5
    // from y, and the second test of x then gets it from z. The size becomes 0.5, 2, 1.
    if (x == 0)
        x = z;
    if (y == 0)
        y = x;
    if (z == 0)
        z = y;
    if (x == 0)
        x = z;
    modelScale = {x, y, z};
    size = modelScale * extents;
    updateBoundsFromSize();
    ++version;
}
