// What the 'T' record holds up to where the light reader stops. Each field says to which part of the set-up
// it belongs, and what becomes of values that no longer count.
#pragma once

#include "engine/foundation/host/host.h"
#include "engine/services/media_servers.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/records/setup_universes.h"

// Groups of fields besides the SetupGroup values.
constexpr uint32_t SETUP_WHOLE = 0x10000; // taken whenever the whole record is read
// Lies above the 0x7FF of SETUP_ALL, so no load mask can switch it on: setup_read cuts the mask
// down before use. Only setup_read_status_light asks for this bit.
constexpr uint32_t SETUP_LIGHT = 0x20000; // taken by the light reader
// Added by setup_read only when its caller wants the calibration applied; otherwise
// calibration_words keep their values.
constexpr uint32_t SETUP_CALIBRATION = 0x40000;

// Values that are needed only while the record is read.
struct SetupRun {
    // The groups matter only to the universe choice here. The writer passes 0.
    explicit SetupRun(uint32_t groups) : universes(groups) {}

    UniverseChoice universes;
    // Both counts start at the full size of their tables, which is what the writer puts out. When
    // reading, the number in the file replaces them before the list is walked.
    uint16_t wings = SETUP_WINGS_MAX;
    uint16_t positions = std::size(console_setup.positions);
    // Zero means that there is no such word, and setup_read then leaves the positions alone.
    uint16_t old_execute_word = 0;
    bool append_media = false;
};

// Levels from 1 to 126 stay. Both ends fall back, so 0 and 127 each become CALIBRATION_LEVEL.
inline uint16_t calibration_in_range(uint16_t level)
{
    return level >= 1 && level <= 126 ? level : CALIBRATION_LEVEL;
}

uint16_t reduced_rate_from_file(uint16_t stored);
void set_show_path(const char *stored);
void take_media_server(const MediaServerEntry &stored, int index, bool append);

// A signed number that is held in 16 bits.
template <typename Fields, typename T> void signed_field(Fields &fields, T &value)
{
    // The cast brings back the sign: 0xFFFE held in an unsigned field goes through the file as -2,
    // not 65534, and the cast below turns -2 into 0xFFFE again.
    int32_t number = int16_t(value);
    fields.number(number);
    value = T(number);
}

// A call of in() sets the groups for the fields after it, until the next call. With two groups
// joined, as here, the full reader and the light reader can each take the field.
template <typename Fields> void setup_address_fields(Fields &fields, UniverseChoice &universes)
{
    fields.line_end();
    fields.in(SETUP_NETWORK | SETUP_LIGHT);
    fields.hex(option_ip);
    fields.unused(4);
    fields.hex(option_subnet_mask);
    fields.in(SETUP_NETWORK);
    fields.text(console_setup.network_text);
    // Goes into the universe choice and not into an option, because it serves only while this
    // record is read.
    fields.hex(universes.old_subnet);
    fields.line_end();
}

template <typename Fields> void setup_wing_fields(Fields &fields, SetupRun &run)
{
    fields.in(SETUP_CONSOLE | SETUP_LIGHT);
    fields.hex(option_colour_scheme);
    // Narrowed before the test below, so that the light reader keeps the scheme as the file has it
    // and doesn't call host_setup_loaded.
    fields.in(SETUP_CONSOLE);
    if (Fields::reading && fields.taking()) {
        option_colour_scheme = 3; // the only colour scheme left
        host_setup_loaded();
    }
    // The count is read whatever groups are wanted. Without it, the entries of an unwanted wing
    // list could not be passed over, and the later fields would be read from the wrong place.
    fields.in(EVERY_GROUP);
    fields.hex(run.wings);
    fields.line_end();
    fields.in(SETUP_WINGS);
    list_fields(fields, run.wings, wing_table, [&](auto &wing) {
        constexpr uint32_t live = 0x4000;
        constexpr uint32_t none = 8;
        // Drops the live bit, and puts 8 where nothing else is left: 0x4001 becomes 1, while
        // 0x4000 and 0 both become 8.
        fields.mended(wing.flags, [](uint32_t flags) { return flags & ~live ? flags & ~live : none; });
        for (auto &word : wing.words_2)
            fields.hex(word, 4);
        for (auto &word : wing.words_4)
            fields.hex(word);
        fields.text(wing.name);
        fields.line_end();
    });
}

// Must come after setup_wing_fields, since the list of levels has no count of its own and uses
// run.wings.
template <typename Fields> void setup_panel_fields(Fields &fields, const SetupRun &run)
{
    fields.in(SETUP_PANEL);
    fields.mended(option_touch_screen, [](uint32_t kind) { return kind > 1 ? 0 : kind; });
    fields.words(option_encoders, option_faulty_faders);
    fields.in(SETUP_CONSOLE);
    fields.hex(option_keyboard_mode);
    fields.in(SETUP_HARDWARE);
    fields.hex(option_wings);
    fields.line_end();
    fields.in(SETUP_WINGS);
    list_fields(fields, run.wings, wing_levels,
                [&](uint16_t &level) { fields.mended(level, calibration_in_range); });
    fields.line_end();
}

template <typename Fields> void setup_output_fields(Fields &fields)
{
    fields.in(SETUP_MEDIA_SERVERS | SETUP_LIGHT);
    fields.text(console_setup.media_text);
    fields.text(option_media_text_2);
    fields.in(SETUP_PANEL);
    fields.mended(option_reduced_rate, reduced_rate_from_file);
    fields.in(SETUP_POSITIONS);
    fields.hex(console_setup.position_group);
    fields.in(SETUP_LIGHT);
    // Taken by the light reader alone, as setup_read never asks for SETUP_LIGHT. A stored 3
    // becomes 8, and too large a count becomes MAX_UNIVERSES.
    fields.mended(setup_universe_count, [](int count) { return std::clamp(count, 8, MAX_UNIVERSES); });
    fields.unused(8);
    fields.line_end();
}

template <typename Fields> void setup_interface_fields(Fields &fields)
{
    // Bits outside this mask are dropped from the stored protocol: 0x63 becomes 0x61.
    constexpr uint16_t serial_protocols = 0xFE61;
    fields.line_end();
    fields.in(SETUP_HARDWARE);
    fields.words(option_serial_com_port, option_remote_trigger_type, option_remote_trigger_action);
    fields.in(SETUP_TIMECODE);
    fields.words(timecode_mode, option_timecode_continue_frames);
    fields.in(SETUP_HARDWARE);
    fields.words(option_audio_input, option_audio_max_level);
    fields.line_end();
    fields.words(option_serial_baud_rate, option_serial_parity, option_serial_data_bits,
                 option_serial_stop_bits);
    fields.line_end();
    fields.mended(option_serial_protocol, [](int protocol) { return protocol & serial_protocols; });
    fields.in(SETUP_PANEL);
    fields.hex(option_encoder_damping);
    fields.in(SETUP_NETWORK);
    fields.hex(option_remote_protocol);
    fields.line_end();

    fields.in(SETUP_CONSOLE);
    fields.hex(option_run_in_execute);
    fields.text(console_setup.execute_text);
    fields.line_end();
    fields.in(SETUP_SYNC);
    fields.hex(option_show_sync_type);
    fields.line_end();
}

template <typename Fields> void media_server_fields(Fields &fields, MediaServerEntry &server)
{
    fields.text(server.name);
    fields.words(server.flags, server.first_head, server.type, server.sub_type, server.address,
                 server.layer_count);
    fields.text(server.texts[0], 140);
    fields.text(server.texts[1], 140);
    fields.text(server.short_texts[0]);
    fields.text(server.short_texts[1]);
    fields.line_end();
}

// Every entry is parsed into a local copy, even if the servers aren't wanted, so that the reader
// ends up behind the list. Only wanted entries go on to take_media_server.
template <typename Fields> void setup_media_server_fields(Fields &fields, bool append)
{
    fields.in(SETUP_MEDIA_SERVERS);
    // Has to be asked before the switch to EVERY_GROUP, after which the answer would no longer be
    // about media servers.
    const bool wanted = fields.taking();
    fields.in(EVERY_GROUP);
    uint16_t count = MEDIA_SERVERS;
    fields.hex(count);
    fields.line_end();
    // The count comes from the file and may exceed the table; take_media_server drops places
    // beyond its end.
    for (int i = 0; i < count && fields.more(); ++i) {
        // Cleared for each entry, so that a field missing from one server isn't filled with the
        // value of the server before.
        MediaServerEntry server = {};
        if constexpr (!Fields::reading)
            server = media_server_copy(i);
        media_server_fields(fields, server);
        if (Fields::reading && wanted)
            take_media_server(server, i, append);
    }
}

template <typename Fields> void setup_place_fields(Fields &fields, SetupRun &run)
{
    fields.in(SETUP_PANEL);
    fields.words(option_ltp_activate_level, option_fader_hysteresis);
    fields.in(SETUP_SYNC);
    // The word keeps its place in the record, but its stored value is replaced by 0.
    fields.mended(console_setup.remote_link_word, [](int) { return 0; });
    fields.hex(console_setup.remote_link_address);
    fields.in(SETUP_CONSOLE);
    fields.hex_or(option_icon_size, 1);
    fields.line_end();
    // A local value, so the writer puts 31 whatever setup_console_type holds. Reading needs no
    // taking() test before the assignment, because both readers ask for one of the two groups.
    uint16_t console_type = 31;
    fields.in(SETUP_WHOLE | SETUP_LIGHT);
    fields.hex(console_type);
    if (Fields::reading)
        setup_console_type = console_type;
    fields.in(SETUP_CONSOLE | SETUP_LIGHT);
    fields.hex(option_country);
    fields.line_end();

    fields.unused(4);
    fields.in(EVERY_GROUP);
    // Read for every group for the same reason as the number of wings.
    fields.hex(run.positions);
    fields.line_end();
    fields.in(SETUP_POSITIONS);
    list_fields(fields, run.positions, console_setup.positions, [&](SetupPosition &position) {
        signed_field(fields, position.x);
        signed_field(fields, position.y);
        // Only the first three of a position's five words are in this list; apply_old_execute_word
        // works on the other two.
        fields.words(position.words[0], position.words[1], position.words[2]);
        fields.line_end();
    });
}

template <typename Fields> void setup_remote_fields(Fields &fields)
{
    fields.in(SETUP_TIMECODE);
    fields.words(option_timecode_generation, option_timecode_decode, option_midi_in_type,
                 option_midi_out_type, option_midi_out_chan, option_midi_in_chan);
    fields.line_end();
    fields.in(SETUP_SYNC);
    fields.hex(option_remote_control);
    fields.in(SETUP_CONSOLE);
    // The path is read into a copy, because set_show_path may reject it and because
    // show_folder_name must stay as it is when the console group isn't taken.
    char path[sizeof show_folder_name];
    memcpy(path, show_folder_name, sizeof path);
    fields.text(path);
    if (Fields::reading && fields.taking())
        set_show_path(path);
    fields.line_end();
    fields.in(SETUP_NETWORK);
    fields.hex(option_net_host);
    fields.in(SETUP_WINGS);
    fields.hex(console_setup.wing_group);
    // The last field for the light reader, which stops after setup_first_fields.
    fields.in(SETUP_PANEL | SETUP_LIGHT);
    fields.hex(log_options);
}

// One template serves reading and writing, so the order of these calls is the order in the file.
// Moving, adding or removing a field here changes both directions at once and makes existing shows
// unreadable from that point on.
template <typename Fields> void setup_first_fields(Fields &fields, SetupRun &run)
{
    fields.in(SETUP_CALIBRATION);
    for (uint16_t &word : calibration_words)
        fields.hex(word);
    // Taken by every setup_read whatever the load mask says, but not by the light reader.
    fields.in(SETUP_WHOLE);
    fields.text(stick_path);
    fields.line_end();
    fields.in(SETUP_CONSOLE);
    fields.mended(calibration_level, calibration_in_range);
    universe_flags_fields(fields, run.universes);
    setup_address_fields(fields, run.universes);
    setup_wing_fields(fields, run);
    setup_panel_fields(fields, run);
    setup_output_fields(fields);
    universe_net_fields(fields, run.universes);
    setup_interface_fields(fields);
    setup_media_server_fields(fields, run.append_media);
    setup_place_fields(fields, run);
    setup_remote_fields(fields);
}
