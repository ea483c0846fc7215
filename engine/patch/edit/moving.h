#pragma once

// Moves heads to other DMX addresses, with their programming.

#include <cstdint>
#include <vector>

struct HeadRecord;

// The numbers of the heads that one command moves. They make way for one another without a question.
extern std::vector<uint32_t> moving_heads;

// What happens to other heads at the destination.
enum MoveMode {
    MOVE_ASK = 0,        // the user decides whether they are moved aside
    MOVE_ASIDE = 1,      // they are moved aside
    MOVE_KEEP_KNOWN = 2, // only those without output or with an RDM device are
    MOVE_REFUSE = 3,     // only those without output are
};

// Moves the head that holds the channel. 1 when it moved, else 0 or the user's answer.
int patch_move_head(int channel, int destination, int mode);

// The first half of it: 1 when no other head than the one that starts at `start` is in the slots now.
int patch_clear_destination(int start, int destination, int count, int mode);

// The other half, without a look at what is there.
int patch_move_head_records(int channel, int destination);

// Moves the head that holds the channel out of the range first to last. Gives the channel's new index, 0 when
// there is no room. `start` tells where to look for it, 0 = behind the last one that was moved.
int patch_move_aside(int channel, int first, int last, int start);
// The same for all heads in `count` slots from `start`, but the one that starts at `own`. 1 when they are out
// of the range; when one of them finds no room, 0 and none has moved.
int patch_move_all_aside(int start, int count, int first, int last, int own);
int patch_confirm_move_aside(const HeadRecord &record); // 1 = yes, else the user's answer

int patch_move_block(int source, int destination); // one part of a head, from its first channel
void patch_record_copy(int from, int to);          // what belongs to the head; the lists stay as they are
