// The show's RDM settings.
#pragma once

#include <cstdint>

// Bits of rdm_options.
enum RdmOption : uint32_t {
    RDM_OPTION_CONTINUOUS = 0x01,  // discovery repeats by itself
    RDM_OPTION_CHECK_PATCH = 0x02, // the patch is checked after each discovery
    RDM_OPTION_RIG_LOCK = 0x04,    // a device that changed its address or mode gets the stored one back
    RDM_OPTION_LOG = 0x08,
    RDM_OPTION_POLL = 0x10,
    RDM_OPTION_DEVICE_ORDER = 0x20,
    RDM_OPTION_FAST_POLL = 0x80,
    RDM_OPTION_RELAY_ORDER = 0x200,
    RDM_OPTION_DUMP = 0x400, // with RDM_OPTION_LOG: every packet's bytes
    RDM_OPTION_RESPONDER_LOG = 0x800,
};
bool rdm_option(uint32_t any_of);

// The option "LLRP mode".
bool llrp_enabled();
bool llrp_carries_all_rdm(); // false = only what identifies a device and sets up its network
