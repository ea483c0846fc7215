// Fetching a newer fixture library. Sceniva's build leaves this to the console.

#include "engine/foundation/host/variants.h"
#include "engine/personality/index/index.h"
#include "engine/services/online/reporting_api.h"
#include "engine/services/online/update_heads.h"

// Fetches the library through a new client for each request. The signals are connected before the
// download is asked for, so its end can't be missed. The client deletes itself through the event
// loop after `finished`, and nobody else keeps a pointer to it.
template <typename Client> static void install_when_done(Client *client)
{
    QObject::connect(client, &Client::downloadReceived, headidx_update_done);
    QObject::connect(client, &Client::finished, client, &QObject::deleteLater);
}

void headlib_request_update()
{
    auto *client = new ReportingAPI;
    client->initNetwork();
    client->connectSignals();
    install_when_done(client);
    client->requestHeadsLibrary();
}

void headlib_download_update()
{
    auto *client = new UpdateHeadsInternal;
    client->init();
    install_when_done(client);
    client->downloadHeadsLibrary();
}
