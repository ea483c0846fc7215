// Where the show's audio files lie, and what is made from them.
#pragma once

#include <QString>

QString audio_folder_path(); // ends in a separator
// Names come from show files: one that leads out of the folder gives an empty text. No name gives the folder.
QString audio_file_path(const QString &name);

// The places that belong to one audio file.
struct AudioFilePaths {
    explicit AudioFilePaths(const QString &name);

    QString audioPath;
    QString baseName;   // the file's name up to the first point
    QString extension;  // the file's name behind the first point
    QString itemFolder; // for the file's tags and waveforms
};
