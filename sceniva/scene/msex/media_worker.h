#pragma once
// What runs on Sceniva's "Media" thread: the client of the show's media servers.

#include "engine/citp/media_thread.h"

class MediaWorker : public MediaThreadWorker
{
    Q_OBJECT

public:
    MediaWorker();
    ~MediaWorker() override;

    void begin() override {}
    void poll() override;

public slots:
    void socketActivated(int socket);
    // Tells a Vendrel where to listen. The protocol is a UniverseFlags bit.
    void sendDMXConfigCommand(int slot, int protocol, int universe, int channel, bool quick);

signals:
    void mediaServerArrayChanged();
};

void media_worker_install();     // lets the engine's media task start the thread with this worker
void media_worker_tell_change(); // of a server's connection or entry
