// Plays a file that has nothing but sound, on a thread of its own. Every call returns at once.
#pragma once

#include <QObject>
#include <QThread>

class SimpleAudioStream;

class AudioPlayback : public QObject
{
    Q_OBJECT

public:
    using Id = int;
    using Seconds = float;

    AudioPlayback();
    ~AudioPlayback() override;

    void play(const QString &file, uint start, uint end, float volume); // from and to whole seconds
    void holdStart();        // a new file waits, so that what is set meanwhile counts from its first sample,
    void goOnAt(uint frame); // instead of at its start, 25 a second
    void startIn(int milliseconds);  // until then
    void stop(int milliseconds = 0); // from now on

    void setVolume(float volume);
    void setGainPan(float gain, float pan);
    void setLoop(bool on);
    void setSpeed(float speed); // there is sound at speed 1 only
    // In frames, 25 a second.
    void setStartFrame(uint frame);
    void setEndFrame(uint frame);

    Seconds duration() const;
    int64_t startFrame() const;
    int64_t endFrame() const;

public slots:
    void setMasterVolume(float volume);
    void setDevice(uint index);

signals:
    void audioLevel(AudioPlayback::Id id, float left, float right); // -1 for both: no sound
    void progress(AudioPlayback::Id id, AudioPlayback::Seconds seconds);
    void stopped(bool isLost); // its disk failed, or it didn't open: it may come again

private:
    void forwardStopped(int file, bool isLost);

    const Id id;
    int lastFile = 0;    // counts the calls of play
    int currentFile = 0; // the same, where the stream has got to. The stream's thread alone
    QThread thread;
    SimpleAudioStream *stream; // deleted when the thread ends
};
