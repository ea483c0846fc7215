// The keypad's patch commands, and the files that the patch is read from and written to.

#include <iomanip>

#include "engine/console/commands/addressing.h"
#include "engine/console/commands/numbering.h"
#include "engine/console/export/patch_export.h"
#include "engine/console/generate/test_show.h"
#include "engine/console/import/patch_import.h"
#include "engine/console/import/usitt_import.h"
#include "engine/patch/edit/head_copies.h"
#include "engine/patch/edit/highlight.h"
#include "engine/patch/edit/morphing.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/edit/patch_commands.h"
#include "engine/patch/patching.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/settings.h"
#include "tests/console/commands.h"

namespace
{

// Runs the keypad's patch commands and the import and export of the patch from console lines. The
// engine's keypad functions take their text from its command line and their type from
// chosen_personality, so each command puts these in place with cmd_set_text and choose_type just
// before it calls them. Both are shared and hold one value at a time, which makes the order of the
// steps matter. Each helper takes its words off the line, so they must be called in the order of
// the arguments; this one gives an empty text at the line's end.
std::string next_quoted(Words &words)
{
    std::string text;
    words >> std::quoted(text);
    return text;
}

// A path from the root is taken as it stands, any other as a file in the show folder.
QByteArray next_show_file(Words &words)
{
    const QString name = QString::fromStdString(next_quoted(words));
    return (name.startsWith('/') ? name : datadir_show_file(name)).toUtf8();
}

// Leaves the path in chosen_personality_file, where choose_type and the testshow command pick it
// up.
bool locate_type(Words &words)
{
    return pers_locate_hed_file(next_quoted(words).c_str(), chosen_personality_file,
                                sizeof chosen_personality_file) ||
           refuse("No such fixture type");
}

bool choose_type(Words &words)
{
    // The single = is meant: it keeps the loaded type for the keypad functions, and a null makes
    // the command fail.
    return locate_type(words) && (chosen_personality = pers_load_file(chosen_personality_file));
}

bool patch_by_keypad(Words &words)
{
    if (!choose_type(words))
        return false;
    cmd_set_text(next_quoted(words).c_str());
    return patch_command(0, 0);
}

bool move_by_keypad(Words &words)
{
    // The scan writes into a plain array, so the vector has room for every head number first and
    // is then cut to the count found. "101>104" leaves four.
    std::vector<uint32_t> numbers(HEAD_NUMBER_MAX);
    cmd_set_text(next_quoted(words).c_str());
    numbers.resize(size_t(cmd_scan_selection(numbers.data(), HEAD_NUMBER_MAX, 1)));
    // Only now may the target replace the numbers on the command line, since they have been
    // scanned.
    cmd_set_text(next_quoted(words).c_str());
    // MOVE_ASIDE is the other choice to the MOVE_REFUSE of readdress.
    return patch_move_heads(numbers, MOVE_ASIDE) == 1;
}

bool renumber_head(Words &words)
{
    HeadRecord *head = head_patched_record(next_head(words));
    // head_number_command gets only the head; the new number waits on the command line.
    cmd_set_text(next_quoted(words).c_str());
    return head_number_command(head, 1);
}

bool clone_head(Words &words)
{
    const int head = next_head(words);
    // The address is read only if the head was found, so a bad head ends the command there.
    const int address = head ? next_address(words) : 0;
    return address && patch_clone_head(head, address);
}

bool copy_head(Words &words)
{
    const int source = next_head(words);
    const int destination = source ? next_head(words) : 0;
    return destination && patch_copy_heads(source, destination, 1);
}

bool morph_head(Words &words)
{
    const int head = next_head(words);
    // The new type isn't passed along: choose_type has to set chosen_personality before the morph.
    return head && choose_type(words) && patch_morph_heads(head, MOVE_ASIDE);
}

bool highlight_head(Words &words)
{
    // Switching off first means that a new head replaces the lit one, and that the bare command
    // just ends the highlight.
    head_highlight_off();
    if (!has_more(words))
        return true;
    const int head = next_head(words);
    head_highlight_head(head);
    return head;
}

bool import_list(Words &words)
{
    const QByteArray path = next_show_file(words);
    // The options are bits, so 6 is the 2 for updating with a 4 added. Left out, they are 0.
    uint32_t options = 0;
    words >> options;
    refuse("Can't read that file"); // unless it finds a better reason
    if (!patch_import(path, options, uint16_t(auto_palette_mode)))
        return false;
    const PatchImportAnswer &answer = patch_import_answer;
    // Filled by an import that succeeded: the remarks of the three lists come first, one to a
    // line, and the counts close the report.
    for (const auto *remarks : {&answer.left_out, &answer.displaced, &answer.likened})
        for (const std::string &remark : *remarks)
            puts(remark.c_str());
    puts(answer.counts().c_str());
    return true;
}

// testshow needs only locate_type, because test_show_generate is given the file's path and not a
// loaded type.
const ConsoleCommands patch_edit_commands({
    {"keypatch", "TYPE TEXT", "patches by the keypad's text, such as 12@2-1/20", patch_by_keypad},
    {"keymove", "NUMBERS TEXT", "moves heads, such as: keymove 101>104 3-1/20", move_by_keypad},
    {"renumber", "NUMBER NEW", "gives a head another number", renumber_head},
    {"clone", "NUMBER ADDRESS", "a new head with all that this one has", clone_head},
    {"copyhead", "FROM TO", "gives a head the programming of another", copy_head},
    {"morph", "NUMBER TYPE", "gives a head another type", morph_head},
    {"highlight", "[NUMBER]", "lights a head, or none", highlight_head},
    {"import", "FILE [OPTIONS]", "a CSV patch list; 2 updates heads, 6 also morphs them", import_list},
    {"export", "FILE", "the patch as CSV; files lie in the show folder",
     [](Words &words) -> bool { return patch_export_csv(next_show_file(words)); }},
    {"usitt", "FILE", "imports a show in USITT ASCII",
     [](Words &words) -> bool {
         return usitt_import_file(next_show_file(words), USITT_PATCH_FIRST | USITT_CUE_DATA);
     }},
    {"testshow", "TYPE", "replaces the show by one that tries the type out",
     [](Words &words) { return locate_type(words) && test_show_generate(chosen_personality_file); }},
});

} // namespace
