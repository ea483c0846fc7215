#pragma once
// The ten looks that a scene controller or node keeps, to play them without a console. Users know them as
// scenes.

#include "engine/dmxnet/devices/tnet_devices.h"

// A source is where the cues stand: the first ten playbacks, or the execute grid of that number.
constexpr int TNET_SOURCE_PLAYBACKS = 0;

// Each starts a run that the polls carry on, port by port. 0 when it is refused.
int tnet_send_snapshots(TolvNetDevice *device, int source);
int tnet_retrieve_snapshots(TolvNetDevice *device, int source);

// The cue of snapshot `index` + 1, or 0. With `create`, an empty place gives a new cue from the programmer.
int tnet_snapshot_cue(int source, int index, bool create);

// `number` counts from 1. A stored snapshot takes what the device's outputs show now.
int tnet_store_snapshot(const TolvNetDevice *device, int number, const char *name, uint32_t value);
int tnet_clear_snapshot(const TolvNetDevice *device, int number);
int tnet_activate_snapshot(const TolvNetDevice *device, int number); // 0 = none
