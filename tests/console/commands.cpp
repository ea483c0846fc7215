/*
 * Keeps the commands, ticks and message handlers of the test console, runs typed lines and reads
 * their arguments. The first word picks the command, which takes the remaining words from the same
 * stream, with the next_ functions as helpers. A failure travels as false, 0 or null, while its
 * reason waits in last_error until console_run prints it; a later reason replaces an earlier one.
 */
#include "tests/console/commands.h"

#include <QtGlobal>
#include <cstdarg>
#include <cstdio>
#include <iomanip>
#include <map>

#include "engine/comms/sync/sending.h"
#include "engine/foundation/host/host.h"
#include "engine/show/items/items.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/programmer.h"
#include "tests/console/console.h"

namespace
{

// Made on first use, since the files register before main and in any order.
struct Registry {
    std::map<std::string, ConsoleCommand> commands;
    std::vector<void (*)()> ticks;
    std::vector<CommsHandler> handlers;
};

Registry &registry()
{
    static Registry all;
    return all;
}

char last_error[400];

// Serves as the engine's host_error_message too, so errors reported through that end up in
// last_error beside those of refuse. Text beyond 399 characters is cut off.
int keep_error(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(last_error, sizeof last_error, format, arguments);
    va_end(arguments);
    return 0;
}

bool list_commands(Words &)
{
    for (const auto &[name, command] : registry().commands)
        printf("%-44s %s\n", (name + ' ' + command.arguments).c_str(), command.help);
    return true;
}

const ConsoleCommands help_command({{"help", "", "this list", list_commands}});

// 0 unless it is all digits.
long long whole_number(const std::string &word)
{
    // Signs aren't digits, so -5 gives 0, as does an empty word. Too many digits give the largest
    // long long, which next_number refuses.
    return word.find_first_not_of("0123456789") == std::string::npos ? strtoll(word.c_str(), nullptr, 10) : 0;
}

// Not that of its virtual dimmer, which has the number too.
StageItem *item_of_head(long long number)
{
    for (StageItem *item = stage_items; item; item = item->next) {
        const HeadRecord *head = item->kind == ITEM_HEAD ? head_patched_record(item->head_index) : nullptr;
        if (head && head->head_number == number && !(head->state & STATE_VDIM_RECORD))
            return item;
    }
    return nullptr;
}

} // namespace

ConsoleCommands::ConsoleCommands(const std::vector<ConsoleCommand> &commands)
{
    // The registry copies the pointers, not the texts, so arguments and help must last as long as
    // the program, as literals do. A name used twice ends the program instead of leaving one
    // command out of reach.
    for (const ConsoleCommand &command : commands)
        if (!registry().commands.emplace(command.name, command).second)
            qFatal("Two commands are called %s", command.name);
}

ConsoleTick::ConsoleTick(void (*work)())
{
    registry().ticks.push_back(work);
}

ConsoleMessages::ConsoleMessages(const std::vector<CommsHandler> &handlers)
{
    registry().handlers.insert(registry().handlers.end(), handlers.begin(), handlers.end());
}

const std::vector<CommsHandler> &console_handlers()
{
    return registry().handlers;
}

void console_run_ticks()
{
    for (const auto work : registry().ticks)
        work();
}

bool console_run_quietly(const std::string &line)
{
    std::istringstream words(line);
    std::string name;
    words >> name;
    host_error_message = keep_error;
    // Replaces the reason of an earlier line, which would otherwise be printed for a command that
    // returns false without giving one.
    refuse("No reason given");
    const auto command = registry().commands.find(name);
    const bool done = command == registry().commands.end() ? refuse("Unknown command; try help")
                                                           : command->second.run(words);
    cmd_clear(); // else what it typed would name the next object
    // Whatever it changed is under way before its answer.
    sync_end_edit();
    console_send_selection();
    return done;
}

bool console_run(const std::string &line)
{
    const size_t first = line.find_first_not_of(" \t\r");
    if (first == std::string::npos || line[first] == '#')
        return true;
    const bool done = console_run_quietly(line);
    done ? printf("ok\n") : printf("refused: %s\n", last_error);
    // Into a pipe stdout is buffered, and whoever waits for the answer wouldn't see it yet.
    fflush(stdout);
    return done;
}

bool refuse(const char *reason)
{
    keep_error("%s", reason);
    return false;
}

bool has_more(Words &words)
{
    return (words >> std::ws).good();
}

int next_number(Words &words, int highest, int otherwise)
{
    std::string word;
    // The fallback has to pass the range check too: with the default of 0 a missing word is
    // refused, as is a word that isn't a number.
    const long long number = words >> word ? whole_number(word) : otherwise;
    return number >= 1 && number <= highest ? int(number) : refuse("Invalid number");
}

int next_address(Words &words)
{
    std::string word;
    words >> word;
    long universe = 0, channel = 0;
    char separator = 0, rest = 0;
    int64_t index = whole_number(word);
    // 3-12 gives (3 - 1) * 512 + 12 = 1036. The last %c catches trailing text: 3-12x fills four
    // fields, not three, so index keeps the 0 that whole_number gave.
    if (sscanf(word.c_str(), "%9ld%c%9ld%c", &universe, &separator, &channel, &rest) == 3 &&
        (separator == '-' || separator == '.') && channel >= 1 && channel <= 512)
        index = (universe - 1) * 512 + channel;
    return chan_valid(index) ? int(index) : refuse("Invalid DMX channel");
}

int next_head(Words &words)
{
    const int number = next_number(words, HEAD_NUMBER_MAX);
    const int index = number ? head_index_of(uint32_t(number)) : 0;
    return index ? index : refuse("Invalid head no");
}

StageItem *next_item(Words &words)
{
    std::string name;
    // A name with blanks has to stand in double quotes, else it ends at the first blank.
    words >> std::quoted(name);
    // Digits alone mean a head, so an object named 12 is reached by "#" and its id.
    StageItem *item = name.starts_with('#') ? item_find(uint32_t(whole_number(name.substr(1))))
                      : whole_number(name)  ? item_of_head(whole_number(name))
                                            : item_find_by_name(name.c_str());
    if (!item)
        refuse("No such item");
    return item;
}
