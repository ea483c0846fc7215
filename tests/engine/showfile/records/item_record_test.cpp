#include "engine/showfile/records/item_record.h"

#include "engine/foundation/records/record_file.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/show/heads/personality.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/placement.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"

#include <gtest/gtest.h>
#include <cmath>
#include <string>

static std::string write(const StageItem *item)
{
    char buffer[4000] = {};
    rf_open_memory_write(buffer, sizeof buffer);
    show_write_item(nullptr, item);
    const size_t length = rf_memory_length();
    rf_open_memory_write(nullptr, 0);
    return {buffer, length};
}

static int read_item(const std::string &record, int version = rf_format_version, int overwrite = 0)
{
    rf_clear_errors();
    rf_open_memory_read(record.data(), record.size(), version, 0);
    rf_begin_read(nullptr, nullptr);
    char token[rf_field_size];
    EXPECT_TRUE(rf_read_token(nullptr, token));
    EXPECT_STREQ(token, "H");
    return show_read_item(nullptr, overwrite);
}

class ItemRecord : public testing::Test
{
protected:
    void SetUp() override { engine_set_universes(2); }

    static StageItem *add(int kind, int category = 0, uint32_t code = 0)
    {
        StageItem *item = item_append(item_next_free_id());
        item->kind = int16_t(kind);
        item->category = uint16_t(category);
        item->code = code;
        return item;
    }

    // Writes an item, deletes it and reads it back.
    static StageItem *through_file(StageItem *item)
    {
        const uint32_t id = item->id;
        const std::string record = write(item);
        item_delete(item);
        EXPECT_EQ(read_item(record), 1) << record;
        return item_find(id);
    }
};

TEST_F(ItemRecord, EveryFieldOfAnObjectSurvives)
{
    StageItem *item = add(ITEM_OBJECT, ITEM_MODEL, 0x12345);
    item->word_1 = -1;
    item->head_flags = 0x32000009;
    item->word_3 = 3;
    item->parent_id = 44;
    item->word_5 = 5;
    item->word_6 = 6;
    item->text = strdup("says \"mind, the gap\"; ok");
    item_set_transform(item, -4.25f, 10, 1.5f, -12.5f, 170, -0.25f);
    item->extra = 7.5f;
    item->style = 9;
    item->length = 1.25f;
    item->width = 2.5f;
    item->height = 3.75f;
    snprintf(item->name, sizeof item->name, "123456789012345");
    item->object_word = 77;
    snprintf(item->file_name, sizeof item->file_name, "a folder/forty characters long, or more.vmo");
    item->param_1 = 180;
    item->param_2 = -1;
    item->param_3 = 0.5f;
    const StageItem before = *item;

    const StageItem *after = through_file(item);
    ASSERT_TRUE(after);
    EXPECT_EQ(after->category, ITEM_MODEL);
    EXPECT_EQ(after->word_1, before.word_1);
    EXPECT_EQ(after->head_flags, before.head_flags);
    EXPECT_EQ(after->word_3, before.word_3);
    EXPECT_EQ(after->parent_id, before.parent_id);
    EXPECT_EQ(after->word_5, before.word_5);
    EXPECT_EQ(after->word_6, before.word_6);
    EXPECT_STREQ(after->text, "says 'mind, the gap'; ok");
    EXPECT_EQ(after->x, before.x);
    EXPECT_EQ(after->y, before.y);
    EXPECT_EQ(after->z, before.z);
    EXPECT_EQ(after->pitch, before.pitch);
    EXPECT_EQ(after->yaw, before.yaw);
    EXPECT_EQ(after->roll, before.roll);
    EXPECT_EQ(after->extra, before.extra);
    EXPECT_EQ(after->style, before.style);
    EXPECT_EQ(after->code, before.code);
    EXPECT_EQ(after->length, before.length);
    EXPECT_EQ(after->width, before.width);
    EXPECT_EQ(after->height, before.height);
    EXPECT_STREQ(after->name, before.name);
    EXPECT_EQ(after->object_word, before.object_word);
    EXPECT_STREQ(after->file_name, before.file_name);
    EXPECT_EQ(after->param_1, before.param_1);
    EXPECT_EQ(after->param_2, before.param_2);
    EXPECT_EQ(after->param_3, before.param_3);
}

TEST_F(ItemRecord, HeadsTakeWhatTheyLackFromTheirPersonality)
{
    Personality spot = {};
    spot.id = 12;
    spot.body.weight = 31;
    personalities = &spot;
    StageItem *item = add(ITEM_HEAD);
    item->head_index = uint32_t(channel_count - 1);
    item->head_number = 70000;
    item->personality_id = 12;
    item->head_word = 1130;
    item->head_long = -2;
    item->style = 0;

    const StageItem *after = through_file(item);
    ASSERT_TRUE(after);
    EXPECT_EQ(after->head_index, uint32_t(channel_count - 1));
    EXPECT_EQ(after->head_number, 70000u);
    EXPECT_EQ(after->head_word, 1130);
    EXPECT_EQ(after->head_long, -2);
    EXPECT_EQ(after->extra, 31);
    EXPECT_EQ(after->style, 1);

    item = item_find(after->id);
    item->head_index = uint32_t(channel_count); // a patch larger than this engine's
    EXPECT_EQ(through_file(item), nullptr);
}

TEST_F(ItemRecord, OtherKindsKeepTheirCommonFields)
{
    StageItem *item = add(3, 5);
    item->y = 2;
    const std::string record = write(item);
    EXPECT_NE(record.find("H,00000001,3,5,0,"), std::string::npos) << record;
    EXPECT_EQ(through_file(item)->y, 2);
}

TEST_F(ItemRecord, OldObjectsAreConverted)
{
    StageItem *truss = add(ITEM_OBJECT, ITEM_TRUSS, ITEM_CODE_OLD_TRUSS);
    truss->length = 4;
    truss->height = 0.5f;
    truss = through_file(truss);
    EXPECT_EQ(truss->code, ITEM_CODE_STRAIGHT_TRUSS);
    EXPECT_NEAR(truss->x, 2, 1e-5);
    EXPECT_NEAR(truss->y, -0.25, 1e-5);

    StageItem *room = add(ITEM_OBJECT, ITEM_ROOM, 7);
    room->x = 3;
    const std::string record = write(room);
    read_item(record, 74, 1);
    EXPECT_EQ(room->x, 0);
    read_item(record, 75, 1);
    EXPECT_EQ(room->x, 3);
}

TEST_F(ItemRecord, SteepPitchesAreReadAsTheSameOrientation)
{
    StageItem *item = add(ITEM_OBJECT, ITEM_PIPE);
    item->pitch = 120;
    item = through_file(item);
    EXPECT_NEAR(item->pitch, 60, 1e-3);
    EXPECT_NEAR(std::fabs(item->yaw), 180, 1e-3);
    EXPECT_NEAR(std::fabs(item->roll), 180, 1e-3);
}

// Up to version 48 the fields of a kind were the bytes of its block.
TEST_F(ItemRecord, TheOldestShowsHoldBytes)
{
    EXPECT_EQ(read_item("H,7,1,0,14,0,0,0,0,0,0,\"\",1.5,2,3,0,90,0,0,0,"
                        "2,1,0,0,5,0,0,0,9,0,1,2,ff,ff,ff,ff,1,2,3,4;\n",
                        48),
              1);
    const StageItem *item = item_find(7);
    ASSERT_TRUE(item);
    EXPECT_EQ(item->x, 1.5f);
    EXPECT_EQ(item->yaw, 90);
    EXPECT_EQ(item->head_index, 0x102u);
    EXPECT_EQ(item->head_number, 5u);
    EXPECT_EQ(item->personality_id, 9);
    EXPECT_EQ(item->head_word, 0x201);
    EXPECT_EQ(item->head_long, -1);
    EXPECT_EQ(option_visualiser & VISUALISER_AUTO_INSERT, 1u);

    item_record_oldest_version = 49;
    EXPECT_EQ(read_item("H,8,1,0,0,0,0,0,0,0,0,\"\",1,1,1,0,0,0,0,0;\n", 48), 0);
    EXPECT_EQ(item_find(8), nullptr);
}

TEST_F(ItemRecord, BadRecordsLeaveNoItemInTheVoid)
{
    // A count that promises more fields than there are, and no placement at all.
    EXPECT_EQ(read_item("H,9,2,1,ffff,0,0,0;\n"), 1);
    EXPECT_EQ(read_item("H,a,2,1,ffff,0,0,0,0,0,0,\"\",nan,inf,3,0,0,0,0,1,41;\n", 48), 1);
    for (uint32_t id : {9u, 10u}) {
        const StageItem *item = item_find(id);
        ASSERT_TRUE(item);
        EXPECT_EQ(item->x, 0);
        EXPECT_EQ(item->z, 0);
        EXPECT_EQ(item->style, 1);
    }
}

TEST_F(ItemRecord, OnlyWhatShowsInTheRoomRebuildsIt)
{
    StageItem *item = add(ITEM_OBJECT, ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS);
    item->text = strdup("old");
    item->change_count = 12;
    const auto refresh_after = [&](auto change) {
        StageItem changed = *item;
        change(changed);
        const std::string record = write(&changed);
        engine_refresh_flags = 0;
        read_item(record, rf_format_version, 1);
        return engine_refresh_flags;
    };
    EXPECT_EQ(refresh_after([](StageItem &i) { i.x = 5; }), REFRESH_MOVED);
    EXPECT_EQ(refresh_after([](StageItem &i) { i.length = 5; }), REFRESH_MOVED | REFRESH_ITEMS);
    EXPECT_EQ(refresh_after([](StageItem &i) { i.head_flags = 2; }), REFRESH_MOVED | REFRESH_ITEMS);
    EXPECT_EQ(refresh_after([](StageItem &i) { i.parent_id = 7; }), REFRESH_MOVED | REFRESH_ITEMS);
    EXPECT_EQ(item_last(), item);
    EXPECT_EQ(item->change_count, 12u);
    EXPECT_STREQ(item->text, "old");
}
