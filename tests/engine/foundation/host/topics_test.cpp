/*
 * Subscribes timers to topics by the name of a slot, publishes an int by its address and type
 * name, and reads what arrived.
 */
#include "engine/foundation/host/topics.h"

#include <QTimer>
#include <gtest/gtest.h>

// QTimer::start(int) is the slot: the interval shows what arrived.
TEST(Topics, ReachEverySubscriberThatStillExists)
{
    QTimer first;
    auto second = std::make_unique<QTimer>();
    topic_subscribe("execute_grid/changed", &first, "start");
    topic_subscribe("execute_grid/changed", second.get(), "start");
    topic_subscribe("other", second.get(), "start");

    const int grid = 4000;
    topic_publish("nobody/listens", &grid, "int");
    topic_publish("execute_grid/changed", &grid, "int");
    EXPECT_EQ(first.interval(), 4000);
    EXPECT_EQ(second->interval(), 4000);

    second.reset();
    const int next = 5000;
    topic_publish("execute_grid/changed", &next, "int");
    EXPECT_EQ(first.interval(), 5000);
    // Publishing drops the entry of the destroyed timer. "other" hasn't been published, so its
    // entry is still there.
    EXPECT_EQ(topic_registry.count("execute_grid/changed"), 1);
    EXPECT_EQ(topic_registry.count("other"), 1);
}
