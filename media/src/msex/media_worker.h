// The CITP server on the "Media" thread. Consoles and visualisers browse the media library by it, and see
// live pictures of the layers. The rest of the program reaches it by connections to these slots alone.
#pragma once

#include "engine/citp/media_thread.h"

#include <QImage>

class MediaWorker : public MediaThreadWorker
{
    Q_OBJECT

public:
    MediaWorker();
    ~MediaWorker() override;

    void begin() override;
    void poll() override;

public slots:
    // Messages to every client.
    void sendServerInfo();
    void sendLibraryInfo();
    void sendConversionProgress(int library, int element, double progress); // below 0 it has failed

    // Sends a capture feed's picture, if somebody asked for that feed.
    void streamImage(int source, const QImage &image);

signals:
    // A console sets where the player listens. The protocol is a UniverseFlags bit.
    void dmxConfigRequest(int protocol, int universe, int channel, bool quickMode);

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    void announce();

    uint64_t announced = 0; // the tick of the last announcement
};

MediaWorker *media_worker_instance(); // null when there is none

// Forgets all clients and streams, without closing a socket. On the "Media" thread, or before it polls.
void msex_reset_state();
