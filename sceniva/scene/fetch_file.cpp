#include "sceniva/scene/fetch_file.h"

#include "engine/comms/comms.h"
#include "engine/comms/file_requests.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/personality/icons/icons.h"
#include "engine/showfile/data_dir.h"
#include "engine/showfile/show_file.h"

#include <QMutexLocker>
#include <algorithm>
#include <atomic>
#include <set>
#include <utility>

// vis_fetch_file runs on the thread of the model loader, and show_data_sync_ip belongs to the engine's.
static std::atomic<uint32_t> fetch_source;

static QMutex mutex; // guards what follows
static std::set<uint32_t> wanted_icons;

// ".." in a name must not lead out of the folders that another console may write to.
static bool may_be_fetched(const QString &path)
{
    QStringList folders{datadir_file_path("show/bitmaps"), datadir_show_file("models")};
    for (const QString &folder : datadir_search_paths())
        folders += folder + "/models";
    const QString file = QDir::cleanPath(QFileInfo(path).absoluteFilePath());
    return std::any_of(folders.begin(), folders.end(), [&file](const QString &folder) {
        return file.startsWith(QDir::cleanPath(QFileInfo(folder).absoluteFilePath()) + '/');
    });
}

static bool can_fetch(const QString &path)
{
    return !path.startsWith(":/") && may_be_fetched(path) && fs_make_parent_dir(path);
}

// When the console has another file than the one that is here, the room is built again.
static void request_from_console(const QString &path)
{
    kftp_request_file(path, show_data_sync_ip, path, [](KftpResult result) {
        if (result == KFTP_NEW)
            engine_refresh_flags |= REFRESH_ITEMS;
    });
}

void vis_want_icon(uint32_t id)
{
    const QMutexLocker lock(&mutex);
    wanted_icons.insert(id);
}

void vis_fetch_from_followed_console()
{
    fetch_source = show_data_sync_ip;
    const QMutexLocker lock(&mutex);
    if (show_data_sync_ip)
        for (const uint32_t id : std::exchange(wanted_icons, {}))
            if (const QString path = icon_file_name(id); fs_make_parent_dir(path))
                request_from_console(path);
}

bool vis_fetch_file(const QString &path)
{
    const uint32_t console = fetch_source;
    if (console && can_fetch(path))
        kftp_get_file(path, console, path);
    return path_exists_or_resource(path);
}

bool vis_request_file(const QString &path)
{
    if (show_data_sync_ip && can_fetch(path))
        request_from_console(path);
    return path_exists_or_resource(path);
}
