// Disks answer after milliseconds, seconds (asleep, on the network) or never. So they are asked on threads of
// their own, and a disk that hangs holds up only questions about the same folder.
#pragma once

#include <QPointer>
#include <QString>
#include <functional>

// Calls `then` on one of these threads, when the file could be read or turned out not to be there. When
// several questions of one asker wait for the same folder, only the newest is put.
void askDisk(const QString &path, const void *asker, std::function<void(bool isThere)> then);

bool allDisksAnswer(); // false when a disk has kept a question waiting for 0.2 s

// Runs `call` on the window's thread, from any thread, unless `object` has gone by then.
void callBack(const QPointer<QObject> &object, std::function<void()> call);
