/*
 * Finds free ids in the show's tables, where an empty entry means a free id and a result of 0
 * means that none was found. Most searches go up from a start and then down below it; groups and
 * texts only go up, and pages wrap round to page 1. Cues and stacks also remember the id given
 * last, which replaces the caller's start when the first-free option is off. An id isn't reserved
 * here: it counts as free until its table entry is filled.
 */
#include "engine/show/edits/free_ids.h"

#include <algorithm>
#include <iterator>

#include "engine/show/cues/cues.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/sync.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/views.h"

namespace
{

// Grids above this id are never offered.
constexpr int last_user_grid = 100;

// The ids given last. Searches start there when "Use first free Cues, Stacks, Palettes" is off.
int last_cue_id;
int last_stack_id;

template <typename Object> int first_free_up(Object *const *table, int from, int to)
{
    for (int id = from; id <= to; ++id)
        if (!table[id])
            return id;
    return 0;
}

template <typename Object> int first_free_down(Object *const *table, int from)
{
    for (int id = from; id >= 1; --id)
        if (!table[id])
            return id;
    return 0;
}

template <typename Object> int nearest_free(Object *const *table, int start, int last)
{
    // Ids begin at 1, and 0 is kept for "none".
    start = std::max(start, 1);
    const int id = first_free_up(table, start, last);
    // If 5 to the last id are all taken, a start of 5 goes on with 4, 3 and so on. The min keeps a
    // start beyond the table from reading past its end.
    return id ? id : first_free_down(table, std::min(start, last));
}

int found(int id, const char *none)
{
    if (!id)
        cmd_report(none, 1);
    return id;
}

template <typename Object>
int next_free(Object *const *table, int start, int last, int &last_given, const char *none)
{
    // The search includes last_given itself, so an id that was given but never used is offered
    // again.
    int id = nearest_free(table, option_use_first_free ? start : last_given, last);
    if (!id)
        return found(0, none);
    // A slave leaves the first free id to the master, which may take it at the same moment.
    if (is_slave && id < last && !table[id + 1])
        ++id;
    return last_given = id;
}

template <typename Object> void go_on_after_highest(Object *const *table, int last, int &last_given)
{
    // Starts one below the last id because the entry after it is read too. With 1, 2 and 7 taken,
    // the next search starts at 8; an empty table leaves last_given alone.
    for (int id = last - 1; id >= 1; --id) {
        if (table[id] && !table[id + 1]) {
            last_given = id + 1;
            return;
        }
    }
}

// Pages are always present in their table, so a page counts as free when none of its playbacks has
// a stack.
bool page_is_free(const Page &page)
{
    return std::all_of(std::begin(page.playbacks), std::end(page.playbacks),
                       [](const PlaybackSlot &slot) { return !slot.stack; });
}

int first_free_page(int from, int to)
{
    for (int page = from; page <= to; ++page)
        if (page_is_free(page_table[page]))
            return page;
    return 0;
}

} // namespace

int cue_next_free_id(int start)
{
    return next_free(cue_table, start, CUE_MAX, last_cue_id, "No free Qs");
}

int cue_stack_next_free_id(int start)
{
    return next_free(stack_table, start, STACK_MAX, last_stack_id, "No free Cue Stacks");
}

int cue_last_free_id()
{
    return found(first_free_down(cue_table, CUE_MAX), "No free Qs");
}

int fx_next_free_id(int start)
{
    return found(nearest_free(fx_table, start, FX_MAX), "No free FX");
}

int grid_next_free_id(int start)
{
    return found(nearest_free(grid_table, start, last_user_grid), "No free Grids");
}

// Ids below the start are not tried, and a full table is not reported.
int group_next_free_id(int start)
{
    return first_free_up(group_table, std::max(start, 1), GROUP_MAX);
}

int text_next_free_id(int start)
{
    return first_free_up(text_table, std::max(start, 1), TEXT_MAX);
}

int page_next_free(int start)
{
    start = std::max(start, 1);
    const int page = first_free_page(start, PAGE_MAX);
    // From start 50 it tries 50 to the end, then 1 to 49. From start 1 the second span is empty
    // and gives 0.
    return page ? page : first_free_page(1, std::min(start - 1, PAGE_MAX));
}

void free_ids_reset()
{
    // nearest_free raises 0 to 1, so the next searches begin at the first id.
    last_cue_id = last_stack_id = 0;
}

int free_ids_resync()
{
    // With the option on, searches use the caller's start, so there is nothing to move.
    if (!option_use_first_free) {
        go_on_after_highest(cue_table, CUE_MAX, last_cue_id);
        go_on_after_highest(stack_table, STACK_MAX, last_stack_id);
    }
    return 1;
}
