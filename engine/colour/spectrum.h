#pragma once
// Sampled spectra and how the eye sees them.

#include <vector>

#include <QString>

#include "engine/colour/colour.h"

struct Spectrum {
    QString name;
    float startNm = 0; // wavelength of the first sample
    float stepNm = 0;
    std::vector<float> samples;
};

// The CIE 1931 colour-matching functions "x", "y" and "z", 380 to 700 nm. Filled by cie_cmf_tables.
extern Spectrum cie_cmf_x, cie_cmf_y, cie_cmf_z;
void cie_cmf_tables();
float cie_gaussian_piece(float nm, float mean, float sigmaBelow, float sigmaAbove);

float spectrum_sample(const Spectrum &spectrum, float nm);
// The colour of one spectrum seen through another, such as a lamp through a filter.
XyPair spectrum_to_xy(const Spectrum &a, const Spectrum &b);
