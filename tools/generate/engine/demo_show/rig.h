// The stage of the demo show and the lights over it. x runs across the stage from the audience's left, y up,
// z towards the audience.
#pragma once

#include <QVector3D>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <string>
#include <vector>

#include "engine/colour/gels.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/placement.h"

constexpr float stage_height = 0.6f;
constexpr float riser_height = 0.4f;

[[noreturn]] inline void fail(const char *what, const std::string &name)
{
    fprintf(stderr, "%s: %s\n", name.c_str(), what);
    exit(1);
}

// ---- The stage -------------------------------------------------------------------------------------------

struct Size {
    float across, high, deep;
};

inline StageItem &add_object(int category, uint32_t code, const char *name, const QVector3D &place,
                             const Size &size = {}, float yaw = 0)
{
    StageItem *item = item_find(item_add_object(category, code, name));
    if (!item)
        fail("no room for the item", name);
    item->code = code; // some categories start with a code of their own
    if (size.across > 0) {
        // Trusses run along their length, everything else faces the audience with its width.
        const bool truss = category == ITEM_TRUSS;
        (truss ? item->length : item->width) = size.across;
        (truss ? item->width : item->length) = size.deep;
        item->height = size.high;
    }
    item_set_transform(item, place.x(), place.y(), place.z(), 0, yaw, 0);
    return *item;
}

// A man with a guitar before him, its neck up to his left.
inline void add_player(const char *name, const QVector3D &place, float yaw, uint32_t guitar_code,
                       const char *guitar_name)
{
    add_object(ITEM_PEOPLE, ITEM_CODE_MAN_STANDING, name, place, {}, yaw);
    QMatrix4x4 held;
    held.translate(place);
    held.rotate(yaw, 0, 1, 0);
    held.translate(-0.3f, 0.86f, 0.2f); // of the end of its body
    held.rotate(-65, 0, 0, 1);
    item_set_from_matrix(&add_object(ITEM_FURNITURE, guitar_code, guitar_name, place), held);
}

// 12 by 8 metres, a band on it, and black drape round it.
inline void build_stage()
{
    constexpr float deck = stage_height, riser = stage_height + riser_height;
    add_object(ITEM_ROOM, 0, "Hall", {0, 0, 0}, {22, 9, 24});
    add_object(ITEM_FORM, ITEM_CODE_CUBE, "Stage", {0, 0, 0}, {12, stage_height, 8});
    add_object(ITEM_FORM, ITEM_CODE_CUBE, "Drum riser", {0, deck, -2}, {2.4f, riser_height, 2});
    add_object(ITEM_FORM, ITEM_CODE_CUBE, "Keys riser", {3.4f, deck, -1.6f}, {2, riser_height, 1.6f});

    add_object(ITEM_DRAPE, 0, "Backdrop", {0, 0, -4.6f}, {14, 6.5f, 0.2f});
    for (const float z : {-2.6f, 0.2f}) {
        add_object(ITEM_DRAPE, 0, "Leg left", {-7.2f, 0, z}, {1.6f, 6.5f, 0.2f});
        add_object(ITEM_DRAPE, 0, "Leg right", {7.2f, 0, z}, {1.6f, 6.5f, 0.2f});
    }

    add_object(ITEM_FURNITURE, ITEM_CODE_DRUMKIT, "Drums", {0, riser, -1.7f});
    add_object(ITEM_PEOPLE, 0x60003, "Drummer", {0, riser, -2.5f});
    add_object(ITEM_FURNITURE, 0x50008, "Grand piano", {-4, deck, 0.2f}, {}, 90);
    add_object(ITEM_PEOPLE, 0x60004, "Pianist", {-5.4f, deck, 0.2f}, {}, 90);
    add_object(ITEM_FURNITURE, 0x50009, "Keyboard", {3.4f, riser, -1.3f});
    add_object(ITEM_PEOPLE, 0x60002, "Keys", {3.4f, riser, -1.9f});
    add_object(ITEM_FURNITURE, 0x50003, "Guitar amp", {1.9f, deck, -1.6f});
    add_object(ITEM_FURNITURE, 0x50003, "Bass amp", {-1.9f, deck, -1.6f});
    add_player("Guitarist", {2.4f, deck, 0.8f}, -15, 0x50005, "Guitar");
    add_object(ITEM_FURNITURE, 0x50006, "Guitar mic", {2.3f, deck, 1.4f}, {}, 180);
    add_player("Bassist", {-1.9f, deck, 0.6f}, 15, 0x50004, "Bass");
    add_object(ITEM_PEOPLE, 0x60002, "Singer", {0, deck, 2});
    add_object(ITEM_FURNITURE, 0x50007, "Singer's mic", {0, deck, 2.45f});
    // Beside the stage: in front of it, it would hide somebody's face from the views.
    add_object(ITEM_CAMERA, 0, "Front of house", {8, 2.2f, 11.5f}, {}, 35);
}

// ---- The lights ------------------------------------------------------------------------------------------

struct Kind {
    const char *group; // named after it
    const char *name;  // of each head, with a number
    const char *fixture;
    int number, count, universe;
    const char *gel = "";
};

// In the order of their addresses: each truss has a universe, so has the floor.
constexpr Kind kinds[] = {
    {"Fresnels", "Fresnel", "Generic_Fresnel", 501, 6, 1, "L201"},
    {"PARs", "PAR", "Generic_Par64", 511, 4, 1, "L134"},
    {"Profiles", "Profile", "Generic_Moving Profile_CMY 29ch", 401, 4, 1},
    {"Spots", "Spot", "Generic_Moving Spot_31ch", 101, 8, 2},
    {"Washes", "Wash", "Generic_Moving Wash_CMY 17ch", 311, 4, 2},
    {"Blinders", "Blinder", "Generic_Blinder 4", 701, 4, 2},
    {"Beams", "Beam", "Generic_Moving Beam_15ch", 201, 8, 3},
    {"LED washes", "LED wash", "Generic_Moving LED Wash_RGBW 14ch", 301, 8, 3},
    {"Strobes", "Strobe", "Generic_LED Strobe_2 plates 10ch", 711, 4, 3},
    {"Bars", "Bar", "Generic_LED Bar_8 cells 26ch", 601, 6, 4},
};

using Heads = std::vector<uint32_t>; // first channels

inline Heads patch(const Kind &kind, const std::string &library, int first)
{
    const std::string path = library + "/" + kind.fixture + ".hed";
    Personality *type = pers_load_file(path.c_str());
    if (!type)
        fail("not in the library", path);
    Heads heads;
    for (int i = 0; i < kind.count; ++i) {
        const int channel = first + i * type->channel_count;
        if (!patch_place_head(channel, type, kind.number + i))
            fail("doesn't fit", kind.name);
        HeadRecord &head = head_table[channel];
        snprintf(head.name, sizeof head.name, "%s %i", kind.name, i + 1);
        if (*kind.gel)
            head.gel = gel_code_parse(kind.gel);
        heads.push_back(uint32_t(channel));
    }
    return heads;
}

// By the names of their groups.
inline std::map<std::string, Heads> patch_all(const std::string &library)
{
    std::map<std::string, Heads> heads;
    int next[5] = {0, 1, 513, 1025, 1537};
    for (const Kind &kind : kinds) {
        const Heads placed = patch(kind, library, next[kind.universe]);
        next[kind.universe] += kind.count * head_table[placed[0]].personality->channel_count;
        heads[kind.group] = placed;
    }
    rebuildDmxMap();
    return heads;
}

// Hangs heads at a part of the way along a truss, -1 at its left end and 1 at the right one.
inline void hang(uint32_t head, const StageItem &truss, float part, uint32_t hang_type = 0)
{
    StageItem *item = item_find_for_head(head);
    item->parent_id = int32_t(truss.id);
    const float along = item_is_curved(&truss) ? -part * truss.param_1 / 2 : part * truss.length / 2;
    if (!item_place_on_object(item, &truss, hang_type, along))
        fail("can't hang there", head_table[head].name);
}

// Spreads several kinds evenly along a truss, in the order that the letters give.
inline void hang_pattern(const StageItem &truss, const std::string &pattern, std::map<char, Heads> kinds_of)
{
    std::map<char, size_t> used;
    for (size_t i = 0; i < pattern.size(); ++i)
        hang(kinds_of[pattern[i]].at(used[pattern[i]]++), truss,
             (2 * float(i) + 1) / float(pattern.size()) - 1);
}

// Turns a light that can't turn itself.
inline void aim(uint32_t head, const QVector3D &target)
{
    StageItem *item = item_find_for_head(head);
    const QVector3D way = target - QVector3D(item->x, item->y, item->z);
    const bool forwards = way.z() > 0;
    const float sign = forwards ? -1 : 1;
    const float pitch = sign * std::atan2(std::hypot(way.x(), way.z()), -way.y());
    const float yaw = std::atan2(-sign * way.x(), std::fabs(way.z()));
    constexpr float degrees = 57.29578f;
    const ItemAngles angles = item_angles_of(item_rotation({pitch * degrees, yaw * degrees, 0}));
    item_set_transform(item, item->x, item->y, item->z, angles.x(), angles.y(), angles.z());
}

// A light without pan gets a long bracket, which isn't drawn. This lifts it until its body meets the truss.
inline void lift_to(uint32_t head, const StageItem &truss)
{
    StageItem *item = item_find_for_head(head);
    const PersonBody &body = head_table[head].personality->body;
    const float upright = std::fabs(item_rotation({item->pitch, item->yaw, item->roll})(1, 1));
    const float millimetres = upright * body.head_height + std::sqrt(1 - upright * upright) * body.head_width;
    constexpr float overlap = 0.075f; // its edges are round
    const float y = truss.y - millimetres / 2000 + overlap;
    item_set_transform(item, item->x, y, item->z, item->pitch, item->yaw, item->roll);
}

inline float x_of(uint32_t head)
{
    return item_find_for_head(head)->x;
}

// Two lights for the audience on plain dimmers, at the ends of the front truss. The second one's level also
// goes to two more dimmers of the rack.
inline void add_house_lights(const std::string &library)
{
    constexpr int first_channel = 501;
    const Heads heads = patch({"", "House", "Generic_Dimmer", 801, 2, 1, "L205"}, library, first_channel);
    head_table[heads[1]].extra_address[0] = first_channel + 2;
    head_table[heads[1]].extra_address[1] = first_channel + 3;
    patch_refresh_links();
    rebuildDmxMap();

    StageItem *front = stage_items;
    while (strcmp(front->name, "Front truss"))
        front = front->next;
    constexpr uint32_t top_front_forward = 0x104;
    for (size_t i = 0; i < heads.size(); ++i) {
        head_table[heads[i]].layout_word_1 = 36; // the beam's angle
        hang(heads[i], *front, i ? 0.86f : -0.86f, top_front_forward);
    }
}

inline void hang_all(std::map<std::string, Heads> &heads)
{
    constexpr float thick = 0.3f;
    const StageItem &front =
        add_object(ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS, "Front truss", {0, 6, 6.5f}, {12, thick, thick});
    const StageItem &middle =
        add_object(ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS, "Mid truss", {0, 6.4f, 1.2f}, {12, thick, thick});
    // Bends round the band; its middle is furthest upstage.
    StageItem &back =
        add_object(ITEM_TRUSS, ITEM_CODE_CURVED_TRUSS, "Back truss", {0, 5.6f, 1.9f}, {11, thick, thick});
    back.param_1 = 120;

    hang_pattern(front, "FAMFAMFFMAFMAF",
                 {{'F', heads["Fresnels"]}, {'A', heads["PARs"]}, {'M', heads["Profiles"]}});
    hang_pattern(middle, "SWSSWSSWSSWS", {{'S', heads["Spots"]}, {'W', heads["Washes"]}});
    hang_pattern(back, "BLBLBLBLLBLBLBLB", {{'B', heads["Beams"]}, {'L', heads["LED washes"]}});

    constexpr uint32_t top_front_forward = 0x104;
    constexpr float quarters[] = {-0.75f, -0.25f, 0.25f, 0.75f};
    for (size_t i = 0; i < 4; ++i) {
        hang(heads["Blinders"][i], middle, quarters[i], top_front_forward);
        hang(heads["Strobes"][i], back, quarters[i], top_front_forward);
    }
    for (const uint32_t head : heads["Fresnels"])
        aim(head, {0.7f * x_of(head), stage_height + 1.2f, 0.8f});
    for (const uint32_t head : heads["PARs"])
        aim(head, {-0.3f * x_of(head), stage_height + 1.2f, 1.5f});
    for (const char *kind : {"Fresnels", "PARs"})
        for (const uint32_t head : heads[kind])
            lift_to(head, front);

    // The bars stand on the floor and wash the backdrop.
    const Heads &bars = heads["Bars"];
    for (size_t i = 0; i < bars.size(); ++i) {
        const float x = 1.9f * (float(i) - 2.5f);
        item_set_transform(item_find_for_head(bars[i]), x, stage_height + 0.12f, -3.7f, 0, 0, 0);
        aim(bars[i], {x, 6, -4.5f});
    }
}
