/*
 * Estimates how many pixels the visible beams of a frame cover and compares the sum with a budget.
 * For each beam the shared prism mesh is taken through the beam's matrix into the picture, each
 * triangle is clipped to the visible cube, and the areas are added up. The beams' blocks must have
 * been filled before, since the matrices are read from them.
 */
#include "sceniva/render/prepare/beam_area.h"

#include <algorithm>

namespace
{

// Sutherland-Hodgman, against one plane.
std::vector<QVector3D> clip(const std::vector<QVector3D> &polygon, int axis, float side)
{
    std::vector<QVector3D> inside;
    for (size_t i = 0; i < polygon.size(); i++) {
        const QVector3D &from = polygon[i], &to = polygon[(i + 1) % polygon.size()];
        // Side 1 keeps values up to 1, side -1 those from -1 up: 0.5 is 0.5 away from the first
        // plane and 1.5 from the second.
        const float a = 1 - side * from[axis], b = 1 - side * to[axis]; // distances to the plane
        if (a >= 0) {
            inside.push_back(from);
        }
        if ((a >= 0) != (b >= 0)) {
            // From 0 to 2 against side 1 the distances are 1 and -1, so the new corner lies
            // halfway, at 1.
            inside.push_back(from + (to - from) * (a / (a - b)));
        }
    }
    return inside;
}

// Counter-clockwise outlines count positive.
double outlineArea(const std::vector<QVector3D> &polygon)
{
    double sum = 0;
    for (size_t i = 0; i < polygon.size(); i++) {
        const QVector3D &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        sum += double(a.x()) * double(b.y()) - double(b.x()) * double(a.y());
    }
    return sum / 2;
}

// The larger of what the front and the back of a beam's mesh cover.
int64_t beamArea(const QMatrix4x4 &toPicture, const std::vector<QVector3D> &triangles, int pixelScale)
{
    // Seen from outside, a closed mesh covers a pixel with its front and again with its back, so
    // the two are summed apart and not added.
    int64_t front = 0, back = 0;
    for (size_t i = 0; i + 2 < triangles.size(); i += 3) {
        const std::vector<QVector3D> polygon = clipPolygonToUnitCube(
            {toPicture.map(triangles[i]), toPicture.map(triangles[i + 1]), toPicture.map(triangles[i + 2])});
        const double area = polygon.size() < 3 ? 0 : outlineArea(polygon);
        if (area > 0) {
            front = int64_t(double(front) + area * pixelScale);
        } else {
            back = int64_t(double(back) - area * pixelScale);
        }
    }
    return std::max(front, back);
}

int32_t budgetFor(Vis::RenderOptions options, int32_t maxArea)
{
    // With both options 1000 becomes 1400, then 840.
    double budget = maxArea;
    if (options & Vis::NoShadows) {
        budget = int64_t(budget * 1.4);
    }
    if (options & Vis::HighQualityBeams) {
        budget = int64_t(budget * 0.6);
    }
    // The factor 1.4 can lift a large budget past what 32 bits hold.
    return int32_t(std::min<double>(budget, INT32_MAX));
}

} // namespace

std::vector<QVector3D> clipPolygonToUnitCube(std::vector<QVector3D> polygon)
{
    for (int axis = 0; axis < 3; axis++) {
        polygon = clip(polygon, axis, -1);
        polygon = clip(polygon, axis, 1);
    }
    return polygon;
}

bool beamsCoverTooMuch(const Vis::RoomRenderer &renderer, int32_t maxArea)
{
    const Vis::RenderData &data = renderer.renderData;
    const int32_t budget = budgetFor(data.renderOptions, maxArea);
    // A budget below 1 switches the check off.
    if (data.renderOptions & Vis::HideAllBeams || budget < 1 || !renderer.beamBlocks) {
        return false;
    }
    const std::vector<QVector3D> triangles =
        renderer.meshStore.rangePositions(renderer.meshStore.nonagonPrism);
    // The whole picture spans -1 to 1 both ways, an area of 4, so a quarter of its pixels belongs
    // to each unit: 518400 at 1920 x 1080.
    const int pixelScale = data.viewSize.width() * data.viewSize.height() / 4;
    int64_t total = 0;
    for (const auto &[item, beams] : renderer.beams) {
        for (const BeamRecord &beam : beams) {
            if (total >= budget) {
                return total > budget;
            }
            if (beam.visible) {
                const auto &block = renderer.beamBlocks->block<BeamBlock>(beam.beamBlock);
                // The block holds columns, while this constructor reads rows, hence the
                // transposing.
                const QMatrix4x4 toRoom = QMatrix4x4(block.invBeamMat.columns).transposed();
                total += beamArea(data.beamVpMatrix * toRoom, triangles, pixelScale);
            }
        }
    }
    return total > budget;
}
