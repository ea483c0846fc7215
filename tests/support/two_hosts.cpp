/*
 * Joins two network namespaces by a veth pair, so that one process can act as two hosts. The
 * constructor makes both, sets up the second while the thread is in it, goes back to the first and
 * enters that address in the engine's settings. A socket or process belongs to the network its
 * creating thread is in, so the methods that make one switch over for that moment only. Afterwards
 * the descriptor works from the first network too, which is why sending and receiving need no
 * switch.
 */
#include "tests/support/two_hosts.h"

#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/universes.h"

#include <QProcess>
#include <arpa/inet.h>
#include <cstdlib>
#include <fcntl.h>
#include <poll.h>
#include <sched.h>
#include <unistd.h>

namespace
{
sockaddr_in socketAddress(const char *ip, int port)
{
    sockaddr_in result = {};
    result.sin_family = AF_INET;
    result.sin_port = htons(uint16_t(port));
    result.sin_addr.s_addr = address(ip);
    return result;
}

// Moves this thread to a network of its own and gives the network's descriptor.
int newNetwork()
{
    if (unshare(CLONE_NEWNET))
        qFatal("Run this test through ./test or tools/stage, which give it a network of its own");
    // unshare moves only the calling thread, hence thread-self and not self. The open descriptor
    // keeps the network alive once the thread has left it.
    return open("/proc/thread-self/ns/net", O_RDONLY | O_CLOEXEC);
}

void run(const QByteArray &line)
{
    if (system(line.constData()))
        qFatal("%s failed", line.constData());
}

// Programs and sockets that are made while it lives belong to the other host.
struct Visit {
    Visit(int host, int home) : home(home) { setns(host, CLONE_NEWNET); }
    ~Visit() { setns(home, CLONE_NEWNET); }
    int home;
};
} // namespace

uint32_t address(const char *text)
{
    return inet_addr(text);
}

TwoHosts::TwoHosts()
{
    here = newNetwork();
    there = newNetwork();
    // The path goes by this process's number because ip runs as a child, where the descriptor is
    // closed on exec.
    const QByteArray home = "/proc/" + QByteArray::number(getpid()) + "/fd/" + QByteArray::number(here);
    // The thread is still in the second network here, so these commands set up the other host and
    // push stage0 across to the first.
    run("ip link set lo up && ip link add peer0 type veth peer name stage0 netns " + home +
        " && for i in 2 3 4 5; do ip addr add 10.77.0.$i/24 brd + dev peer0; done"
        " && ip link set peer0 up && ip route add 224.0.0.0/4 dev peer0");
    setns(here, CLONE_NEWNET);
    run("ip link set lo up && ip addr add 10.77.0.1/24 brd + dev stage0 && ip link set stage0 up"
        " && ip route add 224.0.0.0/4 dev stage0");

    net_console_ip = address("10.77.0.1");
    net_console_mask = address("255.255.255.0");
    net_iface_table[NET_IFACE_PRIMARY].address = net_console_ip;
    net_iface_table[NET_IFACE_PRIMARY].mask = net_console_mask;
}

TwoHosts::~TwoHosts()
{
    close(there);
    close(here);
}

int TwoHosts::socketThere(const char *ip, int port) const
{
    const Visit visit(there, here);
    const int fd = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    const int on = 1;
    setsockopt(fd, SOL_SOCKET, SO_BROADCAST, &on, sizeof on);
    setsockopt(fd, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    const sockaddr_in own = socketAddress(ip, port);
    if (bind(fd, reinterpret_cast<const sockaddr *>(&own), sizeof own))
        qFatal("%s:%d can't be bound on the other host", ip, port);
    return fd;
}

int TwoHosts::listenerThere(const char *ip, int port) const
{
    const Visit visit(there, here);
    const int fd = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const sockaddr_in own = socketAddress(ip, port);
    if (bind(fd, reinterpret_cast<const sockaddr *>(&own), sizeof own) || listen(fd, SOMAXCONN))
        qFatal("Nothing can listen at %s:%d on the other host", ip, port);
    return fd;
}

int TwoHosts::rawSocketThere(int protocol) const
{
    const Visit visit(there, here);
    return socket(AF_INET, SOCK_RAW | SOCK_CLOEXEC, protocol);
}

void TwoHosts::send(int fd, const char *ip, int port, const void *data, int length)
{
    const sockaddr_in to = socketAddress(ip, port);
    if (sendto(fd, data, size_t(length), 0, reinterpret_cast<const sockaddr *>(&to), sizeof to) != length)
        qFatal("Nothing could be sent to %s", ip);
}

int TwoHosts::receive(int fd, void *data, int size)
{
    pollfd waiting = {fd, POLLIN, 0};
    // A datagram longer than `size` is cut to it, and an error of recv also gives -1.
    return poll(&waiting, 1, 1000) > 0 ? int(recv(fd, data, size_t(size), 0)) : -1;
}

void TwoHosts::startThere(QProcess *process, const QString &program, const QStringList &arguments) const
{
    const Visit visit(there, here);
    // The child is forked from this thread and so inherits the other network.
    process->start(program, arguments);
    process->waitForStarted();
}
