#pragma once

#include <span>

#include "engine/show/heads/personality.h"

struct HeadRecord;

// Which parts of a head can take a virtual dimmer. A part has an intensity of its own, or colours in its
// elements, or both.
class PartIntensities
{
public:
    explicit PartIntensities(std::span<const HeadRecord> records);

    bool any_intensity() const { return any; }
    bool element_colours() const;   // some part has colours in its elements
    bool dimmable_elements() const; // some part has colours in its elements, and at most one intensity
    int highest_element() const { return highest; }

    // True for a colour channel that a virtual dimmer would drive.
    bool takes_dimmer(const HeadRecord &record) const;

private:
    int intensities[PERSON_PARTS] = {};
    int colours[PERSON_PARTS] = {};
    int highest = 0; // element with a colour
    bool any = false;
};

// True for a fixture type of nothing but intensities. Under the number of another head it becomes its virtual
// dimmer.
bool person_is_dimmer(const Personality &personality);

// True for the attributes that mix colours.
bool attribute_mixes_colour(int attribute);
