// Named waves: the shapes of FX.

#include <algorithm>
#include <cstring>
#include <iterator>
#include <strings.h>
#include <vector>

#include "engine/foundation/host/host.h"
#include "engine/foundation/time/time_units.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/show/cues/fx.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"

int wave_is_builtin_name(const char *name)
{
    // Compared as whole names without regard to case: "Dim Chase" matches, "dim chase 2" doesn't.
    constexpr const char *names[] = {"circle", "rgb", "cmy", "ramp", "dim chase"};
    return std::any_of(std::begin(names), std::end(names),
                       [name](const char *builtin) { return strcasecmp(name, builtin) == 0; });
}

// ---- The palettes of a palette FX ----

void wave_pack_palette_refs(Wave *wave)
{
    // The number of entries in packed_palettes; the temporary inside decltype is never created.
    constexpr size_t room = std::size(decltype(Wave::packed_palettes){});
    const size_t cells = size_t(wave->head_count) * wave->attribute_count * wave->step_count;
    const auto palette_of = [](uint16_t cell) { return uint16_t(cell & 0xff); };
    // True when each low byte is already a valid slot number. Packing makes this so, which is why
    // a second call changes nothing and doesn't mistake slots for palettes.
    const bool packed =
        std::all_of(wave->cells, wave->cells + cells, [&](uint16_t cell) { return palette_of(cell) < room; });
    if (!(wave->flags & WAVE_PALETTE_FX) || packed)
        return;

    std::vector<uint16_t> palettes; // in the order of their first use
    for (size_t i = 0; i < cells; ++i) {
        uint16_t &cell = wave->cells[i];
        auto found = std::find(palettes.begin(), palettes.end(), palette_of(cell));
        // insert may move the vector's storage, so the iterator it returns replaces the old one.
        if (found == palettes.end() && palettes.size() < room)
            found = palettes.insert(palettes.end(), palette_of(cell));
        const size_t slot = std::min(size_t(found - palettes.begin()), room - 1);
        // Only the low byte changes from palette to slot. If the cells name palettes 40, 7 and 40,
        // they get slots 0, 1 and 0, and a cell 0x0307 becomes 0x0301.
        cell = uint16_t((cell & 0xff00) | slot);
    }
    std::copy(palettes.begin(), palettes.end(), wave->packed_palettes);
    // A count above 0 tells make_instance to look the palettes up in packed_palettes.
    wave->packed_count = uint16_t(palettes.size());
}

void wave_pack_palette_refs_all()
{
    for (Wave *wave = wave_list; wave; wave = wave->next)
        wave_pack_palette_refs(wave);
}

// ---- A wave for the selected heads ----

namespace
{

using Parts = std::vector<WavePart>;

void append(Parts &parts, uint32_t channel, bool first)
{
    WavePart part = {};
    part.channel = channel;
    part.flags = first ? WAVE_PART_FIRST : 0;
    parts.push_back(part);
}

Parts parts_of_groups(const Wave &wave)
{
    // Sized for the largest possible selection, then cut to the number that group_selected_list
    // returns.
    std::vector<uint16_t> groups(GROUP_MAX);
    groups.resize(size_t(group_selected_list(groups.data(), GROUP_MAX)));
    Parts parts;
    // Each group gets one part per attribute of the wave, with the group's number in the channel
    // field.
    for (uint16_t group : groups)
        for (int i = 0; i < wave.attribute_count; ++i)
            append(parts, group, i == 0);
    return parts;
}

// The channels of one element of a head.
using Element = std::vector<const HeadRecord *>;

// A virtual dimmer joins the element that it drives.
Element &element_of(std::vector<Element> &head, const HeadRecord *record)
{
    // Reads element[0], so no element may be empty. That holds because parts_of_heads pushes a
    // record into a new element at once, before the next search.
    const auto found = std::find_if(head.begin(), head.end(), [record](const Element &element) {
        const bool same_head = element[0]->head_start == record->head_start;
        return same_head ? element[0]->element == record->element : head_vdim_record(element[0]) == record;
    });
    return found == head.end() ? head.emplace_back() : *found;
}

// Parts follow the order of the wave's attributes, not of the channels. An attribute that the
// element lacks is skipped, and the first flag goes to the first one found: for pan and tilt on an
// element without pan, tilt gets it.
void append_element(Parts &parts, const Element &element, const Wave &wave)
{
    bool first = true;
    for (int i = 0; i < wave.attribute_count; ++i) {
        const auto found = std::find_if(element.begin(), element.end(), [&](const HeadRecord *record) {
            return uint32_t(record->attribute) == wave.attributes[i];
        });
        if (found == element.end())
            continue;
        append(parts, (*found)->index, first);
        first = false;
    }
}

// Gathers the channels of one head at a time and turns them into parts when the next head begins,
// so it depends on the iteration keeping a head's channels together.
Parts parts_of_heads(const Wave &wave)
{
    Parts parts;
    std::vector<Element> head;
    uint32_t head_start = 0;
    const auto finish_head = [&] {
        for (const Element &element : head)
            append_element(parts, element, wave);
        head.clear();
    };
    for (const HeadRecord *record = sel_iter_first(0); record; record = sel_iter_next()) {
        if (chan_is_fine(record->chan_type) || (record->chan_type & CHAN_IGNORE) || !sel_takes_part(record) ||
            !user_current_may_control(int(record->index)))
            continue;
        // Such a channel has another head_start but stays with the head being gathered, so it must
        // not close that head. With nothing gathered yet, it starts a head like any other.
        const bool drives_head = !head.empty() && sel_comes_along(*record);
        if (!drives_head && record->head_start != head_start) {
            finish_head();
            head_start = record->head_start;
        }
        element_of(head, record).push_back(record);
    }
    // The last head has no successor to close it.
    finish_head();
    return parts;
}

WaveInst *make_instance(Wave &wave, const Parts &parts)
{
    constexpr uint32_t shortest_period = 10;
    WaveInst *instance = alloc_wave_inst(uint32_t(parts.size()));
    if (!instance)
        return nullptr;
    std::copy(parts.begin(), parts.end(), instance->parts);
    instance->wave = &wave;
    // flags fill the low 16 bits and flags2 the high ones: 0x0005 and 0x0002 give 0x00020005.
    instance->type = uint32_t(wave.flags) | uint32_t(wave.flags2) << 16;
    // A shorter period, including 0, is raised to 10 ms.
    instance->period = std::max(uint32_t(time_units_to_ms(wave.period)), shortest_period);
    instance->size = wave.size;
    instance->spread = wave.spread * 1000u;
    instance->fade_in = default_fx_fades[0];
    instance->fade_out = default_fx_fades[1];
    // For a packed wave, slots past the count get 0, so palettes 40 and 7 give 40, 7, 0 and so on.
    // Otherwise a cell's low byte is the palette itself, and each slot simply holds its own
    // number.
    for (uint32_t i = 0; i < std::size(instance->palettes); ++i)
        instance->palettes[i] = wave.packed_count ? (i < wave.packed_count ? wave.packed_palettes[i] : 0) : i;
    return instance;
}

} // namespace

// Returns 0 without touching the programmer when the wave has no attributes or too many, or when
// the selection yields no parts.
int wave_apply_to_selection(Wave *wave)
{
    if (!wave || wave->attribute_count < 1 || wave->attribute_count > EFFECT_ATTRIBUTES)
        return 0;
    const bool by_group = sel_use_group_programming();
    const Parts parts = by_group ? parts_of_groups(*wave) : parts_of_heads(*wave);
    if (parts.empty())
        return 0;
    // Comes after the check for parts, so an empty selection leaves no undo step, and before
    // prog_add_fx, so that the step holds the state without the new wave.
    undo_push_programmer_if_changed();
    WaveInst *instance = make_instance(*wave, parts);
    if (!instance)
        return 0;
    // Marks the channel fields as group numbers. It has to be set before the instance goes into
    // the programmer.
    if (by_group)
        instance->settings2 = WAVE_INST_SETTINGS2_USE_GROUPS | WAVE_INST_SETTINGS2_GROUP_SPREAD_ALL_CHANS;
    prog_add_fx(instance);
    fxi_prepare_checked(instance, 0);
    prog_changed();
    host_programmer_fx_changed();
    sync_programmer_changed();
    return 1;
}
