// The parts of a composite fixture, the cells of a multi-cell one, and the copy of a whole personality.

#include "engine/personality/edit/edit.h"

#include "engine/personality/edit/owned_array.h"
#include "engine/show/heads/personality.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

int pers_delete_multi_patch(Personality *personality, int part)
{
    return personality &&
           array_remove(personality->multi_patch, personality->multi_patch_count, part, free_multi_patch);
}

// A new part starts with the values of the part before it; at 0 it stays as alloc_multi_patch made
// it.
int pers_insert_multi_patch(Personality *personality, int part)
{
    // array_open moves the rows to a new array, so pointers into multi_patch from before the call
    // are dead afterwards.
    if (!personality || !array_open(personality->multi_patch, personality->multi_patch_count, part,
                                    alloc_multi_patch, free_multi_patch))
        return 0;
    if (part > 0)
        personality->multi_patch[part] = personality->multi_patch[part - 1];
    return 1;
}

int pers_copy_multi_patch(Personality *personality, int from, int to)
{
    return personality && array_copy_row(personality->multi_patch, personality->multi_patch_count, from, to);
}

// The records that fit the new count keep their values, and a count of 0 removes the array itself.
int pers_set_element_records(Personality *personality, int count)
{
    return personality && array_resize(personality->elements, personality->element_record_count, count,
                                       alloc_person_elements, free_person_elements);
}

int pers_copy_element_record(Personality *personality, int from, int to)
{
    return personality && array_copy_row(personality->elements, personality->element_record_count, from, to);
}

// Sizes the grid to reach the highest column and row, both counted from 0: records in columns 0 to
// 3 and rows 0 to 1 give 4 by 2. Without records the grid keeps its size and the call still
// succeeds.
int pers_matrix_from_elements(Personality *personality)
{
    if (!personality)
        return 0;
    if (!personality->element_record_count)
        return 1;
    int column = 0, row = 0;
    for (int i = 0; i < personality->element_record_count; ++i) {
        column = std::max(column, personality->elements[i].column);
        row = std::max(row, personality->elements[i].row);
    }
    // Capping at 65534 before adding 1 keeps the result within 16 bits.
    personality->matrix_width = std::min(column, UINT16_MAX - 1) + 1;
    personality->matrix_height = std::min(row, UINT16_MAX - 1) + 1;
    return 1;
}

// Copies an owned array with the constructor of its kind. False when memory runs out.
template <typename Record, typename Count, typename Allocate>
static bool copy_array(const Record *from, Count from_count, Record *&to, uint16_t &to_count,
                       Allocate allocate)
{
    // An empty array counts as copied: `to` stays null and its count 0, as pers_duplicate set
    // them.
    if (!from || !from_count)
        return true;
    to = allocate(from_count);
    if (!to)
        return false;
    std::copy_n(from, from_count, to);
    // The count is set after the rows are there, so a failed allocation leaves a null array with a
    // count of 0.
    to_count = from_count;
    return true;
}

// pers_append_preset finds the end of the list from preset_count, so `to` has to start with an
// empty list and a count of 0.
static bool copy_presets(const Personality *from, Personality *to)
{
    for (const Preset *preset = from->presets; preset; preset = preset->next)
        if (!pers_append_preset(to, preset))
            return false;
    return true;
}

static bool copy_macros(const Personality *from, Personality *to)
{
    PersonMacro *last = nullptr;
    for (const PersonMacro *macro = from->macros; macro; macro = macro->next) {
        // Adding behind the last copy keeps the order; with a null `last` the first macro goes to
        // the head.
        PersonMacro *copy = pers_add_macro(to, last, macro->step_count, macro->channel_count);
        if (!copy)
            return false;
        // Both macros have the same dimensions, so the data can go over as one block, without the
        // row by row copy of a resize.
        std::copy_n(macro->data, pers_macro_size(macro->step_count, macro->channel_count), copy->data);
        copy->icon = macro->icon;
        memcpy(copy->name, macro->name, sizeof copy->name);
        last = copy;
    }
    return true;
}

Personality *pers_duplicate(const Personality *personality)
{
    Personality *copy = personality ? alloc_person(personality->channel_count) : nullptr;
    if (!copy)
        return nullptr;
    *copy = *personality;
    // The assignment also brought the source's link, which belongs to the list that the source is
    // in.
    copy->next = nullptr;

    // The new record owns none of the arrays until each is copied, so that it can be freed at any step.
    copy->channels = nullptr;
    copy->ranges = nullptr;
    copy->presets = nullptr;
    copy->macros = nullptr;
    copy->multi_patch = nullptr;
    copy->elements = nullptr;
    copy->emitters = nullptr;
    // The counts have to go with the arrays. Adding presets and macros counts up from here, so a
    // leftover 5 would become 10 after copying 5 presets.
    copy->channel_count = copy->range_count = copy->preset_count = copy->macro_count = 0;
    copy->multi_patch_count = copy->element_record_count = copy->emitter_count = 0;

    // The chain stops at the first copy that fails, and free_person then releases what was copied
    // up to there.
    const Personality &p = *personality;
    if (copy_array(p.channels, p.channel_count, copy->channels, copy->channel_count, alloc_person_channels) &&
        copy_array(p.ranges, p.range_count, copy->ranges, copy->range_count, alloc_person_ranges) &&
        copy_array(p.multi_patch, p.multi_patch_count, copy->multi_patch, copy->multi_patch_count,
                   alloc_multi_patch) &&
        copy_array(p.elements, p.element_record_count, copy->elements, copy->element_record_count,
                   alloc_person_elements) &&
        copy_array(p.emitters, p.emitter_count, copy->emitters, copy->emitter_count, alloc_person_emitters) &&
        copy_presets(personality, copy) && copy_macros(personality, copy))
        return copy;
    free_person(copy);
    return nullptr;
}
