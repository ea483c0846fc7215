/*
 * Types command lines for heads and groups into the engine and reads the levels that result.
 * enter() sets the text, tags it if it names a group, and confirms it; output() then reads what
 * the heads send. record_palette() fills a palette directly, without the command line.
 */
#pragma once
// What somebody types for heads and groups, and what goes out then.

#include <gtest/gtest.h>

#include "engine/foundation/time/engine_tick.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/programmer.h"
#include "tests/support/rig.h"

class GroupCommands : public testing::Test, public Rig
{
protected:
    static void enter(const std::string &line, bool by_group = false)
    {
        ++engine_tick;
        cmd_set_text(line.c_str());
        // The tag marks the first character, the G that enter_group() puts in front, as the group
        // key.
        if (by_group)
            cmd_tags[0] = KEY_GROUP;
        EXPECT_TRUE(cmd_enter_selection());
    }

    static void enter_group(const std::string &line) { enter("G" + line, true); }

    static std::vector<int> output(const Heads &heads, int attribute = ATTRIB_INTENSITY)
    {
        std::vector<int> levels;
        // Output has 16 bits a channel, of which the upper eight are compared: 0x80FF gives 128.
        for (int head : heads)
            levels.push_back(uint8_t(channel_output[head_value_channel(head, attribute)] >> 8));
        return levels;
    }

    static int record_palette(int type, const Heads &heads, int attribute, int level)
    {
        const int id = PALETTE_REF | type | 20;
        *pal_slot_by_id(id) = alloc_palette(uint32_t(heads.size()));
        Palette *palette = *pal_slot_by_id(id);
        palette->id = uint16_t(id);
        for (size_t i = 0; i < heads.size(); ++i)
            palette->entries[i] = {uint32_t(head_attribute_channel(heads[i], attribute)), uint8_t(level), 0,
                                   0};
        // The mask is derived from the entries, so they must be complete.
        pal_update_attr_mask(palette);
        return id;
    }
};
