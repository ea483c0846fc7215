/*
 * Allocates the programmer's scene, the special stacks, the head tables and the per-channel
 * buffers, most of them with room for channel_count entries, and ends the program when a block
 * can't be had. prog_memory_init runs the steps in order: the blocks first, then the resets and
 * announcements that work on them. channel_count and universe_count must therefore have their
 * values before it is called. The results are global pointers, and nothing here frees them.
 */
#include "engine/show/programmer/prog_memory.h"

#include <cstdio>
#include <cstdlib>

#include "engine/foundation/host/host.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/show_state.h"
#include "engine/show/heads/curves.h"
#include "engine/show/heads/heads.h"
#include "engine/show/programmer/output.h"
#include "engine/show/programmer/programmer.h"

Scene *prog_scene;
CueStack *prog_stack;
CueStack *preset_stack;
CueStack *park_stack;

uint32_t *channel_output;
uint32_t *remote_channel_words;
uint8_t *output_levels;
uint8_t *second_output_levels;

namespace
{

constexpr int PROG_STACK_ID = STACK_MAX + 1;
constexpr int PARK_STACK_ID = STACK_MAX + 2;
constexpr int KEY_LED_PROGRAMMER = 53;

// Ends the program when the memory couldn't be had: nothing works without it.
template <typename T> T *required(T *block, const char *message)
{
    // Tells the user and the log before leaving. Since a null never gets past this point, callers
    // use the result without a check of their own.
    if (!block) {
        host_error_message("%s", message);
        host_log_error(0, 0, 0, "%s", message);
        exit(EXIT_FAILURE);
    }
    return block;
}

// calloc clears the block, so a table made here starts with all bytes 0. The count should be above
// 0, because calloc may answer a request for nothing with null, which counts as a failure here.
template <typename T> void allocate(T *&table, int count, const char *message)
{
    table = required(static_cast<T *>(calloc(size_t(count), sizeof(T))), message);
}

CueStack *make_stack(int id, const char *name)
{
    constexpr const char *message = "Not enough room for programmer";
    CueStack *stack = required(alloc_stack(id), message);
    snprintf(stack->name, sizeof stack->name, "%s", name);
    stack->overrides = required(alloc_override(uint32_t(channel_count)), message);
    return stack;
}

// Makes prog_scene, which has room for every channel and starts empty.
void make_programmer()
{
    constexpr const char *message = "Not enough room for programmer";
    prog_scene =
        required(alloc_scene(PROG_SCENE_ID, uint32_t(channel_count), uint32_t(channel_count)), message);
    snprintf(prog_scene->name, sizeof prog_scene->name, "Prog scene");
    // The counts tell how many entries are filled, not how many fit. A channel has at most one
    // entry, so the room for channel_count entries is enough.
    prog_scene->channel_count = 0;
    prog_scene->time_count = 0;

    prog_stack = make_stack(PROG_STACK_ID, "Prog stack");
    // The stack's single step names the scene by its cue id, not by pointer.
    prog_stack->steps = required(alloc_stack_steps(1), message);
    prog_stack->step_count = 1;
    prog_stack->steps[0].cue = PROG_SCENE_ID;
}

// The head records come from aligned_alloc, which doesn't clear memory, so they mustn't be read
// before show_tables_reset has run. The other tables start zeroed.
void make_head_tables()
{
    // show_tables_reset fills it.
    void *records = aligned_alloc(alignof(HeadRecord), size_t(channel_count) * sizeof(HeadRecord));
    head_table = static_cast<HeadRecord *>(required(records, "Not enough room for programmer"));
    allocate(channel_order, channel_count, "Not enough room for prog chan order");
    allocate(head_start_order, channel_count, "Not enough room for prog head order");
    allocate(head_order, channel_count, "Not enough room for prog chan order auto");
    allocate(head_number_index, HEAD_NUMBER_SLOTS, "Not enough room for prog chan order auto");
    allocate(head_number_order_map, HEAD_NUMBER_SLOTS, "Not enough room for prog chan order auto");
    allocate(universe_in_use, universe_count, "Not enough room for prog chan order auto");
}

void make_channel_buffers()
{
    constexpr const char *message = "Not enough room for chan in/out data";
    allocate(output_levels, channel_count, message);
    allocate(second_output_levels, channel_count, message);
    allocate(channel_output, channel_count, message);
    allocate(remote_channel_words, channel_count, message);
}

} // namespace

void special_stacks_announce()
{
    host_playback_stack_assigned(OUTPUT_PROGRAMMER, prog_stack, 200);
    host_playback_stack_assigned(OUTPUT_PRESET, preset_stack, 201);
    host_playback_stack_assigned(OUTPUT_PARKED, park_stack, 202);
}

// The stacks must exist before special_stacks_announce hands their pointers to the host, and
// head_table before show_tables_reset fills it.
void prog_memory_init()
{
    make_programmer();
    make_head_tables();
    preset_stack = make_stack(PROG_STACK_ID, "Preset stack");
    park_stack = make_stack(PARK_STACK_ID, "Park stack");
    make_channel_buffers();
    output_reset();
    show_tables_reset();
    special_stacks_announce();
    host_set_key_led(KEY_LED_PROGRAMMER, 0);
    dimmer_curves_init();
}
