// test_console: a lighting console without a desk, for Sceniva to follow. It is the real engine as the master
// of a show, and takes its commands on standard input; "help" lists them. It binds all addresses, so it runs
// on the second host of tools/stage:
//
//   on-peer build/dev/bin/test_console --copy data/user --show show/demo.shw
//
// It ends with its input. The exit status is 1 when a command was refused.

#include <QCommandLineParser>
#include <QDeadlineTimer>
#include <QDirIterator>
#include <QGuiApplication>
#include <QTemporaryDir>
#include <clocale>

#include <poll.h>
#include <unistd.h>

#include "engine/colour/gels.h"
#include "engine/comms/comms.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/personality/index/index.h"
#include "engine/show/heads/heads.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/records/setup_record.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "engine/showfile/status_files.h"
#include "tests/console/commands.h"
#include "tests/console/console.h"

// As in the tests: Qt never frees what it makes once.
extern "C" const char *__asan_default_options()
{
    return "detect_leaks=0";
}

ConsoleOptions console_options;

namespace
{

// Sockets and the file server wait for some seconds of ticks before they first open.
constexpr uint64_t FIRST_TICK = 400;

// Everything that it writes stays in this folder.
void make_data_directory(const QString &home, const QString &original)
{
    qputenv("HOME", home.toUtf8());
    for (const char *name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
        qputenv(name, (home + '/' + name).toUtf8());
    const QDir data(home + "/data");
    for (const char *name : {"log", "show/heads", "show/icons", "backuparchive"})
        data.mkpath(name);
    if (!original.isEmpty()) {
        for (const char *folder : {"show", "show/heads", "show/fx", "models"}) {
            data.mkpath(folder);
            for (QDirIterator file(original + '/' + folder, QDir::Files); file.hasNext();) {
                file.next();
                QFile::copy(file.filePath(), data.filePath(folder) + '/' + file.fileName());
            }
        }
    }
    datadir_use(data.path());
    static const QByteArray hardware_files = home.toUtf8();
    console_files_folder = hardware_files;
}

bool load_show(const QString &name)
{
    if (name.isEmpty()) {
        show_new(0);
        datadir_file_path_to_buf(show_file_name, sizeof show_file_name, "show/new.shw");
        return show_save_file(show_file_name, 0); // a follower begins with the saved file
    }
    datadir_file_path_to_buf(show_load_path, sizeof show_load_path, name.toUtf8());
    return show_load_named(SETUP_UNIVERSES | SETUP_MEDIA_SERVERS);
}

void start_engine()
{
    engine_set_universes(MAX_UNIVERSES);
    engine_tick = FIRST_TICK;
    comms_init();
    prog_memory_init();
    gel_catalogue_rebuild();
    headidx_generate_default();
    show_set_defaults();
}

// Runs the lines that come until the next tick is due. False at the end of the input.
bool run_input(const QDeadlineTimer &next_tick, bool *any_refused)
{
    static std::string pending;
    do {
        pollfd input = {STDIN_FILENO, POLLIN, 0};
        if (poll(&input, 1, int(next_tick.remainingTime())) <= 0)
            continue;
        char part[4096];
        const ssize_t length = read(STDIN_FILENO, part, sizeof part);
        pending.append(length > 0 ? std::string(part, size_t(length)) : "\n");
        for (size_t end; (end = pending.find('\n')) != std::string::npos; pending.erase(0, end + 1))
            *any_refused |= !console_run(pending.substr(0, end));
        if (length <= 0)
            return false;
    } while (!next_tick.hasExpired());
    return true;
}

} // namespace

bool console_open_show(const QString &name)
{
    const bool loaded = load_show(name);
    option_visualiser |= VISUALISER_AUTO_INSERT;
    option_show_sync_type = 1; // it serves its files
    ms_set_state(MS_STATE_MASTER);
    return loaded;
}

void console_tick()
{
    if (!console_options.offline)
        console_network_tick();
    console_run_ticks();
    QCoreApplication::processEvents();
    ++engine_tick;
}

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen"); // icons need an application with pixmaps
    const QGuiApplication application(argc, argv);
    setlocale(LC_ALL, "C");
    QCommandLineParser options;
    options.addHelpOption();
    options.addOption({"copy", "Start with the shows, fixtures and models of this data directory", "folder"});
    options.addOption({"show", "Load this show, such as show/demo.shw; else an empty one", "file"});
    options.addOption({"name", "What visualisers call it", "name", "Test console"});
    options.addOption({"address", "Which of the host's addresses it announces", "ip", "10.77.0.2"});
    options.addOption({"tick", "The length of a tick", "ms", "30"});
    options.addOption({"log", "Write the engine's log, with debug lines", "file"});
    options.addOption({"patient", "Never give up a silent peer"});
    options.addOption({"offline", "Leave the network alone"});
    options.process(application);
    console_options = {options.value("name").toUtf8(), net_resolve(options.value("address").toUtf8()),
                       options.isSet("patient"), options.isSet("offline")};
    if (options.isSet("log")) {
        auto *log = new Logger(options.value("log"));
        log->setLevelEnabled(LEVEL_DEBUG, true);
        Logger::install(log);
    }

    const QTemporaryDir home;
    make_data_directory(home.path(), options.value("copy"));
    start_engine();
    if (!console_open_show(options.value("show"))) {
        fprintf(stderr, "The show can't be loaded\n");
        return 2;
    }
    if (!console_options.offline)
        console_open_network();

    bool any_refused = false;
    for (bool more = true; more;) {
        const QDeadlineTimer next_tick(options.value("tick").toInt(), Qt::PreciseTimer);
        console_tick();
        more = run_input(next_tick, &any_refused);
    }
    kftp_stop();
    return any_refused;
}
