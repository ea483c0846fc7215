// The two modes. In full mode the console has 50 channels for each of eight media layers, the text and the
// output. In quick mode seven channels cross-fade between two media layers, and all else rests.
//
// The layers outlive a switch; their controllers don't. New ones apply every value with their first levels,
// and nothing that waited for the old ones arrives.
#include "media/src/playback/dmx/media_layer_controller.h"
#include "media/src/playback/dmx/output_layer_controller.h"
#include "media/src/playback/dmx/quick_layer_controller.h"
#include "media/src/playback/dmx/text_layer_controller.h"
#include "media/src/playback/layer/media_layer.h"
#include "media/src/render/layer/layer_effects.h"
#include "media/src/render/overlays/hud_grid.h"
#include "media/src/render/overlays/keystone_error_grid.h"
#include "media/src/render/keystone/shared_keystone_mesh.h"
#include "media/src/render/text/text_layer.h"
#include "media/src/render/output/video_window.h"
#include "media/src/shell/hud/hud_layer.h"
#include "media/src/shell/player/player.h"

void Player::toggleQuickMode()
{
    switchMode(!quick);
    updateDmxStatus();
}

// Switches to the mode of the settings, which both the settings dialog and consoles change.
void Player::followModeSetting()
{
    if (configuration.hasOption(VO_QUICK_MODE) != quick)
        toggleQuickMode();
}

void Player::switchMode(bool toQuick)
{
    const bool reading = dmxWorker.isRunning();
    dmxWorker.stop();
    leaveMode();
    quick = toQuick;
    configuration.setOption(VO_QUICK_MODE, quick);
    enterMode();
    if (reading)
        dmxWorker.start(QThread::HighestPriority);
}

void Player::leaveMode()
{
    dmxDecoder.unbuild();
    selectTimecodeLayer(0);
    for (const auto &layer : mediaLayers) {
        layer->reset();
        layer->playLooped({});                // also ends the layer's sound, and its claim on the frame clock
        layer->setupGeometry(nullTimeSource); // the layer's clock was its controller, which goes now
    }
    layersWithPicture = {};
    textLayer->reset();
    disconnectHud();
    unwireOutputLayer();
    outputController = nullptr;
    for (int i = 0; i < DMXDecoder::SLOT_COUNT; ++i)
        dmxDecoder.setLayer(i, nullptr, nullptr);
}

void Player::enterMode()
{
    if (quick)
        initQuick();
    else
        initFull();
    wireOutputLayer();
    linkLayerSources();
    setOutputSize(videoWindow->size());
    dmxDecoder.build();
    for (int i = 0; i < DMXDecoder::SLOT_COUNT; ++i)
        dmxDecoder.setControllerEnabled(i, true);
}

void Player::addController(int slot, LayerPersonality *personality, LayerController *controller)
{
    connect(&mediaManager, &MediaManager::libraryChanged, controller, &LayerController::libraryChanged);
    dmxDecoder.setLayer(slot, personality, controller);
}

void Player::initFull()
{
    MediaLibrary *library = &mediaManager.library;
    for (int i = 0; i < MEDIA_LAYER_COUNT; ++i)
        addController(i, new MediaLayerPersonality(contextOf(i)),
                      new MediaLayerController(contextOf(i), mediaLayers[size_t(i)].get(), library));
    addController(DMXDecoder::TEXT_SLOT, new TextLayerPersonality,
                  new TextLayerController(textLayer.get(), library));
    outputController = new OutputLayerController(videoWindow.get(), library);
    addController(DMXDecoder::OUTPUT_SLOT, new OutputLayerPersonality, outputController);
    connect(outputController, &OutputLayerController::tcOutputLayer, this, &Player::selectTimecodeLayer);
    connectHud();
}

// Removes what the full mode has set and the quick mode has no channels for. Levels of 0 alone would leave
// every colour black.
static void remove_layer_effects(MediaLayer &layer)
{
    layer.setMask({});
    IPixelLayer *picture = layer.pixelLayer();
    picture->setMaskIntensity(1);
    picture->setInvertMask(false);
    picture->setColourEffect(COL_FX_NONE, 0, 0, 0, 1, 1, 1);
    picture->setBlendMode(BLEND_NORMAL);
    picture->setPhysicalEffect(PHYS_FX_NONE, 0, 0, 0);
    picture->setTile(0);
}

static void remove_output_effects(VideoWindow &window)
{
    const MirrorMode unmirrored = 0;
    window.outputGeometry.mirrorModeCell()->set(&unmirrored);
    window.updateGeometry();
    window.cutoutMask->setEnabled(false);
    window.setOutputColour(COL_FX_NONE, 0, 0, 0, 1, 1, 1);
    window.setPhysicalEffect(PHYS_FX_NONE, 0, 0, 0);
    window.setVolumeFactor(1);
}

void Player::initQuick()
{
    MediaLayer *upper = mediaLayers[1].get(), *lower = mediaLayers[0].get();
    remove_layer_effects(*upper);
    remove_layer_effects(*lower);
    remove_output_effects(*videoWindow);
    addController(
        0, new QuickModeLayerPersonality(contextOf(0)),
        new QuickLayerController(contextOf(1), upper, lower, videoWindow.get(), &mediaManager.library));
}

// The status display and the test grid are bent with the picture. The keystone's warning shows where the
// corners are, so it isn't bent.
void Player::wireOutputLayer()
{
    const std::shared_ptr<SharedKeystoneMesh> &mesh = quick ? quickGrid : fullGrid;
    QList<MeshUser *> users{videoWindow->outputFrameBuffer.get()};
    if (!quick) {
        users << hudLayer.get() << hudGrid.get();
        outputController->keystoneTargets = {keystoneGrid, fullGrid};
    }
    for (MeshUser *user : qAsConst(users)) {
        mesh->addListener(user);
        user->setVertexMesh({mesh, &mesh->grid});
    }
}

void Player::unwireOutputLayer()
{
    constexpr int most_users = 3;
    for (int i = 0; i < most_users; ++i)
        (quick ? quickGrid : fullGrid)->removeLastListener();
    keystoneGrid->setEnabled(false);
}

// The stretch modes "Layer 1" to "Layer 8" fit a picture to that of another layer, whether that other layer
// plays or not. Each mode makes new geometries, and links them all before anything is drawn.
void Player::linkLayerSources()
{
    QList<LayerGeometry *> geometries{&videoWindow->outputGeometry};
    for (const auto &layer : mediaLayers)
        geometries << layer->pictureGeometry() << layer->maskGeometry();
    for (LayerGeometry *geometry : geometries) {
        for (int i = 0; i < MEDIA_LAYER_COUNT; ++i)
            geometry->registerStretchSource(i, mediaLayers[size_t(i)]->pictureGeometry());
    }
}
