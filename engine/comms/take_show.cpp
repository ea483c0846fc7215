// Getting in step with the console that is followed. Its saved show is fetched and loaded when the link is
// new, and whenever the console has another one; a check pass then brings what it has changed since. Only
// after that is the show synced.

#include "engine/comms/comms.h"

#include <QDeadlineTimer>
#include <cstdio>

#include "engine/comms/exchange/handlers.h"
#include "engine/comms/file_requests.h"
#include "engine/comms/home.h"
#include "engine/comms/links.h"
#include "engine/comms/show_copies.h"
#include "engine/comms/show_identity.h"
#include "engine/comms/sync/applying.h"
#include "engine/comms/sync/check.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/host/variants.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/heads/heads.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"

uint32_t comms_state_flags;

namespace
{

constexpr double RETRY_TICKS = 333.333;
constexpr int CHECKING_MS = 10; // the longest time of a tick that goes into checking

// How far this program is with the console's show.
enum class Progress {
    announced, // the window's title tells of it before anything is done
    fetching,
    checking, // comparing with what the console has changed since it saved the show
    awaiting_answers,
    in_step,
};

struct {
    uint32_t console;
    Progress progress;
    double next_try;
    QString damaged; // a damaged copy: it isn't loaded again before the console has saved another
    bool unsaved;
} grab;

void enter(Progress progress)
{
    grab.progress = progress;
    comms_state_flags &= ~(COMMS_STATE_SYNCED | COMMS_STATE_RESYNC);
    comms_state_flags |= progress == Progress::in_step ? COMMS_STATE_SYNCED : COMMS_STATE_RESYNC;
}

void start_checking()
{
    sync_check_restart();
    enter(Progress::checking);
}

struct ConsoleShow {
    uint32_t console;
    QString name; // the name of the show's file on the console
    uint32_t identity;
};

ConsoleShow taken_show; // the show that was loaded last. Unlike `grab` it outlives the link

// Show files hold no change counts of heads, and the counts from the show before would pass for the
// console's.
void forget_head_counts()
{
    for (HeadRecord *record = patched_channels; record; record = record->next_patched) {
        record->change_serial = 0;
        record->change_origin = 0;
    }
}

// Loads the console's show again, as after a fault of the network. The user keeps his cameras and brightness.
int load_show_again()
{
    // True while the views haven't taken another new show yet.
    const bool other_show_waits = engine_refresh_flags & REFRESH_SHOW;
    const VisSettings settings = setup_vis_settings;
    const int loaded = comms_load_show();
    setup_vis_settings = settings;
    if (loaded && !other_show_waits)
        engine_refresh_flags = (engine_refresh_flags & ~REFRESH_SHOW) | REFRESH_ITEMS;
    return loaded;
}

void load_show(const QString &file, const ConsoleShow &show)
{
    const QByteArray path = file.toUtf8();
    snprintf(show_load_path, sizeof show_load_path, "%s", path.constData());
    const int link = comms_link_to(grab.console);
    if (link < 0)
        return;
    const bool again =
        show.console == taken_show.console && show.name == taken_show.name && path == last_loaded_show;
    const EarlierShow earlier = comms_leave_show_for(show.console);
    const bool sound = again ? load_show_again() : comms_load_show();
    grab.damaged = sound ? QString() : file;
    if (!sound) {
        log_printf(LEVEL_ERROR, "The console's show is damaged: waiting until it is saved again");
        return;
    }
    taken_show = show;
    comms_note_show_taken(show.console);
    const bool goes_on = is_same_rig(earlier.rig, rig_in_tables());
    lend_files(earlier.file, file, files_to_lend(earlier.of_other_console, goes_on));
    remove_old_show_copies(file);
    forget_head_counts();
    if (show.identity)
        show_identity_take(show.identity);
    comms_links[link].show_taken = true;
    host_log_debug("Show of the console loaded");
    start_checking();
}

// True when the console has opened another show since, which it can do at any time. Older consoles tell only
// a show's name.
bool is_outdated(const ConsoleShow &show)
{
    const int link = comms_link_to(show.console);
    const ConsoleInfo *console = comms_console_info(show.console);
    if (link >= 0 && comms_links[link].peer_show)
        return comms_links[link].peer_show != show.identity;
    return console && console->show_file[0] && QString::fromUtf8(console->show_file) != show.name;
}

void request_show(int link)
{
    const ConsoleInfo *console = comms_console_info(grab.console);
    // A console gives files only to peers whose greeting it has handled, and its last announcement may still
    // name the show before this one.
    if (double(engine_tick) < grab.next_try || !console || !console->show_file[0] ||
        !comms_peer_handled_all(link) || console->show != comms_links[link].peer_show)
        return;
    grab.next_try = double(engine_tick) + RETRY_TICKS;
    const QString copy = show_copy_place(console->show_file, grab.console);
    const ConsoleShow show = {grab.console, QString::fromUtf8(console->show_file), console->show};
    kftp_request_file(show.name, show.console, copy, [copy, show](KftpResult result) {
        grab.unsaved = result == KFTP_UNSAVED;
        if (is_outdated(show))
            grab.next_try = 0;
        else if (result == KFTP_NEW || (result == KFTP_SAME && copy != grab.damaged))
            load_show(copy, show);
    });
}

void check_show(int link)
{
    const QDeadlineTimer others_turn(CHECKING_MS);
    while (!comms_unsent_size(link) && !others_turn.hasExpired()) {
        if (!sync_slave_check_step()) {
            comms_send_hello(link, 0); // the console answers this hello after the change counts
            enter(Progress::awaiting_answers);
            return;
        }
    }
}

void take_answers(int link)
{
    if (!comms_peer_handled_all(link) || sync_bulk_in_progress)
        return;
    sync_settle();
    sync_bulk_was_cut = false;
    enter(Progress::in_step);
    host_log_debug("In step with the console");
    host_sync_completed();
}

// True when the console's present show was loaded over this link.
bool has_show(int link)
{
    bool &taken = comms_links[link].show_taken;
    taken = taken && !is_outdated(taken_show);
    return taken;
}

void go_on(int link)
{
    switch (grab.progress) {
    case Progress::announced:
        has_show(link) ? start_checking() : enter(Progress::fetching);
        break;
    case Progress::fetching:
        request_show(link);
        break;
    case Progress::checking:
        check_show(link);
        break;
    case Progress::awaiting_answers:
        take_answers(link);
        break;
    case Progress::in_step:
        sync_slave_check_step();
        break;
    }
}

} // namespace

bool comms_show_is_unsaved()
{
    return grab.unsaved;
}

void comms_request_resync()
{
    enter(Progress::announced);
    grab.next_try = 0;
}

void comms_sync_request_poll()
{
    const int link = net_sync_stopped ? -1 : comms_followed_link();
    const uint32_t followed = link < 0 ? 0 : show_data_sync_ip;
    if (followed != grab.console) {
        kftp_forget_requests();
        grab = {};
        grab.console = followed;
    }
    kftp_deliver_files();
    if (link < 0 || show_transfer_lock)
        return;
    if (comms_state_flags & COMMS_STATE_RESYNC_WAITS) {
        comms_state_flags &= ~COMMS_STATE_RESYNC_WAITS;
        comms_request_resync();
    }
    if (grab.progress > Progress::fetching && !has_show(link))
        comms_request_resync();
    comms_ask_about_moves();
    go_on(link);
}
