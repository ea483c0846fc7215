// Where a layer's picture, or its mask, lies: one matrix from the placement that DMX sets and the sizes of
// the screen and the picture.
#pragma once

#include "media/src/render/layer/placement_modes.h"
#include "media/src/render/motion/smoothed_value.h"

#include <QMatrix4x4>
#include <QSize>

enum GeometrySpace : int { TEXTURE_SPACE, SCREEN_SPACE };

struct StretchFactors {
    double x = 1;
    double y = 1;
};

class LayerGeometry
{
public:
    LayerGeometry(int space, TimeSource *timeSource, int layerIndex);
    virtual ~LayerGeometry() = default;
    LayerGeometry(const LayerGeometry &) = delete;
    LayerGeometry &operator=(const LayerGeometry &) = delete;

    // The geometries that the stretch modes "Layer 1" to "Layer 8" refer to.
    virtual void registerStretchSource(int index, LayerGeometry *geometry);
    virtual void unregisterStretchSource(int index, LayerGeometry *geometry);

    virtual void setScreenSize(QSize size);
    virtual void setMediaSize(QSize size);

    virtual QMatrix4x4 matrix();
    virtual QMatrix4x4 matrixAt(qint64 time); // TimeSource::TimeMs

    // For DMX parameters to write to.
    virtual ValueCell<int> *stretchModeCell() { return &stretchMode; }
    virtual ValueCell<MirrorMode> *mirrorModeCell() { return &mirrorMode; }
    virtual ValueCell<float> *rotateZCell() { return &rotateZ; }
    virtual ValueCell<float> *offsetXCell() { return &offsetX; }
    virtual ValueCell<float> *offsetYCell() { return &offsetY; }
    virtual ValueCell<float> *zoomXCell() { return &zoomX; }
    virtual ValueCell<float> *zoomYCell() { return &zoomY; }

    // The stretch factors of the matrix that was made last.
    virtual StretchFactors stretchFactors() const { return stretchScale; }

    virtual void setOffsetX(float offset) { offsetX.setValue(offset); }
    virtual void setOffsetY(float offset) { offsetY.setValue(offset); }

    void reset();
    void resetTiming(); // the next values start new histories
    int validateStretchMode(int mode) const;

    const char *debugName = nullptr; // when set, each matrix logs what it is made of

private:
    static constexpr int STRETCH_SOURCES = 10;

    struct Placement {
        float offsetX, offsetY, zoomX, zoomY, rotation;
    };
    struct StretchValidator : ValueFilter<int> {
        explicit StretchValidator(const LayerGeometry &owner) : geometry(owner) {}
        int apply(int mode) override { return geometry.validateStretchMode(mode); }
        const LayerGeometry &geometry;
    };

    bool isStretchSource(int index, const LayerGeometry *geometry) const;
    QMatrix4x4 buildMatrix(const Placement &placement);
    StretchFactors stretch() const;
    bool isLogged() const;
    void logSizes(double mediaAspect, double screenAspect, double ratio) const;
    void logPlacement(const Placement &placement) const;

    int space;
    int layerIndex;
    QSize screenSize{0, 0};
    QSize mediaSize{0, 0};
    StretchFactors stretchScale;
    StretchValidator stretchValidator;
    ValueCell<int> stretchMode;
    ValueCell<MirrorMode> mirrorMode;
    SmoothedValue offsetX, offsetY, zoomX, zoomY, rotateZ;
    LayerGeometry *stretchSources[STRETCH_SOURCES] = {};
};
