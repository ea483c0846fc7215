// The ffmpeg commands of the conversion, as lists of arguments.
#pragma once

#include <QStringList>

class MediaAnalysis;

// The start of each command: ffmpeg, its usual options, and the input.
QStringList ffmpegCommand(const QString &input, const QStringList &inputOptions = {});

// A film becomes VP9 with key frames only, so that the layers can jump in it, and sound becomes 16-bit PCM.
// What the layers can play already stays as it is. `passLog` is the start of a file name.
QStringList firstPassCommand(const MediaAnalysis &media, const QString &passLog);
QStringList secondPassCommand(const MediaAnalysis &media, const QString &passLog, const QString &output);
// Attaches the file of details to the converted film. A sound file can't hold it.
QStringList attachCommand(const MediaAnalysis &media, const QString &input, const QString &details,
                          const QString &output);

// FFmpeg writes the loudness at the end of its output.
QStringList loudnessCommand(const MediaAnalysis &media, int stream);
QStringList stillCommand(const MediaAnalysis &media, const QString &output); // makes a PNG file
QStringList thumbnailCommand(const MediaAnalysis &media, const QString &output, bool firstPicture = false);
