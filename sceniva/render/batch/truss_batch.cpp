// Rigging, built of tubes as it is in reality.
#include "sceniva/render/batch/batch_builders.h"

#include "sceniva/render/mesh/primitives.h"
#include "sceniva/render/textures/texture_store.h"
#include "sceniva/scene/objects/room_objects.h"

#include <QQuaternion>
#include <QtMath>
#include <algorithm>
#include <cmath>

namespace
{

// Tubes are placed by their middle line. Chords therefore lie TUBE inside the size of the truss,
// so that their surface and not their middle ends there.
constexpr float TUBE = 0.025f, BRACE = 0.0125f; // radii
constexpr int CHORD_SIDES = 8, SIDES = 6, PIPE_SIDES = 12;

// Tubes that become one mesh.
class TubeWork
{
public:
    explicit TubeWork(MeshStore &meshes) : meshes(meshes) {}

    // Builds the tube along the z axis from the origin, turns that axis towards the other end and
    // moves it to from. A frustum with two equal radii is a cylinder. The normals get the turn
    // alone, as moving them would spoil their direction.
    void tube(const QVector3D &from, const QVector3D &to, float radius, int sides)
    {
        const QQuaternion turn = QQuaternion::rotationTo({0, 0, 1}, to - from);
        QMatrix4x4 place, normals;
        place.translate(from);
        place.rotate(turn);
        normals.rotate(turn);
        parts.push_back(
            buildFrustumMesh(meshes, sides, place, normals, radius, radius, (to - from).length()));
    }

    // Closes the end of a pipe. It has PIPE_SIDES corners and the radius TUBE, the same as the
    // pipe, so that the rims fit; a pipe with another number of sides would show gaps.
    void cap(const QVector3D &middle, const QVector3D &outwards)
    {
        const QQuaternion turn = QQuaternion::rotationTo({0, 0, 1}, outwards);
        QMatrix4x4 place, normals;
        place.translate(middle);
        place.rotate(turn);
        normals.rotate(turn);
        parts.push_back(buildDiscMesh(meshes, PIPE_SIDES, place, normals, TUBE));
    }

    // Round the y axis, its middle upstage.
    void arc(float height, float radius, float degrees)
    {
        constexpr int STEPS_PER_TURN = 72;
        QMatrix4x4 place;
        place.translate(0, height, 0);
        // The mesh builder takes a diameter, while the callers here work with radii.
        parts.push_back(
            buildBentTubeMesh(meshes, SIDES, STEPS_PER_TURN, place, QMatrix4x4(), 2 * radius, degrees, TUBE));
    }

    BatchPtr batch(uint32_t itemId, ObjectUniformBlock &blocks)
    {
        // One range for all parts lets the whole truss go out in one draw call. The texture is set
        // on the combined range because that is the one the batch draws.
        MeshRange whole = meshes.combineRanges(parts);
        whole.textureId = TEXTURE_GREY60;
        auto result = std::make_unique<RenderBatch>(blocks, itemId, false);
        result->setRange(blocks, whole);
        return result;
    }

private:
    MeshStore &meshes;
    std::vector<MeshRange> parts;
};

// Bays are about as long as the truss is high. The limit is for sizes that no truss has.
int bayCount(float length, float height)
{
    constexpr float MOST = 1000;
    // A height of 0 would divide by zero, so it gives no bays. Length 2.95 and height 0.475 give
    // 6.21, so 6 bays.
    const float bays = height > 0 ? std::floor(length / height) : 0;
    // The limit is applied before the cast, as a float too large for int has no defined result. A
    // truss shorter than one bay gets no braces.
    return bays > 0 ? int(std::min(bays, MOST)) : 0;
}

} // namespace

BatchPtr buildPipeBatch(const PipeObject &pipe, MeshStore &meshes, ObjectUniformBlock &blocks)
{
    // The pipe is centred on x and rests on y = 0, so its middle line is at the height TUBE. A
    // size of 2 runs from -1 to 1.
    const QVector3D end(pipe.size.x() / 2, TUBE, 0), start(-end.x(), TUBE, 0);
    TubeWork work(meshes);
    work.tube(start, end, TUBE, PIPE_SIDES);
    work.cap(start, {-1, 0, 0});
    work.cap(end, {1, 0, 0});
    return work.batch(pipe.id, blocks);
}

BatchPtr buildStraightTrussBatch(const StraightTrussObject &truss, MeshStore &meshes,
                                 ObjectUniformBlock &blocks)
{
    const float half = truss.size.x() / 2, height = truss.size.y();
    // With size 3 by 0.5 by 0.5, half is 1.5, end 1.475, side 0.225, bottom 0.025 and top 0.475.
    const float end = half - TUBE;                  // the middle of the end posts
    const float side = truss.size.z() / 2 - TUBE;   // of the chords
    const float bottom = TUBE, top = height - TUBE; // of the chords
    TubeWork work(meshes);
    for (const float z : {-side, side}) {
        for (const float y : {bottom, top}) {
            work.tube({-half, y, z}, {half, y, z}, TUBE, CHORD_SIDES);
        }
    }
    for (const float x : {-end, end}) {
        for (const float z : {-side, side}) {
            // The post goes up to the full height, past the middle of the upper chord, so it
            // closes the corner at the top.
            work.tube({x, bottom, z}, {x, height, z}, TUBE, SIDES);
        }
        for (const float y : {bottom, top}) {
            work.tube({x, y, -side}, {x, y, side}, TUBE, SIDES);
        }
    }

    // Bays fill the space between the middles of the end posts. In the example above that is 2.95,
    // so 6 bays of about 0.49 each.
    const int bays = bayCount(2 * end, top);
    for (int bay = 0; bay < bays; bay++) {
        // Both ends come from the bay number and not from a running sum, so one bay ends exactly
        // where the next begins.
        const float from = -end + 2 * end * float(bay) / float(bays);
        const float to = -end + 2 * end * float(bay + 1) / float(bays);
        // Changing sides in every other bay makes the braces meet: the lower one ends at -side in
        // bay 0 and starts at -side in bay 1. The same holds on the other three faces.
        const float z = bay % 2 ? -side : side; // the braces zigzag
        work.tube({from, bottom, z}, {to, bottom, -z}, BRACE, SIDES);
        work.tube({from, top, -z}, {to, top, z}, BRACE, SIDES);
        work.tube({from, bottom, -z}, {to, top, -z}, BRACE, SIDES);
        work.tube({from, top, z}, {to, bottom, z}, BRACE, SIDES);
    }
    return work.batch(truss.id, blocks);
}

// ---- Curved ----------------------------------------------------------------------------------------------

namespace
{

struct Arc {
    explicit Arc(const CurvedTrussObject &truss)
        : degrees(truss.arcAngle), radius(truss.diameter / 2), top(truss.trussHeight - TUBE),
          outer(radius - TUBE), inner(radius - (truss.radialWidth - TUBE))
    {
    }

    float degrees;
    // Has to be declared before outer and inner, which are initialised from it; members are set in
    // the order of their declaration.
    float radius;
    float top;          // of the chords, as are the next two
    float outer, inner; // radii
};

// Closes both ends with a frame of two rails and two posts. Each is laid out at the middle of the
// arc, on the negative z axis, and then turned by half the arc to either side.
void addArcEnds(TubeWork &work, const Arc &arc)
{
    for (const float degrees : {arc.degrees / 2, -arc.degrees / 2}) {
        QMatrix4x4 turn;
        turn.rotate(degrees, 0, 1, 0);
        for (const float y : {arc.top, TUBE}) {
            // Starts at the full radius, not at outer, to reach the outside of the chord.
            work.tube(turn.map(QVector3D(0, y, -arc.radius)), turn.map(QVector3D(0, y, -arc.inner)), TUBE,
                      SIDES);
        }
        for (const float radius : {arc.inner, arc.outer}) {
            work.tube(turn.map(QVector3D(0, TUBE, -radius)), turn.map(QVector3D(0, arc.top + TUBE, -radius)),
                      TUBE, SIDES);
        }
    }
}

// Four braces from chord to chord. Each bay mirrors the one before it.
void addArcBay(TubeWork &work, const Arc &arc, float middle, float degrees, bool mirrored)
{
    const float half = qDegreesToRadians(degrees) / 2;
    // The sign swaps the two ends of the bay. As with the straight truss, neighbours need opposite
    // signs for their braces to meet at the chords.
    const float side = mirrored ? -std::sin(half) : std::sin(half);
    const float outerX = arc.outer * side, outerZ = -arc.outer * std::cos(half);
    const float innerX = arc.inner * side, innerZ = -arc.inner * std::cos(half);
    QMatrix4x4 turn;
    turn.rotate(middle, 0, 1, 0);
    const auto brace = [&](const QVector3D &from, const QVector3D &to) {
        work.tube(turn.map(from), turn.map(to), BRACE, SIDES);
    };
    // In turn: the inner side, the outer side, the bottom and the top.
    brace({innerX, TUBE, innerZ}, {-innerX, arc.top, innerZ});
    brace({-outerX, TUBE, outerZ}, {outerX, arc.top, outerZ});
    brace({outerX, TUBE, outerZ}, {-innerX, TUBE, innerZ});
    brace({-outerX, arc.top, outerZ}, {innerX, arc.top, innerZ});
}

} // namespace

BatchPtr buildCurvedTrussBatch(const CurvedTrussObject &truss, MeshStore &meshes, ObjectUniformBlock &blocks)
{
    const Arc arc(truss);
    TubeWork work(meshes);
    for (const float y : {TUBE, arc.top}) {
        for (const float radius : {arc.outer, arc.inner}) {
            work.arc(y, radius, arc.degrees);
        }
    }
    // A full circle has no ends to close.
    if (arc.degrees < 360) {
        addArcEnds(work, arc);
    }
    // Counts bays along the length of the arc. Diameter 4, 90 degrees and top 0.475 give a length
    // of 3.12, so 6 bays of 15 degrees.
    const int bays = bayCount((truss.diameter - TUBE) * float(M_PI) * arc.degrees / 360, arc.top);
    for (int bay = 0; bay < bays; bay++) {
        const float degrees = arc.degrees / float(bays);
        // The middles lie evenly round 0: with 6 bays of 15 degrees they go from -37.5 to 37.5, so
        // the outermost bays end at 45 degrees, where the end frames are.
        addArcBay(work, arc, (float(bay) + 0.5f - float(bays) / 2) * degrees, degrees, bay % 2);
    }
    return work.batch(truss.id, blocks);
}
