#pragma once
// Files of the project itself, such as the shipped fixtures.

#include <QString>

QString source_path(const QString &relative);
