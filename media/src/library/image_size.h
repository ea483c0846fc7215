#pragma once

#include <QSize>
#include <QString>

// The size of an image file, by its header alone. 0 × 0 when there is no image.
QSize imageFileSize(const QString &path);
