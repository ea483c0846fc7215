/*
 * Builds the matrix that places a picture from offset, zoom, rotation, mirroring and stretch. The
 * current values and those at a given time both go through buildMatrix, which asks stretch how the
 * picture's shape fits the screen's. The resulting factors are stored, because a geometry that
 * follows another layer reads them from it. It gets those of the other's latest matrix, so the
 * other has to be built first to be up to date.
 */
#include "media/src/render/layer/layer_geometry.h"

#include "engine/foundation/host/logger.h"
#include "media/src/base/time_source.h"

// stretchValidator is declared before stretchMode, which takes its address, and after layerIndex,
// which it reads.
LayerGeometry::LayerGeometry(int space, TimeSource *timeSource, int layerIndex)
    : space(space), layerIndex(layerIndex), stretchValidator(*this),
      stretchMode(STRETCH_FILL_SCREEN, &stretchValidator), mirrorMode(0), offsetX(timeSource, 0),
      offsetY(timeSource, 0), zoomX(timeSource, 1), zoomY(timeSource, 1), rotateZ(timeSource, 0)
{
}

bool LayerGeometry::isStretchSource(int index, const LayerGeometry *geometry) const
{
    // A geometry can't be its own source, as it would then take over its own previous factors.
    return index >= 0 && index < STRETCH_SOURCES && geometry != this;
}

void LayerGeometry::registerStretchSource(int index, LayerGeometry *geometry)
{
    // Sources aren't owned. stretch follows the pointer, so a geometry has to be unregistered
    // before it is destroyed.
    if (isStretchSource(index, geometry))
        stretchSources[index] = geometry;
}

void LayerGeometry::unregisterStretchSource(int index, LayerGeometry *geometry)
{
    if (isStretchSource(index, geometry))
        stretchSources[index] = nullptr;
}

void LayerGeometry::setScreenSize(QSize size)
{
    screenSize = size;
    resetTiming();
}

void LayerGeometry::setMediaSize(QSize size)
{
    mediaSize = size;
    resetTiming();
}

void LayerGeometry::resetTiming()
{
    for (SmoothedValue *cell : {&offsetX, &offsetY, &zoomX, &zoomY, &rotateZ})
        cell->resetTiming();
}

void LayerGeometry::reset()
{
    // Done first, so that the defaults below begin the new histories.
    resetTiming();
    offsetX.setValue(0);
    offsetY.setValue(0);
    zoomX.setValue(1);
    zoomY.setValue(1);
    rotateZ.setValue(0);
}

int LayerGeometry::validateStretchMode(int mode) const
{
    // Without the first test a geometry that belongs to no layer would match the modes that name
    // no layer, and lose them to STRETCH_FILL_SCREEN.
    if (layerIndex == LAYER_NONE || stretchLayerIndex(mode) != layerIndex)
        return mode;
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "Strech mode for %d -> STRETCH_FILL_SCREEN", layerIndex);
    return STRETCH_FILL_SCREEN;
}

QMatrix4x4 LayerGeometry::matrix()
{
    return buildMatrix({offsetX.value, offsetY.value, zoomX.value, zoomY.value, rotateZ.value});
}

QMatrix4x4 LayerGeometry::matrixAt(qint64 time)
{
    return buildMatrix(
        {offsetX.at(time), offsetY.at(time), zoomX.at(time), zoomY.at(time), rotateZ.at(time)});
}

QMatrix4x4 LayerGeometry::buildMatrix(const Placement &placement)
{
    if (isLogged())
        log_printf(LEVEL_DEBUG, "%s", debugName);
    // Calls multiply from the right, so a point meets them from the bottom up: stretch, mirroring,
    // zoom, rotation, then offset.
    QMatrix4x4 matrix;
    if (space == TEXTURE_SPACE) {
        // Texture coordinates have their middle at 0.5. Together with the opposite shift at the
        // end, this makes the picture turn and scale about its middle, not its corner.
        matrix.translate(0.5f, 0.5f);
        matrix.translate(placement.offsetX, placement.offsetY);
    } else {
        matrix.translate(2 * placement.offsetX, 2 * placement.offsetY); // the screen reaches from -1 to 1
    }
    // The screen's coordinates are as long across as upwards, its sides are not: a picture that turns must
    // not shear.
    const float aspect = space == SCREEN_SPACE && !screenSize.isEmpty()
                             ? float(screenSize.width()) / float(screenSize.height())
                             : 1;
    // On 1920 x 1080, (1, 0) is first widened to (1.78, 0), and a quarter turn makes it (0,
    // -1.78). Both lie 960 pixels from the centre.
    matrix.scale(1 / aspect, 1);
    matrix.rotate(-placement.rotation, 0, 0, 1);
    matrix.scale(aspect, 1);
    matrix.scale(placement.zoomX, placement.zoomY);
    matrix.scale(mirrorHFlip(mirrorMode.value) ? -1 : 1, mirrorVFlip(mirrorMode.value) ? -1 : 1);

    stretchScale = stretch();
    matrix.scale(float(stretchScale.x), float(stretchScale.y));
    if (isLogged())
        logPlacement(placement);
    if (space == TEXTURE_SPACE)
        matrix.translate(-0.5f, -0.5f);
    return matrix;
}

StretchFactors LayerGeometry::stretch() const
{
    // Keeps heights and aspects of 0 out of the divisions below.
    if (screenSize.isEmpty() || mediaSize.isEmpty())
        return {};
    const double media_aspect = double(mediaSize.width()) / mediaSize.height();
    const double screen_aspect = double(screenSize.width()) / screenSize.height();
    const double ratio = space == TEXTURE_SPACE ? media_aspect / screen_aspect : screen_aspect / media_aspect;
    if (isLogged())
        logSizes(media_aspect, screen_aspect, ratio);

    const int source = stretchLayerIndex(stretchMode.value);
    if (source != LAYER_NONE)
        return stretchSources[source] ? stretchSources[source]->stretchFactors() : StretchFactors{};

    // A 16:9 picture on a 4:3 screen has a ratio of 0.75 in screen space, and full_width shrinks
    // its height to that. In texture space the ratio is 1.33, since spreading the coordinates
    // makes the picture smaller.
    const StretchFactors full_width = {1, ratio};
    const StretchFactors full_height = {1 / ratio, 1};
    switch (stretchMode.value) {
    case STRETCH_FILL_X:
        return full_width;
    case STRETCH_FILL_Y:
        return full_height;
    case STRETCH_FILL_XY:
        return {};
    default:
        // A picture wider than the screen fills the width, others the height, so the whole picture
        // stays in view.
        return media_aspect > screen_aspect ? full_width : full_height;
    }
}

bool LayerGeometry::isLogged() const
{
    return debugName && Logger::isEnabled(LEVEL_DEBUG);
}

void LayerGeometry::logSizes(double mediaAspect, double screenAspect, double ratio) const
{
    log_printf(LEVEL_DEBUG, " media   : %d x %d -> %f", mediaSize.width(), mediaSize.height(), mediaAspect);
    log_printf(LEVEL_DEBUG, " screen  : %d x %d -> %f", screenSize.width(), screenSize.height(),
               screenAspect);
    log_printf(LEVEL_DEBUG, " R       : %f", ratio);
}

void LayerGeometry::logPlacement(const Placement &placement) const
{
    log_printf(LEVEL_DEBUG, " factors : %f,%f", stretchScale.x, stretchScale.y);
    log_printf(LEVEL_DEBUG, " space   : %s\tstretch : %s\tmirror  : %s",
               space == SCREEN_SPACE ? "SCREEN " : "TEXTURE", stretchModeName(stretchMode.value),
               mirrorModeName(mirrorMode.value));
    log_printf(LEVEL_DEBUG, " offset  : %f,%f\tzoom    : %f x %f\trotateZ : %f", double(placement.offsetX),
               double(placement.offsetY), double(placement.zoomX), double(placement.zoomY),
               double(placement.rotation));
}
