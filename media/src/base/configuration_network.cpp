// The media server's own address, in the engine and in the operating system.

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/universes.h"
#include "engine/startup/startup.h"
#include "media/src/base/configuration.h"
#include "media/src/base/engine_setup.h"

#include <QDateTime>
#include <QDebug>
#include <QFile>
#include <QProcess>
#include <QtEndian>

static void set_local_address(const QHostAddress &address, const QHostAddress &mask)
{
    const QMutexLocker lock(&enginePassMutex);
    NetIface &primary = net_iface_table[NET_IFACE_PRIMARY];
    primary.address = net_console_ip = qToBigEndian(address.toIPv4Address());
    primary.mask = net_console_mask = qToBigEndian(mask.toIPv4Address());
}

QHostAddress Configuration::ipAddress() const
{
    return QHostAddress(qFromBigEndian(net_iface_table[NET_IFACE_PRIMARY].address));
}

QHostAddress Configuration::subnetMask() const
{
    return QHostAddress(qFromBigEndian(net_iface_table[NET_IFACE_PRIMARY].mask));
}

void Configuration::setNetwork(const QHostAddress &address, const QHostAddress &mask)
{
    choosePortOf(qToBigEndian(address.toIPv4Address()));
    const bool moved = address != ipAddress();
    if (!moved && mask == subnetMask())
        return save();
    if (moved)
        qDebug() << "IP address changed to" << address;
    set_local_address(address, mask);
    writeNetworkInterfaces();
    if (moved)
        emit interfaceChanged(address);
    emit networkSettingsChanged();
    save();
}

void Configuration::followNetwork()
{
    {
        const QMutexLocker lock(&enginePassMutex);
        if (!followLocalAddress())
            return;
    }
    emit interfaceChanged(ipAddress());
    emit networkSettingsChanged();
}

void Configuration::writeNetworkInterfaces() const
{
    if (!QFile::exists(interfacesFile))
        return;
    ReplaceFile file(interfacesFile);
    if (file.stream())
        fprintf(file.stream(),
                "# Network configuration written by Vendrel %s\n"
                "#\n"
                "# AUTOMATICALLY GENERATED FILE : DO NOT EDIT\n"
                "\n"
                "# Loopback\n"
                "auto lo\n"
                "iface lo inet loopback\n"
                "\n"
                "# Primary network\n"
                "auto eth0\n"
                "iface eth0 inet static\n"
                "address %s\n"
                "netmask %s\n"
                "post-up route add -net 224.0.0.0 netmask 240.0.0.0 dev eth0\n"
                "post-up route add default dev eth0\n"
                "pre-down route del -net 224.0.0.0 netmask 240.0.0.0\n"
                "\n",
                qPrintable(QDateTime::currentDateTime().toString("yyyy-MM-dd hh:mm:ss")),
                qPrintable(ipAddress().toString()), qPrintable(subnetMask().toString()));
    if (!file.stream() || !file.finish()) {
        log_printf(LEVEL_ERROR, "Couldn't write to %s", qPrintable(interfacesFile));
        return;
    }
    runCommand("ifdown eth0");
    runCommand("ifup eth0");
}

void Configuration::runCommand(const char *command)
{
    QStringList words = QString::fromUtf8(command).split(' ', Qt::SkipEmptyParts);
    const QString program = words.takeFirst();
    const int result = QProcess::execute(program, words);
    if (result < 0)
        log_printf(LEVEL_ERROR, "\"%s\" failed : %d", command, result);
}
