/*
 * Finds icons by name, through a word list and by the names of the icons themselves, and gives
 * them to ranges and palettes. The fixture fills the icon cache with names only, since no picture
 * is needed for matching. The list is written and loaded separately, so that a test can also see
 * what happens without it.
 */
#include "engine/personality/icons/icon_map.h"

#include <gtest/gtest.h>

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/personality/icons/icons.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"
#include "tests/support/patch.h"

namespace
{

const uint32_t CENTRE = icon_id_of(ICON_POSITIONS, 3), RED_GEL = icon_id_of(ICON_COLOURS, 4),
               WARM = icon_id_of(ICON_COLOURS, 9), DOTS = icon_id_of(ICON_FIRST_GOBO, 1),
               WARM_GOBO = icon_id_of(ICON_FIRST_GOBO, 2);

class IconMap : public testing::Test
{
protected:
    IconMap()
    {
        const std::pair<uint32_t, const char *> icons[] = {{CENTRE, "Centre"},
                                                           {RED_GEL, "Red Gel"},
                                                           {WARM, "Warm White"},
                                                           {DOTS, "Dots"},
                                                           {WARM_GOBO, "Warm"}};
        for (const auto &[id, name] : icons) {
            IconCacheEntry icon;
            icon.id = id;
            icon.name = name;
            icon_cache_insert(id, icon);
        }
    }

    // The third line names an icon that is not in the cache and the fourth has no second column;
    // neither may lead to an icon.
    void writeList() const
    {
        patch.data.write("show/icons/autoiconmap.csv",
                         "Red,Red Gel\nvery warm,Dots\nno icon,Missing\nalone\n");
    }

    const EmptyPatch patch;
};

} // namespace

TEST_F(IconMap, FindsIconsByName)
{
    writeList();
    ASSERT_TRUE(icons_auto_map());
    // An icon is accepted only from the id lowest upwards. use_map admits the word list, and
    // exact_only shuts out names that merely contain a word or are contained in an icon's name.
    // Case and spaces do not count, so "re dG EL" equals "Red Gel".
    const struct {
        const char *name;
        uint32_t lowest;
        bool use_map, exact_only;
        uint32_t icon;
    } cases[] = {
        {"RED", 0, true, true, RED_GEL},
        {"Dark Red", 0, true, false, RED_GEL}, // holds the word
        {"Dark Red", 0, true, true, 0},
        {"Red", 0, false, true, 0},
        {"re dG EL", 0, false, true, RED_GEL},
        {"Warm", 0, false, false, WARM_GOBO}, // the whole name counts more than a part
        {"Warm", 0, true, false, WARM_GOBO},  // also than a word
        {"white", 0, false, false, WARM},
        {"Centre", DOTS, false, false, 0}, // only kinds from the lowest on
        {"", 0, true, false, 0},
        {"alone", 0, true, true, 0},
    };
    for (const auto &c : cases)
        EXPECT_EQ(icon_find_by_name(c.name, c.lowest, c.use_map, c.exact_only), c.icon) << c.name;
}

TEST_F(IconMap, GivesIconsToWhatHasNone)
{
    Personality *spot = make_personality("Acme", "Spot", {{ATTRIB_COL1}, {ATTRIB_GOBO1}});
    spot->ranges = alloc_person_ranges(3);
    spot->range_count = 3;
    const std::pair<uint16_t, const char *> ranges[] = {{0, "Red"}, {1, "Dots"}, {1, "Warm"}};
    for (int i = 0; i < 3; ++i) {
        spot->ranges[i].channel = ranges[i].first;
        snprintf(spot->ranges[i].name, sizeof spot->ranges[i].name, "%s", ranges[i].second);
    }
    // This range has an icon already, one that does not fit its name, to show whether it is kept.
    spot->ranges[2].icon = DOTS;
    Palette *palette = alloc_palette(0);
    snprintf(palette->name, sizeof palette->name, "centre");
    // A palette in the last column used here shows that the search goes beyond the personalities.
    palette_tables[1][1023] = palette;

    // Without the list the call gives up before it touches anything, even the range "Dots", which
    // needs no list to be matched.
    EXPECT_FALSE(icons_auto_for_all()) << "there is no list";
    EXPECT_EQ(spot->ranges[0].icon, 0u);
    writeList();
    EXPECT_TRUE(icons_auto_for_all());
    // "Red" gets its icon through the list, "Dots" through the icon's own name, and "Warm" keeps
    // the one it had.
    EXPECT_EQ(spot->ranges[0].icon, RED_GEL);
    EXPECT_EQ(spot->ranges[1].icon, DOTS);
    EXPECT_EQ(spot->ranges[2].icon, DOTS);
    EXPECT_EQ(palette->icon, CENTRE);

    // While this key is held, icons already given are replaced too, so "Warm" changes from DOTS to
    // WARM_GOBO.
    key_held[2] = 1;
    EXPECT_TRUE(icons_auto_for_personality(spot));
    EXPECT_EQ(spot->ranges[2].icon, WARM_GOBO);
}
