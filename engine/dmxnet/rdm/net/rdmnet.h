// RDMnet (ANSI E1.33): the console as a controller, on one TCP connection to a broker. The broker lists its
// clients; those that are gateways have endpoints with RDM devices behind them.
#pragma once

#include <cstdint>

#include "engine/dmxnet/rdm/net/pdu.h"

extern int rdmnet_socket; // 0 = closed

// Call rdmnet_poll once a tick. The console connects by the options "RDMNet IP address" and "RDMNet port",
// and gives up after four failed attempts. `force` starts over.
void rdmnet_poll(int force);
bool rdmnet_is_configured();
// Never waits: it gives 0 until the connection stands, and is called again until then.
int rdmnet_connect(uint32_t ip, int port);
void rdmnet_disconnect(); // forgets the clients, too
int rdmnet_is_connected();

// Each gives 0 without a connection, for too much data, or when the connection failed, which closes it.
int rdmnet_send_root(AcnBytes data, uint32_t vector);
int rdmnet_send_broker(AcnBytes data, int vector);
int rdmnet_send_rpt(AcnBytes data, uint32_t vector, uint64_t destination, int endpoint);
int rdmnet_send_rdm(const uint8_t *packet, int length, uint64_t destination, int endpoint);
int rdmnet_send_connect();
int rdmnet_fetch_client_list();
int rdmnet_send_null();

int rdmnet_receive(); // 0 when there is no connection afterwards
// Takes one whole message from the stream. False when the message is broken, so that nothing behind it can be
// trusted.
bool rdmnet_handle_message(AcnBytes message);
void rdmnet_note_connect_reply();
