#include "sceniva/scene/fetch_file.h"

#include "engine/comms/comms.h"
#include "engine/comms/file_requests.h"
#include "engine/comms/links.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/personality/icons/icons.h"
#include "engine/show/heads/personality.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/own_files.h"
#include "engine/showfile/show_file.h"

#include <QMutexLocker>
#include <algorithm>
#include <atomic>
#include <set>
#include <utility>

// Address of the followed console once its show is here, else 0: only then do its files fit the show.
// vis_fetch_file reads this on the thread of the model loader.
static std::atomic<uint32_t> fetch_source;

static std::set<uint32_t> asked_gobos; // gobos of the show that were requested already
static uint64_t icon_came; // tick when the last icon came that the room doesn't show yet, 0 = none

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
    return may_be_fetched(path) && fs_make_parent_dir(own_file(path));
}

static void request_icon(uint32_t id)
{
    const QString path = icon_file_name(id);
    kftp_request_file(path, fetch_source, own_file(path), [id](KftpResult result) {
        if (result != KFTP_NEW)
            return;
        icon_get(id); // drops the old picture from the icon cache
        icon_came = engine_tick;
    });
}

void vis_want_icon(uint32_t id)
{
    const QMutexLocker lock(&mutex);
    wanted_icons.insert(id);
}

// All consoles number their users' gobos from the same number up, so an id can mean another picture there
// than here.
static void want_gobos()
{
    for (const Personality *person = personalities; person; person = person->next)
        for (int i = 0; person->ranges && i < person->range_count; ++i)
            if (const uint32_t icon = person->ranges[i].icon;
                (icon_is_circular(icon) || icon_kind(icon) == ICON_USER) && asked_gobos.insert(icon).second)
                vis_want_icon(icon);
}

void vis_fetch_from_followed_console()
{
    constexpr uint64_t ticks_of_rest = 5; // icons come in groups: the room is built once, after the last
    const int link = comms_followed_link();
    fetch_source = link >= 0 && comms_links[link].show_taken ? show_data_sync_ip : 0;
    if (icon_came && engine_tick > icon_came + ticks_of_rest) {
        icon_came = 0;
        engine_refresh_flags |= REFRESH_ITEMS;
    }
    if (!fetch_source) {
        asked_gobos.clear();
        return;
    }
    if (engine_refresh_flags & (REFRESH_SHOW | REFRESH_ITEMS))
        want_gobos();
    const QMutexLocker lock(&mutex);
    for (const uint32_t id : std::exchange(wanted_icons, {}))
        request_icon(id);
}

bool vis_fetch_file(const QString &path)
{
    const uint32_t console = fetch_source;
    return console && can_fetch(path) && kftp_get_file(path, console, own_file(path));
}

bool vis_request_file(const QString &path)
{
    if (fetch_source && can_fetch(path))
        kftp_request_file(path, fetch_source, own_file(path), [](KftpResult result) {
            if (result == KFTP_NEW)
                engine_refresh_flags |= REFRESH_ITEMS;
        });
    return path_exists_or_resource(file_in_use(path));
}
