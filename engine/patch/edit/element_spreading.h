#pragma once
// Copies what element 1 of a channel's head holds to its other elements, for each attribute that none of them
// has programming for. 1 when something was copied.

struct CueStack;
struct Scene;
struct WaveInst;

int cue_spread_elements(int channel, Scene **slot);
int fx_inst_spread_elements(int channel, WaveInst **slot);
int stack_spread_elements(int channel, CueStack *stack);

int head_spread_elements_all(int channel); // in the whole show; 0 for a head without elements
