// Shows itself while no picture can be fitted into the keystone's corners: where they are, with red edges at
// those that are wrong.
#pragma once

#include "media/src/base/keystone_quad.h"
#include "media/src/render/keystone/keystonable.h"
#include "media/src/render/overlays/overlay.h"

class KeystoneErrorGrid : public Overlay, public Keystonable
{
    Q_OBJECT

public:
    explicit KeystoneErrorGrid(const LayerContext &context) : Overlay(context, true) {}

    void setKeystone(float a, float b, float c, float d, float e, float f, float g, float h) override;

protected:
    void paint(QPainter &painter) override;

private:
    void paintEdges(QPainter &painter) const;
    void paintLabels(QPainter &painter) const;

    KeystoneQuad quad{{0, 1}, {1, 1}, {1, 0}, {0, 0}}; // in pixels, y upwards
};
