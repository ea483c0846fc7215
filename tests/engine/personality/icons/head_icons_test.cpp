/*
 * Patches library heads and checks which icon is derived from their shape, cell count and name,
 * then compares pictures by a 64-bit hash. The hash part fills a cache shared by the whole
 * program, saves it, replaces it from another file and loads it back before searching it.
 */
#include "engine/patch/patching.h"
#include "engine/personality/icons/head_icons.h"
#include "engine/personality/icons/phash_cache.h"
#include "tests/support/shipped_library.h"

using HeadIcons = ShippedLibrary;

TEST_F(HeadIcons, FollowShapeCellsAndNames)
{
    const std::tuple<const char *, const char *, uint32_t> cases[] = {
        {"Generic_Moving Spot_31ch", "Hazer", HEAD_ICON_SPOT},
        {"Generic_Scanner_11ch", "Hazer", 0},
        {"Generic_LED Par_RGB 3ch", "", HEAD_ICON_LED},
        {"Generic_LED Bar_8 cells 26ch", "", HEAD_ICON_BAR_8},
        {"Generic_Fresnel", "Hazer", HEAD_ICON_FRESNEL},
        {"Generic_Dimmer", "Mini Blinder 2", HEAD_ICON_BLINDER_2},
        {"Generic_Dimmer", "4-Lite MOLE", HEAD_ICON_BLINDER_4},
        {"Generic_Dimmer", "Front wash", HEAD_ICON_PAR},
    };
    int start = 1;
    for (const auto &[stem, name, icon] : cases) {
        ASSERT_TRUE(patch_place_head(start, load(stem), start));
        strcpy(head_table[start].name, name);
        EXPECT_EQ(head_auto_icon(start), icon) << stem << ' ' << name;
        // The next head goes 100 channels further on so that none overlap. After the last one,
        // start points at a place with no head, which must give 0.
        start += 100;
    }
    EXPECT_EQ(head_auto_icon(start), 0u);
}

TEST(PerceptualHash, FindsThePicturesThatLookAlike)
{
    const DataDirectory data;
    // Whitens the top rows/8 of a black square. A hash has one bit for each cell of an 8 by 8
    // grid, so 4 rows set the low 32 bits.
    const auto lit_rows = [](int rows, int side) {
        QImage image(side, side, QImage::Format_RGB32);
        image.fill(Qt::black);
        memset(image.bits(), 0xFF, size_t(image.bytesPerLine() * side * rows / 8));
        return image;
    };
    const QString target = data.path("target.png"), file = data.path("new/hashes.txt");
    ASSERT_TRUE(lit_rows(4, 128).save(target));
    const auto best = [&](uint32_t excluded, int maximum, double minimum) {
        std::vector<uint32_t> icons;
        for (const auto &match : pHashCache::findMatches(target, excluded, maximum, minimum))
            icons.push_back(match.icon);
        return icons;
    };
    for (const int rows : {0, 1, 4, 5})
        EXPECT_EQ(pHashCache::hashFor(lit_rows(rows, 64), uint32_t(10 + rows)),
                  (uint64_t(1) << 8 * rows) - 1);
    // Icon 11 was hashed with one lit row, so its stored 0xFF comes back although the target has
    // four.
    EXPECT_EQ(pHashCache::hashForFile(target, 11), 0xFFu); // it is known already
    EXPECT_EQ(pHashCache::hashForFile(file, 20), 0u);
    pHashCache::save(file);

    data.write("other.txt", "7:==:1\n8:==:x\n9\n");
    // Loading replaces the cache, and only the first line is well formed. The missing file after
    // it leaves that one entry alone.
    pHashCache::load(data.path("other.txt"));
    pHashCache::load(data.path("missing.txt"));
    EXPECT_EQ(pHashCache::count(), 1);
    pHashCache::load(file);
    // The target has 32 bits set. Icon 14 differs in none, 15 in 8 and 11 in 24, and the maximum
    // of 3 cuts off icon 10 with 32.
    EXPECT_THAT(best(0, 3, 0), testing::ElementsAre(14, 15, 11));
    // Icon 15 shares 56 of 64 bits, exactly 87.5 percent, so the minimum is inclusive. A maximum
    // of 0 does not cut the list.
    EXPECT_THAT(best(14, 0, 87.5), testing::ElementsAre(15));
}
