/*
 * Reads and writes the 'j' records, which hold either one kind of scale for channels or groups, or
 * the speed masters. A record starts with its kind and a count, and these choose the code for the
 * rest. Only scales other than 256 and speed masters in use are written, so a missing entry stands
 * for the default. That is why reading with `replace` resets the kind before it applies the
 * entries.
 */
#include "engine/showfile/records/globals_record.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "engine/show/heads/heads.h"
#include "engine/show/programmer/users.h"
#include "engine/foundation/records/field_codec.h"

GroupScale group_scales[GROUP_MAX + 1];

namespace
{

constexpr uint32_t unscaled = 256;
constexpr uint32_t master_in_use = 0x1;
constexpr uint32_t master_locked = 0x8000;
constexpr int names_since = 151;

// ---- Scales ----

bool is_group_kind(int kind)
{
    return kind >= GLOBAL_GROUP_SCALE;
}

// The first index past the end. For channels it is the current channel_count, so channels must
// exist before their scales are read, or the entries are dropped.
int end_of_kind(int kind)
{
    return is_group_kind(kind) ? GROUP_MAX + 1 : channel_count;
}

uint32_t scale_of(int kind, int index)
{
    switch (kind) {
    case GLOBAL_CHANNEL_SCALE:
        return head_table[index].level_scale;
    case GLOBAL_CHANNEL_SCALE_B:
        return head_table[index].level_scale_b;
    case GLOBAL_CHANNEL_SCALE_C:
        return head_table[index].level_scale_c;
    case GLOBAL_GROUP_SCALE:
        return group_scales[index].scale;
    case GLOBAL_GROUP_SCALE_B:
        return group_scales[index].scale_b;
    default:
        return group_scales[index].scale_c;
    }
}

// The first two scales of each sort are stored in 16 bits, the third is passed on at full width.
// An unknown kind changes nothing.
void set_scale(int kind, int index, uint32_t value)
{
    switch (kind) {
    case GLOBAL_CHANNEL_SCALE:
        head_table[index].level_scale = uint16_t(value);
        break;
    case GLOBAL_CHANNEL_SCALE_B:
        head_table[index].level_scale_b = uint16_t(value);
        break;
    case GLOBAL_CHANNEL_SCALE_C:
        head_table[index].level_scale_c = value;
        break;
    case GLOBAL_GROUP_SCALE:
        group_scales[index].scale = uint16_t(value);
        break;
    case GLOBAL_GROUP_SCALE_B:
        group_scales[index].scale_b = uint16_t(value);
        break;
    case GLOBAL_GROUP_SCALE_C:
        group_scales[index].scale_c = value;
        break;
    }
}

// Gives the indices worth writing. Index 0 is left out, as the reader doesn't accept it either,
// and so are the scales of groups that don't exist.
std::vector<int> scaled(int kind)
{
    std::vector<int> indices;
    for (int i = 1; i < end_of_kind(kind); ++i)
        if (scale_of(kind, i) != unscaled && (!is_group_kind(kind) || group_table[i]))
            indices.push_back(i);
    return indices;
}

void write_scales(FieldWriter &fields, int kind, const std::vector<int> &indices)
{
    for (int index : indices) {
        // Group 3 at half scale, 128, becomes the pair 3 and 80, in hex.
        fields.shortest_hex(index);
        fields.shortest_hex(scale_of(kind, index));
        fields.line_end();
    }
}

void read_scales(FieldReader &fields, int kind, uint32_t count, bool replace)
{
    if (replace)
        for (int i = 0; i < end_of_kind(kind); ++i)
            set_scale(kind, i, unscaled);
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        uint32_t index = 0, value = 0;
        fields.shortest_hex(index);
        fields.shortest_hex(value);
        // The comparison is unsigned and comes before the conversion to int, so an index too large
        // for an int can't turn negative and pass.
        if (index >= 1 && index < uint32_t(end_of_kind(kind)))
            set_scale(kind, int(index), value);
    }
}

// ---- Speed masters ----

std::vector<int> masters_in_use()
{
    std::vector<int> masters;
    for (int i = 0; i < SPEED_MASTERS; ++i)
        if (speed_masters[i].flags & master_in_use)
            masters.push_back(i);
    return masters;
}

// Names stand without quotes unless one would break the record.
void write_name(FieldWriter &fields, const char *name)
{
    if (strpbrk(name, ",;\\\"\n\r\t")) {
        fields.text_block(name);
    } else {
        fields.put(rf_quote_ascii(name));
        fields.put(",");
    }
}

// Writes two lists, first the values of all masters and then their names. The number is repeated
// in the second list because each line finds its master by it.
void write_speed_masters(FieldWriter &fields, const std::vector<int> &masters)
{
    for (int i : masters) {
        fields.shortest_hex(i);
        fields.shortest_hex(speed_masters[i].flags);
        fields.shortest_hex(speed_masters[i].tap_time);
        fields.number(speed_masters[i].period);
        fields.line_end();
    }
    for (int i : masters) {
        fields.shortest_hex(i);
        write_name(fields, speed_masters[i].name);
        fields.line_end();
    }
}

// Reads all fields before it checks the number, so an entry out of range is skipped as a whole and
// the next one starts in the right place.
void read_speed_master(FieldReader &fields)
{
    uint32_t number = 0;
    SpeedMaster read = {};
    fields.shortest_hex(number);
    fields.shortest_hex(read.flags);
    fields.shortest_hex(read.tap_time);
    fields.number(read.period);
    if (number >= SPEED_MASTERS)
        return;
    SpeedMaster &master = speed_masters[number];
    master.flags = read.flags;
    master.tap_time = read.tap_time;
    master.period = master.current_period = read.period;
    // The name comes in the second list. Files without that list leave it empty.
    master.name[0] = 0;
    // Called last, when the new flags and period are in place.
    speed_master_level(int(number));
}

void read_speed_masters(FieldReader &fields, uint32_t count, bool replace, bool keep_locked)
{
    if (replace)
        for (SpeedMaster &master : speed_masters)
            if (!keep_locked || !(master.flags & master_locked))
                master = {};
    for (uint32_t i = 0; i < count && fields.more(); ++i)
        read_speed_master(fields);
    if (!fields.since(names_since))
        return;
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        uint32_t number = 0;
        // The copy below takes all 16 bytes, so SpeedMaster::name must be at least this large.
        char name[16];
        fields.shortest_hex(number);
        fields.text(name);
        if (number < SPEED_MASTERS)
            memcpy(speed_masters[number].name, name, sizeof name);
    }
}

} // namespace

int show_read_globals(FILE *file, int replace, int keep_locked)
{
    FieldReader fields(file);
    uint32_t kind = 0, count = 0;
    fields.hex(kind);
    fields.hex(count);
    // A record of an unknown kind changes nothing and still counts as read.
    switch (kind) {
    case GLOBAL_CHANNEL_SCALE:
    case GLOBAL_CHANNEL_SCALE_B:
    case GLOBAL_CHANNEL_SCALE_C:
    case GLOBAL_GROUP_SCALE:
    case GLOBAL_GROUP_SCALE_B:
    case GLOBAL_GROUP_SCALE_C:
        read_scales(fields, int(kind), count, replace);
        break;
    case GLOBAL_SPEED_MASTERS:
        read_speed_masters(fields, count, replace, keep_locked);
        break;
    }
    return 1;
}

int show_write_globals(FILE *file, int kind, int always)
{
    const std::vector<int> entries = kind == GLOBAL_SPEED_MASTERS ? masters_in_use() : scaled(kind);
    // With `always`, an empty kind gives a record with count 0. Read with `replace`, it sets the
    // whole kind back to its defaults.
    if (entries.empty() && !always)
        return 0;
    // Must be off before the first field is written.
    rf_scrambled_out = false;
    FieldWriter fields(file);
    fields.put("j,");
    fields.hex(uint32_t(kind));
    fields.hex(uint32_t(entries.size()));
    fields.line_end();
    if (kind == GLOBAL_SPEED_MASTERS)
        write_speed_masters(fields, entries);
    else
        write_scales(fields, kind, entries);
    fields.end_record();
    return 1;
}

int show_write_globals_all(FILE *file, int always)
{
    // Each kind gets a record of its own. The result is 1 even when no kind had anything to write.
    for (int kind : {GLOBAL_GROUP_SCALE, GLOBAL_GROUP_SCALE_B, GLOBAL_GROUP_SCALE_C, GLOBAL_CHANNEL_SCALE,
                     GLOBAL_CHANNEL_SCALE_B, GLOBAL_CHANNEL_SCALE_C, GLOBAL_SPEED_MASTERS})
        show_write_globals(file, kind, always);
    return 1;
}
