/*
 * Pins down where two lookups of a model name by number give different answers, and what a search
 * through a program's output returns.
 */
#include "engine/show/settings/console_hardware.h"

#include <gtest/gtest.h>

#include "tests/engine/services/stand_in.h"

TEST(ConsoleHardware, TheTwoListsOfNamesDifferForNewModelsAndThePc)
{
    EXPECT_EQ(hw_type_name(24), "JB16+");
    EXPECT_STREQ(console_model_name(24), "Unknown");
    EXPECT_STREQ(console_model_name(23), "ZAVav");
    EXPECT_TRUE(hw_type_name(29).startsWith("PC ("));
    EXPECT_STREQ(console_model_name(29), "Ardova PC");
    EXPECT_EQ(hw_type_name(11), "Unknown");
}

TEST(ConsoleHardware, FindsATextInWhatAProgramPrints)
{
    const DataDirectory data;
    putOnPath(data, "probe", "printf 'one\\nsecond card\\n'");
    // The text stands in the second line, so a search that ended with the first would miss it.
    EXPECT_EQ(hw_run_and_find("probe", "card"), 1);
    EXPECT_EQ(hw_run_and_find("probe", "third"), 0);
    EXPECT_EQ(hw_run_and_find("no such program", ""), 0);
}
