// The contents of waveform files: records of five bytes, each from 127 (silence) to 0 (full scale). They are
// the peak and the RMS of the full band, then the peaks of the low, the middle and the high band.
#pragma once

#include <QByteArray>
#include <array>

enum WaveformBand { BAND_LOW, BAND_MID, BAND_HIGH, BAND_FULL, WAVEFORM_BANDS };
enum WaveformResolution { RESOLUTION_LOW, RESOLUTION_MEDIUM, RESOLUTION_HIGH, WAVEFORM_RESOLUTIONS };

constexpr int WAVEFORM_SAMPLE_RATE = 48000;
constexpr int WAVEFORM_RECORD_SAMPLES[WAVEFORM_RESOLUTIONS] = {480, 96, 24};

using WaveformChunk = std::array<QByteArray, WAVEFORM_BANDS>; // signed 16-bit samples, lowest byte first

// The records of one chunk at each resolution. A band that is shorter than the full one ends in silence.
std::array<QByteArray, WAVEFORM_RESOLUTIONS> waveform_records(WaveformChunk chunk);

// One resolution as it is drawn: a byte for each record.
struct Waveform {
    QByteArray peak;
    QByteArray rms;
    QByteArray low;
    QByteArray mid;
    QByteArray high;

    void append(const QByteArray &records);
};
