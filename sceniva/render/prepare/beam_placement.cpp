#include "sceniva/render/prepare/beam_placement.h"

#include "sceniva/render/frame/render_data.h"
#include "sceniva/scene/fixture/element_layout.h"
#include "sceniva/scene/fixture/fixture_template_spec.h"
#include "sceniva/scene/fixture/multi_tilt_render_object.h"

#include <QtMath>
#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace
{

// A fixture whose beams are being placed.
struct BeamSource {
    const BeamPlacing &placing;
    float beamCount;
    float lensFactor;
    std::optional<QVector3D> sharedLight; // of all lamps behind one lens
};

// Where a beam leaves the fixture. It runs along -y.
struct BeamPlace {
    QVector3D lens;
    QMatrix4x4 rotation;
};

QMatrix4x4 turned(const QVector3D &degrees)
{
    QMatrix4x4 turn;
    turn.rotate(degrees.y(), 0, 1, 0);
    turn.rotate(degrees.x(), 1, 0, 0);
    turn.rotate(degrees.z(), 0, 0, 1);
    return turn;
}

QVector3D shownColour(const FixtureElement &element)
{
    return element.shutterPhase ? QVector3D(element.red, element.green, element.blue) * element.intensity()
                                : QVector3D();
}

// The light of all lamps behind one lens, each with its own shutter.
std::optional<QVector3D> sharedLight(const std::vector<FixtureElement> &lamps)
{
    if (lamps.empty()) {
        return {};
    }
    QVector3D sum;
    for (const FixtureElement &lamp : lamps) {
        sum += shownColour(lamp);
    }
    return sum / float(lamps.size());
}

bool sendsLight(const QVector3D &light, const FixtureElement &element, const BeamSource &source)
{
    return element.enabled && source.lensFactor != 0 && (light.x() > 0 || light.y() > 0 || light.z() > 0);
}

// The length at which the light has spread so far that little of it is left.
float beamLength(float halfAngle)
{
    const float u = (1 - std::cos(halfAngle)) * 0.5f * 0.01f;
    return (std::sqrt(4 * u + 0.0004f) - 0.02f) / (2 * u);
}

// The beam looks along -y, projections look along -z.
const QMatrix4x4 &beamToProjection()
{
    static const QMatrix4x4 turn(1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1);
    return turn;
}

// The inverse of a beam's projection matrix: from the cube back to the pyramid of its light.
QMatrix4x4 inverseProjection(float tangent, float start, float length)
{
    const float k = 1 / (2 * length * start);
    return {
        tangent, 0, 0, 0, 0, tangent, 0, 0, 0, 0, 0, -1, 0, 0, (start - length) * k, (start + length) * k};
}

void placeFraming(const FixtureElement &element, BeamBlock &block)
{
    const float turn = qDegreesToRadians(element.framingRotation.current);
    for (int blade = 0; blade < 4; blade++) {
        const float side = turn + float(blade) * float(M_PI_2);
        const float in = element.framing[blade].current;
        const float edge = side + qDegreesToRadians(element.framing[4 + blade].current);
        block.frames[blade] = {std::sin(side) * in, std::cos(side) * in, -std::sin(edge), -std::cos(edge)};
    }
    const bool rectangular = element.cellFlag == CELL_RECTANGULAR && !element.cellLens.empty() &&
                             element.cellLens[0].x() > 0 && element.cellLens[0].y() > 0;
    block.beamAspectRatio = rectangular ? element.cellLens[0].x() / element.cellLens[0].y() : 1;
}

void placePrisms(const FixtureElement &element, BeamRecord &beam)
{
    const struct {
        int32_t shape;
        float angle;
    } wheels[] = {{element.effectSlot, element.effectAngle}, {element.prismSlot, element.prismAngle}};
    beam.prismCount = 0;
    for (const auto &wheel : wheels) {
        if (wheel.shape == 0) {
            continue;
        }
        BeamPrism &prism = beam.prisms[beam.prismCount];
        if (beam.prismIds[beam.prismCount] != uint32_t(wheel.shape)) {
            beam.prismIds[beam.prismCount] = uint32_t(wheel.shape);
            const ElementLayout &layout =
                ElementLayout::forCount(uint32_t(wheel.shape), elementShapeCode(element.lensKind));
            prism = {{}, layout.spread};
            for (const ElementFacet &facet : layout.facets) {
                prism.facets.emplace_back(facet.x, facet.y, facet.scaleX, facet.scaleY);
            }
        }
        if (prism.spread > 0) {
            beam.prismAngles[beam.prismCount++] = wheel.angle;
        }
    }
}

// Writes the values of the block that depend on the fixture alone.
void placeBeamMatrices(const FixtureElement &element, const BeamPlace &place, BeamRecord &beam,
                       BeamBlock &block)
{
    const float start = std::max(element.pointSourceDistance, 0.001f); // from the lamp to the lens
    const float half = qDegreesToRadians(element.beamAngle) / 2;
    const float tangent = std::tan(half);
    const float length = std::max(beamLength(half), start + 0.01f);
    const QMatrix4x4 toBeam = place.rotation.transposed(); // a rotation's inverse
    const QVector3D lamp = place.lens + place.rotation.mapVector({0, start, 0});

    beam.beamView = toBeam;
    beam.beamView.translate(-lamp);
    beam.model = {};
    beam.model.translate(lamp);
    beam.model *= place.rotation;
    beam.iris = element.iris;

    QMatrix4x4 projection, bias;
    projection.perspective(element.beamAngle, 1, start + 0.001f, length);
    beam.lightVpMatrix = projection * beamToProjection() * beam.beamView;
    bias.translate(0.5f, 0.5f, 0.5f);
    bias.scale(0.5f);

    block.beamParams = {tangent, length, 1 / (tangent * tangent), 0};
    block.pointSource = QVector4D(lamp, start);
    block.textureProjMatrix = bias * beam.lightVpMatrix;
    block.invBeamMat =
        beam.model * beamToProjection().transposed() * inverseProjection(tangent, start, length);
    block.beamRot = toBeam;
    placePrisms(element, beam);
}

// How far along its axis a beam can get before all of its light has met the floor or the rear wall.
// Beams are several times longer than a room is high, and what lies behind the floor would cover much of the
// picture.
float lengthInRoom(const BeamPlacing &placing, const BeamRecord &beam, const BeamBlock &block)
{
    constexpr float NEVER = std::numeric_limits<float>::infinity();
    const QVector3D half = placing.frame.roomSize / 2;
    const QVector3D lamp = block.pointSource.toVector3D() + placing.datum; // the floor's middle is at 0
    const QVector3D lens = lamp + beam.model.mapVector({0, -block.pointSource.w(), 0});
    if (lens.y() <= 0 || lens.z() <= -half.z()) {
        return NEVER;
    }
    const float tangent = block.beamParams.x();
    // Lengths along the axis, until the last corner of the beam meets the floor or the wall.
    float toFloor = 0, toWall = 0;
    for (const QVector2D corner : {QVector2D(-1, -1), {-1, 1}, {1, -1}, {1, 1}}) {
        const QVector3D way = beam.model.mapVector({corner.x() * tangent, -1, corner.y() * tangent});
        const float down = way.y() < 0 ? (lamp.y() + Vis::ROOM_WALL_THICKNESS) / -way.y() : NEVER;
        const float back = way.z() < 0 ? (lamp.z() + half.z() + Vis::ROOM_WALL_THICKNESS) / -way.z() : NEVER;
        const QVector3D end = lamp + std::min(down, back) * way;
        const bool meetsRoom =
            std::fabs(end.x()) <= half.x() && end.y() <= 2 * half.y() && end.z() <= half.z();
        if (!meetsRoom) {
            return NEVER;
        }
        toFloor = std::max(toFloor, down);
        toWall = std::max(toWall, back);
    }
    return std::min(toFloor, toWall);
}

// How much of the mesh lies beyond `distance`, in the mesh's z. That runs from -1 at the beam's start to 1 at
// its full length, in steps like those of a depth buffer.
float meshBehind(float distance, float start, float length)
{
    return distance < length ? 2 * start * (length / distance - 1) / (length - start) : 0;
}

// Writes the values of the block that depend on the camera and the room.
void placeCamera(const BeamPlacing &placing, const BeamRecord &beam, BeamBlock &block)
{
    const QVector3D camera = beam.beamView.map(placing.frame.cameraPosition);
    block.beamCamera = QVector4D(camera, beam.iris);
    block.beamParams.setW((camera.x() * camera.x() + camera.z() * camera.z()) * block.beamParams.z() -
                          camera.y() * camera.y());

    const bool endsInRoom = !(placing.frame.renderOptions & Vis::NoShadows); // or else shines on
    const float length = block.beamParams.y();
    const float end = endsInRoom ? lengthInRoom(placing, beam, block) : length;
    block.meshCut = meshBehind(end, block.pointSource.w(), length);

    const QVector3D wall(0, 0, -placing.frame.roomSize.z() / 2 - placing.datum.z());
    const QVector3D floor(0, -placing.datum.y(), 0);
    const QVector3D wallNormal = beam.beamView.mapVector({0, 0, -1});
    const QVector3D floorNormal = beam.beamView.mapVector({0, -1, 0});
    block.clipPosA = QVector4D(beam.beamView.map(wall), floorNormal.x());
    block.clipPosB = QVector4D(beam.beamView.map(floor), floorNormal.y());
    block.clipNormalA = QVector4D(wallNormal, floorNormal.z());
}

void placeGobos(const FixtureElement &element, ObjectUniformBlock &crossSections, BeamRecord &beam)
{
    constexpr uint32_t LAST_ROUND_IMAGE = 30; // of the images that come with the program
    beam.gobos.clear();
    for (const int slot : {1, 2}) {
        const ElementImage image = element.selectIds(slot);
        if (image.id == 0) {
            continue;
        }
        BeamGobo gobo{image.id, 0};
        if (image.id > LAST_ROUND_IMAGE && image.angle != 0) {
            QMatrix4x4 turn;
            turn.rotate(image.angle, 0, 0, 1);
            gobo.crossSection = crossSections.append();
            crossSections.block<CrossSectionBlock>(gobo.crossSection).mvpMatrix = turn;
        }
        beam.gobos.push_back(gobo);
    }
}

void placeBeam(const FixtureElement &element, const BeamPlace &place, const BeamSource &source,
               BeamRecord &beam)
{
    const BeamPlacing &placing = source.placing;
    auto &block = placing.beamBlocks.block<BeamBlock>(beam.beamBlock);
    const QVector3D light = source.sharedLight.value_or(shownColour(element));
    beam.visible = sendsLight(light, element, source);
    if (!beam.visible) {
        // A dark beam's block is emptied. The view's two renderers saw the beam last at different times, and
        // blocks that differ between them are uploaded with every frame.
        block = {};
        beam.seenRevision = 0;
        return;
    }
    placeFraming(element, block);
    if (element.revision != beam.seenRevision) {
        beam.seenRevision = element.revision;
        placeBeamMatrices(element, place, beam, block);
    }
    placeCamera(placing, beam, block);
    placeGobos(element, placing.crossSections, beam);
    beam.drawBeam = (element.stateFlags & uint32_t(placing.frame.renderOptions) & 0xff) == 0;

    // Many beams of one fixture share its light.
    const float brightness = placing.frame.beamBrightness / (source.beamCount / 10 + 0.8f);
    block.colour = QVector4D(light * source.lensFactor * brightness, 1);
}

void showLens(const FixtureElement &element, const QVector3D &light, LensEntry &lens)
{
    lens.colour = light;
    lens.lensKind = element.goboSlot1;
    lens.stateFlags = element.selectionFlags;
}

} // namespace

void placeFixtureBeams(FixtureRenderObject &item, std::vector<LensEntry> &lenses, const BeamPlacing &placing)
{
    const QMatrix4x4 head = item.orientation * item.headRotation;
    const BeamSource source{placing, float(item.registrationCount()), item.lensFactor,
                            sharedLight(item.beams)};
    size_t beam = 0;
    for (size_t i = 0; i < item.lenses.size(); i++) {
        const FixtureElement &lens = item.lenses[i];
        if (i < lenses.size()) {
            showLens(lens, source.sharedLight.value_or(shownColour(lens)), lenses[i]);
        }
        for (size_t cell = 0; cell < lens.cellPositions.size() && beam < placing.beams.size(); cell++) {
            const QVector3D angles = cell < lens.cellVectors.size() ? lens.cellVectors[cell] : QVector3D();
            const BeamPlace place{item.firstElementWorld + head.mapVector(lens.cellPositions[cell]),
                                  head * turned(angles)};
            placeBeam(lens, place, source, placing.beams[beam++]);
        }
    }
}

void placeHeadBeam(MultiTiltRenderObject &item, uint32_t index, std::vector<LensEntry> &lenses,
                   const BeamPlacing &placing)
{
    if (lenses.empty() || index >= item.lenses.size() || index >= item.tilts.size()) {
        return;
    }
    const FixtureElement &lens = item.lenses[index];
    showLens(lens, shownColour(lens), lenses[0]);
    if (index >= placing.beams.size() || item.lenses[0].cellPositions.empty()) {
        return;
    }
    const QMatrix4x4 head = item.orientation * item.tilts[index].tiltRotation;
    // The lens has the same place in every head as in the first one.
    const QVector3D place = item.tilts[index].lensWorld + head.mapVector(item.lenses[0].cellPositions[0]);
    placeBeam(lens, {place, head}, {placing, float(item.registrationCount()), item.lensFactor, {}},
              placing.beams[index]);
}

void placeEmitters(const FixtureRenderObject &item, std::vector<EmitterEntry> &emitters)
{
    for (size_t i = 0; i < std::min(emitters.size(), item.lenses.size()); i++) {
        emitters[i].colour = shownColour(item.lenses[i]);
        emitters[i].stateFlags = item.lenses[i].selectionFlags;
    }
}
