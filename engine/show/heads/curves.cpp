/*
 * Computes the four fixed dimmer curves, loads the user curves from the show folder and passes
 * both to the host. dimmer_curves_init drives it all: fixed curves go from a local array to the
 * host, files go through readDimmerCurveFile into curve_table, and the names are built last
 * because they come from the loaded records. curve_table owns its records; a successful load frees
 * the one it replaces.
 */
#include "engine/show/heads/curves.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>

#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/block.h"
#include "engine/show/settings/data_dir.h"

// The index is the curve number, so CURVE_SQRT, 17, is the last entry. dimmer_curve_names
// overwrites entries 4 to 13.
char dimmer_curve_choices[DIMMER_CURVE_CHOICES][16] = {
    "Linear", "Square", "Inv S law", "S law",  "User 1",  "User 2", "User 3", "User 4",     "User 5",
    "User 6", "User 7", "User 8",    "User 9", "User 10", "Limit",  "Offset", "Off Nowrap", "Sqrt"};
char user_wave_choices[USER_CURVES][16];
Curve *curve_table[USER_CURVES + 1];

Curve *alloc_curve(int id)
{
    auto *curve = new_record<Curve>("curve");
    if (curve)
        curve->id = uint16_t(id);
    return curve;
}

// Takes null as well, since free ignores it; the first load into an empty slot relies on that.
void free_curve(Curve *curve)
{
    free(curve);
}

namespace
{

constexpr int user_dimmer_curves = 10;

// A quarter of a sine wave takes half of the points; its full height is 32768. `function` is sin or cos.
int wave(double (*function)(double), int point)
{
    // The cast drops the fraction: sin at point 64 is 0.7071, which gives 23170.
    return int(function(point * M_PI / CURVE_POINTS) * 32768);
}

int built_in_point(int curve, int p)
{
    // Both S curves join two quarter waves at point 128. The inverse one rises fast, is flat near
    // the middle (32765 at point 127, 32767 at 128) and rises fast again; the S law is flat at
    // both ends.
    constexpr int half = CURVE_POINTS / 2;
    switch (curve) {
    case CURVE_SQUARE:
        return p < half ? 0 : 65535;
    case CURVE_INV_S_LAW:
        return p < half ? wave(std::sin, p) : 65535 - wave(std::cos, p - half);
    case CURVE_S_LAW:
        return p < half ? 32768 - wave(std::cos, p) : 32768 + wave(std::sin, p - half);
    default:
        return int(std::sqrt(p / 255.0) * 65535);
    }
}

void hand_over_built_in(int curve)
{
    uint16_t points[CURVE_POINTS];
    for (int p = 0; p < CURVE_POINTS; ++p)
        points[p] = uint16_t(built_in_point(curve, p));
    // The formulas stop short of full at point 255: 65133 for the inverse S law, 65533 for the S
    // law. Full level must give full output.
    points[CURVE_POINTS - 1] = 65535;
    host_curve_table_changed(curve, points);
}

// A line without a number repeats the one before it.
void read_points(std::istream &file, uint16_t *points)
{
    std::string line;
    int value = 0;
    // The count is tested before getline, so after 256 values the next line is still unread and
    // serves as the curve's name.
    for (int i = 0; i < CURVE_POINTS && std::getline(file, line); ++i) {
        sscanf(line.c_str(), "%d", &value);
        points[i] = uint16_t(std::clamp(value, 0, 65535));
    }
    // Files may have 8-bit levels instead of 16-bit ones.
    if (std::all_of(points, points + CURVE_POINTS, [](uint16_t point) { return point < 256; }))
        for (int i = 0; i < CURVE_POINTS; ++i)
            points[i] = uint16_t(points[i] * 256);
}

} // namespace

int readDimmerCurveFile(int slot, const char *path)
{
    if (slot < 1 || slot > USER_CURVES)
        return 0;
    // The new record is filled completely before the table changes, so a file that doesn't open
    // leaves the slot as it was.
    std::ifstream file(path);
    Curve *curve = file ? alloc_curve(slot) : nullptr;
    if (!curve)
        return 0;

    curve->builtin = 1; // a curve from a file isn't stored in the show
    curve->level_count = CURVE_POINTS;
    read_points(file, curve->levels);
    std::string name;
    std::getline(file, name);
    // Files with Windows line ends leave a carriage return at the end of the name.
    name.erase(std::remove(name.begin(), name.end(), '\r'), name.end());
    snprintf(curve->name, sizeof curve->name, "%s", name.c_str());

    curve->point_count = CURVE_POINTS;
    for (int i = 0; i < CURVE_POINTS; ++i) {
        curve->point_inputs[i] = uint16_t(i);
        curve->point_outputs[i] = curve->levels[i];
        curve->point_bytes[i] = 2;
    }
    free_curve(curve_table[slot]);
    curve_table[slot] = curve;
    return 1;
}

void dimmer_curves_load_user()
{
    for (int slot = 1; slot <= USER_CURVES; ++slot) {
        const std::string path =
            std::string(datadir_show_folder()) + "/heads/dimmercurveuser" + std::to_string(slot) + ".csv";
        readDimmerCurveFile(slot, path.c_str());
    }
}

void dimmer_curve_names()
{
    for (int slot = 1; slot <= USER_CURVES; ++slot) {
        char *name = user_wave_choices[slot - 1];
        if (curve_table[slot] && curve_table[slot]->name[0])
            snprintf(name, sizeof user_wave_choices[0], "%.15s", curve_table[slot]->name);
        else
            snprintf(name, sizeof user_wave_choices[0], "User %hhu", uint8_t(slot));
        // Slot 1 names choice 4 and slot 10 choice 13; slots 11 to 20 only appear among the waves.
        if (slot <= user_dimmer_curves)
            snprintf(dimmer_curve_choices[CURVE_USER_1 + slot - 1], sizeof dimmer_curve_choices[0], "%.15s",
                     name);
    }
}

int dimmer_curves_init()
{
    for (int curve : {CURVE_SQUARE, CURVE_INV_S_LAW, CURVE_S_LAW, CURVE_SQRT})
        hand_over_built_in(curve);
    dimmer_curves_load_user();
    // Slots 1 to 10 become curve numbers 4 to 13. Empty slots are passed over.
    for (int slot = 1; slot <= user_dimmer_curves; ++slot)
        if (curve_table[slot])
            host_curve_table_changed(CURVE_USER_1 + slot - 1, curve_table[slot]->levels);
    dimmer_curve_names();
    return 1;
}
