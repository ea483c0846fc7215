// Storing a palette in the file of a fixture type, so that it comes along into other shows.

#include <algorithm>
#include <cstdio>
#include <span>
#include <string>
#include <strings.h>
#include <vector>

#include "engine/colour/gels.h"
#include "engine/foundation/host/host.h"
#include "engine/palettes/palette_recording.h"
#include "engine/personality/edit/edit.h"
#include "engine/personality/library/library.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/data_dir.h"

namespace
{

constexpr int head_editor_window = 11;

const HeadRecord *head_for_preset()
{
    // Presets store channels as offsets within a head, so the first selected channel has to be the
    // start of its head.
    return selected_heads && selected_heads->head_offset == 0 ? selected_heads : nullptr;
}

bool has_values(const Preset &preset, const std::vector<PresetEntry> &values)
{
    // The order counts too: the same values in another order are not equal. Differing lengths
    // aren't either.
    return std::ranges::equal(std::span(preset.entries, preset.count), values,
                              [](const PresetEntry &a, const PresetEntry &b) {
                                  return a.channel == b.channel && a.value == b.value;
                              });
}

// Whether a preset is the one to overwrite: it has the palette's name. A palette without a name overwrites
// only a nameless preset with the same values.
bool is_meant(const Preset &preset, const char *name, const std::vector<PresetEntry> &values)
{
    // Names are compared regardless of case, and only over the part that the field can hold.
    return *name ? !strncasecmp(preset.name, name, sizeof preset.name - 1)
                 : !preset.name[0] && has_values(preset, values);
}

// The first preset of the name that has the flags `required`, or else a new one.
Preset *preset_named(Personality *type, const char *name, const std::vector<PresetEntry> &values,
                     uint16_t required, uint16_t options_if_new)
{
    // After a search without a match this is the end of the list, where the new preset is added.
    // It stays null if the type has no presets yet.
    Preset *last = nullptr;
    for (Preset *preset = type->presets; preset; last = preset, preset = preset->next)
        if (is_meant(*preset, name, values) && (preset->options & required) == required)
            return preset;
    Preset *added = pers_add_preset(type, last, 0);
    // Name and options are set only on a new preset; one that was found keeps its own. If adding
    // fails, the null is passed on and set_preset_values turns it into a failure.
    if (added) {
        snprintf(added->name, sizeof added->name, "%.15s", name);
        added->options = options_if_new;
    }
    return added;
}

bool set_preset_values(Personality *type, Preset *preset, const std::vector<PresetEntry> &values)
{
    if (!preset)
        return false;
    // Works on a copy, as the preset is resized before the values go back in. Channels without a
    // new value keep theirs: a preset with offsets 0 and 2 that gets values for 2 and 3 keeps 0,
    // replaces 2 and has 3 added at its end.
    std::vector<PresetEntry> entries(preset->entries, preset->entries + preset->count);
    for (const PresetEntry &value : values) {
        const auto held = std::ranges::find(entries, value.channel, &PresetEntry::channel);
        (held == entries.end() ? entries.emplace_back() : *held) = value;
    }
    // Use the returned pointer from here on, not the one passed in. It is null if the preset
    // couldn't be resized.
    preset = pers_preset_resize(type, preset, int(entries.size()));
    if (preset)
        std::ranges::copy(entries, preset->entries);
    return preset;
}

int save_head_file(Personality *type, const char *message)
{
    // The callers have already changed the type in memory, so the window is refreshed even if
    // writing the file fails.
    host_refresh_window(head_editor_window);
    const QString name = QString::fromUtf8(pers_hed_file_name(type));
    if (name.isEmpty() || !pers_save_file(qUtf8Printable(datadir_show_file("heads/" + name)), type)) {
        cmd_report("Saving to head file failed", 1);
        return 0;
    }
    cmd_report(message, 0);
    // Reached only after the file was written; a failed save is reported and not passed on.
    sync_personality_changed(type);
    return 1;
}

} // namespace

int pal_save_to_head_file(int id)
{
    const Palette *palette = pal_by_id(id);
    const HeadRecord *head = head_for_preset();
    if (!palette || !head)
        return 0;
    std::vector<PresetEntry> values;
    for (const HeadRecord &channel : head_records(int(head->index)))
        if (const ChannelEntry *entry = pal_own_entry(palette, channel.index))
            values.push_back({channel.head_offset, entry->value});
    Personality *type = head->personality;
    // Requires no flags, so a preset of any class with this name is overwritten. The class of the
    // palette is given to a new preset only.
    Preset *preset = preset_named(type, palette->name, values, 0, PALETTE_PRESET_CLASSES[pal_type_row(id)]);
    // A palette without an icon leaves the one of the preset in place.
    if (preset && palette->icon)
        preset->icon = palette->icon;
    return set_preset_values(type, preset, values) && save_head_file(type, "Saved palette to head file");
}

int pal_save_picker_to_head_file(int gel_code)
{
    const HeadRecord *head = head_for_preset();
    // The range has to be checked before the code is narrowed to 16 bits, where 65536 would turn
    // into gel 0.
    if (!head || gel_code < 0 || gel_code > UINT16_MAX || !gel_code_exists(uint16_t(gel_code)))
        return 0;
    // A standard gel gives its name to the preset; other kinds of code are written out as text.
    const bool has_code = gel_code_decode(uint16_t(gel_code)).kind != GEL_STANDARD;
    const std::string name = has_code ? gel_code_text(uint16_t(gel_code)) : gel_find(uint16_t(gel_code)).name;
    std::vector<PresetEntry> values;
    // Takes what the programmer holds for colour, without the colour speed and without elements
    // after the first.
    for (const HeadRecord &channel : head_records(int(head->index)))
        if ((channel.state & STATE_IN_PROGRAMMER) &&
            pal_type_of_attribute(channel.attribute) == PALETTE_COLOUR &&
            channel.attribute != ATTRIB_COL_SPEED && channel.element < 2)
            values.push_back({channel.head_offset, channel.prog_level});
    Personality *type = head->personality;
    // The colour mix flags are required here, so a preset of the same name without them is left
    // alone and a new one is added beside it.
    Preset *preset = preset_named(type, name.c_str(), values, PRESET_OPTIONS_COL_MIX, PRESET_OPTIONS_COL_MIX);
    return set_preset_values(type, preset, values) &&
           save_head_file(type, "Saved Col Picker palette to head file");
}
