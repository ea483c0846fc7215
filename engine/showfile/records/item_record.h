#pragma once

#include "engine/show/items/items.h"

#include <cstdio>

// The 'H' record: one stage item, in show files and between consoles.

int show_write_item(FILE *file, const StageItem *item);
int items_write_all(FILE *file);

// Records of older shows are refused: 0 in the engine, 49 in Sceniva.
extern int item_record_oldest_version;

// Reads the record whose letter was just read. With `overwrite` it replaces the item of the same id. Returns
// 0 when the record is too old or there is no memory for a new item.
int show_read_item(FILE *file, int overwrite);

// The form in which positions and angles are written; lasts until the next call on the same thread.
const char *coded_float_text(float value);
