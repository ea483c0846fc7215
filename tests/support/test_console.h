#pragma once

#include <QProcess>
#include <QStringList>
#include <functional>
#include <string>

#include "tests/support/two_hosts.h"

// The program test_console (tests/console) on the second host, with the demo show's fixtures.
//
//   EmptyPatch patch(400);                        // the test's own engine, of Sceniva's size
//   TwoHosts hosts;
//   TestConsole console(hosts, "show/demo.shw");
//   console.run("patch Generic_Par64 5-1 500");   // its "help" lists the commands
//   ASSERT_TRUE(console.follow());                // only in tests/sceniva, which has Sceniva's dispatcher
//   item_send_move(item_find(7), 0, 0, 1, 0, 0);
//   ASSERT_TRUE(console.settle());
//   EXPECT_EQ(console.run("dump items"), show_dump("items"));
class TestConsole
{
public:
    // Without a show it has an empty one.
    explicit TestConsole(const TwoHosts &hosts, const QString &show = {}, const QStringList &options = {});
    ~TestConsole();

    // What the command printed. The test fails when it is refused.
    std::string run(const std::string &command);
    // False when it is refused; then `output` ends with the reason.
    bool tryRun(const std::string &command, std::string *output = nullptr);
    void quit();

    // The rest runs the comms of this process as Sceniva's tick does. Each is false after a minute in vain.
    void call();   // from now on they link to the console
    bool follow(); // that too; true when the show is synced
    bool settle(); // each side has taken all that the other has sent, and the answers to that
    static bool runUntil(const std::function<bool()> &condition);

    static uint32_t ip() { return address("10.77.0.2"); }

private:
    QProcess process;
};
