#pragma once
// What the header of a patch list tells: the program that wrote it, its columns and its unit.

#include <QStringList>
#include <span>
#include <vector>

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
    QChar separator;
    std::vector<PatchField> columns;
    float scale = 0;   // units in a metre, 0 = not known
    int first_row = 0; // the line

    int column_of(PatchField field) const; // -1 = none
};

PatchHeader patch_read_header(const QStringList &lines);
QString csv_cell_text(const QString &cell); // without the blanks and the quotes round it
