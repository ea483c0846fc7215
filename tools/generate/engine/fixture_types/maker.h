// Builds a fixture type line by line.
//
//   FixtureMaker f("Generic", "Par", "4ch", "LED par");
//   f.channel("Dimmer", ATTRIB_INTENSITY).home(0, 255);
//   f.channel("Pan", ATTRIB_PAN).fine().home(0x8000);
//   f.channel("Strobe", ATTRIB_SHUT).range(0, 7, "Open", RANGE_TYPE_SHUTTER_OPEN);
#pragma once

#include "engine/foundation/tables/attrib_mask.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/edit/edit.h"
#include "engine/personality/fixture_stem.h"
#include "engine/personality/icons/builtin_colours.h"
#include "engine/personality/icons/icons.h"
#include "engine/personality/library/attributes.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/queries.h"

#include <QUuid>
#include <algorithm>
#include <cstring>
#include <memory>
#include <vector>

// One light source of an LED fixture. The luminosity is relative to the others.
struct Led {
    const char *name;
    int attribute;
    float x, y, luminosity;
};

class FixtureMaker
{
public:
    FixtureMaker(const char *manufacturer, const char *name, const char *mode, const char *full_name)
        : person(alloc_person(0), free_person)
    {
        set(person->manufacturer, manufacturer);
        set(person->short_name, name);
        set(person->mode, mode);
        set(person->full_name, full_name);
        set(person->file_stem, FixtureStem(manufacturer, name, mode).text());
    }

    // For the fields that need no call here.
    Personality *operator->() const { return person.get(); }
    Personality *get() const { return person.get(); }

    // The channels from here on belong to a cell and to a part of the fixture (from 0).
    FixtureMaker &cell(int number, int part_index = 0)
    {
        element = uint16_t(number);
        part = uint32_t(part_index);
        return *this;
    }

    // Appends a channel. What follows it belongs to it.
    FixtureMaker &channel(const char *name, int attribute)
    {
        append(name, attribute, attribute == ATTRIB_INTENSITY ? CHAN_HTP : CHAN_LTP);
        width = 1;
        return home(0);
    }

    // Makes the last channel one of 16 bits; a second call makes it one of 24.
    FixtureMaker &fine()
    {
        const PersonChannel coarse = person->channels[person->channel_count - width];
        const QByteArray name = QByteArray(coarse.name) + (width == 1 ? " Fine" : " Low");
        append(name, int(coarse.attribute),
               (coarse.type & (CHAN_HTP | CHAN_LTP)) | (width == 1 ? CHAN_16LO : CHAN_24BIT));
        ++width;
        person->channels[person->channel_count - width].type |= CHAN_16BIT;
        return home(0);
    }

    // The value when nothing is programmed, and the one that shows the fixture when it is located. Both have
    // the width of the channel.
    FixtureMaker &home(int value) { return home(value, value); }
    FixtureMaker &home(int value, int located)
    {
        for (int i = 1; i <= width; ++i) {
            PersonChannel &channel = person->channels[person->channel_count - i];
            channel.default_value = uint16_t(PERSON_VALUE_SET | (value & 0xff));
            channel.locate_value = uint16_t(PERSON_VALUE_SET | (located & 0xff));
            value >>= 8;
            located >>= 8;
        }
        return *this;
    }

    FixtureMaker &range(int low, int high, const char *name, uint32_t flags = 0, uint32_t icon = 0)
    {
        const int n = person->range_count;
        pers_insert_range(get(), n);
        PersonRange &range = person->ranges[n];
        range = {};
        range.channel = uint16_t(person->channel_count - width);
        range.low = uint8_t(low);
        range.high = uint8_t(high);
        range.flags = uint16_t(flags);
        range.icon = icon;
        set(range.name, name);
        return *this;
    }

    // One range for each name, a value wide, from 0 on; the last one lasts to `end`.
    FixtureMaker &choices(std::initializer_list<const char *> names, int end = 255)
    {
        int value = 0;
        for (const char *name : names) {
            range(value, value + 1 == int(names.size()) ? end : value, name);
            ++value;
        }
        return *this;
    }

    // Sets the last channel to a value for some seconds, then back to 0.
    FixtureMaker &macro(const char *name, int value, int seconds)
    {
        PersonMacro *last = pers_macro_at(get(), person->macro_count - 1);
        PersonMacro *macro = pers_add_macro(get(), last, 2, 1);
        set(macro->name, name);
        const int data[] = {person->channel_count - 1, 10 * seconds, value, 0, 0};
        std::copy(std::begin(data), std::end(data), macro->data);
        return *this;
    }

    FixtureMaker &palette(const char *name, uint32_t kind, uint32_t icon, std::vector<PresetEntry> entries)
    {
        Preset *last = pers_preset_at(get(), person->preset_count - 1);
        Preset *preset = pers_add_preset(get(), last, int(entries.size()));
        set(preset->name, name);
        preset->options = uint16_t(kind);
        preset->icon = icon;
        std::copy(entries.begin(), entries.end(), preset->entries);
        return *this;
    }

    FixtureMaker &leds(std::initializer_list<Led> sources)
    {
        pers_emitter_resize(get(), int(sources.size()));
        PersonEmitter *emitter = person->emitters;
        for (const Led &led : sources) {
            set(emitter->name, led.name);
            emitter->attribute = uint16_t(led.attribute);
            emitter->x = led.x;
            emitter->y = led.y;
            emitter->luminosity = led.luminosity;
            ++emitter;
        }
        return *this;
    }

    // Names a part and tells which of the fixture's light sources it has.
    FixtureMaker &named_part(int index, const char *name, uint32_t type, int led_count, uint32_t options = 0)
    {
        PersonPart &row = person->parts[index];
        set(row.name, name);
        row.type = type;
        row.options = options;
        row.emitter_count = uint16_t(led_count);
        for (int i = 0; i < led_count; ++i)
            row.emitters[i] = uint16_t(i);
        return *this;
    }

    FixtureMaker &grid(int columns, int rows)
    {
        person->matrix_width = uint16_t(columns);
        person->matrix_height = uint16_t(rows);
        person->element_count = uint16_t(columns * rows);
        return *this;
    }

    // The cells are fixtures of another type, before or behind the fixture's own channels.
    FixtureMaker &cells_of(const FixtureMaker &cell_type, uint32_t place)
    {
        person->options |= place;
        person->element_channels = cell_type->channel_count;
        set(person->element_stem, cell_type->file_stem);
        set(person->element_manufacturer, cell_type->manufacturer);
        set(person->element_short_name, cell_type->short_name);
        set(person->element_mode, cell_type->mode);
        return *this;
    }

    // A fixture that is several others side by side.
    FixtureMaker &contains(const FixtureMaker &other, int count, int first_head)
    {
        person->options |= HEAD_OPTIONS_MULTI;
        const int n = person->multi_patch_count;
        pers_insert_multi_patch(get(), n);
        MultiPatch &part = person->multi_patch[n];
        part = {};
        set(part.file_stem, other->file_stem);
        set(part.manufacturer, other->manufacturer);
        set(part.short_name, other->short_name);
        set(part.mode, other->mode);
        part.repeat_count = uint16_t(count);
        part.head_offset = uint32_t(first_head);
        return *this;
    }

    // The manufacturer id is one of those that ESTA leaves free for prototypes.
    FixtureMaker &rdm(int model, int mode_number)
    {
        person->esta_id = 0x7FF0;
        person->rdm_model = uint16_t(model);
        person->rdm_personality = uint16_t(mode_number);
        return *this;
    }

    FixtureMaker &uuid(const char *text)
    {
        memcpy(person->uuid, QUuid(text).toRfc4122().constData(), sizeof person->uuid);
        return *this;
    }

    // Derives what reading the file will derive, and where it may start in a universe.
    void finish()
    {
        const int count = pers_channel_count(get());
        const QByteArray mode = person->mode;
        if (count && mode.endsWith("ch") && !(' ' + mode).endsWith(' ' + QByteArray::number(count) + "ch"))
            qFatal("%s has %d channels", person->file_stem, count);
        if (!(person->options & HEAD_OPTIONS_MULTI))
            person->start_max = uint16_t(513 - count);
        if (person->start_max == 1)
            person->start_min = 0; // a fixture as long as a universe; the two have to differ
        set_light_values();
        pers_index_ranges(get());
        pers_refresh_derived(get());
        pers_after_read(get());
    }

private:
    // Names are never cut: people see them.
    template <size_t size> static void set(char (&field)[size], const char *text)
    {
        if (strlen(text) >= size)
            qFatal("\"%s\" is too long", text);
        strcpy(field, text);
    }

    void append(const char *name, int attribute, uint32_t type)
    {
        pers_set_channel_count(get(), person->channel_count + 1);
        PersonChannel &channel = person->channels[person->channel_count - 1];
        set(channel.name, name);
        channel.attribute = uint32_t(attribute);
        channel.type = type;
        channel.type2 = attr_channel_code(attribute) | part << PERSON_PART_SHIFT;
        channel.element = element;
    }

    // High light: as located, wherever the head points. Low light: dark blue where the fixture can do that,
    // else half as bright.
    void set_light_values()
    {
        const Preset *blue = person->presets;
        while (blue && strcmp(blue->name, "Blue"))
            blue = blue->next;
        for (int i = 0; i < person->channel_count; ++i) {
            PersonChannel &channel = person->channels[i];
            if (!bit_test(uint16_t(channel.attribute), attrib_mask_position))
                channel.high_light = channel.locate_value;
            if (channel.attribute == ATTRIB_INTENSITY)
                channel.low_light = uint16_t(PERSON_VALUE_SET | (blue ? 255 : 128));
        }
        for (int i = 0; blue && i < blue->count; ++i)
            person->channels[blue->entries[i].channel].low_light =
                uint16_t(PERSON_VALUE_SET | blue->entries[i].value);
    }

    std::unique_ptr<Personality, decltype(&free_person)> person;
    uint16_t element = 0;
    uint32_t part = 0;
    int width = 1; // channels that the last one takes
};
