#pragma once

#include "media/src/base/playback_types.h"

#include <QMatrix4x4>
#include <QObject>

// Something that draws itself into whatever target is bound. The matrix places it there, in normalised device
// coordinates.
class Renderable
{
public:
    virtual ~Renderable() = default;
    virtual void render(const QMatrix4x4 &matrix, SequenceNumber sequence) = 0;
};
Q_DECLARE_INTERFACE(Renderable, "Renderable")
