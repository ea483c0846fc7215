/*
 * Asks RDMnet gateways about their endpoints and files the answers. A request for a client's
 * endpoint list starts a chain: the endpoints in the reply are asked about their universe, mode,
 * label and responders, and the responders become devices in the device table. The parts of a
 * reply go through rdmnet_join_endpoint_reply first, then rdmnet_take_endpoint_reply gets the
 * joined data. A higher change number in a later reply starts the matching part of the chain
 * again.
 */
#include "engine/dmxnet/rdm/net/endpoints.h"

#include <cstring>

#include "engine/dmxnet/rdm/controller/transmit.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/net/clients.h"
#include "engine/dmxnet/rdm/net/rdmnet.h"
#include "engine/dmxnet/rdm/protocol/packet.h"
#include "engine/foundation/host/host.h"
#include "engine/show/settings/universes.h"

// A request that can't be sent closes the connection, which empties the client table: no pointer to an
// endpoint is kept across one.
namespace
{
AcnWriter about(int endpoint)
{
    return AcnWriter().number(endpoint, 2);
}

// Sends one request to the client's own endpoint; the endpoint it is about stands in the data
// instead. The result of sending is dropped, so 1 only means that there was a client.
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

// Bytes before a list's entries: its change number and, in the list of responders, the endpoint.
size_t list_header(int pid)
{
    return pid == PID_ENDPOINT_LIST ? 4 : 6;
}

// A gateway that sends the parts of a list one by one is asked for the next part as long as new entries come.
void take_endpoint_list(RdmnetClient *client, AcnBytes data, bool more)
{
    constexpr size_t ENTRY_SIZE = 3;
    const size_t known = client->endpoints.size();
    // Numbers rather than pointers, as adding an endpoint may move the others and a request that
    // fails empties the table.
    std::vector<int> listed;
    client->endpoint_list_change = get_be32(data.data());
    // An entry is a two-byte endpoint number and a type byte: 10 bytes of data are the 4-byte
    // header and two entries.
    for (data = data.subspan(list_header(PID_ENDPOINT_LIST)); data.size() >= ENTRY_SIZE;
         data = data.subspan(ENTRY_SIZE))
        if (rdmnet_add_endpoint(client, get_be16(data.data()), data[2], client->uid))
            listed.push_back(get_be16(data.data()));
    // Growth is what ends the asking: a gateway that repeats a part adds nothing new, and isn't
    // asked again.
    if (more && client->endpoints.size() > known)
        rdmnet_get_endpoint_list(client);
    for (int id : listed) {
        // The universe is asked for ahead of the responders, because take_responders gives devices
        // the universe that the endpoint has at that moment.
        rdmnet_get_endpoint_universe(client, id);
        rdmnet_get_endpoint_mode(client, id);
        rdmnet_get_endpoint_label(client, id);
        rdmnet_get_endpoint_responders(client, id);
    }
}

void take_responders(const RdmnetClient &client, RdmnetEndpoint &endpoint, AcnBytes data, bool more)
{
    const int known = rdm_device_count;
    endpoint.responder_change = get_be32(&data[2]);
    // When no console universe sends the endpoint's, the device is entered under universe 0
    // without RDM_UNIVERSE_KNOWN, so that this 0 isn't taken for a real one.
    const int sending = universe_sending(endpoint.universe), universe = std::max(sending, 0);
    const uint32_t flags = RDM_ROUTE_RDMNET | RDM_RESPONDING | (sending < 0 ? 0u : RDM_UNIVERSE_KNOWN);
    for (data = data.subspan(list_header(PID_ENDPOINT_RESPONDERS)); data.size() >= RDM_UID_SIZE;
         data = data.subspan(RDM_UID_SIZE)) {
        RdmDevice *device =
            rdm_add_device(flags, universe, endpoint.universe, rdm_uid_from_bytes(data.data()), 0, 1, 0, 0);
        if (!device)
            continue;
        device->gateway = client.uid;
        device->endpoint = endpoint.id;
        host_log_debug("RDMNET found device uni %d sacn uni %d uid %llx", universe, endpoint.universe,
                       static_cast<unsigned long long>(device->uid));
    }
    // This comes last because a failed request would leave `endpoint` dangling.
    if (more && rdm_device_count > known)
        rdmnet_get_endpoint_responders(&client, endpoint.id);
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
    case PID_ENDPOINT_RESPONDER_LIST_CHANGE:
        // The stored number moves on only when the list itself arrives, so if this request gets
        // lost, a later notice still asks again.
        if (reply.dword(2) > endpoint.responder_change)
            rdmnet_get_endpoint_responders(client, endpoint.id);
    }
}
} // namespace

bool rdmnet_join_endpoint_reply(std::vector<uint8_t> *data, const RdmMessage &part)
{
    // Only acknowledged GETs carry values. Read as a value, a NACK or the reply to a SET would wipe what is
    // known.
    if (part.command_class != RDM_GET_RESPONSE ||
        (part.response_type != RDM_ACK && part.response_type != RDM_ACK_OVERFLOW))
        return false;
    // Some gateways start each part like a list of its own.
    const size_t header = list_header(part.pid);
    // The header counts as repeated only if it equals the one already joined. With 18 bytes of
    // responders so far and a part of 12 that starts with the same 6, just the last 6 are added.
    const bool starts_anew = data->size() >= header && size_t(part.size) >= header &&
                             std::equal(data->begin(), data->begin() + long(header), part.data);
    data->insert(data->end(), part.data + (starts_anew ? header : 0), part.data + part.size);
    return true;
}

void rdmnet_take_endpoint_reply(RdmnetClient *client, const RdmMessage &reply, AcnBytes data)
{
    const bool more = reply.response_type == RDM_ACK_OVERFLOW;
    const bool is_list = reply.pid == PID_ENDPOINT_LIST || reply.pid == PID_ENDPOINT_RESPONDERS;
    // The header must be there in full, since the change number and the endpoint are read from it
    // without another check.
    if (!client || (is_list && data.size() < list_header(reply.pid)))
        return;
    if (reply.pid == PID_ENDPOINT_LIST)
        return take_endpoint_list(client, data, more);
    if (reply.pid == PID_ENDPOINT_LIST_CHANGE) {
        if (reply.dword(0) > client->endpoint_list_change)
            rdmnet_get_endpoint_list(client);
        return;
    }
    // A list names its endpoint in the joined data, for the last part alone may come without the
    // header.
    RdmnetEndpoint *endpoint = rdmnet_find_endpoint(client, is_list ? get_be16(data.data()) : reply.word(0));
    if (endpoint && is_list)
        take_responders(*client, *endpoint, data, more);
    else if (endpoint)
        take_reply_about(client, *endpoint, reply);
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

// The endpoint table isn't touched here, and as replies to a SET are not taken as values, it shows
// the new universe only after a GET.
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
    // The label field holds 31 characters and a terminator, so a longer label is cut to 31 bytes;
    // no terminator is sent.
    const AcnBytes text(reinterpret_cast<const uint8_t *>(label),
                        strnlen(label, sizeof RdmnetEndpoint::label - 1));
    return ask_client(client, RDM_SET, PID_ENDPOINT_LABEL, about(endpoint).data(text));
}

int rdmnet_get_all_endpoint_lists()
{
    // The count is read again each round, so the loop ends when a failed request empties the
    // table.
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
    // Looking up each index anew has the same effect: once a failed request has emptied the table,
    // the next lookup gives null.
    for (int i = 0; const RdmnetEndpoint *endpoint = rdmnet_endpoint_at(i); ++i)
        if (endpoint->id != RDMNET_OWN_ENDPOINT)
            rdmnet_set_discovery_state(rdmnet_client_of_endpoint(i), endpoint->id, state);
}
