#pragma once

#include <QString>
#include <atomic>

// Whether a driver that names itself like this is new enough to draw with. If not, the log and the text say
// so.
bool isOpenGlVersionSufficient(const QString &version, QString &error);

// How wide and high a picture may be. The output window asks its graphics card.
inline std::atomic<int> largestTexture = 16384;
