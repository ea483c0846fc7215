#include "media/src/render/motion/random_bipolar.h"

#include <QRandomGenerator>
#include <algorithm>
#include <cmath>

float randomBipolar()
{
    static const float below_one = std::nextafter(1.0f, 0.0f); // the topmost doubles round up to 1
    return std::min(float(QRandomGenerator::global()->generateDouble() * 2 - 1), below_one);
}
