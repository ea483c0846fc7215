#pragma once
// Objects of the show are named by numbers: a lamp by its channels, a group, palette or cue by its id.
// Everything that keeps such a number has a row in lamp_holders.cpp or name_holders.cpp, which says what
// happens when the object gets another number, goes, or comes back. New code that keeps a number only adds a
// row there.

#include <cstdint>
#include <span>
#include <vector>

#include "engine/foundation/tables/attrib_mask.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"

// ---- Lamps ----

// An edit calls these once for a whole run of channels, before the records move or go. Selection and
// programmer values are part of the records and move with them.
void lamps_moved(int first, int new_first, int count);       // the runs may overlap
void lamps_gone(int first, int count, bool for_good = true); // false: the lamp may be patched there again

// These remove the lamps from one kind of object only, and give 1 when something changed.
int lamps_leave_cues(int first, int count); // with their FX, and cue stacks
int lamps_leave_groups(int first, int count);
int lamps_leave_palettes(int first, int count);

// Undo and a master replace head records without saying what became of a lamp. So each record is noted before
// it changes or goes. When all are in place, everything that has no record of its own follows the lamps in
// one pass.
void lamp_noted(int index);
// Clears the programmer at once. For undo, whose records tell which lamp is which.
void lamps_step_aside();
void lamps_came_back(); // does nothing when no lamp was noted
void lamps_forget_notes();

// The number of the lamp at a first channel. Every head that is patched gets a new one, whatever stood there
// before. These numbers aren't saved.
uint32_t lamp_at(uint32_t first_channel);
void lamp_is(uint32_t first_channel, uint32_t lamp);

struct NotedLamp : HeadRecord { // the record as it was when it was noted
    uint32_t lamp;
};

// Where the lamps that stood at the noted channels are now.
class LampsBack
{
public:
    LampsBack(std::vector<NotedLamp> noted, std::vector<uint32_t> places);
    uint32_t now(uint32_t channel) const; // 0 = the lamp has gone; a channel that wasn't noted is given back

    const std::vector<NotedLamp> noted; // by index
    const std::vector<uint32_t> places; // the channel where each noted record's lamp is now, 0 = gone
};

struct LampHolder {
    const char *who;
    void (*moved)(int first, int new_first, int count);
    void (*gone)(int first, int count);
    void (*came_back)(const LampsBack &lamps); // null: undo and the master restore the object's own record
    bool waits = false;                        // true: the lamp stays listed until it has gone for good
};

// ---- Groups, palettes and cues ----

// `kind` is SYNC_KIND_GROUP, SYNC_KIND_PALETTE or SYNC_KIND_CUE. Undo and a master tell them, too.
void name_moved(SyncKind kind, int from, int to); // call it while both objects exist
void name_going(SyncKind kind, int id);           // call it while the object still exists
void name_gone(SyncKind kind, int id);
void name_taken(SyncKind kind, int id); // something new is recorded in a free place

// Call this while the palette still has the attributes. Groups in cues refer to the palette for each
// attribute, and keep no values of their own.
void palette_attributes_going(int id, const AttribMask &attributes);

// An object that keeps numbers of groups, palettes or cues. A function is null where there is nothing to do.
struct NameHolder {
    SyncKind kind;
    const char *who;
    void (*moved)(int from, int to);
    void (*going)(int id); // before the object is deleted, while its contents can still be read
    void (*gone)(int id);
    // A new object has the number. References that waited for the deleted one to return are dropped.
    void (*taken)(int id);
};

// Change the values and FX that a scene has for a group.
bool scene_renumber_group(Scene &scene, int from, int to);
bool scene_forget_group(Scene &scene, int group);
