// How personalities and their parts are made and freed.
#include "engine/foundation/tables/block.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/chan_type.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"

// Makes personalities and their parts as separate blocks and gives them back. alloc_person
// delivers a record without arrays, to be filled from the other alloc functions; free_person later
// releases the record with all it owns, while clear_person empties a record that stays in use. The
// three pointers here are shared state: before a record goes, free_person nulls the editor's and
// the chosen pointer if they name it, and the element_person of each listed personality that does.
Personality *personalities;
Personality *head_editor_person;
Personality *chosen_personality;

namespace
{

// Counts of a personality's arrays are held in 16 bits.
template <typename Entry> Entry *new_person_array(uint32_t count, const char *kind)
{
    return count <= UINT16_MAX ? new_array<Entry>(count, kind) : nullptr;
}

template <typename Node> void free_list(Node **list)
{
    // The head moves on before its node is freed, so next is never read from freed memory and the
    // caller's pointer ends up null.
    while (Node *node = *list) {
        *list = node->next;
        free(node);
    }
}

// Leaves ranges and multi_patch pointing at freed memory. clear_person nulls them; free_person
// needn't, since the record goes too.
void free_contents(Personality *personality)
{
    free_person_ranges(personality->ranges);
    free_list(&personality->presets);
    free_list(&personality->macros);
    free_multi_patch(personality->multi_patch);
}

// Clears the pointers of others to a personality that is freed: two can share one element type.
void forget_person(const Personality *personality)
{
    // Only element_person is cleared here. The next links stay as they are, so a listed
    // personality has to be unlinked before it is freed.
    for (Personality *other = personalities; other; other = other->next)
        if (other->element_person == personality)
            other->element_person = nullptr;
    if (head_editor_person == personality)
        head_editor_person = nullptr;
    if (chosen_personality == personality)
        chosen_personality = nullptr;
}

} // namespace

Personality *alloc_person(uint32_t channel_count)
{
    // The count is stored in 16 bits, where 65536 would become 0.
    if (channel_count > UINT16_MAX)
        return nullptr;
    auto *personality = new_record<Personality>("person");
    if (!personality)
        return nullptr;
    personality->channel_count = uint16_t(channel_count);
    personality->start_step = 1;
    personality->start_min = 1;
    personality->start_max = 512;
    personality->cie_max_x = 0.8f;
    personality->cie_max_y = 0.8f;
    personality->change_count = 1;
    return personality;
}

void free_person(Personality *personality)
{
    if (!personality)
        return;
    forget_person(personality);
    free_contents(personality);
    free_person_channels(personality->channels);
    free_person_elements(personality->elements);
    free_person_emitters(personality->emitters);
    free(personality);
}

int clear_person(Personality *personality)
{
    if (!personality)
        return 0;
    free_contents(personality);
    personality->ranges = nullptr;
    personality->multi_patch = nullptr;
    personality->range_count = 0;
    personality->preset_count = 0;
    personality->macro_count = 0;
    personality->multi_patch_count = 0;
    // The channels survive but their ranges are gone, so an old first_range would index a missing
    // array. The count can be set while channels is still null, as it is straight after
    // alloc_person.
    for (int i = 0; personality->channels && i < personality->channel_count; ++i) {
        personality->channels[i].range_count = 0;
        personality->channels[i].first_range = 0;
    }
    return 1;
}

PersonChannel *alloc_person_channels(uint32_t count)
{
    auto *channels = new_person_array<PersonChannel>(count, "person channel");
    for (uint32_t i = 0; channels && i < count; ++i) {
        channels[i].attribute = ATTRIB_RESERVED;
        channels[i].type = CHAN_LTP;
    }
    return channels;
}

PersonRange *alloc_person_ranges(uint32_t count)
{
    return new_person_array<PersonRange>(count, "personality range");
}

Preset *alloc_preset(uint32_t entry_count)
{
    if (entry_count > UINT16_MAX)
        return nullptr;
    // The record and its entries share one block, so free_preset releases both with a single free.
    auto *preset = new_record<Preset>("preset", array_bytes<PresetEntry>(entry_count));
    if (!preset)
        return nullptr;
    preset->count = uint16_t(entry_count);
    preset->entries = BlockArrays(preset).take<PresetEntry>(entry_count);
    return preset;
}

PersonMacro *alloc_macro(uint32_t data_length)
{
    // One byte more than asked for, so even length 0 gets a data byte. The sum is made in 64 bits
    // because 0xFFFFFFFF + 1 would wrap to 0 in 32.
    auto *macro = new_record<PersonMacro>("macro", array_bytes<uint8_t>(uint64_t(data_length) + 1));
    if (macro)
        macro->data = BlockArrays(macro).take<uint8_t>(uint64_t(data_length) + 1);
    return macro;
}

MultiPatch *alloc_multi_patch(uint32_t count)
{
    return count ? new_person_array<MultiPatch>(count, "multi patch") : nullptr;
}

PersonElement *alloc_person_elements(uint32_t count)
{
    return new_person_array<PersonElement>(count, "personality element");
}

PersonEmitter *alloc_person_emitters(uint32_t count)
{
    return new_person_array<PersonEmitter>(count, "personality emitter");
}

void free_person_channels(PersonChannel *channels)
{
    free(channels);
}

void free_person_ranges(PersonRange *ranges)
{
    free(ranges);
}

void free_preset(Preset *preset)
{
    free(preset);
}

// Frees this one macro together with its data and doesn't follow next, so a macro in a list has to
// be taken out first.
void free_person_macro(PersonMacro *macro)
{
    free(macro);
}

void free_multi_patch(MultiPatch *parts)
{
    free(parts);
}

void free_person_elements(PersonElement *elements)
{
    free(elements);
}

void free_person_emitters(PersonEmitter *emitters)
{
    free(emitters);
}
