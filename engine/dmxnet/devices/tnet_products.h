#pragma once
// The models of TolvNet devices: their names, ports and families.

#include <cstdint>

#include "engine/dmxnet/devices/tnet_devices.h"

constexpr uint16_t TNET_GATEWAY = 0x0024;
constexpr uint16_t TNET_NODE_8 = 0x330A;   // programs itself from the image that it was sent
constexpr uint16_t TNET_NODE_4_1 = 0x334A; // the only product that takes its set-up from the show
constexpr uint16_t TNET_STORE_BOOT = 0x5000;
constexpr uint16_t TNET_STORE = 0x5001;
constexpr uint16_t TNET_NODE_BOOT = 0x5100;
constexpr uint16_t TNET_LORVEX_8 = 0x5106;

enum TolvNetTrait : uint32_t {
    TP_UNLOCKS = 0x1,     // counts for tnet_node_acknowledged
    TP_OUTPUT_NODE = 0x2, // reports the running flag
    TP_PAGED = 0x4,       // takes firmware in flash pages, unconfirmed
    TP_CHUNKED = 0x8,     // takes firmware in chunks that it reads back
};

struct TolvNetProduct {
    uint16_t code;
    const char *name;
    uint8_t ports;
    uint8_t mode_ports;   // how many ports, from the first, follow a port mode
    uint8_t input_offset; // added to their universes in the input modes
    uint8_t port_class;   // class of the first `mode_ports` ports
    uint8_t other_class;  // class of all further ports
    uint32_t traits;      // TolvNetTrait
};

const TolvNetProduct &tnet_product(int code); // one named "Unknown" for an unknown code

const char *tnet_model_name(const TolvNetDevice *device);
int tnet_port_count(int product);

// A device in its boot loader reports its family's boot code, which gives `boot_answer`.
bool tnet_is_store_family(int code, bool boot_answer);
bool tnet_is_node_family(int code, bool boot_answer);
bool tnet_is_store_or_node(int code, bool boot_answer);
bool tnet_device_is_store_or_node(const TolvNetDevice *device);
bool tnet_device_is_morlune(const TolvNetDevice *device);
bool tnet_has_node_block(const TolvNetDevice *device);
bool tnet_is_output_node(const TolvNetDevice *device); // true only while the device is online
bool tnet_is_model_5106(const TolvNetDevice *device);
bool tnet_is_not_model_5106(const TolvNetDevice *device);
