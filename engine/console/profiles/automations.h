#pragma once
// What the simplified consoles read out of an automation, and how they write its day and time.

#include <QDate>
#include <QString>
#include <cstdint>

#include "engine/show/settings/views.h"

// The meaning of its stored values.
inline uint16_t &autom_trigger(Automation &automation)
{
    return automation.value;
}
inline uint32_t &autom_time(Automation &automation)
{
    return automation.values[0];
} // TriggerTime
inline uint32_t &autom_type(Automation &automation)
{
    return automation.values[1];
}
inline const char *autom_day_text(const Automation &automation)
{
    return automation.name;
} // "25.12.2024", "ABC"

int autom_type_supported(Automation &automation);
int autom_has_dmx_trigger(); // 1 when any automation has one

struct AutomTime {
    int seconds = -1;
    int minutes = -1; // -1: any
    int hours = -1;
    bool relative = false; // to sunrise or sunset
    bool valid = false;
};
AutomTime autom_time_fields(Automation &automation);
AutomTime autom_time_fields_checked(Automation &automation); // valid only as a time of the clock

QDate autom_parse_date(const Automation &automation); // invalid when it has none
int autom_weekday_bits(const Automation &automation); // "A" is bit 0
QString autom_date_text(const QDate &date, int weekday_bits);

// A value that is too large stands for any hour, minute or second, as do all larger units then.
uint32_t autom_time_word(uint32_t hours, uint32_t minutes, uint32_t seconds);
uint32_t autom_offset_word(const QString &kind, int hours); // "R" sunrise, "S" sunset
