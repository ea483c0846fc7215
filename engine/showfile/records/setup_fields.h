// What the 'T' record holds behind setup_first_fields.h.
#pragma once

#include "engine/services/devices/lyntec_panels.h"
#include "engine/show/edits/links.h"
#include "engine/show/edits/sync.h"
#include "engine/show/settings/interfaces.h"
#include "engine/showfile/records/setup_devices.h"
#include "engine/showfile/records/setup_first_fields.h"

uint32_t screen_save_end_from_file(uint32_t stored);

template <typename Fields> void setup_hardware_fields(Fields &fields)
{
    fields.in(SETUP_NETWORK);
    fields.hex(option_web_server);
    fields.hex_or(option_web_server_port, 8080);
    fields.line_end();

    // A list that isn't used.
    uint16_t reserved = 16;
    fields.in(EVERY_GROUP);
    fields.hex(reserved);
    for (int i = 0; i < reserved && fields.more(); ++i)
        fields.unused(4);
    fields.line_end();

    fields.in(SETUP_NETWORK);
    fields.hex(option_remote_access);
    fields.in(SETUP_HARDWARE);
    fields.hex(option_power_fail_detection);
    fields.line_end();
    for (auto &row : console_setup.hardware_block)
        for (uint16_t &word : row)
            fields.hex(word);
    fields.line_end();
    fields.unused(4);
    for (uint16_t &word : console_setup.panel_words)
        fields.hex(word);
    fields.line_end();
    for (uint16_t &word : console_setup.more_panel_words)
        fields.hex(word);
}

template <typename Fields> void setup_colour_fields(Fields &fields, SetupRun &run)
{
    fields.in(SETUP_CONSOLE);
    fields.mended(console_setup.colour_scheme_2, [&](uint16_t scheme) {
        return fields.since(FV_KESTO_COLOUR_SCHEME_EXTERNAL) ? scheme : option_colour_scheme;
    });
    fields.in(SETUP_SYNC);
    fields.hex(option_playback_sync_ip);
    fields.line_end();
    fields.in(SETUP_PANEL);
    fields.text(option_key_map);
    fields.hex(option_movie_buffer_frames);
    fields.in(SETUP_CONSOLE);
    fields.words(run.old_execute_word, console_setup.device_table_word);
    fields.line_end();
    universe_unicast_fields(fields, run.universes);
}

// Stored times below 67 come from an older unit, and become the default.
inline uint16_t takeover_detect_time(uint16_t stored)
{
    return stored < 67 ? 166 : stored;
}

template <typename Fields> void setup_sync_fields(Fields &fields)
{
    fields.line_end();
    fields.in(SETUP_HARDWARE);
    fields.hex(option_wireless_dhcp);
    fields.in(SETUP_NETWORK);
    fields.hex_or(option_remote_port, 6553);
    fields.in(SETUP_SYNC);
    fields.words(show_data_sync_ip, master_active, console_setup.second_master_word);
    if (Fields::reading && fields.taking())
        ms_apply_state();
    fields.line_end();
    if (fields.since(FV_KESTO_HOT_TAKEOVER_CONSOLE)) {
        fields.words(option_playback_sync_type, option_takeover_fade_type);
        fields.mended(option_takeover_detect_time, takeover_detect_time);
        fields.hex(option_takeover_fade_time);
        fields.line_end();
    }
    fields.hex(option_takeover_mode);
}

template <typename Fields> void setup_wireless_fields(Fields &fields)
{
    fields.in(SETUP_NETWORK);
    fields.words(option_control_net_ip, option_wireless_ip);
    fields.in(SETUP_HARDWARE);
    fields.hex(option_dravik_mode, 8);
    fields.in(fields.since(FV_KESTO_DEMO) ? SETUP_CONSOLE : NO_GROUP);
    fields.mended(option_start_mode, [](int mode) { return mode == 8 ? 1 : mode; });
    fields.line_end();
    fields.in(SETUP_NETWORK);
    fields.words(option_control_net_mask, option_wireless_mask, option_wireless_mode,
                 option_wireless_channel);
    fields.text(option_wireless_ssid);
    fields.secret(option_wireless_key);
    fields.hex(option_wireless_encryption);
    fields.line_end();
}

template <typename Fields> void setup_format_fields(Fields &fields)
{
    const auto since_jumps = [&](int value) { return fields.since(FV_KESTO_TCJUMP) ? value : 0; };
    fields.in(SETUP_TIMECODE);
    fields.hex(option_midi_show_control);
    fields.in(SETUP_HARDWARE);
    fields.hex(option_audio_min_level);
    fields.in(SETUP_CONSOLE);
    fields.mended(option_show_format, [&](int format) {
        constexpr int high_resolution = 2;
        return format || fields.since(FV_KESTO_UNDO_DEFAULTS_ON) ? format & ~4 : high_resolution;
    });
    fields.unused(4);
    fields.in(SETUP_TIMECODE);
    fields.mended(option_timecode_jump_frames, since_jumps);
    fields.in(SETUP_PANEL);
    fields.mended(engine_debug_flags, since_jumps);
    fields.line_end();
    fields.in(SETUP_CONSOLE);
    fields.number(option_time_zone);
    fields.number(option_latitude);
    fields.number(option_longitude);
    fields.line_end();
}

template <typename Fields> void setup_window_fields(Fields &fields, const UniverseChoice &universes)
{
    fields.line_end();
    fields.in(EVERY_GROUP);
    counted_fields(fields, console_setup.wing_list, 4, [&](auto &word) {
        fields.in(SETUP_WINGS);
        fields.hex(word);
    });
    fields.line_end();
    fields.in(SETUP_CONSOLE);
    if (fields.since(FV_KESTO_MESSAGE_BOX))
        fields.hex(option_message_window);
    else if (fields.taking())
        option_message_window = 1;
    fields.line_end();
    signed_field(fields, window_geometry.x);
    signed_field(fields, window_geometry.y);
    fields.words(window_geometry.width, window_geometry.height, window_geometry.flags);
    fields.line_end();
    fields.in(fields.since(FV_KESTO_USER_COL) ? SETUP_CONSOLE : NO_GROUP);
    for (uint32_t &colour : console_setup.colours)
        fields.hex(colour);
    fields.line_end();
    if (universes.all && !fields.since(FV_KESTO_VIS_OPTION))
        reset_later_universes();
}

template <typename Fields> void setup_session_fields(Fields &fields)
{
    fields.in(fields.since(FV_KESTO_NET_ID) ? SETUP_SYNC : NO_GROUP);
    fields.hex(option_playback_sync, 8);
    fields.hex(net_session_id);
    fields.text(console_setup.session_name);
    fields.hex(net_session_mode);
    if (Fields::reading && fields.taking() && !net_session_mode)
        option_playback_sync_type = 0;
    fields.line_end();
}

template <typename Fields> void setup_view_fields(Fields &fields)
{
    constexpr uint32_t new_renderer = 0x400;
    constexpr uint32_t live = 0x80000;
    VisSettings view = setup_vis_settings;
    fields.line_end();
    fields.in(SETUP_WINGS);
    fields.hex(console_setup.layout[0]);
    fields.line_end();
    fields.in(SETUP_CONSOLE);
    fields.words(view.report_options, view.render_options);
    fields.number(view.room_brightness);
    fields.number(view.beam_brightness);
    fields.line_end();
    if (!Fields::reading || !fields.taking())
        return;
    if (view.report_options)
        setup_vis_settings = view;
    else
        setup_vis_settings.report_options = 0xFFFF;
    if (!fields.since(FV_KESTO_FORCE_NEW_VIS_RENDERER))
        setup_vis_settings.render_options |= new_renderer;
    setup_vis_settings.render_options &= ~live;
}

template <typename Fields> void setup_state_fields(Fields &fields)
{
    constexpr uint32_t slave_only = 3;
    fields.in(fields.since(FV_KESTO_VIS_SETTINGS) ? SETUP_CONSOLE : NO_GROUP);
    fields.mended(ms_state, [](uint32_t state) {
        return net_session_mode == slave_only ? uint32_t(MS_STATE_SLAVE) : state;
    });
    if (Fields::reading && fields.taking())
        ms_apply_state();
    fields.line_end();
    fields.in(SETUP_NETWORK);
    fields.hex(option_gateway);
    fields.line_end();
    fields.in(SETUP_CONSOLE);
    fields.hex(option_console_mode);
    fields.in(SETUP_PANEL);
    for (uint16_t &word : console_setup.dmx_link)
        fields.hex(word);
    if (Fields::reading) {
        const uint16_t *link = console_setup.dmx_link;
        option_dmx_frame_timing = uint16_t(fields.taking() ? setup_link_query(link[0], link[1], link[2]) : 0);
    }
    fields.line_end();
    fields.in(SETUP_CONSOLE);
    fields.text(report_folder);
    if (Fields::reading && fields.taking() && !report_folder[0])
        snprintf(report_folder, sizeof report_folder, "show");
    fields.line_end();
}

template <typename Fields> void setup_osc_fields(Fields &fields)
{
    fields.in(SETUP_NETWORK);
    fields.hex_or(option_osc_tx_port, 9000);
    fields.hex_or(option_osc_rx_port, 8000);
    fields.hex(option_osc_tx_ip);
    fields.line_end();
    fields.in(SETUP_HARDWARE);
    for (auto &text : console_setup.remote_texts) {
        fields.text(text);
        if (Fields::reading && fields.taking() && !strcmp(text, "0000"))
            text[0] = 0;
    }
    for (auto &text : console_setup.audio_texts)
        fields.text(text);
    fields.hex(console_setup.audio_word);
    fields.in(SETUP_NETWORK);
    fields.hex(option_osc_mode);
    fields.hex_or(option_sacn_priority, 100);
    fields.in(SETUP_TIMECODE);
    fields.hex(option_timecode_backward_jumps);
    fields.line_end();
}

template <typename Fields> void setup_tracking_fields(Fields &fields)
{
    fields.in(SETUP_SYNC);
    fields.mended(option_prog_sync_mode, [](int mode) { return mode > 1 ? 0 : mode; });
    fields.in(SETUP_NETWORK);
    fields.hex(option_tracker_rx, 8);
    fields.words(option_rdmnet_ip, option_rdmnet_port);
    fields.in(SETUP_CONSOLE);
    fields.hex(show_units);
    fields.in(SETUP_NETWORK);
    fields.hex(option_artnet_type);
    fields.in(SETUP_HARDWARE);
    fields.hex(option_quiram_action);
    fields.unused(8);
    fields.in(SETUP_CONSOLE);
    fields.hex(setup_vis_settings.plot_options);
    fields.line_end();

    fields.in(SETUP_WHOLE);
    for (uint32_t &word : show_library_words)
        fields.mended(word, [present = word](uint32_t stored) { return std::max(present, stored); });
    fields.line_end();
    fields.in(SETUP_NETWORK);
    fields.hex(option_network_switch, 4);
    fields.in(SETUP_TIMECODE);
    fields.hex(option_timecode_activate);
    fields.in(SETUP_WINGS);
    fields.hex(console_setup.layout[1]);
    fields.unused(4);
    fields.in(EVERY_GROUP);
    counted_fields(fields, console_setup.layout_entries, 4, [&](auto &entry) {
        fields.in(SETUP_WINGS);
        fields.hex(entry);
    });
    fields.line_end();
}

template <typename Fields> void setup_motor_fields(Fields &fields, const SetupRun &run)
{
    fields.in(SETUP_CONSOLE);
    fields.mended(option_help_mode, [&](int mode) { return fields.since(FV_KESTO_PERSON_UUID) ? mode : 3; });
    fields.in(SETUP_NETWORK);
    fields.hex(option_otp_function);
    fields.hex(option_tracker_tx, 8);
    fields.in(SETUP_PANEL);
    fields.hex(option_display_edge);
    fields.in(SETUP_NETWORK);
    fields.hex(option_visualiser_ip);
    fields.in(SETUP_PANEL);
    fields.words(option_faulty_motors, option_faulty_wing_motors, option_motorisation);
    fields.in(SETUP_HARDWARE);
    fields.hex(option_quiram_morlune);
    fields.in(SETUP_CONSOLE);
    fields.hex(option_extras_create_mode);
    fields.mended(show_library_index_option, [](int format) { return format | 1; });
    fields.line_end();
    fields.in(SETUP_POSITIONS);
    list_fields(fields, run.positions, console_setup.positions,
                [&](SetupPosition &position) { fields.words(position.words[3], position.words[4]); });
    fields.line_end();
}

// A byte for each deck.
template <typename Fields> void dj_deck_field(Fields &fields)
{
    uint16_t *const decks[] = {&option_dj_deck_1, &option_dj_deck_2, &option_dj_deck_3, &option_dj_deck_4};
    uint32_t word = 0;
    for (size_t i = 0; i < std::size(decks); ++i)
        word |= (*decks[i] & 0xFFu) << 8 * i;
    fields.shortest_hex(word);
    if (Fields::reading && fields.taking())
        for (size_t i = 0; i < std::size(decks); ++i)
            *decks[i] = word >> 8 * i & 0xFF;
}

template <typename Fields> void setup_audio_fields(Fields &fields)
{
    fields.in(SETUP_NETWORK);
    fields.words(option_control_net_mode, option_control_net_firewall);
    fields.line_end();
    fields.line_end();
    fields.in(SETUP_HARDWARE);
    fields.words(option_audio_output, option_audio_input_device);
    fields.number(console_setup.audio_value);
    fields.hex(option_audio_output_device);
    fields.in(SETUP_PANEL);
    fields.hex(option_close_display);
    fields.line_end();

    char none[2] = "";
    fields.in(NO_GROUP);
    for (int i = 0; i < 4; ++i)
        fields.text(none);
    fields.in(SETUP_TIMECODE);
    fields.shortest_hex(option_os2l);
    fields.shortest_hex(option_stagelinq);
    fields.shortest_hex(option_tcnet);
    dj_deck_field(fields);
    fields.shortest_hex(option_crossfader_mode);
    fields.line_end();
}

template <typename Fields> void tracked_position_fields(Fields &fields, TrackedPosition &position)
{
    fields.words(position.flags, position.words[0], position.words[1]);
    fields.text(position.name);
    for (float &value : position.position)
        fields.number(value);
    for (float &value : position.rotation)
        fields.number(value);
    fields.line_end();
}

template <typename Fields> void setup_object_fields(Fields &fields)
{
    fields.in(SETUP_HARDWARE);
    fields.shortest_hex(rdm_options);
    fields.in(EVERY_GROUP);
    counted_fields(fields, tracked_positions, 1, [&](auto &position) {
        fields.in(SETUP_HARDWARE);
        tracked_position_fields(fields, position);
    });

    uint16_t custom_connections = 1;
    fields.in(EVERY_GROUP);
    fields.hex(custom_connections);
    for (int i = 0; i < custom_connections && fields.more(); ++i) {
        fields.in(i == 0 ? SETUP_NETWORK : NO_GROUP);
        fields.words(option_custom_tcp_ip, option_custom_tcp_port, option_custom_tcp_type,
                     console_setup.custom_tcp_word);
    }
    fields.line_end();
}

template <typename Fields> void setup_protocol_fields(Fields &fields)
{
    fields.in(SETUP_CONSOLE);
    fields.hex(console_setup.console_word);
    fields.in(SETUP_WHOLE);
    for (uint32_t &flags : console_setup.console_flags)
        fields.hex(flags);
    fields.in(SETUP_NETWORK);
    fields.words(option_sacn_type, option_visualiser_type, option_visualiser_offset, option_igmp_querier);
}

template <typename Fields> void relay_panel_fields(Fields &fields, LyntecPanel &panel)
{
    const uint32_t address = panel.address;
    fields.words(panel.address, panel.settings[0], panel.settings[1], panel.settings[2]);
    fields.text(panel.name);
    if (panel.address != address) // another panel doesn't get this one's password
        panel.user[0] = panel.password[0] = 0;
    fields.secret(panel.user);
    fields.secret(panel.password);
    fields.hex(panel.settings[3]);
    fields.line_end();
}

template <typename Fields> void setup_relay_fields(Fields &fields)
{
    uint32_t panels = LYNTEC_PANELS;
    uint32_t relays = 12;
    fields.in(EVERY_GROUP);
    fields.hex(panels, 4);
    fields.hex(relays, 4);
    fields.line_end();
    for (uint32_t i = 0; i < panels && fields.more(); ++i) {
        LyntecPanel dropped = {};
        fields.in(SETUP_NETWORK);
        relay_panel_fields(fields, i < LYNTEC_PANELS ? lyntec_panels[i] : dropped);
        for (uint32_t more = relays ? (relays - 1) / 32 : 0; more && fields.more(); --more)
            fields.unused(8);
    }
}

template <typename Fields> void setup_login_fields(Fields &fields)
{
    // This field is decimal, unlike all others.
    fields.in(SETUP_TIMECODE);
    for (uint16_t *option :
         {&option_dj_deck_1_mixer_channel, &option_dj_deck_2_mixer_channel, &option_dj_deck_3_mixer_channel,
          &option_dj_deck_4_mixer_channel, &option_detect_dj_decks})
        signed_field(fields, *option);
    fields.line_end();

    if (fields.since(FV_KESTO_ENABLE_MULTITOUCH)) {
        fields.in(SETUP_NETWORK);
        fields.hex(option_psn_function);
        fields.in(SETUP_PANEL);
        fields.hex(option_multi_touch, 4);
    } else {
        fields.in(SETUP_PANEL);
        if (fields.taking())
            option_multi_touch = 0;
    }
    if (fields.since(138)) {
        fields.in(SETUP_SYNC);
        fields.hex(console_setup.session_word);
        fields.text(option_session_login_name);
        fields.secret_bytes(console_setup.session_login_key);
        fields.line_end();
    }
}

template <typename Fields> void setup_log_fields(Fields &fields)
{
    fields.in(SETUP_PANEL);
    fields.mended(console_setup.screen_save_end, screen_save_end_from_file);
    fields.in(SETUP_NETWORK);
    fields.words(option_llrp_mode, option_unicast_options);
    fields.in(SETUP_HARDWARE);
    fields.hex(option_quiram_contact);
    fields.line_end();
    fields.in(SETUP_PANEL);
    fields.words(option_firmware_log, option_firmware_log_level, option_firmware_log_mask);
    fields.line_end();
}

template <typename Fields> void net_iface_fields(Fields &fields, NetIface &iface)
{
    fields.words(iface.flags, iface.usage, iface.switch_port, iface.stored_word, iface.address, iface.mask,
                 iface.gateway, iface.port, iface.link);
    for (uint32_t &word : iface.stored_words)
        fields.hex(word);
    fields.text(iface.name);
    fields.line_end();
}

template <typename Fields> void setup_last_fields(Fields &fields, SetupRun &run)
{
    setup_hardware_fields(fields);
    setup_colour_fields(fields, run);
    setup_sync_fields(fields);
    setup_wireless_fields(fields);
    setup_format_fields(fields);
    device_table_fields(fields);
    setup_window_fields(fields, run.universes);
    setup_session_fields(fields);
    universe_name_fields(fields, run.universes);
    setup_view_fields(fields);
    setup_state_fields(fields);
    setup_osc_fields(fields);
    setup_tracking_fields(fields);
    setup_motor_fields(fields, run);
    setup_audio_fields(fields);
    setup_object_fields(fields);
    setup_protocol_fields(fields);
    setup_relay_fields(fields);
    setup_login_fields(fields);
    setup_log_fields(fields);
    if (!fields.since(152))
        return;
    fields.in(EVERY_GROUP);
    counted_fields(fields, net_iface_table, 1, [&](auto &iface) {
        fields.in(SETUP_NETWORK);
        net_iface_fields(fields, iface);
    });
}
