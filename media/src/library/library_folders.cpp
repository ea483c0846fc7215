#include "media/src/library/library_folders.h"

#include "engine/foundation/files/files.h"
#include "media/src/library/media_names.h"

#include <QDir>
#include <QElapsedTimer>
#include <QMutex>
#include <algorithm>
#include <map>

namespace
{

constexpr qint64 LONGEST_ABSENCE_MS = 60'000; // how long a disk that fell out may be away

struct OwnFolder {
    QString name;
    QElapsedTimer away; // runs while another folder stands in
};

QMutex own_folders_mutex;
std::map<QString, OwnFolder> own_folders; // by own_key

QString own_key(const QFileInfo &folder)
{
    return fs_join2(folder.absolutePath(), threeDigitNumber(folderNumber(folder.fileName())));
}

QStringList films_of_index(const QFileInfo &folder)
{
    constexpr int fileField = 8;
    QStringList films;
    QFile index(fs_join2(folder.absolutePath(), MEDIA_INDEX));
    if (!index.open(QIODevice::ReadOnly))
        return films;
    while (!index.atEnd()) {
        const QStringList fields = QString::fromUtf8(index.readLine()).trimmed().split(',');
        if (fields.size() > fileField && fields[0].toUInt() == folderNumber(folder.fileName()))
            films += fs_safe_name(fields[fileField]);
    }
    return films;
}

// The better folder for a library has more films of the index: a folder of old versions has few. Folders with
// blanks in their names come last: file managers made them as copies, such as "012_Concert (copy)".
bool is_better_folder(const QFileInfo &folder, const QFileInfo &other, const QStringList &films)
{
    const bool isName = !folder.fileName().contains(' '), isOther = !other.fileName().contains(' ');
    const auto count = [&films](const QFileInfo &one) {
        const QDir dir(one.filePath());
        return std::count_if(films.begin(), films.end(),
                             [&](const QString &film) { return dir.exists(film); });
    };
    if (isName != isOther)
        return isName;
    const auto has = count(folder), otherHas = count(other);
    return has != otherHas ? has > otherHas : fs_file_time(other) < fs_file_time(folder);
}

// Chooses the library's folder among all whose names begin with its number.
QFileInfo choose_folder(const QList<QFileInfo> &folders)
{
    OwnFolder &own = own_folders[own_key(folders.first())];
    for (const QFileInfo &folder : folders) {
        if (folder.fileName() == own.name) {
            own.away.invalidate();
            return folder;
        }
    }
    const QStringList films = folders.size() > 1 ? films_of_index(folders.first()) : QStringList();
    QFileInfo best = folders.first();
    for (const QFileInfo &folder : folders)
        if (is_better_folder(folder, best, films))
            best = folder;
    if (!own.away.isValid())
        own.away.start();
    const bool isFree = own.name.isEmpty() || own.away.hasExpired(LONGEST_ABSENCE_MS);
    if (isFree && !best.fileName().contains(' '))
        own = {best.fileName(), {}};
    return best;
}

} // namespace

QList<QFileInfo> libraryFolders(const QString &mediaFolder)
{
    std::map<uint32_t, QList<QFileInfo>> folders;
    for (const QFileInfo &folder : fs_list_entries(QDir(mediaFolder))) {
        const uint32_t number = folderNumber(folder.fileName());
        if (number >= 1 && number <= LAST_LIBRARY)
            folders[number] += folder;
    }
    const QMutexLocker lock(&own_folders_mutex);
    QList<QFileInfo> list;
    for (const auto &[number, all] : folders)
        list += choose_folder(all);
    return list;
}

bool isOwnFolder(const QFileInfo &folder)
{
    const QMutexLocker lock(&own_folders_mutex);
    const auto own = own_folders.find(own_key(folder));
    return own != own_folders.end() && own->second.name == folder.fileName();
}
