// The words that an editor shows for the options of FX and cues. `settings` is WaveInst::settings2. Those
// that return a number return 1, or 0 and an empty text for a null instance.
#pragma once

#include "engine/foundation/text/value_text.h"

#include <cstdint>

struct WaveInst;

constexpr int FX_SHOTS_SHIFT = 20; // in `settings`: the number of shots less one
constexpr uint32_t FX_SHOTS_MASK = 3u << FX_SHOTS_SHIFT;
constexpr uint32_t FX_ELEMENTS_IN_SYNC = 0x2; // in the second word of the elements' mode
constexpr uint16_t FX_PARTS_CHUNKS = 0x8000;
constexpr int FX_PARTS_MAX = 512;

int fx_direction_text(char *buffer, const WaveInst *instance);
int fx_shots_count(const WaveInst *instance); // 0 = it runs on
int fx_shots_text(char *buffer, const WaveInst *instance);
int parts_text(char *buffer, uint16_t parts);
int parts_chunks_text(char *buffer, const WaveInst *instance);
int spread_text(char *buffer, const WaveInst *instance);
int level_change_text(char *buffer, const WaveInst *instance);
int grid_text(char *buffer, const WaveInst *instance);
void fx_groups_text(char *buffer, const WaveInst *instance);

int delay_fx_text(char *buffer, uint32_t settings);
int group_spread_text(char *buffer, uint32_t settings);
int elements_mode_text(char *buffer, uint32_t settings, uint32_t second_word);
int track_out_text(char *buffer, uint32_t settings);
int per_head_text(char *buffer, uint32_t flags);

void curve_name_text(char *buffer, uint32_t curve, bool enabled); // the curve as in ChannelTime::flags
void media_source_text(char *buffer, int source);
int monitor_name_text(char *buffer, int monitor);
