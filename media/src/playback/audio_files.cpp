/*
 * Judges a file by the letters after its last dot, without opening it.
 */
#include "media/src/playback/audio_files.h"

#include <QFileInfo>
#include <QStringList>

bool isAudioOnlyFile(const QString &path)
{
    static const QStringList SUFFIXES{"wav", "mp3", "m4a", "wma"};
    return SUFFIXES.contains(QFileInfo(path).suffix());
}
