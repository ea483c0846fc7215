/*
 * Hands engine state to other threads as one snapshot. The update fills the view under the mutex,
 * and readers get a copy made under the same mutex, so the fields belong together. Before the
 * first update all are zero.
 */
#include "engine/citp/engine_view.h"

#include <mutex>

#include "engine/dmxnet/sacn/sacn.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/universes.h"

static std::mutex view_mutex;
static EngineView view;

EngineView engine_view()
{
    const std::lock_guard lock(view_mutex);
    return view;
}

void engine_view_update()
{
    const NetIface &primary = net_iface_table[NET_IFACE_PRIMARY];
    const std::lock_guard lock(view_mutex);
    view = {engine_tick, primary.address, primary.mask, net_host_flags, bool(option_sacn_type & SACN_TTL1)};
}
