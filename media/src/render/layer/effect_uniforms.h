#pragma once

#include "media/src/render/layer/physical_effect.h"
#include "media/src/render/gl/uniform_value.h"

// What the programs of layers and of the output need for their effects.
class EffectUniforms
{
public:
    explicit EffectUniforms(QOpenGLShaderProgram *program);

    void setColourEffect(int effect, int newParam1, int newParam2, int newParam3, float red, float green,
                         float blue);
    void setPhysicalEffect(int effect, int p1, int p2, int p3);
    void push() const;

private:
    UniformValue<float> redScale, greenScale, blueScale;
    UniformValue<int> colourFx, param1, param2, param3;
    UniformValue<int> physicalFx;
    UniformValue<float> physParam1, physParam2, physParam3;

public:
    PhysicalEffect physicalEffect; // writes the three values above
};
