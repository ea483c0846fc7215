// The waves that a new data directory starts with.

#include "engine/show/cues/fx.h"
#include "engine/showfile/records/fx_record.h"

#include <QDir>
#include <gtest/gtest.h>

#include "tests/support/patch.h"
#include "tests/support/source_tree.h"

TEST(ShippedWaves, AreReadUnderTheNamesOfTheirFiles)
{
    const EmptyPatch patch;
    for (const char *name : {"circle", "rgb", "cmy", "ramp", "dim chase"}) {
        SCOPED_TRACE(name);
        const QString file = QString("data/user/show/fx/%1.wve").arg(name);
        // The name inside the wave has to match the name of its file, including the space in "dim
        // chase".
        const Wave *wave = show_read_wave_file(source_path(file).toUtf8(), 0);
        ASSERT_TRUE(wave);
        EXPECT_STREQ(wave->name, name);
        EXPECT_EQ(wave->head_count, 1);
        EXPECT_EQ(wave->step_count, 32);
        // Each channel uses the whole range.
        for (int i = 0; i < wave->attribute_count; ++i) {
            // The cells lie channel by channel, so with 32 steps channel 0 has cells 0 to 31 and
            // channel 1 begins at cell 32.
            const uint16_t *values = wave->cells + i * wave->step_count;
            const auto [low, high] = std::minmax_element(values, values + wave->step_count);
            EXPECT_LT(*low, 5);
            EXPECT_GT(*high, 250);
        }
    }
}

TEST(ShippedWaves, AreDescribedWithoutBeingLoaded)
{
    char summary[200];
    // Starts with a value that differs from the expected one, so the check proves that it was
    // written.
    uint32_t options = 1;
    Wave wave = {};
    EXPECT_EQ(fx_file_summary(source_path("data/user/show/fx/circle.wve").toUtf8(), summary, &options, &wave),
              0x9000);
    EXPECT_STREQ(summary, "1 heads 2 channels 32 steps: Pan Tilt ");
    EXPECT_EQ(options, 0x03000007u);
    EXPECT_STREQ(wave.name, "circle");
    // Only the description is filled in. No cells are allocated and the list of waves stays empty.
    EXPECT_EQ(wave.cells, nullptr);
    EXPECT_EQ(wave_list, nullptr);

    EXPECT_EQ(fx_file_summary("/no/such.wve", summary, &options, &wave), 0);
    // The buffer still held the text about the circle, so a failure must clear it.
    EXPECT_STREQ(summary, "");
}
