#include "engine/comms/show_copies.h"

#include <QCoreApplication>
#include <QDirIterator>
#include <QFileInfo>
#include <QHostAddress>
#include <QRegularExpression>
#include <QThreadPool>
#include <QtEndian>
#include <algorithm>
#include <functional>
#include <vector>

#include "engine/comms/comms.h"
#include "engine/comms/home.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/personality/icons/icons.h"
#include "engine/show/edits/show_state.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/own_files.h"

static constexpr char FOLDER[] = "show/synced";

bool comms_is_copied_show(const QString &path)
{
    return path.startsWith(datadir_file_path(FOLDER) + '/');
}

// A copy bears the show's own name, as paperwork is titled by it. A folder for each console keeps it apart
// from the user's shows and those of other consoles: a guest's show can have the same name as the user's
// show, and a guest's console the same address as the user's console.
QString show_copy_place(const char *show_file, uint32_t console)
{
    const QString file = QString::fromUtf8(show_file).replace('\\', '/');
    const QString name = fs_safe_name(QFileInfo(file).completeBaseName());
    char label[64];
    comms_console_label(console, label);
    // Status files can't hold double quotes, and disks of other systems don't allow any of these characters
    // in names.
    static const QRegularExpression unusual(R"(["*:<>?|\x01-\x1f])");
    const QString folder = fs_safe_name(QString::fromUtf8(label)).replace(unusual, "_");
    const QString path = datadir_file_path(FOLDER + ('/' + folder + '/' + name) + ".shw");
    const bool usable = !name.isEmpty() && path.toUtf8().size() < PATH_FIELD_SIZE;
    return usable ? path : datadir_file_path(FOLDER + QString("/show.shw"));
}

// Removes the oldest copies, as every console brings more. The latest one of the home's shows stays: there
// may be no other copy of that show.
void remove_old_show_copies(const QString &in_use)
{
    constexpr int others = 10;
    std::vector<QFileInfo> copies;
    for (QDirIterator each(datadir_file_path(FOLDER), {"*.shw"}, QDir::Files | QDir::Hidden,
                           QDirIterator::Subdirectories);
         each.hasNext();)
        copies.emplace_back(each.next());
    std::ranges::sort(copies, std::greater(), &QFileInfo::lastModified);
    const auto latest_of = [&copies](uint32_t console) {
        const QString address = ' ' + QHostAddress(qFromBigEndian(console)).toString();
        return std::ranges::find_if(
            copies, [&address](const QFileInfo &copy) { return copy.path().endsWith(address); });
    };
    const auto of_home = latest_of(comms_home_ip), of_chosen = latest_of(comms_target_ip);
    for (auto copy = copies.begin(); copy != copies.end(); ++copy) {
        if (copy - copies.begin() <= others || copy == of_home || copy == of_chosen ||
            copy->filePath() == in_use)
            continue;
        fs_remove_file(copy->filePath());
        fs_remove_dir_recursive(own_files_folder(copy->filePath()));
        QDir().rmdir(copy->path()); // does nothing unless the folder is empty
    }
}

// Which files an earlier copy lends to a new copy. A backup console may have the show without its models, and
// under another name, so the copy of its show gets all files.
Lent files_to_lend(bool other_console, bool same_rig)
{
    return !same_rig ? Lent::none : other_console ? Lent::all : Lent::lent_ones;
}

void lend_files(const QString &earlier, const QString &copy, Lent files)
{
    if (files == Lent::none || earlier == copy)
        return;
    QThreadPool::globalInstance()->start([earlier, copy, all = files == Lent::all] {
        if (!own_files_lend(earlier, copy, all))
            return;
        const auto show_them = [] {
            icons_forget_pictures();
            engine_refresh_flags |= REFRESH_ITEMS;
        };
        QMetaObject::invokeMethod(qApp, show_them, Qt::QueuedConnection);
    });
}
