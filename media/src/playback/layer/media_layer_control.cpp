// What a layer plays, and how.
#include "media/src/library/media_names.h"
#include "media/src/base/layer_log.h"
#include "media/src/playback/layer/media_layer.h"
#include "media/src/playback/layer/null_pixel_layer.h"
#include "media/src/playback/layer/play_cursor.h"

extern "C" {
#include <libavutil/error.h>
}

#include <QDateTime>
#include <QFileInfo>
#include <utility>

// Converts between seconds and the frames of start and end: 2.5 s are reported as frame 62, since
// 62.5 is cut off.
static constexpr int SOUND_FRAMES = 25;     // a second, where there are no pictures
static constexpr int SPEAKER_PERIOD = 1000; // ms

// DMX hardly hits 1 exactly, and sound needs that.
static float snap_speed(float speed)
{
    // Both limits count: 0.962 and 1.015 become 1, while 1.02 stays as it is.
    return speed >= 0.962F && speed <= 1.015F ? 1 : speed;
}

// BOUNCE and the other modes give false, so a sound file isn't asked to loop in them.
static bool is_loop(PlayMode mode)
{
    return mode == PlayMode::LOOP || mode == PlayMode::LOOP_RESTART_UP;
}

// ---- Choosing media --------------------------------------------------------------------------------------

void MediaLayer::playLooped(const QString &path)
{
    setMedia(path, 0, -1, PlayMode::LOOP, false, 1);
}

void MediaLayer::playWithTransition(const QString &path, int transitionType, PlayMode mode, float seconds)
{
    transition.setType(transitionType);
    transition.setSeconds(seconds);
    // A transition of 0 seconds has no time to raise the level, so it is raised here and not left
    // to tickTransition().
    if (seconds == 0)
        setIntensity(1);
    setMedia(path, 0, -1, mode, false, 1);
}

// Writes the choice into `pending`, then decides when to act on it: together with other layers, at
// once through takeChoice(), or at once through go() if the layer was already about to change.
// Settings that arrive later are stored in `pending` too, so the clip begins with the latest ones.
void MediaLayer::setMedia(const QString &path, int startFrame, int endFrame, PlayMode mode, bool audioOnly,
                          float newSpeed)
{
    // Only a message. The new choice still replaces the one that is opening.
    if (opening && !path.isEmpty())
        logPrintf(LEVEL_ERROR, layer.id, "Can't open '%s': already opening '%s'", qPrintable(path),
                  qPrintable(pending.path));
    pending = {path, startFrame, endFrame, mode, audioOnly, snap_speed(newSpeed)};
    // An empty path is a choice as well: it leads through takeChoice() to empty(), so choosing a
    // text clears this layer.
    if (!active || path.endsWith(".txt")) // texts belong to the text layer
        pending.path.clear();
    speed = pending.speed;
    announced = opening = ready = false;
    // Whatever was queued in openBeside() for an earlier number finds that it no longer matches,
    // and drops out.
    choice++;
    sinceChoice.start();
    // Retries, their pause and the frame to go on at belong to the file before. With lostAt left
    // over, startPlayback() would begin the new clip in the middle.
    reopening.stop();
    reopeningPause.reset();
    lostAt = 0;

    // In the dark the next clip can wait until the last one has gone.
    const bool can_wait = pending.isFilm() ? going == Going::DARK : pending.isSound() || isSeenOrHeard();
    // A film opens beside the clip that still plays, so it waits only in the dark. A sound file
    // waits in any case, and an empty choice only if there is something to see or hear.
    if (can_wait) {
        goWithOthers(Going::FOR_ANOTHER);
    } else if (going == Going::NOT) {
        takeChoice();
    } else {
        // The layer already waits or is dark, so whatever it was going for gives way to the new
        // choice.
        going = Going::FOR_ANOTHER;
        go();
    }
}

// Acts on `pending`. Sound and nothing take effect here, after closing what played. A film is only
// asked for: openBeside() loads it, onOpened() hears of it and begin() shows it.
void MediaLayer::takeChoice(Pts_us untilShown)
{
    if (pending.isSound()) {
        closeMedia(untilShown);
        emit stopAudio();
        playAudioFile(untilShown);
    } else if (pending.path.isEmpty()) {
        empty(untilShown);
    } else {
        holdPicture();
        // With no picture to keep until the film is there, the last clip ends now and the stream
        // gets the new levels early. Otherwise both are put off.
        if (!held) {
            closeMedia();
            emit stopAudio();
            setSound();
        }
        // Set before the signal, because a slot that is connected directly runs inside the emit.
        opening = true;
        emit openStream(pending.path, pending.audioOnly);
    }
}

// Opens the file on the deck that isn't playing, so the clip on the other one goes on undisturbed.
// The work runs in the decoder's thread and its result is posted back to the layer's.
void MediaLayer::openBeside(const QString &path, bool audioOnly)
{
    MediaDecoder *decoder = &other().decoder;
    // The file's length isn't known before it is open, so the cursor gets the greatest one. An end
    // of -1 becomes the same number, 4294967295, as uint.
    const PlayCursor cursor(UINT32_MAX, pending.mode, uint(pending.start), uint(pending.end), pending.speed);
    QMetaObject::invokeMethod(decoder, [=, this, first = cursor.current, number = choice.load()] {
        if (number != choice) // Folder and file often change in two DMX frames, sooner than a file opens
            return;
        const bool is_open = decoder->open(path, false, audioOnly);
        decoder->prepare(first);
        // The choice is compared a second time, since another may have been made while the file
        // was opening. Its result would otherwise pass for that of the new file.
        QMetaObject::invokeMethod(this, [=, this] {
            if (number == choice)
                onOpened(is_open);
        });
    });
}

// Sends the stored levels to the stream in one go. setIntensity() and setAudioGainPan() hold them
// back while they are meant for the next clip, so they have to be sent when its sound takes over.
void MediaLayer::setSound()
{
    emit audioStream->gainPanChanged(audioGain, audioPan);
    emit audioStream->volumeChanged(volume);
    emit audioStream->speedChanged(pending.mode == PlayMode::PAUSE ? 0 : speed);
    // The player for sound files takes level and gain as one number: 0.5 and 0.8 give 0.4. The
    // stream gets them apart.
    if (audioPlayback)
        audioPlayback->setGainPan(intensity * audioGain, audioPan);
}

// Tells whether new levels must be kept from the sound that still plays. A level of 0 is never
// kept back this way, so the old clip can still be faded out.
bool MediaLayer::levelsAreForTheNextClip() const
{
    return (announced || choiceWaits() || held) && intensity > 0;
}

// Ends playback, stream and sound file, but leaves `pending` alone. untilShown is in microseconds
// and the player takes milliseconds: 40000 becomes 40.
void MediaLayer::closeMedia(Pts_us untilShown)
{
    shownFrame = 0;
    clip = NO_CLIP;
    setPlayback(nullptr);
    // Has to come before the player is stopped, or that stop could arrive in onAudioFileEnd() as
    // the natural end of a file.
    disconnect(audioStoppedConnection);
    emit closeStream();
    if (audioPlayback)
        audioPlayback->stop(int(untilShown / 1000));
    emit audioLevel(index(), false, 0, 0);
    openMode = MediaMode::NONE;
}

void MediaLayer::empty(Pts_us untilShown)
{
    // stop() alone keeps the playback object and the sound player as they are, so they are closed
    // first.
    closeMedia(untilShown);
    stop();
}

// The answer to openBeside(), for the current choice only. After a failure, a held picture goes
// together with other layers; without one the layer is cleared at once and the file is tried again
// later.
void MediaLayer::onOpened(bool isOpen)
{
    ready = isOpen;
    if (!isOpen) {
        opening = false;
        logPrintf(LEVEL_ERROR, layer.id, "Couldn't open '%s'", qPrintable(pending.path));
        if (holdsPicture())
            goWithOthers(Going::FOR_NOTHING);
        else
            giveUp();
    }
    // Reached after a failure too, with `ready` and `opening` both false by then.
    beginWithOthers();
}

void MediaLayer::giveUp()
{
    // `pending` survives this, which is what lets openAgain() ask for the same file.
    empty();
    openAgainLater();
}

void MediaLayer::begin(SequenceNumber first)
{
    opening = false;
    // There are two decks, 0 and 1. From here on playing() is the one that openBeside() filled and
    // other() the one with the last clip, so this must precede every use of them below.
    playingDeck = 1 - playingDeck;
    const MediaInfo info = playing().decoder.info();
    clip = info.mediaSequence;
    // While the last picture is held, its queued frames and its sound must stay.
    if (!held) {
        frameQueue.clear();
        setSound();
    }
    showMedia(info.mode(), first);
    // Behind the last pictures that were asked of the clip before.
    QMetaObject::invokeMethod(&other().decoder, &MediaDecoder::closeAfterSound);
}

// Damaged pictures have codes of FFmpeg's own, or tell of a bad value.
static bool is_of_disk(int code)
{
    constexpr int highest = 1000; // of the system's error numbers
    // A read error such as AVERROR(EIO) is a small negative number and counts.
    // AVERROR_INVALIDDATA, -1094995529, lies far below the limit and doesn't.
    return code < 0 && code > -highest && code != AVERROR(EINVAL) && code != AVERROR(ENOMEM);
}

// Of a clip that plays. One that is to be followed goes anyhow.
void MediaLayer::streamError(int code)
{
    TRACE_LAYER(LEVEL_DEBUG, layer.id, "MediaLayer::streamError()");
    // The clip was about to go and has nothing more to give, so the change happens now.
    if (going == Going::FOR_ANOTHER || going == Going::FOR_NOTHING) {
        go();
        return;
    }
    if (opening || clip == NO_CLIP)
        return;
    // Read before stop() sets it to 0. If a reopened file fails before its first picture,
    // shownFrame is 0 and the earlier place is kept.
    if (shownFrame)
        lostAt = shownFrame;
    stop();
    if (is_of_disk(code)) // a damaged film would flash up each time
        openAgainLater();
}

// The console still asks for the file, and its disk may be back in a moment.
void MediaLayer::openAgainLater()
{
    if (!pending.path.isEmpty())
        reopening.start(reopeningPause.next());
}

// Doesn't go through setMedia(), which would clear lostAt and the growing record of retries. So
// the film can go on where it was lost, with the settings that `pending` has by now.
void MediaLayer::openAgain()
{
    closeMedia();
    choice++;
    ready = false;
    opening = true;
    emit openStream(pending.path, pending.audioOnly);
}

void MediaLayer::showMedia(MediaMode mode, SequenceNumber first)
{
    // Cuts a long name to the size of the buffer and always ends it with a zero.
    qstrncpy(displayName, QFileInfo(pending.path).fileName().toUtf8().constData(), sizeof displayName);
    openMode = mode;
    // Comes from playAudioFile(), or from begin() when a file that was opened as a film turns out
    // to have sound only.
    if (mode == MediaMode::AUDIO) {
        setPlayback(nullptr);
        clip = NO_CLIP;
        frameQueue.clear();
        releasePicture();
        setEnabled(true);
        setPictureSize({0, 0});
        // A second timer would overwrite the first one's id, and stopSpeaker() could no longer end
        // that one.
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
    auto next = std::make_unique<Playback>(this, layer, &playing().decoder, pending.start, pending.end,
                                           pending.speed, pending.mode);
    // Connected before start(), so that no change of speed or direction is missed.
    connect(next.get(), &Playback::speedChange, this, &MediaLayer::speedChange);
    connect(next.get(), &Playback::directionChange, audioStream.get(), &AudioStream::setDirection);
    if (lostAt)
        next->goOnAt(lostAt); // and next time again, until the disk gives a picture
    next->beginAt(first);
    setPlayback(std::move(next));
    playback->start();
}

// Makes the layer dark and silent and reports that. `pending`, lostAt and the retry timer are left
// alone, so a lost file can still come back.
void MediaLayer::stop()
{
    displayName[0] = '\0';
    setEnabled(false);
    releasePicture();
    isShowing = false;
    shownFrame = 0;
    clip = NO_CLIP;
    reportTimeAt(0);
    frameQueue.clear();
    emit speedChange(layer, 0);
    // A file that is still opening must not light the layer up again afterwards.
    choice++;
    opening = false;
    openMode = MediaMode::NONE;
    emit stopAudio();
    emit mediaMode(index(), openMode);
    emit audioLevel(index(), false, 0, 0);
    stopSpeaker();
    disconnect(audioStoppedConnection);
    reportStatus();
}

void MediaLayer::reset()
{
    choice++;
    opening = false;
    clip = NO_CLIP;
    openMode = MediaMode::NONE;
    releasePicture();
    pause();
    if (playback)
        playback->stop();
    closeDecoder();
    frameQueue.clear();
    isShowing = false;
    // Must come before `transition` is replaced below, since it needs the old progress to know
    // whether offsets have to go back to 0.
    finishTransition();
    setAudioGainPan(1, 0.5);
    setIntensity(0);
    stopSpeaker();
    pending = {};
    reopening.stop();
    active = true;
    shownFrame = 0;
    lastRenderedSequence = nextSequence = 0;
    nextFrame.reset();
    speakerFrame = 0;
    timecodeSource = false;
    fileNumber = 0;
    transition = {};
}

// Switching off chooses an empty clip, which also clears pending.path. Switching on again
// therefore brings nothing back until a file is chosen.
void MediaLayer::setActive(bool on)
{
    if (active && !on)
        playLooped({});
    // Doesn't wait for the other layers.
    if (going == Going::FOR_ANOTHER)
        go();
    active = on;
}

void MediaLayer::stopSpeaker()
{
    if (speakerTimer != 0)
        killTimer(std::exchange(speakerTimer, 0));
}

// ---- Files with nothing but sound ------------------------------------------------------------------------

void MediaLayer::playAudioFile(Pts_us untilShown)
{
    if (!audioPlayback)
        createAudioPlayback();
    audioPlayback->setLoop(is_loop(pending.mode));
    showMedia(MediaMode::AUDIO);
    // The start is held until range, pan and speed have been sent; startIn() then sets the moment.
    audioPlayback->holdStart();
    // It takes whole seconds. An end below 0 comes out behind any file's.
    audioPlayback->play(pending.path, uint(pending.start) / SOUND_FRAMES,
                        uint(pending.end) / SOUND_FRAMES + 1, intensity * audioGain);
    // play() got whole seconds only: a start of 60 as 2, an end of 99 as 4. This sends the frames
    // themselves.
    sendAudioRange();
    audioPlayback->setGainPan(intensity * audioGain, audioPan);           // it begins in the middle,
    audioPlayback->setSpeed(pending.mode == PlayMode::PAUSE ? 0 : speed); // and at speed 1
    audioPlayback->startIn(int(untilShown / 1000));
    audioStoppedConnection =
        connect(audioPlayback.get(), &AudioPlayback::stopped, this, &MediaLayer::onAudioFileEnd);
}

void MediaLayer::onAudioFileEnd()
{
    // A next clip that waited for this sound can come now.
    if (going == Going::FOR_ANOTHER)
        go();
    else
        stop();
}

// Made for the first sound file and kept for later ones, so its signals are connected just once.
void MediaLayer::createAudioPlayback()
{
    audioPlayback = std::make_unique<AudioPlayback>();
    AudioPlayback *player = audioPlayback.get();
    connect(this, &MediaLayer::setMasterVolume, player, &AudioPlayback::setMasterVolume);
    connect(this, &MediaLayer::setAudioDevice, player, &AudioPlayback::setDevice);
    connect(player, &AudioPlayback::audioLevel, this, [this](AudioPlayback::Id, float left, float right) {
        emit audioLevel(index(), true, left, right);
    });
    connect(player, &AudioPlayback::progress, this,
            [this](AudioPlayback::Id, AudioPlayback::Seconds seconds) { reportAudioStatus(seconds); });
    // The connections above carry later changes only. Volume and device that were set before the
    // player existed have to be handed over.
    player->setMasterVolume(masterVolume);
    if (audioDevice)
        player->setDevice(*audioDevice);
}

// Each limit holds the other back, so the start is set again behind the new end.
void MediaLayer::sendAudioRange()
{
    if (!audioPlayback)
        return;
    // From 0-100 to 200-300, this start may be held at 100 until the end has moved. From 200-300
    // to 0-100 it is this first call that makes room for the lower end.
    audioPlayback->setStartFrame(uint(pending.start));
    audioPlayback->setEndFrame(uint(pending.end));
    audioPlayback->setStartFrame(uint(pending.start));
}

void MediaLayer::reportAudioStatus(float seconds)
{
    PlaybackStatus status;
    status.name = displayName;
    if (audioPlayback) {
        status.start = uint32_t(audioPlayback->startFrame());
        status.current = uint32_t(seconds * SOUND_FRAMES);
        status.end = uint32_t(audioPlayback->endFrame());
        status.count = uint32_t(audioPlayback->duration() * SOUND_FRAMES);
    }
    emit playbackStatus(index(), status, intensity);
    reportTimeAt(double(seconds));
}

// ---- Settings --------------------------------------------------------------------------------------------
// Settings that change while a file is being opened apply to that file.

void MediaLayer::sendSpeed(float newSpeed)
{
    // The last clip keeps its speed. The next one takes its own from `pending` when it begins.
    if (choiceWaits())
        return;
    if (playback)
        playback->setSpeed(newSpeed);
    // The sound still belongs to the held clip.
    if (!held)
        emit audioStream->speedChanged(newSpeed);
    if (audioPlayback)
        audioPlayback->setSpeed(newSpeed);
}

void MediaLayer::setSpeed(float newSpeed)
{
    speed = pending.speed = snap_speed(newSpeed);
    if (pending.mode != PlayMode::PAUSE) // which ends with another mode only
        sendSpeed(speed);
}

void MediaLayer::pause()
{
    sendSpeed(0);
}

void MediaLayer::resume()
{
    sendSpeed(speed);
}

void MediaLayer::setPlayMode(PlayMode mode)
{
    pending.mode = mode;
    if (mode == PlayMode::PAUSE) // first, or one more frame would be shown
        pause();
    if (playback && !choiceWaits())
        playback->setMode(mode);
    // After setMode(), so that the clip doesn't move on in the old mode. It also brings back a
    // speed that was set during the pause.
    if (mode != PlayMode::PAUSE)
        resume();
    if (audioPlayback && !choiceWaits())
        audioPlayback->setLoop(is_loop(mode));
}

void MediaLayer::setStartFrame(int frame)
{
    // Stored even when a clip is waiting, since startPlayback() and playAudioFile() read it from
    // here.
    pending.start = frame;
    if (playback && !choiceWaits())
        playback->setStartFrame(uint(frame));
    if (!choiceWaits())
        sendAudioRange();
}

void MediaLayer::setEndFrame(int frame)
{
    pending.end = frame;
    if (playback && !choiceWaits())
        playback->setEndFrame(uint(frame));
    if (!choiceWaits())
        sendAudioRange();
}

void MediaLayer::setIntensity(float level)
{
    if (intensity == 0 && level > 0)
        sinceChoice.start(); // its clip may have been chosen in the dark, and counts from now on
    intensity = volume = level;
    followIntensity();
    // A held picture keeps the brightness it had; the new level is for the clip that follows.
    if (!holdsPicture())
        renderer->setImageIntensity(level);
    if (!playback)
        reportStatus();
    // The level is stored by now, and setSound() or playAudioFile() uses it when the next clip's
    // sound begins.
    if (going != Going::NOT || levelsAreForTheNextClip())
        return;
    emit audioStream->volumeChanged(level);
    if (audioPlayback)
        audioPlayback->setGainPan(level * audioGain, audioPan);
}

void MediaLayer::setAudioGainPan(float gain, float pan)
{
    audioGain = gain;
    audioPan = pan;
    if (going != Going::NOT || levelsAreForTheNextClip())
        return;
    emit audioStream->gainPanChanged(gain, pan);
    if (audioPlayback)
        audioPlayback->setGainPan(gain * intensity, pan);
}

// ---- Picture and mask ------------------------------------------------------------------------------------

void MediaLayer::setMask(const QString &path)
{
    renderer->loadMask(path);
    maskPlace->setMediaSize(renderer->maskSize());
}

void MediaLayer::setRenderer(IPixelLayer *newRenderer)
{
    // Resetting the owner to the pointer it already holds would delete the renderer in use.
    if (newRenderer == renderer.get())
        return;
    renderer.reset(newRenderer ? newRenderer : new NullPixelLayer);
    // A new renderer has none of the pictures that the old one was given.
    uploadedClip = NO_CLIP;
}

// Needed before any size, offset or placement is set, as those methods use both objects unchecked.
// Sizes that are already known are handed to the new objects.
void MediaLayer::setupGeometry(TimeSource *timeSource)
{
    layerGeometry = std::make_unique<LayerGeometry>(SCREEN_SPACE, timeSource, layer.index);
    maskPlace = std::make_unique<LayerGeometry>(TEXTURE_SPACE, timeSource, LAYER_NONE);
    layerGeometry->setScreenSize(screenSize);
    setPictureSize(pictureSize);
    maskPlace->setMediaSize(renderer->maskSize());
}

void MediaLayer::setScreenSize(QSize size)
{
    screenSize = size;
    layerGeometry->setScreenSize(size);
}

// The mask lies on the picture as that lies on the screen.
void MediaLayer::setPictureSize(QSize size)
{
    pictureSize = size;
    layerGeometry->setMediaSize(size);
    maskPlace->setScreenSize(size);
    updatePlacement();
}

void MediaLayer::updatePlacement()
{
    // A held picture stays where it is; the geometry already describes the next one.
    if (holdsPicture())
        return;
    placementMatrix = layerGeometry->matrix();
    renderer->setMaskMatrix(maskPlace->matrix());
}

void MediaLayer::onBuffersSwapped(TimeSource::TimeMs time)
{
    // Goes on while a picture is held, unlike the placement below.
    renderer->tickPhysicalEffect();
    if (holdsPicture())
        return;
    renderer->setMaskMatrix(maskPlace->matrixAt(time));
    placementMatrix = layerGeometry->matrixAt(time);
}

// ---- Transitions -----------------------------------------------------------------------------------------

int MediaLayer::tickTransition()
{
    const LayerTransition::Effect effect = transition.tick(QDateTime::currentMSecsSinceEpoch());
    if (effect.intensity)
        setIntensity(*effect.intensity);
    if (effect.offsetX)
        layerGeometry->setOffsetX(*effect.offsetX);
    if (effect.offsetY)
        layerGeometry->setOffsetY(*effect.offsetY);
    // After setIntensity(), which sets `volume` to the level as well and would overwrite this.
    volume = effect.volume;
    if (!levelsAreForTheNextClip())
        emit audioStream->volumeChanged(volume);
    return int(transition.progress());
}

void MediaLayer::finishTransition()
{
    // A finished transition leaves the offsets alone. One that is cut short would leave the
    // picture partly moved aside, so they go back to 0.
    if (transition.progress() == 100)
        return;
    layerGeometry->setOffsetX(0);
    layerGeometry->setOffsetY(0);
    transition.finish();
}

void MediaLayer::resetOffset(bool horizontal)
{
    if (horizontal)
        layerGeometry->setOffsetX(0);
    else
        layerGeometry->setOffsetY(0);
}
