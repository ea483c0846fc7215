#pragma once
// FX: named waves, the instances that run them on heads, and stored FX.

#include <cstdint>

#include "engine/show/cues/cues.h"

constexpr int FX_MAX = 1000;  // FX ids 1 to 1000, slot 0 unused
constexpr int WAVE_MAX = 199; // wave ids 1 to 199; a file may hold 0

enum WaveFlag : uint16_t {
    WAVE_ANY_ATTRIBUTE = 0x1,
    WAVE_PALETTE_CLASS = 0x30, // 0x00 intensity, 0x10 position, 0x20 colour, 0x30 beam
    WAVE_PALETTE_FX = 0x80,
    WAVE_SPREAD = 0x1000,
    WAVE_SHOTS = 0x2000,
    WAVE_BUILTIN_NAME = 0x8000,
};

struct Wave {
    Wave *next;      // ascending id order
    uint16_t *cells; // by head, attribute, step; low byte the value, high byte the curve 0 to 49
    uint16_t head_count;
    uint16_t attribute_count;
    uint16_t step_count;
    uint16_t flags;
    uint16_t flags2; // 0x2 grid FX with a palette list; 0x4 and 0x300 the direction mode
    uint16_t period; // defaults of a new instance
    uint16_t size;
    uint16_t spread;
    uint16_t kind; // chooses a direction table
    uint16_t word2;
    uint16_t id;
    uint16_t words[4];
    uint32_t icon;
    uint32_t change_count;
    uint32_t sync_state;
    uint32_t attributes[EFFECT_ATTRIBUTES];
    char name[16];
    uint16_t packed_palettes[10]; // of a palette FX: the palettes that the cells' slots stand for
    uint16_t packed_count;
    bool cells_apart; // after a resize the cells are a block of their own
};

struct FxHead {
    uint32_t channel;
    uint16_t type; // index into the fixture types
    uint16_t attribute;
};

struct FxType {
    char name[16];
};

struct FxRecord {
    uint16_t cue; // the cue that holds the contents, 0 = none
    uint16_t id;
    uint16_t word;
    uint32_t icon;
    uint32_t change_count;
    uint32_t sync_state;
    char name[16];
    FxHead *heads;
    uint32_t head_count;
    FxType *types;
    uint16_t type_count; // at most 201
    Scene *scene;        // the contents, when the FX holds them itself
};

extern FxRecord *fx_table[FX_MAX + 1];
extern Wave *wave_list;

FxRecord *alloc_fx(int id, uint32_t head_count, uint32_t type_count);
void free_fx(FxRecord *fx); // also frees its scene
Wave *alloc_wave(int id, uint32_t heads, uint32_t attributes, uint32_t steps);
void free_wave(Wave *wave);
// Resizes a wave. Cells that exist in both sizes stay; a wave for one head gives its values to all. 0 without
// memory, and then nothing has changed.
int resize_wave(uint32_t heads, uint32_t attributes, uint32_t steps, Wave *wave);

// Instances
void fxi_free_list(Scene *scene);
// Takes the channel out of FX on channels; frees FX left empty.
int fxi_remove_channel(Scene *scene, int channel);
int fxi_remove_group(Scene *scene, int group); // takes the group out of FX on groups; frees FX left empty
WaveInst *fxi_copy(const WaveInst *instance);
void fxi_copy_list(const Scene *source, Scene *destination);
void fxi_prepare_checked(WaveInst *instance, int mask);
WaveInst *fxi_build_parts(const WaveInst *instance);
int fx_flag_mode(int flags);
int fx_set_flag_mode(int flags, int mode);
int fxi_kind_code(const WaveInst *instance);
int wave_palette_ref_count(const WaveInst *instance);

// Waves and stored FX
int wave_is_builtin_name(const char *name);
void wave_pack_palette_refs(Wave *wave);
void wave_pack_palette_refs_all();
int wave_apply_to_selection(Wave *wave);
int fx_take_cue(int fx_id, int flag);

// for an FX that a peer removed
int fx_drop(int id);
int wave_drop(int id);

Wave *show_read_wave_file(const char *path, int replace); // `replace` as in showfile/records/fx_record.h
