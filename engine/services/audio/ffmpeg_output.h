// What ffmpeg prints of a file that it has opened.
#pragma once

#include <QString>
#include <optional>

bool ffmpeg_opened_ogg(const QString &output);      // also for Opus
bool ffmpeg_repeats_the_end(const QString &output); // when asked for a time behind it
// In milliseconds. 0 when ffmpeg can't tell, nothing when it opened no file.
std::optional<int> ffmpeg_duration(const QString &output);
