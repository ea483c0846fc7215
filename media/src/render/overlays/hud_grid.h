// The white test grid that a projector is lined up with.
#pragma once

#include "media/src/render/overlays/overlay.h"

class HUDGrid : public Overlay
{
    Q_OBJECT

public:
    explicit HUDGrid(const LayerContext &context) : Overlay(context, true) {}

protected:
    void createImage() override;
    void paint(QPainter &painter) override;
};
