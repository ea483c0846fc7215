#pragma once

#include "media/src/render/motion/scroller.h"

#include <QMatrix4x4>

// Shakes, scrolls or tiles a whole picture. Scrolling and tiling is done by the program, which reads the
// three parameters.
class PhysicalEffect
{
public:
    PhysicalEffect(float *param1, float *param2, float *param3);

    void set(int newEffect, int p1, int p2, int p3); // the DMX values
    void update();                                   // once a frame, before it is drawn
    // The matrix of the shake effects, another one at each call. `aspect` is the picture's width as a part of
    // its height.
    QMatrix4x4 matrix(float aspect) const;

private:
    int effect = 0;
    Scroller scroller;
    float values[3] = {};
    float *params[3];
};
