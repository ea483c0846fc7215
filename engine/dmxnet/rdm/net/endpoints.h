// What the console asks an RDMnet gateway about its endpoints (ANSI E1.37-7), and what it makes of the
// answers.
#pragma once

#include "engine/dmxnet/rdm/net/pdu.h"

struct RdmMessage;
struct RdmnetClient;

// Each gives 0 without a client, else 1 whether or not it could be sent.
int rdmnet_get_endpoint_list(const RdmnetClient *client);
int rdmnet_get_endpoint_universe(const RdmnetClient *client, int endpoint);
int rdmnet_get_endpoint_mode(const RdmnetClient *client, int endpoint);
int rdmnet_get_endpoint_label(const RdmnetClient *client, int endpoint);
int rdmnet_get_traffic_enable(const RdmnetClient *client, int endpoint);
int rdmnet_get_discovery_state(const RdmnetClient *client, int endpoint);
int rdmnet_get_endpoint_responders(const RdmnetClient *client, int endpoint);
int rdmnet_set_endpoint_universe(const RdmnetClient *client, int endpoint, int universe);
int rdmnet_set_endpoint_mode(const RdmnetClient *client, int endpoint, int mode);
int rdmnet_set_traffic_enable(const RdmnetClient *client, int endpoint, int enabled);
int rdmnet_set_discovery_state(const RdmnetClient *client, int endpoint, int state);
int rdmnet_set_endpoint_label(const RdmnetClient *client, int endpoint, const char *label);

int rdmnet_get_all_endpoint_lists();
// The same as rdmnet_get_all_endpoint_lists, but 0 without a connection.
int rdmnet_refresh_endpoints();
void rdmnet_set_all_discovery_state(int state);

// Appends the data of one part of a reply. False for messages that bring no value, such as a NACK.
bool rdmnet_join_endpoint_reply(std::vector<uint8_t> *data, const RdmMessage &part);
// `reply` is the last part of a reply, and `data` the joined data of all its parts.
void rdmnet_take_endpoint_reply(RdmnetClient *client, const RdmMessage &reply, AcnBytes data);
