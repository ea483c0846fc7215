// Films as plain frames, for consoles: "show/movies/movie001-002.zmv". All numbers are little-endian.
//
//     0  54 bytes  the header of a BMP file; its horizontal resolution (at 38) is the count of frames instead
//    54            what that header has beyond 40 bytes
//     …            the frames: rows from the top, each pixel as red, green, blue, alpha
#pragma once

#include <QFile>
#include <QMetaType>
#include <QTemporaryDir>
#include <functional>
#include <memory>

class Logger;

struct ZMVConvertInfo {
    QString fileName;
    uint32_t width = 0;
    uint32_t height = 0;
    bool keepFrameRate = false; // false: the film gets 33.3333 frames a second
};
Q_DECLARE_METATYPE(ZMVConvertInfo)

class ZmvWriter
{
public:
    using Progress = std::function<bool(size_t frame, size_t count)>; // false: stop, and drop the film

    ZmvWriter(const ZMVConvertInfo &info, Logger &log) : info(info), log(log) {}
    ~ZmvWriter(); // deletes a film without frames

    bool hasFrames() const { return hasHeader; }

    bool isTooLarge() const;
    static QString outputDirectory();
    QFile &openNextFile(); // opens a film with the first free number; not open when all numbers are taken
    bool createTemporaryDirectory();
    QString framePattern() const; // names of the BMP files that the film is made of

    size_t writeFrames(const Progress &progress); // gives the number of frames that failed

private:
    bool writeFrame(const QString &path, uint32_t count);

    const ZMVConvertInfo info;
    Logger &log;
    QFile output;
    std::unique_ptr<QTemporaryDir> frames;
    bool hasHeader = false;
};
