// Small clips for tests, made by ffmpeg. Each picture shows its number.
#pragma once

#include <QString>
#include <QTemporaryDir>

struct AVFrame;

class ClipFolder
{
public:
    ClipFolder();

    // "a.mp4", "-c:v libx264 -g 50". `length` in frames.
    QString make(const QString &name, const QString &encoder, int length = 100,
                 const QString &rate = "25") const;
    // The same with a tone beside it.
    QString makeWithSound(const QString &name, const QString &encoder, int length = 100) const;
    QString makeSound(const QString &name, const QString &encoder, double seconds) const;
    QString path(const QString &name) const { return folder.filePath(name); }

private:
    QString run(const QString &name, const QString &inputs, const QString &encoder) const;

    QTemporaryDir folder;
};

int numberShown(const AVFrame *picture); // -1 without a picture

// Reads of an open file fail from now on, as those from a disk that was pulled out.
void pull_out_disk_of(const QString &path);
