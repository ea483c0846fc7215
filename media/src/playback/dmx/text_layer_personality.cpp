/*
 * Registers the text layer's values in four chains: look and place, text, scrolling, then border
 * and reserved channels.
 */
#include "media/src/playback/dmx/text_layer_personality.h"

TextLayerPersonality::TextLayerPersonality() : LayerPersonality("Text Layer")
{
    values.add(intensity).addGroup(position).addGroup(colour);
    values.add(folder).add(file).add(font).add(lines);
    values.add(direction).add(speed).add(loop).add(scrollChar).add(scrollLine).add(scrollTime);
    values.add(border).add(reserved);
}
