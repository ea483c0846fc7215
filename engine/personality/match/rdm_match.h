// Fixtures by the numbers with which RDM devices name themselves.
#pragma once

#include <cstdint>
#include <vector>

struct Personality;

// `out` (HEADMAP_STEM_SIZE) gets the file name of a loaded personality, else the file stem of an index entry.
// The device's description of its mode decides between modes that carry no number. 0 = none fits.
int headidx_match_rdm(char *out, uint16_t manufacturer_id, uint16_t model_id, uint16_t personality,
                      uint16_t channels, const char *description);

struct ModelModes {
    std::vector<int> positions; // in the head index, ascending
    int own = -1;               // of the personality's own file
};
ModelModes headidx_model_modes(const Personality *personality);
