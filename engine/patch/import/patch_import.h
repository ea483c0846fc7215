#pragma once
// Patches and places the heads of a list that another lighting program exported as CSV.

#include <cstdint>

enum PatchImportOption : uint32_t {
    IMPORT_UPDATE = 0x2,     // heads that have the rows' numbers move; none is added
    IMPORT_MORPH = 0x4,      // with IMPORT_UPDATE: they become the rows' types
    IMPORT_CLONE = 0x8,      // with IMPORT_UPDATE: a clone moves instead
    IMPORT_PLACE_ONLY = 0x10 // the rows only place stage items
};

// False when the file can't be read, and then nothing has changed. A bad row is reported and left out.
// `palette_flags` are the DefaultPaletteFlag of new heads.
bool patch_import(const char *path, uint32_t options, uint16_t palette_flags);
