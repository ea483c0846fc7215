// For tools that send DMX: a copy for the programs on the same computer. These ignore what carries the
// computer's own address or sACN identity, taking it for their own output. So the copy comes from 127.0.0.2
// with an identity of its own, and by the loopback interface, which is there without any network.
#pragma once

#include <QUuid>
#include <arpa/inet.h>
#include <sys/socket.h>

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/artnet/artnet_packet.h"
#include "engine/dmxnet/sacn/sacn.h"
#include "engine/dmxnet/sacn/sacn_packet.h"
#include "engine/dmxnet/sockets.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/universes.h"

class LocalCopy
{
public:
    LocalCopy() : fd(sock_open(AF_INET, SOCK_DGRAM, 0))
    {
        if (!sock_bind(fd, inet_addr("127.0.0.2"), 0))
            perror("Programs on this computer won't hear it");
        sock_set_broadcast(fd);
    }
    ~LocalCopy() { sock_close(&fd); }

    // The universes that go out by sACN or Art-Net.
    void send(const uint8_t *levels)
    {
        for (int u = 0; u < universes_in_use(); ++u, levels += UNIVERSE_SLOTS) {
            if (!(universe_flags[u] & UF_ENABLED))
                continue;
            if (universe_flags[u] & UF_SACN_OUT)
                sendSacn(universe_out_address(u) + 1, levels);
            if (universe_flags[u] & UF_ARTNET_OUT)
                sendArtNet(universe_out_address(u), levels);
        }
        ++sequence;
    }

private:
    void sendSacn(int universe, const uint8_t *levels) const
    {
        uint8_t packet[SACN_DATA_SIZE] = {};
        sacn_init_packet(packet, reinterpret_cast<const uint8_t *>(identity.constData()), "Tolvane Ardova",
                         option_sacn_priority ? option_sacn_priority : SACN_DEFAULT_PRIORITY, universe,
                         UNIVERSE_SLOTS, 0, 0);
        sacn_set_sequence(packet, sequence);
        memcpy(packet + SACN_HEADER_SIZE, levels, UNIVERSE_SLOTS);
        broadcast(SACN_PORT, packet, sizeof packet);
    }

    void sendArtNet(int address, const uint8_t *levels) const
    {
        constexpr int address_at = 14, length_at = 16, levels_at = 18;
        uint8_t packet[levels_at + UNIVERSE_SLOTS];
        artnet_start_packet(packet, ARTNET_DMX);
        put_le16(packet + address_at, address);
        put_be16(packet + length_at, UNIVERSE_SLOTS);
        memcpy(packet + levels_at, levels, UNIVERSE_SLOTS);
        broadcast(ARTNET_PORT, packet, sizeof packet);
    }

    // What is sent to one address reaches only one of the programs that share a port.
    void broadcast(int port, const uint8_t *packet, int length) const
    {
        sock_sendto(fd, inet_addr("127.255.255.255"), port, packet, length);
    }

    int fd;
    const QByteArray identity = QUuid::createUuid().toRfc4122();
    uint8_t sequence = 0;
};
