/*
 * Turns the 16-bit samples of four bands into five-byte records at three resolutions. The samples
 * are measured once, in runs as long as the shortest record, and each resolution then merges these
 * runs, so longer records need no second pass over the samples. Nothing is kept between calls:
 * held peaks start from zero with each chunk. Waveform::append later splits the records into one
 * array for each value.
 */
#include "engine/services/audio/waveform_records.h"

#include <QtEndian>
#include <algorithm>
#include <cmath>
#include <vector>

namespace
{

constexpr int RECORD_BYTES = 5;
constexpr int SHORTEST_RECORD = WAVEFORM_RECORD_SAMPLES[RESOLUTION_HIGH]; // the others are multiples of it

// What a run of samples gives to a record.
struct SampleRun {
    std::array<int16_t, WAVEFORM_BANDS> peaks = {};
    int64_t squares = 0; // of the full band

    void add(const SampleRun &other)
    {
        for (int band = 0; band < WAVEFORM_BANDS; ++band)
            peaks[band] = std::max(peaks[band], other.peaks[band]);
        squares += other.squares;
    }
};

// The length is fixed so that the compiler works on many samples at once.
template <int LENGTH> SampleRun measure_run(const WaveformChunk &chunk, int first)
{
    SampleRun run;
    int16_t samples[LENGTH];
    for (int band = 0; band < WAVEFORM_BANDS; ++band) {
        for (int i = 0; i < LENGTH; ++i)
            samples[i] = qFromLittleEndian<int16_t>(chunk[band].constData() + 2 * (first + i));
        // Starting at 0 keeps negative samples out of the peak, so level_byte gets no negative
        // level.
        int16_t peak = 0;
        for (const int16_t sample : samples)
            peak = std::max(peak, sample);
        run.peaks[band] = peak;
    }
    static_assert(BAND_FULL == WAVEFORM_BANDS - 1, "its samples are the ones still at hand");
    // One square is at most 2^30 and fits an int; only the sum needs 64 bits.
    for (const int16_t sample : samples)
        run.squares += sample * sample;
    return run;
}

// A record ends with each sample whose index is a multiple of its length, so the first has one sample only.
std::vector<SampleRun> measure_runs(const WaveformChunk &chunk, int samples)
{
    std::vector<SampleRun> runs;
    runs.reserve(size_t(samples / SHORTEST_RECORD + 1));
    if (samples > 0)
        runs.push_back(measure_run<1>(chunk, 0));
    // The runs cover samples 1 to 24, 25 to 48 and so on. Samples that don't fill a last run are
    // left out: 48 samples give the single first one and one run of 24.
    for (int first = 1; first + SHORTEST_RECORD <= samples; first += SHORTEST_RECORD)
        runs.push_back(measure_run<SHORTEST_RECORD>(chunk, first));
    return runs;
}

char level_byte(int level)
{
    // Level 0 gives 127, 256 gives 126 and 32767 gives 0. The limit matters for an RMS of 32768,
    // which would otherwise give -1.
    return char(127 - std::min(level, INT16_MAX) / 256);
}

QByteArray records_of_runs(const std::vector<SampleRun> &runs, int record_samples)
{
    constexpr double DECAY_SAMPLES = 400; // a held peak falls to 0.3 in this time
    const double decay = std::pow(0.3, record_samples / DECAY_SAMPLES);
    const size_t runs_per_record = size_t(record_samples / SHORTEST_RECORD);
    QByteArray records;
    records.reserve(int(runs.size() / runs_per_record + 1) * RECORD_BYTES);
    SampleRun held;
    for (size_t i = 0; i < runs.size(); ++i) {
        held.add(runs[i]);
        // At low resolution a record takes 480 / 24 = 20 runs, so records are written at runs 0,
        // 20, 40 and so on. Run 0 is the single first sample; runs after the last multiple give no
        // record.
        if (i % runs_per_record)
            continue;
        const int rms = int(std::sqrt(double(held.squares) / record_samples));
        const char record[RECORD_BYTES] = {level_byte(held.peaks[BAND_FULL]), level_byte(rms),
                                           level_byte(held.peaks[BAND_LOW]), level_byte(held.peaks[BAND_MID]),
                                           level_byte(held.peaks[BAND_HIGH])};
        records.append(record, RECORD_BYTES);
        held.squares = 0;
        // Unlike the squares, the peaks carry over, so a loud moment fades across the following
        // records. At 480 samples the factor is about 0.236: a peak of 10000 still counts as about
        // 2358 in the next record.
        for (int16_t &peak : held.peaks)
            peak = int16_t(peak * decay);
    }
    return records;
}

} // namespace

std::array<QByteArray, WAVEFORM_RESOLUTIONS> waveform_records(WaveformChunk chunk)
{
    const int bytes = chunk[BAND_FULL].size();
    // measure_run reads each band as far as the full band goes and checks no bounds, so a shorter
    // band must be filled up first.
    for (QByteArray &band : chunk)
        if (band.size() < bytes)
            band.append(bytes - band.size(), 0);
    const std::vector<SampleRun> runs = measure_runs(chunk, bytes / 2);
    std::array<QByteArray, WAVEFORM_RESOLUTIONS> records;
    for (int resolution = 0; resolution < WAVEFORM_RESOLUTIONS; ++resolution)
        records[resolution] = records_of_runs(runs, WAVEFORM_RECORD_SAMPLES[resolution]);
    return records;
}

void Waveform::append(const QByteArray &records)
{
    const int count = records.size() / RECORD_BYTES;
    const char *first = records.constData();
    // The order of these arrays must match the order of the bytes in records_of_runs.
    for (QByteArray *values : {&peak, &rms, &low, &mid, &high}) {
        const int before = values->size();
        values->resize(before + count);
        char *added = values->data() + before;
        for (int i = 0; i < count; ++i)
            added[i] = first[i * RECORD_BYTES];
        ++first;
    }
}
