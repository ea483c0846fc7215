#include "engine/services/online/remote_assistance.h"

#include <QProcess>
#include <csignal>
#include <sys/prctl.h>

#include "engine/foundation/host/logger.h"
#include "engine/services/online/reporting_api.h"
#include "engine/services/online/service_settings.h"
#include "engine/show/settings/data_dir.h"

// A tunnel ends with the program, also when that is killed: nobody else would close it.
class TunnelProcess : public QProcess
{
    using QProcess::QProcess;
    void setupChildProcess() override { prctl(PR_SET_PDEATHSIG, SIGTERM); }
};

uint32_t RemoteAssistance::start(uint32_t number)
{
    auto *client = new ReportingAPI(this);
    client->initNetwork();
    connect(client, &ReportingAPI::keyReceived, this, &RemoteAssistance::openTunnel);
    connect(client, &ReportingAPI::finished, client, &QObject::deleteLater);
    client->requestRemoteAssistance(int(number));
    return number;
}

bool RemoteAssistance::writeKey(const QString &key)
{
    const QByteArray bytes = key.trimmed().toUtf8() + '\n'; // ssh takes no key without its last line's end
    const bool written =
        keyFile.open() && keyFile.resize(0) && keyFile.write(bytes) == bytes.size() && keyFile.flush();
    keyFile.close();
    return written;
}

void RemoteAssistance::openTunnel(const QString &key, const QString &userName, const QString &hostName)
{
    const QString knownHosts = service_setting(SETTING_SUPPORT_KNOWN_HOSTS);
    // ssh would take a user name with a dash in front for an option.
    if (key.isEmpty() || userName.isEmpty() || userName.startsWith('-') || hostName.isEmpty() ||
        knownHosts.isEmpty() || !writeKey(key))
        return;
    stop();
    process = new TunnelProcess(this);
    connect(process, qOverload<int, QProcess::ExitStatus>(&QProcess::finished), this,
            &RemoteAssistance::onEnded);
    connect(process, &QProcess::errorOccurred, this, &RemoteAssistance::onEnded);
    QStringList arguments = {"-i", keyFile.fileName(), "-N", "-q", "-R", "12345:localhost:22"};
    // ssh runs only as long as there is a tunnel, asks the user nothing, and offers no key but this one: a
    // server turns away a client that tries many.
    for (const char *option :
         {"ExitOnForwardFailure=yes", "BatchMode=yes", "IdentitiesOnly=yes", "ServerAliveInterval=15"})
        arguments += {"-o", option};
    arguments += {"-o", "StrictHostKeyChecking=yes", "-o", "GlobalKnownHostsFile=/dev/null"};
    arguments += {"-o", "UserKnownHostsFile=\"" + datadir_file_path(knownHosts) + '"'};
    arguments += userName + '@' + hostName;
    process->start("ssh", arguments);
}

void RemoteAssistance::stop()
{
    constexpr int TIME_TO_END_MS = 1000;
    QProcess *client = process;
    if (!client)
        return;
    release();
    client->terminate();
    // The next tunnel needs the same port.
    if (!client->waitForFinished(TIME_TO_END_MS))
        client->kill();
}

void RemoteAssistance::onEnded()
{
    const QString reason = process->error() == QProcess::UnknownError
                               ? QString("ssh gave %1").arg(process->exitCode())
                               : process->errorString();
    log_printf(LEVEL_ERROR, "The tunnel for remote assistance has ended: %s", qUtf8Printable(reason));
    release();
}

void RemoteAssistance::release()
{
    process->disconnect(this);
    process->deleteLater();
    process = nullptr;
}
