/*
 * Gives tests of stage items a blank patch: two universes of heads behind the engine's head_table,
 * and two personalities held in memory. A test gives heads a type through patch(), adds items
 * through object() and reads the engine's item list back through order(). The head table belongs
 * to the fixture, so the engine's pointer to it holds for as long as the fixture does.
 */
#pragma once
// A small patch and the items on its stage.

#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/items.h"

#include <cstdio>
#include <gtest/gtest.h>
#include <string>
#include <vector>

class Stage : public testing::Test
{
protected:
    Stage()
    {
        engine_set_universes(2);
        table.resize(size_t(channel_count));
        for (uint32_t i = 0; i < table.size(); ++i)
            table[i].index = i;
        // The engine works on the vector's own storage, so a later resize of the table would leave
        // this pointer behind.
        head_table = table.data();

        spot = type(2, "Acme", "Spot");
        spot.body.weight = 22.5f;
        dimmer = type(3, "Generic", "Dimmer");
        // Zeroed entries read as channel 0, so an attribute that the type lacks needs this mark.
        dimmer.attribute_channels[4] = PERSON_NO_CHANNEL;
    }

    static Personality type(int id, const char *manufacturer, const char *name)
    {
        Personality person = {};
        person.id = uint16_t(id);
        snprintf(person.manufacturer, sizeof person.manufacturer, "%s", manufacturer);
        snprintf(person.short_name, sizeof person.short_name, "%s", name);
        return person;
    }

    // A head of one channel.
    HeadRecord &patch(uint32_t index, uint32_t number, Personality *type, const char *name = "")
    {
        HeadRecord &head = table[index];
        head.personality = type;
        head.head_start = index;
        head.head_number = number;
        snprintf(head.name, sizeof head.name, "%s", name);
        return head;
    }

    static StageItem *object(int category, uint32_t code = 0)
    {
        return item_find(item_add_object(category, code, nullptr));
    }

    // The ids in list order, as "3 1 2".
    static std::string order()
    {
        std::string ids;
        for (const StageItem *item = stage_items; item; item = item->next)
            ids += (ids.empty() ? "" : " ") + std::to_string(item->id);
        return ids;
    }

    std::vector<HeadRecord> table;
    Personality spot, dimmer;
};
