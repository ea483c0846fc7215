#include "engine/dmxnet/rdm/net/endpoints.h"

#include <cstring>

#include "engine/dmxnet/rdm/controller/transmit.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/net/clients.h"
#include "engine/dmxnet/rdm/net/rdmnet.h"
#include "engine/dmxnet/rdm/protocol/packet.h"
#include "engine/dmxnet/universes.h"
#include "engine/foundation/host/host.h"

// A request that can't be sent closes the connection, which empties the client table: no pointer to an
// endpoint is kept across one.
namespace
{
AcnWriter about(int endpoint)
{
    return AcnWriter().number(endpoint, 2);
}

int ask_client(const RdmnetClient *client, int command_class, int pid, const AcnWriter &data)
{
    if (!client)
        return 0;
    uint8_t packet[RDM_PACKET_MAX];
    rdm_build_request(packet, rdm_controller_uid, client->uid, rdm_new_transaction(), command_class, pid);
    const int length = rdm_finish_packet(packet, data.bytes.data(), int(data.bytes.size()));
    rdmnet_send_rdm(packet, length, client->uid, RDMNET_OWN_ENDPOINT);
    return 1;
}

// The console's universe that sends this sACN universe; -1 = none.
int universe_sending(int sacn_universe)
{
    for (int u = 0; u < universes_in_use(); ++u)
        if (universe_flags[u] & UF_SACN_OUT && universe_flags[u] & UF_ENABLED &&
            universe_out_address(u) + 1 == sacn_universe)
            return u;
    for (int u = 0; u < universes_in_use(); ++u)
        if (universe_flags[u] & UF_SACN_OUT && universe_out_address(u) == sacn_universe)
            return u;
    return -1;
}

void take_endpoint_list(RdmnetClient *client, const RdmMessage &reply)
{
    constexpr int FIRST_AT = 4, ENTRY_SIZE = 3;
    client->endpoint_list_change = reply.dword(0);
    for (int at = FIRST_AT; client->uid && at + ENTRY_SIZE <= reply.size; at += ENTRY_SIZE) {
        const int id = reply.word(at);
        if (!rdmnet_add_endpoint(client, id, reply.data[at + 2], client->uid))
            return;
        rdmnet_get_endpoint_universe(client, id);
        rdmnet_get_endpoint_mode(client, id);
        rdmnet_get_endpoint_label(client, id);
        rdmnet_get_endpoint_responders(client, id);
    }
    if (reply.response_type == RDM_ACK_OVERFLOW)
        rdmnet_get_endpoint_list(client);
}

void take_responders(const RdmnetClient &client, RdmnetEndpoint &endpoint, const RdmMessage &reply)
{
    constexpr int FIRST_AT = 6;
    endpoint.responder_change = reply.dword(2);
    const int sending = universe_sending(endpoint.universe), universe = std::max(sending, 0);
    const uint32_t flags = RDM_ROUTE_RDMNET | RDM_RESPONDING | (sending < 0 ? 0u : RDM_UNIVERSE_KNOWN);
    for (int at = FIRST_AT; at + RDM_UID_SIZE <= reply.size; at += RDM_UID_SIZE) {
        RdmDevice *device = rdm_add_device(flags, universe, endpoint.universe, reply.uid(at), 0, 1, 0, 0);
        if (!device)
            continue;
        device->gateway = client.uid;
        device->endpoint = endpoint.id;
        host_log_debug("RDMNET found device uni %d sacn uni %d uid %llx", universe, endpoint.universe,
                       static_cast<unsigned long long>(device->uid));
    }
}

void take_reply_about(RdmnetClient *client, RdmnetEndpoint &endpoint, const RdmMessage &reply)
{
    switch (reply.pid) {
    case PID_ENDPOINT_TO_UNIVERSE:
        endpoint.universe = reply.word(2);
        return;
    case PID_ENDPOINT_MODE:
        endpoint.mode = reply.data[2];
        return;
    case PID_ENDPOINT_LABEL:
        return reply.text(2, endpoint.label, sizeof endpoint.label);
    case PID_ENDPOINT_RESPONDERS:
        return take_responders(*client, endpoint, reply);
    case PID_ENDPOINT_RESPONDER_LIST_CHANGE:
        if (reply.dword(2) > endpoint.responder_change)
            rdmnet_get_endpoint_responders(client, endpoint.id);
    }
}
} // namespace

void rdmnet_take_endpoint_reply(RdmnetClient *client, const RdmMessage &reply)
{
    // Only these carry values. Read as one, a NACK or the reply to a SET would wipe what is known.
    if (reply.command_class != RDM_GET_RESPONSE ||
        (reply.response_type != RDM_ACK && reply.response_type != RDM_ACK_OVERFLOW))
        return;
    if (reply.pid == PID_ENDPOINT_LIST)
        return take_endpoint_list(client, reply);
    if (reply.pid == PID_ENDPOINT_LIST_CHANGE) {
        if (reply.dword(0) > client->endpoint_list_change)
            rdmnet_get_endpoint_list(client);
        return;
    }
    if (RdmnetEndpoint *endpoint = rdmnet_find_endpoint(client, reply.word(0)))
        take_reply_about(client, *endpoint, reply);
    if (reply.pid == PID_ENDPOINT_RESPONDERS && reply.response_type == RDM_ACK_OVERFLOW)
        rdmnet_get_endpoint_responders(client, reply.word(0));
}

int rdmnet_get_endpoint_list(const RdmnetClient *client)
{
    return ask_client(client, RDM_GET, PID_ENDPOINT_LIST, {});
}

int rdmnet_get_endpoint_universe(const RdmnetClient *client, int endpoint)
{
    return ask_client(client, RDM_GET, PID_ENDPOINT_TO_UNIVERSE, about(endpoint));
}

int rdmnet_get_endpoint_mode(const RdmnetClient *client, int endpoint)
{
    return ask_client(client, RDM_GET, PID_ENDPOINT_MODE, about(endpoint));
}

int rdmnet_get_endpoint_label(const RdmnetClient *client, int endpoint)
{
    return ask_client(client, RDM_GET, PID_ENDPOINT_LABEL, about(endpoint));
}

int rdmnet_get_traffic_enable(const RdmnetClient *client, int endpoint)
{
    return ask_client(client, RDM_GET, PID_RDM_TRAFFIC_ENABLE, about(endpoint));
}

int rdmnet_get_discovery_state(const RdmnetClient *client, int endpoint)
{
    return ask_client(client, RDM_GET, PID_DISCOVERY_STATE, about(endpoint));
}

int rdmnet_get_endpoint_responders(const RdmnetClient *client, int endpoint)
{
    return ask_client(client, RDM_GET, PID_ENDPOINT_RESPONDERS, about(endpoint));
}

int rdmnet_set_endpoint_universe(const RdmnetClient *client, int endpoint, int universe)
{
    return ask_client(client, RDM_SET, PID_ENDPOINT_TO_UNIVERSE, about(endpoint).number(universe, 2));
}

int rdmnet_set_endpoint_mode(const RdmnetClient *client, int endpoint, int mode)
{
    return ask_client(client, RDM_SET, PID_ENDPOINT_MODE, about(endpoint).number(mode, 1));
}

int rdmnet_set_traffic_enable(const RdmnetClient *client, int endpoint, int enabled)
{
    return ask_client(client, RDM_SET, PID_RDM_TRAFFIC_ENABLE, about(endpoint).number(enabled, 1));
}

int rdmnet_set_discovery_state(const RdmnetClient *client, int endpoint, int state)
{
    return ask_client(client, RDM_SET, PID_DISCOVERY_STATE, about(endpoint).number(state, 1));
}

int rdmnet_set_endpoint_label(const RdmnetClient *client, int endpoint, const char *label)
{
    const AcnBytes text(reinterpret_cast<const uint8_t *>(label),
                        strnlen(label, sizeof RdmnetEndpoint::label - 1));
    return ask_client(client, RDM_SET, PID_ENDPOINT_LABEL, about(endpoint).data(text));
}

int rdmnet_get_all_endpoint_lists()
{
    for (int i = 0; i < rdmnet_client_count; ++i)
        if (rdmnet_clients[i].client_type == RDMNET_DEVICE)
            rdmnet_get_endpoint_list(&rdmnet_clients[i]);
    return 1;
}

int rdmnet_refresh_endpoints()
{
    return rdmnet_is_connected() && rdmnet_get_all_endpoint_lists();
}

void rdmnet_set_all_discovery_state(int state)
{
    for (int i = 0; const RdmnetEndpoint *endpoint = rdmnet_endpoint_at(i); ++i)
        if (endpoint->id != RDMNET_OWN_ENDPOINT)
            rdmnet_set_discovery_state(rdmnet_client_of_endpoint(i), endpoint->id, state);
}
