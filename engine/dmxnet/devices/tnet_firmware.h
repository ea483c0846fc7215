#pragma once
// Upgrading the firmware of TolvNet devices, one at a time. The next can start as soon as the one before
// restarts; whether that one came back is reported on its own. Load the image and start the upgrade within
// one tick: an idle poll wipes the image.

#include <cstdint>
#include <span>

#include "engine/dmxnet/devices/tnet_devices.h"

// The first 16 bytes of a firmware file.
struct TolvNetFirmwareHeader {
    uint16_t product; // product code; for stores and nodes the boot code of their family
    uint16_t version; // major in the high byte
    uint32_t state;   // what the device reports when it runs this image
    uint32_t scrambled_length;
    uint32_t data_offset;
};

int tnet_firmware_load_for(int product, int version); // from the data directory's folder "firmware"
int tnet_firmware_load(const char *path, int product);
const TolvNetFirmwareHeader &tnet_firmware_header(); // zero without an image
std::span<const uint8_t> tnet_firmware_image();
void tnet_firmware_wipe();

// Starts to upgrade this device or, with null, goes on with the running upgrade. 1 while there is something
// to wait for.
int tnet_firmware_step(const TolvNetDevice *device);
bool tnet_firmware_busy(); // false once the device restarts
