// Has ffmpeg read the title, the artist and the length of a file of the audio folder.
#pragma once

#include <QObject>

#include "engine/services/audio/audio_paths.h"

class AudioMetadataReader : public QObject, public AudioFilePaths
{
    Q_OBJECT

public:
    explicit AudioMetadataReader(const QString &name) : AudioFilePaths(name) {}

    // Blocks for up to 30 seconds. The tags need the item's folder, which an AudioWaveformReader makes.
    void readMetadata();
    void parseMetadataFile(); // reads the file at metadataPath

    QString title;
    QString artist;
    int duration = 0; // ms; 0 also when ffmpeg can't tell
    QString metadataPath;

signals:
    void loadedMetadata(); // not after a failure

private:
    void parseSoundTags(const QString &output);
    void takeTag(const QString &name, const QString &value);
};
