/*
 * Keeps the links between media servers and fixtures in Quick mode up to date.
 * media_quick_links_update first drops the links that no longer hold, then looks for servers for
 * the fixtures, so a server freed in the first pass can be taken in the second. A link is the head
 * number in a server's first_head, with 0 for none. The head's STATE_MEDIA_HEAD flag is read and
 * cleared here, but not set.
 */
#include "engine/console/profiles/quick_media.h"

#include <algorithm>
#include <cstring>

#include "engine/citp/log.h"
#include "engine/services/media_servers.h"
#include "engine/show/heads/personality.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/universes.h"

namespace
{

bool takes_part(const MediaServerEntry &server)
{
    // Both flags are masked and one is expected, so an enabled server with a request still running
    // doesn't count.
    return (server.flags & (MEDIA_ENABLED | MEDIA_REQUEST_IN_PROGRESS)) == MEDIA_ENABLED;
}

bool listens_to(const MediaServerEntry &server, const HeadRecord &head)
{
    const int universe = int(head.index / UNIVERSE_SLOTS);
    // The bound on the universe comes first, since it guards the table that follows. One of the
    // universe's outputs must then use the server's protocol.
    return universe < MAX_UNIVERSES && uni_setup_flags[universe] & UF_ALL_OUTPUTS & server.dmx_protocol &&
           server.dmx_port_address == uint32_t(univ_out_address(universe)) &&
           server.dmx_channel == head.index % UNIVERSE_SLOTS;
}

bool is_quick_fixture(const HeadRecord &record)
{
    return !record.head_offset && record.head_number &&
           !strcmp(record.personality->manufacturer, "Vendrel") && strstr(record.personality->mode, "Quick");
}

void release_media_head(uint32_t index)
{
    if (HeadRecord *head = head_patched_record(index))
        head->state &= ~STATE_MEDIA_HEAD;
}

bool link_holds(const MediaServerEntry &server)
{
    // UINT32_MAX in first_head, which a reset of the set-up stores, lies above HEAD_NUMBER_MAX and
    // so ends the link here.
    if (!server.address || server.type != MEDIA_TYPE_VENDREL_QUICK || !takes_part(server) ||
        server.first_head > HEAD_NUMBER_MAX) {
        release_media_head(server.layer_heads[0]);
        return false;
    }
    const HeadRecord *head = head_patched_record(head_index_of(server.first_head));
    if (!head)
        return false;
    const bool quick =
        strstr(head->personality->manufacturer, "Vendrel") && strstr(head->personality->mode, "Quick");
    if (!quick)
        qCInfo(log_category_citp_verbose) << "Media server points to non-Vendrel Quick fixture.";
    if (listens_to(server, *head))
        return quick;
    qCInfo(log_category_citp_verbose) << "Media server" << server.number << "settings changed.";
    release_media_head(head->index);
    return false;
}

bool find_server_for(const HeadRecord &head)
{
    if (head.state & STATE_MEDIA_HEAD && head.media_server < MEDIA_SERVERS) {
        // A head whose server is still enabled keeps it. If that server is off, its link is
        // cleared and the search below starts.
        if (media_servers[head.media_server].flags & MEDIA_ENABLED)
            return false;
        media_servers[head.media_server].first_head = 0;
    }
    // The head gets its mark later, from the media task. Until then it mustn't take a second server.
    if (std::ranges::count(media_servers, head.head_number, &MediaServerEntry::first_head))
        return false;
    for (MediaServerEntry &server : media_servers) {
        if (!server.is_local() || server.first_head || !takes_part(server) || !listens_to(server, head))
            continue;
        qCInfo(log_category_citp) << "Found media server for fixture:" << head.head_number << " - "
                                  << server.number << server.name;
        server.first_head = head.head_number;
        return true;
    }
    return false;
}

} // namespace

int media_quick_links_update()
{
    // Held through both passes, because the set-up reset writes first_head under the same lock.
    const std::lock_guard lock(media_preview_lock);
    bool changed = false;
    for (MediaServerEntry &server : media_servers) {
        server.number = uint16_t(&server - media_servers);
        if (!server.first_head || link_holds(server))
            continue;
        // Cleared after link_holds, which reads layer_heads[0] to find the head whose mark has to
        // go.
        std::ranges::fill(server.layer_heads, 0);
        server.first_head = 0;
        changed = true;
    }
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (is_quick_fixture(*record))
            changed |= find_server_for(*record);
    return changed;
}

std::vector<uint32_t> quick_fixture_heads()
{
    std::vector<uint32_t> numbers;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (is_quick_fixture(*record) && !(record->state & STATE_MEDIA_HEAD))
            numbers.push_back(record->head_number);
    return numbers;
}
