/*
 * Holds the console's set-up in global variables and puts it back to its defaults.
 * show_set_defaults starts with the options, goes on to the network, the links and the identity
 * through one helper each, and then sets the remaining values itself. Whole structures are cleared
 * first and the few fields that differ from the cleared state are set afterwards, so that order
 * must stay. univ_set_defaults can also be called alone, for the universes only.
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

// The starting value; show_set_defaults doesn't assign it itself. The same goes for the console
// type, the serial and the paths of the stick and the default show.
uint16_t setup_universe_count = 8;
uint16_t setup_console_type = 31;
char console_serial[16];
char stick_path[160] = "/stick";
char default_show_path[160] = "show";
char report_folder[160] = "show";
WindowGeometry window_geometry = WINDOW_NEVER_PLACED;
VisSettings setup_vis_settings;
TrackedPosition tracked_positions[TRACKED_POSITIONS];
uint16_t calibration_words[4];
uint16_t calibration_level = CALIBRATION_LEVEL;
WingSetup wing_table[SETUP_WINGS_MAX];
uint16_t wing_levels[SETUP_WINGS_MAX];
ConsoleSetup console_setup;
ControlNetLive control_net_live;
uint32_t identity_words[IDENTITY_WORDS];
QUuid identity_uuid;

uint32_t rdm_options;
uint32_t show_library_words[4];

// The size comes from the array type, so no element is left out and a bare pointer doesn't
// compile. The value must have exactly the element type, hence uint16_t(0xFFFF) and 0u in the
// calls.
template <typename T, size_t size> static void fill(T (&table)[size], T value)
{
    std::fill(std::begin(table), std::end(table), value);
}

// Gives each universe its own index as address in both directions: universe 5 sends and receives
// on 5, with subnet and net 0, no name and no unicast target.
void univ_set_defaults()
{
    for (int universe = 0; universe < MAX_UNIVERSES; ++universe) {
        uni_setup_flags[universe] = UF_ARTNET_IN | UF_ARTNET_OUT;
        uni_setup_subnets[universe] = 0;
        uni_setup_nets[universe] = 0;
        univ_set_out_address(universe, universe);
        univ_set_in_address(universe, universe);
        uni_names[universe][0] = 0;
        uni_unicast_ip[universe] = 0;
        uni_unicast_ip2[universe] = 0;
    }
}

static void reset_network()
{
    for (TolvNetDevice &device : tnet_device_table) {
        // Goes before the assignment, which overwrites the device's hold on its ports.
        free_net_ports(device.ports);
        device = {};
    }
    constexpr uint32_t all_services = 0x3FF100;
    fill(net_iface_table, NetIface());
    // Must follow the fill, which clears the flags of all interfaces. The others stay as
    // NetIface() makes them.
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
    secrets_forget();
    // Set after console_setup was cleared as a whole; before that it would be lost. This holds for
    // the panel words, too.
    console_setup.colour_scheme_2 = 3;
    fill(console_setup.panel_words, uint16_t(0xFFFF));

    calibration_level = CALIBRATION_LEVEL;
    fill(wing_levels, CALIBRATION_LEVEL);
    fill(tracked_positions, TrackedPosition());
    fill(show_library_words, 0u);
    snprintf(report_folder, sizeof report_folder, "show");
    window_geometry = WINDOW_NEVER_PLACED;
    setup_vis_settings = {0, 1, 0, 0.5f, 0.5f, 0xFFFF, 1024};
    item_move_flag = 1;
    current_user = 0;
}
