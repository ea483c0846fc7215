/*
 * Hands one file, the packed heads library, to a downloader that stores it under the data
 * directory. init() has to come first, as it makes the downloader. The end is told by finished().
 */
#include "engine/services/online/update_heads.h"

#include "engine/personality/index/index.h"
#include "engine/services/online/owned_downloader.h"
#include "engine/services/online/service_settings.h"
#include "engine/show/settings/data_dir.h"

void UpdateHeadsInternal::init()
{
    downloader = make_owned_downloader(this, &UpdateHeadsInternal::finished);
}

void UpdateHeadsInternal::downloadHeadsLibrary()
{
    const QString host = service_setting(SETTING_LIBRARY_SERVER);
    // Without a host or a downloader, finished() is emitted before this call returns, so the
    // caller must be connected by then.
    if (host.isEmpty() || !downloader) {
        emit finished();
        return;
    }
    downloader->addFile("http://" + host + ":8080/heads.all", datadir_root() + "/show/heads/heads.all",
                        tr("Heads library"), 0, {}, false, headlib_is_whole);
    downloader->start(false);
}
