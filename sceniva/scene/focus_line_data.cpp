/*
 * Keeps a line in space in two forms, as a centre with two rotations and a length, and as two end
 * points, and tells listeners and consoles of changes. Setters for single values fill in the rest
 * from the present state and go through change() to setAll(), which compares, stores, emits and
 * sends. setEndpoints() works the other way round: it derives the centre form from the ends and
 * keeps setAll() from computing them again. Editors are counted, and while one is open a request
 * to hide the line is turned down.
 */
#include "sceniva/scene/focus_line_data.h"

#include <QMatrix4x4>
#include <QTimer>
#include <QtMath>

#include <cmath>

#include "sceniva/scene/hooks.h"

namespace
{

constexpr float DEFAULT_LENGTH = 5;
constexpr float STEP = 0.25f;                               // metres, for a step of an encoder
constexpr float METRES = 2, QUARTER_TURN = 90, LENGTHS = 5; // what bumping rounds to

float reduced(float degrees)
{
    // The result lies between -180 and 180: 270 is nearest to one whole turn, so it becomes -90.
    return std::remainder(degrees, 360.0f);
}

float bumped(float value, float unit, bool up)
{
    // Going down, a value between two multiples stops at the lower one and a multiple moves a full
    // unit: with a unit of 2, 3 gives ceil(1.5) - 1 = 1, so 2, and 4 gives 2 - 1 = 1, also 2.
    const float count = value / unit;
    return unit * (up ? std::trunc(count) + 1 : std::ceil(count) - 1);
}

// A line without a length has no direction; it stands square to everything.
float angle_between(const QVector3D &a, const QVector3D &b)
{
    if (a.isNull())
        return 90;
    // Gives 0 to 180 degrees and needs no unit vectors. The sense of the turn is lost, so
    // setEndpoints() puts the sign back.
    return qRadiansToDegrees(std::atan2(QVector3D::crossProduct(a, b).length(), QVector3D::dotProduct(a, b)));
}

QMatrix4x4 turned_about_z(float degrees)
{
    QMatrix4x4 matrix;
    matrix.rotate(degrees, 0, 0, 1);
    return matrix;
}

} // namespace

namespace Vis
{

FocusLineData::FocusLineData()
{
    // Nothing is sent from here, since active is still false and resetData() stops after clearing.
    resetData(true);
}

void FocusLineData::announce()
{
    if (!active)
        return;
    emit lineChanged(end1, end2);
    emit recalcLine(end1, end2);
}

void FocusLineData::sendToConsole(bool shown) const
{
    // A point is marked by the flag, which vis_focus_line_from_console() turns back into isLine.
    vis_focus_line_to_console({shown, place.x(), place.y(), place.z(), turnY, turnZ, extent,
                               line ? uint16_t(0) : FOCUS_LINE_POINT});
}

// ---- Showing it ------------------------------------------------------------------------------------------

void FocusLineData::setActive(bool wanted, bool updateKes)
{
    if (!wanted && editors) {
        setActive(true, false);
        // The console is told a moment later: nothing can be sent to a console while its own message is
        // handled.
        QTimer::singleShot(0, this, [this] { sendToConsole(active); });
        // Goes out even if the line was active all along, so that a listener that already shows it
        // as off is put right.
        emit activeChanged(true);
        return;
    }
    if (wanted == active)
        return;
    active = wanted;
    if (active) {
        // A line switched on by a console is only drawn; the heads are focused again just for a
        // change made here.
        if (updateKes) {
            sendToConsole(true);
            emit recalcLine(end1, end2);
        }
        emit lineChanged(end1, end2);
    }
    emit activeChanged(active);
}

void FocusLineData::incEditors()
{
    ++editors;
}

// The count is checked a moment later: the next editor often opens in the same event that closes the last
// one.
void FocusLineData::decEditors()
{
    // A surplus call is ignored, so the count stays at 0 or above.
    if (!editors)
        return;
    --editors;
    // Several editors closing in one event share a single check.
    if (editCheckPending)
        return;
    editCheckPending = true;
    QTimer::singleShot(0, this, &FocusLineData::checkEditorCount);
}

void FocusLineData::checkEditorCount()
{
    // Cleared first, so that the next decEditors() can queue a check again. An editor opened in
    // the meantime keeps the line active.
    editCheckPending = false;
    if (!editors)
        setActive(false, true);
}

// ---- The geometry ----------------------------------------------------------------------------------------

void FocusLineData::updateEnds()
{
    // Qt applies the last call first: the line lies along x, is turned about y, then about z, then
    // moved. With length 4, turnZ 90 and the centre at 0, end1 is (0, -2, 0) and end2 (0, 2, 0).
    QMatrix4x4 matrix;
    matrix.translate(place);
    matrix.rotate(turnZ, 0, 0, 1);
    matrix.rotate(turnY, 0, 1, 0);
    end1 = matrix.map(QVector3D(-0.5f * extent, 0, 0));
    end2 = matrix.map(QVector3D(0.5f * extent, 0, 0));
}

void FocusLineData::setAll(QVector3D position, float yRotation, float zRotation, float length, bool isLine,
                           bool updateKes, bool updateEndpoints)
{
    // Folded before the comparison, so that 370 degrees counts as no change from 10.
    yRotation = reduced(yRotation);
    zRotation = reduced(zRotation);
    // Compared before anything is stored. The signals wait until all five values are in place, so
    // a slot that reads position, rotations and length gets the new set.
    const bool x = position.x() != place.x(), y = position.y() != place.y(), z = position.z() != place.z();
    const bool longer = length != extent, yTurned = yRotation != turnY, zTurned = zRotation != turnZ;
    const bool otherForm = isLine != line;
    if (!(x || y || z || longer || yTurned || zTurned || otherForm))
        return;
    place = position;
    turnY = yRotation;
    turnZ = zRotation;
    extent = length;
    line = isLine;

    if (x)
        emit xPositionChanged(place.x());
    if (y)
        emit yPositionChanged(place.y());
    if (z)
        emit zPositionChanged(place.z());
    if (longer)
        emit lengthChanged(extent);
    if (yTurned)
        emit yRotationChanged(turnY);
    if (zTurned)
        emit zRotationChanged(turnZ);
    if (otherForm)
        emit isLineChanged(line);

    // setEndpoints() passes false, since it has stored the exact ends and computing them from
    // angles would round them.
    if (updateEndpoints)
        updateEnds();
    if (updateKes) {
        sendToConsole(editors != 0);
        if (active)
            emit recalcLine(end1, end2);
    }
    if (active)
        emit lineChanged(end1, end2);
    emit allChanged(place, turnY, turnZ, extent, line);
}

void FocusLineData::change(QVector3D position, float yRotation, float zRotation, float length)
{
    // For changes made here: the form stays, the ends follow and the console is told.
    setAll(position, yRotation, zRotation, length, line, true, true);
}

void FocusLineData::setIsLine(bool isLine, bool updateKes, bool forceSetAll)
{
    if (isLine == line && !forceSetAll)
        return;
    float length = extent;
    // Length follows form: a point gets 0, so that its ends coincide, and a line made from a
    // length of 0 gets the default. Another length is kept.
    if (isLine != line && !isLine && length > 0)
        length = 0;
    else if (isLine != line && isLine && length == 0)
        length = DEFAULT_LENGTH;
    setAll(place, turnY, turnZ, length, isLine, updateKes, true);
}

void FocusLineData::resetData(bool point)
{
    // Set before clearData(), whose signals carry the form.
    line = !point;
    clearData();
    if (!active)
        return;
    announce();
    sendToConsole(true);
}

// Emits without comparing, and draws even while inactive. The form and active stay as they are,
// and consoles are told nothing; resetData() does that.
void FocusLineData::clearData()
{
    place = {};
    turnY = turnZ = 0;
    extent = DEFAULT_LENGTH;
    updateEnds();
    emit lineChanged(end1, end2);
    emit xPositionChanged(0);
    emit yPositionChanged(0);
    emit zPositionChanged(0);
    emit yRotationChanged(0);
    emit zRotationChanged(0);
    emit lengthChanged(extent);
    emit isLineChanged(line);
    emit allChanged(place, turnY, turnZ, extent, line);
    emit cleared();
}

// ---- One value at a time ---------------------------------------------------------------------------------

void FocusLineData::setPosition(QVector3D position)
{
    change(position, turnY, turnZ, extent);
}

void FocusLineData::setXPosition(float x)
{
    setPosition({x, place.y(), place.z()});
}

void FocusLineData::setYPosition(float y)
{
    setPosition({place.x(), y, place.z()});
}

void FocusLineData::setZPosition(float z)
{
    setPosition({place.x(), place.y(), z});
}

void FocusLineData::setYRotation(float degrees)
{
    change(place, degrees, turnZ, extent);
}

void FocusLineData::setZRotation(float degrees)
{
    change(place, turnY, degrees, extent);
}

void FocusLineData::setLength(float length)
{
    change(place, turnY, turnZ, length);
}

void FocusLineData::adjustXPosition(float steps)
{
    // Steps may be negative or fractions: -2 moves it by -0.5 m.
    setXPosition(place.x() + STEP * steps);
}

void FocusLineData::adjustYPosition(float steps)
{
    setYPosition(place.y() + STEP * steps);
}

void FocusLineData::adjustZPosition(float steps)
{
    setZPosition(place.z() + STEP * steps);
}

void FocusLineData::adjustYRotation(float steps)
{
    // Passing half a turn is folded in setAll(): 179 and 2 steps give 181, stored as -179.
    setYRotation(turnY + steps);
}

void FocusLineData::adjustZRotation(float steps)
{
    setZRotation(turnZ + steps);
}

void FocusLineData::adjustLength(float steps)
{
    setLength(extent + STEP * steps);
}

void FocusLineData::bumpXPosition(bool up)
{
    setXPosition(bumped(place.x(), METRES, up));
}

void FocusLineData::bumpYPosition(bool up)
{
    setYPosition(bumped(place.y(), METRES, up));
}

void FocusLineData::bumpZPosition(bool up)
{
    setZPosition(bumped(place.z(), METRES, up));
}

void FocusLineData::bumpYRotation(bool up)
{
    // From 180 upwards this asks for 270, which is stored as -90.
    setYRotation(bumped(turnY, QUARTER_TURN, up));
}

void FocusLineData::bumpZRotation(bool up)
{
    setZRotation(bumped(turnZ, QUARTER_TURN, up));
}

void FocusLineData::bumpLength(bool up)
{
    setLength(bumped(extent, LENGTHS, up));
}

void FocusLineData::mirrorLine()
{
    // Mirrors at x = 0. Negating both angles gives the mirrored direction reversed, which is the
    // same line with its ends swapped.
    change({-place.x(), place.y(), place.z()}, -turnY, -turnZ, extent);
}

// ---- By its ends -----------------------------------------------------------------------------------------

void FocusLineData::setV1(QVector3D end)
{
    setEndpoints(end, end2, false);
}

void FocusLineData::setV2(QVector3D end)
{
    // Without effect on a point, whose second end follows the first.
    setEndpoints(end1, end, false);
}

void FocusLineData::setEndpoints(QVector3D newV1, QVector3D newV2, bool alwaysSend)
{
    if (!line)
        newV2 = newV1;
    if (!alwaysSend && newV1 == end1 && (!line || newV2 == end2))
        return;
    // Stored before setAll(), whose signals carry these ends.
    end1 = newV1;
    end2 = newV2;
    if (!line) {
        setAll(end1, 0, 0, 0, false, true, false);
        return;
    }
    // Undoes updateEnds(), where end1 lies on the -x side before turning. For ends (0, 2, 0) and
    // (0, -2, 0), along is (0, 1, 0) and across (1, 0, 0), giving z 90. Turned back, level is (1,
    // 0, 0), giving y 180.
    const QVector3D along = (end1 - end2).normalized();
    // Level and square to the line. For an upright line it is null, and angle_between() then
    // settles zRotation at 90.
    const QVector3D across = QVector3D::crossProduct(along, {0, 0, 1}).normalized();
    float zRotation = angle_between(across, {0, -1, 0});
    if (across.x() < 0)
        zRotation = -zRotation;
    // With the turn about z taken out, the line lies in the x-z plane and only the turn about y is
    // left to measure.
    const QVector3D level = turned_about_z(-zRotation).map(along);
    float yRotation = angle_between(level, {-1, 0, 0});
    if (level.z() < 0)
        yRotation = -yRotation;
    setAll(end1 + 0.5f * (end2 - end1), yRotation, zRotation, (end1 - end2).length(), true, true, false);
}

} // namespace Vis
