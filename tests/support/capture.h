#pragma once

#include <QProcess>
#include <QTemporaryFile>
#include <arpa/inet.h>
#include <linux/if_ether.h>
#include <sys/socket.h>
#include <unistd.h>

// Keeps every packet of this host in a file that Wireshark's programs read.
class Capture
{
public:
    Capture() : fd(socket(AF_PACKET, SOCK_RAW, htons(ETH_P_ALL)))
    {
        const uint32_t header[] = {0xA1B2C3D4, 0x00040002, 0, 0, 0xFFFF, 1}; // pcap 2.4, Ethernet
        file.open();
        file.write(reinterpret_cast<const char *>(header), sizeof header);
    }
    ~Capture() { close(fd); }

    void take()
    {
        char packet[0xFFFF];
        for (ssize_t length; (length = recv(fd, packet, sizeof packet, MSG_DONTWAIT)) > 0;) {
            const uint32_t header[] = {0, 0, uint32_t(length), uint32_t(length)};
            file.write(reinterpret_cast<const char *>(header), sizeof header);
            file.write(packet, length);
        }
        file.flush();
    }
    // What Wireshark makes of the packets that pass a filter: a line each, with a field and its complaints.
    QStringList dissect(const QString &filter, const QString &field)
    {
        take();
        QProcess tshark;
        tshark.start("tshark",
                     {"-r", path(), "--enable-heuristic", "rdmnet_tcp", "--enable-heuristic", "rdmnet_udp",
                      "-Y", filter, "-T", "fields", "-e", field, "-e", "_ws.expert.message"});
        tshark.waitForFinished(100000);
        return QString(tshark.readAllStandardOutput()).split('\n', Qt::SkipEmptyParts);
    }
    QString path() const { return file.fileName(); }

private:
    int fd;
    QTemporaryFile file;
};
