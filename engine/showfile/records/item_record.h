#pragma once

#include "engine/patch/items/items.h"

#include <cstdio>

// The 'H' record: one stage item, in show files and between consoles.

int show_write_item(FILE *file, const StageItem *item);
int items_write_all(FILE *file);

// Reads the record whose letter was just read. With `overwrite` it replaces the item of the same id. Returns
// 0 when there is no memory for a new item.
int show_read_item(FILE *file, int overwrite);

// The form in which positions and angles are written; lasts until the next call on the same thread.
const char *coded_float_text(float value);
