/*
 * Turns sampled spectra into chromaticities: spectrum_to_xy multiplies two spectra nanometre by
 * nanometre and weighs the product with the three colour-matching tables. cie_cmf_tables must have
 * run before the tables are read; spectrum_to_xy calls it itself.
 */
#include "engine/colour/spectrum.h"

#include <cmath>
#include <mutex>

Spectrum cie_cmf_x, cie_cmf_y, cie_cmf_z;

float cie_gaussian_piece(float nm, float mean, float sigmaBelow, float sigmaAbove)
{
    // Both halves reach 1 at the mean, so the curve has no jump where sigma changes.
    double sigma = nm < mean ? sigmaBelow : sigmaAbove;
    double off = (double(nm) - mean) / sigma;
    return float(std::exp(-0.5 * off * off));
}

void cie_cmf_tables()
{
    // The fit of Wyman, Sloan and Shirley, 2013.
    static std::once_flag once;
    std::call_once(once, [] {
        const auto g = cie_gaussian_piece;
        std::vector<float> x, y, z;
        // 65 samples in steps of 5 reach from 380 to exactly 700 nm.
        for (int i = 0; i < 65; ++i) {
            float nm = 380.0f + 5 * i;
            x.push_back(1.056f * g(nm, 599.8f, 37.9f, 31.0f) + 0.362f * g(nm, 442.0f, 16.0f, 26.7f) -
                        0.065f * g(nm, 501.1f, 20.4f, 26.2f));
            y.push_back(0.821f * g(nm, 568.8f, 46.9f, 40.5f) + 0.286f * g(nm, 530.9f, 16.3f, 31.1f));
            z.push_back(1.217f * g(nm, 437.0f, 11.8f, 36.0f) + 0.681f * g(nm, 459.0f, 26.0f, 13.8f));
        }
        cie_cmf_x = {"x", 380, 5, x};
        cie_cmf_y = {"y", 380, 5, y};
        cie_cmf_z = {"z", 380, 5, z};
    });
}

float spectrum_sample(const Spectrum &spectrum, float nm)
{
    const std::vector<float> &samples = spectrum.samples;
    if (samples.size() < 2)
        return 0;
    double at = (double(nm) - spectrum.startNm) / spectrum.stepNm;
    // Outside its range a spectrum keeps its end value. The negated test also sends NaN here,
    // before it can become an index.
    if (!(at > 0))
        return samples.front();
    if (at >= double(samples.size() - 1))
        return samples.back();
    double nearest = std::round(at);
    if (std::fabs(at - nearest) < 1e-12)
        return samples[size_t(nearest)];
    // With a start of 380 and a step of 5, 383 nm gives 0.6: sample 0 plus 60 percent of the way
    // to sample 1.
    size_t below = size_t(at);
    return float(samples[below] + (at - below) * (samples[below + 1] - samples[below]));
}

XyPair spectrum_to_xy(const Spectrum &a, const Spectrum &b)
{
    if (a.samples.size() < 2 || b.samples.size() < 2)
        return {};
    cie_cmf_tables();
    float x = 0, y = 0, z = 0;
    for (int nm = 380; nm < 700; ++nm) {
        float light = spectrum_sample(a, nm) * spectrum_sample(b, nm);
        x += spectrum_sample(cie_cmf_x, nm) * light;
        y += spectrum_sample(cie_cmf_y, nm) * light;
        z += spectrum_sample(cie_cmf_z, nm) * light;
    }
    float sum = x + y + z;
    // The 1 nm step cancels in the ratio; without light there is nothing to divide by.
    return sum == 0 ? XyPair{} : XyPair{x / sum, y / sum};
}
