/*
 * Resets the set-up's globals to fixed values, group by group. show_set_defaults is the way in and
 * the static helpers do the parts that belong together; they share no state but the globals that
 * they overwrite. The universes are left to univ_set_defaults, which the network part calls.
 */
#include "engine/show/settings/setup.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

#include "engine/dmxnet/devices/tnet_devices.h"
#include "engine/dmxnet/net_switch.h"
#include "engine/show/edits/links.h"
#include "engine/show/edits/sync.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/safe/secrets.h"

template <typename T, size_t size> static void fill(T (&table)[size], T value)
{
    std::fill(std::begin(table), std::end(table), value);
}

static void reset_network()
{
    // Each device gives up its ports while it still refers to them, and only then becomes an empty
    // one.
    for (TolvNetDevice &device : tnet_device_table) {
        free_net_ports(device.ports);
        device = {};
    }
    constexpr uint32_t all_services = 0x3FF100;
    fill(net_iface_table, NetIface());
    net_iface_table[NET_IFACE_PRIMARY].flags = all_services;
    control_net_live = {};
    net_switch_detect();
    univ_set_defaults();
    rdm_options = 0;
}

static void reset_links()
{
    master_active = 0;
    is_slave = 0;
    ms_state = MS_STATE_OFF;
    multi_console_mode = 0;
    comms_state_flags = 0;
}

static void reset_identity()
{
    // The array has the length IDENTITY_WORDS, so the copy fills identity_words to its end.
    constexpr uint32_t words[IDENTITY_WORDS] = {0, 0, 0, 20, 30, 600, 440, 0x3C000002, 255, 0x01000002, 0, 0};
    std::copy(std::begin(words), std::end(words), identity_words);
    identity_uuid = QUuid();
}

void show_set_defaults()
{
    options_set_defaults();
    reset_network();
    reset_links();
    reset_identity();

    console_setup = {};
    // Comes after the set-up was cleared, the order that secrets.h asks for.
    secrets_forget();
    console_setup.colour_scheme_2 = 3;
    fill(console_setup.panel_words, uint16_t(0xFFFF));

    calibration_level = CALIBRATION_LEVEL;
    // The wings get the same level as the console itself, so both start from one calibration.
    fill(wing_levels, CALIBRATION_LEVEL);
    fill(tracked_positions, TrackedPosition());
    fill(show_library_words, 0u);
    snprintf(report_folder, sizeof report_folder, "show");
    window_geometry = WINDOW_NEVER_PLACED;
    setup_vis_settings = {0, 1, 0, 0.5f, 0.5f, 0xFFFF, 1024};
    item_move_flag = 1;
    current_user = 0;
}
