// The show of the console that is followed: its saved file is fetched and loaded once for each link. What
// the console changes after saving isn't asked for.

#include "engine/comms/comms.h"

#include <algorithm>
#include <cstdio>

#include "engine/comms/file_requests.h"
#include "engine/comms/links.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/showfile/data_dir.h"
#include "engine/showfile/show_file.h"

namespace
{

constexpr double RETRY_TICKS = 333.333;

uint32_t source;  // the console that files come from
uint64_t noticed; // the tick of a request that waits; the window's title tells of it first
double next_try;
bool damaged; // the file that came last: it isn't loaded again before the console has saved another

void load_show(const QString &file)
{
    snprintf(show_load_path, sizeof show_load_path, "%s", file.toUtf8().constData());
    const int link = comms_link_to(source);
    if (link < 0)
        return;
    damaged = !comms_load_show();
    if (damaged) {
        log_printf(LEVEL_ERROR, "The console's show is damaged: waiting until it is saved again");
        return;
    }
    comms_links[link].show_taken = true;
    comms_state_flags = (comms_state_flags & ~COMMS_STATE_RESYNC) | COMMS_STATE_SYNCED;
    host_log_debug("Show of the console loaded");
}

void request_show()
{
    const auto *console =
        std::find_if(std::begin(console_info), std::end(console_info),
                     [](const auto &entry) { return entry.last_seen && entry.ip == source; });
    if (console == std::end(console_info) || !console->show_file[0])
        return;
    const QString copy = datadir_file_path("show/syncshow.shw"); // never over a show of the same name
    kftp_request_file(QString::fromUtf8(console->show_file), source, copy, [copy](KftpResult result) {
        if (result == KFTP_NEW || (result == KFTP_SAME && !damaged))
            load_show(copy);
    });
}

} // namespace

void comms_sync_request_poll()
{
    const int link = show_data_sync_ip && !net_sync_stopped ? comms_link_to(show_data_sync_ip) : -1;
    const uint32_t followed = link < 0 ? 0 : show_data_sync_ip;
    if (followed != source) {
        kftp_forget_requests();
        source = followed;
        damaged = false;
        noticed = 0;
    }
    kftp_deliver_files();
    if (link < 0 || comms_links[link].show_taken) {
        noticed = 0;
        return;
    }
    if (comms_state_flags & COMMS_STATE_RESYNC_WAITS)
        comms_state_flags = (comms_state_flags & ~COMMS_STATE_RESYNC_WAITS) | COMMS_STATE_RESYNC;
    if (!(comms_state_flags & COMMS_STATE_RESYNC))
        return;
    if (!noticed) {
        noticed = engine_tick + 1;
        next_try = 0;
        return;
    }
    if (double(engine_tick) < next_try)
        return;
    next_try = double(engine_tick) + RETRY_TICKS;
    request_show();
}
