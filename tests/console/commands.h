#pragma once
// The test console's commands. Each area has a file of its own here, which registers what it brings:
//
//   static const ConsoleCommands lamp_commands({
//       {"strike", "NUMBER", "switches a head's lamp on", [](Words &words) { ...; return true; }},
//   });
//   static const ConsoleTick lamp_tick([] { ... });            // if it has work in every tick
//   static const ConsoleMessages lamp_messages({{type, ...}}); // if it takes further messages
//
// A command prints what it has to tell to stdout. The console ends each answer with a line "ok", or with
// "refused: " and the last error message.

#include <functional>
#include <sstream>
#include <string>
#include <vector>

#include "engine/comms/dispatch.h"

struct StageItem;
using Words = std::istream;

struct ConsoleCommand {
    const char *name;
    const char *arguments;
    const char *help;
    bool (*run)(Words &words);
};

struct ConsoleCommands {
    explicit ConsoleCommands(const std::vector<ConsoleCommand> &commands);
};

struct ConsoleTick {
    explicit ConsoleTick(void (*work)());
};

struct ConsoleMessages {
    explicit ConsoleMessages(const std::vector<CommsHandler> &handlers);
};

bool console_run(const std::string &line); // with its answer
bool console_run_quietly(const std::string &line);
void console_run_ticks();
const std::vector<CommsHandler> &console_handlers();

bool refuse(const char *reason); // gives false

// ---- What people type. Each refuses what it doesn't find, and gives 0 or null. ----

// A number from 1 to `highest`; `otherwise` when there is no further word.
int next_number(Words &words, int highest, int otherwise = 0);
int next_address(Words &words);     // 3-12 and 3.12 are channel 12 of universe 3, as is 1036
int next_head(Words &words);        // its first channel, by its number
StageItem *next_item(Words &words); // an object's name, a head's number, or "#" and an item's id
bool has_more(Words &words);
