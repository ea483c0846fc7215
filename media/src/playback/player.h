// The playback side of the media server. It makes the settings, the windows, the layers and the clock, and
// connects them. Rendering starts when the control window is shown, and stops when it is hidden.
//
// There is one, on the GUI thread. Two threads work for it: "timing_engine" ticks, and "dmx" reads the
// levels.
#pragma once

#include "media/src/playback/prioritised_status_receiver.h"
#include "media/src/playback/timing_engine.h"
#include "media/src/shell/configuration.h"

#include <QBasicTimer>
#include <memory>

class VendrelWindow;

class Player : public QObject
{
    Q_OBJECT

public:
    // The first call with `create` makes it. Null on other threads, and while it is being made.
    static Player *instance(bool create = false, QObject *parent = nullptr);
    ~Player() override;

    bool isInitialised() const { return initialised; } // otherwise there is nothing to play with
    bool isShown() const { return windowShown; }       // the output draws since then
    bool quickMode() const { return configuration.hasOption(VO_QUICK_MODE); }
    void showWindow();

    void start();
    void undoStart();

    // Of the output window, for all that is placed on it.
    void setOutputSize(const QSize &size);

public slots:
    void quit();

signals:
    void shuttingDown();
    void startedUp();        // a moment after each start
    void resourcesInvalid(); // the layers and windows are about to go
    void startRendering();
    void stopRendering();

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    explicit Player(QObject *parent);

    void init();
    void onVisibleChanged(bool visible);
    void onStartRendering();
    void onStopRendering();
    void onDmxConfigChanged();
    void updateDmxStatus();
    void everySecond();

    const bool ready; // the engine's set-up reads the settings, and so comes first
    Configuration configuration;
    bool initialised = false;
    bool started = false;
    bool renderingActive = false;
    bool windowShown = false;
    QBasicTimer dateTimer, secondTimer;
    TimingEngine timingEngine;
    PrioritisedStatusReceiver statusReceiver;
    ElapsedTimeSource clock;
    std::unique_ptr<VendrelWindow> controlWindow;
    QObject dmxReader;
    WorkerObject dmxWorker{&dmxReader, "dmx"};
};
