// Backups: what happens to a show file when a newer one takes its place.
#pragma once

// Replaces `target` by a finished file. Whatever happens meanwhile, `target` is the old file or the new one,
// whole. The old one goes into the archive when a backup is due, else to `keep_as` (may be null). Outside the
// data directory the folder has to exist. 0 when the target is still the old file; then the temporary file
// still exists, too.
int show_replace_file(const char *temporary, const char *target, const char *keep_as);

// Moves the file into the archive when that has none of this weekday or of this quarter of an hour.
void show_rotate_backups(const char *path);
