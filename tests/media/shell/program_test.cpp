// Vendrel as a person and other programs on the network see it.
#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>
#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusVirtualObject>
#include <gtest/gtest.h>

#include "tests/media/shell/close_window.h"
#include "tests/support/media_files.h"
#include "tests/support/two_hosts.h"

namespace
{
// Runs the program in a folder of its own, where it also keeps its data.
class Vendrel
{
public:
    // The folders must exist before the start; DoesNotStartWithoutItsInstallation removes one of
    // them to make it fail.
    Vendrel()
    {
        for (const char *name : {"user/firmware", "show/heads", "home"})
            QDir(folder.path()).mkpath(name);
        // Pointing the home and XDG folders into the temporary folder keeps the user's own
        // settings out of the test, and the test's files out of the user's home.
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("HOME", folder.filePath("home"));
        for (const char *name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
            environment.insert(name, folder.filePath("home"));
        environment.insert("XDG_RUNTIME_DIR", folder.filePath("home"));
        // What Qt's platform plugin keeps until the end is no leak of ours.
        environment.insert("ASAN_OPTIONS", "detect_leaks=0");
        process.setProcessEnvironment(environment);
        process.setWorkingDirectory(folder.path());
    }
    void start(const QStringList &arguments = {})
    {
        // Returns before the program is ready, so tests poll it over the network or look for its
        // window before they go on.
        process.start(QCoreApplication::applicationDirPath() + "/vendrel", arguments);
    }
    // The exit status, -1 after a crash.
    int waitForEnd()
    {
        // A program that is still running after 60 seconds gives -1 too.
        return process.waitForFinished(60000) && process.exitStatus() == QProcess::NormalExit
                   ? process.exitCode()
                   : -1;
    }
    int closeWindow()
    {
        // The window may not be open yet, so this tries again every 50 ms, 1200 times at most,
        // which is about a minute.
        for (int i = 0; i < 1200 && !close_windows_of(process.processId()); ++i)
            QThread::msleep(50);
        return waitForEnd();
    }
    QByteArray read(const QString &name) const
    {
        QFile file(folder.filePath(name));
        // A missing file reads as empty, so the caller's check fails with an ordinary message.
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    QByteArray log() const
    {
        // Takes the first file by name, so it suits tests that start the program once in their
        // folder.
        return read("log/" + QDir(folder.filePath("log")).entryList(QDir::Files).value(0));
    }

    // Members are destroyed in reverse order: the process is ended before the folder it works in
    // is deleted. Keep the folder declared first.
    QTemporaryDir folder;
    QProcess process;
};

// Stands in for the part of a desktop that keeps the screen saver.
class Desktop : public QDBusVirtualObject
{
public:
    Desktop()
    {
        // With --nofork the bus stays our own child process, so that kill() in the destructor
        // reaches it. It prints its address on standard output, which is read below and given to
        // the program.
        daemon.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
        daemon.waitForReadyRead(60000);
        address = QString::fromLatin1(daemon.readLine().trimmed());
        // This connection is separate from the session bus of whoever runs the tests; the
        // destructor closes it by the same name.
        QDBusConnection bus = QDBusConnection::connectToBus(address, "desktop");
        EXPECT_TRUE(bus.registerVirtualObject("/org/freedesktop/ScreenSaver", this));
        EXPECT_TRUE(bus.registerService("org.freedesktop.ScreenSaver"));
    }
    ~Desktop() override
    {
        QDBusConnection::disconnectFromBus("desktop");
        daemon.kill();
        daemon.waitForFinished();
    }
    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &message, const QDBusConnection &bus) override
    {
        // Inhibit is answered with the cookie 77, and any other call gets its own first argument
        // back. "UnInhibit 77" in the list thus proves that the program returned the cookie it was
        // given. Since every call is recorded, an extra one makes the comparison in the test fail.
        const QVariant cookie = message.member() == "Inhibit" ? 77U : message.arguments().value(0);
        calls << message.member() + ' ' + cookie.toString();
        return bus.send(message.createReply(cookie));
    }

    QProcess daemon;
    QString address;
    QStringList calls;
};

// Asks for nodes until one answers.
QByteArray poll_nodes(int fd)
{
    // The length is given because the text contains zero bytes, at the first of which it would
    // otherwise end.
    const QByteArray poll("Art-Net\0\0\x20\0\x0e\x02\0", 14);
    QByteArray reply(1000, 0);
    QElapsedTimer clock;
    // A poll sent before the program listens is lost, so it is repeated for up to a minute. An
    // empty result means that nobody answered.
    for (clock.start(); clock.elapsed() < 60000;) {
        TwoHosts::send(fd, "10.77.0.255", 6454, poll.constData(), poll.size());
        const int length = TwoHosts::receive(fd, reply.data(), reply.size());
        // The two bytes after the 8 of the name and its zero tell a reply from a poll, which has
        // 0x20 there, so a poll that arrives here isn't taken for an answer.
        if (length > 200 && reply.mid(8, 2) == QByteArray("\0\x21", 2))
            return reply.left(length);
    }
    return {};
}
} // namespace

TEST(Vendrel, IsAnArtNetNodeUntilItsWindowCloses)
{
    const TwoHosts hosts;
    const int fd = hosts.socketThere("10.77.0.2", 6454);
    Vendrel vendrel;
    vendrel.start();

    const QByteArray reply = poll_nodes(fd);
    EXPECT_EQ(reply.mid(10, 4).toHex(), "0a4d0001");
    // The name has 15 characters, and the 16th byte checks the zero that ends it.
    EXPECT_EQ(reply.mid(26, 16), QByteArray("Tolvane Vendrel\0", 16));
    // Read while the program still runs, so the file has to be written by the time it answers, not
    // just at the end.
    EXPECT_TRUE(vendrel.read("vestatus.dat").contains("\nE1,00000000,00000000,00000000,00000014,"));

    EXPECT_EQ(vendrel.closeWindow(), 0) << vendrel.process.readAllStandardError().constData();
    EXPECT_TRUE(vendrel.log().contains("Stopping logger at")) << vendrel.log().constData();
}

TEST(Vendrel, RunsOnceInADataDirectory)
{
    const TwoHosts hosts;
    const int fd = hosts.socketThere("10.77.0.2", 6454);
    Vendrel first;
    first.start();
    ASSERT_FALSE(poll_nodes(fd).isEmpty());

    QProcess second;
    // The same environment and working directory make both processes meet in one data directory.
    second.setProcessEnvironment(first.process.processEnvironment());
    second.setWorkingDirectory(first.folder.path());
    second.start(QCoreApplication::applicationDirPath() + "/vendrel", QStringList());
    EXPECT_TRUE(second.waitForFinished(120000)) << "nobody is there to close its message";
    EXPECT_EQ(second.exitCode(), 1);

    // kill() gives the program no chance to tidy up, and waiting is needed because a QProcess
    // can't be started again while it runs.
    first.process.kill();
    first.process.waitForFinished();
    first.start();
    EXPECT_FALSE(poll_nodes(fd).isEmpty()); // its lock has gone with it
    EXPECT_EQ(first.closeWindow(), 0);
}

TEST(Vendrel, SavesAndEndsWhenTheUserLogsOut)
{
    const TwoHosts hosts;
    Vendrel vendrel;
    vendrel.start();
    ASSERT_FALSE(poll_nodes(hosts.socketThere("10.77.0.2", 6454)).isEmpty());
    // Removed once the program is up, so the file found after the end must have been written on
    // the way out.
    QFile::remove(vendrel.folder.filePath("vestatus.dat"));
    vendrel.process.terminate();
    EXPECT_EQ(vendrel.waitForEnd(), 0) << vendrel.process.readAllStandardError().constData();
    EXPECT_TRUE(vendrel.read("vestatus.dat").contains("\nE1,"));
    EXPECT_TRUE(vendrel.log().contains("Stopping logger at"));
}

TEST(Vendrel, KeepsTheScreenAwakeWhileThereIsAnOutput)
{
    const TwoHosts hosts;
    Desktop desktop;
    Vendrel vendrel;
    QProcessEnvironment environment = vendrel.process.processEnvironment();
    // Added to the environment that Vendrel prepared, so its private folders stay in force; it has
    // to be set before the start.
    environment.insert("DBUS_SESSION_BUS_ADDRESS", desktop.address);
    vendrel.process.setProcessEnvironment(environment);
    vendrel.start();
    // D-Bus calls reach Desktop through the event loop, so the list has to be waited for.
    // Comparing all of it also shows that Inhibit was called just once.
    EXPECT_TRUE(waitFor([&] { return desktop.calls == QStringList("Inhibit 77"); }));
    EXPECT_EQ(vendrel.closeWindow(), 0);
    EXPECT_TRUE(waitFor([&] { return desktop.calls == QStringList({"Inhibit 77", "UnInhibit 77"}); }));
}

TEST(Vendrel, EndsWithoutACrashWhenItsDisplayGoes)
{
    QProcess display;
    // With -displayfd the server picks a free display number and writes it to standard output,
    // here descriptor 1, so it can't clash with a display in use. Reading the number also means
    // waiting until the server is there.
    display.start("Xvfb", {"-displayfd", "1", "-nolisten", "tcp", "-noreset"});
    ASSERT_TRUE(display.waitForReadyRead(60000));
    Vendrel vendrel;
    QProcessEnvironment environment = vendrel.process.processEnvironment();
    environment.insert("DISPLAY", ':' + QString::fromLatin1(display.readLine().trimmed()));
    vendrel.process.setProcessEnvironment(environment);
    const TwoHosts hosts;
    const int fd = hosts.socketThere("10.77.0.2", 6454);
    vendrel.start();
    ASSERT_FALSE(poll_nodes(fd).isEmpty());
    display.kill();
    // Exit status 1 is an orderly failure; a crash would give -1 from waitForEnd.
    EXPECT_EQ(vendrel.waitForEnd(), 1) << vendrel.process.readAllStandardError().constData();
    display.waitForFinished();
}

TEST(Vendrel, DoesNotStartWithoutItsInstallation)
{
    Vendrel vendrel;
    QDir(vendrel.folder.path()).rmdir("user/firmware");
    vendrel.start();
    EXPECT_EQ(vendrel.waitForEnd(), 1);
    EXPECT_TRUE(vendrel.log().contains("Bad installation."));
    EXPECT_TRUE(vendrel.log().contains("Player initialisation failure"));
    // Even a failed start has to close the log properly.
    EXPECT_TRUE(vendrel.log().contains("Stopping logger at"));
}

TEST(Vendrel, KeepsItsFeedsInTheCaptureMode)
{
    const TwoHosts hosts;
    for (const char *option : {"-s", "--screengrab"}) {
        Vendrel vendrel;
        const QByteArray feed = "ef,00,0,10,20,300,100,0,30,10,00,Stage left,1;\n";
        QFile status(vendrel.folder.filePath("grstatus.dat"));
        ASSERT_TRUE(status.open(QIODevice::WriteOnly));
        status.write("V,0099,\"Vendrel 1\";\n" + feed);
        // Closing flushes the text to disk before the program reads it.
        status.close();
        vendrel.start({option});
        EXPECT_EQ(vendrel.closeWindow(), 0) << vendrel.process.readAllStandardError().constData();
        // The feed has to come back byte for byte, directly followed by the "en" line.
        EXPECT_TRUE(vendrel.read("grstatus.dat").contains(feed + "en,01004d0a,00ffffff;"));
    }
}
