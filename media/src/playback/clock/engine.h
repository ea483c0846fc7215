// The frame clock of the media server. The layer with the shortest frame period is the master and sets the
// pace, the others are its puppets. While it renders it stays a frame ahead: it shows the frame that was
// drawn, and has the next one drawn when the window tells that the buffers were swapped.
//
// It lives on a thread of its own. Slots that are connected directly run there, within its tick. It ticks
// each millisecond, but sleeps while nothing can be due: a thousand wake-ups a second cost as much as a small
// clip.
#pragma once

#include "media/src/base/layer_context.h"
#include "media/src/base/time_source.h"

#include <QBasicTimer>
#include <QObject>
#include <QTime>
#include <array>

class Engine : public QObject, public TimeSource
{
    Q_OBJECT

public:
    enum State { STALLED, STALLED_PREPARE, STALLED_RENDER, RENDERING };
    static constexpr float INACTIVE = 99999;

    // Time is compared with the computer's clock after each `synchIntervalMs`, or never when that is 0.
    Engine(TimeSource *source, unsigned synchIntervalMs, float defaultPeriodMs);

    void addLayer(const LayerContext &context); // before the clock ticks
    void enableRendering(bool on);              // from any thread
    void reset();
    void startTicking(); // startTicking and stopTicking run on the clock's thread
    void stopTicking() { timer.stop(); }
    void millisecond();   // a tick
    int idleTime() const; // how many milliseconds may pass before the next one
    TimeMs time() override { return lastTime; }
    static const char *stateName(State state);

public slots:
    // 0 stops the layer. A new clip's first frame is due at once, whatever the last clip's period leaves.
    void speedChange(const LayerContext &context, float periodMs, bool isNewClip = false);
    void stopLayer(const LayerContext &context) { speedChange(context, 0); }
    void verticalSynch(TimeSource::TimeMs when);

signals:
    void swapBuffer(SequenceNumber frame); // show what was drawn last
    void render(SequenceNumber frame);
    void prepareFrame(SequenceNumber frame, LayerIndex layer);
    void skipFrame(SequenceNumber frame, LayerIndex layer);
    void currentFrame(SequenceNumber frame, float untilShown); // in ms
    void readDmx();                                            // every 30 ms

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    // The period of a layer, and when its next frame is due. The last slot is the clock's own.
    struct Details {
        bool active() const { return periodMs != INACTIVE; }
        void applyPending();
        void setMaster(bool on);
        void resetTicksLeft();

        LayerIndex layer = LAYER_NONE;
        char id = '-';
        float periodMs = INACTIVE;
        float ticksLeft = 0;
        float pendingPeriodMs = INACTIVE;
        bool isNewClip = false; // the pending period belongs to a new clip
        bool master = false;
    };
    static constexpr int OWN_SLOT = MEDIA_LAYER_COUNT;
    static void trace(char tag, const char *format, ...) __attribute__((format(printf, 2, 3)));

    Details &master() { return details[masterIndex]; }
    TimeMs correctedTime() { return source->time() + correctionMs; }
    TimeMs advanceTime();
    void clockSynch(qint64 rawElapsed);
    int fastestSlot();
    void followMaster();

    void frameIsDue();
    void frameOnTime();
    void frameTooLate(float late);
    void startNewFrame();
    void nextFrameNumber();
    void signalNextFrame();
    void frameDue();
    bool swapDone();
    void prepareOtherLayers(bool masterDue);
    void prepareMaster();

    void skipOneFrame();
    unsigned skipFrames();
    void resync(const char *reason);
    void restartAfterGap(float late);
    void checkDmx(TimeMs delta);
    void sleepFor(int ms);
    void wake();

    std::array<Details, MEDIA_LAYER_COUNT + 1> details;
    int masterIndex = OWN_SLOT;
    bool swapPending = false; // the window hasn't told of its swap yet
    TimeSource *source;
    TimeMs lastTime;
    SequenceNumber frame = 0;
    State state = STALLED;
    bool renderingEnabled = false;
    bool synchError = false; // a frame fell due before the swap: no more of them until it comes
    TimeMs dmxCountdown;
    unsigned synchIntervalMs;
    TimeMs lastRawTime;
    TimeMs rawSinceSynch = 0;
    TimeMs engineSinceSynch = 0;
    QTime lastWallTime;
    TimeMs correctionMs = 0;
    QBasicTimer timer;
    int sleep = 1; // the timer's interval in ms
};
