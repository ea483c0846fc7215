// The rate that a film without sound gets when it is converted. Recorders of screens and phones leave out
// pictures while little moves, and GIFs have pauses: their mean rate is too low for what moves.
#pragma once

#include <QString>
#include <vector>

extern "C" {
#include <libavutil/rational.h>
}

// When its pictures come, in seconds. Of a long film the beginning; empty when it can't be told.
std::vector<double> pictureTimes(const QString &path, int stream);

// By how many seconds a picture comes too early or too late, at the most, when pictures are counted.
double countingError(std::vector<double> times, AVRational rate);

// The rate that the file names, unless counting by it misses the pictures. Then that of its livelier parts.
AVRational steadyRateOf(std::vector<double> times, AVRational named);
