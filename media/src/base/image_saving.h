#pragma once

#include <QImage>
#include <functional>

// Saves a picture while the caller draws on: a disk can take half a second. `done` is called on another
// thread.
void saveImageBesides(const QImage &image, const QString &path, std::function<void(bool saved)> done);
bool imagesAreBeingSaved(); // also true while pictures wait for a thread
