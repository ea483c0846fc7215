/*
 * Collects effect settings as plain values and hands them to the shader program together.
 * Assigning a uniform merely stores the value, so a setting takes effect at the next push, which
 * needs the program bound. The program has to be linked before construction, since the uniforms'
 * locations are looked up once, there.
 */
#include "media/src/render/layer/effect_uniforms.h"

EffectUniforms::EffectUniforms(QOpenGLShaderProgram *program)
    : redScale(program, "redScale", 1), greenScale(program, "greenScale", 1),
      blueScale(program, "blueScale", 1), colourFx(program, "colourFx"), param1(program, "param1", 255),
      param2(program, "param2", 255), param3(program, "param3", 255), physicalFx(program, "physicalFx"),
      physParam1(program, "physParam1"), physParam2(program, "physParam2"), physParam3(program, "physParam3"),
      physicalEffect(&physParam1.value, &physParam2.value, &physParam3.value)
{
}

void EffectUniforms::setColourEffect(int effect, int newParam1, int newParam2, int newParam3, float red,
                                     float green, float blue)
{
    colourFx = effect;
    param1 = newParam1;
    param2 = newParam2;
    param3 = newParam3;
    redScale = red;
    greenScale = green;
    blueScale = blue;
}

void EffectUniforms::setPhysicalEffect(int effect, int p1, int p2, int p3)
{
    // The parameters aren't assigned to physParam1 to physParam3 here, because physicalEffect got
    // their addresses in the constructor and writes them itself.
    physicalEffect.set(effect, p1, p2, p3);
    physicalFx = effect;
}

void EffectUniforms::push() const
{
    pushUniforms(redScale, greenScale, blueScale, colourFx, param1, param2, param3, physicalFx, physParam1,
                 physParam2, physParam3);
}
