// For tools that try out a single fixture: their command line, finding it, and the levels of its channels.
#pragma once

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QFileInfo>
#include <cstdio>
#include <vector>

#include "engine/colour/gamut_worker.h"
#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/host/logger.h"
#include "engine/foundation/text/text.h"
#include "engine/personality/controllers/head_controllers.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/queries.h"

// A file, or the name of one in the library.
inline Personality *load_fixture(const QString &name)
{
    char path[PATH_FIELD_SIZE];
    qstr_to_cbuf(name, path, sizeof path);
    if (!QFileInfo(name).isFile())
        pers_locate_hed_file(fs_safe_name(name).toUtf8().constData(), path, sizeof path);
    return pers_load_file(path);
}

// The controllers of some fixtures are made on another thread.
inline bool wait_for_controllers(const Personality *person)
{
    QElapsedTimer clock;
    clock.start();
    while (!controllers_entry_complete(head_controllers_for(person))) {
        if (clock.elapsed() > 30000)
            return false;
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 100);
    }
    return true;
}

inline std::vector<uint8_t> default_levels(const Personality &person)
{
    std::vector<uint8_t> levels;
    for (int i = 0; i < pers_channel_count(&person); ++i) {
        PersonChannelInfo channel;
        pers_channel_info(&person, i, &channel);
        levels.push_back(uint8_t(channel.default_value));
    }
    return levels;
}

// "3=255". False when the fixture has no such channel, or a channel no such level.
inline bool set_level(const QString &text, std::vector<uint8_t> &levels)
{
    int channel = 0, level = 0;
    if (sscanf(text.toUtf8().constData(), "%d=%d", &channel, &level) != 2 || channel < 1 ||
        channel > int(levels.size()) || level < 0 || level > 255)
        return false;
    levels[size_t(channel) - 1] = uint8_t(level);
    return true;
}

inline int refuse(const char *reason, const QString &text)
{
    fprintf(stderr, "%s: %s\n", qPrintable(text), reason);
    return 2;
}

// Takes the command line, opens the library and calls `show` with the name of the fixture. Mistakes in its
// description go to stderr. Gives the exit status.
template <typename Show> int try_out_fixture(QCommandLineParser &options, Show show)
{
    options.addHelpOption();
    options.addPositionalArgument("fixture", "a file, or its name in the library", "FIXTURE");
    options.addOptions({{{"d", "data"}, "the data directory, instead of this folder", "FOLDER"},
                        {"set", "a channel by hand", "CHANNEL=LEVEL"}});
    options.process(*QCoreApplication::instance());
    if (options.positionalArguments().size() != 1)
        options.showHelp(2);

    QString fixture = options.positionalArguments()[0];
    if (QFileInfo(fixture).isFile())
        fixture = QFileInfo(fixture).absoluteFilePath();
    if (!QDir::setCurrent(options.isSet("data") ? options.value("data") : "."))
        return refuse("no such folder", options.value("data"));

    auto *log = new Logger;
    log->file.open(stderr, QIODevice::WriteOnly);
    log->setLevelEnabled(LEVEL_DEBUG, true);
    Logger::install(log);

    headidx_generate_default();
    head_controllers_create();
    const int status = show(fixture);
    gamut_thread_stop_wait(2000);
    return status;
}
