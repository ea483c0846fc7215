// Microphones, an amplifier, a lectern, a lighting console, a turntable and a camera.
#pragma once

#include "tools/generate/sceniva/model_art/model_maker.h"

// ---- Microphones: the singer stands behind them and looks to +z ----------------------------------------

// From the clip to the basket, along y.
inline Solid hand_microphone()
{
    // The pairs are a radius and a height along y, from the tail at -0.125 to the tip at 0.096.
    // The last radius is almost zero and closes the tip.
    return lathe({{0.009, -0.125},
                  {0.012, -0.120},
                  {0.013, -0.04},
                  {0.018, 0.030},
                  {0.021, 0.036},
                  {0.024, 0.045},
                  {0.026, 0.060},
                  {0.026, 0.070},
                  {0.022, 0.084},
                  {0.012, 0.094},
                  {0.0001, 0.096}},
                 14);
}

// Puts the microphone's origin at end and its tip towards direction, which may have any length but
// zero. The clip's middle is 0.045 behind end, so callers place end ahead of the stand's tip.
inline void microphone_in_clip(ModelMaker &maker, const QVector3D &end, const QVector3D &direction)
{
    const QMatrix4x4 place = at(end) * aim(direction.normalized());
    maker.part() << place * hand_microphone();
    maker << place * at(0, -0.045, 0) *
                 lathe({{0.014, -0.02}, {0.018, -0.02}, {0.018, 0.02}, {0.014, 0.02}}, 12);
}

inline ModelMaker straight_microphone()
{
    ModelMaker maker;
    maker.part() << lathe(
        {{0.125, 0}, {0.130, 0.006}, {0.126, 0.016}, {0.060, 0.030}, {0.022, 0.040}, {0.018, 0.055}}, 28);
    maker.part() << at(0, 0.05, 0) * cylinder(0.0125, 0.82, 10);
    // The lower tube ends at 0.87 and the thin one starts at 0.88. This collar, from 0.84 to 0.90,
    // covers the break and has to move with them.
    maker << at(0, 0.84, 0) * lathe({{0.013, 0}, {0.019, 0.006}, {0.019, 0.050}, {0.013, 0.060}}, 12);
    maker << at(0, 0.88, 0) * cylinder(0.008, 0.50, 10);
    maker << rod(vec(0, 1.375, 0), vec(0, 1.405, -0.012), 0.010, 8);
    microphone_in_clip(maker, vec(0, 1.435, -0.040), {0, 0.62f, -1});
    return maker;
}

inline ModelMaker boom_microphone()
{
    ModelMaker maker;
    constexpr double top = 0.72;
    maker.part();
    for (int leg = 0; leg < 3; ++leg) {
        // 0, 120 and 240 degrees put the feet at (0, 0.30), (0.26, -0.15) and (-0.26, -0.15) in x
        // and z. The arm leans to -z, between the last two.
        const double angle = (120 * leg) * pi / 180;
        const QVector3D foot = vec(0.30 * std::sin(angle), 0.010, 0.30 * std::cos(angle));
        maker << rod(vec(0, 0.12, 0), foot, 0.009, 8);
        maker << at(foot) * ball(vec(0.017, 0.010, 0.017), 8);
    }
    maker << at(0, 0.085, 0) * cylinder(0.020, 0.06, 12);
    maker.part() << at(0, 0.10, 0) * cylinder(0.0125, 0.36, 10) << at(0, 0.44, 0) * cylinder(0.018, 0.05, 12)
                 << at(0, 0.47, 0) * cylinder(0.009, top - 0.47, 10);
    maker.part() << at(-0.022, top, 0) * turn(-90, 0, 0, 1) * cylinder(0.020, 0.044, 12);
    // A unit vector, so the factors below are lengths from the joint: 0.56 towards the singer,
    // 0.24 the other way.
    const QVector3D arm = vec(0, 0.34, -1).normalized(), end = vec(0, top, 0) + arm * 0.56f;
    maker.part() << rod(vec(0, top, 0) - arm * 0.24f, end, 0.007, 8);
    maker << rod(vec(0, top, 0) - arm * 0.29f, vec(0, top, 0) - arm * 0.20f, 0.017, 10); // counterweight
    // The offset makes up for the clip, which sits behind the microphone's origin: its middle
    // comes to about z -0.532, over the arm's end at -0.530.
    microphone_in_clip(maker, end + vec(0, 0.006, -0.045), {0, -0.25f, -1});
    return maker;
}

// ---- Things with panels --------------------------------------------------------------------------------

inline void knobs(ModelMaker &maker, const QMatrix4x4 &place, int count, double step, double radius,
                  double height)
{
    // The row runs along the x of place and the knobs rise along its y, so for an upright panel
    // the caller turns place by 90 degrees about x.
    for (int i = 0; i < count; ++i)
        maker.part() << place * at(i * step, 0, 0) *
                            lathe({{radius, 0}, {radius, 0.7 * height}, {0.8 * radius, height}}, 10);
}

// A case whose front is set back by `recess`.
inline void cabinet(ModelMaker &maker, const QVector3D &place, double width, double height, double depth,
                    double recess)
{
    // The given place is the middle of the underside, also in depth: the front edge is at z +
    // depth / 2 and the panel lies recess behind it. Callers work this out again for what they put
    // on the panel.
    const QMatrix4x4 middle = at(place + vec(0, height / 2, -depth / 2));
    const Contour outline = rounded(width, height, 0.022);
    maker.part() << middle * plate(outline, depth - recess);
    maker << middle * at(0, 0, depth - recess) *
                 plate(with_hole(outline, rounded(width - 0.05, height - 0.05, 0.008, 1)), recess);
}

inline Solid speaker(double radius)
{
    // Along y: the surround, the cone and the cap in its middle.
    return lathe({{radius, -0.36 * radius},
                  {radius, 0},
                  {0.93 * radius, 0.004},
                  {0.86 * radius, -0.004},
                  {0.34 * radius, -0.32 * radius},
                  {0.28 * radius, -0.24 * radius},
                  {0.16 * radius, -0.17 * radius},
                  {0.0001, -0.15 * radius}},
                 24);
}

inline ModelMaker guitar_amp()
{
    constexpr double width = 0.70, depth = 0.34, cabinetHeight = 0.555, headHeight = 0.215;
    ModelMaker maker;
    for (double x : {-0.29, 0.29})
        for (double z : {-0.12, 0.12})
            maker.part() << at(x, 0, z) * cylinder(0.020, 0.02, 10);
    constexpr double recess = 0.045;
    cabinet(maker, vec(0, 0.02, 0), width, cabinetHeight, depth, recess);
    // Height is the tight side: from the middle the speakers reach 0.128 + 0.122 = 0.25, and half
    // of the opening is 0.2525. Larger ones would cut into the rim.
    for (double x : {-0.160, 0.160})
        for (double y : {0.020 + cabinetHeight / 2 - 0.128, 0.020 + cabinetHeight / 2 + 0.128})
            maker.part() << at(x, y, depth / 2 - 0.012) * turn(90, 1, 0, 0) * speaker(0.122);

    const double base = 0.02 + cabinetHeight + 0.006;
    cabinet(maker, vec(0, base, -0.03), 0.66, headHeight, 0.25, 0.02);
    // The head's panel, at z 0.075: its place, half its depth and its recess. The numbers repeat
    // the call above and must change with it.
    const double face = -0.03 + 0.125 - 0.02;
    maker.part() << at(0, base + 0.070, face) * plate(rounded(0.58, 0.055, 0.004, 1), 0.010);
    knobs(maker, at(-0.20, base + 0.070, face + 0.010) * turn(90, 1, 0, 0), 8, 0.052, 0.014, 0.018);
    maker.part() << at(0, base + 0.145, face) * plate(rounded(0.22, 0.045, 0.010), 0.008); // badge
    maker.part() << tube(bent({{vec(-0.12, base + headHeight - 0.003, -0.03), 0.016, 0.006},
                               {vec(-0.09, base + headHeight + 0.020, -0.03), 0.016, 0.006},
                               {vec(0.09, base + headHeight + 0.020, -0.03), 0.016, 0.006},
                               {vec(0.12, base + headHeight - 0.003, -0.03), 0.016, 0.006}},
                              3),
                         8, {0, 0, 1});
    return maker;
}

// The speaker stands behind it and looks to the audience.
inline ModelMaker lectern()
{
    ModelMaker maker;
    // A plate thickens to +z. The turn lays it flat and makes that downwards, so it is placed by
    // its upper face at 0.045 and ends at the floor.
    maker.part() << at(0, 0.045, 0) * turn(90, 1, 0, 0) * plate(rounded(0.58, 0.46, 0.03), 0.045);
    // A tapered column with a panel in front.
    maker.part() << loft({{vec(0, 0.045, -0.01), vec(0.20, 0, 0), vec(0, 0, -0.13), 12},
                          {vec(0, 0.98, -0.01), vec(0.25, 0, 0), vec(0, 0, -0.17), 12}},
                         24);
    // The tilt follows the column, whose front goes from z 0.12 to 0.16: over its height of 0.80
    // the panel comes forward by 0.035 and stays just ahead of it.
    maker.part() << at(0, 0.10, 0.125) * turn(2.5, 1, 0, 0) *
                        plate({{-0.165, 0}, {0.165, 0}, {0.205, 0.80}, {-0.205, 0.80}}, 0.020);
    maker.part() << at(0, 0.62, 0.166) * turn(90, 1, 0, 0) *
                        lathe({{0.075, 0}, {0.075, 0.010}, {0.066, 0.014}}, 28); // where a sign goes
    // The desk, low towards the speaker, with a ledge that holds the paper.
    const QMatrix4x4 desk = at(0, 1.035, 0) * turn(-17, 1, 0, 0);
    maker.part() << desk * turn(90, 1, 0, 0) * at(0, 0, -0.012) * plate(rounded(0.66, 0.50, 0.02), 0.030);
    maker.part() << desk * block(-0.30, 0.010, -0.245, 0.60, 0.025, 0.016);
    maker.part() << desk * block(-0.115, 0.012, -0.215, 0.105, 0.004, 0.30)
                 << desk * block(0.005, 0.012, -0.215, 0.105, 0.004, 0.30); // papers
    for (int side : {-1, 1}) {
        // The foot follows the sloping desk, but the neck is built on it in upright coordinates.
        // For side 1 it goes from about (0.24, 1.100, 0.179) to (0.17, 1.275, 0.009), inwards and
        // towards the speaker.
        const QVector3D foot = desk.map(vec(side * 0.24, 0.010, 0.19));
        const QVector3D end = foot + vec(-side * 0.07, 0.175, -0.17);
        maker.part() << tube(bent({{foot, 0.006},
                                   {foot + vec(0, 0.13, 0.005), 0.0055},
                                   {foot + vec(-side * 0.03, 0.185, -0.07), 0.0055},
                                   {end, 0.0055}},
                                  4),
                             8);
        maker << tube({{end, 0.010}, {end + vec(-side * 0.012, -0.012, -0.050), 0.011}}, 10, {1, 0, 0}, true);
        maker << at(foot) * cylinder(0.016, 0.012, 12);
    }
    return maker;
}

// The operator sits at +z.
inline ModelMaker lighting_console()
{
    constexpr double width = 0.92;
    ModelMaker maker;
    // Its side: a flat wrist rest, the sloping desk and the raised back with the screens.
    const Contour side{{0.31, 0},       {0.31, 0.050},   {0.255, 0.062},  {-0.11, 0.118},
                       {-0.225, 0.295}, {-0.265, 0.300}, {-0.285, 0.245}, {-0.285, 0}};
    // The outline's x becomes z. The turn sends the thickness to -x, so the plate is first pushed
    // by from - to; then it fills x between the two, such as 0.44 to 0.46. The first value has to
    // be the smaller.
    const auto across = [&](const Contour &outline, double from, double to) {
        return at(from, 0, 0) * turn(-90, 0, 1, 0) * at(0, 0, from - to) * plate(outline, to - from);
    };
    // The body ends 0.018 from either side and the cheeks are 0.020 thick, so they overlap and
    // leave no gap.
    maker.part() << across(side, -width / 2 + 0.018, width / 2 - 0.018);
    const Contour cheek{{0.32, 0},       {0.32, 0.062},  {0.255, 0.078}, {-0.105, 0.132},
                        {-0.222, 0.308}, {-0.27, 0.312}, {-0.295, 0.25}, {-0.295, 0}};
    maker.part() << across(cheek, -width / 2, -width / 2 + 0.020);
    maker.part() << across(cheek, width / 2 - 0.020, width / 2);

    // On the desk: x across, y out of it, z from its back edge to the front.
    const QMatrix4x4 desk = at(0, 0.118, -0.11) * turn(8.7, 1, 0, 0);
    // The desk's frame starts at the outline's corner (-0.11, 0.118) and is turned by the slope
    // down to (0.255, 0.062): 0.056 over 0.365 is 8.7 degrees. It must change with that outline,
    // or the keys sink in or float.
    for (int i = 0; i < 10; ++i) { // playbacks: a fader and two keys each
        const double x = -0.405 + 0.044 * i;
        maker.part() << desk * block(x - 0.003, -0.002, 0.19, 0.006, 0.004, 0.110);
        // The remainder gives 0, 3, 2, 1 and so on, so the faders stand at different levels but
        // the same in each run. The furthest cap ends at 0.287, before the slot does at 0.300.
        maker.part() << desk * block(x - 0.011, 0.001, 0.215 + 0.018 * ((i * 7) % 4), 0.022, 0.014, 0.018);
        for (double z : {0.135, 0.160, 0.312})
            maker.part() << desk * block(x - 0.013, -0.002, z, 0.026, 0.008, 0.016);
    }
    for (int row = 0; row < 5; ++row) // the keypad
        for (int column = 0; column < 6; ++column)
            maker.part() << desk * block(0.085 + 0.030 * column, -0.002, 0.170 + 0.030 * row, 0.022, 0.008,
                                         0.022);
    for (int i = 0; i < 8; ++i)
        maker.part() << desk * block(-0.415 + 0.055 * i, -0.002, 0.025, 0.045, 0.006, 0.022);
    knobs(maker, desk * at(0.085, -0.001, 0.085), 5, 0.068, 0.021, 0.026);
    maker.part() << desk * at(0.345, -0.004, 0.235) * ball(vec(0.034, 0.026, 0.034), 14); // trackball
    maker << desk * at(0.345, -0.002, 0.235) *
                 lathe({{0.046, 0}, {0.046, 0.006}, {0.036, 0.006}, {0.036, 0}}, 20);

    // The screens lean on the back, looking at the operator.
    const QMatrix4x4 screens = at(0, 0.206, -0.1675) * turn(-33, 1, 0, 0);
    // Their frame sits halfway up the outline's slope from (-0.11, 0.118) to (-0.225, 0.295) and
    // leans as it does: 0.115 over 0.177 is 33 degrees. The plates are just borders, 0.015 wide,
    // around the body behind them.
    for (double x : {-0.225, 0.225}) {
        maker.part() << screens * at(x, 0.004, 0) *
                            plate(with_hole(rounded(0.415, 0.186, 0.010), rounded(0.385, 0.156, 0.003, 1)),
                                  0.012);
    }
    return maker;
}

// Flat, as built into a table. The player stands behind it.
inline ModelMaker turntable()
{
    ModelMaker maker;
    constexpr double top = 0.026;
    for (double x : {-0.18, 0.18})
        for (double z : {-0.13, 0.13})
            maker.part() << at(x, 0, z) * cylinder(0.022, 0.008, 12);
    maker.part() << at(0, top, 0) * turn(90, 1, 0, 0) * plate(rounded(0.45, 0.35, 0.015), top - 0.006);
    // Seen by the player the platter is on the left.
    const QMatrix4x4 platter = at(0.048, top - 0.001, 0.0);
    maker.part() << platter * lathe({{0.164, 0}, {0.166, 0.003}, {0.166, 0.009}, {0.162, 0.011}}, 48);
    // Record, label and spindle each start 0.0005 below the top of what carries them: the platter
    // ends at 0.011, the record starts at 0.0105. So no two of these faces share a plane and
    // flicker.
    maker.part() << platter * at(0, 0.0105, 0) *
                        lathe({{0.151, 0}, {0.151, 0.002}, {0.149, 0.0025}}, 48); // the record
    maker.part() << platter * at(0, 0.0125, 0) * lathe({{0.050, 0}, {0.050, 0.001}}, 28);
    maker << platter * at(0, 0.0130, 0) * cylinder(0.0035, 0.008, 8);
    // The arm on its bearing, with its weight and the head over the record.
    const QVector3D bearing = vec(-0.168, top, 0.105);
    maker.part() << at(bearing) * lathe({{0.038, 0}, {0.038, 0.006}, {0.030, 0.008}}, 24)
                 << at(bearing + vec(0, 0.006, 0)) * cylinder(0.013, 0.014, 14);
    const QVector3D pivot = bearing + vec(0, 0.0165, 0);
    // The first point lies behind the pivot, inside the weight. The first two points move with the
    // pivot; the others are fixed in x and z and take just their height from it.
    maker.part() << tube(bent({{pivot + vec(-0.004, 0, 0.048), 0.0035},
                               {pivot, 0.0035},
                               {vec(-0.160, pivot.y(), -0.02), 0.0035},
                               {vec(-0.138, pivot.y(), -0.075), 0.0035},
                               {vec(-0.092, pivot.y() - 0.001, -0.100), 0.0035}},
                              4),
                         8);
    maker << rod(pivot + vec(-0.002, 0, 0.025), pivot + vec(-0.004, 0, 0.052), 0.0115, 12);
    // The turn follows the arm's last stretch, 0.046 in x and -0.025 in z, which is about 28
    // degrees.
    maker << at(-0.083, pivot.y() - 0.004, -0.104) * turn(28, 0, 1, 0) *
                 box(vec(0, -0.004, 0), 0.032, 0.008, 0.016);
    // Pitch fader, start key and lamp.
    maker.part() << block(-0.205, top - 0.001, -0.155, 0.034, 0.002, 0.125);
    maker.part() << block(-0.203, top, -0.100, 0.030, 0.010, 0.012);
    maker.part() << block(0.165, top - 0.001, -0.160, 0.045, 0.005, 0.030);
    for (double x : {0.135, 0.112})
        maker.part() << block(x, top - 0.001, -0.162, 0.016, 0.003, 0.010);
    maker.part() << at(0.190, top - 0.001, -0.108) * cylinder(0.013, 0.012, 14);
    return maker;
}

// It films to -z, from the middle of its underside. Since only the outsides of faces are drawn, it doesn't
// see its own body and lens, as long as these are one solid that never widens much to the front.
inline ModelMaker camera()
{
    ModelMaker maker;
    const auto slice = [](double z, double wide, double high) {
        return Ring{vec(0, high / 2, z), vec(wide / 2, 0, 0), vec(0, high / 2, 0), 8};
    };
    const auto glass = [](double z, double radius) {
        return Ring{vec(0, 0.10, z), vec(radius, 0, 0), vec(0, radius, 0)};
    };
    // The rings go from the back to the front. Neighbours at nearly the same z make steps: the
    // shoulder at -0.08 and the flat face at -0.33, where the box gives way to the round glass.
    // Between these two each side widens by just 0.02 over 0.249.
    maker.part() << loft({slice(0.30, 0.15, 0.19), slice(0.285, 0.17, 0.21), slice(-0.08, 0.17, 0.21),
                          slice(-0.081, 0.145, 0.185), slice(-0.33, 0.185, 0.20), glass(-0.330, 0.084),
                          glass(-0.338, 0.082), glass(-0.338, 0.074), glass(-0.348, 0.050),
                          glass(-0.354, 0.020)},
                         24);
    // Handle, viewfinder and the lamp that tells it is on.
    maker.part() << tube(bent({{vec(0, 0.20, -0.02), 0.014, 0.010},
                               {vec(0, 0.265, 0.0), 0.014, 0.010},
                               {vec(0, 0.275, 0.14), 0.014, 0.010},
                               {vec(0, 0.20, 0.19), 0.014, 0.010}},
                              4),
                         10);
    maker.part() << at(0, 0.285, 0.16) * turn(12, 1, 0, 0) * box({}, 0.17, 0.115, 0.10);
    // The shift by 0.055 is applied inside the turn, so it follows the viewfinder's tilt. It is
    // needed because a plate is centred on its outline while the box stands on its base.
    maker << at(0, 0.290, 0.205) * turn(12, 1, 0, 0) * at(0, 0.055, 0) *
                 plate(with_hole(rounded(0.17, 0.115, 0.006, 1), rounded(0.14, 0.088, 0.004, 1)), 0.045);
    maker.part() << box(vec(0, 0.40, 0.13), 0.05, 0.022, 0.030);
    // Pan bars for the operator.
    for (int side : {-1, 1}) {
        // The factor side mirrors the bar. It begins at x 0.075, inside the body, which is 0.085
        // wide to either side, so no gap shows.
        maker.part() << tube(bent({{vec(side * 0.075, 0.06, 0.18), 0.010},
                                   {vec(side * 0.16, 0.05, 0.26), 0.010},
                                   {vec(side * 0.19, 0.02, 0.44), 0.010}},
                                  3),
                             8);
        maker << tube({{vec(side * 0.187, 0.032, 0.37), 0.016}, {vec(side * 0.19, 0.018, 0.45), 0.016}}, 10,
                      {1, 0, 0}, true);
    }
    return maker;
}
