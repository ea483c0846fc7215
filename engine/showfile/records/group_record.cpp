/*
 * Turns one group into a text record and back. Reading collects the heads that are patched, builds
 * a new Group from them, fills in the settings that the file's version has, and only then frees
 * the old group and enters the new one in group_table. Writing puts out the same fields in the
 * same order. Fields are told apart by their position alone, so both sides have to change
 * together. Lists pass through read_values and store on the way in and through write_list on the
 * way out.
 */
#include "engine/showfile/records/group_record.h"

#include <vector>

#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/queries.h"
#include "engine/show/programmer/selection.h"
#include "engine/foundation/records/field_codec.h"

namespace
{

bool is_patched(uint32_t channel)
{
    return head_patched_record(channel) != nullptr;
}

// ---- Lists behind their count ----

template <typename Each> void write_list(FieldWriter &fields, const uint32_t *list, uint32_t count, Each each)
{
    // A null list is written with count 0, so the loop never reaches through it.
    count = list ? count : 0;
    fields.hex(count, count ? 4 : 1);
    fields.line_end();
    for (uint32_t i = 0; i < count; ++i)
        each(list[i]);
}

// At most `largest` values; the others are dropped, as are those that `keep` refuses.
template <typename Read, typename Keep>
std::vector<uint32_t> read_values(FieldReader &fields, uint32_t count, uint32_t largest, Read read, Keep keep)
{
    // Refused values are still read, so that the field behind the list is found at its place.
    // `largest` limits the values kept, not those read, and fields.more() ends the loop when the
    // count promises more than the record holds.
    std::vector<uint32_t> values;
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        const uint32_t value = read();
        if (values.size() < largest && keep(value))
            values.push_back(value);
    }
    return values;
}

// Overwrites the `list` pointer without freeing it, so it is meant for a group that has no list
// there yet. If the allocation fails the count becomes 0, and pointer and count still agree.
template <typename Count>
void store(const std::vector<uint32_t> &values, uint32_t *(*allocate)(uint32_t), uint32_t *&list,
           Count &count)
{
    list = values.empty() ? nullptr : allocate(uint32_t(values.size()));
    count = list ? Count(values.size()) : 0;
    std::copy_n(values.data(), count, list);
}

constexpr auto any_value = [](uint32_t) { return true; };

// ---- Fields ----

template <typename Fields, typename AnyGroup> void source_fields(Fields &fields, AnyGroup &group)
{
    // Reader and writer both run through these lines, so a field added or moved here changes the
    // format on both sides at once.
    fields.hex(group.type_filter);
    fields.hex(group.source_group);
    fields.hex(group.step);
    fields.hex(group.part);
    fields.hex(group.pair_position);
    fields.hex(group.segment_size);
    fields.hex(group.order_mode);
    fields.hex(group.spread_count);
    fields.hex(group.colour_tag);
    fields.hex(group.grid_mode);
    fields.line_end();
}

void read_settings(FieldReader &fields, Group &group)
{
    const auto hex = [&] {
        uint32_t value = 0;
        fields.hex(value);
        return value;
    };
    // Elements stand in the file as signed decimals: -1 is held as 0xffffffff, and
    // show_write_group casts it back to -1.
    const auto decimal = [&] {
        int32_t value = 0;
        fields.number(value);
        return uint32_t(value);
    };
    if (fields.since(FV_KESTO_GROUP_ELEMENTS)) {
        const uint32_t count = hex();
        store(read_values(fields, count, SELECTION_ELEMENTS, decimal, any_value), alloc_head_elements,
              group.element_selection, group.element_selection_count);
    }
    if (fields.since(FV_KESTO_GROUP_OPTIONS))
        fields.hex(group.flags);
    if (fields.since(FV_KESTO_SUB_GROUPS)) {
        const uint32_t count = hex();
        // Sub-group ids are not looked up in group_table, so a group may name one that is read
        // after it.
        store(read_values(fields, count, GROUP_MAX, hex, any_value), alloc_sub_group, group.sub_groups,
              group.sub_group_count);
    }
    if (fields.since(FV_KESTO_HEAD_ELEMENT_GROUPS)) {
        const uint32_t count = hex();
        store(read_values(fields, count, uint32_t(channel_count), hex, is_patched), alloc_head_elements,
              group.elements, group.element_count);
    }
    if (fields.since(141))
        source_fields(fields, group);
}

} // namespace

Group *show_read_group(FILE *file, int replace)
{
    FieldReader fields(file);
    uint16_t id = 0;
    char name[sizeof Group::name];
    uint32_t head_count = 0;
    fields.hex(id);
    fields.text(name);
    fields.hex(head_count);
    // Has to come before the id is used as an index into group_table.
    if (id > GROUP_MAX) {
        rf_report_error("Group ID out of range");
        return nullptr;
    }
    if (group_table[id] && !replace) {
        rf_report_error("Group already allocated");
        return nullptr;
    }

    const auto hex = [&] {
        uint32_t value = 0;
        fields.hex(value);
        return value;
    };
    // The heads are read before the group is allocated because those that remain decide its size:
    // of 5 heads with 2 not patched, 3 are stored.
    const std::vector<uint32_t> heads =
        read_values(fields, head_count, uint32_t(channel_count), hex, is_patched);
    Group *group = alloc_group(id, uint32_t(heads.size()));
    if (!group)
        return nullptr;
    std::copy(heads.begin(), heads.end(), group->heads);
    std::copy(std::begin(name), std::end(name), group->name);
    if (fields.since(FV_KESTO_ICONS))
        fields.hex(group->icon);
    if (fields.since(FV_KESTO_CHANGE_TICK))
        fields.hex(group->change_count);
    // A stored 0 is raised to 1.
    group->change_count = std::max(group->change_count, 1u);
    read_settings(fields, *group);

    // Up to here the old group is untouched, so a record that is refused or can't be allocated
    // leaves it in the table.
    free_group(group_table[id]);
    group_table[id] = group;
    // The automatic icon and the mask update get only the id, so the new group has to be in the
    // table by now.
    if (!group->icon)
        group->icon = group_auto_icon(id);
    group_update_attr_mask(id);
    return group;
}

int show_write_group(FILE *file, const Group *group)
{
    constexpr int last_with_capital = 200;
    if (!group)
        return 0;
    FieldWriter fields(file);
    const auto hex = [&](uint32_t value) { fields.shortest_hex(value); };
    // Id 200 still gets the capital letter, 201 the small one.
    fields.put(group->id <= last_with_capital ? "G," : "g,");
    fields.hex(group->id);
    fields.text(group->name);
    fields.shortest_hex(group->head_count);
    std::for_each(group->heads, group->heads + group->head_count, hex);
    fields.hex(group->icon);
    fields.line_end();
    fields.hex(group->change_count);
    write_list(fields, group->element_selection, group->element_selection_count,
               [&](uint32_t value) { fields.number(int32_t(value)); });
    fields.line_end();
    fields.hex(group->flags);
    write_list(fields, group->sub_groups, group->sub_group_count, hex);
    write_list(fields, group->elements, group->element_count, hex);
    source_fields(fields, *group);
    fields.end_record();
    return 1;
}

int show_write_groups(FILE *file)
{
    // Null entries of the table are passed on too; show_write_group writes nothing for them.
    for (const Group *group : group_table)
        show_write_group(file, group);
    return 1;
}
