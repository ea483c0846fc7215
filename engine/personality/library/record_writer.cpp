/*
 * Writes personalities as text records that PersonReader can read back. Header, channel list and
 * remaining fields go through the same field functions as on the reading side, and the methods
 * here write the parts that are stored in another shape than they have in memory. Such a method
 * and its namesake in the reader must agree on the order of fields, on the counts and on when a
 * table is left out, because nothing in the record names its fields.
 */
#include <algorithm>
#include <span>

#include "engine/personality/library/person_fields.h"

#include "engine/foundation/text/identifiers.h"

// A personality file is stored scrambled, which keeps only ASCII, so every text is escaped.
void PersonWriter::text(const char *field)
{
    put("\"");
    put(rf_quote_ascii(field));
    put("\",");
}

void PersonWriter::padded(int32_t field)
{
    // 255 becomes six spaces, "ff" and a comma. With eight digits, the comma and the final zero it
    // takes 10 of the 16 bytes; a negative number uses all eight digits.
    char digits[16];
    snprintf(digits, sizeof digits, "%8x,", uint32_t(field));
    put(digits);
}

// Only the values that are set.
void PersonWriter::locate_values(const Personality &person)
{
    const std::span channels(person.channels, person.channel_count);
    const auto is_set = [](const PersonChannel &channel) { return channel.locate_value & PERSON_VALUE_SET; };
    // The count has to come first, since the reader goes by it.
    hex(uint16_t(std::count_if(channels.begin(), channels.end(), is_set)));
    for (const PersonChannel &channel : channels)
        if (is_set(channel)) {
            // The index is the distance from the start of the array, so the loop must go over
            // references and not copies.
            hex(uint16_t(&channel - person.channels));
            // The set bit isn't stored; being listed says as much, and the reader puts the bit
            // back.
            word_hex(channel.locate_value & 0xff);
        }
    line_end();
}

// No count is written here. The reader goes by preset_count from earlier in the record, which
// therefore must equal the length of the list.
void PersonWriter::presets(const Personality &person)
{
    for (const Preset *preset = person.presets; preset; preset = preset->next) {
        preset_fields(*this, *preset);
        for (int i = 0; i < preset->count; ++i)
            preset_entry_fields(*this, preset->entries[i]);
        line_end();
    }
}

// As with the presets, the reader depends on macro_count being the length of this list.
void PersonWriter::macros(const Personality &person)
{
    for (const PersonMacro *macro = person.macros; macro; macro = macro->next) {
        text(macro->name);
        hex(macro->step_count, 2);
        line_end();
        hex(macro->channel_count, 2);
        // One more than the channels, for the layout of the text. With 3 channels a row is 4
        // values and the line breaks fall before values 3, 7 and 11. The reader goes by the size
        // alone.
        const uint32_t row = macro->channel_count + 1u;
        const uint32_t size = pers_macro_size(macro->step_count, macro->channel_count);
        for (uint32_t i = 0; i < size; ++i) {
            if ((i + 1) % row == 0)
                line_end();
            hex(macro->data[i], 2);
        }
    }
}

// Must walk the same list in the same order as macros(), because the icons carry no number.
void PersonWriter::macro_icons(const Personality &person)
{
    for (const PersonMacro *macro = person.macros; macro; macro = macro->next)
        hex(macro->icon);
}

void PersonWriter::linked_ranges(const Personality &person)
{
    const std::span ranges(person.ranges, person.range_count);
    const auto is_linked = [](const PersonRange &range) { return range.flags & PERSON_RANGE_LINKED; };
    const auto count = std::count_if(ranges.begin(), ranges.end(), is_linked);
    // Not even a zero is written. The reader finds out from the flags of the ranges that there is
    // no table.
    if (!count)
        return;
    hex(uint16_t(count));
    line_end();
    for (const PersonRange &range : ranges)
        if (is_linked(range)) {
            // The position in the whole array, counting the ranges that aren't linked: if only the
            // third range is linked, this is 2.
            hex(uint16_t(&range - person.ranges));
            hex(range.linked_channel);
            word_hex(range.linked_value);
            line_end();
        }
}

// Decides both the stored flag and whether the element follows, so these two can't disagree.
static bool writes_element_person(const Personality &person)
{
    const Personality *element = person.element_person;
    // The limit on channels matters for reading: the summary puts an element's channels into a
    // buffer of that fixed size.
    return element && person.options & (HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER) && element->channel_count &&
           element->channel_count <= PERSON_ELEMENT_MAX_CHANNELS && element->id <= PERSON_MAX_ID;
}

// The flag tells what this record holds, as it will when the record is read.
uint32_t PersonWriter::stored_options2(const Personality &person)
{
    // The personality itself isn't changed; the corrected flag exists only in the file.
    return writes_element_person(person) ? person.options2 | HEAD_OPTIONS2_HAD_EXTRA
                                         : person.options2 & ~HEAD_OPTIONS2_HAD_EXTRA;
}

void PersonWriter::element_person(const Personality &person)
{
    line_end();
    if (!writes_element_person(person)) {
        // Stands where the reader expects a count, so false means no element.
        flag(false);
        return;
    }
    // Read back as a count of 1. The element's header and fields must follow at once.
    flag(true);
    header_fields(*this, *person.element_person);
    element_person_fields(*this, *person.element_person);
}

// Unused parts at the end are left out. An unused one between others is written, since a part is
// known by its position: with parts 0 and 2 in use, three rows are written.
void PersonWriter::part_table(const Personality &person)
{
    const auto is_used = [](const PersonPart &part) {
        return part.name[0] || part.type || part.emitter_count;
    };
    int used = PERSON_PARTS;
    while (used && !is_used(person.parts[used - 1]))
        --used;
    hex(uint16_t(used));
    line_end();
    for (int i = 0; i < used; ++i) {
        const PersonPart &part = person.parts[i];
        part_fields(*this, part);
        // The reader takes as many numbers as this count says, so it must be the limited one that
        // steers the loop.
        const int count = std::min<int>(part.emitter_count, PERSON_PART_EMITTERS);
        // Decimal, unlike the numbers around it, because the reader takes it with decimal().
        decimal(uint16_t(count));
        for (int n = 0; n < count; ++n)
            hex(part.emitters[n]);
        line_end();
    }
}

void PersonWriter::uuid(const uint8_t (&uuid)[16])
{
    text(uuid_from_bytes(uuid).toByteArray().constData());
}

// Returns 0 and writes nothing for null, otherwise 1. Write errors don't show in the result.
int pers_write(FILE *file, const Personality *personality)
{
    if (!personality)
        return 0;
    PersonWriter writer(file);
    // The record's tag. pers_read begins behind it, with the header.
    writer.put("P,");
    header_fields(writer, *personality);
    channel_list_fields(writer, *personality);
    other_fields(writer, *personality);
    // Ends the record; the reader's finish() looks for this end.
    writer.put(";\n");
    return 1;
}

// Writes the personalities in list order, with empty lines between them for legibility.
int pers_write_all(FILE *file)
{
    for (const Personality *personality = personalities; personality; personality = personality->next) {
        pers_write(file, personality);
        rf_printf(file, "\n\n");
    }
    return 1;
}
