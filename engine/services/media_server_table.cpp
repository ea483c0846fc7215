// New entries of the media-server table.

#include "engine/foundation/host/host.h"
#include "engine/services/media_servers.h"

#include <algorithm>

int media_server_add(int type, const char *name, uint32_t address, int layer_count, uint32_t first_head,
                     uint32_t flags, int sub_type)
{
    constexpr int server_window = 28, media_window = 4;
    MediaServerEntry *server = std::ranges::find_if(
        media_servers, [](const MediaServerEntry &entry) { return !entry.name[0] && !entry.type; });
    if (server == std::end(media_servers))
        return 0;
    snprintf(server->name, sizeof server->name, "%s", name);
    server->layer_count = uint16_t(layer_count);
    server->first_head = first_head;
    server->address = address;
    server->flags = flags;
    server->type = uint16_t(type);
    server->sub_type = uint16_t(sub_type);
    media_mark_heads();
    host_refresh_window(server_window);
    host_refresh_window(media_window);
    return 1;
}
