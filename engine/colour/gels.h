#pragma once
// Gels: the swatch books, the user's own lists, and the 16-bit codes and texts that name a gel.
// All of it is shared state without locks: one thread at a time.

#include <cstdint>
#include <span>
#include <string>

#include "engine/colour/colour.h"
#include "engine/colour/spectrum.h"

enum GelCatalogueKind : int {
    GEL_STANDARD = 0, // named colours
    GEL_LEE = 1,
    GEL_ROSCO = 2,
    GEL_GAM = 3,
    GEL_APOLLO = 4,
    GEL_PERMACOLOR = 5,
    GEL_ECOLOR = 6, // Rosco's own edition of the Lee numbers
    GEL_USER1 = 7,
    GEL_USER5 = 11,
    GEL_NO_KIND = 12,
};

enum GelRecordFlag : uint32_t {
    GEL_IN_CATALOGUE = 0x1,
    GEL_HAS_XY = 0x2, // all five chromaticities are known
};

// Colours are packed with red in the low byte; 0 where a gel's colour isn't known.
struct GelRecord {
    uint16_t number = 0;
    const char *name = ""; // starts with the code text in the makers' lists: "L201 Full CT Blue"
    const char *description = "";
    uint32_t colourSource0 = 0; // lit by light source 0
    uint32_t colourSource1 = 0;
    XyPair xy[5]; // the gel's colour under each light source
    uint32_t flags = 0;
    uint32_t reserved = 0;
};

struct GelCodeParts {
    int kind = GEL_STANDARD;
    int number = 0;
};

// Catalogues. A record stays valid until the next build or user file.
void gel_catalogue_build();
void gel_catalogue_rebuild();
std::span<const GelRecord> gel_catalogue_table(int kind);
int gel_catalogue_size(int kind);
const GelRecord &gel_record_at(int kind, int index);
const char *gel_catalogue_name(int kind);
bool gel_kind_is_user(int kind);

// Codes. Unknown ones give the empty record.
const GelRecord &gel_find(uint16_t code);
bool gel_code_exists(uint16_t code);
bool gel_code_is_filter(uint16_t code); // neither the colour wheel nor colour mixing
GelCodeParts gel_code_decode(uint16_t code);
uint16_t gel_code_encode(int kind, int number);

// Texts: "L201", "R80", "U1-5", or the name of a standard colour.
std::string gel_code_format(GelCodeParts parts);
std::string gel_parts_text(GelCodeParts parts);
std::string gel_code_text(uint16_t code);
std::string gel_special_text(uint16_t code);
std::string gel_name_after_code(const GelRecord &record);

// Reads what a person types ("Lee 201", "r80", "rose pink") and every text that names a gel here. 0: no gel.
uint16_t gel_code_parse(const char *text);
GelCodeParts gel_code_parts_parse(const char *text);

uint32_t gel_find_by_name(const char *name); // white when unknown
bool gel_name_index_ready();

// The user's lists 1 to 5 (kinds 7 to 11), "heads/usergelsN.csv" in the show folder.
int user_gels_read(const char *path, int kind);
void user_gels_load();

// "Source4", "D65", "Par64", "FTM", "FWP"; an empty spectrum for any other index.
const Spectrum &gel_light_source(int index);
