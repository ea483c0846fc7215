// The user's own marks on fixture types of the head index (HEADIDX_USER_TAG), kept in "userheads.csv".
#pragma once

// Both functions toggle the tag, save all tags, and return the number of fixture types. An empty name or mode
// matches any; all matching types then get the same tag as the first one.
int headidx_user_tags(const char *manufacturer, const char *name, const char *mode);
int headidx_toggle_user_tag(const char *file);

int headidx_read_user_tags(const char *path); // clears none; 0 when the file can't be read
int headidx_write_user_tags(const char *path);
int headidx_save_user_tags(); // into the heads folder
