#pragma once

#include <QString>

// Whether the name says that there is nothing to see: .wav, .mp3, .m4a or .wma, in small letters.
bool isAudioOnlyFile(const QString &path);
