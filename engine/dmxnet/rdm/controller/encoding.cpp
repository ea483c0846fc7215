// Turns a queued request into the parameter data of its packet.

#include <cstring>
#include <set>
#include <tuple>

#include "engine/dmxnet/rdm/controller/request_ring.h"
#include "engine/dmxnet/rdm/controller/transmit.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/options.h"
#include "engine/dmxnet/rdm/protocol/packet.h"

namespace
{
// The encode functions below fill zeroed data and give its size, or NOT_ENCODED.
constexpr int NOT_ENCODED = -1;

// The most significant byte goes first: 0x0201 in two bytes is shifted by 8 and then by 0, which
// gives 02 01. Bits above the size are dropped, so 300 in one byte becomes 44. A size above 4
// would shift a 32-bit number too far.
int encode_number(uint32_t number, int size, uint8_t *data)
{
    for (int i = 0; i < size; ++i)
        data[i] = uint8_t(number >> 8 * (size - 1 - i));
    return size;
}

// Words that are kept in the byte order of the wire, and perhaps one byte behind them.
int encode_stored(const RdmRequest &request, int words, bool and_byte, uint8_t *data)
{
    const int size = words * int(sizeof(uint32_t));
    memcpy(data, request.data, size_t(size));
    // The last byte comes from the word behind those copied. With two words, request.data[2] lands
    // at byte 8 and the size is 9.
    return and_byte ? size + encode_number(request.data[words], 1, data + size) : size;
}

// The type decides how the value is written, but the description's size decides how much is sent.
// Bytes that the type leaves alone stay zero.
int encode_by_description(const RdmRequest &request, uint8_t *data)
{
    const RdmParamDesc *desc = rdm_find_param_desc(request.pid);
    // Without a description the layout isn't known. The limit keeps the size within the buffer of
    // rdm_send_request.
    if (!desc || desc->pdl_size > RDM_DATA_MAX)
        return NOT_ENCODED;
    switch (desc->data_type) {
    case RDM_TYPE_BIT_FIELD:
        encode_stored(request, 1, false, data);
        break;
    case RDM_TYPE_ASCII:
        // All of set_data is copied, though only the first pdl_size bytes are sent.
        memcpy(data, request.set_data, sizeof request.set_data);
        break;
    case RDM_TYPE_BYTE:
    case RDM_TYPE_SIGNED_BYTE:
        encode_number(request.data[0], 1, data);
        break;
    case RDM_TYPE_WORD:
    case RDM_TYPE_SIGNED_WORD:
        encode_number(request.data[0], 2, data);
        break;
    default:
        encode_number(request.data[0], 4, data);
    }
    return desc->pdl_size;
}

// Bytes given exactly come first, then the layouts known by PID, then the splitter's rule. The
// parameter's description is the last resort.
int encode_set(const RdmRequest &request, uint8_t *data)
{
    // Set by rdm_set_pid_bytes. It overrules the layouts below, even for a PID that is listed
    // there.
    if (request.set_size) {
        memcpy(data, request.set_data, request.set_size);
        return request.set_size;
    }
    switch (request.pid) {
    case PID_DMX_PERSONALITY:
    case PID_SENSOR_VALUE:
    case PID_CURVE:
    case PID_MODULATION_FREQUENCY:
    case PID_IDENTIFY_DEVICE:
    case PID_RESET_DEVICE:
        return encode_number(request.data[0], 1, data);
    case PID_DEVICE_LABEL:
        memcpy(data, request.set_data, RDM_LABEL_MAX);
        // A label always goes out at full length, however short its text is.
        return RDM_LABEL_MAX;
    case PID_DMX_START_ADDRESS:
        return encode_number(request.data[0], 2, data);
    case PID_SUPPORTED_PARAMETERS:
    case PID_FACTORY_DEFAULTS:
        // Zero is a valid size: the packet is sent without data, whereas NOT_ENCODED would drop
        // it.
        return 0;
    case PID_INTERFACE_APPLY_CONFIGURATION:
        return encode_stored(request, 1, false, data);
    case PID_IPV4_DHCP_MODE:
        // Interface id and then the mode: 4 + 1 = 5 bytes.
        return encode_stored(request, 1, true, data);
    case PID_IPV4_STATIC_ADDRESS:
        // Interface id, address and prefix length: 4 + 4 + 1 = 9 bytes.
        return encode_stored(request, 2, true, data);
    }
    // A splitter's other SETs go without data, and no description is looked up for them.
    if (rdm_maker(request.uid) == RDM_MAKER_SPLITTER)
        return request.pid == PID_NANO_SET_SEGMENT ? encode_number(request.data[0], 4, data) : 0;
    return encode_by_description(request, data);
}

int encode_get(const RdmRequest &request, uint8_t *data)
{
    switch (request.pid) {
    case PID_QUEUED_MESSAGE:
    case PID_STATUS_MESSAGES:
    case PID_DMX_PERSONALITY_DESCRIPTION:
    case PID_SENSOR_DEFINITION:
    case PID_SENSOR_VALUE:
    case PID_CURVE_DESCRIPTION:
    case PID_MODULATION_FREQUENCY_DESCRIPTION:
        // These ask about one item of a list or one kind of message, whose number is the argument.
        return encode_number(request.data[0], 1, data);
    case PID_PARAMETER_DESCRIPTION:
    case PID_SLOT_DESCRIPTION:
        return encode_number(request.data[0], 2, data);
    case PID_IPV4_DHCP_MODE:
    case PID_IPV4_CURRENT_ADDRESS:
        // The interface id goes back just as the device sent it, so it isn't reordered like a
        // number.
        return encode_stored(request, 1, false, data);
    case PID_SUPPORTED_PARAMETERS:
    case PID_DEVICE_INFO:
    case PID_DEVICE_MODEL_DESCRIPTION:
    case PID_MANUFACTURER_LABEL:
    case PID_DEVICE_LABEL:
    case PID_FACTORY_DEFAULTS:
    case PID_SOFTWARE_VERSION_LABEL:
    case PID_DMX_PERSONALITY:
    case PID_DMX_START_ADDRESS:
    case PID_SLOT_INFO:
    case PID_DEFAULT_SLOT_VALUE:
    case PID_CURVE:
    case PID_MODULATION_FREQUENCY:
    case PID_DEVICE_HOURS:
    case PID_LAMP_HOURS:
    case PID_LAMP_STRIKES:
    case PID_LAMP_STATE:
    case PID_LIST_INTERFACES:
        return 0;
    }
    // Any other GET goes without an argument, if the PID is in the makers' range or its
    // description tells of a value. The rest are dropped.
    const bool known = rdm_is_maker_pid(request.pid) || rdm_param_has_value(rdm_find_param_desc(request.pid));
    return known ? 0 : NOT_ENCODED;
}

bool llrp_carries(int pid)
{
    switch (pid) {
    case PID_DEVICE_INFO:
    case PID_DEVICE_MODEL_DESCRIPTION:
    case PID_MANUFACTURER_LABEL:
    case PID_DEVICE_LABEL:
    case PID_FACTORY_DEFAULTS:
    case PID_LOCK_STATE:
    case PID_LOCK_STATE_DESCRIPTION:
    case PID_IDENTIFY_DEVICE:
    case PID_RESET_DEVICE:
        return true;
    }
    // The range test relies on the numeric order of the PIDs and includes both ends.
    return (pid >= PID_LIST_INTERFACES && pid <= PID_DNS_DOMAIN_NAME) || llrp_carries_all_rdm();
}

// Sends a broadcast once for each distinct line, not once for each device. Of three devices on the
// same line, the first that the UID addresses lends its route, and the other two add no packet.
void send_on_every_line(const RdmRequest &request, uint8_t transaction, const uint8_t *data, int size)
{
    std::set<std::tuple<uint32_t, int, int, int, uint32_t, uint64_t, uint16_t>> lines;
    for (const RdmDevice &device : rdm_devices()) {
        const auto line = std::tuple(rdm_route(device), device.interface_id, device.universe,
                                     device.net_universe, device.node_ip, device.gateway, device.endpoint);
        // The address test must come first: a device that the broadcast doesn't concern would
        // otherwise mark its line as done, and a later device there would get nothing.
        if (rdm_addresses(request.uid, device.uid) && lines.insert(line).second)
            rdm_send(&device, transaction, request.command_class, request.pid, data, size, request.uid);
    }
}
} // namespace

void rdm_send_request(const RdmRequest *request, uint8_t transaction)
{
    // Must start as zeros, as the encode functions may write fewer bytes than the size they give.
    uint8_t data[RDM_DATA_MAX] = {};
    int size = NOT_ENCODED;
    if (request->command_class == RDM_GET)
        size = encode_get(*request, data);
    else if (request->command_class == RDM_SET)
        size = encode_set(*request, data);
    if (size == NOT_ENCODED)
        return;
    // A broadcast UID belongs to no single device, so it is handled before the lookup.
    if (rdm_is_broadcast(request->uid))
        return send_on_every_line(*request, transaction, data, size);
    const RdmDevice *device = rdm_find_device(request->uid);
    // The device may have left the table since the request was queued; then nothing is sent.
    if (device && (rdm_route(*device) != RDM_ROUTE_LLRP || llrp_carries(request->pid)))
        rdm_send(device, transaction, request->command_class, request->pid, data, size);
}
