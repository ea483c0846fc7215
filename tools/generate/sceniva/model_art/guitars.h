// Guitars and what they stand on. They lie in the plane of x and y, the neck upwards, and look to +z.
#pragma once

#include "tools/generate/sceniva/model_art/model_maker.h"

// The right half of a body, from the bottom up, becomes the whole.
inline Contour mirrored(const Contour &half)
{
    // The copy keeps the right side going up; the loop adds the left side going down, so the
    // points run once round the body. Points on the axis are not repeated: the 12 points of the
    // acoustic body, two of them at x = 0, give 12 + 10 = 22.
    Contour whole = half;
    for (int i = half.size() - 1; i >= 0; --i)
        if (half[i].x() > 1e-6)
            whole << QPointF(-half[i].x(), half[i].y());
    return whole;
}

// The sign of x chooses the side: from x = -0.036 the shaft runs to -0.0552 and the knob sits at
// -0.068. No part() is called here, so the whole row falls into the part that is current in
// `maker`.
inline void tuners(ModelMaker &maker, double firstY, double step, double x, int count, double z)
{
    for (int i = 0; i < count; ++i) {
        const double y = firstY + i * step, out = std::copysign(0.032, x);
        maker << rod(vec(x, y, z), vec(x + out * 0.6, y, z), 0.004, 6);
        maker << at(x + out, y, z) * ball(vec(0.010, 0.008, 0.005), 8);
    }
}

// 1 m long; the middle of the body is the origin, its face at z = 0.05.
inline ModelMaker acoustic_guitar()
{
    const Contour body = curved(mirrored({{0, -0.245},
                                          {0.100, -0.236},
                                          {0.172, -0.190},
                                          {0.198, -0.110},
                                          {0.176, -0.035},
                                          {0.133, 0.025},
                                          {0.121, 0.070},
                                          {0.137, 0.125},
                                          {0.146, 0.170},
                                          {0.123, 0.218},
                                          {0.065, 0.240},
                                          {0, 0.243}}),
                                3);
    ModelMaker guitar;
    // The back runs from z = -0.05 to 0.025, the top from there to 0.05. The hole is cut into the
    // top alone, so the back shows through it. Both are one part, so the plot draws no line
    // between them.
    guitar.part() << at(0, 0, -0.05) * plate(body, 0.075);
    guitar << at(0, 0, 0.025) * plate(with_hole(body, circle({0, 0.085}, 0.052)), 0.025);
    // Starts 1 mm inside the top and ends 2 mm above it. The inner radius of 0.054 leaves the hole
    // of 0.052 free.
    guitar.part() << at(0, 0, 0.049) *
                         plate(with_hole(circle({0, 0.085}, 0.066), circle({0, 0.085}, 0.054)), 0.003);
    guitar.part() << at(0, -0.105, 0.05) * plate(rounded(0.17, 0.032, 0.008), 0.010);
    // Reaches down past the upper rim of the hole, which is at y = 0.085 + 0.052 = 0.137, and
    // covers the ring there: its front is at z = 0.058, that of the ring at 0.052.
    guitar.part() << at(0, 0, 0.05) *
                         plate({{-0.028, 0.125}, {0.028, 0.125}, {0.022, 0.595}, {-0.022, 0.595}},
                               0.008); // fretboard
    guitar << tube({{vec(0, 0.20, 0.040), 0.028, 0.026},
                    {vec(0, 0.26, 0.046), 0.026, 0.016},
                    {vec(0, 0.60, 0.048), 0.022, 0.014}},
                   10);
    // Read from the right: the head is tipped back by 12 degrees about its lower edge, then moved
    // to the end of the neck. The matrix is kept because the pegs need the same place.
    const QMatrix4x4 head = at(0, 0.59, 0.045) * turn(-12, 1, 0, 0);
    guitar.part() << head * plate({{-0.022, 0},
                                   {0.022, 0},
                                   {0.034, 0.025},
                                   {0.037, 0.165},
                                   {0.012, 0.175},
                                   {-0.012, 0.175},
                                   {-0.037, 0.165},
                                   {-0.034, 0.025}},
                                  0.014);
    // Built in the head's own coordinates, three a side at y = 0.05, 0.095 and 0.14; add() then
    // tips them with the head and gives them a new part number.
    ModelMaker pegs;
    for (double x : {-0.036, 0.036})
        tuners(pegs, 0.05, 0.045, x, 3, 0.006);
    guitar.add(pegs, head);
    return guitar;
}

// 1.15 m long.
inline ModelMaker bass_guitar()
{
    // Not mirrored, as the horns differ: the right one goes up to y = 0.165, the left one to
    // 0.235.
    const Contour body = curved({{0.00, -0.205},
                                 {0.085, -0.205},
                                 {0.150, -0.170},
                                 {0.165, -0.100},
                                 {0.140, -0.020},
                                 {0.142, 0.060},
                                 {0.155, 0.135},
                                 {0.120, 0.165},
                                 {0.080, 0.120},
                                 {0.045, 0.095},
                                 {-0.045, 0.110},
                                 {-0.085, 0.165},
                                 {-0.125, 0.235},
                                 {-0.165, 0.215},
                                 {-0.155, 0.110},
                                 {-0.135, 0.020},
                                 {-0.155, -0.060},
                                 {-0.160, -0.130},
                                 {-0.110, -0.195}},
                                3);
    ModelMaker bass;
    // Centred on z = 0, so the front is at 0.022, where the pieces on it start; the scratch plate
    // begins 1 mm deeper.
    bass.part() << at(0, 0, -0.022) * plate(body, 0.044);
    bass.part() << at(0.055, -0.01, 0.021) * plate(curved({{-0.02, 0.11},
                                                           {0.05, 0.07},
                                                           {0.075, 0.01},
                                                           {0.06, -0.10},
                                                           {0.03, -0.13},
                                                           {0.00, -0.06}},
                                                          3),
                                                   0.004);                            // scratch plate
    bass.part() << at(0, -0.135, 0.022) * plate(rounded(0.075, 0.055, 0.006), 0.014); // bridge
    for (double y : {-0.055, 0.030})
        bass.part() << at(0, y, 0.022) * plate(rounded(0.090, 0.032, 0.008), 0.012);
    // Each knob is a part of its own. The turn brings the cylinder's axis from y to z; the centres
    // are (0.095, -0.075), (0.107, -0.110) and (0.119, -0.145).
    for (int i = 0; i < 3; ++i)
        bass.part() << at(0.095 + 0.012 * i, -0.075 - 0.035 * i, 0.022) * turn(90, 1, 0, 0) *
                           cylinder(0.011, 0.018, 10);
    bass.part() << at(0, 0, 0.022) *
                       plate({{-0.031, 0.075}, {0.031, 0.075}, {0.021, 0.745}, {-0.021, 0.745}}, 0.010);
    bass << tube({{vec(0, 0.06, 0.010), 0.030, 0.016},
                  {vec(0, 0.16, 0.016), 0.029, 0.015},
                  {vec(0, 0.75, 0.018), 0.021, 0.012}},
                 10);
    const QMatrix4x4 head = at(0, 0.74, 0.010) * turn(-6, 1, 0, 0);
    bass.part() << head * plate(curved({{0.021, 0},
                                        {0.030, 0.04},
                                        {0.034, 0.12},
                                        {0.030, 0.19},
                                        {0.000, 0.215},
                                        {-0.035, 0.195},
                                        {-0.040, 0.13},
                                        {-0.032, 0.05},
                                        {-0.021, 0}},
                                       2),
                                0.014);
    ModelMaker pegs;
    // All four are on the left, as x is negative, at y = 0.045, 0.09, 0.135 and 0.18 along the
    // head.
    tuners(pegs, 0.045, 0.045, -0.036, 4, 0.006);
    bass.add(pegs, head);
    return bass;
}
