/*
 * Finds, adds, copies, resizes and deletes the presets in a personality's linked list and keeps
 * preset_count in step with it. The number of entries is fixed when a preset is allocated, so
 * another size means a new preset that takes over the old one's link before the old one is freed.
 * Callers therefore have to go on with the returned pointer. When an adding or replacing call
 * returns null, the list is as it was.
 */
#include "engine/personality/edit/edit.h"

#include "engine/colour/gels.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/edit/linked_list.h"
#include "engine/show/heads/personality.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <strings.h>

Preset *pers_preset_at(const Personality *personality, int n)
{
    return personality ? list_at(personality->presets, n) : nullptr;
}

Preset *pers_add_preset(Personality *personality, Preset *after, int entry_count)
{
    if (!personality || entry_count < 0 || entry_count > UINT16_MAX ||
        personality->preset_count == UINT16_MAX)
        return nullptr;
    Preset **link = list_link_behind(personality->presets, after);
    Preset *preset = link ? alloc_preset(entry_count) : nullptr;
    if (!preset)
        return nullptr;
    list_insert(link, preset);
    ++personality->preset_count;
    return preset;
}

static void copy_entries(const Preset *from, Preset *to)
{
    std::copy_n(from->entries, std::min(from->count, to->count), to->entries);
}

// The entry count stays out of this, because the new preset may have a different size.
static void copy_header(const Preset *from, Preset *to)
{
    to->options = from->options;
    to->icon = from->icon;
    memcpy(to->name, from->name, sizeof to->name);
}

Preset *pers_append_preset(Personality *personality, const Preset *source)
{
    // Both arguments must be set. In an empty list the index is -1, which finds no preset, and the
    // new one then goes first.
    Preset *last = pers_preset_at(personality, personality->preset_count - 1);
    Preset *preset = pers_add_preset(personality, last, source->count);
    if (preset) {
        copy_header(source, preset);
        copy_entries(source, preset);
    }
    return preset;
}

// Makes a preset at place n. At 0 it gets one entry and the colour option; further on it gets the
// entries of preset n - 1, but not its name, icon or options. Null when there is no preset n - 1.
Preset *pers_new_preset(Personality *personality, int n)
{
    if (n == 0) {
        Preset *preset = pers_add_preset(personality, nullptr, 1);
        if (preset)
            preset->options = PRESET_OPTIONS_COLOUR;
        return preset;
    }
    Preset *source = pers_preset_at(personality, n - 1);
    Preset *preset = source ? pers_add_preset(personality, source, source->count) : nullptr;
    if (preset)
        copy_entries(source, preset);
    return preset;
}

// Puts a copy of `source` with `entry_count` entries in the place of `listed`.
static Preset *replace_preset(Personality *personality, const Preset *source, Preset *listed, int entry_count)
{
    if (!personality || !source || !listed || entry_count < 0 || entry_count > UINT16_MAX)
        return nullptr;
    Preset **link = list_link_to(personality->presets, listed);
    Preset *preset = link ? alloc_preset(entry_count) : nullptr;
    if (!preset)
        return nullptr;
    copy_header(source, preset);
    copy_entries(source, preset);
    // A resize passes the same preset as `source` and `listed`, so it may be freed only after the
    // copying.
    free_preset(list_replace(link, preset));
    return preset;
}

Preset *pers_preset_resize(Personality *personality, Preset *preset, int entry_count)
{
    return replace_preset(personality, preset, preset, entry_count);
}

// Keeps the preset, and pointers to it, when it already has this size, whereas pers_preset_resize
// makes a new one even then.
Preset *pers_preset_set_size(Personality *personality, Preset *preset, int entry_count)
{
    if (preset && preset->count == entry_count)
        return preset;
    return pers_preset_resize(personality, preset, entry_count);
}

Preset *pers_replace_preset(Personality *personality, const Preset *source, Preset *listed)
{
    // The 0 just avoids reading a null source, which replace_preset then refuses.
    return replace_preset(personality, source, listed, source ? source->count : 0);
}

int pers_delete_preset(Personality *personality, Preset *preset)
{
    Preset **link = personality && preset ? list_link_to(personality->presets, preset) : nullptr;
    if (!link)
        return 0;
    *link = preset->next;
    free_preset(preset);
    --personality->preset_count;
    return 1;
}

// Returns the first colour mix preset that is named after the gel, either by its code as text or
// by the gel's name, ignoring case.
Preset *pers_gel_preset_find(const Personality *personality, int gel_code)
{
    if (!personality || gel_code < 0 || gel_code > UINT16_MAX || !gel_code_exists(gel_code))
        return nullptr;
    const std::string text = gel_code_text(gel_code);
    // For other kinds the name stays empty and is left out of the comparison, as it would match
    // presets without a name.
    const char *name = gel_code_decode(gel_code).kind == 0 ? gel_find(gel_code).name : "";
    for (Preset *preset = personality->presets; preset; preset = preset->next)
        if (preset->options & PRESET_OPTIONS_COL_MIX &&
            (!strcasecmp(preset->name, text.c_str()) || (*name && !strcasecmp(preset->name, name))))
            return preset;
    return nullptr;
}
