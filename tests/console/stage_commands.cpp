// Stage items. ITEM is an object's name, a head's number, or "#" and an item's id.

#include "engine/foundation/host/variants.h"
#include "engine/show/edits/sync.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/placement.h"
#include "tests/console/commands.h"

namespace
{

bool command_truss(Words &words)
{
    std::string name;
    words >> name;
    // Words that are left out keep these zeros: no length then means the item's own, and no arc
    // means a straight truss.
    float length = 0, arc = 0;
    words >> length >> arc;
    // The name must be new because later commands find the truss by it.
    if (name.empty() || item_find_by_name(name.c_str()))
        return refuse("A truss needs a name of its own");
    // An arc other than 0 chooses the curved truss. Adding gives an id, which item_find turns into
    // the item, or into null if there was no room.
    StageItem *truss = item_find(
        item_add_object(ITEM_TRUSS, arc ? ITEM_CODE_CURVED_TRUSS : ITEM_CODE_STRAIGHT_TRUSS, name.c_str()));
    if (!truss)
        return refuse("No room for another item");
    if (length > 0)
        truss->length = length;
    truss->param_1 = arc;
    // A new truss starts 6 metres up, y being the height.
    truss->y = 6;
    return sync_item_changed(truss);
}

bool command_hang(Words &words)
{
    const StageItem *truss = next_item(words);
    std::vector<StageItem *> heads;
    while (has_more(words))
        heads.push_back(next_item(words));
    // All items are looked up before the first is hung, so one wrong name leaves everything where
    // it was.
    if (!truss || heads.empty() || std::ranges::count(heads, nullptr))
        return false;
    // Each head gets its place and the count of all, from which its position along the truss
    // follows: three heads are 0, 1 and 2 of 3. If one is refused, those before it stay hung.
    for (size_t i = 0; i < heads.size(); ++i)
        if (!item_hang_on(heads[i], truss->id, int(i), int(heads.size()), 0))
            return refuse("Heads can't hang there");
    return true;
}

bool command_move(Words &words)
{
    StageItem *item = next_item(words);
    float x = 0, y = 0, z = 0;
    words >> x >> y >> z;
    return item && item_move_group(item, 1, x, y, z);
}

bool command_turn(Words &words)
{
    StageItem *item = next_item(words);
    float yaw = 0, pitch = 0, roll = 0;
    words >> yaw >> pitch >> roll;
    // The words come as yaw, pitch, roll, but the function takes pitch first. "where" and "stage"
    // print pitch first as well, so their output can't be typed back in that order.
    return item && item_rotate_group(item, 1, pitch, yaw, roll);
}

bool command_delete(Words &words)
{
    StageItem *item = next_item(words);
    // The removal is announced while the item still exists, as its record is gone after
    // item_delete. Whether it was found is therefore kept for the result.
    const bool found = sync_item_removed(item);
    item_delete(item);
    return found;
}

bool command_where(Words &words)
{
    const StageItem *item = next_item(words);
    // printf returns the number of characters written, which counts as true here.
    return item && printf("%.2f %.2f %.2f %.2f %.2f %.2f\n", double(item->x), double(item->y),
                          double(item->z), double(item->pitch), double(item->yaw), double(item->roll));
}

bool command_stage(Words &)
{
    for (const StageItem *item = stage_items; item; item = item->next) {
        // Only heads have a number; other items show a blank there and can be addressed by "#" and
        // the id in front.
        const std::string number = item->kind == ITEM_HEAD ? std::to_string(item->head_number) : "";
        printf("#%-5u %6s  %-15s at %7.2f %7.2f %7.2f   turned %7.1f %7.1f %7.1f\n", item->id, number.c_str(),
               item_label(item->id), double(item->x), double(item->y), double(item->z), double(item->pitch),
               double(item->yaw), double(item->roll));
    }
    return true;
}

const ConsoleCommands stage_commands({
    {"truss", "NAME [LENGTH [ARC]]", "metres, degrees", command_truss},
    {"hang", "TRUSS ITEM...", "spreads heads along it", command_hang},
    {"move", "ITEM X Y Z", "by so many metres, with what hangs on it", command_move},
    {"turn", "ITEM YAW [PITCH [ROLL]]", "by so many degrees, with what hangs on it", command_turn},
    {"delete", "ITEM", "takes it off the stage", command_delete},
    {"where", "ITEM", "x y z pitch yaw roll", command_where},
    {"stage", "", "where everything is", command_stage},
});

} // namespace
