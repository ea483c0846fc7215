#pragma once
// The steps of pers_element_colour_setup. Nobody else uses them.

#include "engine/personality/controllers/element_colour.h"

// What the channels and the function table of a personality say about one function.
struct FunctionSummary {
    bool used = false;                 // some channel has this function
    int kind = COLOUR_SETUP_NONE;      // ColourSetupKind
    uint32_t mask = 0;                 // ColourAttributeBit of all its channels
    std::map<uint16_t, int> emitterOf; // by attribute: the index in the emitter table
};

// Functions count from 1. 0 stands for channels without an element, which have none.
inline int channel_function(const PersonChannel &channel)
{
    return channel.element ? int(channel.type2 >> PERSON_PART_SHIFT & PERSON_PART_MASK) + 1 : 0;
}

// By function number, up to the highest that is used.
std::vector<FunctionSummary> colour_function_summaries(const Personality &personality);

void choose_colour_kind(const Personality &personality, int element, ElementColour &colour,
                        const FunctionSummary &function);
void find_colour_emitters(const Personality &personality, int element, ElementColour &colour,
                          const FunctionSummary &function);
void find_colour_wheels(const Personality &personality, int element, ElementColour &colour);
