#pragma once
// Sceniva as a client of the show's media servers, by CITP/MSEX 1.0 to 1.2. A slot is an index of
// media_servers. All of it runs on the "Media" thread, which holds media_mutex for that; other threads may
// only make the calls marked so.

#include <QDeadlineTimer>
#include <array>
#include <mutex>
#include <optional>

#include "engine/citp/connection.h"
#include "engine/services/media_servers.h"
#include "sceniva/scene/msex/server_messages.h"

constexpr int MSEX_CONNECT_MS = 2000;
constexpr int MSEX_LAYER_SOURCES = 8;

enum class MsexState { UNTRIED, CONNECTED, DISCONNECTED };

// What the client knows of a server beyond its entry.
struct MsexSlot {
    CitpConnection link;
    MsexState state = MsexState::UNTRIED;
    uint32_t address = 0; // of the server that is linked or being connected
    int port = 0;
    int connecting = 0; // socket of a connection that is being made, 0 = none
    QDeadlineTimer connect_deadline;
    std::optional<uint64_t> last_attempt; // engine ticks, as all times here

    uint16_t main_source = 0;
    std::array<std::optional<uint16_t>, MSEX_LAYER_SOURCES> layer_sources;
    uint64_t main_requested = 0;
    int frames = 0;            // received in this second
    int frames_per_period = 0; // received in the last second
    uint64_t period_start = 0;

    uint8_t uuid[16] = {};
    int server_infos = 0;

    std::vector<MsexLibrary> libraries;
    std::vector<MsexElement> elements; // of the library that was listed last
    unsigned resets = 0;               // calls of msex_client_reset that have reached this slot
};

extern std::recursive_mutex media_mutex;
MsexSlot &msex_slot(int slot);
void msex_client_reset(); // forgets the libraries. From any thread, without waiting
bool msex_speaks(const MediaServerEntry &entry);
// The enabled entries for the outputs of the server at that address, in the order of its source ids.
std::vector<int> msex_output_slots(uint32_t address);

// ---- Connecting ----

// False also while the server hasn't answered within `wait_ms`: then the attempt goes on, and
// msex_connect_via_peers ends it.
bool msex_connect(int slot, int port, int wait_ms = MSEX_CONNECT_MS);
// Connects by the port that the server announces, once a second. With `fallback` it waits for the answer, and
// tries the usual ports too.
bool msex_connect_via_peers(int slot, bool fallback);
void msex_close_socket(int slot); // from any thread
void msex_auto_connect();         // gives each Vendrel that is heard an entry, and takes those that have gone

// ---- Live pictures ----

enum MsexStreamFlag { MSEX_STREAM_MOVING = 0x1, MSEX_STREAM_LAYERS = 0x2 };

void media_msex_forward(); // one poll of all slots
// `source` is a layer or MEDIA_OUTPUT.
int msex_connect_and_request(int slot, int source, int flags);
int msex_request_streams(int slot, int source, int flags);
void msex_send_stream_request(int slot, int sourceId, int flags);
void msex_request_main_stream(int slot);
void msex_take_frame(int slot, int version, const MsexFrame &frame);

// ---- Messages ----

// A send that fails closes the slot.
bool msex_send_message(int slot, MsexPacket *packet);
bool msex_request_sources(int slot);

std::span<const uint8_t> msex_read_socket(int slot); // empty when none waits; valid until the next call
int msex_poll_messages(int slot);
int msex_request_update(int slot);
// Gives the message's type, or 0 when it ends before its fields do.
uint32_t msex_handle_message(int slot, std::span<const uint8_t> bytes);
int msex_wait_for(int slot, uint32_t type, int seconds);
int msex_wait_for(int slot, uint32_t type); // closes the slot when three seconds pass without it
