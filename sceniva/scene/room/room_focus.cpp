// Pointing the room's moving heads at a place.

#include <algorithm>
#include <memory>
#include <mutex>
#include <set>

#include <QMutexLocker>

#include "engine/comms/head_list.h"
#include "engine/foundation/host/host.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/palettes/palettes.h"
#include "sceniva/scene/engine/console_requests.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"

namespace Vis
{

// Works out the pan and tilt that aim heads at a place, then sends them to the consoles, returns
// them or turns them into a palette. The heads are the selected ones, those of a palette, the one
// asked for, or each that can aim. The collected pointers belong to the room's items, so the mutex
// stays locked from collecting until the values are computed.
static constexpr int PATIENCE_MS = 20; // for the prepare thread

static void tell_when_some_missed(const FocusOutcome &outcome)
{
    if (!outcome.allFocused)
        host_error_message("Not all heads could be focused on that point");
}

// Takes no lock, so the caller has to hold the mutex. The transforms are brought up to date before
// each visit, because an item may have moved since they were last computed.
void Room::forEachAimable(const auto &visit) const
{
    for (const auto &[id, item] : items) {
        for (uint32_t i = 0; i < item->elementCount(); ++i) {
            const RenderElement *element = item->elementAt(i);
            if (!element || !element->canAim())
                continue;
            item->recomputeTransforms();
            visit(*element);
        }
    }
}

// Pan and tilt that aim the selected heads at the line between both points, in the order of the selection.
FocusOutcome Room::focusValuesOfSelection(const QVector3D &pos1, const QVector3D &pos2) const
{
    FocusBase base;
    if (vis_settings_exists()) {
        const auto settings = vis_settings();
        base = {settings->focusBaseType(), settings->focusBasePalette()};
    }
    const QMutexLocker lock(&mutex);
    std::vector<const RenderElement *> selected;
    forEachAimable([&selected](const RenderElement &element) {
        // syncConsoleSelection hands out the order, counting from 1, so an element without a
        // positive number has no place in the line.
        if (element.selectionFlags & ELEMENT_SELECTED && element.groupOrder > 0)
            selected.push_back(&element);
    });
    // Elements with the same number keep the order in which they were found: with 2, 1, 2 the 1
    // comes first, then both 2s as they were.
    std::stable_sort(selected.begin(), selected.end(), [](const RenderElement *a, const RenderElement *b) {
        return a->groupOrder < b->groupOrder;
    });
    return focusAlongLine(selected, pos1, pos2, {}, base);
}

// The mutex is free again once the values are there, so the consoles are sent to without holding
// up the room.
void Room::focusSelection(QVector3D pos1, QVector3D pos2)
{
    const FocusOutcome outcome = focusValuesOfSelection(pos1, pos2);
    // The palette is freed on leaving, whether it was sent or not.
    const std::unique_ptr<Palette, decltype(&free_palette)> values(toPalette(outcome.values), free_palette);
    if (values && values->count && vis_console_synced())
        comms_send_head_list_to_masters(values.get());
    tell_when_some_missed(outcome);
}

void Room::focusSelection(QVector3D pos)
{
    focusSelection(pos, pos);
}

// Gives an empty list if the room stays busy. Heads that can't reach the place are left out, so
// the list may be shorter than the number of heads.
HeadPanTilts Room::getFocusValues(QVector3D pos)
{
    if (!mutex.tryLock(PATIENCE_MS))
        return {};
    // Takes over the lock that tryLock got, so that each way out releases it.
    const std::lock_guard lock(mutex, std::adopt_lock);
    HeadPanTilts heads;
    forEachAimable([&](const RenderElement &element) {
        const PanTilt value = aimElement(element, pos, {FOCUS_BASE_PROGRAMMER});
        if (withinReach(value) && !element.headNumbers.empty())
            heads.push_back({element.headNumbers[0], value.pan, value.tilt});
    });
    return heads;
}

// The part of a head that turns need not have the head's first channel.
std::vector<const RenderElement *> Room::aimableElementsOf(uint32_t channel) const
{
    const HeadRecord *record = head_patched_record(head_main_index(int(channel)));
    if (!record)
        return {};
    // The first channel past the head: for index 101 and 20 channels, entries from 101 up to 120
    // count and 121 is the end.
    const auto end = elementsByChannel.lower_bound(record->index + record->personality->channel_count);
    std::vector<const RenderElement *> elements;
    for (auto entry = elementsByChannel.lower_bound(record->index); entry != end; ++entry) {
        RenderObject *item = findItem(entry->second.item);
        const RenderElement *element = item ? item->elementAt(entry->second.element) : nullptr;
        if (!element || !element->canAim())
            continue;
        item->recomputeTransforms();
        elements.push_back(element);
    }
    return elements;
}

// On false, pan and tilt are left as they were. Either pointer may be null if that value isn't
// wanted. If the head has several parts that aim, the first one decides.
bool Room::getFocusValue(uint32_t chan, float x, float y, float z, uint16_t *pan, uint16_t *tilt)
{
    if (!mutex.tryLock(PATIENCE_MS))
        return false;
    const std::lock_guard lock(mutex, std::adopt_lock);
    const std::vector<const RenderElement *> elements = aimableElementsOf(chan);
    if (elements.empty())
        return false;
    const PanTilt value = aimElement(*elements[0], {x, y, z}, {FOCUS_BASE_PROGRAMMER});
    if (!withinReach(value))
        return false;
    // The part of the range becomes 16 bits, rounded down: 0.5 gives 32767.
    if (pan)
        *pan = uint16_t(value.pan * 65535);
    if (tilt)
        *tilt = uint16_t(value.tilt * 65535);
    return true;
}

// A palette lists a head by any of its channels, and by several.
Palette *Room::focusPalette(QVector3D pos1, QVector3D pos2, const Palette *pf, int fanParts, int fanSegments,
                            int fanChunks, FocusBaseType focusBaseType, uint focusBasePalette)
{
    if (!pf)
        return nullptr;
    const QMutexLocker lock(&mutex);
    std::vector<const RenderElement *> listed;
    std::set<const RenderElement *> seen;
    for (const ChannelEntry &entry : pal_entries(pf))
        for (const RenderElement *element : aimableElementsOf(entry.channel))
            if (seen.insert(element).second)
                listed.push_back(element);
    const FocusOutcome outcome = focusAlongLine(listed, pos1, pos2, {fanParts, fanSegments, fanChunks},
                                                {focusBaseType, focusBasePalette});
    tell_when_some_missed(outcome);
    // The caller owns the palette and releases it with free_palette, as focusSelection does.
    return toPalette(outcome.values);
}

} // namespace Vis
