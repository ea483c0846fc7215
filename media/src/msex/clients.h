// The clients of the CITP server. For the "Media" thread alone.
#pragma once

#include "engine/citp/connection.h"
#include "engine/citp/requests.h"

#include <array>

struct MsexClient {
    CitpConnection link;
    int version = 0; // the minor version of MSEX 1 that the client speaks: 0 to 2

    // Thumbnails that the client still waits for, and the index of the next one. Its other requests are
    // answered after these.
    MsexElementRequest thumbnails;
    size_t nextThumbnail = 0;
    bool hasThumbnails() const { return nextThumbnail < thumbnails.elements.size(); }
};

constexpr int MSEX_CLIENTS = 10;
extern std::array<MsexClient, MSEX_CLIENTS> msex_clients;

int msex_listening_port(); // 4820 before it listens
void msex_accept_client(); // accepts one waiting connection, if there is any
void msex_close_client(MsexClient *client);

// Both functions close the client when sending fails. A closed client gets nothing.
void msex_send_to(MsexClient *client, MsexPacket *packet);
void msex_send_waiting(MsexClient *client);
