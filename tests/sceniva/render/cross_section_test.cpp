/*
 * Tests the comparison that decides whether two beams can share one drawn cross section. Two equal
 * beams are made, one of them is changed in a single respect, and sameCrossSection must notice
 * just those changes that alter the shape or pattern across the beam.
 */
#include "sceniva/render/cross_section.h"

#include <functional>
#include <gtest/gtest.h>

#include "sceniva/render/beam_record.h"

TEST(CrossSection, IsUsedAgainOnlyWhenNothingInItDiffers)
{
    ObjectUniformBlock beams(sizeof(BeamBlock), 16), turns(sizeof(CrossSectionBlock), 16);
    const auto makeBeam = [&] {
        BeamRecord beam(beams);
        // Each beam appends its own turn block, so equal beams still hold different block indices.
        // The comparison has to look at what the blocks contain.
        beam.gobos = {{5, turns.append()}};
        beam.prismCount = 1;
        beam.prisms[0] = {{{1, 0, 1, 1}}, 0.5f};
        return beam;
    };
    const auto blockOf = [&](const BeamRecord &beam) -> BeamBlock & {
        return beams.block<BeamBlock>(beam.beamBlock);
    };
    const struct {
        const char *what;
        bool same;
        std::function<void(BeamRecord &)> change;
    } cases[] = {
        {"colour", true, [&](BeamRecord &b) { blockOf(b).colour.setX(1); }},
        {"place", true, [&](BeamRecord &b) { blockOf(b).beamCamera.setX(1); }},
        {"a prism that is out", true, [](BeamRecord &b) { b.prismAngles[1] = 9; }},
        {"gobo", false, [](BeamRecord &b) { b.gobos[0].texture = 6; }},
        {"second gobo", false, [](BeamRecord &b) { b.gobos.push_back(b.gobos[0]); }},
        {"turned gobo", false, [&](BeamRecord &b) { turns.block<float>(b.gobos[0].crossSection) = 1; }},
        {"iris", false, [&](BeamRecord &b) { blockOf(b).beamCamera.setW(0.5f); }},
        {"blade", false, [&](BeamRecord &b) { blockOf(b).frames[3].setY(0.5f); }},
        {"no prism", false, [](BeamRecord &b) { b.prismCount = 0; }},
        {"turned prism", false, [](BeamRecord &b) { b.prismAngles[0] = 9; }},
        {"other prism", false, [](BeamRecord &b) { b.prisms[0].spread = 1; }},
    };
    const BeamRecord first = makeBeam();
    for (const auto &[what, same, change] : cases) {
        // A fresh beam for each case keeps one change from leaking into the next.
        BeamRecord second = makeBeam();
        change(second);
        EXPECT_EQ(sameCrossSection(first, second, beams, turns), same) << what;
    }
}
