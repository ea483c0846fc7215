#pragma once
// The stage that a patch list describes.

#include "engine/console/import/csv_rows.h"

// Places the stage item of the row's head, which is made if need be. False without a head.
bool import_place_head(PatchLayout layout, const PatchImportRow &row);
void import_size_room(const std::vector<PatchImportRow> &rows);
