/*
 * Answers questions about an input file from the text ffmpeg printed about it. Each pattern is
 * built once and matches at the start of a line, so other output may come before it.
 */
#include "engine/services/audio/ffmpeg_output.h"

#include <QRegularExpression>
#include <algorithm>
#include <climits>

bool ffmpeg_opened_ogg(const QString &output)
{
    static const QRegularExpression input("^Input #0, ogg,", QRegularExpression::MultilineOption);
    return input.match(output).hasMatch();
}

bool ffmpeg_repeats_the_end(const QString &output)
{
    static const QRegularExpression input("^Input #0, (ogg|mpegts),", QRegularExpression::MultilineOption);
    return input.match(output).hasMatch();
}

// "  Duration: 00:03:25.43, start: ...", or "N/A" for the time.
std::optional<int> ffmpeg_duration(const QString &output)
{
    static const QRegularExpression line(R"(^ *Duration: *(?:(\d+):(\d+):(\d+)(?:\.(\d+))?)?)",
                                         QRegularExpression::MultilineOption);
    const QRegularExpressionMatch time = line.match(output);
    // With "N/A" the line still matches, but its groups are empty and count as 0, so the result is
    // 0.
    if (!time.hasMatch())
        return {};
    const auto part = [&time](int i) { return qint64(time.captured(i).toUInt()); };
    const qint64 seconds = (part(1) * 60 + part(2)) * 60 + part(3);
    // "00:03:25.43" gives 205 * 1000 + 43 * 10 = 205430; two decimals are expected.
    return int(std::min<qint64>(seconds * 1000 + part(4) * 10, INT_MAX));
}
