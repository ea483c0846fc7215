// A grand piano and a keyboard on its stand.
#pragma once

#include "tools/generate/sceniva/model_art/model_maker.h"

// Along x from 0, the front at z = 0, the tops at y = 0. Seven white keys and five black ones an octave.
inline void keys(ModelMaker &maker, double width, double depth, int octaves)
{
    const double white = width / (7 * octaves);
    maker.part();
    for (int i = 0; i < 7 * octaves; ++i)
        maker << block(i * white + 0.0008, -0.012, -depth, white - 0.0016, 0.012, depth);
    maker.part();
    for (int i = 0; i < 7 * octaves; ++i)
        if (i % 7 != 2 && i % 7 != 6)
            maker << block((i + 0.68) * white, 0, -depth, 0.64 * white, 0.011, 0.62 * depth);
}

// As on a stage: the pianist sits on the left and looks to the right, the lid opens to the audience. In the
// plan the straight side runs along x at the back, y is towards the audience.
inline Contour piano_outline(double inset)
{
    const auto side = [inset](double x, double y) {
        return QPointF(x + (x < 0.5 ? inset : -inset), y + (y < 0.4 ? inset : -inset));
    };
    Contour outline{side(0, 0), side(0, 1.50), side(0.55, 1.50)};
    // The bent side swings in from the treble and round the tail.
    const Contour bends{side(0.55, 1.50), side(0.85, 1.46), side(1.10, 1.30), side(1.35, 1.07),
                        side(1.62, 0.93), side(1.95, 0.86), side(2.25, 0.74), side(2.42, 0.50),
                        side(2.42, 0.25), side(2.28, 0.05), side(2.05, 0)};
    for (int i = 1; i + 1 < bends.size(); ++i) {
        const QPointF a = bends[i - 1], b = bends[i], c = bends[i + 1],
                      d = bends[std::min(i + 2, bends.size() - 1)];
        if (i == 1)
            outline << b;
        for (int step = 1; step <= 3; ++step) {
            const double t = step / 3.0, t2 = t * t, t3 = t2 * t;
            outline << b + (c - a) * 0.5 * (t3 - 2 * t2 + t) + (c - b) * (3 * t2 - 2 * t3) +
                           (d - b) * 0.5 * (t3 - t2);
        }
    }
    return outline;
}

inline ModelMaker grand_piano()
{
    // Plates lie on their back: y of the outline goes to +z.
    const QMatrix4x4 flat = turn(90, 1, 0, 0);
    constexpr double below = 0.62, rim = 0.33, front = 0.34; // the keys take the front
    const auto lying = [&](const Contour &outline, double top, double thickness) {
        return at(0, top, 0) * flat * plate(outline, thickness);
    };

    ModelMaker piano;
    const Contour outer = piano_outline(0);
    Contour body = outer;
    body[0].rx() = body[1].rx() = front;
    Contour inner = piano_outline(0.035);
    inner[0].rx() = inner[1].rx() = front + 0.06;
    piano.part() << lying(with_hole(body, inner), below + rim, rim - 0.12);
    piano.part() << lying(body, below + 0.12, 0.12);
    Contour frame = piano_outline(0.05); // the iron frame with the strings
    frame[0].rx() = frame[1].rx() = front + 0.09;
    piano.part() << lying(frame, below + 0.17, 0.04);
    for (int i = 0; i < 5; ++i)
        piano.part() << rod(vec(front + 0.16, below + 0.205, 0.14 + 0.30 * i),
                            vec(2.20 - 0.37 * i + 0.03 * i * i, below + 0.205, 0.12 + 0.20 * i), 0.012, 8);

    // The keyboard between its cheeks.
    piano.part() << block(0, below - 0.02, 0, front + 0.01, 0.10, 1.50);
    for (double z : {0.0, 1.41})
        piano << block(0.02, below, z, front, 0.23, 0.09);
    piano.part() << block(front - 0.08, below, 0.09, 0.09, 0.28, 1.32);
    ModelMaker row;
    keys(row, 1.23, 0.15, 7);
    piano.add(row, at(0.07, below + 0.105, 0.135) * turn(-90, 0, 1, 0));
    piano.part() << at(front + 0.17, below + rim, 0.42) * turn(18, 0, 0, 1) * turn(90, 0, 1, 0) *
                        at(-0.66, 0, 0) * plate(rounded(0.70, 0.24, 0.03), 0.012); // music desk

    // The lid, hinged at the back, on its stick.
    Contour lid = piano_outline(-0.012);
    lid[0].rx() = lid[1].rx() = front + 0.26;
    const QMatrix4x4 hinge = at(0, below + rim + 0.012, 0) * turn(-42, 1, 0, 0);
    piano.part() << hinge * flat * plate(lid, 0.018);
    piano.part() << hinge * at(0, 0.012, 0) *
                        block(front - 0.02, 0.008, -0.01, 0.27, 0.018, 1.51); // its front part, folded back
    piano.part() << rod(vec(0.98, below + 0.28, 1.30), hinge.map(vec(0.92, -0.01, 1.20)), 0.013, 8);

    for (const QPointF &leg : {QPointF(0.30, 0.16), QPointF(0.30, 1.34), QPointF(2.02, 0.42)}) {
        piano.part() << at(leg.x(), 0, leg.y()) * at(0, 0.06, 0) *
                            lathe({{0.030, 0},
                                   {0.034, 0.03},
                                   {0.045, 0.30},
                                   {0.062, 0.44},
                                   {0.070, 0.46},
                                   {0.070, below - 0.04}},
                                  12);
        piano << at(leg.x(), 0.032, leg.y() - 0.012) * turn(90, 1, 0, 0) * cylinder(0.032, 0.024, 12);
    }
    piano.part() << rod(vec(0.40, below, 0.68), vec(0.42, 0.12, 0.69), 0.012, 8)
                 << rod(vec(0.40, below, 0.82), vec(0.42, 0.12, 0.81), 0.012, 8);
    piano << block(0.36, 0.09, 0.66, 0.12, 0.07, 0.18);
    for (double z : {0.69, 0.75, 0.81})
        piano << block(0.27, 0.085, z - 0.012, 0.10, 0.010, 0.024);
    return piano;
}

// The player stands behind it and looks to the audience.
inline ModelMaker keyboard()
{
    constexpr double width = 1.32, depth = 0.30, high = 0.88;
    ModelMaker maker;
    for (double z : {-0.11, 0.11}) { // crossed legs
        const int way = z < 0 ? 1 : -1;
        maker.part();
        maker << rod(vec(-way * 0.38, 0.03, z), vec(way * 0.34, high - 0.01, z), 0.017, 8);
    }
    for (int side : {-1, 1}) {
        maker.part() << tube(
            {{vec(side * 0.38, 0.018, -0.23), 0.018}, {vec(side * 0.38, 0.018, 0.23), 0.018}}, 8, {0, 1, 0},
            true);
        maker << tube(
            {{vec(side * 0.34, high - 0.014, -0.18), 0.014}, {vec(side * 0.34, high - 0.014, 0.18), 0.014}},
            8, {0, 1, 0}, true);
    }
    maker.part() << at(0, 0.45, -0.13) * turn(0, 0, 1, 0) * turn(90, 1, 0, 0) * at(0, 0, -0.13) *
                        cylinder(0.035, 0.26, 12);

    const double keyDepth = 0.15;
    maker.part() << block(-width / 2, high, -depth / 2, width, 0.055, depth);
    maker.part() << block(-width / 2, high + 0.054, -depth / 2 + keyDepth + 0.02, width, 0.050,
                          depth - keyDepth - 0.02); // panel
    for (int side : {-1, 1})
        maker << box(vec(side * (width / 2 - 0.03), high + 0.054, -depth / 2 + 0.085), 0.06, 0.035, 0.17);
    ModelMaker row;
    keys(row, width - 0.14, keyDepth, 7);
    maker.add(row, at(width / 2 - 0.07, high + 0.075, -depth / 2 + 0.005) * turn(180, 0, 1, 0));
    maker.part() << at(0, high + 0.103, 0.08) * box({}, 0.20, 0.004, 0.07); // display
    for (int i = 0; i < 6; ++i) {
        maker.part() << at(-0.50 + 0.055 * i, high + 0.103, 0.08) * cylinder(0.011, 0.014, 10);
        maker.part() << at(0.22 + 0.055 * i, high + 0.103, 0.08) * box({}, 0.035, 0.006, 0.018);
    }
    return maker;
}
