// From one clip to the next: what a layer does when that is due.
#include "media/src/base/ask_disk.h"
#include "media/src/base/layer_log.h"
#include "media/src/playback/decode/media_file.h"
#include "media/src/playback/layer/media_layer.h"
#include "media/src/playback/layer/play_cursor.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <utility>

static constexpr int SPEAKER_PERIOD = 1000; // ms

// DMX hardly hits 1 exactly, and sound needs that.
float MediaLayer::snapSpeed(float speed)
{
    return speed >= 0.962F && speed <= 1.015F ? 1 : speed;
}

std::vector<MediaLayer *> &MediaLayer::allLayers()
{
    static std::vector<MediaLayer *> layers;
    return layers;
}

ClipChange::Group &MediaLayer::group()
{
    static ClipChange::Group clips;
    return clips;
}

ClipChange::Time MediaLayer::now()
{
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

// ---- Choosing --------------------------------------------------------------------------------------------

void MediaLayer::playLooped(const QString &path)
{
    setMedia(path, 0, -1, PlayMode::LOOP, false, 1);
}

void MediaLayer::playWithTransition(const QString &path, int transitionType, PlayMode mode, float seconds,
                                    int fileNumber)
{
    transition.setType(transitionType);
    transition.setSeconds(seconds);
    setMedia(path, 0, -1, mode, false, 1, fileNumber);
    if (seconds == 0)
        setIntensity(1);
}

void MediaLayer::setMedia(const QString &path, int startFrame, int endFrame, PlayMode mode, bool audioOnly,
                          float speed, int fileNumber)
{
    if (isOpening() && !path.isEmpty())
        logPrintf(LEVEL_ERROR, layer.id, "Can't open '%s': already opening '%s'", qPrintable(path),
                  qPrintable(change.next().file));
    Clip clip;
    clip.number = fileNumber;
    clip.start = startFrame;
    clip.end = endFrame;
    clip.mode = mode;
    clip.speed = snapSpeed(speed);
    if (active && !path.endsWith(".txt")) // texts belong to the text layer
        clip.file = path;
    // A busy computer may take long from here to the last setting of the cue, for whichever layer.
    if (!choosing) {
        choosing = now();
        QMetaObject::invokeMethod(
            QCoreApplication::instance(), [] { choosing.reset(); }, Qt::QueuedConnection);
    }
    change.choose(clip, *choosing);
    cancelOpening();
    reopening.stop();
    reopeningPause.reset();
    lostAt = 0;
    if (change.next().isFilm()) {
        if (change.shown().isSound()) { // a sound file could go on for ever if the film never comes
            change.endShown();
            closeMedia();
        }
        emit openStream(clip.file, audioOnly);
    }
    follow();
}

void MediaLayer::setActive(bool on)
{
    if (active && !on)
        playLooped({});
    active = on;
}

bool MediaLayer::isOpening() const
{
    return change.next().isFilm() && !plays();
}

bool MediaLayer::lacksFile() const
{
    const Clip &clip = change.next();
    return clip.file.isEmpty() || (clip.isSound() ? reopening.isActive() : !plays());
}

bool MediaLayer::awaitsPicture() const
{
    return isOpening() || change.state() == ClipChange::COMING;
}

// Whether a clip may begin again when its file is replaced. A clip that plays once, or is held somewhere,
// would do so in the midst of a show.
static bool may_begin_again(PlayMode mode)
{
    switch (mode) {
    case PlayMode::LOOP:
    case PlayMode::BOUNCE:
    case PlayMode::FIRST_FRAME:
    case PlayMode::LAST_FRAME:
    case PlayMode::LOOP_RESTART_UP:
    case PlayMode::BOUNCE_RESTART_UP:
        return true;
    default:
        return false;
    }
}

void MediaLayer::ifReplaced(const QString &path, QObject *asker, std::function<void()> then)
{
    const Clip &clip = change.next();
    const bool is_still = playing->decoder.info().frameCount == 1;
    if (path.isEmpty() || clip.media < 0 || !(is_still || may_begin_again(clip.mode)))
        return;
    askDisk(path, asker, [=, this, choice = clip.choice, self = QPointer<QObject>(asker)](bool) {
        const FileStamp found = FileStamp::of(path);
        callBack(self, [=, this] {
            if (!found.exists() || choice != change.next().choice)
                return;
            if (found == playing->decoder.version())
                change.setFile(&Clip::file, path); // the file may have been renamed
            else if (path == change.next().file && found.isSettled())
                tryFile(path, self, then);
            else if (path == change.next().file && !std::exchange(looksAgain, true))
                QTimer::singleShot(3000, this, [=, this] { // the library may not report the file again
                    looksAgain = false;
                    if (self)
                        ifReplaced(path, self, then);
                });
        });
    });
}

// Tries the file on a free deck first: half a download would turn the layer black.
void MediaLayer::tryFile(const QString &path, QObject *asker, std::function<void()> then) const
{
    nextDeck()->post([=, this, choice = change.next().choice, self = QPointer<QObject>(asker)] {
        MediaDecoder decoder(LayerContext::none());
        const bool is_playable = decoder.open(path, true) &&
                                 (decoder.info().mode() == MediaMode::AUDIO || !decoder.prepare(0).isEmpty());
        callBack(self, [=, this] {
            if (is_playable && choice == change.next().choice)
                then();
        });
    });
}

// ---- What is due -----------------------------------------------------------------------------------------

// Takes the steps that are due. Call this after any news for `change`.
void MediaLayer::follow()
{
    advance(false);
    const ClipChange::State state = change.state();
    const bool waits = state == ClipChange::LEAVING || (state == ClipChange::OPENING && change.isOpen());
    if (waits && !steps.isActive())
        steps.start(ClipChange::LEVELS_ARE_THERE);
    else if (!waits)
        steps.stop();
}

// All layers are asked before one of them takes its step. Each step may make others due.
void MediaLayer::advance(bool isDrawing)
{
    std::vector<MediaLayer *> begin, leave;
    const ClipChange::Time time = cueTime();
    do {
        begin.clear();
        leave.clear();
        bool any_arrives = false;
        for (MediaLayer *one : allLayers()) {
            const ClipChange::Step step = one->change.due(time, isDrawing);
            if (step != ClipChange::NONE)
                (step == ClipChange::BEGIN ? begin : leave).push_back(one);
            any_arrives |= one->change.arrives;
        }
        for (MediaLayer *one : leave)
            one->leave(any_arrives || one->change.isDrawn ? one->timeToScreen() : 0);
        // Clips that begin together start two frames later: the clock may have asked one layer for the next
        // frame already, and not the other.
        for (MediaLayer *one : begin)
            one->begin(begin.size() > 1 ? one->onScreen + 2 : 0);
    } while (!begin.empty() || !leave.empty());
}

void MediaLayer::leave(Pts_us untilShown)
{
    const int before = change.shown().choice;
    change.leave();
    const Clip &clip = change.shown();
    if (clip.choice == before) { // the same clip only goes dark
        applySettings();
    } else if (clip.isFilm()) { // the next film plays in the dark
        showNext();
    } else {
        closeMedia(untilShown);
        emit stopAudio();
        if (clip.isSound() && clip.stage == Clip::PLAYS)
            playAudioFile(untilShown);
        else
            stop();
        showNext();
    }
}

// ---- A file that opens -----------------------------------------------------------------------------------

void MediaLayer::openBeside(const QString &path, bool audioOnly)
{
    cancelOpening();
    const Clip &clip = change.next();
    const PlayCursor cursor(UINT32_MAX, clip.mode, uint(clip.start), uint(clip.end), clip.speed);
    opening = std::make_shared<FileOpening>(
        this, FileOpening::File{path, audioOnly, cursor.current},
        [this](Deck *deck, bool isOpen, QSize size) { onOpened(deck, isOpen, size); });
    opening->start(nextDeck());
    impatience.start();
}

void MediaLayer::cancelOpening()
{
    if (opening)
        opening->cancel();
    opening.reset();
    if (Deck *unwanted = std::exchange(opened, nullptr))
        unwanted->close();
    impatience.stop();
}

// The deck for the next file. A deck that isn't free is held up by a file that nobody may want any more.
std::shared_ptr<Deck> MediaLayer::nextDeck() const
{
    std::shared_ptr<Deck> next;
    for (const auto &deck : decks) {
        if (deck.get() != playing && (!next || (deck->isFree() && !next->isFree())))
            next = deck;
    }
    return next;
}

void MediaLayer::openElsewhere()
{
    constexpr size_t most_decks = 8;
    if (!opening->waitsForDeck())
        return;
    if (!nextDeck()->isFree() && decks.size() < most_decks)
        addDeck();
    if (const auto deck = nextDeck(); deck->isFree())
        opening->offer(*deck);
}

void MediaLayer::onOpened(Deck *deck, bool isOpen, QSize size)
{
    impatience.stop();
    opened = deck;
    nextSize = size;
    change.opened(isOpen, now());
    if (!isOpen) {
        logPrintf(LEVEL_ERROR, layer.id, "Couldn't open '%s'", qPrintable(change.next().file));
        openAgainLater();
    } else if (reopeningPause.hasFailed()) {
        maskFile.lookAgain(); // its disk may have come after the look in openAgain
    }
    follow();
}

void MediaLayer::begin(SequenceNumber first)
{
    Deck *last = std::exchange(playing, std::exchange(opened, nullptr));
    const MediaInfo info = playing->decoder.info();
    change.begin(info.mediaSequence);
    if (info.mode() == MediaMode::AUDIO) // no picture will come
        change.show();
    if (change.state() == ClipChange::SHOWN)
        showNext();
    applySettings();
    showMedia(info.mode(), first);
    // The last clip's deck closes its file after the pictures that it was already asked for.
    last->post([last] { last->decoder.closeAfterSound(); });
}

// The next clip is the one that is shown from here on.
void MediaLayer::showNext()
{
    applySettings();
    emit audioStream->speedChanged(change.shown().soundSpeed());
    if (change.shown().isFilm())
        setPictureSize(nextSize);
}

void MediaLayer::showMedia(MediaMode mode, SequenceNumber first)
{
    qstrncpy(displayName, QFileInfo(change.next().file).fileName().toUtf8().constData(), sizeof displayName);
    openMode = mode;
    if (mode == MediaMode::AUDIO) {
        setPlayback(nullptr);
        frameQueue.clear();
        setEnabled(true);
        setPictureSize({0, 0});
        if (speakerTimer == 0)
            speakerTimer = startTimer(SPEAKER_PERIOD, Qt::CoarseTimer);
        reportAudioStatus(0);
    } else {
        startPlayback(first);
        stopSpeaker();
        reportStatus();
    }
    emit mediaMode(index(), mode);
}

void MediaLayer::startPlayback(SequenceNumber first)
{
    const Clip &clip = change.next();
    auto next = std::make_unique<Playback>(this, layer, &playing->decoder, uint(clip.start), uint(clip.end),
                                           clip.speed, clip.mode);
    connect(next.get(), &Playback::speedChange, this, &MediaLayer::speedChange);
    connect(next.get(), &Playback::directionChange, audioStream.get(), &AudioStream::setDirection);
    if (lostAt)
        next->goOnAt(lostAt); // lostAt stays as it is until the disk gives a picture
    next->beginAt(first);
    setPlayback(std::move(next));
    playback->start();
}

// ---- The end ---------------------------------------------------------------------------------------------

void MediaLayer::closeMedia(Pts_us untilShown)
{
    shownFrame = 0;
    setPlayback(nullptr);
    emit closeStream();
    if (audioPlayback)
        audioPlayback->stop(int(untilShown / 1000));
    emit audioLevel(index(), false, 0, 0);
    openMode = MediaMode::NONE;
}

void MediaLayer::stop()
{
    displayName[0] = '\0';
    setEnabled(false);
    change.isDrawn = false;
    shownFrame = 0;
    reportTimeAt(0);
    frameQueue.clear();
    emit speedChange(layer, 0);
    openMode = MediaMode::NONE;
    emit stopAudio();
    emit mediaMode(index(), openMode);
    emit audioLevel(index(), false, 0, 0);
    stopSpeaker();
    reportStatus();
}

void MediaLayer::reset()
{
    change.reset();
    maskFile.choose({});
    cancelOpening();
    openMode = MediaMode::NONE;
    if (playback)
        playback->stop();
    closeDecoder();
    frameQueue.clear();
    finishTransition();
    applied.reset(); // others may set the renderer's look from here on
    applySettings();
    stopSpeaker();
    steps.stop();
    reopening.stop();
    active = true;
    shownFrame = 0;
    lastRenderedSequence = nextSequence = 0;
    nextFrame.reset();
    speakerFrame = 0;
    timecodeSource = false;
    transition = {};
}

// Ends a clip that plays and whose decoder gave up. A shown clip that another one is about to follow goes
// anyhow.
void MediaLayer::streamError(int code)
{
    TRACE_LAYER(LEVEL_DEBUG, layer.id, "MediaLayer::streamError()");
    if (!plays())
        return;
    const bool is_shown = change.state() == ClipChange::SHOWN;
    if (is_shown && shownFrame)
        lostAt = shownFrame;
    change.end(now());
    if (is_shown)
        stop();
    if (AvError{"", code}.isOfDisk()) // a damaged film would flash up each time
        openAgainLater();
    follow();
}

// The console still asks for the file, and its disk may be back in a moment.
void MediaLayer::openAgainLater()
{
    reopening.start(reopeningPause.next());
}

void MediaLayer::openAgain()
{
    closeMedia();
    change.chooseAgain();
    maskFile.lookAgain(); // the clip mustn't be seen without its mask
    if (change.next().isFilm())
        emit openStream(change.next().file, false);
    else
        follow();
}
