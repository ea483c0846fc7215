// How a picture is laid over what is drawn already.
#pragma once

#include <QOpenGLFunctions_3_2_Core>

class Blend : protected QOpenGLFunctions_3_2_Core
{
public:
    Blend(); // blends by the picture's transparency
    Blend(GLenum source, GLenum destination, GLenum equation);
    Blend(const Blend &other);
    Blend &operator=(const Blend &other);

    void apply();

private:
    GLenum sourceFactor = GL_SRC_ALPHA;
    GLenum destinationFactor = GL_ONE_MINUS_SRC_ALPHA;
    GLenum equation = GL_FUNC_ADD;
};

// A Blend for each BlendMode. They exist from the first acquire to the last release.
void acquireBlendPresets();
void releaseBlendPresets();
const Blend &blendPreset(int mode); // BLEND_NORMAL for modes that don't exist
