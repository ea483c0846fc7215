/*
 * Keeps the statistics of one timer and renders them as a line for a terminal, coloured by how
 * slow the code is. stop() turns the start time into a duration and folds it into the figures,
 * unless the run is a settling or an interrupted one. reportLine() only reads them;
 * beginInterval() has to follow it, since it moves the count into the history and clears what
 * belongs to one interval. Minimum, maximum and average run on.
 */
#include "engine/foundation/profiler/timing_entry.h"

#include <numeric>

Q_LOGGING_CATEGORY(profilerCategory, "ardova.profiler.debug")

namespace
{

constexpr qint64 one_ms = 1'000'000;
constexpr qint64 notable_time = 5 * one_ms;
constexpr qint64 slow_average = 10 * one_ms;
constexpr qint64 long_time = 15 * one_ms;
constexpr qint64 very_long_time = 50 * one_ms;
constexpr qint64 interrupted_time = 5000 * one_ms; // a debugger or a sleep, not the code

// For a terminal.
constexpr char ink_plain[] = "\033[m";
constexpr char ink_marked[] = "\033[4m\033[1m";
constexpr char ink_grey[] = "\033[38;5;240m";
constexpr char ink_gold[] = "\033[38;5;220m";
constexpr char ink_orange[] = "\033[38;5;202m";
constexpr char ink_red[] = "\033[38;5;196m";

QString ms_column(qint64 ns)
{
    return QString::asprintf("%8.3f", double(ns) / one_ms);
}

void warn_of_long_task(const TimingEntry &entry, qint64 duration)
{
    qCWarning(profilerCategory).noquote()
        << "Long task:" << ms_column(duration) << ink_gold << entry.name << ink_plain;
    qint64 previous = 0;
    for (const TimingEntry::Lap &lap : entry.laps) {
        // Laps hold offsets from the start, so each step is a difference: laps at 4 and 11 ms show
        // 4 and 7, the second in gold.
        const qint64 delta = lap.offset - previous;
        qCWarning(profilerCategory).noquote() << (delta > notable_time ? ink_gold : ink_plain)
                                              << lap.label.leftJustified(24) << ms_column(delta) << ink_plain;
        previous = lap.offset;
    }
}

const char *line_ink(const TimingEntry &entry, bool rate_is_off)
{
    // The worst case is asked first. The maximum of all time leads to gold at most, so one old
    // peak of 60 ms doesn't keep a line red.
    if (rate_is_off || entry.average > very_long_time || entry.maxSinceReport > very_long_time)
        return ink_red;
    if (entry.average > long_time || entry.maxSinceReport > long_time)
        return ink_orange;
    if (entry.average > slow_average || entry.maximum > long_time)
        return ink_gold;
    return entry.countSinceReport < 5 ? ink_grey : ink_plain;
}

} // namespace

qint64 TimingEntry::stop(qint64 now)
{
    if (!start) {
        qDebug() << "Stopping a non-started timer" << name;
        return 0;
    }
    // Counted before the exits below, so settling and interrupted runs still enter the rate.
    ++countSinceReport;
    const qint64 duration = now - start;
    start = 0;
    if (settle > 0) {
        --settle;
        return duration;
    }
    if (duration > interrupted_time)
        return duration;
    // 0 stands for no value yet, here and in the average.
    minimum = minimum ? std::min(minimum, duration) : duration;
    maximum = std::max(maximum, duration);
    maxSinceReport = std::max(maxSinceReport, duration);
    // With a window of 100, an average of 10 ms and a run of 20 ms give (20 + 10 * 99) / 100 =
    // 10.1 ms. The first run becomes the average itself.
    average = (duration + (average ? average : duration) * (window - 1)) / window;
    if (duration > long_time)
        warn_of_long_task(*this, duration);
    return duration;
}

QString TimingEntry::reportLine() const
{
    // A timer without runs in the remembered intervals is left out, unless its average or maximum
    // has reached 5 ms.
    const qint64 runs = std::accumulate(history.begin(), history.end(), qint64(0));
    if (!runs && average < notable_time && maximum < notable_time)
        return {};
    const QString names = name.leftJustified(24) + threadName.leftJustified(24);
    if (settle > 0)
        return ink_grey + names + "Settling...\n\033[m";

    // Runs per report over the finished intervals; beginInterval adds the present count later.
    const double rate = history.isEmpty() ? 0 : double(runs) / history.size();
    const bool rate_is_off = low != 0 && high != 0 && (rate < low || rate > high);
    const QString ink = line_ink(*this, rate_is_off);
    // ink_plain ends the marking and the line's colour with it, so that is set again after each
    // column.
    const auto column = [&](const QString &text, bool marked) {
        return (marked ? ink_marked : "") + text + ink_plain + ink + "  ";
    };
    return ink + names + ms_column(minimum) + "  " + column(ms_column(average), average > slow_average) +
           column(countSinceReport ? ms_column(maxSinceReport) : "   -.---", maxSinceReport > long_time) +
           column(ms_column(maximum), maximum > long_time) +
           QString::asprintf("   %8lld      ", countSinceReport) +
           column(QString::asprintf("%5.1f", rate), rate_is_off) + ink_plain + '\n';
}

void TimingEntry::beginInterval()
{
    constexpr int remembered_reports = 10;
    history.append(int(countSinceReport));
    if (history.size() > remembered_reports)
        history.removeFirst();
    countSinceReport = maxSinceReport = 0;
}
