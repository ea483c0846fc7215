#pragma once

#include <QString>

// Whether the name says that there is nothing to see: .wav, .mp3, .m4a or .wma, in small letters.
bool isAudioOnlyFile(const QString &path);
bool isSupportedSampleFormat(int format); // of ffmpeg's, which the layers can play

// Converted media have this rate.
int audioDefaultRate();
bool audioRateIs44100(int rate);
