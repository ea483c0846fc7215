/*
 * Draws a layer from separate Y, U and V textures and a mask, with intensity, blending and
 * effects. The setters leave their values in the uniforms, the effects and the blend state, and
 * setUniforms passes all of these on together with the textures. render only adds the physical
 * effect to the matrix and leaves the rest to Shader.
 */
#include "media/src/render/pixel_layer.h"

#include "media/src/base/frame.h"
#include "media/src/base/layer_log.h"
#include "media/src/base/transition_types.h"
#include "media/src/render/gl_check.h"
#include "media/src/render/layer_effects.h"
#include "media/src/render/render_context.h"

PixelLayer::PixelLayer(const LayerContext &context)
    : Shader(context, "layer", ":/glsl/PixelLayer.vert", ":/glsl/PixelLayer.frag"),
      intensity(program, "imageIntensity", 1), maskIntensity(program, "maskIntensity", 1),
      invertMask(program, "invertMask"), fadeColours(program, "fadeColours"),
      maskMatrix(program, "maskMatrix"), decode(program, "decode"), fullRange(program, "fullRange"),
      yFlip(program, "yFlip"), uFlip(program, "uFlip"), vFlip(program, "vFlip"),
      lumScale(program, "lumScale", 1), tile(program, "tile"), effects(program),
      lumaTexture(std::make_unique<Texture>(layer, "Y", TEXTURE_LUMA, false, true, program, "y", 0)),
      uTexture(layer, "U", TEXTURE_CHROMA, false, true, program, "u", 1),
      vTexture(layer, "V", TEXTURE_CHROMA, false, true, program, "v", 2),
      maskTexture(layer, "Layer mask", TEXTURE_RGBA, true, true, program, "mask", 3)
{
    program->release();
    glCheckError(__FILE__, __LINE__, 100);
    maskTexture.clear();
}

void PixelLayer::render(const QMatrix4x4 &matrix, SequenceNumber sequence)
{
    // A layout without height counts as square, which avoids a division by zero.
    const float aspect = layout.height > 0 ? float(layout.width) / float(layout.height) : 1;
    // The effect stands on the right of the product, so it acts on the layer's own coordinates
    // before the given matrix places them.
    Shader::render(matrix * effects.physicalEffect.matrix(aspect), sequence);
}

void PixelLayer::setUniforms()
{
    pushUniforms(intensity, maskIntensity, invertMask, fadeColours, maskMatrix, decode, fullRange, yFlip,
                 uFlip, vFlip, lumScale, tile);
    effects.push();
    lumaTexture->bind();
    uTexture.bind();
    vTexture.bind();
    maskTexture.bind();
    blend.apply();
}

void PixelLayer::setImageIntensity(float level)
{
    // The level is cut down to a step of the curve table: 0.5 becomes 127, and 1 becomes 255. A
    // step outside the table is ignored, and the intensity stays as it was.
    const int index = int(level * 255);
    if (index >= 0 && index <= 255)
        intensity = dmxLevelCurve[index];
}

void PixelLayer::setMaskIntensity(float level)
{
    maskIntensity = dmxLevelToFloat(unsigned(int(level * 255)));
}

// The modes that reckon with colours don't look at the picture's transparency: there the colours fade.
void PixelLayer::setBlendMode(int mode)
{
    blend = blendPreset(mode);
    // BLEND_NORMAL itself and numbers outside the list of modes leave this off.
    fadeColours = mode > int(BLEND_NORMAL) && mode < int(BLEND_MODE_COUNT);
}

void PixelLayer::setColourEffect(int effect, int param1, int param2, int param3, float red, float green,
                                 float blue)
{
    effects.setColourEffect(effect, param1, param2, param3, red, green, blue);
}

void PixelLayer::setPhysicalEffect(int effect, int p1, int p2, int p3)
{
    effects.setPhysicalEffect(effect, p1, p2, p3);
}
