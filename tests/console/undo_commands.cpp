// Undo, archives and profiles.

#include "engine/console/profiles/show_profile.h"
#include "engine/foundation/host/host.h"
#include "engine/show/edits/undo.h"
#include "engine/show/programmer/command_line.h"
#include "engine/showfile/archives/extras.h"
#include "engine/showfile/archives/support.h"
#include "engine/showfile/archives/usb_backup.h"
#include "engine/showfile/show_file.h"
#include "engine/undo/actions.h"
#include "engine/undo/journal.h"
#include "tests/console/commands.h"

namespace
{

bool start_journal(Words &)
{
    undo_write_backups();
    // Whether the journal runs is seen from undo_journal after the call, and its path is printed
    // only then.
    return undo_journal && puts(undo_file_path("undo.sbk")) >= 0;
}

bool close_step(Words &words)
{
    std::string text;
    std::getline(words >> std::ws, text);
    // The description is put in place before the step closes, because the step takes it from
    // there. A text that is too long is cut to the buffer, and passing it through "%s" keeps a
    // typed percent sign from being read as a format.
    snprintf(last_action_text, sizeof last_action_text, "%s", text.c_str());
    return undo_close_step();
}

bool list_history(Words &)
{
    // The engine hands its history over line by line through this function, so it must be set
    // before undo_show_history is called. The selected line is marked with ">".
    host_list_add = [](const char *text, int, int selected) {
        return printf("%c %s\n", selected ? '>' : ' ', text);
    };
    return undo_show_history();
}

bool undo_command(Words &words)
{
    // Without a number the last step is undone; with one the show goes to that step, whichever
    // direction it lies in.
    if (!has_more(words))
        return undo_all(UNDO_REQUEST_UNDO);
    return undo_to_step(uint32_t(next_number(words, INT32_MAX)));
}

bool back_up(Words &words)
{
    std::string folder;
    words >> folder;
    const ShowBackup saved = show_save_to_folder(QString::fromStdString(folder));
    printf("%s\n%s\n", qUtf8Printable(saved.show), qUtf8Printable(saved.extras));
    // Both paths are printed, but only the one of the show decides whether the backup worked.
    return !saved.show.isEmpty();
}

bool unpack_extras(Words &words)
{
    std::string show;
    words >> show;
    bool loaded = false;
    // An empty text means that there was no error, which isn't enough: loaded must be set as well.
    // It is read after the call, as && goes from left to right.
    return extras_load_for_show(QString::fromStdString(show), 0, &loaded).isEmpty() && loaded;
}

bool make_support_archive(Words &)
{
    return support_zip_create() && puts(support_zip_path_get()) >= 0;
}

bool apply_profile(Words &words)
{
    const int universes = next_number(words, 400, 4);
    // Zero universes make the level 0 too. SetShowSettings is then not called, nothing is printed
    // and the command fails.
    const int level = universes ? next_number(words, 4, 3) : 0;
    for (const QString &line : level ? SetShowSettings(universes, level) : QStringList())
        puts(qUtf8Printable(line));
    return level;
}

const ConsoleCommands undo_commands({
    {"journal", "", "starts the undo journal, and prints its path", start_journal},
    {"step", "[TEXT]", "closes the undo step now, with this description", close_step},
    {"undo", "[STEP]", "the last step; or goes back or forth to this one", undo_command},
    {"redo", "", "what was undone last", [](Words &) { return undo_all(UNDO_REQUEST_REDO) != 0; }},
    {"history", "", "the steps of the journal", list_history},
    {"backup", "FOLDER", "saves the show and its extra files there", back_up},
    {"unpack", "SHOW", "takes the extra files of that show file", unpack_extras},
    {"support", "", "makes a support archive", make_support_archive},
    {"profile", "[UNIVERSES [LEVEL]]", "converts the show for a simplified console", apply_profile},
});

// Runs at every console tick, next to the commands that close steps by hand.
const ConsoleTick undo_tick(undo_service);

} // namespace
