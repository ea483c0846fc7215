// patch_console [DATA_DIRECTORY]   patches heads and hangs them on the stage, by commands on standard input
//
// The fixture types come from the data directory's "show/heads" and its library, or are made from a list of
// channels. "help" lists the commands. The exit status is 1 when a command was refused.
#include <QCoreApplication>
#include <QDir>
#include <cmath>
#include <cstdarg>
#include <iomanip>
#include <iostream>
#include <map>
#include <sstream>
#include <strings.h>
#include <unistd.h>

#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/show_tables.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/items/catalogue.h"
#include "engine/patch/items/placement.h"
#include "engine/patch/patching.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/personality/library/queries.h"
#include "engine/programmer/programmer.h"
#include "engine/showfile/data_dir.h"
#include "engine/showfile/options.h"

namespace
{

// Set by run() when a command returns false and cleared nowhere, so one refusal makes the exit
// status 1 even if later commands succeed.
bool any_refused;

// The result is false so that a command can report and give up in one return statement. The reason
// goes through "%s", so a percent sign in it is not taken for a format.
bool refuse(const char *reason)
{
    host_error_message("%s", reason);
    return false;
}

// ---- What people type ----

// 3-12 and 3.12 are channel 12 of universe 3, 1036 is the same as a channel index. 0 = not a valid one.
int parse_address(const std::string &text)
{
    // A lone number lands in `universe`, although it is then a channel index. `rest` is there to
    // catch anything typed behind a complete address.
    long universe = 1, channel = 0;
    char separator = 0, rest = 0;
    // The count tells the forms apart: 1 for "1036", 3 for "3-12", 4 for "3-12x", which is
    // refused. Nine digits at most keep the numbers within a long; a tenth digit falls into
    // `separator` and fails there.
    const int fields = sscanf(text.c_str(), "%9ld%c%9ld%c", &universe, &separator, &channel, &rest);
    if (fields == 1)
        return chan_valid(universe) ? int(universe) : 0;
    const bool sound = fields == 3 && (separator == '-' || separator == '.') && universe >= 1 &&
                       channel >= 1 && channel <= 512;
    // 3-12 becomes 2 * 512 + 12 = 1036. It is worked out in 64 bits, as a universe of nine digits
    // times 512 would overflow an int before chan_valid could refuse it.
    const int64_t index = (int64_t(universe) - 1) * 512 + channel;
    return sound && chan_valid(index) ? int(index) : 0;
}

// The next word as a number from 1 to `highest`; `otherwise` when there is no word, 0 when it is no such
// number.
int parse_number(std::istream &words, int highest, int otherwise)
{
    std::string word;
    if (!(words >> word))
        return otherwise;
    // Words with a sign or a letter, such as "-5" or "3x", count as 0. strtoll stops at its
    // largest value when there are too many digits, so those fail the comparison with `highest` as
    // well. `otherwise` is returned unchecked.
    const long long number =
        word.find_first_not_of("0123456789") == std::string::npos ? strtoll(word.c_str(), nullptr, 10) : 0;
    return number <= highest ? int(number) : 0;
}

// The reverse of parse_address. Indexes start at 1, so 1 is taken off before dividing: 1036 gives
// 1035 / 512 + 1 = 3 and 1035 % 512 + 1 = 12, and 512 stays 1-512. An index of 0 would wrap round.
std::string address_text(uint32_t index)
{
    return std::to_string((index - 1) / 512 + 1) + '-' + std::to_string((index - 1) % 512 + 1);
}

// Types in memory come first, by file stem and then by short name; a file is looked for and loaded
// only when both fail.
Personality *find_type(const std::string &name)
{
    if (Personality *loaded = pers_find_by_stem(name.c_str()))
        return loaded;
    // This is how "patch led" finds a type made by "type led ...", whose stem is "made_led". Case
    // doesn't matter, and the first match in the list wins.
    for (Personality *type = personalities; type; type = type->next)
        if (!strcasecmp(type->short_name, name.c_str()))
            return type;
    char path[160];
    return pers_locate_hed_file(name.c_str(), path, sizeof path) ? pers_load_file(path) : nullptr;
}

// Gives the head's index, or 0 after it has reported the refusal itself, so callers only pass the
// failure on. A missing number is refused like a wrong one.
int find_head(std::istream &words)
{
    const int number = parse_number(words, HEAD_NUMBER_MAX, 0);
    const int index = number ? head_index_of(uint32_t(number)) : 0;
    if (!index)
        refuse("Invalid head no");
    return index;
}

// Reports a failure itself, as find_head does. It takes an item of whatever kind, so callers that
// want a truss rely on the name typed.
StageItem *find_object(std::istream &words)
{
    std::string name;
    words >> name;
    StageItem *object = item_find_by_name(name.c_str());
    if (!object)
        refuse("No object of this name");
    return object;
}

// Not that of its virtual dimmer, which has the number too.
StageItem *find_head_item(uint32_t number)
{
    // Where heads share a number, the first one in the item list is taken.
    for (StageItem *item = stage_items; item; item = item->next) {
        const HeadRecord *head = item->kind == ITEM_HEAD ? head_patched_record(item->head_index) : nullptr;
        if (head && head->head_number == number && !(head->state & STATE_VDIM_RECORD))
            return item;
    }
    return nullptr;
}

// ---- Fixture types ----

const std::map<std::string, uint32_t> channel_names = {
    {"dimmer", ATTRIB_INTENSITY}, {"pan", ATTRIB_PAN},     {"tilt", ATTRIB_TILT},   {"red", ATTRIB_CYAN},
    {"green", ATTRIB_MAGENTA},    {"blue", ATTRIB_YELLOW}, {"white", ATTRIB_WHITE}, {"amber", ATTRIB_AMBER},
    {"shutter", ATTRIB_SHUT},     {"iris", ATTRIB_IRIS},   {"zoom", ATTRIB_ZOOM},   {"focus", ATTRIB_FOCUS},
    {"wheel", ATTRIB_COL1},       {"gobo", ATTRIB_GOBO1}};

// The channel names are all checked before pers_add is called, so a misspelt one leaves no
// half-made type behind.
bool command_type(std::istream &words)
{
    std::string name, word;
    words >> name;
    std::vector<uint32_t> attributes;
    while (words >> word) {
        const auto channel = channel_names.find(word);
        if (channel == channel_names.end())
            return refuse("Unknown channel name");
        attributes.push_back(channel->second);
    }
    if (attributes.empty())
        return refuse("A type needs channels");

    // The prefix goes into the stem only; the short name stays as typed, and find_type accepts
    // either.
    const std::string stem = "made_" + name;
    uint16_t id = 0;
    Personality *type = nullptr;
    if (!pers_add(stem.c_str(), &id, int(attributes.size()), false, &type, false))
        return refuse("There is such a type already");
    pers_split_file_name(type, stem.c_str());
    snprintf(type->short_name, sizeof type->short_name, "%s", name.c_str());
    // Set for each made type, with colours or without. channel_names gives red, green and blue the
    // attributes of cyan, magenta and yellow.
    type->options = HEAD_OPTIONS_RGB;
    // The order typed is the order of the channels: "type led red green blue" puts red into
    // channels[0].
    for (size_t i = 0; i < attributes.size(); ++i)
        type->channels[i].attribute = attributes[i];
    // Comes last, when the names, options and channels are in place; its result decides whether
    // the command succeeded.
    return pers_refresh_derived(type);
}

bool command_types(std::istream &)
{
    for (const Personality *type = personalities; type; type = type->next)
        printf("%-30s %3i channels, %i heads\n", type->file_stem, pers_channel_count(type), type->use_count);
    return true;
}

// ---- Patch ----

bool command_patch(std::istream &words)
{
    // std::quoted takes a plain word or one in quotes, so `patch "My lamp" 2-101 5 3` reads the
    // blank as part of the name.
    std::string name, address;
    words >> std::quoted(name) >> address;
    Personality *type = find_type(name);
    if (!type)
        return refuse("No such fixture type");
    int start = parse_address(address);
    if (!start)
        return refuse("Invalid DMX channel");
    // Without a number the patch proposes one. A count can only follow a number, as the words are
    // read in order.
    const int number = parse_number(words, HEAD_NUMBER_MAX, patch_next_head_number(1));
    if (!number)
        return refuse("Invalid head no");
    const int count = parse_number(words, channel_count - 1, 1);
    if (!count)
        return refuse("Heads greater than number of channels");

    // The distance between two heads is the larger of both sizes, so that neither the channels nor
    // the footprint of one reach into the next.
    const int step = std::max<int>(pers_channel_count(type), type->patch_footprint);
    // The last head needs room for its channels, not for a whole step. Three heads of 3 channels
    // with a step of 3 from 2-101 (613) end at 613 + 2 * 3 + 3 - 1 = 621, which is 2-109. 64 bits
    // keep a large count from overflowing.
    if (!chan_valid(start + int64_t(count - 1) * step + pers_channel_count(type) - 1))
        return refuse("Can not fit head here");
    // The heads are numbered one after the other, so checking the last number covers them all.
    if (int64_t(number) + count - 1 > HEAD_NUMBER_MAX)
        return refuse("Invalid head no");

    item_place_init(count, 20);
    int placed = 0;
    // Stops at the first head that can't be placed. Those before it stay patched, though the
    // command then counts as refused.
    while (placed < count && patch_place_head(start, type, number + placed)) {
        start += step;
        ++placed;
    }
    // Once for the whole batch, and also after an early stop, so that the map includes the heads
    // that were placed.
    rebuildDmxMap();
    return placed == count;
}

bool command_unpatch(std::istream &words)
{
    const int index = find_head(words);
    // Index 0 never reaches patch_unpatch_head, because && stops at it.
    const bool done = index && patch_unpatch_head(index, 0);
    patch_rebuild_if_changed();
    return done;
}

bool command_move(std::istream &words)
{
    const int index = find_head(words);
    std::string address;
    words >> address;
    const int destination = parse_address(address);
    // Asked only when the head was found; find_head has already reported the other case, and one
    // command should give one message.
    if (index && !destination)
        return refuse("Invalid DMX channel");
    // The move starts from the head's first channel, whichever index the number led to. Only a
    // result of 1 is a success.
    return index && patch_move_head(head_start_index(index), destination, MOVE_REFUSE) == 1;
}

// Expects the first channel of a patched head, as it reads the personality without a check and
// counts the last channel from there: 3 channels from 2-101 run to 2-103.
void print_head(int index)
{
    char number[HEAD_NUMBER_TEXT_SIZE];
    head_number_text(index, number, 0);
    const HeadRecord &head = head_table[index];
    const int last = index + head.personality->channel_count - 1;
    printf("%6s  %-15s %7s to %-7s %s", number, head.name, address_text(uint32_t(index)).c_str(),
           address_text(uint32_t(last)).c_str(), head.personality->file_stem);
    if (const int dimmer = head_vdim_channel(index))
        printf(", dimmer at %s", address_text(uint32_t(dimmer)).c_str());
    if (head.state & STATE_SHARED_NUMBER)
        printf(", shares its number");
    putchar('\n');
}

bool command_find(std::istream &words)
{
    const int index = find_head(words);
    if (index)
        print_head(index);
    return index;
}

bool command_list(std::istream &)
{
    // Virtual dimmers have records of their own among the starts; they are left out because
    // print_head names them with their head.
    for (int i = 0; i < head_start_count; ++i)
        if (!(head_table[head_start_order[i]].state & STATE_VDIM_RECORD))
            print_head(int(head_start_order[i]));
    // The check's result is the command's, so listing a patch that fails it makes the exit status
    // 1.
    return checkPatch();
}

// ---- Stage ----

bool command_truss(std::istream &words)
{
    std::string name;
    words >> name;
    // Both stay 0 when they are left out: the truss then keeps the length it was created with and
    // is straight.
    float length = 0, arc = 0;
    words >> length >> arc;
    // hang and turn find a truss by its name alone, so a second item with the same one could not
    // be told apart.
    if (name.empty() || item_find_by_name(name.c_str()))
        return refuse("A truss needs a name of its own");
    StageItem *truss = item_find(
        item_add_object(ITEM_TRUSS, arc ? ITEM_CODE_CURVED_TRUSS : ITEM_CODE_STRAIGHT_TRUSS, name.c_str()));
    if (!truss)
        return refuse("No room for another item");
    if (length > 0)
        truss->length = length;
    truss->param_1 = arc;
    truss->y = 6;
    return true;
}

bool command_hang(std::istream &words)
{
    const StageItem *truss = find_object(words);
    if (!truss)
        return false;
    // Gathered before anything is hung: a wrong number then changes nothing, and item_hang_on
    // needs the total to spread them.
    std::vector<StageItem *> heads;
    for (uint32_t number; words >> number;) {
        StageItem *head = find_head_item(number);
        if (!head)
            return refuse("Invalid head no");
        heads.push_back(head);
    }
    // Each head gets its place and the total, so four heads are 0 to 3 of 4. If one is refused,
    // those before it keep hanging.
    for (size_t i = 0; i < heads.size(); ++i)
        if (!item_hang_on(heads[i], truss->id, int(i), int(heads.size()), 0))
            return refuse("Heads can't hang there");
    return !heads.empty();
}

bool command_turn(std::istream &words)
{
    StageItem *object = find_object(words);
    float angle = 0;
    words >> angle;
    return object && item_rotate_group(object, 1, 0, angle, 0);
}

bool command_stage(std::istream &)
{
    for (const StageItem *item = stage_items; item; item = item->next) {
        // Items that aren't heads get a blank number, which keeps the columns in line.
        const std::string number = item->kind == ITEM_HEAD ? std::to_string(item->head_number) : "";
        printf("%6s  %-15s at %7.2f %7.2f %7.2f   turned %7.1f %7.1f %7.1f\n", number.c_str(),
               item_label(item->id), double(item->x), double(item->y), double(item->z), double(item->pitch),
               double(item->yaw), double(item->roll));
    }
    return true;
}

// ---- Commands ----

bool command_help(std::istream &);

// One row of the command table. `run` gets the stream behind the command's name and returns false
// when it refused.
struct Command {
    const char *name;
    bool (*run)(std::istream &words);
    const char *help;
};

// A new command needs a function and a row here. help prints the rows in this order, and
// command_help is declared ahead because the table and that function refer to each other.
const Command commands[] = {
    {"type", command_type,
     "NAME CHANNEL...            make a fixture type, such as: type led red green blue"},
    {"types", command_types, "                          the types that are loaded"},
    {"patch", command_patch,
     "TYPE ADDRESS [NUMBER [COUNT]]   a type with blanks stands in quotes; addresses are 2-101 or 613"},
    {"find", command_find, "NUMBER"},
    {"unpatch", command_unpatch, "NUMBER"},
    {"move", command_move, "NUMBER ADDRESS"},
    {"list", command_list, "                           the heads, and what is wrong with them"},
    {"truss", command_truss, "NAME [LENGTH [ARC]]       metres, degrees"},
    {"hang", command_hang, "TRUSS NUMBER...            spreads heads along it"},
    {"turn", command_turn, "TRUSS DEGREES              with what hangs on it"},
    {"stage", command_stage, "                          where everything is"},
    {"help", command_help, ""},
};

bool command_help(std::istream &)
{
    for (const Command &command : commands)
        printf("%s %s\n", command.name, command.help);
    return true;
}

// Blank lines and those that start with # are skipped without touching the exit status, so a
// script can have remarks.
void run(const std::string &line)
{
    std::istringstream words(line);
    std::string name;
    if (!(words >> name) || name[0] == '#')
        return;
    for (const Command &command : commands) {
        if (name == command.name) {
            // Unlike ||, |= always evaluates its right side, so commands still run after an
            // earlier refusal.
            any_refused |= !command.run(words);
            return;
        }
    }
    any_refused |= !refuse("Unknown command; try help");
}

// Adds the line end, which the messages come without. The caller starts and ends the argument
// list.
void print_message(FILE *file, const char *format, va_list arguments)
{
    vfprintf(file, format, arguments);
    fputc('\n', file);
}

} // namespace

static int print_error(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    print_message(stderr, format, arguments);
    va_end(arguments);
    return 0;
}

static int print_info(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    print_message(stdout, format, arguments);
    va_end(arguments);
    return 0;
}

int main(int argc, char **argv)
{
    // Set before the engine is started, so that its first messages already reach the terminal.
    host_error_message = print_error;
    host_info_message = print_info;
    QCoreApplication application(argc, argv);
    // Has to follow QCoreApplication, which takes over the user's locale on Unix; decimal commas
    // would otherwise get into numbers that are printed or parsed.
    setlocale(LC_ALL, "C");
    datadir_use(argc > 1 ? QDir(argv[1]).absolutePath() : QDir::currentPath());
    engine_set_universes(400);
    prog_memory_init();
    headidx_generate_default();
    option_visualiser = VISUALISER_AUTO_INSERT;

    // A prompt appears only for a person at a terminal, not in the output of a piped script.
    const bool interactive = isatty(STDIN_FILENO);
    std::string line;
    // The comma makes std::getline the condition, after the prompt was printed and flushed; end of
    // input ends the loop.
    while ((interactive ? printf("> "), fflush(stdout) : 0), std::getline(std::cin, line))
        run(line);
    return any_refused;
}
