// The fields of the 'P' record, in the order in which a file holds them. One list drives both directions: a
// PersonReader fills the fields, a PersonWriter writes them. Only what a file holds in another shape than the
// personality does (value lists, palettes, macros) has a reader and a writer of its own.
#pragma once

#include <cstdint>
#include <cstdio>

#include "engine/foundation/records/field_codec.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/personality.h"

// Versions without a name of their own.
constexpr int FV_PERSON_FRAMING = 139;
constexpr int FV_PERSON_PART_TYPES = 140;
constexpr int FV_PERSON_HEAD_DEPTH = 144;

// Both add the same calls to the field codec.
class PersonReader : public FieldReader
{
public:
    PersonReader(FILE *file, const PersonReadOptions &options) : FieldReader(file), options(options) {}

    // These two read like hex(). They have names of their own because the writer lays such numbers
    // out differently.
    void row_count(uint16_t &field) { hex(field); }
    void padded(int32_t &field) { hex(field); }
    void decimal(uint16_t &field) { field = uint16_t(rf_read_int(file)); }

    // Makes room for rows that follow and reads them. Without memory they are read and dropped.
    template <class Row, class Allocate, class Each>
    void rows(Row *&array, uint16_t &count, Allocate allocate, Each each)
    {
        // A count of 0 allocates nothing and leaves a null array.
        array = count ? allocate(count) : nullptr;
        Row dropped = {};
        for (int i = 0; i < count; ++i)
            each(array ? array[i] : dropped);
        // Has to wait until the loop is done: `count` is a reference and also says how many rows
        // to read past. Without the reading, the next field would be taken from the middle of the
        // rows. Without the 0, the personality would claim rows it doesn't have.
        if (!array)
            count = 0;
    }

    void locate_values(Personality &person);
    void presets(Personality &person);
    void macros(Personality &person);
    void macro_icons(Personality &person);
    void linked_ranges(Personality &person);
    void element_person(Personality &person);
    void further_element_persons(Personality &person);
    void part_table(Personality &person);
    void uuid(uint8_t (&uuid)[16]);
    // A reference, so that hex() in option_fields can fill the field. The writer's counterpart
    // returns a value and can thus write something other than the field holds.
    uint32_t &stored_options2(Personality &person) { return person.options2; }

    // Called as soon as the sizes, or the channels, were read.
    void sizes_read(Personality &person);
    void channels_read(Personality &person);

    // Goes to the end of the record. False, with a log line, when the record can't be used.
    bool finish();

private:
    void read_element_person(Personality *parent);

    // Held by reference, so the options have to outlive the reader.
    const PersonReadOptions &options;
    const char *damage = nullptr;
    int element_person_count = 0;
};

// The templates below call reader and writer by the same names. A call that is added to a field
// list has to exist in both classes, even if one of them has nothing to do for it.
class PersonWriter : public FieldWriter
{
public:
    using FieldWriter::FieldWriter;

    // A count of 0 is written in a shorter form than the others. The reader takes both through the
    // same hex().
    void row_count(uint16_t field) { hex(field, field ? 4 : 1); }
    void padded(int32_t field); // hexadecimal, with blanks in front
    void decimal(uint16_t field) { number(int32_t(field)); }
    void text(const char *field);

    // A personality without rows may still claim some. They are written empty.
    template <class Row, class Allocate, class Each>
    void rows(const Row *array, uint16_t count, Allocate, Each each)
    {
        // Keeps the rows in step with the count written before them: a count of 3 with a null
        // array still gives three rows, so a reader finds as many as it was told.
        const Row empty = {};
        for (int i = 0; i < count; ++i)
            each(array ? array[i] : empty);
    }

    void locate_values(const Personality &person);
    void presets(const Personality &person);
    void macros(const Personality &person);
    void macro_icons(const Personality &person);
    void linked_ranges(const Personality &person);
    void element_person(const Personality &person);
    // Writes nothing. The call exists because other_fields makes it for both directions.
    void further_element_persons(const Personality &) {}
    void part_table(const Personality &person);
    void uuid(const uint8_t (&uuid)[16]);
    uint32_t stored_options2(const Personality &person);
    void sizes_read(const Personality &) {}
    void channels_read(const Personality &) {}
};

// ---- Names and sizes -------------------------------------------------------------------------------------

// `names` is a Personality, or a PersonHeader while it isn't known which personality to read into.
struct PersonHeader {
    // The fields are named as in Personality, which is what lets header_fields fill either of
    // them.
    uint16_t id;
    uint16_t channel_count;
    char file_stem[PERSON_TEXT_SIZE];
    char manufacturer[PERSON_TEXT_SIZE];
    char mode[PERSON_TEXT_SIZE];
    char short_name[PERSON_NAME_SIZE];
};

void take_names(Personality &person, const PersonHeader &header);

constexpr int PERSON_ELEMENT_MAX_CHANNELS = 128;

// Whether the personality of an element follows its header.
inline bool header_is_element(const PersonHeader &header)
{
    // Either an id or a manufacturer is enough, but the channel count has to be 1 to 128. A header
    // with id 0, a manufacturer and 8 channels counts. One with 0 or 129 channels doesn't,
    // whatever its names are.
    return (header.id || header.manufacturer[0]) && header.channel_count &&
           header.channel_count <= PERSON_ELEMENT_MAX_CHANNELS;
}

template <class Fields, class Names> void header_fields(Fields &fields, Names &names)
{
    fields.hex(names.id);
    fields.text(names.file_stem);
    // An older record has only the stem. The three names then keep what the caller put there, so
    // they have to be initialised. Mode stands before short name here, the other way round than in
    // multi_patch_fields and element_name_fields.
    if (fields.since(FV_KESTO_PER_NAME)) {
        fields.text(names.manufacturer);
        fields.text(names.mode);
        fields.text(names.short_name);
    }
    fields.line_end();
    fields.hex(names.channel_count);
}

template <class Fields, class Person> void size_fields(Fields &fields, Person &person)
{
    // A record from before this version has no sizes. Counts, limits and options keep their
    // earlier values, and the channels follow directly.
    if (!fields.since(FV_KESTO_ATTRIB64))
        return;
    fields.hex(person.range_count);
    if (fields.since(FV_KESTO_PRESET))
        fields.hex(person.preset_count);
    fields.hex(person.macro_count);
    fields.hex(person.max_pan);
    fields.hex(person.max_tilt);
    fields.hex(person.start_step);
    fields.hex(person.start_min);
    fields.hex(person.start_max);
    fields.hex(person.options);
    fields.line_end();
}

// ---- Rows ------------------------------------------------------------------------------------------------

template <class Fields, class Channel> void channel_fields(Fields &fields, Channel &channel)
{
    fields.text(channel.name);
    fields.hex(channel.type);
    fields.hex(channel.attribute);
    // Older rows carry 24 more values. They have to be passed over, or the next channel's name
    // would be read from them.
    if (!fields.since(FV_KESTO_PRESET))
        fields.skip(24);
    fields.line_end();
}

template <class Fields, class Channel> void channel_value_fields(Fields &fields, Channel &channel)
{
    // A second row for the same channel. It stands behind the matrix fields and not in the row of
    // channel_fields, so the channels are gone through once more for it.
    fields.hex(channel.type2);
    fields.hex(channel.default_value);
    fields.hex(channel.low_light);
    fields.hex(channel.high_light);
    fields.line_end();
}

template <class Fields, class Range> void range_fields(Fields &fields, Range &range)
{
    // Shared by the ranges of the fixture and those of an element's personality, so a change here
    // changes both places in the file.
    fields.hex(range.channel);
    fields.text(range.name);
    fields.word_hex(range.low);
    fields.word_hex(range.high);
    fields.hex(range.flags);
    fields.hex(range.icon);
    fields.line_end();
}

template <class Fields, class P> void preset_fields(Fields &fields, P &preset)
{
    // Ends without a line end, unlike range_fields, so whoever calls it has to finish the line.
    fields.text(preset.name);
    fields.hex(preset.count);
    fields.hex(preset.options);
    fields.hex(preset.icon);
}

template <class Fields, class Entry> void preset_entry_fields(Fields &fields, Entry &entry)
{
    fields.word_hex(entry.channel);
    fields.word_hex(entry.value);
}

template <class Fields, class Part> void multi_patch_fields(Fields &fields, Part &part)
{
    // The line end comes first: each row closes the line before it and leaves its own open. What
    // follows the last row has to begin with a line end, as the change count in other_fields does.
    fields.line_end();
    fields.text(part.file_stem);
    fields.text(part.manufacturer);
    fields.text(part.short_name);
    fields.text(part.mode);
    fields.hex(part.head_offset);
    fields.hex(part.repeat_count);
    fields.hex(part.channel_step);
    fields.hex(part.head_step);
    fields.hex(part.spare);
}

// Has to agree with the number of values that element_fields handles. A field added there without
// raising this would make element_table skip the wrong number of values.
constexpr uint16_t PERSON_ELEMENT_VALUES = 12; // in a row of the element table

template <class Fields, class Element> void element_fields(Fields &fields, Element &element)
{
    fields.hex(element.flags);
    for (auto &value : element.position)
        fields.number(value);
    for (auto &value : element.angles)
        fields.number(value);
    fields.number(element.lens_width);
    fields.number(element.lens_height);
    fields.number(element.spare);
    // The writer puts blanks in front of column and row. To the reader they are ordinary
    // hexadecimal numbers.
    fields.padded(element.column);
    fields.padded(element.row);
}

template <class Fields, class Person> void element_table(Fields &fields, Person &person)
{
    fields.row_count(person.element_record_count);
    // The writer writes this 12 as it is, and the reader replaces it with the width that the file
    // gives. The width is there only when there are rows, so an empty table is a count and a line
    // end.
    uint16_t values = PERSON_ELEMENT_VALUES;
    if (person.element_record_count)
        fields.hex(values);
    fields.line_end();
    fields.rows(person.elements, person.element_record_count, alloc_person_elements, [&](auto &element) {
        element_fields(fields, element);
        // With 12 values in the file this skips none, with 15 it skips the last three. Newer
        // values therefore have to be added at the end of a row.
        fields.skip(values - PERSON_ELEMENT_VALUES); // newer files may hold more
        fields.line_end();
    });
}

template <class Fields, class Emitter> void emitter_fields(Fields &fields, Emitter &emitter)
{
    fields.hex(emitter.attribute);
    fields.text(emitter.name);
    fields.number(emitter.x);
    fields.number(emitter.y);
    fields.number(emitter.luminosity);
    fields.line_end();
}

template <class Fields, class Part> void part_fields(Fields &fields, Part &part)
{
    // Leaves the line open, like preset_fields.
    fields.text(part.name);
    fields.hex(part.spare_1);
    fields.hex(part.type);
    fields.hex(part.options);
    fields.hex(part.spare_4);
    fields.hex(part.spare_5);
}

// ---- Fields of the personality itself --------------------------------------------------------------------

template <class Fields, class Person> void matrix_fields(Fields &fields, Person &person)
{
    // Closes the line that the icons left open.
    fields.line_end();
    fields.text(person.element_stem);
    fields.hex(person.matrix_spare);
    fields.hex(person.element_count);
    fields.hex(person.element_channels);
    fields.hex(person.matrix_width);
    fields.hex(person.matrix_height);
    fields.hex(person.matrix_layout);
    fields.line_end();
}

template <class Fields, class Person> void visualiser_fields(Fields &fields, Person &person)
{
    fields.line_end();
    // Read here, ahead of the names, and used by other_fields for the number of multi-patch rows
    // that follow this block.
    fields.hex(person.multi_patch_count);
    fields.text(person.wyg_name);
    fields.text(person.capture_manufacturer);
    fields.text(person.capture_name);
    fields.hex(person.default_curve);
    fields.hex(person.media_server_kind);
    fields.hex(person.media_server_layers);
    for (auto &word : person.media_server_spare)
        fields.hex(word);
    fields.hex(person.visualiser_spare);
}

template <class Fields, class Person> void element_name_fields(Fields &fields, Person &person)
{
    fields.line_end();
    fields.text(person.element_manufacturer);
    fields.text(person.element_short_name);
    fields.text(person.element_mode);
}

template <class Fields, class Person> void beam_fields(Fields &fields, Person &person)
{
    fields.line_end();
    fields.number(person.rotation_slow);
    fields.number(person.rotation_fast);
    fields.number(person.zoom_min);
    fields.number(person.zoom_max);
    fields.number(person.strobe_slow);
    fields.number(person.strobe_fast);
}

template <class Fields, class Body> void body_fields(Fields &fields, Body &body)
{
    // Ends the line of whatever came before. The head's depth isn't among these fields:
    // other_fields handles it at the end of the record, under a version of its own.
    fields.line_end();
    fields.shortest_hex(body.shape);
    fields.shortest_hex(body.base_width);
    fields.shortest_hex(body.base_depth);
    fields.shortest_hex(body.base_height);
    fields.shortest_hex(body.head_width);
    fields.shortest_hex(body.head_height);
    fields.shortest_hex(body.lens_size);
    fields.shortest_hex(body.overall_height);
    fields.number(body.weight);
    fields.line_end();
    for (int i = 0; i < 14; ++i) {
        // Splits the 14 sockets over two lines, with 11 on the first and 3 on the second.
        if (i == 11)
            fields.line_end();
        fields.shortest_hex(body.sockets[i]);
    }
}

template <class Fields, class Person> void option_fields(Fields &fields, Person &person)
{
    fields.line_end();
    // The reader gives the field itself to be filled, the writer gives the value to store.
    fields.hex(fields.stored_options2(person));
    fields.hex(person.library_flags);
    // Records between the two versions have the options but no footprint, which then keeps its
    // value.
    if (fields.since(FV_KESTO_DMX_OFFSET))
        fields.hex(person.patch_footprint);
}

template <class Fields, class Person> void rdm_fields(Fields &fields, Person &person)
{
    fields.line_end();
    fields.hex(person.esta_id);
    fields.hex(person.rdm_model);
    fields.hex(person.rdm_personality);
    for (auto &word : person.rdm_words)
        fields.hex(word);
}

template <class Fields, class Person> void cie_range_fields(Fields &fields, Person &person)
{
    // Has no line end in front but one behind, the reverse of rdm_fields. The calls in
    // other_fields depend on who closes which line.
    fields.number(person.cie_max_x);
    fields.number(person.cie_max_y);
    for (auto &value : person.cie_spare)
        fields.number(value);
    fields.line_end();
}

template <class Fields, class Person> void framing_fields(Fields &fields, Person &person)
{
    fields.number(person.blade_travel);
    fields.number(person.blade_max_angle);
    fields.number(person.rotation_range);
    fields.number(person.framing_spare);
    // These two are stored as flags, not as numbers like the four before them.
    fields.flag(person.blade_angle_reverse);
    fields.flag(person.rotation_reverse);
}

// The personality of one element, stored inside the record of the fixture. Everything behind its header.
template <class Fields, class Person> void element_person_fields(Fields &fields, Person &element)
{
    // There are no version checks in here, so a change to this list changes how every stored
    // element is read.
    fields.hex(element.range_count);
    fields.hex(element.preset_count);
    fields.hex(element.macro_count);
    fields.hex(element.options);
    fields.line_end();
    // channel_count comes from the header, and the channels have to be allocated for it before
    // this is called. One row holds all values of a channel, which the fixture's own record
    // spreads over several blocks.
    for (int i = 0; i < element.channel_count; ++i) {
        auto &channel = element.channels[i];
        fields.text(channel.name);
        fields.hex(channel.type);
        fields.hex(channel.attribute);
        fields.hex(channel.locate_value);
        fields.hex(channel.type2);
        fields.hex(channel.default_value);
        fields.hex(channel.low_light);
        fields.hex(channel.high_light);
        fields.hex(channel.icon);
        fields.line_end();
    }
    // Ranges and presets have the same form as in the fixture's record. Linked ranges aren't
    // stored for an element.
    fields.rows(element.ranges, element.range_count, alloc_person_ranges,
                [&](auto &range) { range_fields(fields, range); });
    fields.presets(element);
}

// ---- The whole record ------------------------------------------------------------------------------------

// The fields behind the header: sizes and channels.
template <class Fields, class Person> void channel_list_fields(Fields &fields, Person &person)
{
    size_fields(fields, person);
    // Stands between the sizes and the loop, which indexes person.channels: the array has to have
    // channel_count entries by then.
    fields.sizes_read(person);
    for (int i = 0; i < person.channel_count; ++i)
        channel_fields(fields, person.channels[i]);
    fields.channels_read(person);
}

// All fields behind the channels.
template <class Fields, class Person> void other_fields(Fields &fields, Person &person)
{
    // The file has no field names, so position is all that tells the values apart. The order of
    // these blocks is the format: moving one, or adding one in the middle without a version check,
    // shifts everything behind it in existing files. A block that is left out keeps the values the
    // personality had.
    fields.locate_values(person);
    if (fields.since(FV_KESTO_PRESET)) {
        // range_count was read with the sizes and has to be intact here, as it says how many rows
        // follow.
        fields.rows(person.ranges, person.range_count, alloc_person_ranges,
                    [&](auto &range) { range_fields(fields, range); });
        fields.presets(person);
        fields.macros(person);
        fields.linked_ranges(person);
    }
    if (fields.since(FV_KESTO_ICONS)) {
        fields.hex(person.icon);
        fields.line_end();
        // The icons of the channels stand in a run of their own, behind the icon of the
        // personality and ahead of those of the macros.
        for (int i = 0; i < person.channel_count; ++i)
            fields.hex(person.channels[i].icon);
        fields.macro_icons(person);
    }
    if (fields.since(FV_KESTO_LED)) {
        matrix_fields(fields, person);
        for (int i = 0; i < person.channel_count; ++i)
            channel_value_fields(fields, person.channels[i]);
    }
    if (fields.since(FV_KESTO_PERSON_MODE))
        fields.text(person.full_name);
    if (fields.since(FV_KESTO_MEDIA_SERVER)) {
        visualiser_fields(fields, person);
        // multi_patch_count has just been handled by visualiser_fields, so the two have to stay in
        // this order.
        fields.rows(person.multi_patch, person.multi_patch_count, alloc_multi_patch,
                    [&](auto &part) { multi_patch_fields(fields, part); });
    }
    if (fields.since(FV_KESTO_CHANGE_TICK)) {
        fields.line_end();
        fields.hex(person.change_count);
    }
    if (fields.since(FV_KESTO_PATCH_NAME)) {
        element_name_fields(fields, person);
        beam_fields(fields, person);
        fields.line_end();
        fields.text(person.origin_stem);
        fields.hex(person.framing_type);
    }
    if (fields.since(FV_KESTO_VIS_OPTION))
        body_fields(fields, person.body);
    // The element's record stands in the middle of the fixture's, with the option fields behind
    // it, so it has to be passed completely before they can be read.
    if (fields.since(FV_KESTO_EXTRA_INC))
        fields.element_person(person);
    if (fields.since(FV_KESTO_VIS_INVERT))
        option_fields(fields, person);
    // Called for every version. The writer has nothing to write here.
    fields.further_element_persons(person);
    if (fields.since(FV_KESTO_DMX_OFFSET))
        for (int i = 0; i < person.channel_count; ++i)
            fields.hex(person.channels[i].element);
    // For a record from before this version the list ends here, without the closing line end. The
    // fields below keep their earlier values.
    if (!fields.since(FV_KESTO_RDM_IDS))
        return;

    rdm_fields(fields, person);
    // A record without the table still has one value in this place, and skipping it keeps the
    // alias in step. The alias below is handled in the same way.
    if (fields.since(FV_KESTO_PERSON_ELEMENTS))
        element_table(fields, person);
    else
        fields.skip(1);
    if (fields.since(FV_KESTO_PERSON_ALIAS)) {
        fields.text(person.alias_name);
        fields.line_end();
    } else {
        fields.skip(1);
    }
    if (fields.since(FV_KESTO_PERSON_EMITTERS)) {
        // The count has a line to itself, and the rows follow on lines of their own.
        fields.row_count(person.emitter_count);
        fields.line_end();
        fields.rows(person.emitters, person.emitter_count, alloc_person_emitters,
                    [&](auto &emitter) { emitter_fields(fields, emitter); });
    }
    if (fields.since(FV_KESTO_PERSON_UUID)) {
        fields.uuid(person.uuid);
        fields.line_end();
    }
    if (fields.since(FV_KESTO_EMITTER_GAMMA)) {
        fields.number(person.emitter_gamma);
        // These two share the line of the gamma, so their check has to stay inside the outer one,
        // ahead of the line end.
        if (fields.since(FV_KESTO_PERSON_FOUND_RDM)) {
            fields.hex(person.rdm_model_2);
            fields.hex(person.rdm_personality_2);
        }
        fields.line_end();
    }
    if (fields.since(FV_KESTO_PERSON_FN_DATA))
        fields.part_table(person);
    if (fields.since(FV_KESTO_CIE_RANGES))
        cie_range_fields(fields, person);
    if (fields.since(FV_PERSON_FRAMING))
        framing_fields(fields, person);
    // Begins with a line end because framing_fields leaves its line open. The line end below
    // closes the record's last line, whichever of these blocks came last.
    if (fields.since(FV_PERSON_HEAD_DEPTH)) {
        fields.line_end();
        fields.shortest_hex(person.body.head_depth);
    }
    fields.line_end();
}
