// Fixture types for tests, built line by line.
#pragma once

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/heads/personality.h"

class Fixture
{
public:
    explicit Fixture(const char *manufacturer = "Acme", const char *name = "Spot", const char *mode = "");
    ~Fixture();
    Fixture(const Fixture &) = delete;
    Fixture &operator=(const Fixture &) = delete;

    Personality *operator->() const { return person; }
    operator Personality *() const { return person; }

    // Appends a channel; what follows belongs to it.
    Fixture &channel(const char *name, uint32_t attribute, uint32_t type = CHAN_LTP, uint16_t element = 0);
    Fixture &range(const char *name, int low, int high, uint32_t type = 0, uint32_t icon = 0);
    Fixture &linked(const char *name, int low, int high, int other_channel, int value);

    // Writes it into the heads folder of the data directory, as its names say.
    void save() const;

private:
    Personality *person;
};
