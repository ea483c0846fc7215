#pragma once

#include <gtest/gtest.h>

#include "engine/dmxnet/devices/status_text.h"
#include "engine/dmxnet/devices/tnet.h"
#include "engine/dmxnet/devices/tnet_config.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_reset.h"
#include "tests/engine/dmxnet/devices/simulated_node.h"
#include "tests/support/patch.h"

// A console that polls TolvNet. Time is only the engine's ticks.
class NodeTest : public testing::Test
{
protected:
    NodeTest()
    {
        net_iface_table[NET_IFACE_PRIMARY].flags |= NIF_HAS_DMX | 1 << 12;
        net_iface_table[NET_IFACE_PRIMARY].usage |= NIU_ENABLED;
        option_wings = 1;
        engine_tick = 1000;
    }

    bool runUntil(SimulatedNode &node, const std::function<bool()> &condition, int ticks = 5000)
    {
        for (; ticks && !condition(); --ticks, ++engine_tick) {
            tnet_poll();
            node.pump();
            usleep(100); // the kernel may leave a packet to another thread
        }
        return condition();
    }
    void run(SimulatedNode &node, int ticks)
    {
        runUntil(
            node, [] { return false; }, ticks);
    }
    bool runUntilStatus(SimulatedNode &node, const std::string &text, int ticks = 5000)
    {
        return runUntil(
            node, [&] { return net_status_text == text; }, ticks);
    }
    TolvNetDevice *found(SimulatedNode &node)
    {
        EXPECT_TRUE(runUntil(node, [&] { return tnet_device_at_address(node.ip); }));
        return tnet_device_at_address(node.ip);
    }

    EmptyPatch patch{4};
    TwoHosts hosts;
};
