#include "sceniva/scene/engine/lifecycle.h"

#include <cstdlib>
#include <utility>

#include <QFileInfo>
#include <QMessageBox>

#include "engine/citp/media_thread.h"
#include "engine/foundation/host/variants.h"
#include "engine/personality/controllers/head_controllers.h"
#include "engine/colour/gamut_worker.h"
#include "engine/colour/gels.h"
#include "engine/comms/comms.h"
#include "engine/comms/home.h"
#include "engine/dmxnet/inputs.h"
#include "engine/dmxnet/program_settings.h"
#include "engine/show/settings/universes.h"
#include "engine/foundation/files/paths.h"
#include "engine/startup/startup.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/heads/heads.h"
#include "engine/patch/patching.h"
#include "engine/personality/icons/icon_library.h"
#include "engine/personality/icons/icons.h"
#include "engine/personality/index/index.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/console_hardware.h"
#include "engine/services/media_servers.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/records/item_record.h"
#include "engine/showfile/records/setup_record.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/status_files.h"
#include "sceniva/scene/engine/choices.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/engine/show_copy.h"
#include "sceniva/scene/engine/worker_threads.h"
#include "sceniva/scene/fetch_file.h"
#include "sceniva/scene/room/room.h"
#include "sceniva/scene/msex/citp_peers.h"
#include "sceniva/scene/msex/media_worker.h"
#include "sceniva/scene/engine/log.h"

namespace
{

constexpr int UNIVERSES = 400;
constexpr int OLDEST_ITEM_VERSION = 49; // older shows have their items in another form
constexpr unsigned GAMUT_STOP_MS = ~0u; // no time limit: the thread may still log

constexpr uint32_t ANNOUNCE_VISUALISER = 0x20;

char absent_show[PATH_FIELD_SIZE]; // the show of the last session, when its disk isn't there

void require_installation()
{
    if (checkInstallation())
        return;
    QMessageBox::critical(nullptr, QMessageBox::tr("Sceniva Installation Check"),
                          QMessageBox::tr("The Ardova installation appears to be corrupted, please reinstall "
                                          "Ardova and try running Sceniva again"),
                          QMessageBox::Abort);
    exit(1);
}

void size_engine()
{
    own_product = PRODUCT_SCENIVA;
    dmxnet_program = DMXNET_SCENIVA;
    status_file_name = "show/scstatus.dat";
    item_record_oldest_version = OLDEST_ITEM_VERSION;
    engine_set_universes(UNIVERSES);
    engine_tick = 0;
    comms_init();
    prog_memory_init();
}

void load_libraries()
{
    gel_catalogue_rebuild();
    user_gels_load();
    headidx_generate(0);
}

void load_icons()
{
    icons_expand_library(datadir_file_path("show/icons"), false);
    icon_user_ids_clear();
    icons_build_index(datadir_file_path_c("show/icons"));
}

// What the console of the last session had: its set-up, and the name of its show.
void load_last_show()
{
    char name[PATH_FIELD_SIZE] = "";
    media_servers_reset(); // first: the status file has those of the last show, for its screens
    // When the first start finds a full disk, the installed status file can't be copied, and is read where it
    // is. The demo show that it names opens with the next start that has room.
    if (!status_read_file(name, nullptr) && !QFileInfo::exists(datadir_file_path(status_file_name)))
        status_read_file(name, "user/show/scstatus.dat");
    setup_universe_count = UNIVERSES;
    comms_home_at_start();
    setup_load_mask = 0;

    load_icons();
    // A show that opened with faults is still the one to open next time.
    if (*name && (show_load_file(name, 0) || show_file_has_version(name)))
        snprintf(show_file_name, sizeof show_file_name, "%s", name);
    else if (!QFileInfo::exists(name))
        snprintf(absent_show, sizeof absent_show, "%s", name);
    console_lock_state = 0; // the console that the lock came from isn't linked yet
}

} // namespace

int vis_start_engine()
{
    const bool extended_logging = QFileInfo::exists(datadir_file_path("extendedlogging"));
    require_installation();
    size_engine();
    load_libraries();
    show_set_defaults();
    load_last_show();
    if (extended_logging)
        log_options = 1;

    vis_init_engine_buffers();
    head_controllers_create();
    media_worker_install();
    vis_setup_input_universes(vis_show_universes(), 0);
    comms_announce(ANNOUNCE_VISUALISER);
    return 1;
}

// Listens on the network port by which the console is reached: the levels of its show come there.
static void follow_network()
{
    constexpr uint64_t second = 25;
    if (engine_tick % second)
        return;
    const uint32_t linked_by = comms_own_address();
    if (!followLocalAddress(linked_by))
        return;
    if (linked_by != net_console_ip)
        comms_drop_all(); // the old links are dead, and would swallow edits until their silence is noticed
    dmx_open_inputs();
}

int vis_tick()
{
    follow_network();
    vis_poll_inputs();
    vis_keep_console_show(); // before the rooms take note of what was edited
    vis_keep_choices(absent_show);
    vis_fetch_from_followed_console(); // before the rooms ask for files
    vis_poll_rooms();
    comms_service();
    comms_sync_request_poll();
    media_task_tick();
    citp_poll_peers();
    kftp_start();
    ++engine_tick;
    return 1;
}

void vis_shutdown()
{
    kftp_stop();
    icons_expand_stop();
    media_make_worker = nullptr;
    media_thread_stop(true);
    vis_worker_threads_stop();
    gamut_thread_stop_wait(GAMUT_STOP_MS);
    const char *show = vis_finish_console_show();
    status_write_file(*last_loaded_show ? show : absent_show, nullptr);
    logger_stop();
}

unsigned vis_show_universes()
{
    return unsigned(patch_last_channel() - 1) / 512 + 1;
}

static int load_chosen_show(uint32_t setup_mask)
{
    const QByteArray path = show_load_path;
    const uint16_t refresh = std::exchange(engine_refresh_flags, 0);
    int result = show_load_named(setup_mask) ? SHOW_LOADED : SHOW_KEPT;
    if (result == SHOW_KEPT && (engine_refresh_flags & REFRESH_SHOW)) {
        result = SHOW_LOADED_IN_PART;
        snprintf(show_file_name, sizeof show_file_name, "%s", path.constData());
    }
    if (result != SHOW_KEPT)
        console_lock_state = 0; // the file has the lock as it was when the show was saved
    engine_refresh_flags |= refresh;
    return result;
}

int vis_load_show_single()
{
    const int result = load_chosen_show(SETUP_UNIVERSES | SETUP_MEDIA_SERVERS);
    if (result != SHOW_KEPT)
        vis_setup_input_universes(vis_show_universes(), 0);
    return result;
}

int vis_load_show_multi_console(int consoles)
{
    const int result = load_chosen_show(SETUP_MEDIA_SERVERS);
    if (result != SHOW_KEPT)
        vis_setup_input_universes(unsigned(consoles) * vis_show_universes(), 1);
    return result;
}
