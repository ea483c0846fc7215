/*
 * Builds personalities for tests of the record format and turns them into text and back. The full
 * one starts as a plain one made from attributes, then gets its channel values, its lists of rows
 * and its single fields, and last the data derived from them. The fill helpers share one counter,
 * so a value that is lost or lands in the wrong field shows up in a comparison. Adding or moving a
 * fill changes the numbers of all that follow it.
 */
#include "tests/support/sample_person.h"

#include <algorithm>
#include <cstring>

#include "engine/foundation/records/record_file.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/edit/edit.h"
#include "engine/personality/fixture_stem.h"
#include "engine/personality/library/attributes.h"
#include "engine/show/heads/heads.h"

// The array size comes from the field's own type, so text that is too long is cut and still
// terminated.
template <size_t size> static void set(char (&field)[size], const char *text)
{
    snprintf(field, size, "%s", text);
}

Personality *make_person(const char *manufacturer, const char *short_name, const char *mode,
                         std::initializer_list<int> attributes)
{
    const auto count = uint32_t(attributes.size());
    Personality *person = alloc_person(count);
    // Without attributes the pointer stays null, and the loop below never touches it.
    person->channels = count ? alloc_person_channels(count) : nullptr;
    set(person->manufacturer, manufacturer);
    set(person->short_name, short_name);
    set(person->mode, mode);
    set(person->full_name, short_name);
    set(person->file_stem, FixtureStem(manufacturer, short_name, mode).text());
    PersonChannel *channel = person->channels;
    for (const int attribute : attributes) {
        set(channel->name, attr_short_name(attribute));
        channel->attribute = uint32_t(attribute);
        channel->type2 = attr_channel_code(attribute);
        ++channel;
    }
    // The channels have to be filled in by now, because derived data is refreshed from the
    // finished personality.
    pers_after_read(person);
    pers_refresh_derived(person);
    return person;
}

// Different numbers that survive being written with six decimals and read from eight characters.
static uint32_t next_number()
{
    // Shared by all the fill overloads; the first number handed out is 101.
    static uint32_t number = 100;
    return ++number;
}

static void fill(uint16_t &field)
{
    // The numbers stay distinct in 16 bits until the counter passes 65535.
    field = uint16_t(next_number());
}
static void fill(uint32_t &field)
{
    // Puts the number in both halves, so that losing either one changes the value: 101 becomes
    // 0x00650065.
    field = next_number() * 0x10001;
}
static void fill(float &field)
{
    // A quarter is exact in binary and reveals a lost fraction: 101 becomes 101.25.
    field = float(next_number()) + 0.25f;
}
// The comma fold runs from left to right, so the order of the arguments decides which number each
// field gets.
template <class... Fields> static void fill_all(Fields &...fields)
{
    (fill(fields), ...);
}
template <class Field, size_t size> static void fill_array(Field (&fields)[size])
{
    for (Field &field : fields)
        fill(field);
}

static void add_rows(Personality *person)
{
    person->range_count = 3;
    person->ranges = alloc_person_ranges(3);
    for (int i = 0; i < 3; ++i) {
        PersonRange &range = person->ranges[i];
        // The first range belongs to channel 1 and the other two to channel 3, so one channel has
        // several ranges.
        range.channel = uint16_t(i ? 3 : 1);
        // The ranges are 0 to 79, 80 to 159 and 160 to 239, without overlap.
        range.low = uint8_t(i * 80);
        range.high = uint8_t(i * 80 + 79);
        range.flags = uint16_t(0x1000 + i);
        fill(range.icon);
    }
    set(person->ranges[0].name, "Rosé \"A\", B;");
    set(person->ranges[1].name, "日本語日本"); // 15 bytes: the longest that fits
    set(person->ranges[2].name, "0~255 ~41");
    // Only the last range is linked, so both kinds occur; it points at channel 1 with value 200.
    person->ranges[2].flags |= PERSON_RANGE_LINKED;
    person->ranges[2].linked_channel = 1;
    person->ranges[2].linked_value = 200;

    // Each preset goes to the front of the list, so the empty one ends up before "Blue". The count
    // of 0 covers a preset without entries.
    for (const int count : {2, 0}) {
        Preset *preset = alloc_preset(uint32_t(count));
        set(preset->name, count ? "Blue" : "Nothing");
        fill_all(preset->options, preset->icon);
        for (int i = 0; i < count; ++i)
            preset->entries[i] = {uint32_t(i + 2), uint8_t(100 + i)};
        preset->next = person->presets;
        person->presets = preset;
        ++person->preset_count;
    }
    // Macros go to the front too: "Lamp on" with three steps ends up before "Empty", which has
    // none.
    for (const int steps : {0, 3}) {
        const uint32_t size = pers_macro_size(uint32_t(steps), 2);
        PersonMacro *macro = alloc_macro(size);
        set(macro->name, steps ? "Lamp on" : "Empty");
        macro->step_count = uint16_t(steps);
        macro->channel_count = 2;
        fill(macro->icon);
        // Fills the whole size that was allocated with bytes counting up from 1, so a dropped or
        // shifted byte is noticed.
        for (uint32_t i = 0; i < size; ++i)
            macro->data[i] = uint8_t(i + 1);
        macro->next = person->macros;
        person->macros = macro;
        ++person->macro_count;
    }

    person->multi_patch_count = 2;
    person->multi_patch = alloc_multi_patch(2);
    for (int i = 0; i < 2; ++i) {
        MultiPatch &part = person->multi_patch[i];
        set(part.file_stem, "Acme_Cell_8ch");
        set(part.manufacturer, "Acme");
        set(part.short_name, "Cell");
        set(part.mode, "8ch");
        fill_all(part.head_offset, part.repeat_count, part.channel_step, part.head_step, part.spare);
    }
    person->element_record_count = 2;
    person->elements = alloc_person_elements(2);
    for (int i = 0; i < 2; ++i) {
        PersonElement &element = person->elements[i];
        fill_all(element.flags, element.lens_width, element.lens_height, element.spare);
        fill_array(element.position);
        fill_array(element.angles);
        // The second element gets column 1 and row 3, so swapping the two would show.
        element.column = i;
        element.row = 3 * i;
    }
    person->emitter_count = 2;
    person->emitters = alloc_person_emitters(2);
    for (int i = 0; i < 2; ++i) {
        PersonEmitter &emitter = person->emitters[i];
        set(emitter.name, "Deep red of a good long name");
        fill_all(emitter.attribute, emitter.x, emitter.y, emitter.luminosity);
    }
}

Personality *make_full_person()
{
    // Attribute 4 comes twice because the next two lines turn these channels into the 16-bit
    // channel and its low half.
    Personality *person = make_person("Acmé", "Spot 7", "Mode 2", {0, 4, 4, 6, 16, 17, 18});
    person->channels[1].type |= CHAN_16BIT;
    person->channels[2].type |= CHAN_16LO;
    for (int i = 0; i < person->channel_count; ++i) {
        PersonChannel &channel = person->channels[i];
        // Odd channels get a locate value with the set flag, even ones plain 0, so both states
        // occur. Channel 3 holds 30. The other three values start at 40, 60 and 80, and with seven
        // channels none of the numbers meet.
        channel.locate_value = uint16_t(i % 2 ? PERSON_VALUE_SET | (i * 10) : 0);
        channel.default_value = uint16_t(PERSON_VALUE_SET | (i + 40));
        channel.low_light = uint16_t(PERSON_VALUE_SET | (i + 60));
        channel.high_light = uint16_t(PERSON_VALUE_SET | (i + 80));
        fill_all(channel.icon, channel.element);
        // Combined with OR, because make_person has already stored the channel code in the lower
        // bits.
        channel.type2 |= uint32_t(i) << PERSON_PART_SHIFT;
    }
    add_rows(person);

    set(person->full_name, "A spot; with \\ and, more");
    set(person->origin_stem, "Acme_Spot 6");
    set(person->alias_name, "Spotty");
    set(person->element_stem, "Acme_Cell");
    set(person->element_manufacturer, "Acme");
    set(person->element_short_name, "Cell");
    set(person->element_mode, "Cell mode");
    set(person->wyg_name, "Spot VII");
    set(person->capture_manufacturer, "ACME");
    set(person->capture_name, "SPOT");
    // The bytes count down from 0xf0, so each one differs from its neighbours and a changed order
    // shows.
    for (size_t i = 0; i < sizeof person->uuid; ++i)
        person->uuid[i] = uint8_t(0xf0 - i);
    person->id = 7;
    person->options = HEAD_OPTIONS_RGB | HEAD_OPTIONS_YOKE;
    person->options2 = HEAD_OPTIONS2_INV_PAN;
    fill_all(person->library_flags, person->icon, person->change_count, person->start_step, person->start_min,
             person->start_max, person->patch_footprint, person->default_curve, person->max_pan,
             person->max_tilt, person->rotation_slow, person->rotation_fast, person->zoom_min,
             person->zoom_max, person->strobe_slow, person->strobe_fast, person->emitter_gamma,
             person->cie_max_x, person->cie_max_y, person->framing_type, person->blade_travel,
             person->blade_max_angle, person->rotation_range, person->framing_spare, person->element_count,
             person->element_channels, person->matrix_layout, person->matrix_spare, person->media_server_kind,
             person->media_server_layers, person->visualiser_spare, person->esta_id, person->rdm_model,
             person->rdm_personality, person->rdm_model_2, person->rdm_personality_2);
    fill_array(person->cie_spare);
    fill_array(person->media_server_spare);
    fill_array(person->rdm_words);
    person->rotation_reverse = true;

    PersonBody &body = person->body;
    fill_all(body.shape, body.base_width, body.base_depth, body.base_height, body.head_width, body.head_depth,
             body.head_height, body.lens_size, body.overall_height, body.weight);
    fill_array(body.sockets);

    PersonPart &part = person->parts[2]; // the rows before it are empty
    set(part.name, "Candy");
    // The count matches the full length of the array that is filled next.
    part.emitter_count = PERSON_PART_EMITTERS;
    fill_array(part.emitters);
    fill_all(part.spare_1, part.type, part.options, part.spare_4, part.spare_5);
    person->parts[3].type = HEAD_FN_TYPE_CANDY; // as an older file gets it

    // These calls come last because they work from the ranges, elements and channels set above;
    // edits made after them would leave the derived data stale.
    pers_index_ranges(person);
    pers_matrix_from_elements(person);
    pers_refresh_derived(person);
    return person;
}

QByteArray record_text(const Personality *personality)
{
    QByteArray text(1 << 20, 0);
    rf_open_memory_write(text.data(), size_t(text.size()));
    pers_write(nullptr, personality);
    // The length is taken while the buffer is still the target. The target is then reset, so that
    // the writer no longer points into an array that passes to the caller.
    text.truncate(int(rf_memory_length()));
    rf_open_memory_write(nullptr, 0);
    return text;
}

Personality *read_record(const QByteArray &record, int version, const PersonReadOptions &options)
{
    char token[rf_field_size];
    rf_clear_errors();
    rf_open_memory_read(record.constData(), size_t(record.size()), version, 0);
    rf_begin_read(nullptr, nullptr);
    // The first token is the kind of the record and has to be consumed before pers_read takes the
    // fields. If there is none, the result is null.
    return rf_read_token(nullptr, token) ? pers_read(nullptr, options) : nullptr;
}
