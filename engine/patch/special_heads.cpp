/*
 * Puts a head of any kind into the patch in three steps: plan_head turns it into a list of parts,
 * plan_fits checks the list and clears its channels, and place_part writes the records. Planning
 * writes no records, so a part that can't be loaded ends the call before a channel is touched.
 * patch_special_head runs the steps in that order and asks for a virtual dimmer at the end. The
 * rest finds the heads of a few known personalities for other code and turns channels into network
 * addresses.
 */
#include "engine/patch/special_heads.h"

#include <cstring>
#include <deque>
#include <string>
#include <strings.h>

#include "engine/patch/part_intensities.h"
#include "engine/patch/patching.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/items/items.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/universes.h"

int lamps_head;
std::vector<uint32_t> megapixel_layer_heads;
bool elements_same_number;
bool auto_vdim;
int pixmap_number;

// ---- Placing heads of every kind ----
// A head is first planned as a list of plain parts. When all of them fit they are placed, else none.

namespace
{

// One run of personality->channel_count channels from start. The personality is borrowed, not
// owned.
struct PlannedPart {
    Personality *personality;
    int start;
    int number;
    std::string name;
    uint32_t flags = 0;    // MULTI_HEAD and its companions
    bool has_item = false; // the part gets the head's item on the stage
};

using Plan = std::vector<PlannedPart>;

std::string numbered(const char *name, int number)
{
    return std::string(name) + ' ' + std::to_string(number);
}

// The counts come from files; their product need not fit anywhere.
bool elements_fit(int start, int elements, int channels)
{
    if (chan_valid(start) && start + int64_t(elements) * channels <= channel_count)
        return true;
    cmd_report("Can not fit head here", 1);
    return false;
}

// The elements stand back to back. Three elements of 4 channels at 101 with number 5 start at 101,
// 105 and 109 and get the numbers 5, 6 and 7, or 5 each with elements_same_number.
bool plan_repeated(Plan &plan, int start, int number, Personality *personality)
{
    // Made once from the head's own number: elements that count on to 6 and 7 are still named
    // after 5.
    const std::string name = numbered(personality->short_name, number);
    // A count of 0 still gives one element, so a plan made here is never empty.
    const int elements = std::max<int>(personality->element_count, 1);
    if (!elements_fit(start, elements, personality->channel_count))
        return false;
    for (int i = 0; i < elements; ++i) {
        const uint32_t flags = i ? CHAN_MULTI_HEAD : CHAN_MULTI_HEAD | CHAN_MULTI_FIRST | CHAN_MULTI_MAIN;
        plan.push_back({personality, start + i * personality->channel_count,
                        elements_same_number ? number : number + i, name, flags, i == 0});
    }
    return true;
}

Personality *load_element_personality(Personality &personality)
{
    char path[160];
    // The file comes first. The element that the personality already holds serves when there is no
    // path or the file doesn't load.
    Personality *element = pers_element_file_path(&personality, path) ? pers_load_file(path) : nullptr;
    if (!element)
        element = personality.element_person;
    if (!element) {
        cmd_report("Could not load extra personality", 1);
        return nullptr;
    }
    // The starts of the elements are worked out from this width, so it must be what the main
    // personality states, and not 0.
    if (!element->channel_count || element->channel_count != personality.element_channels) {
        cmd_report("Extra personality has wrong num of chans", 1);
        return nullptr;
    }
    personality.element_person = element;
    return element;
}

// With a main part of 6 channels and four elements of 3, patched at 101, the main part sits at 101
// and the elements at 107, 110, 113 and 116. With HEAD_OPTIONS_BEFORE the elements sit at 101,
// 104, 107 and 110 and the main part at 113.
bool plan_with_main_part(Plan &plan, int start, int number, Personality *personality)
{
    Personality *element = load_element_personality(*personality);
    if (!element || !elements_fit(start, personality->element_count, element->channel_count))
        return false;
    const bool elements_first = personality->options & HEAD_OPTIONS_BEFORE;
    const int elements_size = personality->element_count * element->channel_count;
    const int elements_start = elements_first ? start : start + personality->channel_count;

    // This marks the part at the lowest channel. That is the main part, or the first element when
    // the elements come first.
    const uint32_t first = CHAN_MULTI_HEAD | CHAN_MULTI_FIRST;
    // The main part is listed first even when its channels come last, so the order of the plan
    // isn't the order of the channels.
    plan.push_back({personality, elements_first ? start + elements_size : start, number,
                    personality->short_name,
                    CHAN_MULTI_MAIN | (elements_first ? uint32_t(CHAN_MULTI_HEAD) : first), true});
    // The main part has the head's own number, so the elements count from the next one.
    for (int i = 0; i < personality->element_count; ++i)
        plan.push_back({element, elements_start + i * element->channel_count,
                        elements_same_number ? number : number + i + 1, numbered(element->short_name, number),
                        elements_first && i == 0 ? first : uint32_t(CHAN_MULTI_HEAD)});
    return true;
}

// ---- Composite heads ----

Personality *load_composite_part(const MultiPatch &part)
{
    char path[160];
    if (!headidx_lookup_path(part.manufacturer, part.short_name, part.mode, path)) {
        cmd_report("Multi element Personality not found", 1);
        return nullptr;
    }
    Personality *personality = pers_load_file(path);
    // A part without channels is refused, since its channel count is what moves the start on when
    // there is no channel_step.
    if (personality && personality->channel_count)
        return personality;
    cmd_report("Multi element Personality file open error", 1);
    return nullptr;
}

// The layers of a media server are counted; its other parts keep their names.
class CompositeNames
{
public:
    // The first part with head_offset 0 is the pattern for a layer. one_name stays true only while
    // all parts share the first one's short name; then the mode has to tell them apart.
    explicit CompositeNames(const Personality &personality)
        : parts(personality.multi_patch, personality.multi_patch_count),
          media_server(!strcasecmp(personality.manufacturer, "media server"))
    {
        for (const MultiPatch &part : parts) {
            if (!layer && part.head_offset == 0)
                layer = &part;
            one_name &= !strcasecmp(part.short_name, parts[0].short_name);
        }
    }

    bool of_media_server() const { return media_server; }

    // Call this once for each planned head, in order: a layer takes the next value of the counter,
    // other parts leave it alone.
    std::string next(const MultiPatch &part, const Personality &personality)
    {
        if (!media_server)
            return personality.short_name;
        if (!layer || strcasecmp(part.short_name, layer->short_name) || strcasecmp(part.mode, layer->mode))
            return one_name ? part.mode : part.short_name;
        return counted(part, std::to_string(counter++));
    }

private:
    std::string counted(const MultiPatch &part, const std::string &number) const
    {
        // For the second layer this gives "MP Grp2", or "Layer 2" when its label contains "Layer",
        // or "L2 " and the short name. Unlike the comparisons around it, strstr minds upper and
        // lower case.
        if (one_name && !strcasecmp(part.manufacturer, "megapixel"))
            return "MP Grp" + number;
        if (strstr(one_name ? part.mode : part.short_name, "Layer"))
            return "Layer " + number;
        return one_name ? part.mode : 'L' + number + ' ' + part.short_name;
    }

    // A view of the personality's own table: this object must not outlive the personality.
    std::span<const MultiPatch> parts;
    const MultiPatch *layer = nullptr;
    bool media_server;
    bool one_name = true;
    int counter = 1;
};

// A part that may not start behind its last channel goes to the next universe.
int allowed_start(int start, const Personality &personality)
{
    // Channels count from 1 within their universe. With a start_max of 505, start 510 moves to 510
    // - 510 + 513 = 513, while 1000 is channel 488 of its universe and stays.
    const int channel = (start - 1) % 512 + 1;
    return channel > personality.start_max ? start - channel + 513 : start;
}

bool plan_composite(Plan &plan, int start, int number, Personality *composite)
{
    CompositeNames names(*composite);
    std::deque<PersonKeeper> keepers; // loading one part may unload others, which no head uses yet
    for (const MultiPatch &part : std::span(composite->multi_patch, composite->multi_patch_count)) {
        Personality *personality = load_composite_part(part);
        if (!personality)
            return false;
        keepers.emplace_back(personality);
        // The numbers begin anew for each part, while start runs on from one part to the next.
        int64_t part_number = int64_t(number) + part.head_offset;
        for (int i = 0; i < part.repeat_count; ++i) {
            // Tested for every repeat, as a row of heads may cross into the next universe midway.
            start = allowed_start(start, *personality);
            if (!chan_valid(start)) {
                cmd_report("Can not fit head here", 1);
                return false;
            }
            const int head_number = int(std::min<int64_t>(part_number, HEAD_NUMBER_MAX));
            // Each lamp of a bar gets an item on the stage; a media server's layers get none.
            plan.push_back({personality, start, head_number, names.next(part, *personality), 0,
                            !names.of_media_server()});
            // Without a step the heads follow each other directly. A step smaller than the
            // personality makes them overlap, which plan_fits refuses.
            start += part.channel_step ? part.channel_step : personality->channel_count;
            part_number += part.head_step ? part.head_step : 1;
        }
    }
    // Repeat counts of 0 can leave no parts at all, and plan_fits needs at least one.
    return !plan.empty();
}

// ---- From the plan to the patch ----

bool plan_fits(const Plan &plan)
{
    std::vector<const PlannedPart *> parts;
    for (const PlannedPart &part : plan)
        parts.push_back(&part);
    // Once sorted, comparing neighbours is enough to find any overlap. A part of 4 channels at 101
    // ends at 104, so the next one may start at 105 but not at 104.
    std::sort(parts.begin(), parts.end(),
              [](const PlannedPart *a, const PlannedPart *b) { return a->start < b->start; });
    for (size_t i = 1; i < parts.size(); ++i) {
        if (parts[i]->start < parts[i - 1]->start + parts[i - 1]->personality->channel_count) {
            cmd_messagef2(1, "Channel %i already in use by %s", parts[i]->start,
                          parts[i - 1]->personality->short_name);
            return false;
        }
    }
    // Heads moved aside for one part must not land where another part goes.
    const int first = parts.front()->start;
    const int last = parts.back()->start + parts.back()->personality->channel_count - 1;
    // All parts are tested before the first one is cleared, so an unusable slot ends this before
    // heads are moved aside.
    return std::all_of(plan.begin(), plan.end(),
                       [](const PlannedPart &part) {
                           return patch_slots_usable(part.start, part.personality->channel_count);
                       }) &&
           std::all_of(plan.begin(), plan.end(), [=](const PlannedPart &part) {
               return patch_clear_slots(part.start, part.personality->channel_count, first, last);
           });
}

bool place_part(const PlannedPart &part, bool with_item)
{
    if (!patch_place_records_checked(part.start, part.number, part.personality, part.name.c_str()))
        return false;
    // The records exist only now. The flags are added to the type that placing gave them.
    for (HeadRecord &record : head_records(part.start)) {
        record.chan_type |= part.flags;
        sync_mark_head_changed(int(record.index));
    }
    if (with_item && part.has_item && (option_visualiser & VISUALISER_AUTO_INSERT))
        item_add_for_head(uint32_t(part.start));
    return true;
}

bool plan_head(Plan &plan, int start, int number, Personality *personality)
{
    // Planning may load further personalities, which can unload one that no head uses yet.
    const PersonKeeper keeper(personality);
    // The first option that matches decides, so a personality with several of them is planned as
    // repeated before anything else.
    if (personality->options & HEAD_OPTIONS_REPEAT)
        return plan_repeated(plan, start, number, personality);
    if (personality->options & (HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER))
        return plan_with_main_part(plan, start, number, personality);
    if (personality->options & HEAD_OPTIONS_MULTI)
        return plan_composite(plan, start, number, personality);
    const std::string name = pers_is_generic_bitmap(personality) ? "PixMap" + std::to_string(pixmap_number)
                                                                 : personality->short_name;
    plan.push_back({personality, start, number, name, 0, true});
    return true;
}

} // namespace

// A colour that occurs more than once counts as a sign of several cells. With auto_vdim on, one
// red, green and blue give true, the same with an intensity false, and an intensity with four reds
// true.
bool person_wants_vdim(const Personality &personality)
{
    int colours = 0;
    bool repeated = false;
    for (int attribute = 0; attribute < PERSON_ATTRIBUTES; ++attribute) {
        if (!attribute_mixes_colour(attribute))
            continue;
        colours += personality.attribute_counts[attribute];
        repeated |= personality.attribute_counts[attribute] > 1;
    }
    if (personality.attribute_counts[ATTRIB_INTENSITY] && !repeated)
        return false;
    // The personality's own option works without auto_vdim and without counting colours.
    return (personality.options2 & HEAD_OPTIONS2_VIRTUAL_DIM) || (auto_vdim && colours);
}

// Gives 1 when all parts are placed. The virtual dimmer has no say in this: the head stays when it
// gets none.
int patch_special_head(int start, int head_number, Personality *personality, int no_item)
{
    Plan plan;
    if (!personality || !plan_head(plan, start, head_number, personality) || !plan_fits(plan))
        return 0;
    for (const PlannedPart &part : plan)
        if (!place_part(part, !no_item))
            return 0;
    // The main channel is looked up because start belongs to an element when the elements come
    // first. The 0 leaves the rebuild to the caller.
    if (person_wants_vdim(*personality))
        patch_add_vdim(head_main_index(start), 0);
    return 1;
}

// ---- Heads that other code looks for ----

namespace
{

// Looks only through the personalities in memory and ignores case. When several match, the order
// of that list decides, not the order of the names.
const Personality *find_loaded(const char *manufacturer, std::initializer_list<const char *> names)
{
    for (const Personality *personality = personalities; personality; personality = personality->next)
        if (!strcasecmp(personality->manufacturer, manufacturer))
            for (const char *name : names)
                if (!strcasecmp(personality->short_name, name))
                    return personality;
    return nullptr;
}

// Accepts the null that find_loaded may give. head_offset 0 picks one record for each head, its
// first channel.
std::vector<uint32_t> heads_of(const Personality *personality)
{
    std::vector<uint32_t> heads;
    if (!personality)
        return heads;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->personality == personality && record->head_offset == 0)
            heads.push_back(record->index);
    return heads;
}

} // namespace

void lamps_personality_check()
{
    const auto heads = heads_of(find_loaded("generic", {"rklamps"}));
    lamps_head = heads.empty() ? 0 : int(heads[0]);
}

void megapixel_layers_rebuild()
{
    // One call brings lamps_head and the layers up to date.
    lamps_personality_check();
    megapixel_layer_heads = heads_of(find_loaded("megapixel", {"layer", "group"}));
}

// ---- Network addresses ----

namespace
{

// Index 515 is channel 3 of universe 1, counted from 0. When port_address gives 4 for that
// universe, the result is 4 * 512 + 2 + 1 = 2051.
int network_address(int index, uint32_t protocols, int (*port_address)(int))
{
    if (!chan_valid(index))
        return 0;
    const int universe = (index - 1) / 512;
    // The range is tested first, as it guards the read of universe_flags.
    if (universe >= MAX_UNIVERSES || !(universe_flags[universe] & protocols))
        return 0;
    return port_address(universe) * 512 + (index - 1) % 512 + 1;
}

} // namespace

int chan_out_address(int index)
{
    return network_address(index, UF_ALL_OUTPUTS, univ_out_address);
}

int chan_in_address(int index)
{
    return network_address(index, UF_ALL_INPUTS, univ_in_address);
}
