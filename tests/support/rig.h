#pragma once
// A patch of the fixtures that come with the programs.

#include <cstdint>
#include <vector>

#include "tests/support/patch.h"

struct Group;
struct Scene;

class Rig : public EmptyPatch
{
public:
    using Heads = std::vector<int>; // first channels

    Rig();
    ~Rig();

    // Behind those that are there, numbered on. "LED Par_RGB 3ch" is "Generic_LED Par_RGB 3ch.hed".
    Heads patch(const char *type, int count = 1);
    Heads patch(Personality *type, int count = 1);

    // Starts the head controllers and waits for their solvers.
    void start_colours();

    static void select(const Heads &heads);
    static Group *record_group(int id, const Heads &heads, const char *name = "");
    static Heads members(int group);

    static void set(int head, int attribute, int level); // in the programmer
    static int level(int head, int attribute);           // -1: not in the programmer

    // What a cue plays: channel, level, palette, delay and fade of each entry.
    static std::vector<std::vector<int>> played(const Scene *cue);
    static int played(const Scene *cue, int channel); // -1: nothing

private:
    int next_channel = 1;
    int next_number = 1;
    bool colours_run = false;
};
