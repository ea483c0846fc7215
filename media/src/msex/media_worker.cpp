/*
 * Drives the CITP server from one thread. poll() accepts a client, serves the connected ones in
 * turn, announces the server about once a second and sends the streams. For a client, unsent bytes
 * go first, then waiting thumbnails, then new requests, so answers keep the order of the
 * questions. The remaining methods send news to the clients; they share one packet for
 * announcements, which is built anew for each message.
 */
#include "media/src/msex/media_worker.h"

#include "engine/citp/engine_view.h"
#include "engine/citp/multicast.h"
#include "engine/citp/replies.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "media/src/msex/answers.h"
#include "media/src/msex/streams.h"
#include "media/src/base/configuration.h"

#include <QDeadlineTimer>
#include <QSysInfo>
#include <atomic>
#include <cerrno>

namespace
{

// Atomic, so that other threads can read the pointer; it is null while there is no worker.
std::atomic<MediaWorker *> instance;

MsexPacket announcement; // the message that goes to all clients

void send_to_all(MsexPacket *message)
{
    for (MsexClient &client : msex_clients)
        msex_send_to(&client, message);
}

void close_broken(MsexClient *client)
{
    host_log_debug("MSEX: Server %i sent a broken message", client->link.id);
    msex_close_client(client);
}

// A client that doesn't read its answers gets no more, so that they don't pile up here.
bool may_ask(const MsexClient &client)
{
    return client.link.socket && !client.link.unsent() && !client.hasThumbnails();
}

void serve(MsexClient *client)
{
    // Limits for one client at a time, so that the others are served too.
    constexpr int messages = 255;
    // The 20 ms are checked between messages, so one slow answer can take longer.
    const QDeadlineTimer turn(20);
    const uint64_t tick = engine_view().tick;
    // If some bytes remain unsent after this, the next call sends no thumbnails and the loop
    // doesn't start.
    msex_send_waiting(client);
    msex_send_thumbnails(client);
    for (int i = 0; i < messages && may_ask(*client) && !turn.hasExpired(); ++i) {
        std::span<const uint8_t> bytes;
        CitpMessage message;
        const CitpRead read = msex_read_message(&client->link, tick, &bytes);
        if (read == CitpRead::FAILED)
            msex_close_client(client);
        // Either there is no complete message yet or the client has just been closed. What is
        // still to come is read at a later poll.
        if (read != CitpRead::MESSAGE)
            return;
        // A message that citp_open_message turns down is skipped; one that it opens but whose
        // request can't be read ends the connection.
        if (citp_open_message(bytes, &message) && !msex_answer(client, message))
            close_broken(client);
    }
}

} // namespace

MediaWorker *media_worker_instance()
{
    return instance;
}

void msex_reset_state()
{
    msex_clients = {};
    msex_reset_streams();
}

MediaWorker::MediaWorker()
{
    instance = this;
}

MediaWorker::~MediaWorker()
{
    instance = nullptr;
}

// Must run on the thread that the worker belongs to, as Qt doesn't start timers from another one.
void MediaWorker::begin()
{
    constexpr int nameInterval = 1300; // sending also detects clients that have gone
    startTimer(nameInterval, Qt::VeryCoarseTimer);
}

void MediaWorker::timerEvent(QTimerEvent *)
{
    citp_peer_begin(&announcement, citp_code("PNam"));
    msex_put_string(&announcement, "Vendrel");
    send_to_all(&announcement);
}

void MediaWorker::poll()
{
    msex_accept_client();
    for (MsexClient &client : msex_clients) {
        if (client.link.socket)
            serve(&client);
    }
    // The difference is in engine ticks, so the next announcement follows when more than one
    // second's worth has passed.
    if (double(engine_view().tick - announced) > TICKS_PER_SECOND)
        announce();
    msex_send_streams();
}

void MediaWorker::announce()
{
    // Noted before the socket is opened, so that after a failure the next try comes a second later
    // and not at the next poll.
    announced = engine_view().tick;
    if (!citp_open_multicast_socket())
        return;
    const QString name =
        QString("Vendrel v%1 on %2").arg(Configuration::versionText(), QSysInfo::machineHostName());
    citp_peer_begin(&announcement, citp_code("PLoc"));
    msex_put_u16(&announcement, msex_listening_port());
    msex_put_string(&announcement, "MediaServer");
    // The cut counts bytes of UTF-8, not characters: a name with many accents keeps fewer than 159
    // of them.
    msex_put_string(&announcement, name.toUtf8().left(159));
    msex_put_string(&announcement, msex_has_feeds() ? "Streaming" : "Running");
    if (!citp_multicast(msex_packet_finish(&announcement)))
        host_log_debug("sendto() errno %i", errno);
}

void MediaWorker::sendServerInfo()
{
    for (MsexClient &client : msex_clients)
        msex_send_server_info(&client);
}

void MediaWorker::sendLibraryInfo()
{
    constexpr int media = 1;
    // The empty list stands for all libraries; msex_send_library_info fills in the numbers 0 to
    // 254.
    for (MsexClient &client : msex_clients)
        msex_send_library_info(&client, {media, {}});
}

void MediaWorker::sendConversionProgress(int library, int element, double progress)
{
    msex_build_conversion_progress(&announcement, library, element, progress);
    send_to_all(&announcement);
}

void MediaWorker::streamImage(int source, const QImage &image)
{
    msex_stream_image(source, image);
}
