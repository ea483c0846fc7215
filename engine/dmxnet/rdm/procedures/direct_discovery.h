// Finds the devices on the console's own DMX ports by binary search. All devices in a range of UIDs answer at
// once; where the answers collide the range is split, and a device that is found is muted.
#pragma once

#include <cstdint>

#include "engine/dmxnet/rdm/controller/direct_ports.h"

int rdm_direct_discovery_start(); // on every port that serves RDM; 0 when there is none

// The driver calls this once for every packet that it was given, with length 0 when nothing came back.
// Outside a search it takes the replies to ordinary requests.
void rdm_direct_discovery(int interface_id, int universe, const uint8_t *reply, int length);

int rdm_direct_discovery_busy(); // on any port

// A search stands still when its driver loses a packet. The next two give up searches that stand still.
bool rdm_direct_discovery_running(const RdmDirectPort &port);
int rdm_direct_discovery_expire(); // 1 when a search was given up
