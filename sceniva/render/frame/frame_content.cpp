// Whether a frame would show anything new. Whatever the passes read has to be counted here, or it is seen
// only when something else changes.
#include "sceniva/render/frame/room_renderer.h"

#include <algorithm>

namespace Vis
{

namespace
{

void addMatrix(ContentHash &content, const QMatrix4x4 &matrix)
{
    content.addBytes(matrix.constData(), 16 * sizeof(float)); // its flags may differ
}

void addView(ContentHash &content, const RenderData &data)
{
    content.add(data.viewSize, data.renderOptions, data.wireframeAlt, data.beamBrightness,
                data.roomBrightness, data.cameraPosition, data.nearPlanePoint, data.focusLine.active,
                data.calibrationRectangle.active);
    for (const QMatrix4x4 *matrix : {&data.vpMatrix, &data.beamVpMatrix, &data.viewRotMatrix}) {
        addMatrix(content, *matrix);
    }
}

// Adds what the beam's BeamBlock doesn't hold. The blocks, with place and colour, are added as a whole.
void addBeam(ContentHash &content, const BeamRecord &beam)
{
    content.add(beam.visible);
    if (!beam.visible) {
        return;
    }
    content.add(beam.drawBeam, beam.drawProjection, beam.prismCount);
    for (const BeamGobo &gobo : beam.gobos) {
        content.add(gobo.texture, gobo.crossSection);
    }
    for (int i = 0; i < beam.prismCount; i++) {
        content.add(beam.prismIds[i], beam.prismAngles[i]);
    }
}

} // namespace

size_t RoomRenderer::contentHash() const
{
    ContentHash content;
    addView(content, renderData);
    content.add(roomVersion, roomSize, datum, selectionGlow);
    for (const Gizmo &gizmo : gizmos) {
        addMatrix(content, gizmo.mvpMatrix);
        content.add(gizmo.stale);
    }
    for (const TrackerZoneShape &zone : trackerZones) {
        content.add(zone.position, zone.rotation, zone.size, zone.innerScale, zone.typeCode);
    }
    for (const auto *blocks : {&objectBlocks, &beamBlocks, &crossSections}) {
        if (*blocks) {
            content.addBytes((*blocks)->bytes.data(), (*blocks)->bytes.size());
        }
    }
    for (const auto &batch : batches) {
        if (batch) {
            batch->addContent(content);
        }
    }
    for (const auto &[item, records] : beams) {
        for (const BeamRecord &beam : records) {
            addBeam(content, beam);
        }
    }
    return content.sum;
}

bool RoomRenderer::hasDriftingHaze() const
{
    return !renderData.wireframeAlt && std::ranges::any_of(beams, [](const auto &item) {
        return std::ranges::any_of(item.second,
                                   [](const BeamRecord &beam) { return beam.visible && beam.drawBeam; });
    });
}

bool RoomRenderer::hasMovingDashes() const
{
    return renderData.focusLine.active || renderData.calibrationRectangle.active;
}

} // namespace Vis
