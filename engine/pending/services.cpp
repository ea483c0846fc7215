// The harmless least of calls to services that aren't built yet.

#include "engine/services/audio.h"
#include "engine/services/chauvet.h"
#include "engine/services/lyntec.h"
#include "engine/services/media_servers.h"
#include "engine/services/reporting_api.h"
#include "engine/services/update_heads.h"

MediaServerEntry media_servers[MEDIA_SERVERS];
LyntecPanel lyntec_panels[LYNTEC_PANELS];

int chauvet_add_node(uint32_t)
{
    return 1;
}

const PersonRange *media_value_label(int, int *count, int, int)
{
    *count = 0;
    return nullptr;
}

QImage media_entry_update(int, int, int)
{
    return {};
}

void media_mark_heads() {}

void ReportingAPI::initNetwork() {}

void ReportingAPI::connectSignals() {}

int ReportingAPI::requestHeadsLibrary()
{
    emit finished();
    return 0;
}

void UpdateHeadsInternal::init() {}

void UpdateHeadsInternal::downloadHeadsLibrary()
{
    emit finished();
}

AudioManager *audio_manager()
{
    return nullptr;
}

void media_servers_reset()
{
    for (MediaServerEntry &server : media_servers)
        server = {};
}
