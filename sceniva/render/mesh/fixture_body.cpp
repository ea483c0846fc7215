/*
 * Builds the housing of a head from frustums, domes, discs and boxes, in a combination chosen by
 * templateType. buildFixtureBodyMesh hands a BodyBuilder to the steps of one type; each step puts
 * a solid into the store and joins it to bodyRange, while lens faces are listed apart in
 * lensRanges. MeshStore::appendRange joins only ranges that touch, so the parts of the housing
 * have to be built one straight after another, with the lenses last.
 */
#include "sceniva/render/mesh/fixture_body.h"

#include "sceniva/render/mesh/primitives.h"

#include <algorithm>

namespace
{

constexpr int sides = 20;
constexpr uint32_t texture_grey15 = 22;

// Stands a solid upright that was built along its own z axis; `along` is where it then begins.
QMatrix4x4 upright(double along = 0)
{
    // Qt applies the last call to a point first: the solid moves along its own z axis, then z is
    // turned to y. A start of 0.3 ends at y = 0.3.
    QMatrix4x4 matrix;
    matrix.rotate(-90, 1, 0, 0);
    matrix.translate(0, 0, float(along));
    return matrix;
}

// Places a face that looks out of the front, where the light leaves.
QMatrix4x4 frontwards(double along, double x = 0, double z = 0)
{
    // The face is first turned to look along -z, then moved, then stood upright with the rest. A
    // point moved to (x, z, along) ends at (x, along, -z) in the head.
    QMatrix4x4 matrix = upright();
    matrix.translate(float(x), float(z), float(along));
    matrix.rotate(180, 1, 0, 0);
    return matrix;
}

// Places and lengths are multiplied by the head's length in here, but radii are passed on as they
// are, so callers have to scale them by the width or depth.
class BodyBuilder
{
public:
    BodyBuilder(MeshStore &store, const QVector3D &headSize, float lensSize)
        : x(headSize.x()), y(headSize.y()), z(headSize.z()), store(store), headSize(headSize),
          lensSize(lensSize)
    {
    }

    // `start` and `length` are fractions of the head's length.
    void frustum(double start, double bottomRadius, double topRadius, double length)
    {
        add(buildFrustumMesh(store, sides, upright(start * y), upright(), float(bottomRadius),
                             float(topRadius), float(length * y)));
    }
    void dome(double start, double radiusX, double radiusY, double height)
    {
        add(buildDomeMesh(store, sides, upright(start * y), upright(), float(radiusX), float(radiusY),
                          float(height * y)));
    }
    void frontCap(double radius, double place = -0.5)
    {
        add(buildDiscMesh(store, sides, frontwards(place * y), frontwards(0), float(radius)));
    }
    void backCap() { add(buildDiscMesh(store, sides, upright(0.5 * y), upright(), float(0.5 * x))); }
    void box() { add(buildBoxMesh(store, headSize, QMatrix4x4())); }

    // Closes the housing's end behind the lens: a lens smaller than the housing would leave a gap round it.
    void roundLens(double place)
    {
        frontCap(0.5 * x, place);
        // The lens stands a thousandth of the length in front of the cap, since two faces at the
        // same depth would flicker. With place -0.57 and a length of 1 it lies at -0.571.
        meshes.lensRanges.push_back(buildLensDiscMesh(store, frontwards((place - 0.001) * y), lensSize));
    }
    void squareLens(double offsetX = 0, double offsetZ = 0)
    {
        meshes.lensRanges.push_back(
            buildLensRectMesh(store, frontwards(-0.501 * y, offsetX, offsetZ), lensSize, lensSize));
    }

    const double x, y, z;
    FixtureBodyMeshes meshes;

private:
    void add(const MeshRange &range) { store.appendRange(meshes.bodyRange, range); }

    MeshStore &store;
    const QVector3D headSize;
    const float lensSize;
};

void build_spot(BodyBuilder &body, float lensSize)
{
    // The front is half as wide again as the lens, but no wider than the housing: a lens of 0.1 in
    // a head 0.4 wide gives 0.15, and one of 0.2 gives 0.2.
    const double frontRadius = std::min(0.5 * body.x, 1.5 * lensSize);
    body.frustum(-0.5, frontRadius, 0.5 * body.x, 0.5);
    body.frustum(0, 0.5 * body.x, 0.5 * body.x, 0.5);
    body.frontCap(frontRadius);
    body.backCap();
}

void build_waisted_body(BodyBuilder &body)
{
    // Each section starts where the one before ends, in place and in radius: -0.57 + 0.1 = -0.47,
    // then -0.2, -0.06 and 0.32. Whoever changes a length has to move all later starts, or a gap
    // opens.
    const double x = body.x;
    body.frustum(-0.57, 0.5 * x, 0.345 * x, 0.1);
    body.frustum(-0.47, 0.345 * x, 0.345 * x, 0.27);
    body.frustum(-0.2, 0.345 * x, 0.5 * x, 0.14);
    body.frustum(-0.06, 0.5 * x, 0.46 * x, 0.38);
    body.dome(0.32, 0.46 * x, 0.46 * x, 0.1);
    body.roundLens(-0.57);
}

void build_four_lens_box(BodyBuilder &body)
{
    body.box();
    for (double offsetZ : {0.1, -0.3})
        for (double offsetX : {0.25, -0.25})
            body.squareLens(offsetX * body.x, offsetZ * body.z);
}

} // namespace

FixtureBodyMeshes buildFixtureBodyMesh(MeshStore &store, uint32_t templateType, const QVector3D &headSize,
                                       float lensSize)
{
    // A head without a size gets neither housing nor lens faces, whatever its type.
    if (headSize.x() + headSize.y() + headSize.z() == 0)
        return {};
    BodyBuilder body(store, headSize, lensSize);
    const double x = body.x, z = body.z;
    switch (templateType) {
    case 1:
    case 2:
        body.box();
        if (lensSize != 0)
            body.squareLens();
        break;
    case 3:
        build_spot(body, lensSize);
        break;
    case 4:
    case 5:
    case 6:
    case 7:
        body.frustum(-0.5, 0.5 * x, 0.5 * x, 1);
        body.frontCap(0.5 * x);
        body.backCap();
        break;
    case 10:
        build_waisted_body(body);
        break;
    case 11:
    case 13:
        body.frustum(-0.55, 0.5 * x, 0.5 * z, 0.75);
        body.dome(0.2, 0.5 * x, 0.5 * z, 0.25);
        body.roundLens(-0.55);
        break;
    case 12:
        body.frustum(-0.3, 0.5 * x, 0.5 * x, 0.6);
        body.dome(0.3, 0.5 * x, 0.5 * z, 0.4);
        body.roundLens(-0.3);
        break;
    case 14:
        body.frustum(-0.55, 0.5 * x, 0.4 * x, 0.65);
        body.dome(0.1, 0.4 * x, 0.4 * z, 0.35);
        body.roundLens(-0.55);
        break;
    case 15:
        build_four_lens_box(body);
        break;
    default: // drawn by its lenses alone
        break;
    }
    // Set at the end, because the first part is copied into bodyRange together with its own
    // texture.
    body.meshes.bodyRange.textureId = texture_grey15;
    return body.meshes;
}
