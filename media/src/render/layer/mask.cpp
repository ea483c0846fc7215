#include "media/src/render/layer/mask.h"

#include "media/src/render/gl/gl_check.h"

Mask::Mask(const LayerContext &context, const TextureFormat &format, bool nearest)
    : Shader(context, "mask", ":/glsl/Mask.vert", ":/glsl/Mask.frag"), verticalFlip(program, "verticalFlip"),
      invertMask(program, "invertMask"),
      texture(context, "Mask tex", format, nearest, false, program, "tex", 0),
      geometry(SCREEN_SPACE, nullTimeSource, LAYER_NONE)
{
    program->release();
    // Far larger than the screen, so that the texture's border covers it wherever the mask is moved.
    buildMeshes(program->attributeLocation("in_Position"), program->attributeLocation("in_Texture"), 1, 10);
    texture.clear();
    glCheckError(__FILE__, __LINE__, 180);
}

void Mask::render(const QMatrix4x4 &matrix, SequenceNumber sequence)
{
    Shader::render(matrix * geometry.matrix(), sequence);
}

// A mask is blended in the way that the program drawn before it has set.
void Mask::setUniforms()
{
    pushUniforms(verticalFlip, invertMask);
    texture.bind();
}
