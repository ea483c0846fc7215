#pragma once
// Where the levels of a colour go: into the programmer's channels or, while programming goes to groups, into
// the values of the selected groups.

#include <cstdint>

#include "engine/show/programmer/programmer.h"

// Several ColourWritings that live at one time act as one. The first finds out where the levels go. When the
// last ends, the groups get their values and the programmer follows, once for the whole selection.
class ColourWriting
{
public:
    ColourWriting();
    ~ColourWriting();
    ColourWriting(const ColourWriting &) = delete;

    void write(int channel, uint8_t level) const;

private:
    ProgrammerEdit edit;
};

// Writes a level with the mark by which a head state tells its own values from those that somebody else set.
void head_state_set_channel(int channel, uint8_t level);
