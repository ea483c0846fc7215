/*
 * Checks that groups survive being written and read, and that a group from a file refers only to
 * what is patched. The fixture places ten heads of two channels, and add_group builds a group over
 * them with its four lists filled. A record goes from the writer into a string and from there
 * through the reader into group_table, where the tests compare memory and text. Damaged records
 * are followed by the selection and counting functions, which rely on the lists being valid.
 */
#include "engine/showfile/records/group_record.h"

#include <cstring>
#include <gmock/gmock.h>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/show/palettes/groups.h"
#include "tests/support/patch.h"
#include "tests/support/records.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

class GroupRecord : public testing::Test
{
protected:
    GroupRecord()
    {
        Personality *spot = make_personality("Acme", "Spot", {{ATTRIB_INTENSITY}, {ATTRIB_PAN}});
        for (int i = 0; i < 10; ++i)
            patch_place_head(1 + i * 2, spot, 1 + i);
    }

    // Fills a list with 1, 1 + step, 1 + 2 * step and so on. A step of 2 gives 1, 3, 5 up to 19
    // for ten heads, exactly the first channels that the fixture patched.
    static void fill(uint32_t *list, uint32_t count, uint32_t step)
    {
        for (uint32_t i = 0; i < count; ++i)
            list[i] = 1 + i * step;
    }

    static Group *add_group(int id)
    {
        Group *group = alloc_group(id, 10);
        fill(group->heads, 10, 2);
        group->source_group = 11;
        group->step = 12;
        group->part = 13;
        group->pair_position = 14;
        group->segment_size = 15;
        group->spread_count = 16;
        group->colour_tag = 0xFF00FF17;
        group->grid_mode = 18;
        group->order_mode = 19;
        group->type_filter = 20;
        group->flags = 0x80000008;
        group->icon = 0x22000000;
        group->change_count = 23;
        group->element_selection_count = 4;
        group->element_selection = alloc_head_elements(4);
        // The largest 32-bit value in this list must come back as it is, although the same value
        // is dropped from the list of heads.
        group->element_selection[3] = uint32_t(-1);
        group->sub_group_count = 3;
        group->sub_groups = alloc_sub_group(3);
        fill(group->sub_groups, 3, 2000);
        group->element_count = 5;
        group->elements = alloc_head_elements(5);
        fill(group->elements, 5, 3);
        strcpy(group->name, "Front, all; \"a\"");
        group_table[id] = group;
        // The mask is derived from the heads and found by id, so the group must be complete and in
        // the table first. It's part of the compared bytes, and a group that was read has its own
        // worked out again.
        group_update_attr_mask(id);
        return group;
    }

    // The four list pointers are cleared because they differ between two equal groups. Their
    // contents follow the structure in a fixed order, with the lengths taken from the group.
    static std::string bytes(const Group &group)
    {
        Group plain = group;
        plain.heads = plain.element_selection = plain.elements = plain.sub_groups = nullptr;
        std::string bytes(reinterpret_cast<char *>(&plain), sizeof plain);
        const auto append = [&](const uint32_t *list, uint32_t count) {
            bytes.append(reinterpret_cast<const char *>(list), count * sizeof *list);
        };
        append(group.heads, group.head_count);
        append(group.element_selection, group.element_selection_count);
        append(group.sub_groups, group.sub_group_count);
        append(group.elements, group.element_count);
        return bytes;
    }

    static Group *read(const std::string &record, int version = rf_format_version)
    {
        begin_record(record, version);
        return show_read_group(nullptr, 1);
    }

    static std::vector<uint32_t> list(const uint32_t *values, uint32_t count)
    {
        return {values, values + count};
    }

    EmptyPatch patch;
};

} // namespace

TEST_F(GroupRecord, KeepsEverything)
{
    // The record letter depends on the id: 200 is the last with G, and 201 and above use g.
    // GROUP_MAX itself still has to be accepted.
    for (int id : {200, 201, GROUP_MAX}) {
        Group *group = add_group(id);
        const std::string record = written([&](FILE *file) { show_write_group(file, group); });
        EXPECT_EQ(record[0], id > 200 ? 'g' : 'G');
        // The record already exists at this point. Only the expectation is changed, so that it
        // matches the single quotes which the writer put in place of the double ones.
        strcpy(group->name, "Front, all; 'a'"); // a quote would end the text
        const std::string before = bytes(*group);
        ASSERT_TRUE(read(record));
        EXPECT_EQ(bytes(*group_table[id]), before) << record;
        EXPECT_EQ(written([&](FILE *file) { show_write_group(file, group_table[id]); }), record);
    }
}

TEST_F(GroupRecord, OnlyPatchedHeadsCount)
{
    // Of the five heads 1, 0, 3e7 (999), 3 and ffffffff only 1 and 3 are patched. The four
    // elements 5, 0, f423f (999999) and 13 lose the second and third in the same way.
    const Group *group =
        read("G,7,\"\",5,1,0,3e7,3,ffffffff,8000000,0,0,0,0,4,5,0,f423f,13,0,0,0,0,0,0,0,0,0,0;");
    ASSERT_TRUE(group);
    EXPECT_THAT(list(group->heads, group->head_count), ElementsAre(1, 3));
    EXPECT_THAT(list(group->elements, group->element_count), ElementsAre(5, 0x13));
    EXPECT_EQ(group->change_count, 1u);

    // The count claims four thousand million heads but one follows, so the list must end with the
    // record. Group 0 is a valid target here, while 1389, which is 5001, is too high.
    ASSERT_TRUE(read("G,0,\"\",ffffffff,1;"));
    EXPECT_EQ(group_table[0]->head_count, 1u);
    EXPECT_FALSE(read("g,1389,\"\",0;"));
    EXPECT_THAT(rf_last_error, HasSubstr("Group ID out of range"));
    begin_record("G,7,\"\",0;");
    EXPECT_FALSE(show_read_group(nullptr, 0));
    EXPECT_THAT(rf_last_error, HasSubstr("Group already allocated"));
}

TEST_F(GroupRecord, DamagedRecordsLeaveGroupsThatCanBeUsed)
{
    const std::string record = written([](FILE *file) { show_write_group(file, add_group(3)); });
    for (const std::string &damaged : damaged_records(record)) {
        // Group 0 can also come out of a damaged record; it's left out of the calls below, which
        // work on a numbered group.
        if (const Group *group = read(damaged); group && group->id) {
            group_select_only(group->id, 1);
            group_count_attr_elements(group, ATTRIB_PAN);
            group_attr_element_position(group, 4);
            group_changed(group->id);
            group_clear_selection();
        }
    }
}
