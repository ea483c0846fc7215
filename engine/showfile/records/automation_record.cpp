// Automations.
#include "engine/foundation/host/host.h"
#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/foundation/records/field_codec.h"
#include "engine/showfile/records/view_records.h"
#include "engine/show/settings/views.h"

// One list serves both directions, so its order is the order in the file: five values, the name, a
// line end, then the remaining values. The reserved field goes out as 0 and is dropped when read.
template <typename Fields> static void automation_fields(Fields &fields, Automation &automation)
{
    constexpr int before_name = 5;
    uint32_t reserved = 0;
    fields.hex(automation.value);
    for (int i = 0; i < before_name; ++i)
        fields.hex(automation.values[i]);
    fields.text(automation.name);
    fields.line_end();
    for (size_t i = before_name; i < std::size(automation.values); ++i)
        fields.hex(automation.values[i]);
    fields.number(automation.number);
    fields.hex(automation.change_count);
    fields.hex(reserved);
    if (fields.since(77))
        fields.text_block(automation.text);
}

// The link that holds the automation of this number, or the list's end.
static Automation **find_link(uint32_t id)
{
    // Walks the pointers rather than the automations, so the caller can store through the result
    // in every case: an empty list, a number that was found, or a new one at the end.
    Automation **link = &automation_list;
    while (*link && (*link)->id != id)
        link = &(*link)->next;
    return link;
}

// The number that the record's automation gets, -1 after a report.
static int take_number(int stored, bool from_record)
{
    // A record's own number counts only when the caller asked for it or is replacing; otherwise
    // the host picks a free one.
    if (from_record) {
        if (stored <= AUTOMATION_MAX)
            return stored;
        rf_report_error("Invalid Autom ID ");
        return -1;
    }
    const int free = host_autom_alloc_id();
    if (free < 0 || free > AUTOMATION_MAX) {
        rf_report_error("Out of memory for Autom");
        return -1;
    }
    return free;
}

int show_read_autom(FILE *file, int by_number, int replace)
{
    FieldReader fields(file);
    uint16_t stored = 0;
    fields.hex(stored);
    const int id = take_number(stored, by_number || replace);
    if (id < 0)
        return 0;
    Automation **link = find_link(uint32_t(id));
    if (*link && !replace) {
        rf_report_error("Autom already allocated");
        return 0;
    }
    // A replaced automation is filled in place, so it keeps its link to the next one.
    Automation *automation = *link ? *link : alloc_automation();
    if (!automation)
        return 0;
    automation->id = uint32_t(id);
    automation_fields(fields, *automation);
    // A stored count of 0 becomes 1.
    automation->change_count = std::max(automation->change_count, 1u);
    *link = automation;
    return 1;
}

int show_write_autom(FILE *file, const Automation *stored)
{
    if (!stored)
        return 0;
    // The shared field list takes a reference that it may change, so a copy goes in and the stored
    // automation stays as it is.
    Automation automation = *stored;
    FieldWriter fields(file);
    fields.put("D,");
    fields.hex(uint16_t(automation.id));
    automation_fields(fields, automation);
    fields.end_record();
    return 1;
}

int show_write_automs(FILE *file)
{
    for (const Automation *automation = automation_list; automation; automation = automation->next)
        show_write_autom(file, automation);
    return 1;
}
