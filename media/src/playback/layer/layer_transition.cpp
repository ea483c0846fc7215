/*
 * Turns clock times into a layer's fade or slide. tick() begins a run if none is under way and
 * passes the share done, 0 to 1, to effect(). Once over, it gives the final effect until a setter
 * or interrupt() clears isOver.
 */
#include "media/src/playback/layer/layer_transition.h"

#include "media/src/base/transition_types.h"

// Which way a layer slides. All other types fade.
enum Slide { SLIDE_NONE, SLIDE_X, SLIDE_Y };

struct Movement {
    Slide slide;
    // Where a layer comes from, as a multiple of its width or height. A layer that goes out leaves on the
    // other side.
    float from;
};

static Movement movement_of(int type)
{
    switch (type) {
    case 1:
        return {SLIDE_Y, 1};
    case 2:
        return {SLIDE_X, -1};
    case 3:
        return {SLIDE_X, 1};
    case 4:
        return {SLIDE_Y, -1};
    default:
        return type >= 25 ? Movement{SLIDE_Y, 1} : Movement{SLIDE_NONE, 0};
    }
}

void LayerTransition::setType(int number)
{
    type = number;
    isOver = false;
}

void LayerTransition::setSeconds(float length)
{
    seconds = length;
    isOver = false;
}

void LayerTransition::begin(qint64 now)
{
    const float length = seconds * 1000;
    const bool interrupted = start != 0 && percent >= 0 && percent < 100;
    if (!interrupted)
        percent = 0;
    // With 2 s interrupted at 40 percent, start lies 800 ms back and end 1200 ms ahead.
    start = now - qint64(length * percent / 100);
    end = now + qint64(length * (100 - percent) / 100);
}

LayerTransition::Effect LayerTransition::tick(qint64 now)
{
    if (end == 0 && !isOver)
        begin(now);
    // A run begun with 0 seconds has its end at now, and is over at once.
    if (isOver || now < start || now >= end) {
        finish();
        isOver = true;
        return effect(1);
    }
    const float done = 1 - float(end - now) / (1000 * seconds);
    percent = done * 100;
    return effect(done);
}

void LayerTransition::interrupt()
{
    // start and percent stay, so that begin() can go on from there.
    end = 0;
    isOver = false;
}

void LayerTransition::finish()
{
    start = end = 0;
    percent = 100;
}

LayerTransition::Effect LayerTransition::effect(float done) const
{
    Effect effect{{}, {}, {}, in ? done : 1 - done};
    if (type < 0 || type >= TRANSITION_TYPE_COUNT)
        return effect;
    const Movement movement = movement_of(type);
    // With from 1 and a quarter done, a layer coming in is at 0.75, one going out at -0.25.
    const float way = in ? movement.from * (1 - done) : -movement.from * done;
    effect.intensity = movement.slide == SLIDE_NONE ? effect.volume : 1;
    effect.offsetX = movement.slide == SLIDE_X ? way : 0;
    effect.offsetY = movement.slide == SLIDE_Y ? way : 0;
    return effect;
}
