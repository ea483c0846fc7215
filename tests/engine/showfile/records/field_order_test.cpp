// A record's reader and writer share one list of fields, so a round trip can't tell that two of them have
// changed places, which would spoil every file from a console. Here the order is written down a second time,
// from the file format, with a value of its own in each field.
#include <functional>
#include <gtest/gtest.h>

#include "engine/comms/comms.h"
#include "engine/dmxnet/devices/tnet_devices.h"
#include "engine/services/devices/lyntec.h"
#include "engine/services/media_servers.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/records/setup_fields.h"
#include "engine/showfile/records/stack_record.h"
#include "tests/support/patch.h"
#include "tests/support/records.h"

namespace
{

// Makes the text of a record, and remembers where each field has to arrive.
class HandRecord
{
public:
    // The start holds the record's letter and the fields in front of the first checked one, as in
    // "C,7,".
    explicit HandRecord(const char *start) : record(start) {}

    // Counts, and fields that nobody takes.
    void raw(const std::string &fields) { record += fields; }
    // For a field that takes only some values.
    template <typename T> void fixed(const T &place, uint64_t value)
    {
        // The place is kept by reference and looked at only in expectAllArrived, after the record
        // has been read. So whatever is listed has to live until then and must not move; the value
        // is copied.
        field(QByteArray::number(qulonglong(value), 16),
              [&place, value] { return uint64_t(place) == value; });
    }
    // Fields are added from left to right, so the order of the arguments is the order in the file.
    // Numbers, decimals and texts share one counter, so no two counted fields have the same value.
    // The first is 201 hex, already too large for a byte-sized field, which needs fixed() instead.
    template <typename... T> void hex(const T &...places) { (fixed(places, ++counter), ...); }
    template <typename... T> void decimal(const T &...places) { (oneDecimal(places), ...); }
    template <typename... T> void text(const T &...places) { (oneText(places), ...); }
    // The table of interfaces at the record's end gives these again, when it is there.
    template <typename... T> void addresses(const T &...places)
    {
        ((has_interfaces ? raw("0,") : hex(places)), ...);
    }
    // Takes the array by reference, so the size comes from its declaration, and an array that
    // grows in the program asks for more fields here.
    template <typename T, size_t size> void each(const T (&places)[size])
    {
        for (const T &place : places)
            hex(place);
    }

    std::string whole() const { return record + ';'; }
    void expectAllArrived() const
    {
        // Goes on after a failure and prints up to 60 characters of the record, ending with the
        // field that didn't arrive. The min keeps the start from wrapping below zero near the
        // beginning: with an end of 12 it is 0.
        for (const auto &[end, arrived] : checks)
            EXPECT_TRUE(arrived()) << "the last field of ..."
                                   << record.substr(0, end).substr(end - std::min<size_t>(end, 60));
    }

    // To be set before the first field is listed, since addresses() and the end of the set-up look
    // at it while the record is being made.
    bool has_interfaces = true;

private:
    void field(const QByteArray &value, std::function<bool()> arrived)
    {
        record += value.toStdString() + ',';
        checks.emplace_back(record.size(), std::move(arrived));
    }
    template <typename T> void oneDecimal(const T &place)
    {
        // Written in base 10, unlike hex(). The expected number is converted to the field's own
        // type for the comparison; whole numbers this small are exact in a floating point field
        // too.
        const int value = ++counter;
        field(QByteArray::number(value), [&place, value] { return place == T(value); });
    }
    template <typename T> void oneText(const T &place)
    {
        // The first text of a record that starts with one is "t513", as 0x201 is 513.
        const QByteArray value = "t" + QByteArray::number(++counter);
        field('"' + value + '"', [&place, value] { return value == static_cast<const char *>(place); });
    }

    std::string record;
    std::vector<std::pair<size_t, std::function<bool()>>> checks;
    int counter = 0x200;
};

// Of each list it holds one entry.
void list_setup_up_to_the_web_server(HandRecord &r)
{
    const ConsoleSetup &c = console_setup;
    r.each(calibration_words);
    r.text(stick_path);
    // A small value instead of a counted one, like the 52 hex further down, and different from it
    // so that a swap of the two would show.
    r.fixed(calibration_level, 0x51);
    // A list starts with its length, here 1 for the single entry of flags after it. The same goes
    // for the media servers and the devices further down.
    r.raw("1,");
    r.hex(uni_setup_flags[0]);
    r.addresses(option_ip);
    r.raw("0,");
    r.addresses(option_subnet_mask);
    r.text(c.network_text);
    r.raw("0,3,1,");
    r.hex(wing_table[0].flags);
    r.each(wing_table[0].words_2);
    r.each(wing_table[0].words_4);
    r.text(wing_table[0].name);
    r.fixed(option_touch_screen, 1);
    r.hex(option_encoders, option_faulty_faders, option_keyboard_mode, option_wings);
    r.fixed(wing_levels[0], 0x52);
    r.text(c.media_text, option_media_text_2);
    r.hex(option_reduced_rate, c.position_group);
    r.raw("8,0,");
    r.fixed(uni_setup_subnets[0], 0x53000000);
    r.hex(uni_setup_nets[0]);
    r.hex(option_serial_com_port, option_remote_trigger_type, option_remote_trigger_action, timecode_mode,
          option_timecode_continue_frames, option_audio_input, option_audio_max_level);
    r.hex(option_serial_baud_rate, option_serial_parity, option_serial_data_bits, option_serial_stop_bits);
    r.fixed(option_serial_protocol, 0x61);
    r.hex(option_encoder_damping, option_remote_protocol, option_run_in_execute);
    r.text(c.execute_text);
    r.hex(option_show_sync_type);

    const MediaServerEntry &server = media_servers[0];
    r.raw("1,");
    r.text(server.name);
    r.fixed(server.flags, 0x5);
    r.hex(server.first_head, server.type, server.sub_type, server.address, server.layer_count);
    r.text(server.texts[0], server.texts[1], server.short_texts[0], server.short_texts[1]);

    r.hex(option_ltp_activate_level, option_fader_hysteresis);
    r.raw("0,");
    r.hex(c.remote_link_address, option_icon_size, setup_console_type, option_country);
    r.raw("0,1,");
    r.decimal(c.positions[0].x, c.positions[0].y);
    // The position's words 3 and 4 are not here but much further down in the record, in front of
    // the control net's mode, although they are neighbours in the array.
    r.hex(c.positions[0].words[0], c.positions[0].words[1], c.positions[0].words[2]);
    r.hex(option_timecode_generation, option_timecode_decode, option_midi_in_type, option_midi_out_type,
          option_midi_out_chan, option_midi_in_chan, option_remote_control);
    r.raw("\"show\",");
    r.hex(option_net_host, c.wing_group, log_options, option_web_server, option_web_server_port);
}

// The port is handed in because the device's ports aren't there until the record has been read;
// the caller copies the port into this object before the checks run.
void list_setup_up_to_the_devices(HandRecord &r, const NetPort &port)
{
    const ConsoleSetup &c = console_setup;
    r.raw("2,0,0,");
    r.hex(option_remote_access, option_power_fail_detection);
    for (const auto &row : c.hardware_block)
        r.each(row);
    r.raw("0,");
    r.each(c.panel_words);
    r.each(c.more_panel_words);
    r.hex(c.colour_scheme_2, option_playback_sync_ip);
    r.text(option_key_map);
    r.hex(option_movie_buffer_frames);
    r.raw("0,");
    r.hex(c.device_table_word, uni_unicast_ip[0], option_wireless_dhcp, option_remote_port,
          show_data_sync_ip);
    r.raw("0,"); // not the master
    r.hex(c.second_master_word);
    r.hex(option_playback_sync_type, option_takeover_fade_type, option_takeover_detect_time,
          option_takeover_fade_time, option_takeover_mode);
    r.addresses(option_control_net_ip, option_wireless_ip);
    r.hex(option_dravik_mode, option_start_mode);
    r.addresses(option_control_net_mask, option_wireless_mask);
    r.hex(option_wireless_mode, option_wireless_channel);
    r.text(option_wireless_ssid);
    r.raw("\"\",");
    r.hex(option_wireless_encryption, option_midi_show_control, option_audio_min_level);
    r.fixed(option_show_format, 0xa);
    r.raw("0,");
    r.hex(option_timecode_jump_frames, engine_debug_flags);
    r.decimal(option_time_zone, option_latitude, option_longitude);

    const TolvNetDevice &device = tnet_device_table[0];
    r.raw("1,");
    r.hex(device.id);
    r.text(device.name);
    // Announces one port, whose fields from number to param_d follow the device's address before
    // mode_word closes the entry.
    r.fixed(device.port_count, 1);
    r.fixed(device.flags, TD_USED | TD_PENDING);
    r.hex(device.port_mode);
    r.fixed(device.product, 0x334a);
    r.hex(device.ip, device.mask);
    // One field for each byte, 60 to 65 hex, so that bytes in the wrong order would be noticed.
    for (unsigned i = 0; i < 6; ++i)
        r.fixed(device.mac[i], 0x60 + i);
    r.fixed(port.number, 0x71);
    r.text(port.name);
    r.fixed(port.direction, 1);
    r.fixed(port.protocol, 2);
    r.hex(port.param_e, port.universe, port.param_a, port.param_b, port.param_c, port.param_d);
    r.hex(device.mode_word);
}

void list_setup_up_to_the_decks(HandRecord &r)
{
    const ConsoleSetup &c = console_setup;
    r.raw("1,");
    r.hex(c.wing_list[0], option_message_window);
    r.decimal(window_geometry.x, window_geometry.y);
    r.hex(window_geometry.width, window_geometry.height, window_geometry.flags);
    r.each(c.colours);
    r.hex(option_playback_sync, net_session_id);
    r.text(c.session_name);
    r.fixed(net_session_mode, 1);
    r.hex(uni_unicast_ip2[0]);
    r.text(uni_names[0]);
    r.hex(c.layout[0], setup_vis_settings.report_options, setup_vis_settings.render_options);
    r.decimal(setup_vis_settings.room_brightness, setup_vis_settings.beam_brightness);
    r.raw("0,"); // master state
    r.addresses(option_gateway);
    r.raw("0,"); // console mode
    r.each(c.dmx_link);
    r.text(report_folder);
    r.hex(option_osc_tx_port, option_osc_rx_port, option_osc_tx_ip);
    r.text(c.remote_texts[0], c.remote_texts[1], c.audio_texts[0], c.audio_texts[1]);
    r.hex(c.audio_word, option_osc_mode, option_sacn_priority, option_timecode_backward_jumps);
    r.fixed(option_prog_sync_mode, 1);
    r.hex(option_tracker_rx, option_rdmnet_ip, option_rdmnet_port, show_units, option_artnet_type,
          option_quiram_action);
    r.raw("0,");
    r.hex(setup_vis_settings.plot_options);
    r.each(show_library_words);
    // layout[1] stands far behind layout[0], which follows the universe names, so the array can't
    // be listed with each().
    r.hex(option_network_switch, option_timecode_activate, c.layout[1]);
    r.raw("0,1,");
    r.hex(c.layout_entries[0], option_help_mode, option_otp_function, option_tracker_tx, option_display_edge,
          option_visualiser_ip, option_faulty_motors, option_faulty_wing_motors, option_motorisation);
    r.hex(option_quiram_morlune, option_extras_create_mode);
    r.fixed(show_library_index_option, 0x55);
    r.hex(c.positions[0].words[3], c.positions[0].words[4], option_control_net_mode,
          option_control_net_firewall, option_audio_output, option_audio_input_device);
    r.decimal(c.audio_value);
    r.hex(option_audio_output_device, option_close_display);
    r.raw("\"\",\"\",\"\",\"\",");
    r.hex(option_os2l, option_stagelinq, option_tcnet);
    r.fixed(option_dj_deck_1, 0x56);
    r.hex(option_crossfader_mode);
}

void list_setup_to_its_end(HandRecord &r)
{
    const ConsoleSetup &c = console_setup;
    const TrackedPosition &tracked = tracked_positions[0];
    r.hex(rdm_options);
    r.raw("1,");
    r.hex(tracked.flags, tracked.words[0], tracked.words[1]);
    r.text(tracked.name);
    r.decimal(tracked.position[0], tracked.position[1], tracked.position[2], tracked.rotation[0],
              tracked.rotation[1], tracked.rotation[2]);
    r.raw("1,");
    r.hex(option_custom_tcp_ip, option_custom_tcp_port, option_custom_tcp_type, c.custom_tcp_word,
          c.console_word, c.console_flags[0], c.console_flags[1]);
    r.hex(option_sacn_type, option_visualiser_type, option_visualiser_offset, option_igmp_querier);

    const LyntecPanel &panel = lyntec_panels[0];
    r.raw("1,c,");
    r.hex(panel.address, panel.settings[0], panel.settings[1], panel.settings[2]);
    r.text(panel.name, panel.user, panel.password);
    r.hex(panel.settings[3]);

    r.decimal(option_dj_deck_1_mixer_channel, option_dj_deck_2_mixer_channel, option_dj_deck_3_mixer_channel,
              option_dj_deck_4_mixer_channel, option_detect_dj_decks);
    r.hex(option_psn_function, option_multi_touch, c.session_word);
    r.text(option_session_login_name);
    // The key takes 32 fields of one byte, with the values 80 to 9f hex.
    for (unsigned i = 0; i < 32; ++i)
        r.fixed(c.session_login_key[i], 0x80 + i);
    r.raw("0,");
    r.hex(option_llrp_mode, option_unicast_options, option_quiram_contact, option_firmware_log,
          option_firmware_log_level, option_firmware_log_mask);

    // A count of 0 ends the record; the addresses have then been given in their own places further
    // up.
    if (!r.has_interfaces)
        return r.raw("0,");
    // Two interfaces. The first is blank, thirteen zeros and an empty name, so the fields below
    // have to land in entry 1 of the table.
    r.raw("2,0,0,0,0,0,0,0,0,0,0,0,0,0,\"\",");
    const NetIface &iface = net_iface_table[1];
    r.raw("0,");
    r.fixed(iface.usage, 0x300); // its low bits are detected anew
    r.raw("0,");                 // its flags and its port are detected anew
    r.hex(iface.stored_word, iface.address, iface.mask, iface.gateway, iface.port, iface.link);
    r.each(iface.stored_words);
    r.text(iface.name);
}

TEST(FieldOrder, OfTheSetUp)
{
    EmptyPatch patch;
    // One pass has the addresses in the table of interfaces and zeros in the single fields; the
    // other has them in the single fields and an empty table.
    for (const bool has_interfaces : {true, false}) {
        // Each pass starts from the defaults and not from what the pass before has read.
        show_set_defaults();
        // This and the port are declared before the record, which keeps references to both.
        char show[160] = "";
        NetPort port = {};
        HandRecord r("T,");
        r.has_interfaces = has_interfaces;
        r.text(show);
        list_setup_up_to_the_web_server(r);
        list_setup_up_to_the_devices(r, port);
        list_setup_up_to_the_decks(r);
        list_setup_to_its_end(r);

        begin_record(r.whole());
        setup_load_mask = SETUP_ALL;
        setup_read(nullptr, show, 1, 0);
        // The next line goes through this pointer, so the test has to stop here when no port was
        // read.
        ASSERT_NE(tnet_device_table[0].ports, nullptr);
        port = tnet_device_table[0].ports[0];
        r.expectAllArrived();
    }
}

TEST(FieldOrder, OfACueStack)
{
    EmptyPatch patch;
    // The step's cue has to exist, or the reader would store 0 in its place.
    cue_table[9] = alloc_scene(9, 0, 0);
    // The stack doesn't exist until the record has been read, so the checks are bound to this
    // object and to step, and both are filled from it afterwards. Assigning to them leaves their
    // addresses as they are, so the references and the pointer times stay good.
    CueStack s = {};
    StackStep step = {};
    const uint16_t *times = s.chase.times;
    HandRecord r("C,7,");
    r.text(s.name);
    r.raw("0,3,");
    r.hex(s.options, s.chase.period);
    r.raw("0,");
    // Named one by one, so the test states the file's order without relying on that of the
    // indices.
    r.hex(times[TIME_FADE_HTP_IN], times[TIME_FADE_HTP_OUT], times[TIME_FADE_POSITION],
          times[TIME_FADE_COLOUR], times[TIME_FADE_BEAM], times[TIME_DELAY_HTP_IN], times[TIME_DELAY_HTP_OUT],
          times[TIME_DELAY_POSITION], times[TIME_DELAY_COLOUR], times[TIME_DELAY_BEAM]);
    r.each(s.chase.words);
    r.hex(s.chase.word5);

    // Only the first of the three steps is looked at.
    const std::string other_texts = "\"\",\"\",\"\",\"\",";
    // Links have to stay within the three steps, 0 to 2, so a counted value can't be used; 1 and 2
    // differ and would show a swap.
    r.fixed(step.links[0], 1);
    r.fixed(step.links[1], 2);
    r.fixed(step.cue, 9);
    r.hex(step.chase_time, step.settings);
    r.decimal(step.number);
    r.text(step.name);
    // The first fourteen fields are the other two steps, seven each. Their numbers 2000 and 3000
    // lie above the counted number of the first step.
    r.raw("0,0,0,0,0,2000,\"\",0,0,0,0,0,3000,\"\",1,");
    // Texts aren't stored with their step. Two for each of the three steps come here and the other
    // two further down, so the four empty ones belong to the second and third step.
    r.text(step.texts[0], step.texts[1]);
    r.raw(other_texts);
    r.hex(s.timecode_settings);
    r.each(s.timecode_words);
    r.hex(step.timecode);
    // The timecodes of the second and third step.
    r.raw("0,0,");
    r.hex(s.word11, s.icon, s.rate, s.fx_rate, s.extra_options, s.change_count, s.more_options, s.group);
    r.raw("1,");
    r.text(step.texts[2], step.texts[3]);
    r.raw(other_texts);
    r.hex(s.audio_channel, s.audio_level);
    // The number of macro fields that follow, 10 in hex.
    r.raw("a,");
    r.each(s.macros);
    r.hex(s.colour_tag, s.chase_flags);
    r.decimal(s.audio_start);
    r.text(s.audio_file);
    r.hex(s.control_type, s.control_parameters[0], s.control_parameters[1], s.encoder_mode, s.timecode_offset,
          s.loop_in, s.loop_out);
    r.text(s.audio_uuid);
    r.hex(s.beat_loop, s.speed_master, s.word33, s.word34, s.word35, s.word36, s.word37, s.word38);

    begin_record(r.whole());
    // The flag 0 is enough, as the empty patch has no stack 7 that would have to be replaced.
    ASSERT_EQ(show_read_cue_stack(nullptr, 0), 1);
    s = *stack_table[7];
    step = s.steps[0];
    r.expectAllArrived();
}

} // namespace
