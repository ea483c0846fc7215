#include "media/src/base/engine_setup.h"

#include "engine/dmxnet/inputs.h"
#include "engine/foundation/host/host.h"
#include "engine/startup/startup.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/heads/heads.h"
#include "engine/services/media_servers.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/program_status.h"
#include "engine/show/settings/setup.h"
#include "media/src/base/configuration.h"
#include "media/src/base/dravik/dravik.h"

#include <cstdlib>
#include <ctime>

QMutex enginePassMutex;
bool statusFileWasRead;

bool initPlayerEngine()
{
    if (!checkInstallation()) {
        log_printf(LEVEL_FATAL, "Bad installation.\n");
        return false;
    }
    srand(unsigned(time(nullptr)));
    constexpr int universes = 2;
    setup_universe_count = universes;
    engine_set_universes(universes);
    engine_tick = 0;
    prog_memory_init();
    show_set_defaults();
    output_screen = {};
    sound_device_name[0] = 0;
    statusFileWasRead = status_read_capture_file(VENDREL_STATUS_FILE);

    initEngineBuffers(applyDravikPortConfig);
    status_write_server_file(VENDREL_STATUS_FILE); // brings a file of an older version into the current form
    return true;
}

void applyDravikPortConfig()
{
    constexpr uint32_t inputs[] = {UF_ARTNET_IN, UF_SACN_IN, UF_PATHPORT_IN}; // in the order of DmxProtocol

    QMutexLocker lock(&enginePassMutex);
    const uint32_t protocol = identity_words[IDENTITY_DMX_PROTOCOL];
    const int first = int(identity_words[IDENTITY_DMX_UNIVERSE] / UNIVERSE_SLOTS);
    for (int u = 0; u < 2; ++u) {
        if (protocol < std::size(inputs))
            universe_flags[u] = UF_ENABLED | inputs[protocol];
        else if (protocol == DMX_DRAVIK)
            universe_flags[u] = 0;
        universe_set_in_address(u, first + u);
    }
    if (protocol < DMX_PROTOCOL_COUNT)
        interfaceMode = protocol == DMX_DRAVIK ? DRAVIK_INPUT : DRAVIK_OFF;
    lock.unlock();
    applyDravikOutput();
}

void reopenDmxInputSockets()
{
    const QMutexLocker lock(&enginePassMutex);
    dmx_open_inputs();
}

void runEngineTick()
{
    const QMutexLocker lock(&enginePassMutex);
    dmx_poll_inputs(dmx_input_buffer);
    dravikPollInput(dmx_input_buffer);
    media_request_task();
    media_task_tick();
    ++engine_tick;
}
