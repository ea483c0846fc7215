/*
 * Reads and writes the record of one patched channel. Both directions go through three plain
 * structs, for the place, the values and the optional extras, and share the templates that list
 * their fields, so the order is laid down once. Reading first settles the place: the channel is
 * either updated where it stands or freed if need be and set up from its personality. Only then
 * are the other fields read, checked and copied into head_table, and a new channel joins the list
 * of heads. The channels of a head depend on its first one, which has to be read before them.
 */
#include "engine/showfile/records/head_record.h"

#include <algorithm>
#include <iterator>

#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/show/heads/head_records.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/queries.h"
#include "engine/show/programmer/programmer.h"
#include "engine/foundation/records/field_codec.h"
#include "engine/show/edits/names.h"
#include "engine/showfile/show_file.h"

namespace
{

// ---- The record as it stands in a file ----

struct HeadPlace {
    uint32_t index = 0;
    char name[HEAD_NAME_SIZE] = "";
    uint32_t chan_type = 0;
    uint16_t personality = 0;
    uint16_t offset = 0;
};

// The initial values are what a channel gets when the file is too old to have the field, so they
// matter as much as the types.
struct HeadValues {
    int16_t saved_word_1 = 0;
    uint16_t saved_word_2 = 0xffff;
    int32_t mirror_of = 0;
    uint16_t dimmer_curve = 0;
    uint32_t head_number = 0; // of older shows: see default_number
    uint16_t gel = 0;
};

// Bits of the file, kept apart from the STATE_ flags in memory; both directions translate them one
// by one. A channel that is parked and silenced is stored as 3.
enum StoredState { STORED_PARKED = 1, STORED_SILENCED = 2 };

// Data that most heads don't have. The record leaves it out when it is all empty.
struct HeadExtras {
    char label[HEAD_NAME_SIZE] = "";
    uint32_t addresses[HEAD_EXTRA_ADDRESSES] = {};
    uint16_t states = 0; // STORED_..., of which older versions read the first
    // Wider than the byte it ends up in: take_fields keeps the low 8 bits, so 0x1ff becomes 0xff.
    uint16_t saved_byte = 0;
    uint16_t external_id = 0;
    uint16_t layout_word_1 = 0;
    uint16_t layout_word_2 = 0;
    uint32_t layout_long = 0;
    uint32_t colour = 0;

    // Decides whether the writer puts out the extras at all. A new member has to be tested here
    // too, or a head with nothing but that member set would lose it on saving. A label counts as
    // empty by its first character.
    bool empty() const
    {
        return !label[0] &&
               std::count(std::begin(addresses), std::end(addresses), 0u) == std::ssize(addresses) &&
               !states && !saved_byte && !external_id && !layout_word_1 && !layout_word_2 && !layout_long &&
               !colour;
    }
};

template <typename Fields> void place_fields(Fields &fields, HeadPlace &place)
{
    fields.shortest_hex(place.index);
    fields.text(place.name);
    fields.shortest_hex(place.chan_type);
    fields.shortest_hex(place.personality);
    fields.shortest_hex(place.offset);
    fields.line_end();
}

template <typename Fields> void value_fields(Fields &fields, HeadValues &values)
{
    if (fields.since(FV_KESTO)) {
        fields.shortest_hex(values.saved_word_1);
        fields.shortest_hex(values.saved_word_2);
        fields.shortest_hex(values.mirror_of);
        fields.shortest_hex(values.dimmer_curve);
    }
    // The skip is compiled for the reader alone, as the writer never puts out the obsolete fields.
    // Without it, head_number and gel of such a file would be taken from the wrong fields.
    if constexpr (Fields::reading) {
        constexpr int obsolete_fields = 24;
        if (!fields.since(FV_KESTO_PF))
            fields.skip(obsolete_fields);
    }
    if (fields.since(FV_KESTO_SOFT)) {
        fields.shortest_hex(values.head_number);
        fields.shortest_hex(values.gel);
    }
}

template <typename Fields> void extra_fields(Fields &fields, HeadExtras &extras)
{
    fields.line_end();
    if (fields.since(FV_KESTO_EXTRA_DMX)) {
        fields.text(extras.label);
        for (uint32_t &address : extras.addresses)
            fields.shortest_hex(address);
    }
    fields.line_end();
    if (fields.since(FV_KESTO_PARK)) {
        fields.shortest_hex(extras.states);
        fields.shortest_hex(extras.saved_byte);
    }
    if (fields.since(FV_KESTO_HOOKUP))
        fields.shortest_hex(extras.external_id);
    if (fields.since(FV_KESTO_DMX_OFFSET)) {
        fields.shortest_hex(extras.layout_word_1);
        fields.shortest_hex(extras.layout_word_2);
        fields.shortest_hex(extras.layout_long);
    }
    if (fields.since(FV_KESTO_PATCH_COL_TAG))
        fields.shortest_hex(extras.colour);
}

// ---- Placing what was read ----

int refuse(const char *message)
{
    // The 0 serves int callers as their result and bool callers as false.
    rf_report_error(message);
    return 0;
}

bool is_in_place(const HeadRecord &record, const HeadPlace &place)
{
    // A channel without a personality is free and so never matches. The id is compared as the file
    // gives it, without the detour through personality_of_file.
    return record.personality && record.personality->id == place.personality &&
           record.head_offset == place.offset;
}

Personality *loaded_personality(int id)
{
    for (Personality *personality = personalities; personality; personality = personality->next)
        if (personality->id == id)
            return personality;
    return nullptr;
}

// Personalities that were loaded before keep their ids, whatever the file calls them.
Personality *personality_of_file(uint16_t id)
{
    // An id that is loaded under the same number wins over the remapping below.
    if (Personality *personality = loaded_personality(id))
        return personality;
    // The size is tested before the table is indexed, and an entry of 0 means no mapping. If the
    // mapped personality isn't loaded either, the search goes on to the generic dimmer.
    if (id < std::size(person_id_remap) && person_id_remap[id])
        if (Personality *personality = loaded_personality(person_id_remap[id]))
            return personality;
    // The test for a nonzero id keeps a record without a personality from matching a
    // generic_dimmer_file_id that is 0.
    return id && id == generic_dimmer_file_id ? loaded_personality(1) : nullptr;
}

// Sets up a channel from its personality. All checks come before the first assignment, so a
// refused record leaves head_table as it was.
bool place_record(const HeadPlace &place)
{
    Personality *personality = personality_of_file(place.personality);
    if (!personality)
        return refuse("Referenced personality not found");
    // An offset as large as the index would put the start of the head at channel 0 or wrap below
    // it: index 5 with offset 5 is refused, offset 4 gives start 1.
    if (place.offset >= personality->channel_count || place.offset >= place.index)
        return refuse("Invalid channel index in Head data");
    const uint32_t start = place.index - place.offset;
    // Tests the last channel of the whole head, not just this one. Index 12 with offset 2 and 6
    // channels starts at 10 and has to fit up to 15. The sum is done in 64 bits so that it can't
    // wrap.
    if (!chan_valid(int64_t(start) + personality->channel_count - 1))
        return refuse("Head won't fit in supported universes - ignored");
    // The first channel of a head has to be in place before the others, so the order of the
    // records in a file matters.
    if (place.offset && !head_table[start].personality)
        return refuse("Head data index for unknown Head");

    HeadRecord &record = head_table[place.index];
    const PersonChannel &channel = personality->channels[place.offset];
    record.personality = personality;
    record.head_start = start;
    record.head_offset = place.offset;
    record.home_value = channel.locate_value;
    record.default_value = channel.default_value;
    record.pers_value_c = channel.high_light;
    record.pers_value_b = channel.low_light;
    record.prog_palette = 0;
    record.prog_level = uint8_t(channel.default_value);
    // Counts heads and not channels, hence only at offset 0. At UINT16_MAX the count stays put
    // rather than wrapping to 0.
    if (!place.offset)
        personality->use_count += personality->use_count < UINT16_MAX;
    return true;
}

// The CHAN_TYPE flags that a file of this version may have.
uint32_t known_flags()
{
    if (show_file_version < FV_KESTO_24BIT)
        return 0x15ffffff;
    // Lets through one bit more than the mask above, 0x02000000.
    if (show_file_version < FV_KESTO_INT_IGNORE)
        return 0x17ffffff;
    return ~uint32_t(CHAN_USER_BLOCKED);
}

// Completes and corrects the stored flags. The record needs its personality and offset by now,
// since attribute and options are looked up through them.
uint32_t chan_type_of(const HeadRecord &record, uint32_t stored)
{
    const Personality &personality = *record.personality;
    const uint32_t attribute = personality.channels[record.head_offset].attribute;
    uint32_t type = stored;
    // A channel with neither flag becomes LTP; one that has either keeps it.
    if (!(type & (CHAN_HTP | CHAN_LTP)))
        type |= CHAN_LTP;
    if (!(type & CHAN_CLASS_MASK))
        type |= attribute_class(attribute);
    // Worked out anew from the personality, whatever the file says.
    type &= ~CHAN_RGB;
    if (attribute_is_rgb(personality, attribute))
        type |= CHAN_RGB;
    // Comes after the flags were added, so that the mask holds for those as well.
    type &= known_flags();
    if (!(personality.options & HEAD_OPTIONS_DUP))
        type &= ~CHAN_IGNORE;
    return type;
}

// Shows had no head numbers once: heads of a type count up.
uint32_t default_number(const Personality &personality)
{
    // A count of 3 gives 2, a count of 0 gives 1. For a new head place_record has raised the count
    // by then. Its later channels don't raise it again, so they get the same number if they follow
    // directly.
    return personality.use_count ? personality.use_count - 1u : 1u;
}

// Copies everything that was read into the record, for new and updated channels alike.
// record.personality has to be set, either by place_record or from before.
void take_fields(HeadRecord &record, const HeadPlace &place, const HeadValues &values,
                 const HeadExtras &extras)
{
    const Personality &personality = *record.personality;
    const PersonChannel &channel = personality.channels[place.offset];
    memcpy(record.name, place.name, sizeof record.name);
    record.chan_type = chan_type_of(record, place.chan_type);
    record.attribute = int32_t(channel.attribute);
    record.element = channel.element;
    record.part_type = uint16_t(pers_channel_part_type(&personality, place.offset));
    record.special_flags = 0;
    if (!strcmp(personality.manufacturer, "Generic") && !strcmp(personality.short_name, "Tracker"))
        record.special_flags = SPECIAL_TRACKER;

    record.saved_word_1 = values.saved_word_1;
    record.saved_word_2 = values.saved_word_2;
    // A reference to a channel that isn't valid is dropped to 0.
    record.mirror_of = chan_valid(values.mirror_of) ? values.mirror_of : 0;
    record.dimmer_curve = values.dimmer_curve;
    record.head_number = std::min<uint32_t>(values.head_number, HEAD_NUMBER_MAX);
    record.gel = values.gel;

    memcpy(record.label, extras.label, sizeof record.label);
    std::copy(std::begin(extras.addresses), std::end(extras.addresses), record.extra_address);
    // Only these two flags come from the file; the other bits of state survive an update. Clearing
    // first lets a record without them release a parked or silenced channel.
    record.state &= ~(STATE_PARKED | STATE_SILENCED);
    if (extras.states & STORED_PARKED)
        record.state |= STATE_PARKED;
    if (extras.states & STORED_SILENCED)
        record.state |= STATE_SILENCED;
    record.saved_byte = uint8_t(extras.saved_byte);
    record.external_id = extras.external_id;
    record.layout_word_1 = extras.layout_word_1;
    record.layout_word_2 = extras.layout_word_2;
    record.layout_long = extras.layout_long;
    record.colour = extras.colour;
}

} // namespace

// Returns 1 when the channel was taken over and 0 when it was left out. The place is read and
// judged first, because the remaining fields are only of use once the record has a personality.
int show_read_head(FILE *file, int replace, int update_only)
{
    FieldReader fields(file);
    HeadPlace place;
    place_fields(fields, place);
    if (!place.index)
        return refuse("Invalid channel ignored");
    if (!chan_valid(place.index))
        return refuse("Channel from out of range Universe ignored");

    if (sync_applying)
        lamp_noted(int(place.index));
    HeadRecord &record = head_table[place.index];
    const bool in_place = is_in_place(record, place);
    const bool updated = in_place && (replace || update_only);
    // No error is reported here: with update_only, a head that isn't there is simply passed over.
    if (update_only && !in_place)
        return 0;
    if (!updated) {
        if (record.personality && replace)
            patch_remove_record(int(place.index));
        // Tested again after the removal, so it also catches a channel that is still occupied,
        // besides the plain case without `replace`.
        if (record.personality)
            return refuse("Channel already in use");
        if (!place_record(place))
            return 0;
    }

    HeadValues values;
    // Needs the personality, so it can't move above place_record. A number in the file overwrites
    // it.
    values.head_number = default_number(*record.personality);
    HeadExtras extras;
    value_fields(fields, values);
    extra_fields(fields, extras);
    take_fields(record, place, values, extras);

    snprintf(load_progress_text, sizeof load_progress_text, "Loaded Head H%u %s", record.head_number,
             record.name);
    // An updated channel is in the list already and must not be inserted twice.
    if (!updated)
        head_list_insert(int(place.index));
    return 1;
}

// The record has to be patched, as its personality is used without a test.
int show_write_head(FILE *file, const HeadRecord *record)
{
    // These initialisers go by position, so they have to follow the order of the members in
    // HeadPlace and HeadValues.
    HeadPlace place = {record->index, "", record->chan_type, record->personality->id, record->head_offset};
    memcpy(place.name, record->name, sizeof place.name);
    HeadValues values = {record->saved_word_1, record->saved_word_2, record->mirror_of,
                         record->dimmer_curve, record->head_number,  record->gel};
    HeadExtras extras;
    memcpy(extras.label, record->label, sizeof extras.label);
    std::copy(std::begin(record->extra_address), std::end(record->extra_address), extras.addresses);
    extras.states = uint16_t((record->state & STATE_PARKED ? STORED_PARKED : 0) |
                             (record->state & STATE_SILENCED ? STORED_SILENCED : 0));
    extras.saved_byte = record->saved_byte;
    extras.external_id = record->external_id;
    extras.layout_word_1 = record->layout_word_1;
    extras.layout_word_2 = record->layout_word_2;
    extras.layout_long = record->layout_long;
    extras.colour = record->colour;

    FieldWriter fields(file);
    fields.put("L,");
    place_fields(fields, place);
    value_fields(fields, values);
    if (!extras.empty())
        extra_fields(fields, extras);
    // Each head is a block of lines.
    const bool last = record->head_offset + 1 == record->personality->channel_count;
    fields.put(last ? ";\n\n" : ";\n");
    return 1;
}

int show_write_all_heads(FILE *file)
{
    // The order of this list becomes the order in the file. A first channel has to come before the
    // rest of its head, or place_record refuses them on reading.
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        show_write_head(file, record);
    return 1;
}
