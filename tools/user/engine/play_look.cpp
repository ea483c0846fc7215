// Sends a look of a show as a console would, so that a visualiser shows the stage lit.
//
//   play_look data/user/show/demo.shw                          lists its cues
//   play_look data/user/show/demo.shw "Blue fan"               sends one until it is stopped
//   play_look data/user/show/demo.shw 3 --seconds 10           by its number
//   play_look data/user/show/demo.shw 3 --write look.dmx       into a file, for tools/scripted_console
//
// Heads that the cue doesn't hold stand at their defaults. Each universe goes out by the protocols and to the
// address that the show gives it. It broadcasts, so try it inside tools/stage.

#include <QCommandLineParser>
#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>
#include <cstdio>
#include <vector>

#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/patch/patching.h"
#include "engine/show/cues/cues.h"
#include "engine/show/heads/heads.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/records/setup_record.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/status_files.h"
#include "tests/support/cue_levels.h"
#include "tools/common/dmx_network.h"

namespace
{

bool load_show(const QString &name)
{
    const QByteArray path = QFileInfo(name).absoluteFilePath().toUtf8();
    // A load leaves files in the data directory, which is the present folder.
    static const QTemporaryDir folder;
    QDir::setCurrent(folder.path());
    QDir().mkpath("show");
    console_files_folder = "show";
    engine_set_universes(MAX_UNIVERSES);
    prog_memory_init();
    show_set_defaults();
    setup_load_mask = SETUP_UNIVERSES;
    return show_load_file(path, 1);
}

int list_cues()
{
    for (const Scene *cue : cue_table)
        if (cue)
            printf("%5u  %s\n", cue->id, cue->name);
    return 0;
}

// The universes of the show's heads, one after the other.
int write_levels(const std::vector<uint8_t> &levels, const QString &name)
{
    QFile file(name);
    const int length = ((patch_last_channel() - 1) / UNIVERSE_SLOTS + 1) * UNIVERSE_SLOTS;
    return file.open(QIODevice::WriteOnly) &&
           file.write(reinterpret_cast<const char *>(levels.data()), length) == length;
}

void send(const std::vector<uint8_t> &levels, uint64_t ticks)
{
    for (int u = 0; u < MAX_UNIVERSES; ++u) {
        universe_flags[u] = uni_setup_flags[u] & ~UF_ALL_INPUTS;
        universe_nets[u] = uni_setup_nets[u];
        universe_subnets[u] = uni_setup_subnets[u];
    }
    send_levels(levels, ticks);
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    QCommandLineParser options;
    options.addHelpOption();
    options.addPositionalArgument("show", "a show file", "SHOW");
    options.addPositionalArgument("cue", "the name or number of a cue; without it they are listed", "[CUE]");
    options.addOption({"seconds", "Stop after so long", "count", "0"});
    options.addOption({"write", "Don't send, but write its universes", "file"});
    options.process(application);
    const QStringList arguments = options.positionalArguments();
    if (arguments.isEmpty())
        options.showHelp(2);
    const QString written =
        QFileInfo(options.value("write")).absoluteFilePath(); // loading changes the folder
    if (!load_show(arguments[0])) {
        fprintf(stderr, "%s can't be loaded\n", qPrintable(arguments[0]));
        return 1;
    }
    if (arguments.size() < 2)
        return list_cues();
    const int cue = find_cue(arguments[1]);
    if (!cue) {
        fprintf(stderr, "%s: no such cue\n", qPrintable(arguments[1]));
        return 1;
    }
    const std::vector<uint8_t> levels = levels_of(*cue_table[cue]);
    if (options.isSet("write"))
        return write_levels(levels, written) ? 0 : 1;
    printf("Sending %s until Ctrl+C\n", cue_table[cue]->name);
    fflush(stdout);
    send(levels, uint64_t(options.value("seconds").toInt() * TICKS_PER_SECOND));
    return 0;
}
