#pragma once

// Dimmer curves: 256 points of 16 bits that the output applies to a level.

enum DIMMER_CURVE : int {
    CURVE_LINEAR = 0,
    CURVE_SQUARE = 1,
    CURVE_INV_S_LAW = 2,
    CURVE_S_LAW = 3,
    CURVE_USER_1 = 4, // to 13: user curves 1 to 10
    CURVE_SQRT = 17,
};
constexpr int CURVE_POINTS = 256;

// Builds the curves, loads the user's and hands them to the host. For the start
// and every new show.
int dimmer_curves_init();
void dimmer_curves_load_user();
// Reads one user curve, slot 1 to 20, from a text file with a value a line.
int readDimmerCurveFile(int slot, const char *path);
// Names the choices after the user curves.
void dimmer_curve_names();
