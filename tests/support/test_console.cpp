/*
 * Runs a console as a child process and keeps the engine of this process linked to it. Commands go
 * to the child's input as lines, and its output is read until a line that accepts or refuses them.
 * The engine's side works through global state: call() points it at the console, follow() also
 * waits until it is in step, and settle() waits until the console has handled what was sent.
 * Nothing here serves the engine in the background; runUntil turns its loop by hand, so it
 * advances only during such waits.
 */
#include "tests/support/test_console.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <gtest/gtest.h>
#include <unistd.h>

#include "engine/comms/comms.h"
#include "engine/comms/home.h"
#include "engine/comms/links.h"
#include "engine/dmxnet/artnet/artnet.h"
#include "engine/foundation/host/variants.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/console_hardware.h"
#include "engine/show/settings/interfaces.h"
#include "tests/support/source_tree.h"

// For a single wait, not a whole command: tryRun begins it anew with each piece of output.
static constexpr int CONSOLE_PATIENCE_MS = 60000;

TestConsole::TestConsole(const TwoHosts &hosts, const QString &show, const QStringList &options)
{
    // Errors go straight to the test's own, so they can't mix with the answers that tryRun reads.
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    const QStringList arguments = {"--copy", source_path("data/user"), "--show", show, "--patient", "--tick",
                                   "10"};
    hosts.startThere(&process, QCoreApplication::applicationDirPath() + "/test_console", arguments + options);
    run("ticks"); // now it listens
}

TestConsole::~TestConsole()
{
    kftp_stop();
    process.closeWriteChannel(); // it removes its files as it ends
    // waitForFinished returns false for a process that has already ended, as after quit(), so the
    // state is asked first.
    if (process.state() != QProcess::NotRunning && !process.waitForFinished(CONSOLE_PATIENCE_MS))
        ADD_FAILURE() << "the console doesn't end";
}

void TestConsole::quit()
{
    process.closeWriteChannel();
    process.waitForFinished(CONSOLE_PATIENCE_MS);
}

bool TestConsole::tryRun(const std::string &command, std::string *output)
{
    process.write((command + '\n').c_str());
    // Several lines can arrive at once, so those already there are taken before waiting for more.
    while (process.canReadLine() || process.waitForReadyRead(CONSOLE_PATIENCE_MS)) {
        // Half a line has come; its rest is still to be waited for.
        if (!process.canReadLine())
            continue;
        const QByteArray line = process.readLine();
        if (line == "ok\n")
            return true;
        // Added to what the caller has there. A refusal is included, the final "ok" isn't.
        if (output)
            *output += line.toStdString();
        if (line.startsWith("refused: "))
            return false;
    }
    ADD_FAILURE() << "the console doesn't answer to: " << command;
    return false;
}

std::string TestConsole::run(const std::string &command)
{
    std::string output;
    EXPECT_TRUE(tryRun(command, &output)) << command << ": " << output;
    return output;
}

void TestConsole::call()
{
    own_product = PRODUCT_SCENIVA;
    comms_target_ip = ip();
    net_iface_table[NET_IFACE_PRIMARY].address = net_console_ip; // show_set_defaults forgets it
    net_iface_table[NET_IFACE_PRIMARY].mask = net_console_mask;
    // Made once, filled with zeros, and kept for later consoles. Until it exists runUntil doesn't
    // poll Art-Net.
    if (!dmx_input_buffer)
        dmx_input_buffer = new uint8_t[size_t(channel_count)]();
    universe_flags[0] |= UF_ENABLED | UF_ARTNET_IN;
    artnet_open_socket();
}

bool TestConsole::follow()
{
    call();
    return runUntil([] { return comms_state_flags & COMMS_STATE_SYNCED; });
}

bool TestConsole::settle()
{
    // Without a link this fails at once. The check at the end makes a link that closed during the
    // wait a failure too.
    const int link = comms_link_to(ip());
    return link >= 0 && comms_send_hello(link, 0) &&
           runUntil([link] { return comms_peer_handled_all(link); }) && comms_link_is_open(link);
}

bool TestConsole::runUntil(const std::function<bool()> &condition)
{
    // The condition is tested before the first round, so one that already holds leaves the engine
    // untouched.
    for (const QDeadlineTimer patience(CONSOLE_PATIENCE_MS); !condition(); usleep(2000)) {
        if (patience.hasExpired())
            return false;
        if (dmx_input_buffer)
            artnet_poll_input(dmx_input_buffer);
        comms_service();
        comms_sync_request_poll();
        kftp_start();
        // This clock runs far ahead of the console's, which must not seem silent for that.
        ++engine_tick;
        for (CommsLink &link : comms_links)
            link.heard = engine_tick;
        // Zero stays zero, so a console that hasn't been seen doesn't begin to look present.
        for (ConsoleInfo &console : console_info)
            console.last_seen = console.last_seen ? engine_tick : 0;
    }
    return true;
}
