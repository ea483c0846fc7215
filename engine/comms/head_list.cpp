/*
 * Packs a palette's entries into COMMS_HEAD_LIST messages and queues them on the open links whose
 * peers aren't visualisers. A long list is cut into messages of at most 65535 entries, since the
 * count has 16 bits; an empty one sends nothing.
 */
#include "engine/comms/head_list.h"

#include <algorithm>
#include <span>

#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/foundation/wire/wire.h"
#include "engine/show/palettes/palettes.h"

static int send_values(int link, std::span<const ChannelEntry> values)
{
    uint8_t *at = comms_start_message(link, COMMS_HEAD_LIST) + COMMS_HEADER_SIZE;
    put_le16(at, int(values.size()));
    at += 2;
    for (const ChannelEntry &entry : values) {
        // The channel has the low 24 bits and the level the top 8: channel 5 at level 255 becomes
        // 0xFF000005.
        put_le32(at, entry.channel | uint32_t(entry.value) << 24);
        at += 4;
    }
    return comms_send(link, COMMS_HEADER_SIZE + 2 + 4 * int(values.size()));
}

int comms_send_head_list_to_masters(const Palette *values)
{
    constexpr size_t most = UINT16_MAX; // levels in one message
    int sent = 0;
    for (int link = 0; link < COMMS_LINKS; ++link) {
        if (!comms_link_is_open(link) || comms_links[link].peer_flags & COMMS_PEER_VISUALISER)
            continue;
        std::span<const ChannelEntry> rest = pal_entries(values);
        for (; !rest.empty(); rest = rest.subspan(std::min(most, rest.size())))
            sent = send_values(link, rest.first(std::min(most, rest.size())));
    }
    return sent;
}
