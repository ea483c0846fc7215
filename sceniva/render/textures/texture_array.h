// Images of one size in one OpenGL array texture. The lenses take theirs from it.
//
// All but the constructor needs the context that owns the texture.
#pragma once

#include <QSize>
#include <QString>
#include <cstdint>

class QOpenGLFunctions_3_3_Core;

class TextureArray
{
public:
    TextureArray(int layers, QSize size) : layers(layers), size(size) {}
    ~TextureArray(); // complains about a texture that was not destroyed

    void create(QOpenGLFunctions_3_3_Core *gl, uint32_t internalFormat);
    // Loads an image into the array that is bound. An image of another size is refused, not scaled.
    void loadLayer(QOpenGLFunctions_3_3_Core *gl, int layer, const QString &path);
    void destroy(QOpenGLFunctions_3_3_Core *gl);

    uint32_t texture() const { return name; } // 0: not created

private:
    int layers;
    QSize size;
    uint32_t name = 0;
};

// The images of the lenses: a spot, the rings of lenses with 4, 3 and 2 rings, and plain white.
constexpr int LENS_LAYERS = 11;
constexpr int LENS_IMAGE_SIZE = 512;
void loadBeamTextureLayers(QOpenGLFunctions_3_3_Core *gl, TextureArray &lenses);
