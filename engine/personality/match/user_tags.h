// The user's own marks on fixture types of the head index (HEADIDX_USER_TAG), kept in "userheads.csv".
#pragma once

// Both turn the tag round and save. An empty name or mode stands for all; the first entry then decides for
// all. They return the number of entries.
int headidx_user_tags(const char *manufacturer, const char *name, const char *mode);
int headidx_toggle_user_tag(const char *file);

int headidx_read_user_tags(const char *path); // clears none; 0 when the file can't be read
int headidx_write_user_tags(const char *path);
int headidx_save_user_tags(); // into the heads folder
