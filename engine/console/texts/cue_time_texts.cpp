/*
 * Formats delays and fades as seconds into the caller's buffer. The times in CueTimes are
 * milliseconds and pass through QString helpers, which pick a single, a spread or a total form by
 * the flags. The other functions take seconds or time units and print them directly. No state is
 * kept between calls.
 */
#include "engine/console/texts/cue_time_texts.h"

#include "engine/foundation/tables/attrib_mask.h"
#include "engine/foundation/time/time_units.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/cues/cues.h"
#include "engine/show/programmer/cue_times.h"

#include <QString>
#include <bit>

namespace
{

constexpr int order_ends_in = 2;
constexpr int order_centre_out = 3;

int fan_order(const CueTimes &times)
{
    // Shifting by the mask's trailing zeros turns the field into a plain number, which indexes the
    // signs and is compared with the two orders above.
    return int((times.flags & CTF_ORDER) >> std::countr_zero(uint32_t(CTF_ORDER)));
}

QString two_decimals(uint32_t ms)
{
    return QString::asprintf("%.2f", float(ms) / 1000);
}

QString seconds_span(uint32_t first, uint32_t last)
{
    // Equal ends collapse into one: 2000 and 2000 give "2.00s", 1000 and 3000 give "1.00s>3.00s".
    return (first == last ? "" : two_decimals(first) + "s>") + two_decimals(last) + 's';
}

// As it is typed: the whole time, "*", and the sign of the order.
QString total_time_text(const CueTimes &times)
{
    // Indexed by fan_order, so the sixteen entries have to keep their places. In this form `delay`
    // holds the whole time: 2000 with a kept fade of 1000 and order 2 gives "2.00/1.00*+s".
    static const char *const signs[] = {"",   "/",  "+",  "-",   ".",   "..",  "//",  "++",
                                        "--", "+-", "-+", "...", "///", "+++", "---", ""};
    const QString fade = times.flags & CTF_KEEP_FADE ? '/' + two_decimals(times.fade) : "";
    return two_decimals(times.delay) + fade + '*' + signs[fan_order(times)] + 's';
}

QString spread_fade_text(const CueTimes &times)
{
    // These two orders turn round in the middle, so three times are shown. From 1000 to 3000, ends
    // in gives "1.00s>3.00s>1.00s" and centre out gives "3.00s>1.00s>3.00s".
    const uint32_t first = times.fade_start, last = times.fade;
    if (first != last && fan_order(times) == order_ends_in)
        return two_decimals(first) + "s>" + seconds_span(last, first);
    if (first != last && fan_order(times) == order_centre_out)
        return two_decimals(last) + "s>" + seconds_span(first, last);
    return seconds_span(first, last);
}

QString delay_and_fade_text(const CueTimes &times)
{
    // Without a spread the start times are ignored: delay 500 and fade 2000 give "0.50s/2.00s".
    if (!(times.flags & CTF_SPREAD))
        return (times.delay ? two_decimals(times.delay) + "s/" : "") + two_decimals(times.fade) + 's';
    if (times.flags & CTF_TOTAL)
        return total_time_text(times);
    // Either end is enough, since a spread delay may start or finish at zero.
    const bool delayed = times.delay || times.delay_start;
    return (delayed ? seconds_span(times.delay_start, times.delay) + '/' : "") + spread_fade_text(times);
}

QString fade_only_text(const CueTimes &times)
{
    if (!(times.flags & CTF_SPREAD))
        return two_decimals(times.fade) + 's';
    // Unlike spread_fade_text, this shows just the two ends, whatever the order.
    return times.flags & CTF_TOTAL ? total_time_text(times) : seconds_span(times.fade_start, times.fade);
}

} // namespace

int cue_time_pair_text(char *buffer, float delay, float fade)
{
    return delay != 0 ? value_text_printf(buffer, "%.2f/%.2fs", delay, fade)
                      : value_text_printf(buffer, "%.2fs", fade);
}

void unit_time_range_text(char *buffer, bool enabled, uint32_t from_units, uint32_t to_units)
{
    // The comparison below is made on the converted seconds, not on the units.
    const float from = time_units_to_seconds(from_units), to = time_units_to_seconds(to_units);
    if (!enabled)
        value_text_printf(buffer, "None");
    else if (from != to)
        value_text_printf(buffer, "%.2fs > %.2fs", from, to);
    else
        value_text_printf(buffer, "%.2fs", from);
}

void cue_times_text(char *buffer, const CueTimes *times)
{
    // The temporary string behind qPrintable lives until the end of this statement, so the call
    // has to format it right here. Keeping the pointer for later would leave it dangling.
    value_text_printf(buffer, "%s", times ? qPrintable(delay_and_fade_text(*times)) : "");
}

void cue_times_in_text(char *buffer, const CueTimes *times)
{
    // Shows both ends of the delay without asking for CTF_SPREAD.
    value_text_printf(buffer, "%s", times ? qPrintable(seconds_span(times->delay_start, times->delay)) : "");
}

void cue_times_fade_text(char *buffer, const CueTimes *times)
{
    value_text_printf(buffer, "%s", times ? qPrintable(fade_only_text(*times)) : "");
}

int class_time_text(char *buffer, const uint16_t *time_words, int attribute)
{
    // The rows are tried from the top and the first class that holds the attribute wins. The
    // TimeWord values are indexes into time_words, so the array has to reach the highest one used
    // here.
    const struct {
        const AttribMask &attributes;
        TimeWord delay, fade;
    } classes[] = {
        {attrib_mask_intensity, TIME_DELAY_HTP_IN, TIME_FADE_HTP_IN},
        {attrib_mask_position, TIME_DELAY_POSITION, TIME_FADE_POSITION},
        {attrib_mask_colour, TIME_DELAY_COLOUR, TIME_FADE_COLOUR},
        {attrib_mask_beam, TIME_DELAY_BEAM, TIME_FADE_BEAM},
    };
    const auto seconds = [=](TimeWord word) { return time_units_to_seconds(time_words[word]); };
    for (const auto &each : classes)
        if (bit_test(uint16_t(attribute), each.attributes))
            return cue_time_pair_text(buffer, seconds(each.delay), seconds(each.fade));
    // An attribute in none of the classes gets the same two words as intensity.
    return value_text_printf(buffer, "%f/%fs", seconds(TIME_DELAY_HTP_IN), seconds(TIME_FADE_HTP_IN));
}
