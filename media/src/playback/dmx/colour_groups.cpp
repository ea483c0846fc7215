/*
 * Each constructor adds its own members. The base constructor runs first, so red, green and blue
 * come before the rest.
 */
#include "media/src/playback/dmx/colour_groups.h"

ColourGroup::ColourGroup() : DmxGroup("Colour")
{
    add(red).add(green).add(blue);
}

ColourEffectGroup::ColourEffectGroup()
{
    add(effect).add(parameterRed).add(parameterGreen).add(parameterBlue);
}

ColourBackgroundGroup::ColourBackgroundGroup()
{
    add(backgroundRed).add(backgroundGreen).add(backgroundBlue).add(backgroundTransparency);
}
