#pragma once
// The show's objects as their records, in an order that doesn't depend on how they came. Two engines that are
// in step give the same text.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "engine/comms/exchange/handlers.h"
#include "engine/showfile/records/cue_record.h"
#include "engine/showfile/records/fx_record.h"
#include "engine/showfile/records/grid_record.h"
#include "engine/showfile/records/group_record.h"
#include "engine/showfile/records/head_record.h"
#include "engine/showfile/records/item_record.h"
#include "engine/showfile/records/palette_record.h"
#include "engine/showfile/records/stack_record.h"

// `what` is "heads", "items", "groups", "palettes", "selection" or "all" of these, or "grids" or "cues".
inline std::string show_dump(const std::string &what = "all")
{
    char *text = nullptr;
    size_t size = 0;
    FILE *file = open_memstream(&text, &size);
    const auto wanted = [&what](const char *part) { return what == "all" || what == part; };
    if (wanted("heads"))
        show_write_all_heads(file);
    std::vector<const StageItem *> items;
    for (const StageItem *item = stage_items; item && wanted("items"); item = item->next)
        items.push_back(item);
    std::ranges::sort(items, {}, &StageItem::id);
    for (const StageItem *item : items)
        show_write_item(file, item);
    if (wanted("groups"))
        show_write_groups(file);
    if (wanted("palettes"))
        for (auto write : {show_write_intensity_palettes, show_write_position_palettes,
                           show_write_colour_palettes, show_write_beam_palettes})
            write(file);
    if (what == "grids")
        show_write_grids(file);
    if (what == "cues") {
        show_write_cues_from(file, 1, INT32_MAX);
        show_write_cue_stacks_from(file, 1, INT32_MAX);
        show_write_all_fx(file);
    }
    if (wanted("selection"))
        for (uint32_t head : comms_selected_heads())
            fprintf(file, "selected %u\n", head);
    fclose(file);
    std::string result(text, size);
    free(text);
    return result;
}
