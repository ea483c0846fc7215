// The playback side of the media server. It makes the settings, the media library, the windows, the layers
// and the clock, and connects them. Rendering starts when the frame of the output is shown, and stops when it
// is hidden.
//
// There is one player, on the GUI thread. "timing_engine" ticks and calls the layers directly, "dmx" reads
// the levels, and every layer has threads of its own.
#pragma once

#include "media/src/manager/media_manager.h"
#include "media/src/playback/dmx/dmx_decoder.h"
#include "media/src/shell/player/prioritised_status_receiver.h"
#include "media/src/playback/clock/timing_engine.h"
#include "media/src/base/configuration.h"
#include "media/src/shell/awake_screen.h"
#include "media/src/shell/screens.h"
#include "media/src/render/pixelmap/pixmap.h"

#include <QBasicTimer>
#include <QTimer>
#include <array>
#include <atomic>
#include <memory>
#include <optional>
#include <vector>

class HUDGrid;
class HUDLayer;
class HUDManager;
class KeystoneErrorGrid;
class MediaLayer;
class MSEXServer;
class OutputLayerController;
class QKeyEvent;
class SharedKeystoneMesh;
class TextLayer;
class Thumbnail;
class VendrelWindow;
class VideoWindow;

class Player : public QObject
{
    Q_OBJECT

public:
    // The first call with `create` makes the player. Null on other threads, and while the player is being
    // made.
    static Player *instance(bool create = false, QObject *parent = nullptr);
    ~Player() override;

    bool isInitialised() const { return initialised; } // false: there is nothing to play with
    bool quickMode() const { return quick; }
    void toggleQuickMode(); // also called when the setting changes
    void showWindow();
    void keyPressed(QKeyEvent *) {} // keys of the output window; none steers the playback

    void start();
    void undoStart();
    void endPixmaps() { pixmap.end(); }

    // A live picture of the output, until removeThumbnail is called.
    Thumbnail *createThumbnail(unsigned width, unsigned height, unsigned frameRate);
    void removeThumbnail(Thumbnail *thumbnail);

    // Tells the layers the size of the output window, by which they place their pictures.
    void setOutputSize(const QSize &size);

public slots:
    void quit();
    void shutDownSystem(); // shutDownSystem and restartSystem quit the program first
    void restartSystem();

signals:
    void shuttingDown();
    void startedUp();         // a moment after each start
    void renderingComplete(); // a frame is on the screen
    void resourcesInvalid();  // the layers and windows are about to go
    void serverNameChanged(); // the engine has reported a change
    void startRendering();
    void stopRendering();
    void fullScreenChanged(bool on);

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    explicit Player(QObject *parent);
    static int onMediaCallback(int, int, int, int, int, int);

    void makeWindows();
    bool checkOpenGLVersion(); // also makes the OpenGL context
    void init();
    void initLayers();
    void initThumbnails();
    void initPixmap();
    LayerContext contextOf(int layerIndex) const;

    void switchMode(bool toQuick);
    void followModeSetting();
    void enterMode();
    void leaveMode();
    void addController(int slot, LayerPersonality *personality, LayerController *controller);
    void initFull();
    void initQuick();
    void wireOutputLayer();
    void unwireOutputLayer();
    void linkLayerSources();

    void initHud();
    void connectHud();
    void disconnectHud();
    void updateHudInfoLines();

    void connectLayer(const std::shared_ptr<MediaLayer> &layer);
    void disconnectLayer(MediaLayer *layer);
    void connectOutput();
    void disconnectOutput();
    void connectStatus();
    void onVisibleChanged(bool visible);
    void onStartRendering();
    void onStopRendering();

    void findAudioDevice();
    QString audioTrouble() const;
    void onDmxConfigChanged();
    void updateDmxStatus();
    void selectTimecodeLayer(int layer);
    void onReportTimecode(long hundredths);
    void outputPixmaps();
    void everySecond();
    void updateStatusLine();

    const bool ready; // the engine's set-up reads the settings, and so comes first
    Configuration configuration;
    // The present mode; the setting may have changed already.
    bool quick = configuration.hasOption(VO_QUICK_MODE);
    bool initialised = false;
    bool started = false;
    bool renderingActive = false;
    int timecodeLayer = 0; // from 1 to 8; other numbers mean no layer
    QBasicTimer dateTimer, secondTimer, statusTimer;
    QTimer saveAgain;
    MediaManager mediaManager;
    std::unique_ptr<MSEXServer> msexServer;
    TimingEngine timingEngine;
    PrioritisedStatusReceiver statusReceiver;
    std::optional<QString> lastStatusText; // what the control window shows
    Screens screens;
    AwakeScreen awakeScreen;
    ElapsedTimeSource clock;
    std::unique_ptr<VendrelWindow> outputFrame;
    std::unique_ptr<VideoWindow> videoWindow; // destroyed before its frame, and after all that draws
    std::array<std::shared_ptr<MediaLayer>, MEDIA_LAYER_COUNT> mediaLayers;
    // The layers that had a picture when the output was hidden.
    std::array<bool, MEDIA_LAYER_COUNT> layersWithPicture{};
    std::shared_ptr<TextLayer> textLayer;
    std::unique_ptr<HUDLayer> hudLayer;
    std::unique_ptr<HUDGrid> hudGrid;
    std::shared_ptr<KeystoneErrorGrid> keystoneGrid;
    std::unique_ptr<HUDManager> hudManager;
    // The grids that bend the output, one for each mode.
    std::shared_ptr<SharedKeystoneMesh> fullGrid, quickGrid;
    std::array<std::unique_ptr<Thumbnail>, DMXDecoder::SLOT_COUNT> layerThumbnails;
    std::vector<std::unique_ptr<Thumbnail>> createdThumbnails;
    Pixmap pixmap;
    std::atomic<bool> pixmapsDue = false;              // the GUI thread has been asked to send the pixel maps
    OutputLayerController *outputController = nullptr; // belongs to the decoder; null in quick mode
    DMXDecoder dmxDecoder{&configuration, &clock};     // owns the layers' controllers
    WorkerObject dmxWorker{&dmxDecoder, "dmx"};
};
