// The rate that a film without sound gets when it is converted. Recorders of screens and phones leave out
// pictures while little moves, and GIFs have pauses: their mean rate is too low for what moves.
#pragma once

#include <QString>
#include <vector>

extern "C" {
#include <libavutil/rational.h>
}

// The times of a film's pictures in seconds, for a long film those of its beginning. Empty when the file
// doesn't tell all of them.
std::vector<double> pictureTimes(const QString &path, int stream);

// How many seconds a picture comes too early or too late, at the most, when the film is played by counting
// its pictures at this rate.
double countingError(std::vector<double> times, AVRational rate);

// The rate that the file names, unless the pictures don't keep to it. Then the rate of the film's livelier
// parts.
AVRational steadyRateOf(std::vector<double> times, AVRational named);
