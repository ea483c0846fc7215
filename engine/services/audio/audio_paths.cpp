/*
 * Builds paths in the show's audio folder and derives the names that belong to one file.
 */
#include "engine/services/audio/audio_paths.h"

#include "engine/foundation/files/files.h"
#include "engine/show/settings/data_dir.h"

QString audio_folder_path()
{
    return datadir_show_file("audio") + QDir::separator();
}

QString audio_file_path(const QString &name)
{
    const QString folder = QDir(audio_folder_path()).absolutePath() + '/';
    if (name.isEmpty())
        return folder;
    // cleanPath resolves the dots first, so "a/../b.wav" gives b.wav in the folder and "../b.wav"
    // gives an empty text. The folder's closing slash keeps a neighbour such as "audio2" from
    // matching.
    const QString path = QDir::cleanPath(folder + name);
    return path.startsWith(folder) ? path : QString();
}

AudioFilePaths::AudioFilePaths(const QString &name) : audioPath(audio_file_path(name))
{
    const QString safe = fs_safe_name(name);
    // If the name passes fs_safe_name unchanged, "song.live.mp3" gives "song", "live.mp3" and a
    // folder "song_live.mp3".
    const int point = safe.indexOf('.');
    baseName = safe.left(point); // without a point both are the whole name
    extension = safe.mid(point + 1);
    itemFolder = audio_file_path({}) + "_bin/" + baseName + '_' + extension;
}
