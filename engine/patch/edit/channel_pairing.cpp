// Which channel of one head gives its programming to which channel of a head of another type.

#include <set>
#include <vector>

#include "engine/patch/edit/channel_copies.h"
#include "engine/patch/edit/head_copies.h"
#include "engine/patch/special_heads.h"
#include "engine/show/cues/programming.h"
#include "engine/show/cues/value_conversion.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/programmer/programmer.h"

namespace
{

struct ChannelDescriptor {
    const HeadRecord *record;
    int part; // from 1; 0 = the channel belongs to no element
    int first_element;
    int element_span;
    int element; // 1 = the first of its part
};

ChannelDescriptor channel_part_info(const HeadRecord &record)
{
    const Personality *personality = record.personality;
    const int part = record.element ? chan_part(head_person_channel(record)) + 1 : 0;
    if (!part)
        return {&record, 0, 0, pers_max_element_number(personality), 0};
    // The head's element number becomes one within the part: if the part begins at element 5,
    // element 7 gives 7 - 5 + 1 = 3. That makes cells of differently built heads comparable.
    const int first = std::max(pers_first_element_of_part(personality, part), 1);
    return {&record, part, first, pers_element_span(personality, part), record.element - first + 1};
}

struct DescribedHead {
    // Needs a patched head, as the personality is dereferenced at once. patch_copy_head_data turns
    // away heads without records before it gets here.
    explicit DescribedHead(int first) : personality(*head_table[first].personality)
    {
        std::set<uint32_t> dimmers;
        for (const HeadRecord &record : head_records(first)) {
            channels.push_back(channel_part_info(record));
            if (!chan_is_fine(record.chan_type) && uint32_t(record.attribute) < PERSON_ATTRIBUTES)
                of_attribute[record.attribute] = &record;
            if (head_patched_record(record.vdim_channel))
                dimmers.insert(record.vdim_channel);
        }
        for (uint32_t dimmer : dimmers)
            channels.push_back(channel_part_info(head_table[dimmer]));
        has_dimmers = !dimmers.empty();
        several_dimmers = dimmers.size() > 1;
    }

    bool has_part(uint32_t type) const
    {
        return std::ranges::count(personality.parts, type, &PersonPart::type);
    }

    // The coarse channels that do the same as the record. An intensity or shutter in another part belongs to
    // a light beside this one, and is no cell of it. Virtual dimmers make cells of the colours.
    struct Likes {
        const HeadRecord *last;
        bool several;
    };
    Likes likes_of(const HeadRecord &record) const
    {
        // The attribute indexes two tables unchecked. copy_all has skipped targets whose attribute
        // is out of range, and same_function admits a source only with the same attribute.
        const int attribute = record.attribute;
        Likes likes = {of_attribute[attribute], personality.attribute_counts[attribute] > 1};
        const bool lights_part = attribute == ATTRIB_SHUT || (attribute == ATTRIB_INTENSITY && !has_dimmers);
        if (!lights_part || !likes.several)
            return likes;
        // Counts again within the record's own part. The first match leaves `several` false
        // because `last` was still null, and a second one makes it true.
        likes = {};
        for (const HeadRecord &other : head_records(int(record.head_start)))
            if (other.attribute == attribute && !chan_is_fine(other.chan_type) &&
                chan_part(head_person_channel(other)) == chan_part(head_person_channel(record)))
                likes = {&other, likes.last != nullptr};
        return likes;
    }

    const Personality &personality;
    std::vector<ChannelDescriptor> channels; // the head's own, then those of its virtual dimmers
    const HeadRecord *of_attribute[PERSON_ATTRIBUTES] = {}; // the last coarse channel of each
    bool has_dimmers, several_dimmers;
};

bool same_function(const HeadRecord &a, const HeadRecord &b)
{
    // XOR leaves the bits in which the two types differ, so both of these flags must agree.
    // CHAN_16BIT isn't compared, and a difference in it alone doesn't part two channels.
    return a.attribute == b.attribute && !((a.chan_type ^ b.chan_type) & (CHAN_16LO | CHAN_24BIT));
}

// Works from the target: each of its channels looks for one giver, so a source channel may serve
// several targets. `programmer` decides whether the programmer or the show is changed.
class HeadPairing
{
public:
    HeadPairing(int from, int to, bool rename, bool programmer, int element)
        : source(from), target(to), rename(rename && !source.several_dimmers && !target.several_dimmers),
          programmer(programmer), only_element(element)
    {
    }

    bool copy_all()
    {
        bool copied = false;
        for (const ChannelDescriptor &channel : target.channels)
            if (uint32_t(channel.record->attribute) < PERSON_ATTRIBUTES)
                copied |= copy_to(channel);
        return copied;
    }

private:
    // The first source channel that fits ends the search, so their order decides between equals.
    // The result says that a partner was found; in the programmer the copy itself may still be
    // skipped.
    bool copy_to(const ChannelDescriptor &to)
    {
        const HeadRecord &record = *to.record;
        // A wheel is the only colour that the head has, so the source's mixed colour means more to it.
        if (&record == target.of_attribute[ATTRIB_COL1] && !target.of_attribute[ATTRIB_CYAN] &&
            source.of_attribute[ATTRIB_CYAN])
            return copy_related(record);

        // Set when the source has this function, but in an element that doesn't fit. The channel
        // is then left alone instead of being filled from a related one.
        bool refused = false;
        for (const ChannelDescriptor &from : source.channels) {
            if (!same_function(*from.record, record) ||
                (from.record->chan_type & ~record.chan_type & CHAN_IGNORE) || !parts_agree(from, to))
                continue;
            if (!elements_agree(from, to)) {
                refused = true;
                continue;
            }
            // A later cell that was matched with another element copies the target's own first
            // cell, and needs no value map within one head. The first cell must be filled by then,
            // so it has to come earlier in target.channels.
            const bool repeats = !only_element && to.element > 1 && to.element != from.element;
            if (const HeadRecord *own = repeats ? first_element_of(to) : nullptr) {
                // This stays off for the rest of the pairing. With rename on, FX entries would
                // move from the first cell to this one, and the cells after it would find none to
                // copy.
                rename = false;
                copy(*own, record, nullptr);
            } else {
                copy(*from.record, record, head_value_map(*from.record, record).data());
            }
            return true;
        }
        return !refused && copy_related(record);
    }

    // A target outside elements takes from part types up to HEAD_FN_TYPE_MAIN_RGB, so the order of
    // those constants matters. An RGB part insists on its own type if the source has it, and
    // otherwise accepts the others. Strobe and candy parts accept their own type alone.
    bool parts_agree(const ChannelDescriptor &from, const ChannelDescriptor &to) const
    {
        const uint32_t from_type = from.record->part_type, to_type = to.record->part_type;
        if (!to.part)
            return !from.part || from_type <= HEAD_FN_TYPE_MAIN_RGB;
        if (to_type == HEAD_FN_TYPE_MAIN_RGB)
            return from_type == to_type || !source.has_part(to_type);
        return (to_type != HEAD_FN_TYPE_MAIN_STROBE && to_type != HEAD_FN_TYPE_CANDY) || from_type == to_type;
    }

    bool elements_agree(const ChannelDescriptor &from, const ChannelDescriptor &to) const
    {
        // With only_element = 3, target channels take from third elements alone. Source channels
        // outside elements have 0 here and are turned down.
        if (only_element)
            return from.element == only_element;
        const DescribedHead::Likes sources = source.likes_of(*from.record),
                                   targets = target.likes_of(*to.record);
        if (from.element == to.element) {
            // A master channel above cells isn't the same as a head's only channel.
            return to.element || !sources.last || !targets.last ||
                   !sources.last->element == !targets.last->element;
        }
        // From here on the two numbers differ. A later cell accepts such a channel only if it is
        // independent, and not where the source may have a cell of that number. A source's single
        // colour channel can thus serve an independent cell 3.
        if (to.element > 1 && (!(to.record->chan_type & CHAN_INDEPENDENT) ||
                               (sources.several && to.element <= from.element_span)))
            return false;
        if (from.element > 1)
            return false;
        const bool intensity = to.record->attribute == ATTRIB_INTENSITY;
        const bool several_targets = targets.several || (intensity && target.several_dimmers);
        // A head's only intensity takes the first cell's, or it would be dark in every cue.
        return !several_targets || !(sources.several || (intensity && source.several_dimmers));
    }

    const HeadRecord *first_element_of(const ChannelDescriptor &to) const
    {
        for (const ChannelDescriptor &other : target.channels)
            if (other.record != to.record && same_function(*other.record, *to.record) &&
                other.record->element == to.first_element)
                return other.record;
        return nullptr;
    }

    // Fills a channel that the source lacks from a related one, so that cues which set a colour or a gobo set
    // this channel, too.
    bool copy_related(const HeadRecord &to)
    {
        const auto of = [this](int attribute) { return source.of_attribute[attribute]; };
        const bool mixes = target.of_attribute[ATTRIB_CYAN];
        const HeadRecord *from = nullptr;
        bool at_default = false;
        // Fine channels match no case, so they get nothing from a related channel.
        switch (chan_is_fine(to.chan_type) ? ATTRIB_NONE : to.attribute) {
        case ATTRIB_CYAN:
        case ATTRIB_MAGENTA:
        case ATTRIB_YELLOW:
            from = of(ATTRIB_COL1);
            break;
        case ATTRIB_COL1:
            from = mixes ? nullptr : of(ATTRIB_CYAN);
            break;
        // A second wheel follows the source's mixed colour if the target can't mix. Otherwise it
        // goes to its default: with a source that has COL1 but no CYAN, what is stored for COL1
        // gives this wheel an entry at default_value.
        case ATTRIB_COL2:
            at_default = mixes || !of(ATTRIB_CYAN);
            from = of(at_default ? ATTRIB_COL1 : ATTRIB_CYAN);
            break;
        case ATTRIB_GOBO2:
        case ATTRIB_GOBO3:
            at_default = true;
            from = to.attribute == ATTRIB_GOBO3 && of(ATTRIB_GOBO2) ? of(ATTRIB_GOBO2) : of(ATTRIB_GOBO1);
            break;
        }
        ValueMap defaults;
        defaults.fill(uint8_t(to.default_value));
        if (from)
            copy(*from, to, at_default ? defaults.data() : nullptr);
        return from;
    }

    void copy(const HeadRecord &from, const HeadRecord &to, const uint8_t *map) const
    {
        if (programmer && !(from.state & STATE_IN_PROGRAMMER))
            return;
        // A dimmer of the user's is a lamp that stays, and keeps its FX.
        const bool stays = (from.state & (STATE_VDIM_RECORD | STATE_VIRTUAL)) == STATE_VDIM_RECORD;
        if (map && !programmer) {
            channel_copy_mapped(int(from.index), int(to.index), rename && !stays, map);
            return;
        }
        head_copy_channel(int(from.index), int(to.index), rename && !stays, programmer);
        // Only the programmer gets here with a map, as the show's case has returned above. The
        // level has just been copied unchanged and is now mapped in place, so the order matters.
        if (map)
            channel_remap_value(int(to.index), map, programmer);
    }

    // Both heads stand before rename because members are initialised in this order, and the
    // constructor derives rename from them.
    const DescribedHead source, target;
    bool rename;
    const bool programmer;
    const int only_element;
};

} // namespace

void head_copy_channel(int from, int to, int rename, int programmer)
{
    if (!programmer) {
        cues_copy_channel_checked(from, to, rename, 0);
    } else if (head_patched_record(from) && prog_add_channel(to)) {
        HeadRecord &record = head_table[to];
        // The source's palette isn't taken over: the new entry holds the bare level, without the
        // timing flag that the channel may have had.
        record.prog_palette = 0;
        record.state = (record.state & ~(STATE_TIMED | STATE_PROG_WORK)) | STATE_COPIED;
        record.prog_level = head_table[from].prog_level;
    }
}

// Gives 0 only when one of the heads has no records. A 1 doesn't mean that a channel found a
// partner; that result merely helps to decide whether the groups are copied head to head.
int patch_copy_head_data(int source, int destination, int rename, int programmer, int element)
{
    if (head_records(source).empty() || head_records(destination).empty())
        return 0;
    const bool copied = HeadPairing(source, destination, rename, programmer, element).copy_all();
    // A dimmer of the user's is in groups of its own, and not in its lamp's.
    const bool has_lamp_for_dimmer = std::ranges::any_of(head_records(source), [](const HeadRecord &record) {
        const HeadRecord *dimmer = head_patched_record(record.vdim_channel);
        return dimmer && !vdim_came_by_itself(*dimmer);
    });
    if (programmer)
        prog_changed();
    else if (!copied || has_lamp_for_dimmer)
        groups_copy_channel(source, destination);
    return 1;
}
