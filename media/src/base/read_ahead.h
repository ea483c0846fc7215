// Takes a file into the system's memory: who reads it next doesn't wait for its disk.
#pragma once

#include <QString>
#include <functional>

class QObject;

bool readAhead(const QString &path); // waits for the disk itself. False when there is no such file
// The same on a thread of its own. `done` is called on that of `context`, unless that has gone.
void readAhead(const QString &path, QObject *context, std::function<void(bool isThere)> done);
