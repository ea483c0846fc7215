// The fields of the 'P' record, in the order in which a file holds them. One list drives both directions: a
// RecordReader fills the fields, a RecordWriter writes them. Only what a file holds in another shape than the
// personality does (value lists, palettes, macros) has a reader and a writer of its own.
#pragma once

#include <cstdint>
#include <cstdio>

#include "engine/foundation/records/record_file.h"
#include "engine/foundation/tables/show_tables.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/personality/library/library.h"
#include "engine/personality/personality.h"

// Versions without a name of their own.
constexpr int FV_PERSON_FRAMING = 139;
constexpr int FV_PERSON_PART_TYPES = 140;
// Files of versions 139 to 143 hold the framing fields but no head depth, so the two groups at the
// end of other_fields() need separate checks.
constexpr int FV_PERSON_HEAD_DEPTH = 144;

// Both offer the same calls. hex() writes as many digits as the field has; digits() as many as the number
// needs.
class RecordReader
{
public:
    static constexpr bool reading = true;
    RecordReader(FILE *file, const PersonReadOptions &options) : file(file), options(options) {}
    // Both flags are globals of the record layer, not members, so the answer concerns the record
    // being read at the moment, whichever reader asks.
    bool ended() const { return rf_record_ended || rf_eof; }

    // Compares with the global version of the show file being read, so that version must be known
    // before the first field is read.
    bool has(int version) const { return show_file_version >= version; }

    // The type of the field picks the overload. Changing a member from uint16_t to uint32_t
    // therefore also changes how it is read and how many digits the writer puts out.
    void hex(uint8_t &field) { field = rf_read_hex8(file); }
    void hex(uint16_t &field) { field = rf_read_hex16(file); }
    void hex(uint32_t &field) { field = rf_read_hex32(file); }
    void row_count(uint16_t &field) { hex(field); }
    template <class T> void short_hex(T &field) { hex(field); }
    template <class T> void digits(T &field) { hex(field); }
    // The number is read unsigned and converted back, so ffffffff becomes -1. The writer does the
    // reverse.
    void padded(int32_t &field) { field = int32_t(rf_read_hex32(file)); }
    void decimal(uint16_t &field) { field = uint16_t(rf_read_int(file)); }
    void flag(bool &field) { field = rf_read_int(file) != 0; }
    void real(float &field) { field = rf_read_float(file); }
    template <size_t size> void text(char (&field)[size]) { rf_read_text(file, field, size); }
    // Nothing to do when reading. Moving a line() call in the shared templates changes only what
    // is written.
    void line() {}
    // Takes a signed count, so zero or a negative number skips nothing. The check for the end
    // keeps a large count from looping on after the record is over.
    void skip(int64_t fields)
    {
        while (fields-- > 0 && !ended())
            rf_read_text(file, nullptr, 0);
    }

    // Makes room for rows that follow and reads them. Without memory they are read and dropped.
    template <class Row, class Allocate, class Fields>
    void rows(Row *&array, uint16_t &count, Allocate allocate, Fields fields)
    {
        // The count must have been read already, often in a much earlier group. If it is 5 and the
        // allocation fails, five rows are still read into the same dummy, as the fields behind
        // them would otherwise be taken from the wrong place.
        array = count ? allocate(count) : nullptr;
        Row dropped = {};
        for (int i = 0; i < count; ++i)
            fields(array ? array[i] : dropped);
        // Keeps the count and the array in agreement: code that loops up to the count never meets
        // a null array.
        if (!array)
            count = 0;
    }

    // The shared templates call these by name on either class, so a name or a position in the
    // sequence has to be changed for reader and writer together.
    void locate_values(Personality &person);
    void presets(Personality &person);
    void macros(Personality &person);
    void macro_icons(Personality &person);
    void linked_ranges(Personality &person);
    void element_person(Personality &person);
    void further_element_persons(Personality &person);
    void part_table(Personality &person);
    void uuid(uint8_t (&uuid)[16]);
    // A reference, so that hex() fills the member in place. The writer's function returns a value
    // instead, which lets it store something other than the member without touching the
    // personality.
    uint32_t &stored_options2(Personality &person) { return person.options2; }

    // What is to be done as soon as a group was read.
    void sizes_read(Personality &person);
    void channels_read(Personality &person);

    // Goes to the end of the record. False, with a log line, when the record can't be used.
    bool finish();

protected:
    // Destroying the reader doesn't close the file.
    FILE *file;

private:
    void read_element_person(Personality *parent);

    // Held by reference: the options passed to the constructor must outlive the reader.
    const PersonReadOptions &options;
    const char *damage = nullptr;
    int element_person_count = 0;
};

// Takes values or const references where the reader takes references to fill, so the same
// templates accept a const Personality here. The formats below end each field with a comma.
class RecordWriter
{
public:
    static constexpr bool reading = false;
    explicit RecordWriter(FILE *file) : file(file) {}

    // Writing always produces the complete current layout. The branches for older versions in the
    // templates matter for reading only.
    bool has(int) const { return true; }

    void hex(uint16_t field) { rf_printf(file, "%04x,", field); }
    void hex(uint32_t field) { rf_printf(file, "%08x,", field); }
    // An empty table costs a single digit: 0 gives "0," while 3 gives "0003,".
    void row_count(uint16_t field) { rf_printf(file, field ? "%04x," : "0,", field); }
    // Four digits are the minimum, not a limit: 255 gives "00ff," and 0x12345 is written with all
    // five digits.
    void short_hex(uint32_t field) { rf_printf(file, "%04x,", field); }
    void digits(uint32_t field) { rf_printf(file, "%x,", field); }
    // Filled up with blanks to eight places. A negative number takes all eight: -1 gives
    // "ffffffff,".
    void padded(int32_t field) { rf_printf(file, "%8x,", uint32_t(field)); }
    void decimal(uint16_t field) { rf_printf(file, "%i,", field); }
    void flag(bool field) { rf_printf(file, field ? "1," : "0,"); }
    void real(float field) { rf_printf(file, "%f,", double(field)); }
    void text(const char *field);
    void line() { rf_printf(file, "\n"); }
    // The fields that a reader skips have no counterpart in the layout written here, so nothing is
    // put out.
    void skip(int) {}

    // A personality without rows may still claim some. They are written empty.
    template <class Row, class Allocate, class Fields>
    void rows(const Row *array, uint16_t count, Allocate, Fields fields)
    {
        // The count may already stand earlier in the file. Writing fewer rows than it says would
        // make a reader take the fields behind them for rows.
        const Row empty = {};
        for (int i = 0; i < count; ++i)
            fields(array ? array[i] : empty);
    }

    void locate_values(const Personality &person);
    void presets(const Personality &person);
    void macros(const Personality &person);
    void macro_icons(const Personality &person);
    void linked_ranges(const Personality &person);
    void element_person(const Personality &person);
    void further_element_persons(const Personality &) {}
    void part_table(const Personality &person);
    void uuid(const uint8_t (&uuid)[16]);
    uint32_t stored_options2(const Personality &person);
    void sizes_read(const Personality &) {}
    void channels_read(const Personality &) {}

private:
    FILE *file;
};

// ---- Names and sizes -------------------------------------------------------------------------------------

// `names` is a Personality, or a PersonHeader while it isn't known which personality to read into.
struct PersonHeader {
    // The members have no initial values, and header_fields() leaves the last three texts alone
    // for old files. Clear the struct before reading into it, since header_is_element() looks at
    // the manufacturer.
    uint16_t id;
    uint16_t channel_count;
    char file_stem[PERSON_TEXT_SIZE];
    char manufacturer[PERSON_TEXT_SIZE];
    char mode[PERSON_TEXT_SIZE];
    char short_name[PERSON_NAME_SIZE];
};

void take_names(Personality &person, const PersonHeader &header);

// Inclusive: 128 channels still count as an element, 129 don't.
constexpr int PERSON_ELEMENT_MAX_CHANNELS = 128;

// Whether the personality of an element follows its header.
inline bool header_is_element(const PersonHeader &header)
{
    // An id or a manufacturer is enough to name a personality, but there must be channels as well.
    // Id 0 with an empty manufacturer fails even with 12 channels; id 7 without a manufacturer
    // passes with 12.
    return (header.id || header.manufacturer[0]) && header.channel_count &&
           header.channel_count <= PERSON_ELEMENT_MAX_CHANNELS;
}

template <class Io, class Names> void header_fields(Io &io, Names &names)
{
    io.hex(names.id);
    io.text(names.file_stem);
    // Older files go straight from the file stem to the channel count, and these three members
    // keep what they held before.
    if (io.has(FV_KESTO_PER_NAME)) {
        io.text(names.manufacturer);
        io.text(names.mode);
        io.text(names.short_name);
    }
    io.line();
    io.hex(names.channel_count);
}

template <class Io, class Person> void size_fields(Io &io, Person &person)
{
    // When this returns early, the counts and limits keep their earlier values, so they must be
    // set before the call.
    if (!io.has(FV_KESTO_ATTRIB64))
        return;
    io.hex(person.range_count);
    // Sits between two other counts. Without the check, the macro count of an older file would
    // land in the preset count and shift everything behind it.
    if (io.has(FV_KESTO_PRESET))
        io.hex(person.preset_count);
    io.hex(person.macro_count);
    io.hex(person.max_pan);
    io.hex(person.max_tilt);
    io.hex(person.start_step);
    io.hex(person.start_min);
    io.hex(person.start_max);
    io.hex(person.options);
    io.line();
}

// ---- Rows ------------------------------------------------------------------------------------------------

template <class Io, class Channel> void channel_fields(Io &io, Channel &channel)
{
    io.text(channel.name);
    io.hex(channel.type);
    io.hex(channel.attribute);
    // Older files hold 24 more fields in each channel row. They have to be consumed, or the next
    // channel would take one of them for its name.
    if (!io.has(FV_KESTO_PRESET))
        io.skip(24);
    io.line();
}

// Kept apart from channel_fields() because the fixture's record stores these in a second pass over
// the channels, behind the matrix fields.
template <class Io, class Channel> void channel_value_fields(Io &io, Channel &channel)
{
    io.hex(channel.type2);
    io.hex(channel.default_value);
    io.hex(channel.low_light);
    io.hex(channel.high_light);
    io.line();
}

template <class Io, class Range> void range_fields(Io &io, Range &range)
{
    io.hex(range.channel);
    io.text(range.name);
    io.short_hex(range.low);
    io.short_hex(range.high);
    io.hex(range.flags);
    io.hex(range.icon);
    io.line();
}

// Neither this nor preset_entry_fields() ends its line, so a caller that wants a line break has to
// write it.
template <class Io, class P> void preset_fields(Io &io, P &preset)
{
    io.text(preset.name);
    io.hex(preset.count);
    io.hex(preset.options);
    io.hex(preset.icon);
}

template <class Io, class Entry> void preset_entry_fields(Io &io, Entry &entry)
{
    io.short_hex(entry.channel);
    io.short_hex(entry.value);
}

// Starts with the line break instead of ending with it, since visualiser_fields() leaves its line
// open. The group behind the rows starts with a break too.
template <class Io, class Part> void multi_patch_fields(Io &io, Part &part)
{
    io.line();
    io.text(part.file_stem);
    io.text(part.manufacturer);
    io.text(part.short_name);
    io.text(part.mode);
    io.hex(part.head_offset);
    io.hex(part.repeat_count);
    io.hex(part.channel_step);
    io.hex(part.head_step);
    io.hex(part.spare);
}

// Must agree with the number of values that element_fields() handles: the writer announces it as
// the width of a row, and the reader works out from it how many values to skip.
constexpr uint16_t PERSON_ELEMENT_VALUES = 12; // in a row of the element table

template <class Io, class Element> void element_fields(Io &io, Element &element)
{
    io.hex(element.flags);
    // The array lengths decide how many values are stored, so resizing position or angles changes
    // the file format.
    for (auto &value : element.position)
        io.real(value);
    for (auto &value : element.angles)
        io.real(value);
    io.real(element.lens_width);
    io.real(element.lens_height);
    io.real(element.spare);
    io.padded(element.column);
    io.padded(element.row);
}

template <class Io, class Person> void element_table(Io &io, Person &person)
{
    io.row_count(person.element_record_count);
    // Written as it is, but overwritten when reading. Two elements start the table with
    // "0002,000c,"; without elements the width is left out and only "0," is stored.
    uint16_t values = PERSON_ELEMENT_VALUES;
    if (person.element_record_count)
        io.hex(values);
    io.line();
    io.rows(person.elements, person.element_record_count, alloc_person_elements, [&](auto &element) {
        element_fields(io, element);
        // With a stored width of 15 the reader drops 15 - 12 = 3 values behind each element; with
        // 12 it drops none.
        io.skip(values - PERSON_ELEMENT_VALUES); // newer files may hold more
        io.line();
    });
}

template <class Io, class Emitter> void emitter_fields(Io &io, Emitter &emitter)
{
    io.hex(emitter.attribute);
    io.text(emitter.name);
    io.real(emitter.x);
    io.real(emitter.y);
    io.real(emitter.luminosity);
    io.line();
}

template <class Io, class Part> void part_fields(Io &io, Part &part)
{
    io.text(part.name);
    io.hex(part.spare_1);
    io.hex(part.type);
    io.hex(part.options);
    io.hex(part.spare_4);
    io.hex(part.spare_5);
}

// ---- Fields of the personality itself --------------------------------------------------------------------

template <class Io, class Person> void matrix_fields(Io &io, Person &person)
{
    io.line();
    io.text(person.element_stem);
    io.hex(person.matrix_spare);
    io.hex(person.element_count);
    io.hex(person.element_channels);
    io.hex(person.matrix_width);
    io.hex(person.matrix_height);
    io.hex(person.matrix_layout);
    io.line();
}

template <class Io, class Person> void visualiser_fields(Io &io, Person &person)
{
    io.line();
    // The count leads this group, but its rows follow only after the whole group, in
    // other_fields().
    io.hex(person.multi_patch_count);
    io.text(person.wyg_name);
    io.text(person.capture_manufacturer);
    io.text(person.capture_name);
    io.hex(person.default_curve);
    io.hex(person.media_server_kind);
    io.hex(person.media_server_layers);
    for (auto &word : person.media_server_spare)
        io.hex(word);
    io.hex(person.visualiser_spare);
}

template <class Io, class Person> void element_name_fields(Io &io, Person &person)
{
    io.line();
    io.text(person.element_manufacturer);
    io.text(person.element_short_name);
    io.text(person.element_mode);
}

template <class Io, class Person> void beam_fields(Io &io, Person &person)
{
    io.line();
    io.real(person.rotation_slow);
    io.real(person.rotation_fast);
    io.real(person.zoom_min);
    io.real(person.zoom_max);
    io.real(person.strobe_slow);
    io.real(person.strobe_fast);
}

template <class Io, class Body> void body_fields(Io &io, Body &body)
{
    io.line();
    // Written without leading zeros: 300 gives "12c,".
    io.digits(body.shape);
    io.digits(body.base_width);
    io.digits(body.base_depth);
    io.digits(body.base_height);
    io.digits(body.head_width);
    io.digits(body.head_height);
    io.digits(body.lens_size);
    io.digits(body.overall_height);
    io.real(body.weight);
    io.line();
    // The break before index 11 splits the sockets into a line of eleven and a line of three.
    for (int i = 0; i < 14; ++i) {
        if (i == 11)
            io.line();
        io.digits(body.sockets[i]);
    }
}

template <class Io, class Person> void option_fields(Io &io, Person &person)
{
    io.line();
    // Works for both directions because the reader hands out a reference to fill and the writer a
    // value to print.
    io.hex(io.stored_options2(person));
    io.hex(person.library_flags);
    if (io.has(FV_KESTO_DMX_OFFSET))
        io.hex(person.patch_footprint);
}

template <class Io, class Person> void rdm_fields(Io &io, Person &person)
{
    io.line();
    io.hex(person.esta_id);
    io.hex(person.rdm_model);
    io.hex(person.rdm_personality);
    for (auto &word : person.rdm_words)
        io.hex(word);
}

template <class Io, class Person> void cie_range_fields(Io &io, Person &person)
{
    io.real(person.cie_max_x);
    io.real(person.cie_max_y);
    for (auto &value : person.cie_spare)
        io.real(value);
    io.line();
}

template <class Io, class Person> void framing_fields(Io &io, Person &person)
{
    io.real(person.blade_travel);
    io.real(person.blade_max_angle);
    io.real(person.rotation_range);
    io.real(person.framing_spare);
    io.flag(person.blade_angle_reverse);
    io.flag(person.rotation_reverse);
}

// The personality of one element, stored inside the record of the fixture. Everything behind its header.
template <class Io, class Person> void element_person_fields(Io &io, Person &element)
{
    // No version checks in here: the layout is the same wherever such a record occurs. The macro
    // count is stored, but no macro rows follow.
    io.hex(element.range_count);
    io.hex(element.preset_count);
    io.hex(element.macro_count);
    io.hex(element.options);
    io.line();
    for (int i = 0; i < element.channel_count; ++i) {
        // The channel count comes from the header, so it must be set and the channel array must
        // have room for it before this is called. Unlike in the fixture's own record, all the
        // values of a channel stand together in one row.
        auto &channel = element.channels[i];
        io.text(channel.name);
        io.hex(channel.type);
        io.hex(channel.attribute);
        io.hex(channel.locate_value);
        io.hex(channel.type2);
        io.hex(channel.default_value);
        io.hex(channel.low_light);
        io.hex(channel.high_light);
        io.hex(channel.icon);
        io.line();
    }
    io.rows(element.ranges, element.range_count, alloc_person_ranges,
            [&](auto &range) { range_fields(io, range); });
    io.presets(element);
}

// ---- The whole record ------------------------------------------------------------------------------------

// What follows the header: the sizes and the channels ...
template <class Io, class Person> void channel_list_fields(Io &io, Person &person)
{
    size_fields(io, person);
    // The loop below writes straight into the channel array, so when reading, the array must be
    // there once this returns.
    io.sizes_read(person);
    for (int i = 0; i < person.channel_count; ++i)
        channel_fields(io, person.channels[i]);
    io.channels_read(person);
}

// ... and everything else.
template <class Io, class Person> void other_fields(Io &io, Person &person)
{
    // The fields carry no names in the file; position alone identifies them. Reordering calls, or
    // adding one without a version check, makes existing files read wrongly.
    io.locate_values(person);
    if (io.has(FV_KESTO_PRESET)) {
        // The count was read long before, in size_fields().
        io.rows(person.ranges, person.range_count, alloc_person_ranges,
                [&](auto &range) { range_fields(io, range); });
        io.presets(person);
        io.macros(person);
        io.linked_ranges(person);
    }
    if (io.has(FV_KESTO_ICONS)) {
        io.hex(person.icon);
        io.line();
        for (int i = 0; i < person.channel_count; ++i)
            io.hex(person.channels[i].icon);
        io.macro_icons(person);
    }
    if (io.has(FV_KESTO_LED)) {
        matrix_fields(io, person);
        for (int i = 0; i < person.channel_count; ++i)
            channel_value_fields(io, person.channels[i]);
    }
    if (io.has(FV_KESTO_PERSON_MODE))
        io.text(person.full_name);
    if (io.has(FV_KESTO_MEDIA_SERVER)) {
        visualiser_fields(io, person);
        io.rows(person.multi_patch, person.multi_patch_count, alloc_multi_patch,
                [&](auto &part) { multi_patch_fields(io, part); });
    }
    if (io.has(FV_KESTO_CHANGE_TICK)) {
        io.line();
        io.hex(person.change_count);
    }
    if (io.has(FV_KESTO_PATCH_NAME)) {
        element_name_fields(io, person);
        beam_fields(io, person);
        io.line();
        io.text(person.origin_stem);
        io.hex(person.framing_type);
    }
    if (io.has(FV_KESTO_VIS_OPTION))
        body_fields(io, person.body);
    if (io.has(FV_KESTO_EXTRA_INC))
        io.element_person(person);
    if (io.has(FV_KESTO_VIS_INVERT))
        option_fields(io, person);
    // Called without a version check: the reader has to decide by itself whether anything is
    // stored here, and the writer stores nothing.
    io.further_element_persons(person);
    if (io.has(FV_KESTO_DMX_OFFSET))
        for (int i = 0; i < person.channel_count; ++i)
            io.hex(person.channels[i].element);
    // The record of an older file has nothing more that is read here. The writer never leaves at
    // this point.
    if (!io.has(FV_KESTO_RDM_IDS))
        return;

    rdm_fields(io, person);
    // Older files hold one field in place of the table, which must be consumed to reach the alias.
    if (io.has(FV_KESTO_PERSON_ELEMENTS))
        element_table(io, person);
    else
        io.skip(1);
    // Here too, older files have a single field where the alias would be, and it is skipped.
    if (io.has(FV_KESTO_PERSON_ALIAS)) {
        io.text(person.alias_name);
        io.line();
    } else {
        io.skip(1);
    }
    if (io.has(FV_KESTO_PERSON_EMITTERS)) {
        io.row_count(person.emitter_count);
        io.line();
        io.rows(person.emitters, person.emitter_count, alloc_person_emitters,
                [&](auto &emitter) { emitter_fields(io, emitter); });
    }
    if (io.has(FV_KESTO_PERSON_UUID)) {
        io.uuid(person.uuid);
        io.line();
    }
    if (io.has(FV_KESTO_EMITTER_GAMMA)) {
        io.real(person.emitter_gamma);
        // Nested, because these two share the line of the gamma value and stand before its line
        // break.
        if (io.has(FV_KESTO_PERSON_FOUND_RDM)) {
            io.hex(person.rdm_model_2);
            io.hex(person.rdm_personality_2);
        }
        io.line();
    }
    if (io.has(FV_KESTO_PERSON_FN_DATA))
        io.part_table(person);
    if (io.has(FV_KESTO_CIE_RANGES))
        cie_range_fields(io, person);
    if (io.has(FV_PERSON_FRAMING))
        framing_fields(io, person);
    // Part of the body, but stored at the end of the record. Inside body_fields() it would need
    // the same version check and would move the fields behind it in what is written.
    if (io.has(FV_PERSON_HEAD_DEPTH)) {
        io.line();
        io.digits(person.body.head_depth);
    }
    io.line();
}
