// The harmless least of show-file calls that aren't built yet.

#include "engine/cues/cues.h"
#include "engine/cues/stacks.h"
#include "engine/patch/heads.h"
#include "engine/programmer/programmer.h"
#include "engine/showfile/free_ids.h"
#include "engine/showfile/options.h"
#include "engine/showfile/safe/autosave.h"
#include "engine/showfile/safe/extras.h"
#include "engine/showfile/safe/undo.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"





void show_mark_changed(int) {}

int autosave_discard_temp()
{
    return 0;
}

void show_rotate_backups(const char *) {}

QString show_list_extra_files(const QString &, const std::function<void()> &)
{
    return {};
}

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

template <typename Object, size_t size> static int first_free(Object *(&table)[size], int start)
{
    for (size_t id = size_t(start > 0 ? start : 1); id < size; ++id)
        if (!table[id])
            return int(id);
    return 0;
}

int cue_next_free_id(int start)
{
    return first_free(cue_table, start);
}

int cue_stack_next_free_id(int start)
{
    return first_free(stack_table, start);
}

uint32_t chan_value(int channel)
{
    return channel_output[channel];
}

void chan_mark_sync(int) {}

void chan_clear_remote_values() {}

void undo_reset() {}
