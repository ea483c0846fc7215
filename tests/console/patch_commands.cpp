// Fixture types and the patch. The types come from the data directory's "show/heads" and its library, or are
// made from a list of channels.

#include <iomanip>
#include <map>
#include <strings.h>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/patching.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/queries.h"
#include "engine/show/items/items.h"
#include "tests/console/commands.h"

namespace
{

// Makes fixture types, finds them by name and patches, moves and lists heads. A type made by
// command_type exists only in memory, and command_patch reaches it because find_type searches the
// loaded types before the files. Commands read their words in order; a head or address that can't
// be used comes back as 0, and the later steps are then skipped. Addresses run from 1 through all
// universes and double as indexes into the head table; for display, 512 becomes 1-512 and 513
// becomes 2-1.
std::string address_text(uint32_t index)
{
    return std::to_string((index - 1) / 512 + 1) + '-' + std::to_string((index - 1) % 512 + 1);
}

// Tries the file stem of a loaded type, then the short name in any case, and only then a file. A
// type made as "led" has the stem "made_led", so the second step finds it. Of several types with
// the same short name the first in the list wins. Null when nothing fits.
Personality *find_type(const std::string &name)
{
    if (Personality *loaded = pers_find_by_stem(name.c_str()))
        return loaded;
    for (Personality *type = personalities; type; type = type->next)
        if (!strcasecmp(type->short_name, name.c_str()))
            return type;
    char path[160];
    return pers_locate_hed_file(name.c_str(), path, sizeof path) ? pers_load_file(path) : nullptr;
}

// ---- Fixture types ----

const std::map<std::string, uint32_t> channel_names = {
    {"dimmer", ATTRIB_INTENSITY}, {"pan", ATTRIB_PAN},     {"tilt", ATTRIB_TILT},   {"red", ATTRIB_CYAN},
    {"green", ATTRIB_MAGENTA},    {"blue", ATTRIB_YELLOW}, {"white", ATTRIB_WHITE}, {"amber", ATTRIB_AMBER},
    {"shutter", ATTRIB_SHUT},     {"iris", ATTRIB_IRIS},   {"zoom", ATTRIB_ZOOM},   {"focus", ATTRIB_FOCUS},
    {"wheel", ATTRIB_COL1},       {"gobo", ATTRIB_GOBO1}};

bool command_type(Words &words)
{
    std::string name, word;
    words >> name;
    // All words are checked before the type is created, so a wrong one leaves nothing half made
    // behind. Their order is the order of the DMX channels.
    std::vector<uint32_t> attributes;
    while (words >> word) {
        const auto channel = channel_names.find(word);
        if (channel == channel_names.end())
            return refuse("Unknown channel name");
        attributes.push_back(channel->second);
    }
    if (attributes.empty())
        return refuse("A type needs channels");

    const std::string stem = "made_" + name;
    uint16_t id = 0;
    Personality *type = nullptr;
    // The type gets as many channels as there are attributes, which keeps the loop below within
    // its bounds.
    if (!pers_add(stem.c_str(), &id, int(attributes.size()), false, &type, false))
        return refuse("There is such a type already");
    pers_split_file_name(type, stem.c_str());
    snprintf(type->short_name, sizeof type->short_name, "%s", name.c_str());
    // channel_names files red, green and blue under the cyan, magenta and yellow attributes. This
    // option marks them as RGB.
    type->options = HEAD_OPTIONS_RGB;
    for (size_t i = 0; i < attributes.size(); ++i)
        type->channels[i].attribute = attributes[i];
    // Comes last, because it works from the channels and options set above.
    return pers_refresh_derived(type);
}

bool command_types(Words &)
{
    for (const Personality *type = personalities; type; type = type->next)
        printf("%-30s %3i channels, %i heads\n", type->file_stem, pers_channel_count(type), type->use_count);
    return true;
}

// ---- Patch ----

bool command_patch(Words &words)
{
    std::string name;
    words >> std::quoted(name);
    Personality *type = find_type(name);
    if (!type)
        return refuse("No such fixture type");
    int start = next_address(words);
    // A start of 0 makes the number 0, and that makes the count 0, so one test of the count covers
    // all three. Left out, the number is one that patch_next_head_number offers, and the count is
    // 1.
    const int number = start ? next_number(words, HEAD_NUMBER_MAX, patch_next_head_number(1)) : 0;
    const int count = number ? next_number(words, channel_count - 1, 1) : 0;
    if (!count)
        return false;

    // Heads stand a footprint apart when that is larger than their channels. Three heads of 12
    // channels with a footprint of 16, from address 1, start at 1, 17 and 33.
    const int step = std::max<int>(pers_channel_count(type), type->patch_footprint);
    // Only the channels of the last head must fit, not its whole footprint: in that example the
    // last address is 33 + 12 - 1 = 44. The 64 bits keep a large count from overflowing.
    if (!chan_valid(start + int64_t(count - 1) * step + pers_channel_count(type) - 1))
        return refuse("Can not fit head here");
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
    // Needed after a partial success as well, since some heads may have been placed.
    rebuildDmxMap();
    return placed == count;
}

bool command_unpatch(Words &words)
{
    const int index = next_head(words);
    const bool done = index && patch_unpatch_head(index, 1);
    // Runs whether or not the head was removed; the result is kept beforehand.
    patch_rebuild_if_changed();
    return done;
}

bool command_readdress(Words &words)
{
    const int index = next_head(words);
    const int destination = index ? next_address(words) : 0;
    // The move starts from the head's first index. With MOVE_REFUSE, only an answer of 1 counts as
    // done.
    return destination && patch_move_head(head_start_index(index), destination, MOVE_REFUSE) == 1;
}

void print_head(int index)
{
    char number[HEAD_NUMBER_TEXT_SIZE];
    head_number_text(index, number, 0);
    const HeadRecord &head = head_table[index];
    // The last address is included: three channels from 2-1 are shown as 2-1 to 2-3.
    const int last = index + head.personality->channel_count - 1;
    printf("%6s  %-15s %7s to %-7s %s", number, head.name, address_text(uint32_t(index)).c_str(),
           address_text(uint32_t(last)).c_str(), head.personality->file_stem);
    if (const int dimmer = head_vdim_channel(index))
        printf(", dimmer at %s", address_text(uint32_t(dimmer)).c_str());
    if (head.state & STATE_SHARED_NUMBER)
        printf(", shares its number");
    putchar('\n');
}

bool command_find(Words &words)
{
    const int index = next_head(words);
    if (index)
        print_head(index);
    return index;
}

bool command_list(Words &)
{
    // Records of virtual dimmers are left out here, because print_head names the dimmer on its
    // head's own line.
    for (int i = 0; i < head_start_count; ++i)
        if (!(head_table[head_start_order[i]].state & STATE_VDIM_RECORD))
            print_head(int(head_start_order[i]));
    // The command's success is what checkPatch answers about the patch, not whether a head was
    // printed.
    return checkPatch();
}

const ConsoleCommands patch_commands({
    {"type", "NAME CHANNEL...", "makes a fixture type, such as: type led red green blue", command_type},
    {"types", "", "the types that are loaded", command_types},
    {"patch", "TYPE ADDRESS [NUMBER [COUNT]]",
     "a type with blanks stands in quotes; addresses are 2-101 or 613", command_patch},
    {"unpatch", "NUMBER", "with whatever is programmed for it", command_unpatch},
    {"readdress", "NUMBER ADDRESS", "to another DMX address", command_readdress},
    {"find", "NUMBER", "a head's name, addresses and type", command_find},
    {"list", "", "the heads, and what is wrong with them", command_list},
});

} // namespace
