// Where textures come from and go to.
#pragma once

#include "media/src/render/gl/texture.h"

class TexturePool
{
public:
    // The new texture stays bound.
    static GLuint createTexture(const TextureFormat &format, int width, int height);
    static void deleteTexture(const GLuint *id);
};
