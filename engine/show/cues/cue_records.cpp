// The tables of cues, cue stacks, pages and FX, and how their records are made and freed.
#include <algorithm>

#include "engine/foundation/tables/block.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/palettes/groups.h"

// The extra slot in these four tables makes the highest number itself a valid index.
Scene *cue_table[CUE_MAX + 1];
CueStack *stack_table[STACK_MAX + 1];
FxRecord *fx_table[FX_MAX + 1];
Page page_table[PAGE_MAX + 1];
uint16_t wing_pages[WING_COUNT] = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
uint16_t page_set;
uint16_t page_sets[PAGE_SETS];

// The entries and times lie in the same block as the record, so one free() releases them all.
// Gives null without memory. Without channels there are no times either, whatever was asked for.
Scene *alloc_scene(int id, uint32_t channel_count, uint32_t time_count)
{
    if (!channel_count)
        time_count = 0;
    auto *scene = new_record<Scene>("scene", array_bytes<ChannelEntry>(channel_count) +
                                                 array_bytes<ChannelTime>(time_count));
    if (!scene)
        return nullptr;
    BlockArrays arrays(scene);
    scene->id = uint16_t(id);
    scene->channel_count = channel_count;
    scene->channels = arrays.take<ChannelEntry>(channel_count);
    scene->time_count = time_count;
    scene->times = arrays.take<ChannelTime>(time_count);
    scene->change_count = 1;
    return scene;
}

// Empties the FX and group lists but leaves the scene itself and its entries. Each node is
// unlinked before it is freed, since its `next` can't be read afterwards.
void free_scene_contents(Scene *scene)
{
    while (WaveInst *instance = scene->fx) {
        scene->fx = instance->next;
        free_wave_inst(instance);
    }
    while (GroupScene *group = scene->groups) {
        scene->groups = group->next;
        mem_free_node(group);
    }
    scene->fx_count = 0;
    scene->group_count = 0;
}

void free_scene(Scene *scene)
{
    if (!scene)
        return;
    free_scene_contents(scene);
    free(scene);
}

CueStack *alloc_stack(int id)
{
    constexpr uint32_t normal = 256;
    auto *stack = new_record<CueStack>("stack");
    if (!stack)
        return nullptr;
    stack->id = uint16_t(id);
    stack->chase = default_chase_timing;
    stack->rate = normal;
    stack->fx_rate = normal;
    stack->beat_loop = 4;
    std::fill_n(stack->encoder_levels, 4, normal); // HTP, FX size, FX speed and rate; LTP and time stay 0
    stack->change_count = 1;
    return stack;
}

// Unlike a scene's arrays, the overrides and steps are blocks of their own and are freed one by
// one. step_count must still match the steps, because it tells how many hold texts to free.
void free_stack(CueStack *stack)
{
    if (!stack)
        return;
    free_stack_block(stack->overrides);
    free_step_array_if(stack->steps, stack->step_count);
    free(stack);
}

// Starts at 1, so that 0 is not handed out as the serial of a step.
static uint64_t step_serial = 1;

uint64_t next_step_uid()
{
    return step_serial++;
}

StackStep *alloc_stack_steps(uint32_t count)
{
    // 65535 steps are accepted, 65536 give null. The test comes before the loop, so a refused call
    // uses up no serials.
    if (count > UINT16_MAX)
        return nullptr;
    auto *steps = new_array<StackStep>(count, "stack step");
    if (!steps)
        return nullptr;
    for (uint32_t i = 0; i < count; ++i) {
        steps[i].index = i;
        steps[i].serial = next_step_uid();
    }
    return steps;
}

// Each step owns its texts, which must go before the array that holds their pointers. A null array
// is allowed only with a count of 0; free_step_array_if takes null with any count.
void free_step_array(StackStep *steps, int count)
{
    for (int i = 0; i < count; ++i)
        for (char *text : steps[i].texts)
            free_text(text);
    free(steps);
}

void free_step_array_if(StackStep *steps, int count)
{
    if (steps)
        free_step_array(steps, count);
}

ChannelEntry *alloc_override(uint32_t count)
{
    return new_array<ChannelEntry>(count, "override");
}

void free_stack_block(ChannelEntry *overrides)
{
    free(overrides);
}

// The parts lie behind the record in its own block, which is why free_wave_inst needs a single
// free().
WaveInst *alloc_wave_inst(uint32_t part_count)
{
    auto *instance = new_record<WaveInst>("wave inst", array_bytes<WavePart>(part_count));
    if (!instance)
        return nullptr;
    instance->part_count = part_count;
    instance->parts = BlockArrays(instance).take<WavePart>(part_count);
    instance->speed_master = 0xffff; // none
    return instance;
}

void free_wave_inst(WaveInst *instance)
{
    free(instance);
}

FxRecord *alloc_fx(int id, uint32_t head_count, uint32_t type_count)
{
    // The record keeps this count in 16 bits: 65537 would be stored as 1, though the array had
    // room for all. The head count has no such limit.
    if (type_count > UINT16_MAX)
        return nullptr;
    auto *fx = new_record<FxRecord>("fx", array_bytes<FxHead>(head_count) + array_bytes<FxType>(type_count));
    if (!fx)
        return nullptr;
    BlockArrays arrays(fx);
    fx->id = uint16_t(id);
    fx->head_count = head_count;
    fx->heads = arrays.take<FxHead>(head_count);
    fx->type_count = uint16_t(type_count);
    fx->types = arrays.take<FxType>(type_count);
    fx->change_count = 1;
    return fx;
}

// An FX owns its scene, so that goes too, with the lists in it. An FX without one is fine, as
// free_scene accepts null. Heads and types are part of the record's block.
void free_fx(FxRecord *fx)
{
    if (!fx)
        return;
    free_scene(fx->scene);
    free(fx);
}
