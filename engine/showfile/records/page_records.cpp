// Pages, and which of them the wings show.
#include "engine/show/cues/stacks.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/show/settings/options.h"
#include "engine/foundation/records/field_codec.h"
#include "engine/showfile/records/view_records.h"

// ---- Pages ----

template <typename Fields, typename Each>
static void playback_fields(Fields &fields, Page &page, int count, Each each)
{
    constexpr int first_line = 10, per_line = 24;
    for (int i = 0; i < count && fields.more(); ++i) {
        PlaybackSlot passed_over = {};
        each(i < PLAYBACK_COUNT ? page.playbacks[i] : passed_over);
        if ((i + 1 - first_line) % per_line == 0)
            fields.line_end();
    }
    fields.line_end();
}

// Whether levels belong to the user and not to the show.
static bool levels_are_users()
{
    return net_session_mode && option_playback_sync == PLAYBACK_SYNC_USER;
}

template <typename Fields> static void page_fields(Fields &fields, Page &page)
{
    uint16_t playbacks = PLAYBACK_COUNT;
    uint16_t groups = 0; // the number of groups of five values, which are no longer used
    fields.text(page.name);
    fields.hex(playbacks);
    if (fields.since(FV_KESTO))
        fields.hex(page.value);
    if (fields.since(5))
        fields.hex(groups);
    fields.line_end();
    playback_fields(fields, page, playbacks, [&](PlaybackSlot &slot) {
        fields.hex(slot.stack);
        fields.hex(slot.value);
        if (!fields.since(FV_KESTO))
            slot = {};
    });
    if constexpr (Fields::reading)
        fields.skip(5 * groups);
    if (fields.since(FV_KESTO_ICONS))
        fields.hex(page.value2);
    if (fields.since(FV_KESTO_CHANGE_TICK))
        fields.hex(page.change_count);
    fields.line_end();
    if (fields.since(57) && !(Fields::reading && levels_are_users()))
        playback_fields(fields, page, playbacks,
                        [&](PlaybackSlot &slot) { fields.shortest_hex(slot.level); });
}

static void take_playbacks(int number, Page &read, bool notify)
{
    for (int i = 0; i < PLAYBACK_COUNT; ++i) {
        PlaybackSlot &slot = read.playbacks[i];
        CueStack *stack = slot.stack >= 1 && slot.stack <= STACK_MAX ? stack_table[slot.stack] : nullptr;
        if (!stack)
            slot.stack = 0, slot.value = 0;
        const uint16_t present = page_table[number].playbacks[i].stack;
        if (present && (!stack || (notify && slot.stack != present)))
            pb_unassign_checked(number, i, 0);
        if (stack)
            stack->on_playback = 1;
    }
}

int show_read_page(FILE *file, int notify)
{
    FieldReader fields(file);
    uint16_t number = 0;
    fields.hex(number);
    if (number > PAGE_MAX) {
        rf_report_error("Page out of range");
        return 0;
    }
    Page read = page_table[number]; // a level that the record doesn't have stays
    for (PlaybackSlot &slot : read.playbacks)
        slot = {0, 0, slot.level};
    read.value = 0;
    read.value2 = 0;
    read.change_count = 1;
    page_fields(fields, read);
    read.change_count = std::max(read.change_count, 1u);
    take_playbacks(number, read, notify);
    page_table[number] = read;
    return 1;
}

int show_write_page(FILE *file, int number)
{
    if (number < 0 || number > PAGE_MAX)
        return 0;
    FieldWriter fields(file);
    fields.put("B,");
    fields.hex(uint16_t(number));
    page_fields(fields, page_table[number]);
    fields.end_record();
    return 1;
}

static bool has_content(const Page &page)
{
    return page.name[0] || std::any_of(std::begin(page.playbacks), std::end(page.playbacks),
                                       [](const PlaybackSlot &slot) { return slot.stack; });
}

int show_write_pages(FILE *file)
{
    for (int number = 0; number <= PAGE_MAX; ++number)
        if (has_content(page_table[number]))
            show_write_page(file, number);
    return 1;
}

// ---- What the wings show ----

template <typename Fields>
static void map_fields(Fields &fields, uint16_t (&pages)[WING_COUNT], uint16_t &set,
                       uint16_t (&sets)[PAGE_SETS])
{
    const auto each = [&](auto &value) { fields.hex(value); };
    counted_fields(fields, pages, 4, each);
    fields.line_end();
    fields.hex(set);
    counted_fields(fields, sets, 4, each);
}

int show_read_playback_maps(FILE *file)
{
    constexpr int wing_window = 17;
    FieldReader fields(file);
    uint16_t pages[WING_COUNT] = {};
    map_fields(fields, pages, page_set, page_sets);
    if (page_set >= PAGE_SETS)
        page_set = 0;
    for (int wing = 0; wing < WING_COUNT; ++wing) {
        if (pages[wing] < 1 || pages[wing] > PAGE_MAX)
            continue;
        wing_pages[wing] = pages[wing];
        host_window_command(wing_window, wing, pages[wing], 0);
    }
    return 1;
}

int show_write_playback_maps(FILE *file)
{
    FieldWriter fields(file);
    fields.put("Q,");
    map_fields(fields, wing_pages, page_set, page_sets);
    fields.end_record();
    return 1;
}
