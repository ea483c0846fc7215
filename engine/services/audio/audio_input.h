// Between the engine and a host that listens to sound: its settings go out, its beats come in.
#pragma once

#include <cstdint>

constexpr uint16_t AUDIO_INTERNAL_CARD = 4; // a value of the options "Audio input" and "Audio output"
constexpr int AUDIO_CHANNELS = 22;          // the values of a cue stack's "Audio channel"

// Both give the host's answer.
int audio_input_levels_apply();
int audio_request_forward(const void *request);

// Bit c of the mask tells of a beat on audio channel c. Running stacks that follow the audio take its tempo.
void audio_beats_received(int channel_mask);
