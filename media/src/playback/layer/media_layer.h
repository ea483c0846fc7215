// One layer of the media server: plays a clip at a time, and draws it. The window's thread owns it. Its
// decoders and its sound have threads of their own; the clock's calls may come from any.
//
// How a layer gets from one clip to the next stands in clip_change.h. MediaLayer tells ClipChange the news (a
// file is open, a picture is there, a frame is drawn), and does what is due then.
#pragma once

#include "media/src/playback/sound/audio_playback.h"
#include "media/src/playback/sound/audio_stream.h"
#include "media/src/playback/layer/clip_change.h"
#include "media/src/playback/layer/cue_file.h"
#include "media/src/playback/layer/deck.h"
#include "media/src/playback/layer/feature.h"
#include "media/src/playback/layer/file_opening.h"
#include "media/src/playback/decode/frame_queue.h"
#include "media/src/playback/layer/growing_pause.h"
#include "media/src/playback/layer/layer_transition.h"
#include "media/src/playback/layer/playback.h"
#include "media/src/base/time_source.h"
#include "media/src/render/layer/i_pixel_layer.h"
#include "media/src/render/layer/layer_geometry.h"

#include <QDeadlineTimer>
#include <QPixmap>
#include <QThread>
#include <QTimer>
#include <array>
#include <atomic>
#include <chrono>
#include <mutex>
#include <optional>

class FramebufferPixmap;

class MediaLayer : public QObject, public Enableable, public Renderable, public Feature
{
    Q_OBJECT
    Q_INTERFACES(Renderable)

public:
    explicit MediaLayer(const LayerContext &context);
    ~MediaLayer() override;

    // To end the layer's threads, call quitThreads of all layers before the first waitThreads: so they end
    // side by side. A disk that hangs doesn't hold them up for long.
    void quitThreads();
    void waitThreads();
    void closeDecoder();

    void render(const QMatrix4x4 &matrix, SequenceNumber sequence) override;
    bool isEnabled() const override { return renderer->isEnabled(); }
    void setEnabled(bool on) override { renderer->setEnabled(on); }
    void setActive(bool on) override; // an inactive layer plays nothing
    int featureIndex() const override { return layer.index; }

    // An empty path shows nothing. The newest request counts. An end below 0 is the media's own. The file's
    // number is the hour of its timecode. What else a cue sets for this clip comes right after.
    void setMedia(const QString &path, int startFrame, int endFrame, PlayMode mode, bool audioOnly,
                  float speed, int fileNumber = 0);
    void playLooped(const QString &path);
    void playWithTransition(const QString &path, int transitionType, PlayMode mode, float seconds,
                            int fileNumber = 0);
    bool isOpening() const;
    bool lacksFile() const;     // no file was chosen, or the file isn't there
    bool awaitsPicture() const; // the clip that was chosen last has no picture yet
    // Calls `then` if `path`, where the asker's film is now, holds a new version of the file that plays, and
    // one that can be played. A different film waits until a cue calls for it.
    void ifReplaced(const QString &path, QObject *asker, std::function<void()> then);
    void stop();
    void reset();

    // How the clip is played that was chosen last.
    void setSpeed(float speed);
    void pause();
    void resume();
    void setPlayMode(PlayMode mode);
    void setStartFrame(int frame);
    void setEndFrame(int frame);

    // How the clip looks and sounds.
    void setIntensity(float level);
    void setAudioGainPan(float gain, float pan);
    void setMask(const QString &path);
    void followMask(const QString &path) { maskFile.follow(path); } // the library has changed
    template <typename Value> void set(Value Clip::*setting, const Value &value)
    {
        change.set(setting, value, cueTime());
        applySettings();
    }
    void leaveWith(const MediaLayer &next); // goes dark with the other layer's next picture

    void setRenderer(IPixelLayer *newRenderer); // takes the renderer over; null: nothing is drawn
    IPixelLayer *pixelLayer() const { return renderer.get(); }
    AudioStream *sound() const { return audioStream.get(); }

    // The geometries follow this clock from here on, and start anew.
    void setupGeometry(TimeSource *timeSource);
    void setScreenSize(QSize size);
    LayerGeometry *pictureGeometry() const { return layerGeometry.get(); }
    LayerGeometry *maskGeometry() const { return maskPlace.get(); }
    void geometryChanged() { set(&Clip::place, change.next().place + 1); }
    void updatePlacement(); // at once, not with the next frame

    // Transitions of the quick mode.
    void setTransitionType(int type) { transition.setType(type); }
    void setTransitionTime(float seconds) { transition.setSeconds(seconds); }
    void setTransitionIn(bool in) { transition.in = in; }
    bool transitionIn() const { return transition.in; }
    void restartTransition() { transition.interrupt(); }
    void finishTransition();
    int tickTransition(); // the progress up to 100
    void resetOffset(bool horizontal);

    FramebufferPixmap *thumbnailTarget = nullptr; // shows a speaker while there is only sound
    bool timecodeSource = false;                  // this layer reports timecode

public slots:
    // The clock's, from its own thread.
    void prepareFrame(SequenceNumber sequence, LayerIndex index);
    void skipFrame(SequenceNumber sequence, LayerIndex index);
    void currentFrame(SequenceNumber sequence, float untilShown);

    void onBuffersSwapped(TimeSource::TimeMs time); // places the next frame

signals:
    void playbackStatus(LayerIndex index, const PlaybackStatus &status, float level);
    void speedChange(const LayerContext &layer, float period_ms, bool isNewClip = false); // 0: no ticks
    void closeStream();
    void openStream(const QString &path, bool audioOnly);
    void audioLevel(LayerIndex index, bool hasAudio, float left, float right);
    void stopAudio();
    // The times of the frame that is drawn, without its picture, and how long it takes to the screen.
    void renderingVideoFrame(const Frame &frame, Pts_us untilShown);
    void pictureArrives();   // the next clip's first picture comes with the frame that is about to be drawn
    void replacingPicture(); // another clip's picture is about to be uploaded, which may take a while
    void setMasterVolume(float volume);
    void setAudioDevice(uint device);
    void mediaMode(LayerIndex index, MediaMode mode);
    void audioStopped();
    void reportTimecode(long hundredths);

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    using SteadyTime = std::chrono::steady_clock::time_point;

    Deck *addDeck();
    void connectAudioStream();

    static std::vector<MediaLayer *> &allLayers();
    static ClipChange::Group &group();
    static void startFrame(SequenceNumber sequence);
    bool isFirstPicture(const Frame &frame) const;
    bool renderFromQueue(SequenceNumber sequence);
    bool drawWithout(SequenceNumber sequence);
    bool upload(const Frame &frame);
    Pts_us timeToScreen() const; // how long the frame that is drawn now takes to the screen
    void leadSound(const Frame &frame);
    void reportStatus();
    void reportTime();
    void reportTimeAt(double seconds);

    // media_layer_clips.cpp: from one clip to the next.
    static ClipChange::Time now();
    static ClipChange::Time cueTime() { return choosing ? *choosing : now(); }
    static void advance(bool isDrawing);
    void follow();
    void openBeside(const QString &path, bool audioOnly);
    void cancelOpening();
    std::shared_ptr<Deck> nextDeck() const;
    void openElsewhere();
    void tryFile(const QString &path, QObject *asker, std::function<void()> then) const;
    void onOpened(Deck *deck, bool isOpen, QSize size);
    void begin(SequenceNumber first);
    void leave(Pts_us untilShown);
    void showNext();
    void closeMedia(Pts_us untilShown = 0);
    void streamError(int code);
    void openAgainLater();
    void openAgain();
    void showMedia(MediaMode mode, SequenceNumber first = 0);
    void startPlayback(SequenceNumber first);
    void setPlayback(std::unique_ptr<Playback> next);

    // media_layer_sound.cpp
    void playAudioFile(Pts_us untilShown);
    void onAudioFileEnd(bool isLost);
    void playLostSong();
    void createAudioPlayback();
    void sendAudioRange();
    void reportAudioStatus(float seconds);
    void stopSpeaker();

    void useMask(const QImage &image);
    bool awaitsMask() const;
    void applySettings();
    Clip withMask(Clip clip) const;
    void showMask(const QImage &mask);
    void placeMask(const QMatrix4x4 &matrix);
    void setPictureSize(QSize size);
    bool isInPlace() const;
    static float snapSpeed(float speed);
    void sendSpeed(float newSpeed);
    bool plays() const { return change.next().stage == Clip::PLAYS; } // the clip that was chosen last plays
    LayerIndex index() const { return LayerIndex(layer.index); }

    const LayerContext layer;
    ClipChange change;
    // When the cue that is being applied chose its first clip. Empty once all its settings are through.
    static inline std::optional<ClipChange::Time> choosing;
    std::optional<Clip> applied; // the shown clip, as the picture and the sound know it
    CueFile maskFile;            // of the next clip
    qint64 shownMask = 0;        // the cacheKey of the mask on the picture

    // One deck plays a clip while another one opens the next. There are more than two only while some are
    // held up.
    std::vector<std::shared_ptr<Deck>> decks;
    Deck *playing;          // the deck of the clip that began last
    Deck *opened = nullptr; // the deck of the next clip, once its file is open
    std::shared_ptr<FileOpening> opening;
    QTimer impatience; // runs while a file opens
    QDeadlineTimer longestEnd;
    QThread audioThread;
    std::unique_ptr<AudioStream> audioStream;
    std::unique_ptr<AudioPlayback> audioPlayback; // made for the first file that has only sound

    FrameQueue frameQueue;
    std::mutex playbackMutex; // the clock's thread uses `playback` while this one may replace it
    std::unique_ptr<Playback> playback;
    std::atomic<SequenceNumber> onScreen = 0;
    std::atomic<SteadyTime> shownAt = SteadyTime(); // when the frame that is drawn now is on the screen
    std::atomic<float> playedLevel = 0;

    std::unique_ptr<IPixelLayer> renderer;
    std::unique_ptr<LayerGeometry> layerGeometry;
    std::unique_ptr<LayerGeometry> maskPlace;
    QSize screenSize{0, 0};
    QSize pictureSize{0, 0};
    QMatrix4x4 placementMatrix;
    SequenceNumber lastRenderedSequence = 0;
    std::optional<Frame> nextFrame; // what the queue has for the frame that is drawn now
    SequenceNumber nextSequence = 0;
    uint32_t shownFrame = 0;

    QSize nextSize;   // of the next clip's pictures
    QTimer steps;     // runs while a clip waits for other layers, also when nothing is drawn
    QTimer reopening; // fires when a file whose disk is away is tried again
    GrowingPause reopeningPause;
    uint32_t lostAt = 0;     // the frame where a reopened file goes on
    bool looksAgain = false; // a new version may still be being copied: it is tried again soon
    bool active = true;
    MediaMode openMode = MediaMode::NONE;
    char displayName[50] = "";

    float masterVolume = 1;
    std::optional<uint> audioDevice; // the system's until one is chosen
    LayerTransition transition;

    QPixmap speakerIcons[3];
    int speakerFrame = 0;
    int speakerTimer = 0;
};
