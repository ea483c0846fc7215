// The files that the text layer shows.
#pragma once

#include <QString>

// The most that is read of a text file. Measuring more would hold up the pictures.
constexpr int MAX_TEXT_FILE_BYTES = 256 * 1024;

// Reads UTF-8, UTF-16 with its byte order mark, or else the Western encoding of Windows. Gives an empty text
// and a log line when there is nothing to show.
QString readTextFile(const QString &path);
