#pragma once
// The rows of a patch list, in this system's units and axes.

#include <QVector3D>
#include <optional>

#include "engine/console/import/csv_header.h"

struct PatchImportRow {
    int number = 0;              // of the row, from 1
    const char *fault = nullptr; // why the row can't be used
    uint32_t head_number = 0;
    QByteArray address_text; // as the list has it
    int address = 0;         // 0 = none, ADDRESS_INVALID = not understood, or no head can have it
    bool unpatched = false;  // the list says that the head has no output
    char name[16] = {};
    QByteArray type;
    QByteArray manufacturer;
    QByteArray mode;
    uint16_t gel = 0;
    bool pan_invert = false, tilt_invert = false, swap = false;
    int channels = 0;

    bool has_placement = false;
    QVector3D position;  // metres, the second one up
    QVector3D rotation;  // degrees, about the axes of the layout
    QVector3D direction; // degrees, about the axes of the layout
};

struct PatchList {
    PatchLayout layout;
    std::vector<PatchImportRow> rows;
};

// A hookup list also names the universes in the console's set-up. Nothing, and a message, when the text has
// no header that is known, or a hookup list no addresses.
std::optional<PatchList> patch_read_list(const QString &text);
