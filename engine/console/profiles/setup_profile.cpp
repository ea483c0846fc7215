/*
 * Puts the console's set-up into the fixed state that the simplified consoles expect.
 * setup_profile_reset runs one group of settings after another, from the universes to the network
 * devices, and the groups write straight into the global options and tables. The functions after
 * it switch the remote protocol, OSC and RDM, each of which lives in a single option word.
 */
#include "engine/console/profiles/setup_profile.h"

#include <algorithm>
#include <cstring>

#include "engine/console/profiles/universe_outputs.h"
#include "engine/dmxnet/devices/tnet_devices.h"
#include "engine/patch/patching.h"
#include "engine/services/media_servers.h"
#include "engine/show/edits/sync.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/universes.h"

namespace
{

constexpr int PROFILE_UNIVERSES = 4;
constexpr int SEND_AND_RECEIVE = 3; // of the remote protocol and of OSC

// Clears each setting by its own size, so it suits plain values and arrays; given a pointer, it
// would clear the pointer and not what that points to.
template <typename... Settings> void set_to_zero(Settings &...settings)
{
    (memset(&settings, 0, sizeof settings), ...);
}

// The engine's tables were made for its size at the start: it can't grow, nor shrink past a head.
void limit_universes()
{
    setup_universe_count = PROFILE_UNIVERSES;
    // With 512 slots to a universe, a last channel of 2600 gives 2599 / 512 + 1 = 6, so six
    // universes stay if the engine has that many. A last channel of 513 gives 2, which is raised
    // to 4.
    const int patched = (patch_last_channel() - 1) / UNIVERSE_SLOTS + 1;
    engine_set_universes(std::min(universe_count, std::max(PROFILE_UNIVERSES, patched)));
}

void reset_universe(int universe, bool enabled)
{
    constexpr uint32_t kept_flags = UF_SACN_OUT | UF_ARTNET_OUT | UF_PATHPORT_OUT | UF_HOT_TAKEOVER;
    // Read before the nets and subnets are cleared, and written back at the end, so an enabled
    // universe keeps its addresses through the reset.
    const int output = univ_out_address(universe), input = univ_in_address(universe);
    uint32_t &flags = uni_setup_flags[universe], &subnets = uni_setup_subnets[universe];
    set_to_zero(uni_names[universe], uni_setup_nets[universe], uni_unicast_ip[universe],
                uni_unicast_ip2[universe]);
    // An enabled universe keeps its choice of output protocols and the hot takeover; a disabled
    // one loses all flags.
    flags = enabled ? (flags & kept_flags) | UF_ENABLED : 0;
    subnets &= enabled ? US_SEPARATE_INPUT : 0;
    if (!enabled)
        return;
    univ_set_out_address(universe, output);
    univ_set_in_address(universe, input);
    univ_follow_output(universe);
}

void reset_console_options()
{
    set_to_zero(option_keyboard_mode, option_run_in_execute, option_console_mode, option_grand_master,
                option_time_zone, console_setup.execute_text);
    strcpy(show_folder_name, "show");
    strcpy(report_folder, "show");
    option_message_window = 1;
    show_library_index_option = 1;
    log_options = 1;
}

void reset_panel_and_wings()
{
    set_to_zero(option_touch_screen, option_faulty_faders, option_wings, option_dravik_mode,
                option_reduced_rate, option_encoder_damping, option_ltp_activate_level,
                option_fader_hysteresis, console_setup.hardware_block, console_setup.panel_words,
                console_setup.more_panel_words, console_setup.wing_group, console_setup.wing_list);
    option_encoders = 1;
    for (WingSetup &wing : wing_table) {
        wing.flags = wing.words_2[0] = 0;
        wing.words_2[1] = 24;
    }
    // Has to follow the loop, which sets the flags of every wing to 0.
    wing_table[2].flags = 1;
}

void reset_ports()
{
    set_to_zero(option_serial_com_port, option_serial_baud_rate, option_serial_parity,
                option_serial_data_bits, option_serial_stop_bits, option_serial_protocol,
                option_remote_trigger_type, option_remote_trigger_action);
    set_to_zero(option_timecode_generation, timecode_mode, option_midi_in_type, option_midi_out_type);
    option_timecode_decode = 10;
    option_timecode_activate = 3;
    set_to_zero(option_audio_min_level, option_audio_mute, option_audio_input_device,
                option_audio_output_device, console_setup.audio_word, console_setup.audio_value);
    for (char *text : console_setup.audio_texts)
        strcpy(text, "Default");
    option_audio_input = option_audio_output = 4;
    option_audio_max_level = 255;
    option_audio_volume = 100;
}

void reset_network_options()
{
    set_to_zero(option_osc_tx_ip, option_net_host, option_web_server, option_control_net_mode);
    option_network_switch = 1;
    option_igmp_querier = 8;
    option_remote_port = 6553;
    option_osc_tx_port = 9000;
    option_osc_rx_port = 8000;
    option_remote_control = option_remote_access = 1;
    // The primary interface and those before it keep their settings; the ones after it are
    // emptied.
    std::fill(net_iface_table + NET_IFACE_PRIMARY + 1, std::end(net_iface_table), NetIface{});
}

void reset_session()
{
    set_to_zero(option_show_sync_type, option_playback_sync_ip, show_data_sync_ip, option_playback_sync_type,
                net_session_mode, option_prog_sync_mode, option_takeover_mode, option_takeover_fade_type,
                option_takeover_fade_time, ms_state, is_slave, master_active,
                console_setup.second_master_word);
    option_takeover_detect_time = 99;
}

void reset_devices()
{
    set_to_zero(console_setup.media_text, option_media_text_2);
    for (TolvNetDevice &device : tnet_device_table) {
        // The ports have to be freed while the entry still refers to them, as the assignment below
        // wipes it.
        free_net_ports(device.ports);
        device = {};
    }
    const std::lock_guard lock(media_preview_lock);
    for (MediaServerEntry &server : media_servers)
        server.first_head = UINT32_MAX; // no head has this index, so the next check of the links starts anew
}

} // namespace

void setup_profile_reset(int enabled_universes)
{
    limit_universes();
    // The loop covers the whole table, so universes past the enabled ones are cleared too: with 4,
    // universes 0 to 3 are enabled and the rest switched off.
    for (int universe = 0; universe < MAX_UNIVERSES; ++universe)
        reset_universe(universe, universe < enabled_universes);
    reset_console_options();
    reset_panel_and_wings();
    reset_ports();
    reset_network_options();
    reset_session();
    reset_devices();
}

void remote_control_set(int on)
{
    option_remote_protocol = on ? SEND_AND_RECEIVE : 0;
}

int remote_control_on()
{
    // Any other value counts as off, 1 and 2 included. The show profile relies on this to turn
    // such values into 0.
    return option_remote_protocol == SEND_AND_RECEIVE;
}

void osc_set(int on)
{
    option_osc_mode = on ? SEND_AND_RECEIVE : 0;
}

int osc_on()
{
    return option_osc_mode == SEND_AND_RECEIVE;
}

void rdm_options_normalise()
{
    constexpr uint32_t rdm_on = 0x1, functions = 0x6, not_offered = 0x8;
    // The function bits are read from the old value. 0xC loses 0x8, keeps function 0x4 and gains
    // 0x1, giving 0x5; 0x9 has no function bit and ends as 0.
    rdm_options = (rdm_options & ~(rdm_on | not_offered)) | (rdm_options & functions ? rdm_on : 0);
}
