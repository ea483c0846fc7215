#pragma once
// The programmer: the values that somebody is setting just now, and what the playbacks and parked heads hold.

#include <cstdint>
#include <span>

#include "engine/foundation/tables/attrib_mask.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/heads/heads.h" // prog_channels, the list of its channels
#include "engine/show/programmer/cue_times.h"

extern Scene *prog_scene;                     // id 10001: values, FX, group values and times
extern CueStack *prog_stack;                  // one step, cue 10001
extern uint16_t prog_changed_flag;            // changed since the last undo push
extern uint16_t prog_changed_since_selection; // cleared by selecting
extern uint64_t prog_fade_end;                // tick
extern uint32_t prog_times_pending;

// One word a channel: what drives it in the low byte (0xFF nothing, 254 another console), its level in
// the next, its palette reference in the upper half.
extern uint32_t *channel_output;
constexpr uint32_t OUTPUT_UNDRIVEN = 0xFF;
constexpr uint32_t OUTPUT_REMOTE = 254;
constexpr uint32_t OUTPUT_PARKED = 204;
constexpr uint32_t OUTPUT_PROGRAMMER = 203;
constexpr uint32_t OUTPUT_PRESET = 202;

// Recording
enum RecordMode { RECORD_NEW, RECORD_MERGE, RECORD_REMOVE, RECORD_UPDATE };

extern int record_mode;
extern int record_channel_mode; // 0, 1 or 16: the option decides, else selected heads
extern AttribFilter record_filter;

// Values
void prog_output_update();
void prog_changed(int unused = 0);
void prog_scene_changed();       // like prog_changed, when only FX or values of groups changed
void prog_groups_follow_patch(); // groups may have other heads now, but no value was changed

// While a ProgrammerEdit exists, many calls of prog_changed rebuild the level list once.
class ProgrammerEdit
{
public:
    ProgrammerEdit();
    ~ProgrammerEdit();
    ProgrammerEdit(const ProgrammerEdit &) = delete;
};

// A snapshot for undo. Values that are added in the same tick make no further one.
void prog_keep_for_undo();
void prog_keep_before_value(); // at most one a tick: a command may add hundreds of values

int prog_add_channel(int channel); // with its present value
// Times in stored units, with the flags of a cue's channel time.
int prog_put_value(int channel, int level, int palette, int delay, int fade, uint32_t time_flags);
// Like prog_put_value, for a value that other consoles have already.
int prog_take_value(const ChannelEntry &entry, const ChannelTime &time);
int prog_set_channel(int channel, int level, const CueTimes *times, int mark);
int prog_clear_channel(int channel, int unused = 0);
void prog_hand_over_channel(int from, int to);                   // values, times and FX; `to` had none
void prog_clear_channels(std::span<HeadRecord *const> channels); // in one pass, and with prog_changed
int prog_clear_head(int channel, int unused = 0);
void prog_reset_default_times();
void prog_clear(int mode = 0, int unused = 0);
int prog_is_empty();

// Puts an FX in front of the others. Its channels leave the FX that held them.
void prog_add_fx(WaveInst *instance);
void prog_clear_fx();
void prog_include_scene(const Scene *scene); // adds what another console's programmer holds

// For the selected heads
int prog_set_attr(int attribute, int value, int unused = 0, int flags = 0);
int prog_home_head(int channel, int unused = 0);
int prog_locate(int unused = 0); // only the classes whose keys are held
void prog_set_default_colour();
void prog_colour_complement();

// Levels of 16 bits, as the programmer or else the output holds them.
int spread_position(int i, int n, int m); // of place i of n when n places share m
int head_real_channel(int channel);
int head_pan_tilt(int channel, int *pan, int *tilt);
int chan_invert_value(int channel, int value);

// Upkeep after a load or a change of the patch
void head_list_insert(int index);
void head_list_remove(int index);
int head_index_of(uint32_t head_number);
void head_mark_virtual_intensity(HeadRecord *record);
void head_notify_changes();
void head_update_megapixel(int index);
constexpr int PROGRAM_STORES = 12;
extern uint16_t program_stores[PROGRAM_STORES]; // cue ids
void prog_store_scan();
void park_update_playback();
void park_update_playback2();
void park_forget_channel(int channel); // the channel leaves the patch
