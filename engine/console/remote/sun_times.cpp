// The method and its constants are those of the Almanac for Computers (1990).
#include "engine/console/remote/sun_times.h"

#include <cmath>
#include <numbers>

namespace
{

constexpr double DEGREE = std::numbers::pi / 180;
constexpr double DEGREES_PER_HOUR = 15;
constexpr double COS_ZENITH = -0.01454; // 90 degrees 50 minutes: the sun's upper edge, with refraction
constexpr time_t HOUR = 3600, DAY = 24 * HOUR;

// Rounding down brings negative values into the period as well: -3 with a period of 24 gives 21,
// where fmod would give -3.
double wrapped(double value, double period)
{
    return value - period * std::floor(value / period);
}

} // namespace

time_t sun_event_time(bool rising, double latitude, double longitude, time_t now)
{
    tm date;
    gmtime_r(&now, &date);
    const double zone = longitude / DEGREES_PER_HOUR;
    // The event is first guessed at 6 or 18 o'clock local solar time and turned into UTC. At 30
    // degrees east the zone is 2, so sunrise adds (6 - 2) / 24 of a day.
    const double day = date.tm_yday + 1 + ((rising ? 6 : 18) - zone) / 24;
    const double anomaly = (0.9856 * day - 3.289) * DEGREE;
    const double sun =
        anomaly + (1.916 * std::sin(anomaly) + 0.020 * std::sin(2 * anomaly) + 282.634) * DEGREE;
    // atan2 keeps the ascension in the same quadrant as the sun's longitude, which a plain
    // arctangent would lose.
    const double ascension = std::atan2(0.91764 * std::sin(sun), std::cos(sun)) / DEGREE;
    const double declination = std::asin(0.39782 * std::sin(sun));

    const double cos_angle = (COS_ZENITH - std::sin(declination) * std::sin(latitude * DEGREE)) /
                             (std::cos(declination) * std::cos(latitude * DEGREE));
    // Beyond 1 the sun stays up or down all day. Written as a negation, the test catches NaN too.
    if (!(std::abs(cos_angle) <= 1))
        return 0;
    const double angle = std::acos(cos_angle) / DEGREE;
    // acos covers only the afternoon half, so sunrise takes the mirrored angle.
    const double local_hour =
        ((rising ? 360 - angle : angle) + ascension) / DEGREES_PER_HOUR - 0.06571 * day - 6.622;
    return now - now % DAY + time_t(wrapped(local_hour - zone, 24) * HOUR);
}

void sun_times(time_t *rise, time_t *set, double latitude, double longitude, double zone_hours, time_t now)
{
    const time_t up = sun_event_time(true, latitude, longitude, now),
                 down = sun_event_time(false, latitude, longitude, now);
    const time_t shift = time_t(zone_hours * HOUR);
    *rise = up && down ? up + shift : 0;
    *set = up && down ? down + shift : 0;
}
