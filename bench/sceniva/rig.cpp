/*
 * Starts the engine once for the whole program and fills it with the shows that the benchmarks
 * measure. start_engine has to come first; then patch_heads or load_demo_show replaces the show,
 * and hang_heads arranges the heads that it finds on the stage. light_heads writes levels for the
 * patched channels into the caller's buffer, and lit_beams counts the visible beams that a
 * renderer ended up with. Apart from that buffer and the renderer, all of it works on the engine's
 * global state.
 */
#include "bench/sceniva/rig.h"

#include <QApplication>
#include <clocale>

#include "engine/colour/gamut_worker.h"
#include "engine/colour/gels.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/patch/patching.h"
#include "engine/personality/controllers/head_controllers.h"
#include "engine/personality/icons/icons.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/placement.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "sceniva/render/frame/room_renderer.h"
#include "tests/support/sceniva/installation.h"

namespace
{

// The order of the members matters: QApplication keeps references to argc and argv, so both are
// set up before it and live as long as this static object.
struct Engine {
    int argc = 1;
    char name[6] = "bench", *argv = name;
    // Never deleted: this is destroyed at the program's end, when the OpenGL driver has already gone.
    QApplication *application = new QApplication(argc, &argv);
    // The path is made absolute while the program is still in the project's folder. After the
    // setCurrent below, it would lead to data/data/user.
    Installation installation{QDir("data/user").absolutePath()};

    Engine()
    {
        // QApplication takes the locale from the environment on Unix. Setting it back afterwards
        // keeps the decimal point a point for the C functions.
        setlocale(LC_ALL, "C");
        QDir::setCurrent("data");
        engine_set_universes(400);
        prog_memory_init();
        gel_catalogue_rebuild();
        show_set_defaults();
        icons_build_index(datadir_file_path_c("show/icons"));
        head_controllers_create();
    }
    ~Engine() { gamut_thread_stop_wait(2000); }
};

} // namespace

void start_engine()
{
    if (head_table)
        return;
    // Qt reads this when the application is created, so it has to be set before the static below
    // is constructed.
    if (qEnvironmentVariableIsEmpty("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    static const Engine engine;
}

bool patch_heads(int count)
{
    show_new(0);
    option_visualiser = VISUALISER_AUTO_INSERT;
    Personality *type = pers_load_file("show/heads/Generic_Moving Spot_31ch.hed");
    // Heads lie end to end from channel 1: with 31 channels each they start at 1, 32, 63. A
    // failure leaves the heads placed so far in the show.
    for (int head = 0; head < count; ++head)
        if (!type || !patch_place_head(1 + head * type->channel_count, type, head + 1))
            return false;
    rebuildDmxMap();
    return true;
}

bool load_demo_show()
{
    show_new(0);
    return show_load_file("show/demo.shw", 0);
}

bool hang_heads(int per_truss)
{
    // Collected before anything is added, so that the new trusses and boxes can't disturb the walk
    // through the list.
    std::vector<StageItem *> heads;
    for (StageItem *item = stage_items; item; item = item->next)
        if (item->kind == ITEM_HEAD)
            heads.push_back(item);
    StageItem *truss = nullptr;
    for (int i = 0; i < int(heads.size()); ++i) {
        // per_truss must not be 0. With 6, head 13 hangs on the third truss, at place 1 counted
        // from 0.
        if (i % per_truss == 0) {
            truss = item_find(item_add_object(ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS, "Truss"));
            StageItem *box = item_find(item_add_object(ITEM_FORM, ITEM_CODE_CUBE, "Box"));
            if (!truss || !box)
                return false;
            const int number = i / per_truss;
            truss->length = 8;
            truss->y = 6;
            box->y = 0;
            // Four trusses to a row: number 5 gets x = 9 and z = 3.
            truss->x = box->x = float(number % 4) * 9;
            truss->z = box->z = float(number / 4) * 3;
        }
        if (!item_hang_on(heads[size_t(i)], truss->id, i % per_truss, per_truss, 0))
            return false;
    }
    return true;
}

void light_heads(std::vector<uint8_t> &dmx, uint8_t step)
{
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched) {
        // Channel numbers start at 1, and dmx must reach up to the highest patched one.
        uint8_t &level = dmx[record->index - 1];
        if (record->attribute == ATTRIB_INTENSITY)
            level = 255;
        else if (record->attribute == ATTRIB_SHUT)
            level = uint8_t(record->default_value);
        else
            level = uint8_t(level + step);
    }
}

int lit_beams(const Vis::RoomRenderer &renderer)
{
    int lit = 0;
    for (const auto &[id, beams] : renderer.beams)
        lit += int(std::ranges::count_if(beams, &BeamRecord::visible));
    return lit;
}
