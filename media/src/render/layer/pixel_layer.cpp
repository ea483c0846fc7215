/*
 * Holds the settings of a media layer and hands them to its program when it is drawn. The setters
 * only store values; setUniforms() pushes them, binds the five textures and applies the blending.
 * Blend modes that need the picture below take a copy of the screen at that moment, so whatever
 * lies under the layer must have been drawn by then.
 */
#include "media/src/render/layer/pixel_layer.h"

#include "media/src/base/frame.h"
#include "media/src/base/layer_log.h"
#include "media/src/base/transition_types.h"
#include "media/src/render/gl/gl_check.h"
#include "media/src/render/layer/layer_effects.h"
#include "media/src/render/gl/render_context.h"

PixelLayer::PixelLayer(const LayerContext &context)
    : Shader(context, "layer", ":/glsl/PixelLayer.vert", ":/glsl/PixelLayer.frag"),
      intensity(program, "imageIntensity", 1), maskIntensity(program, "maskIntensity", 1),
      invertMask(program, "invertMask"), blendMode(program, "blendMode"), maskMatrix(program, "maskMatrix"),
      decode(program, "decode"), fullRange(program, "fullRange"), bt709(program, "bt709"),
      yFlip(program, "yFlip"), uFlip(program, "uFlip"), vFlip(program, "vFlip"),
      lumScale(program, "lumScale", 1), turn(program, "turn"), tile(program, "tile"),
      belowCorner(program, "belowCorner"), effects(program),
      lumaTexture(std::make_unique<Texture>(layer, "Y", TEXTURE_LUMA, false, true, program, "y", 0)),
      uTexture(layer, "U", TEXTURE_CHROMA, false, true, program, "u", 1),
      vTexture(layer, "V", TEXTURE_CHROMA, false, true, program, "v", 2),
      maskTexture(layer, "Layer mask", TEXTURE_RGBA, true, true, program, "mask", 3),
      belowTexture(layer, "Below", TEXTURE_RGBA, true, true, program, "below", 4)
{
    program->release();
    glCheckError(__FILE__, __LINE__, 100);
    maskTexture.clear();
    belowTexture.clear();
}

void PixelLayer::render(const QMatrix4x4 &matrix, SequenceNumber sequence)
{
    // Both sides are 1 from the start and newFrame() keeps them at 1 or more, so this never
    // divides by zero.
    const float aspect = float(upright.width()) / float(upright.height());
    Shader::render(matrix * effects.physicalEffect.matrix(aspect), sequence);
}

void PixelLayer::setUniforms()
{
    pushUniforms(intensity, maskIntensity, invertMask, blendMode, maskMatrix, decode, fullRange, bt709, yFlip,
                 uFlip, vFlip, lumScale, turn, tile);
    effects.push();
    lumaTexture->bind();
    uTexture.bind();
    vTexture.bind();
    maskTexture.bind();
    belowTexture.bind();
    // The copy goes into whichever texture was bound last, so belowTexture has to be the last one
    // bound above.
    if (readsPictureBelow())
        copyPictureBelow();
    blend.apply();
}

void PixelLayer::setImageIntensity(float level)
{
    // The product is cut to a whole step of the curve, so 0.5 becomes 127.5 and then index 127. A
    // level beyond the table leaves the intensity as it was.
    const int index = int(level * 255);
    if (index >= 0 && index <= 255)
        intensity = dmxLevelCurve[index];
}

void PixelLayer::setMaskIntensity(float level)
{
    // Cut to a DMX step in the same way, but without the curve's table.
    maskIntensity = dmxLevelToFloat(unsigned(int(level * 255)));
}

void PixelLayer::setBlendMode(int mode)
{
    // Has to be stored first, since readsPictureBelow() looks at it. The program gets the real
    // mode even where OpenGL blends as for the normal one.
    blendMode = mode;
    blend = blendPreset(readsPictureBelow() ? int(BLEND_NORMAL) : mode);
}

// Add and Sub multiply the picture below by itself. OpenGL's blending can't fade that out, so the program
// does their sums.
bool PixelLayer::readsPictureBelow() const
{
    return blendMode.value == int(BLEND_ADD) || blendMode.value == int(BLEND_SUBTRACT);
}

// Copies the picture below into the texture that is bound, since a program can't read what it draws into.
void PixelLayer::copyPictureBelow()
{
    GLint viewport[4];
    glGetIntegerv(GL_VIEWPORT, viewport);
    glCopyTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, viewport[0], viewport[1], viewport[2], viewport[3], 0);
    // Tells the program which pixel of the window the copy's first texel came from. It is known
    // only here, so it is pushed here and not with the other uniforms.
    belowCorner = QPointF(viewport[0], viewport[1]);
    belowCorner.push();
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
