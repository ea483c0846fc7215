// The list of loaded personalities: who gets which id, and how a personality leaves.
#include <algorithm>
#include <array>
#include <strings.h>

#include "engine/foundation/files/paths.h"
#include "engine/foundation/host/host.h"
#include "engine/personality/fixture_stem.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"

// Keeps the linked list `personalities` in ascending order of id. pers_add finds a loaded
// personality or makes a new record, and pers_unload_one takes one out, removes its heads and
// frees it. A nonzero use_count protects a personality unless the caller overrides it. New ids
// come from free_id, and choose_id unloads unused personalities until one is free. Both ways of
// leaving, freed or only unlinked, go through take_out.
constexpr uint16_t generic_dimmer_id = 1;
// Id 0 stands for none and 1 is kept for the generic dimmer, so the search for a free id starts
// here.
constexpr int first_free_id = 2;
// A slave counts down from here, so that its fixtures and its master's don't meet.
constexpr int slave_first_id = 200;

using IdTable = std::array<Personality *, PERSON_MAX_ID + 1>;

// A snapshot: it is out of date as soon as a personality enters or leaves. Ids above PERSON_MAX_ID
// are left out, as they would index past the end.
static IdTable loaded_by_id()
{
    IdTable table = {};
    for (Personality *personality = personalities; personality; personality = personality->next)
        if (personality->id <= PERSON_MAX_ID)
            table[personality->id] = personality;
    return table;
}

bool pers_is_generic_dimmer_stem(const char *stem)
{
    return !strcasecmp(stem, "Generic Dimmer") || !strcasecmp(stem, "Generic_Dimmer");
}

static Personality *find_stem(const char *stem)
{
    for (Personality *personality = personalities; personality; personality = personality->next)
        if (!strcasecmp(personality->file_stem, stem))
            return personality;
    return nullptr;
}

Personality *pers_find_by_stem(const char *name)
{
    // The name is brought into the form of a stored file_stem first, since pers_add puts its stems
    // through stem_for_field as well. A null or empty name gives null.
    return name && name[0] ? find_stem(stem_for_field(FixtureStem(name).text())) : nullptr;
}

// ---- Leaving ---------------------------------------------------------------------------------------------

// The link that holds a loaded personality, null when it isn't in the list.
static Personality **find_link(const Personality *personality)
{
    // Walks the links and not the records, so that take_out can unhook the first personality in
    // the same way as a later one.
    for (Personality **link = &personalities; *link; link = &(*link)->next)
        if (*link == personality)
            return link;
    return nullptr;
}

// Heads have to go before their personality is freed. free_person clears every other pointer to it.
static void remove_heads_of(const Personality *personality)
{
    bool removed = false;
    for (HeadRecord *record = patched_channels; record;) {
        // Taken before the removal, which can take the record out of this chain.
        HeadRecord *next = record->next_patched;
        if (record->personality == personality)
            removed |= patch_remove_record(int(record->index)) != 0;
        record = next;
    }
    // Once for all removed heads, and not at all when there were none.
    if (removed)
        rebuildDmxMap();
}

static bool take_out(Personality *personality, bool announce)
{
    if (!find_link(personality))
        return false;
    // Told while the personality is still in the list. The link is looked up again afterwards and
    // not kept across this call.
    if (announce)
        sync_personality_removed(personality->id);
    *find_link(personality) = personality->next;
    personality->next = nullptr;
    return true;
}

int pers_unload_one(Personality *personality, bool announce, bool even_in_use)
{
    // take_out stands last in the test, so a personality that is null or in use is refused before
    // anything has changed. One that isn't in the list is refused by take_out itself.
    if (!personality || (personality->use_count && !even_in_use) || !take_out(personality, announce))
        return 0;
    remove_heads_of(personality);
    free_person(personality);
    return 1;
}

int pers_unload(Personality *personality, bool announce)
{
    if (!personality || personality->use_count)
        return 0;
    // The element goes only when nothing uses it. The pointer is cleared either way, so an element
    // in use stays loaded on its own.
    pers_unload_one(personality->element_person, announce, false);
    personality->element_person = nullptr;
    return pers_unload_one(personality, announce, false);
}

int pers_unlink(Personality *personality, bool announce)
{
    return personality && !personality->use_count && take_out(personality, announce);
}

// Calls `visit` with the personality of every patched head.
template <typename Visit> static void visit_heads(Visit visit)
{
    // Records with another head_offset are passed over, so that a head with several records counts
    // once.
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->personality && record->head_offset == 0)
            visit(*record->personality);
}

int pers_recount_use()
{
    for (Personality *personality = personalities; personality; personality = personality->next)
        personality->use_count = 0;
    // The comparison adds 1 or 0, so the count stops at 65535. Wrapping to 0 would make a much
    // used personality look unused.
    visit_heads(
        [](Personality &personality) { personality.use_count += personality.use_count < UINT16_MAX; });
    return 1;
}

int pers_unload_unused(bool announce)
{
    // Protects what is patched even if its count wasn't brought up to date. Counts above 0 stay as
    // they are.
    visit_heads([](Personality &personality) {
        if (!personality.use_count)
            personality.use_count = 1;
    });
    for (Personality *personality = personalities; personality;) {
        // pers_unload would free the element as well, and that could be the record `next` points
        // to. pers_unload_one frees just this one, so `next` stays valid.
        Personality *next = personality->next;
        pers_unload_one(personality, announce, false);
        personality = next;
    }
    headidx_mark_loaded();
    return 1;
}

// The patch is cleared before this, so there are no heads to look for.
void pers_unload_all()
{
    // Each pass takes out the first personality whatever its count, so the loop comes to an end.
    while (personalities)
        pers_unload_one(personalities, false, true);
    headidx_mark_loaded();
}

// ---- Entering --------------------------------------------------------------------------------------------

static void insert_by_id(Personality *personality)
{
    // Stops at the first id that isn't lower, so a new record goes in front of one with the same
    // id. replace_holder has such a pair for a moment.
    Personality **link = &personalities;
    while (*link && (*link)->id < personality->id)
        link = &(*link)->next;
    personality->next = *link;
    *link = personality;
}

static Personality *create(const char *file_stem, uint16_t id, int channel_count)
{
    Personality *personality = alloc_person(uint16_t(channel_count));
    if (!personality)
        return nullptr;
    if (channel_count) {
        personality->channels = alloc_person_channels(uint16_t(channel_count));
        if (!personality->channels) {
            free_person(personality);
            return nullptr;
        }
    }
    // The id has to be set before insert_by_id, which sorts by it.
    personality->id = id;
    snprintf(personality->file_stem, sizeof personality->file_stem, "%s", file_stem);
    insert_by_id(personality);
    return personality;
}

static bool unload_first_unused()
{
    // The list is in order of id, so the lowest unused one goes. The loop is left at once, because
    // pers_unload frees the record it stands on.
    for (Personality *personality = personalities; personality; personality = personality->next)
        if (personality->id != generic_dimmer_id && !personality->use_count)
            return pers_unload(personality, false);
    return false;
}

static uint16_t free_id()
{
    const IdTable loaded = loaded_by_id();
    const auto is_free = [&](int id) { return !loaded[id]; };
    // With 1, 2 and 3 loaded, a master gets 4 and a slave gets 200. 0 means that none is free.
    if (is_slave) {
        for (int id = slave_first_id; id >= first_free_id; --id)
            if (is_free(id))
                return uint16_t(id);
    } else {
        for (int id = first_free_id; id <= PERSON_MAX_ID; ++id)
            if (is_free(id))
                return uint16_t(id);
    }
    return 0;
}

// Makes room when every id is taken. 0 when they are all in use.
static uint16_t choose_id()
{
    uint16_t id = free_id();
    // One unload may not be enough: a slave searches no higher than 200, so a freed id above that
    // doesn't help it.
    while (!id && unload_first_unused())
        id = free_id();
    return id;
}

// Puts a new record in the place of whatever holds the id.
static Personality *replace_holder(const char *file_stem, uint16_t id, int channel_count)
{
    Personality *holder = id <= PERSON_MAX_ID ? loaded_by_id()[id] : nullptr;
    if (!holder)
        return create(file_stem, id, channel_count);
    // On a slave the stem may differ. While the holder is in use, the channel count has to match
    // everywhere: 16 channels aren't replaced by 20. An unused holder gives way to either
    // difference.
    const bool other_fixture = !is_slave && strcasecmp(holder->file_stem, file_stem);
    if (holder->use_count && (other_fixture || holder->channel_count != channel_count)) {
        host_error_message("Personality name mismatch when replacing ID");
        return nullptr;
    }
    // Made before the holder goes, so that a failed allocation leaves the holder and its heads as
    // they were.
    Personality *personality = create(file_stem, id, channel_count);
    if (!personality)
        return nullptr;
    // The heads have to move first, because pers_unload_one removes every head that still points
    // at the holder. The use count moves with them.
    for (HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->personality == holder)
            record->personality = personality;
    personality->use_count = holder->use_count;
    pers_unload_one(holder, false, true);
    return personality;
}

int pers_add(const char *whole_stem, uint16_t *id, int channel_count, bool check_id, Personality **result,
             bool keep_id)
{
    const QByteArray file_stem = stem_for_field(whole_stem);
    *result = nullptr;
    if ((check_id || keep_id) && (*id == 0 || *id > PERSON_MAX_ID)) {
        host_error_message("Personality ID OOR");
        return 0;
    }
    if (keep_id) {
        *result = replace_holder(file_stem, *id, channel_count);
        return *result != nullptr;
    }

    const IdTable loaded = loaded_by_id();
    const bool is_dimmer = pers_is_generic_dimmer_stem(file_stem);
    Personality *dimmer = loaded[generic_dimmer_id];
    Personality *found = is_dimmer && dimmer && pers_is_generic_dimmer_stem(dimmer->file_stem)
                             ? dimmer // the dimmer's stem has two spellings
                             : find_stem(file_stem);
    if (found) {
        if (check_id)
            host_info_message("Named personality already loaded");
    } else if (check_id && loaded[*id] && !(is_dimmer && !dimmer)) {
        // Something else holds the id that was asked for, and the caller gets that personality. A
        // generic dimmer is exempt while id 1 is free, since it goes there anyway.
        found = loaded[*id];
        host_error_message("Personality ID clash");
    }
    if (found) {
        *id = found->id;
        *result = found;
        return 0;
    }

    // This holds with check_id too: a dimmer that arrives with id 57 while 1 is free is stored as
    // 1, and the caller learns it through `id`.
    if (is_dimmer && !dimmer)
        *id = generic_dimmer_id;
    else if (!check_id)
        *id = choose_id();
    // Only choose_id can have left a 0, as a given id was tested at the top.
    if (!*id) {
        host_error_message("Too many personalities loaded already");
        return 0;
    }
    *result = create(file_stem, *id, channel_count);
    return *result != nullptr;
}
