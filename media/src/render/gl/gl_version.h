#pragma once

#include <QString>

// Whether a driver that names itself like this is new enough to draw with. If not, the log and the text say
// so.
bool isOpenGlVersionSufficient(const QString &version, QString &error);
