// The table of media servers in a program that is one itself.

#include "engine/citp/log.h"
#include "engine/foundation/host/variants.h"
#include "engine/services/media_servers.h"

void media_log(int server, const char *text)
{
    qCWarning(log_category_citp) << "Media server:" << server + 1 << "-" << text;
}

bool media_runs_local_server()
{
    return true;
}

void media_close_connection(int) {}

void media_reset_client() {}
