/*
 * Reads the primary network interface's address and mask from a status file, and writes them as a
 * record of the same kind.
 */
#include "sceniva/enginebuild/capture_status.h"

#include "engine/show/settings/interfaces.h"
#include "engine/showfile/record_source.h"
#include "engine/showfile/records/setup_record.h"

int capture_status_read(const char *path)
{
    RecordSource source(path);
    if (!source)
        return 0;
    NetIface &primary = net_iface_table[NET_IFACE_PRIMARY];
    while (source.next()) { // passes over the captured areas, "ef"
        if (source.is("en")) {
            primary.address = rf_read_hex32(source.file());
            primary.mask = rf_read_hex32(source.file());
        } else if (source.is("E1")) {
            show_read_uuid(source.file());
        }
    }
    // Says only that the file was opened: without an "en" record the address and mask stay as they
    // were.
    return 1;
}

void capture_status_write_net(FILE *file)
{
    const NetIface &primary = net_iface_table[NET_IFACE_PRIMARY];
    rf_printf(file, "en,%08x,%08x;\n", primary.address, primary.mask);
}
