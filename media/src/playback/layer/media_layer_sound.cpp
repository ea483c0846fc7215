// Files with nothing but sound.
#include "media/src/playback/layer/media_layer.h"

#include <utility>

static constexpr int SOUND_FRAMES = 25; // a second, where there are no pictures

void MediaLayer::playAudioFile(Pts_us untilShown)
{
    if (!audioPlayback)
        createAudioPlayback();
    const Clip &clip = change.shown();
    audioPlayback->setLoop(clip.loops());
    showMedia(MediaMode::AUDIO);
    audioPlayback->holdStart();
    // The player takes whole seconds here. An end below 0 becomes a time behind the end of any file.
    audioPlayback->play(clip.file, uint(clip.start) / SOUND_FRAMES, uint(clip.end) / SOUND_FRAMES + 1,
                        clip.level * clip.gain);
    sendAudioRange();
    audioPlayback->goOnAt(lostAt);
    audioPlayback->setGainPan(clip.level * clip.gain, clip.pan); // play() starts with the sound in the middle
    audioPlayback->setSpeed(clip.soundSpeed());                  // play() starts at speed 1
    audioPlayback->startIn(int(untilShown / 1000));
}

void MediaLayer::onAudioFileEnd(bool isLost)
{
    if (!change.shown().isSound())
        return;
    const bool is_last = change.state() == ClipChange::SHOWN;
    const bool comes_again = is_last && isLost;
    if (comes_again && shownFrame)
        lostAt = shownFrame;
    change.endShown();
    if (is_last)
        stop();
    if (comes_again)
        openAgainLater();
    follow();
}

// Plays a sound file again that loops and has ended all the same: it had no device.
void MediaLayer::playLostSong()
{
    const Clip &clip = change.next();
    if (clip.isSound() && clip.loops() && clip.stage == Clip::ENDED)
        openAgain();
}

void MediaLayer::createAudioPlayback()
{
    audioPlayback = std::make_unique<AudioPlayback>();
    AudioPlayback *player = audioPlayback.get();
    connect(this, &MediaLayer::setMasterVolume, player, &AudioPlayback::setMasterVolume);
    connect(this, &MediaLayer::setAudioDevice, player, &AudioPlayback::setDevice);
    connect(player, &AudioPlayback::audioLevel, this, [this](AudioPlayback::Id, float left, float right) {
        if (openMode == MediaMode::AUDIO) // the player's last report may come when the next clip is there
            emit audioLevel(index(), true, left, right);
    });
    connect(player, &AudioPlayback::progress, this,
            [this](AudioPlayback::Id, AudioPlayback::Seconds seconds) { reportAudioStatus(seconds); });
    connect(player, &AudioPlayback::stopped, this, &MediaLayer::onAudioFileEnd);
    player->setMasterVolume(masterVolume);
    if (audioDevice)
        player->setDevice(*audioDevice);
}

// Each limit of the range holds the other back, so the start is set again after the new end.
void MediaLayer::sendAudioRange()
{
    if (!audioPlayback)
        return;
    const Clip &clip = change.next();
    audioPlayback->setStartFrame(uint(clip.start));
    audioPlayback->setEndFrame(uint(clip.end));
    audioPlayback->setStartFrame(uint(clip.start));
}

void MediaLayer::reportAudioStatus(float seconds)
{
    shownFrame = uint32_t(seconds * SOUND_FRAMES);
    PlaybackStatus status;
    status.name = displayName;
    if (audioPlayback) {
        status.start = uint32_t(audioPlayback->startFrame());
        status.current = shownFrame;
        status.end = uint32_t(audioPlayback->endFrame());
        status.count = uint32_t(audioPlayback->duration() * SOUND_FRAMES);
    }
    emit playbackStatus(index(), status, change.shown().level);
    reportTimeAt(double(seconds));
}

void MediaLayer::stopSpeaker()
{
    if (speakerTimer != 0)
        killTimer(std::exchange(speakerTimer, 0));
}
