#pragma once

#include <QStringList>
#include <cstdint>

class QProcess;

// Two hosts on a network of the test's own, so that tests side by side don't hear one another. The test
// itself is 10.77.0.1, as the engine's network settings say from then on; the other host is 10.77.0.2 to .5.
// Needs the rights that tools/stage gives.
class TwoHosts
{
public:
    TwoHosts();
    ~TwoHosts();

    // A UDP socket of the other host.
    int socketThere(const char *ip, int port) const;
    // A TCP socket that listens there.
    int listenerThere(const char *ip, int port) const;
    // One that sends and gets whole packets of an IP protocol.
    int rawSocketThere(int protocol) const;
    // Sends from it to `port` of `ip`.
    static void send(int fd, const char *ip, int port, const void *data, int length);
    // The length of the next datagram, -1 when none comes within a second.
    static int receive(int fd, void *data, int size);

    // Starts a program on the other host.
    void startThere(QProcess *process, const QString &program, const QStringList &arguments) const;

private:
    int here;
    int there;
};

// An address in network byte order.
uint32_t address(const char *text);
