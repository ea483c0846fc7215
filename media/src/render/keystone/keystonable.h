#pragma once

// Takes the corners of the output as fractions of it, y upwards: (a, b) top left, (c, d) bottom left, (e, f)
// top right and (g, h) bottom right.
class Keystonable
{
public:
    virtual ~Keystonable() = default;
    virtual void setKeystone(float a, float b, float c, float d, float e, float f, float g, float h) = 0;
};
