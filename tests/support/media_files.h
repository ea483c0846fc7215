// A media folder for tests: files that count as media, with thumbnails.
#pragma once

#include "tests/support/data_directory.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QImage>
#include <QThread>
#include <functional>
#include <utime.h>

// Makes the file of an element and its thumbnail, and returns its line for the index.
inline QByteArray makeMedia(const DataDirectory &data, const QString &folder, const QString &file)
{
    const int library = folder.left(3).toInt(), element = file.left(3).toInt();
    const QString thumbnail = QString::asprintf("thumb_%03d_%03d.jpg", library, element);
    data.write("show/media/" + folder + '/' + file, "media");
    data.write("thumbs/local/" + thumbnail, {});
    QImage image(50, 40, QImage::Format_RGB32);
    image.fill(Qt::red);
    image.save(data.path("thumbs/local/" + thumbnail));
    return QString("%1,%2,%3,Clip %2,320,240,250,25,%4,1\n")
        .arg(library)
        .arg(element)
        .arg(thumbnail, file)
        .toUtf8();
}

inline void setAge(const QString &path, int seconds)
{
    const time_t then = time(nullptr) - seconds;
    const utimbuf times = {then, then};
    utime(QFile::encodeName(path), &times);
}

// Lets events happen until the condition holds.
inline bool waitFor(const std::function<bool()> &condition, int timeoutMs = 60000)
{
    QElapsedTimer clock;
    for (clock.start(); !condition(); QCoreApplication::processEvents(QEventLoop::AllEvents, 20)) {
        if (clock.hasExpired(timeoutMs))
            return false;
        QThread::msleep(1);
    }
    return true;
}
