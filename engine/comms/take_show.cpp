// Getting in step with the console that is followed. Its saved show is fetched and loaded when the link is
// new, and whenever the console has another one; a check pass then brings what it has changed since. Only
// after that is the show synced.

#include "engine/comms/comms.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDirIterator>
#include <QFileInfo>
#include <QHostAddress>
#include <QRegularExpression>
#include <QThreadPool>
#include <QtEndian>
#include <algorithm>
#include <cstdio>
#include <functional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "engine/comms/exchange/handlers.h"
#include "engine/comms/file_requests.h"
#include "engine/comms/following.h"
#include "engine/comms/links.h"
#include "engine/comms/show_identity.h"
#include "engine/comms/sync/applying.h"
#include "engine/comms/sync/check.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/host/variants.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/personality/icons/icons.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/own_files.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/show_file.h"

uint32_t comms_state_flags;
uint32_t comms_show_ip;

namespace
{

constexpr double RETRY_TICKS = 333.333;
constexpr int CHECKING_MS = 10; // of a tick

// How far this program is with the console's show.
enum class Progress {
    announced, // the window's title tells of it before anything is done
    fetching,
    checking, // what the console has changed since it saved the show
    awaiting_answers,
    in_step,
};

struct {
    uint32_t console;
    Progress progress;
    double next_try;
    QString damaged; // this file isn't loaded again before the console has saved another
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
    QString name; // of its file there
    uint32_t identity;
};

ConsoleShow taken_show; // the last one. Unlike the rest it outlives the link

// A file doesn't hold them, and those of the show before would pass for the console's.
void forget_head_counts()
{
    for (HeadRecord *record = patched_channels; record; record = record->next_patched) {
        record->change_serial = 0;
        record->change_origin = 0;
    }
}

// The heads by their places. A copy of a show has most of them, whatever was changed in it since.
using Rig = std::set<std::string>;

Rig rig_in_tables()
{
    Rig rig;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->index == record->head_start && record->personality)
            rig.insert(std::to_string(record->index) + ' ' + record->personality->file_stem);
    return rig;
}

bool is_same_show(const Rig &a, const Rig &b)
{
    const auto common =
        std::count_if(a.begin(), a.end(), [&b](const auto &head) { return b.contains(head); });
    return size_t(common) * 2 > std::max(a.size(), b.size());
}

// After a fault of the network the same show comes again. Nobody's cameras and brightness are lost for that.
int load_show_again()
{
    const bool other_show_waits = engine_refresh_flags & REFRESH_SHOW; // for the views to take it
    const VisSettings settings = setup_vis_settings;
    const int loaded = comms_load_show();
    setup_vis_settings = settings;
    if (loaded && !other_show_waits)
        engine_refresh_flags = (engine_refresh_flags & ~REFRESH_SHOW) | REFRESH_ITEMS;
    return loaded;
}

// Every console brings more. The home's latest stays: it may be the last there is of that show.
void remove_old_copies(const QString &file)
{
    constexpr int others = 10;
    std::vector<QFileInfo> copies;
    for (QDirIterator each(datadir_file_path(COMMS_COPIED_SHOWS), {"*.shw"}, QDir::Files | QDir::Hidden,
                           QDirIterator::Subdirectories);
         each.hasNext();)
        copies.emplace_back(each.next());
    std::ranges::sort(copies, std::greater(), &QFileInfo::lastModified);
    const auto latest_of = [&copies](uint32_t console) {
        const QString address = ' ' + QHostAddress(qFromBigEndian(console)).toString();
        return std::ranges::find_if(
            copies, [&address](const QFileInfo &copy) { return copy.path().endsWith(address); });
    };
    const auto of_home = latest_of(comms_home_ip), of_chosen = latest_of(comms_target_ip);
    for (auto copy = copies.begin(); copy != copies.end(); ++copy) {
        if (copy - copies.begin() <= others || copy == of_home || copy == of_chosen ||
            copy->filePath() == file)
            continue;
        fs_remove_file(copy->filePath());
        fs_remove_dir_recursive(own_files_folder(copy->filePath()));
        QDir().rmdir(copy->path()); // once it is empty
    }
}

// A backup may have the show without its models, and save it under another name.
void lend_files(const QString &copy, const QString &file, bool is_other_console)
{
    if (copy == file)
        return;
    QThreadPool::globalInstance()->start([copy, file, is_other_console] {
        if (!own_files_lend(copy, file, is_other_console))
            return;
        const auto show_them = [] {
            icons_forget_pictures();
            engine_refresh_flags |= REFRESH_ITEMS;
        };
        QMetaObject::invokeMethod(qApp, show_them, Qt::QueuedConnection);
    });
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
    static Rig home_rig;
    static QString home_copy;
    static uint32_t home; // until now: the user may just have chosen another one
    const bool stands_in = show.console != comms_home();
    const uint32_t shown = std::exchange(comms_show_ip, show.console);
    const bool is_other = show.console != shown;
    const Rig rig_before = rig_in_tables();
    const QString copy_before = last_loaded_show;
    if (is_other && (!shown || shown == home || shown == comms_home_ip)) {
        home_rig = rig_before;
        home_copy = copy_before;
    }
    const bool sound = again ? load_show_again() : comms_load_show();
    grab.damaged = sound ? QString() : file;
    if (!sound) {
        log_printf(LEVEL_ERROR, "The console's show is damaged: waiting until it is saved again");
        return;
    }
    taken_show = show;
    // A guest's, or the home by Wi-Fi while its cable is out. A home that wasn't met since the start may be
    // of another venue.
    static uint32_t met_home;
    if (!stands_in)
        met_home = show.console;
    const bool other_network = met_home == comms_home() && (show.console ^ met_home) & net_console_mask;
    if (stands_in && !other_network && !comms_console_info(comms_home()) &&
        is_same_show(home_rig, rig_in_tables()))
        comms_home_ip = show.console; // it isn't left again when the other one is back
    if (is_same_show(is_other ? home_rig : rig_before, rig_in_tables()))
        lend_files(is_other ? home_copy : copy_before, file, is_other);
    home = comms_home();
    remove_old_copies(file);
    forget_head_counts();
    if (show.identity)
        show_identity_take(show.identity);
    comms_links[link].show_taken = true;
    host_log_debug("Show of the console loaded");
    start_checking();
}

// The copy bears the show's own name, as paperwork is titled by it. Its folder keeps it off the user's shows
// and those of other consoles: a guest's may bear the name of the house's, and his console its address.
QString place_for_copy(const char *show_file, uint32_t console)
{
    const QString file = QString::fromUtf8(show_file).replace('\\', '/');
    const QString name = fs_safe_name(QFileInfo(file).completeBaseName());
    char label[64];
    comms_console_label(console, label);
    // Status files have no double quotes, and the disks of other systems neither these.
    static const QRegularExpression unusual(R"(["*:<>?|\x01-\x1f])");
    const QString folder = fs_safe_name(QString::fromUtf8(label)).replace(unusual, "_");
    const QString path = datadir_file_path(COMMS_COPIED_SHOWS + ('/' + folder + '/' + name) + ".shw");
    const bool usable = !name.isEmpty() && path.toUtf8().size() < PATH_FIELD_SIZE;
    return usable ? path : datadir_file_path(COMMS_COPIED_SHOWS + QString("/show.shw"));
}

// The console can open another one at any time. Older consoles tell only its name.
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
    // It gives files only to those whose greeting it has taken, and may have named the show before this one.
    if (double(engine_tick) < grab.next_try || !console || !console->show_file[0] ||
        !comms_peer_handled_all(link) || console->show != comms_links[link].peer_show)
        return;
    grab.next_try = double(engine_tick) + RETRY_TICKS;
    const QString copy = place_for_copy(console->show_file, grab.console);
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
            comms_send_hello(link, 0); // its answer comes behind those to the runs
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

// It is made anew with each link, and when the console has opened another show.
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

bool comms_is_copied_show(const QString &path)
{
    return path.startsWith(datadir_file_path(COMMS_COPIED_SHOWS) + '/');
}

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
