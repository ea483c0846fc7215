/*
 * Mixes decoded samples into interleaved 16-bit stereo, using four levels that say how much of
 * each input channel goes to each side. set() only stores the new levels; the next convert() walks
 * there from `before` in steps. mixFrame() makes the samples, moves the frame on and notes in
 * `made` which levels it used for how many samples. goBack() reads these notes, so that sound made
 * again starts from the level that was last kept.
 */
#include "media/src/playback/sound/stereo_mix.h"

#include "media/src/playback/sound/sound_log.h"
#include "media/src/playback/sound/audio_files.h"
#include "media/src/base/frame.h"

extern "C" {
#include <libavutil/frame.h>
}

#include <algorithm>
#include <atomic>
#include <cmath>

static constexpr float FULL = 32767;
static constexpr float CENTRE = 0.70710677F;
static constexpr float QUARTER = float(M_PI) / 4;

// A change of level is made in steps, so that it doesn't click.
static constexpr int STEPS = 16;
static constexpr int SAMPLES_OF_A_STEP = 16;
// Stretches of one level that are remembered: more than a device gives back.
static constexpr size_t MOST_STRETCHES = 1000;

// In the centre each channel stays on its own side at 0.707 of the gain. Towards one side, that
// side's own channel keeps its level while the other moves over: pan 0.25 sends 0.383 of the right
// channel to each side, and pan 0 puts both channels on the left at 0.707.
static StereoMix::Levels levels_of(float gain, float pan)
{
    if (pan <= 0.5F)
        return {CENTRE * gain, 0, std::sin((1 - 2 * pan) * QUARTER) * gain,
                std::sin(2 * pan * QUARTER) * gain};
    return {std::sin(2 * (1 - pan) * QUARTER) * gain, std::sin((2 * pan - 1) * QUARTER) * gain, 0,
            CENTRE * gain};
}

static StereoMix::Levels between(const StereoMix::Levels &a, const StereoMix::Levels &b, float share)
{
    return {std::lerp(a.ll, b.ll, share), std::lerp(a.lr, b.lr, share), std::lerp(a.rl, b.rl, share),
            std::lerp(a.rr, b.rr, share)};
}

bool StereoMix::set(float gain, float pan)
{
    const Levels levels = levels_of(gain, pan);
    if (levels == wanted)
        return false;
    // This is the level that the walk has reached, so a change in the middle of one carries on
    // from there. It has to be taken before `wanted` is overwritten. With 4 of 16 steps left it is
    // three quarters of the way to the old `wanted`.
    before = between(wanted, before, float(stepsLeft) / STEPS);
    wanted = levels;
    stepsLeft = STEPS;
    return true;
}

void StereoMix::settle()
{
    // Without steps left, convert() uses `wanted` from its first sample on.
    stepsLeft = 0;
    made.clear();
}

// The last sample that is heard may have another level than the last one that was made.
void StereoMix::goBack(int samples)
{
    // With stretches of 16, 16 and 100 samples, going back 110 drops the last one and leaves 6
    // samples of the second, whose level becomes `before`.
    while (samples > 0 && !made.empty()) {
        const int count = std::min(samples, made.back().samples);
        samples -= count;
        made.back().samples -= count;
        if (made.back().samples == 0)
            made.pop_back();
    }
    before = made.empty() ? wanted : made.back().levels;
    stepsLeft = STEPS;
}

static int16_t to_sample(float value)
{
    // Two channels added up on one side, or float input beyond 1, can exceed 16 bits and are
    // clipped.
    return int16_t(std::clamp(value, -FULL - 1, FULL));
}

static float widen(uint8_t sample)
{
    // Maps 0 to -32640 and 255 to 32640, the same distance from zero on both sides.
    return float(sample * 256 - 32640);
}
static float widen(int16_t sample)
{
    return sample;
}
static float widen(float sample)
{
    return sample * FULL;
}

template <typename Sample>
static void mix_samples(const StereoMix::Levels &mix, const AVFrame &sound, int first, int count,
                        int16_t *out)
{
    const int channels = sound.ch_layout.nb_channels;
    const bool planar = av_sample_fmt_is_planar(AVSampleFormat(sound.format));
    // Planar sound has an array for each channel; otherwise the channels alternate in the first
    // one.
    const int step = planar ? 1 : channels;
    const auto *left = reinterpret_cast<const Sample *>(sound.extended_data[0]) + first * step;
    // Mono feeds both inputs from the same samples.
    const Sample *right = left;
    if (channels > 1)
        right = planar ? reinterpret_cast<const Sample *>(sound.extended_data[1]) + first : left + 1;
    for (int i = 0; i < count; i++, left += step, right += step) {
        const float l = widen(*left);
        const float r = widen(*right);
        *out++ = to_sample(l * mix.ll + r * mix.rl);
        *out++ = to_sample(l * mix.lr + r * mix.rr);
    }
}

static void report_format(int format)
{
    static std::atomic<uint64_t> reported = 0;
    // One bit per format, set atomically, keeps the log to one line for each even when several
    // threads get here.
    const uint64_t bit = 1ULL << (unsigned(format) % 64);
    const char *name = av_get_sample_fmt_name(AVSampleFormat(format));
    if (!(reported.fetch_or(bit) & bit))
        log_printf(LEVEL_FATAL, "Unsupported audio format %s.", name ? name : "?");
}

int StereoMix::mixFrame(const Levels &levels, Frame &frame, int16_t *out, int room)
{
    const AVFrame &sound = *frame.frame;
    const int first = frame.sampleOffset;
    // 0 when the frame is used up. The room must not be negative.
    const int count = std::clamp(sound.nb_samples - first, 0, room);
    if (count == 0)
        return 0;
    if (sound.format == AV_SAMPLE_FMT_U8)
        mix_samples<uint8_t>(levels, sound, first, count, out);
    else if (sound.format == AV_SAMPLE_FMT_FLTP)
        mix_samples<float>(levels, sound, first, count, out);
    else
        mix_samples<int16_t>(levels, sound, first, count, out);
    frame.setPosition(first + count);
    // Neighbouring samples of one level share an entry, so steady sound doesn't make the list
    // grow.
    if (made.empty() || made.back().levels != levels)
        made.push_back({levels, 0});
    made.back().samples += count;
    if (made.size() > MOST_STRETCHES)
        made.pop_front();
    return count;
}

int StereoMix::convert(Frame &frame, int16_t *out, int room)
{
    if (!isSupportedSampleFormat(frame.frame->format)) {
        report_format(frame.frame->format);
        // An unreadable frame is skipped, or it would hold up the others.
        frame.setPosition(frame.frame->nb_samples);
        return 0;
    }
    int count = 0;
    // A full walk takes 256 samples, about 5 ms at 48 kHz. Its first step has the share 16/16,
    // which is `before` itself. A step cut short by the room or the frame's end counts as done
    // too.
    for (; stepsLeft > 0 && count < room && frame.samplesLeft() > 0; stepsLeft--)
        count += mixFrame(between(wanted, before, float(stepsLeft) / STEPS), frame, out + 2 * count,
                          std::min(room - count, SAMPLES_OF_A_STEP));
    return count + mixFrame(wanted, frame, out + 2 * count, room - count);
}

int StereoMix::convertLogged(Frame &frame, int16_t *out, int room, char tag)
{
    const Pts_us position = frame.position;
    const int offset = frame.sampleOffset;
    // The buffer needs space for room + SPARE samples.
    int count = convert(frame, out, room);
    // A frame with one sample left counts as finished, but a lost sample ticks.
    if (frame.isFinished())
        count += convert(frame, out + 2 * count, SPARE);
    TRACE_AUDIO(tag, "Wrote %d samples from ~%lld %f [%d-%d-%d]", count, (long long)frame.sequence,
                inSeconds(position), offset, frame.frame->nb_samples, frame.sampleOffset);
    return count;
}

StereoLevel peakLevel(const int16_t *samples, int count)
{
    // Starting from 0 means that a count of 0 gives silence, not the -1 of no sound.
    int left = 0;
    int right = 0;
    for (int i = 0; i < count; i++) {
        left = std::max<int>(left, samples[2 * i]);
        right = std::max<int>(right, samples[2 * i + 1]);
    }
    return {float(left) / FULL, float(right) / FULL};
}
