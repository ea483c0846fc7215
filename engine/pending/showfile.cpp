// The harmless least of show-file calls that aren't built yet.

#include "engine/showfile/safe/extras.h"
#include "engine/showfile/safe/undo.h"

// Gives an empty string and never calls the function it is handed.
QString show_list_extra_files(const QString &, const std::function<void()> &)
{
    return {};
}

// Starts at 1 and stays there as far as the calls below go, since closing a step doesn't advance
// it.
uint32_t undo_step_counter = 1;

void undo_close_step() {}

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

int undo_all(int)
{
    return 0;
}

// Stays null here: undo_journal_prepare opens no file and answers 0.
FILE *undo_journal;

int undo_journal_prepare()
{
    return 0;
}

void undo_write_value_record(FILE *, int, uint32_t, uint32_t) {}

void undo_close_step_deferred() {}

int undo_close_step_with(int, uint32_t, uint32_t, const char *, uint32_t)
{
    return 0;
}

void undo_write_backups() {}
