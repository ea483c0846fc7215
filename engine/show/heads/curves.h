#pragma once

// Dimmer curves: 256 points of 16 bits that the output applies to a level.

#include <cstdint>

enum DIMMER_CURVE : int {
    CURVE_LINEAR = 0,
    CURVE_SQUARE = 1,
    CURVE_INV_S_LAW = 2,
    CURVE_S_LAW = 3,
    CURVE_USER_1 = 4, // to 13: user curves 1 to 10
    CURVE_SQRT = 17,
};
constexpr int CURVE_POINTS = 256;
constexpr int USER_CURVES = 20;

struct Curve {
    uint16_t id;      // 1 to USER_CURVES
    uint32_t builtin; // not 0: never saved
    uint32_t words[2];
    uint16_t level_count;
    uint16_t levels[CURVE_POINTS];
    uint16_t point_count;
    uint16_t point_inputs[CURVE_POINTS];
    uint16_t point_outputs[CURVE_POINTS];
    uint8_t point_bytes[CURVE_POINTS];
    char name[16];
    uint32_t change_count;
    uint32_t sync_state;
};

extern Curve *curve_table[USER_CURVES + 1]; // user curves by id

Curve *alloc_curve(int id);
void free_curve(Curve *curve);

// The names to choose from: the dimmer curves, and the user curves as waves of an FX.
constexpr int DIMMER_CURVE_CHOICES = 18;
extern char dimmer_curve_choices[DIMMER_CURVE_CHOICES][16];
extern char user_wave_choices[USER_CURVES][16];

// Builds the curves, loads the user's and hands them to the host. For the start
// and every new show.
int dimmer_curves_init();
void dimmer_curves_load_user();
// Reads one user curve, slot 1 to 20, from a text file with a value a line.
int readDimmerCurveFile(int slot, const char *path);
// Names the choices after the user curves.
void dimmer_curve_names();
