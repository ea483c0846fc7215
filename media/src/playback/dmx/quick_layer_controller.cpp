#include "media/src/playback/dmx/quick_layer_controller.h"

#include "media/src/library/media_library.h"
#include "media/src/playback/layer/media_layer.h"
#include "media/src/render/output/video_window.h"

#include <utility>

QuickLayerController::QuickLayerController(const LayerContext &context, MediaLayer *layerA,
                                           MediaLayer *layerB, VideoWindow *window,
                                           const MediaLibrary *library)
    : window(window), layerA(layerA), layerB(layerB), library(library), personality(context)
{
    for (MediaLayer *layer : {layerA, layerB}) {
        layer->setupGeometry(this);
        connect(layer, &MediaLayer::pictureArrives, this, [this, layer] {
            if (transitioning && layer == next())
                makeRoom();
        });
    }
}

void QuickLayerController::dmxChanged(const QByteArray &levels)
{
    personality.decode(levels);
    const QuickModeLayerPersonality &p = personality;
    const bool new_clip = p.folder.isChanged() || p.file.isChanged();
    if (p.intensity.isChanged() && p.intensity.value == 0)
        goIdle();
    else if (firstStart && p.intensity.value > 0)
        startFresh();
    else if (new_clip && p.transitionTime.value == 0)
        cut();
    else if (new_clip)
        bringIn();

    if (p.intensity.isChanged())
        window->setOutputIntensity(p.intensity.value);
    if (transitioning)
        tickTransition();
    personality.values.clearChanged();
}

void QuickLayerController::playOn(MediaLayer *layer, float seconds)
{
    const QuickModeLayerPersonality &p = personality;
    path = library->filePath(p.folder.value, p.file.value);
    layer->playWithTransition(path, int(p.transitionType.value), p.playMode.value, seconds,
                              int(p.file.value));
}

void QuickLayerController::libraryChanged()
{
    const QuickModeLayerPersonality &p = personality;
    MediaLayer *newest = transitioning ? next() : current();
    const QString found = library->filePath(p.folder.value, p.file.value);
    if (!firstStart && newest->lacksFile() && path != found)
        cut();
    else if (!firstStart)
        newest->ifReplaced(found, this, [this] {
            if (!transitioning)
                cut();
            else
                isReplaced = true; // a cut would end the transition at once: the new version waits
        });
}

// The current layer is in its place again: a wipe may have moved it.
void QuickLayerController::endTransition()
{
    transitioning = false;
    next()->setIntensity(0);
    for (MediaLayer *layer : {layerA, layerB}) {
        layer->finishTransition();
        layer->resetOffset(true);
        layer->resetOffset(false);
    }
    placeLayers();
}

// Shows the new clip without a transition. The picture on the screen stays until the new one is there. In the
// midst of a transition the new clip replaces the one that was coming in, and the outgoing clip leaves with
// its first picture.
void QuickLayerController::cut()
{
    if (!transitioning) {
        endTransition();
        playOn(current(), 0);
        return;
    }
    playOn(next(), 0);
    next()->finishTransition();
    current()->leaveWith(*next());
    transitioning = false;
    onLayerB = !onLayerB;
}

void QuickLayerController::startFresh()
{
    firstStart = false;
    cut();
    window->updateGeometry();
}

void QuickLayerController::goIdle()
{
    firstStart = true;
    endTransition();
    onLayerB = false;
    layerA->playLooped({});
    layerB->playLooped({});
}

// During a transition the new clip takes the place of the one that is coming in, and goes on from there.
void QuickLayerController::bringIn()
{
    const float seconds = personality.transitionTime.value;
    if (std::exchange(transitioning, true)) {
        layerA->restartTransition();
        layerB->restartTransition();
    }
    current()->setTransitionIn(false);
    current()->setTransitionTime(seconds);
    current()->setTransitionType(int(personality.transitionType.value));
    next()->setTransitionIn(true);
    playOn(next(), seconds);
    // The new clip waits where the transition begins until its picture is there. In a wipe it is lit already,
    // since pictures of a dark layer aren't decoded.
    next()->tickTransition();
    next()->restartTransition();
    placeLayers();
}

// The new picture comes in at another side than the one that was coming in before. In the same frame the
// outgoing clip moves over, or the stage would show between them.
void QuickLayerController::makeRoom()
{
    current()->tickTransition();
    current()->restartTransition();
    placeLayers();
}

void QuickLayerController::tickTransition()
{
    if (next()->awaitsPicture()) // without its picture the new clip would come in black
        return;
    constexpr int finished = 100;
    const int out = current()->tickTransition();
    const int in = next()->tickTransition();
    placeLayers();
    // The new clip was lit just now. The transition's time stands still until the picture is there: a large
    // photo takes long.
    if (next()->awaitsPicture())
        for (MediaLayer *layer : {layerA, layerB})
            layer->restartTransition();
    if (out < finished || in < finished)
        return;
    // After a wipe the old clip lies beside the screen, where it would still be drawn, and a sound file
    // heard.
    current()->setIntensity(0);
    transitioning = false;
    onLayerB = !onLayerB;
    if (std::exchange(isReplaced, false))
        libraryChanged();
}

// Moves both layers at once, without smoothing. Smoothing would move each of them by a guess of its own, and
// open a black gap between them in a wipe.
void QuickLayerController::placeLayers()
{
    for (MediaLayer *layer : {layerA, layerB}) {
        layer->pictureGeometry()->resetTiming();
        layer->updatePlacement();
    }
}
