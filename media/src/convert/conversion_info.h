// A request to convert a media file into the library, or to make its thumbnail.
#pragma once

#include "media/src/library/file_stamp.h"

#include <QFileInfo>
#include <QList>
#include <QMetaType>
#include <QString>

struct ConversionInfo {
    ConversionInfo() = default;
    // Takes the numbers and the library's folder from the file's path.
    explicit ConversionInfo(const QFileInfo &file);

    // The library's present folder when it has media; else `libraryFolder`, or the library's number in three
    // digits.
    QString targetFolder() const;
    QString destinationPath() const; // path of the converted media file
    // The library's files that were made of this file before. Their endings may be others.
    QList<QFileInfo> earlierResults() const;

    QFileInfo file;
    QString dataDir;
    int32_t thumbnailWidth = 50;
    int32_t thumbnailHeight = 50;
    int32_t library = 0;
    int32_t element = 0;
    QString libraryFolder;
    bool convert = true;       // false: the file is copied as it is
    bool takesNumber = true;   // false: another film has the number, and keeps it
    bool waitsForDisk = false; // the conversion has failed while a disk was out
    FileStamp version;         // the file's version when its conversion was asked for
};
Q_DECLARE_METATYPE(ConversionInfo)
