// The media servers that the console knows, and what they call the values of their layers' channels.
#pragma once

#include <QImage>
#include <cstdint>
#include <mutex>

struct Bitmap;
struct PersonRange;

constexpr int MEDIA_SERVERS = 50;

enum MediaServerFlag : uint32_t {
    MEDIA_ENABLED = 0x1,
    MEDIA_REQUEST_IN_PROGRESS = 0x2,
    MEDIA_REQUEST_WANTED = 0x4,
    MEDIA_REQUEST_SENT = 0x8,
    MEDIA_HAS_PREVIEW = 0x10,
    MEDIA_MAY_REFRESH = 0x20,
    MEDIA_STATUS_RECEIVED = 0x100,
    MEDIA_NO_POSITIONS = 0x400, // an LED processor whose receivers stay where they are
};

struct MediaServerEntry {
    char name[16];
    uint32_t flags;      // MediaServerFlag
    uint32_t first_head; // number of the first layer's head
    uint16_t type;       // 0 = a free entry, when it has no layers either
    uint16_t sub_type;
    uint32_t address; // IPv4, first octet in the lowest byte
    uint16_t layer_count;
    char texts[2][160];
    char short_texts[2][16];
    // Not stored
    uint16_t number = 0;           // its place in the table
    uint32_t layer_heads[32] = {}; // the first channel of each, 0 = none
    uint32_t dmx_protocol = 0;     // where its first layer listens: output bits of UniverseFlags
    uint32_t dmx_port_address = 0;
    uint32_t dmx_channel = 0;
    uint32_t new_preview = 0;
    Bitmap *preview = nullptr; // its own, under media_preview_lock
};
extern MediaServerEntry media_servers[MEDIA_SERVERS];
extern std::mutex media_preview_lock;

// The banks or images behind the values of a media head's channel, as ranges. Null when the head is no layer
// of a media server. With `request` the server is asked for their pictures.
const PersonRange *media_value_label(int index, int *count, int request, int value);

// Asks a server (from 0) for a picture: that of a layer, or of its output for layer 0xffff. Gives the one
// that came last, or a null image. Any thread may call it.
QImage media_entry_update(int server, int layer, int value);

// Where the thumbnails of a server lie, in PATH_FIELD_SIZE characters; 0 when it has no such folder.
int media_thumb_dir(int server, char *path);
const char *media_thumb_slot(int code); // the thumbnail behind a range's icon code, empty when there is none

// Takes the first free entry; 0 when there is none.
int media_server_add(int type, const char *name, uint32_t address, int layer_count, uint32_t first_head,
                     uint32_t flags, int sub_type);

// Marks the heads that are layers of a media server.
void media_mark_heads();

void media_servers_reset(); // forgets them all

void media_task_tick();    // every tick: the talk with the servers, on the "Media" thread
void media_request_task(); // at the next tick, not only every second
