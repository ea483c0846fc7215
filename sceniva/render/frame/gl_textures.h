// Textures without an image, to draw into.
#pragma once

#include <QSize>
#include <cstdint>

class QOpenGLFunctions_3_3_Core;

// What a texture holds, and as what an image for it would come.
struct TextureFormat {
    uint32_t internalFormat;
    uint32_t format;
    uint32_t type;
};

// Sets the filter, and clamps the texture to its edges.
void setTextureParameters(QOpenGLFunctions_3_3_Core *gl, uint32_t texture, int filter);
uint32_t createTexture2D(QOpenGLFunctions_3_3_Core *gl, int filter);
void allocateTexture2D(QOpenGLFunctions_3_3_Core *gl, uint32_t texture, const TextureFormat &format,
                       QSize size);

// Leaves unit 0 active.
void bindTextureUnit(QOpenGLFunctions_3_3_Core *gl, uint32_t unit, uint32_t target, uint32_t texture);
