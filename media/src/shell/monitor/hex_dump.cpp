/*
 * Formats bytes as hexadecimal text and delivers it as a string or to a logger. Two functions
 * build the lines, as a table or as plain rows, and two others join or log any such list. The
 * public functions each pair one of the former with one of the latter.
 */
#include "media/src/shell/monitor/hex_dump.h"

#include <QByteArrayList>
#include <algorithm>

static QByteArrayList hexDumpTable(const QByteArray &bytes)
{
    const QByteArray dashes(20, '-');
    QByteArrayList lines{"|offs|" + dashes + " bytes " + dashes + "|----- ascii-----|"};
    // The limit makes 62 full rows and one of 8 bytes.
    const QByteArray shown = bytes.left(HEX_DUMP_LIMIT);
    for (int offset = 0; offset < shown.size(); offset += HEX_DUMP_ROW) {
        const QByteArray row = shown.mid(offset, HEX_DUMP_ROW);
        QByteArray characters = row;
        // Bytes from 0x80 up become dots too: a signed char is below the space, an unsigned one
        // above the tilde.
        std::replace_if(
            characters.begin(), characters.end(), [](char c) { return c < ' ' || c > '~'; }, '.');
        // Sixteen bytes take 47 characters, two digits each and 15 spaces between. Padding a short
        // last row to that width keeps the bars in line.
        lines += '|' + QByteArray::number(offset, 16).rightJustified(4, '0') + '|' +
                 row.toHex(' ').leftJustified(3 * HEX_DUMP_ROW - 1) + '|' +
                 characters.leftJustified(HEX_DUMP_ROW) + '|';
    }
    if (shown.size() == HEX_DUMP_LIMIT)
        lines += "...";
    return lines;
}

static QByteArrayList hexDumpRows(const QByteArray &bytes, int bytesPerRow)
{
    // A step of at least 1 is needed for the loop to advance.
    const int step = std::clamp(bytesPerRow, 1, HEX_DUMP_ROW);
    QByteArrayList lines;
    for (int offset = 0; offset < bytes.size(); offset += step)
        lines += bytes.mid(offset, step).toHex(' ');
    return lines;
}

static QString dump_as_text(const QByteArrayList &lines)
{
    return lines.isEmpty() ? QString() : QString::fromLatin1(lines.join('\n') + '\n');
}

static void dump_to_log(const QByteArrayList &lines, Logger *logger)
{
    if (!logger)
        return;
    const QMutexLocker lock(&logger->mutex);
    for (const QByteArray &line : lines)
        logger->writeLine(line.constData());
}

QString hexDumpToString(const QByteArray &bytes)
{
    return dump_as_text(hexDumpTable(bytes));
}

QString hexRowsToString(const QByteArray &bytes, int bytesPerRow)
{
    return dump_as_text(hexDumpRows(bytes, bytesPerRow));
}

void hexDumpToLog(const QByteArray &bytes, Logger *logger)
{
    dump_to_log(hexDumpTable(bytes), logger);
}

void hexRowsToLog(const QByteArray &bytes, Logger *logger)
{
    dump_to_log(hexDumpRows(bytes, HEX_DUMP_ROW), logger);
}
