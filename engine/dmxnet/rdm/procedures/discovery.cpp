// Asks every kind of line for its devices, and waits until they have all answered.

#include <cstdio>

#include "engine/dmxnet/artnet/artnet_nodes.h"
#include "engine/dmxnet/artnet/artnet_rdm.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/net/endpoints.h"
#include "engine/dmxnet/rdm/net/rdmnet.h"
#include "engine/dmxnet/rdm/procedures/device_order.h"
#include "engine/dmxnet/rdm/procedures/direct_discovery.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/responder/responder.h"
#include "engine/foundation/time/engine_tick.h"

namespace
{
const char NOTHING_TO_ASK[] = "No RDM nodes or ports";

int discover_behind_gateways()
{
    constexpr int FULL_DISCOVERY = 2;
    if (!rdmnet_is_configured() || !rdmnet_refresh_endpoints())
        return 0;
    rdmnet_set_all_discovery_state(FULL_DISCOVERY);
    return 1;
}
} // namespace

int rdm_discover_ports(int universe)
{
    int asked = 0;
    for (int node = 0; node < ARTNET_NODES; ++node) {
        const ArtNode *entry = artnet_node_entry(node);
        if (entry && entry->status1 & ARTNODE_STATUS1_RDM)
            artnet_flush_tod(node, universe);
        asked |= entry != nullptr;
    }
    return rdm_direct_discovery_start() || asked;
}

void rdm_begin_discovery()
{
    rdm_proc_start(RDM_PROC_DISCOVERY, 1);
    rdm_discover_ports(rdm_proc_universe);
}

const char *rdm_start_discovery(int universe)
{
    host_log_debug("RDM Starting discovery");
    rdm_proc_start(RDM_PROC_DISCOVERY, 1);
    rdm_proc_universe = uint16_t(universe);
    int reached = rdm_discover_ports(universe);
    reached |= discover_behind_gateways();
    reached |= rdmresp_register_devices();
    if (!reached)
        return NOTHING_TO_ASK;
    if (universe == RDM_ALL_UNIVERSES)
        return "Requested nodes to perform RDM discovery";
    thread_local char text[64];
    snprintf(text, sizeof text, "Requested nodes to perform RDM discovery Uni %i", universe + 1);
    return text;
}

void rdm_start_discovery_all()
{
    if (rdm_option(RDM_OPTION_CHECK_PATCH))
        rdm_check_patch_pending = 1;
    rdm_proc_universe = RDM_ALL_UNIVERSES;
    rdm_begin_discovery();
}

const char *rdm_rediscover_universe(int universe)
{
    for (RdmDevice &device : rdm_devices())
        if (rdm_on_universe(device, universe))
            device.flags &= ~RDM_REPATCH_FAILED;
    rdm_check_patch_pending = 1;
    return rdm_start_discovery(universe);
}

const char *rdm_request_tod(int universe)
{
    bool asked = false;
    for (int node = 0; node < ARTNET_NODES; ++node) {
        if (artnet_node_entry(node)) {
            artnet_send_tod_request(node, universe);
            asked = true;
        }
    }
    return asked ? "Requested RDM ToD for all RDM ports" : NOTHING_TO_ASK;
}

void rdm_discovery_step()
{
    if (!artnet_tod_pending_expire() || rdm_direct_discovery_busy()) {
        rdm_direct_discovery_expire();
        return;
    }
    RDM_LOG("RDM Completed Discovery on all ports.  RDM Entries: %i", rdm_device_count);
    rdm_proc_step = 0;
    if (rdm_option(RDM_OPTION_RELAY_ORDER)) {
        rdm_request_relay_order();
    } else if (rdm_device_count && !rdm_option(RDM_OPTION_DEVICE_ORDER)) {
        rdm_last_poll_tick = engine_tick;
        rdm_begin_get_info();
    }
}
