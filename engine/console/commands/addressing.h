#pragma once
// The keypad's commands that give heads other addresses. With `parse` a command reads the command line;
// without, it goes on from the cursor that the head before has left.

#include <cstdint>
#include <vector>

struct HeadRecord;

extern int patch_next_address; // or the next head number
extern int patch_offset;       // from one head to the next, or the distance of a relative move
extern int patch_relative;
extern int patch_universe_on; // addresses without a universe lie in patch_universe, which counts from 0
extern int patch_universe;

// "2-17", "2-17/20" with a step, "2-17/" relative, "+2-1" into free space; "U" takes the output away and "P"
// gives it back. `keep` is a MoveMode. 1 when the head moved, else 0 or the user's answer.
int moveHead(HeadRecord *head, int parse, int keep);
// The same for the heads with these numbers in turn, up to the first that doesn't move. Numbers that no
// head has are left out.
int patch_move_heads(const std::vector<uint32_t> &numbers, int keep);

int repatch_command(); // "12@2-17", also with "+2-18+2-19" for further addresses

// The further addresses at which a head is repeated.
int patch_place_extra_address(HeadRecord *head, int slot, int parse);
int patch_multi_address(int index, const char *text); // "1-5+2.7+600"
