#pragma once
// The kinds of show object that consoles keep in step. Each object travels as its record of the show file.

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <span>

#include "engine/show/edits/sync.h"

// The flags of messages with a record, a removal or change counts.
enum SyncFlag : uint16_t {
    SYNC_TO_MASTER = 0x1, // an edit: it counts when it was made on the state that the master has
    SYNC_TO_SLAVES = 0x2,
    SYNC_REFUSED = 0x4, // the master's own record in answer to an edit that came too late
    SYNC_PATCH_CHANGED = 0x8,
    SYNC_NOT_TO_ORIGIN = 0x10,
    SYNC_REPLAY = 0x20, // from the undo journal; never sent
    SYNC_UPDATE_ONLY = 0x40,
};

constexpr uint32_t SYNC_STATE_AHEAD = ~0u; // the others don't have this state of the object yet

// How often an object was changed. Objects that exist count from 1, so 0 always means that there is none.
class SyncCounter
{
public:
    SyncCounter() = default;
    // `first` is what `count` holds for an object that was only loaded.
    SyncCounter(uint32_t *count, uint32_t *state, uint32_t first = 1)
        : count(count), state(state), first(first)
    {
    }

    explicit operator bool() const { return count; }
    uint32_t get() const { return count ? std::max(*count + 1 - first, 1u) : 0; }
    void set(uint32_t value) const { *count = value - 1 + first; }
    bool is_ahead() const { return state && *state == SYNC_STATE_AHEAD; }
    void set_ahead(bool ahead) const
    {
        if (state)
            *state = ahead ? SYNC_STATE_AHEAD : 0;
    }

private:
    uint32_t *count = nullptr;
    uint32_t *state = nullptr;
    uint32_t first = 1;
};

// How objects of one kind are found, written and removed. `counter` takes any id; `write` and `remove` want
// one whose counter exists.
struct SyncKindInfo {
    SyncKind kind;
    const char *name;    // for the log
    const char *letters; // first letters of the records
    SyncCounter (*counter)(uint32_t id);
    int (*write)(FILE *file, uint32_t id);
    int (*remove)(uint32_t id); // null: objects of this kind stay
};

// All kinds, in the order of a show file: each behind what its objects refer to.
std::span<const SyncKindInfo> sync_kinds();
const SyncKindInfo *sync_kind_info(int kind); // null for what has no counter
const SyncKindInfo *sync_kind_of_letter(char letter);

// Notes the last change count of a removed object. When the object comes back, or a new one takes its id,
// counting goes on from there: else consoles that still have the old one would take it for the same.
void sync_note_gone(const SyncKindInfo &kind, uint32_t id, uint32_t count);
uint32_t sync_count_when_gone(const SyncKindInfo &kind, uint32_t id); // 0 = it never went

// The counts of `count` ids in a row.
void sync_change_counts(const SyncKindInfo &kind, uint32_t first, int count, uint32_t *counts);

struct Personality;
struct Wave;
Personality *sync_personality_of(uint32_t id);
Wave *sync_wave_of(uint32_t id);
