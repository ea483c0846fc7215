// The tools that stand in for a console have to reach a program on the same computer.
#include <QCoreApplication>
#include <QProcess>
#include <algorithm>
#include <gtest/gtest.h>

#include "engine/dmxnet/sacn/sacn.h"
#include "tests/engine/dmxnet/input.h"
#include "tests/support/source_tree.h"
#include "tests/support/two_hosts.h"

TEST(PlayLook, IsNotTakenForTheReceiversOwnOutput)
{
    const TwoHosts hosts;
    Input input(400, UF_SACN_IN); // with many sockets, as Sceniva has them
    const auto is_lit = [&input](int universe) {
        const uint8_t *levels = input.buffer() + universe * UNIVERSE_SLOTS;
        return std::any_of(levels, levels + UNIVERSE_SLOTS, [](uint8_t level) { return level; });
    };
    const auto all_lit = [&] { return is_lit(0) && is_lit(1) && is_lit(2) && is_lit(3); };
    QProcess sender;
    sender.start(QCoreApplication::applicationDirPath() + "/play_look",
                 {source_path("data/user/show/demo.shw"), "Two colours", "--seconds", "20"});
    while (!all_lit() && sender.state() != QProcess::NotRunning && !sender.waitForFinished(30))
        sacn_poll_input(input.buffer());
    EXPECT_TRUE(all_lit());
    sender.kill();
    sender.waitForFinished();
}
