/*
 * Accepts each playback call and does nothing with it: no sound is made, no argument is kept and
 * no call affects another. The duration and both frame positions read as 0 throughout.
 */
#include "media/src/playback/audio_playback.h"

AudioPlayback::AudioPlayback() {}

void AudioPlayback::play(const QString &, uint, uint, float) {}

void AudioPlayback::stop() {}

void AudioPlayback::setVolume(float) {}

void AudioPlayback::setGainPan(float, float) {}

void AudioPlayback::setLoop(bool) {}

void AudioPlayback::setSpeed(float) {}

void AudioPlayback::setStartFrame(uint) {}

void AudioPlayback::setEndFrame(uint) {}

AudioPlayback::Seconds AudioPlayback::duration() const
{
    return 0;
}

int64_t AudioPlayback::startFrame() const
{
    return 0;
}

int64_t AudioPlayback::endFrame() const
{
    return 0;
}

void AudioPlayback::setMasterVolume(float) {}

void AudioPlayback::setDevice(uint) {}
