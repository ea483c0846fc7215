/*
 * Turns a period in milliseconds into text and typed text back into milliseconds, both in the form
 * set by time_display_mode. Periods in engine ticks are converted first and then take the same
 * path. When text is read in the mixed or BPM form, a unit behind the number can decide between
 * seconds and beats. An unlisted mode gives an empty text and a time of 0.
 */
#include "engine/console/texts/period_texts.h"

#include "engine/foundation/text/numbers.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/options.h"

#include <QString>
#include <cstring>

// A fraction near one half keeps one decimal: 1.1 s shows 54.5 BPM, while 0.7 s is 85.71 and shows
// 86. A period of 0 counts as 1000 beats, which avoids dividing by zero.
static QString beats_text(float seconds)
{
    const float beats = seconds > 0 ? 60 / seconds : 1000;
    const float fraction = beats - std::trunc(beats);
    if (fraction < 0.35f || fraction > 0.65f)
        return QString::asprintf("%i BPM", int(std::lround(beats)));
    return QString::asprintf("%.1f BPM", beats);
}

static float display_frame_rate()
{
    return time_display_mode == TIME_DISPLAY_24_FRAMES ? 24 : 30;
}

static QString period_text(float seconds, uint32_t flags)
{
    const QString plain = QString::asprintf("%.2fs", seconds);
    switch (time_display_mode) {
    case TIME_DISPLAY_MIXED:
        if (seconds >= 0.01f && seconds < 3)
            return plain + "  " + beats_text(seconds);
        return flags & TIME_TEXT_PREFER_BPM ? beats_text(seconds) : plain;
    case TIME_DISPLAY_BPM:
        return seconds > 0 && 60 / seconds > 10 ? beats_text(seconds) : plain;
    case TIME_DISPLAY_SECONDS:
        return plain;
    case TIME_DISPLAY_24_FRAMES:
    case TIME_DISPLAY_30_FRAMES:
        return QString::asprintf("%i frms", int(seconds * display_frame_rate()));
    }
    return {};
}

int time_bpm_text(uint32_t ms, char *buffer, size_t size, uint32_t flags)
{
    if (!buffer)
        return 0;
    snprintf(buffer, size, "%s", qPrintable(period_text(float(ms) / 1000, flags)));
    return 1;
}

int units_time_bpm_text(uint32_t units, uint32_t sub_count, char *buffer, size_t size, uint32_t flags)
{
    // In hundredths of a tick, where a sub-count is worth 6: 10 units and 5 sub-counts make 1030.
    const float hundredths = float(units) * 100 + float(sub_count) * 6;
    return time_bpm_text(truncate_to<uint32_t>(hundredths / float(TICKS_PER_SECOND) / 100 * 1000), buffer,
                         size, flags);
}

// A unit behind the number counts more than its size, so that a text that was shown can be read again.
static bool means_beats(const char *text, float number)
{
    // In "0.50s  120 BPM" the first letter is the s, so the text counts as seconds.
    const int unit = tolower(uchar(text[strspn(text, " +.0123456789")]));
    return number > 0 && unit != 's' && (unit == 'b' || (number > 10 && number <= 1000));
}

uint32_t time_from_text(const char *text)
{
    const float number = text_to_float(text);
    switch (time_display_mode) {
    case TIME_DISPLAY_MIXED:
    case TIME_DISPLAY_BPM:
        // 120 becomes 60 / 120 * 1000 = 500 ms. means_beats refuses 0, which keeps it out of the
        // divisor.
        return truncate_to<uint32_t>((means_beats(text, number) ? 60 / number : number) * 1000);
    case TIME_DISPLAY_SECONDS:
        return truncate_to<uint32_t>(number * 1000);
    case TIME_DISPLAY_24_FRAMES:
    case TIME_DISPLAY_30_FRAMES:
        return truncate_to<uint32_t>(number / display_frame_rate() * 1000);
    }
    return 0;
}
