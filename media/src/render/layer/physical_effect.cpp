/*
 * Turns three DMX values into a shake matrix or into the three floats whose addresses the
 * constructor gets, which must outlive the object. For a scroll, set() only steers the scroller
 * and update() writes the first two floats; for other effects set() writes all three itself.
 */
#include "media/src/render/layer/physical_effect.h"

#include "media/src/render/layer/layer_effects.h"
#include "media/src/render/motion/random_bipolar.h"

#include <algorithm>

PhysicalEffect::PhysicalEffect(float *param1, float *param2, float *param3) : params{param1, param2, param3}
{
    scroller.setSpeedAndDirection(0, 0, SCROLL_DIAGONAL);
    scroller.setScrollExtent(1, 1);
}

void PhysicalEffect::set(int newEffect, int p1, int p2, int p3)
{
    const int previous = effect;
    effect = newEffect;
    const int levels[] = {p1, p2, p3};
    std::transform(std::begin(levels), std::end(levels), values,
                   [](int level) { return float(level) / 255; });
    if (!physFxIsScroll(effect)) {
        for (int i = 0; i < 3; ++i)
            *params[i] = values[i];
        return;
    }

    scroller.setSpeedAndDirection(bipolarFromDmx(p1), bipolarFromDmx(p2), physFxScrollDirection(effect));
    const bool runs_already = physFxIsScroll(previous);
    if (!runs_already)
        scroller.restart();
    // Going from one scroll effect to another keeps the position, except on an axis whose value is
    // 0.
    if (!runs_already || p1 == 0)
        scroller.resetX();
    if (!runs_already || p2 == 0)
        scroller.resetY();
    // Comes after the resets, so that the target is given last. Dividing by 256 keeps it below the
    // extent of 1: 128 gives 0.5 and 255 about 0.996.
    if (effect == PHYS_FX_SCROLL_INDEX)
        scroller.scrollTo(float(p1) / 256, float(p2) / 256, 0);
}

void PhysicalEffect::update()
{
    if (!physFxIsScroll(effect))
        return;
    const QPointF position = scroller.advance();
    *params[0] = float(position.x());
    *params[1] = float(position.y());
}

QMatrix4x4 PhysicalEffect::matrix(float aspect) const
{
    QMatrix4x4 matrix;
    if (!physFxHasShake(effect))
        return matrix;
    const bool gentle = physFxShakeKind(effect) == 1;
    const float reach = gentle ? 0.1f : 1;
    const float x = values[0] * reach * randomBipolar();
    const float y = values[1] * reach * randomBipolar();
    matrix.translate(x, y);
    // Width and height are both 2 here, so a rotation by itself would shear the picture.
    matrix.scale(1 / aspect, 1);
    // Points go through these steps from the last to the first: widened, turned, narrowed, moved.
    // At 255 the turn reaches 5 degrees either way for the gentle kind, else 180.
    matrix.rotate(values[2] * (gentle ? 5 : 180) * randomBipolar(), 0, 0, 1);
    matrix.scale(aspect, 1);
    return matrix;
}
