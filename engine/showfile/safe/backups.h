// The shows of before: what happens to a file when a newer one takes its place.
#pragma once

// Puts a finished file in the place of `target`. Whatever happens meanwhile, `target` is the old file or the
// new one, whole. The old one goes into the archive when a backup is due, else to `keep_as` (may be null).
// Outside the data directory the folder has to be there. 0 when the target is still the old file; then the
// temporary one is there, too.
int show_replace_file(const char *temporary, const char *target, const char *keep_as);

// Moves the file into the archive when that has none of this weekday or of this quarter of an hour.
void show_rotate_backups(const char *path);
