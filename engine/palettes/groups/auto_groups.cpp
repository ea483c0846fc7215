// The set of groups that the console makes on request: by gel, label, element, colour tag and universe.

#include <functional>
#include <map>
#include <set>
#include <string>
#include <strings.h>
#include <vector>

#include "engine/colour/gels.h"
#include "engine/foundation/host/host.h"
#include "engine/palettes/groups/head_filter.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/universes.h"

namespace
{

// Leaves room for the closing zero, so 15 characters.
constexpr size_t name_length = sizeof(Group::name) - 1;
// Leaves 5 of the 15 characters for what follows the name, enough for " 1>12".
constexpr size_t length_before_number = 10;

// Gives the group's id, 0 when none was made.
int record_heads_as(const std::string &name, const std::vector<uint32_t> &heads)
{
    // A group that already has the name is replaced under its own id, if it and the heads may be
    // edited. Otherwise the next free id is taken, and 0 there means that none is left.
    const int named = group_id_named(name);
    const int id = named ? named : group_next_free_id(1);
    if (!id || heads.empty() || (named && !(group_edit_allowed(id) && group_heads_allowed(heads))))
        return 0;
    Group *group = group_with_heads(id, heads);
    if (!group)
        return 0;
    group_set_name(*group, name);
    group_store(group);
    group->icon = group_auto_icon(id);
    group_changed(id);
    return id;
}

// Makes names that differ only in case count as the same, so "RED" gets a number when "Red" was
// given before.
struct LessIgnoringCase {
    bool operator()(const std::string &a, const std::string &b) const
    {
        return strcasecmp(a.c_str(), b.c_str()) < 0;
    }
};
std::set<std::string, LessIgnoringCase> names_given; // by this run

// Makes a name that this run hasn't given yet. Long names can become the same when they are cut, and the
// second group would replace the first.
std::string own_name(const std::string &wanted)
{
    std::string name = wanted.substr(0, name_length);
    // "Moving Head Spot" is cut to "Moving Head Spo". If that is taken, the name is cut further to
    // make room for the number: "Moving Head S 2", again 15 characters. The loop goes on until the
    // insertion succeeds, which also records the name.
    for (int number = 2; !names_given.insert(name).second; ++number) {
        const std::string suffix = ' ' + std::to_string(number);
        name = wanted.substr(0, name_length - suffix.size()) + suffix;
    }
    return name;
}

void make_group(const std::string &name, const std::vector<uint32_t> &heads)
{
    // Tested before own_name, so that an empty group doesn't use up a name.
    if (!heads.empty())
        record_heads_as(own_name(name), heads);
}

// Uses the shared head_filter as it stands, so the caller sets it first. The number of heads found
// so far is the position of the next one, counted from 0.
std::vector<uint32_t> filtered_heads()
{
    std::vector<uint32_t> heads;
    for (const HeadRecord *head = head_filter_first(); head; head = head_filter_nth(int(heads.size())))
        heads.push_back(head->index);
    return heads;
}

// Replaces the whole shared filter and leaves it that way, so it must not be called while another
// method steps through labels or gels.
std::vector<uint32_t> heads_patched_as(const Personality &personality)
{
    head_filter = {};
    head_filter.personality = personality.id;
    return filtered_heads();
}

std::string short_start(const char *text)
{
    return std::string(text).substr(0, length_before_number);
}

// ---- The kinds ----

std::vector<uint16_t> gels_in_use()
{
    std::vector<uint16_t> gels;
    while (head_filter_next_gel() != FILTER_ANY)
        gels.push_back(head_filter.gel);
    return gels;
}

void record_by_gel(const std::string &start, const std::vector<uint16_t> &gels)
{
    for (uint16_t gel : gels) {
        head_filter.gel = gel;
        make_group(start + " " + gel_code_text(gel), filtered_heads());
    }
    // Opens the filter to all gels again, or the caller's next step through the labels would see
    // only the last gel's heads.
    head_filter.gel = FILTER_ANY;
}

void make_dimmer_groups()
{
    head_filter = {};
    head_filter.personality = PERSON_DIMMER_ID;
    record_by_gel("Dim", gels_in_use());
    while (head_filter_next_label() > 0)
        make_group(*head_filter.label, filtered_heads());
    // A label with a single gel gets no group here, as it would mostly repeat the one made for the
    // label. This second round and the search below need the label to be open again after the last
    // step.
    while (head_filter_next_label() > 0)
        if (const std::vector<uint16_t> gels = gels_in_use(); gels.size() > 1)
            record_by_gel(*head_filter.label, gels);
    if (const HeadRecord *dimmer = head_filter_first())
        group_make_person_groups_for(dimmer->personality);
}

// The label stays whole; the type's name gives way.
std::string type_and_label(const std::string &type, const std::string &label)
{
    // With the label "Front Truss" of 11 characters, 3 are left for the type: "Spo Front Truss".
    // From 14 characters on there is no room and the label stands alone. The test comes first
    // because the subtraction would wrap around for a long label.
    const size_t room = label.size() + 1 < name_length ? name_length - 1 - label.size() : 0;
    return room ? type.substr(0, room) + " " + label : label;
}

void make_type_groups()
{
    group_make_person_groups_all();
    head_filter = {};
    while (head_filter_next_person() != FILTER_ANY) {
        // Counted before a label narrows the filter. A label that covers all heads of the type
        // would only repeat the type's group. The test for 0 also makes sure that
        // head_filter_first has a head to give.
        const int all = head_filter_count();
        if (head_filter.personality == PERSON_DIMMER_ID || !all)
            continue;
        const char *type = head_filter_first()->personality->short_name;
        while (head_filter_next_label() > 0)
            if (head_filter_count() < all)
                make_group(type_and_label(type, *head_filter.label), filtered_heads());
    }
}

void make_head_element_groups()
{
    for (const HeadRecord *head = patched_channels; head; head = head->next_patched) {
        // Lets through one channel for each head, the first of its main part, and only when the
        // head has two elements or more.
        if (head->head_offset || !(head->chan_type & CHAN_MULTI_MAIN) || head->personality->element_count < 2)
            continue;
        const HeadRecord *first = head_patched_record(head_elements_start(int(head->index)));
        if (!first)
            continue;
        group_select_element_heads(int(first->index));
        const std::string label = short_start(first->label[0] ? first->label : first->name);
        // This name doesn't go through own_name, so it is neither compared with nor added to
        // names_given.
        group_record_named((label + " " + std::to_string(first->head_number)).c_str());
    }
    // The selection served as the means of recording, so what was selected before the run is lost.
    sel_clear_all();
}

void make_type_element_groups(const Personality &personality)
{
    if (!(personality.options & HEAD_OPTIONS_ELEMENTS))
        return;
    // When the elements have a type of their own, their heads are found under that type and not
    // under the whole one.
    const auto heads =
        heads_patched_as(personality.element_person ? *personality.element_person : personality);
    const auto record_elements = [&](const std::string &suffix, int first, int last) {
        std::vector<uint32_t> chosen;
        std::copy_if(heads.begin(), heads.end(), std::back_inserter(chosen), [&](uint32_t head) {
            const int element = head_element_position(int(head)).element;
            return element >= first && element <= last;
        });
        make_group(short_start(personality.short_name) + suffix, chosen);
    };
    // Three elements give the groups 1, 2 and 3, and the loop below adds 1>2 and 1>3.
    for (int element = 1; element <= personality.element_count; ++element)
        record_elements(' ' + std::to_string(element), element, element);
    for (int last = 2; last <= personality.element_count; ++last)
        record_elements(" 1>" + std::to_string(last), 1, last);
}

void make_colour_tag_groups()
{
    head_filter = {};
    // The number counts the tags in the order in which they are found; it isn't the tag's value.
    for (int number = 1; head_filter_next_tag() != FILTER_ANY_TAG; ++number)
        make_group("Col tag " + std::to_string(number), filtered_heads());
}

void make_universe_groups(const Personality &personality)
{
    std::map<uint32_t, std::vector<uint32_t>> universes;
    // Channels count from 1: with 512 slots, channel 512 is still in universe 1 and 513 in
    // universe 2.
    for (uint32_t head : heads_patched_as(personality))
        universes[(head - 1) / UNIVERSE_SLOTS + 1].push_back(head);
    for (const auto &[universe, heads] : universes)
        make_group('U' + std::to_string(universe) + " " + personality.short_name, heads);
}

void for_types_in_use(void (*make)(const Personality &))
{
    for (const Personality *personality = personalities; personality; personality = personality->next)
        if (personality->use_count)
            make(*personality);
}

} // namespace

// The caller sets the filter. The name is passed on without a number, so a group that has it is
// replaced. Gives 0 when no group was made.
int group_record_from_filter(const char *name)
{
    return record_heads_as(name, filtered_heads());
}

void group_select_element_heads(int first)
{
    SelectionEdit edit;
    sel_clear_all();
    const Personality *whole = head_main_personality(first);
    for (int i = 0; whole && i < whole->element_count; ++i) {
        // The elements lie one behind the other, each as long as the first one's type. With 5
        // channels and a first channel of 101 they start at 101, 106 and 111. A place where no
        // head begins is passed over.
        const HeadRecord *element =
            head_patched_record(first + int64_t(i) * head_table[first].personality->channel_count);
        if (element && element->head_offset == 0)
            sel_add_head(int(element->index));
    }
}

int group_make_auto_groups(uint32_t kinds)
{
    cmd_report("Generated auto groups", 0);
    if (!head_start_count)
        return 0;
    // Names left from an earlier run would make this one add numbers and record second groups,
    // where it should replace the first ones. Within a run the order of the kinds counts, as the
    // first to ask for a name gets it without a number.
    names_given.clear();
    if (kinds & AUTO_GROUPS_DIMMERS)
        make_dimmer_groups();
    if (kinds & AUTO_GROUPS_TYPES)
        make_type_groups();
    if (kinds & AUTO_GROUPS_MULTI_HEADS)
        make_head_element_groups();
    if (kinds & AUTO_GROUPS_ELEMENTS)
        for_types_in_use(make_type_element_groups);
    if (kinds & AUTO_GROUPS_COLOUR_TAGS)
        make_colour_tag_groups();
    if (kinds & AUTO_GROUPS_UNIVERSES)
        for_types_in_use(make_universe_groups);
    // The steps above leave the shared filter narrowed to their last type or tag, so it is opened
    // again for later users.
    head_filter = {};
    group_grids_build_all(1);
    host_refresh_all();
    return 1;
}
