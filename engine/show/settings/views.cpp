/*
 * Keeps the show's views, texts, scene zones and automations in plain global tables and a list,
 * and makes, copies and frees the views and automations. A view is one memory block with its
 * windows and items inside. Removing or copying a view changes the table and also reports to the
 * sync code, so that other consoles follow.
 */
#include "engine/show/settings/views.h"

#include <algorithm>
#include <cstring>

#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/block.h"
#include "engine/show/edits/sync.h"

View *view_table[VIEW_MAX + 1];
char *text_table[TEXT_MAX + 1];
uint32_t text_change_counts[TEXT_MAX + 1];
SceneZone scene_zones[SCENE_ZONES + 1];
Automation *automation_list;

View *alloc_view(int id, uint32_t window_count, uint32_t item_count)
{
    // The counts are stored in 16 bits: 65536 items would be kept as 0, although the block had
    // been sized for all of them.
    if (window_count > UINT16_MAX || item_count > UINT16_MAX)
        return nullptr;
    auto *view =
        new_record<View>("view", array_bytes<ViewWindow>(window_count) + array_bytes<ViewItem>(item_count));
    if (!view)
        return nullptr;
    BlockArrays arrays(view);
    view->id = uint16_t(id);
    view->window_count = uint16_t(window_count);
    view->windows = arrays.take<ViewWindow>(window_count);
    view->item_count = uint16_t(item_count);
    view->items = arrays.take<ViewItem>(item_count);
    view->change_count = 1;
    return view;
}

// One free is enough, because the windows and items lie in the view's own block. They must never
// be freed or replaced separately.
void free_view(View *view)
{
    free(view);
}

Automation *alloc_automation()
{
    auto *automation = new_record<Automation>(nullptr);
    if (!automation) {
        host_error_message("Out of memory for automation");
        return nullptr;
    }
    automation->change_count = 1;
    return automation;
}

void free_automation(Automation *automation)
{
    if (!automation)
        return;
    free_text(automation->text);
    free(automation);
}

static bool is_view(int id)
{
    return id >= 0 && id <= VIEW_MAX;
}

// Gives 1 in every case, also for an id out of range or an empty slot.
int show_free_view(int id)
{
    if (!is_view(id) || !view_table[id])
        return 1;
    // The sync call takes the view itself, so it has to come before the free. View 0 goes without
    // any notice.
    if (id)
        sync_view_removed(view_table[id]);
    free_view(view_table[id]);
    view_table[id] = nullptr;
    return 1;
}

// View 0 can be neither source nor target. The copy starts with its own change count of 1 and
// doesn't take over the source's sync state.
int show_copy_view(int source, int new_id)
{
    if (!source || !new_id || !is_view(source) || !is_view(new_id) || !view_table[source] ||
        view_table[new_id])
        return 0;
    const View &view = *view_table[source];
    View *copy = alloc_view(new_id, view.window_count, view.item_count);
    if (!copy)
        return 0;
    std::copy_n(view.windows, view.window_count, copy->windows);
    std::copy_n(view.items, view.item_count, copy->items);
    copy->value_a = view.value_a;
    copy->value_b = view.value_b;
    memcpy(copy->name, view.name, sizeof copy->name);
    view_table[new_id] = copy;
    sync_view_changed(copy);
    return 1;
}

int show_palettes_section()
{
    return host_section_header(1, 4, "Palettes", 5, 10, 9);
}
