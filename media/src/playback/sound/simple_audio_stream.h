// Plays a file that has nothing but sound. A SimpleAudioStream lives on a thread of its own: ask it by its
// signals. What may be called from other threads as well says so.
#pragma once

#include "media/src/base/frame.h"
#include "media/src/base/layer_context.h"
#include "media/src/playback/decode/media_decoder.h"
#include "media/src/playback/sound/sound_device.h"
#include "media/src/playback/sound/stereo_mix.h"

#include <QBasicTimer>
#include <QObject>
#include <atomic>
#include <deque>
#include <future>
#include <map>
#include <vector>

class SimpleAudioStream : public QObject
{
    Q_OBJECT

public:
    explicit SimpleAudioStream(const LayerContext &layer);
    ~SimpleAudioStream() override;

    // Any thread.
    Pts_us startPoint() const { return startTime; }
    Pts_us endPoint() const { return endTime; }
    float duration() const { return float(length) / 1000; } // in seconds

public slots:
    void threadStarted();
    void goOnAt(uint frame); // the next file begins at this frame, not at its start
    void holdStart(bool on);
    // Sound that the device holds keeps its level: the next file's level isn't for it.
    void keepHeld() { heldSound = 0; }

signals:
    void audioLevel(float left, float right); // -1 for both: no sound
    // isLost: the disk failed, or the file didn't open. It may come again.
    void stopped(bool isLost);
    void progress(float seconds);

    // Requests. An empty file name ends the sound, after `start` milliseconds.
    void mediaChanged(const QString &file, uint start, uint end); // in seconds
    void volumeChanged(float volume);
    void gainPanChanged(float gain, float pan);
    void masterVolumeChanged(float volume);
    void deviceChanged(uint index);
    void loopChanged(bool on);
    void enabledChanged(bool on);
    void startFrameChanged(uint frame); // 25 a second
    void endFrameChanged(uint frame);

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    void connectRequests();
    void handleNewMedia(const QString &file, uint start, uint end);
    void handleStopRequest(uint milliseconds);
    void onOpened();
    bool useFile(bool isOpen);
    void handleVolumeChange(float newVolume);
    void handleGainPanChange(float newGain, float newPan);
    void handleMasterVolumeChange(float newVolume);
    void handleDeviceChange(uint index);
    void handleLoopChange(bool on);
    void handleEnabledChange(bool on);
    void updateMix();
    void setStartPoint(double seconds);
    void setEndPoint(double seconds);
    void begin();
    void stopPlayback();

    // simple_audio_stream_output.cpp
    void assignOutputForRate(int rate);
    bool createOutputForRate(int rate);
    void forgetOutput();
    void updatePeriodSize();
    void restartOutput();
    void logState(const char *text) const;
    void handleStateChange(const SoundDevice *source, QAudio::State now);

    // simple_audio_stream_write.cpp
    void fillBuffer();
    void writeEnd();
    bool outputWorks();
    void readAhead();
    void startReading(Pts_us first = 0);
    void takeRead();
    void forgetFile();
    void enqueueFrame(const Frame &frame);
    void queueEnd();
    void queueLoop();
    void endQueueAt(std::deque<Frame>::iterator frame);
    bool endIsQueued() const { return !queue.empty() && queue.back().kind == FrameKind::END; }
    bool endIsNext() const { return !queue.empty() && queue.front().kind == FrameKind::END; }
    void clearQueue();
    Pts_us reserve() const;
    void passLoops();
    void keepPlayed();
    bool takeBack();
    int writePeriod();
    int writeFrame(int16_t *out, int room);

    const LayerContext layer;
    Qt::HANDLE threadId = nullptr;      // for a debugger
    std::map<int, SoundDevice> outputs; // one for each sample rate that was met
    SoundDevice *output = nullptr;      // the one of `outputs` that is in use
    uint deviceIndex;
    int periodSize = 0; // in bytes
    int currentRate = 0;
    bool fatalError = false;
    int restarts = 0; // of the output, for this file
    QBasicTimer feeder;

    bool loop = false;
    bool enabled = false;
    std::atomic<Pts_us> startTime = 0;
    std::atomic<Pts_us> endTime = 0;
    std::atomic<uint32_t> length = 0; // ms
    // Each file has a decoder of its own: the last file's may still wait for its disk.
    std::shared_ptr<MediaDecoder> decoder;
    std::future<bool> opening;
    struct {
        QString file;
        double start, end;
    } wanted; // the file and the range that are being opened

    std::deque<Frame> queue; // a LOOP marker stands where the range begins again
    std::vector<int16_t> periodBuffer;
    int queuedBytes = 0;
    // The next sound, read by a thread of its own: the device doesn't wait for a slow disk.
    std::future<std::vector<Frame>> reading;
    bool readingIsOld = false; // the result of `reading` isn't wanted any more
    bool rewinds = false;      // the next reading begins another round
    std::deque<Frame> played;  // blocks that were written, and that the device may still hold
    int heldSound = 0;         // most samples that the device can hold since the last gap
    bool playbackStopped = false;
    bool startPending = false; // the file is open, but not yet at its start point
    Pts_us firstTime = 0;      // where the first round begins, if that is later than the others
    bool startHeld = false;
    bool isLost = false;
    bool endWritten = false;

    float volume = 1;
    float gain = 0;
    float pan = 0.5;
    float masterVolume = 1;
    StereoMix mix;
    StereoLevel peak; // of the last conversion
};
