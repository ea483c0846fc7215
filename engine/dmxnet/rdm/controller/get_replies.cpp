// What each answer to a GET changes. Every reader gives the value as text for the log.

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>

#include "engine/dmxnet/rdm/controller/edits.h"
#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/controller/replies.h"
#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/details.h"
#include "engine/dmxnet/rdm/log.h"
#include "engine/dmxnet/rdm/options.h"
#include "engine/dmxnet/rdm/patching/whose_head.h"
#include "engine/dmxnet/rdm/procedures/device_order.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/protocol/names.h"
#include "engine/dmxnet/rdm/transfer/transfer.h"

namespace
{
// Text beyond 255 characters is cut off. The attribute lets the compiler check the arguments
// against the format, and the return copies the text out of the local buffer.
__attribute__((format(printf, 1, 2))) QByteArray printed(const char *format, ...)
{
    char text[256];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    return text;
}

// ---- Address and mode ----

QByteArray read_device_info(RdmDevice *device, const RdmMessage &reply)
{
    // A DEVICE_INFO reply also moves a running upload or relay order on, apart from the values
    // that it brings.
    if (rdm_proc_state == RDM_PROC_UPLOAD)
        rdm_ftc_upload_completed(device->uid);
    if (rdm_proc_state == RDM_PROC_RELAY_ORDER)
        rdm_dor_got_device_info(device->uid);
    // The positions are fixed by the standard's 19-byte layout, the least size that GET_READERS
    // asks for. The protocol version in bytes 0 and 1 and the sub-device count in bytes 16 and 17
    // aren't read.
    device->model_id = reply.word(2);
    device->product_category = reply.word(4);
    device->software_version = reply.dword(6);
    device->footprint = reply.word(10);
    device->personality_count = reply.data[13];
    device->sensor_count = reply.data[18];
    rdm_take_personality(device, reply.data[12], reply.transaction);
    rdm_take_address(device, reply.word(14), reply.transaction);
    // Mode and address come in one reply here, so the edits are finished once, after both are
    // taken.
    rdm_finish_edits(device);
    rdm_link_head(device);

    // Mode and address are read back from the device entry, so the log shows what the console
    // holds after the edits were weighed, which may differ from the reply.
    const QByteArray text =
        printed(" device:%04X mode:%i, modes %i chs %i addr %i, \"%s\" \"%s\" \"%s\", ver:%i",
                device->model_id, device->personality, device->personality_count, device->footprint,
                device->start_address, device->manufacturer_label, device->model_description,
                device->personality_description, device->software_version);
    if (!rdm_option(RDM_OPTION_CONTINUOUS | RDM_OPTION_LOG))
        host_log_debug("RDM got UID %04X-%08X %s", RDM_UID_PARTS(device->uid), text.constData());
    return text;
}

// The count is stored at once, but the mode has to pass rdm_take_personality. The text gives the
// reply's own numbers, such as "3 of 8", whatever the console makes of them.
QByteArray read_personality(RdmDevice *device, const RdmMessage &reply)
{
    device->personality_count = reply.data[1];
    rdm_take_personality(device, reply.data[0], reply.transaction);
    rdm_finish_edits(device);
    return printed("%i of %i", reply.data[0], reply.data[1]);
}

QByteArray read_start_address(RdmDevice *device, const RdmMessage &reply)
{
    rdm_take_address(device, reply.word(0), reply.transaction);
    rdm_finish_edits(device);
    // Padded to three digits: address 7 is logged as 007.
    return printed("%03d", reply.word(0));
}

QByteArray read_personality_description(RdmDevice *device, const RdmMessage &reply)
{
    const int personality = reply.data[0];
    // As large as the member it is copied to, so that the memcpy below can copy it whole.
    char text[sizeof device->personality_description];
    reply.text(3, text, sizeof text);
    rdm_add_personality_desc(device, personality, reply.word(1), text);
    // One reply names the mode for all devices of the same maker and model that are in it. Others
    // are only filled in where their text is empty, while the device that answered is overwritten.
    // If it is in mode 1 and the reply describes mode 3, its own text stays as it is.
    for (RdmDevice &other : rdm_devices())
        if (rdm_maker(other.uid) == rdm_maker(device->uid) && other.model_id == device->model_id &&
            other.personality == personality && (&other == device || !other.personality_description[0]))
            memcpy(other.personality_description, text, sizeof text);
    return {};
}

// ---- Names and state ----

template <auto label> QByteArray read_label(RdmDevice *device, const RdmMessage &reply)
{
    // The label is a pointer to a member, so sizeof gives the room of that very member and one
    // reader serves labels of different lengths.
    reply.text(0, device->*label, sizeof(device->*label));
    return device->*label;
}

QByteArray read_status_messages(RdmDevice *device, const RdmMessage &)
{
    rdm_after_status_reply(device);
    return {};
}

QByteArray read_factory_defaults(RdmDevice *device, const RdmMessage &reply)
{
    // Cleared first, so that a zero in the reply leaves the flag off. Any other value sets it.
    device->flags &= ~RDM_FACTORY_DEFAULTS;
    if (reply.data[0])
        device->flags |= RDM_FACTORY_DEFAULTS;
    return printed("%i", reply.data[0]);
}

// Serves curves and modulation frequencies. The template arguments are the members that take the
// setting in force and the number of settings; the value is also stored with the parameter's
// description data.
template <auto setting, auto count> QByteArray read_setting(RdmDevice *device, const RdmMessage &reply)
{
    device->*setting = reply.data[0];
    device->*count = reply.data[1];
    rdm_store_param_value_checked(device, reply);
    return printed("%i of %i", reply.data[0], reply.data[1]);
}

// The names are kept in one table for all devices, so a later answer about the same setting
// replaces the text. The text starts at byte 1 for a curve, and at byte 5 for a frequency, whose
// four-byte value stands in between.
template <RdmSettingNames *settings, int text_at>
QByteArray read_setting_name(RdmDevice *, const RdmMessage &reply)
{
    const int setting = reply.data[0];
    // The setting comes from the device and is used as an index, so it has to be checked before
    // anything is written.
    if (setting >= RDM_SETTINGS_MAX)
        return {};
    reply.text(text_at, settings->names[setting], sizeof settings->names[setting]);
    return printed("%i %s", setting, settings->names[setting]);
}

// ---- Lists that come in parts ----

// A device that repeats itself without end must not be asked for ever.
bool ask_for_rest(RdmDevice *device, const RdmMessage &reply)
{
    // True means that more parts are to come. Twenty parts in a row are followed up; the 21st is
    // treated as the last, even if it announces more.
    constexpr int PARTS_MAX = 20;
    // Any reply that isn't an overflow ends the row, so the next list starts counting at 0.
    if (reply.response_type != RDM_ACK_OVERFLOW || device->parts_in_a_row >= PARTS_MAX) {
        device->parts_in_a_row = 0;
        return false;
    }
    ++device->parts_in_a_row;
    // Some devices send the remaining parts unasked. For the others the same GET is queued again;
    // if the ring refuses it, the result is false and the caller goes on with what it has.
    return rdm_sends_all_parts(*device) || rdm_get_pid(device, reply.pid);
}

// ---- Parameters ----

// Parameters whose GET needs an argument, or that are read in a way of their own.
bool is_read_elsewhere(int pid)
{
    // rdm_get_pid leaves the argument at 0, so a plain GET of a sensor's value, for example, would
    // ask about sensor 0 only.
    const int pids[] = {PID_QUEUED_MESSAGE,
                        PID_STATUS_MESSAGES,
                        PID_PARAMETER_DESCRIPTION,
                        PID_DEVICE_INFO,
                        PID_DMX_PERSONALITY_DESCRIPTION,
                        PID_SLOT_DESCRIPTION,
                        PID_SENSOR_DEFINITION,
                        PID_SENSOR_VALUE,
                        PID_CURVE_DESCRIPTION,
                        PID_MODULATION_FREQUENCY_DESCRIPTION};
    return std::ranges::count(pids, pid);
}

// The device has to describe a maker's own parameter before its value is asked for, which
// read_parameter_description does. Standard parameters get their name and limits from the console,
// so their value can be asked for at once.
void describe_parameter(const RdmDevice *device, RdmParamDesc *desc)
{
    if (rdm_is_maker_pid(desc->pid)) {
        rdm_get_parameter_description(device, desc->pid);
        return;
    }
    snprintf(desc->description, sizeof desc->description, "%s", rdm_pid_name(desc->pid));
    rdm_param_desc_defaults(desc, desc->pid);
    if (!is_read_elsewhere(desc->pid))
        rdm_get_pid(device, desc->pid);
}

QByteArray read_supported_parameters(RdmDevice *device, const RdmMessage &reply)
{
    // PIDs are added behind those already in the list, which joins the parts of a long answer. An
    // odd byte at the end is left out: 7 bytes give three PIDs. Once the list is full, the rest is
    // dropped.
    for (int at = 0; at + 2 <= reply.size && rdm_param_desc_count < RDM_PARAMS_MAX; at += 2)
        rdm_param_descs[rdm_param_desc_count++].pid = reply.word(at);
    // The order matters: the next part is asked for even while a procedure runs. The descriptions
    // wait for the last part, and then cover the whole list, not just the PIDs of this reply.
    if (!ask_for_rest(device, reply) && rdm_proc_state == RDM_PROC_IDLE)
        for (int i = 0; i < rdm_param_desc_count; ++i)
            describe_parameter(device, &rdm_param_descs[i]);
    return {};
}

QByteArray read_parameter_description(RdmDevice *device, const RdmMessage &reply)
{
    // The text follows the last of three four-byte values, which starts at byte 16.
    constexpr int TEXT_AT = 20;
    // Read into a local first, as the entry in the list may only be replaced after the checks
    // below. The casts make the limits signed, so a minimum can be below zero.
    RdmParamDesc read = {.pid = reply.word(0),
                         .pdl_size = reply.data[2],
                         .data_type = reply.data[3],
                         .command_class = reply.data[4],
                         .type = reply.data[5],
                         .unit = reply.data[6],
                         .prefix = reply.data[7],
                         .minimum = int32_t(reply.dword(8)),
                         .maximum = int32_t(reply.dword(12)),
                         .default_value = int32_t(reply.dword(16)),
                         .description = {}};
    reply.text(TEXT_AT, read.description, sizeof read.description);
    if (RdmParamDesc *desc = rdm_find_param_desc(read.pid)) {
        // A reply with more text than a label can hold is not taken, and the entry keeps what it
        // had.
        if (reply.size <= TEXT_AT + RDM_LABEL_MAX)
            *desc = read;
        // This is the second step of describe_parameter: now the value of a maker's parameter is
        // asked for. Standard parameters were asked for there.
        if (rdm_is_maker_pid(read.pid))
            rdm_get_pid(device, read.pid);
    }
    return printed("type %i size %i min %i max %i def %i", read.type, read.pdl_size, read.minimum,
                   read.maximum, read.default_value);
}

// Takes the parameters that GET_READERS doesn't list, among them those of makers.
QByteArray read_any_value(RdmDevice *device, const RdmMessage &reply)
{
    // Makers number their own parameters freely, so the PID only means a relay count together with
    // the right maker.
    if (reply.pid == PID_RELAY_COUNT && rdm_maker(device->uid) == RDM_MAKER_RELAY) {
        rdm_dor_got_count(reply);
        rdm_refresh_window();
    }
    rdm_store_param_value_checked(device, reply);
    // Only values of one or two bytes can be shown as a number without knowing their type.
    if (reply.size == 1 || reply.size == 2)
        return printed("%i", reply.size == 1 ? reply.data[0] : reply.word(0));
    return {};
}

// ---- Slots ----

RdmSlot *slot_named_at(const RdmMessage &reply, int at)
{
    // Null for a slot beyond the table, so that callers skip the entry and go on with the next.
    return reply.word(at) < RDM_SLOTS_MAX ? &rdm_slots[reply.word(at)] : nullptr;
}

QByteArray read_slot_info(RdmDevice *device, const RdmMessage &reply)
{
    // Slot number, type and label id: 2 + 1 + 2 bytes. An incomplete entry at the end is skipped,
    // so 12 bytes give two entries.
    constexpr int ENTRY_SIZE = 5;
    for (int at = 0; at + ENTRY_SIZE <= reply.size; at += ENTRY_SIZE) {
        if (RdmSlot *slot = slot_named_at(reply, at)) {
            slot->type = reply.data[at + 2];
            slot->label_id = reply.word(at + 3);
        }
    }
    // The result doesn't matter here, as each entry names its slot and can be stored before the
    // other parts arrive. The call is still needed to ask for them.
    ask_for_rest(device, reply);
    return {};
}

QByteArray read_slot_description(RdmDevice *, const RdmMessage &reply)
{
    if (RdmSlot *slot = slot_named_at(reply, 0))
        reply.text(2, slot->description, sizeof slot->description);
    return {};
}

QByteArray read_slot_defaults(RdmDevice *, const RdmMessage &reply)
{
    // Slot number and value: 2 + 1 bytes.
    constexpr int ENTRY_SIZE = 3;
    for (int at = 0; at + ENTRY_SIZE <= reply.size; at += ENTRY_SIZE)
        if (RdmSlot *slot = slot_named_at(reply, at))
            slot->default_value = reply.data[at + 2];
    return {};
}

// ---- Sensors and counters ----

QByteArray read_sensor_definition(RdmDevice *, const RdmMessage &reply)
{
    const uint8_t sensor = reply.data[0];
    // The sensor number is an index into the table, so a number beyond its end is only logged.
    if (sensor < RDM_SENSORS_MAX) {
        RdmSensorDefinition &definition = rdm_sensor_definitions[sensor];
        // Replaces the whole entry, so nothing is left of a sensor that had this number before.
        // The casts keep the sign: 0xFFF6 becomes -10.
        definition = {.sensor = sensor,
                      .type = reply.data[1],
                      .unit = reply.data[2],
                      .prefix = reply.data[3],
                      .range_minimum = int16_t(reply.word(4)),
                      .range_maximum = int16_t(reply.word(6)),
                      .normal_minimum = int16_t(reply.word(8)),
                      .normal_maximum = int16_t(reply.word(10)),
                      .recorded_support = reply.data[12],
                      .description = {}};
        // Has to follow the assignment above, which empties the description.
        reply.text(13, definition.description, sizeof definition.description);
    }
    return printed("%i", sensor);
}

QByteArray read_sensor_value(RdmDevice *, const RdmMessage &reply)
{
    rdm_store_sensor_value(reply);
    return printed("%i = %i", reply.data[0], int16_t(reply.word(1)));
}

// The argument is the address of a global, so device hours and lamp hours share this reader. There
// is one counter for all devices: the latest answer replaces the one before, whoever sent it.
template <int32_t *hours> QByteArray read_hours(RdmDevice *, const RdmMessage &reply)
{
    *hours = int32_t(reply.dword(0));
    return printed("%i hrs", *hours);
}

QByteArray read_lamp_strikes(RdmDevice *, const RdmMessage &reply)
{
    // Also a single counter for all devices, like the hours.
    rdm_lamp_strikes = int32_t(reply.dword(0));
    return printed("%i", rdm_lamp_strikes);
}

QByteArray read_lamp_state(RdmDevice *, const RdmMessage &reply)
{
    rdm_lamp_state = reply.data[0];
    return printed("%i", rdm_lamp_state);
}

// ---- Network interfaces ----

uint32_t word_as_sent(const RdmMessage &reply, int at)
{
    // Copied without reordering, so that encode_stored can send the same bytes back. An entry may
    // start at an odd place for a word, such as byte 6, which memcpy doesn't mind.
    uint32_t word;
    memcpy(&word, reply.data + at, sizeof word);
    return word;
}

// The index of the interface that a reply is about; RDM_INTERFACES when the device has none of that id.
int interface_named(const RdmDevice &device, const RdmMessage &reply)
{
    // A search without success ends behind the last element, which makes the difference
    // RDM_INTERFACES. Callers must test for that before they use the index.
    return int(std::ranges::find(device.iface_id, word_as_sent(reply, 0)) - device.iface_id);
}

QByteArray read_interfaces(RdmDevice *device, const RdmMessage &reply)
{
    // Four bytes of id and two of hardware type, of which only the id is kept.
    constexpr int ENTRY_SIZE = 6;
    // Runs over the device's entries rather than the reply's. A reply of 12 bytes fills two and
    // empties any others; interfaces beyond the table are ignored.
    for (int i = 0; i < RDM_INTERFACES; ++i) {
        // Cleared even if the reply fills the entry again, since the old address and mode may
        // belong to another interface. They stay zero until the two requests below are answered.
        device->iface_id[i] = device->iface_address[i] = device->iface_dhcp[i] = device->iface_netmask[i] = 0;
        if ((i + 1) * ENTRY_SIZE > reply.size)
            continue;
        device->iface_id[i] = word_as_sent(reply, i * ENTRY_SIZE);
        rdm_get_iface_dhcp(device, device->iface_id[i]);
        rdm_get_iface_address(device, device->iface_id[i]);
    }
    return {};
}

QByteArray read_dhcp_mode(RdmDevice *device, const RdmMessage &reply)
{
    // The mode follows the four-byte id, which is why GET_READERS asks for at least 5 bytes.
    if (const int i = interface_named(*device, reply); i < RDM_INTERFACES)
        device->iface_dhcp[i] = reply.data[4];
    return {};
}

QByteArray read_current_address(RdmDevice *device, const RdmMessage &reply)
{
    // Id in bytes 0 to 3, address in 4 to 7, and the mask as a single byte 8: a prefix length such
    // as 24, not a dotted mask.
    if (const int i = interface_named(*device, reply); i < RDM_INTERFACES) {
        device->iface_address[i] = word_as_sent(reply, 4);
        device->iface_netmask[i] = reply.data[8];
    }
    return {};
}

constexpr bool REDRAW = true;

// Finds the reader by PID, so the order of the rows doesn't matter. A new row takes its PID away
// from read_any_value, and its reader must then store the value itself if the parameter list is to
// show it.
const struct {
    uint16_t pid;
    int least_size; // a shorter reply changes nothing
    QByteArray (*read)(RdmDevice *, const RdmMessage &);
    bool redraw = false;
} GET_READERS[] = {
    {PID_STATUS_MESSAGES, 0, read_status_messages},
    {PID_SUPPORTED_PARAMETERS, 0, read_supported_parameters},
    {PID_PARAMETER_DESCRIPTION, 2, read_parameter_description},
    {PID_DEVICE_INFO, 19, read_device_info, REDRAW},
    {PID_DEVICE_MODEL_DESCRIPTION, 2, read_label<&RdmDevice::model_description>},
    {PID_MANUFACTURER_LABEL, 2, read_label<&RdmDevice::manufacturer_label>},
    {PID_DEVICE_LABEL, 2, read_label<&RdmDevice::device_label>},
    {PID_SOFTWARE_VERSION_LABEL, 2, read_label<&RdmDevice::software_label>},
    {PID_FACTORY_DEFAULTS, 1, read_factory_defaults, REDRAW},
    {PID_DMX_PERSONALITY, 2, read_personality, REDRAW},
    {PID_DMX_PERSONALITY_DESCRIPTION, 3, read_personality_description},
    {PID_DMX_START_ADDRESS, 2, read_start_address, REDRAW},
    {PID_SLOT_INFO, 5, read_slot_info, REDRAW},
    {PID_SLOT_DESCRIPTION, 2, read_slot_description},
    {PID_DEFAULT_SLOT_VALUE, 3, read_slot_defaults, REDRAW},
    {PID_SENSOR_DEFINITION, 2, read_sensor_definition},
    {PID_SENSOR_VALUE, 2, read_sensor_value},
    {PID_CURVE, 1, read_setting<&RdmDevice::curve, &RdmDevice::curve_count>, REDRAW},
    {PID_CURVE_DESCRIPTION, 1, read_setting_name<&rdm_curve_names, 1>, REDRAW},
    {PID_MODULATION_FREQUENCY, 1, read_setting<&RdmDevice::frequency, &RdmDevice::frequency_count>, REDRAW},
    {PID_MODULATION_FREQUENCY_DESCRIPTION, 5, read_setting_name<&rdm_frequency_names, 5>, REDRAW},
    {PID_DEVICE_HOURS, 4, read_hours<&rdm_device_hours>, REDRAW},
    {PID_LAMP_HOURS, 4, read_hours<&rdm_lamp_hours>, REDRAW},
    {PID_LAMP_STRIKES, 4, read_lamp_strikes, REDRAW},
    {PID_LAMP_STATE, 1, read_lamp_state, REDRAW},
    {PID_LIST_INTERFACES, 1, read_interfaces},
    {PID_IPV4_DHCP_MODE, 5, read_dhcp_mode},
    {PID_IPV4_CURRENT_ADDRESS, 9, read_current_address},
};
} // namespace

QByteArray rdm_take_get_reply(RdmDevice *device, const RdmMessage &reply)
{
    // Replies of a file transfer go to the transfer code alone, before any reader sees them.
    if (rdm_is_ftc_pid(reply.pid)) {
        rdm_ftc_dispatch(reply);
        return {};
    }
    for (const auto &reader : GET_READERS) {
        if (reader.pid != reply.pid)
            continue;
        // Ends here rather than at read_any_value, so a reply that is too short isn't stored as a
        // plain value either.
        if (reply.size < reader.least_size)
            return {};
        const QByteArray text = reader.read(device, reply);
        // The window is refreshed after the reader, when the new values are in place.
        if (reader.redraw)
            rdm_refresh_window();
        return text;
    }
    return read_any_value(device, reply);
}
