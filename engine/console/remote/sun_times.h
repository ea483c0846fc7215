#pragma once
// Sunrise and sunset, for installations that switch by daylight. Degrees count north and east; times are
// seconds since the epoch, on the UTC day of `now`.

#include <ctime>

time_t sun_event_time(bool rising, double latitude, double longitude, time_t now = time(nullptr)); // 0 = none

// Both 0 unless the sun both rises and sets.
void sun_times(time_t *rise, time_t *set, double latitude, double longitude, double zone_hours,
               time_t now = time(nullptr));
