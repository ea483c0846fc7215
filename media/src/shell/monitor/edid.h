// What a monitor tells of itself: the base block of VESA's Enhanced Extended Display Identification Data.
#pragma once

#include "media/src/shell/timing_mode.h"

#include <QByteArray>
#include <QList>
#include <QString>

constexpr int EDID_SIZE = 128;

struct Edid {
    void parse(const QByteArray &block); // a bad block is logged, and leaves this Edid empty
    void dump() const;                   // into the debug log

    static uint8_t checksum(const QByteArray &block); // 0 for a good block
    static bool hasHeader(const QByteArray &block);

    bool valid = false;

    char manufacturer[4] = "";
    int productCode = 0;
    uint32_t serialNumber = 0;
    int year = 0, week = 0;
    int version = 0, revision = 0;

    bool digital = false;
    bool dfpCompatible = false; // dfpCompatible and digitalType are for digital inputs
    int digitalType = 0;
    int signalLevel = 0; // signalLevel to analogueType are for analogue inputs
    bool blankToBlack = false, separateSync = false, compositeSync = false, syncOnGreen = false,
         serration = false;
    int analogueType = 0;

    int maxWidthCm = 0, maxHeightCm = 0;
    float gamma = 0;
    bool standby = false, suspend = false, activeOff = false, sRgb = false, preferredTiming = false,
         gtf = false;
    float redX = 0, redY = 0, greenX = 0, greenY = 0, blueX = 0, blueY = 0, whiteX = 0, whiteY = 0;

    QList<TimingMode> modes; // the established and the standard modes, in the order of the block
    QString serialText, otherText, monitorName;

    int minVRate = 0, maxVRate = 0; // Hz
    int minHRate = 0, maxHRate = 0; // kHz
    int maxPixelClockMHz = 0;       // 0: the monitor tells no limits

    // The last detailed timing, in pixels and lines.
    int pixelClockKHz = 0; // 0: there is no detailed timing
    int hActive = 0, vActive = 0, hBlank = 0, vBlank = 0, hBorder = 0, vBorder = 0;
    int hSyncOffset = 0, hSyncWidth = 0, vSyncOffset = 0, vSyncWidth = 0;
    int widthMm = -1, heightMm = -1;
    bool interlaced = false;
};
