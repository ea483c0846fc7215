// Pages and the playbacks on them.

#include <algorithm>
#include <iterator>

#include "engine/foundation/host/host.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/edits/sync.h"
#include "engine/show/programmer/command_line.h"

PlaybackRun playback_run[PLAYBACK_COUNT];
uint16_t grand_master_level = 256;

namespace
{

constexpr uint32_t idle = 1;

bool has_slot(int page, int playback)
{
    return page >= 0 && page <= PAGE_MAX && playback >= 0 && playback < PLAYBACK_COUNT;
}

CueStack *stack_in(const PlaybackSlot &slot)
{
    // An id beyond the table gives null instead of a read past its end.
    return slot.stack <= STACK_MAX ? stack_table[slot.stack] : nullptr;
}

// Looks through the playbacks of all pages, not just the page shown.
bool on_any_playback(uint16_t stack)
{
    return std::any_of(std::begin(page_table), std::end(page_table), [stack](const Page &page) {
        return std::any_of(std::begin(page.playbacks), std::end(page.playbacks),
                           [stack](const PlaybackSlot &slot) { return slot.stack == stack; });
    });
}

void make_idle(PlaybackRun &run)
{
    // The state is set after the reset, which would otherwise overwrite it.
    run = {};
    run.state = idle;
}

} // namespace

void pb_reset_runtime()
{
    for (PlaybackRun &run : playback_run)
        make_idle(run);
    grand_master_level = 256;
}

void pb_clear_pages()
{
    for (Page &page : page_table) {
        page = {};
        page.change_count = 1;
    }
}

// Playbacks 0 to 9 are wing 0 and each further wing has 12: 10 to 21 are wing 1, 22 starts wing 2,
// and 201 gives 1 + 191 / 12 = 16, the last wing.
int pb_wing_of(int playback)
{
    constexpr int console_playbacks = 10;
    constexpr int wing_playbacks = 12;
    return playback < console_playbacks ? 0 : 1 + (playback - console_playbacks) / wing_playbacks;
}

static const Page &shown_page(int playback)
{
    return page_table[std::min<int>(wing_pages[pb_wing_of(playback)], PAGE_MAX)];
}

CueStack *pb_stack(int playback)
{
    // Page 0 is always valid, so this tests only the playback number.
    return has_slot(0, playback) ? stack_in(shown_page(playback).playbacks[playback]) : nullptr;
}

// Returns 1 for a slot that is empty already, without telling anyone, and 0 only for a page or
// playback out of range.
int pb_unassign_checked(int page, int playback, int announce)
{
    if (!has_slot(page, playback))
        return 0;
    PlaybackSlot &slot = page_table[page].playbacks[playback];
    const uint16_t id = slot.stack;
    if (!id)
        return 1;
    host_stack_off_playback(playback);
    // Must be read before the slot is cleared, as the slot is what leads to the stack.
    CueStack *stack = stack_in(slot);
    slot = {};
    // Only a run of this stack from this page ends. One that was started from another page goes
    // on.
    if (PlaybackRun &run = playback_run[playback]; run.stack && run.stack == stack && run.page == page)
        make_idle(run);
    // The slot is empty by now, so the search finds only other places that hold the stack.
    if (stack && !on_any_playback(id))
        stack->on_playback = 0;
    if (announce)
        sync_page_changed(page);
    return 1;
}

int pb_assign_stack(int page, int playback, int stack_id)
{
    CueStack *stack = stack_id >= 1 && stack_id <= STACK_MAX ? stack_table[stack_id] : nullptr;
    if (!stack || !has_slot(page, playback))
        return 0;
    // No announcement here, because the page is announced once at the end. This can clear
    // on_playback of the same stack, so the flag must be set afterwards.
    pb_unassign_checked(page, playback, 0);
    page_table[page].playbacks[playback].stack = uint16_t(stack_id);
    stack->on_playback = 1;
    // The host hears of the new stack only if the page is the one shown for this playback.
    // Comparing addresses works because both refer into page_table.
    if (&shown_page(playback) == &page_table[page]) {
        host_stack_on_playback(playback, stack);
        host_playback_stack_changed(playback, stack, 0);
    }
    sync_page_changed(page);
    return 1;
}

int pb_assign_cue(int page, int playback, int cue_id, int)
{
    if (!has_slot(page, playback))
        return 0;
    // A reference, not a copy: after an assignment below, slot.stack is the id of the new stack.
    const PlaybackSlot &slot = page_table[page].playbacks[playback];
    if (!stack_in(slot)) {
        const int id = cue_stack_next_free_id(0);
        if (!id || !stack_create(id) || !pb_assign_stack(page, playback, id))
            return 0;
    }
    // The command line may hold the name of what is recorded, which must not be read as a step number.
    cmd_push_clear();
    const int added = stack_add_cue(slot.stack, cue_id, 0);
    cmd_pop();
    return added;
}

void pb_forget_stack(const CueStack *stack)
{
    for (int page = 0; page <= PAGE_MAX; ++page)
        for (int playback = 0; playback < PLAYBACK_COUNT; ++playback)
            if (page_table[page].playbacks[playback].stack == stack->id)
                pb_unassign_checked(page, playback, 1);
    // Catches runs that the loop above left, such as one from a page whose slot has held another
    // stack since.
    for (PlaybackRun &run : playback_run)
        if (run.stack == stack)
            make_idle(run);
}
