#pragma once

#include "media/src/playback/clock/engine.h"
#include "media/src/playback/layer/media_layer.h"

// Lets the frame clock drive a layer, as the player does. Who draws the layer connects Engine::render too.
inline void connectToClock(MediaLayer &layer, Engine *engine, const LayerContext &context)
{
    engine->addLayer(context);
    QObject::connect(&layer, &MediaLayer::speedChange, engine, &Engine::speedChange);
    QObject::connect(engine, &Engine::prepareFrame, &layer, &MediaLayer::prepareFrame, Qt::DirectConnection);
    QObject::connect(engine, &Engine::skipFrame, &layer, &MediaLayer::skipFrame, Qt::DirectConnection);
    QObject::connect(engine, &Engine::currentFrame, &layer, &MediaLayer::currentFrame, Qt::DirectConnection);
}
