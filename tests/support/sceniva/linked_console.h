// Sceniva's engine, in step with the test console and its demo show.
#pragma once

#include <gtest/gtest.h>

#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"
#include "tests/support/patch.h"
#include "tests/support/test_console.h"

struct LinkedConsole {
    LinkedConsole()
    {
        show_set_defaults();
        EXPECT_TRUE(console.follow());
    }

    EmptyPatch patch{400};
    TwoHosts hosts;
    TestConsole console{hosts, "show/demo.shw"};
};
