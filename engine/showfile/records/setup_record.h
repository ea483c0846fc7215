// The 'T' record, the console's set-up, and the 'E1' record, the identity of the show and of a media server.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>

// Which parts of a set-up are taken when it is read. The rest keeps its values.
enum SetupGroup : uint32_t {
    SETUP_UNIVERSES = 0x1,
    SETUP_WINGS = 0x2,
    SETUP_POSITIONS = 0x4,
    SETUP_CONSOLE = 0x8,
    SETUP_NETWORK = 0x10,
    SETUP_MEDIA_SERVERS = 0x20,
    SETUP_TIMECODE = 0x40,
    SETUP_HARDWARE = 0x80,
    SETUP_SYNC = 0x100,
    SETUP_PANEL = 0x200,
    SETUP_DEVICES = 0x400,
    SETUP_ALL = 0x7FF,
    // Without SETUP_UNIVERSES: takes only the addresses of universes that send.
    SETUP_MERGE_UNIVERSES = 0x80000000,
};
extern uint32_t setup_load_mask;
// Set by setup_read when the record held passwords or keys, as old ones do. The caller clears it.
extern bool setup_had_secrets;
// For tools that look into shows and copy them: the set-up stays as the file has it, and its passwords don't
// replace those that are stored here. Otherwise the networks are adapted to this machine.
extern bool setup_is_foreign;

// `show_name` holds 160 bytes and gets the show that the set-up names.
int setup_read(FILE *file, char *show_name, int apply_calibration, int append_media);
int setup_read_status_light(FILE *file);
int setup_write(FILE *file, const char *show_name);

int show_read_uuid(FILE *file);
int show_write_uuid(FILE *file);
