// The harmless least of show-file calls that aren't built yet.

#include "engine/showfile/safe/extras.h"
#include "engine/showfile/safe/undo.h"

QString show_list_extra_files(const QString &, const std::function<void()> &)
{
    return {};
}

uint32_t undo_step_counter = 1;

int undo_push_programmer()
{
    return 0;
}

int undo_push_programmer_if_changed()
{
    return 0;
}

int undo_restore_last_selection()
{
    return 0;
}

void undo_reset() {}
