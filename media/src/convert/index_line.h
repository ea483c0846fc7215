// What the index of the library tells of a media file.
#pragma once

#include <QFileInfo>
#include <QString>

// The file's line for the index. Empty when the file isn't media, or when a reader of the index would refuse
// the line; `problem` tells why.
QString makeIndexLine(const QFileInfo &file, QString &problem);
