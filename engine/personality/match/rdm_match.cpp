/*
 * Finds a fixture for a device that names itself by RDM numbers, and collects the index positions
 * that hold the modes of one personality's model. A device is looked up among the loaded
 * personalities first and in the head index after that, where a mode number counts for more than
 * the wording of the mode. Modes are collected by RDM ids if the personality has them, and by
 * manufacturer and short name if that gives no position.
 */
#include "engine/personality/match/rdm_match.h"

#include "engine/foundation/text/name_keys.h"
#include "engine/personality/fixture_stem.h"
#include "engine/personality/index/index_array.h"
#include "engine/personality/library/library.h"
#include "engine/personality/match/fixture_match.h"
#include "engine/personality/match/name_score.h"
#include "engine/show/heads/queries.h"

#include <algorithm>
#include <strings.h>

namespace
{

// The device with these two RDM ids is never given a fixture.
constexpr uint16_t unmatched_manufacturer = 0x21A4;
constexpr uint16_t unmatched_model = 0x00AE;

const Personality *loaded_for_device(uint16_t model, uint16_t mode, uint16_t channels)
{
    // A personality can carry two pairs of model and mode number. The model of one pair with the
    // mode of the other is no match, and the channel count has to agree for either pair.
    for (const Personality *loaded = personalities; loaded; loaded = loaded->next)
        if (((loaded->rdm_model == model && loaded->rdm_personality == mode) ||
             (loaded->rdm_model_2 == model && loaded->rdm_personality_2 == mode)) &&
            pers_channel_count(loaded) == channels)
            return loaded;
    return nullptr;
}

int description_score(const char *description, const char *mode)
{
    // The keys are written over these copies, so the caller's texts stay as they are. A negative
    // score becomes 0, which still beats the -1 that entry_for_device starts with.
    QByteArray a(description), b(mode);
    name_match_key_nozeros(a.data(), a.data());
    name_match_key_nozeros(b.data(), b.data());
    return *a.data() && *b.data() ? std::max(headmap_score(a, b), 0) : 0;
}

const HeadIndexEntry *entry_for_device(uint16_t manufacturer, uint16_t model, uint16_t mode,
                                       uint16_t channels, const char *description)
{
    const HeadIndexEntry *best = nullptr;
    // Any score beats -1, so an entry without a mode number is better than none even if the texts
    // have nothing in common. Of the scores 0, 300 and 300 the second entry wins, as a tie
    // replaces nothing.
    int best_score = -1;
    for (const HeadIndexEntry &entry : headidx_entries()) {
        if (entry.rdm_manufacturer != manufacturer || entry.rdm_model != model ||
            entry.channel_count != channels)
            continue;
        if (entry.rdm_personality == mode)
            return &entry;
        // A different mode number rules the entry out. Only entries without a number are judged by
        // their text.
        if (entry.rdm_personality)
            continue;
        if (mode_number_of_text(entry.mode) == mode)
            return &entry;
        if (const int score = description_score(description, entry.mode); score > best_score) {
            best = &entry;
            best_score = score;
        }
    }
    return best;
}

bool has_model_name(const HeadIndexEntry &entry, const Personality &personality)
{
    // A personality of "Chauvet" also fits an entry under "Chauvet DJ", but one of "Chauvet DJ"
    // doesn't fit an entry under "Chauvet".
    const auto filed_under = [&](const char *maker) { return !strcasecmp(entry.manufacturer, maker); };
    const bool has_brands = !strcasecmp(personality.manufacturer, "chauvet");
    return !strcasecmp(entry.name, personality.short_name) &&
           (filed_under(personality.manufacturer) ||
            (has_brands && (filed_under("chauvet pro") || filed_under("chauvet dj"))));
}

void note_own_file(ModelModes &modes, int position, const Personality &personality)
{
    if (stem_means(personality.file_stem, head_index[position].file_stem))
        modes.own = position;
}

// Nothing when the ids lead to several fixtures: then they can't be trusted.
ModelModes modes_by_ids(const Personality &personality)
{
    ModelModes modes;
    for (int i = 0; i < head_index_count; ++i) {
        const HeadIndexEntry &entry = head_index[i];
        // Comes before the test, so that the own file is noted even if its entry has neither the
        // ids nor the name of the model.
        note_own_file(modes, i, personality);
        if ((entry.rdm_model != personality.rdm_model || entry.rdm_manufacturer != personality.esta_id) &&
            !has_model_name(entry, personality))
            continue;
        modes.positions.push_back(i);
        const HeadIndexEntry &first = head_index[modes.positions[0]];
        if (strcasecmp(entry.manufacturer, first.manufacturer) || strcasecmp(entry.name, first.name))
            return {};
    }
    return modes;
}

// The modes of a model stand together.
void add_modes_by_name(ModelModes &modes, const Personality &personality, int from, int end)
{
    // The first entry that doesn't fit after one that did ends the search, and `own` isn't looked
    // for beyond it.
    for (int i = from; i < end; ++i) {
        note_own_file(modes, i, personality);
        if (has_model_name(head_index[i], personality))
            modes.positions.push_back(i);
        else if (!modes.positions.empty())
            return;
    }
}

} // namespace

int headidx_match_rdm(char *out, uint16_t manufacturer_id, uint16_t model_id, uint16_t personality,
                      uint16_t channels, const char *description)
{
    *out = 0;
    if (!manufacturer_id || !model_id || !channels ||
        (manufacturer_id == unmatched_manufacturer && model_id == unmatched_model))
        return 0;
    if (const Personality *loaded = loaded_for_device(model_id, personality, channels))
        headidx_set_text(out, HEADMAP_STEM_SIZE, pers_hed_file_name(loaded));
    else if (const auto *entry =
                 entry_for_device(manufacturer_id, model_id, personality, channels, description))
        headidx_set_text(out, HEADMAP_STEM_SIZE, entry->file_stem);
    return *out != 0;
}

ModelModes headidx_model_modes(const Personality *personality)
{
    ModelModes modes;
    if (!personality)
        return modes;
    if (personality->rdm_model && personality->esta_id)
        modes = modes_by_ids(*personality);
    // The clamp keeps both ranges inside the index, and together they cover it once. With 100
    // entries and a hint of 40, positions 40 to 99 are searched, then 0 to 39.
    const int hint = std::clamp(headidx_initial_position(personality->manufacturer), 0, head_index_count);
    if (modes.positions.empty())
        add_modes_by_name(modes, *personality, hint, head_index_count);
    if (modes.positions.empty())
        add_modes_by_name(modes, *personality, 0, hint);
    return modes;
}
