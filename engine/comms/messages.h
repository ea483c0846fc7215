#pragma once
// Messages between consoles. TCP carries the links, UDP the announcements, whose words are scrambled.
// Everything is little-endian. A message whose count, text or size passes its own end is dropped.

#include <cstdint>

constexpr int COMMS_TCP_PORT = 4911;
constexpr int COMMS_UDP_PORT = 4910;

// "TORK", version, bits 16 to 23 of the length, length of the whole message, type.
constexpr int COMMS_HEADER_SIZE = 10;
constexpr int COMMS_TYPE_AT = 8;
constexpr uint8_t COMMS_VERSION = 27;
constexpr uint8_t COMMS_LONG_VERSION = 7; // older versions have no third byte of the length

// The types of messages, each with its fields as "offset name (bits)".
// clang-format off
enum CommsType : uint16_t {
    COMMS_HELLO = 1,            // 10 flags (16), 12 show_identity (32; older ones end before it)
    COMMS_CHANNEL_REQUEST = 2,  // 10 count (16), 12 first channel (16)
    COMMS_CHANNEL_DATA = 3,     // 10 count (16), 12 first channel (16), 16 output words (32 each)
    COMMS_ANNOUNCE = 4,         // 10 announcement record; UDP only
    COMMS_LINK_STATUS = 6,      // 10 flags of the sender (16), COMMS_PEER_*
    COMMS_MEDIA_SERVERS = 27,   // 10 count (16), then each one's IPv4 and name with its zero
    COMMS_SYNC_DATA = 29,       // 10 SyncFlag (16), 12 id (32), 16 change count (32), 20 id (16),
                                // 22 show format (16), 24 id (32), 36 records, 3 zeros
    COMMS_TAKEN_BACK = 30,      // 10 flags (16), 12 value (32)
    COMMS_CHANGE_COUNTS = 31,   // 10 SyncFlag (16), 12 SyncKind (16), 14 count (16), 16 first id (32),
                                // 20 change counts (32 each), or that of the patch
    COMMS_SYNC_REMOVE = 32,     // 10 SyncFlag (16), 12 SyncKind (16), 14 id (16), 20 change count (32), 24 id (32)
    COMMS_VIEW_STATE = 35,      // 12 vis_projection (32), 40 vis_view_flags (16), 42 vis_source (16)
    COMMS_UNIVERSES = 36,       // 10 count (16), then for each its output's kind (8), 0 (8), port address (16)
    COMMS_SNAPSHOT = 37,        // 12 icon id (32), 16 options (16)
    COMMS_FILE_CHANGED = 38,    // 12 icon id (32)
    COMMS_HEAD_SELECT = 39,     // 12 first channel (32), 16 HeadSelectOperation (32)
    COMMS_SELECTION = 40,       // 10 count (16), 12 first channels (32 each)
    COMMS_HEAD_LIST = 41,       // 10 count (16), then for each its channel (24) and level (8)
    COMMS_ITEM_MOVE = 42,       // 10 ItemMoveFlag (16), 12 item id (32), 16 x, y, z (floats)
    COMMS_FOCUS_LINE = 44,      // 10 flags (16), 12 active (32), 16 x, y, z, y and z rotation, length (floats)
    COMMS_PROGRAMMER = 45,      // 12 the body of a cue record with its zero; nothing asks for it
    COMMS_BULK = 50,            // 10 CommsBulkFlag (16)
    COMMS_TEST = 51,            // 12 words (32 each) that count up from 0
    COMMS_SAVE_SHOW = 53,       // 10 flags (16), 16 file name with its zero
    COMMS_REMOTE_COMMAND = 54,  // 10 flags (16), 12 kind (16), 16 six values (32 each), 40 id (32), 44 two texts
    COMMS_ROUTED = 57,          // 12 source IPv4, 16 destination IPv4, 20 a whole message of another type
    COMMS_USER_SETTINGS = 58,   // 12 user (32), 16 flags (32)
    COMMS_CHANNEL_LIST = 59,    // 10 count (16), 12 channels (32 each)
    COMMS_UNDO_STEP = 60,       // 16 flags (16), 20 kind (32), 24 number (32), 28 text (200 bytes)
    COMMS_OWNER_REQUEST = 61,   // 12 owner number (32)
    COMMS_CHANNEL_VALUES = 62,  // 10 count (16), 12 channel and output word (32 each)
    COMMS_USER_FLAGS = 63,      // 12 user (32), 16 flags (32)
};
// clang-format on

constexpr uint16_t COMMS_HELLO_REPLY = 0x1;

enum CommsBulkFlag : uint16_t { COMMS_BULK_BEGIN = 0x1, COMMS_BULK_END = 0x2 };

enum ItemMoveFlag : uint16_t {
    ITEM_MOVE_TURN = 0x1,
    ITEM_MOVE_CHILDREN = 0x2,
    ITEM_MOVE_SECOND = 0x4, // has no effect here, but is passed on
};

enum HeadSelectOperation {
    HEAD_SELECT_TOGGLE = 1,
    HEAD_SELECT = 2, // replaces the selection, unless the console's own rules keep it
    HEAD_SELECT_ADD = 3,
    HEAD_SELECT_REMOVE = 4,
    HEAD_SELECT_CLEAR = 5,
    HEAD_SELECT_ONLY = 6,
};

constexpr int COMMS_SYNC_RECORDS_AT = 36;
constexpr int COMMS_SYNC_OVERHEAD = 39;
constexpr int COMMS_ROUTED_AT = 20;

// Fills in the header; `length` counts it.
void comms_put_header(uint8_t *message, int type, int length);
// The whole length that the header at `message` names, 0 when there is no header.
int comms_message_length(const uint8_t *message);
