// The sound of a layer's clip, kept in step with the picture that is drawn. It lives on the layer's audio
// thread: everything reaches it as a queued signal.
#pragma once

#include "media/src/playback/frame.h"
#include "media/src/playback/layer_context.h"

#include <QObject>

class AudioStream : public QObject
{
    Q_OBJECT

public:
    explicit AudioStream(const LayerContext &layer); // which outlives it

public slots:
    void threadStarted();
    // What the decoder says: a file with sound was opened, and the next of its sound.
    void start(const QString &fileName, float frameRate, int rate, int channels, int format);
    void queueFrame(const Frame &frame);
    // The picture that is drawn now.
    void synchToVideo(const Frame &video);
    void stop();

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
};
