// A request to convert a media file into the library, or to make its thumbnail.
#pragma once

#include "media/src/library/file_stamp.h"

#include <QFileInfo>
#include <QList>
#include <QMetaType>
#include <QString>

struct ConversionInfo {
    ConversionInfo() = default;
    explicit ConversionInfo(const QFileInfo &file); // numbers and folder come from its path

    // That of the library, when it has media; else `libraryFolder`, or the number in three digits.
    QString targetFolder() const;
    QString destinationPath() const; // of the media file
    // What was made of the file before, if it is in the library. Its ending may be another one.
    QList<QFileInfo> earlierResults() const;

    QFileInfo file;
    QString dataDir;
    int32_t thumbnailWidth = 50;
    int32_t thumbnailHeight = 50;
    int32_t library = 0;
    int32_t element = 0;
    QString libraryFolder;
    bool convert = true;     // otherwise the file is copied as it is
    bool takesNumber = true; // else that stays with the film that has it
    FileStamp version;       // of the file, when its conversion was asked for
};
Q_DECLARE_METATYPE(ConversionInfo)
