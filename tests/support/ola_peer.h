// The Open Lighting Architecture as the other end of a protocol.
#pragma once

#include <QFile>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>

#include "tests/support/two_hosts.h"

class OlaPeer
{
public:
    // It runs on the other host, or without `hosts` on this one. Its dummies are seven RDM devices.
    explicit OlaPeer(const TwoHosts *hosts, bool with_dummies = false) : hosts(hosts)
    {
        for (const char *plugin :
             {"espnet", "ftdidmx", "gpio", "karate", "kinet", "milinst", "opendmx", "openpixelcontrol", "osc",
              "renard", "sandnet", "spi", "stageprofi", "uartdmx", "usbdmx", "usbserial"})
            configure(plugin, "enabled = false\n");
        configure("dummy", with_dummies ? "enabled = true\nack_timer_count = 1\n" : "enabled = false\n");
        // The daemon refuses to run as root, which every user is in here.
        start(&daemon, "unshare",
              {"--map-user=1000", "--map-group=1000", "olad", "-c", folder.path(), "--no-http", "-l", "1"});
    }
    ~OlaPeer()
    {
        daemon.terminate();
        daemon.waitForFinished();
    }

    QString run(const QString &program, const QStringList &arguments) const
    {
        QProcess process;
        start(&process, program, arguments);
        process.waitForFinished(-1);
        return process.readAllStandardOutput();
    }
    // Connects one of its universes with a port of a protocol.
    void patch(const char *protocol, int port, int universe, bool input)
    {
        QStringList arguments = {"-d", device(protocol),         "-p", QString::number(port),
                                 "-u", QString::number(universe)};
        run("ola_patch", input ? arguments << "-i" : arguments);
    }
    QString device(const char *protocol)
    {
        if (devices.isEmpty())
            devices = run("ola_dev_info", {});
        const QRegularExpression line(QString("Device (\\d+): %1").arg(QRegularExpression::escape(protocol)));
        return line.match(devices).captured(1);
    }
    // Records what its universes get until the process ends, after two seconds.
    QString startRecording(QProcess *process, const QString &universes) const
    {
        const QString file = folder.filePath("recorded");
        start(process, "timeout", {"-s", "INT", "2", "ola_recorder", "-r", file, "-u", universes});
        return file;
    }

    void start(QProcess *process, const QString &program, const QStringList &arguments) const
    {
        if (hosts)
            hosts->startThere(process, program, arguments);
        else
            process->start(program, arguments);
    }

private:
    void configure(const QString &plugin, const char *text) const
    {
        QFile file(folder.filePath("ola-" + plugin + ".conf"));
        file.open(QIODevice::WriteOnly);
        file.write(text);
    }

    const TwoHosts *hosts;
    QTemporaryDir folder;
    QProcess daemon;
    QString devices;
};
