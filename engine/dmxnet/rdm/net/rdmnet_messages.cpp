// The messages between the console and its broker, and the RDM that the broker passes on ("RPT").

#include <algorithm>

#include "engine/dmxnet/rdm/controller/replies.h"
#include "engine/dmxnet/rdm/controller/transmit.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/net/clients.h"
#include "engine/dmxnet/rdm/net/endpoints.h"
#include "engine/dmxnet/rdm/net/rdmnet.h"
#include "engine/dmxnet/rdm/protocol/packet.h"
#include "engine/dmxnet/sacn/sacn.h"

namespace
{
enum RootVector : uint32_t { ROOT_RPT = 5, ROOT_BROKER = 9 };
enum RptVector : uint32_t { RPT_REQUEST = 1, RPT_NOTIFICATION = 3 };
enum BrokerVector {
    BROKER_CONNECT = 1,
    BROKER_CONNECT_REPLY = 2,
    BROKER_FETCH_CLIENT_LIST = 6,
    BROKER_CONNECTED_CLIENT_LIST = 7,
    BROKER_CLIENT_ADD = 8,
    BROKER_CLIENT_REMOVE = 9,
    BROKER_NULL = 15,
};

constexpr size_t SENT_PDU_MAX = 1000;
constexpr size_t BROKER_HEADER = 5;
constexpr size_t RPT_HEADER = 28;
constexpr size_t NOTIFICATION_HEADER = 7;

enum ClientEntry {
    ENTRY_AT_CID = 7,
    ENTRY_AT_UID = 23,
    ENTRY_AT_TYPE = 29,
    ENTRY_AT_BINDING = 30,
    ENTRY_BYTES = 46
};

uint32_t rpt_sequence;
uint8_t sent_transactions[UINT8_MAX + 1]; // by the low byte of each request's sequence number

void add_clients(AcnBytes entries)
{
    // The devices by UID, not by pointer: a request to one of them can empty the table of clients.
    std::vector<uint64_t> stored;
    for (; entries.size() >= ENTRY_BYTES; entries = entries.subspan(ENTRY_BYTES)) {
        RdmnetClient *client = rdmnet_add_client(acn_read_cid(&entries[ENTRY_AT_CID]));
        if (!client)
            continue;
        client->uid = rdm_uid_from_bytes(&entries[ENTRY_AT_UID]);
        client->client_type = entries[ENTRY_AT_TYPE];
        client->binding_cid = acn_read_cid(&entries[ENTRY_AT_BINDING]);
        if (client->client_type == RDMNET_DEVICE)
            stored.push_back(client->uid);
    }
    for (uint64_t uid : stored)
        rdmnet_get_endpoint_list(rdmnet_find_client(uid));
}

void rdmnet_handle_broker(AcnBytes pdu)
{
    if (pdu.size() < BROKER_HEADER)
        return;
    AcnBytes entries = pdu.subspan(BROKER_HEADER);
    switch (get_be16(&pdu[ACN_PDU_HEADER])) {
    case BROKER_CONNECT_REPLY:
        rdmnet_note_connect_reply();
        rdmnet_fetch_client_list();
        return;
    case BROKER_CONNECTED_CLIENT_LIST:
    case BROKER_CLIENT_ADD:
        return add_clients(entries);
    case BROKER_CLIENT_REMOVE:
        for (; entries.size() >= ENTRY_BYTES; entries = entries.subspan(ENTRY_BYTES))
            rdmnet_remove_client(acn_read_cid(&entries[ENTRY_AT_CID]));
    }
}

// A gateway may number the requests on its line itself. The sequence number tells which of our requests a
// reply answers.
std::vector<uint8_t> with_our_transaction(AcnBytes packet, uint32_t sequence)
{
    std::vector<uint8_t> own(packet.begin(), packet.end());
    if (sequence && rpt_sequence - sequence < std::size(sent_transactions))
        own[RDM_AT_TRANSACTION] = sent_transactions[uint8_t(sequence)];
    return own;
}

bool is_about_endpoints(const RdmMessage &message)
{
    return message.pid >= PID_ENDPOINT_LIST && message.pid <= PID_LAST_OF_ENDPOINTS;
}

// A notification may repeat the request before its reply: both takers pass over requests. It has all parts of
// a long reply, whose data run on from one to the next.
bool rdmnet_handle_notification(AcnBytes commands, uint64_t source, int endpoint, uint32_t sequence)
{
    std::vector<uint8_t> endpoint_data;
    while (commands.size() >= ACN_PDU_HEADER) {
        const size_t length = std::min<size_t>(get_be16(&commands[1]), commands.size());
        if (length < ACN_PDU_HEADER)
            return false;
        const AcnBytes packet = commands.subspan(ACN_PDU_HEADER, length - ACN_PDU_HEADER);
        commands = commands.subspan(length);
        RdmMessage message;
        if (packet.empty() || packet[0] != RDM_START_CODE ||
            !rdm_read_message(packet.data(), int(packet.size()), &message))
            continue;
        if (!is_about_endpoints(message)) {
            const std::vector<uint8_t> own = with_our_transaction(packet, sequence);
            rdm_receive(RDM_ROUTE_RDMNET, 0, 0, own.data(), int(own.size()));
        } else if (endpoint == RDMNET_OWN_ENDPOINT && rdmnet_join_endpoint_reply(&endpoint_data, message) &&
                   (message.response_type != RDM_ACK_OVERFLOW || commands.empty())) {
            rdmnet_take_endpoint_reply(rdmnet_find_client(source), message, endpoint_data);
            endpoint_data.clear();
        }
    }
    return true;
}

bool rdmnet_handle_rpt(AcnBytes pdu)
{
    constexpr int SOURCE_AT = 7, SOURCE_ENDPOINT_AT = 13, SEQUENCE_AT = 23;
    if (pdu.size() < RPT_HEADER + NOTIFICATION_HEADER || get_be32(&pdu[ACN_PDU_HEADER]) != RPT_NOTIFICATION)
        return true;
    return rdmnet_handle_notification(pdu.subspan(RPT_HEADER + NOTIFICATION_HEADER),
                                      rdm_uid_from_bytes(&pdu[SOURCE_AT]), get_be16(&pdu[SOURCE_ENDPOINT_AT]),
                                      get_be32(&pdu[SEQUENCE_AT]));
}
} // namespace

bool rdmnet_handle_message(AcnBytes message)
{
    if (message.size() < ACN_AT_ROOT_DATA)
        return true;
    const uint32_t vector = get_be32(&message[ACN_AT_ROOT_VECTOR]);
    if (vector == ROOT_BROKER)
        rdmnet_handle_broker(message.subspan(ACN_AT_ROOT_DATA));
    return vector != ROOT_RPT || rdmnet_handle_rpt(message.subspan(ACN_AT_ROOT_DATA));
}

int rdmnet_send_broker(AcnBytes data, int vector)
{
    return BROKER_HEADER + data.size() <= SENT_PDU_MAX &&
           rdmnet_send_root(AcnWriter().number(uint64_t(vector), 2).data(data).pdu(), ROOT_BROKER);
}

int rdmnet_send_rpt(AcnBytes data, uint32_t vector, uint64_t destination, int endpoint)
{
    if (!rdmnet_socket || RPT_HEADER + data.size() > SENT_PDU_MAX)
        return 0;
    AcnWriter rpt;
    rpt.number(vector, 4).number(rdm_controller_uid, RDM_UID_SIZE).number(RDMNET_OWN_ENDPOINT, 2);
    rpt.number(destination, RDM_UID_SIZE).number(uint64_t(endpoint), 2).number(++rpt_sequence, 4).zeros(1);
    return rdmnet_send_root(rpt.data(data).pdu(), ROOT_RPT);
}

int rdmnet_send_rdm(const uint8_t *packet, int length, uint64_t destination, int endpoint)
{
    constexpr uint32_t REQUEST_RDM_COMMAND = 1;
    const std::vector<uint8_t> command = AcnWriter().data({packet, size_t(length)}).pdu();
    sent_transactions[uint8_t(rpt_sequence + 1)] = packet[RDM_AT_TRANSACTION];
    return rdmnet_send_rpt(AcnWriter().number(REQUEST_RDM_COMMAND, 4).data(command).pdu(), RPT_REQUEST,
                           destination, endpoint);
}

int rdmnet_send_connect()
{
    constexpr uint8_t SCOPE[63] = "default";
    constexpr int E133_VERSION = 1, SEARCH_DOMAIN_SIZE = 231, NO_FLAGS = 0;
    AcnWriter entry;
    entry.number(ROOT_RPT, 4).data(acn_read_cid(sacn_cid())).number(rdm_controller_uid, RDM_UID_SIZE);
    entry.number(RDMNET_CONTROLLER, 1).data(AcnCid());
    AcnWriter connect;
    connect.data(SCOPE)
        .number(E133_VERSION, 2)
        .zeros(SEARCH_DOMAIN_SIZE)
        .number(NO_FLAGS, 1)
        .data(entry.pdu());
    return rdmnet_send_broker(connect.bytes, BROKER_CONNECT);
}

int rdmnet_fetch_client_list()
{
    return rdmnet_send_broker({}, BROKER_FETCH_CLIENT_LIST);
}

int rdmnet_send_null()
{
    return rdmnet_send_broker({}, BROKER_NULL);
}
