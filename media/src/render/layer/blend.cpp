/*
 * Sets OpenGL's blending from two factors and an equation, and keeps one shared set of ready-made
 * blends. Users of the set count themselves in and out: the first acquire builds it and the last
 * release destroys it, so references from blendPreset must not outlive that release.
 */
#include "media/src/render/layer/blend.h"

#include "media/src/render/gl/gl_check.h"
#include "media/src/render/layer/layer_effects.h"

#include <memory>

Blend::Blend()
{
    initialiseOpenGL(*this, 3);
}

Blend::Blend(GLenum source, GLenum destination, GLenum equation)
    : sourceFactor(source), destinationFactor(destination), equation(equation)
{
    initialiseOpenGL(*this, 2);
}

// The factors are copied, while the OpenGL functions are set up anew for this object.
Blend::Blend(const Blend &other)
    : QOpenGLFunctions_3_2_Core(), sourceFactor(other.sourceFactor),
      destinationFactor(other.destinationFactor), equation(other.equation)
{
    initialiseOpenGL(*this, 1);
}

Blend &Blend::operator=(const Blend &other)
{
    sourceFactor = other.sourceFactor;
    destinationFactor = other.destinationFactor;
    equation = other.equation;
    return *this;
}

void Blend::apply()
{
    glBlendFuncSeparate(sourceFactor, destinationFactor, GL_ONE, GL_ONE);
    glCheckError(__FILE__, __LINE__, 280);
    // The picture stays opaque whatever is done to its colours. Subtracting alpha too would punch a hole into
    // it, and the output shows black there.
    glBlendEquationSeparate(equation, GL_FUNC_ADD);
    glCheckError(__FILE__, __LINE__, 290);
}

namespace
{
struct Presets {
    // Indexed by BlendMode, so the order has to match it. GL_MAX takes no notice of the factors.
    Blend modes[BLEND_MODE_COUNT] = {
        {GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_FUNC_ADD},
        {GL_SRC_COLOR, GL_DST_COLOR, GL_FUNC_ADD},
        {GL_SRC_COLOR, GL_DST_COLOR, GL_FUNC_SUBTRACT},
        {GL_SRC_COLOR, GL_DST_COLOR, GL_MAX},
    };
};
} // namespace

static std::unique_ptr<Presets> blendPresets;
static int preset_users = 0;

void acquireBlendPresets()
{
    if (preset_users++ == 0)
        blendPresets = std::make_unique<Presets>();
}

void releaseBlendPresets()
{
    if (--preset_users == 0)
        blendPresets.reset();
}

const Blend &blendPreset(int mode)
{
    // As unsigned, -1 becomes 4294967295, so one comparison catches modes below 0 and beyond the
    // last. The presets must have been acquired before.
    return blendPresets->modes[unsigned(mode) < BLEND_MODE_COUNT ? unsigned(mode) : unsigned(BLEND_NORMAL)];
}
