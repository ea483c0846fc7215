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
    // The layer and the library must outlive the controller. The layer's geometries are made anew.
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
    bool wasDark = false; // the intensity was 0, in a play mode that starts the clip again when it rises
};
