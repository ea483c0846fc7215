#pragma once
// How the show's records are made and freed.

struct StageItem;

StageItem *alloc_item();
void free_item(StageItem *item); // with its text

char *alloc_text(const char *text);
void free_text(char *text);
