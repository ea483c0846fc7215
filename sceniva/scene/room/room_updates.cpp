// What changes in a room on every engine tick and every frame.

#include "engine/foundation/time/engine_tick.h"
#include "engine/show/heads/heads.h"
#include "engine/show/settings/setup.h"
#include "sceniva/scene/room/name_text.h"
#include "sceniva/scene/room/room.h"

namespace Vis
{

// Carries a built room forward: the elements' own motion, colours from DMX, attached items,
// tracked marks and the console's selection. Items are looked up by id on each use, so a link to
// one that is gone is passed over. Movement of attached items is noted in changedSinceTick, which
// sync_room reads and clears. The selection is numbered through elementsByChannel, so finishBuild
// must have run before.
void Room::updateItems()
{
    itemsDirty = false;
    // The time since the last call, so that motion keeps its speed when frames come unevenly.
    const int ms = int(frameTimer.restart());
    for (const auto &[id, item] : items)
        for (uint32_t i = 0; i < item->elementCount(); ++i)
            if (RenderElement *element = item->elementAt(i))
                element->advance(ms);
}

void Room::showDmx(RenderObject &item, uint32_t personalityId, std::span<const uint8_t> dmx)
{
    const auto sets = decoderSets.find(personalityId);
    if (sets == decoderSets.end())
        return;
    const std::optional<ElementState> body = showFixtureDmx(item, sets->second, dmx, itemsDirty);
    if (!body)
        return;
    const auto link = lightingLinks.find(item.id);
    // The target takes the light of the head that is linked to it: colour (1, 0.5, 0) at intensity
    // 0.5 gives (0.5, 0.25, 0).
    if (RenderObject *target = link != lightingLinks.end() ? findItem(link->second) : nullptr)
        target->colourOverride = QVector3D(body->red, body->green, body->blue) * body->intensity;
}

void Room::moveWithAttached(uint32_t parentId, const PlacementOffset &offset)
{
    RenderObject *parent = findItem(parentId);
    if (!parent)
        return;
    const QMatrix4x4 move = parent->parentMove(offset);
    for (uint32_t id : parent->attachedIds)
        if (RenderObject *item = findItem(id))
            changedSinceTick |= item->followParent(move);
}

void Room::followMovingItems()
{
    for (const auto &[id, parentId] : movingItems)
        if (const RenderObject *parent = findItem(parentId ? parentId : id))
            for (uint32_t attached : parent->attachedIds)
                if (RenderObject *item = findItem(attached))
                    item->recomputeTransforms();
}

void Room::setDmxCameraChannel(int index, float angle)
{
    dmxCameraIndex = index;
    dmxCameraAngle = angle;
}

void Room::refreshTrackedPositions()
{
    constexpr int32_t lost = 60, stale = 15; // ticks
    for (int i = 0; i < TRACKED_MARKS; ++i) {
        const ::TrackedPosition &source = ::tracked_positions[i];
        TrackedMark &mark = trackedPositions[size_t(i)];
        const auto age = int32_t(engine_tick - source.updated);
        // An update time of 0 means that nothing has come in yet. At age 15 a mark is still fresh,
        // from 16 to 59 it is stale, from 60 it is off. A mark that is off keeps its old position
        // and name, so active has to be checked first.
        mark.active = source.updated && age < lost;
        if (!mark.active)
            continue;
        mark.stale = age > stale;
        mark.position = {source.position[0], source.position[1], source.position[2]};
        mark.name = *source.name ? vis_name_text(source.name) : QString::number(i);
    }
}

void Room::syncConsoleSelection()
{
    const bool selectedBefore = hasConsoleSelection;
    hasConsoleSelection = false;
    bool anyChanged = false;
    for (const auto &[id, item] : items) {
        for (uint32_t i = 0; i < item->elementCount(); ++i) {
            RenderElement *element = item->elementAt(i);
            if (!element)
                continue;
            const SelectionChange change = element->updateSelectionState();
            hasConsoleSelection |= change.selected;
            anyChanged |= change.changed;
        }
    }

    // Heads count up in the order of the selection; a body alone takes no number.
    int32_t order = 1;
    for (const HeadRecord *head = selected_heads; head; head = head->next_selected) {
        bool hasLight = false;
        // Finds the elements whose first head number is the head's own index.
        const auto [first, last] = elementsByChannel.equal_range(head->index);
        for (auto entry = first; entry != last; ++entry) {
            RenderObject *item = findItem(entry->second.item);
            RenderElement *element = item ? item->elementAt(entry->second.element) : nullptr;
            if (!element)
                continue;
            hasLight |= element->elementKind() == ELEMENT_LIGHT;
            element->setGroupOrder(order);
            anyChanged = true;
        }
        // Adds 1 only if the head has a light. For a light, a body alone and another light the
        // orders are 1, 2, 2: the body doesn't push the next light back.
        order += hasLight;
    }
    if (hasConsoleSelection != selectedBefore)
        emit hasConsoleSelectionChanged(hasConsoleSelection);
    if (anyChanged)
        emit attributeTargetsStateChanged();
}

} // namespace Vis
