#pragma once
// What the header of a patch list tells: the program that wrote it, its columns and its unit.

#include <optional>
#include <vector>

#include "engine/foundation/text/csv.h"

enum PatchLayout {
    LAYOUT_PLAIN,
    LAYOUT_CHANNEL_REPORT,
    LAYOUT_HOOKUP,
    LAYOUT_SYMBOLS,
    LAYOUT_STAGE_POSITIONS,
    LAYOUT_USER_ID,
    LAYOUT_POSITION_COLUMNS,
};

enum PatchField {
    FIELD_NONE,
    FIELD_HEAD_NUMBER,
    FIELD_HEAD_NAME,
    FIELD_DMX,
    FIELD_TYPE,
    FIELD_GEL,
    FIELD_PAN_INVERT,
    FIELD_TILT_INVERT,
    FIELD_SWAP,
    FIELD_CHANNELS,
    FIELD_X,
    FIELD_Y,
    FIELD_Z,
    FIELD_ROTATION_X,
    FIELD_ROTATION_Y,
    FIELD_ROTATION_Z,
    FIELD_PATCH_ADDRESS,
    FIELD_PATCH_UNIVERSE,
    FIELD_PAN,
    FIELD_TILT,
    FIELD_MANUFACTURER,
    FIELD_UNIVERSE,
    FIELD_MODE,
    FIELD_DIRECTION_X,
    FIELD_DIRECTION_Y,
    FIELD_DIRECTION_Z,
};

struct PatchHeader {
    PatchLayout layout = LAYOUT_PLAIN;
    std::vector<PatchField> columns;
    float scale = 0; // units in a metre, 0 = not known

    int column_of(PatchField field) const; // -1 = none
};

struct PatchTable {
    PatchHeader header;
    std::vector<CsvRecord> rows; // below the header
};

// The header may stand below a title. Nothing when no line is one.
std::optional<PatchTable> patch_read_table(const QString &text);
