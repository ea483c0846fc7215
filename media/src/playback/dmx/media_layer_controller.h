// Turns the DMX levels of a media layer into what that plays and how it looks.
#pragma once

#include "media/src/playback/dmx/layer_controller.h"
#include "media/src/playback/dmx/media_layer_personality.h"

class MediaLayer;
class MediaLibrary;

class MediaLayerController : public LayerController
{
    Q_OBJECT

public:
    // Neither the layer nor the library goes before it. The layer's geometries are new from here on.
    MediaLayerController(const LayerContext &context, MediaLayer *layer, MediaLibrary *library);

    void dmxChanged(const QByteArray &levels) override;
    void libraryChanged() override;

private:
    void selectMedia();
    QString maskPath() const;
    void applyMedia();
    bool comesUpAgain();
    void applySound();
    void applyLook();

    MediaLayer *const layer;
    MediaLibrary *const library;
    const char tag;
    MediaLayerPersonality personality;
    QString path;         // of the film that the console asks for, empty while the library doesn't know it
    bool wasDark = false; // in a mode that starts again when the layer comes up
};
