// How a picture is laid over what is drawn already.
#pragma once

#include <QOpenGLFunctions_3_2_Core>

class Blend : protected QOpenGLFunctions_3_2_Core
{
public:
    Blend(); // by its transparency
    Blend(GLenum source, GLenum destination, GLenum equation);
    Blend(const Blend &other);
    Blend &operator=(const Blend &other);

    void apply();

private:
    GLenum sourceFactor = GL_SRC_ALPHA;
    GLenum destinationFactor = GL_ONE_MINUS_SRC_ALPHA;
    GLenum equation = GL_FUNC_ADD;
};

// One of each BlendMode, from the first acquire to the last release.
void acquireBlendPresets();
void releaseBlendPresets();
const Blend &blendPreset(int mode); // BLEND_NORMAL for modes that don't exist
