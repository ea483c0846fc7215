// The mode of the output for each combination of monitors, as a text file has it:
//
//   default 1920x1080@60
//   1280x1024@60 1920x1080@60 -> 3840x1080@60
//
// The monitors of a line stand in ascending order.
#pragma once

#include "media/src/shell/timing_mode.h"

#include <QList>
#include <QString>
#include <map>

class VideoModeList
{
public:
    static constexpr TimingMode FALLBACK{1024, 768, 60};

    void load(const QString &fileName); // replaces the present list

    // The default mode for a combination that the file doesn't have.
    TimingMode modeFor(QList<TimingMode> modes) const;
    TimingMode modeForPair(const TimingMode &first, const TimingMode &second) const;
    void dump() const; // into the log

private:
    using Combination = QList<TimingMode>;
    struct ShortestFirst {
        bool operator()(const Combination &a, const Combination &b) const;
    };

    void readLine(const QString &line, const QString &fileName, int number);
    void readDefault(const QString &line);
    const char *readCombination(const QString &line); // gives what is wrong with the line, or null

    TimingMode defaultMode = FALLBACK;
    std::map<Combination, TimingMode, ShortestFirst> combinations;
};
