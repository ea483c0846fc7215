#pragma once

#include "media/src/render/gl/enableable.h"
#include "media/src/render/gl/renderable.h"

#include <QSize>

class Frame;
class QImage;

// The picture of a media layer, as the layer sees it.
class IPixelLayer : public virtual Enableable, public virtual Renderable
{
public:
    // `mask` is as readMaskImage gives it. A null image takes the mask away.
    virtual void loadMask(const QImage &mask) = 0;
    virtual void newFrame(const Frame &frame) = 0; // uploads its picture; without one the layer is black
    virtual void tickPhysicalEffect() = 0;         // before each frame is drawn

    virtual void setImageIntensity(float level) = 0; // both levels go through a fader curve
    virtual void setMaskIntensity(float level) = 0;
    virtual void setInvertMask(bool on) = 0;
    virtual void setMaskMatrix(const QMatrix4x4 &matrix) = 0;
    virtual void setColourEffect(int effect, int param1, int param2, int param3, float red, float green,
                                 float blue) = 0;
    virtual void setBlendMode(int mode) = 0;
    virtual void setPhysicalEffect(int effect, int p1, int p2, int p3) = 0;
    virtual void setTile(int mirrorMode) = 0;

    virtual QSize maskSize() const = 0;
    virtual float imageIntensity() const = 0; // after the fader curve
};
