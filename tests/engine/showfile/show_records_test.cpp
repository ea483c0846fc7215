/*
 * Allocates the records of a show, writes their arrays to the last byte and frees them again,
 * mostly by the destructor of the outermost record. The arrays and sub-records hung on a record
 * belong to it from then on, so one call has to release the whole tree. Further tests resize a
 * wave in place, free a personality that others still point to, and hand over counts that are far
 * too large or null pointers. Global defaults, list heads and the serial counter are shared by the
 * process, so what a test leaves in them stays for the next.
 */
#include <cstring>
#include <gtest/gtest.h>

#include "engine/foundation/tables/block.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/undo_record.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/settings/views.h"

namespace
{

// The address sanitizer sees an array that is too short, and whatever is freed twice or too early.
template <typename Entry> void fill(Entry *entries, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        memset(static_cast<void *>(&entries[i]), 0x5a, sizeof(Entry));
}

TEST(ShowRecords, AScenePutsItsArraysBehindIt)
{
    Scene *scene = alloc_scene(5, 3, 3);
    EXPECT_EQ(scene->id, 5);
    EXPECT_EQ(scene->change_count, 1u);
    fill(scene->channels, 3);
    EXPECT_EQ(scene->times[0].fade, 0);
    fill(scene->times, 3);
    scene->fx = alloc_wave_inst(2);
    fill(scene->fx->parts, 2);
    // A second instance without parts is chained behind the first, so free_scene() has to follow
    // the list and cope with an empty member.
    scene->fx->next = alloc_wave_inst(0);
    scene->groups = alloc_group_scene();
    EXPECT_EQ(scene->groups->entries[63].attribute, 63);
    free_scene(scene);

    // Four times without a channel give neither array, so code that walks them has to go by the
    // pointers or the channel count.
    scene = alloc_scene(5, 0, 4);
    EXPECT_EQ(scene->channels, nullptr);
    EXPECT_EQ(scene->times, nullptr) << "times are those of channels";
    free_scene(scene);
}

TEST(ShowRecords, StacksStartWithTheShowsTimingAndStepsHaveSerials)
{
    // Set before alloc_stack(), which copies the period into the new stack.
    default_chase_timing.period = 1234;
    CueStack *stack = alloc_stack(7);
    EXPECT_EQ(stack->chase.period, 1234u);
    EXPECT_EQ(stack->rate, 256);
    EXPECT_EQ(stack->encoder_levels[3], 256u);
    EXPECT_EQ(stack->encoder_levels[4], 0u);

    stack->step_count = 3;
    stack->steps = alloc_stack_steps(3);
    stack->steps[2].texts[3] = alloc_text("H1");
    EXPECT_EQ(stack->steps[2].index, 2u);
    StackStep *more = alloc_stack_steps(2);
    // Serials run on from one array to the next: the three steps take 1 to 3, so the second of the
    // two that follow has 5.
    EXPECT_EQ(stack->steps[0].serial, 1u);
    EXPECT_EQ(more[1].serial, 5u);
    stack->overrides = alloc_override(4);
    // These steps were never attached to the stack, so free_stack() can't reach them.
    free_step_array_if(more, 2);
    free_stack(stack);
}

TEST(ShowRecords, AResizedWaveKeepsItsCells)
{
    Wave *wave = alloc_wave(9, 1, 2, 3);
    for (int i = 0; i < 6; ++i)
        wave->cells[i] = uint16_t(10 + i);
    uint16_t *const cells = wave->cells;
    // The same dimensions leave the buffer where it is, so pointers into it stay valid; that isn't
    // promised for a change of size.
    EXPECT_EQ(resize_wave(1, 2, 3, wave), 1);
    EXPECT_EQ(wave->cells, cells);

    ASSERT_EQ(resize_wave(3, 3, 3, wave), 1);
    // The six cells were two rows of three. Each head now has three rows, so its last three cells
    // are 0, and the two new heads repeat the first one.
    const uint16_t one_head[] = {10, 11, 12, 13, 14, 15, 0, 0, 0};
    for (int i = 0; i < 27; ++i)
        EXPECT_EQ(wave->cells[i], one_head[i % 9]) << i;

    ASSERT_EQ(resize_wave(2, 2, 4, wave), 1);
    // The third row is dropped and the rows grow from three cells to four. The old cells have to
    // move: 13 goes from index 3 to index 4, and a 0 fills index 3.
    const uint16_t cut[] = {10, 11, 12, 0, 13, 14, 15, 0};
    for (int i = 0; i < 16; ++i)
        EXPECT_EQ(wave->cells[i], cut[i % 8]) << i;
    // 0xffff cubed is about 2.8e14 cells. The refusal returns 0 and leaves the wave with its old
    // dimensions.
    EXPECT_EQ(resize_wave(0xffff, 0xffff, 0xffff, wave), 0);
    EXPECT_EQ(wave->step_count, 4);
    free_wave(wave);
}

TEST(ShowRecords, AFreedPersonalityIsNamedByNobody)
{
    Personality *element = alloc_person(2);
    Personality *bar = alloc_person(8);
    EXPECT_EQ(bar->start_max, 512);
    EXPECT_FLOAT_EQ(bar->cie_max_x, 0.8f);
    bar->channels = alloc_person_channels(8);
    EXPECT_EQ(bar->channels[7].attribute, 63u);
    EXPECT_EQ(bar->channels[7].type, 2u);
    bar->channels[7].range_count = 1;
    bar->ranges = alloc_person_ranges(1);
    bar->range_count = 1;
    bar->presets = alloc_preset(3);
    bar->presets->next = alloc_preset(0);
    bar->macros = alloc_macro(11);
    // The macro was asked for with 11, and its data has room for one entry more.
    fill(bar->macros->data, 12);
    bar->multi_patch = alloc_multi_patch(1);
    EXPECT_EQ(alloc_multi_patch(0), nullptr);

    // Clearing drops what the personality owns and resets the range counts of its channels, which
    // would otherwise point to ranges that are gone. The record and its channel array remain.
    EXPECT_EQ(clear_person(bar), 1);
    EXPECT_EQ(bar->presets, nullptr);
    EXPECT_EQ(bar->channels[7].range_count, 0);
    EXPECT_EQ(clear_person(nullptr), 0);

    // free_person() finds the pointer in bar by way of this list, so bar has to be in it before
    // element is freed.
    personalities = bar;
    bar->element_person = element;
    head_editor_person = chosen_personality = element;
    free_person(element);
    EXPECT_EQ(bar->element_person, nullptr);
    EXPECT_EQ(head_editor_person, nullptr);
    EXPECT_EQ(chosen_personality, nullptr);
    // The list head would still point to bar after the next line.
    personalities = nullptr;
    free_person(bar);
}

TEST(ShowRecords, EveryOtherRecordHoldsItsArrays)
{
    FxRecord *fx = alloc_fx(3, 2, 3);
    fill(fx->heads, 2);
    fill(fx->types, 3);
    fx->scene = alloc_scene(1, 1, 0);
    free_fx(fx);

    Palette *palette = alloc_palette(5);
    EXPECT_EQ(palette->capacity, 5u);
    fill(palette->entries, 5);
    palette->extra = alloc_palette_extra();
    free_palette(palette);

    Group *group = alloc_group(2, 3);
    fill(group->heads, 3);
    group->sub_groups = alloc_sub_group(2);
    group->elements = alloc_head_elements(2);
    free_group(group);

    Grid *grid = alloc_grid(4, 8, 5, 6);
    EXPECT_EQ(grid->flags, uint32_t(GRID_NEW));
    fill(grid->cells, 48);
    grid->positions = alloc_grid_positions(40);
    free_grid(grid);

    View *view = alloc_view(1, 2, 3);
    fill(view->windows, 2);
    fill(view->items, 3);
    free_view(view);

    KeyMacro *macro = alloc_key_macro(2);
    fill(macro->steps, 2);
    free_key_macro(macro);

    ExecGrid *exec = alloc_exec_grid(1, 3, 2);
    EXPECT_EQ(exec->size[0], 1024);
    // Three by two gives six items, so 5 is the last index.
    exec->items[5] = alloc_exec_grid_item(2);
    exec->items[5]->data = mem_alloc(10);
    free_exec_grid(exec);

    UndoRecord *undo = alloc_undo();
    // The number of entries isn't an argument of alloc_undo(); it follows the global
    // channel_count.
    fill(undo->entries, size_t(channel_count));
    undo->scene.fx = alloc_wave_inst(1);
    free_undo(undo);
}

TEST(ShowRecords, CountsFromADamagedFileGiveNoRecord)
{
    EXPECT_EQ(alloc_scene(1, 0xffffffff, 0xffffffff), nullptr);
    EXPECT_EQ(alloc_wave(1, 0xffff, 0xffff, 0xffff), nullptr);
    EXPECT_EQ(alloc_person_ranges(0x10000), nullptr);
    EXPECT_EQ(alloc_exec_grid(1, 0xffff, 0xffff), nullptr);
}

TEST(ShowRecords, DestructorsTakeNull)
{
    free_scene(nullptr);
    free_stack(nullptr);
    free_fx(nullptr);
    free_wave(nullptr);
    free_palette(nullptr);
    free_group(nullptr);
    free_grid(nullptr);
    free_person(nullptr);
    free_exec_grid(nullptr);
    free_undo(nullptr);
    free_item(nullptr);
}

} // namespace
