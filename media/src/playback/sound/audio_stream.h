// The sound of a layer's clip, kept in step with the picture that is drawn. The picture leads: sound is left
// out, held back or begun elsewhere until what the device plays belongs to what the screen shows. The first
// picture of the next clip ends a clip's sound and begins that of its own. An AudioStream lives on the
// layer's audio thread: everything reaches it as a queued signal.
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
    explicit AudioStream(const LayerContext &layer); // `layer` must outlive the stream
    ~AudioStream() override;

public slots:
    void threadStarted();
    // The decoder calls these: a file with sound was opened, and the next block of its sound is there.
    void start(const QString &fileName, float frameRate, int rate, int channels, int format,
               int64_t mediaSequence);
    void queueFrame(const Frame &frame);
    // The picture that is drawn now.
    void synchToVideo(const Frame &video, Pts_us untilShown);
    void prepareToEnd(); // the next clip's first picture is on its way to the screen
    void stop();
    void closeDevice(); // when the thread ends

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
    enum StreamState : int32_t {
        PENDING,  // nothing was written yet
        PLAYING,  // the sound is in step with the picture
        FLUSHING, // the device plays out what it holds, then the sound is brought into step again
    };

    static constexpr Pts_us NO_PICTURE_YET = INT64_MAX;
    // The sound that the device should hold. With less left, more is written without waiting for the next
    // picture. The more the device holds, the later it ends with its clip.
    static constexpr Pts_us RESERVE = 45'000;
    static constexpr Pts_us LAST_RESERVE = 28'000;
    static constexpr Pts_us SILENCE_HELD = 35'000; // silence that the device holds during a gap

    // The sound of a file.
    struct Track {
        int64_t mediaSequence = -1;
        float frameRate = 25;
        int sampleRate = 0;
    };

    void updateMix();
    void updateEnabled();
    void beginClip(int64_t clip, Pts_us timeToScreen);
    bool openDevice(const Track &wanted);
    void halt(Pts_us timeToScreen = RESERVE);
    bool deviceWorks();
    void handleStateChange(QAudio::State now);
    void reportEnd();

    // audio_stream_queue.cpp: what gets into the queue, and what of it belongs to the picture.
    bool queueSound(const Frame &frame);
    void queueMarker(const Frame &frame);
    bool isOfThisClip(const Frame &frame);
    bool completesJump(Frame frame);
    void startJump();
    void jumpComplete();
    void removePendingLoops();
    size_t firstLoop() const; // index of the first LOOP marker. Without one: the queue's length
    void checkQueue();
    void keepUnplayed();
    void checkQueueWithLoop();
    void flush(const char *label = "flush()");
    void dumpList(const char *label) const;
    void dumpQueue() const;

    // audio_stream_step.cpp: following the picture.
    void classifyStep(const Frame &video);
    bool missedRound(const Frame &video) const;
    void processQueue();
    bool reviewQueue();
    void finishFlushing();
    void restart();
    void accountForBufferedData();
    void checkDrift();
    Pts_us frameLength() const;
    Pts_us dueTime();

    // audio_stream_write.cpp
    int bytesReady() const;
    void writeAudio();
    int writePeriod();
    int writeFrame(int16_t *out, int room);
    void passLoop();
    void bridgeLatePicture();
    void keepAwake();

    const LayerContext &layer;
    Qt::HANDLE threadId = nullptr; // for a debugger
    StreamState state = PENDING;
    Track track;           // the track that plays
    bool hasSound = false; // the clip that plays has sound, with or without a device
    Track next;            // the track of an open file whose first picture wasn't drawn yet
    std::deque<Frame> nextSound;
    SoundDevice device;
    uint deviceIndex;
    int periodSize = 0;       // in bytes
    Pts_us reserve = RESERVE; // RESERVE, or LAST_RESERVE when the clip ends
    std::vector<int16_t> periodBuffer;

    std::deque<Frame> queue;
    // Sound from behind a jump in the clip, which the decoder has made already. The picture on the screen
    // hasn't.
    std::deque<Frame> afterJump;
    int64_t lastSequence = -1;  // the number of the block that continues what was written
    int64_t mediaSequence = -1; // of the clip that plays

    Frame lastVideoFrame;
    QElapsedTimer sincePicture;
    QElapsedTimer sinceRoundsEnd; // runs since the end of a round was written
    // How long the last picture took to the screen, from the start of sincePicture.
    Pts_us untilShown = 0;
    bool jump = false;        // the last picture doesn't continue the picture before
    bool jumpPending = false; // the decoder has jumped, but the picture on the screen hasn't
    bool loopPending = false; // the last picture begins a new round
    bool waitingLoop = false; // the sound has reached the end of a round, but the picture hasn't
    float lateness = 0;       // of the sound in microseconds, smoothed
    bool endReported = false; // the end was reported, and nothing was written since
    QBasicTimer lifeSign;
    QBasicTimer watch; // over a device that runs low

    bool enabled = false;
    bool forward = true;
    float speed = 1;
    float volume = 0;
    float gain = 0;
    float pan = 0.5;
    float masterVolume = 1;
    StereoMix mix;
};
