// The layers that the player plays on, their thumbnails, and their connections while it plays.
#include "engine/foundation/host/logger.h"
#include "media/src/render/output/thumbnail.h"
#include "media/src/msex/msex_server.h"
#include "media/src/playback/layer/media_layer.h"
#include "media/src/shell/player/player.h"
#include "media/src/render/layer/pixel_layer.h"
#include "media/src/render/keystone/shared_keystone_mesh.h"
#include "media/src/render/output/video_window.h"
#include "media/src/shell/windows/vendrel_window.h"
#include "media/src/render/overlays/hud_grid.h"
#include "media/src/render/overlays/keystone_error_grid.h"
#include "media/src/render/text/text_layer.h"
#include "media/src/shell/hud/hud_layer.h"

#include <QTimer>

// Gives every layer the render context of the one video window, differing only in index. It reads
// videoWindow, so it can't be called before the window exists.
LayerContext Player::contextOf(int layerIndex) const
{
    return {layerIndex, videoWindow->context().renderContext};
}

// Makes the layers and the two keystone meshes once; later mode switches and hiding reuse them.
// Only the connections that have to outlast a hidden output are made here, and connectLayer()
// makes the others at each start.
void Player::initLayers()
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "Player::initLayers() - Started");
    for (int i = 0; i < MEDIA_LAYER_COUNT; ++i) {
        const LayerContext context = contextOf(i);
        const auto layer = std::make_shared<MediaLayer>(context);
        layer->setRenderer(new PixelLayer(context));
        timingEngine.engine()->addLayer(context);
        // speedChange stays connected while the output is hidden: a file that opens just then tells its rate
        // only once.
        connect(layer.get(), &MediaLayer::speedChange, timingEngine.engine(), &Engine::speedChange);
        // audioDeviceChanged stays connected while the output is hidden: if layers were told their device
        // anew when the output comes back, even the same device would end a song.
        connect(&configuration, &Configuration::audioDeviceChanged, layer.get(), &MediaLayer::setAudioDevice);
        // The connection above reports later changes only, so each new layer is told the present
        // device once by hand. "emit" is an empty macro here: this is a plain call.
        emit layer->setAudioDevice(configuration.audioDevice());
        mediaLayers[size_t(i)] = layer;
    }
    textLayer = std::make_shared<TextLayer>(contextOf(LAYER_TEXT), &clock);
    fullGrid = std::make_shared<SharedKeystoneMesh>();
    quickGrid = std::make_shared<SharedKeystoneMesh>();
    // Read as x,y pairs, the values are the corners of the unit square, (0,1), (0,0), (1,1) and
    // (1,0), so both meshes begin without distortion.
    for (const auto &grid : {fullGrid, quickGrid})
        grid->setKeystone(0, 1, 0, 0, 1, 1, 1, 0);
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "Player::initLayers() - Completed");
}

// Lets the engine's readDmx signal drive the pixel maps. The lambda runs directly on the thread
// that emits the signal, so it does no more than set a flag and queue outputPixmaps() for the
// player's own thread.
void Player::initPixmap()
{
    pixmap.users = {hudLayer.get(), videoWindow.get()};
    pixmap.source = videoWindow.get();
    // Only one request for pixel maps waits at a time. A map that takes longer to send than the clock takes
    // to ask again would fill the GUI thread's queue, and the pictures would wait behind it.
    const auto request = [this] {
        // exchange() returns the old value: the first tick finds false and queues a call, and
        // later ticks find true and add nothing until outputPixmaps() clears the flag.
        if (!pixmapsDue.exchange(true))
            QMetaObject::invokeMethod(this, &Player::outputPixmaps, Qt::QueuedConnection);
    };
    connect(timingEngine.engine(), &Engine::readDmx, this, request, Qt::DirectConnection);
}

void Player::outputPixmaps()
{
    pixmap.output();
    // Cleared after the output, not before: ticks that come while a map is still being sent are
    // dropped instead of queueing another one.
    pixmapsDue = false;
}

// Makes one thumbnail for each decoder slot and hands them to the media server and the window. The
// layers and the window's frame buffer have to exist first, since the thumbnails are built on
// references to them.
void Player::initThumbnails()
{
    constexpr int size = 100;
    for (int i = 0; i < MEDIA_LAYER_COUNT; ++i) {
        MediaLayer &layer = *mediaLayers[size_t(i)];
        layerThumbnails[size_t(i)] = std::make_unique<Thumbnail>(contextOf(i), size, size, layer, layer);
        // The layer keeps a bare pointer to the thumbnail's pixmap. Whoever replaces or destroys
        // that thumbnail has to set this target anew.
        layer.thumbnailTarget = &layerThumbnails[size_t(i)]->pixmap();
    }
    layerThumbnails[DMXDecoder::TEXT_SLOT] =
        std::make_unique<Thumbnail>(contextOf(LAYER_TEXT), size, size, *textLayer, *textLayer);
    FrameBufferLayer &output = *videoWindow->outputFrameBuffer;
    layerThumbnails[DMXDecoder::OUTPUT_SLOT] =
        std::make_unique<Thumbnail>(videoWindow->context(), size, size, output, output);

    msexServer = std::make_unique<MSEXServer>(&mediaManager, &configuration);
    // Each thumbnail is put off by 20 more than the one before (0, 20, 40 and so on), so that they
    // don't all fall due in the same frame.
    int delay = 0;
    for (const auto &thumbnail : layerThumbnails) {
        thumbnail->setFrameRate(5);
        thumbnail->postpone(delay);
        delay += 20;
        msexServer->registerLayer(thumbnail.get());
        videoWindow->addThumbnail(thumbnail.get());
        thumbnail->pixmap().createFramebuffer();
    }
}

// Makes an extra thumbnail of the whole output. The player keeps ownership in createdThumbnails
// and the caller gets a bare pointer, which is valid until it is passed to removeThumbnail().
Thumbnail *Player::createThumbnail(unsigned width, unsigned height, unsigned frameRate)
{
    FrameBufferLayer &output = *videoWindow->outputFrameBuffer;
    createdThumbnails.push_back(
        std::make_unique<Thumbnail>(videoWindow->context(), int(width), int(height), output, output));
    Thumbnail *thumbnail = createdThumbnails.back().get();
    videoWindow->addThumbnail(thumbnail);
    thumbnail->setFrameRate(frameRate);
    thumbnail->setSize(int(width), int(height));
    return thumbnail;
}

// Ends a thumbnail made by createThumbnail(). Those in layerThumbnails aren't searched, so passing
// one of them, or a pointer already removed, logs an error and changes nothing.
void Player::removeThumbnail(Thumbnail *thumbnail)
{
    const auto is_it = [thumbnail](const auto &created) { return created.get() == thumbnail; };
    const auto found = std::find_if(createdThumbnails.begin(), createdThumbnails.end(), is_it);
    if (found == createdThumbnails.end()) {
        log_printf(LEVEL_ERROR, "Couldn't match thumbnail %p", static_cast<void *>(thumbnail));
        return;
    }
    // The window has to let go of the pointer first, because erase() destroys the thumbnail.
    videoWindow->removeThumbnail(thumbnail);
    createdThumbnails.erase(found);
}

// ---- While it plays --------------------------------------------------------------------------------------

void Player::start()
{
    // Before initialisation, or while already playing, a call does nothing; otherwise the
    // connections below would be made twice and their slots would run twice per signal.
    // undoStart() clears the flag, so that the next showing can start again.
    if (!initialised || started)
        return;
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "Player::start() - Started");
    pixmap.loadSettings(); // load before addLayer, which also adds the layer to the pixel map's areas
    timingEngine.start();
    // The media layers are added before connectOutput() adds the text layer, and that order puts
    // the text on top.
    for (const auto &layer : mediaLayers)
        connectLayer(layer);
    connectOutput();
    mediaManager.setVideoWindow(videoWindow.get(), [this](const QString &image, const QString &thumbnail) {
        videoWindow->saveOutputImage(image, thumbnail);
    });
    mediaManager.start();

    // undoStart() leaves this connection in place, so a later start would double it but for
    // UniqueConnection. The gotData connection below needs no such guard, because undoStart() cuts
    // it.
    connect(timingEngine.engine(), &Engine::readDmx, &dmxDecoder, &DMXDecoder::onReadDmx,
            Qt::UniqueConnection);
    connect(&dmxDecoder, &DMXDecoder::gotData, outputFrame.get(), &VendrelWindow::dmxReceived);
    dmxDecoder.enabled = true;
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "Player::start - Decoder Started");
    // undoStart() doesn't stop this thread; it only clears dmxDecoder.enabled, which is set again
    // above. switchMode() is what stops it and starts it again.
    dmxWorker.start(QThread::HighestPriority);
    started = true;
    QTimer::singleShot(200, Qt::PreciseTimer, this, &Player::startedUp);
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "Player::start - Completed");
}

// Ends the playback while the output is hidden. The clock ticks on for the engine's passes alone: consoles
// still find the server, and browse its media.
void Player::undoStart()
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "Player::undoStart() - Started");
    started = false;
    dmxDecoder.enabled = false;
    dmxDecoder.disconnect(outputFrame.get());

    // The manager stops before it loses its window and its callback, as the callback saves images
    // through videoWindow.
    mediaManager.stop();
    mediaManager.setVideoWindow(nullptr, {});
    disconnectOutput();
    for (const auto &layer : mediaLayers)
        disconnectLayer(layer.get());
    pixmap.clear();
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "Player::undoStart() - Completed");
}

// Gives the layer to the window and connects it to the clock and the player for as long as the
// output shows. start() calls it for each media layer, and disconnectLayer() has to undo all of
// it, or the next start would connect the layer a second time.
void Player::connectLayer(const std::shared_ptr<MediaLayer> &shared)
{
    const VideoWindow *window = videoWindow.get();
    const MediaLayer *layer = shared.get();
    const Engine *engine = timingEngine.engine();
    videoWindow->addLayer(shared);
    // The layer's slots run on the clock's thread, within its tick: the layer has to be ready before anything
    // is drawn.
    connect(engine, &Engine::prepareFrame, layer, &MediaLayer::prepareFrame, Qt::DirectConnection);
    connect(engine, &Engine::skipFrame, layer, &MediaLayer::skipFrame, Qt::DirectConnection);
    connect(engine, &Engine::currentFrame, layer, &MediaLayer::currentFrame, Qt::DirectConnection);
    // From here on the connections have the default type: a slot runs at once if its object lives
    // on the emitting thread, and is queued if it doesn't.
    connect(window, &VideoWindow::buffersSwapped, layer, &MediaLayer::onBuffersSwapped);
    connect(window, &VideoWindow::masterVolumeChanged, layer, &MediaLayer::setMasterVolume);
    connect(layer, &MediaLayer::reportTimecode, this, &Player::onReportTimecode);
}

void Player::disconnectLayer(MediaLayer *layer)
{
    const VideoWindow *window = videoWindow.get();
    Engine *engine = timingEngine.engine();
    videoWindow->detachLayers();
    disconnect(layer, nullptr, this, nullptr);
    // Cuts only the direction from engine to layer. The layer's speedChange to the engine, and the
    // configuration's audioDeviceChanged to the layer, are separate connections from initLayers()
    // and stay.
    disconnect(engine, nullptr, layer, nullptr);
    disconnect(window, nullptr, layer, nullptr);
}

// Closes the loop between clock and window: the engine asks for a frame with swapBuffer, and the
// window's buffersSwapped goes back to the engine as verticalSynch. The same signal tells the
// player that rendering is complete.
void Player::connectOutput()
{
    const VideoWindow *window = videoWindow.get();
    const Engine *engine = timingEngine.engine();
    connect(engine, &Engine::swapBuffer, window, &VideoWindow::renderRequest);
    // Direct, so the layers are drawn on the engine's emitting thread, and the engine's emit
    // doesn't return until renderLayers() has.
    connect(engine, &Engine::render, window, &VideoWindow::renderLayers, Qt::DirectConnection);
    connect(window, &VideoWindow::buffersSwapped, engine, &Engine::verticalSynch);
    connect(window, &VideoWindow::buffersSwapped, this, &Player::renderingComplete);
    videoWindow->addLayer(textLayer); // over the media layers
    videoWindow->connectOverlay(hudGrid.get());
    videoWindow->connectOverlay(hudLayer.get());
    videoWindow->connectOverlay(keystoneGrid.get());
    videoWindow->attachOutput();
}

// Undoes connectOutput() in roughly the reverse order: the output is detached first and the
// overlays leave last to first, before the signals between engine and window are cut both ways.
void Player::disconnectOutput()
{
    const VideoWindow *window = videoWindow.get();
    Engine *engine = timingEngine.engine();
    videoWindow->detachOutput();
    videoWindow->disconnectOverlay(keystoneGrid.get());
    videoWindow->disconnectOverlay(hudLayer.get());
    videoWindow->disconnectOverlay(hudGrid.get());
    videoWindow->detachLayers(); // detaches the text layer
    disconnect(engine, nullptr, window, nullptr);
    disconnect(window, nullptr, engine, nullptr);
    // Disconnects only this signal: the player still needs the window's size.
    disconnect(window, &VideoWindow::buffersSwapped, this, nullptr);
}

// Passes the media manager's reports on to the status line's receiver. The default connection type
// queues a signal that is emitted on another thread, so the receiver's lists, which have no lock,
// are touched on its own thread alone.
void Player::connectStatus()
{
    const ThreadStatusSender *sender = &mediaManager.statusSender;
    PrioritisedStatusReceiver *receiver = &statusReceiver;
    connect(sender, &ThreadStatusSender::errorSignal, receiver, &PrioritisedStatusReceiver::error);
    connect(sender, &ThreadStatusSender::statusSignal, receiver, &PrioritisedStatusReceiver::status);
    connect(sender, &ThreadStatusSender::progressSignal, receiver, &PrioritisedStatusReceiver::progress);
    connect(sender, &ThreadStatusSender::partProgressSignal, receiver,
            &PrioritisedStatusReceiver::partProgress);
    connect(sender, &ThreadStatusSender::partProgressSpeedSignal, receiver,
            &PrioritisedStatusReceiver::partProgressSpeed);
    connect(sender, &ThreadStatusSender::fileGone, receiver, &PrioritisedStatusReceiver::forgetFile);
}

// Only announces the change. The work is done by whatever is connected to the two signals.
void Player::onVisibleChanged(bool visible)
{
    if (visible)
        emit startRendering();
    else
        emit stopRendering();
}

// Starts playback when the output appears. The flag makes repeated calls harmless, and a call
// before initialisation is ignored without setting it, so a later call can still succeed.
void Player::onStartRendering()
{
    if (!initialised || renderingActive)
        return;
    renderingActive = true;
    start();
    // A layer comes back if it was enabled when the output was hidden, or if something has enabled
    // it since. For example, with layersWithPicture[2] true and the layer now off, layer 2 is
    // switched on again.
    for (size_t i = 0; i < mediaLayers.size(); ++i)
        mediaLayers[i]->setEnabled(layersWithPicture[i] || mediaLayers[i]->isEnabled());
    // Comes after start(), so that the engine's signals have their receivers before rendering is
    // switched on.
    timingEngine.engine()->enableRendering(true);
    awakeScreen.keepAwake(true);
}

void Player::onStopRendering()
{
    // The guard also protects layersWithPicture: a second pass would find every layer already off
    // and overwrite the remembered states with false.
    if (!renderingActive)
        return;
    renderingActive = false;
    undoStart();
    for (size_t i = 0; i < mediaLayers.size(); ++i) {
        // The state has to be read before the next line clears it; onStartRendering() restores it
        // from here.
        layersWithPicture[i] = mediaLayers[i]->isEnabled();
        mediaLayers[i]->setEnabled(false);
    }
    timingEngine.engine()->enableRendering(false);
    awakeScreen.keepAwake(false);
    msexServer->clearLayers(); // clears the last pictures, which would be sent on and on
}
