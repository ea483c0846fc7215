#pragma once
// A transfer curve like that of sRGB: a straight piece near black, then a power.

struct GammaValue {
    float level = 0;
    float alpha = 1; // passes unchanged
};

struct GammaCurve {
    float a;           // scales the power, which is then lowered by a - 1 so that 1 stays 1
    float linearLimit; // the linear level at which the straight piece ends
    float gamma;
    float slope;       // of the straight piece
    float decodeLimit; // the encoded level at which it ends

    GammaValue encode(GammaValue linear) const;
    GammaValue decode(GammaValue encoded) const;
};
