/*
 * Exercises the list of stage items: giving out ids, moving and deleting, defaults of new objects,
 * places for heads, rebuilding from the patch and sorting. The items form one linked list that
 * begins at stage_items, and order() reads it back as a string of ids. A head needs patch() before
 * item_add_for_head() or items_rebuild_for_heads() can give it an item. Placing works through
 * shared state: item_place_init() sets placement_cursor for a number of heads, item_place_next()
 * moves it on, and placement_anchor holds the id of an item to place them by.
 */
#include "tests/engine/show/items/stage.h"

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/showfile/show_file.h"

#include <gmock/gmock.h>
#include <set>
#include <tuple>

using testing::Each;
using testing::ElementsAre;

class Items : public Stage
{
};

TEST_F(Items, IdsGoOnAfterTheLastOneAndStartAgainWithAnEmptyList)
{
    for (int i = 0; i < 3; ++i)
        object(ITEM_PIPE);
    EXPECT_EQ(order(), "1 2 3");
    // Leaves a gap at 2, which is not filled while higher ids are left.
    item_delete(item_find(2));
    EXPECT_EQ(item_next_free_id(), 4u);

    // Ends only because deleting the first item moves stage_items on to the next.
    while (stage_items)
        item_delete(stage_items);
    EXPECT_EQ(item_last(), nullptr);
    EXPECT_EQ(item_next_free_id(), 1u);
}

TEST_F(Items, FreeIdsAreFoundBelowTheHighestUntilNoneIsLeft)
{
    // With the highest id in use there is nothing above to give out, so the search turns to the
    // lowest gap: 1 is taken, 2 is free.
    item_append(ITEM_MAX_ID);
    item_append(1);
    EXPECT_EQ(item_next_free_id(), 2u);
    for (uint32_t id = 2; id < ITEM_MAX_ID; ++id)
        if (id != 70000)
            item_append(id);
    // 70000 is the only id left. After it, 0 says that no item was added, so 0 can't be an id.
    EXPECT_EQ(item_add_object(ITEM_PIPE, 0, nullptr), 70000u);
    EXPECT_EQ(item_add_object(ITEM_PIPE, 0, nullptr), 0u);
}

TEST_F(Items, MovingAndRemovingKeepsTheTailRight)
{
    for (int i = 0; i < 4; ++i)
        object(ITEM_PIPE);
    // Takes the tail to the front, so the tail must become 3.
    EXPECT_EQ(item_move_before(item_find(4), item_find(1)), 1);
    EXPECT_EQ(order(), "4 1 2 3");
    EXPECT_EQ(item_last()->id, 3u);
    // Already in place: the list stays as it is, but the call still reports success. Moving an
    // item before itself is refused.
    EXPECT_EQ(item_move_before(item_find(1), item_find(2)), 1);
    EXPECT_EQ(order(), "4 1 2 3");
    EXPECT_EQ(item_move_before(item_find(1), item_find(1)), 0);

    // Deletes the tail. The next item must be linked behind 2, and it gets id 5, not the 3 that
    // became free.
    item_delete(item_find(3));
    object(ITEM_PIPE);
    EXPECT_EQ(order(), "4 1 2 5");
}

TEST_F(Items, OnlyDeletingBehindTheFirstTellsTheRoom)
{
    object(ITEM_PIPE);
    object(ITEM_PIPE);
    object(ITEM_PIPE);
    // Cleared after the additions, so that only what item_delete() raises is seen.
    engine_refresh_flags = 0;
    item_delete(stage_items);
    EXPECT_EQ(engine_refresh_flags, 0);
    item_delete(item_last());
    EXPECT_EQ(engine_refresh_flags, REFRESH_ITEMS);
}

TEST_F(Items, OfTwoWithOneIdTheFirstIsFound)
{
    // item_append() takes an id that is already in use. The search goes by list order, so moving
    // the second to the front changes the answer.
    StageItem *first = item_append(7), *second = item_append(7);
    EXPECT_EQ(item_find(7), first);
    item_move_before(second, first);
    EXPECT_EQ(item_find(7), second);
    item_delete(second);
    EXPECT_EQ(item_find(7), first);
    item_delete(first);
    EXPECT_EQ(item_find(7), nullptr);
}

TEST_F(Items, ADuplicateHasItsOwnText)
{
    StageItem *truss = object(ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS);
    truss->text = strdup("downstage");
    StageItem *copy = item_duplicate(truss);
    // The copy is read once the original is gone, so it can't lean on the original's text. It
    // keeps the name "Truss 1" under its new id.
    item_delete(truss);
    EXPECT_STREQ(copy->text, "downstage");
    EXPECT_STREQ(copy->name, "Truss 1");
    EXPECT_EQ(copy->id, 2u);
}

TEST_F(Items, ObjectsStartWhereTheirKindStands)
{
    EXPECT_STREQ(object(ITEM_TRUSS)->name, "Truss 1");
    EXPECT_STREQ(object(ITEM_TRUSS)->name, "Truss 2");
    for (int i = 0; i < 123; ++i)
        object(ITEM_TRACKER_ZONE);
    // Names are cut to 15 characters, so number 123 loses its last digit.
    EXPECT_STREQ(item_last()->name, "Tracker Zone 12");
    EXPECT_STREQ(item_find(item_add_object(ITEM_MODEL, 0, "A rather long name"))->name, "A rather long n");

    const StageItem *form = object(ITEM_FORM, ITEM_CODE_CYLINDER);
    // A new form is a cube, whatever code was asked for.
    EXPECT_EQ(form->code, ITEM_CODE_CUBE);
    const StageItem *drape = object(ITEM_DRAPE);
    EXPECT_THAT((std::vector{drape->x, drape->y, drape->z}), ElementsAre(0, 0, 9));
    const StageItem *camera = object(ITEM_CAMERA);
    // Adding a camera makes it the anchor for the heads placed next.
    EXPECT_EQ(placement_anchor, camera->id);
    EXPECT_THAT((std::vector{camera->length, camera->width, camera->height}), Each(0));
}

TEST_F(Items, HeadsFillRowsOrHangUnderTheLastTruss)
{
    struct Case {
        int count;
        std::vector<float> places;
    };
    // Places are one metre apart and centred: 4 heads start at -(4 - 1) / 2 = -1.5. A row holds at
    // most 10, so 12 heads start at -4.5 like 10 would.
    for (const Case &c :
         {Case{4, {-1.5f, -0.5f, 0.5f, 1.5f}}, Case{3, {-1, 0, 1}}, Case{12, {-4.5f, -3.5f}}}) {
        item_place_init(c.count, 10);
        for (float x : c.places) {
            EXPECT_EQ(placement_cursor.x, x) << c.count;
            item_place_next();
        }
    }

    // The truss is picked although placement_anchor isn't set here. The cursor starts at 6, two
    // metres below it.
    StageItem *truss = object(ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS);
    truss->length = 13;
    truss->y = 8;
    truss->height = 0.5f;
    item_place_init(4, 10);
    EXPECT_EQ(placement_cursor.step, 3);
    EXPECT_EQ(placement_cursor.y, 6);
}

TEST_F(Items, HeadsStayOnTheStageHoweverManyCommandsPlaceThem)
{
    // Each head gets its own item_place_init(1, 10), which taken alone would start at the same
    // place every time. A place used twice would leave fewer than 40 entries in the set.
    std::set<std::tuple<float, float, float>> places;
    for (uint32_t i = 1; i <= 40; ++i) {
        patch(i, i, &spot);
        item_place_init(1, 10);
        const StageItem *item = item_find(item_add_for_head(i));
        EXPECT_TRUE(item->z >= -5 && item->z <= 4 && item->y >= 1 && item->y <= 10) << i;
        places.insert({item->x, item->y, item->z});
    }
    EXPECT_EQ(places.size(), 40u);
}

TEST_F(Items, WithoutTheirAnchorHeadsFillRowsAgain)
{
    StageItem *truss = object(ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS);
    truss->z = 30;
    object(ITEM_PIPE);
    placement_anchor = truss->id;
    item_place_init(2, 10);
    // placement_anchor still holds the id of the deleted truss. Its z of 30 would show if its
    // place were used: instead the rows start at z -5, and the eleventh head opens the next at -4.
    item_delete(truss);
    item_place_init(14, 10);
    for (int i = 0; i < 14; ++i) {
        EXPECT_EQ(placement_cursor.x, -4.5f + float(i % 10)) << i;
        EXPECT_EQ(placement_cursor.z, i < 10 ? -5 : -4) << i;
        item_place_next();
    }
}

TEST_F(Items, TheStageFollowsThePatch)
{
    // Only channel 1 and the last one get an item. The tracker, the virtual dimmer and the later
    // part of a head are passed over, and the last channel shows that the loop reaches the end of
    // the table.
    Personality tracker = type(4, "generic", "TRACKER");
    patch(1, 11, &spot, "Spot left");
    patch(2, 12, &tracker);
    patch(3, 13, &spot).state = STATE_VDIM_RECORD | STATE_VIRTUAL;
    patch(4, 14, &spot).chan_type = CHAN_MULTI_HEAD; // a later part of a head
    patch(uint32_t(channel_count - 1), 15, &spot, "Last");
    EXPECT_EQ(items_rebuild_for_heads(), 1);
    ASSERT_EQ(order(), "1 2");
    EXPECT_STREQ(item_label(1), "Spot left");
    EXPECT_STREQ(item_label(2), "Last");
    EXPECT_STREQ(item_label(3), "Invalid");
    EXPECT_EQ(item_find(1)->extra, 22.5f);
    EXPECT_EQ(item_find_for_head_number(15)->id, 2u);

    // Rebuilding removes the item of the head that is gone and adds one for channel 20, leaving
    // the other with its id.
    table[1].personality = nullptr;
    patch(20, 16, &spot);
    items_rebuild_for_heads();
    EXPECT_EQ(order(), "2 3");

    // While a morph runs, items stay even when their removal is asked for, and the count returned
    // is 0.
    morph_in_progress = true;
    EXPECT_EQ(items_remove_for_head(20), 0);
    morph_in_progress = false;
    EXPECT_EQ(items_remove_for_head(20), 1);
    object(ITEM_PIPE);
    EXPECT_EQ(order(), "2 4");
}

TEST_F(Items, AHeadWhoseElementsComeFirstHasOneItem)
{
    Personality cell = type(4, "Acme", "Cell"), panel = type(5, "Acme", "Panel");
    cell.channel_count = panel.channel_count = panel.element_channels = panel.element_count = 1;
    panel.options = HEAD_OPTIONS_BEFORE;
    // Both records belong to head 11, and its cell comes before its main part. The rebuild meets
    // channel 30 first and must see that the item added for 31 already stands for this head.
    patch(30, 11, &cell).chan_type = CHAN_MULTI_HEAD | CHAN_MULTI_FIRST;
    patch(31, 11, &panel).chan_type = CHAN_MULTI_HEAD | CHAN_MULTI_MAIN;
    item_add_for_head(31);
    items_rebuild_for_heads();
    EXPECT_EQ(order(), "1");
}

TEST_F(Items, SelectedHeadsAreCountedWithoutTheirOtherChannels)
{
    for (uint32_t i = 1; i <= 4; ++i) {
        patch(i, i, &spot);
        table[i].next_selected = i < 4 ? &table[i + 1] : nullptr;
    }
    // Channel 2 is a later channel of a head and gets no item. Channel 3 gets one although it is
    // out of the subselection, but it isn't counted afterwards: index 0 is channel 1, index 1 is
    // channel 4, and index 2 finds nothing.
    table[2].head_offset = 1;
    table[3].state = STATE_SUBSELECT_OUT;
    selected_heads = &table[1];
    items_add_for_selected_heads();
    ASSERT_EQ(order(), "1 2 3");

    StageItem *item;
    EXPECT_EQ(item_of_selected_head(1, &item), 1);
    EXPECT_EQ(item, item_find_for_head(4));
    EXPECT_EQ(item_of_selected_head(2, &item), 0);
}

TEST_F(Items, HeadsSortBeforeObjects)
{
    struct Head {
        uint32_t number, colour, type;
        const char *name;
        bool unpatched;
    };
    const Head heads[] = {
        {70000, 5, CHAN_LTP, "beta", false},
        {2, 9, CHAN_LTP, "Alpha", false},
        {3, 1, CHAN_LTP | CHAN_UNPATCHED, "gamma", true},
    };
    // Added first, so it has id 1 and the heads have 2 to 4. In each order below it must end up
    // last.
    object(ITEM_PIPE);
    for (uint32_t i = 0; i < 3; ++i) {
        HeadRecord &head = patch(i + 1, heads[i].number, i ? &spot : &dimmer, heads[i].name);
        head.colour = heads[i].colour;
        head.chan_type = heads[i].type;
        item_add_for_head(i + 1);
    }

    const std::pair<int, const char *> orders[] = {
        {HEAD_SORT_NUMBER, "3 4 2 1"},     {HEAD_SORT_NAME, "3 2 4 1"},
        {HEAD_SORT_DMX, "2 3 4 1"},        {HEAD_SORT_PERSONALITY, "3 4 2 1"},
        {HEAD_SORT_COLOUR, "3 2 4 1"},     {HEAD_SORT_UNPATCHED_FIRST, "4 3 2 1"},
        {HEAD_SORT_COLOUR + 1, "4 3 2 1"},
    };
    // Each sort starts from the order the one before left. Colours 5, 9 and 1 belong to ids 2, 3
    // and 4 and sort from high to low, hence "3 2 4 1". The tail is checked too, since sorting
    // relinks the list.
    for (const auto &[sort, expected] : orders) {
        head_sort_order = uint16_t(sort);
        EXPECT_EQ(items_sort_heads(), 1);
        EXPECT_EQ(order(), expected) << "order " << sort;
        EXPECT_EQ(item_last()->id, 1u);
    }
}

TEST_F(Items, ARingOfParentsEnds)
{
    // Items 1 and 2 name each other as parent, so climbing never meets one without a parent and
    // has to stop by itself.
    object(ITEM_TRUSS)->parent_id = 2;
    object(ITEM_TRUSS)->parent_id = 1;
    EXPECT_EQ(item_top_parent(item_find(1))->id, 1u);
}
