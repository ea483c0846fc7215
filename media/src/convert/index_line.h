// What the index of the library tells of a media file.
#pragma once

#include <QFileInfo>
#include <QString>

// Empty for what isn't media, and for what a reader of the index would refuse. `problem` tells why.
QString makeIndexLine(const QFileInfo &file, QString &problem);
