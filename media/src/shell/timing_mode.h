// What a screen shows: its size in pixels, and how often a second.
#pragma once

#include <QMetaType>
#include <compare>
#include <cstdint>

struct TimingMode {
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t rate = 0; // 0 = there is no mode

    auto operator<=>(const TimingMode &) const = default;
};

Q_DECLARE_METATYPE(TimingMode)
