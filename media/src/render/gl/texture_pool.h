// Where textures come from and go to.
#pragma once

#include "media/src/render/gl/texture.h"

class TexturePool
{
public:
    static GLuint createTexture(const TextureFormat &format, int width, int height); // and leaves it bound
    static void deleteTexture(const GLuint *id);
};
