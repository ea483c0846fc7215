// The show as a whole.

#include "engine/comms/exchange/handlers.h"
#include "engine/show/edits/sync.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/show_file.h"
#include "tests/console/commands.h"
#include "tests/console/console.h"
#include "tests/support/show_dump.h"

namespace
{

bool save_show(Words &words)
{
    std::string everywhere;
    words >> everywhere;
    // The followers are asked to save only after this console's own save has worked, and only by
    // the exact word "all".
    return show_save_file(show_file_name, 0) && (everywhere != "all" || comms_send_save_request(0, 0));
}

bool open_show(Words &words)
{
    std::string name;
    words >> name;
    return console_open_show(QString::fromStdString(name));
}

bool lock_console(Words &words)
{
    console_lock_state = uint16_t(next_number(words, UINT16_MAX));
    return sync_settings_changed();
}

bool dump_show(Words &words)
{
    // Reading at the end of the line leaves the string untouched, so a bare "dump" keeps "all".
    std::string what = "all";
    words >> what;
    fputs(show_dump(what).c_str(), stdout);
    return true;
}

bool print_path(Words &words)
{
    std::string name;
    words >> name;
    puts(datadir_file_path_c(name.c_str()));
    return true;
}

bool run_ticks(Words &words)
{
    // The ticks run one after another before the command returns, so whatever needs several of
    // them, such as an RDM request, can move on within one command.
    const int count = next_number(words, INT32_MAX, 1);
    for (int i = 0; i < count; ++i)
        console_tick();
    // The count becomes the result: zero ticks run nothing and count as a failure.
    return count;
}

const ConsoleCommands show_commands({
    {"load", "[FILE]", "opens another show, such as show/screen.shw; else a new one", open_show},
    {"save", "[all]", "saves the show; all: the followers save theirs too", save_show},
    {"lock", "STATE", "locks the console for who stands at it; 0 unlocks it", lock_console},
    {"dump", "[heads|items|groups|palettes|grids|cues|selection]",
     "their records, to be compared with show_dump()", dump_show},
    {"path", "NAME", "of a file in its data directory", print_path},
    {"ticks", "[COUNT]", "runs so many at once", run_ticks},
});

} // namespace
