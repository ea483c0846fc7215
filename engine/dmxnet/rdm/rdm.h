// RDM as the rest of the engine sees it: where replies, found devices and requests for our own patch go.
//
//   protocol    packets, ids and their names
//   controller  requests out, replies in
//   procedures  what takes many ticks: discovery, reading all devices, their order on the cable
//   patching    devices and the heads that they are
//   transfer    firmware and files to and from devices
//   responder   the console's own heads as RDM devices
//   net         RDMnet and LLRP
//
// A host calls rdm_tick, rdmnet_poll and llrp_poll once a tick. All of it runs on the engine's thread.
#pragma once

#include "engine/dmxnet/rdm/controller/replies.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/patching/address_modes.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/responder/responder.h"
