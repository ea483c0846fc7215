// The player's overlays on the output: the status display, the test grid and the keystone's warning.
#include "engine/foundation/host/logger.h"
#include "media/src/msex/msex_server.h"
#include "media/src/playback/dmx/output_layer_controller.h"
#include "media/src/playback/layer/media_layer.h"
#include "media/src/render/overlays/hud_grid.h"
#include "media/src/render/overlays/keystone_error_grid.h"
#include "media/src/render/text/text_layer.h"
#include "media/src/render/output/thumbnail.h"
#include "media/src/render/output/video_window.h"
#include "media/src/shell/hud/hud_layer.h"
#include "media/src/shell/hud/hud_manager.h"
#include "media/src/shell/player/player.h"

#include <QHostInfo>

// Builds the three overlays on the window's render context, so videoWindow has to exist already.
// KeystoneErrorGrid is held by a shared pointer because wireOutputLayer() also hands it to the
// output controller as a keystone target.
void Player::initHud()
{
    const LayerContext context = contextOf(LAYER_HUD);
    hudLayer = std::make_unique<HUDLayer>(context);
    hudLayer->setSize({1024, 768});
    hudGrid = std::make_unique<HUDGrid>(context);
    hudGrid->setSize({512, 512});
    keystoneGrid = std::make_shared<KeystoneErrorGrid>(context);
    keystoneGrid->setSize({1024, 1024});
    // The manager gets bare pointers to the display and the grid, so both are made before it and
    // have to outlive its use of them.
    hudManager = std::make_unique<HUDManager>(hudLayer.get(), hudGrid.get(), &videoWindow->pixmapPreview);
    connect(&screens, &Screens::modeChanged, hudLayer.get(), &HUDLayer::setVideoMode);

    if (Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "SW: %s, host: %s, IP: %s, server ID: %u, universe: %u",
                   qPrintable(Configuration::versionText()), qPrintable(QHostInfo::localHostName()),
                   qPrintable(configuration.ipAddress().toString()), unsigned(mp_get_player_server_id()),
                   configuration.dmxUniverse());
}

void Player::updateHudInfoLines()
{
    hudLayer->setInfoLine(0, "SW  : " + Configuration::versionText());
    hudLayer->setInfoLine(1, "Host: " + QHostInfo::localHostName());
    hudLayer->setInfoLine(2, "IP  : " + configuration.ipAddress().toString());
}

// Only the full mode has a status display.
void Player::connectHud()
{
    const HUDLayer *hud = hudLayer.get();
    // outputController has to be set by now, which is why initFull() calls this method last.
    connect(outputController, &OutputLayerController::hud, hudManager.get(), &HUDManager::setHud);
    // One index serves both the decoder's slots and the thumbnails, so layerThumbnails needs an
    // entry for every slot: initThumbnails() has to run first.
    for (int i = 0; i < DMXDecoder::SLOT_COUNT; ++i) {
        hudManager->addPersonality(dmxDecoder.personality(i));
        connect(layerThumbnails[size_t(i)].get(), &Thumbnail::thumb, hud, &HUDLayer::setThumbnail);
    }
    for (const auto &layer : mediaLayers) {
        connect(layer.get(), &MediaLayer::playbackStatus, hud, &HUDLayer::setPlaybackStatus);
        connect(layer.get(), &MediaLayer::audioLevel, hud, &HUDLayer::setAudioLevel);
        connect(layer.get(), &MediaLayer::mediaMode, hud, &HUDLayer::setMediaMode);
    }
    connect(textLayer.get(), &TextLayer::playbackStatus, hud, &HUDLayer::setPlaybackStatus);
    connect(videoWindow->outputFrameBuffer.get(), &FrameBufferLayer::playbackStatus, hud,
            &HUDLayer::setPlaybackStatus);
}

// Takes back what connectHud() set up. leaveMode() calls it in quick mode too, where nothing was
// connected; disconnecting is then harmless. The link from outputController isn't cut here, as
// leaveMode() lets go of that controller straight afterwards.
void Player::disconnectHud()
{
    HUDLayer *hud = hudLayer.get();
    hudManager->reset();
    for (const auto &thumbnail : layerThumbnails) {
        // Cuts every signal from this thumbnail to the display at once, so a signal added in
        // connectHud() needs no counterpart here as long as its sender is in one of these loops.
        thumbnail->disconnect(hud);
        // The display is disconnected now, so it wouldn't hear that the layer stops.
        hud->setThumbnail({}, LayerIndex(thumbnail->context().index));
    }
    for (const auto &layer : mediaLayers)
        layer->disconnect(hud);
    textLayer->disconnect(hud);
    videoWindow->outputFrameBuffer->disconnect(hud);
}
