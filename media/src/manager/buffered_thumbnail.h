// Keeps the latest picture of a thumbnail, and hands it out at one size.
#pragma once

#include <QImage>
#include <QObject>

class BufferedThumbnail : public QObject
{
    Q_OBJECT

public:
    BufferedThumbnail(unsigned width, unsigned height, unsigned frameRate)
        : width(width), height(height), frameRate(frameRate)
    {
    }

    const uchar *pixels(); // 32 bits a pixel; black before the first picture. Valid until the next call
    void clear();
    void setSizeAndRate(unsigned newWidth, unsigned newHeight, unsigned newRate);
    void setImage(const QImage &image) { latest = image; }

protected:
    unsigned width;
    unsigned height;
    unsigned frameRate;

private:
    QImage latest;
    QImage scaled;
};
