// The clients of the RDMnet broker and their endpoints. Nothing here sends.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/dmxnet/rdm/net/pdu.h"

constexpr int RDMNET_CLIENTS_MAX = 100;
constexpr size_t RDMNET_ENDPOINTS_MAX = 512; // endpoints of one client
constexpr uint16_t RDMNET_OWN_ENDPOINT = 0;  // the client itself; the others are its ports

struct RdmnetEndpoint {
    uint16_t id;
    uint8_t type;
    uint16_t universe; // sACN universe
    uint16_t mode;
    uint32_t responder_change; // rises when its devices change
    char label[32];
    uint64_t owner_uid;
};

enum RdmnetClientType : uint8_t { RDMNET_DEVICE = 0, RDMNET_CONTROLLER = 1 };

struct RdmnetClient {
    AcnCid cid;
    uint64_t uid;
    AcnCid binding_cid;
    uint8_t client_type;
    uint32_t endpoint_list_change; // rises when its endpoints change
    std::vector<RdmnetEndpoint> endpoints;
};

extern RdmnetClient rdmnet_clients[RDMNET_CLIENTS_MAX]; // in the broker's order
extern int rdmnet_client_count;

// The next two give a known client or endpoint its entry again, and null when there is no room.
RdmnetClient *rdmnet_add_client(const AcnCid &cid);
RdmnetEndpoint *rdmnet_add_endpoint(RdmnetClient *client, int id, int type, uint64_t owner_uid);
RdmnetClient *rdmnet_find_client(uint64_t uid);
RdmnetEndpoint *rdmnet_find_endpoint(RdmnetClient *client, int id);
int rdmnet_remove_client(const AcnCid &cid);
int rdmnet_remove_endpoint(RdmnetClient *client, int id);
void rdmnet_clear_clients();
void rdmnet_free_endpoints();

// Only clients that have a UID count here. An index runs over all their endpoints.
int rdmnet_count_clients();
int rdmnet_count_endpoints();
RdmnetEndpoint *rdmnet_endpoint_at(int index);
RdmnetClient *rdmnet_client_of_endpoint(int index);
