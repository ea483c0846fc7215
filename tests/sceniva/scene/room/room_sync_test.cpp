/*
 * Checks that the rooms keep up with the engine: its stage items, heads, DMX values, settings,
 * selection and groups. A test changes engine data, raises a refresh flag where the change itself
 * doesn't, and calls vis_poll_rooms, which carries the change into each room that exists. Room 0
 * shows the show itself, and other slots are clones that read the DMX buffer from their own
 * offset. Several tests count signals or log lines over repeated polls, because a change must be
 * handled once and then be quiet. A room lives as long as somebody holds it, so the tests keep the
 * pointers they depend on.
 */
#include <QMutexLocker>
#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "engine/foundation/host/variants.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/items.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/calibration_rectangle_data.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/hooks.h"
#include "sceniva/scene/room/room.h"
#include "tests/support/link_peer.h"
#include "tests/support/log_capture.h"
#include "tests/support/sample_show.h"

using Vis::Room;

// Counts a signal of a room.
struct Heard {
    int count = 0;

    template <typename Signal> Heard(const std::shared_ptr<Room> &room, Signal signal)
    {
        // The lambda keeps a pointer to this object, so it must stay in place for as long as the
        // room sends signals. Using the room as context ends the connection with the room.
        QObject::connect(room.get(), signal, room.get(), [this] { ++count; });
    }
};

// The sample show, in a room that follows it.
class RoomTest : public testing::Test
{
protected:
    RoomTest() : dmx(size_t(channel_count))
    {
        // The rooms read this buffer at each poll. A test can simply write to the vector, but must
        // not resize it.
        vis_set_dmx_buffer(dmx.data());
        room = vis_room(0);
        vis_poll_rooms();
    }

    const FixtureRenderObject &fixture(uint32_t channel, int slot = 0) const
    {
        // The reference outlives the pointer from vis_room, so somebody else has to hold a room
        // other than 0. The cast needs a channel that belongs to a head.
        return static_cast<FixtureRenderObject &>(*vis_room(slot)->findItem(item_find_for_head(channel)->id));
    }

    // The prepare thread holds the room meanwhile.
    static void tickWhileDrawn(Room &busy)
    {
        // 0 means the thread is starting, 1 that it holds the lock, and 2 that it may let go.
        // Waiting for 1 makes sure the poll meets a locked room. The poll has to return without
        // the lock, as the thread gives it up only afterwards.
        std::atomic<int> state = 0;
        std::thread frame([&] {
            const QMutexLocker lock(&busy.mutex);
            state = 1;
            while (state == 1)
                std::this_thread::yield();
        });
        while (!state)
            std::this_thread::yield();
        vis_poll_rooms();
        state = 2;
        frame.join();
    }

    // Adding an item is enough to have the next poll rebuild the rooms, so callers set no flag.
    // Fields set through the reference before that poll are part of the same rebuild.
    static StageItem &add(int category, uint32_t code, const char *name)
    {
        StageItem *item = item_find(item_add_object(category, code, name));
        item->code = code;
        return *item;
    }

    const SampleShow show;
    std::vector<uint8_t> dmx;
    std::shared_ptr<Room> room;
};

TEST_F(RoomTest, HoldsWhatTheShowHolds)
{
    EXPECT_EQ(room->items.size(), 1u + 12 + 6 + 8 + 2);
    const FixtureRenderObject &par = fixture(518);
    EXPECT_EQ(par.headNumber, 202u);
    // 518 - 512 = 6, the sixth channel of the second universe.
    EXPECT_EQ(par.dmxUniverse, 2u);
    EXPECT_EQ(par.dmxChannel, 6u);
    // Members are given as item ids, not as the channels of their heads.
    EXPECT_EQ(room->groupMembers(1),
              (std::vector<uint32_t>{item_find_for_head(101)->id, item_find_for_head(132)->id,
                                     item_find_for_head(163)->id}));
    EXPECT_TRUE(room->groupMembers(77).empty());
}

TEST_F(RoomTest, RebuildsOnceForEachChange)
{
    // Connected after the fixture's first poll, so the first build isn't counted.
    Heard built(room, &Room::roomHasBeenCreated), moved(room, &Room::objectMoved);
    for (int i = 0; i < 3; ++i)
        vis_poll_rooms();
    EXPECT_EQ(built.count, 0);

    add(ITEM_FURNITURE, ITEM_CODE_DRUMKIT, "Drums");
    for (int i = 0; i < 3; ++i)
        vis_poll_rooms();
    EXPECT_EQ(built.count, 1);

    StageItem *head = item_find_for_head(101);
    head->x += 2;
    // This flag moves the existing objects. The room isn't built again, and one signal tells of
    // the move.
    engine_refresh_flags |= REFRESH_MOVED;
    for (int i = 0; i < 3; ++i)
        vis_poll_rooms();
    EXPECT_EQ(built.count, 1);
    EXPECT_EQ(moved.count, 1);
    EXPECT_EQ(fixture(101).position.x(), head->x);
}

TEST_F(RoomTest, MovedItemsStandAsRebuiltOnes)
{
    StageItem &pipe = add(ITEM_PIPE, ITEM_CODE_PIPE, "Pipe");
    // The pipe needs a length here, as a long object may be held by its end and then its place
    // depends on the yaw.
    pipe.length = 4;
    vis_poll_rooms();
    pipe.yaw = 90;
    engine_refresh_flags |= REFRESH_MOVED;
    vis_poll_rooms();
    // A copy, because the rebuild below may replace the object.
    const QVector3D moved = room->findItem(pipe.id)->position;
    // Moving and rebuilding are two ways to the same place. If they disagreed, an item would jump
    // at the next rebuild.
    engine_refresh_flags |= REFRESH_ITEMS;
    vis_poll_rooms();
    EXPECT_EQ(room->findItem(pipe.id)->position, moved);
}

TEST_F(RoomTest, ABusyRoomDelaysOnlyItself)
{
    Heard built(room, &Room::roomHasBeenCreated), ticks(room, &Room::mainThreadTick);
    // The locked room misses the rebuild at this poll, but still ticks. The request must not get
    // lost: the next poll does the work with no new flag.
    engine_refresh_flags |= REFRESH_ITEMS;
    tickWhileDrawn(*room);
    EXPECT_EQ(ticks.count, 1);
    EXPECT_EQ(built.count, 0);
    vis_poll_rooms();
    EXPECT_EQ(built.count, 1);
}

TEST_F(RoomTest, ClonesFollowWithTheirOwnChannels)
{
    const auto settings = vis_settings();
    // Slot n reads from n times this number of channels. With 1024, channel 1 of slot 2 is
    // dmx[2048], which is 0; with 512 it is dmx[1024].
    settings->setQuadNumChans(1024);
    const auto second = vis_room(2);
    EXPECT_EQ(second->items.size(), room->items.size());
    add(ITEM_FURNITURE, ITEM_CODE_DRUMKIT, "Drums");
    dmx[0] = 255;
    dmx[1] = 0;
    vis_poll_rooms();
    EXPECT_EQ(second->items.size(), room->items.size());
    EXPECT_EQ(fixture(1).lenses[0].intensity(), 1);
    EXPECT_EQ(fixture(1, 2).lenses[0].intensity(), 0) << "channel 2049 is the third console's first";
    // Making slot 2 doesn't bring slot 1 to life.
    EXPECT_FALSE(vis_room_exists(1));

    settings->setQuadNumChans(512);
    dmx[0] = 0;
    dmx[1024] = 255;
    vis_poll_rooms();
    EXPECT_EQ(fixture(1).lenses[0].intensity(), 0);
    EXPECT_EQ(fixture(1, 2).lenses[0].intensity(), 1);
}

TEST_F(RoomTest, ShowsLevels)
{
    const uint8_t levels[] = {255, 0, 128, 0, 255}; // whatever the par does with them, it has to change
    // Settles the fixture on an empty buffer before its dark look is taken.
    vis_poll_rooms();
    const auto look = [this] {
        const FixtureElement &lens = fixture(513).lenses[0];
        // The tuple holds copies, so the next poll can't change the look that was kept.
        return std::tuple(lens.intensity(), lens.red, lens.green, lens.blue);
    };
    const auto dark = look();
    std::copy(std::begin(levels), std::end(levels), dmx.begin() + 512);
    vis_poll_rooms();
    EXPECT_NE(look(), dark);
}

TEST_F(RoomTest, TheRoomItselfAndTheRectangleAreNoItems)
{
    const size_t before = room->items.size();
    StageItem &hall = add(ITEM_ROOM, 0, "Hall");
    // Width, height and length become x, y and z of the room's dimensions.
    hall.width = 30, hall.height = 12, hall.length = 40;
    hall.x = 1;
    StageItem &markers = add(ITEM_CAL_MARKERS, 0, "Markers");
    markers.length = 4, markers.width = 3;
    StageItem &camera = add(ITEM_CAMERA, 0, "Camera");
    vis_poll_rooms();
    // Three items were added, but just the camera is an object. The hall gives the room its size
    // and datum, and the markers set up the calibration rectangle.
    EXPECT_EQ(room->items.size(), before + 1);
    EXPECT_EQ(room->cameraIds, std::vector<uint32_t>{camera.id});
    EXPECT_EQ(room->dimensions, QVector3D(30, 12, 40));
    EXPECT_EQ(room->datum.x(), 1);
    EXPECT_TRUE(vis_calibration_rectangle_data()->isActive());
    EXPECT_EQ(vis_calibration_rectangle_data()->width(), 3);

    hall.height = 0; // cameras stand by the room's size
    engine_refresh_flags |= REFRESH_ITEMS;
    vis_poll_rooms();
    // A height of 0 is replaced by something usable instead of being taken over.
    EXPECT_GT(room->dimensions.y(), 0);
}

TEST_F(RoomTest, LeavesOutWhatCannotBe)
{
    const LogCapture log;
    const size_t before = room->items.size();
    // The id itself is out of range here, while the items below have good ids but heads that can't
    // be shown.
    item_append(4000000000u)->kind = ITEM_OBJECT;
    for (uint32_t channel : {0u, 4000000000u, uint32_t(channel_count)}) {
        StageItem *item = item_append(item_next_free_id());
        item->kind = ITEM_HEAD;
        item->head_index = channel;
        item->parent_id = -5;
    }
    StageItem *unpatched = item_append(item_next_free_id());
    unpatched->kind = ITEM_HEAD;
    unpatched->head_index = 400;
    StageItem *cut = item_append(item_next_free_id());
    cut->kind = ITEM_HEAD;
    // The par needs five channels and would start two before the end.
    cut->head_index = uint32_t(channel_count) - 2;
    cut->personality_id = head_table[513].personality->id;
    // Built twice to show that each complaint is logged once per item and not once per build.
    for (int i = 0; i < 2; ++i) {
        engine_refresh_flags |= REFRESH_ITEMS;
        vis_poll_rooms();
    }
    EXPECT_EQ(room->items.size(), before);
    EXPECT_EQ(log.lines().filter("Item 4000000000 isn't shown: ids are 1 to 205301.").size(), 1);
    // These three are channel 4000000000, channel_count and the par that is cut off. Channel 0 and
    // the unpatched 400 fail for want of a template instead.
    EXPECT_EQ(log.lines().filter("its head has channels beyond the last one").size(), 3);
    EXPECT_EQ(log.lines().filter("Could not find template for personality 0.").size(), 2);

    // Reading beyond the buffer would end the test here.
    const auto settings = vis_settings();
    const auto second = vis_room(1);
    for (uint32_t offset : {1000u, 2000u, 2047u, 4000000000u}) {
        settings->setQuadNumChans(offset);
        vis_poll_rooms();
    }
}

TEST_F(RoomTest, TellsOnceWhatItHadToMakeUp)
{
    const LogCapture log;
    const auto build = [](uint32_t why) {
        engine_refresh_flags |= why;
        vis_poll_rooms();
    };
    qstrcpy(add(ITEM_FORM, ITEM_CODE_SHEET, "Backdrop").file_name, "gone.png");
    qstrcpy(add(ITEM_FORM, ITEM_CODE_SHEET, "Screen").file_name, "mp1");
    add(ITEM_FORM, ITEM_CODE_SHEET, "Plain");
    for (Personality *person = personalities; person; person = person->next)
        person->body.overall_height = 400;
    // Has to follow the loop, which gives sizes to each personality, so that this one alone is
    // without them.
    head_table[513].personality->body = {};
    build(REFRESH_SHOW);
    // A second rebuild of the same show must not repeat what was already said.
    build(REFRESH_ITEMS);
    EXPECT_EQ(log.lines().filter("is blank").size(), 1);
    EXPECT_EQ(log.lines().filter("its picture gone.png isn't there").size(), 1);
    EXPECT_EQ(log.lines().filter("gives no sizes").size(), 1);
    EXPECT_EQ(log.lines().filter("the room is empty").size(), 0);

    // Deleting the first item moves stage_items on to the next, until none is left.
    while (stage_items)
        item_delete(stage_items);
    build(REFRESH_SHOW);
    build(REFRESH_ITEMS);
    EXPECT_EQ(log.lines().filter("the room is empty").size(), 1);
}

TEST_F(RoomTest, KnowsWhichRigsFly)
{
    const uint32_t truss = room->rigIds().at(0);
    StageItem &boom = add(ITEM_PIPE, ITEM_CODE_PIPE, "Boom");
    boom.length = 4;
    boom.y = 0;
    item_find(truss)->y = 6;
    // A head that hangs on the truss must not turn up among the rigs.
    item_find_for_head(101)->parent_id = int32_t(truss);
    engine_refresh_flags |= REFRESH_ITEMS;
    vis_poll_rooms();
    EXPECT_EQ(room->floorRigIds(), std::vector<uint32_t>{boom.id});
    EXPECT_EQ(room->flownRigIds(), std::vector<uint32_t>{truss});
    EXPECT_EQ(room->itemOriginOffset(truss), QVector3D());
    // An id without an item gives back the fallback that was passed in.
    EXPECT_EQ(room->itemOriginOffset(0, {1, 2, 3}), QVector3D(1, 2, 3));

    // Lowering the truss to half a metre makes it a floor rig after a mere move, without a
    // rebuild.
    item_find(truss)->y = 0.5f; // no 3D view is open
    engine_refresh_flags |= REFRESH_MOVED;
    vis_poll_rooms();
    EXPECT_EQ(room->floorRigIds(), (std::vector<uint32_t>{truss, boom.id}));
    EXPECT_TRUE(room->flownRigIds().empty());
}

TEST_F(RoomTest, AHeadLightsItsParentWhileItsChannelsExist)
{
    StageItem *par = item_find_for_head(513);
    StageItem &drums = add(ITEM_FURNITURE, ITEM_CODE_DRUMKIT, "Drums");
    par->parent_id = int32_t(drums.id);
    par->head_flags |= ITEM_LIGHTS_PARENT;
    const auto settings = vis_settings();
    // Held for the whole test, so that colour(1) looks at one and the same room.
    const auto second = vis_room(1);
    const auto colour = [&drums](int slot) { return vis_room(slot)->findItem(drums.id)->colourOverride; };
    vis_poll_rooms();
    const QVector3D dark;
    EXPECT_EQ(colour(0), dark);
    EXPECT_EQ(colour(1), dark);

    // The buffer is full on to its end, so a dark parent can't be explained by empty channels.
    std::fill(dmx.begin(), dmx.end(), 255);

    const int channels_left = 3; // of five
    // Slot 1 then finds channel 513 at index 512 + (channel_count - 515) = channel_count - 3.
    // Three of the par's five channels exist, so it gives its parent no light, while slot 0 has
    // them all.
    settings->setQuadNumChans(uint32_t(channel_count - 512 - channels_left));
    vis_poll_rooms();
    EXPECT_GT(colour(0).x(), 0.5f);
    EXPECT_EQ(colour(1), dark);
}

TEST_F(RoomTest, AMovementHeadMovesItsRigWhileAConsoleIsLinked)
{
    constexpr int first = 1001;
    const std::vector<TestChannel> channels(12, {ATTRIB_CONT1});
    ASSERT_TRUE(patch_place_head(first, make_personality("Generic", "Movement", channels), 900));
    const uint32_t truss = room->rigIds().at(0);
    for (uint32_t channel : {101, first})
        item_find_for_head(channel)->parent_id = int32_t(truss);
    // Six pairs of coarse and fine bytes. A coarse 128 is the middle, which means no displacement.
    for (size_t word = 0; word < 6; ++word)
        dmx[first - 1 + 2 * word] = 128;
    // The coarse byte of the second pair. 4 * 256 = 1024 steps make two metres, so one metre is
    // 512 steps.
    dmx[first - 1 + 2] += 4; // two metres up
    engine_refresh_flags |= REFRESH_ITEMS;
    vis_poll_rooms();
    // Without a linked console the channels have no effect, though they already hold the move.
    EXPECT_EQ(room->itemOriginOffset(truss), QVector3D());

    const LinkPeer console(0, "10.77.0.2");
    for (int i = 0; i < 2; ++i) // a place, not a step
        vis_poll_rooms();
    // The head that hangs on the truss rises with it; head 132 has another place and stays.
    for (uint32_t id : {truss, item_find_for_head(101)->id})
        EXPECT_LT((room->itemOriginOffset(id) - QVector3D(0, 2, 0)).length(), 1e-4f) << id;
    EXPECT_EQ(room->itemOriginOffset(item_find_for_head(132)->id), QVector3D());
}

TEST_F(RoomTest, TellsTheConsoleSelection)
{
    Heard any(room, &Room::hasConsoleSelectionChanged);
    sel_add_head(513);
    vis_poll_rooms();
    // Stops here if the signal didn't come exactly once, as the checks below build on it.
    ASSERT_EQ(any.count, 1);
    EXPECT_TRUE(room->hasConsoleSelection);
    EXPECT_TRUE(fixture(513).isSelected());
    sel_clear_all();
    vis_poll_rooms();
    EXPECT_FALSE(room->hasConsoleSelection);
}

// As a user does in any view.
TEST_F(RoomTest, AClickSelectsAHeadAndTheNextOneNoMore)
{
    const auto live = vis_room(PREVIEW_ROOM);
    const uint32_t item = item_find_for_head(513)->id;
    constexpr uint32_t lens = 1;
    for (const auto &clicked : {room, live})
        for (const bool whole : {true, false})
            for (const bool selected : {true, false}) {
                // A click toggles: the first of each pair selects, the second deselects, so each
                // combination starts from an unselected head. It may come from either room, and
                // both have to agree after the poll.
                clicked->selectTarget(item, lens, whole);
                vis_poll_rooms();
                for (int slot : {0, PREVIEW_ROOM})
                    EXPECT_EQ(fixture(513, slot).isSelected(), selected) << slot << whole;
            }
}

TEST_F(RoomTest, WhatMovesDoesSoInEveryView)
{
    const auto live = vis_room(PREVIEW_ROOM);
    StageItem *head = item_find_for_head(101);
    head->x += 2;
    engine_refresh_flags |= REFRESH_MOVED;
    // The preview room is locked when the move arrives and misses it. The following poll must
    // catch up although the flag was raised just once, or the two views would differ from then on.
    tickWhileDrawn(*live);
    vis_poll_rooms();
    EXPECT_EQ(fixture(101, PREVIEW_ROOM).position.x(), head->x);
}

TEST_F(RoomTest, GroupsFollow)
{
    Heard changed(room, &Room::groupChanged);
    snprintf(group_table[1]->name, sizeof group_table[1]->name, "Spots");
    vis_group_changed(1);
    EXPECT_EQ(room->group(1), "Spots");
    vis_group_removed(1);
    EXPECT_TRUE(room->groupIds().empty());
    // One signal for the new name and one for the removal.
    EXPECT_EQ(changed.count, 2);
}

TEST(RoomSlots, LiveAsLongAsTheirHolders)
{
    const EmptyPatch patch;
    // No room has been asked for yet, so there is nothing to poll.
    EXPECT_EQ(vis_poll_rooms(), 0);
    {
        const auto clone = vis_room(PREVIEW_ROOM);
        EXPECT_TRUE(vis_preview_room_active());
        EXPECT_FALSE(vis_room_exists(0)) << "only the clone's making needed it";
        // With no room item in the patch these are the default dimensions.
        EXPECT_EQ(clone->dimensions, QVector3D(28, 20, 20));
    }
    EXPECT_FALSE(vis_preview_room_active());
    // A slot that doesn't exist gives a null pointer and not a new room.
    EXPECT_EQ(vis_room(5), nullptr);
}
