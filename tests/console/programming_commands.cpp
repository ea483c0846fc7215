// Groups and palettes.

#include <algorithm>
#include <utility>

#include "engine/console/generate/generator_steps.h"
#include "engine/foundation/text/text.h"
#include "engine/palettes/palette_editing.h"
#include "engine/palettes/palette_recording.h"
#include "engine/show/cues/cues.h"
#include "engine/show/edits/sync.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/options.h"
#include "tests/console/commands.h"

namespace
{

// Records, deletes and applies groups, palettes and cues. The commands pass nothing to one another
// directly; they meet in the engine's selection and programmer. So key selects heads and gives
// them values, press and fx act on that selection, and record, group and palette store what is
// there at that moment, which makes the order of the lines in a script matter. Numbers count from
// 1, and 0 stands for none.
bool record_group(Words &words)
{
    const int id = next_number(words, GROUP_MAX);
    return id && group_record(id);
}

bool delete_group(Words &words)
{
    const int id = next_number(words, GROUP_MAX);
    // An unknown number gets its own message, apart from a deletion that the engine turns down.
    return group_by_id(id) ? group_delete(id) : refuse("No such group");
}

// I5, P5, C5 or B5, or just 5 for a position. 0 when it is none.
int next_palette(Words &words)
{
    constexpr std::pair<char, int> types[] = {
        {'I', PALETTE_INTENSITY}, {'P', PALETTE_POSITION}, {'C', PALETTE_COLOUR}, {'B', PALETTE_BEAM}};
    // peek leaves the character in the stream. At the line's end it matches no letter, and the
    // number is then missing too.
    const auto type = std::ranges::find(types, char((words >> std::ws).peek()), &std::pair<char, int>::first);
    if (type != std::end(types))
        words.get();
    const int number = next_number(words, PALETTE_SLOTS);
    // Type and slot are packed into one id, with slots counted from 0: C5 is PALETTE_REF,
    // PALETTE_COLOUR and 4, and a bare 5 is the same slot of the positions. PALETTE_REF keeps the
    // first slot apart from the 0 for none.
    return number ? PALETTE_REF | (type != std::end(types) ? type->second : PALETTE_POSITION) | (number - 1)
                  : 0;
}

bool record_palette(Words &words)
{
    const int id = next_palette(words);
    // The mask limits the recording to the id's own class, so C1 takes just the colours out of the
    // programmer.
    if (!id || !pal_record_entry(id, pal_class_mask(id), 0))
        return false;
    std::string name;
    // Fails when nothing follows the id, and the palette then keeps the name it has.
    if (std::getline(words >> std::ws, name)) {
        Palette *palette = pal_by_id(id);
        qstr_to_cbuf(QString::fromStdString(name), palette->name, sizeof palette->name);
        // Reported after the name is written, so that it is the new name that gets passed on.
        sync_palette_changed(palette);
    }
    return true;
}

bool delete_palette(Words &words)
{
    const int id = next_palette(words);
    // Removing all the attributes that the palette holds is what deletes it.
    return pal_by_id(id) ? pal_remove_attrs(id, pal_by_id(id)->attributes) : refuse("No such palette");
}

bool press_palette(Words &words)
{
    const int id = next_palette(words);
    return pal_by_id(id) ? pal_apply_to_selection(id, ALL_ATTRIBUTES, 0, nullptr, 0)
                         : refuse("No such palette");
}

bool run_fx(Words &words)
{
    std::string name;
    std::getline(words >> std::ws, name);
    return wave_file_load_a(name.c_str(), 0, 0);
}

bool set_group_cues(Words &words)
{
    // Without a number this is GROUP_CUES_OFF, so the bare command switches it off.
    option_group_cues = uint8_t(next_number(words, GROUP_CUES_SAFE, GROUP_CUES_OFF));
    return true;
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
    {"group-cues", "[1-4]", "what is set for groups stays with them; else with their heads", set_group_cues},
    {"palette", "PALETTE [NAME]", "records the programmer, such as: palette C1 Red; 7 is position 7",
     record_palette},
    {"unpalette", "PALETTE", "deletes it", delete_palette},
    {"press", "PALETTE", "gives it to the selection", press_palette},
    {"fx", "NAME", "runs it on the selection, such as: fx dim chase", run_fx},
});

} // namespace
