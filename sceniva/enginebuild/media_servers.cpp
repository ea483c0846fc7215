// The table of media servers in Sceniva, which is a client of them.

#include "engine/foundation/host/variants.h"
#include "engine/services/media_servers.h"

#include "engine/foundation/host/host.h"
#include "sceniva/scene/msex/citp_peers.h"
#include "sceniva/scene/msex/client.h"

void media_log(int server, const char *text)
{
    host_log_debug("Media Server %i %s", server + 1, text);
}

bool media_runs_local_server()
{
    return false;
}

void media_close_connection(int server)
{
    const MediaServerEntry entry = media_server_copy(server);
    if (msex_speaks(entry) && entry.type != MEDIA_TYPE_ONE_OUTPUT)
        msex_close_socket(server);
}

void media_reset_client()
{
    msex_client_reset();
}

static bool take_media_request(int server)
{
    const std::lock_guard lock(media_preview_lock);
    MediaServerEntry &entry = media_servers[server];
    if (entry.has(MEDIA_REQUEST_WANTED))
        entry.flags |= MEDIA_REQUEST_SENT;
    if (!entry.has(MEDIA_ENABLED | MEDIA_REQUEST_SENT))
        return false;
    entry.flags &= ~MEDIA_REQUEST_SENT;
    return msex_speaks(entry);
}

// Another show may have another server in the slot, or none.
static void close_stale_connection(int server)
{
    const MsexSlot &row = msex_slot(server);
    if (!row.link.socket && !row.connecting)
        return;
    const MediaServerEntry entry = media_server_copy(server);
    if (entry.address != row.address || !msex_speaks(entry) || !entry.has(MEDIA_ENABLED))
        msex_close_socket(server);
}

void media_msex_forward()
{
    constexpr int asking_for_pictures = 2;
    const std::lock_guard lock(media_mutex);
    media_touch_activity();
    for (int server = 0; server < MEDIA_SERVERS; ++server) {
        close_stale_connection(server);
        if (!take_media_request(server))
            continue;
        media_set_activity(server, asking_for_pictures);
        msex_connect_and_request(server, MEDIA_OUTPUT, MSEX_STREAM_MOVING);
        msex_request_update(server);
    }
    // Anybody can send datagrams in a server's name, so a broken one doesn't end the server's connection.
    for (const MsexDatagram &datagram : citp_take_datagrams()) {
        media_touch_activity();
        msex_handle_message(datagram.slot, datagram.bytes);
    }
    media_set_idle();
}
