// What a media file holds, whether the layers can play it as it is, and where it goes in the library.
#pragma once

#include "media/src/convert/conversion_info.h"
#include "media/src/base/media_info.h"

class Logger;

class MediaAnalysis
{
public:
    explicit MediaAnalysis(const ConversionInfo &request);                  // of a file to convert
    MediaAnalysis(uint32_t library, uint32_t element, const QString &path); // of one in the library

    // Both throw NotMediaFileFormat. The first decodes some pictures, too.
    void analyse();            // the request's file
    void analyseDestination(); // what the index tells of it

    bool isTextFile() const;
    bool hasVideo() const { return info.videoStream >= 0; }
    bool hasAudio() const { return info.audioStream >= 0; }
    bool isStill() const { return hasVideo() && !hasAudio() && info.frameCount == 1; }
    bool hasAlpha() const;
    bool hasPictureThumbnail() const { return !isTextFile() && (!hasAudio() || hasVideo() || hasCover); }
    float frameRate() const; // 0 of a still
    double pictureSeconds() const;
    QString thumbnailPath() const;

    // What has to be converted, and what it becomes.
    bool isInterlaced() const { return interlaced; }
    bool hasHighRange() const; // HDR, brighter than a screen
    bool isTooLarge() const;   // for the graphics card
    bool videoNeedsConversion() const;
    bool audioNeedsConversion() const;
    QString conversionReasons() const;
    bool raisesFrameRate() const;
    AVRational convertedFrameRate() const;
    uint32_t convertedFrames() const;

    void logSummary(Logger &log) const;
    QString indexLine() const;

    ConversionInfo request;
    QString source; // what is read: the request's file, or a link to it
    QString destination;
    MediaInfo info;

private:
    bool read(const QString &path, bool quick);
    bool pixelFormatAccepted() const;
    bool codecToChange() const;
    bool reducesFrameRate() const;
    void findSteadyRate();
    double highestRate() const;

    bool allKeyFrames = true;
    bool interlaced = false;
    bool hasCover = false;       // a sound file with a picture
    AVRational steadyRate{0, 1}; // of pictures without sound
    bool isUneven = false;       // so that everybody sees it when they are counted
};
