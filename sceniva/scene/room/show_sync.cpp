// Keeps the rooms in step with the show, on every engine tick.

#include <algorithm>
#include <array>
#include <set>

#include "engine/comms/comms.h"
#include "engine/console/profiles/front_end.h"
#include "engine/foundation/host/host.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/queries.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/calibration_rectangle_data.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/fixture/fixture_templates.h"
#include "sceniva/scene/focus_line_data.h"
#include "sceniva/scene/hooks.h"
#include "sceniva/scene/objects/room_objects.h"
#include "sceniva/scene/room/item_specs.h"
#include "sceniva/scene/room/room.h"

namespace
{

using Vis::Room;

// Whether the item's id is in the range that can be drawn: the renderer uses ids as indexes.
bool has_place(const StageItem &item)
{
    return item.id >= 1 && item.id <= ITEM_MAX_ID;
}

// Items with ids out of range are skipped here, so nothing built on this walk has to check them
// again.
void for_each_item(const auto &visit)
{
    for (const StageItem *item = stage_items; item; item = item->next)
        if (has_place(*item))
            visit(*item);
}

// ---- What can't be shown ---------------------------------------------------------------------------------

// Items and personalities that the log has named already. Each is logged once for a show, however often its
// room is built.
std::set<uint32_t> items_told;
std::set<uint32_t> personalities_told;

// Walks the list itself, since for_each_item leaves out just the items that are meant here.
void tell_of_wild_ids()
{
    for (const StageItem *item = stage_items; item; item = item->next)
        if (!has_place(*item) && items_told.insert(item->id).second)
            host_log_file_error("Item %u isn't shown: ids are 1 to %u.", item->id, ITEM_MAX_ID);
}

// Shares its set with the other messages about items, so an item gets at most one line for a show,
// whichever reason comes first.
void tell_of_missing_channels(const StageItem &item)
{
    if (items_told.insert(item.id).second)
        host_log_file_error("Item %u isn't shown: its head has channels beyond the last one.", item.id);
}

void tell_of_missing_picture(const RenderObject *object, uint32_t id, const QString &name)
{
    const auto *form = dynamic_cast<const FormObject *>(object);
    // The insert stands last, so that an id is marked as told only when there is something to
    // tell. A null object fails the cast and ends the test at once.
    if (form && !name.isEmpty() && !form->mediaOutput && form->picturePath.isEmpty() &&
        items_told.insert(id).second)
        host_log_file_error("Item %u is blank: its picture %s isn't there.", id, qPrintable(name));
}

void tell_of_missing_sizes(const Personality &person)
{
    const PersonBody &body = person.body;
    // One given size is enough to stay quiet.
    const bool given = body.overall_height || body.head_height || body.base_width || body.lens_size;
    if (!given && personalities_told.insert(person.id).second)
        host_log_file_error("%s gives no sizes: it is drawn with usual ones.", person.short_name);
}

// ---- Building a room -------------------------------------------------------------------------------------

void build_templates(Room &room)
{
    // A personality without a template stores nothing, and addFixture then logs the heads that use
    // it.
    for (const Personality *person = personalities; person; person = person->next) {
        FixtureTemplateSpec spec;
        std::vector<DecoderSet> sets;
        // Fills both the spec and the sets, so it has to run before the template is made from
        // them.
        const uint32_t elements = buildDecoderSets(*person, spec, sets);
        if (auto fixture = makeFixtureTemplate(*person, elements, spec))
            room.storeTemplate(person->id, std::move(fixture), std::move(sets));
    }
}

void place_calibration_rectangle(const StageItem &stored)
{
    const StageItem item = with_solid_sides(stored);
    vis_calibration_rectangle_data()->setAll(position_of(item), item.pitch, item.yaw, item.roll, item.length,
                                             item.width);
}

// The room, the markers and the tracker zones don't become render objects. findItem gives null for
// them, and move_item and update_tracker_zone tell them apart by their stored ids.
void add_object(Room &room, const StageItem &item)
{
    switch (item.category) {
    case ITEM_ROOM:
        room.setDimensionsAndDatum(size_of(with_solid_sides(item)), position_of(item));
        room.roomItemId = item.id;
        return;
    case ITEM_CAL_MARKERS:
        room.setCalibrationRectangleId(item.id);
        place_calibration_rectangle(item);
        vis_calibration_rectangle_data()->setActive(true);
        return;
    case ITEM_TRACKER_ZONE:
        room.setTrackerZone(item.id, tracker_zone_spec_of(item));
        return;
    }
    const auto spec = object_spec_of(item);
    if (!spec)
        return;
    if (item.category == ITEM_CAMERA)
        room.addCamera(item.id, *spec);
    else
        room.addObject(item.id, *spec);
    // Asked for by id because the room owns the object now. It is null if none could be made,
    // which the check allows for.
    tell_of_missing_picture(room.findItem(item.id), item.id, spec->resourceName);
}

// The head's own personality comes first, then the one that the item names by id. Null if neither
// is there.
const Personality *personality_of(const StageItem &item, const HeadRecord &head)
{
    if (head.personality)
        return head.personality;
    const Personality *person = personalities;
    while (person && person->id != item.personality_id)
        person = person->next;
    return person;
}

// The kind of camera that a head is, 0 for other heads.
int camera_kind(const Personality *person)
{
    if (!person)
        return 0;
    if (pers_is_visualiser_camera(person))
        return CAMERA_VISUALISER;
    // Both names must match, in upper or lower case. Generic, Camera with mode Target gives the
    // target kind, any other mode the plain one.
    if (qstricmp(person->manufacturer, "generic") != 0 || qstricmp(person->short_name, "camera") != 0)
        return 0;
    return qstricmp(person->mode, "target") == 0 ? CAMERA_GENERIC_TARGET : CAMERA_GENERIC;
}

bool channels_exist(const HeadItemSpec &spec)
{
    for (const auto &list : spec.elementHeadNumbers)
        for (uint32_t channel : list)
            if (!chan_valid(channel))
                return false;
    return true;
}

// The first case that applies decides: a virtual head is skipped, generic movement becomes a
// moving item, a camera becomes camera state, and the rest become fixtures. Only channels that
// don't exist are logged.
void add_head(Room &room, const StageItem &item)
{
    if (!head_table || !item.head_index)
        return;
    // Has to come before head_table is read with this index.
    if (!chan_valid(item.head_index)) {
        tell_of_missing_channels(item);
        return;
    }
    const HeadRecord &head = head_table[item.head_index];
    if (head.state & STATE_VIRTUAL)
        return;
    const Personality *person = personality_of(item, head);
    // At least 1, so that a personality without channels still has its first one checked. The wide
    // type keeps the sum below from overflowing. A head at 100 with 20 channels needs 119 to
    // exist.
    const int64_t own = person ? std::max<int64_t>(person->channel_count, 1) : 1;
    if (!chan_valid(item.head_index + own - 1)) {
        tell_of_missing_channels(item);
        return;
    }
    if (pers_is_generic_movement(person)) {
        room.setMovingItem(item.id, uint32_t(item.parent_id));
        return;
    }
    if (const int kind = camera_kind(person)) {
        room.setDmxCamera(item.id, DmxCameraKind(kind));
        return;
    }
    HeadItemSpec spec = head_spec_of(item, head, person);
    if (person)
        spec.elementHeadNumbers = room.channelListsFor(person->id, head.index - channelsBeforeHead(*person));
    else
        spec.elementHeadNumbers = {{head.index}};
    // Checked again, because the channels in the sets may lie outside the range tested above.
    if (!channels_exist(spec)) {
        tell_of_missing_channels(item);
        return;
    }
    room.addFixture(person ? person->id : 0, spec);
    // Sizes matter only if the fixture was really added, which fails without a template.
    if (person && room.findItem(item.id))
        tell_of_missing_sizes(*person);
    // Comes after addFixture, because setLightingLink looks the head up to switch off its lens.
    if (item.head_flags & ITEM_LIGHTS_PARENT)
        room.setLightingLink(item.id, uint32_t(item.parent_id));
}

// Builds the room again from nothing. The order matters: templates, items, groups, attachments,
// and finishBuild at the end.
void rebuild(Room &room)
{
    const bool newShow = engine_refresh_flags & REFRESH_SHOW;
    room.resetRoom(true);
    // A new show may use the same ids for other things, so its messages start afresh. Other
    // rebuilds don't repeat theirs.
    if (newShow) {
        items_told.clear();
        personalities_told.clear();
    }
    tell_of_wild_ids();
    if (vis_settings_exists()) {
        const auto settings = vis_settings();
        if (newShow)
            settings->reset();
        settings->setIsBrisko(console_is_brisko(setup_console_type));
    }
    // Must come before the heads: addFixture clones the templates, and channelListsFor reads the
    // sets stored with them.
    build_templates(room);
    // Off until add_object meets an item with calibration markers, so that a rectangle from before
    // doesn't stay on.
    vis_calibration_rectangle_data()->setActive(false);
    for_each_item([&room](const StageItem &item) {
        if (item.kind == ITEM_OBJECT && item.flags & ITEM_FLAG_MARK)
            room.setMovingItem(item.id, 0);
        if (item.kind == ITEM_OBJECT)
            add_object(room, item);
        else if (item.kind == ITEM_HEAD)
            add_head(room, item);
    });
    // Done without a signal for each group, as finishBuild announces the whole room.
    for (uint32_t group = 1; group <= GROUP_MAX; ++group)
        room.refreshGroup(group, false);
    // A second walk, because an item may stand in the list before its parent, and attach links
    // only what the room already has.
    for_each_item([&room](const StageItem &item) {
        if (item.parent_id)
            room.attach(uint32_t(item.parent_id), item.id);
    });
    if (newShow && room.items.empty())
        host_log_file_error("The show has no items: the room is empty.");
    room.finishBuild(newShow);
    vis_focus_line_data()->announce();
}

// ---- Following it ----------------------------------------------------------------------------------------

void move_item(Room &room, const StageItem &item)
{
    if (RenderObject *object = room.findItem(item.id)) {
        // Kept in a variable so that both setters run. If turned stood first in the condition
        // below, an item that turns and moves at once would keep its old position.
        const bool turned = object->setRotation(rotation_of(item));
        if (object->setPosition(position_of(item)) || turned) {
            room.changedSinceTick = true;
            emit room.objectMoved(item.id);
        }
    } else if (item.id == room.roomItemId) {
        // Only the datum follows the item here; the size stays as the last build set it.
        room.setDimensionsAndDatum(room.dimensions, position_of(item));
    } else if (item.id == room.calibrationRectangleItemId) {
        place_calibration_rectangle(item);
    }
}

void update_tracker_zone(Room &room, const StageItem &item)
{
    const auto zone = room.trackerZones.find(item.id);
    if (zone == room.trackerZones.end())
        return;
    // The update is made on a copy, so that the signal goes out only if the shape really differs.
    TrackerZoneShape shape = zone->second;
    shape.update(position_of(item), rotation_of(item), size_of(item), item.param_1);
    if (shape == zone->second)
        return;
    zone->second = shape;
    emit room.trackerZoneDataChanged(int(item.id));
}

// `offset`: from a head's own channels to those that the room shows.
void place_items(Room &room, bool moved, const uint8_t *buffer, uint32_t offset)
{
    for_each_item([=, &room](const StageItem &item) {
        // The highlight and the DMX are taken over on each call, the placement only when something
        // has moved.
        if (RenderObject *object = room.findItem(item.id))
            object->itemFlag = item.flags & ITEM_FLAG_HIGHLIGHT;
        if (moved)
            move_item(room, item);
        if (item.kind == ITEM_HEAD)
            vis_dmx_object_update(&room, item, buffer, offset);
        else
            update_tracker_zone(room, item);
    });
    // After the walk, so that attached items are recomputed once the items that they hang on have
    // their new places.
    room.followMovingItems();
    if (moved)
        emit room.itemsMoved();
}

// Tells of a change once: the new values are remembered at once, so a second call in the same tick
// would give false.
bool fan_changed()
{
    static std::array<uint16_t, 4> seen;
    const std::array<uint16_t, 4> now = {fan_shape, fan_repeat, fan_group_size, fan_blocks};
    const bool changed = now != seen;
    seen = now;
    return changed;
}

void sync_room(Room &room)
{
    const bool moved = engine_refresh_flags & REFRESH_MOVED;
    // The version is raised by finishBuild, so a fresh room is built even if no flag asks for it.
    if (engine_refresh_flags & (REFRESH_ITEMS | REFRESH_SHOW) || room.version < 2)
        rebuild(room);
    // Taken before the items are placed. What place_items finds moved sets the flag again and is
    // announced on the next tick.
    const bool changed = room.changedSinceTick;
    room.changedSinceTick = false;
    // Cleared only here, with the room locked. If the room was busy, the flags stay set and the
    // work is done on a later tick.
    engine_refresh_flags = 0;
    room.dmxCameraOff();
    place_items(room, moved, vis_dmx_buffer(), 0);
    room.syncConsoleSelection();
    // fan_changed stands first so that it runs each time. Behind a true value it would be skipped,
    // and the same change would be announced again on the next tick.
    if (fan_changed() || changed)
        vis_focus_line_data()->announce();
    room.refreshTrackedPositions();
}

// ---- All rooms -------------------------------------------------------------------------------------------

// What the console chose for the views.
void follow_view_state()
{
    static bool split;
    const auto settings = vis_settings();
    settings->setProjection(Vis::ProjectionType(vis_projection), false);
    settings->setSource(Vis::Source(vis_source), false);
    const bool wanted = vis_view_flags & VIS_VIEW_SPLIT;
    // The request goes out only when the wish changes, not on each tick.
    if (wanted != split)
        emit settings->splitPreviewRequested(wanted);
    split = wanted;
}

// The prepare thread may hold a room; that room then waits for the next tick.
bool with_room(Room &room, const auto &work)
{
    constexpr int patience_ms = 5;
    if (!room.mutex.tryLock(patience_ms))
        return false;
    // The work has to return normally, since the unlock below isn't tied to a scope.
    work();
    room.mutex.unlock();
    return true;
}

void drive_clone(int slot, const uint8_t *buffer, uint32_t offset)
{
    // Asked first because vis_room would create a room that doesn't exist yet.
    if (!vis_room_exists(slot))
        return;
    const auto room = vis_room(slot);
    const bool done = with_room(*room, [&] {
        room->dmxCameraOff();
        // All items are placed, even if none has moved now: the room may have been busy when one did.
        place_items(*room, true, buffer, offset);
        room->syncConsoleSelection();
        room->refreshTrackedPositions();
    });
    // Sent after the mutex is free, so that listeners can lock the room themselves.
    if (done)
        emit room->roomHasBeenUpdated();
}

} // namespace

// Gives 0 only if there is no room 0, and 1 even if the rooms were busy. Room 0 goes first,
// because the others are clones that follow its changes.
int vis_poll_rooms()
{
    if (!vis_room_exists(0))
        return 0;
    uint32_t consoleChannels = 0;
    if (vis_settings_exists()) {
        follow_view_state();
        consoleChannels = vis_settings()->quadNumChans();
    }
    const auto room = vis_room(0);
    emit room->mainThreadTick();
    const bool synced = with_room(*room, [&room] { sync_room(*room); });
    // Each clone shows channels further on by its slot: with 100 channels, slot 1 reads from 100
    // on and slot 2 from 200 on. Without settings the shift is 0.
    for (int slot = 1; slot < PREVIEW_ROOM; ++slot)
        drive_clone(slot, vis_dmx_buffer(), consoleChannels * uint32_t(slot));
    // Without a preview buffer the preview shows the live values.
    drive_clone(PREVIEW_ROOM, vis_preview_dmx_buffer() ? vis_preview_dmx_buffer() : vis_dmx_buffer(), 0);
    if (synced)
        emit room->roomHasBeenUpdated();
    return 1;
}
