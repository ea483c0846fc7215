// A scene while its record is read. Only at the end it shows how many of its channels are good.
#pragma once

#include <vector>

#include "engine/show/cues/fx.h"
#include "engine/showfile/records/scene_fields.h"

struct SceneDraft {
    Scene scene = {};                  // everything but the channels
    std::vector<ChannelEntry> entries; // channel 0: a place in the record that holds nothing
    std::vector<ChannelTime> times;    // as many, when the scene has some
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
// Puts a copy of the instance, with these parts, behind the scene's others. Null without memory.
WaveInst *scene_append_instance(SceneDraft &draft, const WaveInst &instance,
                                const std::vector<WavePart> &parts);
void instance_mark_parts(WaveInst &instance); // when its settings say so and no part is marked

// Scenes are searched by channel: ascending order, each channel once. The first of a double stays.
void scene_draft_sort(SceneDraft &draft);
// Leaves out what the patch doesn't have, and makes the scene; a cue takes its place in the table. Null
// without memory.
Scene *scene_draft_finish(SceneDraft &draft);
