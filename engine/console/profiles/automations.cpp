/*
 * Translates between the stored form of an automation's day and time and the fields that a user
 * edits. The time is one word: hundredths of a second in the bits of TRIGGER_HUNDREDTHS, and flags
 * for "any" and for sunrise or sunset beside them. The day is a text that holds either a date or
 * weekday letters, so the functions for dates and weekdays read the same field.
 */
#include "engine/console/profiles/automations.h"

#include <QRegularExpression>
#include <algorithm>
#include <cctype>

#include "engine/foundation/time/time_of_day.h"

namespace
{

// In hundredths.
constexpr uint32_t AUTOM_SECOND = 100, AUTOM_MINUTE = 60 * AUTOM_SECOND, AUTOM_HOUR = 60 * AUTOM_MINUTE;
constexpr int WEEKDAYS = 7;

bool is_dmx_trigger(uint32_t type)
{
    return type >= 45 && type <= 47;
}

} // namespace

int autom_type_supported(Automation &automation)
{
    static constexpr uint32_t supported[] = {0, 2, 4, 5, 13, 33, 45, 46, 47, 50, 51, 52, 53};
    return std::ranges::count(supported, autom_type(automation)) != 0;
}

int autom_has_dmx_trigger()
{
    for (Automation *automation = automation_list; automation; automation = automation->next)
        if (is_dmx_trigger(autom_type(*automation)))
            return 1;
    return 0;
}

// 4953000 hundredths give 30 seconds, 45 minutes and 13 hours. TRIGGER_ANY_SECOND isn't looked at
// here; the checked form refuses it.
AutomTime autom_time_fields(Automation &automation)
{
    const uint32_t word = autom_time(automation);
    const uint32_t time = word & TRIGGER_HUNDREDTHS;
    return {int(time % AUTOM_MINUTE / AUTOM_SECOND),
            word & TRIGGER_ANY_MINUTE ? -1 : int(time % AUTOM_HOUR / AUTOM_MINUTE),
            word & TRIGGER_ANY_HOUR ? -1 : int(time / AUTOM_HOUR), (word & TRIGGER_BY_SUN) != 0, true};
}

AutomTime autom_time_fields_checked(Automation &automation)
{
    const uint32_t word = autom_time(automation);
    // A fixed hour needs a fixed minute and must be below 24. With any hour, neither is tested.
    const bool bad_hour = !(word & TRIGGER_ANY_HOUR) &&
                          (word & TRIGGER_ANY_MINUTE || (word & TRIGGER_HUNDREDTHS) >= 24 * AUTOM_HOUR);
    return word & (TRIGGER_BY_SUN | TRIGGER_ANY_SECOND) || bad_hour ? AutomTime()
                                                                    : autom_time_fields(automation);
}

QDate autom_parse_date(const Automation &automation)
{
    // Day, month, year: "25.12.2024" becomes 25 December 2024. A text that starts with Z is
    // refused. Without a match the three numbers are 0, which makes an invalid date.
    static const QRegularExpression form(R"(^(?![Zz])\D*(\d+)[./:-](\d+)[./:-](\d+)\D*$)");
    const auto date = form.match(QString::fromUtf8(autom_day_text(automation)));
    return QDate(date.captured(3).toInt(), date.captured(2).toInt(), date.captured(1).toInt());
}

int autom_weekday_bits(const Automation &automation)
{
    int bits = 0;
    // Either case counts and other characters are ignored, so "ACE" gives 1 + 4 + 16 = 21 and a
    // date in digits gives 0.
    for (const char *letter = autom_day_text(automation); *letter; ++letter)
        if (const int day = toupper(uint8_t(*letter)) - 'A'; day >= 0 && day < WEEKDAYS)
            bits |= 1 << day;
    return bits;
}

QString autom_date_text(const QDate &date, int weekday_bits)
{
    if (date.isValid())
        return QString("%1/%2/%3").arg(date.day()).arg(date.month()).arg(date.year());
    QString letters;
    for (int day = 0; day < WEEKDAYS; ++day)
        if (weekday_bits & 1 << day)
            letters += QChar('A' + day);
    return letters.isEmpty() ? "ABCDEFG" : letters;
}

// The parameters are unsigned, so the -1 that AutomTime uses for "any" arrives as a huge number
// and is stored as "any" again.
uint32_t autom_time_word(uint32_t hours, uint32_t minutes, uint32_t seconds)
{
    if (seconds > 59)
        return TRIGGER_ANY_HOUR | TRIGGER_ANY_MINUTE | TRIGGER_ANY_SECOND;
    if (minutes > 59)
        return seconds * AUTOM_SECOND | TRIGGER_ANY_HOUR | TRIGGER_ANY_MINUTE;
    const uint32_t in_hour = minutes * AUTOM_MINUTE + seconds * AUTOM_SECOND;
    return hours > 23 ? in_hour | TRIGGER_ANY_HOUR : in_hour + hours * AUTOM_HOUR;
}

uint32_t autom_offset_word(const QString &kind, int hours)
{
    // The mask keeps a large offset out of the flag bits. The sign is kept in TRIGGER_AFTER_SUN,
    // which an offset of 0 sets too.
    uint32_t word = uint32_t(std::abs(hours)) * AUTOM_HOUR & TRIGGER_HUNDREDTHS;
    if (kind.toUpper() == "R")
        word |= TRIGGER_BY_SUN;
    else if (kind.toUpper() == "S")
        word |= TRIGGER_BY_SUN | TRIGGER_SUNSET;
    return hours < 0 ? word : word | TRIGGER_AFTER_SUN;
}
