// What a media file holds, whether the layers can play it as it is, and where it goes in the library.
#pragma once

#include "media/src/convert/conversion_info.h"
#include "media/src/base/media_info.h"

class Logger;

class MediaAnalysis
{
public:
    explicit MediaAnalysis(const ConversionInfo &request);                  // for a file to convert
    MediaAnalysis(uint32_t library, uint32_t element, const QString &path); // for a file in the library

    // Both functions throw NotMediaFileFormat. The first decodes some pictures, too.
    void analyse();            // looks at the request's file
    void analyseDestination(); // looks at the file in the library, for its line in the index

    bool isTextFile() const;
    bool hasVideo() const { return info.videoStream >= 0; }
    bool hasAudio() const { return info.audioStream >= 0; }
    bool isStill() const { return hasVideo() && !hasAudio() && info.frameCount == 1; }
    bool hasAlpha() const;
    bool hasPictureThumbnail() const { return !isTextFile() && (!hasAudio() || hasVideo() || hasCover); }
    float frameRate() const; // 0 for a still picture
    double pictureSeconds() const;
    QString thumbnailPath() const;

    // The reasons for a conversion, and its results.
    bool isInterlaced() const { return interlaced; }
    bool hasHighRange() const; // HDR: brighter than a screen can show
    bool isTooLarge() const;   // larger than the graphics card takes
    bool videoNeedsConversion() const;
    bool audioNeedsConversion() const;
    QString conversionReasons() const;
    bool raisesFrameRate() const;
    AVRational convertedFrameRate() const;
    uint32_t convertedFrames() const;

    void logSummary(Logger &log) const;
    QString indexLine() const;

    ConversionInfo request;
    QString source; // the file that is read: the request's, or a link to it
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
    bool hasCover = false;       // the source has a cover picture
    AVRational steadyRate{0, 1}; // the rate for a film without sound: steadyRateOf
    bool isUneven = false;       // the pictures' times are so uneven that counting them would be seen
};
