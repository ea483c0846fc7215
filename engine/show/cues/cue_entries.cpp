/*
 * Changes to channels are first noted in waiting_origins, which tells for each changed channel
 * where its new entry comes from, and then applied to all cues at once. The sources name channels
 * as the cues still store them, so later changes build on earlier ones without touching a cue.
 * cue_entries_apply turns the notes into sorted routes; CueRewrite takes the affected entries out
 * of each cue and merges them back in channel order.
 */
#include "engine/show/cues/cue_entries.h"

#include <algorithm>
#include <map>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "engine/show/cues/programming.h"
#include "engine/show/cues/value_conversion.h"

namespace
{

// A source of values: the channel under which the cues still store them, and the table that converts them.
struct EntryOrigin {
    uint32_t channel;
    std::shared_ptr<const ValueMap> map; // null = the values stay as they are
};

// The sources of each changed channel's new entry. A cue uses the first source that it has an entry for.
std::map<uint32_t, std::vector<EntryOrigin>> waiting_origins;
// Counts nested batches; only the end of the outermost one applies the changes.
int entry_batch_depth;

// A channel not noted yet starts as its own source. That differs from a noted channel with an
// empty list, which loses its entry.
std::vector<EntryOrigin> &origins_of(int channel)
{
    const auto [found, is_new] = waiting_origins.try_emplace(uint32_t(channel));
    if (is_new)
        found->second.push_back({uint32_t(channel), nullptr});
    return found->second;
}

EntryOrigin passed_through(const EntryOrigin &origin, const uint8_t *map)
{
    const auto both = std::make_shared<ValueMap>();
    // Chains the tables, the older one first: if that turns 10 into 20 and the new one turns 20
    // into 40, the result turns 10 into 40.
    for (size_t value = 0; value < both->size(); ++value)
        (*both)[value] = map[origin.map ? (*origin.map)[value] : value];
    return {origin.channel, both};
}

int apply_unless_batched()
{
    return entry_batch_depth ? 0 : cue_entries_apply();
}

// Each source with its destinations, in the order of a cue's entries, so that one pass over both is enough.
struct EntryRoute {
    uint32_t from;
    uint32_t to; // 0 = the entry is only removed
    uint32_t rank;
    const ValueMap *map;
};

std::vector<EntryRoute> waiting_routes()
{
    std::vector<EntryRoute> routes;
    for (const auto &[channel, origins] : waiting_origins) {
        // Each changed channel gives up its old entry, even if nothing replaces it. Moving 5 to 9
        // gives the routes 5 to 0, 9 to 0 and 5 to 9, so what 9 had is gone.
        routes.push_back({channel, 0, 0, nullptr});
        for (uint32_t rank = 0; rank < origins.size(); ++rank)
            routes.push_back({origins[rank].channel, channel, rank, origins[rank].map.get()});
    }
    std::ranges::sort(routes, {}, &EntryRoute::from);
    return routes;
}

class CueRewrite
{
public:
    bool rewrite(Scene **slot)
    {
        if (!take_apart(**slot))
            return false;
        // Where several sources reach one channel, the lowest rank comes first and unique() keeps
        // just that one. After copying 5 to 9, a cue with both uses 5 for channel 9; a cue without
        // 5 keeps its own 9.
        std::ranges::sort(arriving, {},
                          [](const Item &item) { return std::pair(item.channel(), item.rank); });
        const auto same_channel = [](const Item &a, const Item &b) { return a.channel() == b.channel(); };
        arriving.erase(std::unique(arriving.begin(), arriving.end(), same_channel), arriving.end());
        return put_together(slot);
    }

private:
    struct Item {
        ChannelEntry entry;
        ChannelTime time;
        uint32_t rank;
        uint32_t channel() const { return entry.channel; }
    };

    static Item item_at(const Scene &cue, size_t place)
    {
        // Times may cover only the first entries; the others get a default one.
        return {cue.channels[place], place < cue.time_count ? cue.times[place] : ChannelTime(), 0};
    }

    void send(Item item, const EntryRoute &route)
    {
        item.entry.channel = route.to;
        item.rank = route.rank;
        if (route.map)
            item.entry.value = (*route.map)[item.entry.value];
        if (route.to)
            arriving.push_back(item);
    }

    // False when no change concerns the cue. Both lists are searched, not walked: either may be the long one.
    bool take_apart(const Scene &cue)
    {
        staying.clear();
        arriving.clear();
        const std::span entries(cue.channels, cue.channel_count);
        size_t taken = 0;
        // `taken` is the number of entries already dealt with, either kept or sent away. This
        // keeps those before `end`.
        const auto keep_up_to = [&](size_t end) {
            for (; taken < end; ++taken)
                staying.push_back(item_at(cue, taken));
        };
        auto entry = entries.begin();
        for (auto route = routes.begin(); route != routes.end() && entry != entries.end();) {
            if (entry->channel < route->from) {
                // Relies on the entries being sorted by channel, as put_together leaves them.
                entry =
                    std::ranges::lower_bound(entry, entries.end(), route->from, {}, &ChannelEntry::channel);
            } else if (route->from < entry->channel) {
                route = std::ranges::lower_bound(route, routes.end(), entry->channel, {}, &EntryRoute::from);
            } else {
                keep_up_to(size_t(entry - entries.begin()));
                // One entry can feed several channels, so all routes from it are used. `taken` is
                // now the index of this entry, and stepping past it below keeps it out of
                // `staying`.
                for (; route != routes.end() && route->from == entry->channel; ++route)
                    send(item_at(cue, taken), *route);
                ++taken;
                ++entry;
            }
        }
        // Each match raises the count, so 0 means that no route met an entry.
        if (!taken)
            return false;
        keep_up_to(entries.size());
        return true;
    }

    bool put_together(Scene **slot) const
    {
        const auto count = uint32_t(staying.size() + arriving.size());
        const bool timed = (*slot)->time_count;
        // With times, both arrays must hold `count` items. For 60 entries, a cue with 100 channels
        // and 40 times grows, to 100 of both.
        if (count >
                (timed ? std::min((*slot)->time_count, (*slot)->channel_count) : (*slot)->channel_count) &&
            !scene_grow(slot, std::max(count, (*slot)->channel_count)))
            return false;
        // Read again from the slot, since growing replaces the record.
        Scene &cue = **slot;
        auto stays = staying.begin(), arrives = arriving.begin();
        for (uint32_t place = 0; place < count; ++place) {
            // A plain merge of two sorted lists. They share no channel, because each destination
            // has given up its old entry in take_apart.
            const bool stayer_next = arrives == arriving.end() ||
                                     (stays != staying.end() && stays->channel() < arrives->channel());
            const Item &item = stayer_next ? *stays++ : *arrives++;
            cue.channels[place] = item.entry;
            if (timed)
                cue.times[place] = item.time;
        }
        cue.channel_count = count;
        cue.time_count = timed ? count : 0;
        cue_announce(&cue);
        return true;
    }

    // The routes point at tables that waiting_origins owns, so that must not be changed while this
    // object is in use.
    const std::vector<EntryRoute> routes = waiting_routes();
    std::vector<Item> staying, arriving;
};

} // namespace

CueEntryBatch::CueEntryBatch()
{
    ++entry_batch_depth;
}

CueEntryBatch::~CueEntryBatch()
{
    --entry_batch_depth;
    apply_unless_batched();
}

int cue_entries_move(int first, int new_first, int count)
{
    // All sources are taken out before any is put down, so that runs may overlap. Moving 10 to 12
    // onto 11 to 13 leaves 10 empty, and 11 gets what 10 had, not what was just written.
    std::vector<std::vector<EntryOrigin>> moved;
    for (int i = 0; i < count; ++i)
        moved.push_back(std::exchange(origins_of(first + i), {}));
    for (int i = 0; i < count; ++i)
        origins_of(new_first + i) = std::move(moved[size_t(i)]);
    return apply_unless_batched();
}

int cue_entries_copy(int from, int to, const uint8_t *map)
{
    std::vector<EntryOrigin> origins;
    for (const EntryOrigin &origin : origins_of(from))
        origins.push_back(map ? passed_through(origin, map) : origin);
    // A cue that lacks the source keeps what it has for the target.
    for (const EntryOrigin &own : origins_of(to))
        if (!std::ranges::count(origins, own.channel, &EntryOrigin::channel))
            origins.push_back(own);
    origins_of(to) = std::move(origins);
    return apply_unless_batched();
}

int cue_entries_remove(int first, int count)
{
    for (int channel = first; channel < first + count; ++channel)
        origins_of(channel).clear();
    return apply_unless_batched();
}

int cue_entries_apply()
{
    if (waiting_origins.empty())
        return 0;
    CueRewrite rewrite;
    bool changed = false;
    // By reference, because a cue that grows gets a new address in the table.
    for (Scene *&cue : cue_table)
        if (cue)
            changed |= rewrite.rewrite(&cue);
    waiting_origins.clear();
    return changed;
}

bool scene_grow(Scene **slot, uint32_t channel_count, bool timed)
{
    Scene *old = *slot;
    Scene *scene = alloc_scene(old->id, channel_count, timed || old->time_count ? channel_count : 0);
    if (!scene)
        return false;
    // Copying the whole old record would overwrite the pointers to the new arrays, so these are
    // set aside and put back. The counts then tell the new room, not how much of it is filled.
    const Scene arrays = *scene;
    *scene = *old;
    scene->channels = arrays.channels;
    scene->channel_count = arrays.channel_count;
    scene->times = arrays.times;
    scene->time_count = arrays.time_count;
    // `channel_count` must be no smaller than the old count, or this writes past the new array.
    std::copy_n(old->channels, old->channel_count, scene->channels);
    std::copy_n(old->times, std::min(old->time_count, old->channel_count), scene->times);

    old->fx = nullptr; // the new record has taken over the FX and group lists
    old->groups = nullptr;
    free_scene(old);
    *slot = scene;
    return true;
}
