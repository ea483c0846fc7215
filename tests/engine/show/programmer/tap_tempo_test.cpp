/*
 * Feeds taps with made-up times to tap_tempo_add and checks the period it returns. The function
 * reads the clock itself, hence the tolerance of 30 ms.
 */
#include "engine/show/programmer/tap_tempo.h"

#include <QDateTime>
#include <gtest/gtest.h>

TEST(TapTempo, TapsGiveThePeriod)
{
    TapBuffer taps = {};
    EXPECT_EQ(tap_tempo_add(taps, 0), 0u);
    const auto now = uint32_t(QDateTime::currentMSecsSinceEpoch());
    taps = {2, {now - 1000, now - 500}};
    EXPECT_NEAR(tap_tempo_add(taps, 0), 499, 30);
    EXPECT_EQ(taps.count, 3);
    EXPECT_NEAR(tap_period, 499, 30);

    taps = {3, {now - 3000, now - 2500, now - 2000}}; // a pause starts anew
    EXPECT_EQ(tap_tempo_add(taps, 0), 0u);
    EXPECT_EQ(taps.count, 1);

    taps = {4, {now - 4000, now - 3000, now - 2000, now - 1000}};
    // Only three taps may stay, so the two oldest make room for the new one.
    EXPECT_NEAR(tap_tempo_add(taps, 3), 999, 30);
    EXPECT_EQ(taps.count, 3);
    EXPECT_EQ(taps.times[0], now - 2000);

    taps = {60000, {}}; // as damaged data could have it
    EXPECT_EQ(tap_tempo_add(taps, 40), 0u);
}
