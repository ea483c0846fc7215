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

    // `start` and `end` are whole seconds.
    void play(const QString &file, uint start, uint end, float volume);
    // A new file waits for startIn, so that what is set meanwhile counts from its first sample.
    void holdStart();
    void goOnAt(uint frame);         // the next file begins at this frame, 25 a second
    void startIn(int milliseconds);  // a file that was held begins after this time
    void stop(int milliseconds = 0); // the sound ends after this time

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
    void stopped(bool isLost); // isLost: the disk failed, or the file didn't open. It may come again

private:
    void forwardStopped(int file, bool isLost);

    const Id id;
    int lastFile = 0;    // counts the calls of play
    int currentFile = 0; // the call of play that the stream has got to. For the stream's thread alone
    QThread thread;
    SimpleAudioStream *stream; // deleted when the thread ends
};
