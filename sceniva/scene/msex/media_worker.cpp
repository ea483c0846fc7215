#include "sceniva/scene/msex/media_worker.h"

#include <QCoreApplication>
#include <atomic>

#include "engine/citp/dmx_source.h"
#include "sceniva/scene/msex/client.h"

static std::atomic<MediaWorker *> running_worker;

MediaWorker::MediaWorker()
{
    running_worker = this;
}

MediaWorker::~MediaWorker()
{
    running_worker = nullptr;
}

void MediaWorker::poll()
{
    media_msex_forward();
}

void MediaWorker::socketActivated(int socket)
{
    const std::lock_guard lock(media_mutex);
    for (int slot = 0; slot < MEDIA_SERVERS; ++slot)
        if (msex_slot(slot).link.socket == socket)
            msex_request_update(slot);
}

void MediaWorker::sendDMXConfigCommand(int slot, int protocol, int universe, int channel, bool quick)
{
    if (!media_server_valid(slot))
        return;
    MsexPacket packet;
    citp_private_begin(&packet, citp_code("rDMX"));
    msex_put_string(&packet, msex_format_dmx_source({uint32_t(protocol), universe, channel},
                                                    quick ? "Vendrel Quick" : "Vendrel Full"));
    const std::lock_guard lock(media_mutex);
    msex_send_message(slot, &packet);
}

void media_worker_install()
{
    media_make_worker = []() -> MediaThreadWorker * { return new MediaWorker; };
    // However the program ends, the thread must not outlive the tables that it uses.
    const auto stop = [] { media_thread_stop(true); };
    qAddPostRoutine(stop);
    atexit(stop);
}

void media_worker_tell_change()
{
    if (MediaWorker *worker = running_worker)
        emit worker->mediaServerArrayChanged();
}
