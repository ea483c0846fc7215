// Disks answer after milliseconds, seconds (asleep, on the network) or never. So they are asked on threads of
// their own, and one that hangs holds up only questions about the same folder.
#pragma once

#include <QPointer>
#include <QString>
#include <functional>

// Calls `then` on such a thread, when the file could be read or turned out not to be there. Of an asker's
// questions that wait for the same folder only the newest is put.
void askDisk(const QString &path, const void *asker, std::function<void(bool isThere)> then);

bool allDisksAnswer(); // those that were asked, and soon

// From any thread to that of the window, unless the object has gone by then.
void callBack(const QPointer<QObject> &object, std::function<void()> call);
