// Writes the demo show into a source folder's template of a data directory, with the status file that makes
// Sceniva open it at its first start, and a small show with a media server.
//
//   build/release/bin/make_demo_show .

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>

#include "engine/foundation/files/files.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/universes.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "engine/showfile/status_files.h"
#include "tools/generate/engine/demo_show/looks.h"
#include "tools/generate/engine/demo_show/rig.h"
#include "tools/generate/engine/demo_show/screen.h"

static constexpr int universes = 8;
static constexpr const char *show_name = "show/demo.shw";
static constexpr const char *sceniva_status_name = "show/scstatus.dat";

// sACN universe 1 is the console's first.
static void send_by_sacn()
{
    for (int universe = 0; universe < universes; ++universe) {
        uint32_t &flags = uni_setup_flags[universe];
        flags = (flags & ~(UF_ALL_OUTPUTS | UF_ALL_INPUTS)) | UF_SACN_OUT | UF_SACN_IN;
        if (patch_count_universe(universe))
            flags |= UF_ENABLED;
    }
}

static void add_groups(std::map<std::string, Heads> &heads)
{
    const auto join = [&heads](const char *name, std::initializer_list<const char *> parts) {
        for (const char *part : parts)
            heads[name].insert(heads[name].end(), heads[part].begin(), heads[part].end());
    };
    join("Front truss", {"Fresnels", "PARs", "Profiles"});
    join("Mid truss", {"Spots", "Washes", "Blinders"});
    join("Back truss", {"Beams", "LED washes", "Strobes"});
    join("Movers", {"Spots", "Beams", "LED washes", "Washes", "Profiles"});
    join("All", {"Front truss", "Mid truss", "Back truss", "Bars"});
    for (const char *name :
         {"Spots", "Beams", "LED washes", "Washes", "Profiles", "Fresnels", "PARs", "Bars", "Blinders",
          "Strobes", "Front truss", "Mid truss", "Back truss", "Movers", "All"})
        add_group(name, heads[name]);
}

static void build_show(const std::string &library)
{
    build_stage();
    std::map<std::string, Heads> heads = patch_all(library);
    hang_all(heads);
    add_house_lights(library);
    add_groups(heads);
    add_intensities(heads["All"]);
    add_positions(heads["All"]);
    add_colours(heads["All"]);
    add_beams(heads["All"]);
    add_cues(heads);
    send_by_sacn();
    // At exactly 0.5 the menu offers "Light" and makes the room dark.
    setup_vis_settings.room_brightness = 0.45f;
    show_configure_after_load();
}

static bool save_both()
{
    option_ip = option_subnet_mask = 0; // not the random address that a load makes up
    return show_save_file(show_name, 0) && status_write_file(show_name, sceniva_status_name);
}

// A load completes settings that a new show lacks. With them, the files stay the same when they are saved
// again.
static bool load_both()
{
    char name[PATH_FIELD_SIZE];
    show_new(0);
    return status_read_setup(sceniva_status_name, name) && show_load_file(name, 0);
}

static void write_screen_show(const std::string &library, const QString &shows)
{
    constexpr const char *name = "show/screen.shw";
    show_new(0);
    build_screen_show(library);
    send_by_sacn();
    setup_vis_settings.room_brightness = 0.45f;
    show_configure_after_load();
    if (!show_save_file(name, 0) || !fs_copy_file(name, shows + '/' + name))
        fail("can't be written", name);
}

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    QCoreApplication::setApplicationVersion("1.9.8.3");
    setlocale(LC_ALL, "C");
    const QDir target(argc == 2 ? QString(argv[1]) + "/data/user" : QString());
    if (argc != 2 || !target.exists("show/heads")) {
        fprintf(stderr, "make_demo_show SOURCE_FOLDER\n");
        return 2;
    }
    // Names inside the files are relative to the data directory, and whatever else a save leaves stays here.
    const QString library = target.absoluteFilePath("show/heads");
    const QString shows = target.absolutePath();
    const QTemporaryDir folder;
    QDir::setCurrent(folder.path());
    QDir().mkpath("show");
    console_files_folder = "show";

    engine_set_universes(universes);
    prog_memory_init();
    gel_catalogue_rebuild();
    show_set_defaults();
    engine_runtime_reset();
    pers_no_recent = true;
    option_visualiser = VISUALISER_AUTO_INSERT;
    build_show(library.toStdString());
    option_visualiser = 0;

    if (!checkPatch() || !save_both() || !load_both() || !save_both())
        fail("can't be written", show_name);
    for (const char *name : {show_name, sceniva_status_name})
        if (!fs_copy_file(name, shows + '/' + name))
            fail("can't be copied", name);
    printf("%i heads\n", head_start_count);
    write_screen_show(library.toStdString(), shows);
    return 0;
}
