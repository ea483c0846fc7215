#pragma once
// Patches and places the heads of a list that another lighting program exported as CSV.

#include <cstdint>
#include <string>
#include <vector>

enum PatchImportOption : uint32_t {
    IMPORT_UPDATE = 0x2,     // heads that have the rows' numbers move; none is added
    IMPORT_MORPH = 0x4,      // with IMPORT_UPDATE: they become the rows' types
    IMPORT_CLONE = 0x8,      // with IMPORT_UPDATE: a clone moves instead
    IMPORT_PLACE_ONLY = 0x10 // the rows only place stage items
};

struct PatchImportAnswer {
    int patched = 0;                    // new heads
    int found_room = 0;                 // new heads whose row has no address
    int moved = 0;                      // heads that IMPORT_UPDATE moved
    int unchanged = 0;                  // heads that were already at their address
    int placed = 0;                     // rows that only placed their stage item
    std::vector<std::string> left_out;  // rows that were left out, and why
    std::vector<std::string> displaced; // heads without a row that IMPORT_UPDATE moved aside
    std::vector<std::string> likened;   // "Old Wash taken for Moving Wash", which only resembles it

    std::string counts() const;
    std::string text() const; // the counts, and the first of these remarks
};
extern PatchImportAnswer patch_import_answer; // of the last import; its text is the last message

// False when the file can't be read as a patch list, and then nothing has changed. `palette_flags` are the
// DefaultPaletteFlag of new heads.
bool patch_import(const char *path, uint32_t options, uint16_t palette_flags);
