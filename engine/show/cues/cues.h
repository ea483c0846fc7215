#pragma once
// Cues: what a look, the programmer and an FX hold, and the times it fades with.
// Times are in show units of 1/33.3333 s unless a name says ms.

#include <cstdint>

struct GroupScene;
struct Wave;

constexpr int CUE_MAX = 10000;        // cue ids 1 to 10000
constexpr int PROG_SCENE_ID = 10001;  // the programmer's scene, not in the table
constexpr int PLAYBACK_COUNT = 202;   // playbacks 0 to 201
constexpr int PAGE_MAX = 500;         // pages 0 to 500
constexpr int WING_COUNT = 17;        // wings 0 to 16
constexpr int EFFECT_ATTRIBUTES = 64; // attribute rows of a wave, at most

// The words of a times block. Scenes, cue stacks and the show's defaults share the layout.
enum TimeWord {
    TIME_DELAY_HTP_IN,
    TIME_DELAY_HTP_OUT,
    TIME_DELAY_COLOUR,
    TIME_DELAY_BEAM,
    TIME_DELAY_POSITION,
    TIME_DELAY_FX_IN,
    TIME_DELAY_FX_OUT,
    TIME_FADE_HTP_IN,
    TIME_FADE_HTP_OUT,
    TIME_FADE_COLOUR,
    TIME_FADE_BEAM,
    TIME_FADE_POSITION,
    TIME_FADE_FX_IN,
    TIME_FADE_FX_OUT,
    TIME_LONGEST_DELAY,
    TIME_LONGEST_FADE,
    TIME_LONGEST_TOTAL,
    TIME_WORDS
};

// Change flags of a Scene and a CueStack.
enum ChangeFlag : uint32_t {
    CHANGE_MADE = 0x1,
    CHANGE_STEPS = 0x2,      // stack
    CHANGE_SETTINGS = 0x8,   // stack
    CHANGE_SCRATCH = 0x10,   // palette update; last written in the reduced form
    CHANGE_SCHEDULED = 0x20, // stack: a step is scheduled
    CHANGE_REMOTE = 0x40,    // stack: a step waits for a remote
    CHANGE_TIMECODE = 0x80,  // stack: a step follows time code; programmer's scene: one fade for all
    CHANGE_NEVER_SAVED = 0x4000,
    CHANGE_FROM_PEER = 0x8000,
};

struct ChannelEntry {
    uint32_t channel;
    uint8_t value;
    uint8_t spare;    // not stored
    uint16_t palette; // 0, or 0x8000 + palette id
};
static_assert(sizeof(ChannelEntry) == 8);

constexpr uint32_t CHANNEL_TIME_OWN = 0x1;
constexpr uint32_t CHANNEL_TIME_SPREAD = 0x1F0000;
constexpr uint32_t CHANNEL_TIME_FIRST_SPREAD = 0x10000;

struct ChannelTime {
    uint16_t delay;
    uint16_t fade;
    uint32_t flags;
};
static_assert(sizeof(ChannelTime) == 8);

// One head channel of an FX instance, or one attribute of a group when the instance runs on groups.
struct WavePart {
    uint32_t channel; // channel index, or a group id
    uint32_t period;  // ms
    uint16_t proportion;
    uint16_t size;
    uint16_t offset;
    uint16_t flags; // WAVE_PART_*
};
static_assert(sizeof(WavePart) == 16);

constexpr uint16_t WAVE_PART_FIRST = 0x8000; // first entry of a head or element
constexpr uint16_t WAVE_PART_MARK = 0x2;

// An FX instance: one wave that runs on a list of heads or groups.
struct WaveInst {
    WaveInst *next;
    Wave *wave; // never null
    WavePart *parts;
    uint32_t part_count;
    uint16_t settings; // 0x2 parts marked; 0x10, 0x20 fades don't count; 0x80, 0x100 only above, below
    uint16_t fade_in;
    uint16_t fade_out;
    uint32_t period;     // ms, at least 10
    uint16_t proportion; // 0 to 1000
    uint16_t size;       // 256 = full
    uint32_t spread;     // thousandths
    uint16_t segments;   // 0 none, n blocks of n + 1 heads, 0x8000 + n: n + 1 chunks
    uint16_t part_setting;
    uint16_t fx_spread; // permille of a cycle for each head, 0 = even
    uint16_t fx_width;
    uint16_t fx_grid;
    uint16_t fx_value;
    uint32_t settings2; // WAVE_INST_SETTINGS2
    uint32_t type;      // low half the wave's flags, high half its second flags
    uint32_t fx_words[4];
    uint16_t speed_master; // 0 = SP1, 0xFFFF none
    uint16_t offset;       // 0 to 1000 of the cycle
    uint32_t palettes[10];
    uint16_t run_flags; // WAVE_RUN_LAY_OUT
};

constexpr uint16_t WAVE_RUN_LAY_OUT = 0x100; // the parts must still be laid out

struct Scene {
    uint16_t id;
    ChannelEntry *channels; // ascending channel order, one entry a channel
    uint32_t channel_count;
    ChannelTime *times; // parallel to the channels
    uint32_t time_count;
    WaveInst *fx;
    uint16_t fx_count;
    GroupScene *groups;
    uint16_t group_count;
    uint16_t time_words[TIME_WORDS];
    uint32_t options; // 0x1: overrides the FX of other playbacks
    uint32_t icon;
    uint32_t owner_fx; // the FxRecord whose contents this is, else 0
    uint32_t change_count;
    uint32_t sync_state;
    char name[16];
    uint32_t flags;          // ChangeFlag
    uint16_t class_fades[4]; // longest fade of intensity, beam, colour, position
    uint16_t class_bits;     // bit n: class n has content
    uint8_t used;
};

extern Scene *cue_table[CUE_MAX + 1];

Scene *alloc_scene(int id, uint32_t channel_count, uint32_t time_count); // `time_count` is 0 without channels
void free_scene(Scene *scene);
void free_scene_contents(Scene *scene); // frees FX and group values, but not the scene
WaveInst *alloc_wave_inst(uint32_t part_count);
void free_wave_inst(WaveInst *instance);

// Tells other consoles and the undo journal that the cue changed.
void cue_announce(Scene *cue);

// Times
void cue_times_summarise(uint16_t *times);
void cue_update_times(Scene *scene);
int cue_has_times(const Scene *cue);
void cue_times_clear(Scene *cue);
void cue_strip_times(Scene *cue);

// Cues
void cue_mark_used();
int cue_remove(int id, int force);
void cue_enter(Scene *cue); // puts a finished cue into its slot and announces it
int cue_record(int id, int mode);
int cue_new_from_programmer();
void cue_mark_group_users(int group_id);
int cue_export_dmx(int cue_id, int universe, uint8_t *levels, uint8_t *second, int *value, char *name);
int cue_import_dmx(int cue_id, int universe, const uint8_t *levels, const uint8_t *second, int value,
                   const char *name);
