/*
 * Checks that "30000/1001" becomes its quotient and that malformed, negative or oversized text
 * becomes zero.
 */
#include "media/src/convert/fraction.h"

#include <gtest/gtest.h>

TEST(Fraction, IsZeroUnlessItHasTwoNumbers)
{
    EXPECT_NEAR(Fraction("30000/1001").toFloat(), 29.97F, 0.001F);
    for (const char *text : {"", "25", "25/0", "25/", "1/2/3", "1//2", "-1/2", "4294967296/1", "a/2"})
        EXPECT_EQ(Fraction(text).toFloat(), 0) << text;
}
