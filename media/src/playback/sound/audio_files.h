#pragma once

#include <QString>

// Whether the name says that there is nothing to see: .wav, .mp3, .m4a or .wma, in small letters.
bool isAudioOnlyFile(const QString &path);
bool isSupportedSampleFormat(int format); // whether layers can play this format of FFmpeg's

// The sample rate of converted media.
int audioDefaultRate();
bool audioRateIs44100(int rate);
