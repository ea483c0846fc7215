// The entries of the media-server table, and the heads that are their layers.

#include <algorithm>
#include <cstring>
#include <optional>

#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "engine/services/media_index.h"
#include "engine/services/media_servers.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/programmer/programmer.h"

// Keeps the table of media servers and ties patched heads to their layers. Adding a server stores
// the entry and then marks the heads anew, which fills layer_heads and writes server and layer
// into the channels' records; media_find_head searches layer_heads for the way back.
// media_preview_lock isn't recursive, so functions here call others that lock before they take it
// themselves, or work on a copy.
MediaServerEntry media_servers[MEDIA_SERVERS];
std::mutex media_preview_lock;

// Serves one media_server_add and is then empty again.
static std::optional<int> next_media_slot;
static int last_media_slot;

MediaServerEntry media_server_copy(int server)
{
    const std::lock_guard lock(media_preview_lock);
    return media_servers[server];
}

void media_servers_reset()
{
    // Storing an empty entry also frees the pictures of the old one.
    for (int server = 0; server < MEDIA_SERVERS; ++server)
        media_server_store(server, {});
    next_media_slot.reset();
    last_media_slot = 0;
    media_index = {};
    media_task_reset();
    media_reset_client();
}

int media_set_next_slot(int slot)
{
    if (!media_server_valid(slot))
        return 0;
    // The slot may be in use: the next server then replaces the one there. An invalid slot leaves
    // an earlier choice in place.
    next_media_slot = slot;
    return 1;
}

int media_last_added()
{
    return last_media_slot;
}

static int first_free_media_slot()
{
    const std::lock_guard lock(media_preview_lock);
    const auto is_free = [](const MediaServerEntry &entry) { return !entry.name[0] && !entry.type; };
    // When no entry is free this gives MEDIA_SERVERS, which media_server_valid refuses, so
    // media_server_add returns 0.
    return int(std::ranges::find_if(media_servers, is_free) - media_servers);
}

int media_server_add(int type, const char *name, uint32_t address, int layer_count, uint32_t first_head,
                     uint32_t flags, int sub_type)
{
    constexpr int server_window = 28, media_window = 4;
    const int slot = std::exchange(next_media_slot, {}).value_or(first_free_media_slot());
    if (!media_server_valid(slot))
        return 0;
    MediaServerEntry entry = {};
    // Longer names are cut to 15 bytes and a terminating zero.
    snprintf(entry.name, sizeof entry.name, "%s", name);
    entry.layer_count = uint16_t(layer_count);
    entry.first_head = first_head;
    entry.address = address;
    entry.flags = flags;
    entry.type = uint16_t(type);
    entry.sub_type = uint16_t(sub_type);
    media_server_store(slot, entry);
    // Only after the store, because the marking reads first_head and layer_count from the table.
    media_mark_heads();
    host_refresh_window(server_window);
    host_refresh_window(media_window);
    last_media_slot = slot;
    return 1;
}

void media_clear_entry(int server)
{
    // Before the lock, which this call takes itself. The preview size and the flags that aren't
    // named below survive the clearing.
    media_free_images(server);
    const std::lock_guard lock(media_preview_lock);
    MediaServerEntry &entry = media_servers[server];
    entry.type = entry.sub_type = entry.layer_count = 0;
    entry.address = entry.first_head = 0;
    entry.flags &= ~(MEDIA_ENABLED | MEDIA_REQUEST_WANTED | MEDIA_MAY_REFRESH);
    memset(entry.name, 0, sizeof entry.name);
    memset(entry.texts, 0, sizeof entry.texts);
    memset(entry.short_texts, 0, sizeof entry.short_texts);
}

int media_clear_entry_checked(int server)
{
    if (!media_server_valid(server))
        return 0;
    media_clear_entry(server);
    return 1;
}

void media_clear_by_first_head(uint32_t head_number)
{
    // Head number 0 means no head, and would otherwise match entries without one. The loop goes on
    // after a match, so every server that starts at this head is cleared.
    for (int server = 0; head_number && server < MEDIA_SERVERS; ++server) {
        const MediaServerEntry entry = media_server_copy(server);
        if (entry.type && entry.layer_count && entry.first_head == head_number)
            media_clear_entry(server);
    }
}

int media_last_remote_server()
{
    const std::lock_guard lock(media_preview_lock);
    // Slot 0 isn't looked at, since a result of 0 means that there is none.
    for (int server = MEDIA_SERVERS - 1; server > 0; --server) {
        const MediaServerEntry &entry = media_servers[server];
        if (entry.type && entry.type != MEDIA_TYPE_ONE_OUTPUT && entry.type != MEDIA_TYPE_VENDREL_QUICK &&
            entry.layer_count)
            return server;
    }
    return 0;
}

int media_max_layers()
{
    // Local servers count only when the last remote one is at index 5 or above. With a local
    // server of 32 layers and a remote one of 8, the result is 8 while the remote one is at index
    // 4, and 32 when it is at 5.
    const bool with_local = media_last_remote_server() >= 5;
    const std::lock_guard lock(media_preview_lock);
    int most = 0;
    for (const MediaServerEntry &entry : media_servers)
        if (with_local || !entry.is_local())
            most = std::max<int>(most, entry.layer_count);
    return most;
}

static void mark_layer_head(int head, int server, int layer)
{
    const int end = head + head_channel_count(head);
    // Every patched channel of the head gets the mark, so any of them leads to the server and
    // layer.
    for (int channel = head; channel < end; ++channel) {
        if (HeadRecord *record = head_patched_record(channel)) {
            record->state |= STATE_MEDIA_HEAD;
            record->media_server = uint8_t(server);
            record->media_layer = uint8_t(layer);
        }
    }
}

// Builds the entry's layer_heads from nothing, so heads that were unpatched or moved leave no
// trace. The caller holds the lock.
static void mark_layer_heads(int server)
{
    MediaServerEntry &entry = media_servers[server];
    entry.flags &= ~MEDIA_ARKAOS_LAYERS;
    std::ranges::fill(entry.layer_heads, 0);
    if (!entry.first_head || !head_table)
        return;
    for (int layer = 0; layer < std::min<int>(entry.layer_count, MEDIA_LAYERS); ++layer) {
        // Layers have consecutive head numbers: with first_head 201, layer 2 is head 203. The
        // first number without a patched head ends the search, and the layers after it keep 0.
        const int head = head_index_of(entry.first_head + uint32_t(layer));
        const HeadRecord *record = head_patched_record(head);
        if (!record)
            return;
        entry.layer_heads[layer] = uint32_t(head);
        if (strstr(record->personality->file_stem, "arkaos"))
            entry.flags |= MEDIA_ARKAOS_LAYERS;
        mark_layer_head(head, server, layer);
    }
}

void media_mark_heads()
{
    // All marks go first, or heads that no longer belong to a server would keep theirs. The server
    // and layer in a record count only while STATE_MEDIA_HEAD is set.
    for (HeadRecord *record = patched_channels; record; record = record->next_patched)
        record->state &= ~STATE_MEDIA_HEAD;
    const std::lock_guard lock(media_preview_lock);
    for (int server = 0; server < MEDIA_SERVERS; ++server)
        mark_layer_heads(server);
}

int media_find_head(int index, int *server, int *layer)
{
    // Index 0 is refused because 0 in layer_heads stands for no head. Without a match, server and
    // layer stay unset.
    for (int i = 0; index > 0 && i < MEDIA_SERVERS; ++i) {
        const auto &layers = media_servers[i].layer_heads;
        const auto found = std::ranges::find(layers, uint32_t(index));
        if (found != std::end(layers)) {
            *server = i;
            *layer = int(found - layers);
            return 1;
        }
    }
    return 0;
}

void media_set_layer_values(int index, uint32_t a, uint32_t b)
{
    int server, layer;
    if (!media_find_head(index, &server, &layer))
        return;
    const std::lock_guard lock(media_preview_lock);
    media_servers[server].layers[layer].value_a = a;
    media_servers[server].layers[layer].value_b = b;
}
