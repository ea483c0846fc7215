#pragma once
// The stage that a patch list describes.

#include "engine/patch/import/csv_rows.h"

void import_place_head(PatchLayout layout, const PatchImportRow &row); // its item, which is made if need be
void import_size_room(const std::vector<PatchImportRow> &rows);
