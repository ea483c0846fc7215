/*
 * Turns an automation's time word into a second of the day and into text. Both start from the same
 * whole seconds, and the text of a sun time also shows the clock time that the first function
 * works out.
 */
#include "engine/foundation/time/time_of_day.h"

#include <QByteArray>
#include <algorithm>

time_t sunrise_time;
time_t sunset_time;

static int trigger_seconds(uint32_t word)
{
    return int(word & TRIGGER_HUNDREDTHS) / 100;
}

int scheduled_time_of_day(uint32_t word)
{
    constexpr int last_second = 24 * 3600 - 1;
    const int seconds = trigger_seconds(word);
    if (!(word & TRIGGER_BY_SUN))
        return seconds;
    const time_t sun = word & TRIGGER_SUNSET ? sunset_time : sunrise_time;
    tm local;
    // An unknown sun time gives 0, which reads as midnight.
    if (!sun || !localtime_r(&sun, &local))
        return 0;
    const int at_sun = local.tm_hour * 3600 + local.tm_min * 60 + local.tm_sec;
    // The distance can't carry over midnight: an hour after a sunset at 23:30 gives 23:59:59.
    return std::clamp(word & TRIGGER_AFTER_SUN ? at_sun + seconds : at_sun - seconds, 0, last_second);
}

static QByteArray clock_fields(int seconds, uint32_t wildcards)
{
    const auto field = [=](int value, uint32_t any) {
        return wildcards & any ? QByteArray("*") : QByteArray::number(value).rightJustified(2, '0');
    };
    return field(seconds / 3600, TRIGGER_ANY_HOUR) + '/' + field(seconds / 60 % 60, TRIGGER_ANY_MINUTE) +
           '/' + field(seconds % 60, TRIGGER_ANY_SECOND);
}

int scheduled_time_text(char *buffer, uint32_t word)
{
    QByteArray text = clock_fields(trigger_seconds(word), word);
    if (word & TRIGGER_BY_SUN) {
        const bool sunset = word & TRIGGER_SUNSET;
        // Without a distance the name replaces the fields, along with their wildcards.
        if (trigger_seconds(word))
            text.prepend(word & TRIGGER_AFTER_SUN ? '+' : '-').prepend(sunset ? 'S' : 'R');
        else
            text = sunset ? "Sunset" : "Sunrise";
        // No wildcards are passed here, so the resolved time is shown in full.
        text += " (" + clock_fields(scheduled_time_of_day(word), 0) + ')';
    }
    value_text_printf(buffer, "%s", text.constData());
    return 1;
}
