/*
 * Adds, deletes, copies and resizes the macros in a personality's linked list and keeps
 * macro_count in step with it. The step and channel counts fix the size of a macro's data, so a
 * resize builds a new macro, copies what fits, links it in the old one's place and frees the old
 * one. The caller has to go on with the returned pointer after such a call. Null from an adding or
 * resizing call means that the list is as it was.
 */
#include "engine/personality/edit/edit.h"

#include "engine/personality/edit/linked_list.h"
#include "engine/show/heads/personality.h"

#include <algorithm>
#include <cstring>

// Personality files hold both counts in a byte.
static constexpr int max_macro_size = 255;

static PersonMacro *make_macro(int step_count, int channel_count)
{
    if (step_count < 0 || step_count > max_macro_size || channel_count < 0 || channel_count > max_macro_size)
        return nullptr;
    PersonMacro *macro = alloc_macro(pers_macro_size(step_count, channel_count));
    if (macro) {
        macro->step_count = step_count;
        macro->channel_count = channel_count;
    }
    return macro;
}

PersonMacro *pers_macro_at(const Personality *personality, int n)
{
    return personality ? list_at(personality->macros, n) : nullptr;
}

PersonMacro *pers_add_macro(Personality *personality, PersonMacro *after, int step_count, int channel_count)
{
    if (!personality || personality->macro_count == UINT16_MAX)
        return nullptr;
    // The place is looked up before anything is allocated, so an `after` from another list leaves
    // nothing to free.
    PersonMacro **link = list_link_behind(personality->macros, after);
    PersonMacro *macro = link ? make_macro(step_count, channel_count) : nullptr;
    if (!macro)
        return nullptr;
    list_insert(link, macro);
    ++personality->macro_count;
    return macro;
}

int pers_delete_macro(Personality *personality, PersonMacro *macro)
{
    PersonMacro **link = personality && macro ? list_link_to(personality->macros, macro) : nullptr;
    if (!link)
        return 0;
    *link = macro->next;
    free_person_macro(macro);
    --personality->macro_count;
    return 1;
}

// Copies what fits: the channel list, then each step with its time.
static void copy_data(const PersonMacro *from, PersonMacro *to)
{
    const int channels = std::min(from->channel_count, to->channel_count);
    std::copy_n(from->data, channels, to->data);
    // The rows start behind the channel list, and each holds one value more than there are
    // channels. With 2 channels step 1 starts at 2 + 1 * 3 = 5, with 4 channels at 4 + 1 * 5 = 9,
    // so going from 2 to 4 moves 3 values from 5 to 9.
    for (int step = 0; step < std::min(from->step_count, to->step_count); ++step)
        std::copy_n(from->data + from->channel_count + step * (from->channel_count + 1), channels + 1,
                    to->data + to->channel_count + step * (to->channel_count + 1));
}

// Puts a copy of `source` of the given size in the place of `listed`.
static PersonMacro *replace_macro(Personality *personality, const PersonMacro *source, PersonMacro *listed,
                                  int step_count, int channel_count)
{
    PersonMacro **link = list_link_to(personality->macros, listed);
    PersonMacro *macro = link ? make_macro(step_count, channel_count) : nullptr;
    if (!macro)
        return nullptr;
    memcpy(macro->name, source->name, sizeof macro->name);
    copy_data(source, macro);
    // The old macro is freed last, because a resize passes the same macro as `source` and
    // `listed`.
    free_person_macro(list_replace(link, macro));
    return macro;
}

PersonMacro *pers_replace_macro(Personality *personality, const PersonMacro *source, PersonMacro *listed)
{
    if (!personality || !source || !listed)
        return nullptr;
    return replace_macro(personality, source, listed, source->step_count, source->channel_count);
}

PersonMacro *pers_macro_set_channels(Personality *personality, PersonMacro *macro, int channel_count)
{
    // An unchanged count gives back the same macro; any other count that succeeds leaves the
    // passed pointer dead.
    if (!personality || !macro || macro->channel_count == channel_count)
        return personality ? macro : nullptr;
    return replace_macro(personality, macro, macro, macro->step_count, channel_count);
}

PersonMacro *pers_macro_set_steps(Personality *personality, PersonMacro *macro, int step_count)
{
    if (!personality || !macro || macro->step_count == step_count)
        return personality ? macro : nullptr;
    return replace_macro(personality, macro, macro, step_count, macro->channel_count);
}
