// What linked programs tell one another of themselves.

#include <algorithm>
#include <cstring>
#include <utility>

#include "engine/comms/file_transfer.h"
#include "engine/comms/comms.h"
#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/show/settings/universes.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/services/media_servers.h"

namespace
{

constexpr int OLDEST_VERSION = 3;

bool is_named(const MediaServerEntry &server)
{
    return server.type && (server.name[0] || server.address);
}

// The number by which COMMS_UNIVERSES names the protocol of a universe, 0 when the universe isn't sent.
int output_kind(uint32_t flags)
{
    // The order makes the number: sACN is 4. With several flags set the first in the table wins,
    // so Art-Net and sACN together give 1.
    static constexpr uint32_t outputs[] = {UF_ARTNET_OUT, UF_PATHPORT_OUT, UF_SHOWNET_OUT, UF_SACN_OUT};
    for (int i = 0; i < 4; ++i)
        if (flags & outputs[i])
            return i + 1;
    return 0;
}

void send_universes(int link)
{
    uint8_t *fields = comms_start_message(link, COMMS_UNIVERSES) + COMMS_HEADER_SIZE;
    const int count = universes_in_use();
    put_le16(fields, count);
    for (int universe = 0; universe < count; ++universe) {
        // The entries follow the count of two bytes, so universe 3 begins at byte 14 of the
        // fields.
        uint8_t *entry = fields + 2 + universe * 4;
        entry[0] = uint8_t(output_kind(uni_setup_flags[universe]));
        entry[1] = 0;
        put_le16(entry + 2, univ_out_address(universe));
    }
    comms_send(link, COMMS_HEADER_SIZE + 2 + count * 4);
}

void on_hello(int link, const uint8_t *message, int length)
{
    CommsLink &row = comms_links[link];
    row.peer_version = message[4];
    // The version is kept even when the hello is turned away; is_new stays as it was then, so a
    // later valid hello can still count as the first.
    if (row.peer_version < OLDEST_VERSION || length < COMMS_HEADER_SIZE + 2)
        return;
    const uint32_t show = length >= COMMS_HEADER_SIZE + 6 ? get_le32(message + 12) : 0;
    // Another show than the last one named has still to be taken; a short hello counts as show 0.
    if (std::exchange(row.peer_show, show) != show)
        row.show_taken = false;
    const bool first = std::exchange(row.is_new, false);
    if (first)
        // The file server must know the peer before the answer tells it that it may ask for files.
        kftp_note_callers();
    // Only a hello that isn't a reply gets one, or two programs would answer each other forever. A
    // reply lowers receipts_due, which stops at 0.
    if (get_le16(message + COMMS_HEADER_SIZE) & COMMS_HELLO_REPLY)
        row.receipts_due -= row.receipts_due > 0;
    else
        comms_send_hello(link, COMMS_HELLO_REPLY);
    if (comms_peer_handled_all(link))
        row.refused.clear();
    if (first)
        comms_send_media_servers(link);
    row.heard = engine_tick;
}

void comms_on_link_status(int link, bool *answered, const uint8_t *message, int length)
{
    CommsLink &row = comms_links[link];
    const uint16_t before = row.peer_flags;
    row.heard = engine_tick;
    row.peer_flags = length >= COMMS_HEADER_SIZE + 2 ? get_le16(message + COMMS_HEADER_SIZE) : 0;
    // Both the old and the new flags count, so the state is also applied when the peer stops being
    // master.
    if ((before | row.peer_flags) & COMMS_PEER_MASTER)
        ms_apply_state();
    // The caller's flag lets one visualiser report trigger the answer, however many links report
    // while it stays set.
    if (*answered || !(row.peer_flags & COMMS_PEER_VISUALISER))
        return;
    *answered = true;
    if (!(vis_view_flags & VIS_VIEW_UP)) {
        vis_view_flags |= VIS_VIEW_UP | VIS_VIEW_LINKED;
        host_comms_state_received();
    }
    // Goes to each open visualiser link, not just the one that reported.
    for (int i = 0; i < COMMS_LINKS; ++i)
        if (comms_link_is_open(i) && comms_links[i].peer_flags & COMMS_PEER_VISUALISER)
            send_universes(i);
}

} // namespace

int comms_send_media_servers(int link)
{
    if (comms_links[link].peer_flags & COMMS_PEER_NO_MEDIA_SERVERS ||
        std::none_of(std::begin(media_servers), std::end(media_servers), is_named))
        return 0;
    uint8_t *message = comms_start_message(link, COMMS_MEDIA_SERVERS);
    put_le16(message + COMMS_HEADER_SIZE, MEDIA_SERVERS);
    int length = COMMS_HEADER_SIZE + 2;
    // Unnamed entries go out, too: the count is fixed and the entries carry no index.
    for (const MediaServerEntry &server : media_servers) {
        put_le32(message + length, server.address);
        // A name may fill its field without a zero, so the search is bounded and the zero is
        // written by hand. A name of 3 bytes takes 4 + 3 + 1 = 8 bytes.
        const size_t name = strnlen(server.name, sizeof server.name);
        memcpy(message + length + 4, server.name, name);
        message[length + 4 + int(name)] = 0;
        length += int(name) + 5;
    }
    return comms_send(link, length);
}

int comms_greet(int link, bool *answered, const uint8_t *message, int length)
{
    switch (get_le16(message + 8)) {
    case COMMS_HELLO:
        on_hello(link, message, length);
        return 1;
    case COMMS_LINK_STATUS:
        comms_on_link_status(link, answered, message, length);
        return 1;
    // 0 tells the caller that the message is neither of these.
    default:
        return 0;
    }
}
