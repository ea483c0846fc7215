// The clients of the CITP server. For the "Media" thread alone.
#pragma once

#include "engine/citp/connection.h"
#include "engine/citp/requests.h"

#include <array>

struct MsexClient {
    CitpConnection link;
    int version = 0; // of MSEX, as it has said: 1.0, 1.1 or 1.2

    // Thumbnails that it still waits for, and the next one of them. Its other questions come after these.
    MsexElementRequest thumbnails;
    size_t nextThumbnail = 0;
    bool hasThumbnails() const { return nextThumbnail < thumbnails.elements.size(); }
};

constexpr int MSEX_CLIENTS = 10;
extern std::array<MsexClient, MSEX_CLIENTS> msex_clients;

int msex_listening_port(); // 4820 before it listens
void msex_accept_client(); // one of those that wait
void msex_close_client(MsexClient *client);

// Both close it when that fails. A closed one gets nothing.
void msex_send_to(MsexClient *client, MsexPacket *packet);
void msex_send_waiting(MsexClient *client);
