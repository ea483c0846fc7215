// One head a line: universe, channel, the visualiser's number of the fixture type, head number, mode, name.

#include "engine/comms/vislink/console_half.h"

#include <QFile>
#include <cstdio>

#include "engine/foundation/files/plain_files.h"
#include "engine/foundation/host/host.h"
#include "engine/patch/edit/patch_commands.h"
#include "engine/personality/match/fixture_match.h"
#include "engine/show/heads/heads.h"
#include "engine/show/settings/data_dir.h"

static QByteArray patch_check_path()
{
    return QByteArray(datadir_show_folder()) + "/wygpatch.csv";
}

void wyg_remove_patch_check_file()
{
    file_remove(patch_check_path());
}

// Clears the head map cache even when the check then stops for lack of a Wyg universe.
int wyg_patch_check()
{
    headmap_cache_clear();
    if (universes_use(UF_WYG_OUT))
        return wyg_read_patch_check_file();
    host_error_message("No universes set to Wyg");
    return 0;
}

int wyg_read_patch_check_file()
{
    constexpr int timeout = 300, progress_every = 20;
    QFile file(QString::fromUtf8(patch_check_path()));
    if (!file.open(QIODevice::ReadOnly)) {
        host_error_message("No patch check file");
        host_log_debug("No patch check file");
        return 0;
    }
    host_set_busy_timeout(timeout);
    int heads = 0;
    bool all_patched = true;
    // readLine keeps one byte for the closing 0, so a longer line arrives in pieces that are
    // parsed separately.
    for (char line[1000]; file.readLine(line, sizeof line) > 0;) {
        int universe = 0, channel = 0, type = 0, number = 0, mode = 0;
        char name[sizeof line] = "";
        // Fields that can't be read keep their zeros, so the next test drops headings and
        // incomplete lines; the mode alone may be 0. The name ends at the first blank, and its
        // width of 999 fits the array.
        sscanf(line, "%i,%i,%i,%i,%i,%999s", &universe, &channel, &type, &number, &mode, name);
        if (!universe || !channel || !type || !number || !*name)
            continue;
        // Universes count from 1 here: universe 2, channel 10 gives 512 + 10 = 522. The 64 bits
        // keep a huge universe number from overflowing before chan_valid sees it.
        const int64_t index = (int64_t(universe) - 1) * UNIVERSE_SLOTS + channel;
        // &= still evaluates its right side after a failure, so the later heads are patched too.
        all_patched &= chan_valid(index) && patch_wyg_head(number, int(index), type, name, mode);
        // Progress is shown every 20 heads and stops at the first failure.
        if (++heads % progress_every == 0 && all_patched)
            host_info_message("Check patch %i", heads);
    }
    host_set_busy_timeout(0);
    if (all_patched)
        host_info_message("Patch checked ok %i heads", heads);
    return all_patched;
}
