/*
 * Stores the RDM devices in one record and reads them back. A line with the main fields of each
 * device comes first; port, label, order and footprint follow as separate passes over the same
 * devices, and the devices that the console answers for close the record. Loading adds a device to
 * the table from its first line and finds it again by UID for the later passes. device_fields and
 * responder_fields serve both reading and writing, so a change to their order changes the format
 * in both directions at once.
 */
#include "engine/showfile/records/rdm_record.h"

#include <vector>

#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/patching/head_links.h"
#include "engine/dmxnet/rdm/patching/whose_head.h"
#include "engine/dmxnet/rdm/responder/responder.h"
#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/foundation/records/field_codec.h"

namespace
{

constexpr int INTERFACE_SHIFT = 24; // above the flags of a device
constexpr int RESPONDER_FIELDS = 14;

// ---- Found devices ----

template <typename Fields> void device_fields(Fields &fields, RdmDevice &device)
{
    // Route and flags share the low 24 bits and the interface takes the top 8: interface 2 with
    // route and flags 0x000105 gives 0x02000105. When reading, the device is still empty and the
    // value from the file replaces this one.
    uint32_t found = ((device.route | device.flags) & 0xffffff) | uint32_t(device.interface_id)
                                                                      << INTERFACE_SHIFT;
    // The record's field has 16 bits but only the low 8 are kept on reading: 0x0102 comes back as
    // 2.
    uint16_t personality = device.personality;
    fields.id(device.uid);
    fields.hex(device.net_universe);
    fields.hex(device.universe);
    fields.hex(found);
    fields.hex(device.node_ip);
    fields.hex(device.model_id);
    fields.hex(personality);
    fields.hex(device.start_address);
    fields.line_end();
    if constexpr (Fields::reading) {
        device.route = found & RDM_FOUND_MASK;
        // The responding flag is dropped, so a device doesn't count as responding just because it
        // did when the show was saved.
        device.flags = found & 0xffffff & ~uint32_t(RDM_FOUND_MASK) & ~RDM_RESPONDING;
        device.interface_id = int(found >> INTERFACE_SHIFT);
        device.personality = uint8_t(personality);
    }
}

// When the table doesn't take the device, it is left out. Its lines later in the record are still
// read, into the spare device of each_device_line.
void load_device(const RdmDevice &read)
{
    constexpr int port = 1, order = 0; // port and order come later in the record
    RdmDevice *device = rdm_add_device(read.route | read.flags, read.universe, read.net_universe, read.uid,
                                       read.node_ip, port, order, read.interface_id);
    if (!device)
        return;
    device->model_id = read.model_id;
    device->personality = read.personality;
    device->start_address = read.start_address;
}

// Goes by the table and not by the record. show_read_rdm_devices calls load_device first, so with
// both switches on a device that was just added is found here too.
void apply_to_device(const RdmDevice &read)
{
    if (RdmDevice *device = rdm_find_device(read.uid)) {
        rdm_set_personality(device, read.personality, 1);
        rdm_set_dmx_address(device, read.start_address);
    }
}

// Lines that begin with the UID of the device they belong to.
template <typename Each> void each_device_line(FieldReader &fields, uint32_t count, bool load, Each each)
{
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        uint64_t uid = 0;
        // Takes the fields of a line whose device isn't in the table, so that the reader still
        // moves on to the next line.
        RdmDevice unknown = {};
        fields.id(uid);
        RdmDevice *device = load ? rdm_find_device(uid) : nullptr;
        each(device ? *device : unknown);
    }
}

// Reads port, label, order and footprint of the devices. Without `load` these fields are skipped: the devices
// in the table have newer data.
void read_device_details(FieldReader &fields, uint32_t count, const std::vector<uint64_t> &uids, bool load)
{
    if (fields.since(FV_KESTO_RDM_PORT))
        each_device_line(fields, count, load, [&](RdmDevice &device) { fields.hex(device.node_port); });
    if (fields.since(FV_KESTO_RDM_LABELS))
        each_device_line(fields, count, load, [&](RdmDevice &device) { fields.text(device.device_label); });
    // Orders and footprints came with the same version, so an older record has neither.
    if (!fields.since(FV_KESTO_RDM_CABLE_INDEX))
        return;
    uint32_t ordered = 0;
    // Orders have their own count, as write_devices leaves out devices whose order is 0.
    fields.hex(ordered);
    each_device_line(fields, ordered, load, [&](RdmDevice &device) { fields.hex(device.order); });
    // Footprints carry no UID. The first belongs to the first device line and so on, which is why
    // the UIDs were collected in file order.
    for (uint64_t uid : uids) {
        uint16_t footprint = 0;
        fields.hex(footprint);
        if (RdmDevice *device = load ? rdm_find_device(uid) : nullptr)
            device->footprint = footprint;
    }
}

void write_devices(FieldWriter &fields)
{
    // Devices are linked to heads in this order when the show is loaded, so a head's own device comes first.
    // Another one may have the same address: one that was replaced, or a new one.
    std::vector<RdmDevice *> devices;
    for (const bool owners : {true, false})
        for (RdmDevice &device : rdm_devices())
            if (rdm_is_at_its_head(device) == owners)
                devices.push_back(&device);
    // All passes run over this one list. The footprints at the end are matched by position alone,
    // so no pass may use another order.
    const auto each = [&devices](auto write) {
        for (RdmDevice *device : devices)
            write(*device);
    };
    each([&](RdmDevice &device) { device_fields(fields, device); });
    each([&](RdmDevice &device) {
        fields.id(device.uid);
        fields.hex(device.node_port);
        fields.line_end();
    });
    each([&](RdmDevice &device) {
        fields.id(device.uid);
        fields.text(device.device_label, 31);
        fields.line_end();
    });
    uint32_t ordered = 0;
    each([&](RdmDevice &device) { ordered += device.order != 0; });
    fields.hex(ordered, rdm_device_count ? 8 : 1);
    fields.line_end();
    each([&](RdmDevice &device) {
        // Nothing is lost here, since load_device adds devices with order 0.
        if (!device.order)
            return;
        fields.id(device.uid);
        fields.hex(device.order);
        fields.line_end();
    });
    each([&](RdmDevice &device) { fields.shortest_hex(device.footprint); });
    fields.line_end();
}

// ---- What the console answers for ----

template <typename Fields>
void responder_fields(Fields &fields, RdmResponderDevice &device, FieldCount &count)
{
    // A record with fewer fields than these ends early, and the remaining values stay as they are.
    // New fields therefore belong at the end.
    const auto hex = [&](auto &value) {
        if (count.next())
            fields.hex(value);
    };
    hex(device.ftc_flags);
    hex(device.ftc_block_size);
    hex(device.ftc_start_delay);
    hex(device.ftc_block_time);
    hex(device.ftc_aux_time);
    hex(device.ftc_sector_time);
    hex(device.ftc_sector_size);
    hex(device.ftc_commit_time);
    hex(device.ftc_expiry);
    hex(device.ftc_boot_time);
    hex(device.ftc_file_count);
    if (count.next())
        fields.text(device.ftc_file_identity);
}

void read_responders(FieldReader &fields, bool load)
{
    constexpr int fields_before = 2; // UID and universe
    uint32_t responders = 0, stored = 0;
    fields.hex(responders);
    if (!responders)
        return;
    fields.hex(stored);
    for (uint32_t i = 0; i < responders && fields.more(); ++i) {
        uint64_t uid = 0;
        uint16_t universe = 0;
        fields.id(uid);
        fields.hex(universe);
        RdmResponderDevice *device = load ? rdmresp_add_device(uid, universe) : nullptr;
        RdmResponderDevice unknown = {};
        // The stored count includes UID and universe: 14 leaves 12, the eleven numbers and one
        // text of responder_fields. The limit comes before the cast, as a huge count would
        // otherwise turn negative.
        FieldCount count(int(std::min(stored, uint32_t(INT32_MAX))) - fields_before);
        responder_fields(fields, device ? *device : unknown, count);
        // Passes over fields beyond the known ones: with a stored count of 16, two are left after
        // the 12, and the next device's UID comes after them.
        count.skip_rest(fields);
    }
}

void write_responders(FieldWriter &fields)
{
    const int responders = rdmresp_device_count();
    // Without responders the count is all there is, and read_responders stops there as well.
    fields.shortest_hex(responders);
    if (!responders)
        return;
    // The text is 14 in hex and must change together with RESPONDER_FIELDS.
    fields.put("   e,"); // how many fields each has: 14
    for (int i = 0; i < responders; ++i) {
        RdmResponderDevice &device = *rdmresp_device_at(i);
        FieldCount count(RESPONDER_FIELDS);
        fields.line_end();
        fields.id(device.uid);
        fields.hex(device.universe);
        responder_fields(fields, device, count);
    }
}

} // namespace

// Every field is read even when both switches are off, so the file stands behind the record's data
// afterwards.
int show_read_rdm_devices(FILE *file, int load, int apply)
{
    FieldReader fields(file);
    if (load)
        rdm_clear_table();
    uint32_t count = 0;
    fields.hex(count);
    std::vector<uint64_t> uids;
    for (uint32_t i = 0; i < count && fields.more(); ++i) {
        RdmDevice read = {};
        device_fields(fields, read);
        uids.push_back(read.uid);
        if (load)
            load_device(read);
        if (apply)
            apply_to_device(read);
    }
    read_device_details(fields, count, uids, load);
    if (fields.since(149))
        read_responders(fields, load);
    // Comes last, when the devices and their details are in the table.
    if (load)
        rdm_reset_head_links();
    return 1;
}

int show_write_rdm_devices(FILE *file)
{
    FieldWriter fields(file);
    // show_read_rdm_devices begins at the count, so its caller has already read this letter.
    fields.put("r,");
    fields.hex(uint32_t(rdm_device_count));
    fields.line_end();
    write_devices(fields);
    write_responders(fields);
    fields.end_record();
    return 1;
}

// Returns 0 and writes nothing when there is nothing to store. With responders alone the record is
// still written, with a device count of 0.
int show_write_rdm_devices_if_any(FILE *file)
{
    return rdm_device_count || rdmresp_has_devices() ? show_write_rdm_devices(file) : 0;
}
