// The head of a show file: who saved it, when and where, and the version record.

#include <QCoreApplication>
#include <QSysInfo>
#include <ctime>

#include "engine/foundation/text/text.h"
#include "engine/patch/patching.h"
#include "engine/show/settings/console_hardware.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"

// A byte for each part: 1.9.8.3 is 0x01090803.
static uint32_t software_version()
{
    // Parts that are missing or aren't numbers count as 0, so "2.1" gives 0x02010000. Only the low
    // byte of a part is kept, or it would run into its neighbour: 300 becomes 44.
    uint32_t version = 0;
    const QStringList parts = QCoreApplication::applicationVersion().split('.');
    for (int i = 0; i < 4; ++i)
        version = version << 8 | (uint32_t(parts.value(i).toUInt()) & 0xFF);
    return version;
}

static void write_origin(FILE *file)
{
    char date[40];
    const time_t now = time(nullptr);
    tm local;
    // localtime_r fills the local `tm`, so no buffer is shared with other threads.
    strftime(date, sizeof date, "%d %b %Y %H:%M:%S", localtime_r(&now, &local));
    char product[100];
    hw_type_name_to_buf(product, sizeof product, own_product); // whatever console the set-up came from
    // The temporary byte arrays live until the call ends, so their constData() pointers are good
    // for the whole of it.
    rf_printf(file, "\\ Time: %s, Version: %s Product: %s Hostname: %s IP: %s\n", date,
              QCoreApplication::applicationVersion().toUtf8().constData(), product,
              QSysInfo::machineHostName().toUtf8().constData(),
              ip_to_bytes(net_iface_table[NET_IFACE_PRIMARY].address).constData());
}

int show_write_version(FILE *file)
{
    // Channels count from 1 and universes from 0: channel 512 gives 0 and 513 gives 1. A last
    // channel of 0 gives 0 too, as -1 / 512 is rounded towards zero.
    const int highest_universe = (patch_last_channel() - 1) / 512;
    rf_printf(file, "V,%04x,\"Ardova 1\",%08x,%04x,%04x,;", rf_format_version, software_version(),
              highest_universe, option_show_format);
    return 1;
}

int show_write_header(FILE *file, const char *name)
{
    rf_printf(file, "\\ Ardova Show File. Tolvane, www.tolvane.example\n");
    // The name stands between single quotes here, so it goes through text_unquoted first, as the
    // serial does below.
    rf_printf(file, "\\ Show saved as '%s'\n", text_unquoted(name));
    write_origin(file);
    rf_printf(file, "\\ PC\n");
    rf_printf(file, "\\ Serial: '%s'\n", text_unquoted(console_serial));
    rf_printf(file, "\n");
    show_write_version(file);
    rf_printf(file, "\n\n");
    return 1;
}
