// One layer of the media server: plays a file at a time, and draws it. The window's thread owns it. Its
// decoders and its sound have threads of their own; the clock's calls may come from any.
//
// A clip plays on, with its sound, until the next one's first picture is decoded. The clock then asks for
// that in place of the old clip's next picture, and all else that changes with the clip (its levels, its
// look, its sound) waits until it is drawn: each picture tells by its media sequence number of which clip it
// is.
#pragma once

#include "media/src/playback/sound/audio_files.h"
#include "media/src/playback/sound/audio_playback.h"
#include "media/src/playback/sound/audio_stream.h"
#include "media/src/playback/layer/feature.h"
#include "media/src/playback/decode/frame_queue.h"
#include "media/src/playback/layer/growing_pause.h"
#include "media/src/playback/layer/layer_transition.h"
#include "media/src/playback/decode/media_decoder.h"
#include "media/src/playback/layer/playback.h"
#include "media/src/base/time_source.h"
#include "media/src/render/layer/i_pixel_layer.h"
#include "media/src/render/layer/layer_geometry.h"

#include <QElapsedTimer>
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

    // To end it: all layers' threads quit side by side when each is told before the first is waited for.
    void quitThreads();
    void waitThreads();
    void closeDecoder();

    void render(const QMatrix4x4 &matrix, SequenceNumber sequence) override;
    bool isEnabled() const override { return renderer->isEnabled(); }
    void setEnabled(bool on) override { renderer->setEnabled(on); }
    void setActive(bool on) override; // a layer that isn't plays nothing
    int featureIndex() const override { return layer.index; }

    // The levels that are set between this and setMedia are for the new media, and known before it begins.
    void announceMedia() { announced = true; }
    // An empty path shows nothing. While a file is being opened the newest request waits. An end
    // below 0 is the media's own.
    void setMedia(const QString &path, int startFrame, int endFrame, PlayMode mode, bool audioOnly,
                  float speed);
    void playLooped(const QString &path);
    void playWithTransition(const QString &path, int transitionType, PlayMode mode, float seconds);
    bool isOpening() const { return opening; }
    bool awaitsPicture() const; // of the clip that was chosen last, though the layer is lit
    void stop();
    void reset();

    void setSpeed(float speed);
    void pause();
    void resume();
    void setPlayMode(PlayMode mode);
    void setStartFrame(int frame);
    void setEndFrame(int frame);
    void setIntensity(float level);
    void setAudioGainPan(float gain, float pan);
    void setMask(const QString &path);
    void setRenderer(IPixelLayer *newRenderer); // takes it over; null: nothing is drawn
    IPixelLayer *pixelLayer() const { return renderer.get(); }
    AudioStream *sound() const { return audioStream.get(); }

    // The geometries follow this clock from here on, and start anew.
    void setupGeometry(TimeSource *timeSource);
    void setScreenSize(QSize size);
    LayerGeometry *pictureGeometry() const { return layerGeometry.get(); }
    LayerGeometry *maskGeometry() const { return maskPlace.get(); }
    void updatePlacement(); // at once, not with the next frame
    // The last clip's picture stands, as it was, until the first one of the next: what is set meanwhile is
    // for that.
    bool holdsPicture() const { return held || going != Going::NOT; }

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
    int fileNumber = 0;                           // the hours of that

public slots:
    // The clock's, from its own thread.
    void prepareFrame(SequenceNumber sequence, LayerIndex index);
    void skipFrame(SequenceNumber sequence, LayerIndex index);
    void currentFrame(SequenceNumber sequence, float untilShown);

    void onBuffersSwapped(TimeSource::TimeMs time); // places the next frame

signals:
    void playbackStatus(LayerIndex index, const PlaybackStatus &status, float level);
    void speedChange(const LayerContext &layer, float period_ms); // 0: no ticks
    void closeStream();
    void openStream(const QString &path, bool audioOnly);
    void audioLevel(LayerIndex index, bool hasAudio, float left, float right);
    void stopAudio();
    // Its times, without the picture, and when it will be on the screen.
    void renderingVideoFrame(const Frame &frame, Pts_us untilShown);
    void replacingPicture(); // by another clip's, which may take a while
    void setMasterVolume(float volume);
    void setAudioDevice(uint device);
    void mediaMode(LayerIndex index, MediaMode mode);
    void pictureReleased(); // the next one is about to be drawn
    void audioStopped();
    void reportTimecode(long hundredths);

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    using SteadyTime = std::chrono::steady_clock::time_point;
    static constexpr int64_t NO_CLIP = -1;

    struct MediaRequest {
        bool isSound() const { return isAudioOnlyFile(path); }
        bool isFilm() const { return !path.isEmpty() && !isSound(); } // or a still

        QString path;
        int start = 0;
        int end = -1;
        PlayMode mode = PlayMode::ONCE;
        bool audioOnly = false;
        float speed = 1;
    };

    // What plays goes as soon as the cue's other layers show their next clips.
    // FOR_NOTHING: its next file doesn't open.
    enum class Going { NOT, DARK, FOR_ANOTHER, FOR_NOTHING };
    enum class Others { NONE, STAY, CHANGE };

    // What decodes a clip. There are two, so that one clip plays while the next one opens.
    struct Deck {
        explicit Deck(const LayerContext &layer) : decoder(layer) {}

        QThread thread;
        MediaDecoder decoder;
    };

    void startDeck(Deck &deck);
    void connectAudioStream();
    Deck &playing() { return decks[playingDeck]; }
    Deck &other() { return decks[1 - playingDeck]; }

    bool renderFromQueue(SequenceNumber sequence);
    bool isDue(const Frame &frame) const;
    void upload(const Frame &frame);
    Pts_us timeToScreen() const; // of what is drawn now
    void leadSound(const Frame &frame);
    void holdPicture();
    void releasePicture();
    void followSettings();
    void reportStatus();
    void reportTime();
    void reportTimeAt(double seconds);

    // media_layer_cue.cpp: what several layers do together.
    void joinCues();
    void leaveCues();
    void chooseFrames(SequenceNumber sequence);
    bool awaitsOthers() const;
    void beginWithOthers();
    bool isSeenOrHeard() const;
    void goWithOthers(Going reason);
    Others others() const;
    bool comes() const;
    bool comesToLight() const;
    bool changesNow() const;
    static void goTogether(bool isDrawn);
    void followIntensity();
    void go(Pts_us untilShown = 0);

    void takeChoice(Pts_us untilShown = 0);
    bool choiceWaits() const { return opening || going == Going::FOR_ANOTHER; }
    void openBeside(const QString &path, bool audioOnly);
    void onOpened(bool isOpen);
    void begin(SequenceNumber first);
    void setSound();
    bool levelsAreForTheNextClip() const;
    void closeMedia(Pts_us untilShown = 0);
    void empty(Pts_us untilShown = 0);
    void streamError(int code);
    void giveUp();
    void openAgainLater();
    void openAgain();
    void showMedia(MediaMode mode, SequenceNumber first = 0);
    void startPlayback(SequenceNumber first);
    void setPlayback(std::unique_ptr<Playback> next);
    void playAudioFile(Pts_us untilShown);
    void onAudioFileEnd();
    void createAudioPlayback();
    void sendAudioRange();
    void reportAudioStatus(float seconds);
    void stopSpeaker();

    void setPictureSize(QSize size);
    void sendSpeed(float newSpeed);
    LayerIndex index() const { return LayerIndex(layer.index); }

    const LayerContext layer;
    std::array<Deck, 2> decks;
    size_t playingDeck = 0; // where the last clip that has opened is
    QThread audioThread;
    std::unique_ptr<AudioStream> audioStream;
    std::unique_ptr<AudioPlayback> audioPlayback; // made for the first file that has only sound
    QMetaObject::Connection audioStoppedConnection;

    FrameQueue frameQueue;
    std::mutex playbackMutex; // the clock's thread uses `playback` while this one may replace it
    std::unique_ptr<Playback> playback;
    std::atomic<SequenceNumber> onScreen = 0;
    std::atomic<SteadyTime> shownAt = SteadyTime(); // the frame that is drawn now
    std::atomic<float> intensity = 0;

    std::unique_ptr<IPixelLayer> renderer;
    std::unique_ptr<LayerGeometry> layerGeometry;
    std::unique_ptr<LayerGeometry> maskPlace;
    QSize screenSize{0, 0};
    QSize pictureSize{0, 0};
    QMatrix4x4 placementMatrix;
    SequenceNumber lastRenderedSequence = 0;
    std::optional<Frame> nextFrame; // what the queue has for the frame that is drawn now
    SequenceNumber nextSequence = 0;
    bool isShowing = false;   // at that sequence number
    float shownIntensity = 0; // there
    bool held = false;        // what is shown is still the last clip's
    Going going = Going::NOT;
    QElapsedTimer sinceGoing;
    int64_t uploadedClip = 0; // whose picture the renderer has
    uint32_t shownFrame = 0;

    MediaRequest pending;        // or playing
    std::atomic<int> choice = 0; // its number
    QElapsedTimer sinceChoice;
    bool opening = false;
    bool ready = false;     // the file is open, but those of the cue's other layers aren't
    bool announced = false; // the next levels are for a clip that is about to be chosen
    int64_t clip = NO_CLIP; // that plays
    QTimer reopening;       // of a file whose disk is away
    GrowingPause reopeningPause;
    uint32_t lostAt = 0; // the frame where it goes on then
    bool active = true;
    MediaMode openMode = MediaMode::NONE;
    char displayName[50] = "";

    float speed = 1;
    float volume = 0; // the intensity, or in a transition its own
    float audioGain = 1;
    float audioPan = 0.5;
    float masterVolume = 1;
    std::optional<uint> audioDevice; // the system's until one is chosen
    LayerTransition transition;

    QPixmap speakerIcons[3];
    int speakerFrame = 0;
    int speakerTimer = 0;
};
