/*
 * Answers what a device can do from its product code. One constant table holds names, port counts,
 * port classes and traits, and tnet_product looks a code up in it, falling back to a stand-by
 * entry for codes it doesn't know. The family tests don't use the table: they compare code ranges,
 * so a new product may need both a row and a raised range end. The functions that take a device
 * accept null, except tnet_port_defaults.
 */
#include "engine/dmxnet/devices/tnet_products.h"

#include <algorithm>

namespace
{

// The last codes of the two ranges, both inclusive. A code above them belongs to neither family
// even if it has a row in the table.
constexpr uint16_t LAST_STORE = 0x5004;
constexpr uint16_t LAST_NODE = 0x5106;
constexpr uint16_t MORLUNE = 0x5201, MORLUNE_MINI = 0x5202;

// clang-format off
constexpr TolvNetProduct products[] = {
    {0x0024, "Quiram Gateway",  0,  0, 0,  0,  0, TP_CHUNKED},
    {0x330A, "TolvNet 8",       8,  8, 0,  3,  3, TP_UNLOCKS | TP_CHUNKED},
    {0x334A, "TolvNet 4+1",     5,  4, 1,  3,  2, TP_UNLOCKS | TP_PAGED},
    {0x342A, "TolvNet 4",       4,  4, 0,  3,  3, TP_UNLOCKS | TP_PAGED},
    {0x419B, "TolvNet 2",       2,  2, 0,  1,  1, TP_UNLOCKS | TP_PAGED},
    {0x424A, "TolvNet 1+1",     2,  1, 1,  1,  2, TP_UNLOCKS | TP_PAGED},
    {0x5000, "BOOT",            0,  0, 0,  0,  0, TP_CHUNKED},
    {0x5001, "Quiram Store",    2,  1, 1,  1,  2, 0},
    {0x5002, "Quiram In",       2,  0, 2, 11, 11, 0},
    {0x5003, "Quiram Out",      2,  2, 0, 11, 11, 0},
    {0x5004, "Lorvex 2",        2,  2, 0, 11, 11, TP_UNLOCKS},
    {0x5100, "BOOT",            0,  0, 0,  0,  0, TP_CHUNKED},
    {0x5101, "Lorvex 5",        5,  5, 0, 11, 11, TP_UNLOCKS | TP_OUTPUT_NODE},
    {0x5102, "Lorvex 10",      10, 10, 0, 11, 11, TP_UNLOCKS | TP_OUTPUT_NODE},
    {0x5103, "Lorvex 4",        4,  4, 0, 11, 11, TP_UNLOCKS},
    {0x5104, "Lorvex 10 Rack", 10, 10, 0, 11, 11, TP_UNLOCKS | TP_OUTPUT_NODE},
    {0x5105, "Lorvex 10 Tour", 10, 10, 0, 11, 11, TP_UNLOCKS | TP_OUTPUT_NODE},
    {0x5106, "Lorvex 8",        8,  8, 0, 11, 11, 0},
    {0x5201, "Morlune",         0,  0, 0,  0,  0, 0},
    {0x5202, "Morlune Mini",    0,  0, 0,  0,  0, 0},
};
// clang-format on
constexpr TolvNetProduct unknown_product = {0, "Unknown", 0, 4, 0, 0, 0, 0};

} // namespace

// The reference is to constant data that lives as long as the program, so callers may keep it.
const TolvNetProduct &tnet_product(int code)
{
    const auto found = std::ranges::find(products, code, &TolvNetProduct::code);
    return found == std::end(products) ? unknown_product : *found;
}

const char *tnet_model_name(const TolvNetDevice *device)
{
    return device ? tnet_product(device->product).name : "";
}

int tnet_port_count(int product)
{
    return tnet_product(product).ports;
}

void tnet_port_defaults(TolvNetDevice *device)
{
    const TolvNetProduct &product = tnet_product(device->product);
    // On a 4+1 product ports 0 to 3 get class 3 and port 4 gets class 2. An unknown product has 0
    // ports in the table, so its classes stay untouched.
    for (int k = 0; k < std::min<int>(device->port_count, product.ports); ++k)
        device->ports[k].port_class = k < product.mode_ports ? product.port_class : product.other_class;
}

bool tnet_is_store_family(int code, bool boot_answer)
{
    // 0x5000 gives `boot_answer`, 0x5001 to 0x5004 give true, and 0x5005 gives false.
    return code == TNET_STORE_BOOT ? boot_answer : code > TNET_STORE_BOOT && code <= LAST_STORE;
}

bool tnet_is_node_family(int code, bool boot_answer)
{
    return code == TNET_NODE_BOOT ? boot_answer : code > TNET_NODE_BOOT && code <= LAST_NODE;
}

bool tnet_is_store_or_node(int code, bool boot_answer)
{
    return tnet_is_store_family(code, boot_answer) || tnet_is_node_family(code, boot_answer);
}

bool tnet_device_is_store_or_node(const TolvNetDevice *device)
{
    // A device that reports a boot code doesn't count here, because the boot answer is false.
    return device && tnet_is_store_or_node(device->product, false);
}

bool tnet_device_is_morlune(const TolvNetDevice *device)
{
    return device && (device->product == MORLUNE || device->product == MORLUNE_MINI);
}

bool tnet_has_node_block(const TolvNetDevice *device)
{
    return tnet_device_is_store_or_node(device) || tnet_device_is_morlune(device);
}

bool tnet_is_output_node(const TolvNetDevice *device)
{
    return device && device->flags & TD_ONLINE && tnet_product(device->product).traits & TP_OUTPUT_NODE;
}

bool tnet_is_model_5106(const TolvNetDevice *device)
{
    return device && device->product == TNET_LORVEX_8;
}

// Also true for a null device, being the plain opposite of the test above.
bool tnet_is_not_model_5106(const TolvNetDevice *device)
{
    return !tnet_is_model_5106(device);
}
