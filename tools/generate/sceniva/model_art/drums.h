// A drum kit. The drummer sits behind it and looks to +z.
#pragma once

#include "tools/generate/sceniva/model_art/model_maker.h"

// Standing on the origin, with hoops, heads and lugs.
inline ModelMaker drum(double radius, double depth, int lugs)
{
    // The hoops reach from 0 to `depth`, so a caller places the drum by its lower end, and stand
    // out 0.010 beyond `radius`.
    constexpr double hoop = 0.022;
    ModelMaker maker;
    maker.part() << at(0, 0.010, 0) * cylinder(radius, depth - 0.020, 20);
    // The upper hoop is lowered by its own height so that it ends at `depth`: for 0.14 it runs
    // from 0.118 to 0.140.
    for (double height : {0.0, depth - hoop}) // the head lies a little lower than its hoop
        maker << at(0, height, 0) * lathe({{radius + 0.010, 0},
                                           {radius + 0.010, hoop},
                                           {radius, hoop},
                                           {radius - 0.004, hoop - 0.010}},
                                          20);
    // Half a step off, so that no lug sits at angle 0: eight lugs start at 22.5 degrees.
    for (int i = 0; i < lugs; ++i)
        maker << turn(360.0 * (i + 0.5) / lugs, 0, 1, 0) *
                     box(vec(0, 0.25 * depth, radius + 0.006), 0.016, 0.5 * depth, 0.018);
    return maker;
}

inline void tripod(ModelMaker &maker, const QVector3D &foot, double height, double spread, double turned)
{
    // The legs run from this collar down to the floor. They go into the caller's current part, so
    // callers begin one with part() first.
    const QVector3D collar = foot + vec(0, height, 0);
    for (int leg = 0; leg < 3; ++leg) {
        const double angle = (turned + 120 * leg) * pi / 180;
        const QVector3D end = foot + vec(spread * std::sin(angle), 0.010, spread * std::cos(angle));
        maker << rod(collar, end, 0.008, 6);
        // The brace ends exactly on the leg, 0.6 of the way down, where 0.4 of the collar's height
        // is left. With a height of 0.26 that point is at 0.006 + 0.104 = 0.11.
        maker << rod(foot + vec(0, 0.05, 0), foot + (end - foot) * 0.6f + vec(0, 0.4 * height, 0), 0.005, 6);
        maker << at(end) * ball(vec(0.016, 0.012, 0.016), 6);
    }
}

// A stand with a cymbal that leans towards the drummer.
inline void cymbal(ModelMaker &maker, const QVector3D &foot, double height, double radius, double lean,
                   double direction, double turned)
{
    maker.part();
    tripod(maker, foot, 0.26, 0.24, turned);
    maker << rod(foot + vec(0, 0.05, 0), foot + vec(0, 0.6 * height, 0), 0.011, 6);
    maker << rod(foot + vec(0, 0.6 * height, 0), foot + vec(0, height, 0), 0.007, 6);
    // Read from the right: the cymbal leans about x at its own centre, then turns to `direction`,
    // and only then is lifted onto the stand. Leaning or turning after the lift would swing it off
    // the stand.
    const QMatrix4x4 top = at(foot + vec(0, height, 0)) * turn(direction, 0, 1, 0) * turn(lean, 1, 0, 0);
    maker.part() << top * lathe({{0.0001, -0.006},
                                 {0.22 * radius, -0.008},
                                 {0.30 * radius, -0.016},
                                 {radius, -0.036},
                                 {radius, -0.033},
                                 {0.30 * radius, -0.010},
                                 {0.20 * radius, 0.006},
                                 {0.08 * radius, 0.012},
                                 {0.0001, 0.012}},
                                28);
    maker << top * at(0, 0.012, 0) * cylinder(0.008, 0.035, 6);
}

inline void hi_hat(ModelMaker &maker, const QVector3D &foot)
{
    constexpr double height = 0.86, radius = 0.178;
    maker.part();
    tripod(maker, foot, 0.24, 0.22, 40);
    maker << rod(foot + vec(0, 0.03, 0), foot + vec(0, height - 0.05, 0), 0.012, 6)
          << rod(foot + vec(0, height - 0.05, 0), foot + vec(0, height + 0.17, 0), 0.004, 6);
    maker << at(foot + vec(0, 0.02, -0.12)) * turn(12, 1, 0, 0) * box({}, 0.085, 0.012, 0.26);
    // The lower cymbal is the one turned over, so the bells point apart and the rims come together
    // near 0.86: the upper at 0.878 - 0.020, the lower at 0.842 + 0.020.
    for (int side : {-1, 1}) // one turned over the other
        maker.part() << at(foot + vec(0, height + side * 0.018, 0)) * turn(side < 0 ? 180 : 0, 1, 0, 0) *
                            lathe({{0.0001, -0.004},
                                   {0.3 * radius, -0.008},
                                   {radius, -0.020},
                                   {radius, -0.017},
                                   {0.3 * radius, -0.002},
                                   {0.2 * radius, 0.016},
                                   {0.0001, 0.020}},
                                  24);
    maker << at(foot + vec(0, height + 0.038, 0)) * cylinder(0.012, 0.03, 6);
}

inline void bass_drum(ModelMaker &maker)
{
    constexpr double radius = 0.28, depth = 0.42;
    // drum() stands upright, so it is laid along z here. Its axis is at 0.315 and its hoops of
    // radius 0.29 end 0.025 above the floor.
    const QMatrix4x4 place = at(0, radius + 0.035, 0) * turn(90, 1, 0, 0);
    maker.add(drum(radius, depth, 8), place);
    for (int side : {-1, 1}) { // spurs
        maker.part() << rod(vec(side * 0.27, 0.24, 0.30), vec(side * 0.37, 0.008, 0.40), 0.008, 6);
        maker << at(side * 0.37, 0.010, 0.40) * ball(vec(0.014, 0.010, 0.014), 6);
    }
    maker.part() << at(0, 0.014, -0.17) * turn(10, 1, 0, 0) * box({}, 0.09, 0.012, 0.29); // pedal
    maker << rod(vec(-0.05, 0.01, -0.05), vec(-0.05, 0.24, -0.05), 0.008, 6)
          << rod(vec(0.05, 0.01, -0.05), vec(0.05, 0.24, -0.05), 0.008, 6);
    maker << rod(vec(-0.055, 0.24, -0.05), vec(0.055, 0.24, -0.05), 0.007, 6)
          << rod(vec(0, 0.20, -0.055), vec(0, 0.33, -0.02), 0.004, 6);
    maker << at(0, 0.335, -0.018) * ball(vec(0.022, 0.026, 0.022), 6);
}

inline void toms(ModelMaker &maker)
{
    // Starts inside the bass drum, whose shell reaches up to 0.035 + 2 * 0.28 = 0.595, so no gap
    // shows.
    maker.part() << rod(vec(0, 0.58, 0.19), vec(0, 0.76, 0.19), 0.014, 6);
    for (int side : {-1, 1}) {
        const QVector3D place = vec(side * 0.185, 0.68, 0.13);
        maker << tube({{vec(0, 0.75, 0.19), 0.009}, {vec(side * 0.06, 0.765, 0.18), 0.009}}, 6);
        // The smaller tom is at negative x. Both tilt towards the drummer first and then roll
        // inwards, which is why `side` gives the roll its sign.
        maker.add(drum(side < 0 ? 0.135 : 0.155, side < 0 ? 0.19 : 0.21, 6),
                  at(place) * turn(side * 12, 0, 0, 1) * turn(-20, 1, 0, 0));
    }
    constexpr double radius = 0.205; // the floor tom
    const QVector3D place = vec(-0.52, 0.26, -0.20);
    maker.add(drum(radius, 0.38, 8), at(place));
    for (int leg = 0; leg < 3; ++leg) {
        const double angle = (50 + 120 * leg) * pi / 180;
        // Each leg follows the tom's side from 0.26 + 0.24 = 0.50 down to 0.14, then spreads
        // outwards to end 0.01 above the floor.
        const QVector3D out = vec((radius + 0.022) * std::sin(angle), 0, (radius + 0.022) * std::cos(angle));
        maker.part() << tube(bent({{place + out + vec(0, 0.24, 0), 0.007},
                                   {place + out + vec(0, -0.12, 0), 0.007},
                                   {place + out * 1.25f + vec(0, -0.25, 0), 0.007}},
                                  2),
                             6);
    }
}

inline void snare(ModelMaker &maker)
{
    const QVector3D foot = vec(0.30, 0, -0.33);
    maker.part();
    tripod(maker, foot, 0.25, 0.22, 0);
    maker << rod(foot + vec(0, 0.05, 0), foot + vec(0, 0.50, 0), 0.011, 6);
    // The arms end at 0.56, above the drum's lower end at 0.53, and at a radius of 0.185, so they
    // hold the shell of 0.178 from outside.
    for (int arm = 0; arm < 3; ++arm) {
        const double angle = (20 + 120 * arm) * pi / 180;
        const QVector3D out = vec(0.185 * std::sin(angle), 0, 0.185 * std::cos(angle));
        maker << tube({{foot + vec(0, 0.48, 0), 0.006},
                       {foot + out + vec(0, 0.515, 0), 0.006},
                       {foot + out + vec(0, 0.56, 0), 0.006}},
                      6);
    }
    maker.add(drum(0.178, 0.14, 8), at(foot + vec(0, 0.53, 0)) * turn(-4, 1, 0, 0));
}

inline void throne(ModelMaker &maker)
{
    const QVector3D foot = vec(0.02, 0, -0.74);
    maker.part();
    tripod(maker, foot, 0.24, 0.23, 60);
    // Ends at 0.47, which is 0.01 inside the seat.
    maker << rod(foot + vec(0, 0.06, 0), foot + vec(0, 0.47, 0), 0.013, 6);
    maker.part() << at(foot + vec(0, 0.46, 0)) *
                        lathe({{0.14, 0}, {0.165, 0.010}, {0.172, 0.040}, {0.160, 0.070}, {0.12, 0.080}}, 20);
}

inline ModelMaker drum_kit()
{
    // All pieces share one set of coordinates, with the bass drum in the middle and the throne at
    // negative z. Moving one piece moves none of the others.
    ModelMaker maker;
    bass_drum(maker);
    toms(maker);
    snare(maker);
    hi_hat(maker, vec(0.63, 0, -0.28));
    // The direction has the sign of x, which turns the lean of each cymbal from its side of the
    // kit towards the throne.
    cymbal(maker, vec(0.50, 0, 0.22), 1.16, 0.205, -14, 20, 10);
    cymbal(maker, vec(-0.46, 0, 0.26), 1.20, 0.225, -14, -20, 50);
    cymbal(maker, vec(-0.84, 0, 0.00), 0.98, 0.255, -16, -50, 20);
    throne(maker);
    return maker;
}
