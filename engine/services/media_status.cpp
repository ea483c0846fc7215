// How a media server is, and who is told of it.

#include <atomic>

#include <arpa/inet.h>

#include "engine/citp/log.h"
#include "engine/dmxnet/artnet/artnet_nodes.h"
#include "engine/dmxnet/ping.h"
#include "engine/services/media_servers.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"

// Checks whether a media server can be reached, stores the status it sends, and keeps the callback
// for those who want to hear of it. media_connect_status goes from the cheapest test to the
// slowest and reports the first that fails. media_set_status is taken only from enabled servers,
// and wakes the task.
static std::atomic<MediaCallback> media_callback;

static bool media_server_answers(uint32_t address)
{
    constexpr int seconds = 1;
    // The order matters: the ping, which can wait a whole second, is sent only when nothing before
    // it has settled the question.
    return address == htonl(INADDR_LOOPBACK) || sel_add_state || artnet_find_node(address) ||
           net_ping(address, nullptr, seconds) > 0;
}

int media_connect_status(int server)
{
    const auto fail = [](const QString &text) {
        cmd_report(qPrintable(text), 1);
        return 0;
    };
    // A copy, so that the lock isn't held while the ping waits.
    const MediaServerEntry entry = media_server_copy(server);
    cmd_report("Trying to connect...", 0);
    if (!entry.has(MEDIA_ENABLED))
        return fail(QString::asprintf("Media server %i not enabled", server + 1));
    if (!entry.address)
        return fail(QString::asprintf("Media server %i no IP address set", server + 1));
    if (!media_server_answers(entry.address))
        return fail(QString::asprintf("Media server %i, no response from IP address", server + 1));
    return 1;
}

void media_set_status(int server, uint8_t first, uint8_t second, uint32_t value, uint16_t word,
                      uint64_t long_value)
{
    const std::lock_guard lock(media_preview_lock);
    if (!media_server_valid(server) || !media_servers[server].has(MEDIA_ENABLED))
        return;
    media_servers[server].status = {word, {first, second}, value, long_value};
    media_servers[server].flags |= MEDIA_STATUS_RECEIVED;
    media_request_task();
}

void media_log_get_thumb(int server)
{
    const uint16_t request = media_server_copy(server).thumbnail_request;
    // The bank is in the high byte and the image in the low one: 515 is logged as 2 - 3.
    qCInfo(log_category_citp) << "Server" << server + 1 << "Get thumb:" << request / 256 << "-"
                              << request % 256;
}

void media_set_callback(MediaCallback callback)
{
    media_callback = callback;
}

int media_call_callback(int a, int b, int c, int d, int e, int f)
{
    // Read once, so that the pointer tested is the one called even if another thread changes it in
    // between.
    const MediaCallback callback = media_callback;
    return callback ? callback(a, b, c, d, e, f) : 0;
}

int media_head_query_stub(int, int, void *)
{
    return 0;
}

int media_spare_stub()
{
    return 0;
}
