// A scene while its record is read. The number of its valid channels is known only at the end.
#pragma once

#include <vector>

#include "engine/show/cues/fx.h"
#include "engine/showfile/records/scene_fields.h"

struct SceneDraft {
    Scene scene = {};                  // everything but the channels
    std::vector<ChannelEntry> entries; // channel 0: a place in the record that holds nothing
    std::vector<ChannelTime> times;    // empty, or one for each entry
    WaveInst *last_instance = nullptr;
    bool embedded = false;

    SceneDraft() { scene.change_count = 1; }
    SceneDraft(const SceneDraft &) = delete;
    SceneDraft &operator=(const SceneDraft &) = delete;
    ~SceneDraft() { free_scene_contents(&scene); }
};

// Reads id and name of a cue and makes room for it. 0 when it can't be taken.
int scene_draft_begin(FieldReader &fields, SceneDraft &draft, int replace);

// Whether a record can mean a wave by this id, up to WAVE_MAX.
bool scene_knows_wave(uint16_t id, const uint16_t *waves);
// An instance of the wave that a record names. Without a wave, after a report, when there is none. `waves` as
// in show_read_cue.
WaveInst scene_start_instance(uint16_t wave_id, const uint16_t *waves);
// Appends a copy of the instance with these parts to the scene's FX. Null without memory.
WaveInst *scene_append_instance(SceneDraft &draft, const WaveInst &instance,
                                const std::vector<WavePart> &parts);
// Marks all parts when the instance's settings have the mark and no part has it.
void instance_mark_parts(WaveInst &instance);

// Sorts the entries by channel, as searches need them. Of several entries for a channel the first stays.
void scene_draft_sort(SceneDraft &draft);
// Makes the scene, without channels that aren't patched. A cue takes its place in the table. Null when memory
// runs out.
Scene *scene_draft_finish(SceneDraft &draft);
