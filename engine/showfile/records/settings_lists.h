// The end of the 'Y' record: wings, favourites, pages and pictures.
#pragma once

#include "engine/foundation/host/host.h"
#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/settings/settings.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/records/settings_versions.h"
#include "engine/showfile/show_images.h"

// Wings and pages as they were when a user stored the settings.
template <typename Fields> void settings_wing_fields(Fields &fields, uint16_t wings)
{
    fields.in(SETTINGS_VALUES);
    list_fields(fields, wings, wing_table, [&](auto &wing) {
        fields.unused(4, wing.flags);
        fields.unused(4, wing.words_2[0]);
        fields.unused(4, wing.words_2[1]);
        fields.unused(4, wing.words_4[0]);
        fields.hex(wing.words_4[1]);
        fields.line_end();
    });
    if (!fields.since(FV_KESTO_WING))
        return;
    list_fields(fields, wings, wing_table, [&](auto &wing) {
        fields.words(wing.words_4[2], wing.words_4[3]);
        fields.line_end();
    });
}

template <typename Fields> void favourite_fields(Fields &fields, StackFavourite &favourite, uint16_t &last)
{
    fields.hex(favourite.flags);
    for (uint32_t &value : favourite.values)
        fields.hex(value);
    fields.words(favourite.value, favourite.values_2[0], favourite.values_2[1]);
    fields.text(favourite.name);
    if (last)
        fields.hex(favourite.last_value);
    for (int more = 1; more < last && fields.more(); ++more)
        fields.unused(8);
    fields.line_end();
}

inline void favourite_list_fields(SettingsWriter &fields)
{
    constexpr uint32_t in_use = 0x1;
    const auto used = [](const StackFavourite &favourite) { return favourite.flags & in_use; };
    uint16_t last_values = 1;
    const auto count = std::count_if(stack_favourites, std::end(stack_favourites), used);
    fields.shortest_hex(uint16_t(count));
    if (!count)
        return;
    fields.shortest_hex(last_values);
    fields.line_end();
    for (int i = 0; i < STACK_FAVOURITES; ++i) {
        if (!used(stack_favourites[i]))
            continue;
        fields.hex(uint16_t(i));
        favourite_fields(fields, stack_favourites[i], last_values);
    }
}

inline void favourite_list_fields(SettingsReader &fields)
{
    uint16_t count = 0, last_values = 0;
    fields.hex(count);
    if (count)
        fields.hex(last_values);
    for (int i = 0; i < count && fields.more(); ++i) {
        uint16_t number = STACK_FAVOURITES;
        StackFavourite favourite = {};
        fields.hex(number);
        favourite_fields(fields, favourite, last_values);
        if (number < STACK_FAVOURITES)
            stack_favourites[number] = favourite;
    }
}

// An array with the count of its entries in front.
template <typename Fields, typename Array> void settings_list(Fields &fields, Array &array)
{
    fields.in(EVERY_GROUP);
    uint16_t count = std::size(array);
    fields.hex(count, 1);
    fields.in(SETTINGS_VALUES);
    list_fields(fields, count, array, [&](auto &value) { fields.hex(value); });
    fields.line_end();
}

template <typename Fields> void settings_page_fields(Fields &fields)
{
    fields.in(SETTINGS_VALUES);
    fields.hex(console_setup.layout[1]);
    settings_list(fields, console_setup.layout_entries);

    // The pages on the wings are set by another record. The pages in this one are only reported to the host.
    uint16_t pages[WING_COUNT];
    std::copy(std::begin(wing_pages), std::end(wing_pages), pages);
    settings_list(fields, pages);
    fields.in(SETTINGS_VALUES);
    if (Fields::reading && fields.taking())
        for (int wing = 0; wing < WING_COUNT; ++wing)
            host_setting_value_read(wing, pages[wing]);
    fields.hex(page_set);
    settings_list(fields, page_sets);
}

template <typename Fields> void show_image_fields(Fields &fields, ShowImage &image)
{
    char path[rf_field_size] = "";
    float x = image.x, y = image.y, scale = image.scale, rotation = image.rotation, level = image.level;
    auto flags = int32_t(image.flags);
    snprintf(path, sizeof path, "%s", image.path.toUtf8().constData());
    fields.text(path);
    for (float *value : {&level, &rotation, &x, &y, &scale})
        fields.number(*value);
    if constexpr (Fields::reading)
        fields.skip(2);
    else
        fields.put("0.0,0.0,");
    fields.number(flags);
    fields.line_end();
    if constexpr (Fields::reading) {
        show_image_set_path(image, QString::fromUtf8(path));
        show_image_set_level(image, level);
        show_image_set_rotation(image, rotation);
        show_image_set_place(image, x, y);
        show_image_set_scale(image, scale);
        show_image_set_flags(image, uint32_t(flags));
    }
}

template <typename Fields> void settings_image_fields(Fields &fields)
{
    int32_t count = 0;
    QVector<std::pair<int, int>> places;
    if constexpr (!Fields::reading) {
        places = show_images_collect(show_images());
        count = places.size();
    }
    fields.in(SETTINGS_IMAGES);
    const bool wanted = fields.taking();
    fields.in(EVERY_GROUP);
    fields.number(count);
    for (int i = 0; i < count && fields.more(); ++i) {
        int32_t view = Fields::reading ? -1 : places[i].first, index = Fields::reading ? 0 : places[i].second;
        fields.number(view);
        fields.number(index);
        ShowImage dropped;
        ShowImage *image = wanted ? show_image_get(show_images(), view, index) : nullptr;
        show_image_fields(fields, image ? *image : dropped);
    }
}
