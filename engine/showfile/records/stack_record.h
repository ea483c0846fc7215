// The 'C' record: one cue stack with its steps. The cues have to be there before it is read.
#pragma once

#include <cstdio>

struct CueStack;

int show_read_cue_stack(FILE *file, int replace);
int show_read_cue_stack_checked(FILE *file, int replace); // passes over the stacks of the oldest files

int show_write_cue_stack(FILE *file, const CueStack *stack);
// For saving in steps. Returns the id to go on with; STACK_MAX + 1 at the end.
int show_write_cue_stacks_from(FILE *file, int first_id, int count);
