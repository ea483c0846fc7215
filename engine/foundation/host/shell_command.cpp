/*
 * Runs a command line through sh and blocks until it has ended.
 */
#include <QProcess>

#include "engine/foundation/host/host.h"

void host_run_shell_command(const QString &command)
{
    QProcess::execute("sh", {"-c", command});
}
