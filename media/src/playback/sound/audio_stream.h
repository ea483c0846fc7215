// The sound of a layer's clip, kept in step with the picture that is drawn. The picture leads: sound is left
// out, held back or begun elsewhere until what the device plays belongs to what the screen shows. It lives on
// the layer's audio thread: everything reaches it as a queued signal.
#pragma once

#include "media/src/base/frame.h"
#include "media/src/base/layer_context.h"
#include "media/src/playback/sound/sound_device.h"
#include "media/src/playback/sound/stereo_mix.h"

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QObject>
#include <deque>
#include <vector>

class AudioStream : public QObject
{
    Q_OBJECT

public:
    explicit AudioStream(const LayerContext &layer); // which outlives it
    ~AudioStream() override;

public slots:
    void threadStarted();
    // What the decoder says: a file with sound was opened, and the next of its sound.
    void start(const QString &fileName, float frameRate, int rate, int channels, int format);
    void queueFrame(const Frame &frame);
    // The picture that is drawn now. The screen shows it a frame later.
    void synchToVideo(const Frame &video);
    void stop();
    void closeDevice(); // also before the thread ends

    void setDevice(uint index);
    void setMasterVolume(float volume);
    void setDirection(bool isForward);
    void setVolume(float volume);
    void setGainPan(float gain, float pan);
    void setSpeed(float speed);

signals:
    void audioLevel(float left, float right); // -1 for both: no sound
    void stopped();
    // The layer emits these, and they arrive in the slots above.
    void volumeChanged(float volume);
    void gainPanChanged(float gain, float pan);
    void speedChanged(float speed);

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    enum State {
        PENDING,  // nothing to play
        PLAYING,  // in step
        FLUSHING, // the next sound has to be brought into step first
    };

    void halt();
    void updateMix();
    void updateEnabled();
    void handleStateChange(QAudio::State now);

    bool checkMediaSequence(const Frame &frame);
    void queueSound(const Frame &frame);
    void queueMarker(const Frame &frame);
    void passMarker();
    bool loopsNext() const;
    void flush(const char *label);
    void dumpList(const char *label) const;

    void processQueue();
    bool restart();
    void writeAudio();
    void keepAwake();
    void checkStep();
    Pts_us frameLength() const;
    Pts_us dueTime();
    bool pictureMoves() const;

    const LayerContext &layer;
    SoundDevice device;
    State state = PENDING;
    uint deviceIndex;
    float frameRate = 25;
    int sampleRate = 0;
    int sampleFormat = -1;
    bool hasSound = false; // the open file, with or without a device

    std::deque<Frame> queue;
    int64_t mediaSequence = -1; // of the file that is open
    Pts_us nextTime = 0;        // of the sound that follows what was written
    bool follows = false;       // while flushing: the device still plays what came before a marker
    int waitedForLoop = 0;      // pictures that were drawn since only sound behind a marker is left
    float lateness = 0;         // of the sound, smoothed

    Frame lastVideoFrame;
    bool pictureSeen = false;   // of this file
    QElapsedTimer sincePicture; // or since the file was opened
    QBasicTimer feeder;

    bool enabled = false;
    bool forward = true;
    float speed = 1;
    float volume = 0;
    float gain = 0;
    float pan = 0.5;
    float masterVolume = 1;
    StereoMix mix;
    std::vector<int16_t> buffer;
};
