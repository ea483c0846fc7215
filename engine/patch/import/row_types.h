#pragma once
// The fixture type that a row of a patch list means.

#include "engine/patch/import/csv_rows.h"

struct Personality;

class RowTypes
{
public:
    explicit RowTypes(PatchLayout layout) : layout(layout) {}

    // Loads it; null when there is none. It may guess the row's channel count from the address of the `next`
    // row, and name a head that became a plain dimmer after its type.
    Personality *find(PatchImportRow &row, const PatchImportRow *next);

    QByteArray lookup_name; // the file that was looked for last

private:
    PatchLayout layout;
    PatchImportRow last_row; // lists hold long runs of one type
    Personality *last_type = nullptr;
};
