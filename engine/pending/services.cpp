// The harmless least of calls to the table of media servers, which isn't built yet.

#include "engine/foundation/tables/show_tables.h"
#include "engine/services/media_servers.h"

MediaServerEntry media_servers[MEDIA_SERVERS];
std::mutex media_preview_lock;

const PersonRange *media_value_label(int, int *count, int, int)
{
    *count = 0;
    return nullptr;
}

QImage media_entry_update(int, int, int)
{
    return {};
}

int media_thumb_dir(int, char *path)
{
    *path = 0;
    return 0;
}

const char *media_thumb_slot(int)
{
    return "";
}

void media_mark_heads() {}

void media_servers_reset()
{
    const std::lock_guard lock(media_preview_lock);
    for (MediaServerEntry &server : media_servers) {
        free_bitmap(server.preview);
        server = {};
    }
}
