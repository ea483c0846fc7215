// Prints what a fixture of Sceniva's shows at the moment.
#pragma once

#include <cmath>
#include <cstdio>

#include "sceniva/scene/fixture/moving_head_render_object.h"
#include "sceniva/scene/fixture/multi_tilt_render_object.h"

// Prints the present state of a fixture's render object to a stream that the caller has opened and
// goes on owning. print_state writes pan and tilt where the fixture has them, then one line for
// each lens and each beam, and leaves the end of these lines to print_element. Parts of an element
// that have no effect at the moment are left out, so a plain one gives just intensity, colour and
// angle. Both functions are inline, so that several sources can include them.
inline void print_element(FILE *out, const FixtureElement &element)
{
    const auto hex = [](float part) { return unsigned(std::lround(qBound(0.0f, part, 1.0f) * 255)); };
    fprintf(out, "%3.0f %% #%02x%02x%02x, %.1f degrees", double(element.intensity()) * 100, hex(element.red),
            hex(element.green), hex(element.blue), double(element.beamAngle));
    if (!element.shutterPhase)
        fprintf(out, ", dark");
    for (int slot : {1, 2})
        if (const ElementImage image = element.selectIds(slot); image.id)
            fprintf(out, ", image %x at %.0f", image.id, double(image.angle));
    if (element.prismSlot)
        fprintf(out, ", prism %x at %.0f", unsigned(element.prismSlot), double(element.prismAngle));
    if (element.effectSlot)
        fprintf(out, ", effect %x at %.0f", unsigned(element.effectSlot), double(element.effectAngle));
    if (element.iris < 1)
        fprintf(out, ", iris %.2f", double(element.iris));
    if (element.frost > 0)
        fprintf(out, ", frost %.2f", double(element.frost));
    // Entries 0 to 3 of framing tell how far each blade is in, and 4 to 7 belong to the same
    // blades in the same order. A value of 1 is a blade that is out; 0.5 prints 0.25.
    for (int blade = 0; blade < 4; ++blade)
        if (element.framing[blade].current < 1)
            fprintf(out, ", blade %d in %.2f at %.0f", blade + 1,
                    double(1 - element.framing[blade].current) / 2,
                    double(element.framing[4 + blade].current));
    fprintf(out, "\n");
}

inline void print_state(FILE *out, FixtureRenderObject &fixture)
{
    if (const auto *head = dynamic_cast<MovingHeadRenderObject *>(&fixture))
        fprintf(out, "pan %.1f, tilt %.1f degrees\n", double(head->pan.current), double(head->tilt.current));
    if (const auto *bar = dynamic_cast<MultiTiltRenderObject *>(&fixture))
        fprintf(out, "pan %.1f degrees\n", double(bar->pan.current));
    // A fixture without lenses or beams prints nothing for them.
    for (size_t i = 0; i < fixture.lenses.size(); ++i) {
        const FixtureElement &lens = fixture.lenses[i];
        fprintf(out, "lens %2zu at", i + 1);
        for (const QVector3D &place : lens.cellPositions) {
            const QVector3D inHead = fixture.firstElementOffset + place;
            fprintf(out, " (%.3f, %.3f, %.3f)", double(inHead.x()), double(inHead.y()), double(inHead.z()));
        }
        // The tilt has the same number as the lens, so the bar needs as many tilts as lenses.
        if (const auto *bar = dynamic_cast<MultiTiltRenderObject *>(&fixture))
            fprintf(out, " tilted %.1f", double(bar->tilts[i].tilt.current));
        fprintf(out, ": ");
        print_element(out, lens);
    }
    for (size_t i = 0; i < fixture.beams.size(); ++i) {
        fprintf(out, "beam %2zu: ", i + 1);
        print_element(out, fixture.beams[i]);
    }
}
