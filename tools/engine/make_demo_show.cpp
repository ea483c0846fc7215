// Writes the demo show that comes with the programs: a band on a stage, under four trusses of lights. It has
// an item of every kind.
//
//   build/release/bin/make_demo_show .
//
// The file goes to data/user/show, and from there into each new data directory.

#include <QCoreApplication>
#include <QDir>
#include <cstdio>
#include <string>
#include <vector>

#include "engine/colour/gels.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/tables/show_tables.h"
#include "engine/palettes/groups.h"
#include "engine/patch/items/catalogue.h"
#include "engine/patch/items/placement.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/showfile/data_dir.h"
#include "engine/showfile/options.h"
#include "engine/showfile/setup.h"
#include "engine/showfile/show_file.h"

namespace
{

constexpr char FILE_NAME[] = "show/Demo.shw";
constexpr int UNIVERSES = 8;

struct Place {
    float x, y, z;
    float pitch = 0, yaw = 0, roll = 0;
};

[[noreturn]] void fail(const char *what, const std::string &name)
{
    // main saves the show as its last step, so a failure while building leaves an existing file as
    // it was.
    fprintf(stderr, "%s: %s\n", name.c_str(), what);
    exit(1);
}

// ---- The stage -------------------------------------------------------------------------------------------

// x grows to the right of the audience's view, y upwards and z towards the audience.
StageItem &add(int category, uint32_t code, const char *name, const Place &place, ItemSize size = {})
{
    // When there is no room, the lookup of the new item's id gives null, which ends the program.
    StageItem *item = item_find(item_add_object(category, code, name));
    if (!item)
        fail("no room for the item", name);
    item->code = code; // new items start as the first of their category
    item->x = place.x;
    item->y = place.y;
    item->z = place.z;
    item->pitch = place.pitch;
    item->yaw = place.yaw;
    item->roll = place.roll;
    // A size of 0 keeps what the new item came with. The house pipe's {0, 0, 8} changes only the
    // last of the three.
    if (size.width > 0)
        item->width = size.width;
    if (size.height > 0)
        item->height = size.height;
    if (size.length > 0)
        item->length = size.length;
    return *item;
}

uint32_t add_truss(const char *name, const Place &place, float length)
{
    return add(ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS, name, place, {0.3f, 0.3f, length}).id;
}

void build_stage()
{
    add(ITEM_ROOM, 0, "Hall", {0, 0, 0}, {22, 10, 18});
    add(ITEM_FORM, ITEM_CODE_CUBE, "Stage", {0, -0.0f, -1}, {14, 0.02f, 9});
    // What stands on a riser repeats its height as y: the drums are at 0.4 and the keyboard at
    // 0.2. Change both together.
    add(ITEM_FORM, ITEM_CODE_CUBE, "Drum riser", {0, 0, -3}, {2.4f, 0.4f, 2.4f});
    add(ITEM_FORM, ITEM_CODE_CUBE, "Keys riser", {-3.5f, 0, -2.5f}, {2.4f, 0.2f, 2});
    add(ITEM_FORM, ITEM_CODE_SHEET, "Video wall", {0, 2.2f, -4.9f}, {6, 3.4f, 0});
    // Finds the item by the name given just above, so the two must stay the same.
    snprintf(item_find_by_name("Video wall")->file_name, sizeof StageItem::file_name, "mp1");

    add(ITEM_DRAPE, 0, "Backdrop", {0, 0, -5.2f}, {15, 7, 0.3f});
    add(ITEM_DRAPE, 0, "Leg left", {-7.6f, 0, -2}, {1.6f, 7, 0.3f});
    add(ITEM_DRAPE, 0, "Leg right", {7.6f, 0, -2}, {1.6f, 7, 0.3f});

    add(ITEM_FURNITURE, ITEM_CODE_DRUMKIT, "Drums", {0, 0.4f, -3});
    add(ITEM_FURNITURE, 0x50003, "Guitar amp", {2.6f, 0, -2.6f});
    add(ITEM_FURNITURE, 0x50003, "Bass amp", {-1.9f, 0, -2.7f});
    add(ITEM_FURNITURE, 0x50009, "Keyboard", {-3.5f, 0.2f, -2.2f});
    add(ITEM_FURNITURE, 0x50008, "Piano", {4.8f, 0, -1.5f, 0, -30});
    add(ITEM_FURNITURE, 0x50007, "Mic 1", {0, 0, 1.6f});
    add(ITEM_FURNITURE, 0x50006, "Mic 2", {2.2f, 0, 1.2f});
    add(ITEM_PEOPLE, 0x60002, "Singer", {0, 0, 1.2f});
    add(ITEM_PEOPLE, ITEM_CODE_MAN_STANDING, "Guitarist", {2.2f, 0, 0.7f});
    add(ITEM_PEOPLE, 0x60003, "Pianist", {4.2f, 0, -0.6f, 0, 150});

    add(ITEM_TRACKER_ZONE, ITEM_CODE_ZONE_CUBE, "Singer's place", {0, 0, 1.3f}, {3, 2.2f, 2}).param_1 = 0.3f;
    add(ITEM_CAL_MARKERS, 0, "Markers", {0, 0.03f, 0}, {5, 0, 4});
    add(ITEM_CAMERA, 0, "Camera 1", {0, 1.8f, 7});
}

// ---- The lights ------------------------------------------------------------------------------------------

struct Lights {
    const char *fixture, *name;
    // `number` is that of the first head and the others count on from it. `universe` counts from
    // 1.
    int number, count, universe;
    const char *gel = "";
};

// Heads follow one another in their universe.
std::vector<uint32_t> patch(const Lights &lights)
{
    // Relative to data/user, where main has gone: "Fresnel" becomes
    // show/heads/Generic_Fresnel.hed.
    const std::string path = std::string("show/heads/Generic_") + lights.fixture + ".hed";
    Personality *type = pers_load_file(path.c_str());
    if (!type)
        fail("not in the library", path);
    std::vector<uint32_t> heads;
    // Channels count from 1 through all universes: universe 1 starts at 1, universe 3 at 1025.
    uint32_t channel = uint32_t(lights.universe - 1) * 512 + 1;
    const uint16_t gel = gel_code_parse(lights.gel);
    while (int(heads.size()) < lights.count) {
        // Tries one channel further until the head fits. Each call starts at the beginning of its
        // universe, so the bars in universe 5 have to pass the fresnels that are there already.
        if (!patch_check_fit(int(channel), type)) {
            ++channel;
            continue;
        }
        if (!patch_place_head(int(channel), type, lights.number + int(heads.size())))
            fail("doesn't fit", lights.name);
        // A head is known by its first channel, which is its index here and what the returned list
        // and the group hold.
        HeadRecord &head = head_table[channel];
        snprintf(head.name, sizeof head.name, "%s %zu", lights.name, heads.size() + 1);
        if (gel)
            head.gel = gel;
        heads.push_back(channel);
        channel += type->channel_count;
    }
    // Lives on between calls, so the groups are numbered from 1 in the order of the calls in
    // build_lights.
    static int group;
    ++group;
    // The group is allocated for exactly this many heads, and the copy below fills it.
    group_table[group] = alloc_group(group, uint32_t(heads.size()));
    std::copy(heads.begin(), heads.end(), group_table[group]->heads);
    snprintf(group_table[group]->name, sizeof group_table[group]->name, "%s", lights.name);
    return heads;
}

void hang(const Lights &lights, uint32_t rig)
{
    // Patching comes first, because the items are then looked up by the channels that it gives.
    const std::vector<uint32_t> heads = patch(lights);
    for (size_t i = 0; i < heads.size(); ++i)
        item_hang_on(item_find_for_head(heads[i]), rig, int(i), int(heads.size()), 0);
}

// On the floor heads stand upside down.
void stand(const Lights &lights, float z, float span)
{
    const std::vector<uint32_t> heads = patch(lights);
    for (size_t i = 0; i < heads.size(); ++i) {
        // Runs from -0.5 to 0.5, so the row is centred on x = 0. Six bars with a span of 10 stand
        // at -5, -3, -1, 1, 3 and 5. A single head goes to the middle, which also avoids a
        // division by zero.
        const float share = heads.size() > 1 ? float(i) / float(heads.size() - 1) - 0.5f : 0;
        item_set_transform(item_find_for_head(heads[i]), share * span, 0.05f, z, 0, 0, 180);
    }
}

void build_lights()
{
    // The rigs come before the lights, since hang needs the id of an existing item.
    const uint32_t front = add_truss("Front truss", {0, 6.5f, 4}, 12);
    const uint32_t middle = add_truss("Mid truss", {0, 7, 0}, 12);
    const uint32_t back = add_truss("Back truss", {0, 7, -4}, 12);
    StageItem &arc = add(ITEM_TRUSS, ITEM_CODE_CURVED_TRUSS, "Arc", {0, 5.5f, -1}, {0.3f, 0.3f, 9});
    arc.param_1 = 180;
    const uint32_t pipe = add(ITEM_PIPE, ITEM_CODE_PIPE, "House pipe", {-4, 6, 6.5f}, {0, 0, 8}).id;

    hang({"Moving Profile_CMY 29ch", "Profile", 1, 8, 1}, front);
    hang({"Moving Spot_31ch", "Spot", 21, 8, 2}, middle);
    hang({"Moving Beam_15ch", "Beam", 41, 10, 3}, back);
    hang({"Moving LED Wash_RGBW 14ch", "Wash", 61, 8, 4}, arc.id);
    hang({"Fresnel", "Fresnel", 81, 6, 5, "L201"}, pipe);
    stand({"LED Bar_8 cells 26ch", "Bar", 101, 6, 5}, -4.5f, 10);
    stand({"Multi Tilt Bar_5 heads 23ch", "Tilt bar", 111, 4, 6}, 2.6f, 9);
    stand({"LED Strobe_2 plates 10ch", "Strobe", 121, 4, 6}, -3.9f, 7);
    stand({"Scanner_11ch", "Scanner", 131, 2, 6}, -4, 12);
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    // With "." the program works in ./data/user, and all paths after this are relative to that.
    // Wrong use gives status 2, a failure later on 1.
    if (argc != 2 || !QDir::setCurrent(QString(argv[1]) + "/data/user")) {
        fprintf(stderr, "make_demo_show SOURCE_FOLDER\n");
        return 2;
    }
    // Set before memory is made and anything is patched. The lights use universes 1 to 6, so a
    // light in a universe above 8 needs a larger number here.
    engine_set_universes(UNIVERSES);
    prog_memory_init();
    gel_catalogue_rebuild();
    show_set_defaults();
    pers_no_recent = true;
    // Comes after the defaults, so that they can't replace it, and before build_lights, where hang
    // and stand look up a stage item for each patched head.
    option_visualiser = VISUALISER_AUTO_INSERT;
    build_stage();
    build_lights();
    // Made anew once the last head is patched, before the show is saved.
    rebuildDmxMap();
    if (!show_save_file(FILE_NAME, 0))
        fail("can't be written", FILE_NAME);
    // build_lights asks for 56 heads in all.
    printf("%s: %i heads\n", FILE_NAME, head_start_count);
    return 0;
}
