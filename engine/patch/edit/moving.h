#pragma once

// Moves heads to other DMX addresses, with their programming.

#include <vector>

#include "engine/patch/edit/slot_runs.h"

struct HeadRecord;

// What happens to other heads at the destination.
enum MoveMode {
    MOVE_ASK = 0,        // the user decides whether they are moved aside
    MOVE_ASIDE = 1,      // other heads are moved aside
    MOVE_KEEP_KNOWN = 2, // only heads without output or with an RDM device are moved aside
    MOVE_REFUSE = 3,     // only heads without output are moved aside
};

// Moves the head that holds the channel. 1 when it moved, else 0 or the user's answer.
int patch_move_head(int channel, int destination, int mode);

struct HeadMove {
    int head; // its first channel
    int destination;
};

// The same for several heads, whose destinations don't overlap: all of them move, or none. They make way for
// one another without a question. `also_clear` are further slots in which no head is to be left.
int patch_move_together(const std::vector<HeadMove> &moves, int mode,
                        const std::vector<SlotRun> &also_clear = {});

// Moves a head whose new slots are free already: no other head makes way. 0 when they are taken.
int patch_move_head_records(int channel, int destination);

// Moves the head that holds the channel out of the range first to last. Gives the channel's new index, 0 when
// there is no room. `start` tells where to look for it, 0 = behind the last one that was moved.
int patch_move_aside(int channel, int first, int last, int start);
// The same for all heads in `count` slots from `start`. 1 when they are out of the range; when one of them
// finds no room, 0 and none has moved.
int patch_move_all_aside(int start, int count, int first, int last);
int patch_confirm_move_aside(const HeadRecord &user); // see patch_slot_user; 1 = yes, else the user's answer

int patch_move_block(int source, int destination); // one part of a head, from its first channel
void patch_record_copy(int from, int to);          // what belongs to the head; the lists stay as they are
