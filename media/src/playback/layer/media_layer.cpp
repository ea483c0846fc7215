#include "media/src/playback/layer/media_layer.h"

#include "media/src/base/layer_log.h"
#include "media/src/playback/layer/null_pixel_layer.h"
#include "media/src/render/output/framebuffer_pixmap.h"
#include "media/src/render/layer/mask_image.h"
#include "media/src/render/layer/picture_turn.h"

#include <cstring>
#include <utility>

MediaLayer::MediaLayer(const LayerContext &context)
    : layer(context), change(group()),
      maskFile([index = context.index, this](const QString &path) -> CueFile::Use {
          // Only the index is captured, not `context`: the disk's thread may be the last to hold this
          // function, and would destroy the render context with it.
          return [this, image = readMaskImage(path, LayerContext(index, ""))] { useMask(image); };
      }),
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
    playing = addDeck();
    addDeck();
    audioThread.start(QThread::TimeCriticalPriority);
    setAudioGainPan(1, 0.5);
    steps.setTimerType(Qt::PreciseTimer);
    connect(&steps, &QTimer::timeout, this, &MediaLayer::follow);
    constexpr int patience = 50; // ms, with a deck that is held up
    impatience.setInterval(patience);
    connect(&impatience, &QTimer::timeout, this, &MediaLayer::openElsewhere);
    reopening.setSingleShot(true);
    connect(&reopening, &QTimer::timeout, this, &MediaLayer::openAgain);
    allLayers().push_back(this);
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

Deck *MediaLayer::addDeck()
{
    Deck *deck = decks.emplace_back(std::make_shared<Deck>(layer)).get();
    MediaDecoder *decoder = &deck->decoder;
    log_life(&deck->thread, layer.id, "Video thread started.", "Bye.");
    connect(
        this, &MediaLayer::closeStream, decoder, [deck] { deck->close(); }, Qt::DirectConnection);
    // Queued also when this thread opens the file: an error ends what is playing, which may be the caller.
    connect(
        decoder, &MediaDecoder::error, this,
        [this, deck](int code) {
            if (deck == playing)
                streamError(code);
        },
        Qt::QueuedConnection);
    connect(
        decoder, &MediaDecoder::opened, this,
        [this, deck] {
            if (deck == playing && plays()) // the playing file was opened again
                change.setFile(&Clip::media, deck->decoder.info().mediaSequence);
        },
        Qt::QueuedConnection);
    connect(
        decoder, &MediaDecoder::newFrame, this,
        [this](const Frame &frame) { frameQueue.add(frame, onScreen); }, Qt::DirectConnection);
    connect(decoder, &MediaDecoder::audioOpen, audioStream.get(), &AudioStream::start);
    connect(decoder, &MediaDecoder::newAudioFrame, audioStream.get(), &AudioStream::queueFrame);

    deck->start(QStringLiteral("video_%1").arg(layer.index + 1));
    return deck;
}

void MediaLayer::connectAudioStream()
{
    AudioStream *stream = audioStream.get();
    log_life(&audioThread, layer.id, "Audio thread started.", "Audio Bye.");
    connect(&audioThread, &QThread::started, stream, &AudioStream::threadStarted);
    connect(&audioThread, &QThread::finished, stream, &AudioStream::closeDevice);
    connect(stream, &AudioStream::audioLevel, this, [this](float left, float right) {
        // A level of -1 says that there is no sound. A clip's last report may come when the next clip is
        // there.
        const bool has_sound = openMode == MediaMode::VIDEO_AND_AUDIO;
        const float factor = !has_sound ? 0 : left == -1 ? 1 : change.shown().level;
        emit audioLevel(index(), has_sound, left * factor, right * factor);
    });
    connect(stream, &AudioStream::stopped, this, &MediaLayer::audioStopped);
    connect(this, &MediaLayer::stopAudio, stream, &AudioStream::stop);
    connect(this, &MediaLayer::renderingVideoFrame, stream, &AudioStream::synchToVideo);
    connect(this, &MediaLayer::replacingPicture, stream, &AudioStream::prepareToEnd);
    connect(this, &MediaLayer::setMasterVolume, stream, &AudioStream::setMasterVolume);
    connect(this, &MediaLayer::setMasterVolume, this, [this](float volume) { masterVolume = volume; });
    connect(this, &MediaLayer::setAudioDevice, stream, &AudioStream::setDevice);
    connect(this, &MediaLayer::setAudioDevice, this, [this](uint device) { audioDevice = device; });
    // Queued, so that the player of songs has the device by then.
    connect(this, &MediaLayer::setAudioDevice, this, &MediaLayer::playLostSong, Qt::QueuedConnection);
}

void MediaLayer::quitThreads()
{
    constexpr int longest = 1000; // ms
    longestEnd.setRemainingTime(longest);
    for (const auto &deck : decks)
        deck->thread.quit();
    audioThread.quit();
}

void MediaLayer::waitThreads()
{
    setPlayback(nullptr);
    for (auto &deck : decks)
        Deck::end(std::move(deck), longestEnd);
    decks.clear();
    audioThread.wait();
}

void MediaLayer::closeDecoder()
{
    for (const auto &deck : decks)
        deck->close();
}

MediaLayer::~MediaLayer()
{
    std::erase(allLayers(), this);
    audioPlayback.reset(); // the player's last signal still finds a layer
    quitThreads();
    waitThreads();
}

// ---- The clock -------------------------------------------------------------------------------------------

void MediaLayer::prepareFrame(SequenceNumber sequence, LayerIndex layerIndex)
{
    if (layerIndex != index())
        return;
    const std::lock_guard lock(playbackMutex);
    if (playback)
        playback->prepareFrame(sequence, layerIndex, playedLevel);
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
        if (sequence != nextSequence)
            startFrame(sequence);
        change.isDrawn = renderFromQueue(sequence);
    }
    lastRenderedSequence = sequence;
    if (change.isDrawn)
        renderer->render(matrix * placementMatrix, sequence);
}

// Takes the frames of all layers at once: decoders go on while the layers are drawn one after the other, and
// a clip that leaves goes with the first picture of another layer, whichever is drawn first.
void MediaLayer::startFrame(SequenceNumber sequence)
{
    for (MediaLayer *one : allLayers()) {
        one->nextFrame = one->frameQueue.frameFor(sequence);
        one->nextSequence = sequence;
        one->change.arrives = one->nextFrame && one->isFirstPicture(*one->nextFrame);
    }
    advance(true);
    for (MediaLayer *one : allLayers())
        if (one->change.arrives)
            emit one->pictureArrives();
}

// True for the next clip's first picture. A frame that was requested at level 0 doesn't count, nor does a
// frame that is drawn ahead of its time: the sound begins with the first picture.
bool MediaLayer::isFirstPicture(const Frame &frame) const
{
    return change.state() == ClipChange::COMING && !awaitsMask() &&
           frame.mediaSequence == change.next().media && frame.isVisible() && frame.sequence <= nextSequence;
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

// True when there is something to see.
bool MediaLayer::renderFromQueue(SequenceNumber sequence)
{
    const std::optional<Frame> frame = std::exchange(nextFrame, {});
    const bool arrives = change.arrives;
    if (!frame || !(arrives || frame->mediaSequence == change.shown().media))
        return drawWithout(sequence);
    if (Logger::isEnabled(LEVEL_FRAME_CLOCK))
        log_chosen_frame(layer.id, *frame, sequence);

    // A frame that was requested at level 0 brings no picture. If the layer is lit again before anybody saw
    // it dark, the picture before that frame stays.
    const bool is_visible = arrives || (change.shown().isLit() && (frame->isVisible() || change.isDrawn));
    // Uploading a large photo takes long: the last clip's sound goes on until then.
    const bool is_new = is_visible && upload(*frame);
    if (arrives) {
        change.show();
        showNext();
    }
    shownFrame = frame->frameNumber;
    if (is_visible)
        leadSound(*frame);
    else
        TRACE_LAYER(LEVEL_FRAME_CLOCK, layer.id, "MediaLayer::renderFromQueue() ~%lld zero intensity",
                    (long long)sequence);
    if (is_new || !is_visible)
        reportTime();
    reportStatus();
    if (playback && frame->mediaSequence == change.played().media)
        playback->renderedFrame(*frame);
    if (frame->action == FrameAction::STOP_BLACK) // a black end is shown once
        frameQueue.remove(*frame);
    return is_visible;
}

// The last picture stands until the next clip's is there.
bool MediaLayer::drawWithout(SequenceNumber sequence)
{
    const bool stands = change.state() != ClipChange::SHOWN;
    if (playback)
        TRACE_LAYER(LEVEL_FRAME_CLOCK, layer.id, "MediaLayer::renderFromQueue() ~%lld BLACK",
                    (long long)sequence);
    if (openMode != MediaMode::AUDIO && !stands) {
        shownFrame = 0;
        reportTime();
    }
    if (openMode != MediaMode::AUDIO)
        reportStatus();
    return stands && change.isDrawn && change.shown().isLit();
}

// Hands the picture to the renderer. False when the renderer has it already.
bool MediaLayer::upload(const Frame &frame)
{
    if (frame.rendered) {
        TRACE_LAYER(LEVEL_RENDER, layer.id, "Frame already rendered");
        return false;
    }
    const bool is_first = change.arrives;
    if (is_first && frame.mediaSequence != change.shown().media)
        emit replacingPicture();
    // A frame that couldn't be decoded leaves the picture before it on the screen, but not the picture of
    // another clip.
    if (frame.frame || is_first)
        renderer->newFrame(frame);
    if (frame.frame && is_first)
        nextSize = uprightSize(*frame.frame);
    frameQueue.markRendered(frame);
    return true;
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

void MediaLayer::reportTimeAt(double seconds)
{
    constexpr double rounding = 1e-3; // 29 frames of 25 a second are a little less than 1.16
    if (timecodeSource)
        emit reportTimecode(long((change.shown().number * 3600 + seconds) * 100 + rounding));
}

void MediaLayer::timerEvent(QTimerEvent *)
{
    speakerFrame = (speakerFrame + 1) % int(std::size(speakerIcons));
}
