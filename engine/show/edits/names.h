#pragma once
// Things of the show go by numbers: a lamp by its channels, a group, palette or cue by its id. Whoever keeps
// such a number has a row in lamp_holders.cpp or name_holders.cpp, with what it does when the thing gets
// another number, goes, or comes back. A new place that keeps one gets a row there; nothing else needs to
// know it.

#include <cstdint>
#include <span>
#include <vector>

#include "engine/foundation/tables/attrib_mask.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"

// ---- Lamps ----

// An edit makes one call for a whole run, while the records still stand where they stood. Selection and
// programmer belong to the records: who moves those takes them along.
void lamps_moved(int first, int new_first, int count);       // the runs may overlap
void lamps_gone(int first, int count, bool for_good = true); // false: it may be patched there again

// Some of them alone. They give 1 when something changed.
int lamps_leave_cues(int first, int count); // with their FX, and cue stacks
int lamps_leave_groups(int first, int count);
int lamps_leave_palettes(int first, int count);

// Undo and a master bring records, and don't tell what became of a lamp. So each record is noted before it
// changes or goes. When all are in place, whatever they have no record for follows the lamps, once for all.
void lamp_noted(int index);
void lamps_step_aside(); // for undo, which tells which lamp is which: out of the programmer at once
void lamps_came_back();  // does nothing when none was noted
void lamps_forget_notes();

// Each head that is patched is a lamp of its own, whatever stood there before. Nobody saves these numbers.
uint32_t lamp_at(uint32_t first_channel);
void lamp_is(uint32_t first_channel, uint32_t lamp);

struct NotedLamp : HeadRecord { // as it was
    uint32_t lamp;
};

// Where the lamps that stood at the noted channels are now.
class LampsBack
{
public:
    LampsBack(std::vector<NotedLamp> noted, std::vector<uint32_t> places);
    uint32_t now(uint32_t channel) const; // 0 = it has gone; a channel that wasn't noted stays itself

    const std::vector<NotedLamp> noted; // by index
    const std::vector<uint32_t> places; // beside them
};

struct LampHolder {
    const char *who;
    void (*moved)(int first, int new_first, int count);
    void (*gone)(int first, int count);
    void (*came_back)(const LampsBack &lamps); // null: its own record comes back, too
    bool waits = false;                        // keeps a lamp that hasn't gone for good
};

// ---- Groups, palettes and cues ----

// `kind` is SYNC_KIND_GROUP, SYNC_KIND_PALETTE or SYNC_KIND_CUE. Undo and a master tell them, too.
void name_moved(SyncKind kind, int from, int to); // while both exist
void name_going(SyncKind kind, int id);           // while it still exists
void name_gone(SyncKind kind, int id);
void name_taken(SyncKind kind, int id); // something new is recorded in a free place

// While the palette still has them. Groups refer to it for each attribute, and keep no values of their own.
void palette_attributes_going(int id, const AttribMask &attributes);

// Null where there is nothing to do.
struct NameHolder {
    SyncKind kind;
    const char *who;
    void (*moved)(int from, int to);
    void (*going)(int id); // for those who need what it held
    void (*gone)(int id);
    void (*taken)(int id); // who waited for the old one to come back is left without
};

// What a scene holds for a group: values and FX.
bool scene_renumber_group(Scene &scene, int from, int to);
bool scene_forget_group(Scene &scene, int group);
