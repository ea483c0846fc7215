// Groups and palettes.

#include "engine/comms/sync.h"
#include "engine/cues/cues.h"
#include "engine/foundation/text/text.h"
#include "engine/palettes/groups/groups.h"
#include "engine/palettes/palette_editing.h"
#include "engine/palettes/palette_recording.h"
#include "engine/palettes/palettes.h"
#include "engine/programmer/command_line.h"
#include "tests/console/commands.h"

namespace
{

bool record_group(Words &words)
{
    const int id = next_number(words, GROUP_MAX);
    return id && group_record(id);
}

bool delete_group(Words &words)
{
    const int id = next_number(words, GROUP_MAX);
    return group_by_id(id) ? group_delete(id) : refuse("No such group");
}

// 0 when it is none.
int next_position_palette(Words &words)
{
    const int number = next_number(words, PALETTE_SLOTS);
    return number ? PALETTE_REF | PALETTE_POSITION | (number - 1) : 0;
}

bool record_palette(Words &words)
{
    const int id = next_position_palette(words);
    if (!id || !pal_record_entry(id, pal_class_mask(id), 0))
        return false;
    std::string name;
    if (std::getline(words >> std::ws, name)) {
        Palette *palette = pal_by_id(id);
        qstr_to_cbuf(QString::fromStdString(name), palette->name, sizeof palette->name);
        sync_palette_changed(palette);
    }
    return true;
}

bool delete_palette(Words &words)
{
    const int id = next_position_palette(words);
    return pal_by_id(id) ? pal_remove_attrs(id, pal_by_id(id)->attributes) : refuse("No such palette");
}

// As the keypad does on ENTER.
bool enter_line(Words &words)
{
    std::string line;
    std::getline(words >> std::ws, line);
    const bool by_group = line.starts_with('G');
    cmd_set_text(line.c_str());
    if (by_group)
        cmd_tags[0] = KEY_GROUP;
    return cmd_enter_selection();
}

bool record_cue(Words &words)
{
    const int id = next_number(words, CUE_MAX);
    return id && cue_record(id, 0);
}

const ConsoleCommands programming_commands({
    {"key", "LINE", "types it at the keypad, such as 1>4@50; G is the GROUP key", enter_line},
    {"record", "CUE", "the programmer", record_cue},
    {"group", "NUMBER", "records the selection", record_group},
    {"ungroup", "NUMBER", "deletes a group", delete_group},
    {"palette", "NUMBER [NAME]", "records the programmer's positions", record_palette},
    {"unpalette", "NUMBER", "deletes a position palette", delete_palette},
});

} // namespace
