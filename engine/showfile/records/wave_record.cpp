/*
 * Reads and writes the records of FX waves and keeps the waves it reads in wave_list, sorted by
 * id. Reader and writer share two field templates, so both follow one field order. A record goes
 * into a WaveDraft first; once it has been read completely, a wave is allocated or resized and
 * then filled from the draft. read_start has to run before read_rest, since its counts tell how
 * many cells follow.
 */
#include <algorithm>
#include <array>
#include <cstdio>
#include <strings.h>
#include <vector>

#include "engine/show/edits/sync.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/foundation/time/time_units.h"
#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/showfile/records/fx_record.h"
#include "engine/foundation/records/field_codec.h"
#include "engine/show/edits/autosave.h"
#include "engine/showfile/show_file.h"

namespace
{

// ---- Fields ----

template <typename Fields, typename AnyWave> void setting_fields(Fields &fields, AnyWave &wave)
{
    fields.hex(wave.flags);
    fields.hex(wave.attributes[0]);
    fields.hex(wave.attributes[1]);
    if (fields.since(FV_KESTO_WAVE3)) {
        fields.hex(wave.attributes[2]);
        fields.hex(wave.period);
    }
    fields.hex(wave.size);
    fields.hex(wave.spread);
    fields.hex(wave.kind);
    fields.hex(wave.flags2);
    fields.hex(wave.word2);
    fields.line_end();
}

// The fields for a wave's attributes. The first three are among the settings. `attributes` may be more than a
// wave can have.
template <typename Fields, typename AnyWave>
void closing_fields(Fields &fields, AnyWave &wave, int attributes)
{
    if (fields.since(FV_KESTO_ICONS))
        fields.hex(wave.icon);
    if (fields.since(FV_KESTO_FX_MULTI_ATTRIBS))
        for (int i = 3; i < attributes && fields.more(); ++i) {
            // Surplus attributes still have to be consumed, or the fields after them would be read
            // from the wrong place.
            uint32_t dropped = 0;
            if (i < EFFECT_ATTRIBUTES)
                fields.hex(wave.attributes[i]);
            else
                fields.hex(dropped);
        }
    fields.line_end();
    if (fields.since(FV_KESTO_CHANGE_TICK))
        fields.hex(wave.change_count);
    fields.line_end();
    if (fields.since(FV_KESTO_GROUP_OPTIONS))
        for (auto &word : wave.words)
            fields.shortest_hex(word);
}

// The order of the cells in a record; in memory the steps of an attribute follow one another.
template <typename Visit> void each_cell(const Wave &wave, int attributes, Visit visit)
{
    // Without this, counts such as 65535 heads by 65535 steps would mean billions of passes that
    // visit nothing.
    if (!attributes)
        return;
    for (int head = 0; head < wave.head_count; ++head)
        for (int step = 0; step < wave.step_count; ++step)
            for (int attribute = 0; attribute < attributes; ++attribute)
                if (!visit(head, attribute, step))
                    return;
}

// The wave's counts must match the size of its cells. With 2 attributes and 4 steps, head 1,
// attribute 1, step 2 is cell (1 * 2 + 1) * 4 + 2 = 14.
uint16_t &cell_of(const Wave &wave, int head, int attribute, int step)
{
    return wave
        .cells[(size_t(head) * wave.attribute_count + size_t(attribute)) * wave.step_count + size_t(step)];
}

// ---- Reading ----

struct WaveDraft {
    Wave wave = {}; // the wave's settings; attribute_count is at most EFFECT_ATTRIBUTES
    int attributes; // as many as the record has
    std::vector<uint8_t> values;
    std::vector<uint8_t> curves;
};

// False when the record ends before its last value.
bool read_bytes(FieldReader &fields, const WaveDraft &draft, std::vector<uint8_t> &bytes)
{
    bool complete = true;
    each_cell(draft.wave, draft.attributes, [&](int, int attribute, int) {
        complete = fields.more();
        uint8_t byte = 0;
        fields.hex(byte);
        // Keeps the list in step with the wave's cells, which have no place for surplus
        // attributes.
        if (attribute < EFFECT_ATTRIBUTES)
            bytes.push_back(byte);
        return complete;
    });
    return complete;
}

bool read_rest(FieldReader &fields, WaveDraft &draft)
{
    constexpr uint8_t curves = 50;
    constexpr uint16_t old_full_size = 255;
    constexpr uint16_t first_flags2 = 0xFF0F;
    Wave &wave = draft.wave;
    // Set before the fields are read: a record too old to hold a period keeps this default.
    wave.period = uint16_t(std::min(ms_to_time_units(default_chase_timing.period), 0xFFFFu));
    wave.change_count = 1;
    setting_fields(fields, wave);
    // Older records store full size as 255, which is 256 now; their other sizes stay as they are.
    if (!fields.since(FV_KESTO_CHANGE_TICK) && wave.size == old_full_size)
        wave.size = old_full_size + 1;
    // Clears bits 4 to 7: 0x12F3 becomes 0x1203.
    if (!fields.since(147))
        wave.flags2 &= first_flags2;
    // All values come first, then all curves. Records before FV_KESTO have no curves, and fill()
    // then uses 0.
    if (!read_bytes(fields, draft, draft.values) ||
        (fields.since(FV_KESTO) && !read_bytes(fields, draft, draft.curves))) {
        rf_report_error("FX Wave data incomplete");
        return false;
    }
    std::replace_if(
        draft.curves.begin(), draft.curves.end(), [](uint8_t curve) { return curve >= curves; }, 0);
    closing_fields(fields, wave, draft.attributes);
    wave.change_count = std::max(wave.change_count, 1u);
    for (uint32_t &attribute : wave.attributes)
        if (attribute >= EFFECT_ATTRIBUTES)
            attribute = 0;
    return true;
}

// The wave must already have the draft's counts, since each of its cells takes the next value in
// record order. Value 0x20 with curve 3 becomes cell 0x0320.
void fill(Wave &wave, const WaveDraft &draft)
{
    size_t next = 0;
    each_cell(wave, wave.attribute_count, [&](int head, int attribute, int step) {
        const uint8_t curve = next < draft.curves.size() ? draft.curves[next] : 0;
        cell_of(wave, head, attribute, step) = uint16_t(draft.values[next++] | curve << 8);
        return true;
    });
    // The draft has no list link, cells or id of its own, so the wave's are put back after the
    // copy.
    const Wave own = wave;
    wave = draft.wave;
    wave.next = own.next;
    wave.cells = own.cells;
    wave.cells_apart = own.cells_apart;
    wave.id = own.id;
}

// The fields in front of the settings. Returns the wave's id in the file.
uint16_t read_start(FieldReader &fields, WaveDraft &draft)
{
    uint16_t id = 0, attributes = 0;
    fields.hex(id);
    fields.text(draft.wave.name);
    fields.hex(draft.wave.head_count);
    fields.hex(attributes);
    fields.hex(draft.wave.step_count);
    draft.attributes = attributes;
    draft.wave.attribute_count = std::min<uint16_t>(attributes, EFFECT_ATTRIBUTES);
    return id;
}

// ---- Waves that are there already ----

template <typename Test> Wave *find_wave(Test test)
{
    Wave *wave = wave_list;
    while (wave && !test(*wave))
        wave = wave->next;
    return wave;
}

// Gives 3 when 1, 2 and 4 are taken. With all ids taken it goes past WAVE_MAX, which make_wave
// refuses.
int lowest_free_id()
{
    int id = 1;
    while (find_wave([&](const Wave &wave) { return wave.id == id; }))
        ++id;
    return id;
}

void insert(Wave *wave)
{
    Wave **link = &wave_list;
    while (*link && (*link)->id <= wave->id)
        link = &(*link)->next;
    wave->next = *link;
    *link = wave;
}

// The flag for a built-in name is left out: take() has set it afresh for a wave read earlier,
// while the one just read still has the record's bit.
bool same_settings(const Wave &a, const Wave &b)
{
    const auto settings = [](const Wave &wave) {
        return std::array{wave.head_count, wave.attribute_count,
                          wave.step_count, uint16_t(wave.flags & ~WAVE_BUILTIN_NAME),
                          wave.flags2,     wave.period,
                          wave.size,       wave.spread,
                          wave.kind,       wave.word2};
    };
    return settings(a) == settings(b) &&
           std::equal(std::begin(a.attributes), std::end(a.attributes), b.attributes);
}

// "Strobe" becomes "Strobe-2". A name of 14 or more characters isn't lengthened; its last
// character changes instead, to 2 if it was 1, else to 1.
void change_name(Wave &wave)
{
    const size_t length = strlen(wave.name);
    if (length < 14)
        strcpy(wave.name + length, "-2");
    else
        wave.name[length - 1] = wave.name[length - 1] == '1' ? '2' : '1';
}

// The flag follows from the name, not from the record, so a rename has to come first. Marking the
// show as changed makes an autosave that still has parts to write start again.
Wave *take(Wave *wave, int notify)
{
    wave->flags &= ~WAVE_BUILTIN_NAME;
    if (wave_is_builtin_name(wave->name))
        wave->flags |= WAVE_BUILTIN_NAME;
    if (notify)
        sync_wave_changed(wave->id);
    show_mark_changed();
    return wave;
}

Wave *make_wave(int id, const WaveDraft &draft)
{
    if (id > WAVE_MAX) {
        rf_report_error("FX Wave ID out of range");
        return nullptr;
    }
    Wave *wave = alloc_wave(id, draft.wave.head_count, draft.wave.attribute_count, draft.wave.step_count);
    if (wave)
        fill(*wave, draft);
    return wave;
}

// A show's wave keeps its id, since cues name it by that.
Wave *read_with_id(FieldReader &fields, WaveDraft &draft, int id, Wave *same_name, int notify)
{
    if (same_name)
        rf_report_error("Named wave already loaded");
    // The wave that already has the id wins: it is returned as it is, and the rest of the record
    // isn't parsed.
    if (Wave *same_id = find_wave([&](const Wave &wave) { return wave.id == id; })) {
        rf_report_error("FX Wave ID clash");
        return same_id;
    }
    Wave *wave = read_rest(fields, draft) ? make_wave(id, draft) : nullptr;
    if (!wave)
        return nullptr;
    if (same_name && same_settings(*wave, *same_name)) {
        rf_report_error("Duplicate FX waves");
        // Notes which wave stands in for the record's id. The new one isn't in the list yet, so
        // freeing it is enough.
        wave_id_alias[id] = same_name->id;
        free_wave(wave);
        return same_name;
    }
    if (same_name) {
        rf_report_error("FX waves with same name");
        change_name(*wave);
    }
    insert(wave);
    return take(wave, notify);
}

Wave *replace_wave(FieldReader &fields, WaveDraft &draft, Wave *old, int notify)
{
    // The old wave is resized only after a complete read, so an incomplete record leaves it
    // untouched.
    if (!read_rest(fields, draft) ||
        !resize_wave(draft.wave.head_count, draft.wave.attribute_count, draft.wave.step_count, old))
        return nullptr;
    fill(*old, draft);
    return take(old, notify);
}

Wave *read_new(FieldReader &fields, WaveDraft &draft, int id, int notify)
{
    Wave *wave = read_rest(fields, draft) ? make_wave(id, draft) : nullptr;
    if (!wave)
        return nullptr;
    insert(wave);
    return take(wave, notify);
}

} // namespace

// With `keep_ids` waves are matched by id, otherwise by name regardless of case. A match is
// replaced when `replace` is set, else returned as it is. Without a match a new wave is made,
// under the record's id or the lowest free one. `stored_id` gets the record's id in each case, so
// a caller can tell when the wave has another.
Wave *show_read_wave(FILE *file, int keep_ids, uint16_t *stored_id, int replace, int notify)
{
    FieldReader fields(file);
    WaveDraft draft;
    const uint16_t id = read_start(fields, draft);
    if (stored_id)
        *stored_id = id;

    Wave *same_name = find_wave([&](const Wave &wave) { return !strcasecmp(wave.name, draft.wave.name); });
    if (keep_ids && !replace)
        return read_with_id(fields, draft, id, same_name, notify);
    Wave *old = keep_ids ? find_wave([&](const Wave &wave) { return wave.id == id; }) : same_name;
    if (!old)
        return read_new(fields, draft, keep_ids ? id : lowest_free_id(), notify);
    return replace ? replace_wave(fields, draft, old, notify) : old;
}

// Leaves the list alone and drops the cells after parsing them. `*wave` is overwritten whole, so
// it mustn't be a wave from the list; it is filled even when the result is 0.
int show_read_wave_settings(FILE *file, Wave *wave)
{
    FieldReader fields(file);
    WaveDraft draft;
    const uint16_t id = read_start(fields, draft);
    const bool complete = read_rest(fields, draft);
    *wave = draft.wave;
    wave->id = id;
    return complete;
}

// ---- Writing ----

// The cells of a running palette FX are indices into its list of palettes. The file stores the palettes.
static uint8_t stored_value(const Wave &wave, uint16_t cell)
{
    // Only indices below packed_count are looked up: with 3 palettes, cell 0x0502 gives
    // packed_palettes[2], while 0x0507 stays 7.
    const auto value = uint8_t(cell);
    return value < wave.packed_count ? uint8_t(wave.packed_palettes[value]) : value;
}

// A wave without an id is written under the highest free one, counting down from WAVE_MAX, or 0 if
// none is free. The wave itself keeps id 0.
uint16_t wave_stored_id(const Wave &wave)
{
    int id = wave.id ? wave.id : WAVE_MAX;
    while (!wave.id && id && find_wave([&](const Wave &other) { return other.id == id; }))
        --id;
    return uint16_t(id);
}

int show_write_wave(FILE *file, const Wave *wave)
{
    if (!wave)
        return 0;
    FieldWriter fields(file);
    fields.put("W,");
    fields.hex(wave_stored_id(*wave));
    fields.text(wave->name);
    fields.hex(wave->head_count);
    fields.hex(wave->attribute_count);
    fields.hex(wave->step_count);
    setting_fields(fields, *wave);
    // Runs once for the low bytes and once for the high bytes, in the order read_rest expects. A
    // line ends after each step of a head.
    const auto write_cells = [&](auto byte_of) {
        each_cell(*wave, wave->attribute_count, [&](int head, int attribute, int step) {
            fields.hex(byte_of(cell_of(*wave, head, attribute, step)));
            if (attribute == wave->attribute_count - 1)
                fields.line_end();
            return true;
        });
    };
    write_cells([&](uint16_t cell) { return stored_value(*wave, cell); });
    write_cells([](uint16_t cell) { return uint8_t(cell >> 8); });
    closing_fields(fields, *wave, wave->attribute_count);
    fields.end_record();
    return 1;
}

int show_write_waves(FILE *file)
{
    for (const Wave *wave = wave_list; wave; wave = wave->next)
        show_write_wave(file, wave);
    return 1;
}
