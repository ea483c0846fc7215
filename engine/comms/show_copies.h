#pragma once
// The copies on this disk of the shows that followed consoles had.

#include <QString>
#include <cstdint>

bool comms_is_copied_show(const QString &path);

// The path for the copy of a show. `show_file` is the console's own name for it.
QString show_copy_place(const char *show_file, uint32_t console);
void remove_old_show_copies(const QString &in_use);

// The models and pictures of an earlier copy that a new one gets lent.
enum class Lent {
    none,
    lent_ones, // only files that another copy had lent to the earlier copy
    all,
};
Lent files_to_lend(bool other_console, bool same_rig);
void lend_files(const QString &earlier, const QString &copy, Lent files);
