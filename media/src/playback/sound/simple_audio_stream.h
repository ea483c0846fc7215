// Plays a file that has nothing but sound. It lives on a thread of its own: ask it by its signals. What may
// be called from other threads as well says so.
#pragma once

#include "media/src/base/frame.h"
#include "media/src/base/layer_context.h"
#include "media/src/playback/decode/media_decoder.h"
#include "media/src/playback/sound/sound_device.h"
#include "media/src/playback/sound/stereo_mix.h"

#include <QBasicTimer>
#include <QObject>
#include <atomic>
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
    float duration() const { return float(decoder->info().duration) / 1000; } // in seconds

public slots:
    void threadStarted();

signals:
    void audioLevel(float left, float right); // -1 for both: no sound
    void stopped();
    void progress(float seconds);

    // Requests. An empty file name lets what is queued play out.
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
    void handleEnabledChange(bool on);
    void handleDeviceChange(uint index);
    void handleStateChange(const SoundDevice *source, QAudio::State now);
    void updateMix();
    void setStartPoint(double seconds);
    void setEndPoint(double seconds);

    bool openDevice(int rate);
    bool reopenDevice();
    void serve();
    void fillBuffer();
    bool nextSound();
    int takeSound(int room);
    void finish();
    void stopPlayback();

    const LayerContext layer;
    MediaDecoder *decoder;              // a child, so that it goes to the same thread
    std::map<int, SoundDevice> devices; // one for each sample rate that was met
    SoundDevice *device = nullptr;      // of these, the one in use
    uint deviceIndex;
    QBasicTimer feeder;

    Frame current;            // being played. Without data: read the next
    bool rangeEnds = false;   // with it
    bool beginsAgain = false; // the current one follows the end of a loop
    bool ended = true;        // what the device holds is the last
    bool playing = false;
    int reopened = 0; // for this file
    bool enabled = false;
    bool loop = false;
    std::atomic<Pts_us> startTime = 0;
    std::atomic<Pts_us> endTime = 0;

    float volume = 1;
    float gain = 0;
    float pan = 0.5;
    float masterVolume = 1;
    StereoMix mix;
    std::vector<int16_t> buffer;
};
