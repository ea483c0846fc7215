// Bytes as lines of text, for diagnostics.
//
//   table: |0000|41 00 7f                                       |A..             |   under a header
//   rows:  41 00 7f
#pragma once

#include <QByteArray>
#include <QString>

#include "engine/foundation/host/logger.h"

constexpr int HEX_DUMP_ROW = 16;     // bytes in a row of a table
constexpr int HEX_DUMP_LIMIT = 1000; // the most bytes of a table, which then ends in "..."

QString hexDumpToString(const QByteArray &bytes);
QString hexRowsToString(const QByteArray &bytes, int bytesPerRow); // 1 to 16

// These functions write a dump in one go, so that no line of another thread comes in between. Without a
// logger they do nothing.
void hexDumpToLog(const QByteArray &bytes, Logger *logger = Logger::instance());
void hexRowsToLog(const QByteArray &bytes, Logger *logger = Logger::instance());
