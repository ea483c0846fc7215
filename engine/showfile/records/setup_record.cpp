/*
 * Reads and writes the set-up record and the identity record of a show. Both directions run
 * through the same field templates, with a reader or a writer object deciding what happens to each
 * field. A full read takes the groups chosen by setup_load_mask, then converts what older versions
 * stored differently and adapts the networks. The light read stops after the first half and does
 * none of this finishing work. Most conversions depend on show_file_version, which must be set
 * before a record is read.
 */
#include "engine/showfile/records/setup_record.h"

#include <QUuid>
#include <ctime>

#include "engine/dmxnet/net_switch.h"
#include "engine/foundation/files/paths.h"
#include "engine/show/settings/data_dir.h"
#include "engine/showfile/records/setup_fields.h"
#include "engine/showfile/safe/secrets.h"

// While this is zero, setup_read still takes the SETUP_WHOLE fields, and the calibration if asked
// to.
uint32_t setup_load_mask;
bool setup_had_secrets;
bool setup_is_foreign;

// ---- Converting stored values ---- -----------------------------------------------------------------------

uint16_t reduced_rate_from_file(uint16_t stored)
{
    constexpr uint16_t changes_only = 0x100;
    // Has to come before the switch, which would turn 0 into 4. The 276 is 20 with the
    // changes_only bit: 256 + 20.
    if (show_file_version < FV_KESTO_DMX_CHANGES && !stored)
        return 276;
    if (show_file_version >= 153)
        return stored;
    // For files before 153. The small codes 0 to 2 are replaced outright, and the listed rates
    // gain the changes_only bit, so 16 becomes 272. Other values pass unchanged.
    switch (stored) {
    case 0:
        return 4;
    case 1:
        return 277;
    case 2:
        return 278;
    case 16:
    case 20:
    case 52:
    case 84:
    case 148:
        return stored | changes_only;
    default:
        return stored;
    }
}

// Keeps a stored path only if it is found from the data directory; otherwise the default path is
// used, or "show" if that is empty. `stored` must not point to show_folder_name, since snprintf
// can't copy between overlapping buffers.
void set_show_path(const char *stored)
{
    const bool exists = stored[0] && path_exists_or_resource(datadir_file_path(QString::fromUtf8(stored)));
    const char *path = exists ? stored : default_show_path[0] ? default_show_path : "show";
    snprintf(show_folder_name, sizeof show_folder_name, "%s", path);
}

// Looks at type and layer count only, so an entry with just a name or an address counts as free.
static bool is_free(const MediaServerEntry &server)
{
    return !server.type && !server.layer_count;
}

// Without append, the entry replaces whatever is at its index, even if it is free itself. With
// append, free entries are skipped.
void take_media_server(const MediaServerEntry &stored, int index, bool append)
{
    // These flags describe a running exchange with the server, which doesn't continue after
    // loading.
    constexpr uint32_t live =
        MEDIA_REQUEST_IN_PROGRESS | MEDIA_REQUEST_SENT | MEDIA_HAS_PREVIEW | MEDIA_STATUS_RECEIVED;
    if (append) {
        if (is_free(stored))
            return;
        // An appended server goes behind the last one, so that the others keep their places.
        index = MEDIA_SERVERS;
        // Searches from the end, so gaps stay: with places 0 and 3 in use, the new server gets 4.
        // If the last place is in use, the index stays at MEDIA_SERVERS and the entry is dropped
        // below.
        while (index > 0 && is_free(media_server_copy(index - 1)))
            --index;
    }
    if (index >= MEDIA_SERVERS)
        return;
    MediaServerEntry entry = stored;
    entry.flags &= ~live;
    media_server_store(index, entry);
}

// An end that has passed gives 0. One still ahead is kept and, as a side effect, sets
// option_screen_save to disabled.
uint32_t screen_save_end_from_file(uint32_t stored)
{
    constexpr uint16_t disabled = 1;
    // Compared in 64 bits, so that stored times above the signed 32-bit range don't turn negative.
    if (int64_t(stored) < time(nullptr))
        return 0;
    option_screen_save = disabled;
    return stored;
}

// ---- After reading ---------------------------------------------------------------------------------------

// Up to version 107, one word said what the execute window shows.
static void apply_old_execute_word(uint16_t word)
{
    // Words up to 0x8000 are taken as they are. From 0x8001 they index the table: 0x8001 gives 10,
    // 0x8006 gives 20, and anything higher is ignored. A target word that is already set wins over
    // the old one.
    constexpr uint16_t first_special = 0x8001;
    constexpr uint16_t specials[] = {10, 12, 14, 16, 18, 20};
    uint16_t(&words)[5] = console_setup.positions[1].words;
    if (word <= 0x8000) {
        if (!words[4])
            words[4] = word;
    } else if (word - first_special < int(std::size(specials)) && !words[3]) {
        words[3] = specials[word - first_special];
    }
}

// Up to version 151, the interfaces were set by the options.
static void set_interfaces_by_options()
{
    constexpr uint32_t all_services = 0x3FF000;
    constexpr uint32_t control_services = 0x10000;
    // All services except the bit 0x40000.
    constexpr uint32_t usual_services = 0x3BF000;
    constexpr uint32_t control_net_on = 0x8000 | NIF_HAS_DMX;
    uint32_t &control = net_iface_table[NET_IFACE_CONTROL].flags;
    if (option_ip)
        net_iface_table[NET_IFACE_PRIMARY].flags |= usual_services | NIF_HAS_DMX;
    // Mode 2 counts even without an address. The other modes need one, and mode 1 switches nothing
    // on.
    if (option_control_net_mode == 2)
        control |= control_net_on | NIF_NET_MODE_2;
    else if (option_control_net_ip && option_control_net_mode != 1)
        control |= option_control_net_mode == 4 ? control_net_on | NIF_NET_MODE_4 : control_net_on;
    if (option_wireless_ip)
        net_iface_table[NET_IFACE_WIRELESS].flags |= NIF_HAS_DMX;

    // Must follow the mode above: 0x8000 from control_net_on lies within all_services, so setting
    // 1 takes it away again.
    if (option_control_net_firewall == 2)
        control |= usual_services;
    else if (option_control_net_firewall == 0)
        control |= control_services;
    else if (option_control_net_firewall == 1)
        control &= ~all_services;
}

static void finish_network()
{
    if (show_file_version < 152)
        set_interfaces_by_options();
    if (!setup_is_foreign)
        net_switch_detect();
    host_universes_changed();
    if (show_file_version < FV_KESTO_RDM_CABLE_INDEX && !option_network_switch)
        option_network_switch = 1;
}

int setup_read(FILE *file, char *show_name, int apply_calibration, int append_media)
{
    // The mask is cut to the known groups, so a caller can't ask for the light or calibration
    // fields through it.
    const uint32_t groups = (setup_load_mask & (SETUP_ALL | SETUP_MERGE_UNIVERSES)) | SETUP_WHOLE |
                            (apply_calibration ? SETUP_CALIBRATION : 0);
    ChosenReader fields(file, groups);
    SetupRun run(groups);
    run.append_media = append_media;
    rf_read_text(file, show_name, PATH_FIELD_SIZE);
    setup_first_fields(fields, run);
    setup_last_fields(fields, run);
    // Added up over several reads, which is why the caller has to clear it.
    setup_had_secrets |= fields.had_secrets;
    secrets_load();

    option_console_mode = 0;
    if (show_file_version < FV_KESTO_NUM_BOXS_PER_MONITOR && run.old_execute_word)
        apply_old_execute_word(run.old_execute_word);
    // If the network wasn't taken, the interfaces still belong to this machine and must not be
    // changed to suit the file's version.
    if (groups & SETUP_NETWORK)
        finish_network();
    return 1;
}

// Reads with SETUP_LIGHT alone, so media servers are parsed but not stored. The file is left in
// the middle of the record.
int setup_read_status_light(FILE *file)
{
    ChosenReader fields(file, SETUP_LIGHT);
    SetupRun run(SETUP_LIGHT);
    fields.skip(); // the show
    setup_first_fields(fields, run);
    return 1;
}

// ---- Writing ---------------------------------------------------------------------------------------------

static uint32_t control_net_mode()
{
    // The way back from set_interfaces_by_options: the mode is worked out from the interface
    // flags, with mode 2 before mode 4.
    const uint32_t flags = net_iface_table[NET_IFACE_CONTROL].flags;
    if (!(flags & NIF_HAS_DMX))
        return 1; // disabled
    return flags & NIF_NET_MODE_2 ? 2 : flags & NIF_NET_MODE_4 ? 4 : 0;
}

int setup_write(FILE *file, const char *show_name)
{
    // Refreshed before the fields are written, since the flags may have changed since the option
    // was read.
    option_control_net_mode = control_net_mode();
    if (!setup_is_foreign)
        secrets_save();
    rf_scrambled_out = false;
    ChosenWriter fields(file);
    // Wings and positions keep their full table sizes here; only the universe count is set to what
    // is in use.
    SetupRun run(0);
    run.universes.count = uint16_t(universes_in_use());
    fields.put("T,");
    fields.text_block(show_name);
    setup_first_fields(fields, run);
    setup_last_fields(fields, run);
    fields.end_record();
    return 1;
}

// ---- The identity ----------------------------------------------------------------------------------------

int show_read_uuid(FILE *file)
{
    ChosenReader fields(file, EVERY_GROUP);
    for (uint32_t &word : identity_words)
        fields.hex(word);
    char text[48] = "";
    if (fields.since(FV_KESTO_VENDREL_UUID))
        fields.text(text);
    // Without a stored text, as in older files, identity_uuid keeps its earlier value.
    if (text[0])
        identity_uuid = QUuid(QString::fromLatin1(text));
    return 1;
}

int show_write_uuid(FILE *file)
{
    rf_scrambled_out = false;
    FieldWriter fields(file);
    fields.put("E1,");
    for (uint32_t word : identity_words)
        fields.hex(word);
    // QUuid's text with braces has 38 characters and so fits the 48 bytes that show_read_uuid
    // provides.
    fields.text_block(identity_uuid.toByteArray().constData());
    fields.end_record_at_field();
    return 1;
}
