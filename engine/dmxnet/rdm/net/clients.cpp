/*
 * Keeps the broker's clients in a fixed array, of which the first rdmnet_client_count entries are
 * in use, and each client's endpoints in a vector. Lookups walk these lists by CID, UID or
 * endpoint number. Removing a client moves the later ones down, and adding or removing endpoints
 * can move the others of that client, so a pointer from an earlier call may then name another
 * entry or none. A new client has UID 0, and its endpoints stay out of the counts and indexes
 * until it is given one.
 */
#include "engine/dmxnet/rdm/net/clients.h"

#include <algorithm>

RdmnetClient rdmnet_clients[RDMNET_CLIENTS_MAX];
int rdmnet_client_count;

namespace
{
std::span<RdmnetClient> known_clients()
{
    return {rdmnet_clients, size_t(rdmnet_client_count)};
}

template <typename Item, typename Key> Item *find_by(std::span<Item> items, Key Item::*field, const Key &key)
{
    const auto found = std::ranges::find(items, key, field);
    return found == items.end() ? nullptr : &*found;
}

// Leaves in `index` the endpoint's place within its client.
RdmnetClient *client_holding(int *index)
{
    for (RdmnetClient &client : known_clients()) {
        const int count = client.uid ? int(client.endpoints.size()) : 0;
        // With clients of 3 and 2 endpoints, index 4 becomes 1 and lands on the second one's last
        // endpoint. A negative index stays negative and finds nothing.
        if (*index >= 0 && *index < count)
            return &client;
        *index -= count;
    }
    return nullptr;
}
} // namespace

RdmnetClient *rdmnet_add_client(const AcnCid &cid)
{
    RdmnetClient *client = find_by(known_clients(), &RdmnetClient::cid, cid);
    if (client || rdmnet_client_count == RDMNET_CLIENTS_MAX)
        return client;
    // Entries past the count are blank, since removing and clearing reset them, so only the CID
    // has to be filled in.
    client = &rdmnet_clients[rdmnet_client_count++];
    client->cid = cid;
    rdmnet_add_endpoint(client, RDMNET_OWN_ENDPOINT, 0, 0);
    return client;
}

RdmnetEndpoint *rdmnet_add_endpoint(RdmnetClient *client, int id, int type, uint64_t owner_uid)
{
    RdmnetEndpoint *endpoint = rdmnet_find_endpoint(client, id);
    if (!endpoint && client && client->endpoints.size() < RDMNET_ENDPOINTS_MAX) {
        endpoint = &client->endpoints.emplace_back();
        endpoint->id = uint16_t(id);
        endpoint->owner_uid = owner_uid;
    }
    // A known endpoint gets its new type too, but keeps its owner.
    if (endpoint)
        endpoint->type = uint8_t(type);
    return endpoint;
}

RdmnetClient *rdmnet_find_client(uint64_t uid)
{
    return uid ? find_by(known_clients(), &RdmnetClient::uid, uid) : nullptr;
}

RdmnetEndpoint *rdmnet_find_endpoint(RdmnetClient *client, int id)
{
    return client ? find_by(std::span(client->endpoints), &RdmnetEndpoint::id, uint16_t(id)) : nullptr;
}

int rdmnet_remove_client(const AcnCid &cid)
{
    RdmnetClient *client = find_by(known_clients(), &RdmnetClient::cid, cid);
    if (!client)
        return 0;
    std::move(client + 1, rdmnet_clients + rdmnet_client_count, client);
    rdmnet_clients[--rdmnet_client_count] = {};
    return 1;
}

int rdmnet_remove_endpoint(RdmnetClient *client, int id)
{
    return client &&
           std::erase_if(client->endpoints, [id](const auto &endpoint) { return endpoint.id == id; });
}

void rdmnet_clear_clients()
{
    // The span depends on the count, so the entries are blanked before it is set to 0.
    std::ranges::fill(known_clients(), RdmnetClient());
    rdmnet_client_count = 0;
}

void rdmnet_free_endpoints()
{
    for (RdmnetClient &client : known_clients())
        client.endpoints.clear();
}

int rdmnet_count_clients()
{
    return rdmnet_client_count - int(std::ranges::count(known_clients(), 0u, &RdmnetClient::uid));
}

int rdmnet_count_endpoints()
{
    int count = 0;
    for (const RdmnetClient &client : known_clients())
        count += client.uid ? int(client.endpoints.size()) : 0;
    return count;
}

RdmnetEndpoint *rdmnet_endpoint_at(int index)
{
    RdmnetClient *client = client_holding(&index);
    return client ? &client->endpoints[size_t(index)] : nullptr;
}

RdmnetClient *rdmnet_client_of_endpoint(int index)
{
    return client_holding(&index);
}
