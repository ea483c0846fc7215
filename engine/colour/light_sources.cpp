// The light that gels are seen in: four tungsten lamps and daylight.

#include "engine/colour/gels.h"

#include <cmath>

namespace
{

// One support point of a lamp or daylight curve. The power is on each source's own scale, since
// spectrumOf only uses its ratio to the model.
struct SpectrumPoint {
    float nm, power;
};

// Known values. Between them the lamps follow a black body and daylight the CIE's table.
constexpr SpectrumPoint SOURCE4[] = {{380, 11.394f}, {381, 11.978f}, {382, 12.526f},
                                     {400, 21.62f},  {500, 86.82f},  {600, 170.6f},
                                     {700, 244.0f},  {722, 255},     {780, 167.2f}};
// These wavelengths are multiples of 5 nm from 360 to 750, so modelAt finds an exact DAYLIGHT
// entry for each.
constexpr SpectrumPoint D65[] = {{360, 100.746f}, {365, 107.270f}, {370, 110.751f}, {400, 178.9f},
                                 {455, 254.41f},  {460, 254.3f},   {500, 235.9f},   {600, 194.2f},
                                 {700, 154.0f},   {750, 137.8f}};
constexpr SpectrumPoint PAR64[] = {{380, 13.13f}, {400, 20.98f}, {500, 77.89f}, {600, 155.1f},
                                   {700, 213.9f}, {777, 255},    {780, 254.9f}};
constexpr SpectrumPoint FTM[] = {{380, 0.06153f}, {400, 0.1041f}, {500, 0.3531f}, {600, 0.6713f},
                                 {700, 0.9244f},  {773, 0.9977f}, {780, 0.99f}};
constexpr SpectrumPoint FWP[] = {{380, 0.07453f}, {400, 0.1243f},  {500, 0.3842f}, {600, 0.6846f},
                                 {700, 0.8933f},  {769, 0.99844f}, {780, 0.9874f}};

struct LightSource {
    const char *name;
    // At least two, rising: spectrumOf starts between the first two and divides by the distance of
    // neighbours.
    std::span<const SpectrumPoint> points; // from the first wavelength to the last
    float stepNm;
    double kelvin; // 0: daylight
};

// The position in this table is the index that gel_light_source takes.
constexpr LightSource SOURCES[] = {
    {"Source4", SOURCE4, 1, 2950}, {"D65", D65, 5, 0},    {"Par64", PAR64, 1, 3010},
    {"FTM", FTM, 1, 3090},         {"FWP", FWP, 1, 3230},
};

// CIE standard illuminant D65, 360 to 750 nm.
constexpr float DAYLIGHT[] = {
    46.6383, 49.3637, 52.0891, 51.0323, 49.9755, 52.3118, 54.6482, 68.7015, 82.7549, 87.1204,
    91.486,  92.4589, 93.4318, 90.057,  86.6823, 95.7736, 104.865, 110.936, 117.008, 117.41,
    117.812, 116.336, 114.861, 115.392, 115.923, 112.367, 108.811, 109.082, 109.354, 108.578,
    107.802, 106.296, 104.79,  106.239, 107.689, 106.047, 104.405, 104.225, 104.046, 102.023,
    100,     98.1671, 96.3342, 96.0611, 95.788,  92.2368, 88.6856, 89.3459, 90.0062, 89.8026,
    89.5991, 88.6489, 87.6987, 85.4936, 83.2886, 83.4939, 83.6992, 81.863,  80.0268, 80.1207,
    80.2146, 81.2462, 82.2778, 80.281,  78.2842, 74.0027, 69.7213, 70.6652, 71.6091, 72.979,
    74.349,  67.9765, 61.604,  65.7448, 69.8856, 72.4863, 75.087,  69.3398, 63.5927,
};

// Planck's law, up to a factor.
double blackBody(double nm, double kelvin)
{
    // The constant is the second radiation constant in nm·K. The missing factor cancels out, as
    // spectrumOf divides by the model and multiplies by it again.
    return std::pow(nm, -5) / std::expm1(1.4387769e7 / (nm * kelvin));
}

double modelAt(const LightSource &source, float nm)
{
    // The table isn't interpolated: 455 nm gives 95 / 5 = entry 19, 117.41. Below 360 nm or from
    // 755 nm on, the index would leave the table.
    return source.kelvin > 0 ? blackBody(nm, source.kelvin) : DAYLIGHT[int(nm - 360) / 5];
}

// The model, bent so that it goes through every point.
Spectrum spectrumOf(const LightSource &source)
{
    Spectrum result = {source.name, source.points.front().nm, source.stepNm, {}};
    size_t next = 1;
    // Steps of 1 and 5 nm are exact in a float, so the last point is hit and included: 401 samples
    // for a lamp, 79 for daylight.
    for (float nm = result.startNm; nm <= source.points.back().nm; nm += source.stepNm) {
        // Ends at the last point at the latest, because nm never exceeds it. On a point, the
        // segment that ends there is used.
        while (nm > source.points[next].nm)
            ++next;
        const SpectrumPoint &a = source.points[next - 1], &b = source.points[next];
        // The ratio of known power to model is interpolated, not the power, so the model's shape
        // survives between points. D65 at 480 nm: the ratios 2.1585 at 460 and 2.1572 at 500 give
        // 2.1579, times 115.923 is about 250.1.
        double low = a.power / modelAt(source, a.nm), high = b.power / modelAt(source, b.nm);
        double factor = low + (high - low) * (nm - a.nm) / (b.nm - a.nm);
        result.samples.push_back(float(factor * modelAt(source, nm)));
    }
    return result;
}

} // namespace

const Spectrum &gel_light_source(int index)
{
    // Built on the first call and then kept, so returned references stay valid while the program
    // runs.
    static const std::vector<Spectrum> spectra = [] {
        std::vector<Spectrum> all;
        for (const LightSource &source : SOURCES)
            all.push_back(spectrumOf(source));
        return all;
    }();
    static const Spectrum none;
    return index >= 0 && index < int(spectra.size()) ? spectra[index] : none;
}
