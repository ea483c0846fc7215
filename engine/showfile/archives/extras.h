#pragma once
// The files that a show refers to (icons, models, pictures, sound), in one archive beside it: its ".xhw".

#include <QStringList>
#include <cstdint>
#include <functional>

// Writes the archive, unless there are no such files. Gives its path, or nothing when it couldn't be written.
QString show_list_extra_files(const QString &show_path, const std::function<void()> &done);
// Unpacks a show's extra files into the show folder, and names those that were too large. When the archive
// can't be read to its end, or the disk is full, everything stays as it was and `loaded` becomes false.
QStringList extras_load_for_show(const QString &show_path, int64_t size_limit, bool *loaded = nullptr);
void extras_note_change();
void extras_clean(); // deletes the user icons

bool show_icon_in_use(uint32_t icon);
