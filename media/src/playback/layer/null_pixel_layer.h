/*
 * Swallows the calls that a MediaLayer makes to its renderer, so that the layer needs no null
 * check. Settings sent here aren't lost: setRenderer() clears `applied`, and the next
 * applySettings() sends them all to the new renderer.
 */
#pragma once

#include "media/src/render/layer/i_pixel_layer.h"

// Stands in for a layer's picture while there is no window.
class NullPixelLayer : public IPixelLayer
{
public:
    bool isEnabled() const override { return false; }
    void setEnabled(bool) override {}
    void render(const QMatrix4x4 &, SequenceNumber) override {}
    void loadMask(const QImage &) override {}
    void newFrame(const Frame &) override {}
    void tickPhysicalEffect() override {}
    void setImageIntensity(float) override {}
    void setMaskIntensity(float) override {}
    void setInvertMask(bool) override {}
    void setMaskMatrix(const QMatrix4x4 &) override {}
    void setColourEffect(int, int, int, int, float, float, float) override {}
    void setBlendMode(int) override {}
    void setPhysicalEffect(int, int, int, int) override {}
    void setTile(int) override {}
    QSize maskSize() const override { return {0, 0}; }
    float imageIntensity() const override { return 0; }
};
