// The quick mode: seven channels choose a clip, and how it takes over from the one before. Two media layers
// take turns in playing them.
#pragma once

#include "media/src/playback/dmx/layer_controller.h"
#include "media/src/playback/dmx/quick_mode_layer_personality.h"

class MediaLayer;
class MediaLibrary;
class VideoWindow;

class QuickLayerController : public LayerController
{
    Q_OBJECT

public:
    // The layers, the window and the library must outlive the controller. The layers' geometries are made
    // anew.
    QuickLayerController(const LayerContext &context, MediaLayer *layerA, MediaLayer *layerB,
                         VideoWindow *window, const MediaLibrary *library);

    void dmxChanged(const QByteArray &levels) override;
    void libraryChanged() override;

private:
    void startFresh();
    void cut();
    void bringIn();
    void goIdle();
    void makeRoom();
    void tickTransition();
    void endTransition();
    void placeLayers();
    void playOn(MediaLayer *layer, float seconds);

    MediaLayer *current() const { return onLayerB ? layerB : layerA; }
    MediaLayer *next() const { return onLayerB ? layerA : layerB; }

    VideoWindow *const window;
    MediaLayer *const layerA;
    MediaLayer *const layerB;
    const MediaLibrary *const library;
    QuickModeLayerPersonality personality;
    QString path; // of the film that the console asks for, empty while the library doesn't know it
    bool transitioning = false;
    bool isReplaced = false; // the clip may have a new version, which waits for the transition's end
    bool onLayerB = false;   // the current clip plays there
    bool firstStart = true;  // nothing has played since the intensity was last 0
};
