// A picture that is painted by the processor, and laid over the finished output.
#pragma once

#include "media/src/render/layer/mask.h"

#include <QImage>

class QPainter;

class Overlay : public Mask
{
    Q_OBJECT

public:
    Overlay(const LayerContext &context, bool nearest);

    void setSize(QSize newSize);
    void setEnabled(bool on) override; // the picture is made when it is first shown
    void redraw();
    const QImage &picture() const { return image; }

protected:
    virtual void createImage();
    virtual void paint(QPainter &painter) = 0;

    QImage image;
    QSize size;
};
