// Scene zones.
#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/show/settings/options.h"
#include "engine/foundation/records/field_codec.h"
#include "engine/showfile/records/view_records.h"
#include "engine/show/settings/views.h"

template <typename Fields> static void late_fields(Fields &fields, SceneZone &zone)
{
    fields.hex(zone.value_c, 6);
    fields.hex(zone.value_d, 6);
    fields.hex(zone.value_e);
    fields.hex(zone.value_f, 6);
    fields.hex(zone.value_g);
    for (uint8_t &byte : zone.bytes)
        fields.hex(byte, 3);
    counted_fields(fields, zone.list, 6, [&](auto &value) { fields.hex(value, 6); });
    fields.line_end();
    fields.text(zone.texts[0]);
    fields.text(zone.texts[1]);
}

// Serves reading and writing, so moving a field changes both. A new field needs a version check
// like the one at the end, or older records would be misread.
template <typename Fields> static void zone_fields(Fields &fields, SceneZone &zone)
{
    fields.text(zone.name);
    fields.hex(zone.flags);
    fields.hex(zone.value_a);
    fields.hex(zone.value_b);
    for (uint32_t &value : zone.values)
        fields.hex(value);
    fields.text(zone.name2);
    fields.hex(zone.change_count);
    counted_fields(fields, zone.scenes, 4, [&](auto &scene) {
        fields.line_end();
        fields.text(scene.name);
        for (auto &value : scene.values)
            fields.hex(value);
    });
    fields.line_end();
    // Older records stop here, and the late fields keep what the caller put there.
    if (fields.since(145))
        late_fields(fields, zone);
}

static bool in_use(const SceneZone &zone)
{
    return zone.flags & 1;
}

int show_read_scene_zone(FILE *file, int replace)
{
    FieldReader fields(file);
    uint16_t number = 0;
    fields.hex(number);
    // The number is used directly as an index into scene_zones, so it is checked before anything
    // else; 0 isn't a valid zone.
    if (number < 1 || number > SCENE_ZONES) {
        rf_report_error("Quiram zone ID out of range");
        return 0;
    }
    SceneZone zone = {};
    // Defaults for records from before version 145, which lack these fields; newer records
    // overwrite them.
    zone.value_f = 60;
    zone.bytes[0] = 1;
    zone.bytes[1] = zone.bytes[2] = 100;
    zone_fields(fields, zone);
    zone.change_count = std::max(zone.change_count, 1u);
    // Consoles write some zones twice.
    if (in_use(scene_zones[number]) && !replace && memcmp(&zone, &scene_zones[number], sizeof zone)) {
        rf_report_error("Quiram zone already allocated");
        return 0;
    }
    // Reached when the old zone isn't in use, may be replaced, or equals the new one byte for
    // byte. memcpy carries over any padding, which memcmp compares as well.
    memcpy(&scene_zones[number], &zone, sizeof zone);
    return 1;
}

int show_write_scene_zone(FILE *file, int number)
{
    if (number < 1 || number > SCENE_ZONES)
        return 0;
    FieldWriter fields(file);
    fields.put("z,");
    fields.hex(uint16_t(number));
    zone_fields(fields, scene_zones[number]);
    fields.end_record();
    return 1;
}

// Settings count even when the zone isn't in use, so a save doesn't lose them. A zone read from a
// record before version 145 has content in any case, because value_f is 60 then.
static bool has_content(const SceneZone &zone)
{
    const auto set = [](auto value) { return value != 0; };
    return in_use(zone) || zone.texts[0][0] || zone.texts[1][0] || zone.value_c || zone.value_d ||
           zone.value_e || zone.value_f || zone.value_g ||
           std::any_of(std::begin(zone.bytes), std::end(zone.bytes), set);
}

int show_write_scene_zones(FILE *file)
{
    const uint32_t action = option_quiram_action;
    // Zones up to this number are written even when empty: all of them for 2, 4 and 8, none for 0,
    // and just zone 1 for other values. With 1, zone 1 is written, plus those others that have
    // content.
    const int needed = action == 2 || action == 4 || action == 8 ? SCENE_ZONES : action ? 1 : 0;
    for (int number = 1; number <= SCENE_ZONES; ++number)
        if (number <= needed || has_content(scene_zones[number]))
            show_write_scene_zone(file, number);
    return 1;
}
