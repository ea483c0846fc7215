#include "media/src/playback/layer/media_layer.h"

#include "media/src/base/layer_log.h"
#include "media/src/playback/layer/null_pixel_layer.h"
#include "media/src/render/output/framebuffer_pixmap.h"
#include "media/src/render/layer/picture_turn.h"

#include <cstring>
#include <utility>

MediaLayer::MediaLayer(const LayerContext &context)
    : layer(context), decks{{Deck(context), Deck(context)}},
      audioStream(std::make_unique<AudioStream>(layer)), frameQueue(context.id),
      renderer(std::make_unique<NullPixelLayer>())
{
    qRegisterMetaType<LayerContext>("LayerContext");
    qRegisterMetaType<Pts_us>("Pts_us");
    qRegisterMetaType<MediaMode>("MediaMode");
    qRegisterMetaType<PlaybackStatus>("PlaybackStatus");
    qRegisterMetaType<LayerIndex>("LayerIndex");
    qRegisterMetaType<Frame>("Frame");
    setupGeometry(nullTimeSource);
    for (int i = 0; i < 3; i++)
        speakerIcons[i].load(QStringLiteral(":/img/speaker%1.png").arg(i + 1));

    audioThread.setObjectName(QStringLiteral("audio_%1").arg(layer.index + 1));
    audioStream->moveToThread(&audioThread);
    connectAudioStream();
    connect(this, &MediaLayer::openStream, this, &MediaLayer::openBeside);
    for (Deck &deck : decks)
        startDeck(deck);
    audioThread.start(QThread::TimeCriticalPriority);
    setAudioGainPan(1, 0.5);
    reopening.setSingleShot(true);
    connect(&reopening, &QTimer::timeout, this, &MediaLayer::openAgain);
    joinCues();
}

// ---- Threads ---------------------------------------------------------------------------------------------

static void log_life(QThread *thread, char tag, const char *hello, const char *bye)
{
    const auto log = [tag](const char *text) { TRACE_LAYER(LEVEL_DEBUG, tag, "%s", text); };
    QObject::connect(
        thread, &QThread::started, thread, [=] { log(hello); }, Qt::DirectConnection);
    QObject::connect(
        thread, &QThread::finished, thread, [=] { log(bye); }, Qt::DirectConnection);
}

void MediaLayer::startDeck(Deck &deck)
{
    MediaDecoder *decoder = &deck.decoder;
    log_life(&deck.thread, layer.id, "Video thread started.", "Bye.");
    connect(this, &MediaLayer::closeStream, decoder, &MediaDecoder::close);
    // Queued also when this thread opens the file: an error ends what is playing, which may be the caller.
    connect(
        decoder, &MediaDecoder::error, this,
        [this, &deck](int code) {
            if (&deck == &playing())
                streamError(code);
        },
        Qt::QueuedConnection);
    connect(
        decoder, &MediaDecoder::opened, this,
        [this, &deck] {
            if (&deck == &playing()) // again
                clip = deck.decoder.info().mediaSequence;
        },
        Qt::QueuedConnection);
    connect(
        decoder, &MediaDecoder::newFrame, this,
        [this](const Frame &frame) { frameQueue.add(frame, onScreen); }, Qt::DirectConnection);
    connect(decoder, &MediaDecoder::audioOpen, audioStream.get(), &AudioStream::start);
    connect(decoder, &MediaDecoder::newAudioFrame, audioStream.get(), &AudioStream::queueFrame);

    deck.thread.setObjectName(QStringLiteral("video_%1").arg(layer.index + 1));
    decoder->moveToThread(&deck.thread);
    deck.thread.start(QThread::LowPriority);
}

void MediaLayer::connectAudioStream()
{
    AudioStream *stream = audioStream.get();
    log_life(&audioThread, layer.id, "Audio thread started.", "Audio Bye.");
    connect(&audioThread, &QThread::started, stream, &AudioStream::threadStarted);
    connect(&audioThread, &QThread::finished, stream, &AudioStream::closeDevice);
    connect(stream, &AudioStream::audioLevel, this, [this](float left, float right) {
        const float factor = left == -1 ? 1 : float(intensity); // -1 says that there is no sound
        emit audioLevel(index(), true, left * factor, right * factor);
    });
    connect(stream, &AudioStream::stopped, this, &MediaLayer::audioStopped);
    connect(this, &MediaLayer::stopAudio, stream, &AudioStream::stop);
    connect(this, &MediaLayer::renderingVideoFrame, stream, &AudioStream::synchToVideo);
    connect(this, &MediaLayer::replacingPicture, stream, &AudioStream::prepareToEnd);
    connect(this, &MediaLayer::setMasterVolume, stream, &AudioStream::setMasterVolume);
    connect(this, &MediaLayer::setMasterVolume, this, [this](float volume) { masterVolume = volume; });
    connect(this, &MediaLayer::setAudioDevice, stream, &AudioStream::setDevice);
    connect(this, &MediaLayer::setAudioDevice, this, [this](uint device) { audioDevice = device; });
}

void MediaLayer::quitThreads()
{
    for (Deck &deck : decks)
        deck.thread.quit();
    audioThread.quit();
}

void MediaLayer::waitThreads()
{
    for (Deck &deck : decks)
        deck.thread.wait();
    audioThread.wait();
    closeDecoder();
}

void MediaLayer::closeDecoder()
{
    for (Deck &deck : decks)
        deck.decoder.close();
}

MediaLayer::~MediaLayer()
{
    leaveCues();
    audioPlayback.reset(); // whose last word still finds a layer
    quitThreads();
    waitThreads();
    setPlayback(nullptr);
}

// ---- The clock -------------------------------------------------------------------------------------------

void MediaLayer::prepareFrame(SequenceNumber sequence, LayerIndex layerIndex)
{
    if (layerIndex != index())
        return;
    const std::lock_guard lock(playbackMutex);
    if (playback)
        playback->prepareFrame(sequence, layerIndex, intensity);
}

void MediaLayer::skipFrame(SequenceNumber sequence, LayerIndex layerIndex)
{
    if (layerIndex != index())
        return;
    const std::lock_guard lock(playbackMutex);
    if (playback)
        playback->skipFrame(sequence, layerIndex);
}

void MediaLayer::currentFrame(SequenceNumber sequence, float untilShown)
{
    onScreen = sequence;
    shownAt = std::chrono::steady_clock::now() + std::chrono::microseconds(int64_t(1000 * untilShown));
}

void MediaLayer::setPlayback(std::unique_ptr<Playback> next)
{
    const std::lock_guard lock(playbackMutex);
    playback.swap(next);
}

// ---- Drawing ---------------------------------------------------------------------------------------------

void MediaLayer::render(const QMatrix4x4 &matrix, SequenceNumber sequence)
{
    if (openMode == MediaMode::AUDIO && thumbnailTarget)
        thumbnailTarget->setFixedImage(&speakerIcons[speakerFrame]);
    // A frame is drawn into several targets, and looks the same in each.
    if (sequence != lastRenderedSequence) {
        chooseFrames(sequence);
        isShowing = renderFromQueue(sequence);
        shownIntensity = holdsPicture() ? shownIntensity : float(intensity);
    }
    lastRenderedSequence = sequence;
    if (isShowing)
        renderer->render(matrix * placementMatrix, sequence);
}

static void log_chosen_frame(char tag, const Frame &frame, SequenceNumber sequence)
{
    const char *action = frameActionTag(frame.action);
    void *picture = frame.frame.get();
    if (frame.action == FrameAction::STOP_BLACK) {
        logPrintf(LEVEL_FRAME_CLOCK, tag, "MediaLayer::renderFromQueue() ~%lld %s dequed frame %p",
                  (long long)sequence, action, picture);
        return;
    }
    if (!frame.stops() && frame.sequence < sequence)
        logPrintf(LEVEL_FRAME_CLOCK, tag, "rendering old frame %s %p %u<%u", action, picture,
                  unsigned(frame.sequence), unsigned(sequence));
    else if (!frame.stops() && frame.sequence > sequence)
        logPrintf(LEVEL_FRAME_CLOCK, tag, "rendering future frame %s %p %u>%u", action, picture,
                  unsigned(frame.sequence), unsigned(sequence));
    logPrintf(LEVEL_FRAME_CLOCK, tag, "MediaLayer::renderFromQueue() ~%lld %s with frame %p pts %f",
              (long long)sequence, action, picture, double(frame.start) / 1e6);
}

bool MediaLayer::renderFromQueue(SequenceNumber sequence)
{
    const std::optional<Frame> frame = std::exchange(nextFrame, {});
    if (!frame || !isDue(*frame)) {
        shownFrame = 0;
        if (playback)
            TRACE_LAYER(LEVEL_FRAME_CLOCK, layer.id, "MediaLayer::renderFromQueue() ~%lld BLACK",
                        (long long)sequence);
        if (openMode != MediaMode::AUDIO) {
            reportTime();
            reportStatus();
        }
        return isShowing && holdsPicture();
    }
    if (Logger::isEnabled(LEVEL_FRAME_CLOCK))
        log_chosen_frame(layer.id, *frame, sequence);
    shownFrame = frame->frameNumber;
    // One that was asked for in the dark isn't, unless the layer is lit again before anybody saw it dark.
    const bool stays = isShowing && frame->mediaSequence == uploadedClip;
    const bool visible =
        frame->intensity > 0 || (intensity > 0 && (stays || frame->action == FrameAction::STOP));
    const bool is_chosen = !opening && frame->mediaSequence == clip;
    if (visible)
        upload(*frame); // which takes long with a large photo: the last clip's sound goes on until then
    if (is_chosen && held)
        releasePicture();
    if (visible) {
        leadSound(*frame);
    } else {
        TRACE_LAYER(LEVEL_FRAME_CLOCK, layer.id, "MediaLayer::renderFromQueue() ~%lld zero intensity",
                    (long long)sequence);
        reportTime();
    }
    reportStatus();
    if (playback && is_chosen)
        playback->renderedFrame(*frame);
    if (frame->action == FrameAction::STOP_BLACK) // shown once
        frameQueue.remove(*frame);
    return visible || (isShowing && going != Going::NOT);
}

// Pictures of the clip before are, as long as they are to be seen. The first one of a clip isn't drawn ahead
// of its time: the sound begins with it.
bool MediaLayer::isDue(const Frame &frame) const
{
    const bool is_chosen = !opening && frame.mediaSequence == clip;
    if (frame.mediaSequence == uploadedClip)
        return is_chosen || (isShowing && holdsPicture()); // it may come after its clip was closed
    return is_chosen && going == Going::NOT && frame.sequence <= nextSequence;
}

void MediaLayer::upload(const Frame &frame)
{
    if (frame.rendered) {
        TRACE_LAYER(LEVEL_RENDER, layer.id, "Frame already rendered");
        return;
    }
    const bool is_first = std::exchange(uploadedClip, frame.mediaSequence) != frame.mediaSequence;
    if (is_first)
        emit replacingPicture();
    // One that couldn't be decoded lets the picture before it stand, but not that of another clip.
    if (frame.frame || is_first)
        renderer->newFrame(frame);
    if (frame.frame && is_first)
        setPictureSize(uprightSize(*frame.frame));
    frameQueue.markRendered(frame);
    reportTime();
}

Pts_us MediaLayer::timeToScreen() const
{
    using std::chrono::microseconds;
    const auto left = duration_cast<microseconds>(shownAt.load() - std::chrono::steady_clock::now());
    return std::max<Pts_us>(left.count(), 0);
}

void MediaLayer::leadSound(const Frame &frame)
{
    Frame times = frame;
    times.frame.reset();
    emit renderingVideoFrame(times, timeToScreen());
}

// ---- From one clip to the next ---------------------------------------------------------------------------

bool MediaLayer::awaitsPicture() const
{
    return opening || (going == Going::FOR_ANOTHER && pending.isFilm()) ||
           (intensity > 0 && clip != NO_CLIP && clip != uploadedClip);
}

void MediaLayer::holdPicture()
{
    if (held)
        return;
    held = isShowing && shownIntensity > 0 && intensity > 0;
    if (held)
        renderer->setImageIntensity(shownIntensity);
}

void MediaLayer::releasePicture()
{
    if (!holdsPicture())
        return;
    held = false;
    going = Going::NOT;
    followSettings();
}

// Those that came meanwhile.
void MediaLayer::followSettings()
{
    setSound();
    renderer->setImageIntensity(intensity);
    updatePlacement();
    emit pictureReleased();
}

// ---- Reports ---------------------------------------------------------------------------------------------

void MediaLayer::reportStatus()
{
    PlaybackStatus status;
    status.name = displayName;
    if (playback) {
        playback->fillStatus(status);
        status.current = shownFrame;
    }
    emit playbackStatus(index(), status, renderer->imageIntensity());
}

void MediaLayer::reportTime()
{
    if (playback && timecodeSource)
        reportTimeAt(double(shownFrame) / double(playback->frameRate()));
}

// A file's number is the hour.
void MediaLayer::reportTimeAt(double seconds)
{
    constexpr double rounding = 1e-3; // 29 frames of 25 a second are a little less than 1.16
    if (timecodeSource)
        emit reportTimecode(long((fileNumber * 3600 + seconds) * 100 + rounding));
}

void MediaLayer::timerEvent(QTimerEvent *)
{
    speakerFrame = (speakerFrame + 1) % int(std::size(speakerIcons));
}
