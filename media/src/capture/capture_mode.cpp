/*
 * Starts and ends the screen capture. The start checks the installation before it changes
 * anything, clears the network address and the engine's clock, and reads the status file; the DMX
 * thread and the keeper come last. The end stops the thread and drops the keeper before it writes
 * the feeds.
 */
#include "media/src/capture/capture_mode.h"

#include "engine/dmxnet/program_settings.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/services/media_servers.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/universes.h"
#include "engine/startup/startup.h"
#include "media/src/capture/feeds/controller.h"
#include "media/src/capture/feeds/saved_feeds.h"
#include "media/src/capture/output/dmx_engine_thread.h"

#include <memory>

static constexpr char CAPTURE_STATUS_FILE[] = "grstatus.dat";
static std::unique_ptr<ScreenCapture::FeedKeeper> keeper;

bool initCaptureMode()
{
    if (!checkInstallation()) {
        log_printf(LEVEL_FATAL, "Bad installation.\n");
        return false;
    }
    NetIface &primary = net_iface_table[NET_IFACE_PRIMARY];
    primary.address = primary.mask = 0;
    engine_tick = 0;
    const ScreenCapture::SavedFeeds feeds;
    status_read_capture_file(CAPTURE_STATUS_FILE);
    // The screen capture only sends: packets that arrive here are for other programs.
    dmxnet_program.only_watches = true;
    // Copied after the reading, so that an address set by it arrives here; otherwise the 0 from
    // above does.
    net_console_ip = primary.address;
    net_console_mask = primary.mask;

    msex_use_feeds(&ScreenCapture::Controller::instance());
    media_task_tick();
    ScreenCapture::startDmxThread();
    keeper = std::make_unique<ScreenCapture::FeedKeeper>(datadir_file_path(CAPTURE_STATUS_FILE));
    return true;
}

void exitCaptureMode()
{
    ScreenCapture::stopDmxThread();
    // The keeper was given the path of the same file, so it goes before the last write below.
    keeper.reset();
    const ScreenCapture::SavedFeeds feeds;
    if (!status_write_capture_file(CAPTURE_STATUS_FILE))
        log_printf(LEVEL_ERROR, "Could not save the feeds in %s", CAPTURE_STATUS_FILE);
}
