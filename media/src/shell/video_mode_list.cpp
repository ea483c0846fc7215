/*
 * Turns a text file into a map from monitor combinations to output modes, and looks up the mode
 * for the monitors at hand. Reading goes line by line: a line sets either the default or one
 * combination, and a bad combination is logged and skipped. Lookups sort their modes and need an
 * exact match with a key; without one they give the default.
 */
#include "media/src/shell/video_mode_list.h"

#include "engine/foundation/host/logger.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QTextStream>
#include <algorithm>

// A mode from three numbers of a line. Numbers that don't fit become 0.
static TimingMode mode_of(const QStringList &numbers, int first)
{
    return {numbers[first].toUInt(), numbers[first + 1].toUInt(), numbers[first + 2].toUInt()};
}

bool VideoModeList::ShortestFirst::operator()(const Combination &a, const Combination &b) const
{
    // Length decides first, then the modes one by one: a single 1920x1080@60 comes before the pair
    // 1024x768@60, 1024x768@60.
    return a.size() != b.size() ? a.size() < b.size()
                                : std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end());
}

void VideoModeList::load(const QString &fileName)
{
    // Cleared before the file is opened, so that a failure leaves an empty list and FALLBACK, not
    // the old entries.
    combinations.clear();
    defaultMode = FALLBACK;
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text)) {
        log_printf(LEVEL_ERROR, "Couldn't open '%s'", qPrintable(QFileInfo(file).absoluteFilePath()));
        return;
    }
    QTextStream text(&file);
    QString line;
    for (int number = 1; text.readLineInto(&line); ++number)
        readLine(line.trimmed().toLower(), fileName, number);

    if (combinations.empty())
        log_printf(LEVEL_ERROR, "No entries in '%s'", qPrintable(fileName));
    // FALLBACK was set before reading, so the rate is 0 here only if a default line gave 0 or a
    // number too big.
    if (!defaultMode.rate) {
        log_printf(LEVEL_ERROR, "No default mode in '%s'", qPrintable(fileName));
        defaultMode = FALLBACK;
    }
}

void VideoModeList::readLine(const QString &line, const QString &fileName, int number)
{
    if (line.isEmpty() || line.startsWith('#'))
        return;
    if (line.startsWith('d')) {
        readDefault(line);
    } else if (const char *error = readCombination(line)) {
        log_printf(LEVEL_ERROR, "'%s': error at line %d: %s", qPrintable(fileName), number, error);
    }
}

void VideoModeList::readDefault(const QString &line)
{
    static const QRegularExpression pattern("(\\w+)\\s+(\\d+)\\D+(\\d+)\\D+(\\d+)");
    // In "default 1920x1080@60" capture 0 is the whole match and 1 the word, so the numbers start
    // at 2.
    const QRegularExpressionMatch match = pattern.match(line);
    if (match.hasMatch())
        defaultMode = mode_of(match.capturedTexts(), 2);
}

const char *VideoModeList::readCombination(const QString &line)
{
    static const QRegularExpression separator("\\D+");
    // "1280x1024@60 -> 1920x1080@60" gives six numbers: the last three are the output, those
    // before it the monitors.
    const QStringList numbers = line.split(separator, Qt::SkipEmptyParts);
    if (numbers.size() % 3)
        return "wrong number of parameters";
    if (numbers.size() < 6)
        return "too few parameters";
    Combination key;
    const int last = numbers.size() - 3;
    for (int i = 0; i < last; i += 3)
        key.append(mode_of(numbers, i));
    // This adds an entry with rate 0 if the key is new. Another rate means that an earlier line
    // has set it, and that line wins.
    TimingMode &mode = combinations[key];
    if (mode.rate)
        return "combination already used";
    mode = mode_of(numbers, last);
    return nullptr;
}

TimingMode VideoModeList::modeFor(QList<TimingMode> modes) const
{
    // The list is a copy, so sorting it leaves the caller's order alone.
    std::sort(modes.begin(), modes.end());
    const auto found = combinations.find(modes);
    return found != combinations.end() && found->second.rate ? found->second : defaultMode;
}

TimingMode VideoModeList::modeForPair(const TimingMode &first, const TimingMode &second) const
{
    QList<TimingMode> modes;
    for (const TimingMode &mode : {first, second}) {
        if (mode.rate)
            modes.append(mode);
    }
    return modeFor(modes);
}

void VideoModeList::dump() const
{
    for (const auto &[key, value] : combinations) {
        QString line;
        for (const TimingMode &mode : key)
            line += QString("%1x%2 @ %3 ").arg(mode.width).arg(mode.height).arg(mode.rate);
        line += QString("-> %1x%2 @ %3").arg(value.width).arg(value.height).arg(value.rate);
        log_printf(LEVEL_DEBUG, "%s", qPrintable(line));
    }
}
