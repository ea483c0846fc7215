/*
 * Keeps one TCP connection to a visualiser and sends it the program's name, patch changes and
 * snapshot requests. Each sender fills the shared packet for_visualiser and passes it to
 * citp_link_send, so two senders must not run at once. A failed send closes the link, and a socket
 * of 0 marks it as closed. Patch messages go out only while announced_head finds the link, the
 * mode and the head fit for it.
 */
#include "engine/comms/citp_link.h"

#include <QFileInfo>

#include <netinet/in.h>

#include "engine/citp/connection.h"
#include "engine/citp/message.h"
#include "engine/citp/packet.h"
#include "engine/comms/comms.h"
#include "engine/dmxnet/program_settings.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"
#include "engine/personality/index/index.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/show_file.h"

uint32_t external_vis_mode;
uint32_t citp_snapshot_icon;

namespace
{

CitpConnection visualiser;
MsexPacket for_visualiser;

// The patched head at `first_channel` when the linked visualiser shall hear of it, else null. The visualiser
// has only 16 bits for head numbers.
const HeadRecord *announced_head(int first_channel)
{
    const HeadRecord *head = head_patched_record(first_channel);
    const bool wanted =
        external_vis_mode == EXTERNAL_VIS_SEND_PATCH && citp_is_open() && citp_capture_in_use();
    return wanted && head && head->head_number <= UINT16_MAX && !(head->state & STATE_VIRTUAL) ? head
                                                                                               : nullptr;
}

void begin_patch_message(const char (&type)[5])
{
    citp_packet_begin(&for_visualiser, CITP_FPTC, citp_code(type));
    msex_put_u32(&for_visualiser, 0); // the content hint: a single message
}

} // namespace

int citp_connect(uint32_t address, int port, int milliseconds)
{
    // There is room for one connection only; without this, the socket of an open one would be
    // overwritten and never closed.
    citp_close("Connecting anew");
    int fd = sock_open(AF_INET, SOCK_STREAM, 0);
    const sockaddr_in peer = sock_address(address, port);
    // A descriptor of 0 counts as failure too, since citp_is_open takes a socket of 0 for no link.
    if (fd <= 0 ||
        sock_connect_timeout(fd, reinterpret_cast<const sockaddr *>(&peer), sizeof peer, milliseconds)) {
        sock_close(&fd);
        return 0;
    }
    sock_set_nonblocking(fd);
    // The socket must be set before the first packet, as citp_link_send skips a closed link.
    visualiser.socket = fd;
    vis_view_flags |= VIS_VIEW_UP;
    external_vis_mode = EXTERNAL_VIS_SEND_PATCH;
    citp_peer_begin(&for_visualiser, citp_code("PNam"));
    msex_put_string(&for_visualiser, dmxnet_program.title);
    return citp_link_send(&for_visualiser);
}

int citp_poll_broadcast()
{
    return 0;
}

int citp_is_open()
{
    return visualiser.socket != 0;
}

int citp_link_socket()
{
    return visualiser.socket;
}

void citp_close(const char *reason)
{
    if (!citp_is_open())
        return;
    host_log_debug("Closed CITP socket %i reason: %s", visualiser.socket, reason);
    sock_close(&visualiser.socket);
    // Resetting the whole connection keeps leftovers of the old link out of the next one.
    visualiser = {};
    vis_view_flags &= ~VIS_VIEW_UP;
}

int citp_capture_in_use()
{
    const QString show = QFileInfo(QString::fromUtf8(show_file_name)).fileName().toLower();
    return universes_use(UF_CITP_VIS) || show == "capture.shw" || show == "capture.sbk";
}

int citp_link_send(MsexPacket *packet)
{
    if (citp_is_open() && !msex_send(&visualiser, packet))
        citp_close("Send failed");
    // 0 means no link, whether it was closed before or by this send.
    return citp_is_open();
}

void citp_link_send_rest()
{
    if (citp_is_open() && !msex_send_rest(&visualiser))
        citp_close("Send failed");
}

void citp_send_patch(int first_channel)
{
    const HeadRecord *head = announced_head(first_channel);
    if (!head)
        return;
    char make[sizeof HeadIndexEntry::capture_manufacturer], name[sizeof HeadIndexEntry::capture_name];
    headidx_capture_names(head->personality->file_stem, head->name, make, name);
    begin_patch_message("Ptch");
    msex_put_u16(&for_visualiser, int(head->head_number));
    // Channels count from 1, the message from 0: with 512 slots, channel 1025 is universe 2,
    // address 0.
    msex_put_u8(&for_visualiser, (first_channel - 1) / UNIVERSE_SLOTS);
    msex_put_u8(&for_visualiser, 0);
    msex_put_u16(&for_visualiser, (first_channel - 1) % UNIVERSE_SLOTS);
    msex_put_u16(&for_visualiser, head_channel_count(first_channel));
    // Without a name from the index, both maker and model come from the personality, never one
    // from each.
    msex_put_string(&for_visualiser, *name ? make : head->personality->manufacturer);
    msex_put_string(&for_visualiser, *name ? name : head->personality->short_name);
    if (first_channel <= (UINT8_MAX + 1) * UNIVERSE_SLOTS) // the message has 8 bits for the universe
        citp_link_send(&for_visualiser);
}

void citp_send_unpatch(int first_channel)
{
    // Looks the head up by channel, so this must run while the head is still patched.
    const HeadRecord *head = announced_head(first_channel);
    if (!head)
        return;
    begin_patch_message("UPtc");
    msex_put_u16(&for_visualiser, 1);
    msex_put_u16(&for_visualiser, int(head->head_number));
    citp_link_send(&for_visualiser);
}

int citp_request_snapshot(uint32_t icon_id)
{
    constexpr uint32_t get_live_view_status = 0x100;
    // The id isn't part of the request, so it is kept here for the picture that comes later; it
    // stays set even when the send fails.
    citp_snapshot_icon = icon_id;
    host_log_debug("Requesting snapshot %8lx", static_cast<unsigned long>(icon_id));
    citp_packet_begin(&for_visualiser, CITP_CAEX, get_live_view_status);
    msex_put_u32(&for_visualiser, 0);
    return citp_link_send(&for_visualiser);
}
