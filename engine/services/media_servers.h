// The media servers that the console knows, and what they call the values of their layers' channels.
//
// The engine's thread owns the table. The "Media" thread and the renderer use it under media_preview_lock,
// so whoever changes an entry takes that lock. The calls here take it themselves. Servers count from 0.
#pragma once

#include <QImage>
#include <cstdint>
#include <mutex>

#include "engine/show/edits/links.h"

struct Bitmap;
struct PersonRange;
class MediaThreadWorker;

constexpr int MEDIA_SERVERS = 50;
constexpr int MEDIA_LAYERS = 32;
constexpr int MEDIA_OUTPUT = -1; // in place of a layer: all of them together

enum MediaServerType : uint16_t {
    MEDIA_TYPE_MSEX = 5,
    MEDIA_TYPE_MSEX_2 = 8,
    MEDIA_TYPE_NO_PICTURES = 11,
    MEDIA_TYPE_VENDREL = 12,
    MEDIA_TYPE_ONE_OUTPUT = 13, // of a server with several: their entries have the same address
    MEDIA_TYPE_VENDREL_QUICK = 14,
    MEDIA_TYPE_ON_DEMAND = 16, // a server whose pictures are fetched only when somebody asks for them
};

enum MediaServerFlag : uint32_t {
    MEDIA_ENABLED = 0x1,
    MEDIA_REQUEST_IN_PROGRESS = 0x2,
    MEDIA_REQUEST_WANTED = 0x4, // live pictures
    MEDIA_REQUEST_SENT = 0x8,
    MEDIA_HAS_PREVIEW = 0x10,
    MEDIA_MAY_REFRESH = 0x20,
    MEDIA_ARKAOS_LAYERS = 0x40,
    MEDIA_REFRESH_REQUESTED = 0x80,
    MEDIA_STATUS_RECEIVED = 0x100,
    MEDIA_JPEG_FRAMES = 0x200,
    MEDIA_NO_POSITIONS = 0x400, // an LED processor whose receivers stay where they are
};

constexpr int MEDIA_BANK_NONE = -1;
constexpr int MEDIA_BANK_ALL = -2; // all thumbnails are to be fetched anew

constexpr int MEDIA_PREVIEW_MIN = 100; // pixels, across and down
constexpr int MEDIA_PREVIEW_MAX = 200;

struct MediaLayerEntry {
    uint16_t thumbnail_flags = 0;
    Bitmap *thumbnail = nullptr; // the entry's own
    uint32_t value_a = 0;        // the position in the medium, by MSEX
    uint32_t value_b = 0;        // the length of the medium, by MSEX
};

struct MediaServerStatus {
    uint16_t word = 0;
    uint8_t bytes[2] = {};
    uint32_t value = 0;
    uint64_t long_value = 0;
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
    uint16_t number = 0;           // the entry's place in the table
    uint32_t layer_heads[32] = {}; // first channels of the layers' heads, 0 = none
    uint32_t dmx_protocol = 0;     // where its first layer listens: output bits of UniverseFlags
    uint32_t dmx_port_address = 0;
    uint32_t dmx_channel = 0;
    uint32_t new_preview = 0;
    Bitmap *preview = nullptr; // the entry's own
    uint16_t preview_valid = 0;
    uint16_t preview_width = MEDIA_PREVIEW_MIN;
    uint16_t preview_height = MEDIA_PREVIEW_MIN;
    int16_t current_bank = MEDIA_BANK_NONE;
    uint16_t thumbnail_request = 0; // bank * 256 + image
    uint64_t last_request = 0;      // engine_tick
    MediaLayerEntry layers[MEDIA_LAYERS] = {};
    MediaServerStatus status = {};

    bool has(uint32_t wanted) const { return (flags & wanted) == wanted; }
    bool is_local() const { return type == MEDIA_TYPE_VENDREL || type == MEDIA_TYPE_VENDREL_QUICK; }
};
extern MediaServerEntry media_servers[MEDIA_SERVERS];
extern std::mutex media_preview_lock;

inline bool media_server_valid(int server)
{
    return server >= 0 && server < MEDIA_SERVERS;
}

// ---- The table ----

MediaServerEntry media_server_copy(int server); // for any thread. Its pictures aren't to be touched
void media_server_store(int server, const MediaServerEntry &entry); // replaces the entry that is there
void media_servers_reset();                                         // forgets all servers

// Adds a server in the first free slot, or in the one that media_set_next_slot chose. 0 when there is none.
int media_server_add(int type, const char *name, uint32_t address, int layer_count, uint32_t first_head,
                     uint32_t flags, int sub_type);
int media_set_next_slot(int slot);
int media_last_added();

void media_clear_entry(int server);
int media_clear_entry_checked(int server);
void media_clear_by_first_head(uint32_t head_number);

int media_last_remote_server();
int media_max_layers();

int media_find_head(int index, int *server, int *layer); // by its first channel
void media_set_layer_values(int index, uint32_t a, uint32_t b);

// ---- Pictures ----

// Asks a server for a picture: that of a layer, or of its output for layer 0xffff. Gives the one that came
// last, or a null image. Any thread may call it.
QImage media_entry_update(int server, int layer, int value);

void media_set_preview_size(int server, int width, int height);
Bitmap *media_preview_buffer(int server, int layer = MEDIA_OUTPUT); // null without memory
void media_free_images(int server);
// Puts an RGBA8888 image into a bitmap of the table, which grows as needed. Hold the lock.
bool media_copy_picture(Bitmap *&bitmap, const QImage &image);

void media_delete_thumbs(int server);

// ---- Names of banks and images ----

// As media_value_label, for the console's own bitmap heads.
const PersonRange *media_value_short_label(int index, int *count);

// Offsets in the head, 0 when it has no such channel.
int media_chan_offset_a(int index);
int media_bank_chan_offset(int index);
int media_image_chan_offset(int index);

// ---- How a server is ----

// Reports whether the server answers, and may wait a second for that. 1 = the server can be reached.
int media_connect_status(int server);
void media_set_status(int server, uint8_t first, uint8_t second, uint32_t value, uint16_t word,
                      uint64_t long_value);
void media_log_get_thumb(int server);

using MediaCallback = int (*)(int, int, int, int, int, int);
void media_set_callback(MediaCallback callback);
int media_call_callback(int a, int b, int c, int d, int e, int f); // 0 without one

int media_head_query_stub(int row, int, void *record);
int media_spare_stub();

// ---- The task: the talk with the servers, on the "Media" thread ----

extern MediaThreadWorker *(*media_make_worker)(); // the program's; without it no thread is started

void media_task_tick();    // every tick
void media_request_task(); // at the next tick, not only every second
void media_start_task();
void media_task_reset();
void media_request_refresh(int server);
void media_release_request(int server);
void media_reset_thread();

// The worker tells what it does. When it is silent for 20 seconds without being idle, it is made anew.
void media_touch_activity();
void media_set_activity(int server, int state);
void media_set_idle();
