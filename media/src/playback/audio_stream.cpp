/*
 * Takes the calls for a layer's sound and leaves them without effect: the slots have empty bodies,
 * so nothing is queued and no signal is emitted here.
 */
#include "media/src/playback/audio_stream.h"

AudioStream::AudioStream(const LayerContext &) {}

void AudioStream::threadStarted() {}

void AudioStream::start(const QString &, float, int, int, int) {}

void AudioStream::queueFrame(const Frame &) {}

void AudioStream::synchToVideo(const Frame &) {}

void AudioStream::stop() {}

void AudioStream::setDevice(uint) {}

void AudioStream::setMasterVolume(float) {}

void AudioStream::setDirection(bool) {}

void AudioStream::setVolume(float) {}

void AudioStream::setGainPan(float, float) {}

void AudioStream::setSpeed(float) {}
