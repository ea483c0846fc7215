#include "sceniva/scene/engine/show_copy.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QFileInfo>
#include <QThreadPool>
#include <cstdlib>
#include <memory>
#include <utility>
#include <vector>

#include "engine/comms/links.h"
#include "engine/comms/show_copies.h"
#include "engine/comms/sync/applying.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/cues/cues.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/records/cue_record.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/console_requests.h"
#include "sceniva/scene/engine/show_saving.h"

static bool was_synced;
static uint64_t stage_edited; // tick of the stage's last edit, 0 = none since the copy was written

// True for a show that came from a console, also after the console has had it saved among the user's shows.
static bool has_console_show()
{
    return comms_is_copied_show(last_loaded_show);
}

// Writes one part of the copy in each tick, since the show may be playing. The first part holds the whole
// stage, so that no edit comes in between.
class ShowCopy
{
public:
    bool isOfShowInUse() const { return path == last_loaded_show; }
    bool writePart(); // false after the last one
    bool save() const;

private:
    void writeNext(FILE *file);

    const QByteArray path = last_loaded_show;
    std::vector<QByteArray> parts; // not one text, which would be copied each time that it grows
    int stage = SAVE_SETTINGS;
    int next_cue = 1;
};

void ShowCopy::writeNext(FILE *file)
{
    constexpr int cues_ms = 5; // of a tick
    if (stage == SAVE_SETTINGS) {
        cmd_push(); // selecting a user clears the command line
        show_write_stage(file, SAVE_SETTINGS, path);
        cmd_pop();
        stage = SAVE_PATCH;
    }
    if (stage == SAVE_CUES) {
        const QDeadlineTimer others_turn(cues_ms);
        while (next_cue <= CUE_MAX && !others_turn.hasExpired())
            next_cue = show_write_cues_from(file, next_cue, 1);
        stage += next_cue > CUE_MAX;
    } else {
        show_write_stage(file, SaveStage(stage++), path);
    }
}

bool ShowCopy::writePart()
{
    parts.push_back(written_text([this](FILE *file) { writeNext(file); }));
    return stage <= SAVE_STATUS;
}

bool ShowCopy::save() const
{
    ReplaceFile file(path);
    for (const QByteArray &part : parts)
        if (file.stream())
            fwrite(part, 1, size_t(part.size()), file.stream());
    return file.finish();
}

static std::shared_ptr<ShowCopy> open_copy; // the copy that is being written, else null

static void begin_copy()
{
    stage_edited = 0;
    const bool is_whole = !sync_bulk_in_progress && !sync_bulk_was_cut;
    const bool may_write = !file_writes_off && !show_transfer_lock;
    open_copy = has_console_show() && is_whole && may_write ? std::make_shared<ShowCopy>() : nullptr;
}

static void write_copy()
{
    if (open_copy->writePart())
        return;
    vis_file_writer().start([copy = std::exchange(open_copy, nullptr)] {
        const bool saved = copy->save();
        QMetaObject::invokeMethod(
            qApp,
            [saved] {
                vis_note_show_saved(saved);
                if (!saved) // the disk may soon have room
                    stage_edited = engine_tick + 1;
            },
            Qt::QueuedConnection);
    });
}

void vis_keep_console_show()
{
    constexpr uint64_t ticks_of_rest = 750;
    const bool synced = vis_console_synced(), was = std::exchange(was_synced, synced);
    const bool gone = comms_followed_link() < 0;
    if ((synced && !was) || (was && engine_refresh_flags & (REFRESH_ITEMS | REFRESH_MOVED)))
        stage_edited = engine_tick + 1;
    if (stage_edited && ((was && gone) || (synced && engine_tick > stage_edited + ticks_of_rest)))
        begin_copy();
    if (open_copy && !((synced || gone) && open_copy->isOfShowInUse()))
        open_copy = nullptr;
    if (open_copy)
        write_copy();
}

bool vis_copies_show()
{
    return open_copy != nullptr;
}

const char *vis_show_to_open()
{
    return has_console_show() ? last_loaded_show : show_file_name;
}

const char *vis_finish_console_show()
{
    if (was_synced || vis_console_synced()) // the console may have gone since the last tick
        begin_copy();
    while (open_copy)
        write_copy();
    vis_file_writer().waitForDone();
    return vis_show_to_open();
}
