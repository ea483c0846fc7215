// make_gel_table GELS.csv: writes the gel tables of the engine to the standard output.
// A swatch says how a gel looks in daylight. The smoothest transmission that gives this colour tells how it
// looks in front of every lamp.

#include <array>
#include <cmath>
#include <cstdio>
#include <map>

#include <Eigen/LU>
#include <QFile>
#include <QTextStream>

#include "engine/colour/gel_lists.h"
#include "engine/colour/rgb_space.h"

namespace
{

constexpr int BANDS = 33; // of 10 nm, from 380 to 700
// Places in Gel::xy and arguments of gel_light_source alike, so the printed pairs come in this
// order.
constexpr int DAYLIGHT = 1, LAMP = 0, SOURCES = 5;
using Bands = Eigen::Matrix<double, BANDS, 1>;

struct Gel {
    uint32_t daylight = 0, lamp = 0; // 0xRRGGBB
    std::array<XyPair, SOURCES> xy;
    bool hasXy = false;
};

// The sRGB curve. Light can only be added and scaled in linear values, so swatches pass through
// here first and toDisplay comes last.
double toLinear(double v)
{
    return v <= 0.04045 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4);
}

double toDisplay(double v)
{
    return v <= 0.0031308 ? 12.92 * v : 1.055 * std::pow(v, 1 / 2.4) - 0.055;
}

Eigen::Vector3d linearRgb(uint32_t colour)
{
    return {toLinear((colour >> 16) / 255.0), toLinear((colour >> 8 & 255) / 255.0),
            toLinear((colour & 255) / 255.0)};
}

// What each band of a filter lets through of X, Y and Z in daylight.
Eigen::Matrix<double, 3, BANDS> daylightByBand()
{
    cie_cmf_tables();
    Eigen::Matrix<double, 3, BANDS> result = result.Zero();
    for (int nm = 380; nm < 700; ++nm) {
        // The filter runs straight from one band to the next, so each nanometre counts for both
        // neighbours: 384 gives 0.6 to band 0 and 0.4 to band 1. The loop ends at 699, because 700
        // would need a band after the last.
        double light = spectrum_sample(gel_light_source(DAYLIGHT), nm), within = (nm - 380) % 10 / 10.0;
        Eigen::Vector3d seen(spectrum_sample(cie_cmf_x, nm), spectrum_sample(cie_cmf_y, nm),
                             spectrum_sample(cie_cmf_z, nm));
        int band = (nm - 380) / 10;
        result.col(band) += (1 - within) * light * seen;
        result.col(band + 1) += within * light * seen;
    }
    return result;
}

// The transmission is (tanh z + 1) / 2, so that it stays between 0 and 1, and z changes as little as it can
// from band to band. Newton's method with a multiplier for each of X, Y and Z.
Spectrum smoothFilter(const Eigen::Vector3d &rgb)
{
    static const Eigen::Matrix<double, 3, BANDS> bands = daylightByBand();
    const Eigen::Matrix3d toXyz =
        Eigen::Map<const Eigen::Matrix3f>(rgbspace_default()->rgbToXyz).cast<double>();
    // Both sides are measured against their own white. A clear filter gives 1, 1, 1 in a, and so
    // does a white swatch in target, though daylight and the display may differ in white.
    const Eigen::Vector3d white = bands.rowwise().sum(), displayWhite = toXyz.rowwise().sum();
    const Eigen::Matrix<double, 3, BANDS> a = white.cwiseInverse().asDiagonal() * bands;
    const Eigen::Vector3d target = (toXyz * rgb).cwiseQuotient(displayWhite);

    // The slope of the sum of squared steps between neighbouring bands is roughness * z. Equal
    // bands cost nothing.
    Eigen::Matrix<double, BANDS, BANDS> roughness = roughness.Zero();
    for (int i = 0; i + 1 < BANDS; ++i) {
        roughness(i, i) += 2;
        roughness(i + 1, i + 1) += 2;
        roughness(i, i + 1) = roughness(i + 1, i) = -2;
    }

    Bands z = Bands::Zero();
    Eigen::Vector3d multiplier = Eigen::Vector3d::Zero();
    double error = 1;
    for (int round = 0; round < 500 && error > 1e-9; ++round) {
        // Here slope is how fast the transmission changes with z, and pull is what the three
        // multipliers together demand of each band.
        const Bands t = z.array().tanh(), slope = (1 - t.array().square()) / 2,
                    pull = a.transpose() * multiplier;
        Eigen::Matrix<double, BANDS + 3, BANDS + 3> jacobian = jacobian.Zero();
        jacobian.topLeftCorner<BANDS, BANDS>() = roughness;
        // The slope itself changes with z, by -2 * slope * t. Without this term the steps would
        // not be Newton's.
        jacobian.topLeftCorner<BANDS, BANDS>().diagonal() -=
            Bands(2 * slope.array() * t.array() * pull.array());
        jacobian.bottomLeftCorner<3, BANDS>() = a * slope.asDiagonal();
        jacobian.topRightCorner<BANDS, 3>() = jacobian.bottomLeftCorner<3, BANDS>().transpose();
        Eigen::Matrix<double, BANDS + 3, 1> off;
        // The first 33 values say how far z is from the smoothest, the last three how far the
        // colour is from the target. All are 0 at the solution.
        off << roughness * z + Bands(slope.cwiseProduct(pull)), a * Bands((t.array() + 1) / 2) - target;
        // Measured before the step, so the z returned is one step further than the error tells.
        error = off.cwiseAbs().maxCoeff();
        Eigen::Matrix<double, BANDS + 3, 1> step = jacobian.partialPivLu().solve(-off);
        // No band moves by more than 1 in a round, since far out tanh is nearly flat and a long
        // step would overshoot. If the largest change is 4, bands and multipliers all take a
        // quarter of the step.
        step *= std::min(1.0, 1 / step.head<BANDS>().cwiseAbs().maxCoeff());
        z += step.head<BANDS>();
        multiplier += step.tail<3>();
    }
    // Written with a negation so that a NaN is reported too; it also ends the loop. The filter is
    // returned all the same.
    if (!(error <= 1e-9))
        fprintf(stderr, "no smooth filter for %g %g %g: off by %g\n", rgb[0], rgb[1], rgb[2], error);

    Spectrum filter = {"", 380, 10, {}};
    for (double v : z)
        filter.samples.push_back(float((std::tanh(v) + 1) / 2));
    return filter;
}

uint32_t displayColour(XyPair xy, double level)
{
    // The level scales linear light, so it has to come before toDisplay.
    RgbColour rgb = colour_rgb_into_gamut(colour_xyY_to_rgb({xy.x, xy.y, 1}, nullptr));
    return colour_rgb_to_hex24(toDisplay(rgb.r * level), toDisplay(rgb.g * level), toDisplay(rgb.b * level));
}

Gel fromSwatch(uint32_t colour)
{
    Gel gel = {colour, colour, {}, false};
    // White would need full transmission in all bands, which tanh reaches only at an infinite z.
    // Such a gel keeps its swatch for the lamp and has no xy.
    if (colour == 0xFFFFFF) // clear or frosted
        return gel;
    const Eigen::Vector3d rgb = linearRgb(colour);
    const Spectrum filter = smoothFilter(rgb);
    for (int i = 0; i < SOURCES; ++i)
        gel.xy[i] = spectrum_to_xy(filter, gel_light_source(i));
    // The brightest channel of the swatch sets the level: 0x804020 gives 0.216, the linear value
    // of 0x80.
    gel.lamp = displayColour(gel.xy[LAMP], rgb.maxCoeff());
    gel.hasXy = true;
    return gel;
}

// The lamps are alike: what is off for one is off for all.
void useMeasured(Gel &gel, const QStringList &fields)
{
    // Needs the xy that fromSwatch computed, and all eight fields.
    gel.lamp = colour_parse_hex24(fields[3].toLatin1());
    XyPair daylight = {fields[4].toFloat(), fields[5].toFloat()},
           lamp = {fields[6].toFloat(), fields[7].toFloat()};
    // If the lamp was computed at x = 0.40 and measured at 0.42, every source moves by 0.02.
    XyPair off = {lamp.x - gel.xy[LAMP].x, lamp.y - gel.xy[LAMP].y};
    for (XyPair &xy : gel.xy)
        xy = {xy.x + off.x, xy.y + off.y};
    // Comes after the loop, which has shifted this pair as well; the measured one replaces it.
    gel.xy[DAYLIGHT] = daylight;
}

void printRow(const QString &code, const QString &name, const Gel &gel)
{
    printf("    {%s, \"%s %s\", \"\", 0x%06X, 0x%06X,\n     {", qPrintable(code.mid(1)), qPrintable(code),
           qPrintable(name), gel_colour_swap(gel.lamp), gel_colour_swap(gel.daylight));
    if (gel.hasXy)
        for (int i = 0; i < SOURCES; ++i)
            printf("%s{%.4ff, %.4ff}", i ? ", " : "", double(gel.xy[i].x), double(gel.xy[i].y));
    printf("}, %d},\n", gel.hasXy ? GEL_IN_CATALOGUE | GEL_HAS_XY : GEL_IN_CATALOGUE);
}

} // namespace

int main(int argc, char **argv)
{
    QFile file(argc > 1 ? argv[1] : "");
    if (!file.open(QIODevice::ReadOnly)) {
        fprintf(stderr, "make_gel_table GELS.csv > gels.inc\n");
        return 1;
    }
    // All rows are read before any is printed, because a row may take its colours from a gel
    // further down.
    std::vector<QStringList> rows;
    std::map<QString, Gel> gels;
    for (QTextStream lines(&file); !lines.atEnd();) {
        QString line = lines.readLine();
        if (line.startsWith('#'))
            continue;
        // A plain split, so a name must not contain a comma.
        QStringList fields = line.split(',');
        rows.push_back(fields);
        Gel &gel = gels[fields[0]];
        if (fields.value(2).startsWith('#'))
            gel = fromSwatch(colour_parse_hex24(fields[2].toLatin1()));
        if (fields.size() == 8)
            useMeasured(gel, fields);
    }

    printf("// Made by make_gel_table from gels.csv.\n");
    const std::pair<QChar, const char *> lists[] = {
        {'L', "LEE"}, {'R', "ROSCO"}, {'G', "GAM"}, {'A', "APOLLO"}, {'P', "PERMACOLOR"}};
    for (const auto &[letter, name] : lists) {
        printf("\nconstexpr GelRecord %s[] = {\n", name);
        for (const QStringList &fields : rows)
            if (fields[0][0] == letter) {
                // A third field that is neither empty nor a swatch is the code of another gel. The
                // row then prints that gel's colours under its own code and name.
                QString colour = fields.value(2);
                printRow(fields[0], fields[1],
                         gels[colour.isEmpty() || colour[0] == '#' ? fields[0] : colour]);
            }
        printf("};\n");
    }
}
